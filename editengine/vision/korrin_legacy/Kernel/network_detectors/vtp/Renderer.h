#pragma once

#include "network_detectors/vtp/Model.h"

// Draws faces into byte and colour images: meshes flat-shaded, models with their texture. A face that was seen from one
// side shows its skin on both, when the other half of the texture may stand in.
class vtp_Renderer : public ebs_Object {
  ebs_CLASS(vtp_Renderer);

  void fields(ebs_Fields& fieldsA) override;

  // Draws a mesh or model in the way that the fields ask for. The image gets the given size.
  void render(const ebs_Object& objectA, ebs_Object& imageA, int32 widthA, int32 heightA) const;
  void renderToImage(const ebs_Object& objectA, eim_Image& imageA, int32 widthA, int32 heightA) const;

  void renderSurface(const vtp_Mesh& meshA, eim_Image& imageA, int32 widthA, int32 heightA) const;
  // Each triangle has one texture: its own, or that of its mirror triangle.
  void renderTexture(const vtp_Model& modelA, eim_Image& imageA, int32 widthA, int32 heightA) const;
  // Each pixel mixes the two; the half that the texture shows more from the front counts more.
  void renderSymMorphTexture(const vtp_Model& modelA, eim_Image& imageA, int32 widthA, int32 heightA) const;

  static constexpr int32 kBetterHalf = 1;
  static constexpr int32 kSymMorph = 2;

  ebs_RGBByte backgroundColorE{128, 128, 128};
  ebs_RGBByte fallbackColorE{96, 96, 96};  // of triangles that are turned away
  ebs_RGBByte lightColorE{255, 255, 255};  // of triangles that face the light
  ets_Float3DVec lightVecE{1, 1, 3};
  float ambientIntensityE = 0.2f;
  bool showTextureE = true;
  bool renderInsideE = false;        // triangles that are turned away look like the others
  bool renderReversedE = false;      // so do those that the texture shows from behind
  bool interpolateReversedE = true;  // or else they are filled from the skin beside them
  int32 textureRenderMethodE = 0;    // kBetterHalf, kSymMorph, or any other number for the own half
  bool backgroundSmoothingE = false;
  float blendRatioE = 1;        // the weight of the mirrored half in a mix
  bool mirrorTextureE = false;  // exchanges the halves

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

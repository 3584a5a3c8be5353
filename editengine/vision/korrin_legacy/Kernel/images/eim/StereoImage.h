#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/Image.h"

// A left and a right image of one kind and size. Takes over other pairs, with their kind of images. Computing with a
// pair combines left with left and right with right; any other image is combined with both. Pairs cannot be compared.
class eim_StereoImage : public eim_Image {
  ebs_CLASS(eim_StereoImage);

  // Two empty images of a type, which that of the pair names too. StereoImage, which names none, gives byte images.
  explicit eim_StereoImage(eim_ImageType typeA = eim_ImageType::ByteImage);

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_Image& operator+=(const eim_Image& imageA) override;
  eim_Image& operator-=(const eim_Image& imageA) override;
  eim_Image& operator*=(const eim_Image& imageA) override;

  eim_Image& leftImage() { return leftE.object<eim_Image>(); }
  const eim_Image& leftImage() const { return leftE.object<eim_Image>(); }
  eim_Image& rightImage() { return rightE.object<eim_Image>(); }
  const eim_Image& rightImage() const { return rightE.object<eim_Image>(); }

  int32 width() const override { return leftImage().width(); }
  int32 height() const override { return leftImage().height(); }
  eim_ImageType imageType() const override;
  int32 containerType() const override { return int32(eim_ImageType::StereoImage); }
  int32 size() const override { return leftImage().size(); }
  void size(int32 widthA, int32 heightA) override;
  int32 allocatedSize() const override { return leftImage().allocatedSize(); }
  bool ownsData() const override { return leftImage().ownsData(); }
  bool exactSize() const override { return leftImage().exactSize(); }
  void exactSize(bool exactSizeA) override;

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // Beside each other, 4 pixels apart.
  void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const override;

 private:
  // Neither is ever empty.
  ebs_ObjectRef leftE;
  ebs_ObjectRef rightE;
};

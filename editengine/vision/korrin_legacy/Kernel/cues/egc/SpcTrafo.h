#pragma once

#include "cues/egc/Jets.h"
#include "foundation/ert/Scratch.h"
#include "images/eim/PyramidalImage.h"
#include "images/eim/ShortImage.h"

// Gabor jets at single places of an image, by convolution: small sums of products of 16-bit numbers. Wide wavelets run
// on the smaller levels of the image's pyramid. The image repeats beyond its sides. Streams hold neither class.

class egc_SpcKernel : public ebs_Object {
  ebs_CLASS(egc_SpcKernel);

  // Throws: there is no stored form.
  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  // For images of this width, with levels up to maxLevelA.
  void create(const ets_Float2DVec& kA, float sigmaA, float precisionA, int32 imageWidthA, int32 maxLevelA);

  int32 level() const { return levelE; }
  // Odd.
  int32 size() const { return realKernelE.width(); }
  // The sum of the products with a window of size x size pixels, for the place (xA, yA) of the image, which the window
  // of a smaller level meets only roughly.
  ebs_Complex response(const eim_ShortImage& windowA) const;
  ebs_Complex corrected(const ebs_Complex& responseA, int32 xA, int32 yA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override;

 private:
  int32 chooseLevel(ets_Float2DVec& kA) const;

  ets_Float2DVec kE;
  float sigmaE = 0;
  float precisionE = 0;
  int32 imageWidthE = 0;
  int32 levelE = 0;
  int32 maxLevelE = 0;
  float scaleE = 0;  // of the numbers in both kernels
  eim_ShortImage realKernelE;
  eim_ShortImage imagKernelE;
  // How the phase advances between the pixels of level 0 that one of this level covers.
  ebs_ComplexArr xPhaseArrE;
  ebs_ComplexArr yPhaseArrE;
};

// Who asks for the same place again and again, such as a tracker for each of its landmarks, gives a cache slot: it
// keeps the responses of the last place, and a small step changes few of them. -1 for none. A jet is valid until the
// next.
class egc_SpcTrafo : public ebs_Object {
  ebs_CLASS(egc_SpcTrafo);

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  using ebs_Object::init;
  void init(const egc_GaborParam& gaborParamA, int32 imageWidthA, int32 maxLevelA);

  const egc_GaborParam& gaborParam() const { return gaborParamE; }

  // At a pixel, as the wavelets answer; values outside the range are 0.
  const egc_APhCue& rawJet(int32 xA, int32 yA, const eim_PyramidalImage& imageA, int32 firstA, int32 countA,
                           int32 cacheSlotA) const;
  // At any position, with unit length; a range is left as it is.
  const egc_APhCue& jet(float xA, float yA, const eim_PyramidalImage& imageA, int32 cacheSlotA) const;
  const egc_APhCue& jet(float xA, float yA, const eim_PyramidalImage& imageA, int32 firstA, int32 countA,
                        int32 cacheSlotA) const;

  // After the image has changed.
  void clearCache(int32 cacheSlotA) const;
  void clearCache() const { cacheArrE->clear(); }

 protected:
  bool equals(const ebs_Object& objectA) const override;

 private:
  // Of each wavelet: where its last window began, and the response there.
  struct Cached {
    ets_Int2DVec originE{-1, -1};
    ebs_Complex responseE;
  };

  Cached* cache(int32 cacheSlotA) const;
  void copyImageSection(const eim_Image& srcImageA, int32 xA, int32 yA, int32 widthA, int32 heightA) const;

  egc_GaborParam gaborParamE;
  int32 imageWidthE = 0;
  ert_TmplArr<egc_SpcKernel> kernelArrE;

  mutable ert_Scratch<egc_APhCue> cueE;
  mutable ert_Scratch<eim_ShortImage> windowE;
  mutable ert_Scratch<ert_TmplArr<ert_TmplArr<Cached>>> cacheArrE;
};

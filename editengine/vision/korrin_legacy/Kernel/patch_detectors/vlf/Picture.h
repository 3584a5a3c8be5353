#pragma once

#include "patch_detectors/vlf/Patch.h"

// A picture on which features look through windows: its pixels with their integral images. To save memory, these may
// cover a band of rows only, which moves down the picture.
class vlf_Picture {
 public:
  // To be called whenever the pixels have changed. The band has at most rowsA rows and begins with the first.
  void prepare(const vlf_PatchSize& windowSizeA, int32 rowsA = INT32_MAX);
  // Whether the band contains the given rows.
  bool shows(int32 firstRowA, int32 rowsA) const { return firstRowA + rowsA <= firstRowE + rows(); }
  // Moves the band until it does. It must have room for them and not leave out any row.
  void show(int32 firstRowA, int32 rowsA);
  // The window with its upper left corner at a position, valid until the next call. It must lie in picture and band.
  const vlf_Patch& window(int32 xA, int32 yA) {
    windowE.setPosition(xA, yA, pixelsE, sumsE, squareSumsE, firstRowE);
    return windowE;
  }
  // Features that take long count what they do at the windows. To be called after prepare.
  void countWork(vlf_SearchLimit& limitA) { windowE.limitE = &limitA; }
  // The last of them.
  const vlf_Patch& window() const { return windowE; }
  // Of the picture that was prepared.
  int32 width() const { return windowE.imgWidthE; }
  int32 height() const { return windowE.imgHeightE; }

  eim_ByteImage pixelsE;

 protected:
  eim_IntImage sumsE;
  eim_IntImage squareSumsE;
  vlf_Patch windowE;

 private:
  int32 rows() const { return sumsE.height() - 1; }
  // Makes the elements below those of the given row of the band and the ones above it.
  void fill(int32 rowA);

  int32 firstRowE = 0;
};

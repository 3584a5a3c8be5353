#include "patch_detectors/vlf/Picture.h"

void vlf_Picture::prepare(const vlf_PatchSize& windowSizeA, int32 rowsA) {
  firstRowE = 0;
  const int32 rows = std::min(rowsA, pixelsE.height());
  for (eim_IntImage* sums : {&sumsE, &squareSumsE}) {
    sums->size(pixelsE.width() + 1, rows + 1);
    std::fill_n(sums->data(), sums->width(), 0);
  }
  for (int32 row = 0; row < rows; ++row) fill(row);
  windowE.setImages(windowSizeA, pixelsE, sumsE);
}

void vlf_Picture::fill(int32 rowA) {
  const uint8* const pixels = pixelsE.row(firstRowE + rowA);
  vlf_integralRow(pixels, pixelsE.width(), sumsE.row(rowA), sumsE.row(rowA + 1));
  vlf_squareIntegralRow(pixels, pixelsE.width(), squareSumsE.row(rowA), squareSumsE.row(rowA + 1));
}

void vlf_Picture::show(int32 firstRowA, int32 rowsA) {
  if (shows(firstRowA, rowsA)) return;
  const int32 shift = std::min(firstRowA - firstRowE, pixelsE.height() - rows() - firstRowE);
  for (eim_IntImage* sums : {&sumsE, &squareSumsE}) std::copy(sums->row(shift), sums->end(), sums->begin());
  firstRowE += shift;
  for (int32 row = rows() - shift; row < rows(); ++row) fill(row);
}

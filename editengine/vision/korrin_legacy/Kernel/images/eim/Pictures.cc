#include "images/eim/Pictures.h"

#include "images/egr/Graphics.h"

void eim_drawPicture(const eim_Image& imageA, const egr_Graphics& graphicsA, int32 xA, int32 yA) {
  if (imageA.size() == 0) return;
  egr_Bitmap bitmap;
  graphicsA.drawBitmap({xA, yA, xA + imageA.width(), yA + imageA.height()}, imageA.convertTo(bitmap), imageA.rect());
}

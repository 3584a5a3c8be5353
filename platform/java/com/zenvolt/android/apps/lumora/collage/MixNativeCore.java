package com.zenvolt.android.apps.lumora.collage;

import android.content.Context;
import android.content.res.AssetManager;
import android.graphics.Bitmap;

/** Collages of the photo application, made by the engine. */
public final class MixNativeCore {
  static {
    System.loadLibrary("editengine");
  }

  private MixNativeCore() {}

  /**
   * The JPEG file of a collage of two to nine photos, or null. Faces are found with the model among the assets, on so
   * many threads. The context is not used.
   */
  public static native byte[] createCollage(
      Context context, Bitmap[] bitmaps, AssetManager assets, int threads, int width, int height);

  /**
   * How many pixels the shorter side of each photo needs for a collage with this side in full detail; the context is not
   * used.
   */
  public static native int computeMaxSizeForInput(Context context, int photoCount, int size);
}

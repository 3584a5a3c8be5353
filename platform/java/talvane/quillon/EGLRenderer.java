package talvane.quillon;

import platform.testing.GlContext;

/**
 * The screen that the player draws on with OpenGL ES. Here nobody sees it, but it can be read. It belongs to the player's
 * thread, on which it is made.
 */
public class EGLRenderer {
  // The player reads these.
  public int mEGL2;
  public int mWidth;
  public int mHeight;

  private final GlContext context;

  public EGLRenderer(int version, int width, int height) {
    context = new GlContext(version, width, height);
    mEGL2 = version == 2 ? 1 : 0;
    mWidth = width;
    mHeight = height;
  }

  /** What has been drawn is to be seen now. */
  public int flip_egl() {
    return 0;
  }

  public int close() {
    context.close();
    return 0;
  }

  /** The colour at a place from the top left corner, as 0xRRGGBB. */
  public int pixel(int x, int y) {
    byte[] rgba = context.readPixels(x, mHeight - 1 - y, 1, 1);
    return (rgba[0] & 255) << 16 | (rgba[1] & 255) << 8 | rgba[2] & 255;
  }
}

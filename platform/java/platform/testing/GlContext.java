package platform.testing;

/**
 * An OpenGL ES context without a screen, for natives that draw: current on the thread that makes it until that thread
 * closes it.
 */
public final class GlContext implements AutoCloseable {
  static {
    System.loadLibrary("java_testing");
  }

  private final long handle;

  /** With the version 1 or 2 of OpenGL ES and a surface of this size. */
  public GlContext(int version, int width, int height) {
    handle = create(version, width, height);
  }

  @Override
  public void close() {
    destroy(handle);
  }

  /** What has been drawn in a part of the surface, from the bottom up: red, green, blue and alpha of each pixel. */
  public native byte[] readPixels(int x, int y, int width, int height);

  private static native long create(int version, int width, int height);

  private static native void destroy(long handle);
}

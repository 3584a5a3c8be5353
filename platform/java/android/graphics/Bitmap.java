package android.graphics;

import java.nio.ByteBuffer;

/**
 * An image whose pixels native code uses in place (platform/bitmap.cc reads the fields by their names). Colours are
 * kept as they are given; alpha is not multiplied in.
 */
public final class Bitmap {
  public enum Config {
    ALPHA_8(8, 1),
    RGB_565(4, 2),
    ARGB_4444(7, 2),
    ARGB_8888(1, 4);

    private final int format; // as in android/bitmap.h
    private final int pixelBytes;

    Config(int format, int pixelBytes) {
      this.format = format;
      this.pixelBytes = pixelBytes;
    }
  }

  private final int width;
  private final int height;
  private final int rowBytes;
  private final int format;
  private ByteBuffer pixels; // null once recycled
  private volatile int locks;

  private Bitmap(int width, int height, int rowBytes, int format) {
    if (width < 1 || height < 1) throw new IllegalArgumentException("width and height must be > 0");
    this.width = width;
    this.height = height;
    this.rowBytes = rowBytes;
    this.format = format;
    pixels = ByteBuffer.allocateDirect(Math.multiplyExact(rowBytes, height));
  }

  public static Bitmap createBitmap(int width, int height, Config config) {
    return createBitmap(width, height, config, Math.multiplyExact(width, config.pixelBytes));
  }

  /** For tests: rows may be further apart than their pixels need. */
  public static Bitmap createBitmap(int width, int height, Config config, int rowBytes) {
    return new Bitmap(width, height, rowBytes, config.format);
  }

  public int getWidth() {
    return width;
  }

  public int getHeight() {
    return height;
  }

  /** The pixel as 0xAARRGGBB. */
  public int getPixel(int x, int y) {
    int at = position(x, y);
    return format == Config.ARGB_8888.format ? Integer.rotateRight(pixels.getInt(at), 8) : pixels.get(at) << 24;
  }

  public void setPixel(int x, int y, int color) {
    int at = position(x, y);
    if (format == Config.ARGB_8888.format) {
      pixels.putInt(at, Integer.rotateLeft(color, 8));
    } else {
      pixels.put(at, (byte) (color >>> 24));
    }
  }

  /** Pixel (x + i, y + j) goes to colors[offset + j * stride + i]. */
  public void getPixels(int[] colors, int offset, int stride, int x, int y, int width, int height) {
    for (int j = 0; j < height; ++j) {
      for (int i = 0; i < width; ++i) colors[offset + j * stride + i] = getPixel(x + i, y + j);
    }
  }

  public void setPixels(int[] colors, int offset, int stride, int x, int y, int width, int height) {
    for (int j = 0; j < height; ++j) {
      for (int i = 0; i < width; ++i) setPixel(x + i, y + j, colors[offset + j * stride + i]);
    }
  }

  /** Gives the pixels back; they can no longer be locked. */
  public void recycle() {
    pixels = null;
  }

  /** For tests: how often native code has locked the pixels and not yet unlocked them. */
  public int lockCount() {
    return locks;
  }

  private int position(int x, int y) {
    if (x < 0 || x >= width || y < 0 || y >= height) {
      throw new IllegalArgumentException("no pixel (" + x + ", " + y + ") in " + width + " x " + height);
    }
    if (format == Config.ARGB_8888.format) return y * rowBytes + 4 * x;
    if (format == Config.ALPHA_8.format) return y * rowBytes + x;
    throw new IllegalStateException("pixels of this configuration have no colours here");
  }
}

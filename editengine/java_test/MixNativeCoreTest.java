import android.content.res.AssetManager;
import android.graphics.Bitmap;
import com.zenvolt.android.apps.lumora.collage.MixNativeCore;
import java.awt.image.BufferedImage;
import java.io.ByteArrayInputStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import javax.imageio.ImageIO;
import platform.testing.HandsetLog;

/**
 * Applications get collages from the library that ships, and null for whatever cannot be one. The argument is the
 * folder with the face model and the photographs.
 */
class MixNativeCoreTest {
  static final String MODEL = "face_detection/PFFprec_505_frontalonly.emd";

  public static void main(String[] arguments) throws Exception {
    Path folder = Files.createTempDirectory("assets");
    Path model = folder.resolve(MODEL);
    try {
      AssetManager assets = new AssetManager(folder.toString());
      Bitmap[] photos = new Bitmap[10];
      Arrays.setAll(photos, i -> photo(0xff102030 + i * 0x100000));
      Bitmap[] four = Arrays.copyOf(photos, 4);

      assert MixNativeCore.createCollage(null, four, null, 4, 1000, 1000) == null;
      assert HandsetLog.takeLines()[0].contains("AAssetManager_open failed.");

      // Without a model that can be read there is no collage, and the next call tries again.
      assert MixNativeCore.createCollage(null, four, assets, 4, 1000, 1000) == null;
      assert HandsetLog.takeLines()[0].contains("AAssetManager_open failed.");
      Files.createDirectories(model);
      assert MixNativeCore.createCollage(null, four, assets, 4, 1000, 1000) == null;
      Files.delete(model);
      Files.copy(Path.of(arguments[0], "assets", MODEL), model);

      BufferedImage collage = decode(MixNativeCore.createCollage(null, four, assets, 4, 1000, 1000));
      assert collage.getWidth() == 1000 && collage.getHeight() == 1000;
      for (int i = 0; i < 4; ++i) {
        assertNear(collage.getRGB(i % 2 == 0 ? 250 : 750, i < 2 ? 250 : 750), four[i].getPixel(0, 0));
      }
      for (Bitmap photo : four) assert photo.lockCount() == 0;

      // Bitmaps that the engine cannot read leave their tiles white; as the narrowest photos they get the upper ones.
      Bitmap[] unreadable = {four[0], Bitmap.createBitmap(60, 40, Bitmap.Config.RGB_565), null, four[3]};
      collage = decode(MixNativeCore.createCollage(null, unreadable, assets, 0, 1000, 1000));
      for (int x : new int[] {250, 750}) assertNear(collage.getRGB(x, 250), 0xffffffff);
      assertNear(collage.getRGB(250, 750), four[0].getPixel(0, 0));
      assertNear(collage.getRGB(750, 750), four[3].getPixel(0, 0));

      // Photos of one channel are grey.
      Bitmap black = Bitmap.createBitmap(60, 40, Bitmap.Config.ALPHA_8);
      collage = decode(MixNativeCore.createCollage(null, new Bitmap[] {black, black}, assets, 4, 1000, 1000));
      assertNear(collage.getRGB(500, 250), 0xff000000);

      // Tiles show the face of a photo, wherever it is.
      Bitmap[] portraits = new Bitmap[4];
      Arrays.fill(portraits, portraitBesideGreen(Path.of(arguments[0], "photos", "astronaut.ppm")));
      collage = decode(MixNativeCore.createCollage(null, portraits, assets, 2, 1000, 1000));
      for (int i = 0; i < 100 * 100; ++i) {
        int color = collage.getRGB(i % 100 * 10, i / 100 * 10);
        assert (color >> 8 & 255) - (color >> 16 & 255) < 100 : "green at " + i;
      }

      assert MixNativeCore.createCollage(null, null, assets, 4, 1000, 1000) == null;
      for (int count : new int[] {0, 1, 10}) {
        HandsetLog.takeLines();
        assert MixNativeCore.createCollage(null, Arrays.copyOf(photos, count), assets, 4, 1000, 1000) == null;
        assert String.join("\n", HandsetLog.takeLines()).contains("Fail to compute the layout.");
      }
      assert MixNativeCore.createCollage(null, four, assets, 4, 70000, 100) == null;
      assert MixNativeCore.createCollage(null, four, assets, -1, -5, 1000) == null;

      assert MixNativeCore.computeMaxSizeForInput(null, 4, 2048) == 966;
    } finally {
      Files.deleteIfExists(model);
      Files.deleteIfExists(model.getParent());
      Files.delete(folder);
    }
  }

  static Bitmap photo(int color) {
    Bitmap bitmap = Bitmap.createBitmap(60, 40, Bitmap.Config.ARGB_8888);
    int[] colors = new int[60 * 40];
    Arrays.fill(colors, color);
    bitmap.setPixels(colors, 0, 60, 0, 0, 60, 40);
    return bitmap;
  }

  /** A wide photo of green, with head and shoulders of the portrait at its right end. */
  static Bitmap portraitBesideGreen(Path file) throws Exception {
    byte[] photo = Files.readAllBytes(file);
    int side = 512, pixels = photo.length - 3 * side * side;
    Bitmap bitmap = Bitmap.createBitmap(768, 256, Bitmap.Config.ARGB_8888);
    int[] colors = new int[768 * 256];
    Arrays.fill(colors, 0xff00ff00);
    for (int y = 0; y < 256; ++y) {
      for (int x = 0; x < 256; ++x) {
        int at = pixels + 3 * (y * side + 96 + x);
        colors[y * 768 + 512 + x] =
            0xff000000 | (photo[at] & 255) << 16 | (photo[at + 1] & 255) << 8 | photo[at + 2] & 255;
      }
    }
    bitmap.setPixels(colors, 0, 768, 0, 0, 768, 256);
    return bitmap;
  }

  static BufferedImage decode(byte[] jpeg) throws Exception {
    return ImageIO.read(new ByteArrayInputStream(jpeg));
  }

  static void assertNear(int color, int expected) {
    for (int shift = 0; shift < 24; shift += 8) {
      assert Math.abs((color >> shift & 255) - (expected >> shift & 255)) < 4
          : Integer.toHexString(color) + " is not " + Integer.toHexString(expected);
    }
  }
}

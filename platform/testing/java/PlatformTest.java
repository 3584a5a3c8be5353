import android.content.res.AssetManager;
import java.nio.file.Files;
import java.nio.file.Path;
import platform.testing.GlContext;

/** Natives read assets and draw. */
class PlatformTest {
  static native String readAsset(AssetManager assets, String name);

  /** Clears the surface to this colour and reads a pixel, both as 0xRRGGBBAA. */
  static native int drawnColor(int color);

  public static void main(String[] arguments) throws Exception {
    System.loadLibrary("platform_test_natives");

    Path folder = Files.createTempDirectory("assets");
    try {
      Files.writeString(Files.createDirectory(folder.resolve("looks")).resolve("0.txt"), "contents");
      AssetManager assets = new AssetManager(folder.toString());
      assert readAsset(assets, "looks/0.txt").equals("8 contents");
      assert readAsset(assets, "1.txt").equals("missing");
      assert readAsset(assets, "looks").equals("unreadable");
    } finally {
      Files.delete(folder.resolve("looks/0.txt"));
      Files.delete(folder.resolve("looks"));
      Files.delete(folder);
    }

    for (int version = 1; version <= 2; ++version) {
      try (GlContext context = new GlContext(version, 8, 8)) {
        assert drawnColor(0x336699ff) == 0x336699ff;
      }
    }
  }
}

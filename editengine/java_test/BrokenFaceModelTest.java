import android.content.res.AssetManager;
import android.graphics.Bitmap;
import com.zenvolt.android.apps.lumora.collage.MixNativeCore;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import platform.testing.HandsetLog;

/**
 * With a face model that is cut short there is no collage, but the application lives on. This takes a Java machine of
 * its own because the library keeps the first model that it gets. The argument is the folder with the whole model.
 */
class BrokenFaceModelTest {
  static final String MODEL = "face_detection/PFFprec_505_frontalonly.emd";

  public static void main(String[] arguments) throws Exception {
    Path folder = Files.createTempDirectory("assets");
    Path model = folder.resolve(MODEL);
    try {
      Files.createDirectories(model.getParent());
      byte[] whole = Files.readAllBytes(Path.of(arguments[0], "assets", MODEL));
      Files.write(model, Arrays.copyOf(whole, whole.length / 2));
      Bitmap[] photos = new Bitmap[4];
      Arrays.setAll(photos, i -> Bitmap.createBitmap(60, 40, Bitmap.Config.ARGB_8888));
      assert MixNativeCore.createCollage(null, photos, new AssetManager(folder.toString()), 4, 1000, 1000) == null;
      String log = String.join("\n", HandsetLog.takeLines());
      assert log.contains("Reading memory buffer") && log.contains("Face detection failed") : log;
    } finally {
      Files.deleteIfExists(model);
      Files.deleteIfExists(model.getParent());
      Files.delete(folder);
    }
  }
}

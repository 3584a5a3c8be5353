import java.io.ByteArrayOutputStream;
import java.io.InputStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.FutureTask;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;
import talvane.quillon.EGLActivity;
import talvane.quillon.Native;
import talvane.quillon.VozadReceiver;

/** A film with a green picture and a tone plays through the library that ships: it is seen, heard and controlled. */
class FilmTest {
  private static int pixel() throws Exception {
    FutureTask<Integer> task = new FutureTask<>(() -> EGLActivity.renderer.pixel(24, 16));
    EGLActivity.dispatch(task::run);
    return task.get(60, TimeUnit.SECONDS);
  }

  private static void waitForPosition(long position) throws InterruptedException {
    for (int i = 0; Native.seek(-1) < position; ++i) {
      assert i < 3000 : Native.seek(-1);
      Thread.sleep(10);
    }
  }

  private static int loudest(byte[] sound) {
    int loudest = 0;
    for (int i = 0; i < sound.length; i += 2) loudest = Math.max(loudest, Math.abs(sound[i + 1] << 8 | sound[i] & 255));
    return loudest;
  }

  /** The player is in the middle of something whenever it calls its tuner, and can't be closed. */
  private static void refusesWhatATunerAsks() throws Exception {
    BlockingQueue<Integer> answers = new LinkedBlockingQueue<>();
    VozadReceiver.broadcast = () -> {
      answers.add(Native.close_file());
      return null;
    };
    assert Native.scan_dvb(6, 473143, 6) == 0 && answers.take() == -1;

    VozadReceiver.broadcast = () -> new InputStream() {
      @Override
      public int read() {
        answers.add(Native.close_file());
        return -1;
      }
    };
    EGLActivity.dispatch(() -> Native.tune_dvb(6, 473143, 6, 0, 1));
    assert answers.take() == -1 && Native.close_file() == 0;
  }

  public static void main(String[] arguments) throws Exception {
    String film = arguments[0] + "/film.mp4";
    byte[] still = Files.readAllBytes(Path.of(arguments[0], "still.mov"));
    EGLActivity.resources = id -> id == 3 ? still : null;
    System.loadLibrary("mobiletv");
    ByteArrayOutputStream heard = new ByteArrayOutputStream();
    EGLActivity.loudspeaker = heard;
    EGLActivity.width = 48;
    EGLActivity.height = 32;
    EGLActivity.start();
    assert Native.seek(-1) == Long.MIN_VALUE && Native.signal_quality() == -1 && Native.snapshot("/none.jpg") == -1;
    assert Native.open_file(film + ".missing") == -6;

    assert Native.open_file(film) == 0;
    assert Native.seek(-2) / 100 == 200 && Native.get_file_time(film) == Native.seek(-2) : Native.seek(-2);
    waitForPosition(1500);
    int colour = pixel();
    assert (colour >> 8 & 255) > 100 && (colour >> 16) < 60 && (colour & 255) < 60 : Integer.toHexString(colour);
    assert loudest(heard.toByteArray()) > 2000;

    assert Native.play_pause(1) == 0 && Native.play_pause(-1) == 1;
    long position = Native.seek(-1);
    Thread.sleep(300);
    assert Native.seek(-1) == position;
    Path picture = Files.createTempFile("film", ".jpg");
    assert Native.snapshot(picture.toString()) == 0 && Files.size(picture) > 500 : Files.size(picture);
    Files.delete(picture);
    assert Native.seek(15_000) == 0 && Native.play_pause(0) == 0;
    waitForPosition(16_000);

    assert Native.open_file(arguments[0] + "/too_wide.mp4") == 0;
    heard.reset();
    waitForPosition(1500);
    assert pixel() >> 16 > 100 && loudest(heard.toByteArray()) == 0 : "a silent still picture should replace it";
    assert Native.close_file() == 0 && Native.seek(-1) == Long.MIN_VALUE;
    refusesWhatATunerAsks();
    assert Files.size(Path.of(System.getenv("MOBILETV_FOLDER"), "debug_log.txt")) > 0;
    EGLActivity.quit();
    throw new AssertionError("the player is still there");
  }
}

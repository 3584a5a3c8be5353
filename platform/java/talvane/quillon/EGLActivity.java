package talvane.quillon;

import java.io.OutputStream;
import java.util.function.IntFunction;

/**
 * The application around the player, which has one thread, a screen, a loudspeaker and some pictures. Set what it should
 * be like before {@link #start}; the process ends with the player.
 */
public class EGLActivity {
  /** What the pointer does. */
  public static final int PRESS = 0, RELEASE = 1, MOVE = 2;

  private static final int SURFACE_CHANGED = 6, DISPATCH = 7;

  /** Of the screen, with the version of OpenGL ES. */
  public static int version = 2, width = 480, height = 320;

  /** Gets all sound as 16-bit samples. */
  public static OutputStream loudspeaker = OutputStream.nullOutputStream();

  /** What the sound is that it gets, since the player began with it. */
  public static volatile int soundChannels, soundRate;

  /** The content of pictures 0 to 3, which replace missing video; null: there is none. */
  public static IntFunction<byte[]> resources = id -> null;

  /** The screen as it is now. Belongs to the player's thread. */
  public static EGLRenderer renderer;

  /** Starts the player and returns when it is ready. */
  public static void start() {
    Thread loop = new Thread(null, EGLActivity::nativeInit, "player", 1 << 20); // Android's usual stack
    loop.setDaemon(true);
    loop.start();
    Native.wait_ready();
  }

  /** Ends the player, and with it the process. */
  public static void quit() {
    nativeQuit();
  }

  public static void touch(int action, int x, int y) {
    nativeEvent(action, x, y, 0, null);
  }

  /** The screen is to become as the fields say now. */
  public static void changeSurface() {
    nativeEvent(SURFACE_CHANGED, 0, 0, 0, null);
  }

  /** Has something done on the player's thread, unless too much waits already. */
  public static void dispatch(Dispatched work) {
    nativeEvent(DISPATCH, 0, 0, 0, work);
  }

  // ---- Called by the player, on its thread

  static EGLRenderer buildRenderer() {
    return renderer = new EGLRenderer(version, width, height);
  }

  static AudioPortAndroid buildAudioPort(int channels, int rate, int periodBytes, int sampleBytes) {
    soundChannels = channels;
    soundRate = rate;
    return new AudioPortAndroid(channels, rate, periodBytes, sampleBytes, loudspeaker);
  }

  static InputStreamWrapper getResourceInput(int id) {
    byte[] content = resources.apply(id);
    return content == null ? null : new InputStreamWrapper(content);
  }

  private static native void nativeInit();

  private static native void nativeEvent(int action, int x, int y, int argument, Object object);

  private static native void nativeQuit();
}

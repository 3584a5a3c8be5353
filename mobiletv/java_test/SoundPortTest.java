import java.io.ByteArrayOutputStream;
import java.lang.ref.WeakReference;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import talvane.quillon.AudioPortAndroid;

/** Sound goes from the player's buffer to the Java port, whatever that answers. */
class SoundPortTest {
  private static final int POLLS = 100_003;
  private static final ByteArrayOutputStream heard = new ByteArrayOutputStream();
  private static long time;

  // The player calls it on the activity's class.
  static AudioPortAndroid buildAudioPort(int channels, int rate, int periodBytes, int sampleBytes) {
    if (channels == 1) return new CountingPort(rate, periodBytes);
    return new AudioPortAndroid(channels, rate, periodBytes, sampleBytes, heard, () -> time += 1_000_000);
  }

  /** Answers in turn with no buffer, an exception, an empty one and one of a single sample, which ends the pass. */
  private static class CountingPort extends AudioPortAndroid {
    static int calls;
    static int unlocks;
    static int kept;
    private final List<WeakReference<byte[]>> given = new ArrayList<>();

    CountingPort(int rate, int periodBytes) {
      super(1, rate, periodBytes, 2, heard);
    }

    @Override
    public byte[] out_lock() {
      if (++calls % 4 == 0) return null;
      if (calls % 4 == 1) throw new IllegalStateException();
      if (calls == POLLS) countKept();
      byte[] buffer = new byte[calls % 4 == 2 ? 0 : 2];
      if (calls < 1000) given.add(new WeakReference<>(buffer));
      return buffer;
    }

    @Override
    public int out_unlock() {
      ++unlocks;
      return 1;
    }

    // While the player is still inside its one native call.
    private void countKept() {
      System.gc();
      for (WeakReference<byte[]> buffer : given) {
        if (buffer.get() != null) ++kept;
      }
    }
  }

  /** Queues and polls until all is played, after so many bytes of silence. */
  static native void play(byte[] sound, int channels, int rate, int delay);

  /** Polls a new buffer so often without returning to Java. */
  static native void poll(int times);

  public static void main(String[] arguments) {
    System.loadLibrary("mobiletv_test_natives");

    byte[] tone = new byte[3 * 48000 * 4];
    for (int i = 0; i < tone.length / 4; ++i) {
      short sample = (short) (20000 * Math.sin(2 * Math.PI * 440 / 48000 * i));
      tone[4 * i] = (byte) sample;
      tone[4 * i + 1] = (byte) (sample >> 8);
      tone[4 * i + 2] = (byte) ~sample;
      tone[4 * i + 3] = (byte) (~sample >> 8);
    }
    int delay = 1000;
    play(tone, 2, 48000, delay);
    byte[] played = heard.toByteArray();
    assert played.length % 4096 == 0 : played.length;
    byte[] expected = new byte[played.length]; // silence at both ends
    System.arraycopy(tone, 0, expected, delay, tone.length);
    assert Arrays.equals(expected, played);
    assert time > 2_800_000_000L : time;

    poll(POLLS);
    assert CountingPort.calls == POLLS : CountingPort.calls;
    assert CountingPort.unlocks == POLLS / 4 + 1 : CountingPort.unlocks;
    assert CountingPort.kept == 0 : CountingPort.kept;
  }
}

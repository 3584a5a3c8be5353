package talvane.quillon;

import java.io.IOException;
import java.io.InputStream;
import java.io.UncheckedIOException;
import java.util.function.Supplier;

/**
 * A tuner for the player. Here it receives a recorded transport stream, which begins anew whenever a channel is tuned, at
 * the speed at which it would be on the air.
 */
public class VozadReceiver {
  /** Opens what is on the air; null: the application has no tuner. */
  public static Supplier<InputStream> broadcast;

  public static int bytesPerSecond = 500_000;

  private static final int PACKET = 188;
  private static final int MOST_PACKETS = 256;

  private InputStream stream;
  private long started;
  private long received;

  /** The tuner, or null. */
  public static VozadReceiver build() {
    return broadcast == null ? null : new VozadReceiver();
  }

  /** 0, or -1 when there is no signal. */
  public int lock_channel(int frequency, int bandwidth) {
    close();
    stream = broadcast.get();
    started = System.nanoTime();
    received = 0;
    return stream == null ? -1 : 0;
  }

  /** Packets that have come in, or null. */
  public byte[] lock() {
    long due = (System.nanoTime() - started) / 1000 * bytesPerSecond / 1_000_000 - received;
    int packets = (int) Math.min(due / PACKET, MOST_PACKETS);
    if (stream == null || packets < 1) return null;
    try {
      byte[] data = stream.readNBytes(packets * PACKET);
      received += data.length;
      return data.length == 0 ? null : data;
    } catch (IOException failure) {
      throw new UncheckedIOException(failure);
    }
  }

  /** The packets have been used. */
  public int unlock() {
    return 0;
  }

  /** Kind 0 is the signal's quality in percent. */
  public int statistics(int kind) {
    return stream == null ? 0 : 100;
  }

  // All packets come in, wanted or not.
  public int reset_pid_filter() {
    return 0;
  }

  public int add_pid_filter(int slot, int pid) {
    return 0;
  }

  public int close() {
    try {
      if (stream != null) stream.close();
    } catch (IOException failure) {
      return -1;
    }
    stream = null;
    return 0;
  }
}

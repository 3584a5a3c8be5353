package talvane.quillon;

import java.io.IOException;
import java.io.OutputStream;
import java.io.UncheckedIOException;
import java.util.function.LongSupplier;

/**
 * The player's way to the loudspeaker. Here it is a stream that gets what would be heard, at the speed at which it would
 * be: what it takes is heard 200 ms later, and no buffer is free while as much waits. There is no microphone.
 */
public class AudioPortAndroid {
  private static final long DELAY = 200_000_000; // in nanoseconds

  private final byte[] buffer;
  private final long bufferNanos;
  private final OutputStream loudspeaker;
  private final LongSupplier clock;
  private long silentFrom; // when all that waits has been played

  public AudioPortAndroid(int channels, int rate, int periodBytes, int sampleBytes, OutputStream loudspeaker) {
    this(channels, rate, periodBytes, sampleBytes, loudspeaker, System::nanoTime);
  }

  /** With a clock in nanoseconds that may run faster. */
  public AudioPortAndroid(
      int channels, int rate, int periodBytes, int sampleBytes, OutputStream loudspeaker, LongSupplier clock) {
    buffer = new byte[periodBytes];
    bufferNanos = periodBytes * 1_000_000_000L / (channels * sampleBytes) / rate;
    this.loudspeaker = loudspeaker;
    this.clock = clock;
    silentFrom = clock.getAsLong();
  }

  /** The next free buffer, or null. */
  public byte[] out_lock() {
    return silentFrom - clock.getAsLong() > DELAY - bufferNanos ? null : buffer;
  }

  /** Plays the buffer. 0: there may be another one. */
  public int out_unlock() {
    try {
      loudspeaker.write(buffer);
    } catch (IOException failure) {
      throw new UncheckedIOException(failure);
    }
    long now = clock.getAsLong();
    silentFrom = (silentFrom - now > 0 ? silentFrom : now) + bufferNanos;
    return 0;
  }

  /** The next recorded buffer, or null. */
  public byte[] in_lock() {
    return null;
  }

  public int in_unlock() {
    return -1;
  }

  public int close() {
    try {
      loudspeaker.close();
      return 0;
    } catch (IOException failure) {
      return -1;
    }
  }
}

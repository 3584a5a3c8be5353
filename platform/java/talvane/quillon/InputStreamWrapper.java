package talvane.quillon;

import java.util.Arrays;

/** A resource of the application that the player reads. */
public class InputStreamWrapper {
  /** How many bytes the last {@link #read_bytes} gave; 0 at the end. */
  public int readed_len;

  private final byte[] content;
  private int position;

  public InputStreamWrapper(byte[] content) {
    this.content = content;
  }

  public byte[] read_bytes(int count) {
    readed_len = Math.min(count, content.length - position);
    position += readed_len;
    return Arrays.copyOfRange(content, position - readed_len, position - readed_len + count);
  }

  /** Goes to a position given in two halves, and returns where that is. */
  public long seek(int low, int high) {
    long wanted = (long) high << 32 | low & 0xFFFFFFFFL;
    position = (int) Math.max(0, Math.min(wanted, content.length));
    return position;
  }
}

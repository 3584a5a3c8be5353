import java.io.BufferedOutputStream;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.OutputStream;
import java.io.RandomAccessFile;
import java.nio.ByteBuffer;
import java.nio.ByteOrder;
import java.nio.charset.StandardCharsets;

/** Keeps 16-bit sound. The player may close it and go on: only {@link #finish} ends it. */
class WavFile extends OutputStream {
  private static final int HEADER = 44;

  private final File file;
  private final OutputStream out;
  private int bytes;

  WavFile(File file) throws IOException {
    this.file = file;
    out = new BufferedOutputStream(new FileOutputStream(file));
    out.write(new byte[HEADER]);
  }

  @Override
  public synchronized void write(int sample) throws IOException {
    out.write(sample);
    ++bytes;
  }

  @Override
  public synchronized void write(byte[] samples, int start, int count) throws IOException {
    out.write(samples, start, count);
    bytes += count;
  }

  /** False, and there is no file, when there was no sound. */
  synchronized boolean finish(int channels, int rate) throws IOException {
    out.close();
    if (bytes == 0) {
      file.delete();
      return false;
    }
    ByteBuffer header = ByteBuffer.allocate(HEADER).order(ByteOrder.LITTLE_ENDIAN);
    header.put(ascii("RIFF")).putInt(HEADER - 8 + bytes).put(ascii("WAVEfmt ")).putInt(16);
    header.putShort((short) 1).putShort((short) channels).putInt(rate).putInt(rate * channels * 2);
    header.putShort((short) (channels * 2)).putShort((short) 16).put(ascii("data")).putInt(bytes);
    try (RandomAccessFile start = new RandomAccessFile(file, "rw")) {
      start.write(header.array());
    }
    return true;
  }

  private static byte[] ascii(String text) {
    return text.getBytes(StandardCharsets.US_ASCII);
  }
}

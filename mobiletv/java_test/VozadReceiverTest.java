import java.io.ByteArrayInputStream;
import java.util.Arrays;
import java.util.Random;
import talvane.quillon.VozadReceiver;

/** The player receives what a tuner of the application gives. */
class VozadReceiverTest {
  /** The first bytes on a frequency; null when nothing is received, or the choice of packets isn't as it should be. */
  static native byte[] receive(int frequency, int size);

  public static void main(String[] arguments) {
    System.loadLibrary("mobiletv_test_natives");
    assert receive(473143, 1) == null : "there is no tuner";

    byte[] sent = new byte[2000 * 188];
    new Random(1).nextBytes(sent);
    VozadReceiver.broadcast = () -> new ByteArrayInputStream(sent);
    VozadReceiver.bytesPerSecond = 4_000_000;
    assert Arrays.equals(sent, receive(473143, sent.length));

    VozadReceiver.broadcast = () -> null;
    assert receive(473143, 1) == null : "there is no signal";
  }
}

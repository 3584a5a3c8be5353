import platform.testing.HandsetLog;

/** The library starts up while it loads, and leaves the Java machine's own handling of null pointers as it was. */
class LibraryLoadTest {
  public static void main(String[] arguments) {
    System.loadLibrary("mobiletv");
    String capabilities = System.getenv("QEMU_CPU") == null ? "0x23" : "0x3";
    String[] lines = HandsetLog.takeLines();
    assert lines.length > 0 && lines[0].equals("3/MERODAX_API: detected CPU capacity = " + capabilities + "\r\n")
        : String.join("", lines);

    // Often enough that compiled code, which relies on the processor's faults, meets a null pointer too.
    int caught = 0;
    for (int i = 1; i <= 200000; ++i) {
      Object object = i % 40000 == 0 ? null : arguments;
      try {
        object.hashCode();
      } catch (NullPointerException expected) {
        ++caught;
      }
    }
    assert caught == 5 : caught;
  }
}

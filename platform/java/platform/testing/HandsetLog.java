package platform.testing;

/** What tests see of the handset's log (platform/log_lines.h). */
public final class HandsetLog {
  static {
    System.loadLibrary("java_testing");
  }

  private HandsetLog() {}

  /** The lines since the last call, oldest first, each as "priority/tag: text". */
  public static native String[] takeLines();
}

package talvane.quillon;

/** The player's log. */
public final class Util {
  private Util() {}

  public static native void log(String text);
}

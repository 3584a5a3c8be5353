package android.os;

public final class Build {
  private Build() {}

  /** The system's version. */
  public static final class VERSION {
    private VERSION() {}

    public static final int SDK_INT = 21;
  }
}

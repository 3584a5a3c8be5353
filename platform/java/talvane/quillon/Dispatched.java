package talvane.quillon;

/** What {@link EGLActivity#dispatch} has done on the player's thread. */
public interface Dispatched {
  void dispatch();
}

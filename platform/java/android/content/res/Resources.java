package android.content.res;

import java.util.Map;

/** Values of an application by their identifiers (the constants of its R classes). */
public class Resources {
  private final Map<Integer, Integer> values;

  public Resources(Map<Integer, Integer> values) {
    this.values = Map.copyOf(values);
  }

  /** As 0xAARRGGBB. */
  public int getColor(int id) {
    return value(id);
  }

  public int getDimensionPixelSize(int id) {
    return value(id);
  }

  private int value(int id) {
    Integer value = values.get(id);
    if (value == null) throw new IllegalArgumentException("no resource " + id);
    return value;
  }
}

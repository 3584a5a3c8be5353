package android.content.res;

/** The files that ship inside an application: those of a folder. platform/assets.cc reads the field by its name. */
public final class AssetManager {
  private final String folder;

  public AssetManager(String folder) {
    this.folder = folder;
  }
}

package android.content;

import android.content.res.AssetManager;
import android.content.res.Resources;

/** What an application carries with it. */
public class Context {
  private final AssetManager assets;
  private final Resources resources;

  public Context(AssetManager assets, Resources resources) {
    this.assets = assets;
    this.resources = resources;
  }

  public AssetManager getAssets() {
    return assets;
  }

  public Resources getResources() {
    return resources;
  }
}

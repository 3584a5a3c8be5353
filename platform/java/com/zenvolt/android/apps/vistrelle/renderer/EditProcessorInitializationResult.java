package com.zenvolt.android.apps.vistrelle.renderer;

/** What became of a photo that was opened, and of its stored edit. */
public class EditProcessorInitializationResult {
  public boolean jniInitializationSuccess;
  public boolean setEditListSuccess;
}

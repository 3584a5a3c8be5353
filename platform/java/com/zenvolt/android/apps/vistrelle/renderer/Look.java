package com.zenvolt.android.apps.vistrelle.renderer;

import android.graphics.Bitmap;

/** One of the looks that a photo can have, with a small picture of the photo in it. */
public record Look(Bitmap thumbnail, String name, int color, int firstId, int secondId) {}

package com.zenvolt.android.apps.vistrelle.fragments;

/** The identifiers of the resources that the photo editor's preview uses (see android.content.res.Resources). */
public final class R {
  private R() {}

  public static final class color {
    private color() {}

    public static final int qdx_main_background = 0x7f010000;
    public static final int qdx_crop_fixed_aspect_ratio = 0x7f010001;
  }

  public static final class dimen {
    private dimen() {}

    public static final int qdx_crop_rectangle_border_width = 0x7f020000;
    public static final int qdx_crop_rectangle_corner_size = 0x7f020001;
    public static final int qdx_crop_frame_corner_width = 0x7f020002;
    public static final int qdx_crop_rectangle_rule_of_thirds_width = 0x7f020003;
    public static final int qdx_easter_egg_size = 0x7f020004;
  }
}

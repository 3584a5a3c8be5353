package talvane.quillon;

/** How the application controls the player. Any thread may call; times are in milliseconds. */
public final class Native {
  private Native() {}

  /** What {@link #channel_info} fills in. */
  public static class ChannelInfo {
    public int channel_id;
    public int ca_system_id;
  }

  /** What {@link #epg_info} fills in: seconds since 1970, and seconds. */
  public static class EventInfo {
    public int time;
    public int duration;
  }

  public static native int open_device();

  public static native int close_device();

  /** Returns when the player can be used: 0, or -1 when it has ended. */
  public static native int wait_ready();

  /** The number of channels found on a frequency. */
  public static native int scan_dvb(int mode, int frequency, int bandwidth);

  public static native int tune_dvb(int mode, int frequency, int bandwidth, int subChannel, int channelId);

  public static native int signal_quality();

  /** 0, or the number of channels when there is none with this index. Names end with a 0. */
  public static native int channel_info(int index, short[] name, Object info);

  /** 0, or the number of events when there is none with this index. */
  public static native int epg_info(int channelId, int index, Object info, short[] title, short[] text);

  /** 1 pauses, 0 goes on, -1 asks. */
  public static native int play_pause(int state);

  /** -1 asks for the position, -2 for the length. */
  public static native long seek(long position);

  public static native int open_file(String path);

  public static native int close_file();

  public static native long get_file_time(String path);

  /** Starts a recording; "" ends it, "/" asks whether there is one. */
  public static native int record(String path);

  public static native int record_time();

  public static native int snapshot(String path);

  /** 1 fills the screen, 2 never enlarges, else pictures are stretched. */
  public static native int set_display_mode(int mode);

  /** 0 the left channel, 1 the right one, else stereo. */
  public static native int set_audio_mode(int mode);

  public static native void set_subtitle_enable(int enable);

  public static native void set_language(String language);

  /** The length of the parameter sets, of which the array gets what there is room for. */
  public static native int get_h264_decoding_param(byte[] out);

  public static native void redraw(int x, int y);
}

#pragma once

#include "mobiletv/output/video_picture.h"
#include "mobiletv/widgets/control.h"

// Items with icons, such as the files of a folder, in columns from top to bottom. The handler is called with a double
// click on an item, which is then selected.
class ListView2 : public Control {
 public:
  static constexpr int kIconSize = 16;  // in pixels, both ways

  struct Item {
    String text;
    int icon;  // its number in the strip; below 0: none
  };
  Vector<Item> items;
  int selected = -1;

  // Takes the icons from a picture that has them below each other.
  void set_icons(const VideoPicture& strip);

  void on_mouse(const WindowEvent& event) override;
  void on_draw(DC& dc) override;

 private:
  void lay_out(int width, int height);
  int item_at(int x, int y) const;
  int draw_column(DC& dc, int first, int x) const;

  Surface icons_;  // in the format of every display
  PoolPtr<uint8_t> icon_pixels_;
  int rows_ = 1;       // of a column
  Vector<int> edges_;  // the right ones of the columns that are seen
};

#pragma once

#include "mobiletv/widgets/control.h"

// A line of text that the user edits. Give it VIEW_ACTIVATABLE: then it gets keys, and shows its cursor, only after a
// press on it. The handler is called when the text has changed.
class EditBox2 : public Control {
 public:
  static constexpr uint32_t READ_ONLY = VIEW_CUSTOM;

  // The selection lies between these two places in the text, whichever comes first. Places behind a text that has
  // become shorter count as its end.
  int anchor = 0;
  int cursor = 0;

  void on_mouse(const WindowEvent& event) override;
  int on_key(const WindowEvent& event) override;
  void on_draw(DC& dc) override;

  void erase_text_sel();

 protected:
  void clamp_selection();

 private:
  int place_at(int x) const;
  bool move_cursor(int key);
  bool erase(int key);
  void type(char16_t unit);
};

// A combo box: a line of text with a list of proposals, from which alone the user can choose when it is READ_ONLY. The
// list lies below it and over the parent's other views.
class ComboBox2 : public EditBox2 {
 public:
  class ComboBoxView : public ScrollView {
   public:
    explicit ComboBoxView(ComboBox2& owner);

    void on_mouse(const WindowEvent& event) override;
    void on_draw(DC& dc) override;

    StringList items;
    int selected = -1;

   private:
    ComboBox2& owner_;
  };

  ComboBoxView list{*this};

  void on_mouse(const WindowEvent& event) override;
  void on_draw(DC& dc) override;

 private:
  void open();
  void close();
  void select(int item);
};

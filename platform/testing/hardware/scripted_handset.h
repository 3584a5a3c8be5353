#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/testing/handset.h"
#include "platform/testing/hardware/picture.h"

namespace platform {

// A simulated handset with a screen, keys, a touch panel and the chips behind the hardware modules, for tests of the
// engineering programs. What the chips do is scripted: each file of devices/ says in its first comment what its script
// may hold. The same hardware serves a program started with StartProgram and code that runs in the test itself.
class ScriptedHandset : public Handset {
 public:
  struct Screen {
    int width = 480;
    int height = 800;
    int bits = 32;    // of a pixel; 16 for RGB 565
    int padding = 0;  // bytes behind each row
    int pages = 2;
  };
  explicit ScriptedHandset(const Screen& screen);
  ScriptedHandset() : ScriptedHandset(Screen{}) {}

  pid_t StartProgram(const std::string& program, const std::vector<std::string>& arguments = {},
                     const std::vector<std::string>& environment = {});

  // The lines of /script/NAME.
  void Script(const std::string& name, std::string_view lines) const { Write("/script/" + name, lines); }

  // What programs have asked of the hardware so far, as the files of devices/ record it; only the calls that begin with
  // `start`.
  std::vector<std::string> Calls(const std::string& start = "") const;

  Picture ShownPicture() const;

  // An input event to everyone who has /dev/input/eventNUMBER open. The handset comes with the touch panel (0) and the
  // keys (1); another device is there once AddInput has named it.
  void AddInput(int number, const std::string& name, std::string_view axes = "") const;
  void Send(int number, int type, int code, int value) const;

  void Press(int key) const;  // and lets go
  // The finger's place in pixels; the panel reports it in units of its own.
  void TouchDown(int x, int y) const;
  void TouchMove(int x, int y) const;
  void TouchUp() const;
  void Tap(int x, int y) const;

 private:
  void SendPlace(int x, int y) const;

  Screen screen_;
};

}  // namespace platform

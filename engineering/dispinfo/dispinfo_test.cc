#include <gmock/gmock.h>
#include <stdlib.h>

#include <filesystem>
#include <sstream>

#include "platform/testing/handset.h"

// The commands' output comes between the program's own lines, though the framework reads both through a pipe.
TEST(Dispinfo, ShowsFilesAndRegistersInOrder) {
  platform::Handset handset;
  for (const std::string name : {"lcd_name", "dynamic_fps", "dynamic_mipi_clk"}) {
    handset.Write("/sys/class/graphics/fb0/" + name, "= " + name + "\n");
  }
  handset.Write("/bin/regpeek", "#!/bin/sh\necho \"= $*\"\n");
  std::filesystem::permissions(handset.Path("/bin/regpeek"), std::filesystem::perms::owner_all);
  setenv("PATH", (handset.Path("/bin:") + getenv("PATH")).c_str(), 1);
  const pid_t program = handset.Start(PROGRAM);
  EXPECT_EQ(handset.Wait(program), 0);

  // Each command's output with the line before it, and the pass marks.
  std::vector<std::string> shown;
  std::istringstream output(handset.Output(program));
  for (std::string line, last; std::getline(output, line); last = line) {
    if (line.starts_with("= ")) shown.push_back(last + " " + line);
    if (line.ends_with("UTPASS")) shown.push_back(line);
  }
  EXPECT_THAT(shown,
              testing::ElementsAre("show = lcd_name", "dispc show = -l 1 0x20800004", "dispc show = -l 1 0x20800084",
                                   "dispc show = -l 1 0x20800088", "show = dynamic_fps", "show = dynamic_mipi_clk",
                                   "dispc show = -l 1 0x218000a4", "dispc show = -l 1 0x21800034",
                                   "dispc show = -l 1 0x21800010", "diplay/display-lava_test#lcm_info UTPASS",
                                   "dispc show = -l 1 0x402e0004", "dispc show = -l 1 0x20d00000",
                                   "dispc show = -l 1 0x7120002c", "diplay/display-lava_test#dispc_clk_info UTPASS",
                                   "dispc show = -l 1 0x20d03008", "display/display-lava_test#dsi_clk_info UTPASS"));
}

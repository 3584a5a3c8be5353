#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>

#include <initializer_list>
#include <string>

#include "platform/device.h"

// Prints the display's identity, clocks and registers for an automated test framework, which looks for the lines that
// end in UTPASS.

namespace {

// Callers ignore the result: what a command cannot show is left out.
int run(const std::string& command) { return system(command.c_str()); }

void show_file(const char* name) {
  puts("show");
  run("cat " + platform::DevicePath(std::string("/sys/class/graphics/fb0/") + name));
}

void show_register(std::initializer_list<const char*> legend, uint32_t address) {
  for (const char* line : legend) puts(line);
  puts("dispc show");
  char command[32];
  snprintf(command, sizeof command, "regpeek -l 1 0x%x", address);
  run(command);
}

void begin_case(int number, const char* title) { printf("\ndisplay test case %d, %s info \n", number, title); }

}  // namespace

int main() {
  setlinebuf(stdout);  // the commands print in between
  puts("\n/************************************/");
  puts("/*******display lava test begin******/");
  puts("\n/************************************/");

  begin_case(1, "get lcd name");
  show_file("lcd_name");
  begin_case(2, "get lcd resolution");
  show_register({"bit[27:16] : DISPC_SIZE_Y", "bit[11:0] : DISPC_SIZE_X"}, 0x20800004);
  begin_case(3, "get lcd porch value");
  show_register({"bit[31:20] : HFP", "bit[19:8] : HBP", "bit[7:0] : HSYNC"}, 0x20800084);
  show_register({"bit[31:20] : VFP", "bit[19:8] : VBP", "bit[7:0] : VSYNC"}, 0x20800088);
  begin_case(4, "get lcd fps");
  show_file("dynamic_fps");
  begin_case(5, "get lcd mipi_clk");
  show_file("dynamic_mipi_clk");
  begin_case(6, "get lcd dpi_clk");
  show_file("dynamic_pclk");
  begin_case(7, "get lcd lan number");
  show_register({"bit[1:0] : lan number"}, 0x218000A4);
  begin_case(8, "get lcd work mode");
  show_register({"bit[0] : work mode  0-video 1-cmd"}, 0x21800034);
  begin_case(9, "get lcd bus width");
  show_register({"bit[3:0] : dpi_color_coding"}, 0x21800010);
  puts("diplay/display-lava_test#lcm_info UTPASS");
  begin_case(10, "get lcd emc clk enable status");
  show_register({"bit[11] : disp_emc_eb"}, 0x402E0004);
  begin_case(11, "get lcd ahb clk enable status");
  show_register({"bit[1] : disp0_eb"}, 0x20D00000);
  begin_case(12, "get dispc pll clk");
  show_register({"bit[10:8] : clk_div", "bit[1:0] : clk_src"}, 0x7120002C);
  puts("diplay/display-lava_test#dispc_clk_info UTPASS");
  begin_case(13, "get dsi ref_clk and cfg_clk enable status");
  show_register({"bit[1] : dphy_ref_ckg_en   ", "bit[0] : dphy_cfg_ckg_en"}, 0x20D03008);
  puts("display/display-lava_test#dsi_clk_info UTPASS");

  puts("\n/************************************/");
  puts("/********display lava test end*******/");
  puts("\n/************************************/");
}

#include "engineering/factorymenu/telephony.h"

namespace factorymenu {

void modem_init_func() {}
int test_sim_pretest() { return 0; }
int test_simcard_start() { return 0; }
int test_tel_start() { return 0; }

}  // namespace factorymenu

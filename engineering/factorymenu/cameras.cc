#include "engineering/factorymenu/cameras.h"

namespace factorymenu {

int test_fcamera_start() { return 0; }
int test_bcamera_start() { return 0; }
int test_mtv_start() { return 0; }

}  // namespace factorymenu

#include "engineering/factorymenu/information.h"

namespace factorymenu {

void test_version_show() {}
void test_phone_info_show() {}
void test_cali_info() {}

}  // namespace factorymenu

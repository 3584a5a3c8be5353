#pragma once

// Screens that show what the handset is, until the operator goes back. They run on the menu's thread.
namespace factorymenu {

void test_version_show();
void test_phone_info_show();
void test_cali_info();

}  // namespace factorymenu

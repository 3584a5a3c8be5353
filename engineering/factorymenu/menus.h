#pragma once

// What the operator walks through. All of it runs on the main thread.
namespace factorymenu {

// The menu on which the program starts. Never returns.
void show_root_menu();

// The lists of single tests. Each choice runs one and writes the results.
void show_phone_test_menu();
void show_pcba_test_menu();
void show_suggestion_test_menu();

// The lists with the results so far; a choice runs that test again.
void show_phone_test_result();
void show_pcba_test_result();
void show_suggestion_test_result();

// Reboot, power off and factory reset.
void show_phone_info_menu();

// All tests of the phone or of the board, one after the other.
void auto_all_test();
void PCBA_auto_all_test();

// Tell the operator, for a moment, that the tests are not all there and that results are not kept.
void show_bad_configuration();
void show_no_result_file();

}  // namespace factorymenu

#pragma once

#include <string>
#include <vector>

namespace factorymenu {

// Shows a menu until an item is chosen and returns its index, or -1 when the operator goes back, which the root menu
// does not allow. It opens on the page of the item `selected`. Rows of the form "title:state" are green for a state
// with "success" and red for one with "fail".
int ui_show_menu(const std::string& title, const std::vector<std::string>& items, bool is_root, int selected);

}  // namespace factorymenu

#pragma once

#include <string>
#include <vector>

// What the scripted hardware does stands in files /script/NAME of the simulated handset, one thing in a line. What
// programs ask of it goes to /script/calls, one call in a line. Any thread.
namespace platform {

std::vector<std::string> ScriptLines(const std::string& name);

// The rest of the first line that begins with `key` and a blank; `otherwise` without one.
std::string ScriptValue(const std::string& name, const std::string& key, const std::string& otherwise);

// False for hardware, by its id or its device's path, that a line of /script/absent names.
bool IsPresent(const std::string& hardware);

void RecordCall(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace platform

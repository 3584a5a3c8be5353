#pragma once

#include <sys/types.h>

#include <string>

// The services and processes of the running system.
namespace autotestd {

// Brings a service of init to "running" or "stopped": 0 once it is there, -1 when there is no such service or it does
// not follow.
int utilEnableService(const std::string& name);
int utilDisableService(const std::string& name);

// The first process whose name contains `name`, or -1.
pid_t utilGetPidByName(const std::string& name);

}  // namespace autotestd

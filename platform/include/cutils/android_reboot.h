#pragma once

#define ANDROID_RB_RESTART 0xDEAD0001
#define ANDROID_RB_POWEROFF 0xDEAD0002
#define ANDROID_RB_RESTART2 0xDEAD0003

#ifdef __cplusplus
extern "C" {
#endif

// Ends the system in the way that the command says; argument names the mode to start in, for RESTART2.
// Here it is only recorded.
int android_reboot(unsigned int command, int flags, const char* argument);

#ifdef __cplusplus
}
#endif

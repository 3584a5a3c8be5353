#pragma once

#ifdef __cplusplus
extern "C" {
#endif

enum { PARTIAL_WAKE_LOCK = 1 };

// A held lock keeps the handset from sleeping. Negative on failure.
int acquire_wake_lock(int lock, const char* name);
int release_wake_lock(const char* name);

// 1 switches the screen on. Negative on failure.
int set_screen_state(int on);

#ifdef __cplusplus
}
#endif

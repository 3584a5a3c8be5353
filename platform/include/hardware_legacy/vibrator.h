#pragma once

#ifdef __cplusplus
extern "C" {
#endif

// 0 on success, -1 with errno on failure.
int vibrator_on(int milliseconds);
int vibrator_off(void);

#ifdef __cplusplus
}
#endif

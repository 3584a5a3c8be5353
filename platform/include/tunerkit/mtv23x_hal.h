#pragma once

#include <stdint.h>

// The kit of the MTV23x ISDB-T tuner. Operations fail with a negative result. One tuner, any thread.

#ifdef __cplusplus
extern "C" {
#endif

typedef struct {
  int32_t lock;
  int32_t signal_quality;
  int32_t reserved[4];
} Mtv23xSignalInfo;

int MTV23xHAL_OpenDevice(void);
int MTV23xHAL_CloseDevice(void);
int MTV23xHAL_Start(int mode);                                                     // as for MtvHAL_Start
int MTV23xHAL_End(void);                                                           // powers it down and ends the stream
int MTV23xHAL_ScanChannel(int area, int mode, int frequency_khz, int subchannel);  // locks
int MTV23xHAL_GetSignalInfo(Mtv23xSignalInfo* info);
int MTV23xHAL_StartTS(void);
int MTV23xHAL_StopTS(void);
int MTV23xHAL_IsTSStarted(void);                               // non-zero while the stream runs
int MTV23xHAL_ReadTS(uint8_t* buffer, int size, int* length);  // whole packets of 188 bytes, perhaps none yet

#ifdef __cplusplus
}
#endif

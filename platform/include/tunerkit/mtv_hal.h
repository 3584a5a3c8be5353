#pragma once

#include <stdint.h>

// The kit of the MN8855x ISDB-T tuner. Operations give 0 on success unless said otherwise. One tuner, any thread.

#ifdef __cplusplus
extern "C" {
#endif

enum { MTV_START_ONE_SEGMENT = 1, MTV_START_FULL_SEGMENT = 3 };
enum { MTV_CHANNEL_NOT_DETECTED = -4 };
enum { MTV_STATE_LOCKED = 1 };
enum { MTV_PERIODIC_SIGNAL_INFO = 1, MTV_PERIODIC_TS_INFO = 2 };  // jobs of the periodic timer

typedef struct {
  int32_t lock;
  int32_t antenna_level;
  int32_t bit_error_rate;
  int32_t carrier_to_noise;
  int32_t packet_error_rate;
  int32_t rssi;
} MtvSignalInfo;

int MtvHAL_OpenDevice(void);
int MtvHAL_CloseDevice(void);
int MtvHAL_Start(int mode);                                                     // powers the tuner up
int MtvHAL_End(void);                                                           // powers it down and ends the stream
int MtvHAL_IsDevicePowerOn(void);                                               // non-zero while powered
int MtvHAL_ScanChannel(int area, int mode, int frequency_khz, int subchannel);  // locks, or MTV_CHANNEL_NOT_DETECTED
int MtvHAL_GetState(int32_t* state);
int MtvHAL_GetSignalInfo(MtvSignalInfo* info, int layer);
int MtvHAL_StartTS(void);
int MtvHAL_StopTS(void);
int MtvHAL_ReadTS(uint8_t* buffer, int size, int* length);  // whole packets of 188 bytes, perhaps none yet
int MtvHAL_TimeElapse(int restart);                         // milliseconds since the last restart

// The timer that runs once a second while the stream runs, and the jobs that wait for it.
void def_dm_timer(void (*handler)(void));
void suspend_dm_timer(void);
uint32_t get_periodic_debug_info_mask(void);
void clear_periodic_debug_info_mask(void);

#ifdef __cplusplus
}
#endif

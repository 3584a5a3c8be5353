#include <tunerkit/mtv23x_hal.h>
#include <tunerkit/mtv_hal.h>

// This machine has no tuner: opening one fails, and nothing else succeeds either.
int MtvHAL_OpenDevice() { return -1; }
int MtvHAL_CloseDevice() { return -1; }
int MtvHAL_Start(int) { return -1; }
int MtvHAL_End() { return -1; }
int MtvHAL_IsDevicePowerOn() { return 0; }
int MtvHAL_ScanChannel(int, int, int, int) { return MTV_CHANNEL_NOT_DETECTED; }
int MtvHAL_GetState(int32_t*) { return -1; }
int MtvHAL_GetSignalInfo(MtvSignalInfo*, int) { return -1; }
int MtvHAL_StartTS() { return -1; }
int MtvHAL_StopTS() { return -1; }
int MtvHAL_ReadTS(uint8_t*, int, int* length) {
  *length = 0;
  return -1;
}
int MtvHAL_TimeElapse(int) { return 0; }

void def_dm_timer(void (*)()) {}
void suspend_dm_timer() {}
uint32_t get_periodic_debug_info_mask() { return 0; }
void clear_periodic_debug_info_mask() {}

int MTV23xHAL_OpenDevice() { return -1; }
int MTV23xHAL_CloseDevice() { return -1; }
int MTV23xHAL_Start(int) { return -1; }
int MTV23xHAL_End() { return -1; }
int MTV23xHAL_ScanChannel(int, int, int, int) { return -1; }
int MTV23xHAL_GetSignalInfo(Mtv23xSignalInfo*) { return -1; }
int MTV23xHAL_StartTS() { return -1; }
int MTV23xHAL_StopTS() { return -1; }
int MTV23xHAL_IsTSStarted() { return 0; }
int MTV23xHAL_ReadTS(uint8_t*, int, int* length) {
  *length = 0;
  return -1;
}

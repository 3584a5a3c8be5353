#pragma once

#include <hardware/hardware.h>
#include <pthread.h>
#include <stddef.h>
#include <stdint.h>

// The satellite receiver: module "gps", device "gps". Callbacks come on threads of the module.

#define GPS_HARDWARE_MODULE_ID "gps"
#define GPS_MAX_SVS 32
#define GPS_DELETE_ALL 0xFFFF

#ifdef __cplusplus
extern "C" {
#endif

typedef struct {
  size_t size;
  uint16_t flags;
  double latitude;
  double longitude;
  double altitude;
  float speed;
  float bearing;
  float accuracy;
  int64_t timestamp;
} GpsLocation;

typedef struct {
  size_t size;
  uint16_t status;
} GpsStatus;

typedef struct {
  size_t size;
  int prn;
  float snr;
  float elevation;
  float azimuth;
} GpsSvInfo;

typedef struct {
  size_t size;
  int num_svs;  // comes from the module: not always within sv_list
  GpsSvInfo sv_list[GPS_MAX_SVS];
  uint32_t ephemeris_mask;
  uint32_t almanac_mask;
  uint32_t used_in_fix_mask;
} GpsSvStatus;

typedef struct {
  size_t size;
  void (*location)(GpsLocation* location);
  void (*status)(GpsStatus* status);
  void (*sv_status)(GpsSvStatus* status);
  void (*nmea)(int64_t timestamp, const char* sentence, int length);
  void (*set_capabilities)(uint32_t capabilities);
  void (*acquire_wakelock)(void);
  void (*release_wakelock)(void);
  pthread_t (*create_thread)(const char* name, void (*start)(void*), void* argument);
  void (*request_utc_time)(void);
} GpsCallbacks;

// Each operation gives 0 on success. The callbacks must outlive the module's use.
typedef struct {
  size_t size;
  int (*init)(GpsCallbacks* callbacks);
  int (*start)(void);
  int (*stop)(void);
  void (*cleanup)(void);
  int (*inject_time)(int64_t time, int64_t reference, int uncertainty);
  int (*inject_location)(double latitude, double longitude, float accuracy);
  void (*delete_aiding_data)(uint16_t flags);
} GpsInterface;

struct gps_device_t {
  struct hw_device_t common;
  const GpsInterface* (*get_gps_interface)(struct gps_device_t* device);
};

#ifdef __cplusplus
}
static_assert(sizeof(void*) != 4 || (sizeof(GpsCallbacks) == 40 && sizeof(GpsSvInfo) == 20));
#endif

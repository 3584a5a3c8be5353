#pragma once

#include <hardware/hardware.h>
#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

// The Bluetooth adapter: module "bluetooth", device "bluetooth". Callbacks come on threads of the module.

#define BT_HARDWARE_MODULE_ID "bluetooth"

#ifdef __cplusplus
extern "C" {
#endif

enum { BT_STATUS_SUCCESS, BT_STATUS_FAIL, BT_STATUS_NOT_READY, BT_STATUS_NOMEM, BT_STATUS_BUSY, BT_STATUS_DONE };
enum { BT_STATE_OFF, BT_STATE_ON };
enum { BT_DISCOVERY_STOPPED, BT_DISCOVERY_STARTED };
enum {
  BT_PROPERTY_BDNAME = 1,
  BT_PROPERTY_BDADDR = 2,
  BT_PROPERTY_ADAPTER_SCAN_MODE = 7,
  BT_PROPERTY_REMOTE_RSSI = 11
};
enum { BT_SCAN_MODE_CONNECTABLE_DISCOVERABLE = 2 };

typedef struct {
  uint8_t address[6];
} bt_bdaddr_t;

typedef struct {
  int type;
  int len;
  void* val;  // a name has no end character; an RSSI is one signed byte
} bt_property_t;

// Entries that neither program serves stay empty and are of one plain type.
typedef struct {
  size_t size;
  void (*adapter_state_changed)(int state);
  void (*adapter_properties)(void);
  void (*remote_device_properties)(void);
  void (*device_found)(int count, bt_property_t* properties);
  void (*discovery_state_changed)(int state);
  void (*pin_request)(void);
  void (*ssp_request)(void);
  void (*bond_state_changed)(void);
  void (*acl_state_changed)(void);
  void (*thread_event)(int event);
  void (*dut_mode_receive)(void);
  void (*le_test_mode)(void);
  void (*energy_info)(void);
  void (*reserved)(void);
} bt_callbacks_t;

typedef struct {
  size_t size;
  bool (*set_wake_alarm)(uint64_t delay_ms, bool should_wake, void (*callback)(void* data), void* data);
  int (*acquire_wake_lock)(const char* name);
  int (*release_wake_lock)(const char* name);
} bt_os_callouts_t;

// Each operation gives a status. Records handed over must outlive the module's use.
typedef struct {
  size_t size;
  int (*init)(bt_callbacks_t* callbacks);
  int (*enable)(bool guest_mode);
  int (*disable)(void);
  void (*cleanup)(void);
  void (*reserved1[2])(void);
  int (*set_adapter_property)(const bt_property_t* property);
  void (*reserved2[7])(void);
  int (*start_discovery)(void);
  int (*cancel_discovery)(void);
  void (*reserved3[11])(void);
  int (*set_os_callouts)(bt_os_callouts_t* callouts);
} bt_interface_t;

struct bluetooth_device_t {
  struct hw_device_t common;
  const bt_interface_t* (*get_bluetooth_interface)(void);
};

#ifdef __cplusplus
}
static_assert(offsetof(bt_interface_t, start_discovery) == 15 * sizeof(void*));
static_assert(offsetof(bt_interface_t, set_os_callouts) == 28 * sizeof(void*));
static_assert(sizeof(void*) != 4 || (sizeof(bt_callbacks_t) == 60 && sizeof(bt_os_callouts_t) == 16));
#endif

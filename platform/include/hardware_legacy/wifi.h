#pragma once

#include <stddef.h>

// The Wi-Fi driver and the supplicant that drives it. 0 is success unless said otherwise.

#ifdef __cplusplus
extern "C" {
#endif

int is_wifi_driver_loaded(void);  // 1 or 0
int wifi_load_driver(void);
int wifi_unload_driver(void);
int wifi_start_supplicant(int p2p);
int wifi_stop_supplicant(int p2p);
int wifi_connect_to_supplicant(void);
void wifi_close_supplicant_connection(void);  // wakes a waiter, whose event is then a "TERMINATING" one

// *length holds the room for the reply and then its length; the reply has no end character.
int wifi_command(const char* command, char* reply, size_t* length);

// Blocks until the supplicant reports something. Gives the length of the text, which ends with a zero.
int wifi_wait_for_event(char* event, size_t size);

#ifdef __cplusplus
}
#endif

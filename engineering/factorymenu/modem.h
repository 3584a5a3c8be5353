#pragma once

#include <mutex>
#include <optional>
#include <string>

// The modem: the AT channels of its SIM cards, and what it says about itself. Any thread.
namespace factorymenu {

bool is_lte_modem();
int sim_count();  // 1 or 2; 0 when the handset does not say

// The device of one of the modem's channels: 0 and 3 say what happens, 1 and 4 take commands for the first and the
// second SIM card, and 2 takes those of a call.
std::string modem_channel(int number);

// Opens the AT channels, waits until the modem answers and reads its identity; the body of a thread.
void modem_init_func();

// Whether that came to its end.
bool modem_ready();

// Held by whoever sets the modem up with several commands.
extern std::mutex modem_lock;

// AtChannel::tel_send_at on the channel of a SIM card, from 0. Nothing before it is open.
std::optional<std::string> modem_send_at(int sim, const std::string& command, int seconds = 5, size_t size = 1024);

// What the modem has said; empty texts before.
struct ModemIdentity {
  std::string version;
  std::string gsm_calibration, wcdma_calibration, lte_calibration;
  std::string imei[2];
};
ModemIdentity modem_identity();

}  // namespace factorymenu

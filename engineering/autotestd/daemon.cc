#include "engineering/autotestd/daemon.h"

#include <errno.h>
#include <hardware_legacy/power.h>
#include <poll.h>
#include <signal.h>
#include <string.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <thread>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/key_input.h"
#include "engineering/autotestd/services.h"
#include "engineering/autotestd/test_driver.h"
#include "engineering/autotestd/version.h"
#include "engineering/little_endian.h"
#include "engineering/trusted_peers/trusted_peers.h"

namespace autotestd {
namespace {

using namespace std::chrono_literals;

constexpr char kServer[] = "eng_autotst_sck";
constexpr char kHello[] = "ImAutotest";
constexpr char kWakeLock[] = "wl_autotest";

int end_event = -1;  // an eventfd, readable once the daemon is to end

// Wakes the request loop, which cleans up, wherever it waits. A second signal ends the process at once. This has a
// thread of its own, because a signal handler could not wake who waits for a key.
void signalProcess(sigset_t signals) {
  int signal = 0;
  sigwait(&signals, &signal);
  log_warning("On signal: %d", signal);
  eventfd_write(end_event, 1);
  inputStop();
  sigwait(&signals, &signal);
  _exit(128 + signal);
}

// Before there are other threads, which then leave these signals to that one.
void catch_signals() {
  end_event = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  signal(SIGPIPE, SIG_IGN);  // a reader that has gone makes only that write fail
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGHUP);
  sigaddset(&signals, SIGABRT);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  std::thread(signalProcess, signals).detach();
}

// Waits at most that time for the end.
bool is_ending(std::chrono::milliseconds timeout) {
  pollfd end = {end_event, POLLIN, 0};
  return poll(&end, 1, static_cast<int>(timeout.count())) > 0;
}

// Positive when the socket is ready, 0 after the time or when the daemon ends, negative on failure.
int wait_for(const char* function, int socket, short events, int timeout_ms) {
  pollfd waits[] = {{socket, events, 0}, {end_event, POLLIN, 0}};
  errno = 0;
  const int result = poll(waits, 2, timeout_ms);
  if (result < 0 && errno != EINTR) {
    write_log(LogLevel::kError, "%s(): poll() error: %s", function, strerror(errno));
    return result;
  }
  if (result == 0) write_log(LogLevel::kInfo, "%s(): poll() timeout: %d ms", function, timeout_ms);
  if (result <= 0) return 0;
  if (waits[0].revents & (POLLERR | POLLHUP | POLLNVAL)) {
    write_log(LogLevel::kError, "%s(): poll() returned  success (%d), but with an unexpected revents bitmask: %#x",
              function, result, waits[0].revents);
    return -1;
  }
  return waits[0].revents;
}

// The bytes read, 0 after the time, negative when the connection is over.
ssize_t asynRead(int socket, std::span<uint8_t> buffer, int timeout_ms) {
  const int ready = wait_for(__func__, socket, POLLIN, timeout_ms);
  if (ready <= 0) return ready;
  const ssize_t count = TEMP_FAILURE_RETRY(read(socket, buffer.data(), buffer.size()));
  log_info("read %zd bytes", count);
  return count == 0 ? -1 : count;
}

// Writes the buffer once the socket takes it. The bytes written, 0 after the time, negative on failure.
ssize_t asynWrite(int socket, std::span<const uint8_t> buffer, int timeout_ms) {
  const int ready = wait_for(__func__, socket, POLLOUT, timeout_ms);
  if (ready <= 0) return ready;
  const ssize_t count = TEMP_FAILURE_RETRY(write(socket, buffer.data(), buffer.size()));
  log_info("write %zd bytes", count);
  return count;
}

// The connected socket on which the daemon has announced itself, or -1.
int connect_server() {
  const int server = connect_trusted_server(kServer);
  if (server >= 0 && write(server, kHello, strlen(kHello)) == static_cast<ssize_t>(strlen(kHello))) return server;
  log_error("error: sck = %d, errno = %d", server, errno);
  if (server >= 0) close(server);
  return -1;
}

// Answers the requests until the connection is over or the daemon ends. Whether there were any.
bool serve(int server) {
  log_info("aha, im connect to server.");
  bool has_served = false;
  std::array<uint8_t, kMessageSize> request, reply;
  while (!is_ending(0ms)) {
    const ssize_t received = asynRead(server, request, 30'000);
    log_info("autotest_main rcv_cnt=%zd,errno=%d", received, errno);
    if (received < 0) break;
    if (received == 0) continue;
    has_served = true;
    log_info("rcv cnt = %zd", received);
    reply.fill(0);
    const int length = test_DoTest(std::span(request).first(received), reply);
    std::array<uint8_t, 4> length_word;
    put_le32(length_word.data(), static_cast<uint32_t>(length));
    // Without its length the PC would take the reply for one.
    if (asynWrite(server, length_word, 3'000) == 4 && length > 0)
      asynWrite(server, std::span(reply).first(length), 4'000);
  }
  return has_served;
}

void stop_framework() {
  utilEnableService("media");
  for (const char* service : {"bootanim", "netd", "surfaceflinger"}) utilDisableService(service);
  usleep(100'000);
  if (utilDisableService("zygote") == 0) {
    const pid_t system_server = utilGetPidByName("system_server");
    log_info("system_service pid = %d", system_server);
    if (system_server > 0) kill(system_server, SIGTERM);
  }
  usleep(200'000);
  for (const char* service : {"netd", "surfaceflinger", "zygote"}) utilDisableService(service);
  usleep(200'000);
}

}  // namespace

int test_Init() {
  const Trace trace(__func__);
  acquire_wake_lock(PARTIAL_WAKE_LOCK, kWakeLock);
  log_info("%s", version_line().c_str());
  stop_framework();
  catch_signals();
  drvOpen();  // keeps the driver loaded for as long as the daemon lives
  inputStart();
  return 0;
}

int test_Deinit() {
  const Trace trace(__func__);
  drvUnload();
  release_wake_lock(kWakeLock);
  return 0;
}

int autotest_main() {
  if (test_Init() != 0) {
    test_Deinit();
    return -1;
  }
  ReconnectPause pause;
  bool has_served;
  do {
    const int server = connect_server();
    has_served = server >= 0 && serve(server);
    if (server >= 0) close(server);
  } while (!is_ending(pause.next(has_served)));
  return test_Deinit();
}

}  // namespace autotestd

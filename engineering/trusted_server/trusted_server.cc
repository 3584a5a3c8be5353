#include "engineering/trusted_server/trusted_server.h"

#include <cutils/properties.h>
#include <cutils/sockets.h>
#include <errno.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <sstream>
#include <utility>

namespace {

bool is_trusted(uid_t user) {
  char users[PROPERTY_VALUE_MAX];
  property_get("ro.eng.server_uids", users, "0 1000");
  std::istringstream list(users);
  for (uid_t trusted; list >> trusted;) {
    if (trusted == user) return true;
  }
  return false;
}

}  // namespace

int connect_trusted_server(const char* name) {
  const int fd = socket_local_client(name, ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM | SOCK_NONBLOCK);
  if (fd < 0) return -1;
  fcntl(fd, F_SETFL, 0);  // only the connecting must not wait
  ucred server;
  socklen_t size = sizeof server;
  int error = getsockopt(fd, SOL_SOCKET, SO_PEERCRED, &server, &size) == 0 ? 0 : errno;
  if (!error && !is_trusted(server.uid)) error = EPERM;
  if (!error) return fd;
  close(fd);
  errno = error;
  return -1;
}

std::chrono::milliseconds ReconnectPause::next(bool has_brought_something) {
  if (!has_brought_something) return std::exchange(pause_, std::min(2 * pause_, kLongest));
  pause_ = kShortest;
  return std::chrono::milliseconds(0);
}

#include "mobiletv/base/udp_socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

int create_udp_socket2(int* slot, int port) {
  if (*slot >= 0) close(*slot);
  const int made = *slot = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (made < 0) return -1;
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  const int on = 1, buffer = 1 << 20;
  if (bind(made, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) return -1;
  if (fcntl(made, F_SETFL, O_NONBLOCK) != 0) return -1;
  if (setsockopt(made, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) != 0) return -1;
  setsockopt(made, SOL_SOCKET, SO_SNDBUF, &buffer, sizeof buffer);
  setsockopt(made, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
  return 0;
}

#pragma once

// Local sockets by name.

#define ANDROID_SOCKET_NAMESPACE_ABSTRACT 0
#define ANDROID_SOCKET_NAMESPACE_RESERVED 1    // in /dev/socket
#define ANDROID_SOCKET_NAMESPACE_FILESYSTEM 2  // the name is a path

#ifdef __cplusplus
extern "C" {
#endif

// A connected, or a bound and (for streams) listening socket; -1 with errno on failure. type is SOCK_STREAM and so on.
int socket_local_client(const char* name, int name_space, int type);
int socket_local_server(const char* name, int name_space, int type);

#ifdef __cplusplus
}
#endif

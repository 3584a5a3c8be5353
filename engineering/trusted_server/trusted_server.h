#pragma once

// Connects to a local stream socket with an abstract name, whose server must run as a trusted user: any process may
// take such a name first. The property ro.eng.server_uids lists the users, separated by blanks; unset, they are root
// and system. Returns the connected socket, or -1 with errno: EPERM for another user's server, EAGAIN for one that is
// too busy to accept. Does not wait.
int connect_trusted_server(const char* name);

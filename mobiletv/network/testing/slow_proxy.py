"""Stands before a server on this machine: slow_proxy.py PORT. Prints its own port. Replies go out in pieces of 7 bytes.

Serves one connection and ends with it."""
import socket
import sys
import threading
import time

listener = socket.create_server(("127.0.0.1", 0))
print(listener.getsockname()[1], flush=True)
client, _ = listener.accept()
client.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
server = socket.create_connection(("127.0.0.1", int(sys.argv[1])))


def pass_requests():
    while request := client.recv(4096):
        server.sendall(request)
    server.shutdown(socket.SHUT_WR)


threading.Thread(target=pass_requests, daemon=True).start()
while piece := server.recv(7):
    client.sendall(piece)
    time.sleep(0.001)

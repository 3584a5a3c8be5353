#include "mobiletv/base/files.h"

#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/device.h"

namespace {

std::string handset_path(Stringr path) { return platform::DevicePath(path.utf8().get()); }

// Where the extension's dot stands, or -1. A "/" that ends the path does not count.
int find_dot(Stringr path) {
  for (int i = path.length() - 1; i >= 0; --i) {
    if (path[i] == '.') return i;
    if (path[i] == '/' && i < path.length() - 1) break;
  }
  return -1;
}

}  // namespace

int open_path(Stringr path, int flags, int mode_of_new_file) {
  return open(handset_path(path).c_str(), flags | O_CLOEXEC, mode_of_new_file);
}

int unlink_path(Stringr path) { return unlink(handset_path(path).c_str()); }

int rename_path(Stringr from, Stringr to) { return rename(handset_path(from).c_str(), handset_path(to).c_str()); }

String environment_variable(const char* name) {
  String text;
  if (const char* value = getenv(name)) text.append(value, strlen(value));
  return text;
}

String file_get_pathname(Stringr path) {
  const int dot = find_dot(path);
  return dot < 0 ? String(path) : path.part(0, dot);
}

String file_get_ext(Stringr path) {
  const int dot = find_dot(path);
  return dot < 0 ? String() : path.part(dot + 1, path.length());
}

int xmake_dir(Stringr path) {
  for (int i = path.length() - 2; i > 0; --i) {
    if (path[i] != '/') continue;
    xmake_dir(path.part(0, i));
    break;
  }
  return mkdir(handset_path(path).c_str(), 0777);
}

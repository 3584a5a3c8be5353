#pragma once

#include "mobiletv/base/strings.h"

// Opens a file of the handset by its absolute path, as open does: a descriptor, or -1.
int open_path(Stringr path, int flags, int mode_of_new_file = 0777);

// Deletes a file as unlink does.
int unlink_path(Stringr path);

// Gives a file another name, as rename does: in place of the file that had it.
int rename_path(Stringr from, Stringr to);

// Makes the directory and, before it, all it lies in. 0, or -1 when the directory could not be made, as when it exists.
int xmake_dir(Stringr path);

// The value of an environment variable, or an empty text.
String environment_variable(const char* name);

// "dir/name.ext" is "dir/name" and "ext". A path without an extension is its own path name.
String file_get_pathname(Stringr path);
String file_get_ext(Stringr path);

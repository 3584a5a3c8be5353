#include "mobiletv/base/stream_files.h"

#include <stdlib.h>
#include <string.h>

#include "mobiletv/base/startup.h"

static String environment_variable(const char* name) {
  String text;
  if (const char* value = getenv(name)) text.append(value, strlen(value));
  return text;
}

FileOutStream dvb_log BUILT_AT(STARTUP_RECORDING);
String simulate_file BUILT_AT(STARTUP_SIMULATOR) = environment_variable("MOBILETV_SIMULATE_FILE");

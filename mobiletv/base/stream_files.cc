#include "mobiletv/base/stream_files.h"

#include "mobiletv/base/files.h"
#include "mobiletv/base/startup.h"

FileOutStream dvb_log BUILT_AT(STARTUP_RECORDING);
String simulate_file BUILT_AT(STARTUP_SIMULATOR) = environment_variable("MOBILETV_SIMULATE_FILE");

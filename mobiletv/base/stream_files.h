#pragma once

#include "mobiletv/base/byte_out_stream.h"
#include "mobiletv/base/strings.h"

// Where the received transport stream is recorded; closed while nothing is.
extern FileOutStream dvb_log;

// The recorded transport stream that the simulated receiver plays; empty when there is none. At the start it is what
// the environment variable MOBILETV_SIMULATE_FILE says.
extern String simulate_file;

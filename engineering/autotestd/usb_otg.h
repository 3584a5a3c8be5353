#pragma once

namespace autotestd {

// The USB port as a host. All give -1 when the handset does not support that, or a file of the driver fails.
int otgDisable();
int otgIdStatus();  // the level of the ID line: 0 with a host's cable, 1 without
int otgVbusOpen();  // gives power to the port
int otgVbusClose();

}  // namespace autotestd

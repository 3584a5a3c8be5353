#pragma once

#include "foundation/ebs/Arrays.h"
#include "foundation/ebs/IntAssoc.h"

// Which landmarks change places when a face is mirrored. Their names tell: LeftEye and RightEye.

// The ids of all pairs: id, partner, id, partner ...
ebs_IntArr vlf_leftRightIdMap(const ebs_IntAssoc& assocA);
// The partner's id, or idA itself when there is none.
int32 vlf_mirrorId(const ebs_IntAssoc& assocA, int32 idA);

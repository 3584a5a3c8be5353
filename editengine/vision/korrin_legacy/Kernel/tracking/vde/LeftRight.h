#pragma once

#include "foundation/ebs/Arrays.h"
#include "foundation/ebs/IntAssoc.h"

// Which landmarks change places when a face is mirrored. Their names tell: LeftEye and RightEye.
//
// A name that contains "####" is refused; signatureA and refusalA are the texts with which the caller's message says
// so.

// The name with its "Left" and "Right" exchanged.
ebs_String vde_mirroredName(ebs_String nameA, const char* signatureA, const char* refusalA);
// The ids of all pairs that the names hold: left, right, left, right, ... in the order of the left names.
ebs_IntArr vde_leftRightIds(const ebs_IntAssoc& namesA, const char* signatureA, const char* refusalA);

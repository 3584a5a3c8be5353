#pragma once

#include "foundation/ebs/Arrays.h"
#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectRef.h"
#include "mathematics/egp/SpatialGraph.h"

// Which landmarks change places when a face is mirrored. Their names tell: LeftEye and RightEye.
//
// A name that contains "####" is refused; signatureA and refusalA are the texts with which the caller's message says
// so.

// The name with its "Left" and "Right" exchanged.
ebs_String vde_mirroredName(ebs_String nameA, const char* signatureA, const char* refusalA);
// The ids of all pairs that the names hold: left, right, left, right, ... in the order of the left names.
ebs_IntArr vde_leftRightIds(const ebs_IntAssoc& namesA, const char* signatureA, const char* refusalA);

// Makes landmarks those of the mirrored face: each gets the id of its partner, and the pose's pan is turned round; the
// positions stay. Throws "invalid node id map" unless the reference holds an ebs_IntArr of such pairs.
void vde_mirrorLandmarks(const ebs_ObjectRef& idPairsA, egp_SpatialGraph& graphA, const char* signatureA);

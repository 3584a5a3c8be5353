#pragma once

#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectSets.h"

// The landmarks that a mirror exchanges, by their names: under each id of a "...Left..." or "...Right..." the id of its
// partner, as an ebs_IntObj.
ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA);

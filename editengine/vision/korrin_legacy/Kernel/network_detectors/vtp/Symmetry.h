#pragma once

#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectSets.h"
#include "mathematics/egp/SpatialGraph.h"

// The landmarks that a mirror exchanges, by their names: under each id of a "...Left..." or "...Right..." the id of its
// partner, as an ebs_IntObj.
ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA);

// Gives each node under whose id the map has another that one.
void vtp_mapGraphIds(egp_SpatialGraph& graphA, const ebs_ObjectISet& symmetryMapA);
// The graph as it lies in the mirrored image, with the landmarks and the pose of the face that this seems to show.
void vtp_mirrorGraph(egp_SpatialGraph& graphA, int32 widthA, const ebs_ObjectISet& symmetryMapA);

#pragma once

#include "mathematics/egp/SpatialGraph.h"

// The landmarks of an average face in three dimensions, seen from the front: x to the right, y down, z away from the
// viewer, and the eyes at x = -1 and 1.
egp_SpatialGraph vqc_createMasterGraph();

#pragma once

#include "mathematics/egp/SpatialGraph.h"

// A graph of landmarks in few bytes: ids, groups, positions to 1/256 pixel, and the principal matrix to 1/65536. It is
// the run-length code (vpi_rlEncode) of
//   4 bytes        n, the number of nodes
//   4(5n + 9) bytes, as 32-bit numbers: the matrix, all x, all y, all z, all ids, all groups; first the lowest byte of
//                  each number, then the second of each, and so on
// Both throw: the first for graphs with edges, the second for damaged data.
ebs_ByteArr vpt_graphEncode(const egp_SpatialGraph& graphA);
egp_SpatialGraph vpt_graphDecode(const ebs_ByteArr& dataA);

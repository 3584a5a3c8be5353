#pragma once

#include "mathematics/vop/EigenShapeMap.h"

// The name by which older models of this library know the map.
class vpf_EigenShapeMap : public vop_EigenShapeMap {
  ebs_CLASS(vpf_EigenShapeMap);
};

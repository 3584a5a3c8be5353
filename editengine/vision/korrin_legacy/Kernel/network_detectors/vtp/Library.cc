/*
 * Makes the objects of this library from their class ids, and registers the library with the
 * initializers of the libraries it builds on.
 */
#include "network_detectors/vtp/Library.h"

#include "foundation/vbs/Library.h"
#include "mathematics/egp/Library.h"
#include "network_detectors/vtp/LightEstimator.h"
#include "network_detectors/vtp/LocalTopologyDetector.h"
#include "network_detectors/vtp/RenderImageTrafo.h"
#include "network_detectors/vtp/TopologyFit.h"
#include "tracking/vde/Library.h"

ebs_Object* vtp_create(uint32 classIdA) {
  ebs_Factory factory("vtp", classIdA);
  factory.make<vtp_Detection>();
  factory.make<vtp_LightEstimator>();
  factory.make<vtp_LocalTopologyDetector>();
  factory.make<vtp_Mesh>();
  factory.make<vtp_Model>();
  factory.make<vtp_RenderImageTrafo>();
  factory.make<vtp_Renderer>();
  factory.make<vtp_Topology>();
  factory.make<vtp_TopologyFit>();
  return factory.object();
}

// The static local is constructed on the first call only, so several libraries may name this
// function among those they need.
void vtp_initLib() { static const ebs_Library library("vtp", vtp_create, {egp_initLib, vbs_initLib, vde_initLib}); }

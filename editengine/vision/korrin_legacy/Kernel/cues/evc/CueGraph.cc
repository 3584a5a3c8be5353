/*
 * Streams, compares and releases the landmarks of a face with their cues. One list of fields
 * serves reading and writing, and after reading, the numbers of points and cues must agree.
 * General object pointers come in through an assignment that checks the class first.
 */
#include "cues/evc/CueGraph.h"

void evc_CueGraph::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, evc_CueGraph::staticClassId());
  // A field with a number came with that version: when a stream of 1.00 is read, the tag keeps the
  // value that the graph had.
  fieldsA("spatial tag = ", spatialTagE, 101);
  fieldsA("cluster ref = ", clusterRefE);
  fieldsA("cue collection ref = ", cueCollectionRefE);
  fieldsA("integrator ref = ", integratorRefE, 102);
  fieldsA("id arr = ", idArrE);
  fieldsA("group bit field arr =  ", groupBitFieldArrE);
  fieldsA("connection arr = ", connectionArrE);
  fieldsA("cue image width = ", cueImageWidthE);
  fieldsA("cue image height = ", cueImageHeightE);
  // Either reference may be null in a stream, so the sizes are compared only when both are there,
  // and after both were read.
  if (fieldsA.reading() && clusterRefE && cueCollectionRefE && cluster().size() != cues().size()) {
    fieldsA.error("evc_CueGraph: there are %i cues for %i points", cues().size(), cluster().size());
  }
}

void evc_CueGraph::init() const {
  if (cueCollectionRefE) cueCollectionRefE->init();
  if (clusterRefE) clusterRefE->init();
}

void evc_CueGraph::free() {
  clusterRefE.release();
  cueCollectionRefE.release();
  idArrE.free();
  groupBitFieldArrE.free();
  connectionArrE.free();
}

bool evc_CueGraph::equals(const ebs_Object& objectA) const {
  const auto* const graph = dynamic_cast<const evc_CueGraph*>(&objectA);
  // Tag, integrator and image size are not compared here.
  return graph && evc_Cue::equals(objectA) && clusterRefE == graph->clusterRefE &&
         cueCollectionRefE == graph->cueCollectionRefE && idArrE == graph->idArrE &&
         groupBitFieldArrE == graph->groupBitFieldArrE && connectionArrE == graph->connectionArrE;
}

evc_CueGraphPtr& evc_CueGraphPtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  auto* const graph = dynamic_cast<evc_CueGraph*>(objectPtrA.ptr());
  // A null pointer passes and leaves this one null. An object of another class throws before the
  // old graph is given up.
  if (objectPtrA && !graph) {
    throw ert_Error(
        "evc_CueGraphPtr& evc_CueGraphPtr::operator=( const ebs_ObjectPtr& objectPtrA ): cannot assign pointer to '%s'",
        objectPtrA->classId().name());
  }
  ert_TmplPtr<evc_CueGraph>::operator=(graph);
  return *this;
}

/*
 * Takes cues from an image at the points of a cluster, either to store them in a collection or to
 * compare them at once with given cues. Point and cue belong together by index. The comparisons
 * check the sizes first, then size the caller's arrays and fill them point by point, using each
 * cue before the image is asked for the next.
 */
#include "cues/evc/CueImage.h"

namespace {

void checkSizes(const ege_Cluster2D& clusterA, const ebs_ObjectCollection& cueArrA) {
  // Surplus cues are ignored: 3 points with 5 cues pass, 5 points with 3 cues throw, and the
  // caller's arrays are still untouched then.
  if (clusterA.size() <= cueArrA.size()) return;
  throw ert_RangeError("evc_CueImage: there are %i cues for %i points", cueArrA.size(), clusterA.size());
}

}  // namespace

evc_CueCollection& evc_CueImage::extractCues(const ege_Cluster2D& clusterA,
                                             evc_CueCollection& outCueCollectionA) const {
  auto* const cues = dynamic_cast<evc_CueArr*>(&outCueCollectionA);
  if (!cues) {
    throw ert_Error(
        "virtual evc_CueCollection& extractCues( const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA ) "
        "const: cannot store extracted cues into '%s'",
        outCueCollectionA.classId().name());
  }
  cues->free();
  // The image may reuse its cue for the next point, so the collection needs the clone that append
  // makes; sharing would not do.
  for (const ets_Float2DVec& point : clusterA) cues->append(cue(point));
  return outCueCollectionA;
}

ebs_FloatArr& evc_CueImage::simArr(const ege_Cluster2D& clusterA, const ebs_ObjectCollection& cueArrA,
                                   ebs_FloatArr& simArrA) const {
  checkSizes(clusterA, cueArrA);
  simArrA.size(clusterA.size());
  for (int32 i = 0; i < simArrA.size(); ++i) simArrA[i] = cue(clusterA[i]).sim(evc_cueIn(cueArrA, i));
  return simArrA;
}

ebs_FloatArr& evc_CueImage::simArr(const ebs_ObjectCollection& cueArrA, const ege_Cluster2D& clusterA,
                                   ebs_FloatArr& simArrA) const {
  checkSizes(clusterA, cueArrA);
  simArrA.size(clusterA.size());
  // The given cue is asked and the image's is the argument. A class whose measure is not symmetric
  // may give other values here than in the overload above.
  for (int32 i = 0; i < simArrA.size(); ++i) simArrA[i] = evc_cueIn(cueArrA, i).sim(cue(clusterA[i]));
  return simArrA;
}

ets_Float2DVecArr& evc_CueImage::dispArr(const ege_Cluster2D& clusterA, const ebs_ObjectCollection& cueArrA,
                                         ebs_FloatArr& simArrA, ets_Float2DVecArr& vecArrA) const {
  checkSizes(clusterA, cueArrA);
  simArrA.size(clusterA.size());
  // Both arrays get their size before the loop, as disp writes each vector straight into its
  // element.
  vecArrA.size(clusterA.size());
  for (int32 i = 0; i < simArrA.size(); ++i) {
    simArrA[i] = cue(clusterA[i]).disp(evc_cueIn(cueArrA, i), vecArrA[i]);
  }
  return vecArrA;
}

ets_Float2DVecArr& evc_CueImage::dispArr(const ebs_ObjectCollection& cueArrA, const ege_Cluster2D& clusterA,
                                         ebs_FloatArr& simArrA, ets_Float2DVecArr& vecArrA) const {
  checkSizes(clusterA, cueArrA);
  simArrA.size(clusterA.size());
  vecArrA.size(clusterA.size());
  for (int32 i = 0; i < simArrA.size(); ++i) {
    simArrA[i] = evc_cueIn(cueArrA, i).disp(cue(clusterA[i]), vecArrA[i]);
  }
  return vecArrA;
}

evc_CueImagePtr& evc_CueImagePtr::create(const ebs_ClassId& classIdA) {
  // Checked before anything is made, so a wrong class costs no object and gives a message with its
  // name.
  if (!classIdA.isKindOf(evc_CueImage::staticClassId())) {
    throw ert_Error(
        "evc_CueImagePtr& evc_CueImagePtr::create( const ebs_ClassId& classIdA ): classIdA '%s' is not a cue image",
        classIdA.name());
  }
  adopt(&dynamic_cast<evc_CueImage&>(*classIdA.create()));
  return *this;
}

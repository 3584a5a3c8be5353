/*
 * Finds a tracer's network, held directly or looked up by name in attached data, and turns its
 * result into a verdict. Derived tracers call ask to run the network and get a vector of answers,
 * then judge, which picks the activity from it and updates the way point. Activity and confidence
 * add up there, so successive tracers build on each other.
 */
#include "network_detectors/vin/Tracer.h"

#include "foundation/ebs/ObjectSets.h"

namespace {

// The object that the data holds under the name that the reference holds, or none.
ebs_ObjectPtr sharedObject(const ebs_ObjectRef& nameA, const ebs_Object& sharedDataA) {
  const auto* const name = dynamic_cast<const ebs_StringObj*>(nameA.ptr());
  const auto* const objects = dynamic_cast<const ebs_ObjectSSet*>(&sharedDataA);
  if (!name || !objects || !objects->contains(name->stringE)) return {};
  return objects->objectRef(name->stringE);
}

}  // namespace

vin_TracerNet& vin_TracerNet::operator=(const ebs_Object& objectA) {
  refE = objectA;
  // A network attached under the former name does not belong to the new reference; a new name
  // needs attachSharedData again.
  sharedE.reset();
  return *this;
}

const ebs_Object* vin_TracerNet::ptr() const {
  const bool isName = dynamic_cast<const ebs_StringObj*>(refE.ptr());
  return isName ? sharedE->ptr() : refE.ptr();
}

void vin_TracerNet::attachSharedData(const ebs_Object& sharedDataA) {
  // Data without this name leaves a network that is already attached in place.
  if (const ebs_ObjectPtr object = sharedObject(refE, sharedDataA)) sharedE = object;
}

void vin_TracerNet::detachSharedData(const ebs_Object& sharedDataA) {
  // A network from other data stays attached. If the name is not found, the two are equal only
  // when nothing is attached, and the reset changes nothing.
  if (sharedObject(refE, sharedDataA).ptr() == sharedE->ptr()) sharedE.reset();
}

vin_TracerNet& vin_TracerNet::read(esm_InStream& inA) {
  sharedE.reset();
  refE.read(inA);
  return *this;
}

void vin_Tracer::getRefGraph(egp_SpatialGraph& graphA) const {
  if (!refGraphRefE) {
    throw ert_Error("void %s::getRefGraph( egp_SpatialGraph& graphA ) const:\nno ref graph specified",
                    classId().name());
  }
  graphA = *refGraphRefE;
}

void vin_Tracer::getSpecs(vlf_Specs& specsA) const {
  if (!specsRefE) {
    throw ert_Error("void %s::getSpecs( vlf_Specs& specsA ) const:\nno specs specified", classId().name());
  }
  specsA = *specsRefE;
}

template <class Net>
void vin_JudgingTracer::ask(const Net& netA, const vin_Offset& offsetA, const typename Net::Image& imageA,
                            ebs_ObjectStack& stackA, ets_FloatVec& answersA) const {
  ebs_Lent<typename Net::Image> result(stackA);
  vin_clear(*result, netA.rArea());
  netA.fwdMap(offsetA, {}, imageA, *result, stackA);
  if constexpr (std::is_same_v<Net, vin_Net>) {
    result->toVec(answersA);
  } else {
    result->toFloat(answersA);
  }
  if (vecMapE) answersA = vecMapE->map(answersA);
}

template void vin_JudgingTracer::ask(const vin_Net&, const vin_Offset&, const vin_Image&, ebs_ObjectStack&,
                                     ets_FloatVec&) const;
template void vin_JudgingTracer::ask(const vin_Int8Net&, const vin_Offset&, const vin_Int8Image&, ebs_ObjectStack&,
                                     ets_FloatVec&) const;

float vin_JudgingTracer::answer(const ets_FloatVec& answersA, int32 indexA) const {
  if (indexA >= 0 && indexA < answersA.size()) return answersA[indexA];
  throw ert_Error(
      "int32 %s::evaluate( const eim_ByteImage& imageA, vlf_WayPoint& wayPointA ) const:\nthe network "
      "gives %i answers, and none of index %i",
      classId().name(), answersA.size(), indexA);
}

void vin_JudgingTracer::judge(const ets_FloatVec& answersA, float rejThrA, vlf_WayPoint& wayPointA) const {
  if (actIndexE == -1) return;
  // The sum so far is compared, not this answer alone. With a threshold of 1, activities of 2 and
  // then -1 give margins of 1 and 0: the first accepts, the second rejects, and the confidence
  // grows by 2, then by 1.
  wayPointA.activityE += answer(answersA, actIndexE);
  const float margin = wayPointA.activityE - rejThrA;
  wayPointA.statusE = margin > 0 ? 0 : -1;
  wayPointA.confidenceE += vin_stageConfidence(margin);
}

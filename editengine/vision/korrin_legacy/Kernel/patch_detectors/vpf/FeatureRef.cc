#include "patch_detectors/vpf/FeatureRef.h"

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vpf/CompactRectFeature.h"
#include "patch_detectors/vpf/SatDetector.h"

void vpf_rotate(vpf_Feature& featureA, int32 quarterTurnsA) {
  const int32 turns = quarterTurnsA & 3;
  if (turns % 2 != 0 && featureA.patchWidth() != featureA.patchHeight()) {
    throw ert_Error("%s:\na patch of %i x %i pixels cannot be turned",
                    "void vpf_rotate( vpf_Feature& featureA, int32 quarterTurnsA )", featureA.patchWidth(),
                    featureA.patchHeight());
  }
  if (turns == 3) return featureA.rotateLeft90();
  for (int32 i = 0; i < turns; ++i) featureA.rotateRight90();
}

void vpf_checkCompactContrast(float minContrastA, const char* signatureA) {
  if (minContrastA >= 1) return;
  throw ert_Error(
      "%s:\nUse of compact features but minContrastE < 1.0When using compact features keep the contrast limit at or "
      "above 1.0 to avoid overflow",
      signatureA);
}

void vpf_FeatureRef::field(ebs_Fields& fieldsA, const char* labelA, const char* ownerA) {
  ebs_ObjectRef ref;
  if (fieldsA.writing()) ref = objectRef();
  fieldsA(labelA, ref);
  if (!fieldsA.reading()) return;
  take(ref, ownerA);
  if (size() > 0 && !fits(featuresE[0]->patchWidth(), featuresE[0]->patchHeight())) {
    fieldsA.error("features of different patch sizes");
  }
}

ebs_ObjectRef vpf_FeatureRef::objectRef() const {
  ebs_ObjectRef ref;
  if (isCollectionE) {
    const auto collection = ert_make<ebs_ObjectArr>();
    for (const ebs_RefTo<vpf_Feature>& feature : featuresE) collection->append().share(feature.ref());
    ref.share(collection);
  } else if (size() > 0) {
    ref.share(featuresE[0].ref());
  }
  return ref;
}

void vpf_FeatureRef::take(const ebs_ObjectPtr& objectA, const char* ownerA) {
  *this = {};
  if (!objectA) return;
  if (const auto* const detector = dynamic_cast<const vpf_SatDetector*>(objectA.ptr())) {
    *this = detector->features();
  } else if (const auto* const collection = dynamic_cast<const ebs_ObjectCollection*>(objectA.ptr())) {
    isCollectionE = true;
    for (int32 i = 0; i < collection->size(); ++i) append(collection->objectPtr(i), ownerA);
  } else {
    append(objectA, ownerA);
  }
}

void vpf_FeatureRef::append(const ebs_ObjectPtr& objectA, const char* ownerA) {
  const auto* const detector = dynamic_cast<const vpf_SatDetector*>(objectA.ptr());
  const bool isDetector = detector && !detector->features().isCollection() && detector->features().size() > 0;
  const ebs_ObjectPtr& object = isDetector ? detector->features()[0].ref() : objectA;
  if (!dynamic_cast<const vpf_Feature*>(object.ptr())) {
    throw ert_Error("void %s_readFeature( esm_InStream& inA, ebs_ObjectRef& refA ):\nreading feature object (%s)",
                    ownerA, object ? object->classId().name() : "NULL");
  }
  featuresE.emplace_back().share(object);
}

bool vpf_FeatureRef::fits(int32 widthA, int32 heightA) const {
  return std::all_of(featuresE.begin(), featuresE.end(), [=](const ebs_RefTo<vpf_Feature>& feature) {
    return feature->patchWidth() == widthA && feature->patchHeight() == heightA;
  });
}

void vpf_FeatureRef::compact() {
  for (ebs_RefTo<vpf_Feature>& feature : featuresE) {
    const auto* const trained = dynamic_cast<const vpf_RectFeature*>(feature.ptr());
    if (!trained) continue;
    const auto compact = ert_make<vpf_CompactRectFeature>();
    compact->copy(*trained);
    feature.share(compact);
  }
}

void vpf_FeatureRef::append(const vpf_FeatureRef& featuresA) {
  const std::vector<ebs_RefTo<vpf_Feature>> copies = featuresA.featuresE;
  featuresE.insert(featuresE.end(), copies.begin(), copies.end());
  isCollectionE = true;
}

void vpf_FeatureRef::select(const ebs_IntArr& indexArrA) {
  std::vector<ebs_RefTo<vpf_Feature>> selected;
  for (const int32 index : indexArrA) selected.emplace_back().share(featuresE[index].ref());
  featuresE = std::move(selected);
}

/*
 * Compares feature vectors by their correlation, which a logistic function turns into a
 * similarity. Both similarity and vec first make sure that the other cue has the same class and
 * format, as elements of different formats do not correspond. Vectors may still differ in length;
 * then only the elements that both have are used.
 */
#include "cues/evc/FloatCue.h"

void evc_FloatCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("vec = ", vecE);
  fieldsA("format id = ", formatIdE, 101);
  fieldsA("fermi center = ", simMapE.centerE, 102);
  fieldsA("fermi factor = ", simMapE.factorE, 102);
}

const evc_FloatCue& evc_FloatCue::comparable(const evc_Cue& cueA, const char* signatureA) const {
  const auto* const cue = dynamic_cast<const evc_FloatCue*>(&cueA);
  if (!cue) throw ert_Error("%s:\ncannot compare with %s", signatureA, cueA.classId().name());
  if (cue->formatIdE != formatIdE) throw ert_Error("%s:\nCues have incompatible formats", signatureA);
  return *cue;
}

float evc_FloatCue::similarity(const evc_Cue& cueA) const {
  const evc_FloatCue& cue = comparable(cueA, "float evc_FloatCue::sim( const evc_Cue& cueA ) const");
  const bool isLonger = vecE.size() > cue.vecE.size();
  const ets_FloatVec& longer = isLonger ? vecE : cue.vecE;
  const ets_FloatVec& shorter = isLonger ? cue.vecE : vecE;
  double correlation = ebs_dotProduct(longer.data(), shorter.data(), shorter.size());
  if (longer.size() != shorter.size()) {
    // The longer vector is scaled as if it ended where the shorter does. For (0.6, 0.8) with (1),
    // the product 0.6 is divided by the root of 0.36, which gives 1. A start of zeros has no
    // direction and gives 0, without the map.
    const double norm2 = ebs_dotProduct(longer.data(), longer.data(), shorter.size());
    if (norm2 == 0) return 0;
    correlation /= std::sqrt(norm2);
  }
  // A correlation at the mean of both centres gives about 0.5.
  return simMapE.mean(cue.simMapE).map(correlation);
}

void evc_FloatCue::vec(const evc_Cue& cueA, ets_FloatVec& vecA) const {
  const evc_FloatCue& cue = comparable(cueA, "void evc_FloatCue::vec( const evc_Cue& cueA, ets_FloatVec& vecA ) const");
  // The products are made apart and moved at the end, so vecA may be the vector of one of the
  // cues.
  ets_FloatVec products(std::min(vecE.size(), cue.vecE.size()));
  for (int32 i = 0; i < products.size(); ++i) products[i] = vecE[i] * cue.vecE[i];
  vecA = std::move(products);
}

#include "recognition/vfh/Twins.h"

#include "cues/evc/Template.h"
#include "recognition/vfr/Converters.h"

namespace {

const vfh_TwinCue& twinCue(const evc_Cue& cueA, const char* nameA, const ebs_Object& relatorA) {
  const auto* const cue = dynamic_cast<const vfh_TwinCue*>(&cueA);
  if (cue) return *cue;
  throw ert_Error("float %s::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) const:\n%s (%s) must be vfh_TwinCue",
                  relatorA.classId().name(), nameA, cueA.classId().name());
}

// The value at x of the line through two points; the lower one when they lie at the same place.
float line(float xA, float x1A, float y1A, float x2A, float y2A) {
  return x2A > x1A ? y1A + (y2A - y1A) * (xA - x1A) / (x2A - x1A) : std::min(y1A, y2A);
}

}  // namespace

void vfh_TwinCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("cue 1 ref = ", cue1RefE);
  fieldsA("cue 2 ref = ", cue2RefE);
}

int32 vfh_TwinCue::exportArrSize() const {
  const auto sizeOf = [](const ebs_RefTo<evc_Cue>& cueA) { return cueA ? cueA->exportArrSize() : 1; };
  return 3 + sizeOf(cue1RefE) + sizeOf(cue2RefE);
}

int32 vfh_TwinCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 size = exportArrSize();
  if (size > arrSizeA) {
    throw ert_Error("%s:\narrSizeA < exportArrSize()",
                    "int32 vfh_TwinCue::exportArr( uint32* arrA, int32 arrSizeA ) const");
  }
  arrA[0] = uint32(4 * size);
  arrA[1] = staticClassId().id();
  uint32* next = arrA + 2;
  for (const ebs_RefTo<evc_Cue>* const cue : {&cue1RefE, &cue2RefE}) {
    *next = 0;
    next += *cue ? (*cue)->exportArr(next, int32(arrA + size - next)) : 1;
  }
  evc_setChecksum({arrA, size_t(size)}, size - 1);
  return size;
}

float vfh_TwinCue::similarity(const evc_Cue& cueA) const {
  const auto* const cue = dynamic_cast<const vfh_TwinCue*>(&cueA);
  if (!cue) {
    throw ert_Error("%s:\ncueA (%s) must be %s", "float vfh_TwinCue::sim( const evc_Cue& cueA ) const",
                    cueA.classId().name(), classId().name());
  }
  const float first = cue1RefE->sim(*cue->cue1RefE);
  return cue2RefE && cue->cue2RefE ? (first + cue2RefE->sim(*cue->cue2RefE)) * 0.5f : first;
}

void vfh_TwinConverter::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("cnv 1 ref = ", cnv1RefE);
  fieldsA("cnv 2 ref = ", cnv2RefE);
}

void vfh_TwinConverter::inProcess() const {
  vfh_TwinCue twin;
  const auto convert = [this](ebs_RefTo<epi_Module>& converterA, ebs_RefTo<evc_Cue>& cueA) {
    dcr().remove(epi_MAIN_VISUAL_CUE);
    runModule(*converterA, dcr());
    if (const evc_Cue* const made = vfr_storedCue(dcr())) cueA = *made;
    return bool(cueA);
  };
  if (!convert(cnv1RefE, twin.cue1RefE)) return;
  convert(cnv2RefE, twin.cue2RefE);
  vfr_storeCue(twin, dcr());
}

void vfh_TwinMap::fields(ebs_Fields& fieldsA, int32 widthA, int32 weightWidthA) {
  const auto field = [&](const char* nameA, float& valueA) {
    std::string label = std::string(nameA) + " =";
    label.resize(widthA, ' ');
    fieldsA(label.c_str(), valueA);
  };
  field("ls 1 bound", ls1BoundE);
  field("us 1 bound", us1BoundE);
  field("ls 2 bound", ls2BoundE);
  field("us 2 bound", us2BoundE);
  field("ls 1 thr", ls1ThrE);
  field("us 1 thr", us1ThrE);
  field("min sim", minSimE);
  field("lth sim", lthSimE);
  field("uth sim", uthSimE);
  field("max sim", maxSimE);
  widthA = weightWidthA;
  field("wgt 1", wgt1E);
  field("wgt 2", wgt2E);
}

float vfh_TwinMap::map(float sim1A, const float* sim2PtrA) const {
  if (sim1A < ls1ThrE) return line(std::max(sim1A, ls1BoundE), ls1BoundE, minSimE, ls1ThrE, lthSimE);
  if (sim1A > us1ThrE) return line(std::min(sim1A, us1BoundE), us1ThrE, uthSimE, us1BoundE, maxSimE);
  if (!sim2PtrA) return line(sim1A, ls1ThrE, lthSimE, us1ThrE, uthSimE);
  const float low = wgt2E * ls2BoundE + wgt1E * ls1ThrE, high = wgt2E * us2BoundE + wgt1E * us1ThrE;
  const float both = std::max(std::min(wgt2E * *sim2PtrA + wgt1E * sim1A, high), low);
  return line(both, low, lthSimE, high, uthSimE);
}

void vfh_TwinRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("rel 1 ref =  ", rel1RefE);
  fieldsA("rel 2 ref =  ", rel2RefE);
  mapE.fields(fieldsA, 13, 8);
}

float vfh_TwinRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  const vfh_TwinCue &cue1 = twinCue(cue1A, "cue1A", *this), &cue2 = twinCue(cue2A, "cue2A", *this);
  if (!cue1.cue1RefE || !cue2.cue1RefE) {
    throw ert_Error("%s:\ncue1 of either vfh_TwinCue is empty",
                    "float vfh_TwinRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) const");
  }
  const float first = vfr_sim(rel1RefE, *cue1.cue1RefE, *cue2.cue1RefE);
  if (!mapE.isUndecided(first) || !cue1.cue2RefE || !cue2.cue2RefE) return mapE.map(first, nullptr);
  const float second = vfr_sim(rel2RefE, *cue1.cue2RefE, *cue2.cue2RefE);
  return mapE.map(first, &second);
}

float vfh_TwinRelator::sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const {
  constexpr char kSignature[] =
      "float vfh_TwinRelator::sim( const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA ) const";
  const auto open = [&](const uint32* arrA, int32 sizeA) {
    const evc_Words words = evc_firstTemplate(evc_words(arrA, sizeA), 5, kSignature);
    if (words[1] != vfh_TwinCue::staticClassId().id()) {
      throw ert_Error("%s:\ncues have incorrect class id", kSignature);
    }
    if (words[2] == 0) throw ert_Error("%s:\ncue1 of either twin cue is empty", kSignature);
    return words.subspan(2);
  };
  const evc_Words words1 = open(arr1A, arr1SizeA), words2 = open(arr2A, arr2SizeA);
  if (!rel1RefE) throw ert_Error("%s:\nno relator 1 assigned", kSignature);
  if (!rel2RefE) throw ert_Error("%s:\nno relator 2 assigned", kSignature);
  const auto compare = [](const evc_Relator& relatorA, evc_Words aA, evc_Words bA) {
    return relatorA.sim(aA.data(), int32(aA.size()), bA.data(), int32(bA.size()));
  };
  const evc_Words first1 = evc_firstTemplate(words1, 2, kSignature), first2 = evc_firstTemplate(words2, 2, kSignature);
  const evc_Words rest1 = words1.subspan(first1.size()), rest2 = words2.subspan(first2.size());
  const float first = compare(*rel1RefE, first1, first2);
  if (!mapE.isUndecided(first) || rest1.empty() || rest2.empty() || rest1[0] == 0 || rest2[0] == 0) {
    return mapE.map(first, nullptr);
  }
  const float second =
      compare(*rel2RefE, evc_firstTemplate(rest1, 2, kSignature), evc_firstTemplate(rest2, 2, kSignature));
  return mapE.map(first, &second);
}

void vfh_TwinArrRelator::fields(ebs_Fields& fieldsA) {
  evc_ArrRelator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("rel 1 ref =        ", rel1RefE);
  fieldsA("sim normer 1 ref = ", simNormer1RefE);
  fieldsA("rel 2 ref =        ", rel2RefE);
  fieldsA("sim normer 2 ref = ", simNormer2RefE);
  mapE.fields(fieldsA, 19, 19);
}

ebs_FloatArr& vfh_TwinArrRelator::sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
                                      ebs_FloatArr& simArrA) const {
  constexpr char kSignature[] =
      "void vfh_TwinArrRelator::sim( const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA ) "
      "const";
  if (!rel2RefE) throw ert_Error("%s:\n: rel2RefE must be evc_Relator", kSignature);
  if (const auto* const relator = dynamic_cast<const evc_Relator*>(rel1RefE.ptr())) {
    simArrA.size(cueArrA.size());
    for (int32 i = 0; i < cueArrA.size(); ++i) simArrA[i] = relator->sim(cueA, evc_cueIn(cueArrA, i));
  } else if (const auto* const arrRelator = dynamic_cast<const evc_ArrRelator*>(rel1RefE.ptr())) {
    arrRelator->sim(cueA, cueArrA, simArrA);
  } else {
    throw ert_Error("%s:\n: rel1RefE must either be evc_Relator or evc_ArrRelator", kSignature);
  }
  if (simNormer1RefE) simNormer1RefE->norm(simArrA);
  for (int32 i = 0; i < simArrA.size(); ++i) {
    const float second = mapE.isUndecided(simArrA[i]) ? rel2RefE->sim(cueA, evc_cueIn(cueArrA, i)) : -1;
    simArrA[i] = mapE.map(simArrA[i], second < 0 ? nullptr : &second);
  }
  if (simNormer2RefE) simNormer2RefE->norm(simArrA);
  return simArrA;
}

void vfh_TwinCue1Relator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA("relator = ", relatorE);
}

float vfh_TwinCue1Relator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  return vfr_sim(relatorE, *twinCue(cue1A, "cue1A", *this).cue1RefE, *twinCue(cue2A, "cue2A", *this).cue1RefE);
}

float vfh_TwinCue2Relator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  const ebs_RefTo<evc_Cue>&second1 = twinCue(cue1A, "cue1A", *this).cue2RefE,
        &second2 = twinCue(cue2A, "cue2A", *this).cue2RefE;
  return second1 && second2 ? vfr_sim(relatorE, *second1, *second2) : -1;
}

#include "cues/evc/Clusterer.h"

#include "cues/evc/CueCollection.h"

void evc_CueInfo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("in cluster id =     ", inClusterIdE);
    fieldsA("in repel id =       ", inRepelIdE);
    fieldsA("in attract id =     ", inAttractIdE);
    fieldsA("out cluster id =    ", outClusterIdE);
    fieldsA("out confidence =    ", outConfidenceE);
  });
}

evc_CueInfoArr::evc_CueInfoArr(const ebs_ObjectCollection& cueArrA, const ebs_IntArr& idArrA)
    : ert_TmplArr<evc_CueInfo>(cueArrA.size()) {
  convertCuePtrFrom(cueArrA);
  convertInClusterIdFrom(idArrA);
}

void evc_CueInfoArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.text("{\n");
  const int32 count = fieldsA.count("size = ", size());
  fieldsA.text("\n");
  if (fieldsA.reading()) size(0);
  for (int32 i = 0; i < count; ++i) fieldsA.value(fieldsA.reading() ? append() : (*this)[i]);
  fieldsA.text("}\n");
}

void evc_CueInfoArr::convertCuePtrFrom(const ebs_ObjectCollection& cueArrA) {
  if (cueArrA.size() != size()) {
    throw ert_Error("%s:\nsize mismatch",
                    "void evc_CueInfoArr::convertCuePtrFrom( const ebs_ObjectCollection& cueArrA )");
  }
  for (int32 i = 0; i < size(); ++i) (*this)[i].cuePtrE = &evc_cueIn(cueArrA, i);
}

void evc_CueInfoArr::convertInClusterIdFrom(const ebs_IntArr& idArrA) {
  if (idArrA.size() != size()) {
    throw ert_Error("%s:\nsize mismatch", "void evc_CueInfoArr::convertInClusterIdFrom( const ebs_IntArr& idArrA )");
  }
  for (int32 i = 0; i < size(); ++i) (*this)[i].inClusterIdE = int64(idArrA[i]) + 1;
}

void evc_CueInfoArr::convertOutClusterIdTo(ebs_IntArr& idArrA) const {
  idArrA.size(size());
  for (int32 i = 0; i < size(); ++i) idArrA[i] = static_cast<int32>((*this)[i].outClusterIdE - 1);
}

int32 evc_CueInfoArr::countNewlyAssigned() const {
  return static_cast<int32>(std::count_if(
      begin(), end(), [](const evc_CueInfo& info) { return info.inClusterIdE == 0 && info.outClusterIdE != 0; }));
}

void evc_Clusterer::refuse(const char* signatureA) const {
  throw ert_Error(
      "%s:\nThis function is not supported by the current clusterer module (%s).\nYou might want to check for a newer "
      "module version.\n",
      signatureA, classId().name());
}

void evc_Clusterer::setThreads(int32 threadsA) {
  if (threadsA < 2) return;
  throw ert_Error("%s:\nClusterer %s only supports one thread.\n", "void evc_Clusterer::setThreads( int32 threadsA )",
                  classId().name());
}

void evc_Clusterer::setMemoryLimit(int64 bytesA) {
  if (bytesA == -1) return;
  throw ert_Error("%s:\nSpecifying a memory limit is not supported in %s.\n",
                  "void evc_Clusterer::setMemoryLimit( int64 bytesA )", classId().name());
}

void evc_Clusterer::setMinEfficiency(float) {
  throw ert_Error("%s:\nFunction is not supported in %s\n", "void evc_Clusterer::setMinEfficiency( float efficiencyA )",
                  classId().name());
}

void evc_Clusterer::setProcessor(ebs_Processor*) {
  throw ert_Error(
      "%s:\nThe current clusterer module (%s) does not support external processing.\nYou might want to check for a "
      "newer module version.\n",
      "virtual void evc_Clusterer::setProcessor( ebs_Processor* processorPtrA )", classId().name());
}

int32 evc_Clusterer::createClusters(const evc_Relator&, float, evc_CueInfoArr&) const {
  refuse(
      "int32 evc_Clusterer::createClusters( const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA ) "
      "const");
}

int32 evc_Clusterer::assignClusters(const evc_Relator&, float, evc_CueInfoArr&) const {
  refuse(
      "int32 evc_Clusterer::assignClusters( const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA ) "
      "const");
}

int32 evc_Clusterer::mergeClusters(const evc_Relator&, float, evc_CueInfoArr&) const {
  refuse(
      "int32 evc_Clusterer::mergeClusters( const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA ) "
      "const");
}

int32 evc_Clusterer::createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                    ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  if (maxClusterSizeA >= 0) {
    throw ert_Error("%s: maxClusterSizeA >= 0 is not supported in %s\n",
                    "int32 evc_Clusterer::createClusters( const ebs_ObjectCollection& cueArrA, const evc_Relator& "
                    "relatorA, ebs_IntArr& idArrA, float thrA = -1, int32 maxClusterSizeA = -1 ) const",
                    classId().name());
  }
  evc_CueInfoArr infos(cueArrA, idArrA);
  const int32 result = createClusters(relatorA, thrA, infos);
  infos.convertOutClusterIdTo(idArrA);
  return result;
}

int32 evc_Clusterer::assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                    ebs_IntArr& idArrA, float thrA) const {
  evc_CueInfoArr infos(cueArrA, idArrA);
  const int32 result = assignClusters(relatorA, thrA, infos);
  infos.convertOutClusterIdTo(idArrA);
  return result;
}

void evc_Searcher::assign(const ebs_ObjectCollection&, const evc_Relator&) {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "void evc_Searcher::assign( const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA )",
                  classId().name());
}

bool evc_Searcher::progress(float* valueA) {
  if (valueA) *valueA = 1;
  return false;
}

int32 evc_Searcher::search(const evc_Cue&, int32, ebs_IntArr&, ebs_FloatArr&) const {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "int32 evc_Searcher::search( const evc_Cue& probeA, int32 sizeA,\tebs_IntArr& idxArrA, ebs_FloatArr& "
                  "simArrA ) const",
                  classId().name());
}

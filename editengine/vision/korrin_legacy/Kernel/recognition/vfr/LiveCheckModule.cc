#include "recognition/vfr/LiveCheckModule.h"

#include "recognition/vfr/Face.h"
#include "recognition/vfr/JetAmplitudes.h"

void vfr_LiveCheckModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("ref graph =         ", refGraphE);
  fieldsA("scale factor =      ", scaleFactorE);
  fieldsA("work width =        ", workWidthE);
  fieldsA("hist equalization = ", histEqualizationE);
  fieldsA("gabor param =       ", gaborParamE);
  fieldsA("analyzer ref = ", analyzerE);
  fieldsA("buf size = ", bufSizeE);
  fieldsA("fermi factor = ", fermiFactorE, 101);
  if (fieldsA.reading()) reset();
}

void vfr_LiveCheckModule::init() const {
  if (refGraphE) refGraphE->init();
  if (analyzerE) analyzerE->init();
}

const void* vfr_LiveCheckModule::execute(const ebs_String& commandA, const void* argPtrA) {
  if (!canExecute(commandA)) return epi_Module::execute(commandA, argPtrA);
  reset();
  return nullptr;
}

ebs_ObjectPtr vfr_LiveCheckModule::execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) {
  if (!canExecute(commandA)) return epi_Module::execute(commandA, objectListA);
  reset();
  return {};
}

void vfr_LiveCheckModule::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  carrier.setConfidence(confidence(faceVector(image, carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH))));
}

ets_FloatVec vfr_LiveCheckModule::faceVector(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph ref = *refGraphE;
  ref.scaleAboutCenter(scaleFactorE);
  vfr_AlignedFace face(imageA, graphA, ref, workWidthE);
  if (histEqualizationE) face.equalize();
  ets_FloatVec vector = vfr_jetAmplitudes(face.imageE, gaborParamE, face.graphE.cluster2D(), *cueImageE);
  vector.normalize();
  return vector;
}

float vfr_LiveCheckModule::confidence(const ets_FloatVec& faceA) const {
  if (!analyzerE) return 0;
  if (bufSizeE < 2) {
    throw ert_Error("%s:\nbuf size (%i) must be at least 2", "void vfr_LiveCheckModule::inProcess() const", bufSizeE);
  }
  const auto project = [&](int32 mapA) { return analyzerE->objectRef(mapA).object<ets_VectorMap>().map(faceA); };
  framesE->push_back({{project(0), project(1)}});
  if (std::ssize(*framesE) > bufSizeE) framesE->pop_front();
  if (std::ssize(*framesE) < bufSizeE) return 0;
  return static_cast<float>(1 / (1 + std::exp(-double(spread(0) - spread(1)) * fermiFactorE)));
}

float vfr_LiveCheckModule::spread(int32 mapA) const {
  ets_FloatVec mean;
  for (const Frame& frame : *framesE) mean += frame.projections[mapA];
  mean *= 1.0f / framesE->size();
  float sum = 0;
  for (const Frame& frame : *framesE) sum += (frame.projections[mapA] - mean).norm2();
  return sum / (framesE->size() - 1);
}

/*
 * Passes a way point through its tracers in order and stops at the first that rejects it. They all
 * write to the same way point, so each starts from the activity and status that the one before
 * left. Tilings and shared data, in contrast, go to every tracer at once.
 */
#include "network_detectors/vin/TracerSequence.h"

vin_TracerSequence& vin_TracerSequence::operator=(const vin_TracerSequence& sequenceA) {
  vin_Tracer::operator=(sequenceA);
  tracerArrE = sequenceA.tracerArrE;
  sampleSizeE = sequenceA.sampleSizeE;
  sharedDataE = sequenceA.sharedDataE;
  // Comes last, as it hands the copied data to the copied tracers.
  attachOwnData();
  return *this;
}

void vin_TracerSequence::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA.block([&] {
    fieldsA("tracer arr =    ", tracerArrE);
    fieldsA("ref graph ref = ", refGraphRefE);
    fieldsA("specs ref =     ", specsRefE);
    fieldsA("sample size =   ", sampleSizeE);
    fieldsA("shared data =   ", sharedDataE, 101);
  });
  // The shared data is read after the tracers, so their names can be resolved only once the block
  // is complete.
  if (fieldsA.reading()) attachOwnData();
}

void vin_TracerSequence::free() {
  tracerArrE.clear();
  refGraphRefE.release();
  specsRefE.release();
}

void vin_TracerSequence::attachOwnData() {
  if (sharedDataE) attachSharedData(*sharedDataE);
}

int32 vin_TracerSequence::evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const {
  for (int32 i = 0; i < tracerArrE.size(); ++i) {
    if (tracerArrE[i].evaluate(imageA, wayPointA) != 0) break;
  }
  // An empty sequence returns the status with which the way point came.
  return wayPointA.statusE;
}

void vin_TracerSequence::initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA,
                                    int32 xStepsA, int32 yStepsA) {
  for (int32 i = 0; i < tracerArrE.size(); ++i) {
    tracerArrE[i].initTiling(srcA, x0A, y0A, xStepA, yStepA, xStepsA, yStepsA);
  }
}

void vin_TracerSequence::attachSharedData(const ebs_Object& sharedDataA) {
  for (int32 i = 0; i < tracerArrE.size(); ++i) tracerArrE[i].attachSharedData(sharedDataA);
}

void vin_TracerSequence::detachSharedData(const ebs_Object& sharedDataA) {
  for (int32 i = 0; i < tracerArrE.size(); ++i) tracerArrE[i].detachSharedData(sharedDataA);
}

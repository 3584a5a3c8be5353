#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "network_detectors/vin/Tracer.h"

// Tracers that look at a way point one after another until one rejects it.
class vin_TracerSequence : public vin_Tracer {
  ebs_CLASS(vin_TracerSequence);

  vin_TracerSequence() = default;
  vin_TracerSequence(const vin_TracerSequence& sequenceA) : vin_Tracer() { *this = sequenceA; }
  vin_TracerSequence& operator=(const vin_TracerSequence& sequenceA);

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  vlf_PatchSize sampleSize() const override { return sampleSizeE; }
  int32 evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const override;
  void initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA, int32 xStepsA,
                  int32 yStepsA) override;
  void attachSharedData(const ebs_Object& sharedDataA) override;
  void detachSharedData(const ebs_Object& sharedDataA) override;

  ebs_ObjectArrOf<vlf_Tracer> tracerArrE;
  vlf_PatchSize sampleSizeE;
  ebs_ObjectRef sharedDataE;  // the sequence's own, for its tracers; attached when it is read or copied

 private:
  void attachOwnData();
};

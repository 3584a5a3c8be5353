#pragma once

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/DataCarrier.h"
#include "foundation/ebs/ObjectSets.h"
#include "images/eim/ImageInfo.h"
#include "images/eim/ImagePtr.h"
#include "mathematics/egp/SpatialGraph.h"
#include "tracking/epi/Enums.h"

// What flows through the processing modules: objects under the ids of epi_DCRID, and a status word, whose approved bit
// tells that the last module accepted its result. An image goes in; detectors, trackers and landmarkers add what they
// find:
//   epi_MAIN_BYTE_IMAGE, epi_MAIN_UV_IMAGE   the luminance (eim_ByteImage); of colour pictures the chrominance
//   epi_MAIN_IMAGE_INFO                      eim_ImageInfo
//   epi_IMAGE_ID, epi_IMAGE_TAG              ebs_IntObj, ebs_StringObj
//   epi_ACQUISITION_TIME                     ebs_DoubleObj, in seconds
//   epi_CONFIDENCE                           ebs_FloatObj
//   epi_TOOLKIT_BOUNDING_BOX                 ets_FloatRect
//   epi_MAIN_SPATIAL_GRAPH                   egp_SpatialGraph: the landmarks for the modules that follow
//   epi_TOOLKIT_GRAPH                        egp_SpatialGraph: the landmarks for the caller
//   epi_POSE_INFO                            ebs_FloatArr: tilt, pan and roll in degrees
//   epi_TRACK_ID                             ebs_IntObj
//   epi_MAIN_VISUAL_CUE                      an evc_Cue
//
// A copied carrier shares the entries: both see what is put into either. `copy`, and assignment from an ebs_Object,
// make an independent carrier. Nothing locks, so carriers that share entries or objects belong to one thread.
//
// In a stream:
//   epi_CommonDCR status = 0X81000000
//   ebs_ObjectSet id = 45057 ...
class epi_CommonDCR : public ebs_DataCarrier {
 public:
  ebs_IDENTITY(epi_CommonDCR);

  epi_CommonDCR();
  epi_CommonDCR(const epi_CommonDCR& carrierA);
  epi_CommonDCR& operator=(const epi_CommonDCR& carrierA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Copies every entry that is not temporary. Entries of this carrier under other ids stay, unless both shared them.
  ebs_Object& copy(const ebs_Object& objectA) override;

  void fields(ebs_Fields& fieldsA) override;
  // Lets go of the entries, which other carriers may share, and clears the approved bit.
  void free() override;

  bool contains(uint32 dcrIdA) const { return entriesE->contains(dcrIdA); }
  // Throws when there is none.
  const ebs_Object& object(uint32 dcrIdA) const { return object<ebs_Object>(dcrIdA); }
  ebs_Object& object(uint32 dcrIdA) { return object<ebs_Object>(dcrIdA); }
  // carrier.object<ebs_FloatArr>( epi_POSE_INFO ): also throws when the object is of another class.
  template <class Type>
  const Type& object(uint32 dcrIdA) const {
    return std::as_const(*entriesE).objectRef(dcrIdA).object<Type>();
  }
  template <class Type>
  Type& object(uint32 dcrIdA) {
    return entriesE->objectRef(dcrIdA).object<Type>();
  }
  // The entry, new and empty when there was none: carrier.set( id ).share( ptr ) puts an object in without a copy.
  // Throws when the carrier has 100 others.
  ebs_ObjectRef& set(uint32 dcrIdA);
  // The object of the entry, replaced by a new one unless its class is exactly this:
  // carrier.set<ebs_IntObj>( epi_TRACK_ID ).valueE = 7. One that others refer to, such as another result of the image,
  // is replaced by a clone, so that theirs does not change.
  ebs_Object& set(uint32 dcrIdA, const ebs_ClassId& cidA);
  template <class Type>
  Type& set(uint32 dcrIdA) {
    return dynamic_cast<Type&>(set(dcrIdA, Type::staticClassId()));
  }
  // Stores a copy.
  ebs_Object& set(uint32 dcrIdA, const ebs_Object& objectA);
  void remove(uint32 dcrIdA) { entriesE->remove(dcrIdA); }

  // The object under the id; throws when there is none or it is of another class.
  eim_Image& image(uint32 dcrIdA);
  egp_Graph& graph(uint32 dcrIdA);
  egp_SpatialGraph& spatialGraph(uint32 dcrIdA);
  const egp_SpatialGraph& spatialGraph(uint32 dcrIdA) const;
  eim_ImageInfo& imageInfo(uint32 dcrIdA);
  const eim_ImageInfo& imageInfo(uint32 dcrIdA) const;

  // Results and facts, from their own entries or else from the image info. Each throws when the carrier has none.
  int32 trackID() const;
  int32 imageID() const;
  int32 imageNr() const;
  const ebs_String& imageTag() const;
  ets_FloatRect boundingBox() const;
  float confidence() const;
  double acquisitionTime() const;

  // These go into both places.
  void setImageID(int32 idA);
  void setImageTag(const ebs_String& tagA);
  void setConfidence(float confidenceA);
  void setAcquisitionTime(double secondsA);

  void setApproved(bool approvedA) { statusE.setMask(kApproved, approvedA); }
  // The whole status word.
  ebs_BitField& status() { return statusE; }

  const ebs_ObjectSet& entries() const { return *entriesE; }
  // Drops what detectors and trackers found in an earlier image.
  void removeResults() { removeResults(*entriesE); }
  static void removeResults(ebs_ObjectSet& entriesA);
  // Gets entries of its own for another result or image, so that what was handed out before does not change. They refer
  // to the objects of the given set, but for the confidence, the box and the track id.
  void beginResult(const ebs_ObjectSet& entriesA);

 private:
  // Adds what carriers with older ids lacked.
  void completeOldEntries();

  ebs_ObjectSetPtr entriesE;
};

// The main image: with colorA as an eim_SegmLCByteImage if the entries have its chrominance. Throws when there is none.
eim_ImagePtr epi_mainImage(const ebs_ObjectSet& entriesA, bool colorA);

void epi_removeTemporaries(ebs_ObjectSet& entriesA);
// Gives the entries of an older carrier their present ids.
void epi_convertOldIds(ebs_ObjectSet& entriesA);

// Puts an image in as the main image and approves the carrier: a gray one as it is, a colour one as luminance and
// chrominance. The first form refers to the image, as far as it need not be converted; the second copies it. Other
// images are refused.
epi_CommonDCR& operator>>(const eim_ImagePtr& imagePtrA, epi_CommonDCR& commonDCRA);
epi_CommonDCR& operator>>(const eim_Image& imageA, epi_CommonDCR& commonDCRA);

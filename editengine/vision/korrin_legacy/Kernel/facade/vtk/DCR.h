#pragma once

#include "facade/vtk/Error.h"
#include "tracking/epi/CommonDCR.h"

// Pixels without gaps between the rows.
enum vtk_ImageType : int32 {
  vtk_GRAY_BYTE = 1,  // a byte for each
  vtk_RGB_BYTE = 2,   // three bytes for each: red, green, blue
};

// Carries an image into the kernel's modules and a face out of them:
//
//   vtk_DCR carrier;
//   carrier.putImage( pixels, width, height, vtk_RGB_BYTE );
//   carrier >> module;
//   for (carrier = module.out(); carrier.approved(); carrier = module.out()) ... carrier.boundingBox( ... ) ...
//
// A copy shares what the carrier holds: what is put into one is in both, until one gets another image. So callers can
// keep faces, and with each they keep its image. Each operation throws a vtk_Error when it fails, also when the carrier
// lacks what is asked for. Carriers that share, and modules that they went through, belong to one thread.
class vtk_DCR {
 public:
  vtk_DCR() = default;
  explicit vtk_DCR(const epi_CommonDCR& dcrA) : dcrE(dcrA) {}

  // The kernel's own carrier.
  const epi_CommonDCR& dcr() const { return dcrE; }

  // Copies the image; what was found in an earlier one is dropped.
  void putImage(const void* bufferPtrA, uint32 widthA, uint32 heightA, vtk_ImageType typeA);
  // When the image was taken, in seconds.
  void acquisitionTime(double timeA);

  // Whether the last module accepted its result.
  bool approved() const { return dcrE.approved(); }
  void approved(bool approvedA) { dcrE.setApproved(approvedA); }

  // The number of a face that is followed through a film: the same in each image while it is in sight. A person who
  // leaves and comes back gets a new one.
  int32 trackID() const;
  float confidence() const;
  float age() const;
  // Of the face, in pixels of the image.
  void boundingBox(float& xMinA, float& yMinA, float& xMaxA, float& yMaxA) const;
  // In degrees. False when the carrier doesn't tell the pose. Null pointers are passed over, as in getNodePosition.
  bool getPoseAngles(float* tiltPtrA, float* panPtrA, float* rollPtrA) const;

  // The landmarks, in pixels of the image: by index, or by the id that says what they mark. Without landmarks there are
  // 0 nodes. False when no node has the id.
  int32 numberOfNodes() const;
  int32 nodeID(int32 indexA) const;
  float nodeXPosition(int32 indexA) const;
  float nodeYPosition(int32 indexA) const;
  bool getNodePosition(int32 nodeIdA, float* xPtrA, float* yPtrA, float* zPtrA) const;

  // The face's template: its size in bytes, and the template itself, in a buffer of at least that size. Returns the
  // number of 32-bit words written.
  uint32 templateSize() const;
  uint32 getTemplate(void* bufferPtrA, uint32 bufferSizeA) const;

 private:
  epi_CommonDCR dcrE;
};

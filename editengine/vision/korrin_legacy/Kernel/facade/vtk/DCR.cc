#include "facade/vtk/DCR.h"

#include <cstring>

#include "cues/evc/IdCue.h"
#include "images/eim/RGBByteImage.h"
#include "tracking/vde/Pose.h"

namespace {

// Hands over an image that lies in the caller's buffer.
template <class Image>
void feed(const void* bufferPtrA, uint32 widthA, uint32 heightA, const char* signatureA, epi_CommonDCR& dcrA) {
  using Pixel = typename Image::value_type;
  if (uint64(widthA) * heightA > INT32_MAX / sizeof(Pixel)) {
    throw vtk_Error("%s:\nImage is too large.\nImages bigger than 2 Gigabytes are currently not supported by the SDK.",
                    signatureA);
  }
  Image view;  // only read
  view.refer(static_cast<Pixel*>(const_cast<void*>(bufferPtrA)), widthA, heightA);
  view >> dcrA;
}

// The landmark at this index. Throws when there are none, with the reason given.
const egp_SpatialNode& node(const epi_CommonDCR& dcrA, int32 indexA, const char* signatureA, const char* reasonA) {
  if (!dcrA.contains(epi_TOOLKIT_GRAPH)) throw vtk_Error("%s: %s", signatureA, reasonA);
  return vtk_guard(signatureA, [&]() -> const egp_SpatialNode& {
    const egp_SpatialGraph& graph = dcrA.spatialGraph(epi_TOOLKIT_GRAPH);
    if (indexA >= 0 && indexA < graph.nodeCount()) return graph.node(indexA);
    throw vtk_Error("%s:\nindexA = %i is out of range [ 0, %i ]", signatureA, indexA, graph.nodeCount() - 1);
  });
}

const evc_Cue& faceTemplate(const epi_CommonDCR& dcrA, const char* signatureA) {
  if (!dcrA.contains(epi_MAIN_VISUAL_CUE)) throw vtk_Error("%s:\nNo template available.", signatureA);
  const evc_Cue& cue = dcrA.object<evc_Cue>(epi_MAIN_VISUAL_CUE);
  const evc_IdCue* const idCue = dynamic_cast<const evc_IdCue*>(&cue);
  return idCue ? idCue->cue() : cue;
}

constexpr char kInternalError[] = "%s:\nInternal Error\n%s";

}  // namespace

void vtk_DCR::putImage(const void* bufferPtrA, uint32 widthA, uint32 heightA, vtk_ImageType typeA) {
  constexpr char kSignature[] =
      "void vtk_DCR::putImage( const void* bufferPtrA, uint32 widthA, uint32 heightA, vtk_ImageType typeA )";
  vtk_guard(kSignature, [&] {
    dcrE.beginResult(dcrE.entries());
    dcrE.removeResults();
    switch (typeA) {
      case vtk_GRAY_BYTE:
        return feed<eim_ByteImage>(bufferPtrA, widthA, heightA, kSignature, dcrE);
      case vtk_RGB_BYTE:
        return feed<eim_RGBByteImage>(bufferPtrA, widthA, heightA, kSignature, dcrE);
    }
    throw vtk_Error("%s:\ninvalid type value '%i'", kSignature, typeA);
  });
}

void vtk_DCR::acquisitionTime(double timeA) {
  vtk_guard("void vtk_DCR::acquisitionTime( double timeA )", [&] { dcrE.setAcquisitionTime(timeA); });
}

int32 vtk_DCR::trackID() const {
  return vtk_guard("int32 vtk_DCR::trackID() const", [&] { return dcrE.trackID(); });
}

float vtk_DCR::confidence() const {
  return vtk_guard("float vtk_DCR::confidence() const", [&] { return dcrE.confidence(); });
}

float vtk_DCR::age() const {
  constexpr char kSignature[] = "float vtk_DCR::age() const";
  if (!dcrE.contains(epi_AGE)) {
    throw vtk_Error("%s:\nData Carrier does not contain an age value.\n", kSignature);
  }
  const auto* const age = dynamic_cast<const ebs_FloatObj*>(dcrE.entries().objectRef(epi_AGE).ptr());
  if (!age) throw vtk_Error("%s:\nInvalid age object in data carrier.\n", kSignature);
  return age->valueE;
}

void vtk_DCR::boundingBox(float& xMinA, float& yMinA, float& xMaxA, float& yMaxA) const {
  constexpr char kSignature[] =
      "void vtk_DCR::boundingBox( float& xMinA, float& yMinA, float& xMaxA, float& yMaxA ) const";
  if (!dcrE.contains(epi_TOOLKIT_BOUNDING_BOX)) {
    throw vtk_Error("%s:\nNo bounding box information available in data carrier.", kSignature);
  }
  const ets_FloatRect box = vtk_guard(kSignature, [&] { return dcrE.boundingBox(); });
  xMinA = box.vecMin.x;
  yMinA = box.vecMin.y;
  xMaxA = box.vecMax.x;
  yMaxA = box.vecMax.y;
}

bool vtk_DCR::getPoseAngles(float* tiltPtrA, float* panPtrA, float* rollPtrA) const {
  return vtk_guard(
      "bool vtk_DCR::getPoseAngles( float* tiltPtrA, float* panPtrA, float* rollPtrA ) const",
      [&] {
        ebs_FloatArr angles;
        if (dcrE.contains(epi_POSE_INFO)) {
          angles = dcrE.object(epi_POSE_INFO);
        } else if (dcrE.contains(epi_MAIN_SPATIAL_GRAPH)) {
          const ets_Float3DVec pose =
              vde_poseVec(dcrE.spatialGraph(epi_MAIN_SPATIAL_GRAPH).principalMatE, vde_ROLL_TILT_PAN);
          angles = ebs_FloatArr{pose.x, pose.y, pose.z};
        }
        if (angles.size() < 3) return false;
        if (tiltPtrA) *tiltPtrA = angles[0];
        if (panPtrA) *panPtrA = angles[1];
        if (rollPtrA) *rollPtrA = angles[2];
        return true;
      },
      kInternalError);
}

int32 vtk_DCR::numberOfNodes() const {
  if (!dcrE.contains(epi_TOOLKIT_GRAPH)) return 0;
  return vtk_guard("int32 vtk_DCR::numberOfNodes() const",
                   [&] { return dcrE.spatialGraph(epi_TOOLKIT_GRAPH).nodeCount(); });
}

int32 vtk_DCR::nodeID(int32 indexA) const {
  return node(dcrE, indexA, "int32 vtk_DCR::nodeID( int32 indexA ) const", "no node ID information available").idE;
}

float vtk_DCR::nodeXPosition(int32 indexA) const {
  return node(dcrE, indexA, "float vtk_DCR::nodeXPosition( int32 indexA ) const", "no position information available")
      .posE.x;
}

float vtk_DCR::nodeYPosition(int32 indexA) const {
  return node(dcrE, indexA, "float vtk_DCR::nodeYPosition( int32 indexA ) const", "no position information available")
      .posE.y;
}

bool vtk_DCR::getNodePosition(int32 nodeIdA, float* xPtrA, float* yPtrA, float* zPtrA) const {
  if (!dcrE.contains(epi_TOOLKIT_GRAPH)) return false;
  constexpr char kSignature[] =
      "bool vtk_DCR::getNodePosition( int32 nodeIdA, float* xPtrA, float* yPtrA, float* zPtrA ) const";
  return vtk_guard(kSignature, [&] {
    const egp_SpatialGraph& graph = dcrE.spatialGraph(epi_TOOLKIT_GRAPH);
    const int32 index = graph.nodeIndex(nodeIdA);
    if (index < 0) return false;
    const ets_Float3DVec& position = graph.node(index).posE;
    if (xPtrA) *xPtrA = position.x;
    if (yPtrA) *yPtrA = position.y;
    if (zPtrA) *zPtrA = position.z;
    return true;
  });
}

uint32 vtk_DCR::templateSize() const {
  constexpr char kSignature[] = "uint32 vtk_DCR::templateSize() const";
  return vtk_guard(
      kSignature, [&] { return faceTemplate(dcrE, kSignature).exportArrSize() * sizeof(uint32); }, kInternalError);
}

uint32 vtk_DCR::getTemplate(void* bufferPtrA, uint32 bufferSizeA) const {
  constexpr char kSignature[] = "uint32 vtk_DCR::getTemplate( void* bufferPtrA, uint32 bufferSizeA ) const";
  return vtk_guard(
      kSignature,
      [&] {
        const evc_Cue& cue = faceTemplate(dcrE, kSignature);
        ert_TmplArr<uint32> words(cue.exportArrSize());
        const int32 bytes = words.size() * sizeof(uint32);
        if (bufferSizeA < uint32(bytes)) {
          throw vtk_Error("%s:\nBuffer size is too small - %i bytes required.", kSignature, bytes);
        }
        const int32 written = cue.exportArr(words.data(), words.size());
        std::memcpy(bufferPtrA, words.data(), bytes);
        return written;
      },
      kInternalError);
}

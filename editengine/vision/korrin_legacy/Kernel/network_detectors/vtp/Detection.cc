/*
 * Collects weighted sightings of landmarks and sums them up as terms of a least-squares system.
 * Each landmark has one flat vector at the index of its id, to which add appends five numbers per
 * observation and from which forEach reads them in the same order. setIds or init has to come
 * before add, which writes to an index without a check. Merging goes by id, while the sums for a
 * fit go by index.
 */
#include "network_detectors/vtp/Detection.h"

void vtp_Detection::Observation::transform(const ets_Float2DAlt& altA) {
  ets_Float2DMat inverse = altA.matE;
  inverse.invert();
  const ets_Float2DMat transposed(inverse.xx, inverse.yx, inverse.xy, inverse.yy);
  const ets_Float2DMat information = transposed * ets_Float2DMat(ixx, ixy, ixy, iyy) * inverse;
  const ets_Float2DVec position = altA.map({x, y});
  *this = {position.x, position.y, information.xx, information.xy, information.yy};
}

void vtp_Detection::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  int32 detectionCount = detections(), positionCount = positions();  // streams hold them, but the vectors tell them too
  fieldsA.block([&] {
    fieldsA("id arr =     ", idArrE);
    fieldsA("det arr =    ", detArrE);
    fieldsA("detections = ", detectionCount);
    fieldsA("positions =  ", positionCount);
  });
  if (fieldsA.writing()) return;
  if (detArrE.size() != idArrE.size()) fieldsA.error("%i ids have %i vectors", idArrE.size(), detArrE.size());
  // forEach steps by five numbers and would read past the end of a vector that holds an incomplete
  // group.
  for (const ets_FloatVec& vec : detArrE) {
    if (vec.size() % kSize != 0) fieldsA.error("%i numbers are no observations of %i each", vec.size(), kSize);
  }
}

void vtp_Detection::setIds(const ebs_IntArr& idArrA) {
  idArrE = idArrA;
  detArrE.size(idArrE.size());
  // Vectors that outlast the resizing would otherwise keep observations made for the old ids.
  clear();
}

void vtp_Detection::init(const ebs_IntArr& idArrA, const egp_SpatialGraph& graphA, float stdDevA) {
  setIds(idArrA);
  // A deviation of 2 pixels gives 1 / 4 = 0.25 along both axes. An observation of weight 0 is
  // still stored and counted.
  const float weight = stdDevA > 0 ? 1.0 / (stdDevA * stdDevA) : 0;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const egp_SpatialNode& node = graphA.node(i);
    // An id that is not in the array gives its size as the index, so other nodes are passed over.
    const int32 index = idArrE.index(node.idE);
    if (index < idArrE.size()) add(index, node.posE.x, node.posE.y, weight, 0, weight);
  }
}

void vtp_Detection::clear() {
  for (ets_FloatVec& vec : detArrE) vec.clear();
}

int32 vtp_Detection::detections() const {
  int32 count = 0;
  for (const ets_FloatVec& vec : detArrE) count += vec.size() / kSize;
  return count;
}

int32 vtp_Detection::positions() const {
  return static_cast<int32>(
      std::count_if(detArrE.begin(), detArrE.end(), [](const ets_FloatVec& vec) { return vec.size() > 0; }));
}

void vtp_Detection::add(int32 indexA, const Observation& observationA) {
  const auto& [x, y, ixx, ixy, iyy] = observationA;
  detArrE[indexA].append(ets_FloatVec{x, y, ixx, ixy, iyy});
}

void vtp_Detection::addCovariance(int32 indexA, float xA, float yA, float cxxA, float cxyA, float cyyA) {
  const float d = cxxA * cyyA - cxyA * cxyA;
  // This is the inverse of a symmetric 2 x 2 matrix: variances of 4 and 1 without a mixed term
  // have d = 4 and give 0.25 and 1.
  if (d != 0) add(indexA, xA, yA, cyyA / d, -cxyA / d, cxxA / d);
}

void vtp_Detection::remove(int32 idA) {
  const int32 index = idArrE.index(idA);
  if (index < idArrE.size()) detArrE[index].clear();
}

void vtp_Detection::merge(const vtp_Detection& otherA) {
  for (int32 i = 0; i < idArrE.size(); ++i) {
    const int32 index = otherA.idArrE.index(idArrE[i]);
    if (index < otherA.idArrE.size()) detArrE[i].append(otherA.detArrE[index]);
  }
}

void vtp_Detection::mapIds(const ebs_ObjectISet& mapA) {
  for (int32& id : idArrE) {
    // Each entry is looked up once, so a map that swaps two ids does not turn them back.
    if (mapA.contains(id)) id = mapA.toInt32(id);
  }
}

void vtp_Detection::transform(const ets_Float2DAlt& altA) {
  // The copy is needed because add appends to the same vectors that forEach would be walking.
  const vtp_Detection old = *this;
  clear();
  old.forEach([&](int32 index, Observation observation) {
    observation.transform(altA);
    add(index, observation);
  });
}

void vtp_Detection::mirror(int32 widthA) {
  // x becomes widthA - x, so 30 in a width of 200 goes to 170. The mixed term ixy changes its
  // sign, and the other two stay.
  transform(ets_Float2DAlt(ets_Float2DMat(-1, 0, 0, 1), ets_Float2DVec(widthA, 0)));
}

// Each landmark has three rows and columns, of which the third is left alone, as an image position
// tells nothing about depth.
void vtp_Detection::addNormalMatrix(ets_FloatMat& matA) const {
  forEach([&](int32 k, const Observation& o) {
    matA[3 * k][3 * k] += o.ixx;
    matA[3 * k][3 * k + 1] += o.ixy;
    matA[3 * k + 1][3 * k] += o.ixy;
    matA[3 * k + 1][3 * k + 1] += o.iyy;
  });
}

void vtp_Detection::addNormalVector(ets_FloatVec& vecA) const {
  forEach([&](int32 k, const Observation& o) {
    vecA[3 * k] += o.ixx * o.x + o.ixy * o.y;
    vecA[3 * k + 1] += o.ixy * o.x + o.iyy * o.y;
  });
}

void vtp_Detection::addTraceDiagonal(ets_FloatMat& matA) const {
  forEach([&](int32 k, const Observation& o) { matA[k][k] += o.weight(); });
}

void vtp_Detection::weightedPositions(ets_FloatVec& xA, ets_FloatVec& yA) const {
  // Unlike the three functions above, this one overwrites its outputs. The sums are not divided by
  // the weights.
  xA = yA = ets_FloatVec(idArrE.size());
  forEach([&](int32 k, const Observation& o) {
    xA[k] += o.weight() * o.x;
    yA[k] += o.weight() * o.y;
  });
}

float vtp_Detector::process(const eim_Image&, const egp_SpatialGraph&, vtp_Detection&) const {
  throw ert_Error("%s:\nFunction is not available in %s",
                  "float vtp_Detector::process( const eim_Image& imageA, const egp_SpatialGraph& graphA, "
                  "vtp_Detection& detectionA ) const",
                  classId().name());
}

const eim_ByteImage& vtp_byteImage(const eim_Image& imageA, const char* signatureA) {
  // The caller gets its own image back, not a copy, so the result lives as long as imageA.
  if (const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA)) return *image;
  throw ert_Error("%s:\nimageA (%s) must be eim_ByteImage", signatureA, imageA.classId().name());
}

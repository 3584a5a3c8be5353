#include "network_detectors/vtp/Topology.h"

namespace {

constexpr int32 kPrecisionSize = 6;

// A third of the trace: the precision of a pair, taken equal in all directions.
float isotropicWeight(const ets_Float3DMat& precisionA) {
  return (precisionA[0][0] + precisionA[1][1] + precisionA[2][2]) * 0.33333334f;
}

}  // namespace

void vtp_Topology::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("id arr =   ", idArrE);
    fieldsA("pos vec =  ", posVecE);
    fieldsA("prec vec = ", precVecE);
  });
  if (fieldsA.reading()) checkIntegrity();
}

void vtp_Topology::checkIntegrity() const {
  const int64 nodes = size();
  if (posVecE.size() == 3 * nodes && precVecE.size() == nodes * (nodes - 1) / 2 * kPrecisionSize) return;
  throw ert_Error("%s:\n%i positions and %i precisions do not suit %i nodes",
                  "void vtp_Topology::checkIntegrity() const", posVecE.size(), precVecE.size(), size());
}

template <class Function>
void vtp_Topology::forEachPair(Function functionA) const {
  const float* c = precVecE.data();
  for (int32 i = 1; i < size(); ++i) {
    for (int32 j = 0; j < i; ++j, c += kPrecisionSize) {
      functionA(i, j, ets_Float3DMat(c[0], c[1], c[2], c[1], c[3], c[4], c[2], c[4], c[5]));
    }
  }
}

float vtp_Topology::error(const ets_FloatVec& pA) const {
  if (pA.size() != posVecE.size()) {
    throw ert_Error("%s:\npA has incorrect size", "float vtp_Topology::error( const ets_FloatVec& pA ) const");
  }
  const auto departure = [&](int32 i) { return ets_Float3DVec(pA[3 * i], pA[3 * i + 1], pA[3 * i + 2]) - position(i); };
  double sum = 0;
  forEachPair([&](int32 i, int32 j, const ets_Float3DMat& precision) {
    const ets_Float3DVec e = departure(i) - departure(j);
    sum += e * precision.map(e);
  });
  return static_cast<float>(sum);
}

ets_FloatMat vtp_Topology::systemMatrix() const {
  ets_FloatMat mat(3 * size(), 3 * size());
  mat.fill(0);
  forEachPair([&](int32 i, int32 j, const ets_Float3DMat& precision) {
    for (int32 row = 0; row < 3; ++row) {
      for (int32 column = 0; column < 3; ++column) {
        const float element = precision[row][column];
        mat[3 * i + row][3 * i + column] += element;
        mat[3 * j + row][3 * j + column] += element;
        mat[3 * i + row][3 * j + column] = mat[3 * j + row][3 * i + column] = -element;
      }
    }
  });
  return mat;
}

ets_FloatVec vtp_Topology::systemRhs() const {
  ets_FloatVec rhs(3 * size());
  forEachPair([&](int32 i, int32 j, const ets_Float3DMat& precision) {
    const ets_Float3DVec pull = precision.map(position(i) - position(j));
    int32 k = 0;
    for (const float element : {pull.x, pull.y, pull.z}) {
      rhs[3 * i + k] += element;
      rhs[3 * j + k++] -= element;
    }
  });
  return rhs;
}

ets_FloatMat vtp_Topology::isotropicMatrix() const {
  ets_FloatMat mat(size(), size());
  mat.fill(0);
  forEachPair([&](int32 i, int32 j, const ets_Float3DMat& precision) {
    const float weight = isotropicWeight(precision);
    mat[i][i] += weight;
    mat[j][j] += weight;
    mat[i][j] = mat[j][i] = -weight;
  });
  return mat;
}

void vtp_Topology::isotropicRhs(ets_FloatVec& xA, ets_FloatVec& yA, ets_FloatVec& zA) const {
  xA = yA = zA = ets_FloatVec(size());
  forEachPair([&](int32 i, int32 j, const ets_Float3DMat& precision) {
    const ets_Float3DVec pull = (position(i) - position(j)) * isotropicWeight(precision);
    xA[i] += pull.x;
    yA[i] += pull.y;
    zA[i] += pull.z;
    xA[j] -= pull.x;
    yA[j] -= pull.y;
    zA[j] -= pull.z;
  });
}

void vtp_Topology::transform(const ets_Float3DMat& matA) {
  for (int32 i = 0; i < size(); ++i) {
    const ets_Float3DVec moved = matA.map(position(i));
    posVecE[3 * i] = moved.x;
    posVecE[3 * i + 1] = moved.y;
    posVecE[3 * i + 2] = moved.z;
  }
  ets_Float3DMat inverse = matA;
  inverse.invert();
  const ets_Float3DMat transposed = inverse.transposed();
  float* c = precVecE.data();
  forEachPair([&](int32, int32, const ets_Float3DMat& precision) {
    const ets_Float3DMat moved = transposed * precision * inverse;
    for (int32 row = 0; row < 3; ++row) c = std::copy(moved[row] + row, moved[row] + 3, c);
  });
}

void vtp_Topology::scale(const vde_RefDistance& refDistanceA) {
  constexpr char kSignature[] = "void vtp_Topology::scale( const vde_RefDistance& refDistanceA )";
  const int32 id1 = refDistanceA.id1E, id2 = refDistanceA.id2E;
  const int32 index1 = idArrE.index(id1), index2 = idArrE.index(id2);
  if (index1 == size() || index2 == size()) {
    throw ert_Error("%s:\nrefernce nodes (%i,%i) not found", kSignature, id1, id2);
  }
  const double distance = (position(index1) - position(index2)).norm();
  if (!(distance > 0 && refDistanceA.valueE > 0)) {
    throw ert_Error("%s:\nthe distance of the reference nodes (%i,%i) is 0", kSignature, id1, id2);
  }
  transform(ets_Float3DMat::identity() * static_cast<float>(refDistanceA.valueE / distance));
}

egp_SpatialGraph vtp_Topology::toGraph(const ets_FloatVec& pA) const {
  egp_SpatialGraph graph;
  graph.createNodes(size());
  for (int32 i = 0; i < size(); ++i) {
    graph.node(i).idE = idArrE[i];
    graph.node(i).posE = {pA[3 * i], pA[3 * i + 1], pA[3 * i + 2]};
  }
  return graph;
}

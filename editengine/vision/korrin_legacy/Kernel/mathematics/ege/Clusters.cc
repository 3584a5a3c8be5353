#include "mathematics/ege/Clusters.h"

#include "images/egr/Graphics.h"

namespace {

// The nearest one.
ets_Int2DVec pixel(const ets_Float2DVec& pointA) { return ets_Int2DVec().import(pointA, ebs_ROUND); }
ets_Int2DVec pixel(const ets_Float3DVec& pointA) { return pixel(pointA.xy()); }

ert_TmplPtr<egr_Graphics> green(const egr_Graphics& graphicsA) {
  ert_TmplPtr<egr_Graphics> graphics = graphicsA.clone();
  graphics->color(0, 255, 0);
  return graphics;
}

// A grid with so many points that nobody has the memory is refused when its set is sized.
int32 product(int32 aA, int32 bA, int32 cA = 1) {
  return ebs_toInt32(double(std::max(aA, 0)) * std::max(bA, 0) * std::max(cA, 0));
}

const ege_Cluster2D& clusterOf(const ege_Object2D& objectA, const char* functionA) {
  const auto* const cluster = dynamic_cast<const ege_Cluster2D*>(&objectA);
  if (!cluster) {
    throw ert_Error("ege_Cluster2D::%s: object2DA '%s' is not an ege_Cluster2D ", functionA, objectA.classId().name());
  }
  return *cluster;
}

float scaleOf(const ets_Float2DMat& matA) { return std::sqrt(std::fabs(matA.det())); }

}  // namespace

template <class Self, class Object, class Vec, class Map>
void ege_Cluster<Self, Object, Vec, Map>::add(const Self& clusterA) {
  for (int32 i = 0, count = clusterA.size(); i < count; ++i) this->append(clusterA[i]);
}

template <class Self, class Object, class Vec, class Map>
Vec ege_Cluster<Self, Object, Vec, Map>::center() const {
  Vec sum;
  for (const Vec& point : *this) sum += point;
  return size() > 0 ? sum * (1.0 / size()) : sum;
}

template <class Self, class Object, class Vec, class Map>
void ege_Cluster<Self, Object, Vec, Map>::translate(const Vec& offsetA) {
  for (Vec& point : *this) point += offsetA;
}

template <class Self, class Object, class Vec, class Map>
void ege_Cluster<Self, Object, Vec, Map>::scale(float factorA, const Vec& centerA) {
  for (Vec& point : *this) point = centerA + (point - centerA) * factorA;
}

template <class Self, class Object, class Vec, class Map>
void ege_Cluster<Self, Object, Vec, Map>::transform(const Map& mapA) {
  for (Vec& point : *this) point = mapA.map(point);
}

template <class Self, class Object, class Vec, class Map>
void ege_Cluster<Self, Object, Vec, Map>::paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const {
  const ert_TmplPtr<egr_Graphics> graphics = green(graphicsA);
  for (const Vec& point : *this) graphics->drawMark(pixel(point) + offsetA, 2);
}

template <class Self, class Object, class Vec, class Map>
bool ege_Cluster<Self, Object, Vec, Map>::equals(const ebs_Object& objectA) const {
  const Self* const other = dynamic_cast<const Self*>(&objectA);
  return other && Object::equals(objectA) &&
         std::equal(this->begin(), this->end(), other->begin(), other->end(),
                    [](const Vec& aA, const Vec& bA) { return (aA - bA).sqrNorm() == 0; });
}

template class ege_Cluster<ege_Cluster2D, ege_Object2D, ets_Float2DVec, ets_VectorMap2D>;
template class ege_Cluster<ege_Cluster3D, ege_Object3D, ets_Float3DVec, ets_VectorMap3D>;

ege_Cluster2D::ege_Cluster2D(const ege_Cluster3D& clusterA) {
  for (const ets_Float3DVec& point : clusterA) add(point.xy());
}

void ege_Cluster2D::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  fieldsA.lines(*this);
}

bool ege_Cluster2D::convertFrom(const ebs_Object& objectA) {
  const auto* const cluster = dynamic_cast<const ege_Cluster3D*>(&objectA);
  if (cluster) *this = ege_Cluster2D(*cluster);
  return cluster;
}

ets_FloatRect ege_Cluster2D::boundingBox() const {
  if (size() == 0) return {};
  ets_FloatRect box((*this)[0], (*this)[0]);
  for (const ets_Float2DVec& point : *this) {
    box.vecMin = {std::min(box.vecMin.x, point.x), std::min(box.vecMin.y, point.y)};
    box.vecMax = {std::max(box.vecMax.x, point.x), std::max(box.vecMax.y, point.y)};
  }
  return box;
}

float ege_Cluster2D::rmsRadius() const {
  if (size() < 2) return 0;
  const ets_Float2DVec middle = center();
  double sum = 0;
  for (const ets_Float2DVec& point : *this) sum += (point - middle).sqrNorm();
  return std::sqrt(sum / size());
}

void ege_Cluster2D::rotate(float angleA, const ets_Float2DVec& centerA) {
  const double sine = std::sin(double(angleA)), cosine = std::cos(double(angleA));
  for (ets_Float2DVec& point : *this) {
    const ets_Float2DVec d = point - centerA;
    point = centerA + ets_Float2DVec(d.x * cosine - d.y * sine, d.x * sine + d.y * cosine);
  }
}

void ege_Cluster2D::rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) {
  const ege_Cluster2D& cluster =
      clusterOf(objectA,
                "rescale( const ege_Object2D& object2DA, const ets_FloatRect& sectionA, int32 tgtWidthA, int32 "
                "tgtHeightA )");
  const float xFactor = widthA / sectionA.width(), yFactor = heightA / sectionA.height();
  size(cluster.size());
  std::transform(cluster.begin(), cluster.end(), begin(), [&](const ets_Float2DVec& pointA) -> ets_Float2DVec {
    return {(pointA.x - sectionA.vecMin.x) * xFactor, (pointA.y - sectionA.vecMin.y) * yFactor};
  });
}

void ege_Cluster2D::invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA,
                               int32 heightA) {
  const ege_Cluster2D& cluster =
      clusterOf(objectA,
                "invRescale( const ege_Object2D& object2DA, const ets_FloatRect& sectionA, int32 srcWidthA, int32 "
                "srcHeightA )");
  const float xFactor = sectionA.width() / widthA, yFactor = sectionA.height() / heightA;
  size(cluster.size());
  std::transform(cluster.begin(), cluster.end(), begin(), [&](const ets_Float2DVec& pointA) -> ets_Float2DVec {
    return {sectionA.vecMin.x + pointA.x * xFactor, sectionA.vecMin.y + pointA.y * yFactor};
  });
}

void ege_Cluster2D::grid(float x0A, float y0A, int32 nxA, int32 nyA, float dxA, float dyA) {
  free();
  size(product(nxA, nyA));
  for (int32 i = 0; i < size(); ++i) (*this)[i] = {x0A + i % nxA * dxA, y0A + i / nxA * dyA};
}

void ege_Cluster2D::grid(int32 nxA, int32 nyA, const ets_FloatRect& rectA) {
  grid(rectA.vecMin.x, rectA.vecMin.y, nxA, nyA, nxA >= 2 ? rectA.width() / (nxA - 1) : 0,
       nyA >= 2 ? rectA.height() / (nyA - 1) : 0);
}

void ege_Object3D::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
}

ege_Cluster3D::ege_Cluster3D(const ege_Cluster2D& clusterA) {
  for (const ets_Float2DVec& point : clusterA) add(ets_Float3DVec(point));
}

void ege_Cluster3D::fields(ebs_Fields& fieldsA) {
  ege_Object3D::fields(fieldsA);
  fieldsA.text("version nr. of ege_Cluster3D = ").version(100, staticClassId());
  fieldsA.lines(*this);
}

bool ege_Cluster3D::convertFrom(const ebs_Object& objectA) {
  const auto* const cluster = dynamic_cast<const ege_Cluster2D*>(&objectA);
  if (cluster) *this = ege_Cluster3D(*cluster);
  return cluster;
}

void ege_Cluster3D::grid(float x0A, float y0A, float z0A, int32 nxA, int32 nyA, int32 nzA, float dxA, float dyA,
                         float dzA) {
  free();
  size(product(nxA, nyA, nzA));
  for (int32 i = 0; i < size(); ++i) {
    (*this)[i] = {x0A + i % nxA * dxA, y0A + i / nxA % nyA * dyA, z0A + i / nxA / nyA * dzA};
  }
}

void ege_BallCluster2D::fields(ebs_Fields& fieldsA) {
  ege_Cluster2D::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("radius arr = ", radiusArrE);
  if (fieldsA.reading() && radiusArrE.size() != size()) {
    fieldsA.in().error("ege_BallCluster2D: %i points cannot have %i radii", size(), radiusArrE.size());
  }
}

bool ege_BallCluster2D::convertFrom(const ebs_Object& objectA) {
  const auto* const cluster = dynamic_cast<const ege_Cluster2D*>(&objectA);
  if (cluster) {
    size(cluster->size());
    ege_Cluster2D::operator=(*cluster);
  }
  return cluster;
}

void ege_BallCluster2D::free() {
  ege_Cluster2D::free();
  radiusArrE.free();
}

void ege_BallCluster2D::size(int32 sizeA) {
  ege_Cluster2D::size(sizeA);
  radiusArrE.size(sizeA);
}

void ege_BallCluster2D::add(const ets_Float2DVec& pointA) {
  ege_Cluster2D::add(pointA);
  radiusArrE.append(0);
}

void ege_BallCluster2D::add(const ege_Cluster2D& clusterA) {
  const auto* const balls = dynamic_cast<const ege_BallCluster2D*>(&clusterA);
  for (int32 i = 0, count = clusterA.size(); i < count; ++i) radiusArrE.append(balls ? balls->radiusArrE[i] : 0);
  ege_Cluster2D::add(clusterA);
}

void ege_BallCluster2D::set(int32 indexA, const ege_Cluster2D& clusterA, int32 srcIndexA) {
  ege_Cluster2D::set(indexA, clusterA, srcIndexA);
  const auto* const balls = dynamic_cast<const ege_BallCluster2D*>(&clusterA);
  if (balls) radiusArrE[indexA] = balls->radiusArrE[srcIndexA];
}

void ege_BallCluster2D::scale(float factorA, const ets_Float2DVec& centerA) {
  ege_Cluster2D::scale(factorA, centerA);
  radiusArrE *= factorA;
}

void ege_BallCluster2D::transform(const ets_VectorMap2D& mapA) {
  ege_Cluster2D::transform(mapA);
  if (const auto* const alt = dynamic_cast<const ets_Float2DAlt*>(&mapA)) radiusArrE *= scaleOf(alt->matE);
  if (const auto* const mat = dynamic_cast<const ets_Float2DMat*>(&mapA)) radiusArrE *= scaleOf(*mat);
}

void ege_BallCluster2D::rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA,
                                int32 heightA) {
  ege_Cluster2D::rescale(objectA, sectionA, widthA, heightA);
  takeRadii(objectA, (widthA / sectionA.width() + heightA / sectionA.height()) / 2);
}

void ege_BallCluster2D::invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA,
                                   int32 heightA) {
  ege_Cluster2D::invRescale(objectA, sectionA, widthA, heightA);
  takeRadii(objectA, (sectionA.width() / widthA + sectionA.height() / heightA) / 2);
}

void ege_BallCluster2D::takeRadii(const ege_Object2D& objectA, float factorA) {
  const auto* const balls = dynamic_cast<const ege_BallCluster2D*>(&objectA);
  if (balls) radiusArrE = balls->radiusArrE;
  radiusArrE *= factorA;
}

void ege_BallCluster2D::paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const {
  const ert_TmplPtr<egr_Graphics> graphics = green(graphicsA);
  for (int32 i = 0; i < size(); ++i) {
    graphics->drawCircle(pixel((*this)[i]) + offsetA, ebs_toInt32(radiusArrE[i]));
  }
}

void ege_Cluster2DArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA.array(*this);
}

void ege_Cluster3DArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA.array(*this);
}

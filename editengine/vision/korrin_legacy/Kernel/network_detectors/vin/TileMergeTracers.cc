/*
 * Judges way points in two steps: the tile network's results for a grid are laid side by side in
 * one image, and the merge network reads the 2 x 2 block of them around a point. With a stored
 * tiling, initTiling must succeed before evaluate, which turns the point's position into an offset
 * in that image. Without one, the int8 tracer computes the four tiles of each point on the spot.
 * Both ways use runTiles and merge, and take their networks from nets, which checks them at each
 * call.
 */
#include "network_detectors/vin/TileMergeTracers.h"

#include "foundation/ebs/Limits.h"
#include "network_detectors/vin/Input.h"

namespace {

constexpr char kInitTiling[] =
    "initTiling( const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA, int32 xStepsA, int32 "
    "yStepsA )";
constexpr char kEvaluate[] = "evaluate( const eim_ByteImage& imageA, vlf_WayPoint& wayPointA ) const";

// The nearest integer: what is too large fits no image, and is refused there.
int32 times(double countA, int32 sizeA) { return ebs_toInt32(countA * sizeA); }

}  // namespace

template <class Net>
void vin_TileMergeTracer<Net>::parameters(ebs_Fields& fieldsA) {
  fieldsA("tile net =         ", tileNetE);
  fieldsA("merge net =        ", mergeNetE);
  fieldsA("vec map =          ", vecMapE);
  fieldsA("ref graph ref =    ", refGraphRefE);
  fieldsA("specs ref =        ", specsRefE);
  fieldsA("act index =        ", actIndexE);
  fieldsA("rej thr =          ", rejThrE);
  // A stored tiling came from the networks before reading, so it must not outlive them.
  if (fieldsA.reading()) tilingE.reset();
}

template <class Net>
typename vin_TileMergeTracer<Net>::Nets vin_TileMergeTracer<Net>::nets(const char* resultA,
                                                                       const char* functionA) const {
  const auto refuse = [&](const char* reasonA) {
    throw ert_Error("%s %s::%s: %s\n", resultA, classId().name(), functionA, reasonA);
  };
  const Net* const tile = tileNetE.ptr<Net>();
  const Net* const merge = mergeNetE.ptr<Net>();
  if (!tile) refuse("tile-net missing");
  if (!merge) refuse("merge-net missing");
  const vin_ImageSize &result = tile->rArea(), &area = merge->fArea();
  // In 64 bits the doubling cannot overflow. Tile results of 6 x 2, for example, need a merge area
  // of 12 x 4.
  if (2 * int64(result.w) != area.w || 2 * int64(result.h) != area.h) refuse("tile-merge area mismatch");
  return {*tile, *merge};
}

template <class Net>
void vin_TileMergeTracer<Net>::runTiles(const Net& netA, const eim_ByteImage& imageA, const ets_Double2DVec& cornerA,
                                        const vin_ImageSize& tilesA, Image& resultsA, ebs_ObjectStack& stackA) {
  const vin_ImageSize &tile = netA.fArea(), &result = netA.rArea();
  // Multiplying in double keeps a huge grid from overflowing before the limit is tested.
  if (double(tilesA.area()) * result.area() > ebs_MAX_PIXELS / 4) {
    throw ert_Error("%s: the results of %i x %i tiles are too large", netA.classId().name(), tilesA.w, tilesA.h);
  }
  vin_clear(resultsA, {times(tilesA.w, result.w), times(tilesA.h, result.h)});
  ebs_Lent<Image> input(stackA);
  for (int32 j = 0; j < tilesA.h; ++j) {
    for (int32 i = 0; i < tilesA.w; ++i) {
      vin_cutPicture(imageA, cornerA + ets_Double2DVec(double(i) * tile.w, double(j) * tile.h), tile, *input);
      // Each tile writes to its own block: with results of 6 x 2, tile ( 2, 1 ) begins at ( 12, 2
      // ).
      netA.fwdMap({}, {times(i, result.w), times(j, result.h)}, *input, resultsA, stackA);
    }
  }
}

template <class Net>
void vin_TileMergeTracer<Net>::initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA,
                                          int32 xStepsA, int32 yStepsA) {
  // Dropped first, so that after a failure below evaluate reports a missing tiling and cannot use
  // that of an earlier image.
  tilingE.reset();
  const Net& net = nets("void", kInitTiling).tile;
  const auto check = [&](const char* axisA, int32 sizeA, int32 stepA) {
    if (sizeA == stepA) return;
    throw ert_Error("void %s::%s: %s-tile mismatch( %i vs. %i)\n", classId().name(), kInitTiling, axisA, sizeA, stepA);
  };
  // Results are stored without gaps, one block per tile, so the grid's step has to be exactly the
  // tile's size.
  check("x", net.fArea().w, xStepA);
  check("y", net.fArea().h, yStepA);

  Tiling tiling{ets_Double2DVec(x0A, y0A), net.fArea(), {}};
  ebs_ObjectStack stack;
  runTiles(net, srcA, tiling.origin, {xStepsA + 1, yStepsA + 1}, tiling.results, stack);
  tilingE = std::move(tiling);
}

template <class Net>
int32 vin_TileMergeTracer<Net>::evaluate(const eim_ByteImage&, vlf_WayPoint& wayPointA) const {
  const auto& [origin, tile, results] = *tilingE;
  if (results.size() == 0) {
    throw ert_Error("int32 %s::%s:\ntiling has not been initialized", classId().name(), kEvaluate);
  }
  const Net& net = nets("int32", kEvaluate).merge;
  // Point 0 lies one tile past the origin, hence the subtraction. With an origin of -4 and tiles 8
  // wide, x = 13 gives 9 / 8, rounded to 1; a merge network 12 wide then starts at column 6.
  const double i = std::rint((wayPointA.posE.x - origin.x - tile.w) / tile.w);
  const double j = std::rint((wayPointA.posE.y - origin.y - tile.h) / tile.h);
  return merge(net, {times(i, net.fArea().w / 2), times(j, net.fArea().h / 2)}, results, wayPointA);
}

template <class Net>
int32 vin_TileMergeTracer<Net>::merge(const Net& netA, const vin_Offset& offsetA, const Image& resultsA,
                                      vlf_WayPoint& wayPointA) const {
  ebs_Lent<ets_FloatVec> answers(wayPointA.workingStackE);
  ask(netA, offsetA, resultsA, wayPointA.workingStackE, *answers);
  judge(*answers, rejThrE, wayPointA);
  // When judge has no activity index, the status that came in decides whether the stage rises.
  if (wayPointA.statusE == 0) ++wayPointA.stageE;
  return wayPointA.statusE;
}

template class vin_TileMergeTracer<vin_Net>;
template class vin_TileMergeTracer<vin_Int8Net>;

void vin_TileMergeScanTracer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { parameters(fieldsA); });
}

void vin_TileMergeScanInt8Tracer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA.block([&] {
    parameters(fieldsA);
    fieldsA("optimized tiling = ", optimizedTilingE, 101);
  });
}

void vin_TileMergeScanInt8Tracer::initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA,
                                             int32 yStepA, int32 xStepsA, int32 yStepsA) {
  if (optimizedTilingE) vin_TileMergeTracer::initTiling(srcA, x0A, y0A, xStepA, yStepA, xStepsA, yStepsA);
}

int32 vin_TileMergeScanInt8Tracer::evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const {
  if (optimizedTilingE) return vin_TileMergeTracer::evaluate(imageA, wayPointA);
  const Nets nets = this->nets("int32", kEvaluate);
  const vin_ImageSize& tile = nets.tile.fArea();
  // The point becomes the corner where the four tiles meet: for tiles of 8 x 6, the point ( 20, 11
  // ) puts the first at ( 12, 5 ) and the last at ( 20, 11 ).
  const ets_Double2DVec corner(std::rint(wayPointA.posE.x) - double(tile.w),
                               std::rint(wayPointA.posE.y) - double(tile.h));
  ebs_Lent<vin_Int8Image> results(wayPointA.workingStackE);
  runTiles(nets.tile, imageA, corner, {2, 2}, *results, wayPointA.workingStackE);
  // Four tiles fill the merge network's area exactly, so it reads from offset zero.
  return merge(nets.merge, {}, *results, wayPointA);
}

void vin_TileMergeScanInt8Tracer::attachSharedData(const ebs_Object& sharedDataA) {
  tileNetE.attachSharedData(sharedDataA);
  mergeNetE.attachSharedData(sharedDataA);
}

void vin_TileMergeScanInt8Tracer::detachSharedData(const ebs_Object& sharedDataA) {
  tileNetE.detachSharedData(sharedDataA);
  mergeNetE.detachSharedData(sharedDataA);
}

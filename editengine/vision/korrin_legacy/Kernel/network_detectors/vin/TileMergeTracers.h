#pragma once

#include "network_detectors/vin/Tracer.h"

// Tracers that look at all points of a grid at once. A tile network runs on each cell of the grid, and a merge network
// on what it made of the four cells around a point; so networks of points beside each other share most of their work.
//
//   +-------+-------+-------+      Tile ( i, j ) begins at ( x0 + i * xStep, y0 + j * yStep ). Point ( i, j ) lies
//   | (0,0) | (1,0) | (2,0) |      where the tiles ( i, j ) to ( i + 1, j + 1 ) meet.
//   +-------P-------+-------+
//   | (0,1) | (1,1) | (2,1) |      The tile network reads one tile, the merge network 2 x 2 results of it.
//   +-------+-------+-------+
//
// They tell whether the object is there, and leave the way point where it is.
template <class Net>
class vin_TileMergeTracer : public vin_JudgingTracer {
 public:
  // Runs the tile network on the tiles, of which there is one more than steps in each direction. Points can only be
  // evaluated then, and only those of this grid on this image.
  void initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA, int32 xStepsA,
                  int32 yStepsA) override;
  int32 evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const override;

  vin_TracerNet tileNetE;
  vin_TracerNet mergeNetE;
  float rejThrE = 0;

 protected:
  using Image = typename Net::Image;
  struct Nets {
    const Net& tile;
    const Net& merge;
  };

  void parameters(ebs_Fields& fieldsA);
  // Throws when a network is missing, or the merge network does not read 2 x 2 results of the other. The message begins
  // with the function's signature.
  Nets nets(const char* resultA, const char* functionA) const;
  // Runs the tile network on a grid of tiles.
  static void runTiles(const Net& netA, const eim_ByteImage& imageA, const ets_Double2DVec& cornerA,
                       const vin_ImageSize& tilesA, Image& resultsA, ebs_ObjectStack& stackA);
  int32 merge(const Net& netA, const vin_Offset& offsetA, const Image& resultsA, vlf_WayPoint& wayPointA) const;

 private:
  struct Tiling {
    ets_Double2DVec origin;
    vin_ImageSize tile;
    Image results;  // those of all tiles, as the tiles lie
  };
  ert_Scratch<Tiling> tilingE;
};

class vin_TileMergeScanTracer : public vin_TileMergeTracer<vin_Net> {
  ebs_CLASS(vin_TileMergeScanTracer);

  void fields(ebs_Fields& fieldsA) override;
};

// Its networks can be shared ones.
class vin_TileMergeScanInt8Tracer : public vin_TileMergeTracer<vin_Int8Net> {
  ebs_CLASS(vin_TileMergeScanInt8Tracer);

  void fields(ebs_Fields& fieldsA) override;

  void initTiling(const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA, int32 xStepsA,
                  int32 yStepsA) override;
  int32 evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const override;
  void attachSharedData(const ebs_Object& sharedDataA) override;
  void detachSharedData(const ebs_Object& sharedDataA) override;

  bool optimizedTilingE = true;  // otherwise each point runs its own four tiles, and needs no grid
};

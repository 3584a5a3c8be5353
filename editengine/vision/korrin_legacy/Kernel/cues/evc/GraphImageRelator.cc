/*
 * Compares the cues of a graph with those that an image has at given positions, and finds for each
 * node how far it should move. A call either passes graph and image or uses the assigned pair. The
 * overall methods visit the nodes in order, and nodeDisp does the work for one: the basic class
 * asks the cue itself, the scanning class tries a square of points. The scan can keep similarities
 * in a window for each node, which holds for the assigned pair only.
 */
#include "cues/evc/GraphImageRelator.h"

#include "foundation/ebs/Limits.h"

namespace {

// Marks a point of a window that was not compared yet. Should a comparison ever give this very
// value, the point is merely compared again.
constexpr float kUnknown = -1e30f;

}  // namespace

float evc_DispSimRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  ets_Float2DVec displacement;
  // The similarity is the one that disp returns; the displacement is dropped.
  return disp(cue1A, cue2A, displacement);
}

void evc_GraphImageRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, evc_GraphImageRelator::staticClassId());
}

float evc_GraphImageRelator::sim(const evc_Cue& graphA, const evc_Cue& imageA) const {
  const auto* const graph = dynamic_cast<const evc_CueGraph*>(&graphA);
  const auto* const image = dynamic_cast<const evc_CueImage*>(&imageA);
  if (!graph || !image) {
    throw ert_Error(
        "float evc_GraphImageRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) const: cannot "
        "compare '%s' with '%s'",
        graphA.classId().name(), imageA.classId().name());
  }
  // Without positions of its own, the call takes the graph's points.
  return sim(*graph, graph->cluster(), *image);
}

void evc_GraphImageRelator::checkPositions(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA) {
  // Surplus positions throw as well, as each node needs exactly one.
  if (positionsA.size() == graphA.cues().size()) return;
  throw ert_RangeError("evc_GraphImageRelator: there are %i positions for %i cues", positionsA.size(),
                       graphA.cues().size());
}

float evc_GraphImageRelator::sim(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA,
                                 const evc_CueImage& imageA) const {
  checkPositions(graphA, positionsA);
  ebs_FloatArr simArr(positionsA.size());
  for (int32 i = 0; i < simArr.size(); ++i) simArr[i] = graphA.cues().cue(i).sim(imageA.cue(positionsA[i]));
  // An integrator may weigh the nodes in its own way; the plain mean stands in when the graph has
  // none.
  return graphA.integratorRefE ? graphA.integratorRefE->integrate(simArr) : simArr.mean();
}

float evc_GraphImageRelator::disp(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA,
                                  const evc_CueImage& imageA, ets_Float2DVecArr& dispArrA,
                                  ebs_FloatArr& simArrA) const {
  checkGraph(graphA);
  checkPositions(graphA, positionsA);
  dispArrA.size(positionsA.size());
  simArrA.size(positionsA.size());
  for (int32 i = 0; i < simArrA.size(); ++i) simArrA[i] = nodeDisp(graphA, i, positionsA[i], imageA, dispArrA[i]);
  // The plain mean, with or without an integrator. A graph without nodes gives 0, so no mean is
  // taken of an empty array.
  return simArrA.size() > 0 ? simArrA.mean() : 0;
}

void evc_GraphImageRelator::assign(const evc_CueGraphPtr& cueGraphPtrA) {
  // The check comes before the change: if it throws, the former graph and its cache stay. A null
  // pointer is allowed and unassigns the graph.
  if (cueGraphPtrA) checkGraph(*cueGraphPtrA);
  *cueGraphPtrE = cueGraphPtrA;
  clearCache();
}

void evc_GraphImageRelator::assign(const evc_CueImagePtr& cueImagePtrA) {
  *cueImagePtrE = cueImagePtrA;
  // The kept similarities belong to the former image and would be taken for those of the new one.
  clearCache();
}

const evc_CueGraph& evc_GraphImageRelator::graph() const {
  if (!*cueGraphPtrE) throw ert_Error("evc_GraphImageRelator: no graph is assigned");
  return **cueGraphPtrE;
}

const evc_CueImage& evc_GraphImageRelator::image() const {
  if (!*cueImagePtrE) throw ert_Error("evc_GraphImageRelator: no image is assigned");
  return **cueImagePtrE;
}

float evc_GraphImageRelator::sim(int32 nodeA, const ets_Float2DVec& posA) const {
  return graph().cues().cue(nodeA).sim(image().cue(posA));
}

float evc_GraphImageRelator::nodeDisp(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& posA,
                                      const evc_CueImage& imageA, ets_Float2DVec& dispA) const {
  return graphA.cues().cue(nodeA).disp(imageA.cue(posA), dispA);
}

void evc_ScanDispGraphImageRelator::fields(ebs_Fields& fieldsA) {
  evc_GraphImageRelator::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("scan width = ", scanWidthE);
  fieldsA("scan step =  ", scanStepE);
  // Streams of version 100 lack the field. The cache is then off, whatever this object had before.
  if (fieldsA.reading()) useCacheE = false;
  fieldsA("use cache = ", useCacheE, 101);
  // The count needs width and step, so it is checked after both were read. The work for each node
  // grows with its square.
  if (fieldsA.reading() && steps() > ebs_MAX_STEPS) {
    fieldsA.error("evc_ScanDispGraphImageRelator: steps of %g are too small for a width of %g", scanStepE, scanWidthE);
  }
}

// Along each side of the square; none when the step does not lead anywhere.
int32 evc_ScanDispGraphImageRelator::steps() const {
  // A width of 5 with steps of 2 gives 3 for each side, thus 9 points. With 0, nodeDisp only
  // compares at the position itself.
  return scanWidthE > 0 && scanStepE > 0 ? ebs_toInt32(std::ceil(double(scanWidthE) / scanStepE)) : 0;
}

float evc_ScanDispGraphImageRelator::nodeDisp(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& posA,
                                              const evc_CueImage& imageA, ets_Float2DVec& dispA) const {
  // Stays valid through the scan, as the graph's collection is asked for no other cue meanwhile.
  const evc_Cue& cue = graphA.cues().cue(nodeA);
  // The square lies about the position but leaves out its far edges: width 4, step 1 and position
  // 10 give 8, 9, 10 and 11.
  const ets_Float2DVec origin(posA.x - scanWidthE / 2, posA.y - scanWidthE / 2);
  Window* const known = window(graphA, nodeA, origin, imageA);
  // The position itself is the first candidate, with no displacement, even when the grid does not
  // hit it.
  float best = cue.sim(imageA.cue(posA));
  dispA = {};
  for (int32 row = 0, count = steps(); row < count; ++row) {
    for (int32 column = 0; column < count; ++column) {
      const ets_Float2DVec point(origin.x + column * scanStepE, origin.y + row * scanStepE);
      // Row by row, the same order in which window moves the values.
      float similarity = known ? known->simArrE[row * count + column] : kUnknown;
      if (similarity == kUnknown) {
        similarity = cue.sim(imageA.cue(point));
        if (known) known->simArrE[row * count + column] = similarity;
      }
      // Only a greater similarity wins. Among equals, the position itself is kept, then the point
      // met first.
      if (similarity > best) {
        best = similarity;
        dispA = point - posA;
      }
    }
  }
  return best;
}

// The landmark's window, moved to the new origin with what is known there; null when there is no cache.
evc_ScanDispGraphImageRelator::Window* evc_ScanDispGraphImageRelator::window(const evc_CueGraph& graphA, int32 nodeA,
                                                                             const ets_Float2DVec& originA,
                                                                             const evc_CueImage& imageA) const {
  // Moving a window by whole elements needs steps of one pixel, and rounding its origin needs cues
  // that do not change between pixels. Any other pair than the assigned one must not touch the
  // cache, since a window does not record whose values it holds.
  if (!useCacheE || scanStepE != 1 || imageA.cueImageFlag() || !areAssigned(graphA, imageA)) return nullptr;
  const int32 size = steps();
  // One window for each node. Resizing happens only when the number differs, so what other nodes
  // have is kept from call to call.
  if (cacheArrE->size() != graphA.cues().size()) cacheArrE->size(graphA.cues().size());
  Window& window = (*cacheArrE)[nodeA];
  const ets_Int2DVec origin(ebs_round(originA.x), ebs_round(originA.y));
  // A window never filled, or one of another size, has nothing that could be moved; its elements
  // would stand for other points.
  const bool isNew = window.simArrE.size() != size * size;
  if (!isNew && window.originE == origin) return &window;
  ebs_FloatArr moved(size * size);
  moved.fill(kUnknown);
  // With size 4, a move from origin (8, 8) to (9, 8) gives the shift (1, 0): new columns 0 to 2
  // take old columns 1 to 3, and column 3 would need old column 4 and stays unknown.
  const ets_Int2DVec shift = origin - window.originE;
  for (int32 i = 0; i < moved.size() && !isNew; ++i) {
    // The sums are made in 64 bits, so a large shift cannot wrap round into the window. With size
    // 0 the loop is not entered, and nothing is divided by 0.
    const int64 x = int64(i % size) + shift.x, y = int64(i / size) + shift.y;
    if (x >= 0 && x < size && y >= 0 && y < size) moved[i] = window.simArrE[y * size + x];
  }
  // Origin and values change together, and only now, as the loop still reads the old values.
  window = {origin, std::move(moved)};
  return &window;
}

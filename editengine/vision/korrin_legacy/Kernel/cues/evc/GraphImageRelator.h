#pragma once

#include "cues/evc/CueGraph.h"
#include "cues/evc/CueImage.h"
#include "foundation/ert/Scratch.h"

// Compares cues once their displacement is made good.
class evc_DispSimRelator : public evc_Relator {
  ebs_CLASS(evc_DispSimRelator);

  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
};

// Compares a face with an image: the cue of each landmark with that of the image at its position. Positions are one
// point for each landmark. Who compares one graph with many positions in one image assigns both first: some relators
// then keep what they have found out.
class evc_GraphImageRelator : public evc_Relator {
  ebs_CLASS(evc_GraphImageRelator);

  void fields(ebs_Fields& fieldsA) override;

  bool acceptsFirst(const evc_Cue& cueA) const override { return cueA.isKindOf(evc_CueGraph::staticClassId()); }
  bool acceptsSecond(const evc_Cue& cueA) const override { return cueA.isKindOf(evc_CueImage::staticClassId()); }

  // What the graph's integrator makes of the similarities, or else their mean. A graph and an image alone are compared
  // at the graph's own positions.
  using evc_Relator::sim;
  float sim(const evc_Cue& graphA, const evc_Cue& imageA) const override;
  virtual float sim(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA, const evc_CueImage& imageA) const;
  // The mean similarity, and for each landmark its own and where else it should be.
  using evc_Relator::disp;
  float disp(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA, const evc_CueImage& imageA,
             ets_Float2DVecArr& dispArrA, ebs_FloatArr& simArrA) const;

  // Shares the graph, or the image, for the functions below. They throw without them.
  void assign(const evc_CueGraphPtr& cueGraphPtrA);
  void assign(const evc_CueImagePtr& cueImagePtrA);

  float sim(const ege_Cluster2D& positionsA) const { return sim(graph(), positionsA, image()); }
  float disp(const ege_Cluster2D& positionsA, ets_Float2DVecArr& dispArrA, ebs_FloatArr& simArrA) const {
    return disp(graph(), positionsA, image(), dispArrA, simArrA);
  }
  float disp(ets_Float2DVecArr& dispArrA, ebs_FloatArr& simArrA) const {
    return disp(graph().cluster(), dispArrA, simArrA);
  }
  // Of one landmark.
  virtual float sim(int32 nodeA, const ets_Float2DVec& posA) const;
  float disp(int32 nodeA, const ets_Float2DVec& posA, ets_Float2DVec& dispA) const {
    return nodeDisp(graph(), nodeA, posA, image(), dispA);
  }

 protected:
  const evc_CueGraph& graph() const;
  const evc_CueImage& image() const;
  // Whether these are the assigned ones.
  bool areAssigned(const evc_CueGraph& graphA, const evc_CueImage& imageA) const {
    return cueGraphPtrE->ptr() == &graphA && cueImagePtrE->ptr() == &imageA;
  }
  static void checkPositions(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA);

  // What all displacements come to.
  virtual float nodeDisp(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& posA,
                         const evc_CueImage& imageA, ets_Float2DVec& dispA) const;
  // Throws for a graph that the relator cannot compare.
  virtual void checkGraph(const evc_CueGraph&) const {}
  // Forgets what was found out about the assigned ones.
  virtual void clearCache() {}

 private:
  ert_Scratch<evc_CueGraphPtr> cueGraphPtrE;
  ert_Scratch<evc_CueImagePtr> cueImagePtrE;
};

// Looks for each landmark at all points of a square around its position, and takes the first of the best.
class evc_ScanDispGraphImageRelator : public evc_GraphImageRelator {
  ebs_CLASS(evc_ScanDispGraphImageRelator);

  void fields(ebs_Fields& fieldsA) override;

  float scanWidthE = 0;  // of the square; at 0 only the position itself counts
  float scanStepE = 0;   // from point to point
  // Remembers the similarities at each landmark's last points. Only for steps of a pixel, and images whose cues do not
  // change between pixels.
  bool useCacheE = false;

 protected:
  float nodeDisp(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& posA, const evc_CueImage& imageA,
                 ets_Float2DVec& dispA) const override;
  void clearCache() override { cacheArrE.reset(); }

 private:
  // The similarities in a square of pixels; negative where unknown.
  struct Window {
    ets_Int2DVec originE;
    ebs_FloatArr simArrE;
  };

  int32 steps() const;
  Window* window(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& originA,
                 const evc_CueImage& imageA) const;

  mutable ert_Scratch<ert_TmplArr<Window>> cacheArrE;
};

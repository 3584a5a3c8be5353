#pragma once

#include <span>

#include "patch_detectors/vlf/CellShapes.h"
#include "patch_detectors/vlf/Feature.h"

// The integral images as an atom sees them through its cells: the elements at its upper left corner, and how far it is
// from there to the corners of the next cells to the right and below.
struct vlf_Cells {
  // Of the pixels or their squares, as the corner says, below a block of cells.
  uint32 sum(const int32* cornerA, int32 colsA, int32 rowsA) const {
    return vlf_rectSum(cornerA, colsA * colStep, rowsA, rowStep);
  }

  const int32* sumPtr;
  const int32* squareSumPtr;
  int32 colStep;
  int32 rowStep;
  int32 pixels;  // of one cell
};

// A grid of equal cells in a window, as all compact atoms have one: its upper left corner and the size of a cell.
struct vlf_CellGrid {
  vlf_Cells cells(const vlf_Patch& patchA) const {
    const int32 corner = xE + yE * patchA.intWidthE;
    return {patchA.sumPtrE + corner, patchA.squareSumPtrE + corner, wE, hE * patchA.intWidthE, wE * hE};
  }
  void gridFields(ebs_Fields& fieldsA) {
    fieldsA.text("x = ").value(xE).text(" y = ").value(yE).text(" w = ").value(wE).text(" h = ").value(hE);
  }

  uint8 xE = 0;
  uint8 yE = 0;
  uint8 wE = 0;
  uint8 hE = 0;
};

// An atom's answer as it is stored: an 8-bit number, to be shifted left. The result has 16 fractional bits.
inline int32 vlf_shifted(int8 actA, uint8 shiftA) {
  return shiftA < 32 ? static_cast<int32>(static_cast<uint32>(int32(actA)) << shiftA) : 0;
}

// An array of the fixed length that atoms have: label = ( 1, 2, 3 )
template <class Number, size_t size>
void vlf_atomArray(ebs_Fields& fieldsA, const char* labelA, Number (&arrA)[size]) {
  fieldsA.text(labelA).text("( ");
  for (size_t i = 0; i < size; ++i) fieldsA.text(i > 0 ? ", " : "").value(arrA[i]);
  fieldsA.text(" )\n");
}

// What the compact cascades have in common; Feature is the base class of the library's features. An Atom derives from
// vlf_CellGrid and has
//   int32 cols() const, rows() const          the cells of its grid
//   void move( vlf_Move )                     turns or mirrors what is not its grid
//   void check() const                        throws when it looks beyond its tables
//   void fields( ebs_Fields& )
template <class Self, class Atom, class Feature = vlf_Feature>
class vlf_CompactFeature : public Feature {
 public:
  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }
  const vlf_Specs& specs() const override { return specsE; }
  void specs(const vlf_Specs& specsA) override { specsE.copy(specsA); }
  int32 atoms() const override { return atomsE.size(); }
  int32 stages() const override { return stageSizeArrE.size(); }
  int32 activeStages() const override { return activeStagesE; }
  void activeStages(int32 stagesA) override { activeStagesE = std::min(stagesA, stages()); }
  void resetActiveStages() override { activeStagesE = stages(); }
  void checkIntegrity() const override;
  void roll(float angleA) override;
  void mirror(float angleA) override;

 protected:
  using Stage = std::span<const Atom>;

  // The last fields of each class, which end with the atoms, stage after stage. Classes pad two of the labels
  // differently.
  void lastFields(ebs_Fields& fieldsA,
                  const char* fprLabelA = "fpr arr =        ", const char* specsLabelA = "specs =          ");

  // Both call addStage( activity, stage ), which returns the activity with that of the stage added.
  template <class Function>
  float sumStages(Function addStageA) const;
  // With accThrPtrA, a window whose activity exceeds its stage's threshold there is accepted at once.
  template <class Function>
  int32 runStages(vlf_Opinion& opinionA, Function addStageA, const float* accThrPtrA = nullptr) const;
  // The steps of the latter. One begins the opinion; the other adds to it the activity after a stage, and tells whether
  // the window goes on to the next.
  void start(vlf_Opinion& opinionA) const;
  bool passes(int32 stageA, float activityA, vlf_Opinion& opinionA, const float* accThrPtrA = nullptr) const;
  // The addStage of features whose atoms answer with a float each.
  auto atomAdder(const vlf_Patch& patchA) const {
    return [this, &patchA](float activityA, Stage stageA) {
      for (const Atom& atom : stageA) activityA += atom.activity(atom.cells(patchA), minVarianceE);
      return activityA;
    };
  }

  int32 stageSize(int32 stageA) const { return static_cast<uint16>(stageSizeArrE[stageA]); }

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  float minVarianceE = 0;
  ebs_ShortArr stageSizeArrE;  // atoms in each stage, as unsigned numbers
  ebs_FloatArr rejThrArrE;
  ert_TmplArr<Atom> atomsE;

 private:
  void moveAtoms(vlf_Move moveA);

  ebs_FloatArr fprArrE;
  typename Feature::Specs specsE;
  int32 activeStagesE = 0;
};

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::lastFields(ebs_Fields& fieldsA, const char* fprLabelA,
                                                         const char* specsLabelA) {
  fieldsA(fprLabelA, fprArrE);
  fieldsA(specsLabelA, specsE);
  fieldsA("active stages = ", activeStagesE);
  if (fieldsA.reading()) {
    int64 atoms = 0;
    for (int32 stage = 0; stage < stages(); ++stage) atoms += stageSize(stage);
    atomsE.size(0);
    // Growing with what is really there, a short stream cannot ask for much memory.
    for (int64 i = 0; i < atoms; ++i) fieldsA.value(atomsE.append());
  } else {
    for (Atom& atom : atomsE) fieldsA.value(atom).text("\n");
  }
}

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::checkIntegrity() const {
  const char* const name = Self::staticClassId().name();
  if (patchWidthE != uint8(patchWidthE) || patchHeightE != uint8(patchHeightE)) {
    throw ert_Error("void %s::checkIntegrity() const:\ninvalid patch size (%i x %i)", name, patchWidthE, patchHeightE);
  }
  for (const Atom& atom : atomsE) {
    atom.check();
    if (atom.xE + atom.cols() * atom.wE > patchWidthE || atom.yE + atom.rows() * atom.hE > patchHeightE) {
      throw ert_Error("void %s::checkIntegrity( int32 patchWidthA, int32 patchHeightA ) const:\nIntegrity test failed",
                      Atom::kName);
    }
  }
  if (activeStagesE > stages()) {
    throw ert_Error("void %s::checkIntegrity() const:\nactiveStagesE > stageSizeArrE.size()", name);
  }
  if (rejThrArrE.size() < stages()) {
    throw ert_Error("void %s::checkIntegrity() const:\nrejThrArrE.size() < stageSizeArrE.size()", name);
  }
}

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::moveAtoms(vlf_Move moveA) {
  const bool turns = vlf_isTurn(moveA);
  for (Atom& atom : atomsE) {
    const vlf_PixelRect rect = vlf_PixelRect{atom.xE, atom.yE, atom.cols() * atom.wE, atom.rows() * atom.hE}.moved(
        moveA, patchWidthE, patchHeightE);
    atom.xE = rect.x;
    atom.yE = rect.y;
    if (turns) std::swap(atom.wE, atom.hE);
    atom.move(moveA);
  }
  if (turns) std::swap(patchWidthE, patchHeightE);
}

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::roll(float angleA) {
  if (angleA == 0) return;
  if (angleA == 90 || angleA == -270) {
    moveAtoms(vlf_ROTATE_RIGHT);
    specsE.roll(90);
  } else if (angleA == -90 || angleA == 270) {
    moveAtoms(vlf_ROTATE_LEFT);
    specsE.roll(-90);
  } else if (angleA == 180 || angleA == -180) {
    roll(90);
    roll(90);
  } else {
    throw ert_Error("void %s::roll( float angleA ):\nangleA must be multiple of 90 within range -270, ..., 270",
                    Self::staticClassId().name());
  }
}

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::mirror(float angleA) {
  if (angleA != 0 && angleA != 90) {
    throw ert_Error("void %s::mirror( float angleA ):\nonly angle values 0, 90 are allowed",
                    Self::staticClassId().name());
  }
  moveAtoms(angleA == 0 ? vlf_MIRROR_X : vlf_MIRROR_Y);
  specsE.mirror(angleA);
}

template <class Self, class Atom, class Feature>
template <class Function>
float vlf_CompactFeature<Self, Atom, Feature>::sumStages(Function addStageA) const {
  float activity = 0;
  const Atom* atom = atomsE.begin();
  const int32 count = activeStagesE < 0 ? stages() : activeStagesE;
  for (int32 stage = 0; stage < count; atom += stageSize(stage++)) {
    activity = addStageA(activity, Stage(atom, stageSize(stage)));
  }
  return activity;
}

template <class Self, class Atom, class Feature>
template <class Function>
int32 vlf_CompactFeature<Self, Atom, Feature>::runStages(vlf_Opinion& opinionA, Function addStageA,
                                                         const float* accThrPtrA) const {
  start(opinionA);
  const Atom* atom = atomsE.begin();
  for (int32 stage = 0; stage < activeStagesE; atom += stageSize(stage++)) {
    const float activity = addStageA(opinionA.activityE, Stage(atom, stageSize(stage)));
    if (!passes(stage, activity, opinionA, accThrPtrA)) break;
  }
  return opinionA.statusE;
}

template <class Self, class Atom, class Feature>
void vlf_CompactFeature<Self, Atom, Feature>::start(vlf_Opinion& opinionA) const {
  opinionA.stagesE += std::max(activeStagesE, 0);
  opinionA.statusE = activeStagesE < 0 ? vlf_Opinion::REJECTED : vlf_Opinion::PASSED;
}

template <class Self, class Atom, class Feature>
bool vlf_CompactFeature<Self, Atom, Feature>::passes(int32 stageA, float activityA, vlf_Opinion& opinionA,
                                                     const float* accThrPtrA) const {
  opinionA.activityE = activityA;
  if (activityA < rejThrArrE[stageA]) {
    opinionA.statusE = vlf_Opinion::REJECTED;
    return false;
  }
  opinionA.confidenceE += activityA - rejThrArrE[stageA];
  if (accThrPtrA && activityA > accThrPtrA[stageA]) {
    opinionA.statusE = vlf_Opinion::ACCEPTED_EARLY;
    return false;
  }
  ++opinionA.stageE;
  return true;
}

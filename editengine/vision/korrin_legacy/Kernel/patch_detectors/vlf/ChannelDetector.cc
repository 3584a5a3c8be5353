#include "patch_detectors/vlf/ChannelDetector.h"

#include <numeric>

namespace {

constexpr char kInit[] = "void vlf_ChannelDetector::init() const";

}  // namespace

void vlf_ChannelDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(103, staticClassId());
  fieldsA("patch size =             ", groupingE.patchSizeE);
  fieldsA("min default scale =      ", minDefaultScaleE);
  fieldsA("max default scale =      ", maxDefaultScaleE);
  fieldsA("default hit limit =      ", defaultHitLimitE);
  if (fieldsA.isText()) fieldsA("default clipped stages = ", defaultClippedStagesE);
  fieldsA("min variance =           ", minVarianceE);
  fieldsA("scale step =             ", scaleStepE);
  fieldsA("border width =           ", borderE.widthE);
  fieldsA("border height =          ", borderE.heightE);
  fieldsA("border softening =       ", borderE.softeningE, 101);
  fieldsA("use border in eff max scale = ", useBorderInEffMaxScaleE, 101);
  fieldsA("section height =         ", sectionHeightE, 103);
  fieldsA("overlap thr =            ", groupingE.overlapThrE);
  fieldsA("outlier roll dev =       ", groupingE.outlierRollDevE);
  fieldsA("outlier log scale dev =  ", groupingE.outlierLogScaleDevE);
  fieldsA("outlier center dev =     ", groupingE.outlierCenterDevE);
  fieldsA("roll refinement =        ", rollRefinementE, 102);
  fieldsA("ref graph =              ", refGraphE);
  fieldsA("ref id 1 =               ", refId1E);
  fieldsA("ref id 2 =               ", refId2E);
  const auto readsTable = [&](const char* labelA) {
    return fieldsA.reading() && fieldsA.isText() && fieldsA.in().check(labelA);
  };
  if (readsTable("feature table:")) {
    readFeatureTable(fieldsA.in());
  } else {
    fieldsA("feature list =           ", featureListE);
  }
  if (readsTable("channel table:")) {
    readChannelTable(fieldsA.in());
  } else {
    fieldsA("channel instructions =   ", channelInstructionsE);
  }
  if (!fieldsA.isText()) fieldsA.value(defaultClippedStagesE);
  fieldsA.optional("pan map = ", panMapE);
  fieldsA.optional("tilt map = ", tiltMapE);
  if (fieldsA.writing()) return;
  if (fieldsA.version() <= 101) groupingE.outlierCenterDevE /= 2;
  searchE.reset();
}

void vlf_ChannelDetector::readFeatureTable(esm_InStream& inA) {
  featureListE.clear();
  while (!inA.check("end_of_table")) {
    ebs_ObjectList entry;
    ebs_StringObj name;
    inA >> name.stringE;
    entry.append(name);
    inA.expect("=");
    inA.expect("(");
    while (!inA.check(")")) {
      ebs_ObjectRef& ref = entry.append();
      inA >> ref;
      if (!ref || !ref->isKindOf(vlf_Feature::staticClassId())) {
        throw ert_Error("%s:\ninvalid feature (%s)", "esm_InStream& vlf_ChannelDetector::read( esm_InStream& inA )",
                        ref ? ref->classId().name() : "NULL");
      }
      if (inA.check("change:")) {
        ebs_String command;
        inA >> command;
        vlf_configure(ref.object<vlf_Feature>(), command);
      }
      inA.check(",");
    }
    featureListE.append(entry);
  }
}

void vlf_ChannelDetector::readChannelTable(esm_InStream& inA) {
  channelInstructionsE.clear();
  while (!inA.check("end_of_table")) {
    ebs_StringListObj entry;
    inA >> entry.listE.append();
    inA.expect(":");
    inA.expect("(");
    while (!inA.check(")")) {
      inA >> entry.listE.append();
      inA.check(",");
    }
    channelInstructionsE.append(entry);
  }
}

void vlf_ChannelDetector::init() const {
  searchE.reset();
  channelsE.reset();
  searchE->minScale = minScaleE >= 0 ? minScaleE : minDefaultScaleE;
  searchE->maxScale = maxScaleE >= 0 ? maxScaleE : maxDefaultScaleE;
  searchE->minHits = hitLimitE >= 0 ? hitLimitE : defaultHitLimitE;
  invAreaE = static_cast<float>(1.0 / (double(width()) * height()));

  for (int32 i = 0; i < channelInstructionsE.size(); ++i) {
    addChannels(channelInstructionsE[i].object<ebs_StringListObj>().listE);
  }
  std::vector<ebs_RefTo<vlf_Feature>>& prescan = channelsE->prescan;
  std::vector<ebs_RefTo<vlf_Feature>>& main = channelsE->main;
  if (!prescan.empty() && prescan.size() != main.size()) {
    throw ert_Error("%s:\nnumbers of prescan features and main features differ", kInit);
  }
  if (main.empty()) {
    throw ert_Error("%s:\nno active channels",
                    "int32 vlf_ChannelDetector::process( const eim_ByteImage& imageA, const ets_IntRect& regionA, "
                    "vde_DetInfoArr& infoArrA ) const");
  }
  for (size_t i = main.size(); i-- > 0;) {
    if (main[i]->specs().rollOverlap(rollStartE, rollRangeE) > -0.01f) continue;
    main.erase(main.begin() + i);
    if (!prescan.empty()) prescan.erase(prescan.begin() + i);
  }
  const int32 clippedStages = clippedStagesE >= 0 ? clippedStagesE : defaultClippedStagesE;
  if (clippedStages > 0) {
    for (auto& channel : main) vlf_clipStages(*channel, clippedStages);
  }
  channelsE->selected.resize(main.size());
  std::iota(channelsE->selected.begin(), channelsE->selected.end(), 0);
  startSearch(main.empty() ? nullptr : (prescan.empty() ? main : prescan)[0].ptr());
}

const ebs_ObjectList& vlf_ChannelDetector::features(const ebs_String& nameA) const {
  for (int32 i = 0; i < featureListE.size(); ++i) {
    const ebs_ObjectList& entry = featureListE[i].object<ebs_ObjectList>();
    if (entry.size() > 0 && entry[0].object<ebs_StringObj>().stringE == nameA) return entry;
  }
  throw ert_Error("%s:\ncould not find feature of name '%s'", kInit, nameA.c_str());
}

void vlf_ChannelDetector::addChannels(const ebs_StringList& instructionsA) const {
  if (instructionsA.size() == 0) return;
  const ebs_ObjectList& entry = features(instructionsA[0]);
  for (int32 i = 1; i < entry.size(); ++i) {
    ebs_RefTo<vlf_Feature> current(entry[i].object<vlf_Feature>());
    vlf_Feature& feature = *current;
    if (feature.patchWidth() != width() || feature.patchHeight() != height()) {
      throw ert_Error("%s:\npatch size mismatch", kInit);
    }
    feature.resetActiveStages();
    for (int32 command = 1; command < instructionsA.size(); ++command) {
      ebs_String text = instructionsA[command];
      text.remove(' ');
      if (text != "reference;") vlf_configure(feature, text);
      // Windows that are not square do not fit cascades that were turned on their side.
      if (feature.patchWidth() == width() && feature.patchHeight() == height()) {
        if (channelsE->prescan.size() + channelsE->main.size() == ebs_MAX_STEPS) {
          throw ert_Error("%s:\nthere are more than %i channels", kInit, ebs_MAX_STEPS);
        }
        (i + 1 < entry.size() ? channelsE->prescan : channelsE->main).push_back(current);
      }
    }
  }
}

std::span<const int32> vlf_ChannelDetector::select(const vlf_Patch& windowA) const {
  std::vector<int32>& selected = channelsE->selected;
  if (!prescreens()) return selected;
  selected.clear();
  const float invSigma = windowA.invSigma(invAreaE, minVarianceE);
  if (invSigma == 0) return selected;
  for (size_t i = 0; i < channelsE->prescan.size(); ++i) {
    if (channelsE->prescan[i]->accept(windowA, invSigma) != vlf_Opinion::REJECTED) selected.push_back(i);
  }
  return selected;
}

bool vlf_ChannelDetector::changeRange(float minDistA, float maxDistA) {
  const float distance = refDistance("void vlf_ChannelDetector::setRange( float minDistA, float maxDistA )");
  const float minScale = std::max(std::min(minDistA, maxDistA) / distance, 0.2f), maxScale = maxDistA / distance;
  if (minScale != minScaleE || maxScale != maxScaleE) searchE.reset();
  minScaleE = minScale;
  maxScaleE = maxScale;
  return true;
}

bool vlf_ChannelDetector::changeRollRange(float startA, float extentA) {
  if (startA != rollStartE || extentA != rollRangeE) searchE.reset();
  rollStartE = startA;
  rollRangeE = extentA;
  return true;
}

bool vlf_ChannelDetector::changeSensitivity(float sensitivityA) {
  const int32 sensitivity = std::clamp(ebs_round(sensitivityA), -INT32_MAX / 2, INT32_MAX / 2);
  hitLimitE = 1 - std::min(sensitivity, 0);
  clippedStagesE = std::max(sensitivity, 0);
  searchE.reset();
  return true;
}

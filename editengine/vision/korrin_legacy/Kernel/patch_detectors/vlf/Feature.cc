#include "patch_detectors/vlf/Feature.h"

#include <cmath>
#include <string_view>

#include "foundation/ebs/Number.h"

namespace {

constexpr char kCannotChange[] = "Function is not available";

}  // namespace

void vlf_AnyFeature::refuse(const char* signatureA, const std::string& textA) const {
  const std::string prefix(classId().name(), 4);
  throw ert_Error("%s:\n%s", ebs_String(signatureA).replace("vlf_", prefix.c_str()).c_str(), textA.c_str());
}

void vlf_AnyFeature::refuseMissing(const char* signatureA, const char* textA) const {
  refuse(signatureA, std::string(textA) + " in " + classId().name());
}

int32 vlf_AnyFeature::patchWidth() const {
  refuseMissing("virtual int32 vlf_Feature::patchWidth() const", kCannotChange);
}

int32 vlf_AnyFeature::patchHeight() const {
  refuseMissing("virtual int32 vlf_Feature::patchHeight() const", kCannotChange);
}

const vlf_Specs& vlf_AnyFeature::specs() const { refuseMissing("const vlf_Specs& vlf_Feature::specs() const"); }

void vlf_AnyFeature::specs(const vlf_Specs&) {
  refuseMissing("void vlf_Feature::specs( const vlf_Specs& specsA ) const", "cannot set specs");
}

int32 vlf_AnyFeature::scanStep() const { return ebs_toInt32(std::floor(2.0 * specs().transDevE)); }

int32 vlf_AnyFeature::atoms() const { refuseMissing("int32 vlf_Feature::atoms() const"); }

float vlf_AnyFeature::fpr(int32) const { refuseMissing("float vlf_Feature::fpr( int32 stagesA ) const"); }

void vlf_AnyFeature::checkIntegrity() const {
  refuseMissing("void vlf_Feature::checkIntegrity() const", kCannotChange);
}

void vlf_AnyFeature::evaluateAll(const vlf_Patch& patchA, std::span<const ets_Int2DVec> cornersA,
                                 std::span<vlf_Opinion> opinionsA) const {
  vlf_Patch window = patchA;
  for (size_t i = 0; i < cornersA.size(); ++i) {
    window.move(cornersA[i].x - window.xE, cornersA[i].y - window.yE);
    opinionsA[i].statusE = evaluate(window, opinionsA[i]);
  }
}

int32 vlf_AnyFeature::accept(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  return evaluate(patchA, opinion);
}

int32 vlf_AnyFeature::accept(const vlf_Patch& patchA, float) const { return accept(patchA); }

int32 vlf_AnyFeature::evaluate(const vlf_Patch& patchA, float, vlf_Opinion& opinionA) const {
  return evaluate(patchA, opinionA);
}

void vlf_checkPatchSize(const vlf_AnyFeature& ownerA, const vlf_AnyFeature& partA) {
  if (partA.patchWidth() == ownerA.patchWidth() && partA.patchHeight() == ownerA.patchHeight()) return;
  throw ert_Error("esm_InStream& %s::read( esm_InStream& inA ):\ninconsistent feature patch size",
                  ownerA.classId().name());
}

void vlf_clipStages(vlf_AnyFeature& featureA, int32 stagesA) {
  featureA.activeStages(std::max(featureA.activeStages() - stagesA, 1));
}

void vlf_configure(vlf_Feature& featureA, const ebs_String& commandA) {
  constexpr char kSignature[] = "void vlf_configure( vlf_Feature& featureA, const ebs_String& commandA )";
  if (commandA.length() == 0) return;
  ebs_String commands = commandA;
  commands.remove(' ').remove('\t');
  std::string_view rest = commands.string();
  if (!rest.ends_with(';')) {
    throw ert_Error("%s:\ncommand '%s' must terminate with ';'", kSignature, commands.c_str());
  }
  const auto setSpecs = [&](float vlf_Specs::*memberA, float valueA) {
    vlf_Specs specs = featureA.specs();
    specs.*memberA = valueA;
    featureA.specs(specs);
  };
  for (size_t end; (end = rest.find(';')) != rest.npos; rest.remove_prefix(end + 1)) {
    const std::string_view command = rest.substr(0, end);
    ebs_String value;
    const auto begins = [&](std::string_view keywordA) {
      if (!command.starts_with(keywordA)) return false;
      value = std::string(command.substr(keywordA.size()));
      return true;
    };
    if (command == "mirrorhor") {
      featureA.mirror(0);
    } else if (command == "mirrorver") {
      featureA.mirror(90);
    } else if (begins("roll")) {
      featureA.roll(value.toFloat());
    } else if (begins("activestages=all")) {
      featureA.resetActiveStages();
    } else if (begins("activestages=")) {
      featureA.activeStages(value.toInt32());
    } else if (begins("clipstages=")) {
      featureA.activeStages(std::max(featureA.stages() - std::max(value.toInt32(), 0), 1));
    } else if (begins("specspan=")) {
      setSpecs(&vlf_Specs::panE, value.toInt32());
    } else if (begins("specstilt=")) {
      setSpecs(&vlf_Specs::tiltE, value.toInt32());
    } else if (begins("specsroll=")) {
      setSpecs(&vlf_Specs::rollE, value.toInt32());
    } else {
      throw ert_Error(
          "%s:\nCould not parse \"%s\"\nValid commads are:\nmirror [hor|vert]\nroll <angle(deg)>\nactive stages = "
          "[all|<number>]\nclip stages = <number>\nspecs [pan|tilt|roll] = <angle(deg)>\n",
          kSignature, commands.c_str());
    }
  }
}

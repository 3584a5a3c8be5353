#include "network_detectors/vin/NetTracer.h"

#include <numbers>

#include "network_detectors/vin/Input.h"

void vin_NetTracer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("warp input =     ", warpInputE);
    fieldsA("net =            ", netE);
    fieldsA("vec map =        ", vecMapE);
    fieldsA("ref graph ref =  ", refGraphRefE);
    fieldsA("specs ref =      ", specsRefE);
    fieldsA("act index =      ", actIndexE);
    fieldsA("x index =        ", xIndexE);
    fieldsA("y index =        ", yIndexE);
    fieldsA("l scale index =  ", lScaleIndexE);
    fieldsA("roll index =     ", rollIndexE);
    fieldsA("tilt index =     ", tiltIndexE);
    fieldsA("pan index =      ", panIndexE);
    fieldsA("rej thr =        ", rejThrE);
    fieldsA("trans limit =    ", transLimitE);
    fieldsA("l scale limit =  ", lScaleLimitE);
    fieldsA("roll limit =     ", rollLimitE);
    fieldsA("cos roll index = ", cosRollIndexE);
    fieldsA("cos roll limit = ", cosRollLimitE);
  });
}

vlf_PatchSize vin_NetTracer::sampleSize() const {
  if (!netE) throw ert_Error("%s:\nno network specified", "vlf_PatchSize vin_NetTracer::sampleSize() const");
  const auto sizeOf = [](const auto& net) { return vlf_PatchSize(net.fArea().w, net.fArea().h); };
  if (const auto* const net = netE.ptr<vin_Net>()) return sizeOf(*net);
  if (const auto* const net = netE.ptr<vin_Int8Net>()) return sizeOf(*net);
  return {};
}

template <class Image>
void vin_NetTracer::createInput(const eim_ByteImage& imageA, const vlf_WayPoint& wayPointA, const vin_ImageSize& sizeA,
                                Image& imageOutA) const {
  const ets_Double2DVec middle(sizeA.w * 0.5, sizeA.h * 0.5);
  if (!warpInputE) {
    return vin_cutPicture(imageA, ets_Double2DVec(wayPointA.posE) - middle, sizeA, imageOutA);
  }
  ets_Float2DAlt toInput;
  toInput.matE.setRotation(static_cast<float>(-wayPointA.rollE * std::numbers::pi / 180));
  toInput.matE *= static_cast<float>(std::pow(10.0, -wayPointA.lScaleE));
  toInput.vecE = ets_Float2DVec(middle) - toInput.matE.map(wayPointA.posE);
  vin_warpPicture(imageA, toInput, sizeA, imageOutA);
}

template void vin_NetTracer::createInput(const eim_ByteImage&, const vlf_WayPoint&, const vin_ImageSize&,
                                         vin_Image&) const;
template void vin_NetTracer::createInput(const eim_ByteImage&, const vlf_WayPoint&, const vin_ImageSize&,
                                         vin_Int8Image&) const;

template <class Net>
void vin_NetTracer::look(const Net& netA, const eim_ByteImage& imageA, vlf_WayPoint& wayPointA,
                         ets_FloatVec& answersA) const {
  vin_countWork(netA, wayPointA.limitE);
  ebs_Lent<typename Net::Image> input(wayPointA.workingStackE);
  createInput(imageA, wayPointA, netA.fArea(), *input);
  ask(netA, {}, *input, wayPointA.workingStackE, answersA);
}

int32 vin_NetTracer::evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const {
  ebs_Lent<ets_FloatVec> answers(wayPointA.workingStackE);
  if (const auto* const net = netE.ptr<vin_Net>()) {
    look(*net, imageA, wayPointA, *answers);
  } else if (const auto* const int8Net = netE.ptr<vin_Int8Net>()) {
    look(*int8Net, imageA, wayPointA, *answers);
  } else {
    throw ert_Error("%s:\n%s network",
                    "int32 vin_NetTracer::evaluate( const eim_ByteImage& imageA, vlf_WayPoint& wayPointA ) const",
                    netE.ptr() ? "invalid" : "missing");
  }
  judge(*answers, rejThrE, wayPointA);
  correct(*answers, wayPointA);
  if (wayPointA.statusE == 0) ++wayPointA.stageE;
  return wayPointA.statusE;
}

void vin_NetTracer::correct(const ets_FloatVec& answersA, vlf_WayPoint& wayPointA) const {
  const auto rejectUnless = [&](bool isWithinA, float limitA) {
    if (limitA >= 0 && !isWithinA) wayPointA.statusE = -1;
  };
  const auto correctValue = [&](int32 indexA, float limitA, float& valueA) {
    if (indexA == -1) return;
    const float value = answer(answersA, indexA);
    valueA = warpInputE ? valueA + value : value;
    rejectUnless(std::abs(value) <= limitA, limitA);
  };
  if (xIndexE != -1 && yIndexE != -1) {
    const ets_Float2DVec shift(answer(answersA, xIndexE), answer(answersA, yIndexE));
    wayPointA.posE += shift;
    rejectUnless(shift.sqrNorm() <= transLimitE * transLimitE, transLimitE);
  }
  correctValue(lScaleIndexE, lScaleLimitE, wayPointA.lScaleE);
  correctValue(rollIndexE, rollLimitE, wayPointA.rollE);
  if (tiltIndexE != -1) wayPointA.tiltE = answer(answersA, tiltIndexE);
  if (panIndexE != -1) wayPointA.panE = answer(answersA, panIndexE);
  if (cosRollIndexE != -1) rejectUnless(answer(answersA, cosRollIndexE) >= cosRollLimitE, cosRollLimitE);
}

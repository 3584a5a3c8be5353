#include "network_detectors/vin/Feature.h"

#include "network_detectors/vin/Input.h"
#include "network_detectors/vin/Tracer.h"

namespace {

vin_Block<const uint8> pixels(const vlf_Patch& patchA) { return {patchA.pixelPtrE, patchA.imgWidthE}; }

// Calls the function with each pixel of the window, row by row.
template <class Function>
void forEachPixel(const vlf_Patch& patchA, Function functionA) {
  for (int32 y = 0; y < patchA.heightE; ++y) {
    const uint8* const row = pixels(patchA).row(y);
    for (int32 x = 0; x < patchA.widthE; ++x) functionA(row[x]);
  }
}

// 1 / the standard deviation; 0 for a flat window.
float scale(float varianceA) { return varianceA > 0 ? static_cast<float>(1 / std::sqrt(double(varianceA))) : 0; }

}  // namespace

template <class Net>
void vin_NetFeature<Net>::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA.block([&] {
    fieldsA("patch width =        ", patchWidthE);
    fieldsA("patch height =       ", patchHeightE);
    fieldsA("ground variance =    ", groundVarianceE);
    fieldsA("min variance =       ", minVarianceE);
    fieldsA("specs =              ", specsE);
    fieldsA("factor =             ", factorE);
    fieldsA("rej thr =            ", rejThrE);
    fieldsA("normalize variance = ", normalizeVarianceE);
    fieldsA("net =                ", netE);
    fieldsA("classic confidence = ", classicConfidenceE);
  });
  if (fieldsA.reading() && netE) {
    convertNet();
    checkIntegrity();
  }
}

template <class Net>
void vin_NetFeature<Net>::checkIntegrity() const {
  const auto signature = [this] { return ebs_String::fromFormat("void %s::checkIntegrity() const", classId().name()); };
  if (!netE) throw ert_Error("%s:\nnetwork is missing", signature().c_str());
  const auto* const net = dynamic_cast<const Net*>(netE.ptr());
  if (!net) {
    throw ert_Error("%s:\nincorrect network (%s); %s expected.", signature().c_str(), netE->classId().name(),
                    Net::staticClassId().name());
  }
  const vin_ImageSize& area = net->fArea();
  if (!area.isSame({patchWidthE, patchHeightE})) {
    throw ert_Error("%s:\nnetwork front area (%ix%i) differs from patch size (%ix%i).", signature().c_str(), area.w,
                    area.h, patchWidthE, patchHeightE);
  }
  if (net->rArea().area() == 0) throw ert_Error("%s:\nnetwork has no output", signature().c_str());
}

template <class Net>
float vin_NetFeature<Net>::answer(const vlf_Patch& patchA) const {
  Image input;
  const Net& net = netE.template object<Net>();
  vin_countWork(net, patchA.limitE);
  return net.fwdValue(createInput(patchA, input)) * factorE;
}

template <class Net>
float vin_NetFeature<Net>::activity(const vlf_Patch& patchA) const {
  if (!netE) return 0;
  if (patchA.widthE != patchWidthE || patchA.heightE != patchHeightE) {
    throw ert_Error("float %s::activity( const vlf_Patch& patchA ) const:\npatch size mismatch", classId().name());
  }
  return answer(patchA);
}

template <class Net>
int32 vin_NetFeature<Net>::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  if (!netE) return opinionA.statusE = vlf_Opinion::PASSED;
  opinionA.activityE += answer(patchA);
  ++opinionA.stageE;
  ++opinionA.stagesE;
  const float margin = opinionA.activityE - rejThrE;
  const bool passes = margin > 0;
  opinionA.confidenceE += !classicConfidenceE ? vin_stageConfidence(margin) : passes ? margin : 0;
  return opinionA.statusE = passes ? vlf_Opinion::PASSED : vlf_Opinion::REJECTED;
}

template <class Net>
void vin_NetFeature<Net>::roll(float angleA) {
  if (angleA == 0) return;
  throw ert_Error("void %s::roll( float angleA ):\nFunction is not implemented", classId().name());
}

template <class Net>
void vin_NetFeature<Net>::mirror(float) {
  throw ert_Error("void %s::mirror( float angleA ):\nFunction is not implemented", classId().name());
}

template class vin_NetFeature<vin_Net>;
template class vin_NetFeature<vin_Int8Net>;

vin_Image& vin_Feature::createInput(const vlf_Patch& patchA, vin_Image& imageA) const {
  const vin_ImageSize size(patchA.widthE, patchA.heightE);
  if (!normalizeVarianceE) {
    vin_importPixels(pixels(patchA), size, imageA);
    return imageA;
  }
  float sum = 0, squareSum = 0;
  forEachPixel(patchA, [&](float pixel) {
    sum += pixel;
    squareSum += pixel * pixel;
  });
  const float invArea = static_cast<float>(1.0 / size.area());
  const float mean = sum * invArea;
  const float factor = scale(std::max(groundVarianceE + squareSum * invArea - mean * mean, minVarianceE));
  imageA.size(size.w, size.h);
  forEachPixel(patchA, [=, to = imageA.data()](float pixel) mutable { *to++ = factor * (pixel - mean); });
  return imageA;
}

vin_Int8Image& vin_Int8Feature::createInput(const vlf_Patch& patchA, vin_Int8Image& imageA) const {
  vin_importPixels(pixels(patchA), {patchA.widthE, patchA.heightE}, imageA);
  if (!normalizeVarianceE) return imageA;
  int64 sum = 0, squareSum = 0;
  for (const int8 code : imageA) {
    sum += code;
    squareSum += code * code;
  }
  const float area = imageA.size();
  const float mean = sum / area;
  float factor = scale(std::max(squareSum / area + groundVarianceE - mean * mean, minVarianceE));
  // Pixels differ from the mean by up to 255, which a factor of 0.5 at most brings into the range of codes.
  imageA.expE = 0;
  if (factor > 0) {
    for (; factor < 0.5f; factor *= 2) --imageA.expE;
    for (; factor > 0.5f; factor /= 2) ++imageA.expE;
  }
  for (int8& code : imageA) code = vin_toInt8((code - mean) * factor);
  return imageA;
}

void vin_Int8Feature::convertNet() {
  if (const auto* const net = dynamic_cast<const vin_Net*>(netE.ptr())) {
    netE = net->convertToInt8();
  } else if (!dynamic_cast<const vin_Int8Net*>(netE.ptr())) {
    throw ert_Error("%s:\ninvalid network (%s)", "esm_InStream& vin_Int8Feature::read( esm_InStream& inA )",
                    netE->classId().name());
  }
}

#include "tracking/epi/DetectorTest.h"

#include "images/eim/RGBByteImage.h"
#include "mathematics/egp/Alignment.h"
#include "tracking/epi/Module.h"

namespace {

[[noreturn]] void fail(const ebs_String& reasonA) {
  throw ert_Error("%s:\n%s", "void epi_DetectorTest::run() const", reasonA.c_str());
}

ebs_ObjectSet setOf(const ebs_Object& objectA) {
  ebs_ObjectSet set;
  set = objectA;
  return set;
}

// The faces of a photograph; empty for an object that is none, which nothing matches.
std::vector<ebs_ObjectPtr> facesOf(const ebs_ObjectSet& photoA) {
  constexpr int32 kFaces = 9, kGraph = 2;
  std::vector<ebs_ObjectPtr> faces;
  if (!photoA.contains(kFaces)) return faces;
  const auto& list = photoA.objectRef(kFaces).object<ebs_ObjectList>();
  for (int32 i = 0; i < list.size(); ++i) {
    const ebs_ObjectPtr object = list.objectPtr(i);
    const auto* const face = dynamic_cast<const ebs_ObjectSet*>(object.ptr());
    ebs_ObjectPtr& graph = faces.emplace_back();
    if (face && face->contains(kGraph)) graph = face->objectRef(kGraph);
  }
  return faces;
}

// The position of the face that is most like the landmarks; -1 when none is alike enough.
int32 mostAlike(const std::vector<ebs_ObjectPtr>& facesA, const egp_SpatialGraph& graphA, float thresholdA) {
  int32 best = -1;
  for (size_t i = 0; i < facesA.size(); ++i) {
    if (!facesA[i]) continue;
    const float sim = egp_graphSim(ebs_cast<egp_SpatialGraph>(facesA[i], "void epi_DetectorTest::run() const"), graphA);
    if (!(sim >= thresholdA)) continue;
    best = static_cast<int32>(i);
    thresholdA = sim;
  }
  return best;
}

float ratio(double partA, double wholeA) { return wholeA > 0 ? static_cast<float>(partA / wholeA) : 0; }

}  // namespace

void epi_DetectorTest::fields(ebs_Fields& fieldsA) {
  ebs_Test::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("module =              ", moduleE);
  fieldsA("min distance =        ", minDistanceE);
  fieldsA("max distance =        ", maxDistanceE);
  fieldsA("max roll =            ", maxRollE);
  fieldsA("ground truth =        ", groundTruthE);
  fieldsA("graph sim threshold = ", graphSimThresholdE);
  fieldsA("max fpr =             ", maxFprE);
  fieldsA("max fnr =             ", maxFnrE);
}

void epi_DetectorTest::run() const {
  if (!moduleE) fail("no module defined");
  if (!dynamic_cast<const epi_Module*>(moduleE.ptr())) fail("unknown module defined");
  if (!groundTruthE) fail("no ground truth defined");
  const auto* const photos = dynamic_cast<const ebs_ObjectList*>(groundTruthE.ptr());
  if (!photos) fail("unknown ground truth format");

  ebs_ObjectRef copy = moduleE;
  epi_Module& module = copy.object<epi_Module>();
  const float range[] = {minDistanceE, maxDistanceE};
  module.execute("set range", range);
  module.execute("set roll", &maxRollE);

  double pixels = 0, seconds = 0;
  int32 objects = 0, missed = 0, falsePositives = 0;
  for (int32 i = 0; i < photos->size(); ++i) {
    const ebs_ObjectSet photo = setOf(photos->object(i));
    if (!photo.contains(0)) fail("image file missing");
    const std::vector<ebs_ObjectPtr> faces = facesOf(photo);
    std::vector<bool> found(faces.size());
    eim_RGBByteImage image;
    image.readFile(ebs_findFile(photo.objectRef(0).object<ebs_StringObj>().stringE).c_str());

    const ebs_Time start;
    epi_CommonDCR carrier;
    image >> carrier;
    module.in(carrier);
    seconds += ebs_Time().seconds() - start.seconds();
    for (carrier = module.out(); carrier.approved(); carrier = module.out()) {
      const int32 face = mostAlike(faces, carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH), graphSimThresholdE);
      if (face < 0) {
        ++falsePositives;
      } else {
        found[face] = true;
      }
    }
    pixels += image.size();
    objects += static_cast<int32>(faces.size());
    missed += static_cast<int32>(std::count(found.begin(), found.end(), false));
  }

  const float fpr = ratio(falsePositives * 1e6, pixels), fnr = ratio(missed, objects);
  print("images  = %i\n", photos->size());
  print("pixels  = %g\n", pixels);
  print("objects = %i\n", objects);
  print("FPR     = %g (FP/MPixel)\n", fpr);
  print("FNR     = %g\n", fnr);
  print("Time    = %g (Seconds/MPixel)\n", ratio(seconds * 1e6, pixels));
  if (fpr > maxFprE) fail(ebs_String::fromFormat("FPR (%g) exceeds expected maximum (%g)", fpr, maxFprE));
  if (fnr > maxFnrE) fail(ebs_String::fromFormat("FNR (%g) exceeds expected maximum (%g)", fnr, maxFnrE));
}

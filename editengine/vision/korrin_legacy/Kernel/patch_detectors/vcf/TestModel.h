#pragma once

#include <fstream>
#include <sstream>

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/test_model/Photos.h"

// The text of a feature for grey pictures as that of one which does the same with one of a colour picture's sums.
inline std::string vcf_featureText(const std::string& greyA, int32 colorA) {
  const std::string color = "color = " + std::to_string(colorA);
  ebs_String text = greyA;
  text.replace("vlf_CompactRectFeature 1.01", "vcf_RectFeature 1.00").replace("ground variance = 0", "");
  text.replace("vlf_CompactQuadFeature", "vcf_QuadFeature").replace("vlf_CompactWaveFeature", "vcf_WaveFeature");
  text.replace("vlf_Specs 1.01", "vcf_Specs 1.00");
  text.replace("ref distance = vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 0", "color format = vcf_YUV0");
  // Each kind of atom has the color in another place.
  text.replace(" type =", " shape =").replace("\narg offset", (" " + color + "\narg offset").c_str());
  text.replace("\narg weight", ("\n" + color + "\narg weight").c_str());
  return text.string() + (text.find("vcf_WaveFeature") ? " " + color : "");
}

inline std::string vcf_greyCascade() {
  std::ostringstream text;
  text << std::ifstream(FACE_TEST_DATA "/cascades/frontalface_alt.txt").rdbuf();
  return text.str();
}

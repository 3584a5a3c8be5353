/*
 * Makes jets on demand from a stored image pyramid instead of transforming the whole image.
 * setImage must come first: it stores the pyramid and prepares the wavelets for its width, and
 * every later jet reads both.
 */
#include "cues/egc/SpcCueImage.h"

#include "cues/egc/CompactJets.h"

void egc_APhSpcCueImg::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  if (fieldsA.reading()) free();
}

void egc_APhSpcCueImg::free() {
  imageE.free();
  spcTrafoE.free();
}

void egc_APhSpcCueImg::setImage(const eim_Image& imageA, const egc_GaborParam& gaborParamA) {
  imageE.depth(4);
  imageE = imageA;
  // The depth of 4 means levels 0 to 3, so 3 is the highest a wavelet may use; an image 128 wide
  // is 16 wide there.
  spcTrafoE.init(gaborParamA, imageE.width(), imageE.depth() - 1);
}

const ebs_ClassId& egc_APhSpcCueImg::cueCollectionClassId() const { return egc_APhHomCueArr::staticClassId(); }

evc_CueCollection& egc_APhSpcCueImg::extractCues(const ege_Cluster2D& clusterA,
                                                 evc_CueCollection& outCueCollectionA) const {
  egc_APhHomCueArr jets;
  jets.init(clusterA.size(), spcTrafoE.gaborParam());
  for (int32 i = 0; i < clusterA.size(); ++i) jets.cue(i, cue(clusterA[i].x, clusterA[i].y));
  // The jets are always made in full; the copy into the caller's collection then converts them to
  // its own type.
  for (const ebs_ClassId& cid :
       {egc_APhHomCueArr::staticClassId(), egc_APhCompactCueArr::staticClassId(), egc_AbsHomCueArr::staticClassId()}) {
    if (!outCueCollectionA.isKindOf(cid)) continue;
    outCueCollectionA.copy(jets);
    return outCueCollectionA;
  }
  throw ert_Error(
      "evc_CueCollection& extractCues( const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA ) const: "
      "cannot store cues in '%s'",
      outCueCollectionA.classId().name());
}

evc_CueImage& egc_APhSpcTrf::transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const {
  auto& cueImage = output<egc_APhSpcCueImg>(outCueImageA);
  cueImage.setImage(imageA, gaborParamE);
  return cueImage;
}

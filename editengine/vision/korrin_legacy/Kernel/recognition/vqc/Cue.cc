#include "recognition/vqc/Cue.h"

#include <bit>

#include "recognition/vqc/HammingCode.h"

namespace {

constexpr char kImportArr[] = "int32 vqc_Cue::importArr( const uint32* arrA, int32 arrSizeA )";
constexpr float kScoreUnit = 1 << 28;

int32 exportWords(evc_Words wordsA, uint32* arrA, int32 arrSizeA, const char* classNameA) {
  if (int64(wordsA.size()) > arrSizeA) {
    throw ert_Error(
        "int32 %s::exportArr( uint32* arrA, int32 arrSizeA ) const:\ninsufficient external cue-memory allocated\n%i "
        "bytes required\n%i bytes allocated\n",
        classNameA, int32(4 * wordsA.size()), 4 * arrSizeA);
  }
  std::copy(wordsA.begin(), wordsA.end(), arrA);
  return int32(wordsA.size());
}

}  // namespace

void vqc_Cue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("size =      ", sizeE);
  fieldsA("bits =      ", bitsE);
  fieldsA("pack size = ", packSizeE);
  fieldsA("data =      ", dataE);
  fieldsA("format id = ", formatIdE);
  fieldsA("inv norm =  ", invNormE);
  fieldsA("image stamp = ", imageStampE);
}

void vqc_Cue::size(int32 sizeA, int32 bitsA) {
  if (bitsA < 1 || bitsA > 32 || sizeA < 0) throw ert_Error("vqc_Cue: no %i values of %i bits", sizeA, bitsA);
  sizeE = sizeA;
  bitsE = bitsA;
  packSizeE = 32 / bitsA;
  dataE.size(sizeA / packSizeE + (sizeA % packSizeE > 0));
  dataE.fill(0);
}

int32 vqc_Cue::exportArr(uint32* arrA, int32 arrSizeA) const {
  std::vector<uint32> words = {uint32(4 * exportArrSize()),
                               staticClassId().id(),
                               0,
                               uint32(formatIdE),
                               uint32(sizeE),
                               uint32(bitsE),
                               uint32(packSizeE),
                               std::bit_cast<uint32>(invNormE),
                               imageStampE,
                               uint32(dataE.size()),
                               0};
  words.insert(words.end(), dataE.begin(), dataE.end());
  evc_setChecksum(words, 10);
  return exportWords(words, arrA, arrSizeA, "vqc_Cue");
}

int32 vqc_Cue::importArr(const uint32* arrA, int32 arrSizeA) {
  const evc_Words words = evc_firstTemplate(evc_words(arrA, arrSizeA), kHeaderSize, kImportArr);
  if (!evc_testChecksum(words.data())) throw ert_Error("%s:\nChecksum error", kImportArr);
  if (words[1] != staticClassId().id()) {
    throw ert_Error("%s:\nFormat Error (Different object associated)", kImportArr);
  }
  if (words[2] != 0) throw ert_Error("%s:\nFormat Error (Unsupported export format number)", kImportArr);
  const evc_Words data = words.subspan(kHeaderSize);
  const uint32 bits = words[5], packSize = bits >= 1 && bits <= 32 ? 32 / bits : 0;
  if (packSize == 0 || words[6] != packSize || words[9] != data.size() || words[4] > data.size() * packSize) {
    throw ert_Error("%s:\nCorrupt data", kImportArr);
  }
  size(int32(words[4]), int32(bits));
  dataE.size(int32(data.size()));
  std::copy(data.begin(), data.end(), dataE.begin());
  formatIdE = int32(words[3]);
  invNormE = std::bit_cast<float>(words[7]);
  imageStampE = words[8];
  return int32(words.size());
}

void vqc_AdvancedCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { fieldsA("data = ", dataE); });
}

int32 vqc_AdvancedCue::formatId() const { return dataE.size() < kHeaderSize ? -1 : dataE[3]; }

float vqc_AdvancedCue::score() const { return dataE.size() < kHeaderSize ? -1 : float(dataE[6]) / kScoreUnit; }

void vqc_AdvancedCue::score(float scoreA) {
  if (dataE.size() < kHeaderSize) throw ert_Error("void vqc_AdvancedCue::score( float scoreA ):\ncue is empty");
  const bool isClosed = vqc_hammingTest(words(), kParity, kNegParity) == vqc_SOUND && dataE.sum() == -1;
  dataE[6] = ebs_round(scoreA * kScoreUnit);
  if (isClosed) finalize();
}

int32 vqc_AdvancedCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  return exportWords(words(), arrA, arrSizeA, "vqc_AdvancedCue");
}

int32 vqc_AdvancedCue::importArr(const uint32* arrA, int32 arrSizeA) {
  const evc_Words words = evc_firstTemplate(evc_words(arrA, arrSizeA), kHeaderSize, kImportArr);
  vqc_AdvancedCue cue;
  cue.dataE.size(int32(words.size()));
  std::copy(words.begin(), words.end(), cue.dataE.begin());
  cue.checkConsistency();
  *this = cue;
  return dataE.size();
}

void vqc_AdvancedCue::alloc(int32 cueSizeA) {
  if (cueSizeA < 0 || cueSizeA % 8 != 0) {
    throw ert_Error("%s:\ncueSizeA (%i) must be mutiple of 8", "void vqc_AdvancedCue::alloc( int32 cueSizeA )",
                    cueSizeA);
  }
  dataE.size(cueSizeA / 8 + kHeaderSize);
  dataE.fill(0);
  dataE[0] = 4 * dataE.size();
  dataE[1] = int32(staticClassId().id());
  dataE[7] = cueSizeA;
  setHeader(0, -1, 1);
}

void vqc_AdvancedCue::setHeader(int32 formatIdA, float scoreA, float invNormA) {
  dataE[3] = formatIdA;
  dataE[6] = ebs_round(scoreA * kScoreUnit);
  dataE[8] = std::bit_cast<int32>(invNormA);
}

void vqc_AdvancedCue::finalize() {
  // The parity covers the checksum, and its two words don't change the sum.
  dataE[kParity] = dataE[kNegParity] = 0;
  evc_setChecksum(mutableWords(), 2);
  vqc_hammingSetup(mutableWords(), kParity, kNegParity);
  checkConsistency();
}

void vqc_AdvancedCue::checkConsistency() const {
  constexpr char kSignature[] = "void vqc_AdvancedCue::checkConsistency() const";
  if (dataE.size() < kHeaderSize) throw ert_Error("%s:\ncue is empty", kSignature);
  const int32 code = vqc_hammingTest(words(), kParity, kNegParity);
  if (code == vqc_CORRECTABLE) throw ert_Error("%s:\nCorrectable parity error.", kSignature);
  if (code == vqc_UNCORRECTABLE) throw ert_Error("%s:\nDouble parity error.", kSignature);
  if (code != vqc_SOUND) throw ert_Error("%s:\nHamming test error code '%i'", kSignature, code);
  if (dataE.sum() != -1) throw ert_Error("%s:\nChecksum error.", kSignature);
  if (dataE[0] != 4 * dataE.size()) {
    throw ert_Error("%s:\nIncorrect total size. (%i vs. %i)", kSignature, 4 * dataE.size(), dataE[0]);
  }
  if (dataE[7] != 8 * (dataE.size() - kHeaderSize)) throw ert_Error("%s:\nInconsistent size values.", kSignature);
}

bool vqc_AdvancedCue::convertFrom(const ebs_Object& objectA) {
  const auto* const cue = dynamic_cast<const vqc_Cue*>(&objectA);
  if (!cue) return false;
  constexpr char kSignature[] = "ebs_Object& vqc_AdvancedCue::operator=( const ebs_Object& objectA )";
  if (cue->bits() != 4) throw ert_Error("%s:\ncueL.bits() == %i, 4 expected", kSignature, cue->bits());
  // A cue from a stream may hold less than it states.
  if (int64(cue->data().size()) < cue->size() / 8) throw ert_Error("%s:\ncueL has too few values", kSignature);
  vqc_AdvancedCue made;
  made.alloc(cue->size());
  made.setHeader(cue->formatId(), -1, cue->invNormE);
  std::copy_n(cue->data().begin(), cue->size() / 8, made.dataE.begin() + kHeaderSize);
  made.finalize();
  *this = made;
  return true;
}

#include "recognition/vcv/Model.h"

ebs_String vcv_Model::newKey() const {
  static constexpr char kLetters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  uint32 seed = ebs_randomInt(1234);
  for (int32 i = 0; i < numberOfEntries(); ++i) {
    for (const char letter : key(i).string()) seed = ebs_randomInt(seed * uint8(letter));
  }
  const auto letter = [&seed] { return kLetters[(seed = ebs_randomInt(seed)) % 62]; };
  std::string key(1, letter());
  do {
    key += letter();
  } while (contains(key));
  return key;
}

void vcv_Model::validateKey(const ebs_String& keyA) {
  constexpr char kSignature[] = "void vcv_Model::validateKey( const ebs_String& keyA ) const";
  for (const char letter : keyA.string()) {
    if (letter == ' ') throw ert_Error("%s:\nkey string contains space ' '\n", kSignature);
    if (letter < 0x21 || letter > 0x7E) {
      throw ert_Error("%s:\nkey string contains an invalid character (value %i)\n", kSignature, int32(uint8(letter)));
    }
    if (letter == '"') throw ert_Error("%s:\nkey string contains quotes '\"'\n", kSignature);
    if (letter == '\\') throw ert_Error("%s:\nkey string contains backslash '\\'\n", kSignature);
  }
}

void vcv_ModelManager::refuse(const char* signatureA) const {
  throw ert_Error("%s:\nFunction is not available in %s.\n", signatureA, classId().name());
}

void vcv_ModelManager::setRelator(const evc_Relator&) {
  refuse("void vcv_ModelManager::setRelator( const evc_Relator& relatorA )");
}

void vcv_ModelManager::setMaxModelSize(int32) { refuse("void vcv_ModelManager::setMaxModelSize( int32 sizeA )"); }

int32 vcv_ModelManager::getMaxModelSize() const { refuse("int32 vcv_ModelManager::getMaxModelSize() const"); }

float vcv_ModelManager::compare(const evc_Cue&, const vcv_Model&) const {
  refuse("float vcv_ModelManager::compare( const evc_Cue& cueA, const vcv_Model& modelA ) const");
}

float vcv_ModelManager::compare(const vcv_Model&, const vcv_Model&) const {
  refuse("float vcv_ModelManager::compare( const vcv_Model& model1A, const vcv_Model& model2A ) const");
}

bool vcv_ModelManager::accept(const ebs_String&, const evc_Cue&, vcv_Model&) const {
  refuse("bool vcv_ModelManager::accept( const ebs_String& keyA, const evc_Cue& cueA, vcv_Model& modelA ) const");
}

ebs_String vcv_ModelManager::accept(const evc_Cue& cueA, vcv_Model& modelA) const {
  const ebs_String key = modelA.newKey();
  return accept(key, cueA, modelA) ? key : ebs_String();
}

bool vcv_ModelManager::acceptAll(const vcv_Model& sourceA, vcv_Model& modelA) const {
  bool accepted = false;
  for (int32 i = 0; i < sourceA.numberOfEntries(); ++i) accepted |= accept(sourceA.key(i), sourceA.cue(i), modelA);
  return accepted;
}

bool vcv_ModelManager::reject(const evc_Cue&, vcv_Model&) const {
  refuse("bool vcv_ModelManager::reject( const evc_Cue& cueA, vcv_Model& modelA ) const");
}

bool vcv_ModelManager::rejectAll(const vcv_Model& sourceA, vcv_Model& modelA) const {
  bool rejected = false;
  for (int32 i = 0; i < sourceA.numberOfEntries(); ++i) rejected |= reject(sourceA.cue(i), modelA);
  return rejected;
}

bool vcv_ModelManager::shrink(int32, vcv_Model&) const {
  refuse("bool vcv_ModelManager::shrink( int32 sizeA, vcv_Model& modelA ) const");
}

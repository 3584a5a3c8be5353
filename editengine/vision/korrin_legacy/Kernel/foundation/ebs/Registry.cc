#include "foundation/ebs/Registry.h"

#include <cstring>
#include <mutex>

#include "foundation/ert/Error.h"

namespace {

// A branch or library without a class in this system keeps its number and tag; its name is its prefix.
constinit ebs_BranchId branches[] = {
    {0, "Kernel", "e"}, {1, "ZaridaDiderer", "v"},
    {2, "b", "b"},      {3, "a", "a"},
    {4, "c", "c"},      {5, "d", "d"},
    {6, "u", "u"},      {7, "p", "p"},
    {8, "x", "x"},      {9, "h", "h"},
    {10, "s", "s"},     {11, "t", "t"},
    {12, "n", "n"},     {13, "i", "i"},
    {14, "o", "o"},
};

constinit ebs_LibId eLibs[] = {
    {0, "Basic", "bs"},       {1, "Tensor", "ts"},     {2, "Graphics", "gr"},  {3, "Geometry", "ge"},
    {4, "Image", "im"},       {5, "eap", "ap"},        {6, "eit", "it"},       {7, "Graph", "gp"},
    {8, "euc", "uc"},         {9, "ecm", "cm"},        {10, "egm", "gm"},      {11, "API", "pi"},
    {12, "Statistics", "st"}, {13, "NeuralNet", "nn"}, {14, "ean", "an"},      {15, "eem", "em"},
    {16, "eui", "ui"},        {17, "ems", "ms"},       {18, "ehc", "hc"},      {19, "egu", "gu"},
    {20, "emc", "mc"},        {21, "VisualCue", "vc"}, {22, "GaborCue", "gc"}, {23, "esa", "sa"},
    {24, "eov", "ov"},        {25, "efg", "fg"},       {26, "eau", "au"},      {27, "eai", "ai"},
    {28, "ezp", "zp"},        {29, "evs", "vs"},       {30, "eva", "va"},      {31, "RectangleFeature", "rf"},
};
constinit ebs_LibId vLibs[] = {
    {1024, "v_Basic", "bs"},
    {1025, "v_FaceRec", "fr"},
    {1026, "v_RURAZ", "tk"},
    {1027, "vte", "te"},
    {1028, "vtt", "tt"},
    {1029, "vft", "ft"},
    {1030, "vap", "ap"},
    {1031, "vke", "ke"},
    {1032, "vca", "ca"},
    {1033, "vcu", "cu"},
    {1034, "vse", "se"},
    {1035, "vst", "st"},
    {1036, "vge", "ge"},
    {1037, "vsr", "sr"},
    {1038, "vsd", "sd"},
    {1039, "vsc", "sc"},
    {1040, "vcb", "cb"},
    {1041, "vre", "re"},
    {1042, "vsa", "sa"},
    {1043, "v_FRStatistics", "fs"},
    {1044, "vfx", "fx"},
    {1045, "v_FRHighRes", "fh"},
    {1046, "v_BitFeature", "bf"},
    {1047, "vbe", "be"},
    {1048, "voc", "oc"},
    {1049, "vfd", "fd"},
    {1050, "vsi", "si"},
    {1051, "vrd", "rd"},
    {1052, "v_PatchFeature", "pf"},
    {1053, "vpe", "pe"},
    {1054, "vtn", "tn"},
    {1055, "v_Detector", "de"},
    {1056, "vpr", "pr"},
    {1057, "vlm", "lm"},
    {1058, "vpc", "pc"},
    {1059, "v_QuantumCue", "qc"},
    {1060, "v_GenderClassifier", "gc"},
    {1061, "v_PolyFeature", "lf"},
    {1062, "v_CueSearcher", "cs"},
    {1063, "v_ChromeFeature", "cf"},
    {1064, "v_FeatureVectorCreator", "fv"},
    {1065, "v_Tracker", "tr"},
    {1066, "v_Classifier", "cl"},
    {1067, "v_PreCue", "pt"},
    {1068, "v_Operator", "op"},
    {1069, "v_PreImage", "pi"},
    {1070, "v_Converter", "cv"},
    {1071, "v_Topology", "tp"},
    {1072, "v_ModelManager", "mm"},
    {1073, "v_Clusterer", "cr"},
    {1074, "v_ImageNeuralNet", "in"},
};

// Serialises registrations. Lookups see a branch or library only when it is complete.
std::mutex registration;

void registerLib(std::span<ebs_LibId> libsA, ebs_BranchType branchA, ebs_LibType libTypeA, ebs_ClassId* classIdArrA,
                 int32 sizeA, ebs_CreateFPtr createFPtrA) {
  const std::lock_guard lock(registration);
  if (branches[branchA].libs().empty()) ebs_registerBranch(branchA, libsA.data(), libsA.size());
  libsA[libTypeA & 1023].init(sizeA, classIdArrA, createFPtrA, &branches[branchA]);
}

const ebs_BranchId* findBranch(const char* classNameA) {
  for (const ebs_BranchId& branch : branches) {
    if (branch.tag()[0] == classNameA[0]) return &branch;
  }
  return nullptr;
}

}  // namespace

ebs_LibId& ebs_LibId::init(int32 sizeA, ebs_ClassId* classIdArrA, ebs_CreateFPtr createFPtrA,
                           const ebs_BranchId* branchIdPtrA) {
  constexpr char kSignature[] =
      "ebs_LibId& ebs_LibId::init( int32 sizeA, const ebs_ClassId* classIdArrA, ebs_CreateFPtr createFPtrA, const "
      "ebs_BranchId* branchIdPtrA )";
  if (branchPtrE) {
    throw ert_Error("%s: attempt to initialize library '%s' in branch '%s' twice", kSignature, nameE,
                    branchIdPtrA->name());
  }
  for (int32 i = 0; i < sizeA; ++i) {
    const int32 index = classIdArrA[i].id() & 4095;
    if (index != i) {
      throw ert_Error(
          "%s: \ninitializing library '%s' in branch '%s':\nmasked class id number '%i' of class '%s' and class "
          "registration position '%i' does not match",
          kSignature, nameE, branchIdPtrA->name(), index, classIdArrA[i].name(), i);
    }
  }
  classesE = {classIdArrA, size_t(sizeA)};
  createFPtrE = createFPtrA;
  branchPtrE = branchIdPtrA;
  for (ebs_ClassId& classId : classesE) classId.init(this, classesE);
  registeredE.store(true, std::memory_order_release);
  return *this;
}

std::span<const ebs_ClassId> ebs_LibId::classes() const {
  if (!registeredE.load(std::memory_order_acquire)) return {};
  return classesE;
}

const ebs_ClassId& ebs_LibId::libId(const char* nameA) const {
  if (const ebs_ClassId* const classId = ebs_findIn(classes(), nameA)) return *classId;
  throw ert_Error(
      "const ebs_ClassId& ebs_LibId::libId( const char* nameA ) const: could not find class '%s' in library '%s'",
      nameA, nameE);
}

ebs_BranchId& ebs_BranchId::init(int32 sizeA, const ebs_LibId* libIdArrA) {
  constexpr char kSignature[] = "ebs_BranchId& ebs_BranchId::init( int32 sizeA, const ebs_LibId* libIdArrA )";
  if (!libsE.empty()) throw ert_Error("%s: attempt to register branch '%s' twice", kSignature, nameE);
  for (int32 i = 0; i < sizeA; ++i) {
    const int32 index = libIdArrA[i].number() & 1023;
    if (index != i) {
      throw ert_Error(
          "%s: initializing branch '%s':\nmasked library id number '%i' of library '%s' and library registration "
          "position '%i' does not match",
          kSignature, nameE, index, libIdArrA[i].name(), i);
    }
  }
  libsE = {libIdArrA, size_t(sizeA)};
  registeredE.store(true, std::memory_order_release);
  return *this;
}

std::span<const ebs_LibId> ebs_BranchId::libs() const {
  if (!registeredE.load(std::memory_order_acquire)) return {};
  return libsE;
}

const ebs_LibId* ebs_BranchId::find(const char* tagA) const {
  for (const ebs_LibId& lib : libs()) {
    if (!std::strncmp(lib.tag(), tagA, 2)) return &lib;
  }
  return nullptr;
}

const ebs_LibId& ebs_BranchId::libId(const char* tagA) const {
  if (const ebs_LibId* const lib = find(tagA)) return *lib;
  throw ert_Error(
      "const ebs_LibId& ebs_BranchId::libId( const char* tagA ) const: could not find libary with tag '%s' in branch "
      "'%s'",
      tagA, nameE);
}

const ebs_ClassId* ebs_findIn(std::span<const ebs_ClassId> classesA, const char* nameA) {
  for (const ebs_ClassId& classId : classesA) {
    if (!std::strcmp(classId.name(), nameA)) return &classId;
  }
  return nullptr;
}

const ebs_ClassId& ebs_classId(const char* classNameA) {
  const ebs_BranchId* const branch = findBranch(classNameA);
  if (!branch) {
    throw ert_Error("const ebs_ClassId& ebs_classId( const char* classNameA ): could not find branch of class name %s",
                    classNameA);
  }
  return branch->libId(classNameA + 1).libId(classNameA);
}

bool ebs_findClassId(const char* classNameA, uint32* classIdA) {
  const ebs_BranchId* const branch = findBranch(classNameA);
  const ebs_LibId* const lib = branch ? branch->find(classNameA + 1) : nullptr;
  const ebs_ClassId* const classId = lib ? ebs_findIn(lib->classes(), classNameA) : nullptr;
  if (!classId || (classId->id() & 4095) == 0) return false;
  if (classIdA) *classIdA = classId->id();
  return true;
}

bool ebs_validClassId(uint32 classIdA) {
  const uint32 branch = classIdA >> 22, lib = classIdA >> 12 & 1023, index = classIdA & 4095;
  return branch < std::size(branches) && lib < branches[branch].libs().size() && index != 0 &&
         index < branches[branch].libs()[lib].classes().size();
}

const ebs_ClassId& ebs_classEntry(uint32 classIdA) {
  return branches[classIdA >> 22].libs()[classIdA >> 12 & 1023].classes()[classIdA & 4095];
}

void ebs_registerBranch(ebs_BranchType branchTypeA, const ebs_LibId* libIdArrA, uint32 sizeA) {
  if (branchTypeA >= std::size(branches)) {
    throw ert_Error(
        "void ebs_registerBranch( ebs_BranchType branchTypeA, const ebs_LibId* libIdArrA, uint32 sizeA ): branch type "
        "number '%i' is out of range [0, %i]",
        int32(branchTypeA), int32(std::size(branches)) - 1);
  }
  branches[branchTypeA].init(sizeA, libIdArrA);
}

void ebs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA) {
  if ((libTypeA & 1023) >= std::size(eLibs)) {
    throw ert_Error(
        "void ebs_registerLib( ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA "
        "): lib index number '%i' is out of range [0, %i]",
        int32(libTypeA & 1023), int32(std::size(eLibs)) - 1);
  }
  registerLib(eLibs, 0, libTypeA, classIdArrA, sizeA, createFPtrA);
}

void vbs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA) {
  if ((libTypeA & 1023) >= std::size(vLibs)) {
    throw ert_Error(
        "void vbs_registerLib( ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA "
        "): lib index number '%u' is out of range [0, %u]",
        libTypeA & 1023, uint32(std::size(vLibs)) - 1);
  }
  registerLib(vLibs, 1, libTypeA, classIdArrA, sizeA, createFPtrA);
}

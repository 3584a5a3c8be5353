#include "foundation/ebs/Registry.h"

#include <map>
#include <string>
#include <thread>
#include <vector>

#include "foundation/ebs/ClassTables.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/MemStreams.h"
#include "foundation/vbs/Library.h"

namespace {

using testing::HasSubstr;

// These tests start every library, which a process does only once. So they stand apart from those of library Basic.
// The order puts each library behind those of its classes' bases.
void startAllLibraries() {
  vbs_initLib();
  for (const char* prefix : {"ets", "egr", "eim", "egp", "epi", "enn", "erf", "ege", "est", "evc", "vde",
                             "vgc", "vcl", "vop", "vpi", "egc", "vfs", "vfh", "vbf", "vpf", "vcs", "vcf",
                             "vtr", "vpt", "vcv", "vtp", "vcr", "vfr", "vqc", "vlf", "vmm", "vfv", "vin"}) {
    if (!ebs_classTable(prefix).classes[0].lib()) ebs_Library(prefix, nullptr, {});
  }
}

// First, while there are libraries to start.
TEST(Registry, LibrariesStartOnSeveralThreadsAtOnce) {
  std::vector<std::thread> threads;
  for (const char* prefix : {"ets", "egr", "eim", "egp", "epi", "erf"}) {
    threads.emplace_back([prefix] {
      const ebs_Library library(prefix, nullptr, {vbs_initLib});
      EXPECT_TRUE(ebs_classId("ebs_IntObj").isKindOf(ebs_Object::staticClassId()));
      EXPECT_THROW(ebs_classId("ebs_None"), ert_Error);
      ebs_findClassId("ets_FloatVec", nullptr);  // whose library may be starting
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(Registry, KnowsEveryClassAndItsBases) {
  startAllLibraries();
  std::vector<const ebs_ClassId*> classes;
  for (const auto& tables : {ebs_eClassTables(), ebs_vClassTables()}) {
    for (const ebs_ClassTable& table : tables) {
      for (const ebs_ClassId& classId : table.classes) classes.push_back(&classId);
    }
  }
  EXPECT_EQ(classes.size(), 778u);

  std::map<std::string, int32> kinds;
  int32 pairs = 0;
  for (const ebs_ClassId* classId : classes) {
    const std::string name = classId->name();
    const bool isClass = name != "removed" && !name.ends_with("NoClass");
    EXPECT_EQ(ebs_validClassId(classId->id()), (classId->id() & 4095) != 0);
    EXPECT_EQ(&ebs_classEntry(classId->id()), classId);
    uint32 id = 0;
    EXPECT_EQ(ebs_findClassId(classId->name(), &id), isClass) << name;
    EXPECT_EQ(id, isClass ? classId->id() : 0);
    for (const ebs_ClassId* other : classes) {
      if (!other->isKindOf(*classId)) continue;
      ++kinds[name];
      ++pairs;
    }
  }
  // Counted from the lists of classes and bases by a script of its own.
  EXPECT_EQ(pairs, 2033);
  const std::map<std::string, int32> expected = {
      {"ebs_Object", 679}, {"epi_Module", 66},       {"ets_VectorMap", 55}, {"evc_Cue", 51},
      {"evc_Relator", 41}, {"vbf_Feature", 30},      {"eim_Image", 13},     {"evc_CueCollection", 12},
      {"vin_Net", 12},     {"vde_LocalDetector", 9}, {"vfv_Gabor", 1},      {"ebs_ObjectCollection", 7}};
  for (const auto& [name, count] : expected) EXPECT_EQ(kinds[name], count) << name;
}

TEST(Registry, RefusesWhatDoesNotFit) {
  startAllLibraries();
  // A library with one class that has a fault.
  const ebs_BranchId branch(0, "Kernel", "e");
  const auto initLib = [&](uint32 idA, const char* baseNameA) {
    ebs_ClassId classes[] = {{0x1000, "ets_NoClass", "ets_NoClass"}, {idA, "ets_A", baseNameA}};
    ebs_LibId(1, "Tensor", "ts").init(2, classes, nullptr, &branch);
  };
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"could not find branch of class name qts_FloatVec", [] { ebs_classId("qts_FloatVec"); }},
      {"could not find libary with tag 'xx_Image' in branch 'Kernel'", [] { ebs_classId("exx_Image"); }},
      {"could not find class 'ets_None' in library 'Tensor'", [] { ebs_classId("ets_None"); }},
      {"attempt to initialize library 'Tensor' in branch 'Kernel' twice", [] { ebs_Library("ets", nullptr, {}); }},
      {"lib index number '32' is out of range [0, 31]", [] { ebs_registerLib(32, nullptr, 0, nullptr); }},
      {"lib index number '51' is out of range [0, 50]", [] { vbs_registerLib(1075, nullptr, 0, nullptr); }},
      {"branch type number '15' is out of range [0, 14]", [] { ebs_registerBranch(15, nullptr, 0); }},
      {"number '2' of class 'ets_A' and class registration position '1' does not match",
       [&] { initLib(0x1002, "ebs_Object"); }},
      {"class 'ets_A' is its own base", [&] { initLib(0x1001, "ets_A"); }},
      {"could not find base class 'ets_B'", [&] { initLib(0x1001, "ets_B"); }},
  };
  for (const auto& [reason, action] : cases) EXPECT_THAT(ert_messageOf(action), HasSubstr(reason));
}

TEST(Registry, FactoriesSayWhatTheyDoNotCreate) {
  vbs_initLib();
  EXPECT_EQ(ert_messageOf([] { ebs_create(0); }),
            "ert_Error ebs_Object* ebs_create( uint32 classIdA ): creation of class 'ebs_NoClass' is disabled or not "
            "implemented");
  EXPECT_EQ(ert_messageOf([] { ebs_ObjectPtr().create(ebs_classId("ebs_Object")); }),
            "ert_Error ebs_Object* ebs_create( uint32 classIdA ): creation of class 'ebs_Object' is disabled or not "
            "implemented");
  EXPECT_EQ(ert_messageOf([] { ebs_create(48); }),
            "ert_Error ebs_Object* ebs_create( uint32 classIdA ): cannot create class of type number '48' class is not "
            "registred");
  EXPECT_THAT(ert_messageOf([] { ebs_ObjectPtr().create(ebs_classId("ebs_Time")); }),
              HasSubstr("'ebs_Time' is not derived"));
}

TEST(ClassId, ReadsAllItsForms) {
  startAllLibraries();
  const uint32 floatVec = 4116;
  const auto read = [](const std::string& bytesA, esm_IOType ioTypeA) {
    esm_InMemStream in(bytesA.data(), bytesA.size(), ioTypeA);
    ebs_ClassId peeked, read;
    peeked.peek(in);
    EXPECT_EQ(in.tellg(), 0);
    try {
      read.read(in);
    } catch (const ert_Error& error) {
      EXPECT_EQ(peeked.id(), 0u);
      throw;
    }
    EXPECT_EQ(peeked.id(), read.id());
    return read.id();
  };
  EXPECT_EQ(read("ets_FloatVec 1", esm_IO_TEXT), floatVec);
  EXPECT_EQ(read({0, 4, 0x14, 0x10, 0, 0}, esm_IO_BINARY), floatVec);
  EXPECT_EQ(read({1, 0, 0, 9, 9, 1, 0, 20, 0}, esm_IO_BINARY), floatVec);
  EXPECT_THROW(read("NULL", esm_IO_TEXT), ert_Error);
  const std::pair<std::string, const char*> faults[] = {
      {{7, 0, 0, 0, 0, 0, 0, 0, 0, 0}, "binary detection failed"},
      {{0, 4, 0x14, 0x10, 0}, "binary detection failed"},
      {{0, 4, 0, 0x10, 0, 0}, "invalid id value"},            // no class
      {{0, 4, 0x14, 0x10, 0, 0x7F}, "invalid id value"},      // no branch
      {{1, 0, 0, 9, 9, 0, 0x04, 20, 0}, "invalid id value"},  // library 1024, which would reach into the next branch
      {{1, 0, 0, 9, 9, 1, 0, char(0xFF), char(0xFF)}, "invalid id value"},
  };
  for (const auto& [bytes, reason] : faults) {
    EXPECT_THAT(ert_messageOf([&] { read(bytes, esm_IO_BINARY); }), HasSubstr(reason));
  }
}

}  // namespace

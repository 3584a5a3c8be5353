#include "facade/vtk/Module.h"

#include "cues/evc/Cue.h"
#include "facade/vtk/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "tracking/epi/ModuleList.h"
#include "tracking/epi/TestModule.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

template <class Handle>
void read(Handle& handleA, const std::string& modelA) {
  handleA.read(modelA.data(), modelA.size());
}

vtk_DCR image() {
  constexpr uint8 kPixels[6] = {};
  vtk_DCR carrier;
  carrier.putImage(kPixels, 3, 2, vtk_GRAY_BYTE);
  return carrier;
}

TEST(GeneralModule, RunsWhatAModelHolds) {
  vtk_initLibraries();
  for (const esm_IOType form : {esm_IO_TEXT, esm_IO_BINARY}) {
    vtk_GeneralModule module;
    read(module, ebs_streamOf(epi_ModuleList(), form));
    auto& list = dynamic_cast<epi_ModuleList&>(module.module());
    const auto finder = epi_TestModule::finder({0.9f, 0.5f, 0.3f});
    finder->knownCommandE = "set range";
    list.insert(0, finder);

    EXPECT_FALSE(module.canExecute("set roll"));
    ASSERT_TRUE(module.canExecute("set range"));
    const float range[] = {20, 1000};
    EXPECT_EQ(module.execute("set range", range), range);
    EXPECT_THAT(ert_messageOf([&] { module.execute("set roll", range); }),
                AllOf(StartsWith("vtk_Error void* vtk_Module::execute( "), HasSubstr("'set roll'")));

    vtk_DCR carrier = image();
    carrier >> module;
    std::vector<float> confidences;
    for (carrier = module.out(); carrier.approved(); carrier = module.out())
      confidences.push_back(carrier.confidence());
    EXPECT_THAT(confidences, ElementsAre(0.9f, 0.5f, 0.3f));

    list.insert(0, epi_TestModule::processor([](epi_CommonDCR&) { throw ert_Error("Color image required"); }));
    EXPECT_THAT(ert_messageOf([&] { image() >> module; }),
                AllOf(HasSubstr("pass same values as RGB.\n"), HasSubstr("Original Error: ert_Error ")));
  }
}

TEST(GeneralModule, RefusesWhatIsNoModule) {
  vtk_initLibraries();
  const std::string model = ebs_streamOf(epi_ModuleList(), esm_IO_BINARY);
  const struct {
    std::string model;
    const char* message;
  } cases[] = {
      {ebs_streamOf(evc_Relator(), esm_IO_TEXT),
       "( void* bufferPtrA, uint32 bufferSizeA ): invalid object 'evc_Relator'"},
      {"NULL", "invalid object 'NULL' in memory buffer"},
      {"", "vtk_Error Error in void vtk_GeneralModule::read("},
      {"\1\2\3", "Reading memory buffer\n"},
      {model.substr(0, model.size() - 1), "Reading memory buffer\n"},
  };
  vtk_GeneralModule module;
  for (const auto& [bytes, message] : cases) {
    read(module, model);
    EXPECT_FALSE(module.canExecute("set range"));
    EXPECT_THAT(ert_messageOf([&] { read(module, bytes); }), HasSubstr(message));
    // The module from before is gone as well.
    EXPECT_THAT(ert_messageOf([&] { module.canExecute("set range"); }), HasSubstr("module is not loaded"));
  }
}

TEST(Relator, TakesRelatorsThatAreStillInUse) {
  vtk_initLibraries();
  vtk_Relator relator;
  read(relator, ebs_streamOf(evc_Relator(), esm_IO_BINARY));
  EXPECT_THAT(ert_messageOf([&] { read(relator, "ebs_IntObj 3"); }),
              HasSubstr(":\ninvalid relator module 'ebs_IntObj'"));
  EXPECT_THAT(ert_messageOf([&] { read(relator, "vfr_AdvancedSowGrowRelator 1.00"); }),
              HasSubstr("RELstd_101 must be replaced by RELstd_102!"));
}

}  // namespace

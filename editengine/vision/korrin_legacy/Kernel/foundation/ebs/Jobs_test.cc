#include "foundation/ebs/Jobs.h"

#include "foundation/ebs/DataCarrier.h"
#include "foundation/ert/ErrorTest.h"

namespace {

using testing::HasSubstr;

struct Parts : ebs_JobResult {
  void clear() override { countE = 0; }
  void mergeTo(ebs_JobResult& resultA) const override { dynamic_cast<Parts&>(resultA).countE += countE; }

  int64 countE = 0;
};

struct CountParts : ebs_Job {
  const ebs_ClassId& resultClassId() const override { return ebs_JobResult::staticClassId(); }
  using ebs_Job::run;
  void run(int64, int64 partsA, ebs_JobResult& resultA) const override {
    dynamic_cast<Parts&>(resultA).countE += partsA;
  }
};

TEST(Processor, RunsJobsItselfOrThroughTheApplication) {
  CountParts job;
  Parts result;
  EXPECT_TRUE(ebs_Processor().process(job, result));
  EXPECT_EQ(result.countE, 1);
  EXPECT_THAT(ert_messageOf([&] { job.createPartialJob(0, 2, job); }), HasSubstr("not available in 'ebs_Job'"));

  const auto callback = [](void* contextA, const ebs_Job& jobA, ebs_JobResult& resultA) {
    jobA.run(0, *static_cast<int64*>(contextA), resultA);
    return false;
  };
  int64 parts = 5;
  EXPECT_FALSE(ebs_CallbackProcessor(callback, &parts).process(job, result));
  EXPECT_EQ(result.countE, 6);
  EXPECT_THAT(ert_messageOf([&] { ebs_CallbackProcessor().process(job, result); }), HasSubstr("No callback defined."));

  Parts all;
  result.moveTo(all);
  EXPECT_EQ(all.countE, 6);
  EXPECT_EQ(result.countE, 0);
}

struct Carrier : ebs_DataCarrier {
  explicit Carrier(uint32 statusA) { statusE = statusA; }
  uint32 status() const { return statusE; }
};

TEST(DataCarrier, InheritsItsStatus) {
  constexpr uint32 kInherited[][2] = {{0x80000000, 0x80000000}, {0xC0000001, 0x80000001}, {0, 0x40000000}};
  for (const auto& [from, to] : kInherited) {
    Carrier carrier(5);
    carrier.inheritStatus(Carrier(from));
    EXPECT_EQ(carrier.status(), to);
    EXPECT_EQ(carrier.approved(), from != 0);
    EXPECT_EQ(Carrier(carrier).status(), 0u);
  }
}

}  // namespace

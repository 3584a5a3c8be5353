#include "cues/est/SVM.h"

#include "cues/est/Estimates.h"
#include "cues/est/Library.h"
#include "foundation/ebs/ObjectTest.h"

using testing::HasSubstr;

namespace {

constexpr char kMachine[] = R"(est_SVM 1.00
vec arr = ets_FloatVecArr ets_FloatVecArr version = 1.00 size = 2 ( ets_FloatVec size = 2 ( 1, 2 ), ets_FloatVec size = 2 ( 0, 1 ) )
cff arr = ebs_FloatArr size = 2 ( 0.5, 0 )
thr = 1
kernel ref = )";

est_SVM machine(const std::string& textA) {
  est_initLib();
  est_SVM svm;
  esm_InMemStream in(textA.data(), textA.size(), esm_IO_TEXT);
  in >> svm;
  return svm;
}

TEST(est_SVM, ScoresByItsKernel) {
  const est_SVM linear = machine(kMachine + std::string("NULL"));
  EXPECT_EQ(linear.map({2, 3}), 3);
  EXPECT_THROW(linear.map({2}), ert_RangeError);
  const est_SVM gaussian = machine(kMachine + std::string("ebs_ObjectRef to est_GaussianKernel 1.00 sigma = 2"));
  EXPECT_NEAR(gaussian.map({3, 2}), 0.5 * std::exp(-1) - 1, 1e-3);
  ebs_testStreams(gaussian);

  const struct {
    const char *part, *by;
  } faults[] = {{"( 0.5, 0 )", "( 0.5 )"},
                {"( 0, 1 )", "( 0, 1, 2 )"},
                {"thr = 1\nkernel ref = NULL", "thr = 1\nkernel ref = est_SVM"}};
  for (const auto& [part, by] : faults) {
    EXPECT_THROW(machine(ebs_changed(kMachine + std::string("NULL"), part, by)), ert_Error) << by;
  }
}

TEST(est_Kernels, FollowTheirFunctions) {
  const est_GaussianKernel gaussian(0.5f);
  for (float distance = 0; distance < 1.5f; distance += 0.01f) {
    EXPECT_NEAR(gaussian.relation({distance, 1}, {0, 1}), std::exp(-4 * distance * distance), 2e-3) << distance;
  }
  for (const float sqrDistance : {10.0f, 8193.0f, 1e30f}) {
    EXPECT_EQ(est_GaussianKernel().relation({std::sqrt(sqrDistance)}, {0}), 0) << sqrDistance;
  }
  const est_IdentityKernel identity;
  est_FermiKernel fermi;
  EXPECT_EQ(fermi.relation({1, 0}, {0, 1}), 0.5f);
  fermi.thresholdE = 1;
  fermi.factorE = 2;
  EXPECT_NEAR(fermi.selfRelation({1, 1}), 1 / (1 + std::exp(-2)), 1e-6);
  for (const ets_ScalarRelation* const kernel :
       std::initializer_list<const ets_ScalarRelation*>{&gaussian, &fermi, &identity}) {
    EXPECT_EQ(kernel->relation({1}, {1, 5}), kernel->relation({1}, {1}));
    EXPECT_THROW(kernel->relation({1, 5}, {1}), ert_RangeError);
  }
}

TEST(est_Estimates, CompareAndWriteTheirDefaults) {
  est_initLib();
  est_FloatLinEstResult result, other;
  result.inOffsetVecE = {1, 2};
  other = result;
  other.inOffsetVecE[1] = 2.0001f;
  EXPECT_TRUE(result == other);
  other.inOffsetVecE[1] = 2.1f;
  EXPECT_FALSE(result == other);
  EXPECT_THAT(ert_messageOf([&] { result.copy(est_ICA()); }), HasSubstr("cannot assign class 'est_ICA'"));
  EXPECT_THAT(ebs_streamOf(est_ICA(), esm_IO_TEXT),
              HasSubstr("per try = 500\nmaximum number of tries =  5\nepsilon ="));
}

}  // namespace

#include "mathematics/vop/SclOps.h"

#include <random>

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/vop/InsertNodesGraphOp.h"
#include "mathematics/vop/Library.h"
#include "mathematics/vop/ScriptSclOp.h"

namespace {

using testing::HasSubstr;

class Operators : public testing::Test {
 protected:
  Operators() { vop_initLib(); }
};

TEST_F(Operators, CalibrateScores) {
  const struct {
    const char* text;
    std::vector<std::pair<float, float>> values;
  } cases[] = {
      {"vop_LinInterpSclOp 1.00 size = 2 0 --> 0 10 --> 100", {{5, 50}, {-3, 0}, {12, 100}, {10, 100}, {NAN, 0}}},
      {"vop_LinInterpSclOp 1.00 { 0 --> 1 0 --> 2 1 --> 4 }", {{-1, 1}, {0, 2}, {0.5, 3}}},
      {"vop_LinInterpSclOp 1.00 size = 0", {{7, 0}}},
      {"vop_LogitSclOp 1.00", {{0, 0.5}, {1e9, 1}, {-1e9, 0}, {1, 0.7310586}}},
      {"vop_LogitSclOp 1.00 factor = 2 max out = 10", {{0.5, 7.310586}}},
      {"vop_ScriptSclOp 1.00 { x * 2 # twice\n + 1 }", {{3, 7}}},
  };
  for (const auto& [text, values] : cases) {
    const ebs_ObjectPtr object = ebs_objectFrom(text);
    for (const auto& [in, out] : values) {
      EXPECT_FLOAT_EQ(dynamic_cast<ets_ScalarOperator&>(*object).map(in), out) << text;
    }
    ebs_testStreams(*object);
  }
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom("vop_LinInterpSclOp 1.00 size = 2 1 --> 0 0 --> 1"); }),
              HasSubstr("keys must be sorted in ascending manner"));
  EXPECT_THAT(ert_messageOf([] { vop_LinInterpSclOp({1, 2}, {1, 2, 3}); }), HasSubstr("size mismatch (2 vs. 3)"));
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom("vop_ScriptSclOp 1.00 { x * 2"); }), HasSubstr("'}' expected"));
}

TEST_F(Operators, DecideByScores) {
  const struct {
    const char* text;
    std::vector<float> yes, no;
  } cases[] = {
      {"vop_ThrFlagOp 1.00 { }", {0.1}, {0}},
      {"vop_ThrFlagOp 1.00 { above = false thr = 2 }", {2}, {2.1}},
      {"vop_ThrFlagOp 1.00 { below 3 }", {3}, {4}},
      {"vop_ThrFlagOp 1.00 above -3", {0}, {-4}},
      {"vop_RangeFlagOp 1.00 { min = 1 max = 2 }", {1}, {2}},
      {"vop_RangeFlagOp 1.00 inside -1 - 2", {0}, {2}},
      {"vop_RangeFlagOp 1.00 { outside 1 - 2 }", {0, 2}, {1}},
  };
  for (const auto& [text, yes, no] : cases) {
    const ebs_ObjectPtr object = ebs_objectFrom(text);
    const auto& decide = dynamic_cast<ets_FlagOperator&>(*object);
    for (const float value : yes) EXPECT_TRUE(decide.map(value)) << text;
    for (const float value : no) EXPECT_FALSE(decide.map(value)) << text;
    ebs_testStreams(*object);
  }
  const ebs_ObjectPtr chain = ebs_objectFrom(
      "vop_SclMapSclOpChnSclMap 1.00 { scl op = vop_ScriptSclOp 1.00 { x*x }"
      " scl map = vop_LinSclMap 1.00 { offs = 1 vec = ets_FloatVec ( 1, 2 ) } }");
  EXPECT_EQ(dynamic_cast<ets_ScalarMap&>(*chain).map({3, 4}), 144);
  ebs_testStreams(*chain);
  EXPECT_THAT(ert_messageOf([&] { dynamic_cast<ets_ScalarMap&>(*chain).map({3}); }),
              HasSubstr("input vector size (1) deviates from expected size (2)"));
}

float evaluate(const std::string& textA, float xA) { return vop_ScriptSclOp(ebs_StringObj(textA)).map(xA); }

// An expression in full brackets, and its value.
struct Expression {
  std::string text;
  double value;
};

Expression randomExpression(std::mt19937& randomA, int32 depthA) {
  const uint32 kind = depthA == 0 ? randomA() % 2 : randomA() % 12;
  if (kind == 0) return {"x", 1.5};
  if (kind == 1) {
    const int32 number = randomA() % 1000;
    return {std::to_string(number) + "e-2", number / 100.0};
  }
  const Expression a = randomExpression(randomA, depthA - 1);
  if (kind == 2) return {"sin( " + a.text + ")", std::sin(a.value)};
  if (kind == 3) return {"sqrt(abs(" + a.text + "))", std::sqrt(std::fabs(a.value))};
  if (kind == 4) return {"atan(" + a.text + ")", std::atan(a.value)};
  if (kind == 5) return {"(-" + a.text + ")", -a.value};
  const Expression b = randomExpression(randomA, depthA - 1);
  if (kind == 6) return {"max(" + a.text + ", " + b.text + ")", std::max(a.value, b.value)};
  if (kind == 7) return {"min(" + a.text + "," + b.text + ",1e9)", std::min({a.value, b.value, 1e9})};
  if (kind == 8) return {"(" + a.text + " - " + b.text + ")", a.value - b.value};
  if (kind == 9) return {"(" + a.text + "/(1+abs(" + b.text + ")))", a.value / (1 + std::fabs(b.value))};
  if (kind == 10) return {"(" + a.text + "*" + b.text + ")", a.value * b.value};
  return {"( " + a.text + "+" + b.text + " )", a.value + b.value};
}

TEST_F(Operators, EvaluateExpressions) {
  std::mt19937 random;
  for (int32 n = 0; n < 200; ++n) {
    const Expression expression = randomExpression(random, 5);
    EXPECT_NEAR(evaluate(expression.text, 1.5), expression.value, 1e-5 * (1 + std::fabs(expression.value)))
        << expression.text;
  }
  constexpr std::tuple<const char*, float, float> kCases[] = {
      {"-x*x", 3, -9},        {"8/2/2", 0, 8},          {"8/2*2", 0, 2},
      {"2-3-4", 0, -5},       {"2*-3", 0, -6},          {"PI", 0, 3.1415927f},
      {"max(1, x, 3)", 5, 5}, {"min(x)", 5, 5},         {"pow(x, 3)", 2, 8},
      {"1e3", 0, 1000},       {"2.5E-1", 0, 0.25},      {"2e", 0, 2},
      {"1.", 0, 1},           {"log(0)", 0, -INFINITY}, {"\tasin ( 1 )*2/PI\n", 0, 1}};
  for (const auto& [text, x, value] : kCases) EXPECT_FLOAT_EQ(evaluate(text, x), value) << text;
  const std::pair<std::string, const char*> faults[] = {
      {"", "parse error at position ''"},
      {"pi", "parse error at position 'pi'"},
      {".5", "parse error at position '.5'"},
      {"pow(x)", "pow requires two arguments"},
      {"sinh(x)", "parse error at position 'h(x)'\n'(' expected"},
      {"(x+1", "')' expected"},
      {"x)", "Premature completion of expression 'x)' at ')'"},
      {"x y", "invalid termination at position 'y'"},
      {std::string(100000, '('), "parse error"},
      {std::string(100000, '-'), "parse error"},
  };
  for (const auto& [text, message] : faults) {
    EXPECT_THAT(ert_messageOf([text = text] { evaluate(text, 1); }), HasSubstr(message)) << text.substr(0, 9);
  }
}

TEST_F(Operators, InsertNodes) {
  const ebs_ObjectPtr object = ebs_objectFrom(
      "vop_InsertNodesGraphOp 1.00 { node param = ebs_ObjectISet {"
      " 100 = ebs_ObjectISet { 1 = ebs_DoubleObj 0.5 2 = ebs_DoubleObj 0.5 }"
      " 101 = ebs_ObjectISet { 100 = ebs_DoubleObj 2 } } }");
  ebs_testStreams(*object);
  const auto& insert = dynamic_cast<egp_GraphOperator&>(*object);
  egp_SpatialGraph graph;
  EXPECT_THAT(ert_messageOf([&] { insert.process(graph); }), HasSubstr("there is no node 1"));
  graph.addNode().idE = 1;
  egp_SpatialNode& node = graph.addNode();
  node.idE = 2;
  node.posE = {2, 4, 0};
  insert.process(graph);
  node.posE.x = 4;
  insert.process(graph);
  EXPECT_EQ(graph.nodeCount(), 4);
  EXPECT_TRUE(graph.node(graph.nodeIndex(100)).posE == ets_Float3DVec(2, 2, 0));
  EXPECT_TRUE(graph.node(graph.nodeIndex(101)).posE == ets_Float3DVec(4, 4, 0));
}

}  // namespace

#pragma once

#include "foundation/ebs/String.h"
#include "mathematics/ets/Maps.h"

// A function of x, written as an expression: max(0, 1 - x*x) / 2. It knows
//   numbers from a digit on, PI, x, + - * / ( )
//   abs, acos, asin, atan, cos, exp, log, sin, sqrt, tan, pow(a, b), and max and min of any number of values.
// Note that * and / are right-associative: 8/2*2 is 8/(2*2). A sign counts for the whole product: -x*x is -(x*x).
//
// Also takes the text of an ebs_StringObj. Streams hold the expression as a string or, in texts, plainly between
// braces: { x * 2 }
class vop_ScriptSclOp : public ets_ScalarOperator {
  ebs_CLASS(vop_ScriptSclOp);

  vop_ScriptSclOp() = default;
  explicit vop_ScriptSclOp(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;
  void free() override { stringE.clear(); }
  // Throws when the expression has a fault, with the text from there on.
  float map(float valA) const override;

  ebs_String stringE;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

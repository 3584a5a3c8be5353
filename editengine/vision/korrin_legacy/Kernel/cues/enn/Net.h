#pragma once

#include "cues/enn/LearnParam.h"
#include "foundation/ebs/Arrays.h"
#include "mathematics/ets/Rects.h"

class egr_Graphics;

// A small network that classifies vectors of floats: for each vector it answers with activities between 0 and 1.
// Single vectors are ebs_FloatArrs, batches are collections that enn_getElement knows. What a network cannot do throws.
class enn_Net : public ebs_Object {
  ebs_ABSTRACT_CLASS(enn_Net);

  enn_Net() = default;
  enn_Net(const enn_Net&) = default;

  void fields(ebs_Fields& fieldsA) override;

  virtual int32 inNodes() const = 0;
  virtual int32 outNodes() const = 0;

  // Draws the weights for people to look at, into a square of 128 pixels or a rectangle.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const;

  // The activities, which last until the next recall.
  virtual const ebs_FloatArr& recall(const ebs_Object& inObjA) const;
  // The first activity.
  virtual float floatRecall(const ebs_Object& inObjA) const;

  // One step towards the reference. Returns the activities from before it.
  virtual const ebs_FloatArr& learn(const ebs_Object& inObjA, const ebs_FloatArr& refArrA,
                                    const enn_LearnParam& learnParamA);
  virtual float learn(const ebs_Object& inObjA, float refActivityA, const enn_LearnParam& learnParamA);

  // Learns all samples, again and again while that makes the weighted error smaller. Returns the last error. Without
  // weights all samples count alike.
  float batchLearn(const ebs_Object& inObjA, const ebs_FloatArrArr& refArrArrA, const enn_LearnParam& learnParamA);
  float batchLearn(const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA, const enn_LearnParam& learnParamA);
  virtual float batchLearn(const ebs_Object& inObjA, const ebs_FloatArrArr& refArrArrA, const ebs_FloatArr& weightArrA,
                           const enn_LearnParam& learnParamA);
  virtual float batchLearn(const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA,
                           const ebs_FloatArr& weightArrA, const enn_LearnParam& learnParamA);

 protected:
  // What paint comes to; false when the class does not draw itself.
  virtual bool draw(const egr_Graphics&, const ets_IntRect&) const { return false; }
};

// A network with a single output.
class enn_Node : public enn_Net {
  ebs_ABSTRACT_CLASS(enn_Node);

  enn_Node() = default;
  enn_Node(const enn_Node&) = default;

  // Streams hold no version of enn_Net here.
  void fields(ebs_Fields& fieldsA) override { ebs_Object::fields(fieldsA); }
  int32 outNodes() const override { return 1; }

  virtual float activity(const ebs_FloatArr& inArrA) const = 0;
  float floatRecall(const ebs_Object& inObjA) const override;
};

// A row of nodes that see the same input.
class enn_Layer : public ebs_Object {
  ebs_ABSTRACT_CLASS(enn_Layer);

  enn_Layer() = default;
  enn_Layer(const enn_Layer&) = default;

  virtual int32 inNodes() const = 0;
  virtual int32 outNodes() const = 0;
  virtual const ebs_FloatArr& recall(const ebs_FloatArr& inArrA) const = 0;
};

// A vector of a batch, which is an ebs_ObjectList, ebs_ObjectArr, ebs_FloatArrArr or ets_FloatVecArr.
const ebs_Object& enn_getElement(const ebs_Object& arrA, int32 indexA);

// The number of a kind of node that older streams name.
int32 enn_activatorType(const ebs_String& stringA);
// Reads over that name in a stream.
void enn_skipActivatorType(ebs_Fields& fieldsA);

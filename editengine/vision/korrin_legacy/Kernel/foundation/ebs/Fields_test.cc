#include "foundation/ebs/Fields.h"

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/DataCarrier.h"
#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ebs/String.h"
#include "foundation/ert/Scratch.h"

namespace {

// Classes as later libraries declare them, in places of the class tables whose own code is not linked here.

class enn_TrainParam : public ebs_Object {
  ebs_CLASS(enn_TrainParam);

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.version(102, staticClassId());
    fieldsA("rate =  ", rateE);
    fieldsA("steps = ", stepsE, 101);
    fieldsA.optional("tag =   ", tagE, 102);
    if (fieldsA.reading()) readyE = true;
  }

  float rateE = 0.5;
  int32 stepsE = 3;
  ebs_String tagE = "none";
  ert_Scratch<bool> readyE;

 protected:
  bool equals(const ebs_Object& objectA) const override { return hasSameFields(objectA); }
};

class enn_Net : public ebs_Object {
  ebs_ABSTRACT_CLASS(enn_Net);

  virtual int32 layers() const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class enn_MlpNet : public enn_Net {
  ebs_CLASS(enn_MlpNet, ":");

  int32 layers() const override { return weightsE.size(); }
  void fields(ebs_Fields& fieldsA) override {
    enn_Net::fields(fieldsA);
    fieldsA.namedVersion(100, staticClassId());
    fieldsA.block([&] {
      fieldsA("param =     ", paramE);
      fieldsA("param set = ", setE);
      fieldsA("on =        ", onE);
    });
    fieldsA.array(weightsE);
    fieldsA.text("\n");
    fieldsA.lines(paramsE);
  }

  enn_TrainParam paramE;
  int32 setE = 0;
  bool onE = false;
  ert_TmplArr<float> weightsE;
  ert_TmplArr<ebs_IntObj> paramsE;
};

// Holds another object of any class, as references do.
class enn_Layer : public ebs_Object {
  ebs_CLASS(enn_Layer);

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    bool present = bool(innerE);
    fieldsA.value(present).text(" ");
    if (present && fieldsA.reading()) innerE.create(ebs_ClassId().peek(fieldsA.in()));
    if (present) fieldsA.value(*innerE);
  }

  ebs_ObjectPtr innerE;
};

// Has labels without "=", as a few classes do, before numbers and before objects.
class enn_ActivityScheme : public ebs_Object {
  ebs_CLASS(enn_ActivityScheme);

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.block([&] {
      fieldsA("offset ", offsetE);
      fieldsA("size ", sizeE);
    });
    if (offsetE < 0) fieldsA.error("there is no region at %i", offsetE);
  }

  int32 offsetE = 0;
  ebs_IntObj sizeE;
};

void initLib() {
  constexpr auto create = [](uint32 classIdA) {
    ebs_Factory factory("enn", classIdA);
    factory.make<enn_TrainParam>();
    factory.make<enn_MlpNet>();
    factory.make<enn_Layer>();
    factory.make<enn_ActivityScheme>();
    return factory.object();
  };
  static const ebs_Library library("enn", create, {ebs_initLib});
}

enn_MlpNet someNet() {
  enn_MlpNet net;
  net.paramE.stepsE = -7;
  net.setE = 4;
  net.onE = true;
  net.weightsE.append(1.5);
  net.weightsE.append(-2);
  net.paramsE.append().valueE = 8;
  net.paramsE.append().valueE = 9;
  return net;
}

TEST(Fields, OneListServesTextAndBinary) {
  initLib();
  const enn_MlpNet net = someNet();
  EXPECT_EQ(ebs_streamOf(net, esm_IO_TEXT),
            "enn_MlpNet enn_MlpNet version = 1.00\n"
            "{\n"
            "\tparam =     enn_TrainParam 1.02\n"
            "\trate =  0.5\n"
            "\tsteps = -7\n"
            "\ttag =   \"none\"\n"
            "\n"
            "\tparam set = 4\n"
            "\ton =        true\n"
            "}\n"
            "size = 2 ( 1.5, -2 )\n"
            "size = 2\n"
            "ebs_IntObj 8 \n"
            "ebs_IntObj 9 \n");
  ebs_testStreams(net);
}

TEST(Fields, LabelsNeedNoSign) {
  initLib();
  enn_ActivityScheme region;
  region.offsetE = 4;
  region.sizeE.valueE = 5;
  EXPECT_EQ(ebs_streamOf(region, esm_IO_TEXT), "enn_ActivityScheme {\n\toffset 4\n\tsize ebs_IntObj 5 \n}\n");
  ebs_testStreams(region);
}

TEST(Fields, FaultsAreRefusedInBothDirections) {
  initLib();
  enn_ActivityScheme region;
  region.offsetE = -1;
  EXPECT_EQ(ert_messageOf([&] { ebs_streamOf(region, esm_IO_BINARY); }), "ert_Error there is no region at -1");
  EXPECT_EQ(ert_messageOf([] { ebs_objectFrom("enn_ActivityScheme { offset -1 }"); }),
            "ert_Error esm_InStream parse error in line 1:\nthere is no region at -1\n");
  esm_OutMemStream out(esm_IO_TEXT);
  EXPECT_THROW(ebs_Fields(out).in(), ert_Error);
}

TEST(Fields, ReadersTakeWhatPeopleWrite) {
  initLib();
  const ebs_ObjectPtr object = ebs_objectFrom(
      "enn_MlpNet 1.0 # without the name\r\n"
      "{ on = 1 param set=5  # in any order\n on = false }\n"
      "( 1 2, 3 ) { ebs_IntObj 8 ebs_IntObj 9 }");
  const auto& net = dynamic_cast<enn_MlpNet&>(*object);
  EXPECT_EQ(net.setE, 5);
  EXPECT_FALSE(net.onE);
  EXPECT_EQ(net.paramE.stepsE, 3);  // kept
  EXPECT_EQ(net.weightsE.size(), 3);
  EXPECT_EQ(net.weightsE[2], 3);
  EXPECT_EQ(net.paramsE[1].valueE, 9);
}

TEST(Fields, OlderStreamsLackTheNewerFields) {
  initLib();
  const std::string binary = ebs_streamOf(enn_TrainParam(), esm_IO_BINARY);
  std::string version100 = binary.substr(0, 14);
  version100[6] = 100;
  for (const std::string& stream : {std::string("enn_TrainParam 1.00\nrate = 0.25"), version100}) {
    esm_InMemStream in(stream.data(), stream.size(), esm_IO_DETECT);
    enn_TrainParam param;
    param.stepsE = 11;
    param.tagE = "kept";
    in >> param;
    EXPECT_EQ(param.stepsE, 11);
    EXPECT_EQ(param.tagE, "kept");
    EXPECT_TRUE(*param.readyE);
    EXPECT_TRUE(in.atEnd());
  }
  EXPECT_EQ(dynamic_cast<enn_TrainParam&>(*ebs_objectFrom("enn_TrainParam 1.02 rate = 1 steps = 2")).tagE, "none");
}

TEST(Fields, RefusesFaultyStreams) {
  initLib();
  const std::pair<const char*, const char*> cases[] = {
      {"enn_TrainParam 1.03\n",
       "ert_Error int32 ebs_version( ebs_InStream& inA, const ebs_ClassId& cidA, int32 versionA ):\nreading stream "
       "data "
       "into class 'enn_TrainParam'\nversion number '103' of stream data is newer than version number '102' of class"},
      {"enn_TrainParam 1.02\nrate  = 1",
       "ert_Error esm_InStream parse error in line 2:\nreading  'rate  = 1'\nexpected 'rate ='\n"},
      {"enn_MlpNet 1\n{ on = 1\n of = 0 }", "ert_Error esm_InStream parse error in line 3:\n'}' expected\n"},
      {"enn_MlpNet 1\n{ on 1 }", "ert_Error esm_InStream parse error in line 2:\nreading  '1 }'\nexpected '='\n"},
      {"enn_MlpNet 1\n{ on = 1", "ert_Error esm_InStream parse error in line 2:\n'}' expected\n"},
      {"enn_MlpNet 1 {} ( 1, x )", "ert_Error esm_InStream parse error in line 1:\n')' expected\n"},
      {"enn_MlpNet 1 {} ( 1, 2", "ert_Error esm_InStream parse error in line 1:\n')' expected\n"},
  };
  for (const auto& [text, message] : cases) {
    EXPECT_EQ(ert_messageOf([&] { ebs_objectFrom(text); }), message);
  }
  // Of what was there before and what was read so far, nothing is left that might not fit together.
  enn_MlpNet net = someNet();
  EXPECT_THROW(net.fromString("enn_MlpNet 1 {} ( 1, 2"), ert_Error);
  EXPECT_TRUE(net.hasSameFields(enn_MlpNet()));
  // A class of which the library makes no objects.
  EXPECT_EQ(ert_messageOf([] { ebs_DataCarrier().fromString("ebs_DataCarrier state"); }),
            "ert_Error esm_InStream parse error in line 1:\nreading  'state'\nexpected 'status ='\n");
}

TEST(Fields, ObjectsInObjectsEndAtALimit) {
  initLib();
  const auto nested = [](int32 depthA) {
    std::string text;
    for (int32 i = 1; i < depthA; ++i) text += "enn_Layer true ";
    return text + "enn_Layer false";
  };
  ebs_objectFrom(nested(200));
  EXPECT_THROW(ebs_objectFrom(nested(201)), ert_Error);
  ebs_objectFrom(nested(200));  // the refused stream left no trace
}

TEST(Object, AssignsWhatFitsAndRefusesTheRest) {
  initLib();
  enn_MlpNet net, copy;
  net = someNet();
  ebs_Object& object = copy;
  object = net;
  EXPECT_EQ(copy.weightsE[1], -2);
  object = copy;  // to itself
  EXPECT_EQ(copy.weightsE[1], -2);
  EXPECT_EQ(dynamic_cast<enn_MlpNet&>(*net.clone()).setE, 4);

  enn_TrainParam param;
  EXPECT_EQ(ert_messageOf([&] { param = net; }),
            "ert_Error ebs_Object& enn_TrainParam::operator=( const ebs_Object& objectA ) : cannot convert class "
            "'enn_MlpNet&' into 'enn_TrainParam&'");
  EXPECT_EQ(ert_messageOf([&] { net = param; }),
            "ert_Error ebs_Object& enn_MlpNet::operator=( const ebs_Object& objectA ): cannot convert class "
            "'enn_TrainParam&' into 'enn_MlpNet&'");
}

TEST(Object, EqualityAsksWhatEachClassAsks) {
  initLib();
  enn_TrainParam a, b;
  a.readyE = true;  // working state does not count and is not copied
  EXPECT_TRUE(a == b);
  b.rateE = 1;
  EXPECT_FALSE(a == b);
  a = b;
  EXPECT_TRUE(a == b);
  EXPECT_FALSE(*a.readyE);
  EXPECT_TRUE(enn_MlpNet() == someNet());
  EXPECT_FALSE(enn_MlpNet() == a);
  EXPECT_TRUE(enn_Layer() == enn_Layer());
}

TEST(Object, TravelsAsAStringAndAsBytes) {
  initLib();
  ebs_String text;
  someNet().toString(text);
  enn_MlpNet net;
  net.fromString(text);
  ert_TmplArr<uint8> bytes;
  net.writeBytes(bytes, esm_IO_BINARY);
  const std::string binary = ebs_streamOf(someNet(), esm_IO_BINARY);
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), binary);
  EXPECT_EQ(bytes.allocatedSize(), bytes.size());
}

}  // namespace

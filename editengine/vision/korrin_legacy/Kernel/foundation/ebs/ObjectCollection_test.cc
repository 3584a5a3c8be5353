#include "foundation/ebs/ObjectCollection.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectStack.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/FileStreams.h"

namespace {

using testing::HasSubstr;

int32 intOf(const ebs_Object& objectA) { return dynamic_cast<const ebs_IntObj&>(objectA).valueE; }

// A folder of model files, and another one on the search path.
class ModelFiles : public testing::Test {
 protected:
  ModelFiles() {
    ebs_initLib();
    std::string name = testing::TempDir() + "models.XXXXXX";
    folderE = mkdtemp(name.data());
    std::filesystem::create_directory(folderE + "/shared");
    setenv("ZQT_PATH", ("/nowhere; " + folderE + "/missing " + folderE + "/shared").c_str(), 1);
  }
  ~ModelFiles() override {
    unsetenv("ZQT_PATH");
    std::filesystem::remove_all(folderE);
  }

  std::string file(const char* nameA, const std::string& textA) {
    const std::string path = folderE + "/" + nameA;
    std::ofstream(path) << textA;
    return path;
  }

  std::string folderE;
};

TEST_F(ModelFiles, ATreeOfFilesBecomesOneStream) {
  file("a.txt", "ebs_IntObj 1");
  file("shared/b.txt", "ebs_ObjectRef to ebs_FloatObj 2.5");
  file("shared/all.lst", "b.txt\r\nshared\\..\\b.txt\n");
  const std::string path = file("model.txt",
                                "ebs_ObjectList  # by hand\n"
                                "\"./a.txt\" \"b.txt\" NULL ebs_IntObj 4\n"
                                "ebs_ObjectFRef to \"all.lst\"\n"
                                "end_of_list");
  ebs_ObjectList list;
  list.readFile(path.c_str());
  ASSERT_EQ(list.size(), 5);
  EXPECT_THROW(list.object(2), ert_Error);
  const std::string text = ebs_streamOf(list, esm_IO_TEXT);
  EXPECT_EQ(
      text,
      "ebs_ObjectList \nebs_ObjectRef to ebs_IntObj 1 \nebs_ObjectRef to ebs_FloatObj 2.5 \nebs_ObjectRef to NULL "
      "\nebs_ObjectRef to ebs_IntObj 4 \nebs_ObjectRef to ebs_ObjectFList \nebs_ObjectFRef to \"b.txt\"\n"
      "ebs_ObjectFRef to \"shared/../b.txt\"\nend_of_list\n\nend_of_list\n");
  ebs_testStreams(list);
}

TEST_F(ModelFiles, FilesAreReadWhenTheyAreNeeded) {
  file("shared/a.txt", "ebs_IntObj 1");
  file("shared/b.txt", "ebs_IntObj 2");
  ebs_ObjectFList files;
  files.readFile(file("all.lst", "a.txt\nb.txt\nmissing.txt\n").c_str());
  ASSERT_EQ(files.size(), 3);
  EXPECT_EQ(intOf(files.object(1)), 2);
  EXPECT_EQ(intOf(*files.objectPtr(0)), 1);
  file("shared/a.txt", "ebs_IntObj 3");
  file("shared/b.txt", "ebs_IntObj 4");
  EXPECT_EQ(intOf(files.object(0)), 3);  // which objectPtr did not keep
  EXPECT_EQ(intOf(files.object(1)), 2);
  files.unload(1, false);
  EXPECT_EQ(intOf(files.object(1)), 4);
  EXPECT_FALSE(files[2].isAccessible());
  EXPECT_THAT(ert_messageOf([&] { files.object(2); }), HasSubstr("missing.txt"));
  files.remove(2);
  files.init();
  EXPECT_THAT(ebs_streamOf(files, esm_IO_TEXT), HasSubstr("ebs_ObjectFRef to ebs_IntObj 4"));

  ebs_ObjectList list;
  static_cast<ebs_Object&>(list) = files;
  EXPECT_EQ(intOf(list.object(1)), 4);
}

TEST_F(ModelFiles, AFileThatNamesItselfEndsInAnError) {
  ebs_ObjectRef ref;
  esm_InFStream loop(file("loop.txt", "\"./loop.txt\"").c_str(), esm_IO_DETECT);
  EXPECT_THAT(ert_messageOf([&] { ref.read(loop); }), HasSubstr("files in each other"));
  ebs_ObjectList list;
  EXPECT_THROW(list.readFile(file("shared/list.txt", "ebs_ObjectList load \"list.txt\"").c_str()), ert_Error);
  std::string nested;
  for (int32 i = 0; i < 100000; ++i) nested += "ebs_ObjectFRef to ";
  esm_InMemStream deep(nested.data(), nested.size(), esm_IO_TEXT);
  EXPECT_THAT(ert_messageOf([&] { ref.read(deep); }), HasSubstr("objects in each other"));
}

TEST_F(ModelFiles, OlderReferencesAreUnderstood) {
  file("a b.txt", "ebs_IntObj 1");
  for (const char* text : {"file = ./a b.txt\n", "data: ebs_IntObj 1", "ebs_IntObj 1"}) {
    esm_InFStream in(file("model.txt", text).c_str(), esm_IO_DETECT);
    ebs_ObjectFRef ref;
    ebs_readFileRefOld(in, ref);
    EXPECT_EQ(ref.object<ebs_IntObj>().valueE, 1) << text;
  }
}

TEST(ObjectRef, OwnsItsObject) {
  ebs_initLib();
  ebs_ObjectRef ref(ebs_IntObj(1));
  ebs_ObjectRef copy = ref, shared;
  shared.share(ref);
  ref.object<ebs_IntObj>().valueE = 2;
  EXPECT_EQ(copy.object<ebs_IntObj>().valueE, 1);
  EXPECT_EQ(shared.object<ebs_IntObj>().valueE, 2);
  EXPECT_TRUE(ref == shared);
  EXPECT_FALSE(ref == copy);
  EXPECT_FALSE(ref == ebs_ObjectRef());
  EXPECT_THAT(ert_messageOf([&] { ref.object<ebs_FloatObj>(); }),
              HasSubstr("ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA ): cannot cast 'ebs_IntObj&' to "
                        "'ebs_FloatObj&'"));
  EXPECT_THAT(ert_messageOf([&] { ebs_ObjectRef().object<ebs_FloatObj>(); }),
              HasSubstr("cidA = ebs_FloatObj no object is referenced"));
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom("ebs_ObjectArr size = 1 two words"); }),
              HasSubstr("Could not detect class ID.\nUnknown data format.\n...reading:\ntwo words"));
}

TEST(RefTo, HoldsObjectsOfItsClassAlone) {
  ebs_initLib();
  ebs_RefTo<ebs_ObjectCollection> ref;
  EXPECT_EQ(ert_messageOf([&] { ref->size(); }),
            "ert_Error ebs_RefTo: cidA = ebs_ObjectCollection no object is referenced");
  const auto read = [](auto& targetA, const std::string& textA) {
    esm_InMemStream in(textA.data(), textA.size(), esm_IO_TEXT);
    in >> targetA;
  };
  read(ref, "ebs_ObjectRef to ebs_ObjectArr size = 1 ebs_IntObj 7");  // of a derived class
  const ebs_RefTo copy = ref;
  ref->object(0) = ebs_IntObj(8);
  EXPECT_EQ(copy->object(0), ebs_IntObj(7));

  EXPECT_EQ(ert_messageOf([&] { read(ref, "ebs_ObjectRef to ebs_IntObj 7"); }),
            "ert_Error esm_InStream parse error in line 1:\nan object of class 'ebs_IntObj' stands in place of "
            "'ebs_ObjectCollection'\n");
  EXPECT_FALSE(ref);
  EXPECT_THROW(ref = ebs_IntObj(7), ert_Error);
  read(ref, "ebs_ObjectRef to NULL");
  EXPECT_FALSE(ref);

  ebs_ObjectArrOf<ebs_IntObj> arr;
  read(arr, "ebs_ObjectArr size = 2 ebs_IntObj 7 ebs_ObjectRef to NULL");
  EXPECT_EQ(arr[0].valueE, 7);
  EXPECT_EQ(arr.ptr(1), nullptr);
  EXPECT_THROW(arr[1], ert_Error);
  EXPECT_THROW(read(arr, "ebs_ObjectArr size = 1 ebs_FloatObj 7"), ert_Error);
  ebs_ObjectArr floats;
  floats.append(ebs_FloatObj(7));
  EXPECT_THROW(arr = floats, ert_Error);
  EXPECT_EQ(arr.size(), 2);  // refused, not changed
}

TEST(ObjectContainers, HoldClonesAtFixedAddresses) {
  ebs_ObjectArr arr;
  const ebs_Object& first = *arr.append(ebs_IntObj(0));
  for (int32 i = 1; i < 100; ++i) arr.append(ebs_IntObj(i));
  EXPECT_EQ(&first, &arr.object(0));
  EXPECT_EQ(arr.classIndex(ebs_IntObj::staticClassId(), 5), 5);
  EXPECT_EQ(arr.classIndex(ebs_FloatObj::staticClassId(), 0), 100);

  ebs_ObjectList list;
  list = static_cast<const ebs_Object&>(arr);
  dynamic_cast<ebs_IntObj&>(arr.object(7)).valueE = -1;
  EXPECT_EQ(intOf(list.object(7)), 7);
  EXPECT_EQ(list.index(list.object(7)), 7);
  EXPECT_FALSE(arr == list);

  ebs_ObjectArr copy = arr;
  EXPECT_TRUE(copy == arr);
  copy.size(99);
  EXPECT_FALSE(copy == arr);
  EXPECT_FALSE(arr == copy);
  copy.size(100);
  EXPECT_FALSE(copy.objectPtr(99));  // not what was there before
  copy.select(copy, {7, 7});
  EXPECT_EQ(&copy.object(0), &copy.object(1));
  copy.put(0, ebs_FloatObj(1));
  EXPECT_TRUE(copy.object(0).isKindOf(ebs_FloatObj::staticClassId()));
  EXPECT_THROW(copy.copy(list), ert_Error);
}

TEST(ObjectStack, LendsFittingObjects) {
  ebs_ObjectStack stack;
  EXPECT_THROW(stack.pop(), ert_Error);
  auto& first = stack.pop<ebs_IntObj>();
  auto& second = stack.pop<ebs_FloatObj>();
  for (int32 i = 0; i < 50; ++i) stack.push();
  stack.pop(52);
  EXPECT_EQ(stack.size(), 0);
  EXPECT_EQ(&stack.pop<ebs_FloatObj>(), &second);  // from the slot behind
  EXPECT_EQ(&stack.pop<ebs_IntObj>(), &first);
  EXPECT_THROW(stack.pop(3), ert_Error);
  ebs_testStreams(stack);
  stack.pop(2);
}

}  // namespace

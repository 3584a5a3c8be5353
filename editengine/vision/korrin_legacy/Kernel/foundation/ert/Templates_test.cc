#include "foundation/ert/ErrorTest.h"
#include "foundation/ert/TmplArr.h"
#include "foundation/ert/TmplList.h"
#include "foundation/ert/TmplPtr.h"

namespace {

TEST(TmplArr, KeepsItsBlockWhenItShrinksUnlessTheSizeIsExact) {
  ert_TmplArr<int32> arr(3);
  for (int32& value : arr) value = 7;
  const int32* const block = arr.data();
  arr.size(0);
  arr.size(3);
  EXPECT_EQ(arr.data(), block);
  EXPECT_EQ(arr[2], 7);

  arr.size(5, true);
  EXPECT_EQ(arr[2], 7);
  arr.exactSize(true);
  arr.size(2, true);
  EXPECT_EQ(arr.allocatedSize(), 2);
  EXPECT_EQ(arr[1], 7);
}

TEST(TmplArr, AppendsEmptyElementsToAReusedBlock) {
  ert_TmplArr<std::string> arr;
  for (const int32 allocated : {1, 2, 4, 4, 8}) {
    arr.append("old");
    EXPECT_EQ(arr.allocatedSize(), allocated);
  }
  arr.append(arr[0]);  // an element of the block that is given up
  EXPECT_EQ(arr[5], "old");
  arr.size(1);
  EXPECT_EQ(arr.append(), "");
}

TEST(TmplArr, RefusesWhatMemoryCannotHoldAndKeepsWhatItHas) {
  ert_TmplArr<int32> arr(2);
  arr[1] = 7;
  EXPECT_EQ(ert_messageOf([&] { arr.size(1 << 30, true); }),
            "ert_Error void ert_TmplArr<Type>::size( int32 sizeA ):\nFailed to allocate 1073741824 units of 4 bytes\n");
  EXPECT_EQ(arr.size(), 2);
  EXPECT_EQ(arr[1], 7);
}

TEST(TmplArr, LeavesReferredElementsToTheirOwner) {
  std::string owned[] = {"a", "b"};
  ert_TmplArr<std::string> arr;
  arr.refer(owned, 2);
  arr[0] = "c";
  arr.append("d");  // moves into a block of its own
  arr[1] = "e";
  EXPECT_EQ(owned[0], "c");
  EXPECT_EQ(owned[1], "b");
  EXPECT_EQ(arr[2], "d");
}

struct Counted : ert_RefCounter {
  explicit Counted(int32& aliveA) : aliveE(aliveA) { ++aliveE; }
  ~Counted() override { --aliveE; }
  int32& aliveE;
  ert_TmplPtr<Counted> nextE;
};

TEST(TmplPtr, DeletesWithTheLastReference) {
  int32 alive = 0;
  ert_TmplPtr<Counted> ptr = ert_make<Counted>(alive);
  EXPECT_EQ(ptr->refCount(), 1);
  ptr = ptr.ptr();
  EXPECT_EQ(ptr->refCount(), 1);
  ert_TmplPtr<ert_RefCounter> base = ptr;
  EXPECT_EQ(ptr->refCount(), 2);
  ptr->nextE = ert_make<Counted>(alive);
  base.release();
  ptr = ptr->nextE;  // the first object holds the last reference to the second
  EXPECT_EQ(alive, 1);
  ptr.release();
  EXPECT_EQ(alive, 0);
}

TEST(TmplList, ElementsKeepTheirAddresses) {
  ert_TmplList<std::string> list;
  std::string& b = list.append("b");
  list.insert(0, "a");
  for (int32 i = 0; i < 100; ++i) list.append("c");
  EXPECT_EQ(&list[1], &b);
  list.remove(0);
  list.remove(-1);
  list.remove(101);
  list.resize(2);
  EXPECT_EQ(&list[0], &b);
  const ert_TmplList<std::string> copy = list;
  b = "changed";
  EXPECT_EQ(copy[0], "b");
}

}  // namespace

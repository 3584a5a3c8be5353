#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <map>
#include <random>
#include <string>

#include "mobiletv/base/callbacks.h"
#include "mobiletv/base/ring_buffer.h"
#include "mobiletv/base/set.h"
#include "mobiletv/base/vector.h"

namespace {

// The height of the subtree; fails where a balance is wrong.
int checked_height(const TreeNode* node) {
  if (!node) return 0;
  const int left = checked_height(node->left), right = checked_height(node->right);
  EXPECT_EQ(node->balance, left - right);
  EXPECT_LE(abs(node->balance), 1);
  return 1 + std::max(left, right);
}

TEST(StringMapTest, StaysSortedAndBalanced) {
  std::mt19937 random(1);
  for (int size : {3, 40, 3000}) {
    StringMap map;
    std::map<std::u16string, int> expected;
    for (int i = 0; i < size; ++i) {
      const int key = random() % (2 * size);
      map[String() + key] = String() + i;
      expected[(String() + key).units()] = i;
    }
    checked_height(map.root());
    using Pairs = std::vector<std::pair<std::u16string, int>>;
    Pairs visited;
    map.for_each([&](Stringr key, Stringr value) { visited.emplace_back(key.units(), atoi_t(value.units())); });
    EXPECT_TRUE(visited == Pairs(expected.begin(), expected.end()));
    for (int key = 0; key < 2 * size; ++key) {
      const String* value = map.find(String() + key);
      const auto found = expected.find((String() + key).units());
      ASSERT_EQ(value ? atoi_t(value->units()) : -1, found == expected.end() ? -1 : found->second);
    }
  }
}

TEST(StringMapTest, TrimsValues) {
  StringMap map;
  map[u"title"_s] = u" News \t\r\n"_s;
  map[u"blank"_s] = u" "_s;
  SetBase::traverse_lnr(map.root(), metadata_trim_cb, nullptr);
  EXPECT_TRUE(map[u"title"_s] == u" News"_s);
  EXPECT_TRUE(map[u"blank"_s].empty());
}

TEST(HeapSortTest, SortsByAField) {
  struct Entry {
    int size;
    int64_t time;
    String name;
  };
  std::mt19937_64 random(1);
  Vector<Entry> entries;
  std::vector<int64_t> times;
  for (int i = 0; i < 1000; ++i) {
    times.push_back(static_cast<int64_t>(random()) >> random() % 64);
    entries.append({i, times.back(), String() + static_cast<int>(random() % 1000)});
  }
  heap_sort(entries.begin(), entries.count(), Callbacks<int64_t>::compare0, offsetof(Entry, time));
  std::sort(times.begin(), times.end());
  EXPECT_TRUE(std::equal(entries.begin(), entries.end(), times.begin(), times.end(),
                         [](const Entry& entry, int64_t time) { return entry.time == time; }));
  heap_sort(entries.begin(), entries.count(), Callbacks<String>::compare0, offsetof(Entry, name));
  EXPECT_TRUE(std::is_sorted(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
    return std::u16string(a.name.units()) < b.name.units();
  }));
}

TEST(VectorTest, InsertsAndRemoves) {
  Vector<String> vector;
  for (int i : {1, 3}) vector.append(String() + i);
  vector.insert(1, u"2"_s);
  vector.insert(0, u"0"_s);
  const Vector<String> copy = vector;
  vector.remove(1);
  const auto joined = [](const Vector<String>& strings) {
    String all;
    for (const String& string : strings) all.append(string);
    return std::string(all.utf8().get());
  };
  EXPECT_EQ(joined(vector), "023");
  EXPECT_EQ(joined(copy), "0123");
}

TEST(RingBufferTest, IsAQueueOfLimitedLength) {
  std::mt19937 random(1);
  RingBuffer ring;
  ring.reset(10);
  std::deque<uint8_t> expected;
  for (int i = 0; i < 10000; ++i) {
    uint8_t bytes[12];
    const int count = random() % 13;
    if (random() % 2) {
      const bool silence = random() % 8 == 0;
      for (uint8_t& byte : bytes) byte = silence ? 0 : random();
      const int fits = std::min<int>(count, 10 - expected.size());
      ASSERT_EQ(ring.put_bytes(silence ? nullptr : bytes, count), silence ? 0 : fits);
      expected.insert(expected.end(), bytes, bytes + fits);
    } else {
      const int taken = ring.get_bytes(bytes, count);
      ASSERT_EQ(taken, std::min<int>(count, expected.size()));
      ASSERT_TRUE(std::equal(bytes, bytes + taken, expected.begin()));
      expected.erase(expected.begin(), expected.begin() + taken);
    }
    if (ring.write_count() >= 10 && random() % 4 == 0) {
      const size_t length = random() % 11;
      while (expected.size() > length) expected.pop_front();
      while (expected.size() < length) expected.push_front(0);
      ring.set_fill(length);
    }
    ASSERT_EQ(ring.fill(), static_cast<int>(expected.size()));
  }
}

}  // namespace

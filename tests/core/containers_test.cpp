/*
 * Checks the insertion-ordered map and the block pool. The map is tested through direct edits and
 * through bytes that WireWriter produces and the map's Codec reads back. The pool is tested with
 * threads that allocate at the same time, while the main thread checks and frees their blocks
 * after joining them.
 */
#include "core/containers.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/codec.h"

namespace {

// Freed places are reused last in, first out: 20 was erased after 10, so key 200 lands at index 20
// and 300 at index 10. With no place left, 400 goes to the end. The closing loop erases 10 and 20
// a second time, which must change nothing.
TEST(Map, KeepsTheOrderOfInsertionAndReusesTheLastFreedPlace) {
  Map<int32_t, int32_t> map;
  for (int i = 0; i < 100; ++i) map[i] = i;
  map.erase(10);
  map.erase(20);
  map[200] = 1;
  map[300] = 2;
  map[400] = 3;
  std::vector<int32_t> keys;
  for (auto& [key, value] : map) keys.push_back(key);
  EXPECT_EQ(keys[20], 200);
  EXPECT_EQ(keys[10], 300);
  EXPECT_EQ(keys.back(), 400);
  EXPECT_EQ(map.at(99), 99);
  EXPECT_THROW(map.at(10), AccessError);
  for (int i = 0; i < 100; ++i) map.erase(i);
  EXPECT_EQ(map.size(), 3u);
  EXPECT_EQ(map.at(300), 2);
}

// A repeated key in the input must throw, both in a short map and in a long one. 37 and the prime
// 101 share no factor, so i * 37 % 101 gives distinct unsorted keys for i below 101.
TEST(Map, ComesFromTheWireInAnyOrderButWithoutTwins) {
  auto read = [](int32_t count, auto key) {
    WireWriter out;
    out.MapHeader(count);
    for (int32_t i = 0; i < count; ++i) {
      out.Int(key(i));
      out.Int(i);
    }
    Map<int32_t, int32_t> map;
    WireReader in(out.Written());
    Codec<Map<int32_t, int32_t>>::Read(in, map);
    return map;
  };
  for (int32_t count : {0, 5, 100}) {
    auto rising = read(count, [](int32_t i) { return i * 3; }),
         mixed = read(count, [](int32_t i) { return i * 37 % 101; });
    EXPECT_FALSE(rising.IsAbsent());
    for (int32_t i = 0; i < count; ++i) {
      EXPECT_EQ(rising.at(i * 3), i);
      EXPECT_EQ(mixed.at(i * 37 % 101), i);
    }
    // The rising keys are multiples of 3, so 1 is free and the insert must raise the count by one.
    EXPECT_FALSE(rising.contains(1));
    rising[1] = 7;
    EXPECT_EQ(rising.at(1), 7);
    EXPECT_EQ(rising.Count(), count + 1);
  }
  // Only the last key repeats: 4 % 4 and 99 % 99 both give 0, the first key.
  EXPECT_THROW(read(5, [](int32_t i) { return i % 4; }), AccessError);
  EXPECT_THROW(read(100, [](int32_t i) { return i % 99; }), AccessError);
}

TEST(Pool, GivesEachBlockToOneOwnerThoughOthersFreeIt) {
  using Blocks = std::vector<std::pair<uint8_t*, size_t>>;
  for (int round = 0; round < 20; ++round) {
    Blocks blocks[3];
    std::vector<std::thread> threads;
    for (uint8_t mark = 0; mark < 3; ++mark) {
      // Each thread fills its own vector, so no lock is needed; mark is copied because the loop
      // goes on changing it.
      threads.emplace_back([&own = blocks[mark], mark] {
        for (size_t size = 1; size < 1200; size += 3) {
          own.emplace_back(static_cast<uint8_t*>(Pool::Allocate(size)), size);
          std::fill_n(own.back().first, size, mark);
        }
      });
    }
    for (auto& thread : threads) thread.join();
    for (uint8_t mark = 0; mark < 3; ++mark) {
      for (auto& [block, size] : blocks[mark]) {
        // A block handed to two threads, or overlapping another, would hold a foreign mark, and
        // the count would fall short of its size.
        ASSERT_EQ(std::count(block, block + size, mark), size) << size;
        Pool::Free(block, size);
      }
    }
  }
}

}  // namespace

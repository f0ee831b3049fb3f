/*
 * Pins down how the core helpers behave at their edges: number conversion and division, sorting,
 * the two random sources, weighted choice, JSON, configs, a queue between threads, merging and
 * hashing. The cases build their objects on the spot, but RandomUtils and Settings::Instance()
 * work on state that outlives a statement or a scope. Helpers that report misuse in the log are
 * checked through a LogLines opened beforehand, the others by the value they return or the
 * exception they throw.
 */
#include <gtest/gtest.h>

#include <thread>

#include "core/common_utils.h"
#include "core/concurrent_queue.h"
#include "core/config_singleton.h"
#include "core/enctrypt_util.h"
#include "core/json_utils.h"
#include "core/math_utils.h"
#include "core/my_dict.h"
#include "core/random_utils.h"
#include "support/core.h"

namespace {

TEST(Numbers, AreDefinedForEveryValue) {
  // The fraction is cut off towards zero, so -1.99 gives -1 and not -2.
  EXPECT_EQ(ClampTo<int32_t>(-1.99f), -1);
  EXPECT_EQ(ClampTo<int32_t>(3e9f), INT32_MAX);
  EXPECT_EQ(ClampTo<int32_t>(-INFINITY), INT32_MIN);
  EXPECT_EQ(ClampTo<int32_t>(NAN), 0);
  EXPECT_EQ(ClampTo<int64_t>(1e30), INT64_MAX);
  EXPECT_EQ(ClampTo<uint8_t>(-5), 0);
  // 2^40 has no bits among its lower 32, so a plain cast would give 0 instead of the greatest
  // value.
  EXPECT_EQ(ClampTo<int32_t>(int64_t{1} << 40), INT32_MAX);
  EXPECT_EQ(Divide(-7, 2), -3);
  // The true quotient 2147483648 is one more than int32_t holds, and C++ leaves that division
  // undefined, so the result stops at INT32_MAX.
  EXPECT_EQ(Divide(INT32_MIN, -1), INT32_MAX);
  EXPECT_EQ(Remainder(-7, 2), -1);
  EXPECT_EQ(Remainder(INT32_MIN, -1), 0);
  EXPECT_THROW(Divide(1, 0), AccessError);
  EXPECT_THROW(Remainder(1, 0), AccessError);
}

TEST(Sort, KeepsEqualItemsInOrderAndSurvivesBadComparisons) {
  List<int32_t> items{31, 12, 33, 11, 32, 13};
  // Compares the tens alone: 12, 11 and 13 count as equal and have to stay in that order, as do
  // 31, 33 and 32.
  Sort(items, [](int a, int b) { return a / 10 < b / 10; });
  EXPECT_EQ(items, (List<int32_t>{12, 11, 13, 31, 33, 32}));
  for (int i = 0; i < 1000; ++i) items.push_back(i * 7919 % 1000);
  auto sum = [&] { return std::accumulate(items.begin(), items.end(), 0); };
  int before = sum();
  // Calling both a < b and b < a true breaks what std::sort demands, which may then run past the
  // ends. The sum is the check that items weren't lost or doubled; their order is left open.
  Sort(items, [](int, int) { return true; });
  Sort(items, [i = 0](int, int) mutable { return ++i % 3 == 0; });
  EXPECT_EQ(sum(), before);
  auto held = items;
  // The 501st comparison throws in the middle of the work, and the list must then read as it did
  // before the call.
  EXPECT_THROW(Sort(items, [i = 0](int, int) mutable { return ++i > 500 ? throw AccessError("gone") : true; }),
               AccessError);
  EXPECT_EQ(items, held);
}

TEST(SimpleRandom, GivesTheSameDrawsEverywhere) {
  // Seeds are first reduced modulo 1000000 with their sign kept. 234567 then leads to 245232756
  // after the mask, whose last six digits are the first draw, 232756.
  SimpleRandom random(1'234'567), negative(-1'234'567);
  std::vector<int32_t> draws, others;
  for (int i = 0; i < 3; ++i) {
    draws.push_back(random.Next());
    others.push_back(negative.Next());
  }
  // state = ((state * 1103515245 + 12345) & 0x3FFFFFFF) % 1000000, from 234567 and -234567
  EXPECT_EQ(draws, (std::vector<int32_t>{232756, 658525, 370130}));
  EXPECT_EQ(others, (std::vector<int32_t>{533758, 663263, 659884}));
  LogLines log;
  SimpleRandom a(5), b(5);
  EXPECT_EQ(a.Range(7, 7), 7);
  EXPECT_EQ(a.Range(1.f, 1.f), 1.f);
  EXPECT_EQ(a.Range(10, 20), 10 + b.Next() % 10);  // neither of the two has drawn
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"SimpleRandom.Range range error, min: 7, max: 7"});
}

TEST(RandomUtils, StaysInItsRangeWhateverThatIs) {
  LogLines log;
  for (int i = 0; i < 1000; ++i) {
    int draw = RandomUtils::Range(-2, 1);
    EXPECT_TRUE(draw >= -2 && draw < 1);
    float fraction = RandomUtils::Range(0.5f, 1.5f);
    EXPECT_TRUE(fraction >= 0.5f && fraction < 1.5f);
  }
  // The width of this range, 4294967295, doesn't fit into int32_t.
  RandomUtils::Range(INT32_MIN, INT32_MAX);
  EXPECT_TRUE(log.Errors().empty());
  // Ends in the wrong order give the start back and one logged error.
  EXPECT_EQ(RandomUtils::Range(3, 2), 3);
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"RandomUtils Range error, start:3 end:2 val:3"});
}

TEST(WeightRandomSelector, ChoosesByWeight) {
  RandomUtils::Seed(1);
  WeightRandomSelector selector({7, 8, 9}, List<int32_t>{1, 0, 3});
  std::map<int32_t, int> counts;
  for (int i = 0; i < 4000; ++i) ++counts[selector.SelectByWeight()];
  EXPECT_EQ(counts[8], 0);
  // Weight 1 of 4 in total means 1000 of 4000 draws; the standard deviation is about 27, so 150
  // leaves ample room.
  EXPECT_NEAR(counts[7], 1000, 150);
  EXPECT_EQ(selector.GetAvailableIdList(), (List<int32_t>{7, 9}));
  // When the weights add up to nothing the last id is taken; without ids the answer is -1.
  EXPECT_EQ(WeightRandomSelector({7, 8}, List<int32_t>{0, 0}).SelectByWeight(), 8);
  EXPECT_EQ(WeightRandomSelector().SelectByWeight(), -1);
  EXPECT_EQ(WeightRandomSelector().SelectIndexByWeight(), -1);
  EXPECT_THROW(WeightRandomSelector({7, 8}, List<int32_t>{1}), AccessError);
  EXPECT_EQ(*WeightRandomSelectorArray<Text>({"a", "b"}, List<int32_t>{0, 2}).SelectByWeight(), "b");
}

TEST(MathUtils, SmoothPercentRisesFromZeroToOne) {
  for (float smooth : {0.f, 0.3f, 1.f}) {
    EXPECT_EQ(MathUtils::SmoothPercent(-1, smooth), 0);
    EXPECT_NEAR(MathUtils::SmoothPercent(0.5f, smooth), 0.5f, 1e-6f);
    EXPECT_NEAR(MathUtils::SmoothPercent(2, smooth), 1, 1e-6f);
  }
  // At full smoothing the lower half follows 2x², here 2 * 0.0625, and the upper half mirrors it:
  // 1 - 2 * 0.01 = 0.98.
  EXPECT_NEAR(MathUtils::SmoothPercent(0.25f, 1), 0.125f, 1e-6f);
  EXPECT_NEAR(MathUtils::SmoothPercent(0.9f, 1), 0.98f, 1e-6f);
}

struct Settings : ConfigSingleton<Settings, Settings> {
  static constexpr auto GetPath = "settings.asset";
  List<Text> Names{Empty};
  // This default entry shows whether a reader replaced the map or left it as it was.
  Map<Text, int32_t> Counts{{"old", 1}};
  int32_t Size = 4;
  DESCRIBE(Settings, Names, Counts, Size)
};

TEST(JsonUtils, ReadsByDescriptionAndTheFastFormLeavesMaps) {
  // Names match without regard to case, "other" is skipped, and Size keeps its default because the
  // text lacks it.
  constexpr auto text = R"({"names": ["a"], "Counts": {"new": 2}, "other": {}})";
  auto settings = JsonUtils::FromJson<Settings>(text);
  EXPECT_EQ(settings.Names, (List<Text>{"a"}));
  EXPECT_EQ(settings.Counts, (Map<Text, int32_t>{{"new", 2}}));
  EXPECT_EQ(settings.Size, 4);
  EXPECT_EQ(JsonUtils::FromJsonFast<Settings>(text).Counts, (Map<Text, int32_t>{{"old", 1}}));
  EXPECT_EQ(JsonUtils::FromJsonFast<Text>("\"plain\""), "plain");
  for (auto bad : {"", "{", "[1]", "{\"Size\": \"much\"}"}) EXPECT_THROW(JsonUtils::FromJson<Settings>(bad), JsonError);
  EXPECT_THROW(Json::Parse(std::string(1'000'000, '[')), JsonError);  // and not the end of the stack
  auto any = JsonUtils::FromJson<Map<Text, Json>>(R"({"z": 1, "a": 1.5, "m": {"y": true}})");
  EXPECT_EQ(JsonUtils::ToJson(any), R"({"z":1,"a":1.5,"m":{"y":true}})");

  // A value without a key is dropped, while a repeated key or a key without a value throws.
  auto list = JsonUtils::FromJson<MyListDict>(R"({"List": [{"Keys": ["k"], "Values": ["v", "w"]}]})");
  EXPECT_EQ(list.ToList()[0], (Map<Text, Text>{{"k", "v"}}));
  EXPECT_THROW((MyDict{{"k", "k"}, {"v", "w"}}.ToDict()), AccessError);
  EXPECT_THROW((MyDict{{"k"}, {}}.ToDict()), AccessError);
}

TEST(ConfigSingleton, IsReadOnceItsAssetIsThere) {
  TextFiles files{};
  // A missing asset yields null but isn't remembered as a failure: the next call looks again. Once
  // read, the instance is kept even when the files are gone.
  EXPECT_FALSE(Settings::Instance());
  files["settings.asset"] = "{\"Size\": 5}";
  EXPECT_EQ(Settings::Instance()->Size, 5);
  files.clear();
  EXPECT_EQ(Settings::Instance()->Size, 5);
}

TEST(ConcurrentQueue, HandsOverInOrder) {
  ConcurrentQueue<int> queue;
  std::thread worker([&] {
    for (int i = 0; i < 1000; ++i) queue.Enqueue(i);
  });
  for (int expected = 0; expected < 1000;) {
    auto item = queue.TryDequeue();
    // An empty queue is no end here, since the worker may still be filling it.
    if (!item) continue;
    ASSERT_EQ(*item, expected);
    ++expected;
  }
  worker.join();
  EXPECT_FALSE(queue.TryDequeue());
}

TEST(CommonUtils, AddsAmountsAndStopsAtTheGreatest) {
  Map<int32_t, int32_t> amounts;
  CommonUtils::MergeIntDict(amounts, {{3, 1}, {1, INT32_MAX}});
  // Key 1 already stands at INT32_MAX, so adding 5 has to leave it there instead of wrapping to a
  // negative number.
  CommonUtils::MergeIntDict(amounts, {{1, 5}, {2, 4}});
  EXPECT_EQ(amounts, (Map<int32_t, int32_t>{{3, 1}, {1, INT32_MAX}, {2, 4}}));
}

TEST(EnctryptUtil, Md5IsWrittenInCapitals) {
  EXPECT_EQ(EnctryptUtil::Md5("abc"), "900150983CD24FB0D6963F7D28E17F72");
  EXPECT_EQ(EnctryptUtil::Md5("abc", "UTF-9"), "");
}

}  // namespace

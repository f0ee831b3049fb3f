/*
 * Writes small config tables into a map of files, starts the managers on them and checks their
 * answers about order, time limits, drops, stack quality, buying windows, item params and hero
 * levels. A test puts its tables in place first and runs Init after that. The managers answer
 * through static calls, so what an Init has loaded is shared state, and a test has to load what it
 * relies on.
 */
#include <gtest/gtest.h>

#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/time_limit_manager.h"
#include "core/time_manager.h"
#include "progression/config_const_manager.h"
#include "support/collection_table.h"
#include "support/core.h"

namespace {
using enum CollectionType;

// The unnamed namespace keeps this type apart from the CollectionTest of collection_fixture.h,
// which enters the lobby.
struct CollectionTest : testing::Test {
  TextFiles files{};
  TestClock device{DateTime::Of(2026, 1, 1)};
  LogLines logged;

  // A table has a row of types, a row of column names and then the data, so a line in timeLimits
  // must end with a newline. The time is set before both Init calls, and the time limits start
  // before the items.
  void Load(const std::vector<TestItem>& items, const std::string& timeLimits = "") {
    files["AssetBundles/Config/time_limit_config.csv"] =
        "string,int,string,string\ntype,id,enable_time,disable_time\n" + timeLimits;
    files["AssetBundles/Config/collection_config.csv"] = CollectionTable(items);
    At(DateTime::Of(2026, 1, 1));
    TimeLimitManager::Init();
    CollectionManager::Init();
  }
  static void At(DateTime now) { TimeManager::HandleServerTime(now.TotalMilliseconds(), /*forceReset=*/true); }
  // A space follows each id: 1 and 3 give "1 3 ", and an empty list gives an empty text.
  static std::string Ids(const Collections& infos) {
    std::string ids;
    for (auto& info : infos) ids += std::to_string(info->Id) + ' ';
    return ids;
  }
};

TEST_F(CollectionTest, ListsAreInTheOrderOfQualityAndPrice) {
  Load({{30101, "Character", "White", false, 0, R"({"Money": 100})"},
        {101, "Character", "White", false, 0, R"({"Money": 200})"},
        {102, "Character", "Blue"},
        {103, "Character", "White", false, 0, R"({"Money": 300000})"},
        {104, "Character", "White", false, 0, R"({"Diamond": 5, "Money": 20})"}});
  // Neither quality nor price decides alone: among the white ones 101 at 200 comes before 30101 at
  // 100, yet 103 at 300000 comes even after the blue 102.
  EXPECT_EQ(Ids(CollectionManager::GetCollectionsByType(Character)), "104 101 30101 102 103 ");
  EXPECT_EQ(CollectionManager::GetCollectionInfo(104)->PreferBuyItemType(), PlayerItemType::Diamond);
  // 102 is given no price here, and Money is the answer then.
  EXPECT_EQ(CollectionManager::GetCollectionInfo(102)->PreferBuyItemType(), PlayerItemType::Money);
  EXPECT_EQ(ConfigConstManager::GetInt("CHARACTER_COUNT"), 5);
  EXPECT_TRUE(CollectionManager::GetCollectionsByType(Spray).empty());
}

TEST_F(CollectionTest, ItemsComeAndGoWithTime) {
  // Item 2 has only a start and item 3 only an end. The row for 9 names no loaded item, and the
  // row of type Other must not hide item 1, though it has the same id.
  Load({{1, "Spray"}, {2, "Spray"}, {3, "Spray"}},
       "Collection,2,2026-02-01 10:00:00,\nCollection,3,,2026-03-01\nCollection,9,,\nOther,1,2027-01-01,\n");
  struct {
    DateTime now;
    std::string_view there;
  } cases[] = {{DateTime::Of(2018, 1, 1), "1 3 "},
               {DateTime::Of(2026, 2, 1, 9, 59, 59), "1 3 "},
               {DateTime::Of(2026, 2, 1, 10), "1 2 3 "},
               {DateTime::Of(2026, 3, 1), "1 2 "},
               {DateTime::Of(2060, 1, 1), "1 2 "}};
  // The start counts as inside and the end as outside: 2 is there at 10:00:00 but not a second
  // before, and 3 is gone at the first moment of 1 March. The first case also goes back in time,
  // from 2026 to 2018.
  for (auto& c : cases) {
    At(c.now);
    EXPECT_EQ(Ids(CollectionManager::GetCollectionsByType(Spray)), c.there) << c.now.ToString();
  }
  // Time limits shorten the lists, but a lookup by id still finds what has ended.
  EXPECT_TRUE(CollectionManager::GetCollectionInfo(3));
}

TEST_F(CollectionTest, WhatDropsIsFoundByQualityAndType) {
  Load({{1, "Emotion", "White", false, 0, "{}", "", true},
        {2, "Emotion"},
        {3, "Spray", "Gold", false, 0, "{}", "", true},
        {22, "Title"},
        {21, "Title"}});
  auto ids = [](CollectionQuality quality, CollectionType type) {
    return Ids(CollectionManager::GetQualityTypedCollections(quality, type));
  };
  // Only 1 and 3 are marked as dropping, so 2 stays out although it is an Emotion too. None as
  // quality or type leaves that side open.
  EXPECT_EQ(ids(CollectionQuality::White, Emotion), "1 ");
  EXPECT_EQ(ids(CollectionQuality::White, None), "1 ");
  EXPECT_EQ(ids(CollectionQuality::None, None), "1 3 ");
  EXPECT_EQ(ids(CollectionQuality::Gold, Emotion), "");
  EXPECT_EQ(std::pair(CollectionManager::MinTitleId, CollectionManager::MaxTitleId), std::pair(21, 22));
  EXPECT_EQ(CollectionManager::GetTotalCollectionNumber(), 2);
}

TEST_F(CollectionTest, LargeStacksLookBetter) {
  Load({{1, "SkillBook", "Blue", true, 0, "{}", "[10,50]"}});
  auto& book = *CollectionManager::GetCollectionInfo(1);
  // A count that reaches a threshold gains one step of quality: with [10,50], 9 stays Blue, 10 to
  // 49 are Purple and 50 is Gold.
  for (auto [count, quality] : {std::pair(9, CollectionQuality::Blue),
                                {10, CollectionQuality::Purple},
                                {49, CollectionQuality::Purple},
                                {50, CollectionQuality::Gold}})
    EXPECT_EQ(book.GetCountQuality(count), quality) << count;
}

TEST_F(CollectionTest, TheWindowForBuying) {
  Load({{1, "Spray"}, {2, "Spray"}});
  files["AssetBundles/Config/collection_limit.csv"] =
      "int,bool,string,string\nid,show_while_get,buy_start_time,buy_end_time\n1,true,,2026-05-01 10:00:00\n";
  CollectionLimitManager::Init();
  auto end = DateTime::Of(2026, 5, 1, 10);
  auto& limited = *CollectionManager::GetCollectionInfo(1);
  // The end of the window still belongs to it, unlike disable_time above, at which an item is
  // already gone.
  EXPECT_TRUE(CollectionLimitManager::CanBuy(limited, end));
  EXPECT_FALSE(CollectionLimitManager::CanBuy(limited, end.AddMilliseconds(1)));
  // An item without a row in the table has no window, so it can be bought at a later time too.
  EXPECT_TRUE(CollectionLimitManager::CanBuy(*CollectionManager::GetCollectionInfo(2), end.AddDays(9)));
  EXPECT_TRUE(CollectionLimitManager::OnlyShowWhileGet(1));
  EXPECT_FALSE(CollectionLimitManager::OnlyShowWhileGet(2));
}

TEST_F(CollectionTest, ParamsAsText) {
  RegisterAllRecords();
  auto choice = New<SelectableItemParam>();
  choice->IdCountDict = {{5, 2}};
  CollectionParamDict params = {{CollectionParamType::ExpireTime, New<CollectionParamExpireTime>()},
                                {CollectionParamType::SelectableItem, choice}};
  Text text = SerializeCollectionParamDict(params);
  auto read = DeserializeCollectionParamDict(text);
  EXPECT_EQ(read.Count(), 2);
  EXPECT_EQ(SerializeCollectionParamDict(read), text);
  // Empty and absent are one thing here: an empty dict is written as an absent text, and "{}" is
  // read as an absent dict.
  EXPECT_TRUE(SerializeCollectionParamDict({}).IsAbsent());
  EXPECT_TRUE(DeserializeCollectionParamDict("{}").IsAbsent());
  // A bad entry is logged and skipped, in the order of the text, and the rest would still be read.
  // The three fail differently: no entry for the name, an entry without a function, and a value
  // that is no object. Text that is no object as a whole throws instead.
  EXPECT_EQ(DeserializeCollectionParamDict(R"({"Count": {}, "CollectionParam": {}, "ExpireTime": 5})").Count(), 0);
  EXPECT_EQ(logged.Errors(),
            (std::vector<std::string>{"DeserializeCollectionParamDict, !sDeserializeMethod.TryGetValue(Count, ...)",
                                      "DeserializeCollectionParamDict, fun == null, key: CollectionParam",
                                      "DeserializeCollectionParamDict, jObj == null, key: ExpireTime"}));
  EXPECT_ANY_THROW(DeserializeCollectionParamDict("[1]"));
}

TEST_F(CollectionTest, HeroLevels) {
  std::string table = "int,int,int,string,string,string\nclass_id,level,exp,props,skill_ids,skill_props\n";
  // Level n needs n * 50, so 1499 is level 29 (1450) and 1500 would be 30. There is no row for
  // level 1; it is what is left below 100, and for a class without rows.
  for (int level = 2; level <= 30; ++level) table += fmt::format("100,{},{},{{}},[],{{}}\n", level, level * 50);
  files["AssetBundles/Config/hero_level.csv"] = table;
  HeroLevelManager::Init();
  for (auto [exp, level] : {std::pair(99, 1), {100, 2}, {1499, 29}, {999'999, 30}})
    EXPECT_EQ(HeroLevelManager::CalcLevel(100, exp), level) << exp;
  EXPECT_EQ(HeroLevelManager::CalcLevel(7, 999'999), 1);
}
}  // namespace

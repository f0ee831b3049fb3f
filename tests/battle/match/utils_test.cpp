/*
 * Checks the wording of the time left until an expiry, and the copying of a map into two parallel
 * lists and back.
 */
#include "battle/match/utils.h"

#include <gtest/gtest.h>

#include "core/language_manager.h"
#include "support/core.h"

namespace {

TEST(Utils, TellsTheTimeLeftInItsLargestUnit) {
  TextFiles files{{"text_launch.csv",
                   "string,string\nkey,zh_CN\n"
                   "Item.ExpireDay,{0}d\nItem.ExpireHour,{0}h\nItem.ExpireSoon,soon\nItem.Expired,gone\n"}};
  LanguageManager::LaunchInit();
  DateTime now = DateTime::Of(2031, 1, 1);
  // One millisecond short of two days gives one day: units are cut off, not rounded up.
  EXPECT_EQ(Utils::ExpireTimeToString(now.AddDays(2).AddMilliseconds(-1), now), "1d");
  EXPECT_EQ(Utils::ExpireTimeToString(now.AddMilliseconds(7'200'000), now), "2h");
  EXPECT_EQ(Utils::ExpireTimeToString(now.AddMilliseconds(59'999), now), "soon");
  EXPECT_EQ(Utils::ExpireTimeToString(now, now), "gone");
}

TEST(Utils, TurnMapsIntoTwoListsAndBack) {
  Map<int32_t, Text> names{{3, "c"}, {1, "a"}, {2, Text()}};
  List<int32_t> keys;
  List<Text> values;
  Utils::FillListByMapSort(names, keys, values);
  // Key 2 has an empty text, so it is left out of both lists, which stay in step.
  EXPECT_EQ(keys, (List<int32_t>{1, 3}));
  EXPECT_EQ(values, (List<Text>{"a", "c"}));
  // 8 has an empty text and 9 none at all, and the old entries go.
  Utils::FillMapByList({7, 8, 9}, {"x", Text()}, names);
  EXPECT_EQ(names, (Map<int32_t, Text>{{7, "x"}}));
}

}  // namespace

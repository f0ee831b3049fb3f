/*
 * Checks how CSV text becomes typed rows in a table, or untyped rows read by column. TextFiles
 * supplies the files by name and LogLines collects the errors. A bad row is logged and left out
 * while loading goes on, but a missing file or column makes the whole load throw.
 */
#include "core/table.h"

#include <gtest/gtest.h>

#include "core/codec.h"
#include "core/resouce_utils.h"
#include "support/core.h"

namespace {

ENUM(Level, Normal, Nightmare, Hell)
ENUM(Currency, Money = 1, Diamond = 5)

struct Item {
  int32_t Id = 0;
  Text Name;
  DESCRIBE(Item, Id, Name)
};
// An empty cell in an optional column keeps the member's default, while an empty price is an
// error. Column names are the member names in lower case with underscores, except for gm.
// HasEndTime isn't in the described list, so no column fills it.
struct Product : Item {
  Level MinLevel = Level::Hell;
  Map<Currency, int32_t> Price;
  List<int32_t> Days;
  float Scale = 2;
  bool OnlyForGM = false;
  DateTime EndTime;
  bool HasEndTime = false;
  DESCRIBE_DERIVED(Product, Item, MinLevel, Price, Days, Scale, OnlyForGM, EndTime)
  OPTIONAL_COLUMNS(Days, Scale, EndTime)
  COLUMN_NAMES(OnlyForGM = gm)
};

constexpr auto kHead =
    "\"#\"\"a remark\"\r\n"
    "int,string,string,string,string,float,bool,string\r\n"
    "id,name,min_level,price,days,scale,gm,end_time\r\n";

// Two of the four lines become rows. The one starting with # is a remark, and its open quote does
// no harm; the one with an empty key is skipped. A quote in the middle of an unquoted cell is
// plain text, as in 5" pipe.
TEST(Table, ReadsTypedRowsInTheirOrder) {
  TextFiles files{{"shop.csv", std::string(kHead) +
                                   "7,\"a \"\"big\"\" one, really\",Nightmare,\"{\"\"Diamond\"\":3,\"\"Money\"\":1}\","
                                   "\"[1,2]\",0.5,true,2031-02-03 04:05:06\r\n"
                                   "# 8,\"out of stock\r\n"
                                   ",no key,Hell,{},,,false\r\n"
                                   "3,5\" pipe,2,{},,,FALSE,\r\n"}};
  Table<int32_t, Product> table;
  // The callback sees the row together with its cells, so it can tell an empty end_time from a
  // filled one.
  table.Load("shop.csv", "id", [](Product& row, const CsvRow& cells) { row.HasEndTime = cells.Has("end_time"); });
  ASSERT_EQ(table.size(), 2u);
  auto& [key, first] = *table.begin();
  EXPECT_EQ(key, 7);
  EXPECT_EQ(first.Id, 7);
  EXPECT_EQ(first.Name, "a \"big\" one, really");
  EXPECT_EQ(first.MinLevel, Level::Nightmare);
  // The map keeps the order of the cell, so Diamond comes first although its value is higher than
  // Money's.
  EXPECT_EQ(first.Price.begin()->first, Currency::Diamond);
  EXPECT_EQ(first.Days, (List<int32_t>{1, 2}));
  EXPECT_EQ(first.Scale, 0.5f);
  EXPECT_TRUE(first.OnlyForGM);
  EXPECT_EQ(first.EndTime, DateTime::Of(2031, 2, 3, 4, 5, 6));
  auto second = table.Find(3);
  EXPECT_EQ(second->Name, "5\" pipe");
  // The cell holds the number 2, which is accepted for an enum as well as the name.
  EXPECT_EQ(second->MinLevel, Level::Hell);
  EXPECT_TRUE(second->Days.IsAbsent());
  EXPECT_EQ(second->Scale, 2);
  EXPECT_FALSE(second->HasEndTime);
  EXPECT_FALSE(table.Find(8));
  EXPECT_THROW(table.Find(8)->Name, AccessError);
}

TEST(Table, ABadRowIsLoggedWithItsPlaceAndLeftOut) {
  TextFiles files{{"shop.csv", std::string(kHead) + "1,good,Hell,{},,,true\n"
                                                    "2,no such level,hell,{},,,true\n"
                                                    "3,not closed,Hell,\"{},,,true\n"
                                                    "4,no price,Hell,,,,true\n"
                                                    "5,text for a number,Hell,{},,much,true\n"
                                                    "1,the key again,Hell,{},,,true\n"
                                                    "6,an unquoted comma,Hell,{},[1,2],1,true,,extra\n"
                                                    "7,good,Hell,{},,,true\n"}};
  LogLines log;
  Table<int32_t, Product> table;
  table.Load("shop.csv", "id");
  EXPECT_EQ(table.size(), 2u);
  EXPECT_TRUE(table.contains(7));
  EXPECT_EQ(log.Errors(), (std::vector<std::string>{
                              "shop.csv:6: a quote isn't closed",
                              "shop.csv:10: more cells than columns",
                              "shop.csv:5: min_level: the name of a value expected, not \"hell\"",
                              "shop.csv:7: price: the cell is missing",
                              "shop.csv:8: scale: a number expected, not \"much\"",
                              "shop.csv:9: id: is there already",
                          }));
}

// Even a table that replaces repeated keys must not lose rows to a failed load. short.csv has the
// same id 1 but lacks columns, and empty.csv has no header at all.
TEST(Table, KeepsItsRowsWhenAFileIsMissingOrLacksAColumn) {
  TextFiles files{{"shop.csv", std::string(kHead) + "1,good,Hell,{},,,true\n"},
                  {"short.csv", "int,string\nid,name\n1,x\n"},
                  {"empty.csv", "# nothing yet\n"}};
  Table<int32_t, Product, OnRepeatedKey::Replaces> table;
  table.Load("shop.csv", "id");
  EXPECT_THROW(table.Load("other.csv", "id"), CsvError);
  EXPECT_THROW(table.Load("short.csv", "id"), CsvError);
  EXPECT_THROW(table.Load("empty.csv", "id"), CsvError);
  EXPECT_EQ(table.size(), 1u);
}

// An unsupported column type is logged once and loading goes on. The cell "now" counts as filled,
// yet reads as an absent Text.
TEST(Csv, RowsWithoutATypeAreReadByColumn) {
  TextFiles files{{"levels.csv", "int,int,string,date\nlevel,Hp,note,start\n2,50,,now\n1,40,x,\n"}};
  LogLines log;
  auto rows = CsvUtils::OpenCSV<int32_t>("levels.csv", "level");
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"Unsupported csv type: date"});
  EXPECT_EQ(rows.begin()->first, 2);
  auto& row = rows.at(2);
  EXPECT_EQ(row.FilledColumns(), (std::vector<std::string_view>{"level", "Hp", "start"}));
  EXPECT_EQ(row.At<int32_t>("Hp"), 50);
  EXPECT_TRUE(row.At<Text>("start").IsAbsent());
  // An empty cell gives the default from Get but makes At throw. Asking an int column for Text
  // throws in both, so the default doesn't hide a wrong type.
  EXPECT_EQ(row.Get<Text>("note", "none"), "none");
  EXPECT_THROW(row.At<Text>("note"), CsvError);
  EXPECT_THROW(row.Get<Text>("Hp"), CsvError);
}

}  // namespace

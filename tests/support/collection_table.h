/*
 * Writes a table as CSV text: a line of types, a line of names, then a row for each item. Both
 * head lines and the row format list the same 22 columns in the same order, so a new column goes
 * into all three.
 */
#pragma once
#include <fmt/format.h>

#include <string>
#include <vector>

// A collection table of what a test tells about its items.
struct TestItem {
  int id;
  std::string type, quality = "White";
  bool overlap = false;
  int character = 0;
  std::string price = "{}", countQuality = "";
  bool drop = false;
};
inline std::string CollectionTable(const std::vector<TestItem>& items) {
  std::string table =
      "int,string,string,string,int,string,string,int,int,string,bool,int,string,bool,int,int,int,bool,bool,bool,bool,"
      "bool\n"
      "id,name,reward_type,quality,character_id,count_quality,price,agio,agio_price,agio_item_type,can_sell,sell_price,"
      "sell_item_type,can_drop,drop_level,drop_weight,drop_weight_group,can_buy,can_repeat,show_in_bag,can_give,"
      "can_overlap\n";
  // Price and count quality may hold JSON, whose commas would split the row: {"a":1} becomes
  // "{""a"":1}". Other texts go in as they are and must have no commas.
  auto quoted = [](std::string_view text) {
    std::string field;
    for (char c : text) {
      if (c == '"') field += '"';  // A quote within a field is written twice.
      field += c;
    }
    return '"' + field + '"';
  };
  for (auto& item : items) {
    table += fmt::format("{0},item_{0},{1},{2},{3},{4},{5},0,0,Money,false,0,Money,{6},1,1,0,true,true,true,true,{7}\n",
                         item.id, item.type, item.quality, item.character, quoted(item.countQuality),
                         quoted(item.price), item.drop, item.overlap);
  }
  return table;
}

#pragma once
// Maps as scene tools write them into JSON: a list of keys and a list of values.

#include "core/codec.h"

struct MyDict {
  List<Text> Keys, Values;
  DESCRIBE(MyDict, Keys, Values)

  Map<Text, Text> ToDict() const {  // throws for a key that comes twice, and when there are too few values
    Map<Text, Text> dict{Empty};
    for (size_t i = 0; i < Keys.size(); ++i) dict.Add(Keys[i], Values[i]);
    return dict;
  }
};

struct MyListDict {
  ::List<MyDict> List;
  DESCRIBE(MyListDict, List)

  ::List<Map<Text, Text>> ToList() const {
    ::List<Map<Text, Text>> list{Empty};
    for (auto& dict : List) list.push_back(dict.ToDict());
    return list;
  }
};

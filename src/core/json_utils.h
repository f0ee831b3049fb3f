#pragma once
// Values from and to JSON texts, by the description of their class. Only sources that read or write
// texts include this.

#include <string_view>

#include "core/codec.h"

struct JsonUtils {
  // A T, or a Ref to one for a RECORD class. Members that the text leaves out are as the constructor sets
  // them. A text that is no JSON or doesn't fit throws.
  template <class T>
  static auto FromJson(std::string_view text) {
    std::conditional_t<std::is_base_of_v<GSerializable, T>, Ref<T>, T> value{};
    Codec<decltype(value)>::FromJson(Json::Parse(text), value);
    return value;
  }
  // The same, but maps are left as the constructor sets them, and a Text is what stands between its quotes.
  template <class T>
  static auto FromJsonFast(std::string_view text) {
    if constexpr (std::is_same_v<T, Text>) {
      if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
      return Text(text);
    } else {
      SkipMapsInJson skipMaps;
      return FromJson<T>(text);
    }
  }
  template <class T>
  static Text ToJson(const T& value) {
    return Codec<T>::ToJson(value).ToString();
  }
};

// Maps with keys of any text, as scene tools write them.
struct MyDict {
  List<Text> Keys, Values;
  DESCRIBE(MyDict, Keys, Values)

  Map<Text, Text> ToDict() const {  // a repeated key or too few values throw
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

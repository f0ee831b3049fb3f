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
  // The same, but maps are left as the constructor sets them, as the caller builds them from lists afterwards. A Text
  // is what stands between its quotes.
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

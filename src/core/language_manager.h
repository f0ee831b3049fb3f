#pragma once
// Shown texts by key, in the language of the stored setting "language". Main thread.

#include <string_view>

#include "core/csv.h"
#include "core/enum_names.h"
#include "core/format.h"

struct LanguageManager {
  static constexpr std::string_view LANGUAGE = "language", DEFAULT_LANGUAGE = "zh_CN";

  static void LaunchInit();  // loads the few texts that come with the app
  static void Init();        // loads all texts; when that fails, those from before remain

  // Gives the key itself when it has no text in this language. That is logged as an error once all texts are loaded.
  static Text GetText(std::string_view key);
  // For what may be a key, or else is to be shown as it is.
  static Text TextOrItself(std::string_view key);
  static bool HasText(std::string_view key);
  // The text with {0}, {1} … filled in.
  template <class... A>
    requires(sizeof...(A) > 0)
  static Text GetText(std::string_view key, const A&... values) {
    return Format(GetText(key), values...);
  }
  static List<Text> FindTextByKey(std::string_view part);  // all keys that contain `part`
  // The text of "TypeName.ValueName".
  template <class E>
  static Text GetEnumName(E value) {
    return GetText(std::string(EnumTypeName<E>()) + '.' + std::string(NameOf(value)));
  }

  // The text of an error code, whose key is the name of its constant. A code without one has the text of the first
  // constant.
  static Text GetErrText(int32_t code);
  static Text GetErrTextParam(int32_t code, const List<Text>& values);
  static Text GetErrorCode(int32_t code);  // the constant's name, "" without one

  static inline Map<Text, CsvRow> Dict;          // the texts by key, in the order of loading
  static inline Map<Text, CsvRow> LanguageDict;  // what is known of each language; "desc" is its shown name

  // The list of the error codes' constants; set at start, since they belong to the protocol.
  static inline std::string_view ErrorCodes;
};

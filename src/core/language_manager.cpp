#include "core/language_manager.h"

#include "core/config_steps.h"
#include "core/key_value_store.h"
#include "core/resouce_utils.h"

CONFIG_STEP(LanguageManager)

namespace {

Map<Text, CsvRow> ReadLaunchTexts() {
  constexpr auto file = "text_launch.csv";
  return CsvUtils::ByKey<Text>(CsvUtils::Parse(ResouceUtils::LoadAppFile(file), file), "key");
}

bool sHasAllTexts = false;
Set<Text> sReportedKeys;  // the keys that were logged

std::string_view TextInLanguage(std::string_view key) {
  auto* row = LanguageManager::Dict.Find(key);
  if (!row) return {};
  // Each language has a column of its name.
  return row->CellText(KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE));
}

}  // namespace

void LanguageManager::LaunchInit() {
  Dict = ReadLaunchTexts();
  sHasAllTexts = false;  // The downloaded ones come with Init.
}

void LanguageManager::Init() {
  auto texts = ReadLaunchTexts();
  // Where both tables have a key, the downloaded text counts.
  for (auto& [key, row] : CsvUtils::OpenCSV<Text>("AssetBundles/Config/text.csv", "key")) texts[key] = row;
  Dict = std::move(texts);
  sHasAllTexts = true;
  // This comes last: when it fails, the new texts can be shown all the same.
  LanguageDict = CsvUtils::OpenCSV<Text>("AssetBundles/Config/language_list.csv", "language");
}

Text LanguageManager::GetText(std::string_view key) {
  auto text = TextInLanguage(key);
  if (!text.empty()) return Text(text);
  // Before Init has read all texts, it is no fault when one is missing.
  if (!key.empty() && sHasAllTexts && !sReportedKeys.contains(key)) {
    sReportedKeys.Add(Text(key));
    LogUtils::Error("no text for {}", key);
  }
  return Text(key);
}

Text LanguageManager::TextOrItself(std::string_view key) { return HasText(key) ? GetText(key) : Text(key); }
bool LanguageManager::HasText(std::string_view key) { return !TextInLanguage(key).empty(); }

List<Text> LanguageManager::FindTextByKey(std::string_view part) {
  List<Text> found{Empty};
  for (auto& [key, row] : Dict)
    if (key.find(part) != key.npos) found.push_back(key);
  return found;
}

Text LanguageManager::GetErrorCode(int32_t code) { return Text(EnumNames::Of(ErrorCodes).Name(code)); }

Text LanguageManager::GetErrText(int32_t code) {
  Text name = GetErrorCode(code);
  // A code without a name has the text of the first constant, which stands for any unexpected error.
  return GetText(name.empty() ? EnumNames::Of(ErrorCodes).Entries().at(0).first : name);
}

Text LanguageManager::GetErrTextParam(int32_t code, const List<Text>& values) {
  if (GetErrorCode(code).empty()) return GetErrText(code);
  return FormatList(GetErrText(code), std::vector<FormatValue>(values.begin(), values.end()));
}

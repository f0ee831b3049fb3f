#include <fmt/ranges.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "device/credential_store.h"
#include "engine/app.h"
#include "engine/files.h"

// Those in which the texts of the launch are written.
static std::vector<std::string> LaunchLanguages() {
  constexpr std::string_view file = "text_launch.csv";
  auto rows = CsvUtils::Parse(Files::Read(Files::AppFolder() + '/' + std::string(file)), file);
  auto columns = rows[0].AllColumns();
  return {columns.begin() + 1, columns.end()};  // the first one holds the keys
}

static void ChooseLanguage(const std::string& wanted) {
  auto languages = LaunchLanguages();
  auto known = [&](std::string_view language) { return std::ranges::find(languages, language) != languages.end(); };
  if (!wanted.empty() && !known(wanted))
    throw AccessError(fmt::format("--language {}: the languages are {}", wanted, fmt::join(languages, ", ")));
  const char* defaultLanguage = std::getenv("ARENA_FIRST_LANGUAGE");  // counts as long as none is stored
  if (!wanted.empty())
    KeyValueStore::SetText(LanguageManager::LANGUAGE, wanted);
  else if (defaultLanguage && known(defaultLanguage) && !known(KeyValueStore::GetText(LanguageManager::LANGUAGE)))
    KeyValueStore::SetText(LanguageManager::LANGUAGE, defaultLanguage);
}

int main(int count, char** words) try {
  auto options = App::Options::Read(count, words);
  if (options.help) {
    std::puts(App::Options::kUsage);
    return 0;
  }
  ChooseLanguage(options.language);
  CredentialStore::UseDesktopKeyring();
  return App::Run(options);
} catch (const std::exception& error) {
  LogUtils::Error(error);
  return 1;
}

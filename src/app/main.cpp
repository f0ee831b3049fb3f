#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "device/credential_store.h"
#include "engine/app.h"
#include "engine/files.h"

// The languages that can be chosen: those in which the texts of the launch screen are written.
static std::vector<std::string> LaunchLanguages() {
  constexpr std::string_view file = "text_launch.csv";
  auto path = Files::AppFolder() + '/' + std::string(file);
  Text content = Files::Read(path);
  if (content.IsAbsent()) throw AccessError("the game's content is missing: there is no " + path);
  auto rows = CsvUtils::Parse(content, file);
  auto columns = rows[0].AllColumns();
  return {columns.begin() + 1, columns.end()};  // the first one holds the keys
}

// `wanted` is the language that the command line names, or empty. It is stored, so it also counts in later runs.
static void ChooseLanguage(const std::string& wanted) {
  auto languages = LaunchLanguages();
  auto known = [&](std::string_view language) { return std::ranges::find(languages, language) != languages.end(); };
  if (!wanted.empty() && !known(wanted))
    throw AccessError(fmt::format("--language {}: the languages are {}", wanted, fmt::join(languages, ", ")));
  // `play` sets it to the system's language. It counts as long as none is stored.
  const char* defaultLanguage = std::getenv("ARENA_FIRST_LANGUAGE");
  if (!wanted.empty())
    KeyValueStore::SetText(LanguageManager::LANGUAGE, wanted);
  else if (defaultLanguage && known(defaultLanguage) && !known(KeyValueStore::GetText(LanguageManager::LANGUAGE)))
    KeyValueStore::SetText(LanguageManager::LANGUAGE, defaultLanguage);
}

// Freed memory goes back to the system soon. By default the library would raise the first two limits each time when a
// large block is freed, and give each thread memory of its own.
static void LimitHeldMemory() {
  mallopt(M_MMAP_THRESHOLD, 128 << 10);  // Blocks of 128 KB and more go back as soon as they are freed.
  mallopt(M_TRIM_THRESHOLD, 8 << 20);    // The heap shrinks as soon as 8 MB at its end are free.
  mallopt(M_ARENA_MAX, 2);               // All threads share two areas of memory.
}

int main(int count, char** words) try {
  LimitHeldMemory();
  auto options = App::Options::Read(count, words);
  if (options.help) {
    std::fputs(Files::Read(Files::AppFolder() + "/options.txt").c_str(), stdout);
    return 0;
  }
  LogUtils::WriteToFile(Files::DataFolder() + "/log.txt");
  LogCrashes();
  ChooseLanguage(options.language);
  CredentialStore::UseDesktopKeyring();
  return App::Run(options);
} catch (const std::exception& error) {
  LogUtils::Error(error);
  return 1;
}

#include <cstdio>
#include <cstdlib>

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "device/credential_store.h"
#include "engine/app.h"

static void ChooseLanguage(const std::string& wanted) {
  const char* first = std::getenv("ARENA_FIRST_LANGUAGE");  // counts as long as none is stored
  if (!wanted.empty())
    KeyValueStore::SetText(LanguageManager::LANGUAGE, wanted);
  else if (first && !KeyValueStore::Has(LanguageManager::LANGUAGE))
    KeyValueStore::SetText(LanguageManager::LANGUAGE, first);
}

int main(int count, char** words) try {
  auto options = App::Options::Read(count, words);
  if (options.help) return std::puts(App::Options::kUsage), 0;
  ChooseLanguage(options.language);
  CredentialStore::UseDesktop();
  return App::Run(options);
} catch (const std::exception& error) {
  LogUtils::Error(error);
  return 1;
}

/*
 * Keeps settings in one map in memory that is shared by the whole process and backed by a JSON
 * file. Each call makes a LockedStore, which holds the mutex until it is destroyed; the first one
 * reads the file unless Open has already named another. Getters and setters touch just the map,
 * and a change sets a flag. Save writes the whole map, and does so only while that flag is set.
 */
#include "core/key_value_store.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <mutex>

#include "core/json.h"
#include "core/log.h"
#include "core/numbers.h"
#include "core/write_file.h"

namespace fs = std::filesystem;

namespace {

struct Store {
  std::recursive_mutex mutex;  // a listener of the log may read settings, too
  fs::path file;
  Map<Text, Json> values;
  bool open = false, changed = false;

  void Read() {
    values.clear();
    // This is set before reading, because the error logged below may reach a listener that reads a
    // setting: it passes the recursive mutex again and must not start a second Read.
    open = true;
    changed = false;
    std::error_code ignored;
    if (!fs::exists(file, ignored)) return;  // Nothing has been saved yet, or the store has no file.
    std::ifstream in(file, std::ios::binary);
    try {
      if (!in) throw JsonError(file.string() + " can't be read");
      if (fs::is_directory(file, ignored)) throw JsonError(file.string() + " is a folder");
      std::string text(std::istreambuf_iterator<char>(in), {});
      // The whole text is parsed before the first value is stored, so a malformed one leaves the
      // map empty. If a key comes twice, the later value stays.
      Json held = Json::Parse(text, file.string());
      for (auto& [key, value] : held.AsObject()) values[key] = std::move(value);
    } catch (const JsonError& error) {
      // The broken file may still be of use to somebody. It gets another name, so that the next save doesn't replace
      // it.
      LogUtils::Error(error);
      fs::rename(file, fs::path(file) += ".broken", ignored);
    }
  }
};

// The store, for one thread at a time.
class LockedStore {
 public:
  LockedStore() : myStore(Get()), myLock(myStore.mutex) {
    if (myStore.open) return;  // The first use reads the file.
    myStore.file = UserDataFolder() / "settings.json";
    myStore.Read();
  }
  explicit LockedStore(fs::path file) : myStore(Get()), myLock(myStore.mutex) {
    myStore.file = std::move(file);
    myStore.Read();
  }
  Store* operator->() const { return &myStore; }

  const Json* Find(std::string_view key) const { return myStore.values.Find(key); }
  void Put(std::string_view key, Json value) const {
    auto& held = myStore.values[Text(key)];
    // An equal value causes no later write. The kind counts too: a stored integer 1 differs from
    // the fraction 1.0 and is replaced.
    if (held == value) return;
    held = std::move(value);
    myStore.changed = true;
  }

 private:
  static Store& Get() {
    // It is never deleted, so settings can still be used while static objects are destroyed at
    // exit.
    static auto* store = new Store;
    return *store;
  }
  Store& myStore;
  // Declared after myStore, as members are initialized in this order and the lock needs the
  // store's mutex.
  std::lock_guard<std::recursive_mutex> myLock;
};

}  // namespace

fs::path UserDataFolder() {
  const char* data = std::getenv("XDG_DATA_HOME");
  if (data && *data) return fs::path(data) / "arena";
  const char* home = std::getenv("HOME");
  return fs::path(home && *home ? home : ".") / ".local/share/arena";
}

void KeyValueStore::Open(fs::path file) { LockedStore store(std::move(file)); }  // That reads it.

bool KeyValueStore::Has(std::string_view key) { return LockedStore().Find(key) != nullptr; }

int32_t KeyValueStore::GetInt(std::string_view key, int32_t fallback) {
  LockedStore store;
  // The pointer leads into the map, so it may be used only while `store` holds the lock.
  auto* value = store.Find(key);
  // A stored 3000000000 gives 2147483647; a stored 2.5 is no integer and gives the fallback.
  return value && value->IsInteger() ? ClampTo<int32_t>(value->AsInteger()) : fallback;
}

float KeyValueStore::GetFloat(std::string_view key, float fallback) {
  LockedStore store;
  auto* value = store.Find(key);
  return value && value->IsNumber() ? static_cast<float>(value->AsNumber()) : fallback;
}

Text KeyValueStore::GetText(std::string_view key, std::string_view fallback) {
  LockedStore store;
  auto* value = store.Find(key);
  return value && value->IsString() ? Text(value->AsString()) : Text(fallback);
}

void KeyValueStore::SetInt(std::string_view key, int32_t value) { LockedStore().Put(key, value); }
void KeyValueStore::SetFloat(std::string_view key, float value) { LockedStore().Put(key, static_cast<double>(value)); }
void KeyValueStore::SetText(std::string_view key, std::string_view value) { LockedStore().Put(key, value); }

void KeyValueStore::Delete(std::string_view key) {
  LockedStore store;
  bool wasThere = store->values.erase(key);
  // With |=, deleting an absent key keeps the mark of earlier unsaved changes.
  store->changed |= wasThere;
}

bool KeyValueStore::Save() {
  LockedStore store;
  auto& file = store->file;
  if (!store->changed || file.empty()) return true;
  std::error_code error;
  fs::create_directories(file.parent_path(), error);  // If it fails, writing fails, too.
  Json settings(Json::Object(store->values.begin(), store->values.end()));
  store->changed = !WriteFile(file, settings.ToString(/*indented=*/true) + '\n', PowerLoss::MustBeSurvived);
  return !store->changed;
}

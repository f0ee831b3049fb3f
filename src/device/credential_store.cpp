#include "device/credential_store.h"

#include <libsecret/secret.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <future>
#include <string>
#include <thread>

#include "core/key_value_store.h"
#include "core/log.h"

namespace {

std::atomic<bool> sUsesKeyring = false;
Map<Text, std::shared_future<Text>> sSecrets;  // what this run reads from the keyring or brings to it, by key

const SecretSchema kSchema = {
    .name = "arena.Login", .flags = SECRET_SCHEMA_NONE, .attributes = {{"key", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

// The whole desktop has one keyring. A client with another data folder than the usual one adds that folder to the names
// of its secrets, so that it has logins of its own.
std::string NameInKeyring(std::string_view key) {
  const char* home = std::getenv("HOME");
  auto folder = UserDataFolder();
  bool isUsual = home && folder == std::filesystem::path(home) / ".local/share/arena";
  return isUsual ? std::string(key) : std::string(key) + " " + std::filesystem::absolute(folder).string();
}

// Runs a step that calls the service, once all earlier steps are done. It may last until the player has typed the
// keyring's password, or until a service that doesn't answer is given up. So it has a thread of its own.
std::shared_future<Text> RunInOrder(std::function<Text()> step) {
  static struct LastStep {
    std::shared_future<Text> step;
    // The program ends. If the player has just logged out, an open keyring needs a moment to forget his login.
    ~LastStep() {
      if (step.valid()) step.wait_for(std::chrono::seconds(1));
    }
  } last;
  std::packaged_task<Text()> task([before = last.step, step = std::move(step)]() mutable {
    if (before.valid()) before.wait();
    before = {};  // Otherwise each step would keep all earlier ones in memory.
    return step();
  });
  last.step = task.get_future();
  std::thread(std::move(task)).detach();
  return last.step;
}

// Runs one call of the service. When it fails, the result is null or false, and the service isn't asked again in this
// run.
template <class F>
auto CallKeyring(F call) {
  GError* error = nullptr;
  decltype(call(&error)) result{};
  if (sUsesKeyring) result = call(&error);
  if (error) {
    LogUtils::Info("the secret service can't be used: {}", error->message);
    g_error_free(error);
    sUsesKeyring = false;
  }
  return result;
}

// False if the player would first be asked for the keyring's password.
bool IsOpen() {
  SecretService* service =
      CallKeyring([](GError** error) { return secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, error); });
  SecretCollection* keyring = CallKeyring([&](GError** error) {
    return secret_collection_for_alias_sync(service, SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, nullptr, error);
  });
  bool isOpen = keyring && !secret_collection_get_locked(keyring);
  g_clear_object(&keyring);
  g_clear_object(&service);
  return isOpen;
}

Text Lookup(std::string_view key) {
  auto name = NameInKeyring(key);
  SecretSchema schema = kSchema;
  schema.flags = SECRET_SCHEMA_DONT_MATCH_NAME;  // GNOME's keyring doesn't know that name while it is locked.
  char* found = CallKeyring([&](GError** error) {
    return secret_password_lookup_sync(&schema, nullptr, error, "key", name.c_str(), nullptr);
  });
  Text secret(found ? found : "");
  secret_password_free(found);
  return secret;
}

bool Store(std::string_view key, const std::string& secret) {
  auto name = NameInKeyring(key);
  return CallKeyring([&](GError** error) {
    return secret_password_store_sync(&kSchema, SECRET_COLLECTION_DEFAULT, ("Arena: " + name).c_str(), secret.c_str(),
                                      nullptr, error, "key", name.c_str(), nullptr);
  });
}

}  // namespace

// The desktop's keyring is reached over the session's D-Bus. Where there is none, secrets stay in the settings.
void CredentialStore::UseDesktopKeyring() {
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  sUsesKeyring = std::getenv("DBUS_SESSION_BUS_ADDRESS") ||
                 (folder && std::filesystem::exists(std::filesystem::path(folder) / "bus"));
}

Text CredentialStore::Get(std::string_view key) {
  Text held = KeyValueStore::GetText(key);
  if (!sUsesKeyring) return held;
  auto& secret = sSecrets[Text(key)];
  if (!held.empty()) {
    if (!secret.valid()) Set(key, held);  // So far only the settings have it. An open keyring takes it now.
    return held;
  }
  if (!secret.valid()) secret = RunInOrder([key = Text(key)] { return Lookup(key); });
  constexpr std::chrono::milliseconds kPatience(200);  // An open keyring answers much sooner.
  bool isRead = secret.wait_for(kPatience) == std::future_status::ready;
  return isRead ? secret.get() : Text();
}

bool CredentialStore::IsBeingRead(std::string_view key) {
  auto* secret = sSecrets.Find(key);
  return secret && secret->wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

// The settings hold the secret until the keyring has taken it. Where they held one before, the player may have refused
// to open the keyring, and isn't asked again at each login.
void CredentialStore::Set(std::string_view key, std::string_view secret) {
  bool mayAsk = !KeyValueStore::Has(key);
  KeyValueStore::SetText(key, secret);
  if (!sUsesKeyring) {
    KeyValueStore::Save();
    return;
  }
  sSecrets[Text(key)] = RunInOrder([mayAsk, key = Text(key), secret = Text(secret)] {
    bool isStored = (mayAsk || IsOpen()) && Store(key, secret);
    bool isLatest = KeyValueStore::GetText(key) == secret;
    if (isStored && isLatest) KeyValueStore::Delete(key);
    KeyValueStore::Save();
    return secret;
  });
}

void CredentialStore::SetIfProtected(std::string_view key, std::string_view secret) {
  if (!sUsesKeyring) return;
  sSecrets[Text(key)] = RunInOrder([key = Text(key), secret = Text(secret)] {
    Store(key, secret);
    return secret;
  });
}

void CredentialStore::Delete(std::string_view key) {
  KeyValueStore::Delete(key);
  KeyValueStore::Save();
  if (!sUsesKeyring) return;
  sSecrets[Text(key)] = RunInOrder([key = Text(key)] {
    CallKeyring([&](GError** error) {
      return secret_password_clear_sync(&kSchema, nullptr, error, "key", NameInKeyring(key).c_str(), nullptr);
    });
    return Text();
  });
}

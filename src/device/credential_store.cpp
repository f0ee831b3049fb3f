#include "device/credential_store.h"

#include <libsecret/secret.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "core/key_value_store.h"
#include "core/log.h"

namespace {

bool sUsesKeyring = false;

const SecretSchema kSchema = {
    .name = "arena.Login", .flags = SECRET_SCHEMA_NONE, .attributes = {{"key", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

// The keyring is one for the whole desktop. So that clients with data folders of their own don't share their logins,
// all but the usual folder stand in the name of what they keep.
std::string NameInKeyring(std::string_view key) {
  const char* home = std::getenv("HOME");
  auto folder = UserDataFolder();
  bool isUsual = home && folder == std::filesystem::path(home) / ".local/share/arena";
  return isUsual ? std::string(key) : std::string(key) + " " + std::filesystem::absolute(folder).string();
}

// Runs one call of the service. When it fails, the result is null or false, and the service isn't asked again in this
// run.
template <class F>
auto CallKeyring(F call) {
  GError* error = nullptr;
  auto result = call(&error);
  if (error) {
    LogUtils::Info("the secret service can't be used: {}", error->message);
    g_error_free(error);
    sUsesKeyring = false;
  }
  return result;
}

Text Lookup(std::string_view key) {
  auto name = NameInKeyring(key);
  char* found = CallKeyring([&](GError** error) {
    return secret_password_lookup_sync(&kSchema, nullptr, error, "key", name.c_str(), nullptr);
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

void PutInSettings(std::string_view key, std::string_view secret) {
  KeyValueStore::SetText(key, secret);
  KeyValueStore::Save();
}

void RemoveFromSettings(std::string_view key) {
  if (!KeyValueStore::Has(key)) return;
  KeyValueStore::Delete(key);
  KeyValueStore::Save();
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
  if (held.empty()) return Lookup(key);
  // So far it was kept in the settings. From now on the keyring has it, if that works.
  if (Store(key, held)) RemoveFromSettings(key);
  return held;
}

void CredentialStore::Set(std::string_view key, std::string_view secret) {
  if (sUsesKeyring && Store(key, std::string(secret)))
    RemoveFromSettings(key);
  else
    PutInSettings(key, secret);
}

void CredentialStore::SetIfProtected(std::string_view key, std::string_view secret) {
  if (sUsesKeyring) Store(key, std::string(secret));
}

void CredentialStore::Delete(std::string_view key) {
  RemoveFromSettings(key);
  if (sUsesKeyring) {
    CallKeyring([&](GError** error) {
      return secret_password_clear_sync(&kSchema, nullptr, error, "key", NameInKeyring(key).c_str(), nullptr);
    });
  }
}

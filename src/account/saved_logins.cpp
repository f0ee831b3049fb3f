#include "account/saved_logins.h"

#include <algorithm>

#include "core/key_value_store.h"
#include "core/string_util.h"
#include "device/credential_store.h"
#include "engine/app.h"
#include "net/net_hooks.h"

static constexpr std::string_view kSeparator = "###";

static const bool sStarts = App::OnStart(App::Services, [] {
  NetHooks::SaveCookie = [](const Text& id, const Text& type, const Text& cookie) {
    Cookie::SetLastLoginType(type);
    Cookie::SaveCookie(id, type, cookie);
  };
  NetHooks::ClearCookie = Cookie::ClearCookie;
  NetHooks::ClearAllCookie = Cookie::ClearAllCookie;
});

// New logins go by the publisher's account, and have the name of its channel as their type.
bool LoginType::IsNewLoginType(std::string_view loginType) {
  return loginType != FAST && loginType != WEIXIN && loginType != PHONE && loginType != EDITOR_TEST && loginType != QQ;
}

bool LoginType::ContainsNewLoginType(const List<Text>& typeList) {
  return std::any_of(typeList.begin(), typeList.end(), IsNewLoginType);
}

void Cookie::SaveCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& loginCookie) {
  CredentialStore::Set(thirdpartyType, thirdpartyId + std::string(kSeparator) + loginCookie);
}

void Cookie::SetLastLoginType(const Text& type) {
  KeyValueStore::SetText(LAST_LOGIN_TYPE, type);
  KeyValueStore::Save();
}

bool Cookie::LoadLastLoginCookie(Text& thirdpartyType, Text& thirdpartyId, Text& cookie) {
  thirdpartyType = thirdpartyId = cookie = Absent;
  Text last = KeyValueStore::GetText(LAST_LOGIN_TYPE);
  if (last.empty()) return false;
  thirdpartyType = last;
  return LoadCookie(last, thirdpartyId, cookie);
}

bool Cookie::LoadCookie(const Text& thirdpartyType, Text& thirdpartyId, Text& cookie) {
  thirdpartyId = cookie = Absent;
  auto parts = StringUtil::ExplodeString(CredentialStore::Get(thirdpartyType), kSeparator);
  parts.erase(std::remove(parts.begin(), parts.end(), Text()), parts.end());
  if (parts.size() != 2) return false;  // Nothing is saved, or one half of it is empty.
  thirdpartyId = parts[0];
  cookie = parts[1];
  return true;
}

void Cookie::ClearCookie(const Text& thirdpartyType) { CredentialStore::Delete(thirdpartyType); }

// A login with the publisher's account isn't listed here and stays stored. But without LAST_LOGIN_TYPE nobody reads it.
void Cookie::ClearAllCookie() {
  for (auto type : {LoginType::PHONE, LoginType::WEIXIN, LoginType::FAST, LoginType::QQ}) CredentialStore::Delete(type);
  KeyValueStore::Delete(LAST_LOGIN_TYPE);
  KeyValueStore::Save();
}

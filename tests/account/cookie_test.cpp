/*
 * Checks how a stored login is split into id and cookie, what clearing leaves behind and which
 * login types count as new.
 */
#include <gtest/gtest.h>

#include "account/saved_logins.h"
#include "device/credential_store.h"
#include "support/core.h"

TEST(Cookie, OnlyWholeLoginsAreLoaded) {
  struct Case {
    const char* stored;
    const char *id, *cookie;  // none: no login
  };
  for (auto& [stored, id, cookie] :
       {Case{"7###secret", "7", "secret"}, Case{"7######secret", "7", "secret"}, Case{"7", nullptr, nullptr},
        Case{"###secret", nullptr, nullptr}, Case{"7###", nullptr, nullptr}, Case{"7###a###b", nullptr, nullptr}}) {
    // Writes the raw string past SaveCookie, so that malformed ones get in too. Empty parts don't
    // count: "7######secret" still has two parts, "7###" has one and "7###a###b" has three.
    CredentialStore::Set("phone", stored);
    Text loadedId, loadedCookie;
    EXPECT_EQ(Cookie::LoadCookie("phone", loadedId, loadedCookie), id != nullptr) << stored;
    EXPECT_EQ(loadedId, id ? id : "");
    EXPECT_EQ(loadedCookie, cookie ? cookie : "");
  }
}

TEST(Cookie, ClearedLoginsLeaveNothingForTheNextStart) {
  for (auto* type : {"phone", "210009"}) Cookie::SaveCookie("7", type, "secret");
  Cookie::SetLastLoginType("phone");
  Text type, id, cookie;
  Cookie::ClearCookie("phone");
  EXPECT_FALSE(Cookie::LoadLastLoginCookie(type, id, cookie));
  // The last type is still told after its cookie is gone; it takes ClearAllCookie to make it
  // absent.
  EXPECT_EQ(type, "phone");
  Cookie::ClearAllCookie();
  EXPECT_FALSE(Cookie::LoadLastLoginCookie(type, id, cookie));
  EXPECT_TRUE(type.IsAbsent());
  // This login outlives ClearAllCookie, but without a last type it must be asked for by name.
  EXPECT_TRUE(Cookie::LoadCookie("210009", id, cookie));
}

TEST(LoginType, AllButTheFixedOnesAreThePublishers) {
  for (auto* type : {"fast", "weixin", "phone", "editor_test", "qq"}) EXPECT_FALSE(LoginType::IsNewLoginType(type));
  // Case matters, so "Phone" isn't the fixed "phone".
  for (auto* type : {"Phone", "", "210009"}) EXPECT_TRUE(LoginType::IsNewLoginType(type));
  EXPECT_FALSE(LoginType::ContainsNewLoginType({"fast", "qq"}));
  EXPECT_TRUE(LoginType::ContainsNewLoginType({"fast", "210009"}));
}

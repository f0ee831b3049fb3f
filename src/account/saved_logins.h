#pragma once
#include "core/containers.h"

// How an account is logged in to. Any other text is the channel of a login through the publisher.
struct LoginType {
  static constexpr std::string_view FAST = "fast", WEIXIN = "weixin", PHONE = "phone", EDITOR_TEST = "editor_test",
                                    QQ = "qq";
  static bool IsNewLoginType(std::string_view loginType);  // through the publisher
  static bool ContainsNewLoginType(const List<Text>& typeList);
};

// The logins that can be repeated without asking the player, one of each type.
struct Cookie {
  static constexpr std::string_view LAST_LOGIN_TYPE = "lastLoginType";

  static void SaveCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& loginCookie);
  static void SetLastLoginType(const Text& type);
  // False when there is none; `thirdpartyType` is then still the last type, if there was one.
  static bool LoadLastLoginCookie(Text& thirdpartyType, Text& thirdpartyId, Text& cookie);
  static bool LoadCookie(const Text& thirdpartyType, Text& thirdpartyId, Text& cookie);
  static void ClearCookie(const Text& thirdpartyType);
  static void ClearAllCookie();
};

#pragma once
#include "core/containers.h"

// The ways to log in to an account. Any other text is the channel of a login through the publisher.
struct LoginType {
  static constexpr std::string_view FAST = "fast", WEIXIN = "weixin", PHONE = "phone", EDITOR_TEST = "editor_test",
                                    QQ = "qq";
  static bool IsNewLoginType(std::string_view loginType);  // whether it is a login through the publisher
  static bool ContainsNewLoginType(const List<Text>& typeList);
};

// The logins that can be repeated without asking the player, one of each type.
struct Cookie {
  static constexpr std::string_view LAST_LOGIN_TYPE = "lastLoginType";

  static void SaveCookie(const Text& thirdpartyId, const Text& thirdpartyType, const Text& loginCookie);
  static void SetLastLoginType(const Text& type);
  // Fills its parameters with the saved login that was used last. If there is none, returns false; `thirdpartyType`
  // then still names the type of the last login, if there was any.
  static bool LoadLastLoginCookie(Text& thirdpartyType, Text& thirdpartyId, Text& cookie);
  // The same for one type. Returns false, with absent results, if this device has kept no login of it.
  static bool LoadCookie(const Text& thirdpartyType, Text& thirdpartyId, Text& cookie);
  static void ClearCookie(const Text& thirdpartyType);
  static void ClearAllCookie();
};

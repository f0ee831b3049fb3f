#pragma once
#include <string_view>

#include "core/containers.h"

// Secrets that the device keeps for the player, as the cookies of his logins: in the desktop's secret
// service, and where there is none among the settings, a file that only its owner can read.
struct CredentialStore {
  static Text Get(std::string_view key);  // "" when there is none, or as long as it is being read
  // True after a Get that the service hasn't answered yet, as while the desktop asks the player for the keyring's
  // password.
  static bool IsBeingRead(std::string_view key);
  static void Set(std::string_view key, std::string_view secret);
  static void SetIfProtected(std::string_view key, std::string_view secret);  // never among the settings
  static void Delete(std::string_view key);

  // From now on the desktop's service is used, if there is one. What the settings still hold moves there when it is
  // next asked for, if the keyring is open. The program itself calls this; tests leave the user's keyring alone.
  static void UseDesktopKeyring();
};

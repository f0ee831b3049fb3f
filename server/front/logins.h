#pragma once
// Who may log in as whom. It outlasts the server's runs; of each secret it keeps only a digest.
//
// An account is known by identities: a phone, a device, somebody's account elsewhere. Who has shown one gets a cookie,
// which opens the account again without it.

#include "core/containers.h"
#include "core/describe.h"

class Json;

int32_t DrawSecretNumber();  // a number that nobody can guess, never 0

struct Logins {
  int32_t LastId = 0;                        // ids never come again
  Map<Text, int32_t> Players = Empty;        // by the digest of an identity
  Map<Text, Text> Passwords = Empty;         // of phones, by the same
  Map<int32_t, List<Text>> Cookies = Empty;  // of each player, the newest last
  DESCRIBE(Logins, LastId, Players, Passwords, Cookies)

  Text staffPassword = "staff";

  // These give the player, and refuse who has no right to be let in.
  int32_t LogIn(const Json& credentials);  // the first time makes an account, and its phone's password
  int32_t LogInByCookie(const Text& cookie) const;
  int32_t LogInAsStaff(int32_t playerId, const Text& password) const;  // into anybody's account

  Text NewCookie(int32_t playerId);
  int32_t HolderOf(const Json& credentials) const;               // 0: nobody
  void BindIdentity(int32_t playerId, const Json& credentials);  // whoever had them
  void Register(const Text& phone, const Text& password);
  Text CreateCode(const Text& phone);  // there is nobody to carry it, so the server's log tells it
  void ResetPassword(const Text& phone, const Text& password, const Text& code);
  // Clients send only a digest of what was typed.
  bool IsStaffPassword(const Text& password) const;

  void LoadOldFormat(Map<Text, int32_t> players);  // all that was kept in earlier days

 private:
  struct Code {
    Text digits;
    int triesLeft = 5;
  };
  int32_t NewId();
  void CheckOrSetPassword(const Text& identity, const Json& credentials);
  Map<Text, Code> myCodes = Empty;  // by phone
};

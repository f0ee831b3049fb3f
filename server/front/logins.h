#pragma once
// Who may log in as whom. It outlasts the server's runs; of each secret of a player it keeps only a digest.
//
// An account is known by identities: a phone, a device, somebody's account elsewhere. Who has logged in with one gets a
// cookie, which opens the account again without it.

#include "server/front/saved_map.h"

class Json;

int32_t DrawSecretNumber();  // a number that nobody can guess, never 0
std::string DrawSecret();    // a text that nobody can guess, of 32 digits

// Tells when something has happened too often lately.
class RateLimit {
 public:
  RateLimit(size_t most, int64_t period) : myMost(most), myPeriod(period) {}  // so many times in so many ms
  bool IsReached();
  void Count();

 private:
  size_t myMost;
  int64_t myPeriod;
  List<int64_t> myTimes = Empty;  // in milliseconds
};

// Wrong guesses at a password or a code.
struct WrongGuesses : RateLimit {
  WrongGuesses();
};

struct Logins {
  int32_t LastId = 0;                             // the highest id that a player got; none comes again
  static constexpr int32_t kEnded = 0;            // in Players: a new password has taken the identity off its account
  SavedMap<Text, int32_t> Players = Empty;        // player ids by the digest of an identity
  SavedMap<Text, Text> Passwords = Empty;         // the phones' passwords, by the digest of the same identity
  SavedMap<int32_t, List<Text>> Cookies = Empty;  // digests of each player's cookies, the newest last
  // Drawn anew with each start of the server, and never saved. It is too long to be guessed, so wrong guesses needn't
  // be counted. Nobody can keep the staff out by them.
  static constexpr size_t kStaffPasswordLength = 12;
  Text StaffPassword = DrawSecret().substr(0, kStaffPasswordLength);
  [[no_unique_address]] GapMark Gap;  // the place in which earlier versions saved the staff's password
  // By player: the digests of the identities that were linked to his account, the newest last. The one by which it
  // began isn't among them.
  SavedMap<int32_t, List<Text>> Linked = Empty;
  DESCRIBE(Logins, LastId, Players, Passwords, Cookies, Gap, Linked)

  // ---- These give the player's id, and refuse who has no right to be let in.

  // An identity that is new makes an account. The first password that comes with a phone becomes the phone's.
  int32_t LogIn(const Json& credentials);
  int32_t LogInByCookie(const Text& cookie) const;
  int32_t LogInAsStaff(int32_t playerId, const Text& password);  // into anybody's account

  // ---- The others refuse, too, what may not be.

  // Refuses a phone that nobody has registered. Else a slip in his number would give a player a new account.
  void RequireRegistered(const Json& credentials) const;
  // `savedAt` names the device and the kind of login, as a device saves one cookie for each kind. Its last one is void
  // then. Empty if that isn't known.
  Text NewCookie(int32_t playerId, const Text& savedAt = {});
  int32_t HolderOf(const Json& credentials) const;  // the player whose identity this is; 0 when it is nobody's
  // Gives this identity to the player, and takes it from whoever had it.
  void BindIdentity(int32_t playerId, const Json& credentials);
  void Register(const Text& phone, const Text& password);

  // Makes the code with which a phone gets another password. Empty when the last one is younger than 30 seconds.
  Text CreateCode(const Text& phone);
  // Whoever knew the old password can't come in again: cookies end, and what was linked later than the phone. Returns
  // the id of the player who logs in by the phone; 0 when nobody has done so yet.
  int32_t ResetPassword(const Text& phone, const Text& password, const Text& code);

  void SetStaffPassword(const Text& password);  // Throws when it is shorter than a drawn one.
  // `password` is the digest that clients send of what was typed.
  bool IsStaffPassword(const Text& password) const;

 private:
  struct PhoneCode {
    Text digits;
    int64_t sendTime = 0;         // in milliseconds
    WrongGuesses wrongGuesses{};  // also about earlier codes
  };
  int32_t NewId();
  bool IsKnown(const Text& identity) const;
  void LimitNewcomers(const Text& identity);
  void EndIdentity(const Text& identity);
  void EndLinkedAfter(const Text& identity, int32_t playerId);
  Text OwnerOf(const Text& identity) const;
  void SetFirstPassword(const Text& identity, const Text& password);
  void SetPassword(const Text& identity, const Text& password);
  void CheckOrSetPassword(const Text& identity, const Json& credentials);
  bool IsPassword(const Text& identity, const Text& password);
  Map<Text, PhoneCode> myCodes = Empty;              // by phone
  Map<Text, WrongGuesses> myWrongPasswords = Empty;  // by OwnerOf
  // By the digest of an identity: the password that was right since the server's start.
  Map<Text, Text> myRightPasswords = Empty;
  RateLimit myPasswordSums{/*most=*/10, /*period=*/10'000};
  // New identities, as each of them stays for good and costs the server time.
  RateLimit myNewcomers{/*most=*/100, /*period=*/60'000};
  RateLimit myFirstPasswords{/*most=*/10, /*period=*/10'000};
};

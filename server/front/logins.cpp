#include "server/front/logins.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include "core/enctrypt_util.h"
#include "core/json.h"
#include "core/to_number.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "server/front/server_front.h"

static void FillRandomly(void* bytes, int count) {
  if (RAND_bytes(static_cast<unsigned char*>(bytes), count) != 1) throw AccessError("there is no chance to draw from");
}

int32_t DrawSecretNumber() {
  int32_t number = 0;  // 0 stands for no cookie, and so is drawn again.
  while (number == 0) FillRandomly(&number, sizeof(number));
  return number;
}

// ---- secrets

static std::string Hex(std::span<const unsigned char> bytes) {
  std::string text;
  for (auto byte : bytes) text += fmt::format("{:02x}", byte);
  return text;
}

std::string DrawSecret() {
  unsigned char bytes[16];
  FillRandomly(bytes, sizeof(bytes));
  return Hex(bytes);
}

// Takes equally long whatever differs, so that nobody learns a secret letter by letter.
static bool Same(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

// The digest of a password, behind its salt: "salt:digest". People choose words that can be guessed from a plain
// digest, so each guess must cost time: 25 ms and more.
static Text Salted(std::string_view password, const std::string& salt) {
  constexpr int kRounds = 50'000;
  unsigned char key[32];
  if (!PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()),
                         reinterpret_cast<const unsigned char*>(salt.data()), static_cast<int>(salt.size()), kRounds,
                         EVP_sha256(), sizeof(key), key))
    throw AccessError("passwords can't be kept");
  return salt + ':' + Hex(key);
}
static Text Salted(std::string_view password) { return Salted(password, DrawSecret()); }
static bool Opens(std::string_view password, const Text& kept) {
  return Same(Salted(password, kept.substr(0, kept.find(':'))), kept);
}

// ---- limits

void RateLimit::Count() { myTimes.push_back(DateTime::Now().TotalMilliseconds()); }
bool RateLimit::IsReached() {
  auto isOld = [now = DateTime::Now().TotalMilliseconds(), this](int64_t time) {
    return std::abs(now - time) >= myPeriod;  // Tests can also set the clock back.
  };
  auto old = std::ranges::remove_if(myTimes, isOld);
  myTimes.erase(old.begin(), old.end());
  return myTimes.size() >= myMost;
}

WrongGuesses::WrongGuesses() : RateLimit(/*most=*/5, /*period=*/Const::SMS_TIMEOUT * 1000) {}

bool Logins::IsKnown(const Text& identity) const { return Players.contains(identity) || Passwords.contains(identity); }

// Refuses an identity that nobody has shown before, if there have been many of them lately.
void Logins::LimitNewcomers(const Text& identity) {
  if (IsKnown(identity)) return;
  Require(!myNewcomers.IsReached(), ErrCode::OVERLOAD_ERROR);
  myNewcomers.Count();
}

// ---- identities

// Credentials to log in with and those to bind are different records of the same account; these members name it. A
// guest's device has none of them. It is known by the whole text of its credentials.
static Text IdentityOf(const Json& credentials) {
  for (auto* member : {"PhoneNo", "UserId", "OpenId"}) {
    auto* value = credentials.IsObject() ? credentials.Find(member) : nullptr;
    if (value && !value->IsNull()) return EnctryptUtil::Md5(member + value->ToString());
  }
  return EnctryptUtil::Md5(credentials.ToString());
}
static Text IdentityOfPhone(const Text& phone) { return IdentityOf(Json::Object{{"PhoneNo", phone}}); }

static Text TextOf(const Json& credentials, std::string_view member) {
  auto* value = credentials.IsObject() ? credentials.Find(member) : nullptr;
  return value && value->IsString() ? Text(value->AsString()) : Text();
}

int32_t Logins::NewId() {
  ++LastId;
  if (ServerFront::IsReserved(LastId)) LastId = ServerFront::kLastReservedId + 1;
  return LastId;
}

int32_t Logins::LogIn(const Json& credentials) {
  Require(!credentials.IsNull(), ErrCode::AAA_NAME_REQUIRED);  // else all who show nothing would share an account
  if (TextOf(credentials, "PhoneNo") == ServerFront::kStaffPhone) {
    Require(IsStaffPassword(TextOf(credentials, "Password")), ErrCode::AAA_PASSWORD_ERROR);
    return ServerFront::kStaffId;
  }
  Text identity = IdentityOf(credentials);
  LimitNewcomers(identity);
  CheckOrSetPassword(identity, credentials);
  if (!Players.contains(identity)) Players[identity] = NewId();
  int32_t playerId = Players.Get(identity);
  if (playerId == kEnded) Refuse(ErrCode::AAA_ACCOUNT_NOT_EXIST, "login_ended");
  return playerId;
}

void Logins::RequireRegistered(const Json& credentials) const {
  Text phone = TextOf(credentials, "PhoneNo");
  bool isKnown = phone.IsAbsent() || phone == ServerFront::kStaffPhone || IsKnown(IdentityOf(credentials));
  if (!isKnown) Refuse(ErrCode::AAA_ACCOUNT_NOT_EXIST, "phone_without_account");
}

int32_t Logins::HolderOf(const Json& credentials) const { return Players.Get(IdentityOf(credentials)); }

void Logins::BindIdentity(int32_t playerId, const Json& credentials) {
  Require(TextOf(credentials, "PhoneNo") != ServerFront::kStaffPhone, ErrCode::PLAYER_ID_BIND_OTHERS);
  // Each identity costs the server time, so a player may have only so many.
  constexpr int kMostOfPlayer = 10;
  auto isHis = [&](auto& entry) { return entry.second == playerId; };
  Require(std::ranges::count_if(Players, isHis) < kMostOfPlayer, ErrCode::PLAYER_ALREADY_BIND);
  Text identity = IdentityOf(credentials);
  CheckOrSetPassword(identity, credentials);
  if (Players.Get(identity) == playerId) return;  // It keeps its place among those that are linked.
  Players[identity] = playerId;
  Linked[playerId].push_back(identity);
}

// A phone can get a new account then, for which its owner must ask. Other logins ask for nothing. Their owner would
// find himself a beginner, so he is told instead.
void Logins::EndIdentity(const Text& identity) {
  if (!Passwords.contains(identity)) {
    Players[identity] = kEnded;
    return;
  }
  Players.erase(identity);
  Passwords.erase(identity);
  myRightPasswords.erase(identity);
}

// Wrong guesses at all phones of a player count together. Else he could order the digests of many wrong passwords by
// phones of his own, and so keep others out.
Text Logins::OwnerOf(const Text& identity) const {
  int32_t playerId = Players.Get(identity);
  return playerId == 0 ? identity : ToText(playerId);
}

// Each digest takes its time, see IsPassword.
void Logins::SetFirstPassword(const Text& identity, const Text& password) {
  Require(!myFirstPasswords.IsReached(), ErrCode::OVERLOAD_ERROR);
  myFirstPasswords.Count();
  SetPassword(identity, password);
}

void Logins::SetPassword(const Text& identity, const Text& password) {
  Passwords[identity] = Salted(password);
  myRightPasswords[identity] = password;
}

// Only accounts of phones have a password. For a phone that has none yet, this sets it.
void Logins::CheckOrSetPassword(const Text& identity, const Json& credentials) {
  if (TextOf(credentials, "PhoneNo").IsAbsent()) return;
  Text password = TextOf(credentials, "Password");
  if (!Passwords.contains(identity)) return SetFirstPassword(identity, password);

  // Who has guessed too often is refused before the passwords are compared, as that may take its time.
  auto* guesses = myWrongPasswords.Find(OwnerOf(identity));
  if (guesses && guesses->IsReached()) Refuse(ErrCode::AAA_PLAYER_BUSY, "password_too_often");
  if (IsPassword(identity, password)) return;
  myWrongPasswords[OwnerOf(identity)].Count();
  Refuse(ErrCode::AAA_PASSWORD_ERROR);
}

// The digest of a password is made on the thread that runs the matches, so nobody may order many of them. Each phone
// needs only one, for its first login since the server's start. Else somebody could keep all others out by logging in
// to phones of his own again and again.
bool Logins::IsPassword(const Text& identity, const Text& password) {
  if (auto* right = myRightPasswords.Find(identity)) return Same(*right, password);
  Require(!myPasswordSums.IsReached(), ErrCode::OVERLOAD_ERROR);
  myPasswordSums.Count();
  bool isRight = Opens(password, Passwords.Get(identity));
  if (isRight) myRightPasswords[identity] = password;
  return isRight;
}

// Gives a phone its password. It gets an account when somebody logs in by it.
void Logins::Register(const Text& phone, const Text& password) {
  Text identity = IdentityOfPhone(phone);
  Require(phone != ServerFront::kStaffPhone && !Passwords.contains(identity), ErrCode::AAA_ACCOUNT_EXIST);
  LimitNewcomers(identity);
  SetFirstPassword(identity, password);
}

// Somebody who knew the old password may have linked more phones or accounts to the player. Earlier ones stay: else he
// could end the owner's logins by a new password for his own phone.
void Logins::EndLinkedAfter(const Text& identity, int32_t playerId) {
  if (!Linked.contains(playerId)) return;
  auto& linked = Linked.at(playerId);
  auto own = std::ranges::find(linked, identity);
  auto later = own == linked.end() ? linked.begin() : own + 1;  // The account may have begun by this phone.
  for (auto& ended : List<Text>(later, linked.end()))
    if (Players.Get(ended) == playerId) EndIdentity(ended);  // Another player may have taken it over.
  linked.erase(later, linked.end());
}

Text Logins::CreateCode(const Text& phone) {
  uint32_t number = 0;
  FillRandomly(&number, sizeof(number));
  Text digits = fmt::format("{:06}", number % 1'000'000);
  // A new phone is registered with any code, so none is kept for it. Else made-up numbers could fill the memory.
  if (!IsKnown(IdentityOfPhone(phone))) return digits;

  constexpr int64_t kPause = Const::SMS_SEND_INTERVALE * 1000;  // in ms
  int64_t now = DateTime::Now().TotalMilliseconds();
  auto& code = myCodes[phone];
  if (code.sendTime != 0 && std::abs(now - code.sendTime) < kPause) return {};
  code.digits = digits;
  code.sendTime = now;
  return digits;
}

// A new code gives no new guesses: else somebody could ask for codes until one is guessed.
int32_t Logins::ResetPassword(const Text& phone, const Text& password, const Text& code) {
  Text identity = IdentityOfPhone(phone);
  Require(IsKnown(identity), ErrCode::AAA_ACCOUNT_NOT_EXIST);
  constexpr int64_t kLifetime = Const::SMS_TIMEOUT * 1000;  // how long a code holds, in ms
  int64_t now = DateTime::Now().TotalMilliseconds();
  auto* sent = myCodes.Find(phone);
  Require(sent, ErrCode::SMS_VERIFY_FAILED);
  if (sent->wrongGuesses.IsReached()) Refuse(ErrCode::AAA_PLAYER_BUSY, "code_too_often");
  if (std::abs(now - sent->sendTime) >= kLifetime || !Same(sent->digits, code)) {
    sent->wrongGuesses.Count();
    Refuse(ErrCode::SMS_VERIFY_FAILED);
  }
  myCodes.erase(phone);

  SetPassword(identity, password);
  myWrongPasswords.erase(OwnerOf(identity));
  int32_t playerId = Players.Get(identity);
  Cookies.erase(playerId);
  EndLinkedAfter(identity, playerId);
  return playerId;
}

// ---- the staff

void Logins::SetStaffPassword(const Text& password) {
  if (password.size() < kStaffPasswordLength)
    throw AccessError(fmt::format("the staff's password needs {} characters", kStaffPasswordLength));
  StaffPassword = password;
}

bool Logins::IsStaffPassword(const Text& password) const { return Same(EnctryptUtil::Md5(StaffPassword), password); }

// Here the password comes as it was typed, elsewhere as a digest.
int32_t Logins::LogInAsStaff(int32_t playerId, const Text& password) {
  Require(Same(StaffPassword, password), ErrCode::AAA_PASSWORD_ERROR);
  bool exists = std::ranges::any_of(Players, [&](auto& entry) { return entry.second == playerId; });
  Require(exists && playerId != kEnded, ErrCode::AAA_ACCOUNT_NOT_EXIST);
  return playerId;
}

// ---- cookies

// A cookie is the player's id, a point and a secret, as in "17.2f0c…". Only its digest is kept, and behind it the
// digest of the place that saves it, if that is known: "cookie@place".
Text Logins::NewCookie(int32_t playerId, const Text& savedAt) {
  constexpr size_t kMaxCookies = 8;
  Text cookie = fmt::format("{}.{}", playerId, DrawSecret());
  Text kept = EnctryptUtil::Md5(cookie);
  auto& cookies = Cookies[playerId];
  if (!savedAt.empty()) {
    // The device saves the new cookie in place of this one, and so will never show it again.
    Text place = '@' + EnctryptUtil::Md5(savedAt);
    auto replaced = std::ranges::remove_if(cookies, [&](auto& old) { return old.ends_with(place); });
    cookies.erase(replaced.begin(), replaced.end());
    kept += place;
  }
  if (cookies.size() >= kMaxCookies) cookies.RemoveAt(0);  // Who saves the oldest one must log in by hand again.
  cookies.push_back(kept);
  return cookie;
}

int32_t Logins::LogInByCookie(const Text& cookie) const {
  int32_t playerId = ToNumber<int32_t>(cookie.substr(0, cookie.find('.'))).value_or(0);  // 17 in "17.2f0c…"
  auto* cookies = Cookies.Find(playerId);
  Text digest = EnctryptUtil::Md5(cookie);
  bool isKept = cookies &&
                std::ranges::any_of(*cookies, [&](auto& kept) { return Same(kept.substr(0, kept.find('@')), digest); });
  // By this code the client forgets the cookie. The text tells why: the account may well exist.
  if (!isKept) Refuse(ErrCode::AAA_ACCOUNT_NOT_EXIST, "PLAYER_COOKIE_ERROR");
  return playerId;
}

#include "server/front/logins.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include "core/enctrypt_util.h"
#include "core/json.h"
#include "core/to_number.h"
#include "server/front/server_front.h"

static void Draw(void* bytes, int count) {
  if (RAND_bytes(static_cast<unsigned char*>(bytes), count) != 1) throw AccessError("there is no chance to draw from");
}

int32_t DrawSecretNumber() {
  int32_t ticket = 0;
  while (ticket == 0) Draw(&ticket, sizeof(ticket));
  return ticket;
}

// ---- secrets

static std::string Hex(std::span<const unsigned char> bytes) {
  std::string text;
  for (auto byte : bytes) text += fmt::format("{:02x}", byte);
  return text;
}

static std::string DrawSecret() {
  unsigned char bytes[16];
  Draw(bytes, sizeof(bytes));
  return Hex(bytes);
}

static bool Same(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

// What people choose can be guessed from a plain digest.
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

// ---- identities

// What credentials to log in with and those to bind have in common.
static Text IdentityOf(const Json& credentials) {
  for (auto* member : {"PhoneNo", "UserId", "OpenId"})
    if (auto* value = credentials.IsObject() ? credentials.Find(member) : nullptr)
      return EnctryptUtil::Md5(member + value->ToString());
  return EnctryptUtil::Md5(credentials.ToString());
}
static Text IdentityOfPhone(const Text& phone) { return IdentityOf(Json::Object{{"PhoneNo", phone}}); }

static Text TextOf(const Json& credentials, std::string_view member) {
  auto* value = credentials.IsObject() ? credentials.Find(member) : nullptr;
  return value && value->IsString() ? Text(value->AsString()) : Text();
}

int32_t Logins::NewId() {
  if (ServerFront::IsReserved(++LastId)) LastId = ServerFront::kLastReservedId + 1;
  return LastId;
}

int32_t Logins::LogIn(const Json& credentials) {
  Require(!credentials.IsNull(), ErrCode::AAA_NAME_REQUIRED);  // else all who show nothing would share an account
  if (TextOf(credentials, "PhoneNo") == ServerFront::kStaffPhone) {
    Require(IsStaffPassword(TextOf(credentials, "Password")), ErrCode::AAA_PASSWORD_ERROR);
    return ServerFront::kStaffId;
  }
  Text identity = IdentityOf(credentials);
  CheckOrSetPassword(identity, credentials);
  int32_t& id = Players[identity];
  return id ? id : id = NewId();
}

int32_t Logins::HolderOf(const Json& credentials) const { return Players.Get(IdentityOf(credentials)); }

void Logins::BindIdentity(int32_t playerId, const Json& credentials) {
  Require(TextOf(credentials, "PhoneNo") != ServerFront::kStaffPhone, ErrCode::PLAYER_ID_BIND_OTHERS);
  Text identity = IdentityOf(credentials);
  CheckOrSetPassword(identity, credentials);
  Players[identity] = playerId;
}

// The first one becomes the phone's.
void Logins::CheckOrSetPassword(const Text& identity, const Json& credentials) {
  if (TextOf(credentials, "PhoneNo").IsAbsent()) return;
  Text password = TextOf(credentials, "Password");
  Text& kept = Passwords[identity];
  if (kept.empty()) kept = Salted(password);
  Require(Opens(password, kept), ErrCode::AAA_PASSWORD_ERROR);
}

void Logins::Register(const Text& phone, const Text& password) {
  Text identity = IdentityOfPhone(phone);
  Require(phone != ServerFront::kStaffPhone && !Passwords.contains(identity), ErrCode::AAA_ACCOUNT_EXIST);
  Passwords[identity] = Salted(password);
}

Text Logins::CreateCode(const Text& phone) {
  uint32_t number = 0;
  Draw(&number, sizeof(number));
  return (myCodes[phone] = {fmt::format("{:06}", number % 1'000'000)}).digits;
}

// Whoever had the old password is out.
void Logins::ResetPassword(const Text& phone, const Text& password, const Text& code) {
  auto* sent = myCodes.Find(phone);
  Require(sent && sent->triesLeft-- > 0 && Same(sent->digits, code), ErrCode::SMS_VERIFY_FAILED);
  myCodes.erase(phone);
  Text identity = IdentityOfPhone(phone);
  Require(Players.contains(identity) || Passwords.contains(identity), ErrCode::AAA_ACCOUNT_NOT_EXIST);
  Passwords[identity] = Salted(password);
  Cookies.erase(Players.Get(identity));
}

// ---- the staff

bool Logins::IsStaffPassword(const Text& password) const { return Same(EnctryptUtil::Md5(staffPassword), password); }

int32_t Logins::LogInAsStaff(int32_t playerId, const Text& password) const {
  Require(Same(staffPassword, password), ErrCode::AAA_PASSWORD_ERROR);
  Require(std::ranges::any_of(Players, [&](auto& entry) { return entry.second == playerId; }),
          ErrCode::AAA_ACCOUNT_NOT_EXIST);
  return playerId;
}

// ---- cookies: the player's id, a point and a secret

Text Logins::NewCookie(int32_t playerId) {
  constexpr size_t kMost = 8;  // devices that stay logged in
  Text cookie = fmt::format("{}.{}", playerId, DrawSecret());
  auto& cookies = Cookies[playerId];
  if (cookies.size() >= kMost) cookies.RemoveAt(0);
  cookies.push_back(EnctryptUtil::Md5(cookie));
  return cookie;
}

int32_t Logins::LogInByCookie(const Text& cookie) const {
  int32_t playerId = ToNumber<int32_t>(cookie.substr(0, cookie.find('.'))).value_or(0);
  auto* cookies = Cookies.Find(playerId);
  Text digest = EnctryptUtil::Md5(cookie);
  Require(cookies && std::ranges::any_of(*cookies, [&](auto& kept) { return Same(kept, digest); }),
          ErrCode::AAA_ACCOUNT_NOT_EXIST);
  return playerId;
}

// They held cookies, too, which everybody could guess.
void Logins::LoadOldFormat(Map<Text, int32_t> players) {
  Players = std::move(players);
  for (auto& [identity, id] : Map(Players)) {
    LastId = std::max(LastId, id == ServerFront::kStaffId ? 0 : id);
    for (auto& login : {std::to_string(id), "cookie of " + std::to_string(id)}) Players.erase(EnctryptUtil::Md5(login));
  }
}

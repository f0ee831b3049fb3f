// Logging in and out, the accounts of publishers, identity cards, the players' feedback, and the keys to the storage.
// Here stand only the answers: server/front/logins.h knows who may log in as whom.

#include <chrono>

#include "analytics/records.h"
#include "core/to_number.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/teams.h"
#include "settings/setting_requests.h"

// ---- publishers' accounts

namespace {

// Links a phone number or a publisher's account to the player, who then can log in by it.
class AccountBindingService : public Service {
 public:
  static constexpr int32_t kAdvancedLevel = 11;

  // Gives the player another way to log in. A publisher's account is taken from another player who has it, unless that
  // one is advanced or has linked it himself.
  Ref<GSerializable> Link(Player& player, const PlayerBindThirdpartyRequest& req, Call& call) {
    bool isPublishers = static_cast<bool>(req.BindData.As<OrvellAuthInfo>());
    auto credentials = call.Get("BindData");  // the same record as JSON, by which `logins` knows accounts
    // The staff's number belongs to the staff, also before anybody has logged in by it.
    auto phone = credentials.IsObject() ? credentials.Find("PhoneNo") : nullptr;
    if (phone && phone->IsString() && phone->AsString() == ServerFront::kStaffPhone)
      return HeldBy(ServerFront::kStaffId, call);

    if (auto holder = Holder(player, credentials)) {
      if (!isPublishers) return HeldBy(holder->Id, call);
      bool hasLinked = saved.Linked.contains(holder->Id);
      if (hasLinked || holder->Level >= kAdvancedLevel) {
        call.errCode = hasLinked ? ErrCode::PLAYER_ALREADY_TWICE : ErrCode::PLAYER_BIND_LEVEL_LIMIT;
        return Texts({holder->Name, ToText(holder->Level)});  // The texts of both errors name them.
      }
    }
    server->logins.BindIdentity(player.Id, credentials);
    if (isPublishers) saved.Linked.Add(player.Id);
    // The client saves the type and the account's id for its next login, and takes over the protection of a minor. In
    // place of the id it gets a cookie, which can't be guessed.
    return Texts({req.ThirdpartyType, server->logins.NewCookie(player.Id), Text(NameOf(player.CPLevel))});
  }

  // Who has a publisher's account: his level, his name, and whether he has linked it himself. Nothing when it is free,
  // or when its player has left before he had a name: the asker couldn't tell whom he replaces.
  auto Query(Player& player, const StringArrayRequest& req) {
    Require(req.List.Count() == 2);
    auto& accountId = req.List[1];  // The account's type stands before it.
    auto holder = Holder(player, Json::Object{{"UserId", accountId}});
    if (!holder || holder->Name.empty()) return Texts({});
    return Texts({ToText(holder->Level), holder->Name, saved.Linked.contains(holder->Id) ? "True" : "False"});
  }

  struct Saved {
    SavedSet<int32_t> Linked;  // players who have linked a publisher's account
    DESCRIBE(Saved, Linked)
  } saved;

 private:
  // The other player who logs in by these credentials; null when there is none.
  Ref<Player> Holder(const Player& asker, const Json& credentials) {
    int32_t id = server->logins.HolderOf(credentials);
    return id == asker.Id ? nullptr : server->FindPlayerToChange(id);
  }
  static Ref<GSerializable> HeldBy(int32_t playerId, Call& call) {
    call.errCode = ErrCode::PLAYER_ID_BIND_OTHERS;
    return WithValue<IntResponse>(playerId);
  }
  static Ref<StringArrayResponse> Texts(const List<Text>& texts) {
    auto rep = New<StringArrayResponse>();
    rep->List = texts;
    return rep;
  }
};

}  // namespace

// Its saved file is still called by its first name.
[[maybe_unused]] static const bool sAccountBindingService = ServiceKind::Add<AccountBindingService>("LinkService");
ANSWER(PLAYER_BIND, &AccountBindingService::Link)
ANSWER(PLAYER_QUERY_BIND_DATA, &AccountBindingService::Query)

// ---- identity

// In years. The number of an identity card has 18 digits, of which eight are the day of birth. The last one may be a
// letter.
static int32_t AgeOf(std::string_view card) {
  constexpr size_t kLength = 18;
  constexpr size_t kBirth = 6;  // where the day of birth begins
  auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  Require(card.size() == kLength && std::ranges::all_of(card.substr(0, kLength - 1), isDigit),
          ErrCode::PLAYER_ID_VERIFY_FAILED);
  auto number = [&](size_t from, size_t length) { return ToNumber<int32_t>(card.substr(from, length)).value(); };
  int32_t year = number(kBirth, 4);
  int32_t month = number(kBirth + 4, 2);
  int32_t day = number(kBirth + 6, 2);
  bool isDay = year >= 1900 && (std::chrono::year(year) / month / day).ok();
  Require(isDay, ErrCode::PLAYER_ID_VERIFY_FAILED);

  auto now = TimeManager::ToServerLocalDateTime(DateTime::Now());  // A birthday begins at the servers' midnight.
  bool isBeforeBirthday = std::pair(now.Month(), now.Day()) < std::pair(month, day);
  int32_t age = now.Year() - year - isBeforeBirthday;
  Require(age >= 0, ErrCode::PLAYER_ID_VERIFY_FAILED);
  return age;
}

// How strictly the law protects a player of this age.
static ChildProtectLevel LevelFor(int32_t age) {
  if (age < 8) return ChildProtectLevel::Child;
  if (age < 16) return ChildProtectLevel::Young;
  return age < 18 ? ChildProtectLevel::Senior : ChildProtectLevel::Adult;
}

// A real server would ask the publisher for the age of whoever has this token. There is no publisher here, so the token
// is the number of the player's identity card. The first time brings a reward.
static int32_t VerifyIdentity(AccountService& accounts, Player& player, const StringArrayRequest& req) {
  constexpr size_t kToken = 3;  // its index, behind the ids of the user, the game and the channel
  Require(req.List.size() > kToken);
  player.CPLevel = LevelFor(AgeOf(req.List[kToken]));
  bool isFirstTime = accounts.saved.Verified.Add(player.Id);
  if (isFirstTime) {
    auto& reward = *RewardConfigManager::GetReward(Const::ID_VERIFY_REWARD);
    GiveByPush(*accounts.server, player, reward, DCSourceOperate::Official);
  }
  return static_cast<int32_t>(player.CPLevel);
}
ANSWER(PLAYER_ID_VERIFY, VerifyIdentity)

// ---- the session

static auto Ping() { return New<PlayerPingResponse>(); }
ANSWER_ANYBODY(PLAYER_PING, Ping)
static void LogOut(TeamService& teams, Player& player) { teams.RemovePlayer(player.Id); }
ANSWER(PLAYER_LOGOUT, LogOut)
ANSWER(PLAYER_FRAME_RATE_RECORD, DoNothing)

// The staff reads the players' feedback in the server's output.
static void LogFeedback(const Player& player, const DCFeedbackReq& req) {
  Text reasons;
  for (auto& [name, bit] : EnumNames::Of(EnumList(FeedbackOption())).Entries()) {
    if ((req.Option >> bit & 1) == 0) continue;
    reasons += ' ';
    reasons += name;
  }
  LogUtils::Info("local server: feedback of {} ({}):{}: {}", player.Name, player.Id, reasons,
                 PlayerText::CleanUp(req.Feedback, PlayerText::kMaxLineLength));
}
ANSWER(PLAYER_FEEDBACK, LogFeedback)

// Nothing is sent to a phone here, so the server's output tells the code. It is needed for a new password only: a new
// number is registered with any code.
static Ref<GSerializable> SendCode(LocalServer& server, const StringArrayRequest& req, Call& call) {
  constexpr size_t kPhone = 1;
  Require(req.List.size() > kPhone);
  auto& phone = req.List[kPhone];
  Require(ToNumber<uint64_t>(phone).has_value());  // Any other text could pass for a line of the server in its output.
  Text code = server.logins.CreateCode(phone);
  if (code.empty()) {
    call.errCode = ErrCode::SMS_SEND_FAILED;
    return WithValue<StringResponse>("sms_too_soon");  // the key of a text
  }
  LogUtils::Info("local server: the code for {} is {}", phone, code);
  return New<ResponseData>();
}
ANSWER_ANYBODY(SMS_SEND, SendCode)

static void Register(LocalServer& server, const AAAPhoneRegisterRequest& req) {
  server.logins.Register(req.PhoneNo, req.Password);
}
ANSWER_ANYBODY(AAA_PHONE_REGISTER, Register)

static void ResetPassword(LocalServer& server, const AAAPhoneResetRequest& req) {
  int32_t playerId = server.logins.ResetPassword(req.PhoneNo, req.Password, req.Code);
  server.PutOut(playerId);  // Whoever is in his account may know only the old password.
  server.Get<GameService>().VoidTicket(playerId);
}
ANSWER_ANYBODY(AAA_PHONE_RESET, ResetPassword)

// The keys by which a player's client reads and writes images in the storage.
static auto LendStorage(LocalServer& server, const Player& player) {
  constexpr int64_t kAnHour = 3'600'000;
  auto rep = New<OSSTokenResponse>();
  rep->AccessKeyId = ToText(player.Id);
  rep->AccessSecretKey = server.Storage().SecretOf(player.Id);
  rep->SecretToken = ObjectStore::kToken;
  rep->Bucket = ObjectStore::kBucket;
  rep->Expiration = DateTime::Now().AddMilliseconds(kAnHour).ToString("yyyy-MM-ddTHH:mm:ssZ");
  return rep;
}
ANSWER(PLAYER_GET_OSS_TOKEN, LendStorage)

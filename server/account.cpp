#include "server/account.h"

#include "account/player_level_manager.h"
#include "collection/item_state.h"
#include "core/illegal_words.h"
#include "core/to_number.h"
#include "model/game_info.h"
#include "progression/leaderboards.h"
#include "protocol/text_utils.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "server/social.h"
#include "server/teams.h"
#include "sprays/records.h"

SERVICE(AccountService)

// ---- how others see a player

// No sample player is ever away for long.
static int64_t LastSeen(const Player& player) {
  constexpr int64_t kHour = 3'600'000;
  int32_t n = player.Id - LocalServer::kFirstSampleId;
  return LocalServer::IsSamplePlayer(player.Id) ? LocalServer::Now() - n * 5 * kHour : player.LastConnectTime;
}

Ref<PlayerBriefInfo> AccountService::Brief(const Player& player) const {
  auto brief = TopManager::ConvertPlayer(player);
  brief->Status = StatusOf(player.Id);
  int64_t seen = brief->Status->Online ? LocalServer::Now() : LastSeen(player);
  brief->LastConnectTime = TimeManager::ToServerLocalDateTime(seen).ticks;
  return brief;
}

Ref<PlayerBriefStatus> AccountService::StatusOf(int32_t playerId) const {
  auto* match = server->Get<GameService>().MatchOf(playerId);
  bool hasTeam = static_cast<bool>(server->Get<TeamService>().TeamOf(playerId));
  auto status = New<PlayerBriefStatus>();
  status->Online =
      LocalServer::IsSamplePlayer(playerId) ? match || hasTeam || playerId % 3 != 0 : server->IsOnline(playerId);
  if (!status->Online) return status;
  if (match) status->GameClassId = match->info.ClassId;
  if (match || hasTeam) status->SetStatus(match ? PlayerStatus::InGame : PlayerStatus::InTeam, true);
  return status;
}

void AccountService::PlayerConnected(Player& player, bool) {
  if (!saved.RewardedLevels.contains(player.Id)) saved.RewardedLevels[player.Id] = player.Level;
  server->Get<ShopService>().FillDailyProducts(player);  // he may have risen while he was away
}

static void DateNewTitles(LocalServer& server, Player& player) {
  for (auto& [title, copies] : player.FindCollectionsByType(CollectionType::Title)) {
    if (player.TitleTime.contains(title)) continue;
    auto msg = New<PlayerTitleTimeMsg>();
    msg->titleId = title;
    msg->time = player.TitleTime[title] = LocalServer::Now();
    server.PushTo(player.Id, MsgType::PLAYER_TITLE_TIME, msg);
  }
}

// A new level is told after the experience that led to it, with the awards of all that he has passed.
void AccountService::Step() {
  for (auto& entry : saved.RewardedLevels) {
    int32_t id = entry.first;
    if (!server->HasLiveLink(id)) continue;
    auto& player = server->GetPlayer(id);
    DateNewTitles(*server, player);
    if (player.Level <= entry.second) continue;
    int32_t& told = saved.RewardedLevels.at(id);
    auto msg = New<PlayerLevelUpMsg>();
    msg->PreLevel = told;
    msg->Level = player.Level;
    Reward awards = Empty;
    while (told < msg->Level)
      for (auto& [item, amount] : PlayerLevelManager::GetLevelAward(++told)) awards[item] += amount;
    msg->RewardList = Give(player, awards, DCSourceOperate::LevelUp);
    server->PushTo(id, MsgType::PLAYER_LEVEL_UP, msg);
    server->Get<ShopService>().FillDailyProducts(player);
  }
}

static auto GetInfos(LocalServer& server, AccountService& accounts, const PlayerInfoGetRequest& req) {
  auto rep = New<PlayerInfoGetResponse>();
  Set<int32_t> told;
  for (int32_t id : req.IdList)
    if (auto player = server.FindPlayer(id); player && told.Add(id)) rep->BriefInfos.push_back(accounts.Brief(*player));
  return rep;
}
ANSWER(PLAYER_INFO_GET, GetInfos)

static auto GetStatus(AccountService& accounts, const PlayerInfoGetStatusRequest& req) {
  auto rep = New<PlayerInfoGetStatusResponse>();
  for (int32_t id : req.IdList) rep->StatusDict[id] = accounts.StatusOf(id);
  return rep;
}
ANSWER(PLAYER_INFO_GET_STATUS, GetStatus)

ANSWER(PLAYER_UPDATE_STATUS, DoNothing)  // it follows from what he does

// ---- the profile

static void ChangeName(LocalServer& server, Player& player, const PlayerChangeNameRequest& req) {
  Require(!req.Name.empty(), ErrCode::PLAYER_NAME_EMPTY);
  if (req.Name == player.Name) return;  // he asks again, as the first reply was lost
  RequireNoError(TextUtils::CheckLength(req.Name));
  Require(IllegalWordManager::IsValidName(req.Name), ErrCode::PLAYER_NAME_ILLEGAL);
  for (auto& [id, other] : server.Players()) Require(other->Name != req.Name, ErrCode::PLAYER_NAME_DUPLICATE);
  if (!player.Name.empty())
    Require(player.RemoveCollection(Const::PLAYER_CHANGE_NAME_CARD_ID, 1, DCSourceOperate::ChangePlayerNameCost),
            ErrCode::PLAYER_NO_CHANGE_NAME_CARD);
  player.Name = req.Name;
  server.Get<RelationService>().AnnounceStatusAgain(player.Id);
}
ANSWER(PLAYER_CHANGE_NAME, ChangeName)

// A head that he has, or an approved photo of his own.
static void ChangeIcon(Player& player, const PlayerChangeIconRequest& req) {
  auto photo = player.GetImageInfo(req.IconName);
  bool approved = photo && photo->ImageType == ImageType::Photo && photo->State == ImageState::Pass;
  Require(approved || std::ranges::any_of(player.ActivePlayerIconIds, [&](int32_t id) {
            return req.IconName == Format("PlayerIcon/pi{0}", id % 1000);
          }));
  player.SetIcon(req.IconName);
}
ANSWER(PLAYER_CHANGE_ICON, ChangeIcon)

static void ChangeGender(Player& player, const PlayerChangeGenderRequest& req) {
  Require(req.Gender == GenderType::Female || req.Gender == GenderType::Male);
  player.Gender = req.Gender;
}
ANSWER(PLAYER_CHANGE_GENDER, ChangeGender)

static void ChangeTitle(Player& player, const IntRequest& req) {
  Require(req.Val == 0 || player.ExistCollection(req.Val, CollectionType::Title));
  player.Title = req.Val;
}
ANSWER(PLAYER_CHANGE_TITLE, ChangeTitle)

// ---- his matches

void AccountService::PlayerCreated(Player& player) {
  for (int32_t id : Const::DEF_PLAYER_ICON) player.ActivePlayerIcon(id);
}

static constexpr int32_t kLesson = 9;

MatchOrder AccountService::LessonFor(int32_t playerId) { return {.gameClassId = kLesson, .seats = {{playerId}}}; }

static void BeginDay(Player& player) {
  if (TimeManager::CalcDaysUtc(TimeManager::ToDateTime(player.DailyDataRecordTime), DateTime::Now()) != 0)
    player.DailyDataEndCount = 0;
  player.DailyDataRecordTime = LocalServer::Now();
}

// Times that were kept while the clock was ahead would have him wait until then.
static void ForgetFuture(Player& player, ShopService& shop) {
  constexpr int64_t kDay = 86'400'000;
  const int64_t now = LocalServer::Now();
  auto limit = [&](int64_t& time, int64_t ahead) {
    if (time > now + ahead) time = now;
  };
  limit(player.EssencesPoolUpdateTime, 0);
  limit(player.KeyPoolUpdateTime, 0);
  for (auto& [id, start] : player.DrawingTimeDict) limit(start, 0);
  limit(player.DailyProductRefreshTime, kDay);
  if (auto* next = shop.saved.NextChest.Find(player.Id)) limit(*next, kDay);
  player.LastDailyBattleTaskRefreshTime = std::min(player.LastDailyBattleTaskRefreshTime, DateTime::Now());
  player.LastLongReturnTime = std::min(player.LastLongReturnTime, DateTime::Now().ticks);
}

void AccountService::PlayerConnecting(Player& player) {
  ForgetFuture(player, server->Get<ShopService>());
  BeginDay(player);
  if (player.Level == 1 && !player.GetGameRecordData(kLesson)) saved.Untaught.Add(player.Id);
}

// After the lesson nothing is locked for a new player any more.
static constexpr int32_t kOpenLevel = 5, kOpenGameCount = 2;
static void OpenEverything(PlayerResult& result) {
  auto& player = result.player;
  player.DataEndCount = std::max(player.DataEndCount, kOpenGameCount - 1);
  Reward exp = Empty;
  if (int32_t missing = PlayerLevelManager::GetLevelExp(kOpenLevel) - player.Exp(); missing > 0)
    exp[static_cast<int32_t>(PlayerItemType::Exp)] = missing;
  if (int32_t missing = Const::CHEST_NEED_MEDAL - player.Medal(); missing > 0)  // for his first chest
    exp[static_cast<int32_t>(PlayerItemType::Medal)] = missing;
  for (auto& row : Give(player, exp, DCSourceOperate::GameEnd)) result.msg.RewardList.push_back(row);
}

void AccountService::SendMatchRecords(const Player& player) {
  auto records = New<PlayerGameRecordDataMsg>();
  for (auto& [game, record] : player.DataGameRecord) records->PlayerGameData.push_back(record);
  records->PlayerCharacterData = player.DataCharacterRecord;
  records->PlayerWeaponData = player.DataWeaponRecord;
  server->PushTo(player.Id, MsgType::PLAYER_GAME_RECORD_DATA_UPDATE, records);
}

void AccountService::RecordMatch(PlayerResult& result) {
  auto& player = result.player;
  auto& data = *result.line.data;
  bool isLesson = result.match.info->ClassId == kLesson, isFirst = isLesson && NeedsLesson(player.Id);
  if (isFirst) {  // it still waits for who was away at its end
    auto* match = server->Get<GameService>().MatchOf(player.Id);
    if (!match || !match->SeatOf(player.Id)->link) return;
  }
  int32_t knockOuts = HasRivals(*result.match.info) ? data.KillCount : 0;
  Player::MatchResult counts{result.line.win, result.line.mvp, result.line.rank - 1, knockOuts, data.DieCount,
                             data.GameScore,  data.Goal,       data.Assistant,       data.Steal};
  if (!result.match.order.IsFriendly()) player.RecordGameData(result.match.info->ClassId, counts);  // for the boards
  int32_t look = result.line.player->CharacterClassId, hero = ItemState::HeroOf(look);
  player.RecordCharacterData(look, counts);
  if (player.ExistCollection(hero, CollectionType::Character)) player.CharacterClassId = hero;  // not one on trial
  player.RecordWeaponData(data.WeaponData);
  SendMatchRecords(player);
  if (isFirst) {
    saved.Untaught.erase(player.Id);
    OpenEverything(result);
  }
  if (!isLesson && !result.match.info->InGameRecord) return;  // training
  constexpr int32_t kGood = 55, kExcellent = 85;
  auto rate = data.GameScore >= kExcellent                 ? GameStyleRate::Excellent
              : data.GameScore >= kGood || result.line.win ? GameStyleRate::Good
                                                           : GameStyleRate::Bad;
  if (!result.match.order.IsFriendly())
    player.RecordGameStyleInfo(result.match.info->ClassId, result.line.player->Style, rate, result.line.win);
  BeginDay(player);
  auto played = New<DoubleIntMsg>();
  played->Val1 = ++player.DataEndCount;
  played->Val2 = ++player.DailyDataEndCount;
  server->PushTo(player.Id, MsgType::PLAYER_GAME_DATA_UPDATE, played);
}

static auto GetGameRecords(Player& player, const PlayerGetGameRecordRequest& req) {
  auto rep = New<PlayerGetGameRecordResponse>();
  for (int32_t classId : req.GameClassId) {
    auto record = player.GetGameRecordData(classId);
    rep->PlayerGameData.push_back(record ? record : New<PlayerGameData>());
  }
  return rep;
}
ANSWER(PLAYER_GET_GAME_RECORD, GetGameRecords)

// ---- the session

namespace {

// A publisher's account may be taken from the player who has it, unless he is advanced or has linked it himself.
class AccountBindingService : public Service {
 public:
  static constexpr int32_t kAdvanced = 11;

  Ref<GSerializable> Link(Player& player, const PlayerBindThirdpartyRequest& req, Call& call) {
    bool publisher = static_cast<bool>(req.BindData.As<OrvellAuthInfo>());
    auto credentials = call.Get("BindData");
    if (auto holder = Holder(player, credentials)) {
      if (!publisher) {
        call.Fail(ErrCode::PLAYER_ID_BIND_OTHERS);
        return WithValue<IntResponse>(holder->Id);
      }
      bool linked = saved.Linked.contains(holder->Id);
      if (linked || holder->Level >= kAdvanced) {
        call.Fail(linked ? ErrCode::PLAYER_ALREADY_TWICE : ErrCode::PLAYER_BIND_LEVEL_LIMIT);
        return Telling({holder->Name, ToText(holder->Level)});
      }
    }
    server->logins.BindIdentity(player.Id, credentials);
    if (publisher) saved.Linked.Add(player.Id);
    return Telling({req.ThirdpartyType, server->logins.NewCookie(player.Id), Text(NameOf(player.CPLevel))});
  }

  // The publisher's account: its type and its id.
  auto Query(Player& player, const StringArrayRequest& req) {
    Require(req.List.Count() == 2);
    auto holder = Holder(player, Json::Object{{"UserId", req.List[1]}});
    if (!holder) return Telling({});
    return Telling({ToText(holder->Level), holder->Name, saved.Linked.contains(holder->Id) ? "True" : "False"});
  }

  struct Saved {
    SavedSet<int32_t> Linked;
    DESCRIBE(Saved, Linked)
  } saved;

 private:
  Ref<Player> Holder(const Player& asker, const Json& credentials) {
    int32_t id = server->logins.HolderOf(credentials);
    return id == asker.Id ? nullptr : server->FindPlayer(id);
  }
  static Ref<StringArrayResponse> Telling(const List<Text>& texts) {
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

// The number of an identity card tells the day of birth.
static int32_t AgeOf(std::string_view card) {
  constexpr size_t kLength = 18, kBirth = 6;
  auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  Require(card.size() == kLength && std::ranges::all_of(card.substr(0, kLength - 1), isDigit),
          ErrCode::PLAYER_ID_VERIFY_FAILED);
  auto number = [&](size_t from, size_t length) { return ToNumber<int32_t>(card.substr(from, length)).value(); };
  int32_t year = number(kBirth, 4), month = number(kBirth + 4, 2), day = number(kBirth + 6, 2);
  bool isDay = year >= 1900 && month >= 1 && month <= 12 && day >= 1 && DateTime::Of(year, month, day).Day() == day;
  auto now = DateTime::Now();
  int32_t age = now.Year() - year - (std::pair(now.Month(), now.Day()) < std::pair(month, day));
  Require(isDay && age >= 0, ErrCode::PLAYER_ID_VERIFY_FAILED);
  return age;
}

// The publisher's service would answer for the token, and tell the age. Here the token is the card's number itself.
static int32_t VerifyIdentity(LocalServer& server, Player& player, const StringArrayRequest& req) {
  constexpr size_t kToken = 3;
  Require(req.List.size() > kToken);
  int32_t age = AgeOf(req.List[kToken]);
  using enum ChildProtectLevel;
  if (player.CPLevel == Uncertified)
    GiveByPush(server, player, *RewardConfigManager::GetReward(Const::ID_VERIFY_REWARD), DCSourceOperate::Official);
  player.CPLevel = age < 8 ? Child : age < 16 ? Young : age < 18 ? Senior : Adult;
  return static_cast<int32_t>(player.CPLevel);
}
ANSWER(PLAYER_ID_VERIFY, VerifyIdentity)

static auto Ping() { return New<PlayerPingResponse>(); }
ANSWER(PLAYER_PING, Ping)
static void LogOut(TeamService& teams, Player& player) { teams.RemovePlayer(player.Id); }
ANSWER(PLAYER_LOGOUT, LogOut)
ANSWER(PLAYER_CHECK_IOS_IAP, DoNothing)
ANSWER(PLAYER_FRAME_RATE_RECORD, DoNothing)

// There is nobody to carry a code to a phone, so the log tells it. A new number takes any; only who wants another
// password needs the right one.
static Ref<GSerializable> SendCode(LocalServer& server, const StringArrayRequest& req, Call& call) {
  constexpr size_t kPhone = 1;
  Require(req.List.size() > kPhone);
  Text code = server.logins.CreateCode(req.List[kPhone]);
  if (code.empty()) {
    call.errCode = ErrCode::SMS_SEND_FAILED;
    return WithValue<StringResponse>("sms_too_soon");  // the key of a text
  }
  LogUtils::Info("local server: the code for {} is {}", req.List[kPhone], code);
  return New<ResponseData>();
}
ANSWER(SMS_SEND, SendCode)

static void Register(LocalServer& server, const AAAPhoneRegisterRequest& req) {
  server.logins.Register(req.PhoneNo, req.Password);
}
ANSWER(AAA_PHONE_REGISTER, Register)

static void ResetPassword(LocalServer& server, const AAAPhoneResetRequest& req) {
  server.logins.ResetPassword(req.PhoneNo, req.Password, req.Code);
}
ANSWER(AAA_PHONE_RESET, ResetPassword)

// Only to who has logged in, as the key lets one write.
static auto LendStorage(Player&) {
  constexpr int64_t kAnHour = 3'600'000;
  auto rep = New<OSSTokenResponse>();
  rep->AccessKeyId = ObjectStore::kId;
  rep->AccessSecretKey = ObjectStore::kSecret;
  rep->SecretToken = ObjectStore::kToken;
  rep->Bucket = ObjectStore::kBucket;
  rep->Expiration = DateTime::Now().AddMilliseconds(kAnHour).ToString("yyyy-MM-ddTHH:mm:ssZ");
  return rep;
}
ANSWER(PLAYER_GET_OSS_TOKEN, LendStorage)

// What only the staff may ask. On its own link it logs in under the name of its phone, with its password, as it does
// into the game.

#include "core/to_number.h"
#include "engine/draw/bitmap.h"
#include "gm/debug_requests.h"
#include "gm/gm_link.h"
#include "lobby/records.h"
#include "progression/task_manager.h"
#include "protocol/const.h"
#include "protocol/req_type.h"
#include "server/bans.h"
#include "server/game/command.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"
#include "server/images.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/social.h"
#include "server/tasks.h"
#include "server/teams.h"
#include "sprays/records.h"
#include "startup/version_manager.h"
#include "teams/records.h"

namespace {

using namespace sim;

// Lets a handler of the player's link run for the staff alone.
#define STAFF_ANSWER(code, handler)                                                                              \
  [[maybe_unused]] const bool sAnswer##code = Handlers::Add(ReqType::code, [](LocalServer& server, Call& call) { \
    Require(IsStaff(server, call));                                                                              \
    return Handlers::Handle(handler, server, call);                                                              \
  });

bool IsSigned(const Call& call) {
  auto req = call.msg.data.As<GMRequestData>();
  return req &&
         req->Sign == AuthenticateUtils::CalcRequestSign(req->GmName, req->Password, call.msg.msgType(), req->Version);
}

bool IsStaff(LocalServer& server, const Call& call) {
  if (call.msg.handle != Const::GM_HANDLE) return server.GetPlayer(call.playerId).IsGM;
  auto req = call.msg.data.As<GMRequestData>();
  return IsSigned(call) && req->GmName == ServerFront::kStaffPhone && server.logins.IsStaffPassword(req->Password);
}

template <class T>
T Number(const Text& text) {
  auto number = ToNumber<T>(text);
  Require(number && std::abs(double(*number)) < 1e15);
  return *number;
}

bool LogIn(LocalServer& server, Call& call) {
  Require(IsSigned(call));
  return IsStaff(server, call);
}
ANSWER(GM_AUTH, LogIn)

// What the staff has decided.
class StaffService : public Service {
 public:
  struct Saved {
    Map<int32_t, Ban> GameBans;
    Set<Text> OffWall;
    Map<Text, bool> Switches;
    Map<int32_t, Ban> AccountBans, ChatBlocks;  // also in the players' records, whose kept form lacks them
    DESCRIBE(Saved, GameBans, OffWall, Switches, AccountBans, ChatBlocks)
  } saved;

  void Started() override;
  void PlayerCreated(Player& player) override;
  void Step() override;

 private:
  int64_t myNextInsight = 0;
  bool myShowsInsight = false;
};
SERVICE(StaffService)

// The last sample player has two sprays and a photo that wait for their review; one spray is of a wrong size.
constexpr int32_t kUploader = LocalServer::kFirstSampleId + LocalServer::kSampleCount - 1;
constexpr struct {
  const char* name;
  ImageType type;
  int side;
} kUploads[] = {{"remote_spray_waiting_1.png", ImageType::Spray, 32},
                {"remote_spray_waiting_2.png", ImageType::Spray, 48},
                {"remote_photo_waiting_1.png", ImageType::Photo, 64}};

void StaffService::PlayerCreated(Player& player) {
  if (player.Id != kUploader) return;
  for (auto& upload : kUploads) AddUpload(player, upload.name, upload.type, ImageState::Wait);
}

void StaffService::Started() {
  for (auto& [name, type, side] : kUploads) {
    Bitmap checks(side, side);
    for (int x = 0; x < side; ++x)
      for (int y = 0; y < side; ++y) checks.At(x, y) = (x / 8 + y / 8) % 2 ? Pixel(255, 210, 62) : Pixel(43, 33, 69);
    server->Storage().Put(name, checks.Png());
    if (auto image = server->GetPlayer(kUploader).GetImageInfo(name); image && image->State == ImageState::Wait)
      image->Time = LocalServer::Now();  // the staff is shown those of a week
  }

  for (auto& [id, ban] : saved.AccountBans) {
    if (auto player = server->FindPlayer(id)) {
      player->UnbanTime = ban.Until;
      player->BanReason = ban.Reason;
    }
  }
  for (auto& [id, block] : saved.ChatBlocks) {
    if (auto player = server->FindPlayer(id)) {
      player->BlockChatTime = block.Until;
      player->BlockChatReason = block.Reason;
    }
  }
  using R = ReqType;
  AddBanRule(*server, {R::AAA_LOGIN, R::AAA_LOGIN_BY_COOKIE, R::AAA_LOGIN_BY_PLAYER_ID, R::PM_CONNECT, R::PM_RECONNECT},
             ErrCode::AAA_PLAYER_BAN, [](Player& player) { return Ban{player.UnbanTime, player.BanReason}; });
  AddMatchBanRule(*server, [this](Player& player) { return saved.GameBans.Get(player.Id); });
  AddBanRule(
      *server, {R::PLAYER_CHAT_ADD_MESSAGE, R::PLAYER_CHAT_PRIVATE_SEND, R::LIVE_GAME_BULLET_MSG, R::VIDEO_BULLET_MSG},
      ErrCode::PLAYER_BLOCK_CHAT, [](Player& player) { return Ban{player.BlockChatTime, player.BlockChatReason}; });

  auto& wall = server->answers.at(R::PLAYER_SPRAY_WALL);
  wall = [this, whole = wall](Call& call) {
    auto rep = whole(call);
    auto& sprays = rep.To<SprayListResponse>().List;
    auto deleted = std::ranges::remove_if(sprays, [&](auto& image) { return saved.OffWall.contains(image->FileName); });
    sprays.erase(deleted.begin(), deleted.end());
    return rep;
  };
}

void ChangeSwitches(StaffService& staff, const GMSwitchRequest& req) {
  for (auto& [name, on] : req.Switch) staff.saved.Switches[name] = on;
}
STAFF_ANSWER(GM_CHANGE_SWITCH, ChangeSwitches)

// ---- images

auto QueryImages(LocalServer& server, const GMImageGetRequest& req) {
  auto rep = New<GMImageGetResponse>();
  for (auto& [id, player] : server.Players())
    for (auto& [name, image] : player->ImageURLDict)
      if (image->ImageType == req.ImageType && image->State == req.State && req.StartTime <= image->Time &&
          image->Time <= req.EndTime && (req.PlayerId == -1 || req.PlayerId == id))
        rep->Images.push_back(image);
  rep->TotalCount = rep->Images.Count();
  return rep;
}
STAFF_ANSWER(GM_QUERY_IMAGE, QueryImages)

// Its name, the verdict, its author, its factor, its time, and whether it is for the wall.
void Review(LocalServer& server, StaffService& staff, const GMStringArrayRequest& req) {
  Require(req.List.Count() == 6);
  auto state = ValueOf<ImageState>(req.List[1]);
  auto authorId = Number<int32_t>(req.List[2]);
  Require(bool(server.FindPlayer(authorId)), ErrCode::AAA_PLAYER_NOT_EXIST);
  auto image = FindUpload(server, req.List[0], authorId);
  Require(image && state);
  image->ScoreFactor = Number<float>(req.List[3]);
  if (auto time = Number<int64_t>(req.List[4]); time != -1) image->Time = time;
  if (req.List[5] == "True")
    staff.saved.OffWall.erase(image->FileName);
  else if (image->State == ImageState::Wait)
    staff.saved.OffWall.Add(image->FileName);
  SetImageState(server, *image, *state);
}
STAFF_ANSWER(GM_IMAGE_REVIEW, Review)

// What the players see; from an index on, if that and a count are asked for.
auto QueryWall(LocalServer& server, Call& call) {
  auto rep = server.answers.at(ReqType::PLAYER_SPRAY_WALL)(call);
  if (auto range = call.msg.data.As<GMIntArrayRequest>()) {
    Require(range->List.Count() == 2 && range->List[0] >= 0 && range->List[1] >= 0);
    auto& sprays = rep.To<SprayListResponse>().List;
    sprays.erase(sprays.begin(), sprays.begin() + std::min(sprays.Count(), range->List[0]));
    sprays.resize(std::min(sprays.Count(), range->List[1]));
  }
  return rep;
}
STAFF_ANSWER(GM_SPRAY_WALL_QUERY_TOP, QueryWall)
STAFF_ANSWER(GM_SPRAY_WALL_QUERY, QueryWall)
STAFF_ANSWER(GM_SPRAY_WALL_RESORT, DoNothing)  // it is sorted whenever it is asked for

void DeleteFromWall(StaffService& staff, const GMStringRequest& req) { staff.saved.OffWall.Add(req.Val); }
STAFF_ANSWER(GM_SPRAY_WALL_DELETE, DeleteFromWall)

// ---- players

// Whom, for how many days, and why.
std::pair<Player&, Ban> ReadBan(LocalServer& server, const StringArrayRequest& req) {
  Require(req.List.Count() == 3);
  double days = std::clamp(Number<double>(req.List[1]), 0.0, 36'500.0);
  return {server.GetPlayer(Number<int32_t>(req.List[0])),
          {days > 0 ? LocalServer::Now() + int64_t(days * 86'400'000) : 0, req.List[2]}};
}

// He hasn't run away, so it costs him nothing.
void RemoveWithoutPenalty(LocalServer& server, int32_t playerId) {
  server.Get<TeamService>().RemovePlayer(playerId);
  auto& games = server.Get<GameService>();
  auto* match = games.MatchOf(playerId);
  if (!match) return;
  match->SeatOf(playerId)->hasFinished = true;
  games.Leave(playerId);
}

void BanAccount(LocalServer& server, StaffService& staff, const StringArrayRequest& req) {
  auto [player, ban] = ReadBan(server, req);
  staff.saved.AccountBans[player.Id] = ban;
  player.IsBan = ban.Until > 0;
  player.UnbanTime = ban.Until;
  player.BanReason = ban.Reason;
  if (!player.IsBan) return;
  server.PushTo(player.Id, MsgType::PLAYER_KICK_OUT);
  RemoveWithoutPenalty(server, player.Id);
}
STAFF_ANSWER(PLAYER_GM_BAN, BanAccount)

void BanFromGames(LocalServer& server, StaffService& staff, const StringArrayRequest& req) {
  auto [player, ban] = ReadBan(server, req);
  staff.saved.GameBans[player.Id] = ban;
  if (ban.Until == 0) return;
  if (auto* match = server.Get<GameService>().MatchOf(player.Id))
    match->SendTo(match->SeatOf(player.Id), MsgType::GAME_KICK_OUT,
                  Filled<GameKickOutMsg>([&](auto& msg) { msg.GameId = match->game->Id; }));
  RemoveWithoutPenalty(server, player.Id);
  server.Get<MailService>().Send(player.Id, MailSender::System, "mail_barred", "mail_barred_text\n— " + ban.Reason);
}
STAFF_ANSWER(PLAYER_GM_BAN_GAME, BanFromGames)

void BlockChat(LocalServer& server, StaffService& staff, const PlayerGMBlockChatRequest& req) {
  auto& player = server.GetPlayer(req.PlayerId);
  player.BlockChatTime = LocalServer::Now() + req.BlockSeconds * int64_t(1000);
  player.BlockChatReason = req.BlockReason;
  staff.saved.ChatBlocks[player.Id] = {player.BlockChatTime, player.BlockChatReason};
}
STAFF_ANSWER(PLAYER_GM_BLOCK_CHAT, BlockChat)

void GiveTasks(TaskService& tasks, Player& player, const IntArrayRequest& req) {
  for (int32_t id : req.ValArray) Require(bool(TaskManager::GetTaskInfo(id)));
  for (int32_t id : req.ValArray) tasks.Assign(player, id);
}
STAFF_ANSWER(PLAYER_DEBUG_BATTLE_TASK, GiveTasks)

auto GiveCollections(Player& player, const IntDictRequest& req) {
  return RewardsReply(Give(player, req.Dict, DCSourceOperate::Debug));
}
STAFF_ANSWER(PLAYER_DEBUG_ACTIVE_COLLECTION, GiveCollections)

void GiveItems(LocalServer& server, Player& player, const GMAddPropRequest& req) {
  auto msg = New<PlayerAwardItemMsg>();
  msg->AwardDict = req.AwardDict;
  msg->Notify = req.NotifyClient;
  msg->SourceOperate = req.SourceOperate;
  player.AwardPlayerItem(msg->AwardDict, msg->SourceOperate);
  server.PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, msg);
}
STAFF_ANSWER(PLAYER_ADD_PROP_DEBUG, GiveItems)

// ---- matches

auto ListMatches(GameService& games, const PlayerGameListRequest& req) {
  constexpr int32_t kPage = 20;
  auto rep = New<LobbyGameListResponse>();
  for (auto* match : games.Matches()) {
    if (match->phase == Match::Phase::Over || (req.OnlyTimeExceed && match->SecondsSince(0) < 1800)) continue;
    bool started = match->phase == Match::Phase::Playing;
    ++rep->GameCount;
    rep->GameStartCount += started;
    for (auto& seat : match->seats) {
      rep->GameStartPlayerCount += started;
      if (rep->PlayerCount++ / kPage != req.Page) continue;
      auto& row = *rep->PlayerList.emplace_back(New<LobbyInGamePlayerInfo>());
      row.PlayerId = seat.Id();
      row.Name = seat.player->Name;
      row.Level = seat.player->Level;
      row.Rank = seat.player->Rank;
      row.GameId = match->game->Id;
      row.GameClassId = match->info.ClassId;
      row.GameType = match->order.listType;
      row.TimeElapsed = match->SecondsSince(0);
      row.PlayerCount = std::ssize(match->seats);
    }
  }
  rep->CurrentPage = req.Page;
  rep->TotalPage = std::max(1, (rep->PlayerCount + kPage - 1) / kPage);
  return rep;
}
STAFF_ANSWER(PLAYER_REQUEST_GAME_LIST, ListMatches)

// Its players get no result, and nobody counts as having run away. Once the last has left, it is over, with the side
// that leads as its winner; one of robots alone ends with none.
void DestroyMatch(GameService& games, const GMPlayerForceDestroyGameRequest& req) {
  auto* match = games.Find(req.GameId);
  Require(match && match->phase != Match::Phase::Over, ErrCode::GAME_NOT_EXISTS);
  match->Announce(MsgType::GAME_DESTROY);
  for (auto& seat : match->seats) {
    seat.hasFinished = true;
    if (seat.isRealPlayer)
      games.server->Get<MailService>().Send(seat.Id(), MailSender::System, "mail_match_ended", "mail_match_ended_text");
  }
  for (auto& [id, player] : games.server->Players())
    if (games.MatchOf(id) == match || games.WatchedBy(id) == match) games.Leave(id);
  match->Finish(-1);
}
STAFF_ANSWER(GM_FORCE_DESTROY_GAME, DestroyMatch)

auto ListNodes(LocalServer& server, GameService& games) {
  auto rep = New<LobbyGaMaInfoResponse>();
  auto& node = *rep->InfoList.emplace_back(New<LobbyGameManagerInfo>());
  node.Ip = "127.0.0.1";
  node.Port = server.GamePort();
  node.Handle = ServerFront::kGameManager;
  node.NodeId = node.Weight = 1;
  node.Count = std::ssize(games.Matches());
  return rep;
}
STAFF_ANSWER(GM_QUERY_LOBBY_GAMA_INFO, ListNodes)

// All who are in hear of it; a client that is older than the server then asks for a restart.
auto UpdateVersion(LocalServer& server) {
  constexpr int32_t kNoticeId = 100;
  server.Announce(MsgType::PLAYER_SERVER_VERSION_UPDATE, WithValue<StringMsg>(VersionManager::Version));
  auto notice = Filled<Notice>([](auto& it) {
    it.Id = kNoticeId;
    it.NoticeType = NoticeType::Immediately;
    it.Content = "notice_updated";
    it.RetryTimes = 2;
    it.Duration = 15;
  });
  server.Announce(MsgType::NOTICE_REMOVE, Filled<NoticeRemoveMsg>([](auto& msg) { msg.NoticeID = kNoticeId; }));
  server.Announce(MsgType::NOTICE_ADD, Filled<NoticeAddMsg>([&](auto& msg) { msg.Notice = notice; }));
  return WithValue<IntArrayResponse>(List<int32_t>{1});
}
STAFF_ANSWER(PLAYER_GM_UPDATE_VERSION, UpdateVersion)

Fighter& OwnFighter(GameService& games, const Player& player) {
  auto* match = games.MatchOf(player.Id);
  Require(match && match->SeatOf(player.Id)->fighter, ErrCode::CHARACTER_NOT_EXIST);
  return *match->SeatOf(player.Id)->fighter;
}

auto SetSpeed(GameService& games, Player& player, const DebugSpeedRequest& req) {
  OperAddSpeed::Apply(OwnFighter(games, player).self, req.Speed);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_ADD_SPEED, SetSpeed)

auto SetScores(GameService& games, Player& player, const DebugGameScoreRequest& req) {
  auto& own = OwnFighter(games, player);
  own.seat->data->Score = req.MeScore;
  own.match.AnnouncePlayerData(*own.seat);
  for (int32_t faction = 0; faction < own.match.info.FactionPlayerCount.Count(); ++faction)
    own.match.SetScore(faction, faction == own.Faction() ? req.OurScore : req.EnemyScore);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_CHANGE_SCORE, SetScores)

// His own likeness, which is everybody's foe.
auto AddRobot(GameService& games, Player& player) {
  auto& own = OwnFighter(games, player);
  own.match.Add<Fighter>(own.ClassId(), Pose{own.match.RandomPositionNear(own.Pos(), 5)}, Fighter::kMonsterFaction)
      .SetRobotControl(true);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_ADD_ROBOT, AddRobot)

auto DestroySomething(GameService& games, Player& player, const IntArrayRequest& req) {
  using enum OperDebugRandomDestroy::Kind;
  Require(req.ValArray.Count() == 1);
  auto& own = OwnFighter(games, player);
  auto& match = own.match;
  std::vector<Body*> found;
  switch (req.ValArray[0]) {
    case AnyWeapon:
      for (auto* arm : match.All<WeaponBody>())
        if ((arm->owner || arm->IsOnGround()) && !arm->IsBall())
          found.push_back(arm);  // without the ball there is no game
      break;
    case AnyCharacter:
      for (auto* fighter : match.fighters)
        if (fighter->Alive()) found.push_back(fighter);
      break;
    case OwnWeapon:
      if (own.weapon) found = {own.weapon};
      break;
    case OwnCharacter:
      found = {&own};
      break;
    default:
      Require(false);
  }
  if (found.empty()) return New<GameResponseData>();
  auto& one = *found[match.RandomBelow(std::ssize(found))];
  if (auto* fighter = dynamic_cast<Fighter*>(&one))
    fighter->Hurt(fighter->self.Hp());
  else
    match.Remove(one);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_RANDOM_DESTROY, DestroySomething)

// While the switch "Insight" is on, the staff sees in its matches where the server has the fighters.
void StaffService::Step() {
  constexpr int64_t kEveryMs = 200;
  bool shows = saved.Switches.Get("Insight");
  if (!(shows || myShowsInsight) || LocalServer::Now() < myNextInsight) return;
  myNextInsight = LocalServer::Now() + kEveryMs;
  myShowsInsight = shows;  // After the last time they get no places and empty tags, which takes all marks away.
  for (auto* match : server->Get<GameService>().Matches())
    for (auto& seat : match->seats) {
      if (!seat.player->IsGM || match->phase != Match::Phase::Playing) continue;
      auto places = New<PosDictMsg>();
      for (auto* fighter : match->fighters) {
        if (shows) {
          places->PosDict[fighter->Id()] = fighter->Pos();
          places->RotDict[fighter->Id()] = fighter->Rot();
        }
        match->SendTo(&seat, MsgType::GAME_DEBUG_TAG, Filled<DebugTagMsg>([&](auto& tag) {
          tag.CharacterId = fighter->Id();
          tag.Tag = "hp";
          tag.Msg = shows ? std::to_string(fighter->self.Hp()) : "";
        }));
      }
      match->SendTo(&seat, MsgType::GAME_DEBUG_POS_DICT, places);
      match->SendTo(&seat, MsgType::GAME_DEBUG_COLLIDER_INFO, New<ColliderInfoMsg>());
    }
}

}  // namespace

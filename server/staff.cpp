// What only the staff may ask: it reviews images, bans players, looks into matches, and spoils them for tests. Requests
// come over a player's link if his record says that he is of the staff, and over the staff's own link, which its tools
// use. On that one each request is signed with the staff's phone number and password.

#include "server/staff.h"

#include "core/to_number.h"
#include "engine/draw/bitmap.h"
#include "gm/debug_requests.h"
#include "gm/gm_link.h"
#include "lobby/records.h"
#include "progression/award_manager.h"
#include "progression/task_manager.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/bans.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"
#include "server/images.h"
#include "server/mail.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/tasks.h"
#include "server/teams.h"
#include "sprays/records.h"
#include "startup/version_manager.h"
#include "teams/records.h"

namespace {

using namespace sim;

// Like ANSWER, but refuses everybody except the staff.
#define STAFF_ANSWER(code, handler)                                                                              \
  [[maybe_unused]] const bool sAnswer##code = Handlers::Add(ReqType::code, [](LocalServer& server, Call& call) { \
    Require(IsStaff(server, call));                                                                              \
    return Handlers::Handle(handler, server, call);                                                              \
  });

// Whether the request carries the signature that follows from its name and password, as the staff's tools make it.
bool IsSigned(const Call& call) {
  auto req = call.msg.data.As<GMRequestData>();
  return req &&
         req->Sign == AuthenticateUtils::CalcRequestSign(req->GmName, req->Password, call.msg.msgType(), req->Version);
}

// Over a player's link his record decides, over the staff's own one (GM_HANDLE) the signature and the password.
bool IsStaff(LocalServer& server, const Call& call) {
  if (call.msg.handle != Const::GM_HANDLE) return server.GetPlayer(call.playerId).IsGM;
  auto req = call.msg.data.As<GMRequestData>();
  return IsSigned(call) && req->GmName == ServerFront::kStaffPhone && server.logins.IsStaffPassword(req->Password);
}

// Refuses the request unless the text is a number, and of a size that can be meant.
template <class T>
T RequireNumber(const Text& text) {
  auto number = ToNumber<T>(text);
  Require(number && std::abs(static_cast<double>(*number)) < 1e15);
  return *number;
}

bool LogIn(LocalServer& server, Call& call) {
  Require(IsSigned(call));
  return IsStaff(server, call);
}
ANSWER_ANYBODY(GM_AUTH, LogIn)

// What the staff has decided.
class StaffService : public Service {
 public:
  struct Saved {
    Map<int32_t, Ban> GameBans;  // by player
    Set<Text> OffWall;           // file names of sprays
    Map<Text, bool> Switches;    // by name: whether it is on
    // By player. They also stand in the players' records, but aren't saved there.
    Map<int32_t, Ban> AccountBans, ChatBlocks;
    DESCRIBE(Saved, GameBans, OffWall, Switches, AccountBans, ChatBlocks)
  } saved;

  void Started() override;
  void PlayerCreated(Player& player) override;
  void Step() override;

 private:
  void RefuseBannedPlayers();

  int64_t myLastInsight = 0;
  bool myShowsInsight = false;  // whether the staff's clients show the fighters' marks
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

// A chequered picture, as a PNG file.
std::string SampleUpload(int side) {
  constexpr int kSquare = 8;
  Bitmap checks(side, side);
  for (int x = 0; x < side; ++x) {
    for (int y = 0; y < side; ++y) {
      bool isBright = (x / kSquare + y / kSquare) % 2 == 1;
      checks.At(x, y) = isBright ? Pixel(255, 210, 62) : Pixel(43, 33, 69);
    }
  }
  return checks.Png();
}

void StaffService::Started() {
  // Images that a sample player has made, and that wait for the staff.
  for (auto& [name, type, side] : kUploads) {
    server->Storage().Put(name, SampleUpload(side));
    // The staff's page shows the images of a week, so they must always be new.
    auto image = server->GetPlayerToChange(kUploader).GetImageInfo(name);
    if (image && image->State == ImageState::Wait) image->Time = LocalServer::Now();
  }

  // The players' records carry the end and the reason of each ban, but don't save them.
  for (auto& [id, ban] : saved.AccountBans) {
    if (auto player = server->FindPlayerToChange(id)) {
      player->UnbanTime = ban.Until;
      player->BanReason = ban.Reason;
    }
  }
  for (auto& [id, block] : saved.ChatBlocks) {
    if (auto player = server->FindPlayerToChange(id)) {
      player->BlockChatTime = block.Until;
      player->BlockChatReason = block.Reason;
    }
  }
  RefuseBannedPlayers();
}

// From now on the requests of banned players are refused: to log in, to play or to write, as the ban says.
void StaffService::RefuseBannedPlayers() {
  using R = ReqType;
  AddBanRule(*server, {R::AAA_LOGIN, R::AAA_LOGIN_BY_COOKIE, R::AAA_LOGIN_BY_PLAYER_ID, R::PM_CONNECT, R::PM_RECONNECT},
             ErrCode::AAA_PLAYER_BAN, [](Player& player) { return Ban{player.UnbanTime, player.BanReason}; });
  AddMatchBanRule(*server, [this](Player& player) { return saved.GameBans.Get(player.Id); });
  AddBanRule(
      *server, {R::PLAYER_CHAT_ADD_MESSAGE, R::PLAYER_CHAT_PRIVATE_SEND, R::LIVE_GAME_BULLET_MSG, R::VIDEO_BULLET_MSG},
      ErrCode::PLAYER_BLOCK_CHAT, [](Player& player) { return Ban{player.BlockChatTime, player.BlockChatReason}; });
}

void ChangeSwitches(StaffService& staff, const GMSwitchRequest& req) {
  for (auto& [name, on] : req.Switch) staff.saved.Switches[name] = on;
}
STAFF_ANSWER(GM_CHANGE_SWITCH, ChangeSwitches)

// ---- images

auto QueryImages(LocalServer& server, const GMImageGetRequest& req) {
  auto rep = New<GMImageGetResponse>();
  constexpr int32_t kAllPlayers = -1;
  for (auto& [id, player] : server.Players()) {
    for (auto& [name, image] : player->ImageURLDict) {
      bool isOfKind = image->ImageType == req.ImageType && image->State == req.State;
      bool isOfTime = req.StartTime <= image->Time && image->Time <= req.EndTime;
      // Of one player those that he has made, not those that he has bought.
      bool isWanted = req.PlayerId == kAllPlayers || (req.PlayerId == id && image->PlayerId == id);
      if (!isOfKind || !isOfTime || !isWanted) continue;
      // Whoever has bought an image has an old copy of it. Only the author's record is listed, as long as he has it.
      if (FindUpload(server, name, image->PlayerId) == image) rep->Images.push_back(image);
    }
  }
  rep->TotalCount = rep->Images.Count();
  return rep;
}
STAFF_ANSWER(GM_QUERY_IMAGE, QueryImages)

// The staff lets an image pass, or blocks it. A spray's ScoreFactor raises or lowers it on the wall.
void Review(LocalServer& server, StaffService& staff, const GMStringArrayRequest& req) {
  enum Value { FileName, Verdict, AuthorId, ScoreFactor, Time, IsForWall, Count };
  Require(req.List.Count() == Count);
  auto verdict = ValueOf<ImageState>(req.List[Verdict]);
  auto authorId = RequireNumber<int32_t>(req.List[AuthorId]);
  Require(bool(server.FindPlayer(authorId)), ErrCode::AAA_PLAYER_NOT_EXIST);
  auto image = FindUpload(server, req.List[FileName], authorId);
  Require(image && verdict);

  image->ScoreFactor = RequireNumber<float>(req.List[ScoreFactor]);
  constexpr int64_t kKeepTime = -1;
  auto time = RequireNumber<int64_t>(req.List[Time]);
  if (time != kKeepTime) image->Time = time;
  // The first review decides about the wall. A later one can only put the spray back: DeleteFromWall takes it off.
  bool isFirstReview = image->State == ImageState::Wait;
  if (req.List[IsForWall] == "True")
    staff.saved.OffWall.erase(image->FileName);
  else if (isFirstReview)
    staff.saved.OffWall.Add(image->FileName);
  server.Get<SprayService>().Decide(*image, *verdict);
}
STAFF_ANSWER(GM_IMAGE_REVIEW, Review)

// The wall as players see it. The request may list the index from which on to show it, and how many sprays.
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
STAFF_ANSWER(GM_SPRAY_WALL_RESORT, DoNothing)  // The wall is sorted whenever it is asked for.

void DeleteFromWall(StaffService& staff, const GMStringRequest& req) { staff.saved.OffWall.Add(req.Val); }
STAFF_ANSWER(GM_SPRAY_WALL_DELETE, DeleteFromWall)

// ---- players

// The request lists whom to ban, for how many days, and why. With 0 days it lifts the ban.
std::pair<Player&, Ban> ReadBan(LocalServer& server, const StringArrayRequest& req) {
  enum Value { PlayerId, Days, Reason, Count };
  constexpr double kMsPerDay = 86'400'000;
  constexpr double kMostDays = 36'500;
  Require(req.List.Count() == Count);
  auto& player = server.GetPlayerToChange(RequireNumber<int32_t>(req.List[PlayerId]));
  double days = std::clamp(RequireNumber<double>(req.List[Days]), 0.0, kMostDays);
  int64_t until = days > 0 ? LocalServer::Now() + static_cast<int64_t>(days * kMsPerDay) : 0;
  return {player, {until, req.List[Reason]}};
}

// The player hasn't run away, so leaving the match costs him nothing.
void RemoveWithoutPenalty(LocalServer& server, int32_t playerId) {
  server.Get<TeamService>().RemovePlayer(playerId);
  auto& games = server.Get<GameService>();
  auto* match = games.MatchOf(playerId);
  if (!match) return;
  match->SeatOf(playerId)->hasFinished = true;  // as if he had his result, after which everybody may leave
  games.Leave(playerId);
}

void BanAccount(LocalServer& server, StaffService& staff, Call& call, const StringArrayRequest& req) {
  auto [player, ban] = ReadBan(server, req);
  staff.saved.AccountBans[player.Id] = ban;
  player.IsBan = ban.Until > 0;  // The staff can also lift a ban.
  player.UnbanTime = ban.Until;
  player.BanReason = ban.Reason;
  if (!player.IsBan) return;
  server.PushTo(player.Id, MsgType::PLAYER_KICK_OUT);
  RemoveWithoutPenalty(server, player.Id);
  // Only logins and reconnects are barred, so a client that doesn't obey would go on over the links that it has.
  call.AfterReply([&server, id = player.Id] { server.CloseLinksOf(id); });
}
STAFF_ANSWER(PLAYER_GM_BAN, BanAccount)

void BanFromGames(LocalServer& server, StaffService& staff, const StringArrayRequest& req) {
  auto [player, ban] = ReadBan(server, req);
  staff.saved.GameBans[player.Id] = ban;
  if (ban.Until == 0) return;  // The ban was lifted.
  if (auto* match = server.Get<GameService>().MatchOf(player.Id))
    match->SendTo(match->SeatOf(player.Id), MsgType::GAME_KICK_OUT,
                  Filled<GameKickOutMsg>([&](auto& msg) { msg.GameId = match->game->Id; }));
  RemoveWithoutPenalty(server, player.Id);
  server.Get<MailService>().Send(player.Id, MailSender::System, "mail_barred", "mail_barred_text\n" + ban.Reason);
}
STAFF_ANSWER(PLAYER_GM_BAN_GAME, BanFromGames)

void BlockChat(LocalServer& server, StaffService& staff, const PlayerGMBlockChatRequest& req) {
  auto& player = server.GetPlayerToChange(req.PlayerId);
  player.BlockChatTime = LocalServer::Now() + req.BlockSeconds * int64_t{1000};
  player.BlockChatReason = req.BlockReason;
  // for when the server starts again
  staff.saved.ChatBlocks[player.Id] = {player.BlockChatTime, player.BlockChatReason};
}
STAFF_ANSWER(PLAYER_GM_BLOCK_CHAT, BlockChat)

// Gives the staff's own player these tasks of the table; none if one of them is unknown.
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
  player.AwardPlayerItem(msg->AwardDict, msg->SourceOperate);  // all but the medals
  AwardManager::ChangeMedals(player, msg->AwardDict.Get(PlayerItemType::Medal), msg->SourceOperate);
  server.PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, msg);
}
STAFF_ANSWER(PLAYER_ADD_PROP_DEBUG, GiveItems)

// ---- matches

Ref<LobbyInGamePlayerInfo> RowOf(const Match& match, const Seat& seat, float age) {
  auto row = New<LobbyInGamePlayerInfo>();
  row->PlayerId = seat.Id();
  row->Name = seat.player->Name;
  row->Level = seat.player->Level;
  row->Rank = seat.player->Rank;
  row->Style = seat.player->Style;
  row->GameId = match.game->Id;
  row->GameClassId = match.info.ClassId;
  row->GameType = match.order.listType;
  row->TimeElapsed = age;
  row->PlayerCount = std::ssize(match.seats);
  return row;
}

// One row for each player in a running match, a page at a time. The counts are those of all pages.
auto ListMatches(GameService& games, const PlayerGameListRequest& req) {
  constexpr int32_t kRowsPerPage = 20;
  constexpr float kTooLong = 1800;  // seconds
  auto rep = New<LobbyGameListResponse>();
  for (auto* match : games.Matches()) {
    if (match->phase == Match::Phase::Over) continue;
    float age = match->SecondsSince(/*time=*/0);  // A match's own clock begins with it.
    if (req.OnlyTimeExceed && age < kTooLong) continue;
    bool started = match->phase == Match::Phase::Playing;
    ++rep->GameCount;
    rep->GameStartCount += started;
    for (auto& seat : match->seats) {
      if (seat.hasLeft) continue;
      int32_t rowIndex = rep->PlayerCount;
      ++rep->PlayerCount;
      rep->GameStartPlayerCount += started;
      if (rowIndex / kRowsPerPage == req.Page) rep->PlayerList.push_back(RowOf(*match, seat, age));
    }
  }
  rep->CurrentPage = req.Page;
  rep->TotalPage = std::max(1, (rep->PlayerCount + kRowsPerPage - 1) / kRowsPerPage);
  return rep;
}
STAFF_ANSWER(PLAYER_REQUEST_GAME_LIST, ListMatches)

// Ends a match. Its players get no result, and nobody counts as having run away.
void DestroyMatch(GameService& games, const GMPlayerForceDestroyGameRequest& req) {
  auto* match = games.Find(req.GameId);
  Require(match && match->phase != Match::Phase::Over, ErrCode::GAME_NOT_EXISTS);
  match->Announce(MsgType::GAME_DESTROY);
  for (auto& seat : match->seats) {
    bool hasResult = seat.hasFinished;  // The player was out before the end, and his result stands.
    seat.hasFinished = true;
    // Nobody is fined for what may have been the fault of a match that hung.
    seat.longestIdleTime = 0;
    seat.totalTimeWithoutLink = 0;
    if (!seat.isRealPlayer || hasResult) continue;
    // Whoever has paid for the match with a ticket gets it back.
    bool hasPaid = match->order.payerId == seat.Id() && match->phase == Match::Phase::Playing;
    Reward ticket = hasPaid ? Reward{{match->order.costId, 1}} : Reward();
    games.server->Get<MailService>().Send(seat.Id(), MailSender::System, "mail_match_ended", "mail_match_ended_text",
                                          ticket);
  }
  for (auto& [id, player] : games.server->Players())
    if (games.MatchOf(id) == match || games.WatchedBy(id) == match) games.Leave(id);
  // When its last player left, the match has mostly ended by itself, won by the side that led, and a second end changes
  // nothing. This is for a match of robots alone, and for one that still had spectators then.
  match->Finish(kDraw);
}
STAFF_ANSWER(GM_FORCE_DESTROY_GAME, DestroyMatch)

// The services that run matches. Here there is only one.
auto ListNodes(LocalServer& server, GameService& games) {
  auto rep = New<LobbyGaMaInfoResponse>();
  auto& node = *rep->InfoList.emplace_back(New<LobbyGameManagerInfo>());
  node.Ip = "127.0.0.1";
  node.Port = server.GamePort();
  node.Handle = ServerFront::kGameManager;
  node.NodeId = 1;
  node.Weight = 1;
  node.Count = std::ssize(games.Matches());
  return rep;
}
STAFF_ANSWER(GM_QUERY_LOBBY_GAMA_INFO, ListNodes)

// Tells all clients the server's version. One that is older then asks its player for a restart.
auto UpdateVersion(LocalServer& server) {
  constexpr int32_t kNoticeId = 100;  // any number: the server sends no other notice
  server.Announce(MsgType::PLAYER_SERVER_VERSION_UPDATE, WithValue<StringMsg>(VersionManager::Version));
  auto notice = Filled<Notice>([](auto& it) {
    it.Id = kNoticeId;
    it.NoticeType = NoticeType::Immediately;
    it.Content = "notice_updated";
    it.RetryTimes = 2;  // how often it is shown
    it.Duration = 15;   // seconds from one time to the next
  });
  server.Announce(MsgType::NOTICE_ADD, Filled<NoticeAddMsg>([&](auto& msg) { msg.Notice = notice; }));
  constexpr int32_t kOnlyNode = 1;  // The reply lists the services that have the new version.
  return WithValue<IntArrayResponse>(List<int32_t>{kOnlyNode});
}
STAFF_ANSWER(PLAYER_GM_UPDATE_VERSION, UpdateVersion)

// Whom the player of the staff plays in his match. Refuses the request when there is none.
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

// Adds a robot that looks like the player, and is everybody's foe.
auto AddRobot(GameService& games, Player& player) {
  auto& own = OwnFighter(games, player);
  Pose start{own.match.RandomPositionNear(own.Pos(), /*radius=*/5)};
  auto& robot = own.match.Add<Fighter>(own.ClassId(), start, Fighter::kMonsterFaction);
  robot.SetRobotControl(true);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_ADD_ROBOT, AddRobot)

// Removes a thing of the staff's match, or kills a fighter there: the own one, or a random one of all.
auto DestroySomething(GameService& games, Player& player, const IntArrayRequest& req) {
  using enum OperDebugRandomDestroy::Kind;
  Require(req.ValArray.Count() == 1);
  auto& own = OwnFighter(games, player);
  auto& match = own.match;

  std::vector<Body*> found;
  switch (req.ValArray[0]) {
    case AnyWeapon:
      for (auto* weapon : match.All<WeaponBody>()) {
        bool canBeSeen = weapon->owner || weapon->IsOnGround();
        if (canBeSeen && !weapon->IsBall()) found.push_back(weapon);  // Without the ball there would be no game.
      }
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

  auto& victim = *found[match.RandomBelow(std::ssize(found))];
  if (auto* fighter = dynamic_cast<Fighter*>(&victim))
    fighter->Hurt(fighter->self.Hp());
  else
    match.Remove(victim);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_RANDOM_DESTROY, DestroySomething)

// While the switch "Insight" is on, the staff sees in its matches where the server has the fighters.
void StaffService::Step() {
  constexpr int64_t kEveryMs = 200;
  bool shows = saved.Switches.Get("Insight");
  if (!(shows || myShowsInsight) || !LocalServer::HasPassedSince(myLastInsight, kEveryMs)) return;
  myLastInsight = LocalServer::Now();
  // After the switch is off, the staff's clients get one empty list, which takes the marks away.
  myShowsInsight = shows;

  for (auto* match : server->Get<GameService>().Matches()) {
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
      // By this the client writes on its screen that it shows what the server sees. That stays until the match ends.
      match->SendTo(&seat, MsgType::GAME_DEBUG_COLLIDER_INFO, New<ColliderInfoMsg>());
    }
  }
}

}  // namespace

bool IsOffWall(LocalServer& server, const Text& fileName) {
  return server.Get<StaffService>().saved.OffWall.contains(fileName);
}

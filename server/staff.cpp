// What only the staff may ask. On its own link it logs in under the name of its phone, with any password, as it does
// into the game.

#include "core/to_number.h"
#include "gm/debug_requests.h"
#include "gm/gm_link.h"
#include "lobby/records.h"
#include "server/game/command.h"
#include "server/game/fighter.h"
#include "server/game/gear.h"
#include "server/rewards.h"
#include "sprays/records.h"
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
  if (call.msg.handle != GMNetUtils::kHandle) return server.GetPlayer(call.playerId).IsGM;
  return IsSigned(call) && call.msg.data.To<GMRequestData>().GmName == ServerFront::kStaffPhone;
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
STAFF_ANSWER(GM_CHANGE_SWITCH, Accept)

// ---- images

List<Ref<ImageInfo>> ImagesOf(LocalServer& server, ImageType type, ImageState state, int32_t playerId = -1) {
  List<Ref<ImageInfo>> found = Empty;
  for (auto& [id, player] : server.Players())
    for (auto& [name, image] : player->ImageURLDict)
      if (image->ImageType == type && image->State == state && (playerId == -1 || playerId == id))
        found.push_back(image);
  return found;
}

auto QueryImages(LocalServer& server, const GMImageGetRequest& req) {
  auto rep = New<GMImageGetResponse>();
  rep->Images = ImagesOf(server, req.ImageType, req.State, req.PlayerId);
  rep->TotalCount = rep->Images.Count();
  return rep;
}
STAFF_ANSWER(GM_QUERY_IMAGE, QueryImages)

void Review(LocalServer& server, const GMStringArrayRequest& req) {
  Require(req.List.Count() == 6);
  auto state = ValueOf<ImageState>(req.List[1]);
  auto owner = server.FindPlayer(Number<int32_t>(req.List[2]));
  Require(bool(owner), ErrCode::AAA_PLAYER_NOT_EXIST);
  auto image = owner->ImageURLDict.Get(req.List[0]);
  Require(image && state);
  image->ScoreFactor = Number<float>(req.List[3]);
  if (auto time = Number<int64_t>(req.List[4]); time != -1) image->Time = time;
  if (std::exchange(image->State, *state) == *state || image->ImageType != ImageType::Spray) return;
  auto msg = New<PlayerSprayStateMsg>();
  msg->FileName = image->FileName, msg->State = *state;
  server.PushTo(owner->Id, MsgType::PLAYER_SPRAY_STATE_CHANGE, msg);
}
STAFF_ANSWER(GM_IMAGE_REVIEW, Review)

auto QueryWall(LocalServer& server) {
  auto rep = New<SprayListResponse>();
  for (auto& image : ImagesOf(server, ImageType::Spray, ImageState::Pass))
    if (image->Like > 0) rep->List.push_back(image);
  std::ranges::sort(rep->List, std::greater(), [](auto& image) { return image->Like; });
  return rep;
}
STAFF_ANSWER(GM_SPRAY_WALL_QUERY_TOP, QueryWall)
STAFF_ANSWER(GM_SPRAY_WALL_QUERY, QueryWall)
STAFF_ANSWER(GM_SPRAY_WALL_RESORT, Accept)

void DeleteFromWall(LocalServer& server, const GMStringRequest& req) {
  for (auto& image : ImagesOf(server, ImageType::Spray, ImageState::Pass))
    if (image->FileName == req.Val) image->Like = 0;
}
STAFF_ANSWER(GM_SPRAY_WALL_DELETE, DeleteFromWall)

// ---- players: their records tell of it

void Ban(LocalServer& server, const StringArrayRequest& req) {
  Require(req.List.Count() == 3);
  auto& player = server.GetPlayer(Number<int32_t>(req.List[0]));
  double days = std::clamp(Number<double>(req.List[1]), 0.0, 36'500.0);
  player.IsBan = days > 0, player.UnbanTime = LocalServer::Now() + int64_t(days * 86'400'000),
  player.BanReason = req.List[2];
}
STAFF_ANSWER(PLAYER_GM_BAN, Ban)
STAFF_ANSWER(PLAYER_GM_BAN_GAME, Ban)

void BlockChat(LocalServer& server, const PlayerGMBlockChatRequest& req) {
  auto& player = server.GetPlayer(req.PlayerId);
  player.BlockChatTime = LocalServer::Now() + req.BlockSeconds * int64_t(1000),
  player.BlockChatReason = req.BlockReason;
}
STAFF_ANSWER(PLAYER_GM_BLOCK_CHAT, BlockChat)

auto GiveCollections(Player& player, const IntDictRequest& req) {
  return Rewarded(Give(player, req.Dict, DCSourceOperate::Debug));
}
STAFF_ANSWER(PLAYER_DEBUG_ACTIVE_COLLECTION, GiveCollections)

void GiveItems(LocalServer& server, Player& player, const GMAddPropRequest& req) {
  auto msg = New<PlayerAwardItemMsg>();
  msg->AwardDict = req.AwardDict, msg->Notify = req.NotifyClient, msg->SourceOperate = req.SourceOperate;
  player.AwardPlayerItem(msg->AwardDict, msg->SourceOperate);
  server.PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, msg);
}
STAFF_ANSWER(PLAYER_ADD_PROP_DEBUG, GiveItems)

// ---- matches

auto ListMatches(GameService& games, const PlayerGameListRequest& req) {
  auto rep = New<LobbyGameListResponse>();
  rep->TotalPage = 1;
  for (auto* match : games.Matches()) {
    if (match->phase == Match::Phase::Over || (req.OnlyTimeExceed && match->Since(0) < 1800)) continue;
    bool started = match->phase == Match::Phase::Playing;
    ++rep->GameCount, rep->GameStartCount += started;
    for (auto& seat : match->seats) {
      auto& row = *rep->PlayerList.emplace_back(New<LobbyInGamePlayerInfo>());
      row.PlayerId = seat.Id(), row.Name = seat.player->Name, row.Level = seat.player->Level,
      row.Rank = seat.player->Rank;
      row.GameId = match->game->Id, row.GameClassId = match->info.ClassId, row.GameType = match->order.listType;
      row.TimeElapsed = match->Since(0), row.PlayerCount = std::ssize(match->seats);
      ++rep->PlayerCount, rep->GameStartPlayerCount += started;
    }
  }
  return rep;
}
STAFF_ANSWER(PLAYER_REQUEST_GAME_LIST, ListMatches)

void EndMatch(GameService& games, const GMPlayerForceDestroyGameRequest& req) {
  auto* match = games.Find(req.GameId);
  Require(match && match->phase == Match::Phase::Playing);
  match->EndIn(0);
}
STAFF_ANSWER(GM_FORCE_DESTROY_GAME, EndMatch)

auto ListNodes(LocalServer& server, GameService& games) {
  auto rep = New<LobbyGaMaInfoResponse>();
  auto& node = *rep->InfoList.emplace_back(New<LobbyGameManagerInfo>());
  node.Ip = "127.0.0.1", node.Port = server.GamePort(), node.Handle = ServerFront::kGameManager;
  node.NodeId = node.Weight = 1, node.Count = std::ssize(games.Matches());
  return rep;
}
STAFF_ANSWER(GM_QUERY_LOBBY_GAMA_INFO, ListNodes)

auto UpdateVersion() { return Carrying<IntArrayResponse>(List<int32_t>{1}); }
STAFF_ANSWER(PLAYER_GM_UPDATE_VERSION, UpdateVersion)

Fighter& OwnFighter(GameService& games, const Player& player) {
  auto* match = games.MatchOf(player.Id);
  Require(match && match->SeatOf(player.Id)->fighter, ErrCode::CHARACTER_NOT_EXIST);
  return *match->SeatOf(player.Id)->fighter;
}

auto SetSpeed(GameService& games, Player& player, const DebugSpeedRequest& req) {
  auto& hero = OwnFighter(games, player).self;
  hero.PropDict[PropType::Speed] = req.Speed;
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_ADD_SPEED, SetSpeed)

auto DestroySomething(GameService& games, Player& player, const IntArrayRequest& req) {
  using enum OperDebugRandomDestroy::Kind;
  Require(req.ValArray.Count() == 1);
  int32_t kind = req.ValArray[0];
  auto& own = OwnFighter(games, player);
  auto& match = own.match;
  auto& whose = kind >= OwnWeapon ? own : *match.fighters[match.Below(std::ssize(match.fighters))];
  if (kind == AnyCharacter || kind == OwnCharacter)
    whose.Hurt(whose.self.Hp());
  else if (whose.weapon)
    match.Remove(*whose.weapon);
  return New<GameResponseData>();
}
STAFF_ANSWER(GAME_DEBUG_RANDOM_DESTROY, DestroySomething)

}  // namespace

#include "server/local_server.h"

#include "account/records.h"
#include "account/saved_logins.h"
#include "net/records.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/new_players.h"
#include "server/news.h"
#include "server/object_store.h"
#include "server/service.h"
#include "startup/version_manager.h"

std::vector<ServiceKind>& ServiceKind::All() {
  static std::vector<ServiceKind> all;
  return all;
}
Map<int32_t, Handlers::Run>& Handlers::All() {
  static Map<int32_t, Run> all;
  return all;
}

// The player server listens at `port`, the game server at the next one, and the storage at the one after that.
LocalServer::LocalServer(int port, std::filesystem::path folder, Start start)
    : ServerFront(port),
      myDatabase(folder.empty() ? nullptr : std::make_unique<Database>(folder)),
      myStore(std::make_unique<ObjectStore>(port ? port + 2 : 0, myDatabase.get())) {
  for (auto& kind : ServiceKind::All()) {
    auto service = kind.make();
    service->server = this;
    myServices[*kind.type] = std::move(service);
  }
  for (auto& [code, run] : Handlers::All()) {
    answers[code] = [this, run](Call& call) {
      auto reply = run(*this, call);
      // The link may break before the reply arrives. The player is then told again of the rewards in it.
      if (reply && call.errCode == 0) Get<NewsService>().NoteReply(call.playerId, *reply);
      return reply;
    };
  }

  // The reply tells with which account the player has logged in. A client that reads of a guest's account (FAST) asks
  // him to link a real one before he can buy anything. Who starts as Ann is spared that: a guest's reply then tells of
  // no account.
  for (int32_t code : {ReqType::AAA_LOGIN, ReqType::AAA_LOGIN_BY_COOKIE, ReqType::AAA_LOGIN_BY_PLAYER_ID}) {
    answers[code] = [this, logIn = answers.at(code)](Call& call) {
      // Apps of other versions may know other members of the same records.
      auto version = call.Get("Version");
      bool isOther = version.IsString() && VersionManager::NeedFullUpdate(VersionManager::Version, version.AsString());
      Require(!isOther, ErrCode::AAA_FULL_UPDATE);

      auto rep = logIn(call).As<AAALoginResponse>();
      if (!FindPlayer(rep->PlayerId)) CreatePlayer(rep->PlayerId)->LastConnectTime = Now();
      if (!newPlayersAreBeginners && rep->ThirdpartyType == LoginType::FAST) return rep;
      auto account = New<AccountData>();
      account->PlayerId = rep->PlayerId;
      account->ThirdpartyId = rep->ThirdpartyId;
      account->ThirdpartyType = rep->ThirdpartyType;
      rep->AccountData = account;
      return rep;
    };
  }
  // Data that can't be read is told at once. Without any to read, the server starts when it is first asked for a
  // player.
  if (myDatabase && start == Start::AtOnce) StartOnce();
}

LocalServer::~LocalServer() {
  if (!myDatabase || !myHasStarted) return;
  myDatabase->Write(CollectRows(/*all=*/false));  // Only this removes the rows of entries that are gone.
  // All rows, in case that somebody has changed one behind the back of its SavedMap.
  myDatabase->Write(CollectRows(/*all=*/true));
}

template <class F>
void LocalServer::EachService(F step) const {
  for (auto& kind : ServiceKind::All()) Guard([&] { step(*myServices.at(*kind.type)); });
}

void LocalServer::Update() {
  ServerFront::Update();
  if (myHasStarted) EachService([](Service& service) { service.Step(); });
  if (!myDatabase || !myHasStarted) return;

  constexpr int64_t kSaveEvery = 10'000;               // ms
  bool hasPushed = std::exchange(myHasPushed, false);  // What a player was told that he has must outlast a crash.
  if (hasPushed || HasPassedSince(mySaveTime, kSaveEvery)) Save();
}

// ---- players

// Loads what is saved and starts the services. Called by all that needs the players; only the first call does anything.
void LocalServer::StartOnce() {
  if (myHasStarted) return;
  myHasStarted = true;
  if (myDatabase) Load();
  for (int32_t id = kFirstSampleId; IsSamplePlayer(id); ++id)
    if (!myPlayers.All.contains(id)) CreatePlayer(id);
  EachService([](Service& service) { service.Started(); });
  if (myDatabase && Save()) myDatabase->MakeCopy();
}

const LocalServer::PlayerMap& LocalServer::Players() {
  StartOnce();
  return myPlayers.All;
}

Ref<Player> LocalServer::FindPlayerToChange(int32_t id) {
  StartOnce();
  return myPlayers.All.Get(id);
}

Ptr<const Player> LocalServer::FindPlayer(int32_t id) { return Players().Read(id); }

const Player& LocalServer::GetPlayer(int32_t id) {
  auto player = FindPlayer(id);
  Require(bool(player), ErrCode::PLAYER_NOT_EXIST);
  return *player;
}

Player& LocalServer::GetPlayerToChange(int32_t id) {
  auto player = FindPlayerToChange(id);
  Require(bool(player), ErrCode::PLAYER_NOT_EXIST);
  return *player;
}

std::vector<const Player*> LocalServer::OnlinePlayers() {
  std::vector<const Player*> online;
  for (auto& [id, player] : Players())
    if (IsOnline(id)) online.push_back(player);
  return online;
}

Ref<Player> LocalServer::CreatePlayer(int32_t id) {
  Ref<Player> player;
  if (IsSamplePlayer(id))
    player = MakeSamplePlayer(id);
  else if (id == kStaffId)
    player = MakeStaffPlayer();
  else
    player = MakeNewPlayer(newPlayersAreBeginners);
  player->Id = id;
  bool isTaken = std::ranges::any_of(myPlayers.All, [&](auto& other) { return other.second->Name == player->Name; });
  // Newcomers have no name yet. They choose one themselves.
  if (isTaken && !player->Name.empty()) player->Name += std::to_string(id);
  player->IsServerCopy = true;  // Nothing on the screen follows this record.
  player->Init();               // reckons his properties and his level from what stands in the record
  myPlayers.All[id] = player;
  EachService([&](Service& service) { service.PlayerCreated(*player); });
  return player;
}

// `msg` is sent to the player's client after this, and brings it his record.
void LocalServer::AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) {
  auto player = FindPlayerToChange(playerId);
  if (!player) player = CreatePlayer(playerId);
  bool isReconnect = !msg.EnterLobby;  // A client that has only lost its link stays where it is.
  // A client that is back gets both calls: first what still belongs to the record that it has, then the new record is
  // made ready.
  if (isReconnect) EachService([&](Service& service) { service.PlayerReconnecting(*player); });
  EachService([&](Service& service) { service.PlayerConnecting(*player); });
  player->LastConnectTime = Now();  // only now, as some services ask how long he was away
  msg.Player = player;
  call.AfterReply([this, player, isReconnect] {
    EachService([&](Service& service) { service.PlayerConnected(*player, isReconnect); });
  });
}

// `isPlayerLink`: it was the link to the player server. During a match a player has a second one, to the match.
void LocalServer::LinkLost(const NetPeer& peer, int32_t playerId, bool isPlayerLink) {
  EachService([&](Service& service) { service.LinkLost(peer); });
  auto player = isPlayerLink ? FindPlayerToChange(playerId) : nullptr;
  if (!player) return;
  player->LastConnectTime = Now();  // From now on he is away.
  EachService([&](Service& service) { service.PlayerDisconnected(*player); });
}

// ---- saving and loading

std::vector<LocalServer::SavedPart> LocalServer::SavedParts() {
  std::vector<SavedPart> parts{{"logins", TypeOf<Logins>, &logins}, {"players", TypeOf<SavedPlayers>, &myPlayers}};
  for (auto& kind : ServiceKind::All())
    if (kind.savedType) parts.push_back({kind.name, kind.savedType, kind.savedOf(*myServices.at(*kind.type))});
  return parts;
}

static std::string TextOf(Bytes bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
static Bytes BytesOf(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

// The name of an entry's part: "GuildService.Guilds". The rest of the service is the row without a key of
// "GuildService".
static std::string RowsName(std::string_view part, std::string_view member) {
  return fmt::format("{}.{}", part, member);
}

// The rows that may have changed since the last save, or all of them.
std::vector<Database::Row> LocalServer::CollectRows(bool all) {
  std::vector<Database::Row> rows;
  for (auto& part : SavedParts()) {
    WireWriter rest;
    // This writes all members but the SavedMaps, whose entries follow as rows of their own.
    part.type->write(rest, part.object);
    rows.push_back({std::string(part.name), "", TextOf(rest.Written())});
    VisitSavedRows(*part.type, part.object, [&](std::string_view member, SavedRows& saved) {
      auto take = [&, name = RowsName(part.name, member)](Bytes key, Bytes value) {
        rows.push_back({name, TextOf(key), TextOf(value)});
      };
      if (all)
        saved.CollectAllRows(take);
      else
        saved.CollectRows(take);
    });
  }
  return rows;
}

// While nothing can be saved, only these requests are answered. They change nothing that is saved, or nothing that a
// player would miss after a crash.
static bool IsAnsweredWithoutSaving(int32_t reqType) {
  using R = ReqType;
  static const Set<int32_t> answered{
      R::AAA_LOGIN_BY_COOKIE, R::AAA_LOGIN_BY_PLAYER_ID, R::PM_CONNECT, R::PM_RECONNECT, R::GAMA_CONNECT,
      R::LQ_ADD_TO_QUEUE, R::CLIENT_LOG, R::PLAYER_PING, R::PLAYER_LOGOUT, R::PLAYER_CLIENT_FOCUS,
      R::PLAYER_FRAME_RATE_RECORD,
      // what only reads
      R::PLAYER_CHAT_GET_CHANNELS, R::PLAYER_CHAT_PRIVATE_QUERY, R::PLAYER_CHAT_PRIVATE_QUERY_UNREAD,
      R::PLAYER_COMPETITION_QUERY, R::PLAYER_COMPETITION_QUERY_TOP, R::PLAYER_FRIEND_SEARCH, R::PLAYER_GET_ACTIVITY,
      R::PLAYER_GET_BLOCK_LIST, R::PLAYER_GET_DETAIL, R::PLAYER_GET_FANS, R::PLAYER_GET_FRIENDS,
      R::PLAYER_GET_GAME_RECORD, R::PLAYER_GET_GUILD, R::PLAYER_GET_GUILD_INVITE_LIST, R::PLAYER_GET_LIVE_GAME_LIST,
      R::PLAYER_GET_MULTI_RELATION, R::PLAYER_GET_OSS_TOKEN, R::PLAYER_GET_RANK_HISTORY, R::PLAYER_GET_RECOMMEND_GUILDS,
      R::PLAYER_GET_RELATION, R::PLAYER_INFO_GET, R::PLAYER_INFO_GET_STATUS, R::PLAYER_MAIL, R::PLAYER_NOTIFICATION_GET,
      R::PLAYER_REQUEST_GAME_LIST, R::PLAYER_SEARCH, R::PLAYER_SEARCH_GUILD, R::PLAYER_TEAM_GET_PUBLISH_DATA,
      R::PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, R::PLAYER_TOP_GET, R::PLAYER_TOP_GET_RANKING, R::PLAYER_UPDATE_STATUS,
      R::VIDEO_GET_BULLETS, R::VIDEO_GET_LIST, R::VIDEO_GET_SELF, R::VIDEO_SEARCH,
      // what ends something in memory
      R::PLAYER_EXIT_GAME, R::PLAYER_EXIT_OBSERVE_GAME, R::GAMA_PLAYER_EXIT, R::PLAYER_TEAM_LEAVE};
  return answered.contains(reqType);
}

// The error code for a request that would change something while nothing can be saved; 0 for any other.
int32_t LocalServer::RefusalOf(const Call& call) {
  if (!myDatabase) return 0;
  StartOnce();  // A server that waits for its first request hasn't loaded the logins yet.
  if (IsAnsweredWithoutSaving(call.msg.msgType()) || myDatabase->CanWrite()) return 0;
  // Tries to save, so that the next requests may pass. This one is refused even if that works. It may be a purchase for
  // which the player asks again because the reply was held back. The first purchase is then saved just now, and he
  // would pay twice.
  Save();
  return ErrCode::SQL_UPDATE_FAIELD;
}

// Whether the reply may go out now. If it may not, it is held back until saving is possible again.
bool LocalServer::SaveChanges(const Call& call) { return Save() || IsAnsweredWithoutSaving(call.msg.msgType()); }

bool LocalServer::Save() {
  if (!myDatabase || !myHasStarted) return true;
  mySaveTime = Now();
  if (!myDatabase->Write(CollectRows(/*all=*/false))) return false;
  for (auto& part : SavedParts())
    VisitSavedRows(*part.type, part.object, [](std::string_view, SavedRows& saved) { saved.RowsWereSaved(); });
  SendHeldReplies();  // those that had to wait until this was saved
  return true;
}

std::vector<std::string> LocalServer::FindPartsToSave() {
  std::vector<std::string> parts;
  for (auto& row : CollectRows(/*all=*/false)) parts.push_back(row.part);
  return parts;
}

std::vector<std::string> LocalServer::FindUnsavedParts() {
  Save();  // This writes all that is known to have changed. What differs after it has changed unnoticed.
  std::vector<std::string> parts;
  for (auto& [part, key, value] : CollectRows(/*all=*/true))
    if (myDatabase->ReadRow(part, key) != value) parts.push_back(part);
  return parts;
}

// Reads into a new object first, so that bytes which can't be read leave nothing behind.
void LocalServer::ReadPart(const SavedPart& part, WireReader& in) {
  auto& memory = *part.type->container;
  std::unique_ptr<void, void (*)(void*)> read(memory.copy(nullptr), memory.drop);  // A copy of null is an empty object.
  part.type->read(in, read.get());
  part.type->copy(/*from=*/read.get(), /*to=*/part.object);
}

// What can't be read, as after a change of its class, is set aside and told. The rest is still of use.
void LocalServer::Load() {
  // Hands each row of the part to `read`, with its key.
  auto load = [&](const std::string& part, auto read) {
    std::vector<std::string> unreadable;
    myDatabase->Read(part, [&](std::string_view key, std::string_view value) {
      try {
        WireReader in(BytesOf(value));
        read(key, in);
      } catch (const std::exception& error) {
        LogUtils::Error("a row of {} can't be read, and is set aside: {}", part, error.what());
        unreadable.emplace_back(key);
      }
    });
    for (auto& key : unreadable) myDatabase->SetRowAside(part, key);
  };

  for (auto& part : SavedParts()) {
    load(std::string(part.name), [&](std::string_view, WireReader& in) { ReadPart(part, in); });
    VisitSavedRows(*part.type, part.object, [&](std::string_view member, SavedRows& saved) {
      load(RowsName(part.name, member), [&](std::string_view key, WireReader& in) {
        WireReader keyReader(BytesOf(key));
        saved.ReadRow(keyReader, in);
      });
    });
  }
  for (auto& [id, player] : myPlayers.All) {
    // `player` can only be read. `at` gives the record to change. Nothing on the screen follows this copy of it.
    myPlayers.All.at(id)->IsServerCopy = true;
    // No new account may get the id of a player. Those of the staff and the sample players (IsReserved) are never
    // given.
    if (!IsReserved(id)) logins.LastId = std::max(logins.LastId, id);
  }
}

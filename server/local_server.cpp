#include "server/local_server.h"

#include "account/records.h"
#include "account/saved_logins.h"
#include "net/records.h"
#include "protocol/req_type.h"
#include "server/new_players.h"
#include "server/object_store.h"
#include "server/saved_files.h"
#include "server/service.h"

std::vector<ServiceKind>& ServiceKind::All() {
  static std::vector<ServiceKind> all;
  return all;
}
Map<int32_t, Handlers::Run>& Handlers::All() {
  static Map<int32_t, Run> all;
  return all;
}

LocalServer::LocalServer(int port, std::filesystem::path folder)
    : ServerFront(port),
      myFiles(folder.empty() ? nullptr : std::make_unique<SavedFiles>(folder)),
      myStore(std::make_unique<ObjectStore>(port ? port + 2 : 0, folder)) {
  for (auto& kind : ServiceKind::All()) (myServices[*kind.type] = kind.make())->server = this;
  for (auto& [code, run] : Handlers::All()) answers[code] = [this, run](Call& call) { return run(*this, call); };
  // Ann's quick login tells of no account, which spares her the binding before a purchase.
  for (int32_t code : {ReqType::AAA_LOGIN, ReqType::AAA_LOGIN_BY_COOKIE, ReqType::AAA_LOGIN_BY_PLAYER_ID})
    answers[code] = [this, logIn = answers.at(code)](Call& call) {
      auto rep = logIn(call).As<AAALoginResponse>();
      if (!newPlayersAreBeginners && rep->ThirdpartyType == LoginType::FAST) return rep;
      auto& account = *(rep->AccountData = New<AccountData>());
      account.PlayerId = rep->PlayerId;
      account.ThirdpartyId = rep->ThirdpartyId;
      account.ThirdpartyType = rep->ThirdpartyType;
      return rep;
    };
  if (myFiles) StartOnce();
}

LocalServer::~LocalServer() { Save(); }

template <class F>
void LocalServer::EachService(F step) const {
  for (auto& kind : ServiceKind::All()) Guard([&] { step(*myServices.at(*kind.type)); });
}

void LocalServer::Update() {
  ServerFront::Update();
  if (myHasStarted) EachService([](Service& service) { service.Step(); });
  if (std::exchange(myHasPushed, false)) Save();  // what he has been told that he has, he has after a crash, too
}

// ---- players

void LocalServer::StartOnce() {
  if (std::exchange(myHasStarted, true)) return;
  if (myFiles) Load();
  for (int32_t id = kFirstSampleId; IsSamplePlayer(id); ++id)
    if (!myPlayers.contains(id)) CreatePlayer(id);
  EachService([](Service& service) { service.Started(); });
}

const Map<int32_t, Ref<Player>>& LocalServer::Players() {
  StartOnce();
  return myPlayers;
}

Player& LocalServer::GetPlayer(int32_t id) {
  auto player = FindPlayer(id);
  Require(bool(player), ErrCode::PLAYER_NOT_EXIST);
  return *player;
}

Ref<Player> LocalServer::CreatePlayer(int32_t id) {
  auto player = IsSamplePlayer(id) ? MakeSamplePlayer(id)
                : id == kStaffId   ? MakeStaffPlayer()
                                   : MakeNewPlayer(newPlayersAreBeginners);
  player->Id = id;
  bool taken = std::ranges::any_of(myPlayers, [&](auto& other) { return other.second->Name == player->Name; });
  if (taken && !player->Name.empty()) player->Name += std::to_string(id);
  player->IsServerCopy = true;
  player->Init();
  myPlayers[id] = player;
  EachService([&](Service& service) { service.PlayerCreated(*player); });
  return player;
}

void LocalServer::AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) {
  auto player = FindPlayer(playerId);
  if (!player) player = CreatePlayer(playerId);
  bool isReconnect = !msg.EnterLobby;
  if (isReconnect) EachService([&](Service& service) { service.PlayerReconnecting(*player); });
  EachService([&](Service& service) { service.PlayerConnecting(*player); });
  player->LastConnectTime = Now();
  msg.Player = player;
  call.AfterReply([this, player, isReconnect] {
    EachService([&](Service& service) { service.PlayerConnected(*player, isReconnect); });
  });
}

void LocalServer::LinkLost(const NetPeer& peer, int32_t playerId, bool isPlayerLink) {
  EachService([&](Service& service) { service.LinkLost(peer); });
  if (auto player = FindPlayer(playerId); player && isPlayerLink)
    EachService([&](Service& service) { service.PlayerDisconnected(*player); });
}

// ---- what is kept: a file each for the logins, the players and every service

void LocalServer::Save() {
  if (!myFiles || !myHasStarted) return;
  auto save = [&](std::string_view name, auto write) {
    Guard([&] {
      WireWriter out;
      write(out);
      myFiles->Write(std::string(name), {reinterpret_cast<const char*>(out.Written().data()), out.Size()});
    });
  };
  save("logins", [&](WireWriter& out) { Codec<Logins>::Write(out, logins); });
  save("players", [&](WireWriter& out) { Codec<decltype(myPlayers)>::Write(out, myPlayers); });
  for (auto& kind : ServiceKind::All())
    if (kind.write) save(kind.name, [&](WireWriter& out) { kind.write(*myServices.at(*kind.type), out); });
}

void LocalServer::Load() {
  auto load = [&](std::string_view name, auto read) {
    myFiles->Read(std::string(name), [&](std::string_view bytes) {
      WireReader in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
      read(in);
      if (in.BytesLeft() > 0) throw AccessError("more stands in it than was kept");
    });
  };
  load("logins", [&](WireReader& in) {
    bool described = (in.Peek() & 0xf0) == 0x90;
    Logins read;
    Map<Text, int32_t> earlier;
    described ? Codec<Logins>::Read(in, read) : Codec<decltype(earlier)>::Read(in, earlier);
    if (!described) read.LoadOldFormat(std::move(earlier));
    logins = std::move(read);
  });
  load("players", [&](WireReader& in) {
    decltype(myPlayers) players;
    Codec<decltype(players)>::Read(in, players);
    for (auto& [id, player] : players)
      if (!player || player->Id != id) throw AccessError("it has lost a player");
    myPlayers = std::move(players);
  });
  for (auto& [id, player] : myPlayers) {
    player->IsServerCopy = true;
    if (!IsReserved(id)) logins.LastId = std::max(logins.LastId, id);
  }
  for (auto& kind : ServiceKind::All())
    if (kind.read) load(kind.name, [&](WireReader& in) { kind.read(*myServices.at(*kind.type), in); });
}

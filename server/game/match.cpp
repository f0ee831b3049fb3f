#include "server/game/match.h"

#include <fmt/format.h>

#include "collection/collection_manager.h"
#include "core/const.h"
#include "core/random_utils.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/game_modes.h"
#include "model/status_actions.h"
#include "model/team.h"
#include "server/game/gear.h"
#include "server/game/mode.h"
#include "server/game/replay.h"
#include "server/game/scenery.h"
#include "server/game/terrain.h"
#include "server/object_store.h"
#include "spectating/records.h"

namespace sim {

// The count-down is shorter than the clients reckon, so it is dated back; there must be time before it for that.
constexpr float kHeadStart = Const::WAIT_COUNT_DOWN_TIME, kCountDown = 3.9f;
constexpr float kLoadTime = 30;     // that a player has for his scene
constexpr float kReturnTime = 10;   // and for a new link
constexpr float kResultTime = 600;  // that he may look at the result

Match::Match(GameService& service, const MatchOrder& order, int32_t id)
    : service(service),
      order(order),
      game(GameManager::CreateGame(order.gameClassId)),
      heldInfo(game->Info().get()),
      ground(info),
      mySteps(static_cast<int64_t>(kHeadStart) * kStepsASecond),
      myChance(order.seed.value_or(static_cast<uint32_t>(RandomUtils::Range(0, INT32_MAX)))) {
  game->Id = id;
  game->InitTime = LocalServer::Now() - Now();
  game->GameListType = order.listType;
  game->CostId = order.costId;
  game->Fingerprint = fmt::format("{}-{}", id, game->InitTime);
  game->WeaponLimitList = info.DependWeaponList;
  if (info.EnableGridTerrain) game->GridTerrain = New<GameGridTerrain>();
  game->OnAfterDeserialize();
  if (game->GridTerrain) terrain = std::make_unique<Terrain>(*this);
  for (int32_t faction = 0; faction < info.FactionPlayerCount.Count(); ++faction) SetScore(faction, 0);

  mode = Mode::All().at(info.GameType)(*this);
  for (auto& placed : info.EntityList)
    if (placed.Tag.empty())  // the others are the mode's
      Guard(
          [&] { Spawn(placed.ClassId, placed.Pos, placed.Rot == Quaternion() ? Quaternion::Identity() : placed.Rot); });
  ground.OpenCampOnly(info.HasWait);
  TakeSeats();
}

Match::~Match() = default;

// ---- time

void Match::CatchUp(int64_t clock) {
  auto due = (clock - game->InitTime) * kStepsASecond / 1000;
  constexpr int64_t kMostBehind = 10 * kStepsASecond;  // when the clock leaps, what lay between is left out
  mySteps = std::max(mySteps, due - kMostBehind);
  while (mySteps < due) Step();
}

void Match::Step() {
  ++mySteps;
  if (phase == Phase::Over) return;
  // While it is played, what fails stops nothing else.
  auto run = [this](auto&& step) { phase == Phase::Playing ? void(Guard(step)) : step(); };
  while (!myTimers.empty() && myTimers.begin()->first <= Now() && phase != Phase::Over)
    run(myTimers.extract(myTimers.begin()).mapped());
  if (phase == Phase::Choosing) Wait();
  for (size_t i = 0; i < myBodies.size() && phase != Phase::Over; ++i)
    if (!myBodies[i]->gone) Guard([&body = *myBodies[i]] { body.Step(); });
  if (phase == Phase::Playing && terrain) run([this] { terrain->Step(); });
  if (phase == Phase::Playing) run([this] { mode->Step(); });
  if (phase == Phase::Playing && Now() >= myEndTime) Finish(mode->Leader());

  for (auto& body : myBodies)
    if (body->gone && body->IsKept()) myGone.push_back(std::move(body));
  std::erase_if(myBodies, [](auto& body) { return !body || body->gone; });
}

void Match::After(float seconds, std::function<void()> step) { myTimers.emplace(Now() + Ms(seconds), std::move(step)); }

// ---- chance

float Match::Random(float from, float to) {
  constexpr int32_t kFine = 1 << 20;
  return from + (to - from) * static_cast<float>(Below(kFine)) / kFine;
}

int32_t Match::Draw(const List<int32_t>& ids, const List<int32_t>& weights) {
  int32_t drawn = 0, total = 0;
  for (size_t i = 0; i < ids.size(); ++i) {
    int32_t weight = i < weights.size() ? weights[i] : 1;
    if (weight > 0 && Below(total += weight) < weight) drawn = ids[i];
  }
  return drawn;
}

Vector3 Match::Around(Vector3 center, float radius) {
  Vector3 dir = Ahead(Quaternion::Euler(0, Random(0, 360), 0));
  return ground.Nearest(center + dir * (radius * Random(0.5f, 1)));
}

// ---- seats

static List<int32_t> Heroes() {
  List<int32_t> heroes;
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character)) heroes.push_back(hero->Id);
  return heroes;
}

void Match::TakeSeats() {
  auto room = [&](int32_t faction) {
    return info.FactionPlayerCount[static_cast<size_t>(faction)] - std::ranges::count(seats, faction, &Seat::Faction);
  };
  int32_t factions = info.FactionPlayerCount.Count();
  for (bool named : {true, false})
    for (auto& seat : order.seats) {
      if (named != (seat.faction >= 0)) continue;
      int32_t faction = std::max(0, seat.faction);
      while (!named && faction < factions && room(faction) == 0) ++faction;
      Require(faction < factions && room(faction) > 0 && !SeatOf(seat.playerId), ErrCode::GAME_FULL);
      bool real = !LocalServer::IsSample(seat.playerId) && service.server->FindPlayer(seat.playerId);
      AddSeat(seat.playerId, faction, seat.teamId, real);
    }

  int32_t next = Below(LocalServer::kSampleCount);
  for (int32_t faction = 0; faction < factions; ++faction) {
    if (!order.fillWithRobots && std::ranges::count(seats, faction, &Seat::Faction) > 0) continue;
    auto spare = order.mostASide > 0 ? std::max(0, info.FactionPlayerCount[faction] - order.mostASide) : 0;
    while (room(faction) > spare && seats.size() < LocalServer::kSampleCount)
      if (int32_t id = LocalServer::kFirstSampleId + next++ % LocalServer::kSampleCount; !SeatOf(id))
        AddSeat(id, faction, 0, false);
  }
  for (auto& seat : seats) {
    while (!seat.real && seat.lineUp.contains(0))
      if (int32_t hero = Draw(Heroes(), {}); !seat.lineUp.contains(hero)) seat.lineUp[seat.lineUp.IndexOf(0)] = hero;
    if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->PlayerCharacterIdsDict[seat.Id()] = seat.lineUp;
    if (!seat.real || info.AutoSelectCharacter) EndChoice(seat);
  }
}

void Match::AddSeat(int32_t playerId, int32_t faction, int32_t teamId, bool real) {
  auto index = static_cast<int32_t>(std::ranges::count(seats, faction, &Seat::Faction));
  auto& seat = seats.emplace_back();
  seat.real = real, seat.index = index;
  seat.player = Filled<TeamPlayerInfo>([&](auto& it) { it.Index = index; });
  seat.chooseUntil = Now() + Ms(kLoadTime + Const::CHANGE_CHARACTER_TIMEOUT);
  seat.lineUp.resize(static_cast<size_t>(mode->HeroCount()));

  auto& it = *seat.player;
  auto record = service.server->FindPlayer(playerId);
  auto& player = record ? *record : service.server->GetPlayer(LocalServer::kFirstSampleId);
  it.PlayerId = playerId, it.Faction = faction, it.TeamId = teamId, it.IsRobot = !real, it.GameConn = real ? -1 : 0;
  it.Name = player.Name, it.Icon = player.Icon, it.Gender = player.Gender, it.Title = player.Title;
  it.Level = player.Level, it.Rank = player.Rank, it.Score = player.Score(), it.Season = player.Season;
  it.WinActionId = player.WinActionId, it.LoseActionId = player.LoseActionId, it.MVPActionId = player.MVPActionId;
  it.GuildId = player.GuildId, it.CreditScore = player.CreditScore(), it.IsGM = player.IsGM;
  it.AutoAim = player.AutoAim, it.RefuseObserve = player.RefuseObserve;
  it.HeroExpDict = player.HeroExpDict, it.SkillLevelDict = player.SkillLevelDict;
  it.WeaponKits = player.GetWeaponKitDict(), it.WeaponSkins = player.WeaponSkins;
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::Character))
    it.ActiveCharacterIds.push_back(id);
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::CharacterSkin))
    it.ActiveCharacterSkinIds.push_back(id);

  seat.data = Filled<GamePlayerData>([&](auto& data) { data.PlayerId = playerId, data.Faction = faction; });
  game->PlayerDataHandler->AddGameData(seat.data);
}

Seat* Match::SeatOf(int32_t playerId) {
  for (auto* group : {&mySpectators, &seats})
    for (auto& seat : *group)
      if (seat.Id() == playerId && !seat.left) return &seat;
  return nullptr;
}

int32_t Match::SpectatorCount() const {
  return static_cast<int32_t>(std::ranges::count(mySpectators, false, &Seat::left));
}

void Match::AddSpectator(int32_t playerId) {
  auto& seat = mySpectators.emplace_back();
  seat.player = Filled<GamePlayerInfo>([&](auto& it) { it.PlayerId = playerId; });
  seat.watches = seat.settled = true;
}

List<Ref<GamePlayerInfo>> Match::Players() const {
  List<Ref<GamePlayerInfo>> players = Empty;
  for (auto& seat : seats) players.push_back(seat.player);
  return players;
}

List<Ref<GameEntity>> Match::Entities() const {
  List<Ref<GameEntity>> entities = Empty;
  for (auto* body : All<Body>()) body->Refresh(), entities.push_back(body->entity);
  return entities;
}

void Match::Connect(Seat& seat, const ServerFront::Link& link) {
  constexpr int kEntitiesAPush = 40;
  seat.link = link;
  TellOne(&seat, MsgType::GAME_START, Filled<GameStartMsg>([&](auto& msg) {
    msg.Handle = ServerFront::kGameManager + 1, msg.TargetGame = game, msg.Time = LocalServer::Now();
    msg.IsObserve = seat.watches, msg.Faction = seat.Faction();
  }));
  TellOne(&seat, MsgType::GAME_PLAYER_ADD, Filled<PlayerListMsg>([&](auto& msg) { msg.PlayerList = Players(); }));
  auto entities = Entities();
  for (auto from = entities.begin(); from != entities.end();) {
    auto first = std::exchange(from, from + std::min<ptrdiff_t>(kEntitiesAPush, entities.end() - from));
    TellOne(&seat, MsgType::GAME_ENTITY_ADD,
            Filled<EntityListAppearMsg>([&](auto& msg) { msg.EntityList = {first, from}; }));
  }
  if (terrain) TellOne(&seat, MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, terrain->Cells());
  TellOne(&seat, MsgType::GAME_START_COMPLETE, Carrying<GameIntMsg>(seat.watches ? 0 : seat.Id()));
  if (phase == Phase::Playing) mode->Rejoined(seat);
  if (seat.watches) return;

  Tell(MsgType::GAME_PLAYER_GAMECONN, List{seat.Id(), seat.player->GameConn = 1});
  if (seat.fighter) seat.fighter->Automate(false);
  for (auto* shop : All<Shop>()) shop->Greet(seat);
}

// A robot plays for him meanwhile. A count-down is called off, so that he can be back for the start.
void Match::Disconnect(Seat& seat) {
  seat.link = nullptr;
  if (seat.watches || phase == Phase::Over) return;
  Tell(MsgType::GAME_PLAYER_GAMECONN, List{seat.Id(), seat.player->GameConn = -1});
  if (seat.fighter) {
    seat.fighter->Automate(true);
    Tell(MsgType::GAME_SKILL_INDICATE_END, seat.fighter->Id());  // he can't end what he was aiming
  }
  if (phase != Phase::CountDown) return;
  phase = Phase::Choosing, seat.chooseUntil = Now() + Ms(kReturnTime);
  game->RelativeWaitCountTime = 0;
  Tell(MsgType::GAME_WAIT_COUNT_DOWN_END);
}

void Match::Leave(Seat& seat) {
  Disconnect(seat);
  seat.left = true;
  if (seat.watches || phase == Phase::Over) return;
  if (phase == Phase::Playing) Tell(MsgType::GAME_PLAYER_REMOVE, seat.Id());
  seat.chooseUntil = 0;
  if (std::ranges::none_of(seats, [](auto& other) { return other.real && !other.left; })) Finish(mode->Leader());
}

// ---- the choice of heroes, and the start

void Match::Ready(Seat& seat) {
  if (seat.watches || seat.player->SelectedCharacter) return void(seat.chooseUntil = 0);
  seat.chooseUntil = std::min(seat.chooseUntil, Now() + Ms(Const::CHANGE_CHARACTER_TIMEOUT));
  TellOne(&seat, MsgType::GAME_CHANGE_CHARACTER_TIME,
          Carrying<GameLongMsg>(game->ToAbsoluteTime(seat.chooseUntil - Ms(Const::CHANGE_CHARACTER_TIMEOUT))));
}

// `id` is that of a hero, of a skin or of a card that lends a hero; 0 empties the slot.
int32_t Match::Choose(Seat& seat, int32_t id, int32_t slot) {
  if (!seat.lineUp.Has(slot)) return ErrCode::REQUEST_ERROR;
  if (game->Started && info.ChangeCharactorOnlyOnce) return ErrCode::GAME_CHANGE_CHARACTER_WHEN_STARTED;
  int32_t card = 0;
  if (id != 0) {
    auto owned = CollectionManager::GetCollectionInfo(id);
    if (!owned || !service.server->GetPlayer(seat.Id()).ExistCollection(id)) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
    if (owned->CollectionType == CollectionType::HeroExperienceCard) card = std::exchange(id, owned->CharacterId);
    auto hero = GameEntityManager::GetInfo<CharacterInfo>(id);
    if (!hero || !hero->IsPlayer) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
  }
  return Put(seat, id, card, slot), 0;
}

void Match::Put(Seat& seat, int32_t id, int32_t card, int32_t slot) {
  seat.player->CharacterClassId = seat.lineUp[static_cast<size_t>(slot)] = id;
  seat.player->ExperienceCardId = card;
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->SetLineUp(seat.Id(), slot, id);
  Tell(MsgType::GAME_CHANGE_CHARACTER, List{seat.Id(), id, card, slot});
}

int32_t Match::Confirm(Seat& seat) {
  if (std::ranges::count(seat.lineUp, 0) == seat.lineUp.Count()) return ErrCode::GAME_CHARACTER_NOT_SELECTED;
  EndChoice(seat);
  seat.chooseUntil = 0;
  return 0;
}

void Match::EndChoice(Seat& seat) {
  if (std::ranges::count(seat.lineUp, 0) == seat.lineUp.Count()) {
    auto& player = service.server->GetPlayer(seat.Id());
    int32_t usual = Heroes().contains(player.CharacterClassId) ? player.CharacterClassId : Heroes()[0];
    if (Choose(seat, player.GetSelectedSkin(usual), 0) != 0) seat.lineUp[0] = usual;
  }
  for (int32_t hero : Heroes()) {  // places that he left empty are filled, also with heroes that he doesn't own
    auto isHim = [&](int32_t id) {
      return id == hero || (id && CollectionManager::GetCollectionInfo(id)->CharacterId == hero);
    };
    if (seat.lineUp.contains(0) && std::ranges::none_of(seat.lineUp, isHim)) Put(seat, hero, 0, seat.lineUp.IndexOf(0));
  }
  int32_t first = seat.lineUp[0];
  if (seat.player->CharacterClassId != first) Put(seat, first, 0, 0);
  seat.player->SelectingCharacter = false, seat.player->SelectedCharacter = true;
  Tell(MsgType::GAME_CHANGE_CHARACTER_END, seat.Id());

  if (seat.fighter && seat.fighter->ClassId() != first && (!game->Started || !info.ChangeCharactorOnlyOnce))
    Enter(seat, first, {seat.fighter->Pos(), seat.fighter->Rot()});
  else if (!seat.fighter && info.HasWait)
    Enter(seat, first, {Around(info.WaitPos, info.WaitPosRange)});
}

void Match::Wait() {
  bool all = true;
  for (auto& seat : seats) {
    if (!seat.real) continue;
    if (Now() < seat.chooseUntil)
      all = false;
    else if (!seat.player->SelectedCharacter)
      EndChoice(seat);
  }
  if (!all) return;
  phase = Phase::CountDown;
  game->RelativeWaitCountTime = Now() - Ms(Const::WAIT_COUNT_DOWN_TIME - kCountDown);
  Tell(MsgType::GAME_WAIT_COUNT_DOWN, game->RelativeWaitCountTime);
  After(kCountDown, [this, since = game->RelativeWaitCountTime] {
    if (game->RelativeWaitCountTime == since) Begin();
  });
}

void Match::Begin() {
  for (auto& seat : seats)
    if (seat.lineUp.contains(0)) EndChoice(seat);  // he has taken a hero out again
  ground.OpenCampOnly(false);
  mode->Enter();
  game->RelativeStartTime = Now();
  myReplay = std::make_unique<Replay>(*Filled<GameRecordHead>(
      [&](auto& head) { head.Game = game, head.PlayerList = Players(), head.EntityList = Entities(); }));
  game->Started = true;
  phase = Phase::Playing, peace = false;
  if (myEndTime == 0) EndIn(info.GameOvertime);
  Tell(MsgType::GAME_WAIT_END, Now());
  for (auto* fighter : fighters)
    if (!fighter->seat) fighter->TellPlace();  // clients have kept it on the ground that was open so far
  for (auto& seat : seats)                     // their titles are shown
    if (seat.fighter && seat.player->Title > 0) seat.fighter->Status(New<AppearActionEntity>(), kStep);
  if (terrain)  // the file has no other place for them
    myReplay->Note(MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, 0, *terrain->Cells());
  StartSpawning(*this);
  mode->Begin();
  Guard([&] { service.OnBegun(*this); });
}

// ---- bodies

Body& Match::Adopt(std::unique_ptr<Body> body) {
  body->Refresh();
  if (myComing)
    myComing->EntityList.push_back(body->entity);
  else
    Tell<EntityAppearMsg>(MsgType::GAME_ENTITY_APPEAR, [&](auto& msg) { msg.Entity = body->entity; });
  return *myBodies.emplace_back(std::move(body));
}

void Match::AtOnce(const std::function<void()>& spawn) {
  myComing = New<EntityListAppearMsg>();
  Guard(spawn);  // what has come is told
  if (auto all = std::exchange(myComing, nullptr); !all->EntityList.empty())
    Tell(MsgType::GAME_ENTITY_LIST_APPEAR, all);
}

Body& Match::Spawn(int32_t classId, Vector3 pos, Quaternion rot) { return SpawnBody(*this, classId, pos, rot); }

Fighter& Match::Enter(Seat& seat) { return Enter(seat, seat.player->CharacterClassId, mode->StartOf(seat)); }

Fighter& Match::Enter(Seat& seat, int32_t classId, const Pose& at) {
  auto& fighter = Add<Fighter>(classId, at, seat.Faction(), &seat);
  auto* last = std::exchange(seat.fighter, &fighter);
  seat.player->CharacterClassId = classId, seat.player->CharacterId = fighter.Id();
  TellOne(&seat, MsgType::GAME_ME_CHARACTER_CREATE, Carrying<GameIntMsg>(fighter.Id()));
  fighter.Automate(!seat.link || (last && last->robot));
  if (last && last->Alive()) Remove(*last);  // the fallen are still counted by the clients
  return fighter;
}

void Match::Remove(Body& body) {
  if (std::exchange(body.gone, true)) return;
  body.Removing();
  std::erase(targets, &body);
  game->RemoveEntity(body.Id());
  auto* fighter = dynamic_cast<Fighter*>(&body);
  Tell<EntityDisappearMsg>(MsgType::GAME_ENTITY_DISAPPEAR, [&](auto& msg) {
    msg.EntityId = body.Id();
    msg.Immediate = fighter && fighter->self.Hp() > 0;  // it would stand around
  });
}

Body* Match::Find(int32_t entityId) const {
  for (auto& body : myBodies)
    if (body->Id() == entityId && !body->gone) return body.get();
  return nullptr;
}

// ---- what the clients are told

void Match::Tell(int32_t type, const Ref<GSerializable>& msg) {
  if (phase == Phase::Over) return;
  if (myReplay) myReplay->Note(type, Now() - game->RelativeStartTime, *msg);
  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) TellOne(&seat, type, msg);
}

void Match::Tell(int32_t type, const List<int32_t>& values) {
  Tell<GameIntListMsg>(type, [&](auto& msg) { msg.ValList = values; });
}

void Match::TellOne(const Seat* seat, int32_t type, const Ref<GSerializable>& msg) {
  if (seat && seat->link) service.server->PushOver(seat->link, type, msg);
}

// ---- counts

void Match::SetScore(int32_t faction, int32_t score) {
  game->FactionScoreRecorder->UpdateFactionScore(faction, score);
  Tell<FactionScoreUpdateMsg>(MsgType::GAME_FACTION_SCORE_UPDATE,
                              [&](auto& msg) { msg.Faction = faction, msg.Score = score; });
}

void Match::TellData(const Seat& seat) {
  Tell<GameDataUpdateMsg>(MsgType::GAME_DATA_UPDATE, [&](auto& msg) { msg.CharacterGameDataList = {seat.data}; });
}

void Match::CountKill(Fighter& dead, Fighter* killer, const std::vector<Fighter*>& helpers) {
  constexpr int32_t kExp = 120, kExpALevel = 30, kBigLevel = 4;
  constexpr float kComboTime = 8;
  auto credit = [&](Fighter& fighter, bool kills) {
    if (!fighter.seat || !fighter.IsFoeOf(dead)) return;
    auto& data = *fighter.seat->data;
    ++(kills ? data.KillCount : data.HelpCount);
    if (dead.seat) {
      TellOne(fighter.seat, MsgType::GAME_KILL_CONTRIBUTE, Filled<KillContributeMsg>([&](auto& msg) {
                msg.PlayerId = fighter.PlayerId(), msg.IsKiller = kills, msg.Hp = kills ? 1 : 0.5f;
                msg.Revenge = kills && data.LastKillerId == dead.PlayerId(), msg.KillBig = dead.self.Level >= kBigLevel;
                msg.KillCount = data.KillCount;
              }));
      if (kills) {
        auto& seat = *fighter.seat;
        seat.combo = Since(std::exchange(seat.lastKillTime, Now())) < kComboTime ? seat.combo + 1 : 1;
        data.LastKillId = dead.PlayerId(), ++data.OnceKillCount;
        Tell<KillDataMsg>(MsgType::GAME_KILL_DATA, [&](auto& msg) {
          msg.KillerId = seat.Id(), msg.DeadId = dead.PlayerId();
          msg.NoDieKillCount = data.OnceKillCount, msg.ComboKillCount = seat.combo;
        });
        if (!seat.real && data.OnceKillCount > 1) fighter.Say("^_^");
      }
    }
    TellData(*fighter.seat);
    fighter.Gain([&](auto& gain) {
      gain.Exp = (kExp + kExpALevel * dead.self.Level) / (kills ? 1 : 2) / (dead.seat ? 1 : 3);
      gain.Money = kills ? mode->KillMoney(dead) : 0;
      gain.UseGlobalEffect = false;
    });
  };
  if (dead.seat) {
    auto& data = *dead.seat->data;
    ++data.DieCount, data.OnceKillCount = 0, data.LastKillerId = killer ? killer->PlayerId() : 0;
    TellData(*dead.seat);
    Tell<GameDulIntMsg>(MsgType::GAME_KILL, [&](auto& msg) { msg.Val1 = data.PlayerId, msg.Val2 = data.LastKillerId; });
  }
  if (killer) credit(*killer, true);
  for (auto* helper : helpers)
    if (helper->seat != killer->seat) credit(*helper, false);  // not a hero of his that fell before
}

// ---- the end

MatchResult Match::Result(int32_t winFaction) {
  MatchResult result{game->Id, order, &info, winFaction, game->FactionScoreRecorder->FactionScoreDict};
  result.startTime = game->StartTime(), result.endTime = game->ToAbsoluteTime(Now());
  result.fingerprint = game->Fingerprint;
  int32_t kills = 0, most = 1;
  for (auto& seat : seats) kills += seat.data->KillCount, most = std::max(most, seat.data->KillCount);
  for (auto& seat : seats) {
    auto& data = *seat.data;
    data.GameScore = Formula::CALC_KDA(data.KillCount + data.Goal, data.HelpCount + data.Assistant, data.DieCount,
                                       data.KillFriendCount, kills / static_cast<int32_t>(seats.size()), most);
    bool win = seat.Faction() == winFaction;
    result.lines.push_back({seat.player, seat.data, win, false, seat.left && !seat.settled,
                            win ? 1 : std::max(winFaction < 0 ? 1 : 2, mode->RankOf(seat.Faction()))});
  }
  auto merit = [](auto& line) { return std::pair(line.win, line.data->GameScore); };
  if (phase == Phase::Over) std::ranges::max_element(result.lines, {}, merit)->mvp = true;
  return result;
}

static List<int32_t> Mvp(const MatchResult& result) {
  List<int32_t> ids = Empty;
  for (auto& line : result.lines)
    if (line.mvp) ids.push_back(line.player->PlayerId);
  return ids;
}

void Match::Settle(Seat& seat) { Settle(seat, Result(-1)); }

void Match::Settle(Seat& seat, const MatchResult& result) {
  if (!seat.real || std::exchange(seat.settled, true) || seat.left) return;
  auto& line = *std::ranges::find(result.lines, seat.player, &MatchResult::Line::player);
  auto msg = Filled<PlayerGameCompleteMsg>([&](auto& it) {
    it.WinFaction = result.winFaction, it.Win = line.win, it.Mvp = Mvp(result);
    it.Rank = line.rank - 1;  // clients count from 0
    it.GameScore = static_cast<int16_t>(seat.data->GameScore);
    for (auto& other : seats) it.CharacterGameDataList.push_back(other.data);
    it.OtherData = mode->OtherData(result), it.Fingerprint = result.fingerprint;
  });
  PlayerResult share{service.server->GetPlayer(seat.Id()), result, line, *msg};
  Guard([&] { service.OnPlayerResult(share); });
  if (seat.link) service.server->PushTo(seat.Id(), MsgType::PLAYER_GAME_COMPLETE, msg);
}

void Match::Finish(int32_t winFaction) {
  if (phase == Phase::Over) return;
  peace = true;
  for (auto* fighter : fighters) {
    fighter->Halt();
    if (fighter->Alive() && fighter->CanBeMoved()) fighter->TellPlace();
  }
  phase = Phase::Over;
  myEndTime = Now();
  if (!game->Started) {  // there is no result to tell: who still waits learns of the end when he links again
    for (auto* group : {&seats, &mySpectators})
      for (auto& seat : *group)
        if (seat.link) seat.link->Close();
    return;
  }

  auto result = Result(winFaction);
  auto outcome = Filled<GameCompleteMsg>([&](auto& msg) { msg.WinFaction = winFaction, msg.Mvp = Mvp(result); });
  myReplay->Note(MsgType::GAME_GAME_COMPLETE, Now() - game->RelativeStartTime, *outcome);
  auto file = myReplay->File(result.endTime - result.startTime);
  result.replayName = fmt::format("replay_{}.bin", game->Fingerprint.c_str());
  file.shrink_to_fit();
  result.replaySize = static_cast<int64_t>(file.size());
  service.server->Store().Put(result.replayName, std::move(file));
  myReplay = nullptr;

  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) TellOne(&seat, MsgType::GAME_GAME_COMPLETE, outcome);
  for (auto& seat : seats) Settle(seat, result);
  Guard([&] { service.OnFinished(result); });
}

bool Match::IsDone() const {
  if (phase != Phase::Over) return false;
  auto stays = [](auto& seat) { return bool(seat.link); };
  return Since(myEndTime) > kResultTime ||
         (std::ranges::none_of(seats, stays) && std::ranges::none_of(mySpectators, stays));
}

}  // namespace sim

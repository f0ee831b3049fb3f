#include "server/game/match.h"

#include <fmt/format.h>

#include "collection/collection_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "core/random_utils.h"
#include "events/celebration_manager.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/game_modes.h"
#include "model/robot_info.h"
#include "model/status_actions.h"
#include "model/team.h"
#include "protocol/const.h"
#include "server/game/gear.h"
#include "server/game/mode.h"
#include "server/game/replay.h"
#include "server/game/scenery.h"
#include "server/game/terrain.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "spectating/records.h"

namespace sim {

// The count-down is shorter than the clients reckon, so it is dated back; there must be time before it for that.
constexpr float kClientCountDown = Const::WAIT_COUNT_DOWN_TIME, kCountDown = 3.9f;
constexpr float kTimeToLoadScene = 30;       // that a player has for his scene
constexpr float kTimeToReconnect = 10;       // and for a new link
constexpr float kTimeToSeeResult = 600;      // that he may look at the result
constexpr float kTimeToLeaveChallenge = 60;  // in a challenge that is off

Match::Match(GameService& service, const MatchOrder& order, int32_t id)
    : service(service),
      order(order),
      game(GameManager::CreateGame(order.gameClassId)),
      heldInfo(game->Info().get()),
      ground(info),
      mySteps(static_cast<int64_t>(kClientCountDown) * kStepsASecond),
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
  ground.LimitToCamp(info.HasWait);
  FillSeats();
}

Match::~Match() = default;

// ---- time

void Match::CatchUp(int64_t clock) {
  auto dueSteps = (clock - game->InitTime) * kStepsASecond / 1000;
  constexpr int64_t kMostBehind = 10 * kStepsASecond;  // when the clock leaps, what lay between is left out
  mySteps = std::max(mySteps, dueSteps - kMostBehind);
  while (mySteps < dueSteps) Step();
}

void Match::Step() {
  ++mySteps;
  if (phase == Phase::Over) return;
  // While it is played, what fails stops nothing else.
  auto run = [this](auto&& step) { phase == Phase::Playing ? void(Guard(step)) : step(); };
  while (!myTimers.empty() && myTimers.begin()->first <= Now() && phase != Phase::Over)
    run(myTimers.extract(myTimers.begin()).mapped());
  if (phase == Phase::Choosing) TryStartCountDown();
  // Who comes later in a step has seen the others move, so each comes first and last in turn.
  bool backwards = mySteps % 2 == 1;
  for (size_t i = 0, count = myBodies.size(); i < myBodies.size() && phase != Phase::Over; ++i)
    if (auto& body = *myBodies[backwards && i < count ? count - 1 - i : i]; !body.gone) Guard([&] { body.Step(); });
  if (phase == Phase::Playing && terrain) run([this] { terrain->Step(); });
  if (phase == Phase::Playing) run([this] { mode->Step(); });
  if (phase == Phase::Playing)
    for (auto& seat : seats) {
      if (seat.isRealPlayer && !seat.link && !seat.hasFinished) seat.totalTimeWithoutLink += kStepTime;
      if (seat.link && seat.fighter) seat.longestIdleTime = std::max(seat.longestIdleTime, seat.fighter->IdleTime());
    }
  if (phase == Phase::Playing && Now() >= myEndTime) Finish(mode->LeadingFaction());

  for (auto& body : myBodies)
    if (body->gone && body->IsKept()) myRemovedBodies.push_back(std::move(body));
  std::erase_if(myBodies, [](auto& body) { return !body || body->gone; });
}

void Match::After(float seconds, std::function<void()> step) {
  myTimers.emplace(Now() + ToMilliseconds(seconds), std::move(step));
}

// ---- chance

float Match::Random(float from, float to) {
  constexpr int32_t kFine = 1 << 20;
  return from + (to - from) * static_cast<float>(RandomBelow(kFine)) / kFine;
}

int32_t Match::RandomId(const List<int32_t>& ids, const List<int32_t>& weights) {
  int32_t drawn = 0, total = 0;
  for (size_t i = 0; i < ids.size(); ++i) {
    int32_t weight = i < weights.size() ? weights[i] : 1;
    if (weight > 0 && RandomBelow(total += weight) < weight) drawn = ids[i];
  }
  return drawn;
}

Vector3 Match::RandomPositionNear(Vector3 center, float radius) {
  Vector3 dir = Ahead(Quaternion::Euler(0, Random(0, 360), 0));
  return ground.Nearest(center + dir * (radius * Random(0.5f, 1)));
}

// ---- seats

static List<int32_t> AllHeroes() {
  List<int32_t> heroes;
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character)) heroes.push_back(hero->Id);
  return heroes;
}

void Match::FillSeats() {
  auto freeSeats = [&](int32_t faction) {
    return info.FactionPlayerCount[static_cast<size_t>(faction)] - std::ranges::count(seats, faction, &Seat::Faction);
  };
  int32_t factions = info.FactionPlayerCount.Count();
  for (bool hasFaction : {true, false})
    for (auto& seat : order.seats) {
      if (hasFaction != (seat.faction >= 0)) continue;
      int32_t faction = std::max(0, seat.faction);
      while (!hasFaction && faction < factions && freeSeats(faction) == 0) ++faction;
      Require(faction < factions && freeSeats(faction) > 0 && !SeatOf(seat.playerId), ErrCode::GAME_FULL);
      if (service.server->FindPlayer(seat.playerId))
        AddSeat(seat.playerId, faction, seat.teamId, !LocalServer::IsSamplePlayer(seat.playerId));
      else
        AddRobot(faction, seat.teamId);
    }

  for (int32_t faction = 0; faction < factions; ++faction) {
    if (!order.fillWithRobots && std::ranges::count(seats, faction, &Seat::Faction) > 0) continue;
    auto keptFree =
        order.factionSizeLimit > 0 ? std::max(0, info.FactionPlayerCount[faction] - order.factionSizeLimit) : 0;
    while (freeSeats(faction) > keptFree && AddRobot(faction)) {
    }
  }
  for (auto& seat : seats) SetRobotRank(seat);  // now that all real players are known
}

// That of the real players, and so much more or less as the table says for how they have fared.
std::optional<int32_t> Match::WantedRobotRank(int32_t faction) const {
  int32_t count = 0, sum = 0;
  auto style = GameStyle::Normal;
  for (auto& seat : seats) {
    if (!seat.isRealPlayer || seat.hasLeft) continue;
    if (++count == 1) style = seat.player->Style;
    sum += std::max(seat.player->Rank, service.server->GetPlayer(seat.Id()).HideRank);
  }
  if (count == 0) return {};
  auto row = GameRobotManager::GetInfo(info.ClassId, order.listType, style, sum / count, 0);
  return sum / count + (row ? row->FactionRobotInfos[static_cast<size_t>(faction)].RankAdd : 0);
}

// It stays a little better or worse than the others, as it is on the board of ranks, and its hero has grown with it.
void Match::SetRobotRank(Seat& seat) {
  constexpr int32_t kOwn = 2;
  seat.robotRank = seat.player->Rank;
  if (seat.isRealPlayer) return;
  if (auto wanted = WantedRobotRank(seat.Faction()))
    seat.robotRank = std::max(1, std::clamp(seat.robotRank, *wanted - kOwn, *wanted + kOwn));
  int32_t level = std::min(seat.robotRank, Const::HERO_MAX_LEVEL);
  for (int32_t hero : AllHeroes())
    seat.player->HeroExpDict[hero] = level > 1 ? HeroLevelManager::GetLevelExp(hero, level) : 0;
}

bool Match::AddRobot(int32_t faction, int32_t teamId) {
  List<int32_t> candidates = Empty, weights = Empty;  // whose rank is near is drawn more often
  auto wantedRank = WantedRobotRank(faction);
  for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id) {
    if (SeatOf(id) || std::ranges::count(order.seats, id, &MatchOrder::OrderedSeat::playerId) > 0) continue;
    int32_t gap = wantedRank ? service.server->GetPlayer(id).Rank - *wantedRank : 0;
    candidates.push_back(id);
    weights.push_back(1 + 1000 / (1 + gap * gap));
  }
  if (!candidates.empty()) AddSeat(RandomId(candidates, weights), faction, teamId, false);
  return !candidates.empty();
}

void Match::AddSeat(int32_t playerId, int32_t faction, int32_t teamId, bool real) {
  auto isTaken = [&](int32_t index) {
    return std::ranges::count(seats, std::pair(faction, index),
                              [](auto& seat) { return std::pair(seat.Faction(), seat.indexInFaction); }) > 0;
  };
  int32_t index = 0;
  while (isTaken(index)) ++index;
  auto& seat = seats.emplace_back();
  seat.isRealPlayer = real;
  seat.indexInFaction = index;
  seat.player = Filled<TeamPlayerInfo>([&](auto& it) { it.Index = index; });
  seat.choiceDeadline = Now() + ToMilliseconds(kTimeToLoadScene + Const::CHANGE_CHARACTER_TIMEOUT);
  seat.lineUp.resize(static_cast<size_t>(mode->HeroCount()));

  auto& it = *seat.player;
  auto& player = service.server->GetPlayer(playerId);
  it.PlayerId = playerId;
  it.Faction = faction;
  it.TeamId = teamId;
  it.IsRobot = !real;
  it.GameConn = real ? -1 : 0;
  it.Name = player.Name;
  it.Icon = player.Icon;
  it.Gender = player.Gender;
  it.Title = player.Title;
  it.Level = player.Level;
  it.Rank = player.Rank;
  it.Score = player.Score();
  it.Season = player.Season;
  it.WinActionId = player.WinActionId;
  it.LoseActionId = player.LoseActionId;
  it.MVPActionId = player.MVPActionId;
  if (real && info.HasStyle)
    it.Style =
        player.GetGameStyleInfo(info.ClassId)->GetNextStyle(player.Rank, order.listType == GameListType::Ranking);
  it.GuildId = player.GuildId;
  it.CreditScore = player.CreditScore();
  it.IsGM = player.IsGM;
  it.AutoAim = player.AutoAim;
  it.RefuseObserve = player.RefuseObserve;
  if (auto played = player.DataGameRecord.Get(info.ClassId)) it.GameConWinCount[info.ClassId] = played->ConWinCount;
  it.HeroExpDict = player.HeroExpDict;
  it.SkillLevelDict = player.SkillLevelDict;
  it.WeaponKits = player.GetWeaponKitDict();
  it.WeaponSkins = player.WeaponSkins;
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::Character))
    it.ActiveCharacterIds.push_back(id);
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::CharacterSkin))
    it.ActiveCharacterSkinIds.push_back(id);

  seat.data = Filled<GamePlayerData>([&](auto& data) {
    data.PlayerId = playerId;
    data.Faction = faction;
  });
  game->PlayerDataHandler->AddGameData(seat.data);

  SetRobotRank(seat);
  while (!real && seat.lineUp.contains(0)) seat.lineUp[seat.lineUp.IndexOf(0)] = ChooseRobotHero(seat);
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->PlayerCharacterIdsDict[playerId] = seat.lineUp;
  Announce<PlayerListMsg>(MsgType::GAME_PLAYER_ADD, [&](auto& msg) { msg.PlayerList = {seat.player}; });
  Announce<GameDataAddMsg>(MsgType::GAME_DATA_ADD, [&](auto& msg) { msg.CharacterGameData = seat.data; });
  if (!real || info.AutoSelectCharacter) EndChoice(seat);
}

// One that his side hasn't, as long as there is one, in a costume that he owns or without.
int32_t Match::ChooseRobotHero(const Seat& seat) {
  auto heroOf = [](int32_t id) { return id == 0 ? 0 : CollectionManager::GetCollectionInfo(id)->CharacterId; };
  Set<int32_t> heroesOfSide;
  for (auto& mate : seats)
    if (mate.Faction() == seat.Faction())
      for (int32_t id : mate.lineUp) heroesOfSide.Add(heroOf(id));
  List<int32_t> newHeroes = Empty, heroesOfMates = Empty;
  for (int32_t hero : AllHeroes())
    if (!heroesOfSide.contains(hero))
      newHeroes.push_back(hero);
    else if (!std::ranges::count(seat.lineUp, hero, heroOf))
      heroesOfMates.push_back(hero);
  int32_t hero = RandomId(newHeroes.empty() ? heroesOfMates : newHeroes, {});
  List<int32_t> looks{hero};
  for (int32_t skin : seat.player->ActiveCharacterSkinIds)
    if (heroOf(skin) == hero) looks.push_back(skin);
  return RandomId(looks, {});
}

Seat* Match::SeatOf(int32_t playerId) {
  for (auto* group : {&mySpectators, &seats})
    for (auto& seat : *group)
      if (seat.Id() == playerId && !seat.hasLeft) return &seat;
  return nullptr;
}

int32_t Match::SpectatorCount() const {
  return static_cast<int32_t>(
      std::ranges::count_if(mySpectators, [](auto& it) { return !it.hasLeft && !it.hasLostLink; }));
}

void Match::AddSpectator(int32_t playerId) {
  auto& seat = mySpectators.emplace_back();
  seat.player = Filled<GamePlayerInfo>([&](auto& it) { it.PlayerId = playerId; });
  seat.isSpectator = seat.hasFinished = true;
}

List<Ref<GamePlayerInfo>> Match::PlayerRecords() const {
  List<Ref<GamePlayerInfo>> players = Empty;
  for (auto& seat : seats) players.push_back(seat.player);
  return players;
}

List<Ref<GameEntity>> Match::EntityRecords() const {
  List<Ref<GameEntity>> entities = Empty;
  for (auto* body : All<Body>()) {
    body->Refresh();
    entities.push_back(body->entity);
  }
  return entities;
}

void Match::Connect(Seat& seat, const ServerFront::Link& link) {
  constexpr int kEntitiesAPush = 40;
  seat.link = link;
  seat.hasLostLink = false;
  SendTo(&seat, MsgType::GAME_START, Filled<GameStartMsg>([&](auto& msg) {
    msg.Handle = ServerFront::kGameManager + 1;
    msg.TargetGame = game;
    msg.Time = LocalServer::Now();
    msg.IsObserve = seat.isSpectator;
    msg.Faction = seat.Faction();
  }));
  SendTo(&seat, MsgType::GAME_PLAYER_ADD, Filled<PlayerListMsg>([&](auto& msg) { msg.PlayerList = PlayerRecords(); }));
  for (auto& other : seats)
    if (other.hasLeft) SendTo(&seat, MsgType::GAME_PLAYER_REMOVE, WithValue<GameIntMsg>(other.Id()));
  auto entities = EntityRecords();
  for (auto from = entities.begin(); from != entities.end();) {
    auto first = std::exchange(from, from + std::min<ptrdiff_t>(kEntitiesAPush, entities.end() - from));
    SendTo(&seat, MsgType::GAME_ENTITY_ADD,
           Filled<EntityListAppearMsg>([&](auto& msg) { msg.EntityList = {first, from}; }));
  }
  if (terrain) {
    SendTo(&seat, MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, terrain->Cells());
    SendTo(&seat, MsgType::GAME_GRID_TERRAIN_CLEAR_LIST, terrain->BareCells());
  }
  SendTo(&seat, MsgType::GAME_START_COMPLETE, WithValue<GameIntMsg>(seat.isSpectator ? 0 : seat.Id()));
  if (phase == Phase::Playing) mode->PlayerConnected(seat);
  if (seat.isSpectator) return;

  Announce(MsgType::GAME_PLAYER_GAMECONN, List{seat.Id(), seat.player->GameConn = 1});
  if (seat.fighter) {
    seat.fighter->EndAction(MyActionType::Offline);
    seat.fighter->SetRobotControl(false);
  }
  for (auto* shop : All<Shop>()) shop->Greet(seat);
}

// A robot plays for him meanwhile. A count-down is called off, so that he can be back for the start.
void Match::Disconnect(Seat& seat) {
  seat.link = nullptr;
  seat.hasLostLink = true;
  if (seat.isSpectator || phase == Phase::Over) return;
  Announce(MsgType::GAME_PLAYER_GAMECONN, List{seat.Id(), seat.player->GameConn = -1});
  if (seat.fighter) {
    seat.fighter->SetRobotControl(true);
    Announce(MsgType::GAME_SKILL_INDICATE_END, seat.fighter->Id());  // he can't end what he was aiming
  }
  if (phase != Phase::CountDown) return;
  phase = Phase::Choosing;
  seat.choiceDeadline = Now() + ToMilliseconds(kTimeToReconnect);
  game->RelativeWaitCountTime = 0;
  Announce(MsgType::GAME_WAIT_COUNT_DOWN_END);
}

void Match::Leave(Seat& seat) {
  Disconnect(seat);
  seat.hasLeft = true;
  if (seat.isSpectator || phase == Phase::Over) return;
  bool onlyRobotsLeft = std::ranges::none_of(seats, [](auto& other) { return other.isRealPlayer && !other.hasLeft; });
  if (onlyRobotsLeft) return Finish(mode->LeadingFaction());
  Announce(MsgType::GAME_PLAYER_REMOVE, seat.Id());
  if (phase != Phase::Playing) return FreeSeat(seat);

  mode->PlayerLeft(seat);
  List<int32_t> factionsLeft = Empty;
  for (int32_t faction = 0; faction < info.FactionPlayerCount.Count(); ++faction)
    if (HasMembers(faction)) factionsLeft.push_back(faction);
  if (factionsLeft.size() == 1 && info.FactionPlayerCount.size() > 1) Finish(factionsLeft[0]);
}

bool Match::HasMembers(int32_t faction) const {
  return std::ranges::any_of(seats, [&](auto& seat) { return seat.Faction() == faction && !seat.hasLeft; });
}

bool Match::IsChallenge() const {
  return order.listType == GameListType::Solo || order.listType == GameListType::Guild;
}

// Before the start his place is free again. In a challenge it stays so.
void Match::FreeSeat(Seat& seat) {
  int32_t faction = seat.Faction();
  if (seat.fighter) Remove(*seat.fighter);
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->PlayerCharacterIdsDict.erase(seat.Id());
  game->PlayerDataHandler->RemoveGameData(seat.Id());
  Announce<GameDataRemoveMsg>(MsgType::GAME_DATA_REMOVE, [&](auto& msg) { msg.PlayerId = seat.Id(); });
  std::erase_if(seats, [&](auto& other) { return &other == &seat; });
  if (!IsChallenge() && (order.fillWithRobots || !HasMembers(faction))) AddRobot(faction);
  if (!HasMembers(faction)) After(kTimeToLeaveChallenge, [this] { Finish(-1); });  // by then the others have gone, too
}

// ---- the choice of heroes, and the start

void Match::StartChoiceTimer(Seat& seat) {
  if (seat.isSpectator || seat.player->SelectedCharacter) return void(seat.choiceDeadline = 0);
  seat.choiceDeadline = std::min(seat.choiceDeadline, Now() + ToMilliseconds(Const::CHANGE_CHARACTER_TIMEOUT));
  SendTo(&seat, MsgType::GAME_CHANGE_CHARACTER_TIME,
         WithValue<GameLongMsg>(
             game->ToAbsoluteTime(seat.choiceDeadline - ToMilliseconds(Const::CHANGE_CHARACTER_TIMEOUT))));
}

// `id` is that of a hero, of a skin or of a card that lends a hero; 0 empties the slot.
// Whether the carnival's cards lend their heroes now.
static bool IsCarnivalOn() {
  auto carnival = CelebrationManager::FindActiveCelebration(DateTime::Now(), CelebrationType::Carnival);
  return carnival && DateTime::Now() > carnival->Config<CarnivalConfig>().CarnivalStartTime;
}

int32_t Match::ChooseHero(Seat& seat, int32_t id, int32_t slot) {
  if (!seat.lineUp.HasIndex(slot)) return ErrCode::REQUEST_ERROR;
  if (game->Started && info.ChangeCharactorOnlyOnce) return ErrCode::GAME_CHANGE_CHARACTER_WHEN_STARTED;
  int32_t card = 0;
  if (id != 0) {
    auto owned = CollectionManager::GetCollectionInfo(id);
    if (!owned || !service.server->GetPlayer(seat.Id()).ExistCollection(id)) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
    if (owned->CollectionType == CollectionType::HeroExperienceCard ||
        owned->CollectionType == CollectionType::CarnivalHeroCard)
      card = std::exchange(id, owned->CharacterId);
    if (card > 0 && !game->LendsHeroes()) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
    if (owned->CollectionType == CollectionType::CarnivalHeroCard && !IsCarnivalOn())
      return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
    // A costume alone doesn't bring the hero who wears it.
    int32_t heroId = ItemState::HeroOf(id);
    bool ownsHero = service.server->GetPlayer(seat.Id()).ExistCollection(heroId, CollectionType::Character);
    if (card == 0 && !ownsHero) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
    auto hero = GameEntityManager::GetInfo<CharacterInfo>(id);
    if (!hero || !hero->IsPlayer) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
  }
  SetHero(seat, id, card, slot);
  return 0;
}

void Match::SetHero(Seat& seat, int32_t id, int32_t card, int32_t slot) {
  seat.player->CharacterClassId = seat.lineUp[static_cast<size_t>(slot)] = id;
  seat.player->ExperienceCardId = card;
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->SetLineUp(seat.Id(), slot, id);
  Announce(MsgType::GAME_CHANGE_CHARACTER, List{seat.Id(), id, card, slot});
}

int32_t Match::ConfirmChoice(Seat& seat) {
  if (std::ranges::count(seat.lineUp, 0) == seat.lineUp.Count()) return ErrCode::GAME_CHARACTER_NOT_SELECTED;
  EndChoice(seat);
  seat.choiceDeadline = 0;
  return 0;
}

void Match::CancelNewChoice(Seat& seat) {
  if (!seat.fighter) return;
  if (seat.lineUp.size() == 1) SetHero(seat, seat.fighter->ClassId(), seat.experienceCardId, 0);
  ConfirmChoice(seat);
}

void Match::EndChoice(Seat& seat) {
  if (std::ranges::count(seat.lineUp, 0) == seat.lineUp.Count()) {
    auto& player = service.server->GetPlayer(seat.Id());
    int32_t usualHero = AllHeroes().contains(player.CharacterClassId) ? player.CharacterClassId : AllHeroes()[0];
    if (ChooseHero(seat, player.GetSelectedSkin(usualHero), 0) != 0) seat.lineUp[0] = usualHero;
  }
  auto heroes = AllHeroes();  // fill the places that he has left empty: first his own, then some on loan
  std::ranges::stable_partition(heroes, [&](int32_t hero) { return seat.player->ActiveCharacterIds.contains(hero); });
  for (int32_t hero : heroes) {
    auto isHim = [&](int32_t id) {
      return id == hero || (id && CollectionManager::GetCollectionInfo(id)->CharacterId == hero);
    };
    if (seat.lineUp.contains(0) && std::ranges::none_of(seat.lineUp, isHim))
      SetHero(seat, hero, 0, seat.lineUp.IndexOf(0));
  }
  int32_t firstHero = seat.lineUp[0];
  if (seat.player->CharacterClassId != firstHero) SetHero(seat, firstHero, 0, 0);
  seat.player->SelectingCharacter = false;
  seat.player->SelectedCharacter = true;
  Announce(MsgType::GAME_CHANGE_CHARACTER_END, seat.Id());

  if (seat.fighter && seat.fighter->ClassId() != firstHero && (!game->Started || !info.ChangeCharactorOnlyOnce))
    SpawnHero(seat, firstHero, {seat.fighter->Pos(), seat.fighter->Rot()});
  else if (!seat.fighter && info.HasWait)
    SpawnHero(seat, firstHero, {RandomPositionNear(info.WaitPos, info.WaitPosRange)});
}

void Match::TryStartCountDown() {
  bool allAreReady = !IsChallenge() || (HasMembers(0) && HasMembers(1));  // if not, who is left is told so and goes
  for (auto& seat : seats) {
    if (!seat.isRealPlayer) continue;
    if (Now() < seat.choiceDeadline)
      allAreReady = false;
    else if (!seat.player->SelectedCharacter)
      EndChoice(seat);
  }
  if (!allAreReady) return;
  phase = Phase::CountDown;
  game->RelativeWaitCountTime = Now() - ToMilliseconds(Const::WAIT_COUNT_DOWN_TIME - kCountDown);
  Announce(MsgType::GAME_WAIT_COUNT_DOWN, game->RelativeWaitCountTime);
  After(kCountDown, [this, since = game->RelativeWaitCountTime] {
    if (game->RelativeWaitCountTime == since) Start();
  });
}

void Match::Start() {
  for (auto& seat : seats) {  // he has begun to choose anew, or taken a hero out again
    if (seat.player->SelectingCharacter) CancelNewChoice(seat);
    if (seat.player->SelectingCharacter || seat.lineUp.contains(0)) EndChoice(seat);
  }
  ground.LimitToCamp(false);
  mode->SpawnFighters();
  game->RelativeStartTime = Now();
  myReplay = std::make_unique<Replay>(*Filled<GameRecordHead>([&](auto& head) {
    head.Game = game;
    head.PlayerList = PlayerRecords();
    head.EntityList = EntityRecords();
  }));
  game->Started = true;
  phase = Phase::Playing;
  peace = false;
  if (myEndTime == 0) EndIn(info.GameOvertime);
  Announce(MsgType::GAME_WAIT_END, Now());
  for (auto* fighter : fighters)
    if (!fighter->seat) fighter->AnnouncePose();  // clients have kept it on the ground that was open so far
  for (auto& seat : seats)                        // their titles are shown
    if (seat.fighter && seat.player->Title > 0) seat.fighter->AddStatus(New<AppearActionEntity>(), kStepTime);
  if (terrain)  // the file has no other place for them
    myReplay->Note(MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, 0, *terrain->Cells());
  StartSpawning(*this);
  mode->MatchStarted();
  Guard([&] { service.OnMatchStarted(*this); });
}

// ---- bodies

Body& Match::AddBody(std::unique_ptr<Body> body) {
  body->Refresh();
  if (myNewEntities)
    myNewEntities->EntityList.push_back(body->entity);
  else
    Announce<EntityAppearMsg>(MsgType::GAME_ENTITY_APPEAR, [&](auto& msg) { msg.Entity = body->entity; });
  return *myBodies.emplace_back(std::move(body));
}

void Match::AnnounceTogether(const std::function<void()>& act) {
  myNewEntities = New<EntityListAppearMsg>();
  myNewActions = New<ActionListMsg>();
  Guard(act);  // what has come or begun is told
  auto come = std::exchange(myNewEntities, nullptr);
  auto begun = std::exchange(myNewActions, nullptr);
  if (!come->EntityList.empty()) Announce(MsgType::GAME_ENTITY_LIST_APPEAR, come);
  if (!begun->ActionList.empty()) Announce(MsgType::GAME_ACTION_LIST, begun);
}

void Match::AnnounceAction(int32_t entityId, const Ref<ActionEntity>& action) {
  if (!myNewActions)
    return Announce<ActionMsg>(MsgType::GAME_ACTION, [&](auto& msg) {
      msg.EntityId = entityId;
      msg.Action = action;
    });
  // Whoever comes brings his actions along.
  if (std::ranges::any_of(myNewEntities->EntityList, [&](auto& one) { return one->Id == entityId; })) return;
  myNewActions->EntityIdList.push_back(entityId);
  myNewActions->ActionList.push_back(action);
}

Body& Match::Spawn(int32_t classId, Vector3 pos, Quaternion rot) { return SpawnBody(*this, classId, pos, rot); }

Fighter& Match::SpawnHero(Seat& seat) { return SpawnHero(seat, seat.player->CharacterClassId, mode->StartOf(seat)); }

Fighter& Match::SpawnHero(Seat& seat, int32_t classId, const Pose& at) {
  auto& fighter = Add<Fighter>(classId, at, seat.Faction(), &seat);
  auto* last = std::exchange(seat.fighter, &fighter);
  seat.player->CharacterClassId = classId;
  seat.player->CharacterId = fighter.Id();
  seat.experienceCardId = seat.player->ExperienceCardId;
  SendTo(&seat, MsgType::GAME_ME_CHARACTER_CREATE, WithValue<GameIntMsg>(fighter.Id()));
  fighter.SetRobotControl(!seat.link || (last && last->robot));
  if (last && last->Alive()) Remove(*last);  // the fallen are still counted by the clients
  return fighter;
}

void Match::Remove(const std::vector<Body*>& bodies) {
  auto gone = New<EntityListDisappearMsg>();
  for (auto* body : bodies)
    if (TakeOffMap(*body)) gone->IdList.push_back(body->Id());
  if (!gone->IdList.empty()) Announce(MsgType::GAME_ENTITY_LIST_DISAPPEAR, gone);
}

bool Match::TakeOffMap(Body& body) {
  if (std::exchange(body.gone, true)) return false;
  body.Removing();
  std::erase(targets, &body);
  game->RemoveEntity(body.Id());
  return true;
}

void Match::Remove(Body& body, bool immediately) {
  if (!TakeOffMap(body)) return;
  auto* fighter = dynamic_cast<Fighter*>(&body);
  Announce<EntityDisappearMsg>(MsgType::GAME_ENTITY_DISAPPEAR, [&](auto& msg) {
    msg.EntityId = body.Id();
    msg.Immediate = immediately || (fighter && fighter->self.Hp() > 0);  // it would stand around
  });
}

Body* Match::Find(int32_t entityId) const {
  for (auto& body : myBodies)
    if (body->Id() == entityId && !body->gone) return body.get();
  return nullptr;
}

// ---- what the clients are told

void Match::Announce(int32_t type, const Ref<GSerializable>& msg) {
  if (phase == Phase::Over) return;
  if (myReplay) myReplay->Note(type, Now() - game->RelativeStartTime, *msg);
  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) SendTo(&seat, type, msg);
}

void Match::Announce(int32_t type, const List<int32_t>& values) {
  Announce<GameIntListMsg>(type, [&](auto& msg) { msg.ValList = values; });
}

void Match::SendTo(const Seat* seat, int32_t type, const Ref<GSerializable>& msg) {
  if (seat && seat->link) service.server->PushOverLink(seat->link, type, msg);
}

// ---- counts

void Match::SetScore(int32_t faction, int32_t score) {
  game->FactionScoreRecorder->UpdateFactionScore(faction, score);
  Announce<FactionScoreUpdateMsg>(MsgType::GAME_FACTION_SCORE_UPDATE, [&](auto& msg) {
    msg.Faction = faction;
    msg.Score = score;
  });
}

void Match::AnnouncePlayerData(const Seat& seat) {
  Announce<GameDataUpdateMsg>(MsgType::GAME_DATA_UPDATE, [&](auto& msg) { msg.CharacterGameDataList = {seat.data}; });
}

void Match::CountKill(Fighter& dead, const std::vector<Attacker>& attackers) {
  constexpr int32_t kExp = 120, kExpALevel = 30, kBigLevel = 4;
  constexpr float kComboTime = 8;
  auto* killer = attackers.empty() ? nullptr : attackers.back().fighter;
  auto credit = [&](const Attacker& attacker, bool kills) {
    auto& fighter = *attacker.fighter;
    if (!fighter.seat) return;
    auto& data = *fighter.seat->data;
    if (!fighter.IsFoeOf(dead)) {
      if (kills && dead.seat && dead.seat != fighter.seat) {
        ++data.KillFriendCount;
        AnnouncePlayerData(*fighter.seat);
      }
      return;
    }
    ++(kills ? data.KillCount : data.HelpCount);
    if (dead.seat) {
      SendTo(fighter.seat, MsgType::GAME_KILL_CONTRIBUTE, Filled<KillContributeMsg>([&](auto& msg) {
               msg.PlayerId = dead.PlayerId();
               msg.IsKiller = kills;
               msg.Hp = static_cast<float>(attacker.damage) / static_cast<float>(dead.self.GetProp(PropType::MaxHp));
               msg.Revenge = kills && data.LastKillerId == dead.PlayerId();
               msg.KillBig = dead.self.Level >= kBigLevel;
               msg.KillCount = data.KillCount;
             }));
      if (kills) {
        auto& seat = *fighter.seat;
        if (data.LastKillerId == dead.PlayerId()) data.LastKillerId = 0;  // one revenge for one death
        seat.comboKills = SecondsSince(std::exchange(seat.lastKillTime, Now())) < kComboTime ? seat.comboKills + 1 : 1;
        bool first = std::ranges::none_of(seats, [](auto& other) { return other.data->LastKillId > 0; });
        data.LastKillId = dead.PlayerId();
        ++data.OnceKillCount;
        Announce<KillDataMsg>(MsgType::GAME_KILL_DATA, [&](auto& msg) {
          msg.KillerId = seat.Id();
          msg.DeadId = dead.PlayerId();
          msg.NoDieKillCount = data.OnceKillCount;
          msg.ComboKillCount = seat.comboKills > 1 || first ? seat.comboKills : 0;
        });
        if (!seat.isRealPlayer && data.OnceKillCount > 1) fighter.Say("^_^");
      }
    }
    AnnouncePlayerData(*fighter.seat);
    fighter.Gain([&](auto& gain) {
      gain.Exp = (kExp + kExpALevel * dead.self.Level) / (kills ? 1 : 2) / (dead.seat ? 1 : 3);
      gain.Money = kills ? mode->KillMoney(dead) : 0;
      gain.UseGlobalEffect = false;
    });
  };
  if (dead.seat) {
    auto& data = *dead.seat->data;
    ++data.DieCount;
    data.OnceKillCount = 0;
    data.LastKillerId = killer ? killer->PlayerId() : 0;
    AnnouncePlayerData(*dead.seat);
    Announce<GameDulIntMsg>(MsgType::GAME_KILL, [&](auto& msg) {
      msg.Val1 = data.PlayerId;
      msg.Val2 = data.LastKillerId;
    });
  }
  if (attackers.empty()) return;
  credit(attackers.back(), true);
  for (auto& attacker : attackers)
    if (attacker.fighter->seat != attackers.back().fighter->seat)
      credit(attacker, false);  // not a hero of his that fell before
}

// ---- the end

MatchResult Match::MakeResult(int32_t winFaction) {
  MatchResult result{game->Id, order, &info, winFaction, game->FactionScoreRecorder->FactionScoreDict};
  result.startTime = game->StartTime();
  result.endTime = game->ToAbsoluteTime(Now());
  result.fingerprint = game->Fingerprint;
  auto count = static_cast<int32_t>(seats.size());
  int32_t pointSum = 0, mostPoints = 1;
  for (auto& seat : seats) {
    int32_t points = seat.data->KillCount + seat.data->Goal;
    pointSum += points;
    mostPoints = std::max(mostPoints, points);
  }
  if (phase != Phase::Over) {  // measured by a whole match: all others will still fall, and a third of them to the best
    for (auto& seat : seats) pointSum += seat.fighter && seat.fighter->Alive();
    mostPoints = std::max(mostPoints, count / 3);
  }
  for (auto& seat : seats) {
    auto& data = *seat.data;
    if (!seat.hasFinished)
      data.GameScore = Formula::CALC_KDA(data.KillCount + data.Goal, data.HelpCount + data.Assistant, data.DieCount,
                                         data.KillFriendCount, pointSum / count, mostPoints);
    bool win = seat.Faction() == winFaction;
    result.lines.push_back({seat.player, seat.data, win, false, seat.hasLeft && !seat.hasFinished,
                            win ? 1 : std::max(winFaction < 0 ? 1 : 2, mode->RankOf(seat.Faction())),
                            seat.longestIdleTime, seat.totalTimeWithoutLink});
  }
  auto merit = [this](auto& line) {  // a lost fight against a boss leaves nobody a score
    auto& seat = *std::ranges::find(seats, line.player, &Seat::player);
    return std::tuple(line.win, line.data->GameScore, seat.damageDealt);
  };
  if (phase == Phase::Over) std::ranges::max_element(result.lines, {}, merit)->mvp = true;
  return result;
}

static List<int32_t> MvpIds(const MatchResult& result) {
  List<int32_t> ids = Empty;
  for (auto& line : result.lines)
    if (line.mvp) ids.push_back(line.player->PlayerId);
  return ids;
}

void Match::AssignResultBatch(const std::vector<Seat*>& group) {
  ++myLastResultBatch;
  for (auto* seat : group)
    if (seat->resultBatch == 0) seat->resultBatch = myLastResultBatch;
}

void Match::SendEarlyResults(const std::vector<Seat*>& group, int32_t rank) {
  auto result = MakeResult(-1);
  AssignResultBatch(group);
  for (auto* seat : group) {
    if (rank > 0) std::ranges::find(result.lines, seat->player, &MatchResult::Line::player)->rank = rank;
    SendResult(*seat, result);
  }
}

void Match::SendResult(Seat& seat, const MatchResult& result) {
  if (!seat.isRealPlayer || seat.hasLeft || std::exchange(seat.hasFinished, true)) return;
  auto& line = *std::ranges::find(result.lines, seat.player, &MatchResult::Line::player);
  auto msg = Filled<PlayerGameCompleteMsg>([&](auto& it) {
    it.WinFaction = result.winFaction;
    it.Win = line.win;
    it.Mvp = MvpIds(result);
    it.Rank = line.rank - 1;  // clients count from 0
    it.GameScore = static_cast<int16_t>(seat.data->GameScore);
    for (auto& other : seats) {
      it.CharacterGameDataList.push_back(other.data);
      if (other.resultBatch > 0) it.PlayerEndBatchDict[other.Id()] = other.resultBatch;
    }
    it.OtherData = mode->OtherData(result);
    it.Fingerprint = result.fingerprint;
  });
  PlayerResult share{service.server->GetPlayer(seat.Id()), result, line, *msg};
  Guard([&] { service.OnPlayerResult(share); });
  if (seat.link)
    service.SendPlayerResult(seat.Id(), msg);
  else  // The player's client comes back into the lobby without the result, and learns there what it has brought him.
    PushRewards(*service.server, seat.Id(), msg->RewardList, DCSourceOperate::GameEnd);
}

void Match::Finish(int32_t winFaction) {
  if (phase == Phase::Over) return;
  peace = true;
  for (auto* fighter : fighters) {
    fighter->StopAtOnce();
    if (fighter->Alive() && fighter->CanBeMoved()) fighter->AnnouncePose();
  }
  phase = Phase::Over;
  myEndTime = Now();
  if (!game->Started) {  // there is no result to tell: who still waits learns of the end when he links again
    for (auto* group : {&seats, &mySpectators})
      for (auto& seat : *group)
        if (seat.link) seat.link->Close();
    return;
  }

  auto result = MakeResult(winFaction);
  auto outcome = Filled<GameCompleteMsg>([&](auto& msg) {
    msg.WinFaction = winFaction;
    msg.Mvp = MvpIds(result);
  });
  myReplay->Note(MsgType::GAME_GAME_COMPLETE, Now() - game->RelativeStartTime, *outcome);
  auto file = myReplay->File(result.endTime - result.startTime);
  result.replayName = fmt::format("replay_{}.bin", game->Fingerprint.c_str());
  file.shrink_to_fit();
  result.replaySize = static_cast<int64_t>(file.size());
  service.server->Storage().Put(result.replayName, std::move(file));
  myReplay = nullptr;

  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) service.SendMatchOutcome(*this, seat, outcome);
  std::vector<Seat*> all;
  for (auto& seat : seats) all.push_back(&seat);
  AssignResultBatch(all);
  for (auto& seat : seats) SendResult(seat, result);
  Guard([&] { service.OnMatchFinished(result); });
}

bool Match::CanBeDeleted() const {
  if (phase != Phase::Over) return false;
  auto isConnected = [](auto& seat) { return bool(seat.link); };
  return SecondsSince(myEndTime) > kTimeToSeeResult ||
         (std::ranges::none_of(seats, isConnected) && std::ranges::none_of(mySpectators, isConnected));
}

}  // namespace sim

// The part of Match for its seats: who gets one, who comes and goes, and which heroes they choose.

#include "collection/collection_manager.h"
#include "collection/hero_level_manager.h"
#include "events/celebration_manager.h"
#include "events/event_configs.h"
#include "model/formula.h"
#include "model/game_complete.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/robot_info.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/fighter.h"
#include "server/game/match_shop.h"
#include "server/game/mode.h"
#include "server/game/terrain.h"
#include "server/guilds.h"
#include "server/teams.h"
#include "teams/team.h"

namespace sim {

// All in seconds.
constexpr float kTimeToLoadScene = 30;
constexpr float kTimeToReconnect = 10;       // for a player whose link breaks during the count-down
constexpr float kTimeForWatchers = 30;       // for the last watcher of a match that all players have left
constexpr float kTimeToLeaveChallenge = 60;  // for a player whose opponent has left before the start

// The values of GamePlayerInfo::GameConn.
enum GameConn : int32_t { kOffline = -1, kRobot = 0, kOnline = 1 };

// ---- filling the seats

static List<int32_t> AllHeroes() {
  List<int32_t> heroes;
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character)) heroes.push_back(hero->Id);
  return heroes;
}

void Match::FillSeats() {
  int32_t factions = info.FactionPlayerCount.Count();
  auto takenSeats = [&](int32_t faction) { return std::ranges::count(seats, faction, &Seat::Faction); };
  auto freeSeats = [&](int32_t faction) { return info.FactionPlayerCount[faction] - takenSeats(faction); };

  auto fillSeat = [&](const MatchOrder::OrderedSeat& ordered, int32_t faction) {
    Require(faction < factions && freeSeats(faction) > 0 && !SeatOf(ordered.playerId), ErrCode::GAME_FULL);
    if (auto player = service.server->FindPlayer(ordered.playerId)) {
      bool isRealPlayer = !LocalServer::IsSamplePlayer(ordered.playerId);
      // A robot comes as the hero that others see beside its name, as in a team's room or in a tournament.
      int32_t robotHero = isRealPlayer ? 0 : player->GetSelectedSkin(player->CharacterClassId);
      AddSeat(ordered.playerId, faction, ordered.teamId, isRealPlayer, robotHero);
    } else {
      AddRobot(faction, ordered.teamId);  // An id without a player stands for any robot.
    }
  };

  // First come the players with a fixed faction. The others get the first faction that has a free seat.
  for (auto& ordered : order.seats)
    if (ordered.faction >= 0) fillSeat(ordered, ordered.faction);
  for (auto& ordered : order.seats) {
    if (ordered.faction >= 0) continue;
    int32_t faction = 0;
    while (faction < factions && freeSeats(faction) == 0) ++faction;
    fillSeat(ordered, faction);
  }

  for (int32_t faction = 0; faction < factions; ++faction) {
    if (!NeedsRobots(faction)) continue;
    // So many seats stay empty, as no side may have more than `factionSizeLimit` players.
    int32_t keptFree =
        order.factionSizeLimit > 0 ? std::max(0, info.FactionPlayerCount[faction] - order.factionSizeLimit) : 0;
    while (freeSeats(faction) > keptFree) {
      if (!AddRobot(faction)) break;
    }
  }

  // The robots' ranks follow those of the real players, who are all known only now.
  for (auto& seat : seats) SetRobotRank(seat);
  PutHeartsInOrder();
}

// Clients show mates side by side in the order of their seats. For a heart, the left half must come first.
void Match::PutHeartsInOrder() {
  for (auto right = seats.begin(); right != seats.end(); ++right) {
    bool hasRightHalf = right->player->WinActionId == kRightHalfOfHeart;
    if (!hasRightHalf || info.FactionPlayerCount[right->Faction()] != 2) continue;
    auto left = std::find_if(right, seats.end(), [&](auto& mate) {
      return mate.Faction() == right->Faction() && mate.player->WinActionId == kLeftHalfOfHeart;
    });
    if (left != seats.end()) seats.splice(right, seats, left);
  }
}

// Robots play like the average real player, and better or worse by what the table says for recent wins and losses.
std::optional<int32_t> Match::WantedRobotRank(int32_t faction) const {
  int32_t players = 0;
  int32_t rankSum = 0;
  auto styleOfFirst = GameStyle::Normal;  // how easy the first player's opponents are to be, after his last matches
  for (auto& seat : seats) {
    if (!seat.isRealPlayer || seat.hasLeft) continue;
    if (players == 0) styleOfFirst = seat.player->Style;
    ++players;
    // The hidden rank may be the higher one: a new season lowers only the rank that the player sees.
    rankSum += std::max(seat.player->Rank, service.server->GetPlayer(seat.Id()).HideRank);
  }
  if (players == 0) return {};
  int32_t average = rankSum / players;
  // There is one row for each style and rank, so it has the index 0.
  auto row = GameRobotManager::GetInfo(info.ClassId, order.listType, styleOfFirst, average, /*index=*/0);
  return row ? average + row->FactionRobotInfos[static_cast<size_t>(faction)].RankAdd : average;
}

void Match::SetRobotRank(Seat& seat) {
  seat.robotRank = seat.player->Rank;
  if (seat.isRealPlayer) return;  // A robot that plays for him while he is away plays as well as he does.

  // A sample player has a rank on the leaderboard, too, and stays a little better or worse than the others.
  constexpr int32_t kMostDifference = 2;
  if (auto wanted = WantedRobotRank(seat.Faction())) {
    seat.robotRank = std::clamp(seat.robotRank, *wanted - kMostDifference, *wanted + kMostDifference);
  }
  // Its heroes are of the same level as its rank. Level 1 needs no experience.
  int32_t heroLevel = std::clamp(seat.robotRank, 1, Const::HERO_MAX_LEVEL);
  for (int32_t hero : AllHeroes())
    seat.player->HeroExpDict[hero] = heroLevel > 1 ? HeroLevelManager::GetLevelExp(hero, heroLevel) : 0;
}

bool Match::AddRobot(int32_t faction, int32_t teamId) {
  List<int32_t> candidates = Empty;
  List<int32_t> weights = Empty;
  auto wantedRank = WantedRobotRank(faction);
  // In a match between guilds nobody plays against his own one.
  int32_t rivalGuildId = order.guildIds.HasIndex(1 - faction) ? order.guildIds[1 - faction] : 0;
  for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id) {
    bool isOrdered = std::ranges::count(order.seats, id, &MatchOrder::OrderedSeat::playerId) > 0;
    if (SeatOf(id) || isOrdered) continue;
    if (IsOfGuild(*service.server, id, rivalGuildId)) continue;
    // How far his rank is from the wanted one. When any rank will do, all come equally often.
    int32_t difference = wantedRank ? service.server->GetPlayer(id).Rank - *wantedRank : 0;
    candidates.push_back(id);
    weights.push_back(1 + 1000 / (1 + difference * difference));  // Sample players of a similar rank come more often.
  }
  if (candidates.empty()) return false;  // All sample players have a seat already.
  AddSeat(RandomId(candidates, weights), faction, teamId, /*isRealPlayer=*/false);
  CompleteHeart(seats.back());  // Its win move may go with that of its mate.
  return true;
}

// Two win moves make a heart together. If the only mate of this robot has one half, the robot shows the other one.
void Match::CompleteHeart(Seat& robot) {
  if (info.FactionPlayerCount[robot.Faction()] != 2) return;
  for (auto& other : seats) {
    if (&other == &robot || other.Faction() != robot.Faction()) continue;
    if (other.player->WinActionId == kLeftHalfOfHeart) robot.player->WinActionId = kRightHalfOfHeart;
    if (other.player->WinActionId == kRightHalfOfHeart) robot.player->WinActionId = kLeftHalfOfHeart;
  }
}

static void CopyPlayer(Player& player, GamePlayerInfo& info) {
  CopyProfile(player, info);
  info.WinActionId = player.WinActionId;
  info.LoseActionId = player.LoseActionId;
  info.MVPActionId = player.MVPActionId;
  info.CreditScore = player.CreditScore();
  info.IsGM = player.IsGM;
  info.AutoAim = player.AutoAim;
  info.RefuseObserve = player.RefuseObserve;
  info.HeroExpDict = player.HeroExpDict;
  info.SkillLevelDict = player.SkillLevelDict;
  info.WeaponKits = player.GetWeaponKitDict();
  info.WeaponSkins = player.WeaponSkins;
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::Character))
    info.ActiveCharacterIds.push_back(id);
  for (auto& [id, copies] : player.FindCollectionsByType(CollectionType::CharacterSkin))
    info.ActiveCharacterSkinIds.push_back(id);
}

// The first index that no seat of this side has.
int32_t Match::FreeIndexIn(int32_t faction) const {
  auto isTaken = [&](int32_t index) {
    return std::ranges::any_of(seats,
                               [&](auto& seat) { return seat.Faction() == faction && seat.indexInFaction == index; });
  };
  int32_t index = 0;
  while (isTaken(index)) ++index;
  return index;
}

// Whoever owns a single hero, without a costume for him or a card that lends him another one here, has nothing to
// choose.
bool Match::HasHeroChoice(const Seat& seat) const {
  if (seat.player->ActiveCharacterIds.Count() > 1 || !seat.player->ActiveCharacterSkinIds.empty()) return true;
  auto& player = service.server->GetPlayer(seat.Id());
  for (auto type : {CollectionType::HeroExperienceCard, CollectionType::CarnivalHeroCard}) {
    for (auto& [id, copies] : player.FindCollectionsByType(type))
      if (CanPlay(seat, *CollectionManager::GetCollectionInfo(id))) return true;
  }
  return false;
}

// What the clients are told of a player or robot who gets a seat.
static Ref<TeamPlayerInfo> MakePlayerRecord(const Match& match, Player& player, int32_t faction, bool isRealPlayer) {
  auto& info = match.info;
  auto& order = match.order;
  auto record = New<TeamPlayerInfo>();
  CopyPlayer(player, *record);
  record->Faction = faction;
  record->IsRobot = !isRealPlayer;
  record->GameConn = isRealPlayer ? kOffline : kRobot;
  if (isRealPlayer && info.HasStyle) {  // The style says how easy his opponents are, after his last matches.
    bool isRanked = order.listType == GameListType::Ranking;
    record->Style = player.GetGameStyleInfo(info.ClassId)->GetNextStyle(player.Rank, isRanked);
  }
  // In a match between guilds a robot belongs to that of its side.
  if (!isRealPlayer && order.guildIds.HasIndex(faction)) record->GuildId = order.guildIds[faction];
  if (auto played = player.DataGameRecord.Get(info.ClassId))
    record->GameConWinCount[info.ClassId] = played->ConWinCount;  // wins in a row
  return record;
}

void Match::AddSeat(int32_t playerId, int32_t faction, int32_t teamId, bool isRealPlayer, int32_t robotHero) {
  int32_t index = FreeIndexIn(faction);
  auto record = MakePlayerRecord(*this, service.server->GetPlayerToChange(playerId), faction, isRealPlayer);
  record->Index = index;
  record->TeamId = teamId;

  auto& seat = seats.emplace_back();
  seat.isRealPlayer = isRealPlayer;
  seat.indexInFaction = index;
  seat.player = record;
  seat.choiceDeadline = Now() + ToMilliseconds(kTimeToLoadScene + Const::CHANGE_CHARACTER_TIMEOUT);
  seat.lineUp.resize(static_cast<size_t>(mode->HeroCount()));
  seat.data = New<GamePlayerData>();
  seat.data->PlayerId = playerId;
  seat.data->Faction = faction;
  game->PlayerDataHandler->AddGameData(seat.data);

  SetRobotRank(seat);
  // A robot chooses its heroes at once. 0 stands for an empty slot of its line-up.
  if (!isRealPlayer) seat.lineUp[0] = robotHero;
  while (!isRealPlayer && seat.lineUp.contains(0)) {
    int32_t hero = ChooseRobotHero(seat);
    seat.lineUp[seat.lineUp.IndexOf(0)] = hero;
  }
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->PlayerCharacterIdsDict[playerId] = seat.lineUp;
  Announce<PlayerListMsg>(MsgType::GAME_PLAYER_ADD, [&](auto& msg) { msg.PlayerList = {seat.player}; });
  Announce<GameDataAddMsg>(MsgType::GAME_DATA_ADD, [&](auto& msg) { msg.CharacterGameData = seat.data; });

  // The clients are to know a robot's whole line-up. Its first hero comes last, by EndChoice, as they show him of whom
  // they have heard last.
  if (!isRealPlayer) {
    for (int32_t slot = seat.lineUp.Count() - 1; slot > 0; --slot)
      SetHero(seat, slot, seat.lineUp[static_cast<size_t>(slot)], /*experienceCardId=*/0);
  }
  // Whoever has nothing more to choose is done with it at once.
  if (!isRealPlayer || info.AutoSelectCharacter || !HasHeroChoice(seat)) EndChoice(seat);
}

static int32_t HeroOf(int32_t heroOrSkinId) {
  return heroOrSkinId == 0 ? 0 : CollectionManager::GetCollectionInfo(heroOrSkinId)->CharacterId;
}

// Prefers a hero that nobody of its side has, in his own look or in a skin that the robot owns.
int32_t Match::ChooseRobotHero(const Seat& seat) {
  Set<int32_t> heroesOfSide;
  for (auto& mate : seats) {
    if (mate.Faction() != seat.Faction()) continue;
    for (int32_t id : mate.lineUp) heroesOfSide.Add(HeroOf(id));
  }
  List<int32_t> newHeroes = Empty;
  List<int32_t> heroesOfMates = Empty;  // those that aren't in the robot's own line-up
  for (int32_t hero : AllHeroes()) {
    if (!heroesOfSide.contains(hero))
      newHeroes.push_back(hero);
    else if (std::ranges::count(seat.lineUp, hero, HeroOf) == 0)
      heroesOfMates.push_back(hero);
  }
  int32_t hero = RandomId(newHeroes.empty() ? heroesOfMates : newHeroes, /*weights=*/{});

  List<int32_t> looks{hero};
  for (int32_t skin : seat.player->ActiveCharacterSkinIds)
    if (HeroOf(skin) == hero) looks.push_back(skin);
  return RandomId(looks, /*weights=*/{});
}

// ---- players who come and go

Ref<GSerializable> Seat::ObservedCharacterMsg() const {
  return Filled<GameDulIntMsg>([this](auto& msg) {
    msg.Val1 = Id();
    msg.Val2 = observedCharacterId;
  });
}

Seat* Match::SeatOf(int32_t playerId) {
  for (auto* group : {&mySpectators, &seats}) {
    for (auto& seat : *group)
      if (seat.Id() == playerId && !seat.hasLeft) return &seat;
  }
  return nullptr;
}

int32_t Match::SpectatorCount() const {
  auto isWatching = [](auto& seat) { return !seat.hasLostLink; };
  return static_cast<int32_t>(std::ranges::count_if(mySpectators, isWatching));
}

void Match::AddSpectator(int32_t playerId) {
  auto& seat = mySpectators.emplace_back();
  seat.player = New<GamePlayerInfo>();
  seat.player->PlayerId = playerId;
  seat.isSpectator = true;
  seat.hasFinished = true;  // Spectators get no result of their own.
}

List<Ref<GamePlayerInfo>> Match::PlayerRecords() const {
  List<Ref<GamePlayerInfo>> players = Empty;
  for (auto& seat : seats) players.push_back(seat.player);
  return players;
}

List<Ref<GameEntity>> Match::EntityRecords() const {
  List<Ref<GameEntity>> entities = Empty;
  for (auto* body : All<Body>()) {
    body->Refresh();  // sets what changes with time, such as energy
    entities.push_back(body->entity);
  }
  return entities;
}

void Match::SendWholeMatch(Seat& seat) {
  SendTo(&seat, MsgType::GAME_START, Filled<GameStartMsg>([&](auto& msg) {
    // Clients address to this handle all that they ask for in the match. It is the same for all matches, as this server
    // finds the match by the player who asks.
    msg.Handle = ServerFront::kGameManager + 1;
    msg.TargetGame = game;
    msg.Time = LocalServer::Now();
    msg.IsObserve = seat.isSpectator;
    msg.Faction = seat.Faction();
  }));
  SendTo(&seat, MsgType::GAME_PLAYER_ADD, Filled<PlayerListMsg>([&](auto& msg) { msg.PlayerList = PlayerRecords(); }));
  for (auto& other : seats) {
    // The list above also has those who have left during play.
    if (other.hasLeft) SendTo(&seat, MsgType::GAME_PLAYER_REMOVE, WithValue<GameIntMsg>(other.Id()));
    // Whoever watches a player sees what he sees: after his fall that may be a mate.
    bool looksAtMate = other.observedCharacterId != 0;
    if (seat.isSpectator && looksAtMate) SendTo(&seat, MsgType::GAME_SWITCH_OBSERVE, other.ObservedCharacterMsg());
  }

  constexpr ptrdiff_t kMostEntitiesInMessage = 40;  // A message with all of them could be too long.
  auto entities = EntityRecords();
  for (auto first = entities.begin(); first != entities.end();) {
    auto end = first + std::min(kMostEntitiesInMessage, entities.end() - first);
    SendTo(&seat, MsgType::GAME_ENTITY_ADD,
           Filled<EntityListAppearMsg>([&](auto& msg) { msg.EntityList = {first, end}; }));
    first = end;
  }
  if (terrain) {
    SendTo(&seat, MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, terrain->Cells());
    SendTo(&seat, MsgType::GAME_GRID_TERRAIN_CLEAR_LIST, terrain->BareCells());
  }
  SendTo(&seat, MsgType::GAME_START_COMPLETE, WithValue<GameIntMsg>(seat.isSpectator ? 0 : seat.Id()));
}

void Match::Connect(Seat& seat, const ServerFront::Link& link) {
  // The player may be back before anybody has missed him. His new client holds neither stick nor button, so what he did
  // on the old link ends here, as it does when a link is lost.
  if (seat.link && seat.fighter) {
    LookAtOwnHero(seat);
    EndMarks(seat);
    seat.fighter->SetRobotControl(true);
  }
  // His client only opens the choice of heroes again if he has none. One that he hadn't confirmed is forgotten, as all
  // would wait for him.
  bool wasChoosing = phase == Phase::Choosing && seat.hasLostLink && !seat.fighter && !seat.player->SelectedCharacter;
  if (wasChoosing && !info.AutoSelectCharacter)
    for (int32_t slot = 0; slot < seat.lineUp.Count(); ++slot) SetHero(seat, slot, /*id=*/0, /*experienceCardId=*/0);

  seat.link = link;
  seat.hasLostLink = false;
  SendWholeMatch(seat);
  if (phase == Phase::Playing) mode->PlayerConnected(seat);
  if (seat.isSpectator) return;

  // In a camp a player without a choice has his hero already. His client then doesn't say when it is ready, so he gets
  // some seconds to load the scene and to look around.
  constexpr float kTimeInCamp = 8;  // seconds
  if (phase == Phase::Choosing && seat.fighter)
    seat.choiceDeadline = std::min(seat.choiceDeadline, Now() + ToMilliseconds(kTimeInCamp));

  SetGameConn(seat, kOnline);
  if (seat.fighter) {
    seat.fighter->EndAction(MyActionType::Offline);
    seat.fighter->SetRobotControl(false);
  }
  for (auto* shop : All<Shop>()) shop->Greet(seat);  // If he stands in one, his client must hear of it again.
}

void Match::SetGameConn(Seat& seat, int32_t gameConn) {
  seat.player->GameConn = gameConn;
  Announce(MsgType::GAME_PLAYER_GAMECONN, List{seat.Id(), gameConn});
}

void Match::LookAtOwnHero(Seat& seat) {
  if (seat.observedCharacterId == 0) return;
  seat.observedCharacterId = 0;
  Announce(MsgType::GAME_SWITCH_OBSERVE, seat.ObservedCharacterMsg());
}

void Match::Disconnect(Seat& seat) {
  seat.link = nullptr;
  seat.hasLostLink = true;
  if (seat.isSpectator || phase == Phase::Over) return;
  SetGameConn(seat, kOffline);
  LookAtOwnHero(seat);  // As his client does when the player is back. Until then his viewers see what the robot does.
  if (seat.fighter) {
    seat.fighter->SetRobotControl(true);
    EndMarks(seat);  // The player can't end his aiming himself.
  }

  // The count-down is cancelled, so that the player can be back for the start.
  if (phase != Phase::CountDown) return;
  phase = Phase::Choosing;
  // With HasWait the heroes run about in a camp before the start, so they stay there.
  if (!info.HasWait) ClearLineUp();
  seat.choiceDeadline = Now() + ToMilliseconds(kTimeToReconnect);
  game->RelativeWaitCountTime = 0;
  Announce(MsgType::GAME_WAIT_COUNT_DOWN_END);
}

// Takes the heroes off the map. The players keep their choice, and the next count-down brings the heroes on again.
void Match::ClearLineUp() {
  for (auto& seat : seats) {
    if (seat.fighter) Remove(*seat.fighter);
    seat.fighter = nullptr;
  }
}

void Match::Leave(Seat& seat) {
  Disconnect(seat);  // A robot takes over, as after a lost link.
  if (seat.isSpectator) {
    std::erase_if(mySpectators, [&](auto& other) { return &other == &seat; });
    return;
  }
  seat.hasLeft = true;
  if (phase == Phase::Over) return;
  // Training, which the players' records don't list (InGameRecord), may end at any time.
  bool givesUp = phase == Phase::Playing && !seat.hasFinished && info.InGameRecord;
  if (givesUp) Guard([&] { service.OnPlayerGaveUp(service.server->GetPlayerToChange(seat.Id()), *seat.player); });
  if (IsDeserted()) return Finish(mode->LeadingFaction());
  if (phase != Phase::Playing) return FreeSeat(seat);

  Announce(MsgType::GAME_PLAYER_REMOVE, seat.Id());
  mode->PlayerLeft(seat);
  List<int32_t> factionsLeft = Empty;
  for (int32_t faction = 0; faction < info.FactionPlayerCount.Count(); ++faction)
    if (HasMembers(faction)) factionsLeft.push_back(faction);
  if (factionsLeft.size() == 1 && info.FactionPlayerCount.size() > 1) Finish(factionsLeft[0]);
}

// A match that robots alone have begun is never deserted.
bool Match::IsDeserted() const {
  auto hasGone = [](auto& seat) { return !seat.isRealPlayer || seat.hasLeft; };
  bool hadPlayers = std::ranges::any_of(seats, &Seat::isRealPlayer);
  bool isWatched = phase == Phase::Playing && SpectatorCount() > 0;
  return hadPlayers && std::ranges::all_of(seats, hasGone) && !isWatched;
}

// Ends the match when nobody has been there for a while. The last watcher may only have lost his link. His client tries
// to come back at once, and twice more, 10 seconds apart.
void Match::EndIfDeserted() {
  if (!IsDeserted())
    myLastAttendedTime = Now();
  else if (Now() - myLastAttendedTime > ToMilliseconds(kTimeForWatchers))
    Finish(mode->LeadingFaction());
}

// Whoever is out in a match of many sides may still look on, but can't win any more.
bool Match::HasMembers(int32_t faction) const {
  return std::ranges::any_of(seats, [&](auto& seat) {
    bool isOut = seat.resultBatch > 0;
    return seat.Faction() == faction && !seat.hasLeft && !isOut;
  });
}

// In a private match the players add their robots themselves. Only when they would all be on one side, another side
// gets some.
bool Match::NeedsRobots(int32_t faction) const {
  if (order.fillWithRobots) return true;
  int32_t sidesWithMembers = 0;
  for (int32_t side = 0; side < info.FactionPlayerCount.Count(); ++side)
    if (HasMembers(side)) ++sidesWithMembers;
  return sidesWithMembers < 2 && !HasMembers(faction);
}

bool Match::IsChallenge() const {
  return order.listType == GameListType::Solo || order.listType == GameListType::Guild;
}

// Removes the seat of a player who leaves before the start. A robot takes his place, except in a challenge.
void Match::FreeSeat(Seat& seat) {
  int32_t playerId = seat.Id();
  int32_t faction = seat.Faction();
  if (seat.fighter) Remove(*seat.fighter);
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->PlayerCharacterIdsDict.erase(playerId);
  game->PlayerDataHandler->RemoveGameData(playerId);
  std::erase_if(seats, [&](auto& other) { return &other == &seat; });

  // Clients that see a side without players tell the others that their opponent has gone. So the robot comes first.
  if (!IsChallenge() && NeedsRobots(faction)) AddRobot(faction);
  Announce(MsgType::GAME_PLAYER_REMOVE, playerId);
  Announce<GameDataRemoveMsg>(MsgType::GAME_DATA_REMOVE, [&](auto& msg) { msg.PlayerId = playerId; });
  if (IsChallenge() && !HasMembers(faction)) After(kTimeToLeaveChallenge, [this] { Finish(kDraw); });
}

// ---- the choice of heroes

// The player's client has loaded the match. His deadline has left it time for that, which it needs no more.
void Match::StartChoiceTimer(Seat& seat) {
  if (seat.isSpectator || seat.player->SelectedCharacter) {
    seat.choiceDeadline = 0;  // The match needn't wait for him.
    return;
  }
  constexpr int32_t kTimeToChoose = ToMilliseconds(Const::CHANGE_CHARACTER_TIMEOUT);
  seat.choiceDeadline = std::min(seat.choiceDeadline, Now() + kTimeToChoose);
  int64_t startOfChoice = game->ToAbsoluteTime(seat.choiceDeadline - kTimeToChoose);
  SendTo(&seat, MsgType::GAME_CHANGE_CHARACTER_TIME, WithValue<GameLongMsg>(startOfChoice));
}

static bool IsHeroCard(const CollectionInfo& item) {
  return item.CollectionType == CollectionType::HeroExperienceCard ||
         item.CollectionType == CollectionType::CarnivalHeroCard;
}

// `id` is that of a hero, a skin, or a card that lends a hero; 0 empties the slot.
int32_t Match::ChooseHero(Seat& seat, int32_t id, int32_t slot) {
  if (!seat.lineUp.HasIndex(slot)) return ErrCode::REQUEST_ERROR;
  if (game->Started && info.ChangeCharactorOnlyOnce) return ErrCode::GAME_CHANGE_CHARACTER_WHEN_STARTED;
  if (id == 0) {
    SetHero(seat, slot, /*id=*/0, /*experienceCardId=*/0);
    return 0;
  }

  auto item = CollectionManager::GetCollectionInfo(id);
  if (!item || !CanPlay(seat, *item)) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
  bool isCard = IsHeroCard(*item);
  int32_t heroOrSkinId = isCard ? item->CharacterId : id;
  auto hero = GameEntityManager::GetInfo<CharacterInfo>(heroOrSkinId);
  if (!hero || !hero->IsPlayer) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
  // A hero can stand in the line-up only once, also in another skin.
  for (int32_t other = 0; other < seat.lineUp.Count(); ++other) {
    bool isTaken = other != slot && HeroOf(seat.lineUp[static_cast<size_t>(other)]) == item->CharacterId;
    if (isTaken) return ErrCode::GAME_CHARACTER_NOT_ACTIVED;
  }
  SetHero(seat, slot, heroOrSkinId, isCard ? id : 0);
  return 0;
}

// Whether a player has what he chooses: the hero, for a skin both, or a card that lends him one. Cards of the carnival
// are good only while it lasts.
bool Match::CanPlay(const Seat& seat, const CollectionInfo& item) const {
  // On the training ground one may try every hero, also in a skin that one has bought before him.
  bool mayTryAll = info.GameType == GameType::TrainingNovice;
  if (mayTryAll && item.CollectionType == CollectionType::Character) return true;
  auto& player = service.server->GetPlayer(seat.Id());
  if (!player.ExistCollection(item.Id)) return false;
  if (mayTryAll && item.CollectionType == CollectionType::CharacterSkin) return true;
  if (!IsHeroCard(item)) return player.ExistCollection(item.CharacterId, CollectionType::Character);
  // Cards lend a single hero only. The client doesn't offer them for a line-up of several ones either.
  if (!game->LendsHeroes() || seat.lineUp.size() > 1) return false;
  if (item.CollectionType != CollectionType::CarnivalHeroCard) return true;
  auto now = DateTime::Now();
  auto carnival = CelebrationManager::FindActiveCelebration(now, CelebrationType::Carnival);
  return carnival && now > carnival->Config<CarnivalConfig>().CarnivalStartTime;
}

// `id` is that of a hero or skin; 0 empties the slot. `experienceCardId` is the card that lends him; 0 for his own
// hero.
void Match::SetHero(Seat& seat, int32_t slot, int32_t id, int32_t experienceCardId) {
  seat.lineUp[static_cast<size_t>(slot)] = id;
  seat.player->CharacterClassId = id;
  seat.player->ExperienceCardId = experienceCardId;
  if (auto inTurn = game.As<GameSoloInTurn>()) inTurn->SetLineUp(seat.Id(), slot, id);
  Announce(MsgType::GAME_CHANGE_CHARACTER, List{seat.Id(), id, experienceCardId, slot});
}

static bool IsEmpty(const List<int32_t>& lineUp) { return std::ranges::count(lineUp, 0) == lineUp.Count(); }

int32_t Match::ConfirmChoice(Seat& seat) {
  if (IsEmpty(seat.lineUp)) return ErrCode::GAME_CHARACTER_NOT_SELECTED;
  EndChoice(seat);
  seat.choiceDeadline = 0;  // The match can start without waiting for him.
  return 0;
}

void Match::CancelNewChoice(Seat& seat) {
  // Without a hero in the match there is none that he could keep, so his choice goes on.
  if (!seat.fighter) return;
  // A line-up of several heroes stays as he has left it.
  if (seat.lineUp.size() == 1) SetHero(seat, /*slot=*/0, seat.fighter->ClassId(), seat.experienceCardId);
  ConfirmChoice(seat);
}

// The player has chosen, or has had no time left. The server fills what is still empty.
void Match::EndChoice(Seat& seat) {
  FillLineUp(seat);
  int32_t firstHero = seat.lineUp[0];
  // The clients may know another one: the last choice for any slot counts there, and FillLineUp doesn't always tell
  // them.
  if (seat.player->CharacterClassId != firstHero) SetHero(seat, /*slot=*/0, firstHero, /*experienceCardId=*/0);
  seat.player->SelectingCharacter = false;  // The player isn't choosing now. He may begin anew.
  seat.player->SelectedCharacter = true;    // He has chosen at least once, so nobody waits for him.
  Announce(MsgType::GAME_CHANGE_CHARACTER_END, seat.Id());

  // Before the start he has a fighter only where players run about together while they wait.
  bool mayChange = !game->Started || !info.ChangeCharactorOnlyOnce;
  auto* before = seat.fighter;
  if (before && before->ClassId() != firstHero && mayChange) {
    SpawnHero(seat, firstHero, {before->Pos(), before->Rot()});
    Remove(*before);  // SpawnHero lets a fallen one lie, but nobody comes back as him.
  } else if (!before && info.HasWait) {
    SpawnHero(seat, firstHero, {RandomPositionNear(info.WaitPos, info.WaitPosRange)});
  }
}

// The hero with whom the player was seen last in the lobby. Where nobody chooses (AutoSelectCharacter), everybody has
// the first one: in the lesson another hero is the coach.
int32_t Match::UsualHeroOf(const Seat& seat) const {
  int32_t heroInLobby = service.server->GetPlayer(seat.Id()).CharacterClassId;
  auto heroes = AllHeroes();
  return heroes.contains(heroInLobby) && !info.AutoSelectCharacter ? heroInLobby : heroes[0];
}

// The hero with whom the player begins. While he chooses anew, slots of his line-up can be empty.
int32_t Match::FirstHeroOf(const Seat& seat) const {
  for (int32_t hero : seat.lineUp)
    if (hero != 0) return hero;
  return UsualHeroOf(seat);
}

// Chooses for the slots that the player has left empty.
void Match::FillLineUp(Seat& seat) {
  auto heroes = AllHeroes();
  if (IsEmpty(seat.lineUp)) {
    auto& player = service.server->GetPlayer(seat.Id());
    int32_t usualHero = UsualHeroOf(seat);
    int32_t error = ChooseHero(seat, player.GetSelectedSkin(usualHero), /*slot=*/0);
    if (error != 0) seat.lineUp[0] = usualHero;  // He needn't own him.
  }

  // First come the heroes that the player owns, then the others, which are lent.
  std::ranges::stable_partition(heroes, [&](int32_t hero) { return seat.player->ActiveCharacterIds.contains(hero); });
  for (int32_t hero : heroes) {
    if (!seat.lineUp.contains(0)) return;
    bool isChosen = std::ranges::any_of(seat.lineUp, [&](int32_t id) { return id == hero || HeroOf(id) == hero; });
    if (!isChosen) SetHero(seat, seat.lineUp.IndexOf(0), hero, /*experienceCardId=*/0);
  }
}

}  // namespace sim

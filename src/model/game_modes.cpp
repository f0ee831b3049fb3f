#include "model/game_modes.h"

#include "core/time_manager.h"
#include "model/character_entity.h"
#include "model/game_complete.h"
#include "model/item_entities.h"
#include "model/store_info.h"
#include "net/me_session.h"

// ---- rounds: between them the player gains no anger

static void StopMainCharacterAnger(const Game& game, bool stop) {
  if (auto character = MeSession::MainCharacterEntity(); character && game.IsMainGame()) character->SetStopAnger(stop);
}

void GameTeamMatch::StartMatch(int32_t relativeStartTime) {
  IsStarted = true;
  RelativeMatchStartTime = relativeStartTime;
  StopMainCharacterAnger(*this, /*stop=*/false);
  StartMatchEvent(relativeStartTime);
}

void GameTeamMatch::EndMatch(int32_t winner) {
  IsStarted = false;
  StopMainCharacterAnger(*this, /*stop=*/true);  // until the next round starts
  MatchEndEvent(winner);
}

// The area holds its size for a delay and then shrinks to the next one, in several phases. `seconds` counts from the
// start of the round, and below from that of the phase.
GameInfoTeamArena::SafeArea GameInfoTeamArena::SafeAreaAt(float seconds, GameListType type) const {
  auto& sizes = GetSaveSizeList(type);
  Vector2 size = DefSafeSize;
  for (size_t i = 0; i < std::min({DelayList.size(), DurationList.size(), sizes.size()}); ++i) {
    seconds -= DelayList[i];
    if (seconds < 0) return {size, /*started=*/i > 0};
    if (seconds < DurationList[i]) return {size + (sizes[i] - size) * (seconds / DurationList[i]), /*started=*/true};
    seconds -= DurationList[i];
    size = sizes[i];
  }
  return {size, !DelayList.empty()};
}

// ---- bomb mode

static int32_t OfRole(const List<int32_t>& values, int index) {
  return values.HasIndex(index) ? values[static_cast<size_t>(index)] : 0;
}
int32_t GameInfoTeamC4::GetReliveTime(RoleType role) const { return OfRole(ReliveTime, RoleArray.IndexOf(role)); }
int32_t GameInfoTeamC4::GetReliveTimeAdd(RoleType role) const { return OfRole(ReliveTimeAdd, RoleArray.IndexOf(role)); }

int32_t GameTeamC4::GetRoleFaction(RoleType role) const {
  for (auto& [faction, held] : Faction2RoleDict)
    if (held == role) return faction;
  return -1;  // No side has the role.
}

// The sides 0 and 1 change roles: T places the bomb, CT disarms it. Each role has its own start on the map, and a
// side's stores must stand there, so they change places, too. Whoever calls this raises OnExchangeRole.
void GameTeamC4::ExchangeRole() {
  for (auto& [faction, role] : Faction2RoleDict)
    if (role != RoleType::None) role = role == RoleType::T ? RoleType::CT : RoleType::T;

  Map<int32_t, List<Ref<GameEntity>>> stores;
  for (auto& [id, entity] : EntityDict())
    if (auto* info = dynamic_cast<const StoreInfo*>(entity->Info().get())) stores[info->Faction].push_back(entity);
  auto first = stores.Get(0);
  auto second = stores.Get(1);
  for (size_t i = 0; i < std::min(first.size(), second.size()); ++i) {
    auto pos = first[i]->Pos();
    auto rot = first[i]->Rot();
    first[i]->SetPos(second[i]->Pos());
    first[i]->SetRot(second[i]->Rot());
    second[i]->SetPos(pos);
    second[i]->SetRot(rot);
    first[i]->Apply();
    second[i]->Apply();
  }
}

static Ref<GameEntity> FindAccessory(const Game& game, const CharacterEntity& character, int32_t classId) {
  for (int32_t id : character.AccessoryList)
    if (auto entity = game.GetEntity(id); entity && entity->_ClassID == classId) return entity;
  return nullptr;
}
Ref<AccessoryC4Entity> GameTeamC4::GetBomb(const CharacterEntity& character) const {
  return FindAccessory(*this, character, InfoTeamC4()->C4ClassID).As<AccessoryC4Entity>();
}
Ref<AccessoryEntity> GameTeamC4::GetTool(const CharacterEntity& character) const {
  return FindAccessory(*this, character, InfoTeamC4()->ToolClassID).As<AccessoryEntity>();
}

// Only attackers take the bomb, and only defenders the tool that disarms it.
bool GameTeamC4::CanFactionTake(int32_t faction, int32_t classId) const {
  bool attacks = GetRoleType(faction) == RoleType::T;
  if (classId == InfoTeamC4()->C4ClassID) return attacks;
  if (classId == InfoTeamC4()->ToolClassID) return !attacks;
  return true;
}

float GameTeamC4::GetReliveTime(const CharacterEntity& character) const {
  auto base = InfoTeamC4()->GetReliveTime(GetRoleType(character.Faction));
  return static_cast<float>(base) + ReliveTimeDict.Get(character.Id);
}

void GameTeamC4::AddReliveTime(const CharacterEntity& character) {
  ReliveTimeDict[character.Id] += static_cast<float>(InfoTeamC4()->GetReliveTimeAdd(GetRoleType(character.Faction)));
}

void GameTeamC4::StartMatch(int32_t relativeStartTime) {
  ClearReliveTime();
  GameTeamMatch::StartMatch(relativeStartTime);
}

void GameTeamC4::RealStartMatch() {
  RelativeMatchStartTime = GetRelativeTime();  // The time for which all stood still doesn't count.
  OnMatchRealStart();
}

void GameTeamC4::FirePlaceC4(AccessoryC4* bomb, int32_t relativeTime, int32_t playerId) {
  ++PlaceC4CountDict[playerId];
  OnPlaceC4(bomb, relativeTime, playerId);
}

void GameTeamC4::FireDisposeC4(int32_t playerId) {
  ++DisposeC4CountDict[playerId];
  OnDisposeC4(playerId);
}

// While a round runs, a side can't send the calls that only make sense for the other role.
List<VoiceMsgType> GameTeamC4::GetVoiceMsgTypes(int32_t faction) const {
  auto& info = *InfoTeamC4();
  auto voices = info.VoiceMsgList;
  auto role = GetRoleType(faction);
  if (!IsStarted || role == RoleType::None) return voices;
  auto& notForRole = role == RoleType::CT ? info.CT_NoVoices : info.T_NoVoices;
  for (auto voice : notForRole) voices.Remove(voice);
  return voices;
}

// The player's line in the list of results, with what only this mode counts.
Ref<CharacterCompleteInfo> GameTeamC4::GetCompleteInfo(const GamePlayerInfo& player,
                                                       const Ref<MySerializable>& otherData) const {
  auto line = Game::GetCompleteInfo(player, otherData);
  line->DisposeC4Count = DisposeC4CountDict.Get(player.PlayerId);
  line->PlaceC4Count = PlaceC4CountDict.Get(player.PlayerId);
  return line;
}

// ---- battle royale

GameChiji::Circle GameChiji::GetSafeCircle() const {
  return GetSafeCircle(TimeManager::CalcTimeElapsed(StepStartTime()));
}

// Where there is no poison, so many seconds after the present step began. In each step the circle waits for a delay,
// and then closes to the next smaller one.
GameChiji::Circle GameChiji::GetSafeCircle(float seconds) const {
  auto& info = *InfoChiji();
  int steps = std::min({info.PosionDelay.Count(), info.PosionDuration.Count(), info.PosionRadius.Count()});
  if (!Started || steps == 0) return {info.PosionCenter, info.PosionInitialRaidus};

  auto step = static_cast<size_t>(std::clamp(Step, 0, steps - 1));
  float from = step == 0 ? info.PosionInitialRaidus : info.PosionRadius[step - 1];
  float closing = seconds - info.PosionDelay[step];
  // The circle holds still before it closes. The map shows it once the first one has begun to close.
  if (closing <= 0) return {PreCenter, from, step > 0};
  float t = closing < info.PosionDuration[step] ? closing / info.PosionDuration[step] : 1;
  return {Vector3::Lerp(PreCenter, Center, t), std::lerp(from, info.PosionRadius[step], t), /*shown=*/true,
          /*final=*/t >= 1 && Step + 1 >= steps};
}

// Notes who takes part, as the result also lists those who leave before the end.
void GameChiji::OnGameStarted() {
  if (!IsMainGame()) return;  // It is the server's own match, which sets FactionCount itself.
  for (auto& player : MeSession::Instance()->GamePlayerList)
    GameCompleteManager::StartGameCharacterList.push_back(New<CharacterCompleteInfo>(*player, Info()->GameType));
  FactionCount = CalcTotalFactionCount();
}

int32_t GameChiji::CalcTotalFactionCount() const {
  Set<int32_t> factions;
  for (auto& player : MeSession::Instance()->GamePlayerList) factions.Add(player->Faction);
  return factions.Count();
}

// The faction has nobody left in the match. Its end is only told once.
void GameChiji::NotifyFactionEnd(int32_t faction) {
  if (EndFactions.contains(faction)) return;
  EndFactions.push_back(faction);
  OnFactionEnd(faction);
}

// ---- monster defence

void GameMonsterDefence::OnAfterDeserialize() {
  Game::OnAfterDeserialize();
  if (!MonsterKillRecorder) MonsterKillRecorder = New<::MonsterKillRecorder>();
}

Ref<MonsterKillData> MonsterKillRecorder::GetGameData(const CharacterEntity& character) const {
  return GetGameData(character.Id);
}
Ref<CharacterEntity> MonsterKillData::GetCharacter(const Game& game) const {
  return game.GetEntity(CharacterId).As<CharacterEntity>();
}

// ---- mine mode

Ref<GamePlayerMineData> PlayerMineRecorder::GetGameData(const CharacterEntity& character) const {
  return GetGameData(character.PlayerID);
}

int32_t PlayerMineRecorder::GetFactionMine(int32_t faction) const {
  int32_t sum = 0;
  for (auto& [id, data] : MineDataDict)
    if (data && data->Faction == faction) sum += data->MineCount;
  return sum;
}

void PlayerMineRecorder::AddData(const Ref<GamePlayerMineData>& data) {
  MineDataDict.Add(data->PlayerId, data);
  OnDataAdd(*data);
}
void PlayerMineRecorder::UpdateData(const Ref<GamePlayerMineData>& data) {
  MineDataDict[data->PlayerId] = data;
  OnDataUpdate(*data);
}
void PlayerMineRecorder::RemoveData(int32_t playerId) {
  MineDataDict.erase(playerId);
  OnDataRemove(playerId);
}

// Called by GameTeamMine::ClearListener, which only scripts call.
void PlayerMineRecorder::ClearListener() {
  OnDataAdd.Clear();
  OnDataUpdate.Clear();
  OnDataRemove.Clear();
}

void GameTeamMine::OnAfterDeserialize() {
  Game::OnAfterDeserialize();
  if (!MineRecorder) MineRecorder = New<PlayerMineRecorder>();
}

void GameTeamMine::UpdateMineComplete(int32_t faction) {
  CompleteFactionId = faction;
  OnMineCompleteUpdate(faction);
}

// The player's line in the list of results, with what only this mode counts.
Ref<CharacterCompleteInfo> GameTeamMine::GetCompleteInfo(const GamePlayerInfo& player,
                                                         const Ref<MySerializable>& otherData) const {
  auto line = Game::GetCompleteInfo(player, otherData);
  if (auto data = MineRecorder->GetGameData(player.PlayerId)) {
    line->CoinCount = data->MineCount;
    line->TotalCoinCount = data->TotalMineCount;
  }
  return line;
}

void GameTeamMine::ClearListener() {
  Game::ClearListener();
  OnMineCompleteUpdate.Clear();
  MineRecorder->ClearListener();
}

// ---- in turn

void GameSoloInTurn::AddLineUp(int32_t playerId) {
  if (PlayerCharacterIdsDict.contains(playerId)) return;
  auto& lineUp = PlayerCharacterIdsDict[playerId] = Empty;
  while (lineUp.Count() < InfoSoloInTurn()->PlayerCharacterCount) lineUp.push_back(0);  // no hero chosen yet
}

void GameSoloInTurn::SetLineUp(int32_t playerId, int32_t slot, int32_t characterId) {
  auto* lineUp = PlayerCharacterIdsDict.Find(playerId);
  if (lineUp && lineUp->HasIndex(slot)) (*lineUp)[static_cast<size_t>(slot)] = characterId;
}

// ---- star mode

Ref<GamePlayerStarData> PlayerStarRecorder::GetGameData(const CharacterEntity& character) const {
  return GetGameData(character.Id);
}

void PlayerStarRecorder::AddData(const Ref<GamePlayerStarData>& data) {
  CharacterStarDataDict.Add(data->CharacterId, data);
  OnDataAdd(*data);
}
void PlayerStarRecorder::UpdateData(const Ref<GamePlayerStarData>& data) {
  CharacterStarDataDict[data->CharacterId] = data;
  OnDataUpdate(*data);
}
void PlayerStarRecorder::RemoveData(int32_t characterId) {
  CharacterStarDataDict.erase(characterId);
  OnDataRemove(characterId);
}

void GameTeamStar::OnAfterDeserialize() {
  Game::OnAfterDeserialize();
  if (!StarRecorder) StarRecorder = New<PlayerStarRecorder>();
}

// The player's line in the list of results, with what only this mode counts.
Ref<CharacterCompleteInfo> GameTeamStar::GetCompleteInfo(const GamePlayerInfo& player,
                                                         const Ref<MySerializable>& otherData) const {
  auto line = Game::GetCompleteInfo(player, otherData);
  // Stars are counted by character, not by player. The result only shows those that he held at the end.
  if (auto data = StarRecorder->GetGameData(player.CharacterId)) line->CoinCount = data->StarCount;
  return line;
}

void GameTeamStar::UpdateStarComplete(int32_t characterId) {
  CompleteCharacterId = characterId;
  OnStarCompleteUpdate(characterId);
}

Ref<CharacterEntity> GamePlayerStarData::GetCharacter(const Game& game) const {
  return game.GetEntity(CharacterId).As<CharacterEntity>();
}

#include "model/game.h"

#include "core/key_value_store.h"
#include "core/time_manager.h"
#include "model/action_entity.h"
#include "model/character_entity.h"
#include "model/game_complete.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/game_modes.h"
#include "model/match_hooks.h"
#include "model/records.h"
#include "model/scene.h"
#include "net/me_session.h"
#include "net/net_hooks.h"
#include "protocol/const.h"

// Answers what the lower layers ask about the match. What the match itself asks of the features above it stands in
// MatchHooks, which they fill.
[[maybe_unused]] static const bool sHooks = [] {
  // A match that is over can't be resumed.
  NetHooks::CanReconnect = [](const Ref<Game>& game) { return game->Info()->CanReconnect && !game->End; };
  NetHooks::RunWhenGameApplied = [](const Ref<Game>& game, std::function<void()> step) {
    if (game->Applyed)
      step();
    else
      game->AddDelayMessage(std::move(step));
  };
  return true;
}();

// Bits of the navigation mask, which holds the areas that are closed. Before the start, the prepare area is open and
// the ground beside it closed; then the other way round.
static constexpr uint32_t kMatchArea = 1 << 0;  // the ground that opens with the start

// Entities, and the recorder of toys, find their match by myPointer, as it may be gone before them.
Game::Game() {
  myPointer->game = this;
  GameToyRecorder->Init(myPointer);
}
Game::~Game() { myPointer->game = nullptr; }

Ptr<const GameInfo> Game::Info() const { return GameManager::GetGameInfo(_ClassID); }

void Game::OnAfterDeserialize() {
  auto info = Info();
  if (!info) throw AccessError("a match of the unknown class " + std::to_string(_ClassID));
  if (!FactionScoreRecorder) throw AccessError("a match without scores");
  FactionScoreRecorder->Info = &info->FactionScoreInfo;
  if (GameToyRecorder) GameToyRecorder->Init(myPointer);  // It has replaced the one that the constructor made.
  if (!info->EnableGridTerrain) return;
  if (!GridTerrain) throw AccessError("a match without its grid terrain");
  MatchHooks::PrepareGridTerrain(GridTerrain, _ClassID);
}

bool Game::IsPrivate() const {
  using enum ::GameListType;
  return GameListType == Private || GameListType == Solo || GameListType == Guild;
}

bool Game::IsMainGame() const { return MeSession::MainGame() == this; }
MatchScene* Game::Scene() const { return IsMainGame() ? MatchScene::Current() : nullptr; }

Ref<GSerializable> Game::GetPart(const ClassInfo& type) const {
  for (auto& member : GetClass().Members())
    if (member.type->kind == ValueKind::Record && member.type->declaredClass == &type)
      return *static_cast<const Ref<GSerializable>*>(member.AddressIn(this));
  return nullptr;
}

int64_t Game::ToAbsoluteTime(int32_t relTime) const {
  if (InitTime > 0) return InitTime + relTime;
  LogUtils::Error("Game.ToAbsoluteTime() InitTime <= 0");
  return 0;
}

int32_t Game::GetRelativeTime() const {
  if (InitTime > 0) return static_cast<int32_t>(TimeManager::GetTime() - InitTime);
  LogUtils::Error("Game.GetRelativeTime() InitTime <= 0");
  return 0;
}

// ---- its course

void Game::Apply() {
  // A match that is applied again after a reconnect keeps the areas that its entities have closed.
  if (!Applyed) {
    Applyed = true;
    SetNavMask(kNeverWalkedArea | (Started ? kPrepareArea : kMatchArea));
  }
  for (auto& [id, entity] : myEntityDict) entity->SetGame(myPointer);
  if (auto* scene = Scene()) {
    // What objects still play of earlier entities ends first, or it would end its partners' new actions.
    for (int32_t id : scene->IDList())
      if (auto* object = scene->GetObject(id); object && object->myEntity && object->myEntity != GetEntity(id))
        Guard([&] { object->PlayActions(New<ActionHandler>()); });
    for (auto& entry : myEntityDict) Guard([&] { BindObject(entry.second, *scene); });
    for (int32_t id : scene->IDList())
      if (!HasEntity(id)) Guard([&] { scene->DestroyGameObject(id, /*immediate=*/true); });
  }
  if (GridTerrain && IsMainGame()) Guard([&] { MatchHooks::ApplyGridTerrain(GridTerrain); });
  for (auto& entry : Map(myEntityDict)) Guard([&] { entry.second->Apply(); });
  if (End) StartGameEndActions();  // the result has come before the scene was there

  auto messages = std::exchange(myDelayMessageList, {});
  for (auto& message : messages) Guard(message);
}

// Objects that were placed in the scene serve the entities of their class; the others are made.
void Game::BindObject(const Ref<GameEntity>& entity, MatchScene& scene) {
  if (!entity->Info()) return;
  if (auto* object = scene.GetObject(entity->Id)) {
    if (object->ClassId() == entity->_ClassID) {
      object->SetEntity(entity);
      return object->Start();
    }
    scene.DestroyGameObject(entity->Id, /*immediate=*/true);
  }
  scene.InstantiateGameObject(*entity);
}

void Game::GameStart() {
  if (myStartAnnounced) return;
  myStartAnnounced = true;
  Started = true;
  // The mask holds the closed areas. The match's ground opens before the prepare area closes, so that everybody always
  // stands on open ground.
  SetNavMask(myNavMask & ~kMatchArea);
  SetNavMask(myNavMask | kPrepareArea);
  if (IsMainGame()) GameCompleteManager::StartGameCharacterList.clear();  // of a match that was left without a result
  OnGameStarted();  // what the mode itself does; the next two are events
  OnGameStart();
  OnAfterGameStart();
}

void Game::GameComplete(const GameCompleteMsg& outcome) {
  if (myHasResult) {  // The player's own result was faster, and told more.
    // But if he was out before the end, it couldn't tell who wins. He may still look on.
    if (!IsMainGame() || GameCompleteManager::WinFaction >= 0 || outcome.WinFaction < 0) return;
    GameCompleteManager::WinFaction = outcome.WinFaction;
    StartGameEndActions();
    OnWinnerKnown(outcome.WinFaction);
    return;
  }
  PlayerGameCompleteMsg bare;
  bare.WinFaction = outcome.WinFaction;
  bare.Mvp = outcome.Mvp;
  auto& me = MeSession::Instance()->CharacterEntity;
  bare.Win = me && me->Faction == outcome.WinFaction;

  // Rewards and places come with the player's own result. Only the winner's place is known already: it is 0.
  bare.RewardList = Absent;
  if (!bare.Win) bare.Rank = GameCompleteManager::kNoRank;
  Complete(bare);
}

// The match may be complete already, by a GameCompleteMsg. This result then brings what that lacks, as the rewards.
void Game::GameComplete(const PlayerGameCompleteMsg& result) {
  if (myHasResult) return;
  myHasResult = true;
  Complete(result);
}

// Notes that the lobby shall ask for a review: once, after a match in which the player was the best.
static void AskReview(const List<int32_t>& mvp, int32_t playerId) {
  constexpr int32_t kNeverAsked = 0;
  constexpr int32_t kToAsk = 1;  // The lobby sets another state when it has asked.
  if (KeyValueStore::GetInt(Const::REVIEW_STATE) != kNeverAsked || !mvp.contains(playerId)) return;
  if (MatchHooks::MainPlayerLevel() < Const::REVIEW_LEVEL) return;
  LogUtils::Info("AskReview");
  KeyValueStore::SetInt(Const::REVIEW_STATE, kToAsk);
}

void Game::Complete(const PlayerGameCompleteMsg& result) {
  bool first = !std::exchange(End, true);
  if (IsMainGame()) CopyResult(result);
  if (!first) return;  // The match has ended already, with the result that came before this one.
  StartGameEndActions();
  OnGameComplete(result.WinFaction);
}

// GameCompleteManager outlives the match, so the result screens take everything from there.
void Game::CopyResult(const PlayerGameCompleteMsg& result) const {
  auto me = MeSession::Instance();

  using Result = GameCompleteManager;
  Result::GameFingerprint = result.Fingerprint;
  Result::GameId = Id;
  Result::GameCookie = me->GameCookie;
  Result::Win = result.Win;
  Result::WinFaction = result.WinFaction;
  Result::RewardList = result.RewardList;
  Result::KeyReason = result.KeyReason;
  Result::Mvp = result.Mvp;
  Result::Rank = result.Rank;
  Result::GameScore = result.GameScore;
  Result::CompleteType = Info()->CompleteType;
  Result::CompleteGameInfo = Info();
  Result::FactionScore = FactionScoreRecorder->FactionScoreDict;
  Result::IsPrivate = IsPrivate();
  Result::OtherData = result.OtherData;
  Result::LikeCountDict = Empty;
  Result::LikePlayers = Empty;
  Result::GameListType = GameListType;
  Result::PlayerEndBatchDict = result.PlayerEndBatchDict;
  if (auto* inTurn = dynamic_cast<const GameSoloInTurn*>(this))
    Result::PlayerCharacterIdsDict = inTurn->PlayerCharacterIdsDict;

  AskReview(result.Mvp, me->PlayerId);
  if (!result.RewardList.IsAbsent()) Guard([&] { MatchHooks::AwardOnGameComplete(_ClassID, result.RewardList); });
  if (!me->IsObserve && !me->CharacterEntity) LogUtils::Error("MainCharacterEntity == null");

  Result::EndCharacterList = Empty;
  for (auto& player : me->GamePlayerList) {
    Guard([&] {
      auto line = GetCompleteInfo(*player, result.OtherData);
      Result::EndCharacterList.push_back(line);
      if (player->PlayerId == me->PlayerId) Result::MeCharacter = line;
    });
  }
}

// All characters stop what they are doing.
void Game::StartGameEndActions() {
  for (auto& [id, entity] : Map(myEntityDict)) {
    auto object = entity.As<CharacterEntity>() ? entity->GameObject : nullptr;
    if (!object) continue;
    auto end = New<StatusActionEntity>();
    end->Time = -1;  // it doesn't end by itself
    end->ActionType = MyActionType::GameEnd;
    Guard([&] { object->DoAction(end); });
  }
}

Ref<CharacterCompleteInfo> Game::GetCompleteInfo(const GamePlayerInfo& player, const Ref<MySerializable>&) const {
  auto data = PlayerDataHandler ? PlayerDataHandler->GetGameData(player.PlayerId) : nullptr;
  return New<CharacterCompleteInfo>(player, data ? *data : GamePlayerData(), Info()->GameType);
}

List<VoiceMsgType> Game::GetVoiceMsgTypes(int32_t) const { return Info()->VoiceMsgList; }

// Only scripts call this. The other events keep their listeners, which end with their owners.
void Game::ClearListener() {
  OnAddEntity.Clear();
  OnGameComplete.Clear();
  OnBulletMsg.Clear();
  OnDamage.Clear();
  OnHit.Clear();
  OnCharacterDie.Clear();
  OnRemoveEntity.Clear();
  if (FactionScoreRecorder) FactionScoreRecorder->ClearListener();
  if (PlayerDataHandler) PlayerDataHandler->ClearListener();
  if (GridTerrain && IsMainGame()) MatchHooks::ClearGridTerrainListener(GridTerrain);
}

// ---- entities, areas and marks

void Game::AddEntity(const Ref<GameEntity>& entity) {
  myEntityDict.Add(entity->Id, entity);
  entity->SetGame(myPointer);
  // It stays in the match, but nothing shows it.
  if (!entity->Info()) LogUtils::Error("entity {} is of the unknown class {}", entity->Id, entity->_ClassID);
}

void Game::SetNavMask(uint32_t mask) {
  if (mask == myNavMask) return;
  myNavMask = mask;
  OnNavMaskUpdated();
}

void Game::AddMiniMapEnt(int32_t id, int32_t classid, const Vector3& pos) {
  auto mark = New<MiniMapEntity>();
  mark->ClassId = classid;
  mark->Id = id;
  mark->Pos = pos;
  myMiniMapEntDict.Add(id, mark);
  OnMiniMapEntAdd(mark);
}

void Game::RemoveMiniMapEnt(int32_t id) {
  myMiniMapEntDict.erase(id);
  OnMiniMapEntRemove(id);
}

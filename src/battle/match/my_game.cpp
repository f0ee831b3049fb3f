#include "battle/match/my_game.h"

#include "battle/actions/action_agent.h"
#include "battle/control/command_requests.h"
#include "battle/match/follow_camera.h"
#include "battle/match/lobby_manager.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/mini_map/mini_map_info.h"
#include "model/game_modes.h"
#include "net/my_event_manager.h"
#include "presentation/ui_sound.h"
#include "presentation/visual_field.h"
#include "social/accusation_manager.h"

REGISTER_COMPONENT(MyGame)

void MyGame::Created() {
  SetInstance();
  if (!myMiniMapInfo) myMiniMapInfo = World::FindComponent<MiniMapInfo>(/*includeInactive=*/true);
  if (myGridTerrainObj) myGridTerrainObj->SetActive(false);  // for good: it only helps who builds the map
}

void MyGame::Started() {
  // In some modes terrain has its objects only within the camera's view.
  if (UseLocalVisualField && VisualFieldManager::Instance()) {
    auto& camera = *FollowCameraController::Instance();
    camera.OnSettingUpdate.Add(this, &MyGame::CopyCameraSetting);
    if (camera.myComplete) CopyCameraSetting();
  }
  InitGame();
  constexpr double kPlayerSeesMatch = 0.5;  // seconds
  After(kPlayerSeesMatch, LobbyManager::ExplainReturn);
  CheckShouldLeave();
  MeManager::Instance()->OnGamePlayerRemove.Add(this, [this](const Ref<GamePlayerInfo>&) { CheckShouldLeave(); });
}

// The visual field grows when the camera sees more than usual. This tells it what is usual, once the camera has its
// settings.
void MyGame::CopyCameraSetting() {
  auto& camera = *FollowCameraController::Instance();
  camera.OnSettingUpdate.Remove(this, &MyGame::CopyCameraSetting);
  auto& field = *VisualFieldManager::Instance();
  field.myCameraStandardDist = camera.CurrentSetting().dist;
  field.myCameraStandardFov = camera.CurrentSetting().fov;
  field.mySceneGroundHeight = MeManager::MainGame()->Info()->GroundHeight;
}

// Applies the session's match to this scene, and begins to follow its characters.
void MyGame::InitGame() {
  auto& me = *MeManager::Instance();
  // The match has been applied already, or there is none.
  if (myInited || !me.Game()) return LogUtils::Error("InitGame duplicate");
  myMatch = me.Game();
  // What the match needs is loaded now (MatchPreloader), and a recorded match gets its clock.
  try {
    MyEventManager::BeforeGameApply();
  } catch (const std::exception& error) {
    LogUtils::Error("{}  MyEventManager.FireBeforeGameApply() exception, e: \n{}", GetClass().name, error.what());
  }
  // Where a match has rounds, nobody can move yet when it starts. The arena and the bomb mode call DoOnWaitEnd when a
  // round lets the players go. The ball mode has a whistle instead.
  if (!myMatch.As<GameTeamMatch>()) myMatch->OnAfterGameStart.Add(this, &MyGame::DoOnWaitEnd);
  // Puts the objects into the scene. Then it carries out the pushes that have waited for that, so the player's
  // character may be known from here on.
  myMatch->Apply();
  Guard([&] { InitImpl(); });

  if (me.CharacterEntity)
    me.SetMyCharacter(GameObjectManager::Find<MyCharacter>(me.CharacterEntity->Id));
  else if (!me.IsObserve)
    OperClientReady::DoOperation();  // The player still has to choose his hero, and his time for that begins.
  myInited = true;
  OnInit();

  // The HUD has begun to listen with OnInit, so it hears of the characters that are there already.
  for (auto& [id, entity] : Map(myMatch->EntityDict())) HandleAddEntity(entity);
  myMatch->OnAddEntity.Add(this, &MyGame::HandleAddEntity);
  myMatch->OnRemoveEntity.Add(this, &MyGame::HandleRemoveEntity);
}

// ---- the characters

// Lists the characters of players and robots by side. Monsters and mounts are characters as well, but aren't listed.
void MyGame::HandleAddEntity(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || (!character->IsPlayer && !character->IsRobot)) return;
  myCharacters.push_back(character);
  OnCharacterAppear(character);
  bool isFriend = character->Faction == MeManager::Faction();
  (isFriend ? myFriendCharacters : myEnemyCharacters).push_back(character);
  (isFriend ? OnFriendAppear : OnEnemyAppear)(character);
}

// Called just before the match forgets the entity.
void MyGame::HandleRemoveEntity(int32_t entityId) {
  auto character = myMatch->GetEntity(entityId).As<CharacterEntity>();
  if (!myCharacters.Remove(character)) return;
  if (auto& me = *MeManager::Instance(); me.CharacterEntity == character) {
    me.CharacterEntity = nullptr;
    me.SetMyCharacter(nullptr);
  }
  OnCharacterDisappear(character);
  if (myFriendCharacters.Remove(character)) OnFriendDisappear(character);
  if (myEnemyCharacters.Remove(character)) OnEnemyDisappear(character);
}

// Whether everybody on the player's side is dead. Who isn't in the scene counts as dead. Also true for a side without
// characters.
bool MyGame::AllFriendDie() const {
  return std::ranges::all_of(myFriendCharacters, [](const Character& character) {
    auto object = character->ObjectAs<MyCharacter>();
    return !object || object->myActionAgent->IsCurrentDie();
  });
}

// Whether somebody of the player's side stands near enough to see this character.
bool MyGame::IsSeenByFriend(const Character& character) const {
  auto object = character->ObjectAs<MyCharacter>();
  if (!object || !object->Visible() || !myMiniMapInfo) return false;
  return std::ranges::any_of(myFriendCharacters, [&](const Character& other) {
    auto seer = other->ObjectAs<MyCharacter>();
    return seer && !seer->myActionAgent->IsCurrentDie() &&
           Vector3::Distance(seer->node->Position(), object->node->Position()) <= myMiniMapInfo->myViewRange;
  });
}

// Whether the player's mini map shows where this character is.
bool MyGame::MiniMapCanShow(const Character& character) const {
  if (!MeManager::MainCharacterEntity()) return true;  // The player only watches.
  auto object = character->ObjectAs<MyCharacter>();
  if (!object || !object->Visible()) return false;
  return character->Faction == MeManager::Faction() || AllFriendDie() || IsBoss(character) || IsSeenByFriend(character);
}

// Who has gained a level in this match counts as a boss: everybody's mini map shows him.
bool MyGame::IsBoss(const Character& character) const { return character->Level > 0; }
int32_t MyGame::GetRank(const Character&) const { return -1; }

bool MyGame::ShouldCharacterUnload(int32_t classId) const {
  return std::ranges::none_of(myCharacters, [=](const Character& character) { return character->_ClassID == classId; });
}

// ---- nobody to play against

void MyGame::CheckShouldLeave() {
  // "A player has left, so the challenge is off."
  if (myMatch && myMatch->GameListType == GameListType::Solo) LeaveIfUnopposed("对方退出了游戏，本次挑战取消");
}

void MyGame::LeaveIfUnopposed(const char* textKey) {
  if (!myMatch || myMatch->Started) return;
  Set<int32_t> factions;
  for (auto& player : MeManager::Instance()->GamePlayerList) factions.Add(player->Faction);
  if (factions.size() < 2) MessageDialog::Popup(LanguageManager::GetText(textKey), [] { LobbyManager::ExitToLobby(); });
}

// ---- a player who doesn't play

// The server tells what the player's hero does. The time without an operation counts only while he is free to act, and
// begins anew with each operation. At the start of a match he counts as free once the first ActionEnd has come.
void MyGame::PlayerBehaviourRecord(int32_t /*playerId*/, RecordPlayerBehaviour behaviour) {
  using enum RecordPlayerBehaviour;
  if (behaviour == Operate || behaviour == StartGame) {
    myNoOperateTime = 0;
    WithdrawNoOperateWarning();
  }
  // With ActionEnd, what has kept the player from acting is over.
  bool isFree = behaviour == Operate || behaviour == ActionEnd;
  // While the hero is out, the player can't do what the warning asks for. It is there again when he is back.
  auto panel = BattleMeMsgPanel::Instance();
  if (panel && !myNoOperateWarning.empty()) {
    if (isFree)
      panel->KeepMsg(myNoOperateWarning);
    else
      panel->RemoveMsg(myNoOperateWarning);
  }
  if (!isFree) return myOperateCoroutine.Stop();
  if (!myOperateCoroutine.IsRunning()) Run(myOperateCoroutine, NoOperateTickTime());
}

// Counts the seconds in which the player does nothing, and warns him once when they are too many.
Routine MyGame::NoOperateTickTime() {
  if (!myMatch) co_return;
  // This rule tells after how many seconds a player is warned. That goes for matches among friends, too.
  auto rule =
      AccusationManager::GetRule(AccusationManager::GetPostfix(myMatch->GameListType), CreditScoreRuleType::NoOperate);
  if (!rule || rule->ExcludeGame.contains(myMatch->_ClassID)) co_return;

  auto limit = static_cast<float>(rule->WarnVal);
  for (;;) {
    co_await Seconds(1);
    // Only the second in which the limit is passed warns the player.
    bool wasWithinLimit = myNoOperateTime <= limit;
    ++myNoOperateTime;
    if (wasWithinLimit && myNoOperateTime > limit) break;
  }

  // The session has ended, as the player has logged in elsewhere. The match stays behind the message that tells him so.
  if (!MeManager::MainPlayer()) co_return;

  // RuleFor gives the rule only if it also costs credit to do nothing: in this kind of match, at the player's level.
  bool costsCredit = bool(
      AccusationManager::RuleFor(Me().Level, myMatch->GameListType, myMatch->_ClassID, CreditScoreRuleType::NoOperate));
  myNoOperateWarning = LanguageManager::GetText(costsCredit ? "msg_warn_no_operate" : "msg_still_there");
  if (auto messages = BattleMsgManager::Instance()) messages->ShowMeMsg(myNoOperateWarning);
  // Whoever does nothing hardly looks at the screen, so the line waits for him.
  if (auto panel = BattleMeMsgPanel::Instance()) panel->KeepMsg(myNoOperateWarning);
}

void MyGame::WithdrawNoOperateWarning() {
  if (myNoOperateWarning.empty()) return;
  if (auto panel = BattleMeMsgPanel::Instance()) panel->RemoveMsg(myNoOperateWarning);
  myNoOperateWarning.clear();
}

// The players can move from now on, at the start of the match or of a round: "Go!" is heard.
void MyGame::DoOnWaitEnd() {
  if (myWaitEndSound) myWaitEndSound->Play();
}

void MyGame::UpdateDebugCharacterPos(const Map<int32_t, Vector3>& posDict, const Map<int32_t, Quaternion>& rotDict) {
  auto shape = Template::Find("Bundles/Prefabs/Battle/DebugMarker");  // for modes without a marker of their own
  for (auto& [id, pos] : posDict) {
    auto& marker = myDebugCharacters[id];
    if (!marker) marker = myDebugCharacterPrefab ? myDebugCharacterPrefab->Copy() : shape->Copy();
    marker->SetPosition(pos);
    if (auto* rot = rotDict.Find(id)) marker->SetRotation(*rot);
  }
  for (auto& [id, marker] : Map(myDebugCharacters)) {
    if (posDict.contains(id)) continue;
    if (marker) marker->Destroy();
    myDebugCharacters.erase(id);
  }
}

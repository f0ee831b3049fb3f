#include "battle/match/mode_games.h"

#include "battle/control/drag_skill_button.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/fixtures.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/game_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud/skill_panel.h"
#include "battle_ui/mini_map/mini_map.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "engine/draw/quality.h"
#include "model/game_complete.h"
#include "startup/preload_manager.h"
#include "teams/team.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(MyGameTeamArena)
REGISTER_COMPONENT(MyGameTeamMine)
REGISTER_COMPONENT(MyGameBall)
REGISTER_COMPONENT(MyGameC4)
REGISTER_COMPONENT(MyGameChiji)
REGISTER_COMPONENT(MyGameChijiRelive)
REGISTER_COMPONENT(MyGameSoloInTurn)
REGISTER_COMPONENT(MyGameGuildInTurn)
REGISTER_COMPONENT(MyGameBoss)

// ---- arena

void MyGameTeamArena::InitImpl() { ShowPoison(/*edges=*/false, /*all=*/false); }  // A match begins without poison.

// `edges`: the poison on both sides of the safe band. `all`: the one that covers the whole field.
void MyGameTeamArena::ShowPoison(bool edges, bool all) {
  myPosionStart->SetActive(edges);
  myPosionEnd->SetActive(edges);
  myPosionAll->SetActive(all);
}

// The size of the safe band `time` seconds after the round began. `started` gets whether there is poison around it yet.
Vector2 MyGameTeamArena::CalcPosionSize(float time, bool& started) const {
  auto& game = myMatch.To<GameTeamArena>();
  auto area = game.ArenaInfo()->SafeAreaAt(time, game.GameListType);
  started = area.started;
  return area.size;
}

void MyGameTeamArena::EachFrame() {
  auto game = myMatch.As<GameTeamArena>();
  bool isRoundRunning = game && game->Started && game->IsStarted;
  if (!isRoundRunning) return;  // Between two rounds the fog stands still.
  auto& info = *game->ArenaInfo();
  bool started = false;
  auto size = CalcPosionSize(TimeManager::CalcTimeElapsed(game->MatchStartTime()), started);
  bool band = started && size.x > 0 && size.y > 0;
  ShowPoison(/*edges=*/band, /*all=*/started && !band);  // In the end no safe band is left.
  if (!band) return;
  // SafeCenter is a place on the map, so its y is the z of the world. The poison begins at the two edges of the band.
  myPosionStart->SetPosition({info.SafeCenter.x, 0, info.SafeCenter.y - size.y / 2});
  myPosionEnd->SetPosition({info.SafeCenter.x, 0, info.SafeCenter.y + size.y / 2});
}

// ---- mine

void MyGameTeamMine::InitImpl() {
  for (auto* root : World::Roots())
    for (auto* fixture : root->GetAll<FixtureFactionObject>()) myFixtures.push_back(fixture);
  auto& game = myMatch.To<GameTeamMine>();
  game.OnMineCompleteUpdate.Add(this, &MyGameTeamMine::Game_OnMineCompleteUpdate);
  OnCharacterAppear.Add(this, &MyGameTeamMine::ShowComplete);
  Game_OnMineCompleteUpdate(game.CompleteFactionId);  // A side may have enough gems already when the player comes back.
}

// The side `faction` has enough gems now, and shines until it loses some. Below 0: no side has enough.
void MyGameTeamMine::Game_OnMineCompleteUpdate(int32_t faction) {
  for (auto& fixture : myFixtures)
    if (fixture && fixture->Faction == myPreCompleteFaction) fixture->StopFactionEffect();
  myPreCompleteEffectList.End();
  myPreCompleteFaction = faction;
  if (faction < 0) return;
  for (auto& fixture : myFixtures)
    if (fixture && fixture->Faction == faction) fixture->PlayFactionEffect();
  for (auto& character : myCharacters) ShowComplete(character);
}

// A character whose side has enough gems gets an effect.
void MyGameTeamMine::ShowComplete(const Character& character) {
  if (auto object = character->ObjectAs<MyGameObject>();
      object && myPreCompleteFaction >= 0 && character->Faction == myPreCompleteFaction)
    myPreCompleteEffectList.Add(
        TriggerManager::ExecuteTrigger(myCompleteEffectTrigger, /*source=*/object->node, /*target=*/object->node));
}

// ---- ball

static constexpr float kGateFade = 0.15f;

void MyGameBall::Started() {
  MyGame::Started();
  Run(PlayBGM());
}

void MyGameBall::Destroyed() {
  if (myUsualShadows > 0) DrawQuality::shadowDistance = myUsualShadows;
}

Routine MyGameBall::PlayBGM() {
  Weak<Node> opening = myBgm1 ? myBgm1->Copy() : nullptr;
  co_await Seconds(4.444);  // The opening is over by then.
  if (opening) opening->Destroy();
  // The window in which heroes are chosen has its own music, and starts that of the match when it closes.
  bool isLeftToWindow = myHasChosen || WindowManager::Instance()->IsWindowPopup(WindowName::CHANGE_CHARACTER_PANEL);
  if (myBgm2 && !isLeftToWindow) myBgm2->Copy();
}

void MyGameBall::InitImpl() {
  auto& game = myMatch.To<GameTeamBall>();
  for (auto& [id, entity] : game.EntityDict()) AddBall(entity);
  game.OnAddEntity.Add(this, &MyGameBall::AddBall);
  game.OnRemoveEntity.Add(this, &MyGameBall::RemoveBall);
  game.OnGameComplete.Add(this, [](int32_t winFaction) {
    auto me = MeManager::MainCharacter();
    if (me && me->GetFaction() == winFaction) MeManager::LastWinFootball = true;  // The lobby offers to share it.
  });
  game.StartMatchEvent.Add(this, &MyGameBall::OnStartMatch);
  game.OnGoal.Add(this, &MyGameBall::OnGoal);
  game.MatchEndEvent.Add(this, &MyGameBall::OnMatchEnd);
  game.OnDefenceSuccess.Add(this, &MyGameBall::OnDefenceSuccess);

  // Before the start the camera shows how the teams enter. Only who chooses his hero in this scene sees that, when the
  // window for it closes.
  if (game.Started)
    HideEntrance();
  else if (!MeManager::MainCharacter())
    WindowManager::Instance()->OnWindowClosed.Add(this, &MyGameBall::OnWindowClosed);
  // In football a finger may slip farther on the attack button (myBtnB) than in other modes before its tap becomes a
  // drag. This isn't put back at the end, as the button goes with the match.
  constexpr float kTapMaySlip = 20;  // pixels of a small screen; the button compares the squares
  if (auto panel = SkillPanel::Instance()) panel->myBtnB->myDragThreshold = kTapMaySlip * kTapMaySlip;
  // The shadows are set for the whole program, so Destroyed puts them back.
  myUsualShadows = DrawQuality::shadowDistance;
}

bool MyGameBall::IsBall(const Ref<GameEntity>& entity) const {
  return entity && entity->_ClassID == myMatch.To<GameTeamBall>().InfoTeamBall()->BallClassID;
}

void MyGameBall::AddBall(const Ref<GameEntity>& entity) {
  if (!IsBall(entity)) return;
  myBall = entity->ObjectAs<Weapon>().get();
  // In spite of its name, myBallPrefab is the ball's mark on the mini map. Some templates have none.
  if (myBallPrefab) Run(MarkBall(entity));
}

// Marks the ball on the mini map as soon as there is one.
Routine MyGameBall::MarkBall(Ref<GameEntity> entity) {
  co_await Until([] { return GlobalMiniMapManager::Instance() && MiniMapUI::Instance()->myInited; });
  if (myMatch->GetEntity(entity->Id) == entity) GlobalMiniMapManager::Instance()->AddPoint(*myBallPrefab, *entity);
}

void MyGameBall::RemoveBall(int32_t entityId) {
  auto entity = myMatch->GetEntity(entityId);
  if (!IsBall(entity)) return;
  if (myBall == entity->ObjectAs<Weapon>().get()) myBall = nullptr;
  if (auto marks = GlobalMiniMapManager::Instance()) marks->RemovePoint(*entity);
}

// Once the player has chosen his hero, the entrance of the teams is shown.
void MyGameBall::OnWindowClosed(Node& window) {
  if (window.name != WindowName::CHANGE_CHARACTER_PANEL) return;
  myHasChosen = true;
  WindowManager::Instance()->OnWindowClosed.Remove(this, &MyGameBall::OnWindowClosed);
  auto* camera = FollowCameraController::Instance()->node;
  if (!myMatch->Started) TriggerManager::ExecuteTrigger(myEnterFootballTrigger, /*source=*/camera, /*target=*/camera);
}

void MyGameBall::HideEntrance() {
  for (auto& object : myHideWhenEnterGame) object->SetActive(false);
}

// A round begins: the gates are whole again, and an arrow on the ground shows which way the player's side attacks.
void MyGameBall::OnStartMatch(int32_t /*relativeStartTime*/) {
  HideEntrance();
  for (auto& gate : myGateGoalAnimation) gate->CrossFade("idle", kGateFade);
  // After a goal the camera is still with the scorer. It returns to the player's own character.
  auto& camera = *FollowCameraController::Instance();
  camera.myTempSetting.reset();
  camera.myKeepsFollow = false;
  camera.UpdateFollow();
  if (auto me = MeManager::MainCharacterEntity(); me && myAttackArrowPrefab) {
    auto* arrow = myAttackArrowPrefab->Copy();  // It shrinks away by itself.
    arrow->SetPosition({0, myMatch->Info()->GroundHeight, 0});
    // Side 0 attacks towards greater z, and the other one against it.
    arrow->SetRotation(Quaternion::Euler(0, me->Faction == 0 ? 0 : 180, 0));
  }
  TriggerManager::ExecuteTrigger(myGameStartTrigger, /*source=*/node, /*target=*/node);
}

// The camera goes to the scorer. An own goal is told, but not celebrated.
void MyGameBall::OnGoal(int32_t characterId, int32_t /*cheerActionId*/, int32_t winner) {
  auto scorer = GameObjectManager::Find<MyCharacter>(characterId);
  bool ownGoal = scorer && scorer->GetFaction() != winner;
  auto param = New<TriggerParams>();
  param->Set("source_faction", winner);  // The effects of the trigger may differ by side.
  TriggerManager::ExecuteTrigger(ownGoal ? myOwnGoalTrigger : myGoalTrigger, /*source=*/node, /*target=*/node,
                                 /*parentObj=*/{}, param);
  if (ownGoal) return;
  auto& camera = *FollowCameraController::Instance();
  if (myCelebrateCamera2.HasIndex(winner)) camera.myTempSetting = myCelebrateCamera2[static_cast<size_t>(winner)];
  if (scorer) camera.myFollow = scorer->node;
  // The camera stays there until the next round, also when the player mounts or leaves a ride meanwhile.
  camera.myKeepsFollow = true;
  constexpr double kCelebrationTime = 4;  // seconds
  After(kCelebrationTime, [this] { ShowWinScreenAim(); });
}

// Shows the animation for a goal over the whole screen. It removes itself when it is over.
void MyGameBall::ShowWinScreenAim() {
  if (!myWinScreenAnimPrefab) return;
  auto& hud = *GameUIRoot::Instance()->node;
  auto canvas = hud.GetBelow<Canvas>();
  myWinScreenAnimPrefab->Copy(canvas ? canvas->node : &hud);
}

// The ball bursts, and so does the gate of the side that has lost. The next round brings a new ball.
void MyGameBall::OnMatchEnd(int32_t winner) {
  // Messages that still wait would come too late.
  if (auto messages = BattleMsgManager::Instance()) messages->ClearLines();
  if (myBall) {
    TriggerManager::ExecuteTrigger(myBallGoalTrigger, myBall->node);
    myBall->node->SetActive(false);
  }
  size_t gate = winner == 0 ? 1 : 0;  // Each side defends the gate with its own number. A round always has a winner.
  if (gate < myGateGoalAnimation.size()) myGateGoalAnimation[gate]->CrossFade("boom", kGateFade);
}

void MyGameBall::OnDefenceSuccess(int32_t characterId) {
  auto me = MeManager::MainCharacter();
  auto defender = myMatch->GetEntity(characterId).As<CharacterEntity>();
  if (!me || !defender || !myMatch.To<GameTeamBall>().IsStarted) return;
  // "{0} has won the ball. Attack!" or "{0} has taken the ball. Get back!"
  auto* text = defender->Faction == me->GetFaction() ? "{0}防守成功, 发起进攻" : "{0}截住球了, 快回防";
  BattleMsgManager::Instance()->ShowMsg(LanguageManager::GetText(text, defender->Name));
}

void MyGameBall::EachFrame() {
  // Shadows reach a little beyond the player, wherever the camera stands. The player can set how far away that is.
  constexpr float kShadowsPerDistance = 1.5f;
  if (myUsualShadows > 0)
    DrawQuality::shadowDistance = kShadowsPerDistance * FollowCameraController::Instance()->GetCurrentSetting().dist;
  LetFansCheer();
}

// The spectators near the character with the ball cheer. Those of the other quarters, and all of them while nobody has
// the ball, go on as they were.
void MyGameBall::LetFansCheer() {
  if (!myBall || !myBall->myOwner || !myMatch.To<GameTeamBall>().IsStarted) return;
  auto carrierPosition = myBall->myOwner->node->Position();
  // Each quarter of the field has its group. They go around it, from the one where x and z are above 0.
  size_t quarter;
  if (carrierPosition.x >= 0)
    quarter = carrierPosition.z >= 0 ? 0 : 1;
  else
    quarter = carrierPosition.z >= 0 ? 3 : 2;
  if (quarter >= myMonsterGroup.size()) return;
  constexpr float kCheerRange = 8;  // world units
  for (auto* fan : myMonsterGroup[quarter]->Children())
    if (auto animator = fan->Get<Animator>())
      animator->SetParameter("cheer", Vector3::Distance(fan->Position(), carrierPosition) < kCheerRange);
}

// ---- bomb

void MyGameC4::InitImpl() {
  auto& game = myMatch.To<GameTeamC4>();
  if (game.InfoTeamC4()->CanRelive) {
    // Each time that somebody has come back, he waits longer the next time.
    OnCharacterAppear.Add(this, [this, &game](const Character& character) {
      character->ObjectAs<MyCharacter>()->OnRelive.Add(
          this, [&game](MyCharacter* back) { game.AddReliveTime(*back->myCharacterEntity()); });
    });
  }
  if (MeManager::MainCharacter()) UpdateCamera();  // The player's character may have come while the scene was loaded.
  MeManager::Instance()->OnCharacterUpdated.Add(this, [this](auto&, auto& character) {
    if (character) UpdateCamera();
  });
}

// Those who plant the bomb and those who defend against it see the field with different cameras. They change roles
// within the match.
void MyGameC4::UpdateCamera() {
  int32_t faction = MeManager::Instance()->MeFaction;
  bool plants = myMatch.To<GameTeamC4>().GetRoleType(faction) == RoleType::T;
  auto& camera = *FollowCameraController::Instance();
  auto index = static_cast<size_t>(std::clamp(faction, 0, 1));  // The camera has one setting for each faction.
  while (camera.mySettingList.size() <= index) camera.mySettingList.push_back(camera.mySettingList.front());
  camera.mySettingList[index] = plants ? myTCameraSetting : myCTCameraSetting;
  camera.UpdateFollow();  // goes over to the new setting at once
}

// ---- battle royale

void MyGameChiji::InitImpl() { UpdatePosionObj(); }

bool MyGameChiji::IsDecided() {
  auto& game = MeManager::MainGame();  // null while the next match is on its way
  return game && game->End && GameCompleteManager::WinFaction >= 0;
}

void MyGameChiji::EachFrame() {
  if (myInited && myMatch->Started && !myEnd && !IsDecided()) UpdatePosionObj();

  // The leaders may be others than before: somebody has overtaken them or drawn level, or one of them has fallen. The
  // mini-map then marks them anew.
  int32_t maxExp = CalcExpMaxExp();
  List<int32_t> leaders;
  for (auto& character : myCharacters)
    if (character->Exp == maxExp && !IsDead(*character)) leaders.push_back(character->Id);
  if (leaders == myShownLeaders) return;
  myShownLeaders = leaders;
  if (auto map = MiniMapUI::Instance()) map->RefreshState();
}

// Moves the ring around the circle without poison to where that is now. The last circle has no ring.
void MyGameChiji::UpdatePosionObj() {
  auto circle = myMatch.To<GameChiji>().GetSafeCircle();
  Radius = circle.radius;
  Center = circle.center;
  myEnd = circle.final;
  if (myEnd && myEndObj) myEndObj->SetActive(true);
  if (!myPosionObj) return LogUtils::Error("myPosionObj is null on MyGameChiji UpdatePosionObj");
  myPosionObj->SetActive(circle.shown && !myEnd);
  constexpr float kMargin = 0.2f;  // world units by which the ring is wider than the circle
  myPosionObj->SetLocalScale({Radius + kMargin, 1, Radius + kMargin});
  myPosionObj->SetPosition(Center);
}

// The most experience that any of those has who still fight. The fallen stay in the match with all theirs.
int32_t MyGameChiji::CalcExpMaxExp() const {
  int32_t maxExp = 0;
  for (auto& character : myCharacters)
    if (!IsDead(*character)) maxExp = std::max(maxExp, character->Exp);
  return maxExp;
}

// The strongest character, once he has reached a certain level. All others see him on their mini map.
bool MyGameChiji::IsBoss(const Character& character) const {
  return character->Level >= myBossLevel && !IsDead(*character) && character->Exp == CalcExpMaxExp();
}

void MyGameChijiRelive::InitImpl() {
  MyGameChiji::InitImpl();
  myMatch->OnCharacterDie.Add(this, [this](MyCharacter* character, SceneObject* killer) {
    if (MeManager::MainCharacter() != character || myMatch->End) return;
    if (myMatch.To<GameChijiRelive>().Mode == ChijiReliveMode::Death) return;  // In this phase nobody comes back.
    WindowManager::Open<MeRelivePanel>()->Init(killer, myMatch->Info()->ReliveDelay);
  });
  myMatch->PlayerDataHandler->OnGameDataUpdated.Add(this, [this](auto&, auto&) { RankPlayers(); });

  if (!myMatch->Started) return;
  // The player comes back into the match. The others have had places since the data first changed, which this client
  // has missed; a score tells that it has.
  auto& data = myMatch->PlayerDataHandler->GamePlayerDataDict;
  if (std::ranges::any_of(data, [](auto& entry) { return entry.second->Score > 0; })) RankPlayers();

  // A player who comes back while his hero is dead sees how long he still has to wait. The session knows his hero only
  // when OnInit is raised.
  OnInit.Add(this, [this] {
    if (myMatch.To<GameChijiRelive>().Mode != ChijiReliveMode::Death) MeRelivePanel::Resume();
  });
}

void MyGameChijiRelive::RankPlayers() {
  auto& data = myMatch->PlayerDataHandler->GamePlayerDataDict;
  myPlayerList.clear();
  for (auto& [playerId, counts] : data) myPlayerList.push_back(playerId);
  std::ranges::stable_sort(myPlayerList, std::greater(), [&](int32_t playerId) { return data.at(playerId)->Score; });
  // A marker shows its character's place, which others' scores change as well.
  if (auto map = MiniMapUI::Instance()) map->RefreshState();
}

// The character's place by score, from 0; -1: he has none.
int32_t MyGameChijiRelive::GetRank(const Character& character) const {
  return myPlayerList.IndexOf(character->PlayerID);
}

bool MyGameChijiRelive::IsBoss(const Character& character) const {
  // The second and the third place count as bosses. The first one has the number 0, which the mini map takes for none.
  int32_t rank = GetRank(character);
  return rank == 1 || rank == 2;
}

// ---- modes in which fighters step in one after another

static void LoadIfChosen(int32_t classId) {
  if (classId > 0) PreloadManager::Instance()->LoadCharacter(classId);
}

static void UnloadIfUnused(const MyGame& match, int32_t classId) {
  if (classId > 0 && match.ShouldCharacterUnload(classId)) PreloadManager::Instance()->UnloadCharacter(classId);
}

// The class ids of the characters that each player takes into the fight, by player id.
Map<int32_t, List<int32_t>>& MyGameSoloInTurn::LineUps() const {
  return myMatch.To<GameSoloInTurn>().PlayerCharacterIdsDict;
}

void MyGameSoloInTurn::InitImpl() {
  auto& me = *MeManager::Instance();
  me.OnGamePlayerAdd.Add(this, &MyGameSoloInTurn::Instance_OnGamePlayerAdd);
  me.OnGamePlayerRemove.Add(
      this, [this](const Ref<GamePlayerInfo>& player) { myMatch.To<GameSoloInTurn>().RemoveLineUp(player->PlayerId); });
  me.OnSelectCharacterStart.Add(this, &MyGameSoloInTurn::Instance_OnSelectCharacterStart);
  me.OnSelectCharacterEnd.Add(this, &MyGameSoloInTurn::Instance_OnSelectCharacterEnd);
  for (auto& player : me.GamePlayerList) Instance_OnGamePlayerAdd(player);
}

// Gives the player an empty line-up, if he has none. Choosing heroes fills it.
void MyGameSoloInTurn::Instance_OnGamePlayerAdd(const Ref<GamePlayerInfo>& player) {
  myMatch.To<GameSoloInTurn>().AddLineUp(player->PlayerId);
}

// A player chooses his heroes again. What was loaded for those before is kept until he is done.
void MyGameSoloInTurn::Instance_OnSelectCharacterStart(const Ref<GamePlayerInfo>& player) {
  for (int32_t classId : LineUps().Get(player->PlayerId)) PreSelectCharacterIds[player->PlayerId].push_back(classId);
}

// The player has a new line-up. Its heroes are loaded, and those of the old one go if nobody else has them.
void MyGameSoloInTurn::Instance_OnSelectCharacterEnd(const Ref<GamePlayerInfo>& player) {
  for (int32_t classId : PreSelectCharacterIds.Get(player->PlayerId)) UnloadIfUnused(*this, classId);
  PreSelectCharacterIds.erase(player->PlayerId);
  for (int32_t classId : LineUps().Get(player->PlayerId)) LoadIfChosen(classId);
}

// Heroes who still wait for their turn are needed, too.
bool MyGameSoloInTurn::ShouldCharacterUnload(int32_t classId) const {
  for (auto& [playerId, lineUp] : LineUps())
    if (lineUp.contains(classId)) return false;
  return MyGame::ShouldCharacterUnload(classId);
}

// Sorts the players by the order in which they step into the fight.
static void SortPlayers() {
  std::ranges::stable_sort(MeManager::Instance()->GamePlayerList, {}, [](const Ref<GamePlayerInfo>& player) {
    auto member = player.As<TeamPlayerInfo>();
    return std::pair(player->Faction, member ? member->Index : 0);
  });
}

void MyGameGuildInTurn::InitImpl() {
  auto& me = *MeManager::Instance();
  SortPlayers();
  me.OnGamePlayerAdd.Add(this, [](const Ref<GamePlayerInfo>&) { SortPlayers(); });
  // The fighters of a side step in one after another. Until then they see a screen of their own.
  if (!me.IsObserve && !myWaitUI.empty())
    if (auto screen = Template::Find("Bundles/Prefabs/NewUI/" + myWaitUI))
      screen->Copy(World::FindComponent<GameUIManager>()->myGameUISlot.get());
  for (auto& player : me.GamePlayerList) OnSelectCharacterEnd(player);  // loads the heroes that are chosen already
  me.OnSelectCharacterEnd.Add(this, &MyGameGuildInTurn::OnSelectCharacterEnd);
}

// The player has chosen a hero. That one is loaded, and the one whom he had chosen before goes if nobody else has him.
void MyGameGuildInTurn::OnSelectCharacterEnd(const Ref<GamePlayerInfo>& player) {
  int32_t before = std::exchange(SelectCharacters[player->PlayerId], player->CharacterClassId);
  UnloadIfUnused(*this, before);
  LoadIfChosen(player->CharacterClassId);
}

// Each player has one hero, so this counts those in the fight as well as those who still wait for their turn.
bool MyGameGuildInTurn::ShouldCharacterUnload(int32_t classId) const {
  return std::ranges::none_of(MeManager::Instance()->GamePlayerList,
                              [=](const Ref<GamePlayerInfo>& player) { return player->CharacterClassId == classId; });
}

bool MyGameGuildInTurn::MiniMapCanShow(const Character& character) const {
  return MeManager::Instance()->IsObserve || character->Faction == MeManager::Faction() || IsSeenByFriend(character);
}

// "A guild has left, so the challenge is off."
void MyGameGuildInTurn::CheckShouldLeave() { LeaveIfUnopposed("对方战队成员都退出了游戏，本次挑战取消"); }

// ---- the choice between modes that share a map

class MatchModes : public Component {
 public:
  void Created() override;
  COMPONENT(MatchModes, Component)
};

// Several modes share a map, and each has a sleeping child here. The one with the name of the match's type wakes, else
// the first.
void MatchModes::Created() {
  auto own = node->Find(NameOf(MeManager::MainGame()->Info()->GameType));
  (own ? own : node->Children().front())->SetActive(true);
}

REGISTER_COMPONENT(MatchModes)

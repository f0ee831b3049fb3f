#include "battle_ui/hud/game_ui.h"

#include "battle/actions/action_agent.h"
#include "battle/control/joystick.h"
#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_character.h"
#include "battle_ui/entry/game_prepare_ui.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud/skill_panel.h"
#include "battle_ui/results/game_complete_ui.h"
#include "engine/camera.h"
#include "model/game_complete.h"
#include "startup/my_scene_manager.h"
#include "startup/scenes.h"
#include "startup/template_asset.h"
#include "teams/team_requests.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_parts.h"

REGISTER_COMPONENT(GameUI)
REGISTER_COMPONENT(GameUIManager)
REGISTER_COMPONENT(GameUIController)
REGISTER_COMPONENT(HideMainCamera)

// Hides its node at the end of the match, where it would else stay beside the word that tells the result.
class GoneAtEnd : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(GoneAtEnd, GameUIBase, myWaitsForWinner)

 private:
  // Where the last side wins, a player who is out early looks on. This node then stays until somebody has won.
  bool myWaitsForWinner = false;
};
REGISTER_COMPONENT(GoneAtEnd)

void GoneAtEnd::Init() {
  auto& game = *MeManager::MainGame();
  bool waits = myWaitsForWinner && game.Info()->CompleteType == GameCompleteType::Chiji;
  auto hide = [this, waits](int32_t winFaction) {
    if (winFaction >= 0 || !waits) node->SetActive(false);
  };
  game.OnGameComplete.Add(this, hide);
  game.OnWinnerKnown.Add(this, hide);
  if (game.End) hide(GameCompleteManager::WinFaction);
}

// ---- the screen of a mode

void GameUI::Created() { SetInstance(); }

void GameUI::Init() {
  auto& game = *MeManager::MainGame();
  // The match may be over before this screen is there.
  if (game.End) return HandleOnGameComplete(GameCompleteManager::WinFaction);
  game.OnGameComplete.Add(this, &GameUI::HandleOnGameComplete);

  bool returnsByHimself = game.Info()->ReliveWhileDie;  // else there is nothing to count down
  if (!returnsByHimself) return;
  game.OnCharacterDie.Add(this, &GameUI::MeManager_MainGame_OnCharacterDie);
  MeRelivePanel::Resume();  // The player may come back into the match while his character is dead.
}

void GameUI::MeManager_MainGame_OnCharacterDie(MyCharacter* character, SceneObject* killer) {
  auto& game = MeManager::MainGame();
  if (game && !myHasComplete && MeManager::MainCharacter() == character)
    WindowManager::Open<MeRelivePanel>()->Init(killer, game->Info()->ReliveDelay);
}

void LookAtNearest(const Weak<Node>& place, int32_t faction) {
  auto me = MeManager::MainCharacter();
  if (MeManager::Instance()->IsObserve || (me && !me->myActionAgent->IsCurrentDie())) return;

  // Without a place all are equally near, and the first is seen.
  auto distanceTo = [&](const MyCharacter& hero) {
    return place ? Vector3::Distance(hero.node->Position(), place->Position()) : 0;
  };
  MyCharacter* nearest = nullptr;
  for (auto& character : MyGame::Instance()->myCharacters) {
    if (faction >= 0 && character->Faction != faction) continue;
    auto* hero = character->ObjectAs<MyCharacter>().get();
    if (!hero || !hero->Visible() || hero->myActionAgent->IsCurrentDie()) continue;
    if (!nearest || distanceTo(*hero) < distanceTo(*nearest)) nearest = hero;
  }
  if (!nearest) return;
  auto& camera = *FollowCameraController::Instance();
  camera.Observe(nearest->node);
  camera.myFollow = nearest->node;  // The mini-map keeps this one in its middle.
}

void ShowJoyAndGrief(int32_t winFaction) {
  constexpr float kTurnSpeed = 540;  // degrees a second
  auto& match = *MyGame::Instance();
  Vector3 towardsPlayer = FollowCameraController::Instance()->node->Forward() * -1;
  for (auto& character : match.myCharacters) {
    auto object = character->ObjectAs<MyCharacter>();
    if (!object || object->myActionAgent->IsCurrentDie()) continue;
    object->myAnimationController->CrossFade(character->Faction == winFaction ? "win" : "lose");
    object->myMoveAgent->Turn(towardsPlayer, kTurnSpeed);
    object->HideAttachUI(/*cookie=*/&match, /*hide=*/true);
  }
}

// Closes the windows that the player has opened and could still close himself: the settings, a gift, a question.
// Without this they would lie below the word that tells the result, and take no touch any more.
static void CloseDialogs() {
  auto& windows = *WindowManager::Instance();
  auto open = windows.myWindowList;  // a copy, as Close changes the list
  for (auto& window : open)
    if (window && window->myEscapeClose && TakesAllTouches(*window)) windows.Close(*window->node);
}

void GameUI::HandleOnGameComplete(int32_t winFaction) {
  if (myHasComplete) return;
  myHasComplete = true;
  WindowManager::Instance()->Close(WindowName::ME_RELIVE_PANEL);

  bool isDecided = winFaction >= 0;  // It may be a draw, or others fight on while the player is out.
  if (isDecided) {
    auto me = MeManager::MainCharacter();
    LookAtNearest(me ? me->node : nullptr, winFaction);
    ShowJoyAndGrief(winFaction);
  }
  // The camera goes back, so that more of the field is seen.
  auto camera = FollowCameraController::Instance();
  camera->myTempSetting = camera->CurrentSetting();
  camera->myTempSetting->dist *= 1.5f;

  // Nothing stands beside the outcome, and the player can do nothing any more.
  if (auto messages = BattleMsgManager::Instance()) messages->Clear();
  if (auto panel = BattleMeMsgPanel::Instance()) panel->node->SetActive(false);
  if (auto panel = SkillPanel::Instance()) panel->node->SetActive(false);
  if (auto stick = JoyStickMoveMsg::Instance()) stick->node->SetActive(false);
  // Hides also what these buttons have opened.
  if (auto root = GameUIRoot::Instance()) root->HideFrontBtns(*this, /*hide=*/true);

  // Spectators, and in some modes all players, leave the match by this button only.
  bool watching = MeManager::Instance()->IsObserve;
  bool hasExitButton = IsGameEndPanelActiveManual() || watching;
  PopupGameEndPanel(hasExitButton);
  CloseDialogs();  // The panel above stays, as the player can't close it by Escape.
  if (!watching && myCompletePanelDelay > 0) Run(DelayShowCompletePanel());
}

void GameUI::PopupGameEndPanel(bool activeManual) {
  auto panel = WindowManager::Open<GameEndPanel>();
  if (activeManual) panel->ActiveManual();
}

Routine GameUI::DelayShowCompletePanel() {
  co_await Seconds(myCompletePanelDelay);
  if (!MeManager::Instance()->IsObserve) OperExitGame::DoOperation({this, &GameUI::ShowCompletePanel});
}

// Whoever was logged out meanwhile is being told so here, and then goes to the login.
void GameUI::ShowCompletePanel() {
  if (MeManager::MainPlayer()) MySceneManager::Instance()->EnterGameCompleteScene();
}

// ---- from the waiting screen to that of the mode

void GameUIManager::Init() {
  auto& game = *MeManager::MainGame();
  if (!game.Started) return game.OnGameStart.Add(this, &GameUIManager::ShowGameUI);
  myWaitUI->node->Destroy();
  InstanceGameUI();
  // The player comes into a match that runs: the screen is there at once, as at the end of its fading in.
  myGameUIAnimator->Play(myGameUIFadeinAnim, /*layer=*/0, /*normalizedTime=*/1);
}

void GameUIManager::ShowGameUI() {
  myWaitUI->Fadeout();
  InstanceGameUI();
  myGameUIAnimator->Play(myGameUIFadeinAnim);
}

void GameUIManager::InstanceGameUI() {
  auto& name = MeManager::MainGame()->Info()->UI;
  if (name.empty()) return;  // The mode has no screen of its own.
  // Its template may lie in either folder.
  auto prefab = ResourceManager::LoadPrefab("NewUI/" + name);
  if (!prefab) prefab = ResourceManager::LoadPrefab("UI/" + name);
  if (prefab) UIUtils::Instantiate(*prefab->Root(), *myGameUISlot, /*resize=*/true);
  Scenes::GiveMemoryBack();  // All that the match needs has been loaded by now.
}

// ---- the scene behind a window

void HideMainCamera::Enabled() {
  LogUtils::Debug("HideMainCamera enabled");
  auto camera = Camera::Main();
  if (!camera) return;
  myMainCamera = camera->node;
  myMainCamera->SetActive(false);
}

void HideMainCamera::Disabled() {
  LogUtils::Debug("HideMainCamera disabled: {}", myMainCamera ? myMainCamera->name : "none");
  if (myMainCamera) myMainCamera->SetActive(true);
}

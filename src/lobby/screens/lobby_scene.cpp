#include "lobby/screens/lobby_scene.h"

#include "account/me.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "engine/ui/canvas.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"

// On the animator's states in which the camera flies back from the robot. Its end tells the controller.
class LobbyCameraRestoreState : public StateBehaviour {
 public:
  void OnStateExit(Animator&, const Animator::StateInfo&, int) override;
  COMPONENT(LobbyCameraRestoreState, StateBehaviour)
};

// The player's hero stands on its node, in the skin that he has chosen.
class LobbyHero : public PlayerUIBase {
 public:
  COMPONENT(LobbyHero, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void Refresh();
  Weak<UIModel> myModel;
  int32_t myClassId = 0;
};

REGISTER_COMPONENT(LobbyCameraController)
REGISTER_COMPONENT(LobbyCameraRestoreState)
REGISTER_COMPONENT(LobbyGlobalInput)
REGISTER_COMPONENT(ModelButtonManager)
REGISTER_COMPONENT(LobbyModelButton)
REGISTER_COMPONENT(LobbyModelButtonManager)
REGISTER_COMPONENT(LobbyHero)

// ---- the camera

void LobbyCameraController::Created() {
  SetInstance();
  myAnimator = node->Get<Animator>();
  myAnimator->SetEnabled(false);  // It mustn't move the camera before CloseUp.
}

void LobbyCameraController::Enabled() {
  if (myShouldCloseUp) CloseUp();
}

// Flies close up to the robot. If the camera's node is off, Enabled does it later.
void LobbyCameraController::CloseUp() {
  myShouldCloseUp = !node->IsActiveSelf();
  if (myShouldCloseUp) return;
  // The flights of the camera exist for some shapes of screens. This screen takes those of the nearest one.
  float aspect = Canvas::Size().x / Canvas::Size().y;
  auto nearest = std::ranges::min_element(myRatios, {}, [&](float ratio) { return std::abs(ratio - aspect); });
  myCurAnimPostfix = myAnimPostfix[nearest - myRatios.begin()];
  myCloseUp = true;
  myAnimator->SetEnabled(true);
  myAnimator->Play("closeup_" + myCurAnimPostfix);
}

// Flies back from the robot. A camera that never left its place is back at once.
void LobbyCameraController::Restore() {
  myShouldCloseUp = false;  // A flight that has waited for the camera's node isn't wanted any more.
  if (!myCloseUp) return OnRestoreEnd();
  myCloseUp = false;
  myAnimator->Play("restore_" + myCurAnimPostfix);
}

void LobbyCameraRestoreState::OnStateExit(Animator&, const Animator::StateInfo&, int) {
  if (auto camera = LobbyCameraController::Instance()) camera->OnRestoreEnd();
}

// ---- touches

void LobbyGlobalInput::Created() { SetInstance(); }

void LobbyGlobalInput::EachFrame() {
  if (Input::PointerWentDown()) OnMouseDown();
  if (Input::PointerWentUp()) OnMouseUp();
}

void ModelButtonManager::Created() { SetInstance(); }

Node* ModelButtonManager::HitAt(Vector2 pixel) const {
  auto camera = Camera::Main();
  if (!camera || Pointers::IsOverUI(pixel)) return nullptr;
  uint32_t layers = 0;
  for (auto& name : myLayerMask) layers |= Layers::Bit(Layers::NumberOf(name));
  constexpr float kReach = 100;  // units of the world
  auto hit = Physics::Raycast(camera->View().ScreenRay(pixel), kReach, layers);
  return hit ? hit->collider->node : nullptr;
}

void ModelButtonManager::EachFrame() {
  for (auto& touch : std::vector(Input::Touches())) {  // a copy, as what is pressed may change the touches
    if (touch.phase == Touch::Began) {
      auto hit = HitAt(touch.position);
      myTouchedDict[touch.finger] = hit;
      if (hit) hit->Send("TouchDown");
      continue;
    }
    auto held = myTouchedDict.Get(touch.finger);
    if (!held || touch.phase == Touch::Stationary) continue;
    if (touch.phase == Touch::Moved) {
      held->Send("TouchMoved");
      continue;
    }
    myTouchedDict.erase(touch.finger);
    held->Send("TouchUp");
    // It is a click if the finger is lifted over the same thing, and that is still there after its TouchUp.
    if (held && held == HitAt(touch.position)) held->Send("FireButtonClick");
  }
}

static bool IsLobbyFree() { return LobbyUIRoot::Instance()->RootUIReady && !WindowManager::Instance()->HasPage(); }

void LobbyModelButton::Started() {
  WindowManager::Instance()->OnWindowChanged.Add(this, &LobbyModelButton::OnWindowChanged);
  LobbyUIRoot::Instance()->OnRootUIReady.Add(this, &LobbyModelButton::ActiveButton);
  if (!IsLobbyFree()) DeactiveButton();
  Init();
}

void LobbyModelButton::OnWindowChanged() {
  if (WindowManager::Instance()->HasPage())
    DeactiveButton();
  else
    ActiveButton();
}

void LobbyModelButton::ActiveButton() {
  if (IsLobbyFree()) node->SetActive(true);
}

void LobbyModelButton::DeactiveButton() {
  if (DeactiveOnWindowPopup) node->SetActive(false);
}

bool LobbyModelButton::IsTouchValid() {
  auto manager = LobbyModelButtonManager::Instance();
  return !manager || !manager->IsBlock();
}

void LobbyModelButtonManager::Created() { SetInstance(); }

bool LobbyModelButtonManager::IsBlock() const {
  return std::ranges::any_of(myBlockers, [](auto& blocker) { return blocker && blocker->IsActive(); });
}

// ---- the player's hero

// Called with each new record of the player, as after a reconnect.
void LobbyHero::HandlePlayerUpdate() {
  Me().OnCollectionEquip.Add(this, [this](Player&, CollectionType, int32_t /*id*/) { Refresh(); });
  Refresh();
}

void LobbyHero::Refresh() {
  auto& player = Me();
  int32_t classId = player.GetSelectedSkin(player.CharacterClassId);
  if (myClassId == classId) return;
  myClassId = classId;
  if (myModel) myModel->node->Destroy();
  myModel = UIModelManager::Instance()->InstantiateModel(classId);
  // A skin without a model of its own shows the plain hero.
  if (!myModel) myModel = UIModelManager::Instance()->InstantiateModel(player.CharacterClassId);
  if (myModel) myModel->Attach(*node);
}

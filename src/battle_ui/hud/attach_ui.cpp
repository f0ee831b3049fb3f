#include "battle_ui/hud/attach_ui.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/hide_actions.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_labels.h"
#include "battle_ui/hud/game_ui_root.h"
#include "engine/camera.h"
#include "engine/renderer.h"
#include "ui/effects/ugui_tweener.h"

REGISTER_COMPONENT(AttachToObjUI)
REGISTER_COMPONENT(StaysAtHead)
REGISTER_COMPONENT(AttachToWorldPosUI)
REGISTER_COMPONENT(AttachCountDownCharacterUI)
REGISTER_COMPONENT(AttachToCharacterUI)
REGISTER_COMPONENT(InOutObject)
REGISTER_COMPONENT(TweenInOutObject)

// ---- following a thing or a place of the world

void AttachToObjUI::SetAttachObject(Node* object) {
  myAttachObject = object;
  UpdatePosition();
}

void AttachToObjUI::Started() { UpdateUI(); }
void AttachToObjUI::LateFrame() { UpdateUI(); }

void AttachToObjUI::UpdateUI() {
  if (IsActive() && myAttachObject) UpdatePosition();
}

void AttachToObjUI::UpdatePosition() {
  if (!myAttachObject || !Camera::Main()) return;
  Vector3 targetPosition = myAttachObject->Position();
  // A fallen body lies beside the node of its character, so the middle of what it draws is followed.
  if (myAttachAABB && myAttachRenderer)
    targetPosition = myAttachRenderer->node->ToWorld(myAttachRenderer->LocalBounds().center);
  // An offset on the screen is always the same length there. One in the world shrinks with the distance.
  if (myUseUIOffset) return node->SetPosition(UIUtils::WorldToUIPos(targetPosition) + myOffset);
  Vector3 offset = myOffset;  // Its x and z are meant as the camera looks, so they turn with it.
  if (auto camera = FollowCameraController::Instance(); camera && (offset.x != 0 || offset.z != 0))
    offset = Quaternion::Euler(0, camera->CurrentSetting().yaw, 0) * offset;
  node->SetPosition(UIUtils::WorldToUIPos(targetPosition + offset * myAttachObject->LocalScale()));
}

void StaysAtHead::EachFrame() {
  if (!Camera::Main()) return;
  if (!myHeight) myHeight = myAttach->myOffset.y;

  // How long an upright line of length 1 looks on the screen: in play, where the camera looks down by 50 degrees, and
  // now.
  constexpr float kLengthInPlay = 0.643f;
  float down = Camera::Main()->node->Forward().y;
  float lengthNow = std::sqrt(std::max(0.f, 1 - down * down));
  float share = kLengthInPlay / std::max(lengthNow, kLengthInPlay);  // 1 in play, less from the side

  // A hero's body is round and looks alike from anywhere. So only what lies above its middle is shortened.
  constexpr float kMiddleOfBody = 1.1f;  // height in units of the world
  myAttach->myOffset.y = kMiddleOfBody + (*myHeight - kMiddleOfBody) * share;
}

void AttachToWorldPosUI::Started() { UpdateUI(); }
void AttachToWorldPosUI::LateFrame() { UpdateUI(); }
void AttachToWorldPosUI::UpdatePosition() { node->SetPosition(UIUtils::WorldToUIPos(myPos)); }

void AttachToWorldPosUI::UpdateUI() {
  if (IsActive() && Camera::Main()) UpdatePosition();
}

void AttachCountDownCharacterUI::Started() {
  AttachUI();
  AttachToObjUI::Started();
}

void AttachCountDownCharacterUI::AttachUI() {
  if (!AttachObject()) return LogUtils::Error("attach object is null");
  auto character = AttachObject()->Get<MyCharacter>();
  if (!character) return LogUtils::Error("character is null");
  myAttachTransform = GameUIRoot::Instance()->GetAttachTopUIMainNode(*character);
}

void AttachCountDownCharacterUI::UpdatePosition() {
  if (myAttachTransform) node->SetPosition(myAttachTransform->Position());
}

// ---- all that hangs over one character

void AttachToCharacterUI::Init(MyCharacter& character) {
  mySubscriptions.Clear();
  myCharacter = &character;
  myAttach->SetAttachObject(character.node);

  auto& actions = *character.myActionAgent;
  mySubscriptions.Add(character.OnVisibleUpdated, this, &AttachToCharacterUI::UpdateVisible);
  mySubscriptions.Add(character.OnHideAttachUI, this, &AttachToCharacterUI::UpdateVisible);
  // A character who leaves the match is seen for a while yet, but his name and bars are hidden by now, and stay so.
  mySubscriptions.Add(character.OnRemove, this, [this] { mySubscriptions.Clear(); });
  mySubscriptions.Add(actions.OnActionStart, this, [this](Node*, BaseAction& action) {
    if (action.myType() != MyActionType::AppearAnimation) return SetHideReason(action, /*running=*/true);
    // A character who appears shows his title for some seconds, if he has one. That of an earlier appearance goes at
    // once.
    myShowingTitle = false;
    SetHideReason(action, /*running=*/true);
    bool hasTitle = myTitleNode && !myTitleNode->Children().empty();
    if (!hasTitle) return;
    if (auto root = GameUIRoot::Instance()) Run(ieShowTitle, ShowTitle(root->myAttachTitleDelayTime));
  });
  mySubscriptions.Add(actions.OnActionEnd, this,
                      [this](Node*, BaseAction& action, bool) { SetHideReason(action, /*running=*/false); });
  // The name hangs over the fallen body until the character stands again.
  mySubscriptions.Add(character.OnRelive, this, [this] { myAttach->myAttachAABB = false; });
  mySubscriptions.Add(character.OnDie, this, &AttachToCharacterUI::FollowBody);

  // What began before these listeners were there.
  if (actions.IsCurrentDie()) FollowBody();
  for (auto& action : actions.Actions()) SetHideReason(*action, /*running=*/true);
  // This may hold the bar of a shield, which comes later than the name. If a roof hides the name, it hides the bar,
  // too.
  auto* nameUI = GameUIRoot::Instance()->FindTopUI(character.myEntity->Id);
  myRoofHide = nameUI && nameUI != this ? nameUI->myRoofHide : RoofHideAction::HidesBarsOf(character);
  UpdateVisible();
}

void AttachToCharacterUI::FollowBody() {
  myAttach->myAttachAABB = true;
  myAttach->myAttachRenderer = myCharacter->myRenderers.empty() ? nullptr : myCharacter->myRenderers.front();
}

void AttachToCharacterUI::SetHideReason(BaseAction& action, bool running) {
  switch (action.myType()) {
    case MyActionType::Covered:
      myCovered = running;
      break;
    case MyActionType::AppearAnimation:
      myAppear = running;
      break;
    case MyActionType::Disable:
      myDisable = running;
      break;
    case MyActionType::Hide:
      myHide = running && myCharacter->GetFaction() != MeManager::Faction();  // his own side still sees him
      break;
    case MyActionType::FlyAimSkill:
      myAimSkill = running;
      break;
    case MyActionType::SkillTransfer:
      mySkillTransfer = running;
      break;
    case MyActionType::Attach:
      myAttachToOther = running;
      break;
    default:
      return;
  }
  UpdateVisible();
}

void AttachToCharacterUI::UpdateRoofHide(bool hide) {
  myRoofHide = hide;
  UpdateVisible();
}

void AttachToCharacterUI::UpdateVisible() {
  if (!myCharacter) return;
  bool allowed = !myCharacter->IsHideAttachUI();
  // Each of these hides the name on this device. myHide is set for foes only, and myRoofHide only while the player's
  // own character is alive and not below the same roof.
  bool away = myDisable || myAppear || myHide || myAimSkill || myRoofHide || mySkillTransfer || myAttachToOther;
  // These hide a character from others only: his own player still sees the name.
  bool unseen = MeManager::MainCharacter() != myCharacter && (!myCharacter->Visible() || myCovered);
  if (myTitleNode) myTitleNode->SetActive(allowed && myShowingTitle);
  myMainNode->SetActive(allowed && !away && !myShowingTitle && !unseen);
  if (myMainNode->IsActiveSelf()) myAttach->UpdatePosition();  // It may not have followed while it was hidden.
}

Routine AttachToCharacterUI::ShowTitle(float delayTime) {
  constexpr double kStayTime = 3.5;   // seconds, from the beginning of its way in
  constexpr double kLeaveTime = 1.5;  // seconds of its way out
  co_await Seconds(delayTime);
  myShowingTitle = true;
  UpdateVisible();
  Weak<AttachTitleUI> title = myTitleNode->GetBelow<AttachTitleUI>();
  if (title) title->PlayStart();
  co_await Seconds(kStayTime);
  if (title) title->PlayEnd();
  co_await Seconds(kLeaveTime);
  myShowingTitle = false;
  UpdateVisible();
}

// ---- widgets with a way in and a way out

void TweenInOutObject::In() {
  myTweenIn->ResetToBeginning();
  myTweenIn->PlayForward();
}

void TweenInOutObject::Out() {
  myTweenOut->ResetToBeginning();
  myTweenOut->PlayForward();
}

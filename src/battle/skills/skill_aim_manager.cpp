// Some skills are aimed while they run: by their button, whose aim point they follow, or by the stick, which drives
// their target at a speed. The target stays within a ring; it is set here at once, and the server is told.

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/utils.h"
#include "battle/objects/my_character.h"
#include "battle/skills/skill_scenario.h"
#include "battle_ui/hud/game_ui_base.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"
#include "net/local_event_manager.h"

class SkillAimManager : public GameUIBase {
 public:
  static constexpr LateStep kLateStep = LateStep::Camera;  // behind the control manager's own aim
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void LateFrame() override;
  COMPONENT(SkillAimManager, GameUIBase, myMinAimInterval)

 private:
  struct Aim {
    Weak<SkillAction> action;
    Weak<SkillScenario> skill;
    Ptr<const SkillInfo> info;
    Vector3 center, pos, dir;  // middle of the ring, aim point, direction of the stick
    float minRange = 0, maxRange = 0;
    double sentAt = 0;
    bool justDown = false, dragging = false;  // the skill's button has just been pressed, or is being dragged
    bool dirty = false;                       // The server doesn't know the last aim point yet.
    bool FollowsButton() const { return info->SkillAimSpeed <= 0; }
  };
  void StartAim(Node*, BaseAction& action);
  void EndAim();
  bool IsAimed(int32_t skillIndex) const;
  void OnSkillDown(const PointerEvent*, int32_t skillIndex);
  void OnSkillDrag(const Vector3&, int32_t skillIndex);
  void OnSkillUp(const PointerEvent*, int32_t skillIndex, bool, bool cancel);
  void UpdateAimScale();
  void Clamp();
  void UpdateAimPos();
  void FixAimPos();

  float myMinAimInterval = 0.1f;
  Aim myAim;
  Subscriptions mySubscriptions, myInput;
};
REGISTER_COMPONENT(SkillAimManager)

// The player has another character, or none, so the aim of the one before is over.
void SkillAimManager::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  EndAim();
  mySubscriptions.Clear();
  if (!postChar) return;
  mySubscriptions.Add(postChar->myActionAgent->OnActionStart, this, &SkillAimManager::StartAim);
  mySubscriptions.Add(postChar->myActionAgent->OnActionEnd, this, [this](Node*, BaseAction& action, bool) {
    if (myAim.action.get() == &action) EndAim();
  });
}

// The player's character has started a skill. Some can be aimed while they run: from now on the skill's button or the
// stick does that.
void SkillAimManager::StartAim(Node*, BaseAction& action) {
  auto* cast = action.As<SkillAction>();
  if (myAim.action) return;  // Only one skill is aimed at a time.
  if (!cast || !cast->mySkillScenario || !cast->mySkillInfo->AimInSkill) return;
  EndAim();  // An aim whose action has vanished without its end still listens to the input.
  myAim = {cast, cast->mySkillScenario, cast->mySkillInfo};

  auto& control = *MyControlManager::Instance();
  myInput.Add(control.OnSkillDown, this, &SkillAimManager::OnSkillDown);
  myInput.Add(control.OnSkillDrag, this, &SkillAimManager::OnSkillDrag);
  myInput.Add(control.OnSkillUp, this, &SkillAimManager::OnSkillUp);
  myInput.Add(control.OnMove, this, [this](const Vector3& dir) { myAim.dir = dir; });
  myAim.dir = control.MoveDir();  // a stick that is held already steers the aim at once

  myAim.center = myAim.pos =
      myAim.FollowsButton() ? MeManager::MainCharacter()->node->Position() : myAim.skill->mySkillEntity()->TargetPos;
  UpdateAimScale();
  FixAimPos();
  // The stick moves its aim within a ring around this first point. The middle of a button's ring follows the character.
  myAim.center = myAim.pos;
}

void SkillAimManager::EndAim() {
  myInput.Clear();
  myAim = {};
}

bool SkillAimManager::IsAimed(int32_t skillIndex) const {
  auto me = MeManager::MainCharacter();
  return me && me->GetSkill(skillIndex) == myAim.info->ClassId;
}

void SkillAimManager::OnSkillDown(const PointerEvent*, int32_t skillIndex) {
  if (!IsAimed(skillIndex)) return;
  myAim.justDown = true;
  UpdateAimPos();  // LateFrame does this, too, but not before SkillAimStartDelay. The button aims from the start.
}

void SkillAimManager::OnSkillDrag(const Vector3&, int32_t skillIndex) {
  if (!IsAimed(skillIndex)) return;
  myAim.justDown = false;
  myAim.dragging = true;
  UpdateAimPos();  // as in OnSkillDown
  // The control manager brings its aim point up to date only later in this frame, so LateFrame has to ask for it again.
  myAim.dirty = true;
}

// The skill's button is released. The aim stays where it is.
void SkillAimManager::OnSkillUp(const PointerEvent*, int32_t skillIndex, bool, bool cancel) {
  if (!IsAimed(skillIndex)) return;
  myAim.justDown = false;
  myAim.dragging = false;
  myAim.dirty = false;  // The server doesn't hear of the last moment of the drag.
  LocalEventManager::Instance()->OnSkillAimUp(myAim.skill.get(), cancel);
}

// Moves the aim point on while the button or the stick does so. In the first moments of some skills
// (SkillAimStartDelay) only presses and drags of the button move it.
void SkillAimManager::LateFrame() {
  auto me = MeManager::MainCharacter();
  if (!myAim.action || !myAim.skill || !me) return;
  if (TimeManager::CalcTimeElapsed(myAim.skill->mySkillEntity()->StartTime()) < myAim.info->SkillAimStartDelay) return;
  UpdateAimScale();
  if (myAim.FollowsButton()) myAim.center = me->node->Position();
  if (myAim.justDown || myAim.dirty || myAim.dir != Vector3{}) UpdateAimPos();
}

// Brings the ring up to date in which the skill can be aimed, as the character may have grown meanwhile.
void SkillAimManager::UpdateAimScale() {
  // World units that keep the point inside the ring, in spite of rounding on the server.
  constexpr float kMargin = 0.02f;
  auto& me = *MeManager::MainCharacter();
  float scale = me.node->Scale().x * me.myCharacterEntity()->GetFloatProp(PropType::AimDistScale);
  myAim.minRange = scale * myAim.info->SkillAimMinDist + kMargin;
  myAim.maxRange = scale * myAim.info->SkillAimMaxDist - kMargin;
  if (myAim.dir == Vector3{}) Clamp();  // With the stick held, UpdateAimPos does it.
}

// Moves the aim point into the ring around myAim.center that the skill allows.
void SkillAimManager::Clamp() {
  Vector3 offset = myAim.pos - myAim.center;
  offset.y = 0;
  float length = offset.Length();
  // From the very middle any direction will do.
  Vector3 unit = offset.Normalized() == Vector3{} ? Vector3{0, 0, 1} : offset.Normalized();
  if (length < myAim.minRange) myAim.pos = myAim.center + unit * myAim.minRange;
  if (length > myAim.maxRange) myAim.pos = myAim.center + unit * myAim.maxRange;
}

// Moves the aim point by one frame: to where the button aims, or on in the direction of the stick.
void SkillAimManager::UpdateAimPos() {
  // A skill that is cast when its button is pressed (IsSkillDown) is aimed only while the button is held.
  if (myAim.info->IsSkillDown && !myAim.justDown && !myAim.dragging) return;
  myAim.pos = myAim.FollowsButton() ? MyControlManager::Instance()->GetAimPos()
                                    : myAim.pos + myAim.dir * (FrameTime::delta * myAim.info->SkillAimSpeed);
  FixAimPos();
}

// Keeps the aim point within the ring that the skill allows, and tells the server and the screen where it is now.
void SkillAimManager::FixAimPos() {
  Clamp();
  myAim.pos.y = Utils::GroundHeight();
  if (!myAim.skill) return LogUtils::Error("skill not exist");
  auto entity = myAim.skill->mySkillEntity();
  // The server hears of the aim now and then. If it's too early, LateFrame comes back to it, even if the stick has been
  // let go meanwhile.
  myAim.dirty = FrameTime::now - myAim.sentAt < myMinAimInterval;
  if (!myAim.dirty) {
    myAim.sentAt = FrameTime::now;
    MeManager::Instance()->Aim(entity->Id, myAim.center, myAim.pos);
  }
  entity->TargetPos = myAim.pos;
  LocalEventManager::Instance()->OnSkillAimUpdate(myAim.skill.get(), myAim.pos);
}

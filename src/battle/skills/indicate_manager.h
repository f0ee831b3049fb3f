#pragma once
// The marks on the ground that show where a skill will go: the player's own, and those that others broadcast.

#include <optional>

#include "battle_ui/hud/game_ui_base.h"
#include "engine/ui/pointer.h"
#include "engine/world.h"

class BaseAction;
class CancelSkillRegion;
class DragSkillButton;
class IndicateUnit;
class MyCharacter;
class Weapon;
struct SkillIndicateInfo;
struct SkillInfo;

class IndicateManager : public SceneInstance<IndicateManager, GameUIBase> {
 public:
  using Btn = Weak<DragSkillButton>;
  using Region = Weak<CancelSkillRegion>;

  bool myAlwaysShowCancel = false;  // The mark looks refused, as a guide wants another aim.
  float myDelay = 0.15f;            // seconds from a press to its mark; a button that is held longer is a long press
  // Skill whose mark the throw button shows while the player's character holds another.
  int32_t myThrowCharacterSkillId = 0;
  // How fast the marks of other characters glide to their next place: share of the way a second.
  float myLerpSpeed = 20;

  // A skillId of 0 means the attack of the weapon in hand. A skill that is cast by the press itself has marks only with
  // `force`.
  void ShowIndicate(int32_t skillId, const Btn& btn, const Region& region, bool force = false);
  void ShowIndicate(int32_t skillId, int32_t indicateId, const Btn& btn, const Region& region, bool force);
  void ShowIndicateDelay(int32_t skillId, const Btn& btn, const Region& region);
  void HideIndicate(bool force = false);  // without `force` marks with a DelayHide stay until their skill has started
  void UpdateIndicateScale(float scale);
  // The skill of which the attack button shows the marks while the player holds this weapon.
  static int32_t AttackSkillOf(const Weapon& weapon);
  const Ref<IndicateUnit>& ShownIndicate() const { return myIndicateUnit; }

  void Created() override;
  void Started() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void EachFrame() override;
  COMPONENT(IndicateManager, GameUIBase, myDefaultIndicate, myDelay, myRangeSmallIndicate, myRangeLargeIndicate,
            myArrowIndicate, myArrowThrowIndicate, myRectIndicate, myTrackIndicatePrefab, myMoveTrackIndicatePrefab,
            myCustomIndicateNames, myCustomIndicatePrefabs, myThrowCharacterSkillId, myAlwaysShowCancel,
            myBroadcastInterval, myLerpSpeed)

 private:
  friend class IndicateUnit;
  void OnControlCharacterUpdated(const Weak<MyCharacter>& pre, const Weak<MyCharacter>& post);
  void HandleOnActionStart(Node*, BaseAction& action);
  void HandleOnActionEnd(Node*, BaseAction& action, bool isBreak);
  void UpdateIndicatePos();
  void Show(Ptr<const SkillInfo> skill, Ptr<const SkillIndicateInfo> indicate, const Region& region, bool force);
  bool CanUseSkill() const;
  Routine DelayHide(float seconds);
  Routine ShowLater(int32_t skillId, Btn btn, Region region);
  RoutineSlot myShowing;

  Weak<Node> myDefaultIndicate, myRangeSmallIndicate, myRangeLargeIndicate, myArrowIndicate, myArrowThrowIndicate;
  Weak<Node> myRectIndicate, myTrackIndicatePrefab, myMoveTrackIndicatePrefab;
  List<Text> myCustomIndicateNames;
  List<Weak<Node>> myCustomIndicatePrefabs;
  float myBroadcastInterval = 0.1f;

  int32_t myCurrentSkillId = 0;     // skillId of the last ShowIndicate, so 0 for the weapon's attack
  int32_t myCurrentSkillStart = 0;  // class id of the skill that runs now
  Btn myBtn, myPreBtn;
  std::optional<PointerEvent> myBtnDragData;
  Region myCancelRegion;
  Ptr<const SkillInfo> mySkillInfo;
  Ptr<const SkillIndicateInfo> myIndicateInfo;
  Ref<IndicateUnit> myIndicateUnit;
  bool myDelayHiding = false;
  double myLastBroadcastTime = 0;
};

// The marks of other characters' aims, one for each. The server tells their places now and then; between two messages
// the marks glide.
class BroadcastIndicateManager : public SceneInstance<BroadcastIndicateManager, GameUIBase> {
 public:
  void ShowIndicate(MyCharacter& character, int32_t skillClassId, int32_t indicateId, const Vector3& pos,
                    const Quaternion& rot);
  void HideIndicate(int32_t id);  // entity id of the character who no longer aims
  Ref<IndicateUnit> ShownIndicate(int32_t id) const { return myIndicateDict.Get(id); }

  void Created() override;
  void Init() override;
  void EachFrame() override;
  COMPONENT(BroadcastIndicateManager, GameUIBase)

 private:
  Map<int32_t, Ref<IndicateUnit>> myIndicateDict;
};

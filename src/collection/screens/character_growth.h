#pragma once
// How a hero grows: his level, which essences raise, the levels of his skills, which books raise, and the red points
// that tell of a skill that can be raised.

#include "lobby/red_points.h"
#include "ui/controls/single_request.h"

class Animator;
class Button;
class Label;
class RollIntText;
class Slider;
class UGUIEventListener;
class UISound;

class CharacterSkillRedPoint : public RedPoint {
 public:
  void Init(int32_t characterId, const List<int32_t>& ids = Absent);  // `ids` of skills; absent: all that the hero has
  void EachFrame() override;
  COMPONENT(CharacterSkillRedPoint, RedPoint, Optional, myContent)

 protected:
  using RedPoint::Init;
  virtual bool CanUpgradeAny() const;  // whether the player can raise one of the skills now
  void HandlePlayerUpdate() override;
  void Refresh();

 private:
  Weak<Node> myContent;
  int32_t myCharacterId = 0;
  List<int32_t> myIds;    // ids of the skills
  bool myUpdate = false;  // Something has changed, so that the next frame asks anew.
};

// While the player holds the button, essences turn into experience of the hero. That is only shown at first: when he
// lets go, one request spends all that have been used.
class CharacterLevelUpPanel : public Component {
 public:
  int32_t myClassId = 0;  // the hero, or 0 for none; only to be read
  void Init(int32_t classId);
  void Created() override;
  void Disabled() override;
  COMPONENT(CharacterLevelUpPanel, Component, myLevelUpTimes, myLevelUpDelays, myAnim, myLevelUpAnim, myLevelUpLoopAnim,
            myLevelUpLoopEndAnim, myExpUpSound, myLvUpSound, myHpText, myAtkText, myAtkShareText, myLevelUpParent,
            myLevelText, myExpSlider, myExpText, myCostIcon, myCostText, myLevelUpBtn, myFullLevelObj, myLevelUpObj,
            Optional, myLoopAnim)

 private:
  // Shows health and damage. Without `init` a level has just been gained, which is celebrated if it changes the health.
  void UpdateProp(bool init);
  void RefreshUI();
  Routine PourEssences();  // runs as long as the button is held
  void LevelUpEnd();       // The button has been let go, or the panel is hidden. Does nothing if it wasn't held.
  void HandleReply(int32_t errCode);
  int32_t ShownLevel() const { return myLevel + myAddLevel; }

  // Seconds that a whole level takes, and the pause after it. The first value is for the first level that is gained
  // while the button is held, and so on; the last one counts for all further ones.
  List<float> myLevelUpTimes{1}, myLevelUpDelays{0};
  Weak<Animator> myAnim, myLoopAnim;
  Text myLevelUpAnim, myLevelUpLoopAnim, myLevelUpLoopEndAnim;
  Weak<UISound> myExpUpSound, myLvUpSound;
  Weak<RollIntText> myHpText, myAtkText;
  Weak<Label> myAtkShareText, myLevelText, myExpText, myCostText;
  Weak<Node> myLevelUpParent, myFullLevelObj, myLevelUpObj;
  Weak<Slider> myExpSlider;
  Weak<Picture> myCostIcon;
  Weak<UGUIEventListener> myLevelUpBtn;
  int32_t myLevel = 1;                   // the hero's level on the server
  int32_t myAddLevel = 0;                // levels gained since the button is held
  int32_t myBaseExp = 0, myNextExp = 0;  // the experience with which the shown level and the next one begin
  float myExp = 0;                       // the experience that is shown
  int32_t myEssences = 0;                // what the player has
  float myUsedEss = 0;                   // what he has used since the button is held
  int32_t myHp = 0;
  int32_t myPropsOwner = 0;  // the hero whose health and damage are shown
  bool myIsHeld = false, myAwaitsReply = false;
  RoutineSlot myFill;
};

// One skill, with its level.
class CharacterSkillIconLevel : public Component {
 public:
  Event<CharacterSkillIconLevel&> OnClick;
  int32_t SkillId = 0;
  void Init(int32_t characterId, int32_t skillId);
  void SetSelected(bool selected);
  void Created() override;
  COMPONENT(CharacterSkillIconLevel, Component, myIcon, myLevelText, myNameText, mySelectedObj, myBtn, myRedPoint,
            Optional, myUnSelectedObj)

 private:
  Weak<Picture> myIcon;
  Weak<Label> myLevelText, myNameText;
  Weak<Node> mySelectedObj, myUnSelectedObj;
  Weak<Button> myBtn;
  Weak<CharacterSkillRedPoint> myRedPoint;
};

// The hero's skills, and a button that raises the chosen one.
class CharacterSkillLevelUpPanel : public Component {
 public:
  int32_t myClassId = 0;  // the hero; only to be read
  void Init(int32_t classId);
  void Created() override;
  COMPONENT(CharacterSkillLevelUpPanel, Component, myIconList, mySkillDescText, myCostIcon, myCostCountText,
            myCostLessCountText, myLevelUpButton, myFullLevelObj, myLevelUpObj, myLevelUpParent, myAnim, myLvUpSound,
            myLvUpEffects)

 private:
  // What plays when a skill has been raised: an animation of the panel, and effects, each in its slot.
  struct LvUpEffect {
    Text Anim;
    List<Weak<Node>> Slots, Prefabs;
    DESCRIBE(LvUpEffect, Anim, Slots, Prefabs)
  };
  void Select(CharacterSkillIconLevel& icon);
  void ShowSkill();
  void Upgrade();
  void HandleReply(int32_t skillId, int32_t errCode);

  List<Weak<CharacterSkillIconLevel>> myIconList;
  Weak<Label> mySkillDescText, myCostCountText, myCostLessCountText;
  Weak<Picture> myCostIcon;
  Weak<Button> myLevelUpButton;
  Weak<Node> myFullLevelObj, myLevelUpObj, myLevelUpParent;
  Weak<Animator> myAnim;
  Weak<UISound> myLvUpSound;
  List<LvUpEffect> myLvUpEffects;        // one for each of myIconList
  Weak<CharacterSkillIconLevel> myIcon;  // the chosen one
  SingleRequest myRequest;
};

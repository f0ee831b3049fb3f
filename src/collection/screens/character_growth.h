#pragma once
// How a hero grows: his level, the levels of his skills, and the dots that tell of a skill that can be raised.

#include "lobby/red_points.h"
#include "ui/controls/single_request.h"

class Animator;
class Button;
class Label;
class Slider;
class UGUIEventListener;
class UISound;

class CharacterSkillRedPoint : public RedPoint {
 public:
  void Init(int32_t characterId, const List<int32_t>& ids = Absent);  // without ids, all his skills
  void EachFrame() override;
  COMPONENT(CharacterSkillRedPoint, RedPoint, Optional, myContent)

 protected:
  using RedPoint::Init;
  virtual bool CanUpgradeAny() const;
  void HandlePlayerUpdate() override;
  void Refresh();

 private:
  Weak<Node> myContent;
  int32_t myCharacterId = 0;
  List<int32_t> myIds;
  bool myUpdate = false;
};

// While its button is held, essences flow into his experience; one request spends them at the end.
class CharacterLevelUpPanel : public Component {
 public:
  int32_t myClassId = 0;  // for reading
  void Init(int32_t classId);
  void Created() override;
  void Disabled() override;
  COMPONENT(CharacterLevelUpPanel, Component, myLevelUpTimes, myLevelUpDelays, myAnim, myLevelUpAnim, myLevelUpLoopAnim,
            myLevelUpLoopEndAnim, myExpUpSound, myLvUpSound, myHpText, myAtkText, myLevelUpParent, myLevelText,
            myExpSlider, myExpText, myCostIcon, myCostText, myLevelUpBtn, myFullLevelObj, myLevelUpObj, Optional,
            myLoopAnim)

 private:
  void UpdateProp(bool init);
  void RefreshUI();
  Routine PourEssences();
  void LevelUpEnd();
  void HandleReply(int32_t errCode);
  int32_t ShownLevel() const { return myLevel + myAddLevel; }

  List<float> myLevelUpTimes{1}, myLevelUpDelays{0};  // seconds, by the levels that this hold has gained
  Weak<Animator> myAnim, myLoopAnim;
  Text myLevelUpAnim, myLevelUpLoopAnim, myLevelUpLoopEndAnim;
  Weak<UISound> myExpUpSound, myLvUpSound;
  Weak<Label> myHpText, myAtkText, myLevelText, myExpText, myCostText;
  Weak<Node> myLevelUpParent, myFullLevelObj, myLevelUpObj;
  Weak<Slider> myExpSlider;
  Weak<Picture> myCostIcon;
  Weak<UGUIEventListener> myLevelUpBtn;
  int32_t myLevel = 1, myAddLevel = 0, myBaseExp = 0, myNextExp = 0, myEssences = 0, myHp = 0;
  float myExp = 0, myUsedEss = 0;
  bool myIsHeld = false, myAwaitsReply = false;  // for the reply
  RoutineSlot myFill;
};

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

class CharacterSkillLevelUpPanel : public Component {
 public:
  int32_t myClassId = 0;  // for reading
  void Init(int32_t classId);
  void Created() override;
  COMPONENT(CharacterSkillLevelUpPanel, Component, myIconList, mySkillDescText, myCostIcon, myCostCountText,
            myCostLessCountText, myLevelUpButton, myFullLevelObj, myLevelUpObj, myLevelUpParent, myAnim, myLvUpSound,
            myLvUpEffects)

 private:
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
  List<LvUpEffect> myLvUpEffects;  // by the icon's place
  Weak<CharacterSkillIconLevel> myIcon;
  SingleRequest myRequest;
};

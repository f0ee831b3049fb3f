#pragma once
// A weapon's values with the kits that it wears, and what the chosen kit changes of them.

#include "collection/view_props.h"
#include "engine/node.h"

class Animator;
class Label;

class WeaponPropItem : public Component {
 public:
  ViewPropType myPropType{};  // both for reading
  bool PartVisible = false;
  void Init(ViewPropType propType, int32_t value);
  void ChangeValue(int32_t value);  // counts there
  void PlayChangeAnim();
  void PlayFadeinAnim();
  float FadeOut();  // seconds until it is gone
  void DestroySelf() { node->Destroy(); }
  void ShowPartAdd(int32_t value);      // what a kit would add
  void ShowPartContain(int32_t value);  // what a worn one has added
  void HidePart();
  COMPONENT(WeaponPropItem, Component, myNameText, myValueText, myAddText, myMinusText, myAnim, myChangeAnim,
            myFadeoutAnim, myFadeinAnim, myChangeTime, myFadeoutTime, myPartAnim, myPartFadeoutAnim, myPartChangeAnim,
            myPartFadeoutTime)

 private:
  Text TextOf(int32_t value) const { return ViewPropCfgManager::GetText(myPropType, value); }
  void ShowPart(int32_t value, const Text& str);
  Label& ActiveTextField(int32_t value);
  Routine AnimateValue(int32_t from);
  Routine FadePart();

  Weak<Label> myNameText, myValueText, myAddText, myMinusText;
  Weak<Animator> myAnim, myPartAnim;
  Text myChangeAnim, myFadeoutAnim, myFadeinAnim, myPartFadeoutAnim, myPartChangeAnim;
  float myChangeTime = 0, myFadeoutTime = 0, myPartFadeoutTime = 0;
  int32_t myValue = 0;
  RoutineSlot myCounting, myHidePartCoro;
};

// The sentence that a kit may add.
class WeaponPropStrText : public Component {
 public:
  void Show(const Text& str, bool playAnim);
  void Hide();
  void ShowAdd(const Text& str, bool add);
  void HideAdd();
  COMPONENT(WeaponPropStrText, Component, myText, myAddText, myMinusText, myChangeAnim, Optional, myAnim)

 private:
  void ShowIn(Label& target, const Text& str, bool playAnim);
  Weak<Label> myText, myAddText, myMinusText;
  Weak<Animator> myAnim;
  Text myChangeAnim;
  bool myVisible = false;
};

class WeaponPropList : public Component {
 public:
  void InitProps(int32_t classId);
  void UpdateProps();                                       // after another kit was worn
  void UpdatePropChange(int32_t wornKit, int32_t freeKit);  // the entry that is chosen; 0 for none
  static ViewPropMap CalcPropDiff(const ViewPropMap& preDict, const ViewPropMap& postDict);
  COMPONENT(WeaponPropList, Component, myPropSlot, myPropPrefab, myPropStrText)

 private:
  WeaponPropItem& InstantiatePropItem(ViewPropType type, int32_t value);
  void Remove(ViewPropType type);
  void HideParts(const ViewPropMap& diffDict);
  void ShowPropStr(bool playAnim);
  void SortPropItem();
  const List<int32_t>& WornKits() const;

  Weak<Node> myPropSlot, myPropPrefab;
  Weak<WeaponPropStrText> myPropStrText;
  int32_t myClassId = 0;
  Map<ViewPropType, Weak<WeaponPropItem>> myPropItemDict;
  Set<ViewPropType> myTempPropItems;  // only there for the preview
};

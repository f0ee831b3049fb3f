#pragma once
// The list of a weapon's values, such as damage and range, with the kits that it wears. While a kit is chosen, each
// value also shows what that kit adds to it.

#include "collection/view_props.h"
#include "engine/node.h"

class Animator;
class Label;
struct WeaponKitInfo;

// One value.
class WeaponPropItem : public Component {
 public:
  // Others only read these two.
  ViewPropType myPropType{};
  bool PartVisible = false;  // It shows what the chosen kit adds.
  void Init(ViewPropType propType, int32_t value);
  void ChangeValue(int32_t value);  // lets the number run to its new value
  void PlayChangeAnim();
  void PlayFadeinAnim();
  float FadeOut();  // fades and then destroys the row; gives back how many seconds that takes
  void DestroySelf() { node->Destroy(); }
  void ShowPartAdd(int32_t value);      // "+5": what the chosen kit would add if the weapon wore it
  void ShowPartContain(int32_t value);  // "(5)": how much of the value comes from the chosen kit, which it wears
  void HidePart();
  COMPONENT(WeaponPropItem, Component, myNameText, myValueText, myAddText, myMinusText, myAnim, myChangeAnim,
            myFadeoutAnim, myFadeinAnim, myChangeTime, myFadeoutTime, myPartAnim, myPartFadeoutAnim, myPartChangeAnim,
            myPartFadeoutTime)

 private:
  Text TextOf(int32_t value) const { return ViewPropCfgManager::GetText(myPropType, value); }
  void ShowPart(int32_t value, const Text& str);
  Label& ActiveTextField(int32_t value);  // the green label for a change for the better, or the red one
  Routine AnimateValue(int32_t from);
  Routine FadePart();

  Weak<Label> myNameText, myValueText, myAddText, myMinusText;
  Weak<Animator> myAnim, myPartAnim;
  Text myChangeAnim, myFadeoutAnim, myFadeinAnim, myPartFadeoutAnim, myPartChangeAnim;
  float myChangeTime = 0, myFadeoutTime = 0, myPartFadeoutTime = 0;
  int32_t myValue = 0;
  RoutineSlot myCounting, myHidePartCoro;
};

// The sentence about what a kit does that some kits add to the values.
class WeaponPropStrText : public Component {
 public:
  void Show(const Text& str, bool playAnim);
  void Hide();
  void ShowAdd(const Text& str, bool add);  // the sentence that the chosen kit would add, or take away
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
  void InitProps(int32_t classId);  // a weapon
  void UpdateProps();               // The weapon wears other kits than before.
  // Another kit is chosen: one that the weapon wears, or a free one. Each is an index in the player's record; at least
  // one of them is 0.
  void UpdatePropChange(int32_t wornKit, int32_t freeKit);
  // Only the values that differ, each as the later one minus the earlier one.
  static ViewPropMap CalcPropDiff(const ViewPropMap& preDict, const ViewPropMap& postDict);
  COMPONENT(WeaponPropList, Component, myPropSlot, myPropPrefab, myPropStrText)

 private:
  WeaponPropItem& InstantiatePropItem(ViewPropType type, int32_t value);
  void Remove(ViewPropType type);
  void HideParts(const ViewPropMap& diffDict);  // on all rows that aren't in here
  void ShowPropStr(bool playAnim);
  void ShowPropStrOf(const WeaponKitInfo& chosenKit, bool isWorn);
  void SortPropItem();
  const List<int32_t>& WornKits() const;

  Weak<Node> myPropSlot, myPropPrefab;
  Weak<WeaponPropStrText> myPropStrText;
  int32_t myClassId = 0;
  Map<ViewPropType, Weak<WeaponPropItem>> myPropItemDict;
  Set<ViewPropType> myTempPropItems;  // rows that are there only because the chosen kit would add their value
};

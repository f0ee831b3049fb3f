#include "collection/screens/weapon_props.h"

#include "account/me.h"
#include "collection/weapon_kit_manager.h"
#include "ui/parts.h"

REGISTER_COMPONENT(WeaponPropItem)
REGISTER_COMPONENT(WeaponPropStrText)
REGISTER_COMPONENT(WeaponPropList)

// ---- one value

void WeaponPropItem::Init(ViewPropType propType, int32_t value) {
  myPropType = propType;
  myValue = value;
  myNameText->text = LanguageManager::GetEnumName(propType);
  myValueText->text = TextOf(value);
  HidePartTexts();
}

void WeaponPropItem::ChangeValue(int32_t value) {
  if (value == myValue) return;
  int32_t valueBefore = myValue;
  myValue = value;
  Run(myCounting, AnimateValue(valueBefore));
  PlayChangeAnim();
}

Routine WeaponPropItem::AnimateValue(int32_t from) {
  for (float elapsed = 0; elapsed < myChangeTime; elapsed += FrameTime::delta) {
    myValueText->text = TextOf(static_cast<int32_t>(std::lerp(from, myValue, elapsed / myChangeTime)));
    co_await NextFrame();
  }
  myValueText->text = TextOf(myValue);
}

// A page that covers the row ends its routines, and none begins until the row is back. It then shows at once what they
// lead to.
void WeaponPropItem::Enabled() {
  myValueText->text = TextOf(myValue);
  if (!PartVisible) HidePartTexts();
}

void WeaponPropItem::PlayChangeAnim() { Parts::Play(myAnim, myChangeAnim); }
void WeaponPropItem::PlayFadeinAnim() { Parts::Play(myAnim, myFadeinAnim); }

float WeaponPropItem::FadeOut() {
  float seconds = myFadeoutAnim.empty() ? 0 : myFadeoutTime;
  Parts::Play(myAnim, myFadeoutAnim);
  node->Destroy(seconds);
  return seconds;
}

void WeaponPropItem::ShowPartAdd(int32_t value) { ShowPart(value, (value > 0 ? "+" : "") + TextOf(value)); }
void WeaponPropItem::ShowPartContain(int32_t value) { ShowPart(value, "(" + TextOf(value) + ")"); }

// The part is what the chosen kit gives to this value. `str` tells it in words, and `value` whether it is good.
void WeaponPropItem::ShowPart(int32_t value, const Text& str) {
  if (value == 0) return HidePart();
  PartVisible = true;
  myHidePartCoro.Stop();
  ActiveTextField(value).text = str;
  Parts::Play(myPartAnim, myPartChangeAnim);
}

// Shows one of two labels and hides the other: myAddText if the change by `value` makes the weapon better, or else
// myMinusText. For some properties less is better, such as the time to charge a blow.
Label& WeaponPropItem::ActiveTextField(int32_t value) {
  auto info = ViewPropCfgManager::GetInfo(myPropType);
  bool lessIsBetter = info && info->Inverse;
  bool isBetter = lessIsBetter ? value < 0 : value > 0;
  Parts::Show(myAddText, isBetter);
  Parts::Show(myMinusText, !isBetter);
  return isBetter ? *myAddText : *myMinusText;
}

void WeaponPropItem::HidePart() {
  PartVisible = false;
  Parts::Play(myPartAnim, myPartFadeoutAnim);
  Run(myHidePartCoro, FadePart());
}

Routine WeaponPropItem::FadePart() {
  if (myPartFadeoutTime > 0) co_await Seconds(myPartFadeoutTime);
  HidePartTexts();
}

void WeaponPropItem::HidePartTexts() {
  Parts::Show(myAddText, false);
  Parts::Show(myMinusText, false);
}

// ---- the sentence

// The three labels stand at the same place, so only one of them is shown.
void WeaponPropStrText::ShowIn(Label& target, const Text& str, bool playAnim) {
  if (target.node->IsActiveSelf() && target.text == str) return;
  target.text = str;
  for (auto& label : {myText, myAddText, myMinusText}) Parts::Show(label, label.get() == &target);
  if (playAnim) Parts::Play(myAnim, myChangeAnim);
}

void WeaponPropStrText::Show(const Text& str, bool playAnim) {
  myVisible = true;
  ShowIn(*myText, str, playAnim);
}
void WeaponPropStrText::Hide() {
  myVisible = false;
  Parts::Show(myText, false);
}
void WeaponPropStrText::ShowAdd(const Text& str, bool add) {
  ShowIn(add ? *myAddText : *myMinusText, str, /*playAnim=*/true);
}

void WeaponPropStrText::HideAdd() {
  Parts::Show(myAddText, false);
  Parts::Show(myMinusText, false);
  Parts::Show(myText, myVisible);  // what the worn kits do, if there is such a sentence
}

// ---- all values

const List<int32_t>& WeaponPropList::WornKits() const { return Me().GetWearedKitsByWeapon(myClassId); }

WeaponPropItem& WeaponPropList::InstantiatePropItem(ViewPropType type, int32_t value) {
  auto& row = myPropItemDict[type] = UIUtils::Instantiate(*myPropPrefab, *myPropSlot)->Get<WeaponPropItem>();
  row->node->SetActive(true);
  row->Init(type, value);
  return *row;
}

void WeaponPropList::Remove(ViewPropType type) {
  myPropItemDict.at(type)->DestroySelf();
  myPropItemDict.erase(type);
  myTempPropItems.erase(type);
}

void WeaponPropList::InitProps(int32_t classId) {
  myClassId = classId;
  for (auto& [type, row] : Map(myPropItemDict)) Remove(type);
  for (auto& [type, value] : WeaponKitManager::CalcWeaponFinalProps(classId, WornKits()))
    if (value != 0) InstantiatePropItem(type, value);
  ShowPropStr(/*playAnim=*/false);
  SortPropItem();
}

// The weapon wears other kits now. Rows in myTempPropItems are there only to show what a chosen kit would add.
void WeaponPropList::UpdateProps() {
  auto values = WeaponKitManager::CalcWeaponFinalProps(myClassId, WornKits());
  for (auto& [type, value] : values) {
    if (value == 0) continue;
    myTempPropItems.erase(type);
    if (myPropItemDict.contains(type))
      myPropItemDict.at(type)->ChangeValue(value);
    else
      InstantiatePropItem(type, value).PlayFadeinAnim();
  }
  // Remove takes rows out of myPropItemDict, so this goes through a copy.
  for (auto& [type, row] : Map(myPropItemDict))
    if (values.Get(type) == 0 && !myTempPropItems.contains(type)) Remove(type);  // the value has gone with a kit
  ShowPropStr(/*playAnim=*/true);
  SortPropItem();
}

// Some kits do something that no value tells. Then a sentence stands below the values.
void WeaponPropList::ShowPropStr(bool playAnim) {
  Text line = WeaponKitManager::CalcViewPropStr(WornKits());
  if (line.empty())
    myPropStrText->Hide();
  else
    myPropStrText->Show(line, playAnim);
}

void WeaponPropList::ShowPropStrOf(const WeaponKitInfo& chosenKit, bool isWorn) {
  if (chosenKit.ViewPropStr.empty()) return;
  Text line = LanguageManager::GetText(chosenKit.ViewPropStr);
  bool wouldAddNothing = !isWorn && line == WeaponKitManager::CalcViewPropStr(WornKits());
  if (!wouldAddNothing) myPropStrText->ShowAdd(line, /*add=*/true);
}

void WeaponPropList::UpdatePropChange(int32_t wornKit, int32_t freeKit) {
  myPropStrText->HideAdd();
  bool isPreview = freeKit > 0;  // of what the weapon would be with a free kit
  auto kit = WeaponKitManager::KitAt(Me(), isPreview ? freeKit : wornKit);
  if (!kit || kit->FitWeapon != myClassId) return HideParts(/*diffDict=*/{});
  ShowPropStrOf(*kit, /*isWorn=*/!isPreview);

  // The kits of the weapon without the chosen one, and with it.
  auto without = WornKits();
  auto with = WornKits();
  if (isPreview)
    with.push_back(freeKit);
  else
    without.Remove(wornKit);
  auto diff = CalcPropDiff(WeaponKitManager::CalcWeaponFinalProps(myClassId, without),
                           WeaponKitManager::CalcWeaponFinalProps(myClassId, with));

  for (auto& [type, change] : diff) {
    // A value without a row is 0 now. If a worn kit has taken 5 away, the new row shows "5 (-5)": what the value would
    // be without that kit, and what the kit does to it.
    if (!myPropItemDict.contains(type)) {
      InstantiatePropItem(type, isPreview ? 0 : -change).PlayFadeinAnim();
      myTempPropItems.Add(type);
    }
    auto& row = *myPropItemDict.at(type);
    if (isPreview)
      row.ShowPartAdd(change);
    else
      row.ShowPartContain(change);
  }
  HideParts(diff);
  SortPropItem();
}

// A value that one side lacks counts as 0 there.
ViewPropMap WeaponPropList::CalcPropDiff(const ViewPropMap& preDict, const ViewPropMap& postDict) {
  ViewPropMap diff = Empty;
  for (auto* values : {&postDict, &preDict}) {
    for (auto& [type, value] : *values)
      if (int32_t change = postDict.Get(type) - preDict.Get(type); change != 0) diff[type] = change;
  }
  return diff;
}

// The chosen kit changes only the values in `diffDict`. On all others the change by the last chosen one goes away, and
// so do rows that were there only for that one.
void WeaponPropList::HideParts(const ViewPropMap& diffDict) {
  for (auto& [type, row] : Map(myPropItemDict)) {
    if (diffDict.contains(type)) continue;
    if (myTempPropItems.contains(type))
      Remove(type);
    else if (row->PartVisible)
      row->HidePart();
  }
}

// The rows stand in the order of the table of values.
void WeaponPropList::SortPropItem() {
  int next = 0;
  for (auto type : ViewPropCfgManager::PropTypeList) {
    auto row = myPropItemDict.Get(type);
    if (!row) continue;
    row->node->SetSiblingIndex(next);
    ++next;
  }
}

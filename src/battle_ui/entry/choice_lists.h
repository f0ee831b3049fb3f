#pragma once
// What a player chooses from in a match: heroes, their looks, and weapons.

#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"

class Animator;
class Button;
class CanvasGroup;
class CharacterUnit;
class CollectionListNewMark;
class FreeSizeBase;
class Label;
class Picture;
class QualityColor;
class ScrollGrid;
class PriceText;
struct CollectionInfo;

// A card for each hero and each trial card, those that he can play first. It is built once.
class CharacterGrid : public Component {
 public:
  struct St {
    Ptr<const CollectionInfo> CharacterInfo, ExperienceCardInfo;  // the latter may be none
    int32_t experienceCount = 0;
  };
  CharacterUnit* GetCharacterUnit(int32_t classId, int32_t experienceCardId);  // may be none
  const List<Weak<CharacterUnit>>& CharacterList();
  void Started() override;
  COMPONENT(CharacterGrid, Component, myGrid, myPrefab, myIncludeExperienceCard, Optional, myFreeSize)

 private:
  List<St> Entries() const;
  Weak<Node> myGrid, myPrefab;
  Weak<FreeSizeBase> myFreeSize;
  bool myIncludeExperienceCard = false, myInited = false;
  List<Weak<CharacterUnit>> myCharacterList;
};

// One look of a hero. All parts but button and picture may be left out.
class SkinUnit : public Component {
 public:
  Event<SkinUnit&> OnClick;
  Weak<Button> myBtn;
  int32_t myClassId = 0;
  void Init(int32_t classId);
  void UpdateSelected(bool selected);
  void UpdateStatus();
  void HandleOnClick();
  void Created() override;
  COMPONENT(SkinUnit, Component, myBtn, myImage, myNameText, mySelectedObj, myFadeinAnim, Optional, myHasObj,
            myPriceText, myCanvas, myAnim, myQualityColor, myNewObj)

 private:
  Weak<Picture> myImage;
  Weak<Label> myNameText, myHasObj;
  Weak<Node> mySelectedObj;
  Weak<PriceText> myPriceText;
  Weak<CanvasGroup> myCanvas;
  Weak<Animator> myAnim;
  Text myFadeinAnim;
  Weak<QualityColor> myQualityColor;
  Weak<CollectionListNewMark> myNewObj;
};

// The looks that the player has for one hero.
class SkinList : public Component {
 public:
  Event<int32_t> OnSelected;  // another look was tapped
  void Init(int32_t skinId);
  void Select(SkinUnit& unit);
  void HandleOnClick(SkinUnit& unit);
  SkinUnit& InstantiateUnit(int32_t classId);
  COMPONENT(SkinList, Component, myUnitPrefab, mySlot, Optional, myFreeSize)

 private:
  Weak<Node> myUnitPrefab, mySlot;
  Weak<FreeSizeBase> myFreeSize;
  List<Weak<SkinUnit>> myUnitList;
  Weak<SkinUnit> myUnit;
};

// The window in which he takes any weapon, where a mode allows that.
class WeaponChangePanel : public Component {
 public:
  void Started() override;
  void Init();
  COMPONENT(WeaponChangePanel, Component, myScrollRect, myPrefab)

 private:
  void FillDataHandler(int index, Node& item);
  Weak<ScrollGrid> myScrollRect;
  Weak<Node> myPrefab;
  List<int32_t> myWeaponIdList;
};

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

// A card for each hero and for each trial card. Those that the player can take stand first. The grid is filled once.
class CharacterGrid : public Component {
 public:
  struct St {
    Ptr<const CollectionInfo> CharacterInfo;
    Ptr<const CollectionInfo> ExperienceCardInfo;  // the trial card that lends the hero; null for one's own heroes
    int32_t experienceCount = 0;                   // how many such cards the player has
  };
  // The card for that hero, or for the trial card if there is an id for one. Null if there is no such card.
  CharacterUnit* GetCharacterUnit(int32_t classId, int32_t experienceCardId);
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

// One look of a hero. A template needs only its button and picture.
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
  void MarkSkin(int32_t skinId);  // selects the look without a tap, if the list shows it
  void HandleOnClick(SkinUnit& unit);
  SkinUnit& InstantiateUnit(int32_t classId);
  COMPONENT(SkinList, Component, myUnitPrefab, mySlot, Optional, myFreeSize)

 private:
  Weak<Node> myUnitPrefab, mySlot;
  Weak<FreeSizeBase> myFreeSize;
  List<Weak<SkinUnit>> myUnitList;
  Weak<SkinUnit> myUnit;
};

// The window in which the player takes any weapon, in modes that allow it.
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

#pragma once
// The card of a hero in a list. The player has the hero, lacks him, or can play him by a card: an "experience card" is
// for one match, a carnival card for as long as the carnival lasts.

#include "core/containers.h"
#include "engine/component.h"
#include "ui/refresh_time.h"

class Button;
class CharacterSkillRedPoint;
class CollectionListNewMark;
class FreeSizeBase;
class GrayUI;
class Label;
class Picture;
class SelectableUIExt;
struct CharacterInfo;
struct CollectionInfo;

class CharacterUnit : public Component {
 public:
  Ptr<const ::CharacterInfo> CharacterInfo;
  Ptr<const ::CollectionInfo> CollectionInfo;      // the hero as an item
  Ptr<const ::CollectionInfo> ExperienceCardInfo;  // the card that lends him; null when none does
  bool myIsExperience() const { return bool(ExperienceCardInfo); }
  int32_t myExperienceCardId() const;  // 0 for none

  void Init(Ptr<const ::CharacterInfo> characterInfo, Ptr<const ::CollectionInfo> collectionInfo,
            Ptr<const ::CollectionInfo> experienceCardInfo = {}, int32_t experienceCount = 0);
  void UpdateLevel();
  void RefreshGray();  // shows a hero whom the player lacks in grey, with his price
  void Enabled() override;
  COMPONENT(CharacterUnit, Component, myNameText, myIcon, myUpdateGray, myUseEquippedSkin, myPriceObj, myLevelTexts,
            myLevelObj, Optional, myGrayUI, myCanBuyObj, myCannotBuyText, myLevelFullObjs, myLevelNotFullObjs,
            myFreeSize, myExperienceGo, myExperienceCount, myCarnivalCardObj, myNewObj, mySkillRedPoint)

 protected:
  virtual void InitImpl() {}  // at the end of Init

 private:
  void RefreshIcon();
  void FollowPlayer();
  void InitNewMark();
  Weak<CollectionListNewMark> myNewObj;
  Weak<CharacterSkillRedPoint> mySkillRedPoint;
  Weak<Label> myNameText, myCannotBuyText, myExperienceCount;
  Weak<Picture> myIcon;
  bool myUpdateGray = false, myUseEquippedSkin = false;
  Weak<Node> myPriceObj, myCanBuyObj, myLevelObj, myExperienceGo, myCarnivalCardObj;
  Weak<GrayUI> myGrayUI;
  List<Weak<Label>> myLevelTexts;
  List<Weak<Node>> myLevelFullObjs, myLevelNotFullObjs;
  Weak<FreeSizeBase> myFreeSize;
  RefreshTime myNextPrice;  // when a sale begins or ends
};

// A card that can be pressed only if the player may play the hero.
class CharacterActiveUnit : public CharacterUnit {
 public:
  COMPONENT(CharacterActiveUnit, CharacterUnit, myButton, myLockObj)

 private:
  void InitImpl() override;
  Weak<SelectableUIExt> myButton;
  Weak<Node> myLockObj;
};

// Opens the hero's window when the card is pressed.
class CharacterDetailBtn : public Component {
 public:
  void Started() override;
  COMPONENT(CharacterDetailBtn, Component, myBtn, myCharacterUnit)

 private:
  void Open();
  Weak<Button> myBtn;  // without it, a click on this component's own node counts
  Weak<CharacterUnit> myCharacterUnit;
};

// What stands in place of the price of an item that isn't for sale: how else one gets it, if there is a text for that.
Text NotForSaleText(int32_t collectionId);

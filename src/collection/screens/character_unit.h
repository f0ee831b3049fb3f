#pragma once
// The card of a hero in a list: his own, one that he lacks, or one that a trial card lends him.

#include "core/containers.h"
#include "engine/component.h"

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
  Ptr<const ::CollectionInfo> CollectionInfo, ExperienceCardInfo;  // the latter may be none
  bool myIsExperience() const { return bool(ExperienceCardInfo); }
  int32_t myExperienceCardId() const;  // 0 for none

  void Init(Ptr<const ::CharacterInfo> characterInfo, Ptr<const ::CollectionInfo> collectionInfo,
            Ptr<const ::CollectionInfo> experienceCardInfo = {}, int32_t experienceCount = 0);
  void UpdateLevel();
  void RefreshGray();
  void Enabled() override;
  COMPONENT(CharacterUnit, Component, myNameText, myIcon, myUpdateGray, myUseEquippedSkin, myPriceObj, myGrayUI,
            myLevelTexts, myLevelObj, Optional, myCanBuyObj, myCannotBuyText, myLevelFullObjs, myLevelNotFullObjs,
            myFreeSize, myExperienceGo, myExperienceCount, myCarnivalCardObj, myNewObj, mySkillRedPoint)

 protected:
  virtual void InitImpl() {}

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
};

// Can be pressed only where the player may play that hero.
class CharacterActiveUnit : public CharacterUnit {
 public:
  COMPONENT(CharacterActiveUnit, CharacterUnit, myButton)

 private:
  void InitImpl() override;
  Weak<SelectableUIExt> myButton;
};

// Opens the window of the card's hero.
class CharacterDetailBtn : public Component {
 public:
  void Started() override;
  COMPONENT(CharacterDetailBtn, Component, myBtn, myCharacterUnit)

 private:
  void Open();
  Weak<Button> myBtn;  // without one, its own node is clicked
  Weak<CharacterUnit> myCharacterUnit;
};

// How else an item is got, where a text tells that.
Text NotForSaleText(int32_t collectionId);

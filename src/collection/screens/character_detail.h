#pragma once
// The window of one hero, with his skins, his level and his skills:
//
//   CharacterDetailPanel::Open(characterOrSkinId);

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"
#include "ui/refresh_time.h"

class Animator;
class Button;
class CharacterBg;
class CharacterDescPanel;
class CharacterLevelUpPanel;
class CharacterSkillLevelUpPanel;
class CharacterSkillRedPoint;
class CollectionModelPanel;
class Graphic;
class IconPrefab;
class Label;
class RewardNameText;
class ScrollView;
class SkinUnit;
class UnlockRewardCost;
struct CollectionInfo;
struct Player;

// A button that buys an item, once the player has agreed to the price.
class UnlockRewardBtn : public Component {
 public:
  void Init(int32_t rewardId) { myRewardId = rewardId; }           // the item's id
  static void Buy(int32_t rewardId, Callback<void()> onSuc = {});  // `onSuc` is called when it is bought
  void Created() override;
  COMPONENT(UnlockRewardBtn, Component, myButton, myRewardId)

 private:
  Weak<Button> myButton;
  int32_t myRewardId = 0;
};

class CharacterDetailPanel : public PlayerUIBase {
 public:
  static void Open(int32_t characterOrSkinId);  // Given a hero, it shows the skin that he wears.
  void Init(int32_t characterOrSkinId);         // Given a hero, it shows his own look.
  void RefreshButton();  // shows below the look what can be done with it: buy it, wear it, or only a text
  // How far the list of skins is scrolled, from 1 (its begin) to 0, so that the chosen one is in sight.
  static float ScrollPositionOf(int32_t selected, int32_t count);

  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(CharacterDetailPanel, PlayerUIBase, myRewardNameText, myUnlockBtn, mySkinUnlockBtn, myUnlockCostText,
            myViewer, myStateText, myUnlockEffect, myShareHeroBtn, myEquipSkinBtn, myTryBtn, myLevelUpPanel,
            mySkillLevelUpPanel, mySkillRedPoint, myDescPanel, mySkinScroll, mySkinUnit, myGrid, myNormalBgRenderer,
            myBgSlot, myBgCharacterIds, myPropGo, myAnim, myFadeinAnim, mySkillFadeinAnim, Optional, myOwnNotice,
            myTimeLeftText)

 private:
  using PlayerUIBase::Init;
  void HandlePlayerUpdate() override;
  // Shows a hero or skin, spread over some frames. `init` tells that the window has just been opened for it.
  Routine DoRefresh(int32_t characterId, bool init);
  Routine DoRefreshSkinList(int32_t characterId);
  void LoadCharacterBg();
  void Select(SkinUnit& unit);
  void SkinUnit_OnClick(SkinUnit& unit);
  void MainPlayer_OnCollectionActive(Player& player, int32_t index, const CollectionInfo& info, int32_t count);
  void ShowTimeLeft(const CollectionInfo& info);
  void UpdateStatus();
  void Try();

  Weak<RewardNameText> myRewardNameText;
  Weak<UnlockRewardBtn> myUnlockBtn, mySkinUnlockBtn;
  Weak<UnlockRewardCost> myUnlockCostText;
  Weak<CollectionModelPanel> myViewer;
  Weak<Label> myStateText, myTimeLeftText;
  Weak<Node> myOwnNotice, mySkinUnit, myGrid, myBgSlot, myPropGo;
  Weak<IconPrefab> myUnlockEffect;
  Weak<Button> myShareHeroBtn, myEquipSkinBtn, myTryBtn;
  Weak<CharacterLevelUpPanel> myLevelUpPanel;
  Weak<CharacterSkillLevelUpPanel> mySkillLevelUpPanel;
  Weak<CharacterSkillRedPoint> mySkillRedPoint;
  Weak<CharacterDescPanel> myDescPanel;
  Weak<ScrollView> mySkinScroll;
  Weak<Graphic> myNormalBgRenderer;
  List<int32_t> myBgCharacterIds;  // heroes and skins that have a background of their own
  Weak<Animator> myAnim;
  Text myFadeinAnim, mySkillFadeinAnim;
  SingleRequest myRequest;
  RefreshTime myNextRefresh;

  int32_t myCharacterId = 0;  // the hero or skin that is shown
  List<Weak<SkinUnit>> mySkinUnitList;
  Weak<SkinUnit> mySelectedSkin;
  Weak<CharacterBg> myCurrentCharacterBg;
  RoutineSlot myRefresh, mySkinListRefresh;
};

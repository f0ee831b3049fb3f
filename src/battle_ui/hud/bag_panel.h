#pragma once
// The bag of the player's character: a tap uses what a cell holds, a drag into the drop area throws it away.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class CancelSkillRegion;
class CanvasGroup;
class DragSkillButton;
class Label;
class Picture;
class UIEffectList;
struct BagCell;
struct GameEntity;

class BagCellUI : public Component {
 public:
  Weak<DragSkillButton> myBtn;
  void Created() override;
  void Init(int32_t index, const Ref<BagCell>& cell);  // `cell` is null where the bag has nothing
  void Unselected();
  void ShowTip();
  void HideTip();
  COMPONENT(BagCellUI, Component, myContent, myImage, myCountText, myBtn, myAmountText, myEffectScale, myEffectPrefab,
            mySelectEffect, myDelayHideTipTime)

 private:
  void ShowAmount(int32_t amount);
  void MyBtn_OnDown();
  void MyBtn_OnUp();
  Weak<Node> myContent, myEffectPrefab, mySelectEffect;
  Weak<Picture> myImage;
  Weak<Label> myCountText, myAmountText;
  Weak<UIEffectList> myEffectScale;
  float myDelayHideTipTime = 3;
  int32_t myIndex = 0;    // the cell's place in the bag
  int32_t myClassId = 0;  // the class of what the cell holds; 0: nothing
  Subscriptions mySubscriptions;
};

class BagPanel : public SceneInstance<BagPanel, GameUIBase> {
 public:
  void Created() override;
  void Disabled() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  void UnselectAll();
  void ShowTip(int32_t classId);
  void HideTip();
  void DelayHideTip();
  COMPONENT(BagPanel, GameUIBase, myBagItemPrefab, myItemSlot, myDropRegion, myTipObject, myTipFadeout,
            myTipFadeoutTime, myDelayHideTipTime, myNameText, myMemoText, myTipCanvas)

 private:
  void Build();
  void HandleOnBagUpdated(int32_t index);
  Weak<Node> myBagItemPrefab, myItemSlot, myTipObject;
  Weak<CancelSkillRegion> myDropRegion;
  Weak<UIEffectList> myTipFadeout;
  float myTipFadeoutTime = 0.1f, myDelayHideTipTime = 3;
  Weak<Label> myNameText, myMemoText;
  Weak<CanvasGroup> myTipCanvas;
  List<Weak<BagCellUI>> myUiList;
  int32_t mySelectedIndex = -1;  // the cell that changed last, whose tip is shown; -1: none yet
  Subscriptions mySubscriptions;
};

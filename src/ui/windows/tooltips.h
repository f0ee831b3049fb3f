#pragma once
// Tooltips: small panels over a screen that the next tap anywhere closes.
//
//   if (auto memo = ItemDescMemoManager::Instance()) memo->Show(*myIcon->node, itemId, count);

#include <optional>

#include "core/containers.h"
#include "engine/world.h"
#include "ui/ui_utils.h"

class UIEffectListPrefab;
class UIEnableEffectPrefab;

// A panel that a button or code shows, and that fades out when it is closed.
class MemoObj : public Component {
 public:
  void Show();
  void Close();
  void Created() override;
  void Disabled() override;
  COMPONENT(MemoObj, Component, myMemoObj, myFadeoutTime, myCloseByMouseUp, Optional, myBtn, myEnableEffect,
            myFadeoutEffect, myCloseBtn)

 protected:
  Weak<Node> myMemoObj;

 private:
  void HandleOnCloseClick();
  void HandleOnMouseUp();
  void Hide();  // at once
  Weak<Button> myBtn, myCloseBtn;
  Weak<UIEnableEffectPrefab> myEnableEffect;
  Weak<UIEffectListPrefab> myFadeoutEffect;
  float myFadeoutTime = 0;  // seconds
  bool myCloseByMouseUp = true;
  double myShowTime = 0;
  bool myClosing = false;
};

// The texts and the icon of a tooltip. The last two may be missing.
class MemoObjItem : public Component {
 public:
  Weak<Picture> myIcon;
  Weak<Label> myName, myDesc, myAfterName, myUnderName;
  COMPONENT(MemoObjItem, Component, myName, myDesc, Optional, myIcon, myAfterName, myUnderName)
};

// Tells about an item beside its icon, on the first side of myPosOrder where there is room on the screen.
class ItemDescMemoObj : public MemoObj {
 public:
  using Side = std::optional<UIUtils::PosType>;  // without one, the first side that fits
  void Show(Node& rtIcon, int32_t collectionId, int32_t amount, Side posType = {});
  void Show(Node& rt, const Text& name, const Text& desc, Side posType = {});
  COMPONENT(ItemDescMemoObj, MemoObj, myDistanceBetween, myPosOrder, myMemoObjItem)

 private:
  bool InitContent(int32_t collectionId, int32_t amount);
  void CalcScreenPos(Node& rt, Side posType);
  UIUtils::PosType ChoosePosType(const Node& target) const;
  float myDistanceBetween = 0;
  List<int32_t> myPosOrder{2, 3, 1, 0};  // of 0 left, 1 right, 2 above and 3 below
  Weak<MemoObjItem> myMemoObjItem;
};

// Where the screens of a scene find their tooltips.
class ItemDescMemoManager : public SceneInstance<ItemDescMemoManager> {
 public:
  void Show(Node& rtIcon, int32_t collectionId, int32_t amount, ItemDescMemoObj::Side posType = {});
  void Show(Node& rt, const Text& name, const Text& desc, ItemDescMemoObj::Side posType = {});
  void Created() override;
  COMPONENT(ItemDescMemoManager, Component, myItemIconDescObj, myItemTextDescObj)

 private:
  Weak<ItemDescMemoObj> myItemIconDescObj, myItemTextDescObj;
};

// A button that explains something by two texts.
class DescMemoItemUI : public Component {
 public:
  void Created() override;
  COMPONENT(DescMemoItemUI, Component, myBtn, myItemRect, myNameKey, myDescKey)

 private:
  void HandleOnButtonClick();
  Weak<Button> myBtn;
  Weak<Node> myItemRect;
  Text myNameKey, myDescKey;
};

#pragma once
// The slots from which the player shows emotes and drops toys in a match.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "engine/ui/pointer.h"

class Button;
class CDBarBase;
class CommonEmojiSlot;
class DragSkillButton;
class EmotionPanel;
class Picture;

enum class DragPhase { Begin, Move, End };

// The base of what lies in a slot. A tap uses it.
class CommonEmojiItem : public Component {
 public:
  int32_t myId = 0;  // the id in the collection's table
  virtual void Init(int32_t id, EmotionPanel& panel, bool nativeSize = false);
  void OnBtnClick();
  void Created() override;
  COMPONENT(CommonEmojiItem, Component, myImage)

 protected:
  virtual Text SpriteName() const { return {}; }
  virtual void HandleOnClick() {}
  Weak<Picture> myImage;
  Weak<EmotionPanel> myPanel;
};

// An emote: a face that appears over the player's hero.
class EmotionItem : public CommonEmojiItem {
 public:
  COMPONENT(EmotionItem, CommonEmojiItem)

 private:
  Text SpriteName() const override;
  void HandleOnClick() override;
};

// A tap drops the toy straight ahead, a drag aims it.
class GameToyItem : public CommonEmojiItem {
 public:
  void Init(int32_t id, EmotionPanel& panel, bool nativeSize) override;
  void UseToy(Vector3 targetPos);
  void Enabled() override;
  COMPONENT(GameToyItem, CommonEmojiItem, myCDBar, myDragSkillBtn)

 private:
  Text SpriteName() const override;
  void HandleOnClick() override;
  void ListenToDrags();
  bool IsCooling() const;
  Routine StartCD();
  Weak<CDBarBase> myCDBar;
  Weak<DragSkillButton> myDragSkillBtn;
  int32_t mySkillId = 0;
  float myCd = 0;
};

// A toy that is also a weapon. It is grey when the match allows no more of it.
class NewGameToyItem : public CommonEmojiItem {
 public:
  void Init(int32_t id, EmotionPanel& panel, bool nativeSize) override;
  void Enabled() override;
  void RefreshUI();
  COMPONENT(NewGameToyItem, CommonEmojiItem, myBtn, myEnableColor, myDisableColor)

 private:
  Text SpriteName() const override;
  void HandleOnClick() override;
  Weak<Button> myBtn;
  Color myEnableColor, myDisableColor;
};

// The base of what shows items by their ids.
class EmojiItemMaker : public Component {
 public:
  COMPONENT(EmojiItemMaker, Component, myEmotionItemPrefab, myGameToyItemPrefab, myNewGameToyItemPrefab)

 protected:
  // Gives null for an id that is neither an emote nor a toy.
  CommonEmojiItem* MakeItem(int32_t id, Node& parent, EmotionPanel& panel);

 private:
  Weak<Node> myEmotionItemPrefab, myGameToyItemPrefab, myNewGameToyItemPrefab;
};

// The wheel of slots. In a match it is open until one is used; elsewhere the player arranges the slots on it.
class EmotionPanel : public EmojiItemMaker {
 public:
  Event<int32_t, DragPhase, PointerEvent&> OnSlotDrag;  // with the id of the item that is dragged
  bool myEditable = false;                              // the slots are arranged, not used; the wheel never closes
  CommonEmojiItem* GetItem(int32_t id, Node& parent);   // a new one; null for what is neither an emote nor a toy
  void Refresh();
  void Close();
  void Created() override;
  void Enabled() override;
  COMPONENT(EmotionPanel, EmojiItemMaker, myEditable, mySlots, Optional, myCloseBtn)

 private:
  Weak<Button> myCloseBtn;
  List<Weak<CommonEmojiSlot>> mySlots;
};

class CommonEmojiSlot : public Component, public IHoverHandler, public IDropHandler, public IDragHandler {
 public:
  virtual void Init(int32_t index, EmotionPanel& panel);
  void Created() override;
  void OnPointerEnter(PointerEvent&) override;
  void OnPointerExit(PointerEvent&) override;
  void OnDrop(PointerEvent& event) override;
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(CommonEmojiSlot, Component, myImage, mySlot, myHoverColor, myNormalColor)

 private:
  void Tap();
  bool Drag(DragPhase phase, PointerEvent& event);  // false if there is nothing here that may be dragged
  Weak<Picture> myImage;
  Weak<Node> mySlot;
  Color myHoverColor, myNormalColor;
  Weak<EmotionPanel> myPanel;
  Weak<CommonEmojiItem> myItem;
  int32_t myIndex = 0;
};

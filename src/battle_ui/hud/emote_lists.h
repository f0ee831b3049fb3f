#pragma once
// All the emotes, toys and animations that the player owns: to fill the slots from, or to use at once.

#include "battle_ui/hud/emote_panel.h"
#include "collection/screens/collection_panel.h"
#include "protocol/enums.h"
#include "ui/lists/item_pool.h"

class Label;

// Whether the player has that emote or toy, and its time isn't over.
bool IsEmoteUsable(int32_t collectionId);

// An emote or toy that can be dragged onto a slot.
class CollectionItemCommonEmotion : public CollectionItem, public IDragHandler {
 public:
  Event<int32_t, DragPhase, PointerEvent&> OnItemDrag;
  void Init(const CollectionInfo& info, Callback<void(CollectionItem&)> onClick) override;
  int32_t Id() const { return myInfo ? myInfo->Id : 0; }
  void OnBeginDrag(PointerEvent& event) override { OnItemDrag(Id(), DragPhase::Begin, event); }
  void OnDrag(PointerEvent& event) override { OnItemDrag(Id(), DragPhase::Move, event); }
  void OnEndDrag(PointerEvent& event) override { OnItemDrag(Id(), DragPhase::End, event); }
  COMPONENT(CollectionItemCommonEmotion, CollectionItem, mySelectObj)

 private:
  Weak<Node> mySelectObj;  // shown while the item is in a slot
};

// The window in which the slots are filled.
class SelectCommonEmotionPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Init(CollectionType collectionType);
  void Select(CollectionType collectionType);
  void Refresh();
  COMPONENT(SelectCommonEmotionPanel, Component, myEmotionTypeBtn, myToyTypeBtn, myItemPool, myPrePageBtn,
            myNextPageBtn, myPageText, myCountPerPage, myDragImage, myDragParent, myEmotionPanel)

 private:
  void TurnPage(int32_t by);  // -1 back, 1 on
  void OnIconDrag(int32_t id, DragPhase phase, PointerEvent& event);
  Weak<CollectionTypeBtn> myEmotionTypeBtn, myToyTypeBtn;
  ItemPool<CollectionItemCommonEmotion> myItemPool;
  Weak<Button> myPrePageBtn, myNextPageBtn;
  Weak<Label> myPageText;
  int32_t myCountPerPage = 25, myCurrentPage = 1, myTotalPage = 1;
  Weak<Picture> myDragImage;
  Weak<Node> myDragParent;
  Weak<EmotionPanel> myEmotionPanel;
  List<int32_t> myIds;
};

// ---- lists of items that are used by a tap

class EmojiListBase : public EmojiItemMaker {
 public:
  COMPONENT(EmojiListBase, EmojiItemMaker, myPanel, mySlot)

 protected:
  CommonEmojiItem* AddItem(int32_t id);
  Weak<EmotionPanel> myPanel;
  Weak<Node> mySlot;
};

// Emotes and toys together. Init lays them out on two rings; Refresh lists them, beginning with those used last.
class CommonEmojiHandler : public EmojiListBase {
 public:
  void Init();
  void Refresh();
  COMPONENT(CommonEmojiHandler, EmojiListBase, myInnerCount, myInnerRange, myOuterCount, myOuterRange, myOuterDegree,
            myOuterStartDegree)

 private:
  int32_t myInnerCount = 6, myOuterCount = 9;         // items on each ring
  int32_t myInnerRange = 160, myOuterRange = 330;     // their radii, in units of the screen
  float myOuterDegree = 30, myOuterStartDegree = 60;  // from one item to the next, and of the first one
  Map<int32_t, Weak<CommonEmojiItem>> myEmojiDict;
};

class EmotionHandler : public EmojiListBase {
 public:
  void Init();
  COMPONENT(EmotionHandler, EmojiListBase)
};

class GameToyHandler : public EmojiListBase {
 public:
  void Init();
  COMPONENT(GameToyHandler, EmojiListBase)
};

// A pose or dance that the player owns.
class ExtraAnimationItem : public Component {
 public:
  void Init(int32_t id, EmotionPanel& panel);
  void HandleOnClick();
  COMPONENT(ExtraAnimationItem, Component, myAnimationName)

 private:
  Weak<Label> myAnimationName;
  Weak<EmotionPanel> myPanel;
  int32_t myId = 0;
};

class ExtraAnimationHandler : public Component {
 public:
  void Started() override;
  void Init();
  COMPONENT(ExtraAnimationHandler, Component, myPanel, myAnimationItemPrefab, mySlot)

 private:
  Weak<EmotionPanel> myPanel;
  Weak<Node> myAnimationItemPrefab, mySlot;
};

#pragma once
// A vertical list of many items of different heights, as of a chat. Only those in the view exist:
//
//   myList->OnFillData = [this](Node& item, int index) { item.Get<ChatLine>()->Show(myLines[index]); };
//   myList->Init(myLines.Count());
//
// An item has its final height when OnFillData returns.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/ui/scroll_view.h"
#include "ui/layout/free_size.h"
#include "ui/lists/item_pool.h"

class FreeSizeScrollRect : public ScrollView {
 public:
  Callback<void(Node& item, int index)> OnFillData;

  void Init(int count);
  void Clear();
  // Tell the list how its data has changed. What is seen stays where it is, as far as it is still there.
  void AddContentEnd(int count);
  void RemoveContentBegin(int count);
  void InsertConent(int index);
  void RemoveContent(int index);

  int Count() const { return myCount; }
  bool IsLastVisible() const { return myEndIndex == myCount; }  // The last entry has an item.
  void SetVisibleLength(float length);                          // another height of the list
  // For the authors of templates, to be called by its name: nothing in the game does. Puts all children of the content
  // below each other, so that one sees what the list will look like.
  void EditorResizeTree();
  MESSAGES(EditorResizeTree)

  void EachFrame() override;
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(FreeSizeScrollRect, ScrollView, myItemAlignment, myItemPrefab, mySpacing, myAlignBottom)

 private:
  float VisibleLength() const;
  float VisibleBottom() const;  // the view's lower edge in the content's own space
  static float Top(const Node& item);
  static float Bottom(const Node& item);
  bool IsStartOverVisible() const;
  bool IsEndOverVisible() const;
  bool IsStartCompleteOverEnd() const;
  bool IsEndCompleteOverVisible() const;

  Node& AddItem(int itemIndex, int index);
  // The first item of a new list, with `init`, begins at the edge of the content; otherwise just out of view.
  void AddItemStart(bool init = false);
  void AddItemEnd(bool init = false);
  void RemoveItem(size_t itemIndex);
  void RemoveItemStart();
  void RemoveItemEnd();
  bool RemoveHiddenStart();  // whether there were any
  bool RemoveHiddenEnd();

  void Place(Node& item, float y) const;
  void MoveItems(size_t from, float by);  // the item with the index `from` and all below it, upwards
  void ResetContent();                    // the content as large as the view and in its place
  void MoveContent(float by);             // upwards; it doesn't count as scrolling
  void UpdateRect(bool init);             // fits the content to its items, which stay where they are seen

  HorAlignment myItemAlignment = HorAlignment::Left;
  Weak<Node> myItemPrefab;    // if none is named, the first node in the content
  float mySpacing = 0;        // between two items, and at both ends
  bool myAlignBottom = true;  // filled from the last one upwards

  int32_t myCount = 0;  // how many entries the data has
  // The entries from myStartIndex up to, but without, myEndIndex have an item.
  int32_t myStartIndex = 0, myEndIndex = 0;
  List<Weak<Node>> myUsedItems;
  IdleItems myCachedItems;
  float myPrePos = 0;  // where the content was in the last frame
};

#pragma once
// The window in which the player uses up an item that offers a choice, and takes one of several others for it.

#include "collection/collection_manager.h"
#include "core/callback.h"
#include "engine/component.h"
#include "ui/controls/single_request.h"

class Button;
class Label;
class ToggleGroupDispatcher;

class SelectableItemPanel : public Component {
 public:
  // `index` is that of the player's entry. The callback is called when he has chosen and got the item.
  void Init(int32_t index, Callback<void()> callback = {});
  void Created() override;
  COMPONENT(SelectableItemPanel, Component, myDefPrefab, myTypeList, myToggleGroup, myTogglePrefab, myExistPrefab,
            myCannotSelectObj, myPlayerItemText, myStr, myConfirmBtn, Optional, myPrefabList)

 private:
  void AddOption(const CollectionInfo& info, int32_t count);
  void HandleOnConfirmClick();
  void DoSelect(int32_t id);  // asks the server for this option; -1 for the money that replaces them all

  Weak<Node> myDefPrefab, myTogglePrefab, myExistPrefab, myCannotSelectObj;
  List<CollectionType> myTypeList;
  List<Weak<Node>> myPrefabList, myToggleList;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Label> myPlayerItemText;
  Text myStr;
  Weak<Button> myConfirmBtn;
  int32_t myIndex = 0, myCount = 0;  // of the player's entry, when the window opened
  List<int32_t> myIdList;            // the items of myToggleList
  Callback<void()> myCallback;
  SingleRequest myRequest;
  bool myCanSelect = false;  // There is an option that the player can still use.
};

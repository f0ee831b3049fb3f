#include "ui/lists/child_list_ui.h"

#include "engine/register_component.h"
#include "engine/ui/clicks.h"
#include "ui/layout/free_size.h"

REGISTER_COMPONENT(ChildListUI)

Node* ChildListUI::Instantiate() {
  if (!myObjList.HasIndex(myIndex)) {
    auto& first = *myObjList[0];
    Node* copy = first.Copy(first.Parent());
    copy->SetSiblingIndex(myIndex);
    myObjList.push_back(copy);
  }
  Node* item = &*myObjList[myIndex];
  item->SetActive(true);
  ++myIndex;
  if (myFreeSize) myFreeSize->ResizeTree();
  return item;
}

void ChildListUI::Clear() {
  for (auto& item : myObjList) {
    if (!item) continue;
    // An item on which a finger lies can't be used for something else. A copy takes its place, and it is destroyed when
    // the finger is lifted.
    if (Clicks::MustStay(*item)) {
      Node* copy = item->Copy(item->Parent());
      copy->SetSiblingIndex(item->SiblingIndex());
      Clicks::KeepIfPressed(*item);
      item = copy;
    }
    item->SetActive(false);
  }
  myIndex = 0;
}

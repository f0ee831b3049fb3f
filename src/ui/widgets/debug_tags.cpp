/*
 * Turns debug tag events into lines of text that follow nodes on the screen. From Started on, the
 * manager passes each event to the panel of its node, which it makes on first use. The panel in
 * turn finds or makes the line for the tag, and LateFrame moves it to where its node is seen.
 */
#include "ui/widgets/debug_tags.h"

#include "engine/camera.h"
#include "engine/ui/graphic.h"
#include "net/local_event_manager.h"
#include "ui/layout/free_size.h"

REGISTER_COMPONENT(DebugTagItem)
REGISTER_COMPONENT(DebugTagPanel)
REGISTER_COMPONENT(DebugTagManager)

void DebugTagItem::Init(const Text& tag, const Text& msg) {
  myTagText->text = tag;
  myMsgText->text = msg;
}

void DebugTagPanel::Init(Node& go) {
  myTarget = &go;
  // Places the panel at once, instead of leaving it in the middle of the slot until the next
  // LateFrame.
  LateFrame();
}

void DebugTagPanel::AddItem(const Text& tag, const Text& msg) {
  // A new tag gets an empty entry here, and the reference lets the new line be stored in it.
  auto& item = myItemDict[tag];
  if (!item) {
    item = UIUtils::Instantiate(*myItemPrefab->node, *mySlot)->Get<DebugTagItem>();
    item->node->SetActive(true);
  }
  item->Init(tag, msg);
  myFreeSize->ResizeTree();
}

void DebugTagPanel::LateFrame() {
  if (!myTarget) return node->SetActive(false);
  if (Camera::Main()) node->SetPosition(UIUtils::WorldToUIPos(myTarget->Position()));
}

void DebugTagManager::Created() { SetInstance(); }
void DebugTagManager::HandleOnDebugTag(Node* obj, const Text& tag, const Text& msg) {
  GetOrAddPanel(*obj).AddItem(tag, msg);
}

void DebugTagManager::Started() {
  if (auto events = LocalEventManager::Instance()) events->OnDebugTag.Add(this, &DebugTagManager::HandleOnDebugTag);
}

DebugTagPanel& DebugTagManager::GetOrAddPanel(Node& obj) {
  // The panels of things that are gone aren't needed any more.
  for (auto& [thing, panel] : myPanelDict)
    if (!thing) panel->node->Destroy();
  // The entries go only after the loop, because erasing from the vector while it is walked would
  // invalidate the iterators.
  std::erase_if(myPanelDict, [](auto& entry) { return !entry.first; });

  for (auto& [thing, panel] : myPanelDict)
    if (thing == &obj) return *panel;
  auto panel = UIUtils::Instantiate(*myTagPanelPrefab->node, *mySlot)->Get<DebugTagPanel>();
  panel->node->SetActive(true);
  panel->Init(obj);
  myPanelDict.emplace_back(&obj, panel);
  return *panel;
}

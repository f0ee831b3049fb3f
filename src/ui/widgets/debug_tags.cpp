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
  LateFrame();
}

void DebugTagPanel::AddItem(const Text& tag, const Text& msg) {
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

// The panel with the diagnostic lines of a thing of the match. Those of things that are gone are removed first.
DebugTagPanel& DebugTagManager::GetOrAddPanel(Node& obj) {
  std::erase_if(myPanelDict, [](auto& entry) {
    bool isThingGone = !entry.first;
    if (isThingGone) entry.second->node->Destroy();
    return isThingGone;
  });
  for (auto& [known, panel] : myPanelDict)
    if (known == &obj) return *panel;
  auto panel = UIUtils::Instantiate(*myTagPanelPrefab->node, *mySlot)->Get<DebugTagPanel>();
  panel->node->SetActive(true);
  panel->Init(obj);
  myPanelDict.emplace_back(&obj, panel);
  return *panel;
}

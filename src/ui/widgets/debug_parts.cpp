/*
 * A click reaches HandleOnClick through the button if one is set, otherwise through a listener on
 * the node itself, while the rectangle methods act once for each call.
 */
#include "ui/widgets/debug_parts.h"

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"
#include "ui/controls/ugui_event_listener.h"

REGISTER_COMPONENT(TestWindow)
REGISTER_COMPONENT(RectTransformTest)
REGISTER_COMPONENT(RectTransformMonitor)

void TestWindow::Created() {
  if (myButton)
    myButton->OnClick.Add(this, &TestWindow::HandleOnClick);
  else
    UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { HandleOnClick(); });
}

void TestWindow::HandleOnClick() {
  // `index` counts the clicks from 0, so a click that finds it at 1, 3 or 5 goes on.
  bool isSecondClick = index % 2 != 0;
  ++index;
  if (!isSecondClick) return;
  w1->SetParent(myTopLayer.get());
  w1->SetLocalPosition({});
  w1->SetActive(false);
}

void RectTransformTest::Set() { Child->rect->Inset(/*axis=*/1, /*edge=*/0, /*inset=*/100, /*size=*/100); }

void RectTransformTest::LogWorldCorner() {
  for (auto& corner : node->rect->WorldCorners()) LogUtils::Info("{}, {}, {}", corner.x, corner.y, corner.z);
}

#pragma once
// Lines that a game server pins over the things of a match, for diagnosis. Each tag has one line with its latest text.

#include "core/containers.h"
#include "engine/world.h"

class FreeSizeBase;
class Label;

class DebugTagItem : public Component {
 public:
  void Init(const Text& tag, const Text& msg);
  COMPONENT(DebugTagItem, Component, myTagText, myMsgText)

 private:
  Weak<Label> myTagText, myMsgText;
};

// The lines over one thing of the match. They are hidden once the thing is gone.
class DebugTagPanel : public Component {
 public:
  void Init(Node& go);
  void AddItem(const Text& tag, const Text& msg);
  void LateFrame() override;
  COMPONENT(DebugTagPanel, Component, mySlot, myItemPrefab, myFreeSize)

 private:
  Weak<Node> mySlot, myTarget;
  Weak<DebugTagItem> myItemPrefab;
  Weak<FreeSizeBase> myFreeSize;
  Map<Text, Weak<DebugTagItem>> myItemDict;
};

class DebugTagManager : public SceneInstance<DebugTagManager> {
 public:
  void Created() override;
  void Started() override;
  DebugTagPanel& GetOrAddPanel(Node& obj);
  COMPONENT(DebugTagManager, Component, mySlot, myTagPanelPrefab)

 private:
  void HandleOnDebugTag(Node* obj, const Text& tag, const Text& msg);
  Weak<Node> mySlot;
  Weak<DebugTagPanel> myTagPanelPrefab;
  std::vector<std::pair<Weak<Node>, Weak<DebugTagPanel>>> myPanelDict;
};

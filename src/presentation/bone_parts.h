#pragma once
// Parts of models that change their bones after the animation has moved them.

#include "core/containers.h"
#include "engine/node.h"

// Holds the size of its bone.
class BoneScaler : public Component {
 public:
  float myScale = 1;
  void Reset();  // shows the bone in its plain size until Resume
  void Resume();
  void LateFrame() override;
  static constexpr LateStep kLateStep = LateStep::Bones;
  COMPONENT(BoneScaler, Component, myScale)

 private:
  bool myReset = false;
};

// Makes its bone longer or shorter: moves it away from the one that it hangs on.
class BoneLengthScaler : public Component {
 public:
  float myScale = 1;
  void Reset();
  void Resume();
  void LateFrame() override;
  static constexpr LateStep kLateStep = LateStep::Bones;
  COMPONENT(BoneLengthScaler, Component, myScale)

 private:
  bool myReset = false;
  Vector3 myPlace, myScaled;  // position that the animation gave the bone last, and what became of it
};

// Whoever supplies things of a model in their order, as a weapon's bullets.
struct IBoneList {
  virtual ~IBoneList() = default;
  virtual const List<Weak<Node>>& GetList() const = 0;
};
class ChildrenList : public Component, public IBoneList {
 public:
  const List<Weak<Node>>& GetList() const override { return myList; }
  COMPONENT(ChildrenList, Component, myList)

 private:
  List<Weak<Node>> myList;
};

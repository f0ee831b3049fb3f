#pragma once
// Tabs and option rows: one dispatcher on the toggle group, and on each toggle the components that show whether it is
// on. These find the dispatcher above them, and enter their toggle into the group by themselves.
//
//   myTabs->myToggleChangedEvent.Add(this, &ShopPanel::TabChangedHandler);  // with the chosen toggle's node
//   myTabs->SetCurrentSelect(myFriendsTab.get());

#include "core/event.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"

class ToggleGroupDispatcher : public Component {
 public:
  MulAction<Node*> myToggleChangedEvent;  // with the chosen toggle's node, or null when none is chosen any more
  Node* CurrentSelect();                  // the default toggle before the player has chosen; may be null
  void SetCurrentSelect(Node* value);
  void ToggerValueChangedHandler(bool value);

  void Created() override;
  void Started() override;
  COMPONENT(ToggleGroupDispatcher, Component, myGroup, myAllowSwitchOff, Optional, myDefaultObj)

 private:
  friend class ToggleLook;
  Weak<ToggleGroup> myGroup;
  Weak<Node> myDefaultObj;
  bool myAllowSwitchOff = false;
  bool myLock = false;  // the toggles are being set by code, so their own events don't count
  Weak<Node> myCurrentSelect;
};

// The base of what shows the state of a toggle.
class ToggleLook : public Component {
 public:
  virtual void SetValue(bool) {}
  virtual void ValueChangeHandler(bool value);
  void Created() override;
  void Started() override;
  COMPONENT(ToggleLook, Component, myToggle)

 protected:
  void JoinGroup();  // shows the present state and enters the group
  Weak<Toggle> myToggle;
};

class ToggleColor : public ToggleLook {
 public:
  void SetValue(bool value) override;
  COMPONENT(ToggleColor, ToggleLook, myGraphics, myActiveColor, myActiveOutlineColor, myDeactiveColor,
            myDeactiveOutlineColor)

 private:
  List<Weak<Graphic>> myGraphics;
  Color myActiveColor, myActiveOutlineColor{0, 0, 0, 0}, myDeactiveColor, myDeactiveOutlineColor{0, 0, 0, 0};
};

class ToggleObject : public ToggleLook {
 public:
  virtual void Init() {}
  virtual void OnValueChanged(bool) {}
  void SetValue(bool value) override;
  void ValueChangeHandler(bool value) override;
  void Created() override;
  void Started() override {}
  COMPONENT(ToggleObject, ToggleLook, Optional, myActiveObj, myDeactiveObj)

 private:
  List<Weak<Node>> myActiveObj, myDeactiveObj;
};

class ToggleScale : public ToggleLook {
 public:
  void SetValue(bool value) override;
  COMPONENT(ToggleScale, ToggleLook, myActiveScale, myDeactiveScale, myTarget)

 private:
  float myActiveScale = 1, myDeactiveScale = 1;
  Weak<Node> myTarget;
};

// ---- the same in small, with plain buttons

class MyToggle;

class MyToggleGroup : public Component {
 public:
  MulAction<MyToggle*> OnToggleSelected;
  MyToggle* CurrentToggle() const { return _CurrentToggle.get(); }
  void SetCurrentToggle(MyToggle* value);
  void Started() override;
  COMPONENT(MyToggleGroup, Component, Optional, myDefToggle)

 private:
  Weak<MyToggle> myDefToggle, _CurrentToggle;
};

class MyToggle : public Component {
 public:
  MulAction<MyToggle&> OnSelectionUpdated;
  bool Selected() const { return mySelected; }
  void UpdateSelected();
  void Created() override;
  COMPONENT(MyToggle, Component, myBtn, mySelectedObjs, Optional, myGroup, myUnSelectedObjs)

 private:
  void Choose();
  Weak<MyToggleGroup> myGroup;  // the nearest one above unless it is set
  Weak<Button> myBtn;
  List<Weak<Node>> mySelectedObjs, myUnSelectedObjs;
  bool mySelected = false;
};

// Tints a picture by the value of a slider.
class SliderColor : public Component {
 public:
  void HandleValueChanged(float value);
  void Enabled() override;
  void Disabled() override;
  COMPONENT(SliderColor, Component, mySlider, myImage, myStartColor, myMiddleColor, myEndColor)

 private:
  Weak<Slider> mySlider;
  Weak<Picture> myImage;
  Color myStartColor, myMiddleColor, myEndColor;
};

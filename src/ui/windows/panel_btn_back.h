#pragma once
#include "engine/ui/buttons.h"

// The back button of lobby panels. It calls the listeners that the panel has added, or else closes the panel as a
// CloseWindowBtn does.
class PanelBtnBack : public Component {
 public:
  MulAction<> myOnClick;
  void OnClick();
  void Created() override;
  COMPONENT(PanelBtnBack, Component, myBtn)

 private:
  Weak<Button> myBtn;
};

// Its place in a panel: makes the button from its template when it is first needed.
class PanelBtnBackItem : public Component {
 public:
  void Init();
  template <class T, class F>
  void AddListener(T* owner, F operation) {
    Init();
    myBtnBack->myOnClick.Add(owner, operation);
  }
  template <class T, class F>
  void RemoveListener(T* owner, F operation) {
    Init();
    myBtnBack->myOnClick.Remove(owner, operation);
  }
  void Created() override;
  COMPONENT(PanelBtnBackItem, Component, myBtnBackPrefab)

 private:
  Weak<Node> myBtnBackPrefab;
  Weak<PanelBtnBack> myBtnBack;
};

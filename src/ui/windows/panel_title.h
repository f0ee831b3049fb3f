#pragma once
#include "engine/animator.h"
#include "engine/ui/graphic.h"

// The title bar of lobby panels.
class PanelTitle : public Component {
 public:
  bool autoShowOnEnable = true;  // plays its coming in each time
  void Init(std::string_view name, Ref<Sprite> icon, Vector2 iconScale);
  void SetTitle(std::string_view name);
  void Show();
  void Hide();
  void Enabled() override;
  COMPONENT(PanelTitle, Component, myTitleText, myIcon, myAnimator, autoShowOnEnable)

 private:
  Weak<Label> myTitleText;
  Weak<Picture> myIcon;
  Weak<Animator> myAnimator;
};

// Its place in a panel: makes the title bar from its template when it is first needed.
class PanelTitleItem : public Component {
 public:
  void Init();
  void Show();
  void Hide();
  void SetTitle(std::string_view name);
  bool AutoShowOnEnable() { return Title().autoShowOnEnable; }
  void SetAutoShowOnEnable(bool value);
  void Created() override;
  COMPONENT(PanelTitleItem, Component, myTitlePrefab, myTitleNameKey, myIcon, myIconScale)

 private:
  PanelTitle& Title() {
    Init();
    return *myTitle;
  }
  Weak<Node> myTitlePrefab;
  Text myTitleNameKey;
  Ref<Sprite> myIcon;
  Vector2 myIconScale{1, 1};
  Weak<PanelTitle> myTitle;
};

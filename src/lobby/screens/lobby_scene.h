#pragma once
// The lobby as a place: its camera, the things in it that can be pressed, and what the player has put up.

#include "core/containers.h"
#include "engine/animator.h"
#include "engine/world.h"
#include "ui/controls/press_buttons.h"

// Goes close up to the robot while a new player names himself, and back.
class LobbyCameraController : public SceneInstance<LobbyCameraController> {
 public:
  MulAction<> OnRestoreEnd;  // The camera is back at its place. If it never left, Restore raises this at once.
  void CloseUp();
  void Restore();
  void Created() override;
  void Enabled() override;
  COMPONENT(LobbyCameraController, Component, myRatios, myAnimPostfix)

 private:
  List<float> myRatios;      // width by height of the screens for which there are animations
  List<Text> myAnimPostfix;  // what their names end in, in the same order
  Weak<Animator> myAnimator;
  Text myCurAnimPostfix;
  bool myShouldCloseUp = false, myCloseUp = false;
};

// Presses and releases anywhere on the screen, for what closes by them.
class LobbyGlobalInput : public SceneInstance<LobbyGlobalInput> {
 public:
  MulAction<> OnMouseDown, OnMouseUp;
  void Created() override;
  void EachFrame() override;
  COMPONENT(LobbyGlobalInput, Component)
};

// Casts the touches into the scene, and tells the ModelButtons that they hit.
class ModelButtonManager : public SceneInstance<ModelButtonManager> {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(ModelButtonManager, Component, myLayerMask)

 private:
  Node* HitAt(Vector2 pixel) const;
  List<Text> myLayerMask;
  Map<int, Weak<Node>> myTouchedDict;  // by finger
};

// A button that can be pressed only while the lobby is ready, and no window is open or about to open.
class LobbyModelButton : public ModelButton {
 public:
  bool DeactiveOnWindowPopup = true;
  virtual void ActiveButton();
  virtual void DeactiveButton();
  void Started() override;
  COMPONENT(LobbyModelButton, ModelButton, DeactiveOnWindowPopup)

 protected:
  virtual void Init() {}
  bool IsTouchValid() override;

 private:
  void OnWindowChanged();
};

// No LobbyModelButton takes touches while one of its blockers is shown.
class LobbyModelButtonManager : public SceneInstance<LobbyModelButtonManager> {
 public:
  bool IsBlock() const;
  void Created() override;
  COMPONENT(LobbyModelButtonManager, Component, myBlockers)

 private:
  List<Weak<Node>> myBlockers;
};

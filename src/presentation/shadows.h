#pragma once
// Who casts shadows in a scene.

#include "engine/renderer.h"
#include "engine/world.h"

// One simple thing casts the shadow of all meshes below it.
class ShadowCastSource : public Component {
 public:
  List<Weak<Renderer>> myCastRenders;  // those that cast their own at first
  void Created() override;
  COMPONENT(ShadowCastSource, Component, myUseProxy, Optional, myProxyCaster)

 private:
  bool myUseProxy = true;    // whether the meshes cast no shadow of their own
  Weak<Node> myProxyCaster;  // is shown in either case
};

// Under a character: has a circle while circles are in use.
class CircleNode : public Component {
 public:
  float scale = 0.3f;
  void SetVisible(bool visible);
  void UpdateState();
  void NotifyCreate();
  void NotifyDestroy();
  void Started() override;
  void Destroyed() override;
  COMPONENT(CircleNode, Component, scale)

 private:
  Weak<Node> myCircle;
  bool myVisible = true;
};

class CircleShadowSystem : public SceneInstance<CircleShadowSystem> {
 public:
  Weak<Node> CirclePrefab;
  static bool EnableShadow() { return myEnableShadow; }
  static void SetEnableShadow(bool enable);
  void NotifyAdd(CircleNode& circle);
  void NotifyRemove(CircleNode& circle);
  void Created() override;
  COMPONENT(CircleShadowSystem, Component, CirclePrefab)

 private:
  static inline bool myEnableShadow = false;
  std::vector<Weak<CircleNode>> myNodes;
};

// Marks of things whose shadows matter little; no level treats them apart.
class ShadowNotImportant : public Component {
 public:
  void OnApplySceneShadow(bool /*cast*/) {}
  COMPONENT(ShadowNotImportant, Component)
};
class SceneShadowSetting : public SceneInstance<SceneShadowSetting> {
 public:
  void OnApplySceneShadow(bool /*cast*/) {}
  void Created() override;
  COMPONENT(SceneShadowSetting, Component, mySNIs)

 private:
  List<Weak<ShadowNotImportant>> mySNIs;
};

#pragma once
// The first work of the launch scene and of the login scene.

#include "engine/component.h"

// What the launch screen needs: configuration, device, its texts, the version.
class ConsoleInitializerLaunch : public Component {
 public:
  void Created() override;
  COMPONENT(ConsoleInitializerLaunch, Component)
};

// All tables of the packages, before the scene's other nodes are there; see core/config_steps.h. It survives the login
// scene, so that a second visit doesn't load them again under the connections that read them.
class ConsoleInitializer : public Component {
 public:
  void Created() override;
  COMPONENT(ConsoleInitializer, Component)
};

// For tools and tests: what those two load, at once and from the app's own packages only.
void LoadBuiltInContent();

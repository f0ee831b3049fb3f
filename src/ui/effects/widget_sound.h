#pragma once
#include "engine/component.h"

// A sound that widgets play. The presentation's own sounds derive from it.
class WidgetSound : public Component {
 public:
  virtual void Play() {}
  virtual void Stop() {}
  COMPONENT(WidgetSound, Component)
};

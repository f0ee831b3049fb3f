#pragma once
#include <functional>

#include "engine/component.h"
#include "startup/channel_manager.h"

// The button that leads to the newest app.
class UpdateGameBtn : public Component {
 public:
  // Editions with a store of their own set theirs.
  static inline std::function<Text()> StoreUrl = ChannelManager::UpdateUrl;
  void Created() override;
  COMPONENT(UpdateGameBtn, Component)
};

#pragma once
#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"

struct GameCompleteData;

// On the windows that the lobby opens after a match of some modes.
class LobbyGameCompletePopupWindow : public Component {
 public:
  Ref<::GameCompleteData> GameCompleteData;
  Event<const Ref<::GameCompleteData>&> OnDataInited;
  void Init(const Ref<::GameCompleteData>& data);
  COMPONENT(LobbyGameCompletePopupWindow, Component)
};

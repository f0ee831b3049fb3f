#pragma once
// Some modes have a window that the lobby opens after a match, such as the boss's prize. A LobbyGameCompletePopupWindow
// on its root hands it the result of the match.

#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"

struct GameCompleteData;

class LobbyGameCompletePopupWindow : public Component {
 public:
  Ref<::GameCompleteData> GameCompleteData;
  Event<const Ref<::GameCompleteData>&> OnDataInited;
  void Init(const Ref<::GameCompleteData>& data);
  COMPONENT(LobbyGameCompletePopupWindow, Component)
};

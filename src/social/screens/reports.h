#pragma once
// Reports of players who have misbehaved: the form, and the list of a match's players from which it opens.

#include "core/callback.h"
#include "engine/ui/buttons.h"
#include "engine/ui/input_field.h"

class Label;
class ScrollGrid;
struct CharacterCompleteInfo;
enum class AccusationReason : int32_t;

// One toggle of a report; it labels itself.
class AccusationReasonItem : public Component {
 public:
  AccusationReason myReason{};
  void Created() override;
  COMPONENT(AccusationReasonItem, Component, myReason)
};

// The form by which a player is reported.
class AccusationPanel : public Component {
 public:
  // Reports a player for the match that has just ended. `callback` runs once the server has taken the report.
  void Init(const CharacterCompleteInfo& info, Callback<void()> callback);
  void Init(int32_t playerId, const Text& playerName);
  void Created() override;
  COMPONENT(AccusationPanel, Component, myHeader, myToggleGroup, myInputField, mySubmitBtn)

 private:
  void PrepareForm(Callback<void()> callback);
  void HandleOnClick();

  Weak<Label> myHeader;
  Weak<ToggleGroup> myToggleGroup;
  Weak<InputField> myInputField;
  Weak<Button> mySubmitBtn;
  Callback<void()> myCallback;
  int32_t myPlayerId = 0, myGameId = 0, myGameClassId = 0;
  Text myPlayerName;
  bool myIsRobot = false;
};

// The players of the match that is over, each to be reported once.
class AccusationPlayerListPanel : public Component {
 public:
  void Init(const List<Ref<CharacterCompleteInfo>>& characterInfos);
  COMPONENT(AccusationPlayerListPanel, Component, myScrollGrid, myItemPrefab)

 private:
  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab;
};

#pragma once

#include "ui/controls/single_request.h"

struct CollectionInfo;

ENUM(ChangeNameType, Player, Guild)

// Another name for the player or his guild, which costs a card.
class ChangeNamePanel : public Component {
 public:
  // Asks whether the player wants to buy a name card. `run` gets the purchase, so that the caller can run it as a
  // SingleRequest.
  static void OfferCard(int32_t cardId);
  static void OfferCard(int32_t cardId, Callback<void(const std::function<void()>& buy)> run);
  // Opens the player's window with that name in its field, and offers the card that it costs.
  static void OpenWithoutCard(const Text& name);
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(ChangeNamePanel, Component, myChangeNameType, myInput, myCardIconParent, myCardCount, myBtn)

 private:
  bool IsForGuild() const { return myChangeNameType == ChangeNameType::Guild; }
  int32_t RenameCardId() const;
  void FollowCardCount();
  void UpdateCount();
  void OnClick();
  void RenamePlayer(const Text& name);
  void RenameGuild(const Text& name);

  ChangeNameType myChangeNameType{};
  Weak<InputField> myInput;
  Weak<Node> myCardIconParent;
  Weak<Label> myCardCount;
  Weak<Button> myBtn;
  SingleRequest myRequest;
};

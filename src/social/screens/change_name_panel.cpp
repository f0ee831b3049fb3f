#include "social/screens/change_name_panel.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "guilds/guild_requests.h"
#include "lobby/lobby_ui_root.h"
#include "progression/records.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/text_utils.h"
#include "social/screens/player_row.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(ChangeNamePanel)

void ChangeNamePanel::OfferCard(int32_t cardId) {
  OfferCard(cardId, [](auto& buy) { buy(); });
}

void ChangeNamePanel::OfferCard(int32_t cardId, Callback<void(const std::function<void()>&)> run) {
  bool isSoldForDiamonds = ItemState::Price(cardId, PlayerItemType::Diamond) >= 1;
  auto currency = isSoldForDiamonds ? PlayerItemType::Diamond : PlayerItemType::Money;
  auto buy = [=] {
    OperPlayerCollectionActive::DoOperation(cardId, currency, /*count=*/1, /*couponIndex=*/0,
                                            [](auto& rep) { LobbyUIRoot::PopupRewardInQueue(rep.CollectionList); });
  };
  int32_t price = ItemState::Price(cardId, currency);
  auto agreed = [=] {
    // A sale may have ended meanwhile. The player must see the new price before he pays it.
    if (price != ItemState::Price(cardId, currency)) return OfferCard(cardId, run);
    run(buy);
  };
  Prompts::Ask(agreed, "buy_change_name_card", ItemParts::Name(cardId), price, ItemParts::NameInSentence(currency));
}

void ChangeNamePanel::OpenWithoutCard(const Text& name) {
  auto panel = WindowManager::Open<ChangeNamePanel>();
  panel->myInput->SetText(name);
  panel->OnClick();
}

int32_t ChangeNamePanel::RenameCardId() const {
  return IsForGuild() ? OperPlayerChangeGuildName::kCardId : Const::PLAYER_CHANGE_NAME_CARD_ID;
}

void ChangeNamePanel::Created() { myBtn->OnClick.Add(this, &ChangeNamePanel::OnClick); }

void ChangeNamePanel::OnOpen() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &ChangeNamePanel::FollowCardCount);
  myInput->SetText(IsForGuild() ? MeManager::MainGuild()->Name : Me().Name);
  CollectionItemManager::Instance()->ShowIn(*myCardIconParent, RenameCardId());
  FollowCardCount();
}

// The count of cards follows the player's record, which is another one after each player update. If it is still the
// same, Add replaces the listener that is there.
void ChangeNamePanel::FollowCardCount() {
  Me().OnCollectionActive.Add(this, [this](auto&&...) { UpdateCount(); });
  UpdateCount();
}

void ChangeNamePanel::UpdateCount() {
  int32_t owned = Me().GetCollectionAmount(RenameCardId(), CollectionType::ChangeNameCard);
  myCardCount->text = Format("{0} {1}/1", ItemParts::Name(RenameCardId()), owned);
  myCardCount->color = owned < 1 ? Color{1, 0.4f, 0.35f, 1} : Color{0.5f, 1, 0.45f, 1};  // red or green
}

void ChangeNamePanel::OnClick() {
  if (!Me().ExistCollection(RenameCardId(), CollectionType::ChangeNameCard))
    return OfferCard(RenameCardId(), {this, [this](auto& buy) { myRequest.Run(buy, myBtn); }});
  Text name = PlayerText::Trim(myInput->GetText());
  if (IsForGuild())
    RenameGuild(name);
  else
    RenamePlayer(name);
}

void ChangeNamePanel::RenamePlayer(const Text& name) {
  if (!OperPlayerChangeName::CheckLength(name)) return;  // It has told the player what is wrong.
  if (name == Me().Name) return ShowError(ErrCode::PLAYER_NAME_NOT_CHANGE);
  // A second request would cost another card, or be refused, as the player has the name already.
  auto rename = [name, done = Prompts::WindowCloser(*this)] { Me().ChangeName(name, done, ShowError); };
  Prompts::Ask({this, [=, this] { myRequest.Run(rename, myBtn); }}, "change_player_name", name);
}

void ChangeNamePanel::RenameGuild(const Text& name) {
  if (int32_t errCode = name == MeManager::MainGuild()->Name ? ErrCode::GUILD_NAME_NOT_CHANGE : Guild::CheckName(name))
    return ShowError(errCode);
  // Asked twice, the server would refuse the second time, as the guild has the name already.
  auto rename = [name, done = Prompts::WindowCloser(*this)] { OperPlayerChangeGuildName::DoOperation(name, done); };
  Prompts::Ask({this, [=, this] { myRequest.Run(rename, myBtn); }}, "GuildPanel.change_guild_name", name);
}

/*
 * Shows another player's card, sends what is done with its buttons to the server, and opens the
 * window with his details. A card opens in two steps: his info is fetched unless the caller has
 * it, then his relation to the player, and Fill turns both into flags and texts. Button handlers
 * send a request, and the reply changes a flag or count through SetFollowed, SetBlocked or
 * SetLiked, after which RefreshBtns draws the buttons and marks anew. Replies that change the card
 * belong to the owner in myShown, so they are dropped once it shows somebody else. Fill has to
 * come before any handler or Override method, as these read myPlayerInfo.
 */
#include "social/screens/player_card.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "account/screens/credit_score_panel.h"
#include "account/screens/game_records.h"
#include "account/screens/player_icon.h"
#include "account/screens/titles.h"
#include "gm/player_actions.h"
#include "guilds/screens/challenges.h"
#include "guilds/screens/guild_screens.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/relation_requests.h"
#include "social/screens/gifts.h"
#include "social/screens/reports.h"
#include "sprays/screens/spray_wall.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_opening.h"

// The window behind the card's detail button. It requests nothing itself: GetDetailBtnClickHandler
// opens it when the reply is there and passes everything in.
class StrangerDetailPanel : public Component {
 public:
  // The name, id and credit score come from the brief info, the records, titles, sprays and guild
  // from the detailed one, so both must be about the same player.
  void Init(const PlayerBriefInfo& briefInfo, const PlayerDetailInfo& detailInfo);
  COMPONENT(StrangerDetailPanel, Component, myName, myRecordPanel, myCreditScorePanel, myTitlePanel, myGuildInfo,
            mySprayLists)

 private:
  Weak<Label> myName;
  Weak<StrangerGameRecordPanel> myRecordPanel;
  Weak<CreditScorePanel> myCreditScorePanel;
  Weak<StrangerTitlePanel> myTitlePanel;
  Weak<MyGuildInfoPanel> myGuildInfo;
  List<Weak<SprayListPanel>> mySprayLists;
};

REGISTER_COMPONENT(StrangerDetailPanel)
REGISTER_COMPONENT(PlayerInfoPanel)

void StrangerDetailPanel::Init(const PlayerBriefInfo& briefInfo, const PlayerDetailInfo& detailInfo) {
  myName->text = PlayerText::CleanName(briefInfo.Name);
  myRecordPanel->Init(detailInfo.GameDatas);
  myCreditScorePanel->Init(briefInfo.CreditScore);
  myTitlePanel->Init(detailInfo.Title, detailInfo.Titles);
  for (auto& list : mySprayLists) list->Init(briefInfo.Id, detailInfo.Sprays);
  myGuildInfo->Show(detailInfo.Guild);
  // Each tab has a list. The player may have scrolled it while it showed somebody else.
  for (auto* list : node->GetAll<ScrollView>(/*includeInactive=*/true)) list->SetNormalizedPosition({0, 1});  // the top
}

// The owner of the replies with which a card opens. A player who has left the window from which he asked for it doesn't
// want to see it any more.
static const Object* WhereThePlayerIs() {
  // With no page open there is no window to wait for, so the window manager itself becomes the
  // owner.
  auto& windows = *WindowManager::Instance();
  auto* top = windows.GetTopPage();
  return top ? WindowOpening::UntilClosed(*top) : &windows;
}

void PlayerInfoPanel::Open(int32_t playerId, PanelCallback then) {
  // A null info means that no such player came back. Then no card opens and `then` isn't called.
  auto open = [then](const Ref<PlayerBriefInfo>& info) {
    if (info) Open(info, then);
  };
  OperPlayerGetInfo::DoOperation(playerId, Callback<void(const Ref<PlayerBriefInfo>&)>(WhereThePlayerIs(), open));
}

void PlayerInfoPanel::Open(const Ref<PlayerBriefInfo>& info, PanelCallback then) {
  // The window is opened here, after the reply, so it doesn't appear half filled. `info` is shared
  // with the caller, who therefore sees the counts that the card changes later.
  auto show = [info, then](const PlayerGetRelationResponse& relation) {
    auto& card = *WindowManager::Open<PlayerInfoPanel>();
    card.Fill(info, relation);
    // Last, because Fill writes the name, icon and rank: what `then` replaces through the Override
    // methods would be lost if it ran earlier.
    then(card);
  };
  OperPlayerGetRelation::DoOperation(info->Id, {WhereThePlayerIs(), show});
}

// The handlers read myPlayerInfo when a button is tapped, not here, so they suit whichever player
// the card shows by then.
void PlayerInfoPanel::Created() {
  using Card = PlayerInfoPanel;
  myFollowBtn->OnClick.Add(this, &Card::FollowBtnClickHandler);
  myRemoveFollowBtn->OnClick.Add(this, &Card::RemoveFollowBtnClickhandler);
  myDetailBtn->OnClick.Add(this, &Card::GetDetailBtnClickHandler);
  myLikeBtn->OnClick.Add(this, &Card::OnLikeBtnClick);
  myUnLikeBtn->OnClick.Add(this, &Card::OnUnLikeBtnClick);
  myShieldBtn->OnClick.Add(this, &Card::OnShieldeBtnClick);
  myUnShieldBtn->OnClick.Add(this, &Card::OnUnShieldBtnClick);
  myChallengeBtn->OnClick.Add(this, &Card::OnChallengeClick);
  myGuildInviteBtn->OnClick.Add(this, &Card::OnGuildInviteClick);
  myGiveBtn->OnClick.Add(this,
                         [this] { WindowManager::Open<SendGiftPanel>()->Init(myPlayerInfo->Id, myPlayerInfo->Name); });
  myGiveDisableBtn->OnClick.Add(this, [] { Prompts::Tell("PlayerInfoPanel.give_disable"); });
  myAccusationBtn->OnClick.Add(this, [this] {
    WindowManager::Open<AccusationPanel>(WindowName::PLAYER_ACCUSATION_PANEL)
        ->Init(myPlayerInfo->Id, myPlayerInfo->Name);
  });
}

void PlayerInfoPanel::Disabled() { OnFollowStatusChanged.Clear(); }

// Show stores playerInfo in myPlayerInfo, which RefreshBtns needs, so it precedes it. myCanGive is
// set back to true because SetFollowed may have cleared it for the player shown before.
void PlayerInfoPanel::Fill(const Ref<PlayerBriefInfo>& playerInfo, const PlayerGetRelationResponse& relation) {
  isShield = relation.IsShield;
  isFollow = relation.IsFollow;
  isFans = relation.IsFans;
  myCanGive = true;
  Show(playerInfo);
  if (auto staff = node->GetBelow<GMUIRoot>(/*includeInactive=*/true)) staff->SetPlayerId(playerInfo->Id);
  myId->text = LanguageManager::GetText("social_id", playerInfo->Id);
  RefreshBtns();
}

// An empty name or icon leaves what Fill has shown.
void PlayerInfoPanel::OverrideName(const Text& name) {
  if (!name.empty()) myName->text = PlayerText::CleanName(name);
}

void PlayerInfoPanel::OverrideIcon(const Text& icon) {
  if (!icon.empty()) myIcon->Fill(myPlayerInfo->Id, icon);
}

// Works out the buttons, marks and counts from the flags, myPlayerInfo and the player's own
// account. It can be called at any time after Fill, and has to be after a change to any of these.
void PlayerInfoPanel::RefreshBtns() {
  auto guild = MeManager::MainGuild();
  bool other = !IsMe();
  // Shows one button of a pair, or neither on the player's own card. For somebody else with
  // isFollow true, myFollowBtn is hidden and myRemoveFollowBtn shown; with isFollow false it is
  // the other way round.
  auto either = [&](auto& off, auto& on, bool isOn) {
    Parts::Show(off, other && !isOn);
    Parts::Show(on, other && isOn);
  };
  either(myFollowBtn, myRemoveFollowBtn, isFollow);
  either(myShieldBtn, myUnShieldBtn, isShield);
  either(myLikeBtn, myUnLikeBtn, /*isOn=*/false);  // A like can't be taken back.
  either(myGiveDisableBtn, myGiveBtn, myCanGive);
  Parts::Show(myChallengeBtn, other && ChallengeAcceptPanel::IsBetweenMatches());
  Parts::Show(myAccusationBtn, other);
  // A GuildId below 1 means that he is in no guild. `guild` is null if the player has none
  // himself, so it is tested before CanInvite is called on it.
  Parts::Show(myGuildInviteBtn, guild && myPlayerInfo->GuildId < 1 && guild->CanInvite(Me().Id));

  Parts::Show(myCounts, other);
  Parts::SetText(myFansCount, ToText(myPlayerInfo->FansCount));
  Parts::SetText(myLikedCount, ToText(myPlayerInfo->LikedCount));
  Parts::Show(myGuildMark, guild && guild->IsMember(myPlayerInfo->Id));
  Parts::Show(myFollowMark, isFollow);
  Parts::Show(myFansMark, isFans);
  Parts::Show(myShieldMark, isShield);
  Parts::Show(myLikedMark, other && Me().HasLikedToday(myPlayerInfo->Id));
}

void PlayerInfoPanel::SetFollowed(bool followed) {
  isFollow = followed;
  // Strangers can be given something, too. But after he has stopped following somebody here, the player is told to
  // follow him first, until the card is opened again.
  myCanGive = followed;
  // The callback brings no new count, so it is adjusted here: 10 fans become 11 after following,
  // and 10 again after ceasing to. RefreshBtns then writes it on the card.
  myPlayerInfo->FansCount += followed ? 1 : -1;
  RefreshBtns();
  SecondTapCover::Start();  // The opposite button lies there now.
  // Listeners are told last, when the flag, the count and the buttons agree already.
  OnFollowStatusChanged(myPlayerInfo->Id, followed);
}

void PlayerInfoPanel::SetBlocked(bool blocked) {
  isShield = blocked;
  RefreshBtns();
  SecondTapCover::Start();  // The opposite button lies there now.
}

// The card has no flag of its own for a like: RefreshBtns takes the mark from Me().HasLikedToday.
void PlayerInfoPanel::SetLiked(bool liked) {
  myPlayerInfo->LikedCount += liked ? 1 : -1;
  RefreshBtns();
}

void PlayerInfoPanel::FollowBtnClickHandler() {
  // A blocked player can't be followed. Who follows too many players already is told that first, by Follow.
  if (isShield && Me().FollowersCount < Const::MAX_FOLLOWER)
    return Prompts::Tell("取消拉黑后才能操作");  // "Unblock this player first"
  // Without this owner, a late reply would change the flag and the fans of whoever the card shows
  // by then.
  Follow({myShown.CurrentOwner(), [this] { SetFollowed(true); }});
}

void PlayerInfoPanel::RemoveFollowBtnClickhandler() {
  // The owner and the id are both taken before the question is asked, so the answer concerns the
  // player who was shown at the tap.
  Callback<void()> done{myShown.CurrentOwner(), [this] { SetFollowed(false); }};
  // "Stop following this player?"
  Prompts::Ask([id = myPlayerInfo->Id, done] { OperPlayerFollowRemove::DoOperation(id, done); }, "确定取消关注？");
}

void PlayerInfoPanel::OnLikeBtnClick() {
  // The like button stays in place after a like, so a second tap on the same day ends here,
  // without a request.
  if (Me().HasLikedToday(myPlayerInfo->Id)) {
    Prompts::ToastError(ErrCode::PLAYER_LIKE_ONCE_A_DAY);
    return;
  }
  Callback<void()> done{myShown.CurrentOwner(), [this] { SetLiked(true); }};
  // The lambda borrows `done` by reference, which is valid only until this method returns. To run
  // it later, it would need a copy.
  myRequest.Run([&] { OperPlayerLike::DoOperation(myPlayerInfo->Id, done); });
}

void PlayerInfoPanel::OnUnLikeBtnClick() {
  Callback<void()> done{myShown.CurrentOwner(), [this] { SetLiked(false); }};
  // "Take back your like?"
  Prompts::Ask([id = myPlayerInfo->Id, done] { OperPlayerUnLike::DoOperation(id, done); }, "确定取消点赞？");
}

void PlayerInfoPanel::OnShieldeBtnClick() {
  // The card is brought up to date first and closed after that, since closing comes from within
  // its own callback.
  Callback<void()> done{myShown.CurrentOwner(), [this] {
                          SetBlocked(true);
                          Prompts::CloseWindowOf(*this);
                        }};
  // "Block this player?"
  Prompts::Ask([id = myPlayerInfo->Id, done] { OperPlayerShield::DoOperation(id, done); }, "确定拉黑？");
}

// Unblocks the player, so that he can write again. To shield somebody is to block him.
void PlayerInfoPanel::OnUnShieldBtnClick() {
  OperPlayerUnShield::DoOperation(myPlayerInfo->Id, {myShown.CurrentOwner(), [this] { SetBlocked(false); }});
}

// What the card knows of the other player's doings may be old, so the server is asked first.
void PlayerInfoPanel::OnChallengeClick() {
  // Keeps its own `info` and doesn't touch the card, so the challenge goes to the player who was
  // asked about. Somebody missing from the reply is refused first, as his status is null, then one
  // who is offline, then one in a match.
  auto known = [info = myPlayerInfo](const PlayerInfoGetStatusResponse& rep) {
    auto status = rep.StatusDict.Get(info->Id);
    if (!status) return ShowError(ErrCode::PLAYER_NOT_EXIST);
    if (!status->Online) return ShowError(ErrCode::PLAYER_SOLO_CHALLENGE_OFFLINE);
    if (status->InGame()) return ShowError(ErrCode::PLAYER_SOLO_CHALLENGE_IN_GAME);
    WindowManager::Open<SoloChallengePanel>()->SetTargetPlayer(*info);
  };
  OperPlayerGetStatus::DoOperation({myPlayerInfo->Id}, {WindowOpening::UntilClosed(*this), known});
}

void PlayerInfoPanel::OnGuildInviteClick() {
  // The toast has no owner, so it appears even if the card has been closed before the reply comes.
  auto invite = [id = myPlayerInfo->Id] {
    OperPlayerGuildInvite::DoOperation(id, [] { Prompts::Toast("guild_invite_sended"); });
  };
  Prompts::Ask(invite, "guild_invite_msg", PlayerText::CleanName(myPlayerInfo->Name));
}

void PlayerInfoPanel::GetDetailBtnClickHandler() {
  // Holds the brief info from the time of the tap, so that it matches the details in the reply.
  auto show = [info = myPlayerInfo](const PlayerDetailGetResponse& rep) {
    WindowManager::Open<StrangerDetailPanel>()->Init(*info, *rep.Info);
  };
  OperPlayerGetStangerDetail::DoOperation(myPlayerInfo->Id, {WindowOpening::UntilClosed(*this), show});
}

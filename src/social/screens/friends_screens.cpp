#include "social/screens/friends_screens.h"

#include "account/player_info_manager.h"
#include "guilds/records.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "protocol/player_text.h"
#include "social/private_chat.h"
#include "social/relation_requests.h"
#include "social/screens/chat_room.h"
#include "social/screens/gifts.h"
#include "social/screens/player_card.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_opening.h"

using enum FriendState;

// ---- unread lines

// The red point that shows while the player has unread lines in any conversation. Its subclasses count those of one
// player, or of one list.
class UnreadRedpoint : public RedPoint {
 public:
  void Refresh();
  void Enabled() override;
  COMPONENT(UnreadRedpoint, RedPoint, Optional, myCount)

 private:
  virtual int32_t Count(const ChatPrivateManager& chat) const { return chat.HasUnread(); }
  Weak<Label> myCount;
};

void UnreadRedpoint::Enabled() {
  auto chat = ChatPrivateManager::Instance();
  if (!chat) return;
  auto changed = [this](auto&&...) { Refresh(); };
  // This runs whenever the red point is shown. Add replaces the listeners of the last time.
  chat->OnInit.Add(this, changed);
  chat->OnRecieve.Add(this, changed);
  chat->OnRead.Add(this, changed);
  Refresh();
}

void UnreadRedpoint::Refresh() {
  int32_t count = Count(*ChatPrivateManager::Instance());
  Parts::SetText(myCount, ToText(count));
  Show(count > 0);
}

class FriendRedpoint : public UnreadRedpoint {
 public:
  void Fill(int32_t playerId) {
    myPlayerId = playerId;
    Refresh();
  }
  COMPONENT(FriendRedpoint, UnreadRedpoint)

 private:
  int32_t Count(const ChatPrivateManager& chat) const override;
  int32_t myPlayerId = 0;
};

// Lines of the player whose conversation is open don't count: they are being read.
int32_t FriendRedpoint::Count(const ChatPrivateManager& chat) const {
  // The open conversation is that of the window on top or, if it has none, with the player who is selected in the list.
  Ref<PlayerBriefInfo> partner;
  auto* top = WindowManager::Instance()->GetTopPage();
  if (auto talk = top ? top->node->GetBelow<PrivateChatContent>() : nullptr)
    partner = talk->myPlayerInfo;
  else if (auto list = node->GetAbove<FriendsPageControl>())
    partner = list->SelectedPlayer();

  bool isBeingRead = partner && partner->Id == myPlayerId;
  return isBeingRead ? 0 : chat.GetUnreadCount(myPlayerId);
}

class FriendToggleRedPoint : public UnreadRedpoint {
 public:
  void Enabled() override;
  COMPONENT(FriendToggleRedPoint, UnreadRedpoint, myState, myGuild)

 private:
  int32_t Count(const ChatPrivateManager& chat) const override;
  FriendState myState{};
  bool myGuild = false;
};

// The players in the list may change, too: all lists are loaded anew after a lost link.
void FriendToggleRedPoint::Enabled() {
  UnreadRedpoint::Enabled();
  FriendsManager::Instance()->OnFriendUpdate.Add(this, [this](FriendState) { Refresh(); });
}

int32_t FriendToggleRedPoint::Count(const ChatPrivateManager& chat) const {
  if (myGuild) return chat.HasGuildUnread();
  if (myState == Follower) return chat.HasFollowerUnread();
  return myState == Fans ? chat.HasFansUnread() : chat.HasBothFollowerUnread();
}

// ---- rows and pages

void FriendsUnit::Created() {
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, &FriendsUnit::Click);
  if (myChatBtn) myChatBtn->OnClick.Add(this, &FriendsUnit::OpenChat);
  if (myFollowBtn) {
    myFollowBtn->OnClick.Add(this, [this] {
      Follow({myShown.CurrentOwner(), [this] {
                Parts::Show(myFollowBtn, false);
                SecondTapCover::Start();  // The button is hidden now, and a second tap would press the row below it.
                // The mark is for those who follow each other: a member of the guild may not follow the player.
                Parts::Show(myRelationObj, FriendsManager::Instance()->IsBothFollow(myPlayerInfo->Id));
              }});
    });
  }
}

void FriendsUnit::Fill(const Ref<PlayerBriefInfo>& info, bool isFans) {
  Show(info, isFans);
  if (myRedPoint) myRedPoint->Fill(info->Id);
  Parts::Show(myRelationObj, FriendsManager::Instance()->IsBothFollow(info->Id));
}

void FriendsUnit::MarkIfAmong(const List<int32_t>& blockedIds) {
  bool isBlocked = blockedIds.contains(myPlayerInfo->Id);
  Parts::Show(myBlockedObj, isBlocked);
  // Who is blocked must be unblocked before the player can follow him.
  bool isFollowed = FriendsManager::Instance()->IsFollower(myPlayerInfo->Id);
  Parts::Show(myFollowBtn, !isFollowed && !isBlocked && !IsMe());
}

void FriendsUnit::Click() {
  if (IsMe()) return;
  if (mySelectedObj) node->GetAbove<FriendsPageControl>()->SetSelectedPlayer(myPlayerInfo);
  if (myShowDetailWhenClick) PlayerInfoPanel::Open(myPlayerInfo);
  if (myShowChatWhenClick) OpenChat();
}

void FriendsUnit::OpenChat() { WindowManager::Open<PrivateChatContent>(WindowName::CHAT_PANEL)->Init(myPlayerInfo); }

class FriendsList : public Component {
 public:
  void Enabled() override;
  void ShowUnits(const PlayerInfos& list, bool isFans);
  // Fills the rows again, which stay in their order. Those whose player isn't in `newer` keep what they know of him.
  void Refill(const PlayerInfos& newer, bool isFans);
  void RefreshText(int32_t page, int32_t maxPage) { myPageText->text = Format("{0}/{1}", page, maxPage); }
  COMPONENT(FriendsList, Component, myFriendUnitPrefab, myEmptyIcon, myPageText)

 private:
  void LoadBlocked();
  void MarkBlocked();
  Weak<FriendsUnit> myFriendUnitPrefab;
  Weak<Node> myEmptyIcon;
  Weak<Label> myPageText;
  List<int32_t> myBlockedIds = Empty;  // players whom this one has blocked
};

void FriendsList::Enabled() {
  // The player can block somebody in a window above the list, so this asks again when one closes. But a message may say
  // that LoadBlocked has failed. If it asked again after that, the next failure would bring the next message. Add
  // replaces the listener from the last time that the list was shown.
  WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node& window) {
    if (IsActive() && !window.Get<MessageDialog>()) LoadBlocked();
  });
  LoadBlocked();
}

void FriendsList::LoadBlocked() {
  OperPlayerGetBlockList::DoOperation({this, [this](const List<int32_t>& blockedIds) {
                                         myBlockedIds = blockedIds;
                                         MarkBlocked();
                                       }});
}

void FriendsList::MarkBlocked() {
  for (auto* row : node->GetAll<FriendsUnit>()) row->MarkIfAmong(myBlockedIds);
}

void FriendsList::ShowUnits(const PlayerInfos& list, bool isFans) {
  myEmptyIcon->SetActive(list.empty());
  UIUtils::FillList(*myFriendUnitPrefab, list, [&](FriendsUnit& row, auto& info) { row.Fill(info, isFans); });
  MarkBlocked();
}

void FriendsList::Refill(const PlayerInfos& newer, bool isFans) {
  for (auto* row : node->GetAll<FriendsUnit>()) {
    if (!row->myPlayerInfo) continue;
    auto found = std::ranges::find(newer, row->myPlayerInfo->Id, [](auto& info) { return info->Id; });
    row->Fill(found == newer.end() ? row->myPlayerInfo : *found, isFans);
  }
  MarkBlocked();
}

void FriendsPageControl::Created() {
  myPageDict = {{Follower, std::make_shared<FollowerPage>()},
                {Fans, std::make_shared<FansPage>()},
                {Both, std::make_shared<BothFollowerPage>()},
                {Stranger, std::make_shared<StrangerPage>()},
                {GuildMember, std::make_shared<GuildPage>()}};
  for (auto& [state, page] : myPageDict) page->SetPageCount(myPageCount);
  myPrevBtn->OnClick.Add(this, [this] {
    myPageDict.at(myState)->PrevPage();
    ShowFriends(myState);
  });
  myNextBtn->OnClick.Add(this, [this] {
    myPageDict.at(myState)->NextPage();
    ShowFriends(myState);
  });
  FriendsManager::Instance()->OnFriendUpdate.Add(this, &FriendsPageControl::Changed);
  FriendsManager::Instance()->OnGuildPrivateMsg.Add(this, [this] { Changed(GuildMember); });
  MyEventManager::OnGuildUpdate.Add(this, [this](auto&) { Changed(GuildMember); });
}

// The list may have changed while another window covered it.
void FriendsPageControl::Enabled() {
  // A window that is only just opening chooses its list first.
  After(0, [this] {
    if (myWasShown) ShowFriends(myState, /*keepsSelected=*/true);
  });
  Run(RefreshStatuses());
}

// The server reports what followed players do, but not what others do. So the open page looks every few seconds whether
// what it knows of them is old, and then asks for it again. The order of the rows stays, as the player may be about to
// tap one.
Routine FriendsPageControl::RefreshStatuses() {
  constexpr float kBetweenLooks = 5;  // seconds
  auto refillRows = [this](const PlayerInfos& infos) {
    myFriendsList->Refill(infos, myState == Fans);
    RenameSelected(infos);
  };
  while (true) {
    co_await Seconds(kBetweenLooks);
    if (myState != Fans && myState != Stranger && myState != GuildMember) continue;
    List<int32_t> shown = Empty;
    for (auto* row : myFriendsList->node->GetAll<FriendsUnit>())
      if (row->myPlayerInfo) shown.push_back(row->myPlayerInfo->Id);
    FriendsUtils::GetCardsWithStatus(shown, {myShown.CurrentOwner(), refillRows});
  }
}

void FriendsPageControl::Changed(FriendState state) {
  if (!IsActive()) return;
  if (state == myState) return ShowFriends(myState, /*keepsSelected=*/true);
  if (state == Both) myFriendsList->Refill({}, myState == Fans);  // Each list marks those who follow each other.
}

// `keepsSelected`: the list has changed by itself, so the selected player stays selected even if he stands on another
// page now. The player may be writing to him.
void FriendsPageControl::ShowFriends(FriendState state, bool keepsSelected) {
  if (!keepsSelected) {
    mySearch.DropCallbacks();  // The player wants to see something else by now.
    myAsksForOther = true;
  }
  myState = state;
  myWasShown = true;
  auto& page = *myPageDict.at(state);
  auto show = [=, this](const PlayerInfos& infos) {
    myFriendsList->ShowUnits(infos, myState == Fans);
    auto isSelected = [&](auto& info) { return mySelectPlayer && info->Id == mySelectPlayer->Id; };
    // After the player has turned to another list or page, his selection lasts only if it is there.
    bool isLost = myAsksForOther && std::ranges::none_of(infos, isSelected);
    myAsksForOther = false;
    SetSelectedPlayer(isLost ? nullptr : mySelectPlayer);
    RenameSelected(infos);
  };
  page.mySortType = mySortType;
  // A page that was asked for before is dropped.
  page.GetCurrentPage({myShown.NewOwner(), show});
  myFriendsList->RefreshText(page.CurrentPage(), page.TotalPage());
}

// The open conversation shows the name of the selected player. It is filled anew only if he has taken another one, as
// that leads the reader back to its end.
void FriendsPageControl::RenameSelected(const PlayerInfos& newer) {
  auto isRenamed = [this](auto& info) {
    return mySelectPlayer && info->Id == mySelectPlayer->Id && info->Name != mySelectPlayer->Name;
  };
  auto renamed = std::ranges::find_if(newer, isRenamed);
  if (renamed != newer.end()) SetSelectedPlayer(*renamed);
}

void FriendsPageControl::SetSelectedPlayer(const Ref<PlayerBriefInfo>& info) {
  for (auto* row : myFriendsList->node->GetAll<FriendsUnit>())
    Parts::Show(row->mySelectedObj, info && row->myPlayerInfo && row->myPlayerInfo->Id == info->Id);
  if (info == mySelectPlayer) return;
  mySelectPlayer = info;
  OnSelectedUnitChanged();
}

void FriendsPageControl::ShowSearchPlayers(const Text& searchKey) {
  auto show = [this](const PlayerInfoGetResponse& rep) {
    PlayerInfoManager::Keep(rep.BriefInfos);  // so that the page needn't ask for them again
    FriendsManager::Instance()->StrangerList = rep.BriefInfos;
    ShowFriends(Stranger);  // the list of what was found, whoever that is
  };
  // The server looks in the list that is shown. If that is what an earlier search has found, it looks in all lists.
  // The answer to an earlier search is dropped.
  OperPlayerFriendSearch::DoOperation(searchKey, myState, {mySearch.NewOwner(), show});
}

// ---- the windows

void FriendsPanel::Created() {
  myToggleDispatcher->myToggleChangedEvent.Add(this, [this](Node*) { Show(); });
  myBothFollowToggle->OnValueChanged.Add(this, [this](bool) { Show(); });
  if (myDropDown) myDropDown->OnValueChanged.Add(this, [this](int) { Show(); });
  mySearchField->OnEndEdit.Add(this, [this](const Text& typed) {
    if (!IsActive()) return;  // The player has closed the page while typing.
    Text key = PlayerText::Trim(typed);
    if (key.empty())
      Show();
    else
      myFriendsPageUI->ShowSearchPlayers(key);
  });
  if (myGiveBtn) myGiveBtn->OnClick.Add(this, &FriendsPanel::Give);
  // Whoever is put out of his guild no longer sees its members, also when he is just looking at them.
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    Parts::Show(myGuildObj, bool(guild));
    if (!guild && myToggleDispatcher->CurrentSelect() == myGuildObj->node) Select(*myFollowersObj->node);
  });
}

void FriendsPanel::OnOpen() {
  FriendsManager::Instance()->SortFriends();
  auto guild = MeManager::MainGuild();
  Parts::Show(myGuildObj, guild && guild->Id > 0);
  myFollowersObj->interactable = myFansObj->interactable = true;  // ShowOnlyGuild may have locked them.
  Select(*myFollowersObj->node);
}

void FriendsPanel::OnClose() { myFriendsPageUI->OnClose(); }

void FriendsPanel::ShowOnlyGuild() {
  Select(*myGuildObj->node);
  myFollowersObj->interactable = myFansObj->interactable = false;
}

void FriendsPanel::Select(Node& tab) {
  if (myToggleDispatcher->CurrentSelect() == &tab)
    Show();
  else
    myToggleDispatcher->SetCurrentSelect(&tab);  // which calls Show
}

// Shows the whole list of the chosen tab. What an earlier search has found is gone, and so is its text.
void FriendsPanel::Show() {
  mySearchField->SetText("");
  auto* tab = myToggleDispatcher->CurrentSelect();
  bool showsFollowed = tab == myFollowersObj->node;  // those whom the player follows
  Parts::Show(myBothFollowToggle, showsFollowed);
  if (myDropDown) {
    // The options stand in the order of FriendsSortType. Only followed players can be put in order by their rank.
    List<Text> orders{LanguageManager::GetText("sort_by_FollowTime")};
    if (showsFollowed) orders.push_back(LanguageManager::GetText("sort_by_Rank"));
    myDropDown->SetOptions(orders);
    myFriendsPageUI->mySortType = static_cast<FriendsSortType>(myDropDown->Value());
  }
  FriendState state = GuildMember;
  if (tab == myFansObj->node) state = Fans;
  if (showsFollowed) state = myBothFollowToggle->IsOn() ? Both : Follower;
  myFriendsPageUI->ShowFriends(state);
}

// The window was opened from the bag, to give away the entry `colIndex`.
void FriendsPanel::InitGive(int32_t colIndex, Callback<void()> onGiveSuccess) {
  myGiveCollectionIndex = colIndex;
  OnGiveSuccess = std::move(onGiveSuccess);
  myGiveBtn->interactable = true;
  mySelectGiveCount->Init(colIndex);
}

void FriendsPanel::Give() {
  auto& receiver = myFriendsPageUI->SelectedPlayer();
  if (!receiver) return Prompts::Tell("GiveFriendNoTarget");
  // By the time of the reply, the window may be open for another item. It then stays as it is.
  Callback<void(int32_t)> finish{WindowOpening::UntilClosed(*this), [this](int32_t errCode) {
                                   myGiveBtn->interactable = true;
                                   // After a lost link the server may have taken the gift. The bag shows what is left.
                                   if (errCode != 0 && !ErrUtils::IsOffline(errCode)) return;
                                   Prompts::CloseWindowOf(*this);
                                   SecondTapCover::Start();  // The bag has buttons in this place, too.
                                 }};
  auto answered = [finish, done = OnGiveSuccess](int32_t errCode) {
    finish(errCode);
    if (errCode != 0) return ShowError(errCode);
    Prompts::Tell("SendGiftPanel.gift_send_success");
    done();
  };
  myGiveBtn->interactable = false;  // A second tap would give as much again.
  OperPlayerGive::DoOperation(receiver->Id, {{myGiveCollectionIndex, mySelectGiveCount->SelectedCount()}},
                              {this, answered});
}

// The conversation with whoever is selected.
class PrivateChatPanel : public Component {
 public:
  void Started() override;
  COMPONENT(PrivateChatPanel, Component, myPageControl, myContent, myEmptyObj)

 private:
  Weak<FriendsPageControl> myPageControl;
  Weak<PrivateChatContent> myContent;
  Weak<Node> myEmptyObj;
};

void PrivateChatPanel::Started() {
  auto showPartner = [this] {
    auto& partner = myPageControl->SelectedPlayer();
    Parts::Show(myContent, bool(partner));
    Parts::Show(myEmptyObj, !partner);
    if (partner) myContent->Init(partner);
  };
  myPageControl->OnSelectedUnitChanged.Add(this, showPartner);
  showPartner();
}

// Finds any player, and opens his card.
class SearchFriendField : public Component {
 public:
  void Enabled() override;
  COMPONENT(SearchFriendField, Component, myInputField)

 private:
  Weak<InputField> myInputField;
};

void SearchFriendField::Enabled() {
  myInputField->SetText("");
  auto found = [](const PlayerInfoGetResponse& rep) {
    if (rep.BriefInfos.empty())
      Prompts::Tell("用户不存在");  // "There is no such player."
    else
      PlayerInfoPanel::Open(rep.BriefInfos[0]);  // A player whose whole name or id was typed comes first.
  };
  // It replaces the listener from the last time that the field was shown.
  myInputField->OnEndEdit.Add(this, [=, this](const Text& key) {
    bool hasLeft = !IsActive();  // The player has closed the page while typing.
    if (!key.empty() && !hasLeft) OperPlayerSearch::DoOperation(key, {WindowOpening::UntilClosed(*this), found});
  });
}

// The small lists of friends beside a team, from which they are invited.
class TeamFriendsBar : public Component {
 public:
  void Enabled() override;
  void Started() override;
  COMPONENT(TeamFriendsBar, Component, myPageUI, myTabGroup, myBothFollowTab, myFollowTab, myGuildTab)

 private:
  void Show(Node* tab);

  Weak<FriendsPageControl> myPageUI;
  Weak<ToggleGroupDispatcher> myTabGroup;
  Weak<Node> myBothFollowTab, myFollowTab, myGuildTab;
};

void TeamFriendsBar::Enabled() {
  myGuildTab->SetActive(bool(MeManager::MainGuild()));
  After(0, [this] {
    // By now Started has chosen the first tab. A chosen tab is hidden if it is the guild's, and the player has left his
    // guild since.
    auto* tab = myTabGroup->CurrentSelect();
    if (tab && !tab->IsActiveSelf()) return myTabGroup->SetCurrentSelect(myBothFollowTab.get());  // which calls Show
    Show(tab);
  });
}

void TeamFriendsBar::Started() {
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    bool hasChanged = myGuildTab->IsActiveSelf() != bool(guild);  // The player has joined a guild, or lost his own.
    if (hasChanged && IsActive()) Enabled();
  });
  myTabGroup->myToggleChangedEvent.Add(this, &TeamFriendsBar::Show);
  myTabGroup->SetCurrentSelect(myBothFollowTab.get());
}

void TeamFriendsBar::Show(Node* tab) {
  auto others = myFollowTab == tab ? Follower : Both;
  myPageUI->ShowFriends(myGuildTab == tab ? GuildMember : others);
}

class TeamFriendBarWrap : public Component {
 public:
  Weak<FriendsPageControl> myPageUI;
  void Created() override;
  COMPONENT(TeamFriendBarWrap, Component, myPrefab, myParent, Optional, myObj)

 private:
  Weak<Node> myPrefab, myParent, myObj;
};

void TeamFriendBarWrap::Created() {
  if (!myObj) myObj = UIUtils::Instantiate(*myPrefab, *myParent, /*resize=*/true);
  myPageUI = myObj->GetBelow<FriendsPageControl>(/*includeInactive=*/true);
}

// What the window of invitations shows while it is on the guild.
class TeamGuildInvitePanel : public Component {
 public:
  void Enabled() override { myPageUI->ShowGuild(); }
  COMPONENT(TeamGuildInvitePanel, Component, myPageUI)

 private:
  Weak<FriendsPageControl> myPageUI;
};

REGISTER_COMPONENT(FriendsUnit)
REGISTER_COMPONENT(FriendsPageControl)
REGISTER_COMPONENT(FriendsPanel)
REGISTER_COMPONENT(UnreadRedpoint)
REGISTER_COMPONENT(FriendRedpoint)
REGISTER_COMPONENT(FriendToggleRedPoint)
REGISTER_COMPONENT(FriendsList)
REGISTER_COMPONENT(PrivateChatPanel)
REGISTER_COMPONENT(SearchFriendField)
REGISTER_COMPONENT(TeamFriendsBar)
REGISTER_COMPONENT(TeamFriendBarWrap)
REGISTER_COMPONENT(TeamGuildInvitePanel)

#include "guilds/screens/guild_screens.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "guilds/guild_caches.h"
#include "guilds/screens/challenges.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "protocol/player_text.h"
#include "social/friends_manager.h"
#include "social/screens/chat_views.h"
#include "social/screens/player_card.h"
#include "startup/ab_util.h"
#include "ui/controls/choice_fields.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/delay_confirm_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_opening.h"

// ---- cards and rows

void GuildIconItem::Created() {
  if (myBtn) myBtn->OnClick.Add(this, [this] { OnSelect(IconName); });
}

void GuildIconItem::Init(const Text& icon) {
  auto icons = ResourceManager::GetSpriteNamesFromAtlas(kAtlas);
  IconName = icon.empty() ? icons[0] : icon;
  // A guild's record may name an icon that this client doesn't have. The first one is shown then, but the name stays:
  // the form of the guild's settings saves it.
  bool isKnown = icons.contains(ABUtil::LowerPath(IconName));
  myImage->sprite = ResourceManager::LoadSprite(isKnown ? IconName : icons[0]);
}

void GuildInfoUI::Created() {
  if (myDetailBtn) myDetailBtn->OnClick.Add(this, &GuildInfoUI::OpenDetail);
}

void GuildInfoUI::Init(const Ref<Guild>& guild) {
  myGuild = guild;
  myIcon->Init(guild->Icon);
  myName->text = PlayerText::CleanName(guild->Name);
  myId->text = LanguageManager::GetText("social_id", guild->Id);
  bool isDissolved = guild->MemberCount < 1;
  myLimitType->text =
      isDissolved ? LanguageManager::GetText("战队已解散") : LanguageManager::GetEnumName(guild->JoinLimitType);
  myMemberCount->text = ToText(guild->MemberCount);
  Parts::SetText(myNotice, guild->Notice.empty() ? LanguageManager::GetText("guild_no_notice")
                                                 : PlayerText::CleanUp(guild->Notice, PlayerText::kMaxNoticeLength));
}

void GuildInfoUI::OpenDetail() {
  // In lists guilds come without their members. These are fetched before the page opens. It doesn't open any more if
  // the player has closed the list meanwhile.
  if (myGuild->Members.Count() == myGuild->MemberCount) return GuildPanel::Open(myGuild);
  OperPlayerGetGuild::DoOperation(myGuild->Id,
                                  {WindowOpening::UntilClosed(*this), [](auto& whole) { GuildPanel::Open(whole); }});
}

void GuildInfoItem::Created() {
  GuildInfoUI::Created();
  auto answerInvitation = [this](bool enter) {
    myRequest.Run([=, this] { OperPlayerGuildInviteResponse::DoOperation(myGuild->Id, enter); });
    SecondTapCover::Start();  // The next guild moves up to this place.
  };
  if (myAgreeBtn) myAgreeBtn->OnClick.Add(this, [=] { answerInvitation(/*enter=*/true); });
  if (myRefuseBtn) myRefuseBtn->OnClick.Add(this, [=] { answerInvitation(/*enter=*/false); });
}

void GuildInfoItem::Init(const Ref<Guild>& guild) {
  GuildInfoUI::Init(guild);
  myMemberCount->text = Format("{0}/{1}", guild->MemberCount, Guild::kMaxMembers);
  bool isDissolved = guild->MemberCount < 1;
  if (isDissolved || guild->JoinLimitType == GuildJoinLimitType::Closed)
    myLimitType->color = myCloseColor;
  else if (guild->JoinLimitType == GuildJoinLimitType::Open)
    myLimitType->color = myOpenColor;
  else
    myLimitType->color = myInviteColor;
}

void GuildInfoItem::FillList(const Guilds& guilds) {
  UIUtils::FillList(*this, guilds, [](GuildInfoItem& row, auto& guild) { row.Init(guild); });
}

void MyGuildInfoPanel::Created() {
  MyEventManager::OnGuildUpdate.Add(this, [this](auto&) {
    if (IsActive()) Enabled();
  });
}

void MyGuildInfoPanel::Enabled() {
  if (myShowsOwn) Show(MeManager::MainGuild());
}

void MyGuildInfoPanel::Show(const Ref<Guild>& guild) {
  myEmptyObj->SetActive(!guild);
  Parts::Show(myInfoUI, bool(guild));
  if (guild) myInfoUI->Init(guild);
}

// A member, or one who wants to be.
class GuildMemberItem : public PlayerRow {
 public:
  void Init(const Ref<PlayerBriefInfo>& info, GuildMemberType memberType, PopMenu* menu);
  void Created() override;
  COMPONENT(GuildMemberItem, PlayerRow, Optional, myCaptainIcon, myViceCaptainIcon, myPassBtn, myRefuseBtn)

 private:
  void Click();
  static void Transfer(const PlayerBriefInfo& member);

  Weak<Node> myCaptainIcon, myViceCaptainIcon;
  Weak<Button> myPassBtn, myRefuseBtn;
  Weak<PopMenu> myPopMenu;
};

void GuildMemberItem::Created() {
  node->Get<Button>()->OnClick.Add(this, &GuildMemberItem::Click);
  auto bind = [this](const Weak<Button>& button, void (*request)(int32_t applicantId, Callback<void()>)) {
    if (!button) return;
    button->OnClick.Add(this, [=, this] {
      // myRequest sends nothing more until the reply has come.
      myRequest.Run([=, this] { request(myPlayerInfo->Id, /*callback=*/{}); });
      SecondTapCover::Start();  // The next applicant moves up to this place.
    });
  };
  bind(myPassBtn, OperPlayerAllowEnterGuild::DoOperation);
  bind(myRefuseBtn, OperPlayerRefuseEnterGuild::DoOperation);
}

void GuildMemberItem::Init(const Ref<PlayerBriefInfo>& info, GuildMemberType memberType, PopMenu* menu) {
  // The row gets another player. The menu closes if it is open for the last one: its Cookie is a player's id.
  if (myPopMenu && myPopMenu->Cookie == myPlayerInfo->Id && info->Id != myPlayerInfo->Id) myPopMenu->Hide();
  myPopMenu = menu;
  Show(info);
  Parts::SetText(myLevel, LanguageManager::GetText("lock_lv", info->Level));
  Parts::Show(myCaptainIcon, memberType == GuildMemberType::Captain);
  Parts::Show(myViceCaptainIcon, memberType == GuildMemberType::ViceCaptain);
}

// Opens a menu with what the player can do to this member. By his own role in the guild that is more or less.
void GuildMemberItem::Click() {
  if (IsMe()) return;
  if (!myPopMenu) return PlayerInfoPanel::Open(myPlayerInfo);
  auto& menu = *myPopMenu;
  auto offer = [&](const std::string& key, Callback<void()> action) {
    menu.AddMenu(LanguageManager::GetText("GuildPanel." + key + "_menu"), action);
  };
  auto offerAndAsk = [&](const std::string& key, Callback<void()> request) {
    offer(key, [=, name = myName->text] { Prompts::Ask(request, "GuildPanel." + key, name); });
  };

  menu.Clear();
  offer("player_info", [info = myPlayerInfo] { PlayerInfoPanel::Open(info); });
  int32_t me = Me().Id, id = myPlayerInfo->Id;
  // The page may show another guild. Its members can't be led from here.
  if (auto own = MeManager::MainGuild(); own && own->IsMember(id)) {
    bool isOrdinary = !own->IsLeader(id);  // neither captain nor vice captain
    if (own->IsCaptain(me)) {
      if (isOrdinary)
        offerAndAsk("set_vice_captain", [=] { OperPlayerSetGuildViceCaptain::DoOperation(id, /*set=*/true); });
      else
        offerAndAsk("remove_vice_captain", [=] { OperPlayerSetGuildViceCaptain::DoOperation(id, /*set=*/false); });
      offer("transfer_captain", [info = myPlayerInfo] { Transfer(*info); });
    }
    if (own->IsCaptain(me) || (own->IsViceCaptain(me) && isOrdinary))
      offerAndAsk("kickout_member", [=] { OperPlayerKickoutGuild::DoOperation(id); });
  }
  menu.Cookie = id;  // Init closes the menu by it when this row gets another player.
  menu.Show();
}

void GuildMemberItem::Transfer(const PlayerBriefInfo& member) {
  constexpr int64_t kThreeDays = 3 * 86'400'000;  // ms
  constexpr float kTimeToThink = 5;               // seconds before the player can confirm
  if (PlayerStateText::AbsentFor(member) >= kThreeDays)
    return Prompts::Tell("该玩家已经很久没上线了，无法将队长移交给他");
  auto dialog = WindowManager::Open<DelayConfirmDialog>(WindowName::GUILD_CAPTAIN_TRANSFER_PANEL);
  dialog->Init(
      PlayerText::CleanName(member.Name), [id = member.Id] { OperPlayerTransferGuildCaptain::DoOperation(id); },
      kTimeToThink);
  dialog->node->GetBelow<PlayerIcon>()->Fill(member.Id, member.Icon);
}

// ---- the window

// The player may have come here from the page of a guild, through other windows that cover it. That page stays open,
// and he comes back to it.
void GuildPanel::Open(const Ref<Guild>& guild) {
  auto& windows = *WindowManager::Instance();
  auto* open = windows.FindOpen(DescribedName);
  if (open && open != windows.GetTopPage()) windows.LeaveOpen(DescribedName);
  WindowManager::Open<GuildPanel>()->Init(guild, /*isOpening=*/true);
}

void GuildPanel::Enter(const Ref<Guild>& guild) {
  using W = WindowName;
  for (auto window : {W::CREATE_GUILD_PANEL, W::SEARCH_GUILD_PANEL, W::GUILD_INIT_PANEL})
    WindowManager::Instance()->Close(window);
  WindowManager::Instance()->Close("GuildInvitePanel");
  Open(guild);
}

void GuildPanel::Created() {
  myToggleGroup->myToggleChangedEvent.Add(this, &GuildPanel::OnToggle);
  MyEventManager::OnGuildUpdate.Add(this, &GuildPanel::OnGuildUpdate);
  myLastLineTime = TimeManager::GetTime();  // The page opens with the hall, where older lines are read.
  ChatManager::Instance()->OnMessageUpdate.Add(this, &GuildPanel::MarkHallIfNew);
  myJoinBtn->OnClick.Add(this, [this] {
    // If the guild's leader has to let the player in first, the reply has no guild.
    auto done = [this, asked = myGuild](auto& guild) {
      if (guild) return Enter(guild);
      asked->Applicants.Add(Me().Id);
      if (asked == myGuild) Parts::Show(myAppliedMark, true);
      Prompts::Toast("guild_applied");
    };
    // myJoinBtn can't be pressed before the reply.
    myRequest.Run([&] { OperPlayerEnterGuild::DoOperation(myGuild->Id, {this, done}); }, myJoinBtn);
  });
  myExitBtn->OnClick.Add(this, [this] {
    Prompts::Ask([done = Prompts::WindowCloser(*this)] { OperPlayerExitGuild::DoOperation(done); },
                 "您确定要退出当前战队吗？");
  });
  myEditBtn->OnClick.Add(this, [] { WindowManager::Open<CreateGuildPanel>()->Modifier(); });
  myChallengeBtn->OnClick.Add(this, [this] {
    // The captain answers a challenge. Every guild has one, unless its record is broken.
    if (myGuild->CaptainId() != 0) WindowManager::Open<GuildChallengePanel>()->SetTargetGuild(*myGuild);
  });
}

// Somebody has written in a channel of the chat. Who reads another tab must not miss what is said in the hall, such as
// a call to the guild's match.
void GuildPanel::MarkHallIfNew(uint32_t channel, const ChatLines& lines) {
  if (channel != myChatSender->myChannel) return;
  bool isNew = lines.back()->Time > myLastLineTime;  // After a lost link the last lines come once more.
  if (!isNew) return;
  myLastLineTime = lines.back()->Time;
  bool readsHall = myToggleGroup->CurrentSelect() == myLobby;
  if (!readsHall) myLobby->Child("RedObj")->SetActive(true);
}

// The page comes back from below another window, so its guild may have changed. When it is opened, Open gives it a
// guild in the same frame.
void GuildPanel::Enabled() {
  After(0, [this] { Init(myGuild, /*isOpening=*/false); });
}

// `guild` is the player's own, or null when he has none. The page follows if it shows that guild; the page of another
// guild stays as it is. A player who has just been let in sees the page as a member. For one who has lost his guild the
// page closes, whatever guild it shows. Who had none before is only told so anew, as after each login.
void GuildPanel::OnGuildUpdate(const Ref<Guild>& guild) {
  if (!myGuild) return;
  bool wasMember = myGuild->IsMember(Me().Id);
  bool concernsPage = guild ? guild->Id == myGuild->Id : myReaderHasGuild;
  if (!concernsPage) return;
  myGuild = guild;
  if (!IsActive()) return;  // Enabled shows it when the page comes back.
  if (guild && !wasMember)
    Enter(guild);
  else
    Init(guild, /*isOpening=*/false);
}

void GuildPanel::Init(const Ref<Guild>& guild, bool isOpening) {
  myGuild = guild;
  // The player has left his guild, or was put out of it.
  if (!guild || guild->Id == 0) return Prompts::CloseWindowOf(*this);
  myGuildInfo->Init(guild);

  int32_t me = Me().Id;
  auto own = MeManager::MainGuild();
  myReaderHasGuild = bool(own);
  bool isDissolved = guild->MemberCount < 1;
  bool isMember = guild->IsMember(me);
  bool isLeader = guild->IsLeader(me);
  Parts::Show(myJoinBtn, !isMember && !own && !isDissolved && guild->JoinLimitType != GuildJoinLimitType::Closed);
  Parts::Show(myAppliedMark, guild->Applicants.contains(me));
  Parts::Show(myChallengeBtn, !isMember && own && own->IsLeader(me) && !isDissolved);
  Parts::Show(myExitBtn, isMember);
  Parts::Show(mySearchBtn, isMember);
  Parts::Show(myEditBtn, isLeader);
  if (isOpening) {
    for (auto& grid : {myMemberGrid, myApplicantGrid})
      grid->MyScrollRect()->SetNormalizedPosition({0, 1});  // the top of the list
  }

  // These two are tabs. The third one, myMemberList, is there for everybody.
  Parts::Show(myLobby, isMember);
  Parts::Show(myApplicantList, isLeader);
  Node* current = myToggleGroup->CurrentSelect();
  bool isCurrentGone = !current || !current->IsActiveSelf();  // as when the player leads the guild no longer
  Node* tab = current;
  if (!isMember)
    tab = myMemberList.get();
  else if (isOpening || isCurrentGone)
    tab = myLobby.get();
  if (tab == current)
    OnToggle(tab);  // The tab stays, and is filled anew.
  else
    myToggleGroup->SetCurrentSelect(tab);  // which calls OnToggle
}

// Shows a tab of the page: the members, those who want to be members, or the lobby with the guild's chat.
void GuildPanel::OnToggle(Node* tab) {
  StopRoutines();    // FollowStatuses asks about the players of one tab.
  myTab.NewOwner();  // A reply that was meant for the last tab is dropped.
  if (myMemberList == tab) return Load(myGuild->MemberIds(), *myMemberGrid, *myMemberItemPrefab);
  if (myApplicantList == tab) {
    myNoApplicants->SetActive(myGuild->Applicants.empty());
    return Load({myGuild->Applicants.begin(), myGuild->Applicants.end()}, *myApplicantGrid, *myApplicantItemPrefab);
  }
  myLobby->Child("RedObj")->SetActive(false);
  myChatSender->myChannel = ChatChannelManager::GetGuildChannel(myGuild->Id);
  myChat->ShowChannel(myChatSender->myChannel);
  auto countOnline = [this](const GuildMemberInfoManager::Statuses& statuses) {
    myOnlineCount->text = ToText(std::ranges::count_if(statuses, [](auto& status) { return status->Online; }));
  };
  Run(FollowStatuses(myGuild->MemberIds(), {this, countOnline}));
}

// Fetches the players with these ids, and lists them in the grid. While the tab is open, the rows tell what the players
// are doing.
void GuildPanel::Load(const List<int32_t>& ids, ScrollGrid& grid, Node& row) {
  auto show = [this, ids, &grid, &row] {
    if (!myGuild) return;  // The player has left it meanwhile.
    auto infos = GuildMemberInfoManager::Instance()->GetInfos(ids);
    FriendsUtils::SortGuildMembers(infos, *myGuild);
    // Members have a menu. A tap on an applicant shows who he is.
    auto* menu = myMemberGrid == &grid ? myPopMenu.get() : nullptr;
    // Add replaces the listener that has filled the grid until now.
    grid.OnFillItem.Add(this, [infos, menu, guild = myGuild](int index, Node& item) {
      item.Get<GuildMemberItem>()->Init(infos[index], guild->RoleOf(infos[index]->Id), menu);
    });
    grid.Init(row, infos.Count());
    // The order stays, as the player may be about to tap a row.
    auto refillRows = [&grid] {
      for (auto& [index, item] : grid.GetVisibleItems()) grid.OnFillItem(index, *item);
    };
    Run(FollowStatuses(ids, {myTab.CurrentOwner(), refillRows}));
  };
  // The order depends on what the players are doing. Their cards may be older than that.
  auto askForStatuses = [this, ids, show] {
    GuildMemberInfoManager::Instance()->GetMemberStatus(ids, {myTab.CurrentOwner(), show});
  };
  GuildMemberInfoManager::Instance()->GetMemberInfos(ids, {myTab.CurrentOwner(), askForStatuses});
}

// Asks what these players are doing, anew every 5 seconds.
Routine GuildPanel::FollowStatuses(List<int32_t> ids, OnStatuses show) {
  while (true) {
    GuildMemberInfoManager::Instance()->GetMemberStatus(ids, show);
    co_await Seconds(5);
  }
}

// ---- in the lobby

class PopMyGuildPanelBtn : public Component {
 public:
  void Created() override { node->Get<Button>()->OnClick.Add(this, &PopMyGuildPanelBtn::Click); }
  COMPONENT(PopMyGuildPanelBtn, Component)

 private:
  void Click();
};

void PopMyGuildPanelBtn::Click() {
  int32_t guildId = Me().GuildId;
  // This window recommends guilds to a player who has none.
  if (guildId < 1) return void(WindowManager::Instance()->Popup(WindowName::GUILD_INIT_PANEL));
  if (auto guild = MeManager::MainGuild()) return GuildPanel::Open(guild);
  // The player has a guild, but its record hasn't come yet.
  OperPlayerGetGuild::DoOperation(guildId,
                                  {WindowOpening::UntilClosed(*this), [](auto& guild) { GuildPanel::Open(guild); }});
}

class GuildInviteRedPoint : public RedPoint {
 public:
  COMPONENT(GuildInviteRedPoint, RedPoint)

 private:
  void HandlePlayerUpdate() override;
  virtual bool IsLit(const Player& player, const Guild* guild) const {
    return !guild && !player.GuildInviteList.empty();
  }
};

void GuildInviteRedPoint::HandlePlayerUpdate() {
  // With each update the listeners below take the place of those from the update before.
  auto refresh = [this](auto&&...) { Show(MeManager::MainPlayer() && IsLit(Me(), MeManager::MainGuild().get())); };
  MyEventManager::OnGuildInviteUpdate.Add(this, refresh);
  MyEventManager::OnGuildUpdate.Add(this, refresh);
  refresh();
}

class GuildApplicantRedPoint : public GuildInviteRedPoint {
 public:
  COMPONENT(GuildApplicantRedPoint, GuildInviteRedPoint)

 private:
  bool IsLit(const Player& player, const Guild* guild) const override {
    return guild && guild->IsLeader(player.Id) && !guild->Applicants.empty();
  }
};

REGISTER_COMPONENT(GuildIconItem)
REGISTER_COMPONENT(GuildInfoUI)
REGISTER_COMPONENT(GuildInfoItem)
REGISTER_COMPONENT(MyGuildInfoPanel)
REGISTER_COMPONENT(GuildPanel)
REGISTER_COMPONENT(GuildMemberItem)
REGISTER_COMPONENT(PopMyGuildPanelBtn)
REGISTER_COMPONENT(GuildInviteRedPoint)
REGISTER_COMPONENT(GuildApplicantRedPoint)

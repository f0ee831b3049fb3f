#pragma once
// The windows of a guild: its page, and the form that founds or changes it. And the smaller parts that show a guild,
// which other windows use as well.

#include "account/records.h"
#include "core/event.h"
#include "engine/ui/buttons.h"
#include "guilds/guild_requests.h"
#include "ui/controls/single_request.h"

class ChatList;
class ChatSenderUI;
class PopMenu;
class ScrollGrid;
class ToggleGroupDispatcher;
struct ChatMessageInfo;

// The icon of a guild.
class GuildIconItem : public Component {
 public:
  static inline const Text kAtlas = "TeamIcon";
  Text IconName;
  Callback<void(const Text& icon)> OnSelect;
  void Init(const Text& icon);  // A name that the atlas doesn't have shows its first icon.
  void Created() override;
  COMPONENT(GuildIconItem, Component, myImage, Optional, myBtn)

 private:
  Weak<Picture> myImage;
  Weak<Button> myBtn;
};

// A guild's card.
class GuildInfoUI : public Component {
 public:
  void Init(const Ref<Guild>& guild);
  void Created() override;
  COMPONENT(GuildInfoUI, Component, myIcon, myName, myId, myLimitType, myMemberCount, Optional, myNotice, myDetailBtn)

 protected:
  Weak<Label> myLimitType, myMemberCount;
  Ref<Guild> myGuild;

 private:
  void OpenDetail();
  Weak<GuildIconItem> myIcon;
  Weak<Label> myName, myId, myNotice;
  Weak<Button> myDetailBtn;
};

// A guild's row in a list.
class GuildInfoItem : public GuildInfoUI {
 public:
  void Init(const Ref<Guild>& guild);
  void FillList(const Guilds& guilds);  // makes a copy of this row for each guild, beside it
  void Created() override;
  COMPONENT(GuildInfoItem, GuildInfoUI, myOpenColor, myInviteColor, myCloseColor, Optional, myAgreeBtn, myRefuseBtn)

 private:
  Color myOpenColor, myInviteColor, myCloseColor;
  Weak<Button> myAgreeBtn, myRefuseBtn;  // only in the list of guilds that have invited the player
  SingleRequest myRequest;               // Until its reply has come, further taps send nothing.
};

// The card of the player's guild, or a mark that he has none.
class MyGuildInfoPanel : public Component {
 public:
  void Show(const Ref<Guild>& guild);
  void Created() override;
  void Enabled() override;
  COMPONENT(MyGuildInfoPanel, Component, myInfoUI, myEmptyObj, myShowsOwn)

 private:
  Weak<GuildInfoUI> myInfoUI;
  Weak<Node> myEmptyObj;
  bool myShowsOwn = true;  // False: it shows the guild that Show() is given.
};

// Any guild, with what the player may do there.
class GuildPanel : public Component {
 public:
  static void Open(const Ref<Guild>& guild);
  static void Enter(const Ref<Guild>& guild);  // the same, but first closes the windows by which the player found it
  void Init(const Ref<Guild>& guild, bool isOpening);  // `isOpening`: begins with a member's first tab
  void Created() override;
  void Enabled() override;
  COMPONENT(GuildPanel, Component, myGuildInfo, myOnlineCount, myToggleGroup, myLobby, myMemberList, myApplicantList,
            myEditBtn, mySearchBtn, myJoinBtn, myExitBtn, myChallengeBtn, myMemberItemPrefab, myMemberGrid,
            myApplicantItemPrefab, myApplicantGrid, myNoApplicants, myChat, myChatSender, myPopMenu, myAppliedMark)

 private:
  void OnGuildUpdate(const Ref<Guild>& guild);
  void MarkHallIfNew(uint32_t channel, const List<Ref<ChatMessageInfo>>& lines);
  void OnToggle(Node* tab);
  void Load(const List<int32_t>& ids, ScrollGrid& grid, Node& row);
  using OnStatuses = Callback<void(const List<Ref<PlayerBriefStatus>>&)>;
  Routine FollowStatuses(List<int32_t> ids, OnStatuses show);

  Weak<GuildInfoUI> myGuildInfo;
  Weak<Label> myOnlineCount;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Node> myLobby, myMemberList, myApplicantList, myMemberItemPrefab, myApplicantItemPrefab, myNoApplicants,
      myAppliedMark;
  Weak<Button> myEditBtn, mySearchBtn, myJoinBtn, myExitBtn, myChallengeBtn;
  Weak<ScrollGrid> myMemberGrid, myApplicantGrid;
  Weak<ChatList> myChat;
  Weak<ChatSenderUI> myChatSender;
  Weak<PopMenu> myPopMenu;
  Ref<Guild> myGuild;
  bool myReaderHasGuild = false;  // this one or another
  int64_t myLastLineTime = 0;     // of the newest line in the hall that this page has heard of
  CallbackOwner myTab;            // Its callbacks are dropped when another tab is chosen.
  SingleRequest myRequest;        // Until its reply has come, further taps send nothing.
};

class GuildModifierUI;

// Founds a guild, or changes the player's.
class CreateGuildPanel : public Component {
 public:
  void Modifier();
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(CreateGuildPanel, Component, myGuildModifierUI, myCreateBtn, mySaveBtn)

 private:
  void Create();
  void Save();
  Weak<GuildModifierUI> myGuildModifierUI;
  Weak<Button> myCreateBtn, mySaveBtn;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};

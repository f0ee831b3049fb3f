// How a player comes to a guild: he founds one, finds one, or is invited.

#include "account/ask_again.h"
#include "account/me.h"
#include "core/illegal_words.h"
#include "guilds/screens/guild_screens.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/text_utils.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

class GuildIconSelectPanel : public Component {
 public:
  Callback<void(const Text& icon)> OnSelectIcon;
  void Created() override;
  COMPONENT(GuildIconSelectPanel, Component, myItemPrefab)

 private:
  Weak<GuildIconItem> myItemPrefab;
};

void GuildIconSelectPanel::Created() {
  UIUtils::FillList(*myItemPrefab, ResourceManager::GetSpriteNamesFromAtlas(GuildIconItem::kAtlas),
                    [this](GuildIconItem& item, auto& name) {
                      item.Init(name);
                      item.OnSelect = [this](const Text& icon) {
                        OnSelectIcon(icon);
                        Prompts::CloseWindowOf(*this);
                      };
                    });
}

// The form of a guild's settings.
class GuildModifierUI : public Component {
 public:
  void Init(const Guild& guild);
  Ref<Guild> Values() const;
  void Created() override;
  COMPONENT(GuildModifierUI, Component, myGuildNameInput, myGuildName, myGuildIcon, myChangeIconBtn, myNotice,
            myNoticeLength, myOpenToggle, myCloseToggle, myInviteToggle, myAllowChallengeToggle,
            myAllowMemberInviteToggle)

 private:
  void Follow(const Guild& guild);
  void ShowSettings(const Guild& guild);
  void KeepSaved(const Guild& guild);
  void CountNotice(const Text& notice) { myNoticeLength->text = Format("{0}/45", TextUtils::Length(notice)); }

  Weak<InputField> myGuildNameInput, myNotice;
  Weak<Label> myGuildName, myNoticeLength;
  Weak<GuildIconItem> myGuildIcon;
  Weak<Button> myChangeIconBtn;
  Weak<Toggle> myOpenToggle, myCloseToggle, myInviteToggle, myAllowChallengeToggle, myAllowMemberInviteToggle;
  // The settings that the server has last sent. Where the form shows another value, the player has chosen it.
  Ref<Guild> mySavedSettings;
};

// Without line breaks, and no longer than a notice may be.
static Text CleanNotice(const Text& notice) { return PlayerText::CleanUp(notice, PlayerText::kMaxNoticeLength); }

// The name of a guild that exists is changed in a window of its own. This form only shows the new one.
void GuildModifierUI::Created() {
  myNotice->OnValueChanged.Add(this, &GuildModifierUI::CountNotice);
  myChangeIconBtn->OnClick.Add(this, [this] {
    WindowManager::Open<GuildIconSelectPanel>()->OnSelectIcon = {myGuildIcon.get(), &GuildIconItem::Init};
  });
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    if (!guild) return;
    myGuildName->text = PlayerText::CleanName(guild->Name);
    bool changesGuild = myGuildName->node->IsActiveSelf();  // and doesn't create one
    if (changesGuild) Follow(*guild);
  });
}

// Another leader has changed the guild while the player fills in this form. All settings are saved together. So those
// that the player hasn't touched follow, or he would take back what the other one has changed.
void GuildModifierUI::Follow(const Guild& guild) {
  auto form = Values();
  auto follow = [&](auto Guild::* setting) {
    bool isUntouched = (*form).*setting == (*mySavedSettings).*setting;
    if (isUntouched) (*form).*setting = guild.*setting;
  };
  follow(&Guild::Icon);
  follow(&Guild::Notice);
  follow(&Guild::JoinLimitType);
  follow(&Guild::AllowChallenge);
  follow(&Guild::AllowMemberInvite);
  ShowSettings(*form);
  KeepSaved(guild);
}

void GuildModifierUI::KeepSaved(const Guild& guild) {
  mySavedSettings = guild.CloneBrief();
  mySavedSettings->Notice = CleanNotice(guild.Notice);
}

void GuildModifierUI::Init(const Guild& guild) {
  // A guild that is yet to be created has no name, so one can be typed.
  myGuildNameInput->SetText(guild.Name);
  Parts::Show(myGuildNameInput, guild.Name.empty());
  myGuildName->text = PlayerText::CleanName(guild.Name);
  Parts::Show(myGuildName, !guild.Name.empty());
  myNotice->SetText("");  // ShowSettings would leave a typed text that only CleanNotice makes the same.
  ShowSettings(guild);
  KeepSaved(guild);
}

void GuildModifierUI::ShowSettings(const Guild& guild) {
  using enum GuildJoinLimitType;
  myGuildIcon->Init(guild.Icon);
  // The player may be typing. His text and the cursor in it stay, then.
  Text notice = CleanNotice(guild.Notice);
  if (notice != CleanNotice(myNotice->GetText())) myNotice->SetText(notice);
  CountNotice(myNotice->GetText());
  auto chosen = myOpenToggle;
  if (guild.JoinLimitType == Invite) chosen = myInviteToggle;
  if (guild.JoinLimitType == Closed) chosen = myCloseToggle;
  chosen->SetOn(true);
  myAllowChallengeToggle->SetOn(guild.AllowChallenge);
  myAllowMemberInviteToggle->SetOn(guild.AllowMemberInvite);
}

Ref<Guild> GuildModifierUI::Values() const {
  using enum GuildJoinLimitType;
  auto guild = New<Guild>();
  guild->Name = PlayerText::Trim(myGuildNameInput->GetText());
  guild->Icon = myGuildIcon->IconName;
  guild->Notice = CleanNotice(myNotice->GetText());
  if (myCloseToggle->IsOn())
    guild->JoinLimitType = Closed;
  else if (myInviteToggle->IsOn())
    guild->JoinLimitType = Invite;
  else
    guild->JoinLimitType = Open;
  guild->AllowChallenge = myAllowChallengeToggle->IsOn();
  guild->AllowMemberInvite = myAllowMemberInviteToggle->IsOn();
  return guild;
}

void CreateGuildPanel::Created() {
  myCreateBtn->OnClick.Add(this, &CreateGuildPanel::Create);
  mySaveBtn->OnClick.Add(this, &CreateGuildPanel::Save);
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    // It is created. Or the reply was lost, or another guild has taken him in while he filled in the form.
    if (guild && myCreateBtn->IsActive()) return GuildPanel::Enter(guild);
    if (guild || !mySaveBtn->IsActive()) return;
    // The player was removed from his guild while he changed its settings.
    WindowManager::Instance()->Close("ChangeGuildNamePanel");
    Prompts::CloseWindowOf(*this);
  });
}

void CreateGuildPanel::OnOpen() {
  myGuildModifierUI->Init(Guild());  // an empty form
  Parts::Show(myCreateBtn, true);
  Parts::Show(mySaveBtn, false);
}

// The window changes the player's own guild in place of creating one.
void CreateGuildPanel::Modifier() {
  myGuildModifierUI->Init(*MeManager::MainGuild());
  Parts::Show(myCreateBtn, false);
  Parts::Show(mySaveBtn, true);
}

void CreateGuildPanel::Create() {
  auto form = myGuildModifierUI->Values();
  if (int32_t errCode = Guild::CheckName(form->Name)) return ShowError(errCode);
  if (!IllegalWordManager::IsValidName(form->Notice)) return ShowError(ErrCode::GUILD_NOTIC_ILLEGAL);
  if (Me().Money() < OperPlayerCreateGuild::kCost) return ShowError(ErrCode::PLAYER_MONEY_NOT_ENOUGH);
  auto create = [form] {
    OperPlayerCreateGuild::DoOperation(form->Name, form->Icon, form->Notice, form->JoinLimitType, form->AllowChallenge,
                                       form->AllowMemberInvite);
  };
  // myRequest sends nothing more until the reply has come. The server would refuse a second request, and the player
  // would see an error though his guild is there.
  Prompts::Ask({this, [=, this] { myRequest.Run(create, myCreateBtn); }}, "确定花费{0}金币创建战队？",
               OperPlayerCreateGuild::kCost);
}

void CreateGuildPanel::Save() {
  auto form = myGuildModifierUI->Values();
  if (!IllegalWordManager::IsValidName(form->Notice)) return ShowError(ErrCode::GUILD_NOTIC_ILLEGAL);
  OperPlayerModiferGuild::DoOperation(form->Icon, form->Notice, form->JoinLimitType, form->AllowChallenge,
                                      form->AllowMemberInvite, Prompts::WindowCloser(*this));
}

// Recommends guilds, others each time.
class GuildInitPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override { myRefreshBtn->OnClick.Add(this, &GuildInitPanel::OnOpen); }
  void EachFrame() override;
  COMPONENT(GuildInitPanel, Component, myItemPrefab, myRefreshBtn)

 private:
  Weak<GuildInfoItem> myItemPrefab;
  Weak<Button> myRefreshBtn;
  void AskAgain();
  int32_t excludeGuildCount = 0;
  bool myIsWaiting = false;  // no answer has come yet to the last question
  CallbackOwner myAsked;     // the owner of that answer
};

// A guild to which the player has applied may take him in at any time. Its page then takes the place of this window.
void GuildInitPanel::EachFrame() {
  auto* top = WindowManager::Instance()->GetTopWindow();
  if (auto guild = MeManager::MainGuild(); guild && top && top->node == node) GuildPanel::Enter(guild);
}

// The link was lost and is back. The answer to a question that was under way then won't come any more.
void GuildInitPanel::AskAgain() {
  if (myIsWaiting) OnOpen();
}

// Shows the next few guilds. The button for others calls this again.
void GuildInitPanel::OnOpen() {
  AskAgainWhenBack(*this, &GuildInitPanel::AskAgain);
  myIsWaiting = true;
  auto show = [this](const Guilds& guilds) {
    myIsWaiting = false;
    if (guilds.empty() && excludeGuildCount > 0) {
      excludeGuildCount = 0;  // All have been shown, so it begins again with the first.
      return OnOpen();
    }
    excludeGuildCount += guilds.Count();
    myItemPrefab->FillList(guilds);
  };
  myItemPrefab->FillList({});
  // After a second tap on the button, both replies would bring the same guilds. Only the last one counts.
  OperPlayerGetRecommendGuild::DoOperation(excludeGuildCount, {myAsked.NewOwner(), show});
}

class SearchGuildPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  void Enabled() override { myHasGuild = static_cast<bool>(MeManager::MainGuild()); }
  COMPONENT(SearchGuildPanel, Component, myInput, mySearchBtn, myItemPrefab)

 private:
  void Search();
  bool myHasGuild = false;
  CallbackOwner myAsked;  // the owner of the last answer: an earlier one must not replace what it shows
  Weak<InputField> myInput;
  Weak<Button> mySearchBtn;
  Weak<GuildInfoItem> myItemPrefab;
};

void SearchGuildPanel::Created() {
  mySearchBtn->OnClick.Add(this, &SearchGuildPanel::Search);
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    bool isAccepted = guild && !myHasGuild;  // The player had applied to this guild.
    myHasGuild = static_cast<bool>(guild);
    if (isAccepted && IsActive()) GuildPanel::Enter(guild);
  });
}

// Until the player searches, the window shows a few guilds. What he has found before stays with the text that he typed.
void SearchGuildPanel::OnOpen() {
  AskAgainWhenBack(*this, &SearchGuildPanel::OnOpen);
  if (!myInput->GetText().empty()) return;
  auto show = [this](const Guilds& guilds) { myItemPrefab->FillList(guilds); };
  OperPlayerGetRecommendGuild::DoOperation(/*excludeCount=*/0, {myAsked.NewOwner(), show});
}

void SearchGuildPanel::Search() {
  if (myInput->GetText().empty()) return Prompts::Tell("请输入要查找的战队名称或编号");
  auto show = [this](const Guilds& guilds, int32_t errCode) {
    myItemPrefab->FillList(guilds);
    if (errCode != 0) ShowError(errCode);
  };
  OperPlayerSearchGuild::DoOperation(myInput->GetText(), {myAsked.NewOwner(), show});
}

class GuildInvitePanel : public Component {
 public:
  void Created() override;
  void Enabled() override;  // Runs also when the page of a guild closes that has covered this one.
  COMPONENT(GuildInvitePanel, Component, myItemPrefab, myEmptyObj)

 private:
  void Show(const Guilds& guilds) {
    myItemPrefab->FillList(guilds);
    myEmptyObj->SetActive(guilds.empty());
  }
  Weak<GuildInfoItem> myItemPrefab;
  Weak<Node> myEmptyObj;
};

// When the player accepts an invitation, the page of his new guild takes the place of this one.
void GuildInvitePanel::Created() {
  MyEventManager::OnGuildInviteUpdate.Add(this, [this] {
    if (IsActive()) Enabled();
  });
  MyEventManager::OnGuildUpdate.Add(this, [this](const Ref<Guild>& guild) {
    if (guild && IsActive()) GuildPanel::Enter(guild);
  });
}

void GuildInvitePanel::Enabled() {
  AskAgainWhenBack(*this, &GuildInvitePanel::Enabled);  // if the link is lost before the answer has come
  Show({});
  if (Me().GuildInviteList.empty()) return;
  myEmptyObj->SetActive(false);  // There are invitations, but the server has yet to tell of which guilds.
  OperPlayerGetGuildInviteList::DoOperation({this, &GuildInvitePanel::Show});
}

REGISTER_COMPONENT(GuildIconSelectPanel)
REGISTER_COMPONENT(GuildModifierUI)
REGISTER_COMPONENT(GuildInitPanel)
REGISTER_COMPONENT(SearchGuildPanel)
REGISTER_COMPONENT(GuildInvitePanel)
REGISTER_COMPONENT(CreateGuildPanel)

// The windows of the player's mail, and the buttons and red points that lead to it. Lists and requests are those of
// social/mail.h.

#include "account/me.h"
#include "collection/collection_manager.h"
#include "core/string_util.h"
#include "engine/web.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "protocol/player_text.h"
#include "protocol/req_type.h"
#include "social/mail.h"
#include "social/screens/player_row.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/parts.h"
#include "ui/texts/link_image_text.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

static void Operate(const Mail& mail, MailState state) {
  OperPlayerOperateMail::DoOperation(mail.Id, state, MailUtils::GiveRewards, ShowError);
}

class ItemUnit : public Component {
 public:
  void Fill(const CollectionInfo& info, int32_t count);
  void FillList(const Mail& mail, int maxItems);  // makes copies of this unit for the mail's first items
  COMPONENT(ItemUnit, Component, myIcon, myCount)

 private:
  Weak<Picture> myIcon;
  Weak<Label> myCount;
};

void ItemUnit::Fill(const CollectionInfo& info, int32_t count) {
  myIcon->sprite = ResourceManager::LoadSprite(info.Icon);
  myCount->text = ToText(count);
}

void ItemUnit::FillList(const Mail& mail, int maxItems) {
  Map<int32_t, int32_t> shown;
  int placesLeft = maxItems;
  for (auto [id, count] : mail.ItemDict) {
    if (placesLeft <= 0) break;
    // An item that this client doesn't know isn't shown, but takes a place, too. So the number of a mail's items tells
    // whether some were left out.
    --placesLeft;
    if (CollectionManager::GetCollectionInfo(id)) shown[id] = count;
  }
  UIUtils::FillList(*this, shown, [](ItemUnit& unit, auto& item) {
    auto& [id, count] = item;
    unit.Fill(*CollectionManager::GetCollectionInfo(id), count);
  });
}

// ---- one mail

class MailDetailPanel : public Component {
 public:
  void Init(const Ref<Mail>& mail);
  void Created() override;
  COMPONENT(MailDetailPanel, Component, myTitle, myContent, myItemPrefab, myGetBtn, myDeleteBtn)

 private:
  void Refresh();

  Weak<Label> myTitle;
  Weak<LinkImageText> myContent;
  Weak<ItemUnit> myItemPrefab;
  Weak<Button> myGetBtn, myDeleteBtn;
  Ref<Mail> myMail;
  SingleRequest myRequest;
};

void MailDetailPanel::Created() {
  myGetBtn->OnClick.Add(this, [this] { myRequest.Run([&] { Operate(*myMail, MailState::Reward); }); });
  myDeleteBtn->OnClick.Add(this, [this] {
    auto done = [close = Prompts::WindowCloser(*this)](const PlayerOperateMailResponse&) { close(); };
    myRequest.Run([&] { OperPlayerOperateMail::DoOperation(myMail->Id, MailState::Delete, done, ShowError); });
  });
  myContent->onHrefClick.Add(this, [](const Text& target) { OpenInBrowser(target); });
  MyEventManager::OnMailStateUpdate.Add(this, [this](int64_t, MailState) { Refresh(); });
  // After an outage the whole mail comes anew. By then the letter may have been deleted, or have expired.
  MyEventManager::OnMailUpdate.Add(this, [this] {
    if (!IsActive()) return;
    if (myMail && !Me().MailDict.contains(myMail->Id)) return Prompts::CloseWindowOf(*this);
    Refresh();
  });
}

// Each line of the content may be the key of a text. The content is shown with markup, which only the game and its
// staff may write. The title's label reads none.
void MailDetailPanel::Init(const Ref<Mail>& mail) {
  constexpr int kMostItems = 64;
  myMail = mail;
  myTitle->text = PlayerText::CleanUp(LanguageManager::TextOrItself(mail->Title), PlayerText::kMaxTitleLength);
  Text content = Empty;
  ForEachLine(mail->Content, [&](std::string_view line) { content += LanguageManager::TextOrItself(line) + '\n'; });
  content = PlayerText::CleanUp(PlayerText::Trim(content), PlayerText::kMaxLetterLength);
  myContent->text =
      mail->Sender == MailSender::System || mail->Sender == MailSender::GM ? content : PlayerText::Escape(content);
  myItemPrefab->FillList(*mail, kMostItems);
  myContent->node->GetAbove<ScrollView>()->SetNormalizedPosition({0, 1});  // the top of the letter
  Refresh();
}

void MailDetailPanel::Refresh() {
  bool claimable = myMail && !myMail->ItemDict.empty() && MailUtils::IsPending(Me(), *myMail);
  // Both buttons lie in the same place. A second quick tap on "Get" must not delete the letter.
  SecondTapCover::ShowInSamePlace(*myGetBtn->node, claimable, *myDeleteBtn->node, !claimable);
}

class MailUnit : public Component {
 public:
  void Fill(const Ref<Mail>& mail);
  void Created() override;
  COMPONENT(MailUnit, Component, myTitle, myRedPoint, Optional, myItemTemplate, myEllipsis, myGetBtn, myReadBtn,
            myReadTip, myReward, myGotLabel)

 private:
  void Refresh();
  void HandleOnRead();

  Weak<Label> myTitle;
  Weak<ItemUnit> myItemTemplate;
  Weak<Node> myEllipsis, myReadTip, myRedPoint, myReward, myGotLabel;
  Weak<Button> myGetBtn, myReadBtn;
  Ref<Mail> myMail;
  SingleRequest myRequest;
};

void MailUnit::Created() {
  node->Get<Button>()->OnClick.Add(this, &MailUnit::HandleOnRead);
  if (myReadBtn) myReadBtn->OnClick.Add(this, &MailUnit::HandleOnRead);
  if (myGetBtn) myGetBtn->OnClick.Add(this, [this] { myRequest.Run([&] { Operate(*myMail, MailState::Reward); }); });
  MyEventManager::OnMailStateUpdate.Add(this, [this](int64_t mailId, MailState) {
    if (myMail && myMail->Id == mailId) Refresh();
  });
}

void MailUnit::Fill(const Ref<Mail>& mail) {
  constexpr int kShown = 4;
  myMail = mail;
  myTitle->text = PlayerText::CleanUp(LanguageManager::TextOrItself(mail->Title), PlayerText::kMaxTitleLength);
  if (myItemTemplate) myItemTemplate->FillList(*mail, kShown);
  Parts::Show(myEllipsis, mail->ItemDict.Count() > kShown);
  Refresh();
}

void MailUnit::Refresh() {
  bool pending = MailUtils::IsPending(Me(), *myMail);  // unread, or with gifts that the player hasn't taken
  Parts::Show(myRedPoint, pending);
  Parts::Show(myGetBtn, pending);
  Parts::Show(myReward, pending);
  Parts::Show(myReadTip, !pending);
  Parts::Show(myGotLabel, !pending);
}

void MailUnit::HandleOnRead() {
  // While the finger was still down, another window may have opened over the list, such as that of gifts which the
  // player has just claimed. The letter would cover it.
  if (WindowManager::Instance()->GetTopPage() != node->GetAbove<PopupWindow>().get()) return;

  auto info = Me().MailInfoDict.Get(myMail->Id);
  bool isUnread = info && info->State == MailState::None;
  // A refusal isn't shown: a tap on "Get" may just have made the letter more than read.
  if (isUnread) OperPlayerOperateMail::DoOperation(myMail->Id, MailState::Read, /*callback=*/{});
  WindowManager::Open<MailDetailPanel>()->Init(myMail);
}

// Has two layouts: one for mails without items, and one for those with items.
class MailUnitWrap : public Component {
 public:
  void Fill(const Ref<Mail>& mail);
  COMPONENT(MailUnitWrap, Component, myUnits)

 private:
  List<Weak<MailUnit>> myUnits;
};

void MailUnitWrap::Fill(const Ref<Mail>& mail) {
  auto& chosen = myUnits[mail->ItemDict.empty() ? 0 : 1];  // The second layout has room for the items.
  for (auto& unit : myUnits) Parts::Show(unit, unit == chosen);
  chosen->Fill(mail);
}

// ---- all of them

class MailListPanel : public Component {
 public:
  void Refresh();
  void Created() override;
  void Enabled() override;
  COMPONENT(MailListPanel, Component, myScrollRect, myReadBtn, myGetBtn, myDeleteBtn, myEmptyObj)

 private:
  void Remove(int64_t mailId);
  void OperateAll(MailState state);

  Weak<FreeSizeScrollRect> myScrollRect;
  Weak<Button> myReadBtn, myGetBtn, myDeleteBtn;
  Weak<Node> myEmptyObj;
  List<Ref<Mail>> mailList;
  SingleRequest myRequest;
};

void MailListPanel::Created() {
  myScrollRect->OnFillData = [this](Node& row, int index) { row.Get<MailUnitWrap>()->Fill(mailList[index]); };
  MyEventManager::OnMailUpdate.Add(this, &MailListPanel::Refresh);
  MyEventManager::OnMailStateUpdate.Add(this, [this](int64_t mailId, MailState state) {
    if (state == MailState::Delete) Remove(mailId);
  });
  myReadBtn->OnClick.Add(this, [this] { OperateAll(MailState::Read); });
  myGetBtn->OnClick.Add(this, [this] { OperateAll(MailState::Reward); });
  myDeleteBtn->OnClick.Add(this, [this] { OperateAll(MailState::Delete); });
}

void MailListPanel::Enabled() {
  After(0, [this] { Refresh(); });  // once it has its size
}

void MailListPanel::Refresh() {
  if (!IsActive() || !MeManager::MainPlayer()) return;
  myScrollRect->Clear();
  mailList = MailUtils::GetMails(Me());
  myEmptyObj->SetActive(mailList.empty());
  myScrollRect->Init(mailList.Count());
}

// Takes out one letter. The others stay where the player has scrolled them.
void MailListPanel::Remove(int64_t mailId) {
  auto removed = std::ranges::find(mailList, mailId, [](auto& mail) { return mail->Id; });
  if (!IsActive() || removed == mailList.end()) return;  // Enabled fills the list anew.
  auto index = static_cast<int>(removed - mailList.begin());
  mailList.erase(removed);
  myScrollRect->RemoveContent(index);
  myEmptyObj->SetActive(mailList.empty());
}

void MailListPanel::OperateAll(MailState state) {
  auto apply = [state](const PlayerOperateMailResponse& rep) {
    if (state != MailState::Reward)
      Prompts::Tell(state == MailState::Read ? "MailListPanel.ReadSuccess" : "MailListPanel.DeleteSuccess");
    else if (rep.RewardList.empty())
      Prompts::Tell("MailListPanel.NoReward");
    for (auto [mailId, now] : rep.MailStateDict) Me().ChangeMailState(mailId, now);
    MailUtils::GiveRewards(rep);
    MyEventManager::OnMailUpdate();
  };
  myRequest.Run([&] { OperPlayerOperateMailList::DoOperation(state, apply, ShowError); });
}

// The frame of the window, with the ways to the community.
class MailPanel : public Component {
 public:
  void Created() override;
  COMPONENT(MailPanel, Component, myEnterQQBtn, myQuestionnaireBtn, myGroupNumber, myCommunityUrl, myQuestionnaireUrl)

 private:
  void OnEnterQQGroup();
  Weak<Button> myEnterQQBtn, myQuestionnaireBtn;
  Text myGroupNumber, myCommunityUrl, myQuestionnaireUrl;
};

void MailPanel::Created() {
  myEnterQQBtn->OnClick.Add(this, &MailPanel::OnEnterQQGroup);
  myQuestionnaireBtn->OnClick.Add(this, [this] { OpenInBrowser(myQuestionnaireUrl); });
}

// Only players who read Chinese meet in QQ groups. For others there is a page.
void MailPanel::OnEnterQQGroup() {
  if (KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE) != "zh_CN")
    return OpenInBrowser(myCommunityUrl);
  MessageDialog::Popup("请加入Tumblefray讨论QQ群: " + myGroupNumber);  // "Join our QQ group: …"
}

// The lobby's mail button. It fetches the mail, and has a red point until it was tapped once.
class OpenMailMsg : public RedPoint {
 public:
  void Created() override { node->Get<Button>()->OnClick.Add(this, &OpenMailMsg::Click); }
  COMPONENT(OpenMailMsg, RedPoint)

 private:
  static Text GetKey() { return Format("{0}_main_red_pt", Me().Id); }
  void HandlePlayerUpdate() override { DoPeekMail(); }
  void DoPeekMail();
  void GameRpcCallBack(int32_t errCode);
  void Click();
  bool myEnableMail = false;
};

void OpenMailMsg::DoPeekMail() {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_MAIL, {}, Callback<void(int32_t)>(this, &OpenMailMsg::GameRpcCallBack));
}

// The mail has been fetched, so the button can open it from now on.
void OpenMailMsg::GameRpcCallBack(int32_t errCode) {
  if (errCode != 0) return LogUtils::Debug("{}", errCode);
  Show(!KeyValueStore::Has(GetKey()));  // The red point shows until the player has tapped the button once.
  myEnableMail = true;
  LogUtils::Debug("收到邮件");  // "The mail has come."
}

void OpenMailMsg::Click() {
  KeyValueStore::SetInt(GetKey(), 1);
  Show(false);
  if (myEnableMail) return void(WindowManager::Instance()->Popup(WindowName::MAIL_PANEL));
  Prompts::Tell("邮箱为空");  // "Your mailbox is empty."
  DoPeekMail();               // An earlier attempt to fetch the mail has failed, or is still under way.
}

// The red point that shows while a mail waits for the player.
class MailListRedPoint : public RedPoint {
 public:
  COMPONENT(MailListRedPoint, RedPoint)

 protected:
  void HandlePlayerUpdate() override;
  void Refresh() { Show(MeManager::MainPlayer() && IsLit(Me())); }
  virtual bool IsLit(const Player& player) const { return MailUtils::HasPending(player); }
};

void MailListRedPoint::HandlePlayerUpdate() {
  auto changed = [this](auto&&...) { Refresh(); };
  // This runs for each new record of the player. Add replaces the listeners of the last time.
  MyEventManager::OnMailUpdate.Add(this, changed);
  MyEventManager::OnMailStateUpdate.Add(this, changed);
  // The point on the chat's button, a subclass, also depends on the level and on a trigger.
  Me().OnLevelUpdate.Add(this, changed);
  if (auto triggers = RedPointManager::Instance()) triggers->OnTriggerUpdate.Add(this, changed);
  Refresh();
}

// The same for the chat's button. It also shows while its trigger is set and the player has reached a level.
class ChatBtnRedPoint : public MailListRedPoint {
 public:
  COMPONENT(ChatBtnRedPoint, MailListRedPoint, myTrigger, myLevelLimit)

 private:
  bool IsLit(const Player& player) const override {
    return MailUtils::HasPending(player) ||
           (RedPointManager::Instance()->GetTrigger(myTrigger) && player.Level >= myLevelLimit);
  }
  RedPointTrigger myTrigger{};
  int32_t myLevelLimit = 0;
};

REGISTER_COMPONENT(ItemUnit)
REGISTER_COMPONENT(MailDetailPanel)
REGISTER_COMPONENT(MailUnit)
REGISTER_COMPONENT(MailUnitWrap)
REGISTER_COMPONENT(MailListPanel)
REGISTER_COMPONENT(MailPanel)
REGISTER_COMPONENT(OpenMailMsg)
REGISTER_COMPONENT(MailListRedPoint)
REGISTER_COMPONENT(ChatBtnRedPoint)

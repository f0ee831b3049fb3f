// The pages that are about other players: calling them back, sharing with them and playing with them.

#include "account/screens/player_icon.h"
#include "account/sdk_utils.h"
#include "analytics/records.h"
#include "events/screens/event_page.h"
#include "events/screens/return_gift.h"
#include "net/my_event_manager.h"
#include "protocol/player_text.h"
#include "sprays/share_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/child_list_ui.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_name.h"

using namespace event_page;

// ---- coming back

REGISTER_COMPONENT(CelebrationReturnGiftPanel)

void CelebrationReturnGiftPanel::Popup(const Text& text, Action callback) {
  // Init runs as soon as the window is open, because the text and the callback are only set there.
  WindowManager::Open<CelebrationReturnGiftPanel>(WindowName::RETURN_GIFT_PANEL)->Init(text, std::move(callback));
}

void CelebrationReturnGiftPanel::Created() { myBtn->OnClick.Add(this, &CelebrationReturnGiftPanel::HandleOnClick); }
void CelebrationReturnGiftPanel::HandleOnClick() { RunAndClose(myCallback); }

// The same callback is registered for both ways out, so the caller's action follows whether the
// player presses the button or dismisses the window. A caller can't tell the two apart.
void CelebrationReturnGiftPanel::Init(const Text& text, Action callback) {
  myReturnText->text = text;
  SetActions(callback, callback);  // The first runs by the button, the second when the window closes in another way.
}

// ---- calling friends back

class CelebrationReturnCallbackItem : public CelebrationItem {
 public:
  void Created() override;
  void Show(int32_t rewardId, int32_t status);
  COMPONENT(CelebrationReturnCallbackItem, CelebrationItem, myRewardItem, myBtn, myCanSignObjs, mySignedObjs)

 private:
  void Claim(OnRewards done) override;
  Weak<RewardItem> myRewardItem;
  Weak<Button> myBtn;
  // The first list is shown until the reward is claimed, so for a locked step as well as a
  // claimable one. The second replaces it afterwards.
  List<Weak<Node>> myCanSignObjs, mySignedObjs;
};
REGISTER_COMPONENT(CelebrationReturnCallbackItem)

void CelebrationReturnCallbackItem::Created() { BindClaim(myBtn); }

// Each status gives its own look. Locked: grey reward, button unusable. Claimable: normal reward,
// button usable. Claimed: normal reward, button unusable, and mySignedObjs in place of
// myCanSignObjs.
void CelebrationReturnCallbackItem::Show(int32_t rewardId, int32_t status) {
  auto [id, amount] = OnlyItem(rewardId, /*kindForLog=*/"签到");
  myRewardItem->SetReward(id, amount);
  SetGray(*myRewardItem->node, status == RewardStatus::Locked);
  SetUsable(*myBtn, status == RewardStatus::Claimable);
  Parts::Show(myCanSignObjs, status != RewardStatus::Claimed);
  Parts::Show(mySignedObjs, status == RewardStatus::Claimed);
}

// The step is identified by myIndex alone. The other items on these pages send their panel's
// myCelebrationId too.
void CelebrationReturnCallbackItem::Claim(OnRewards done) {
  OperPlayerGetReturnCallbackReward::DoOperation(myIndex, done);
}

class CelebrationReturnCallbackPlayerItem : public Component {
 public:
  void Init(const PlayerBriefInfo& player, bool returned);
  COMPONENT(CelebrationReturnCallbackPlayerItem, Component, myIcon, myNameText, myLevelText, myGender, myGenderSprites,
            myReturnObjs, myNotReturnObjs)

 private:
  Weak<PlayerIcon> myIcon;
  Weak<Label> myNameText, myLevelText;
  Weak<Picture> myGender;
  // Needs two entries: the male sprite at 0 and the other at 1, as Init picks by that index.
  List<Ref<Sprite>> myGenderSprites;
  List<Weak<Node>> myReturnObjs, myNotReturnObjs;
};
REGISTER_COMPONENT(CelebrationReturnCallbackPlayerItem)

void CelebrationReturnCallbackPlayerItem::Init(const PlayerBriefInfo& player, bool returned) {
  myIcon->Fill(player.Id, player.Icon);
  myNameText->text = PlayerText::CleanName(player.Name);
  myLevelText->text = LanguageManager::GetText("return_callback_player_level", player.Level);
  myGender->sprite = myGenderSprites[player.Male ? 0 : 1];
  Parts::Show(myReturnObjs, returned);
  Parts::Show(myNotReturnObjs, !returned);
}

// Works in two stages. RefreshImpl rebuilds the sorted friend list and the reward steps, while
// RefreshPlayerList draws just the current page from that list. The page buttons need only the
// second stage, so turning a page neither sorts again nor touches the rewards.
class CelebrationReturnCallbackPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationReturnCallbackPanel, CelebrationPanelBase, myPlayerListUI, myRewardListUI, myPlayerCountPerPage,
            myPrePageBtn, myNextPageBtn, myPageText, myReturnCountText, myWeixinBtn, myPengyouquanBtn, myQQBtn,
            myQzoneBtn)

 private:
  bool HasReturned(const PlayerBriefInfo& player) const;
  void RefreshImpl() override;
  void RefreshPlayerList();
  void BindShare(Button& button, std::string_view channel);

  Weak<ChildListUI> myPlayerListUI, myRewardListUI;
  // The page index counts from 0 and is kept across refreshes, so an update doesn't throw the
  // player back to the first page.
  int32_t myPlayerCountPerPage = 5, myPageIndex = 0;
  Weak<Button> myPrePageBtn, myNextPageBtn, myWeixinBtn, myPengyouquanBtn, myQQBtn, myQzoneBtn;
  Weak<Label> myPageText, myReturnCountText;
  List<Ref<PlayerBriefInfo>> myPlayerList;  // the friends, those who have come back first
  // May be null. HasReturned then answers false for everybody.
  Ref<PlayerReturnCallbackInfo> myCallbackInfo;
};
REGISTER_COMPONENT(CelebrationReturnCallbackPanel)

void CelebrationReturnCallbackPanel::Created() {
  MyEventManager::OnPlayerReturnCallbackListUpdate.Add(this, &CelebrationReturnCallbackPanel::Refresh);
  // RefreshPlayerList keeps myPageIndex within the list.
  myPrePageBtn->OnClick.Add(this, [this] {
    --myPageIndex;
    RefreshPlayerList();
  });
  myNextPageBtn->OnClick.Add(this, [this] {
    ++myPageIndex;
    RefreshPlayerList();
  });
  BindShare(*myWeixinBtn, ShareChannel::WX_SESSSION);
  BindShare(*myPengyouquanBtn, ShareChannel::WX_TIMELINE);
  BindShare(*myQQBtn, ShareChannel::QQFRIEND);
  BindShare(*myQzoneBtn, ShareChannel::QZONE);
}

bool CelebrationReturnCallbackPanel::HasReturned(const PlayerBriefInfo& player) const {
  return myCallbackInfo && myCallbackInfo->ReturnList.contains(player.Id);
}

// The sort key is a pair of !HasReturned and Id. As false sorts before true, friends 3 (away), 7
// (back) and 5 (back) come out as 5, 7, 3. The id settles the order within each group, so it
// doesn't depend on the order of the dictionary.
void CelebrationReturnCallbackPanel::RefreshImpl() {
  // Must be fetched before the sort and the count below, since both call HasReturned, which reads
  // it.
  myCallbackInfo = Me().GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
  myPlayerList.clear();
  for (auto& [id, player] : Me().ReturnCallbackPlayerDict) {
    // Null entries are left out here because the sort, the count and the rows all dereference the
    // pointers.
    if (player)
      myPlayerList.push_back(player);
    else
      LogUtils::Error("player brief info is null");
  }

  // Friends who have come back stand first.
  std::ranges::sort(myPlayerList, {}, [&](auto& player) { return std::pair(!HasReturned(*player), player->Id); });
  // The total shown beside this count is the size of the filtered list, so skipped null entries
  // are not in it.
  auto returned = std::ranges::count_if(myPlayerList, [&](auto& player) { return HasReturned(*player); });
  myReturnCountText->text = LanguageManager::GetText("return_callback_return_count", returned, myPlayerList.Count());
  RefreshPlayerList();

  // One status for each step. The loop below uses the same index for RewardIds, which therefore
  // needs at least as many entries as there are statuses.
  auto steps = Celebration_ReturnCallback::CalcProgresses(*myInfo, Me());
  myRewardListUI->Clear();
  for (int32_t i = 0; i < steps.statuses.Count(); ++i) {
    auto& item = *myRewardListUI->Instantiate()->Get<CelebrationReturnCallbackItem>();
    // The index given here ties the row to its step, for when the player claims it.
    item.SetPanel(*this, i);
    item.Show(Config<ReturnCallbackConfig>().RewardIds[i], steps.statuses[i]);
  }
}

void CelebrationReturnCallbackPanel::RefreshPlayerList() {
  // A page size of zero or less in the template would otherwise make the division below fail.
  int32_t playersPerPage = std::max(myPlayerCountPerPage, 1);
  // Rounds up: 11 friends at 5 a page give (11 + 4) / 5 = 3 pages. An empty list gives 0, which is
  // raised to 1 so that the clamp has a valid range and the label shows one page.
  int32_t pages = std::max((myPlayerList.Count() + playersPerPage - 1) / playersPerPage, 1);
  // The page buttons change the index without checking it. A step back from page 0 gives -1 and
  // returns to 0, and a step past the end stays on the last page. A list that has shrunk is
  // handled the same way.
  myPageIndex = std::clamp(myPageIndex, 0, pages - 1);
  myPageText->text = OutOf(myPageIndex + 1, pages);
  myPlayerListUI->Clear();
  int32_t first = myPageIndex * playersPerPage;
  // The last page may be short. With 11 friends and page index 2, the loop starts at 10, draws one
  // row and stops because there is no index 11.
  for (int32_t i = first; i < first + playersPerPage && myPlayerList.HasIndex(i); ++i) {
    auto& item = *myPlayerListUI->Instantiate()->Get<CelebrationReturnCallbackPlayerItem>();
    item.Init(*myPlayerList[i], HasReturned(*myPlayerList[i]));
  }
}

// The handler keeps only a view of the channel name, so the characters must live as long as the
// button's handler. Created passes ShareChannel constants.
void CelebrationReturnCallbackPanel::BindShare(Button& button, std::string_view channel) {
  button.OnClick.Add(this, [channel] {
    // Only in the publisher's own editions the picture has a QR code.
    std::string path =
        SDKUtils::IsOrvell() ? "Bundles/Image/Share/longshare" : "Bundles/Image/Share/longshare_noqrcode";
    // Captures nothing, so it doesn't depend on this page still being open when the share ends.
    // Any code other than 0 passes without a message.
    auto shared = [](const Text&, int32_t code, const Text&) {
      if (code == 0) Prompts::Tell("return_callback_share_success");
    };
    // Two pictures are read at each click: the full image and a thumbnail, whose path is the same
    // with "_thumb" added. Both editions therefore need both files.
    ShareManager::Instance()->ShareImage(Text(channel), Assets::read(path), Assets::read(path + "_thumb"),
                                         ShareType::LongImage, ShareManager::kNoDetail, shared);
  });
}

// ---- sharing

class CelebrationShareItem : public CelebrationItem {
 public:
  void Created() override;
  void Set(const ShareRewardItem& task, int32_t status);
  COMPONENT(CelebrationShareItem, CelebrationItem, myRewardItem, myProgress, myFinish, myDesc, myGetRewardBtn)

 private:
  void Claim(OnRewards done) override;
  Weak<RewardItem> myRewardItem;
  Weak<Label> myProgress, myDesc;
  Weak<Node> myFinish;
  Weak<Button> myGetRewardBtn;
};
REGISTER_COMPONENT(CelebrationShareItem)

void CelebrationShareItem::Created() { BindClaim(myGetRewardBtn); }

// The progress label is one of the three widgets handed to ShowStatus, so here it depends on the
// status alone and not on a count.
void CelebrationShareItem::Set(const ShareRewardItem& task, int32_t status) {
  ShowStatus(status, myProgress, myGetRewardBtn, myFinish);
  myDesc->text = TextOrItself(task.desc);
  auto [id, amount] = OnlyItem(task.rewardId, /*kindForLog=*/"分享");
  myRewardItem->SetReward(id, amount);
}

void CelebrationShareItem::Claim(OnRewards done) {
  OperPlayerGetShareRewardCele::GetReward(myPanel->myCelebrationId, myIndex, done);
}

// What the player can share today, with a reward for each. It is drawn anew with each share that the server has
// counted.
class CelebrationSharePanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationSharePanel, CelebrationPanelBase, myParent)

 private:
  void RefreshImpl() override;
  Weak<Node> myParent;
};
REGISTER_COMPONENT(CelebrationSharePanel)

void CelebrationSharePanel::Created() {
  MyEventManager::OnCelebrationShareChanged.Add(this, &CelebrationSharePanel::Refresh);
}

// Statuses are computed from the current time at each refresh. They are matched to the configured
// rewards by position, so there must be one for each entry of Rewards.
void CelebrationSharePanel::RefreshImpl() {
  auto today = Celebration_ShareReward::CalcProgresses(Celebration_Common::Now(), *myInfo, Me());
  FillItems<CelebrationShareItem>(*myParent, Config<ShareRewardConfig>().Rewards,
                                  [&](auto& item, auto& task) { item.Set(task, today.statuses[item.Index()]); });
}

// ---- playing as a team

class CelebrationKaiHeiItem : public CelebrationItem {
 public:
  void Created() override;
  void Set(const KaiHeiItem& step, int32_t games, int32_t status);
  COMPONENT(CelebrationKaiHeiItem, CelebrationItem, myRewardParent, myProgress, myFinish, myDesc, myGetRewardBtn,
            myCannotGetRewardGo)

 private:
  void Claim(OnRewards done) override;
  Weak<Node> myRewardParent, myFinish, myCannotGetRewardGo;
  Weak<Label> myProgress, myDesc;
  Weak<Button> myGetRewardBtn;
};
REGISTER_COMPONENT(CelebrationKaiHeiItem)

void CelebrationKaiHeiItem::Created() { BindClaim(myGetRewardBtn); }

void CelebrationKaiHeiItem::Set(const KaiHeiItem& step, int32_t games, int32_t status) {
  ShowStatus(status, myCannotGetRewardGo, myGetRewardBtn, myFinish);
  // The count disappears as soon as the goal is met, even if the reward is still unclaimed. With a
  // goal of 5, it is visible at 3 games and hidden at 5.
  Parts::Show(myProgress, games < step.GameCount);
  myProgress->text = OutOf(games, step.GameCount);
  myDesc->text = TextOrItself(step.Desc);
  auto [id, amount] = OnlyItem(step.RewardId, /*kindForLog=*/"开黑");
  ShowItem(*myRewardParent, id, amount);
}

void CelebrationKaiHeiItem::Claim(OnRewards done) {
  OperPlayerKaiHei::GetReward(myPanel->myCelebrationId, myIndex, done);
}

// Subscribes to no event of its own, so it is redrawn only when something calls the base class's
// refresh.
class CelebrationKaiHeiPanel : public CelebrationPanelBase {
  void RefreshImpl() override;
  Weak<Node> myParent;

 public:
  COMPONENT(CelebrationKaiHeiPanel, CelebrationPanelBase, myParent)
};
REGISTER_COMPONENT(CelebrationKaiHeiPanel)

void CelebrationKaiHeiPanel::RefreshImpl() {
  // May be null, in which case every step is drawn with 0 games.
  auto info = State<PlayerKaiHeiInfo>();
  auto steps = Celebration_KaiHei::CalcProgresses(*myInfo, Me());
  FillItems<CelebrationKaiHeiItem>(*myParent, Config<KaiHeiConfig>().Rewards, [&](auto& item, auto& step) {
    item.Set(step, info ? info->GameCount : 0, steps.statuses[item.Index()]);
  });
}

// Shows a single counter. It has no items and no claim of its own.
class CelebrationValentinesDayPanel : public CelebrationPanelBase {
  void RefreshImpl() override;
  Weak<Label> myProgress;

 public:
  COMPONENT(CelebrationValentinesDayPanel, CelebrationPanelBase, myProgress)
};
REGISTER_COMPONENT(CelebrationValentinesDayPanel)

void CelebrationValentinesDayPanel::RefreshImpl() {
  auto progress = Celebration_ValentinesDay::CalcProgresses(Celebration_Common::Now(), *myInfo, Me());
  // The brackets are full-width characters and part of the format: 2 finished out of a maximum of
  // 7 reads （2/7）.
  myProgress->text = Format("（{0}/{1}）", progress.finishCount, Config<ValentinesDayConfig>().MaxRewardCount);
}

#include "lobby/notices.h"

#include "account/me.h"
#include "core/string_util.h"
#include "engine/tween.h"
#include "engine/ui/node_rect.h"
#include "events/controllers.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "protocol/req_type.h"
#include "startup/client_config_manager.h"
#include "ui/texts/ugui_text.h"

// The strip across which notices scroll, one at a time.
class NoticeUI : public Component {
 public:
  void Started() override;
  COMPONENT(NoticeUI, Component, myContainer, myMask, myNoticeText, myDisplaySpeed)

 private:
  void ShowNoticeHandler();
  Routine DisplayNotice();
  Weak<Node> myContainer, myMask;
  Weak<Label> myNoticeText;
  float myDisplaySpeed = 100;
  RoutineSlot myDisplay;
};

REGISTER_COMPONENT(NoticeManager)
REGISTER_COMPONENT(NoticeUI)
REGISTER_COMPONENT(NoticeAndCelNewFlag)
REGISTER_COMPONENT(ReleaseNotesPanel)

void OperPlayerNoticeGet::DoOperation(Callback<void(const Ref<NoticeGetResponse>&, int32_t)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_NOTIFICATION_GET, {}, callback);
}

// Outside of the lobby they are dropped: it fetches all anew.
static void MsgNoticeAdd(const NoticeAddMsg& msg) {
  if (auto notices = NoticeManager::Instance()) notices->AddNotice(msg.Notice);
}
PLAYER_PUSH(NOTICE_ADD, MsgNoticeAdd)

static void MsgNoticeRemove(const NoticeRemoveMsg& msg) {
  if (auto notices = NoticeManager::Instance()) notices->RemoveNotice(msg.NoticeID);
}
PLAYER_PUSH(NOTICE_REMOVE, MsgNoticeRemove)

void NoticeManager::Created() {
  SetInstance();
  MyEventManager::OnPlayerConnect.Add(this, [this](bool /*enterLobby*/) {
    Clear();
    GetRemoteList();
  });
  // The lobby mostly comes after the connection. Otherwise the event above fetches the list.
  if (ConnectManager::Instance()->Status == ConnectStatus::Success) GetRemoteList();
}

void NoticeManager::GetRemoteList() {
  // An answer to an earlier request is dropped.
  OperPlayerNoticeGet::DoOperation({myFetch.NewOwner(), [this](const Ref<NoticeGetResponse>& rep, int32_t errCode) {
                                      if (errCode == 0 && rep) Init(rep->NoticeList);
                                    }});
}

void NoticeManager::Clear() {
  StopRoutines();
  myNoticeQueue.clear();
  myLobbyNotice.clear();
  myDelayCorotine.clear();
}

bool NoticeManager::IsDelayNoticeAvailable(const Notice& notice) {
  int64_t now = TimeManager::GetTime();
  return notice.StartTime <= now && now < notice.EndTime;
}

void NoticeManager::Init(const List<Ref<Notice>>& delayList) {
  for (auto& notice : delayList)
    if (IsDelayNoticeAvailable(*notice)) AddNotice(notice);
}

// Depending on its type, a notice is kept to be read in the lobby, or scrolls across the screen at once or at its time.
void NoticeManager::AddNotice(const Ref<Notice>& notice) {
  if (myDelayCorotine.contains(notice->Id)) return;  // It scrolls already, or was removed while it did.
  if (notice->NoticeType == NoticeType::Lobby) myLobbyNotice.push_back(notice);
  if (notice->NoticeType == NoticeType::Immediately || notice->NoticeType == NoticeType::Delay) {
    RoutineSlot slot;
    Run(slot, Show(notice));  // which may end at once, if the notice's time is over
    if (slot.IsRunning()) myDelayCorotine[notice->Id] = slot;
  }
  OnAddNotice(notice);
}

Routine NoticeManager::Show(Ref<Notice> notice) {
  // An immediate notice is shown a number of times, a delayed one again and again from its start to its end.
  bool counted = notice->NoticeType == NoticeType::Immediately;
  if (float delay = TimeManager::CalTimeRemain(notice->StartTime); !counted && delay > 0) co_await Seconds(delay);
  auto goesOn = [&](int32_t shownTimes) {
    return counted ? shownTimes < notice->RetryTimes : TimeManager::GetTime() < notice->EndTime;
  };
  for (int32_t shownTimes = 0; goesOn(shownTimes); ++shownTimes) {
    TryShowNotice(notice);
    co_await Seconds(notice->Duration);
  }
  myDelayCorotine.erase(notice->Id);
}

void NoticeManager::TryShowNotice(const Ref<Notice>& notice) {
  // "text#channel,channel" is only for the players of these channels.
  if (auto parts = StringUtil::ExplodeString(notice->Content, "#"); parts.size() == 2) {
    if (!Contains(StringUtil::ExplodeString(parts[1], ","))) return;
    notice->Content = parts[0];  // what the player reads
  }
  // A delayed notice is shown again and again. While it still waits for its turn it doesn't queue a second time, as the
  // queue would grow without end. The few showings of an immediate one all count.
  bool isWaiting = std::ranges::find(myNoticeQueue, notice) != myNoticeQueue.end();
  if (isWaiting && notice->NoticeType != NoticeType::Immediately) return;
  myNoticeQueue.push_back(notice);
  OnShowNotice();
}

bool NoticeManager::Contains(const List<Text>& channels) {
  return channels.contains(ClientConfigManager::Channel()) ||
         channels.contains(ClientConfigManager::SdkProperty("media"));
}

void NoticeManager::RemoveNotice(int32_t id) {
  // Its entry stays, so that a notice with this id isn't shown again before the next connect.
  if (auto* shown = myDelayCorotine.Find(id)) return shown->Stop();
  myLobbyNotice.Remove(GetLobbyNotice(id));
}

List<Ref<Notice>> NoticeManager::GetValidLobbyNotice() const {
  List<Ref<Notice>> valid = Empty;
  int64_t now = TimeManager::GetTime();
  for (auto& notice : myLobbyNotice)
    if (notice->StartTime < now && now < notice->EndTime) valid.push_back(notice);
  return valid;
}

Ref<Notice> NoticeManager::GetLobbyNotice(int32_t noticeId) const {
  for (auto& notice : myLobbyNotice)
    if (notice->Id == noticeId) return notice;
  return nullptr;
}

static Text NewFlagKey(int32_t noticeId) { return Format("noticenew_{0}_{1}", Me().Id, noticeId); }

bool NoticeManager::IsNewNotice(int32_t noticeId) {
  return MeManager::MainPlayer() && KeyValueStore::GetInt(NewFlagKey(noticeId), 1) == 1;
}

// The player has seen the notice. One without a saved flag counts as new.
void NoticeManager::CancelNewFlag(int32_t noticeId) {
  if (!MeManager::MainPlayer()) return;
  KeyValueStore::SetInt(NewFlagKey(noticeId), 0);
  KeyValueStore::Save();
  OnCancelNoticeNewFlag();
}

void NoticeUI::Started() {
  NoticeManager::Instance()->OnShowNotice.Add(this, &NoticeUI::ShowNoticeHandler);
  ShowNoticeHandler();
}

void NoticeUI::ShowNoticeHandler() {
  if (IsActive() && !myDisplay.IsRunning()) Run(myDisplay, DisplayNotice());
}

Routine NoticeUI::DisplayNotice() {
  auto& queue = NoticeManager::Instance()->myNoticeQueue;
  while (!queue.empty()) {
    myContainer->SetActive(true);
    myNoticeText->text = LanguageManager::TextOrItself(queue.front()->Content);
    queue.pop_front();
    auto& text = *myNoticeText->node->rect;
    float distance = myMask->rect->Width() + UGUIText::GetSize(*myNoticeText, myNoticeText->text, /*spaceWidth=*/10).x;
    // The text glides to the left. At position 0 it is where the template has it, outside of the strip.
    auto move = [&](float part) { text.SetPosition({-distance * part, text.Position().y}); };
    co_await Tween::ZeroToOne(distance / myDisplaySpeed, Easing::OutExpo, move);
  }
  myContainer->SetActive(false);
}

void NoticeAndCelNewFlag::Created() {
  myRedPointType = RedPointType::New;
  myRedObj = myNewFlagObj;
}

void NoticeAndCelNewFlag::Enabled() { CheckEnable(); }
void NoticeAndCelNewFlag::HandlePlayerUpdate() { CheckEnable(); }

// The mark "new" tells of new notices and of new seasonal events ("Cel", for celebrations).
void NoticeAndCelNewFlag::Started() {
  RedPoint::Started();
  myRedPointMsg->OnEnableChanged.Add(this, &NoticeAndCelNewFlag::CheckEnable);
  NoticeManager::Instance()->OnAddNotice.Add(this, [this](const Ref<Notice>&) { CheckEnable(); });
  NoticeManager::Instance()->OnCancelNoticeNewFlag.Add(this, &NoticeAndCelNewFlag::CheckEnable);
  if (auto events = CelebrationTotalController::Instance())
    events->OnCelNewFlagRefresh.Add(this, &NoticeAndCelNewFlag::CheckEnable);
}

void NoticeAndCelNewFlag::CheckEnable() {
  if (!MeManager::MainPlayer() || !IsActive()) return;
  Show(myRedPointMsg->CanShow() || CountNewNotices() > 0 || ShouldShowNewFlagOnCelBtn());
}

int32_t NoticeAndCelNewFlag::CountNewNotices() const {
  if (!myAllNotice) return 0;
  auto notices = NoticeManager::Instance()->GetValidLobbyNotice();
  return static_cast<int32_t>(
      std::ranges::count_if(notices, [](auto& notice) { return NoticeManager::IsNewNotice(notice->Id); }));
}

int32_t NoticeAndCelNewFlag::CountNewEvents() const {
  auto events = CelebrationTotalController::Instance();
  if (!events) return 0;
  auto shown = events->GetShowControllers();
  return static_cast<int32_t>(std::ranges::count_if(shown, [this](auto& event) {
    return event->myNewFlag && (myAllCel || event->myInfo->IsNotice == myCelIsNotice);
  }));
}

void ReleaseNotesPanel::Init(const Text& text) { myContentText->text = text; }

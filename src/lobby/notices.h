#pragma once
// The server's announcements: those that scroll across the screen, and those that the lobby keeps to be read.

#include <deque>

#include "core/callback.h"
#include "engine/world.h"
#include "lobby/records.h"
#include "lobby/red_points.h"

class Label;

struct OperPlayerNoticeGet {
  static void DoOperation(Callback<void(const Ref<NoticeGetResponse>& rep, int32_t errCode)> callback);
};

class NoticeManager : public SceneInstance<NoticeManager> {
 public:
  std::deque<Ref<Notice>> myNoticeQueue;  // announcements that wait to scroll across the screen
  MulAction<> OnShowNotice;               // another one waits
  Event<const Ref<Notice>&> OnAddNotice;
  Event<> OnCancelNoticeNewFlag;

  void GetRemoteList();
  // Takes the server's list, without notices whose time is over or hasn't begun. Only a push can add one ahead of its
  // time.
  void Init(const List<Ref<Notice>>& delayList);
  void AddNotice(const Ref<Notice>& notice);
  void RemoveNotice(int32_t id);  // A scrolling one stays barred: until the next connect, its id isn't accepted again.
  void Clear();

  List<Ref<Notice>> GetValidLobbyNotice() const;
  Ref<Notice> GetLobbyNotice(int32_t noticeId) const;
  static bool IsNewNotice(int32_t noticeId);
  void CancelNewFlag(int32_t noticeId);

  void Created() override;
  COMPONENT(NoticeManager, Component)

 private:
  static bool IsDelayNoticeAvailable(const Notice& notice);
  static bool Contains(const List<Text>& channels);  // whether the channel of this client is among them
  Routine Show(Ref<Notice> notice);
  void TryShowNotice(const Ref<Notice>& notice);
  List<Ref<Notice>> myLobbyNotice;
  Map<int32_t, RoutineSlot> myDelayCorotine;  // by the id of the notice that each shows again and again
  CallbackOwner myFetch;
};

// The mark "new" on the button that opens events and notices.
class NoticeAndCelNewFlag : public RedPoint {
 public:
  void CheckEnable();
  bool ShouldShowNewFlagOnCelBtn() const { return CountNewEvents() > 0; }
  int32_t WaitingCount() override { return CanShow() ? CountNewNotices() + CountNewEvents() : 0; }
  void Created() override;
  void Enabled() override;
  void Started() override;
  COMPONENT(NoticeAndCelNewFlag, RedPoint, myRedPointMsg, myAllNotice, myAllCel, myCelIsNotice, Optional, myNewFlagObj)

 private:
  void HandlePlayerUpdate() override;
  int32_t CountNewNotices() const;
  int32_t CountNewEvents() const;
  Weak<MultiRedPointMsg> myRedPointMsg;
  Weak<Node> myNewFlagObj;
  bool myAllNotice = false;    // It tells of new notices.
  bool myAllCel = false;       // It tells of all new events. Otherwise only of those of one tab:
  bool myCelIsNotice = false;  // those that are listed under "Notices", or else those under "Events".
};

class ReleaseNotesPanel : public Component {
 public:
  void Init(const Text& text);
  COMPONENT(ReleaseNotesPanel, Component, myContentText)

 private:
  Weak<Label> myContentText;
};

// When each kind of event is listed, pops up, and has its red point.

#include "account/me.h"
#include "events/controllers.h"
#include "events/event_requests.h"
#include "events/event_rules.h"
#include "events/year_monster.h"
#include "net/my_event_manager.h"
#include "progression/task_data.h"
#include "startup/channel_manager.h"
#include "ui/refresh_time.h"

namespace {

using Base = CelebrationControllerBase;

// A plain function, so that AllHave can hand it to all_of.
bool Owns(int32_t collectionId) { return Me().ExistCollection(collectionId); }

// The result is null while the server keeps nothing of the player in this event, so callers test
// it or pass it to a rule that takes it as it is.
template <class T>
auto StateOf(const Base& controller) {
  return CelebrationUtils::GetCelebrationPlayerData<T>(Me(), controller.myCelebrationId);
}

}  // namespace

// ---- day by day

class CelebrationSignInController : public Base {
 public:
  void Started() override;
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  // Listing, popup and red point all get the days from here, so a sign-in that counts by other
  // rules replaces this function and keeps the rest.
  virtual EventProgress Days(DateTime now);
  COMPONENT(CelebrationSignInController, CelebrationControllerBase)
};

void CelebrationSignInController::Started() {
  UpdateRedOn(MyEventManager::OnCelebrationSignInChanged);
  UpdateRedOnStateChange();
}

// The base is asked first, so the days are worked out only for an event that it would list.
bool CelebrationSignInController::ShouldShowPanel(DateTime now) {
  return Base::ShouldShowPanel(now) && Days(now).IsOpen();
}

// IsRed is virtual, so a subclass that changes its red point changes its popup with it. The
// sign-in of returning players relies on this.
bool CelebrationSignInController::ShouldPopupPanel(DateTime now) { return IsRed(now); }
bool CelebrationSignInController::IsRed(DateTime now) { return Days(now).CanClaim(); }

EventProgress CelebrationSignInController::Days(DateTime now) {
  return Celebration_SignInReward::CalcProgresses(now, *myInfo, Me());
}

class CelebrationSignInOldController : public CelebrationSignInController {
 public:
  // Takes the place of the inherited Started without calling it, as this kind has its own event to
  // listen to. A trigger added to the parent's Started therefore doesn't reach this class or its
  // subclass.
  void Started() override;
  EventProgress Days(DateTime now) override;
  COMPONENT(CelebrationSignInOldController, CelebrationSignInController)
};

void CelebrationSignInOldController::Started() {
  UpdateRedOn(MyEventManager::OnCelebrationSignInOldChanged);
  UpdateRedOnStateChange();
}

EventProgress CelebrationSignInOldController::Days(DateTime now) {
  return Celebration_SignInOldReward::CalcProgresses(now, *myInfo, Me());
}

class CelebrationEverydayRewardController : public Base {
 public:
  void Started() override;
  void UpdateRed() override;
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationEverydayRewardController, CelebrationControllerBase)

 private:
  // Set again by each UpdateRed, with the start of the next day and a call back to UpdateRed. So
  // the chain goes on from day to day without a message from the server.
  RefreshTime myNextDay;
};

void CelebrationEverydayRewardController::Started() { UpdateRedOnStateChange(); }

// The other events are told by the server when its day begins. This one follows the device's calendar.
void CelebrationEverydayRewardController::UpdateRed() {
  Base::UpdateRed();
  // Comes after the base's update, and is set whatever that one found: a day without a reward
  // still has to lead to the next.
  myNextDay.Set(*this, Celebration_EverydayReward::NextDay(Celebration_Common::Now()), [this] { UpdateRed(); });
}

bool CelebrationEverydayRewardController::IsRed(DateTime now) {
  // Two clocks meet here. IsRunning gets UTC, as the table's times are, while the daily rule gets
  // the device's time. At 23:00 UTC a device two hours ahead is at 01:00 and so already in the
  // next day.
  return IsRunning(now) && Celebration_EverydayReward::CanGetReward(Celebration_Common::ToLocal(now), *myInfo,
                                                                    StateOf<PlayerEverydayRewardInfo>(*this));
}

class CelebrationShareController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  EventProgress Today(DateTime now);
  COMPONENT(CelebrationShareController, CelebrationControllerBase)
};

void CelebrationShareController::Started() {
  UpdateRedOn(MyEventManager::OnCelebrationShareChanged);
  UpdateRedOnStateChange();
}
// The popup asks whether the day is open, the red point whether something can be claimed. Neither
// calls IsRunning; the time goes into CalcProgresses instead.
bool CelebrationShareController::ShouldPopupPanel(DateTime now) { return Today(now).IsOpen(); }
bool CelebrationShareController::IsRed(DateTime now) { return Today(now).CanClaim(); }

EventProgress CelebrationShareController::Today(DateTime now) {
  return Celebration_ShareReward::CalcProgresses(now, *myInfo, Me());
}

// ---- tasks

class CelebrationNoviceTaskController : public Base {
 public:
  void Started() override;
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime) override;
  COMPONENT(CelebrationNoviceTaskController, CelebrationControllerBase)

 protected:
  // Whether the event is also listed when the player has none of its tasks to do.
  virtual bool ShowsWithoutTasks() const { return false; }

 private:
  bool AnyTask(const std::function<bool(const TaskData&)>& fits) const;
};

void CelebrationNoviceTaskController::Started() { UpdateRedOn(MyEventManager::OnTaskUpdate); }

// Listed while at least one of the event's tasks is Working or Completed. With tasks 11 and 12, it
// stays as long as 12 is Working, whatever has become of 11, and goes when neither is in one of
// these states.
bool CelebrationNoviceTaskController::ShouldShowPanel(DateTime now) {
  if (!Base::ShouldShowPanel(now)) return false;
  return ShowsWithoutTasks() || AnyTask([](const TaskData& task) {
           return task.TaskState == TaskState::Working || task.TaskState == TaskState::Completed;
         });
}

// Calls the virtual ShouldShowPanel, so what a subclass demands for the listing holds for the
// popup, too.
bool CelebrationNoviceTaskController::ShouldPopupPanel(DateTime now) { return IsRunning(now) && ShouldShowPanel(now); }
// Leaves the time aside: a task whose reward can be fetched keeps the red point even when the
// event no longer runs. Subclasses add their own limits.
bool CelebrationNoviceTaskController::IsRed(DateTime) { return AnyTask(&TaskData::CanGetReward); }

// Walks the player's tasks and not the ids of the settings. A task of the event that the player
// doesn't have therefore counts for nothing, and with no tasks at all the answer is false.
bool CelebrationNoviceTaskController::AnyTask(const std::function<bool(const TaskData&)>& fits) const {
  auto& ids = Config<TaskRewardConfig>().TaskIds;
  return std::ranges::any_of(Me().Tasks, [&](auto& task) { return ids.contains(task->TaskClassId) && fits(*task); });
}

// Differs from the novice tasks in two points: the settings can keep it listed without tasks, and
// its red point ends with the event.
class CelebrationTaskController : public CelebrationNoviceTaskController {
 public:
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationTaskController, CelebrationNoviceTaskController)

 protected:
  // This also reaches the popup, which asks ShouldShowPanel: an event with AlwaysShow may pop up
  // as long as it runs, even when the player has no task in it.
  bool ShowsWithoutTasks() const override { return Config<TaskRewardConfig>().AlwaysShow; }
};

bool CelebrationTaskController::IsRed(DateTime now) {
  return IsRunning(now) && CelebrationNoviceTaskController::IsRed(now);
}

// ---- coming back, and friends

class CelebrationReturnSignInController : public CelebrationSignInOldController {
 public:
  bool ShouldShowPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  // Stands beside Days and doesn't override it, because ShouldShowPanel needs both: the inherited
  // count through the parent's test, and this one for the days of the return.
  EventProgress NewDays(DateTime now);
  COMPONENT(CelebrationReturnSignInController, CelebrationSignInOldController)
};

// The inherited function looks for claimed days, too, but where the ordinary sign-in keeps them. This event has none
// there, so that function only tells whether it runs.
bool CelebrationReturnSignInController::ShouldShowPanel(DateTime now) {
  return Me().IsInReturnActivity() && CelebrationSignInOldController::ShouldShowPanel(now) && NewDays(now).IsOpen();
}

// Replaces the inherited test entirely, so the ordinary days play no part. The inherited popup
// follows, as it asks this function.
bool CelebrationReturnSignInController::IsRed(DateTime now) {
  return Me().IsInReturnActivity() && NewDays(now).CanClaim();
}

// Returning players sign in anew. Their days are counted apart from those of the ordinary sign-in.
EventProgress CelebrationReturnSignInController::NewDays(DateTime now) {
  return Celebration_SignInOldReward::CalcProgresses_New(now, *myInfo, Me());
}

// Both tests of the novice tasks hold here with one more condition, that the player is in his
// return activity. The popup needs no override, since the inherited one goes through
// ShouldShowPanel.
class CelebrationReturnTaskController : public CelebrationNoviceTaskController {
 public:
  bool ShouldShowPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationReturnTaskController, CelebrationNoviceTaskController)
};

bool CelebrationReturnTaskController::ShouldShowPanel(DateTime now) {
  return Me().IsInReturnActivity() && CelebrationNoviceTaskController::ShouldShowPanel(now);
}

bool CelebrationReturnTaskController::IsRed(DateTime now) {
  return Me().IsInReturnActivity() && CelebrationNoviceTaskController::IsRed(now);
}

class CelebrationReturnCallbackController : public Base {
 public:
  void Started() override;
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  EventProgress Steps();
  COMPONENT(CelebrationReturnCallbackController, CelebrationControllerBase)
};

void CelebrationReturnCallbackController::Started() { UpdateRedOn(MyEventManager::OnPlayerReturnCallbackListUpdate); }

bool CelebrationReturnCallbackController::ShouldShowPanel(DateTime now) {
  return Base::ShouldShowPanel(now) && Steps().IsOpen();
}

// Stricter in time than the red point: it pops up only while the event runs, not during the whole
// time it is listed.
bool CelebrationReturnCallbackController::ShouldPopupPanel(DateTime now) {
  return IsRunning(now) && Steps().CanClaim();
}

// Asks the base and not this class's own ShouldShowPanel, which would also want Steps().IsOpen().
// Here only the base's condition and a claimable step count.
bool CelebrationReturnCallbackController::IsRed(DateTime now) {
  return Base::ShouldShowPanel(now) && Steps().CanClaim();
}

// Takes no time, so the result says nothing about whether the event is on. Each caller has to
// combine it with a test of its own.
EventProgress CelebrationReturnCallbackController::Steps() {
  return Celebration_ReturnCallback::CalcProgresses(*myInfo, Me());
}

class CelebrationKaiHeiController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  EventProgress Steps();
  COMPONENT(CelebrationKaiHeiController, CelebrationControllerBase)
};

void CelebrationKaiHeiController::Started() { UpdateRedOnStateChange(); }
// An open step is enough to pop up, while the red point waits for one that can be claimed. As
// Steps knows no time, both ask IsRunning first.
bool CelebrationKaiHeiController::ShouldPopupPanel(DateTime now) { return IsRunning(now) && Steps().IsOpen(); }
bool CelebrationKaiHeiController::IsRed(DateTime now) { return IsRunning(now) && Steps().CanClaim(); }
EventProgress CelebrationKaiHeiController::Steps() { return Celebration_KaiHei::CalcProgresses(*myInfo, Me()); }

class CelebrationValentinesDayController : public Base {
 public:
  bool ShouldPopupPanel(DateTime now) override;
  COMPONENT(CelebrationValentinesDayController, CelebrationControllerBase)
};

bool CelebrationValentinesDayController::ShouldPopupPanel(DateTime now) {
  auto progress = Celebration_ValentinesDay::CalcProgresses(now, *myInfo, Me());
  // With a MaxRewardCount of 3 it pops up at a finishCount of 0, 1 or 2, and no more at 3.
  return progress.started && progress.finishCount < Config<ValentinesDayConfig>().MaxRewardCount;
}

// ---- paying and buying

class CelebrationChargeRewardController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationChargeRewardController, CelebrationControllerBase)
};

void CelebrationChargeRewardController::Started() { UpdateRedOnStateChange(); }

// Whether the player has claimed the step's reward and won all prizes of its wheel. A step without a wheel is never
// used up, as nobody can have spun it: an event of such steps may pop up until it ends.
static bool IsUsedUp(const PlayerChargeRewardInfo& info, const ChargeRewardConfig& cfg, int32_t step) {
  // Find gives null when the player has won nothing on this step's wheel, so `won` has to be
  // tested before its size is read.
  auto* won = info.RewardsGot2.Find(step);
  // Both halves must be done: with the reward claimed and 7 of 8 prizes won, the step isn't used
  // up. The >= also covers a player who has won more prizes than the table lists now.
  return info.RewardsGot.contains(step) && won && won->size() >= cfg.Rewards[step].RewardIds.size();
}

bool CelebrationChargeRewardController::ShouldPopupPanel(DateTime now) {
  if (!IsRunning(now)) return false;
  auto& cfg = Config<ChargeRewardConfig>();
  auto info = StateOf<PlayerChargeRewardInfo>(*this);
  // Also keeps null away from IsUsedUp, which reads the state without a test.
  if (!info) return true;  // The player hasn't paid yet.
  // One step with something left is enough. With two wheels of 3 prizes and all rewards claimed, 3
  // and 2 prizes won still pop up, 3 and 3 don't. Settings without steps end in false.
  for (int32_t step = 0; step < cfg.Rewards.Count(); ++step)
    if (!IsUsedUp(*info, cfg, step)) return true;
  return false;
}

bool CelebrationChargeRewardController::IsRed(DateTime now) {
  auto& cfg = Config<ChargeRewardConfig>();
  auto info = StateOf<PlayerChargeRewardInfo>(*this);
  if (!IsRunning(now)) return false;
  // The popup asks what is left to win, the red point what can be taken now: a step's reward or a
  // prize from its wheel. Here a null state is handed on to the rules.
  bool canClaimReward = Celebration_ChargeReward::CalcProgresses(info, cfg).CanClaim();
  return canClaimReward || Celebration_ChargeReward::CanGetAnyReward2(info, cfg);  // Reward2 is a step's wheel.
}

class CelebrationFirstChargeController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  static bool CanShow();
  COMPONENT(CelebrationFirstChargeController, CelebrationControllerBase)
};

bool CelebrationFirstChargeController::ShouldShowPanel(DateTime now) { return Base::ShouldShowPanel(now) && CanShow(); }
bool CelebrationFirstChargeController::ShouldPopupPanel(DateTime now) { return IsRunning(now) && CanShow(); }

// Either sign of a payment hides the event, from the list and the popup alike. With HasPay unset,
// a PayAmount of 5.99 still shows it and 6 doesn't.
bool CelebrationFirstChargeController::CanShow() {
  constexpr double kFirstCharge = 6;  // A payment of this amount makes the player one who has paid.
  return !Me().HasPay && Me().PayAmount.ToDouble() < kFirstCharge;
}

class CelebrationGrowthFundController : public Base {
 public:
  void Started() override;
  void PlayerUpdateHandler() override;
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  EventProgress Steps();
  COMPONENT(CelebrationGrowthFundController, CelebrationControllerBase)

 private:
  void FollowLevel();
};

void CelebrationGrowthFundController::Started() {
  UpdateRedOn(MyEventManager::OnPlayerGrowthFundUpdate);
  FollowLevel();
}
// The player's data has been updated, so the red point is worked out again and the level is
// followed on whatever object is the main player now.
void CelebrationGrowthFundController::PlayerUpdateHandler() {
  UpdateRed();
  FollowLevel();
}

bool CelebrationGrowthFundController::ShouldShowPanel(DateTime now) {
  return Base::ShouldShowPanel(now) && Steps().IsOpen();
}

bool CelebrationGrowthFundController::ShouldPopupPanel(DateTime now) { return IsRunning(now) && Steps().CanClaim(); }
// Like the red point of the callback event, this goes by the base's listing test and not by
// IsRunning, while the popup wants the event to run.
bool CelebrationGrowthFundController::IsRed(DateTime now) { return Base::ShouldShowPanel(now) && Steps().CanClaim(); }
EventProgress CelebrationGrowthFundController::Steps() { return Celebration_GrowthFund::CalcProgresses(*myInfo, Me()); }

// The level event belongs to the player object and not to MyEventManager, so a subscription hears
// only of the object it was made on. That is why both Started and PlayerUpdateHandler call this.
// Without a main player nothing is attached, and a later PlayerUpdateHandler makes up for it.
void CelebrationGrowthFundController::FollowLevel() {
  if (auto& player = MeManager::MainPlayer()) player->OnLevelUpdate.Add(this, [this](Player&) { UpdateRed(); });
}

class CelebrationCollectionDiscountController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime now) override;
  // With collections 101 and 102, a player who owns only 101 still sees the offer; with both it
  // disappears from list and popup. For an empty list all_of is true, so an event without
  // collections isn't shown.
  bool AllHave() const;
  COMPONENT(CelebrationCollectionDiscountController, CelebrationControllerBase)
};

bool CelebrationCollectionDiscountController::ShouldShowPanel(DateTime now) {
  return Base::ShouldShowPanel(now) && !AllHave();
}

bool CelebrationCollectionDiscountController::ShouldPopupPanel(DateTime now) { return IsRunning(now) && !AllHave(); }

bool CelebrationCollectionDiscountController::AllHave() const {
  return std::ranges::all_of(Config<CollectionDiscountConfig>().CollectionIds, Owns);
}

// ---- exchanges

class CelebrationExchangeController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  // The ids of the exchanges that this event stands for: itself, or in the subclass those of a
  // list. Popup, red point and subscription all go through here, so the subclass overrides nothing
  // else.
  virtual List<int32_t> Exchanges() const;
  COMPONENT(CelebrationExchangeController, CelebrationControllerBase)

 private:
  using Rules = Celebration_Exchange;
  void FollowExchanges();
  bool AnyExchange(const std::function<bool(const CelebrationInfo&, const Player&)>& fits) const;
};

// Two things can change the answer of IsRed: the items the player owns, and the times left, which
// a finished exchange uses up.
void CelebrationExchangeController::Started() {
  UpdateRedOnItemChange();
  FollowExchanges();
}

// Doesn't ask for the items. The event pops up as long as one exchange has times left, even if the
// player can't pay for it yet.
bool CelebrationExchangeController::ShouldPopupPanel(DateTime now) {
  return IsRunning(now) && AnyExchange(Rules::HasTimesLeft);
}

bool CelebrationExchangeController::IsRed(DateTime now) {
  // All conditions have to hold for the same exchange: times left on one and items for another
  // give no red point. The comparison with myInfo is by address, so it works because AnyExchange
  // passes the table's own records and not copies.
  return IsRunning(now) && AnyExchange([this](const CelebrationInfo& cel, const Player& player) {
           // In a list, an exchange can be locked until another one has been done. For an event that is a single
           // exchange (myInfo), neither its page nor its red point asks for another one.
           return Rules::HasTimesLeft(cel, player) && Rules::HasItems(cel, player) &&
                  (myInfo == &cel || Rules::IsUnlocked(cel, player));
         });
}

List<int32_t> CelebrationExchangeController::Exchanges() const { return {myCelebrationId}; }

void CelebrationExchangeController::FollowExchanges() {
  // The ids are asked for when an exchange succeeds, not when the subscription is made. The test
  // for null comes first, as the event carries a reference that can be empty.
  MyEventManager::OnExchangeItemSuc.Add(this, [this](const Ref<CelebrationInfo>& cel) {
    if (cel && Exchanges().contains(cel->ID)) UpdateRed();
  });
}

bool CelebrationExchangeController::AnyExchange(
    const std::function<bool(const CelebrationInfo&, const Player&)>& fits) const {
  // The rules get the record of the exchange itself, not that of the list that contains it, so
  // each is judged by its own settings. One that fits is enough.
  return std::ranges::any_of(Exchanges(), [&](int32_t id) { return fits(*CelebrationManager::GetInfo(id), Me()); });
}

class CelebrationExchangeListController : public CelebrationExchangeController {
 public:
  List<int32_t> Exchanges() const override;
  COMPONENT(CelebrationExchangeListController, CelebrationExchangeController)
};

// These are ids of other rows. The list's own id isn't among them, unless its settings name it.
List<int32_t> CelebrationExchangeListController::Exchanges() const { return Config<ItemExchangeListInfo>().Ids; }

// ---- games

class CelebrationRollDiceController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime) override;
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationRollDiceController, CelebrationControllerBase)
};

// Its red point depends on owning the dice, which is an item, so a change of items is the trigger.
void CelebrationRollDiceController::Started() { UpdateRedOnItemChange(); }
bool CelebrationRollDiceController::ShouldPopupPanel(DateTime) { return false; }

bool CelebrationRollDiceController::IsRed(DateTime now) {
  return IsRunning(now) && Owns(Config<RollDiceConfig>().DiceId);
}

class CelebrationSpysiesController : public Base {
 public:
  void Started() override;
  bool IsRed(DateTime now) override;
  COMPONENT(CelebrationSpysiesController, CelebrationControllerBase)
};

// The coin is an item like the dice above, but this event also updates its red point when the
// player's state in it changes.
void CelebrationSpysiesController::Started() {
  UpdateRedOnStateChange();
  UpdateRedOnItemChange();
}

bool CelebrationSpysiesController::IsRed(DateTime now) {
  return IsRunning(now) && Owns(Config<SpysiesConfig>().CoinId);
}

class CelebrationYearMonsterController : public Base {
 public:
  void Started() override;
  bool ShouldPopupPanel(DateTime now) override;
  bool IsRed(DateTime now) override;
  bool HasNews(DateTime now) override;
  COMPONENT(CelebrationYearMonsterController, CelebrationControllerBase)
};

void CelebrationYearMonsterController::Started() {
  UpdateRedOnStateChange();
  UpdateRedOn(MyEventManager::OnTaskUpdate);
}

// Without a state from the server it doesn't pop up. A monster beaten on the day it came keeps the
// event quiet; on the next day IsDifferentDay is true and it pops up again.
bool CelebrationYearMonsterController::ShouldPopupPanel(DateTime now) {
  auto info = StateOf<PlayerYearMonsterInfo>(*this);
  // It has something to offer while the monster lives, and again with the monster of another day.
  return IsRunning(now) && info &&
         (!info->Monster->Dead ||
          Celebration_YearMonster::IsDifferentDay(now, TimeManager::ToDateTime(info->InitTime)));
}

// Needs a fight that isn't over and at least one card that the player can play now. A living
// monster alone gives no red point.
bool CelebrationYearMonsterController::IsRed(DateTime now) {
  auto info = StateOf<PlayerYearMonsterInfo>(*this);
  return IsRunning(now) && info && !info->IsOver() &&
         std::ranges::any_of(info->Me->Cards, [](auto& card) { return Celebration_YearMonster::CanPlay(Me(), *card); });
}

// The player's state still has the beaten monster, and so no red point, until he opens the page and the next one comes.
bool CelebrationYearMonsterController::HasNews(DateTime now) {
  auto info = StateOf<PlayerYearMonsterInfo>(*this);
  // For a dead monster ShouldPopupPanel comes down to the event running on another day. The test
  // of Dead has to stay: without it, each fight under way would count as news.
  return Base::HasNews(now) || (info && info->Monster->Dead && ShouldPopupPanel(now));
}

// Its red point follows from what all players have handed in, which only the server knows.
class CelebrationCarnivalController : public Base {
 public:
  void Started() override;
  void UpdateRed() override;
  // Receives the answer to AskCount and is where the red point gets set, some time after the
  // question.
  void OnTicketCountUpdate(int32_t count);
  COMPONENT(CelebrationCarnivalController, CelebrationControllerBase)

 private:
  void AskCount();
  Routine Poll();
  RoutineSlot myPoll;
};

void CelebrationCarnivalController::Started() {
  // News of the carnival asks for the count directly and leaves the poll as it is.
  MyEventManager::OnCarnivalUpdate.Add(this, &CelebrationCarnivalController::AskCount);
}

// Sets no red point itself. It starts the poll, whose first step is to ask the server; the result
// comes through OnTicketCountUpdate.
void CelebrationCarnivalController::UpdateRed() { Run(myPoll, Poll()); }

void CelebrationCarnivalController::OnTicketCountUpdate(int32_t count) {
  // The clock is read when the answer arrives, as the question may have gone out before
  // TicketEndTime. The end itself still counts.
  SetRed(Celebration_Common::Now() <= Config<CarnivalConfig>().TicketEndTime &&
         Celebration_Carnival::CalcProgresses(*myInfo, Me(), count).CanClaim());
}

void CelebrationCarnivalController::AskCount() {
  OperPlayerGetCarnivalTicketCount::DoOperation({this, &CelebrationCarnivalController::OnTicketCountUpdate});
}

Routine CelebrationCarnivalController::Poll() {
  // Asks first and waits afterwards, so the first answer doesn't take half a minute: questions go
  // out at about 0, 30 and 60 seconds. The loop has no end of its own and runs until the routine
  // is stopped from outside.
  for (;;) {
    AskCount();
    // The tickets of all players count, so their number grows while this player does nothing.
    co_await Seconds(30);
  }
}

// ---- those that never pop up

class CelebrationSnowBallController : public Base {
 public:
  bool ShouldPopupPanel(DateTime) override;
  COMPONENT(CelebrationSnowBallController, CelebrationControllerBase)
};

// Only the popup is switched off; listing and red point stay as the base has them.
bool CelebrationSnowBallController::ShouldPopupPanel(DateTime) { return false; }

class CelebrationMorveshController : public Base {
 public:
  bool ShouldPopupPanel(DateTime) override;
  COMPONENT(CelebrationMorveshController, CelebrationControllerBase)
};

bool CelebrationMorveshController::ShouldPopupPanel(DateTime) { return false; }

class CelebrationDirectLinkController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override;
  bool ShouldPopupPanel(DateTime) override;
  COMPONENT(CelebrationDirectLinkController, CelebrationControllerBase)
};

// Until ChannelManager is initialised the server isn't known, so a link without ShowForReview
// stays hidden. IsInit stands before CurrentServer so that the server is asked for only when there
// is one.
bool CelebrationDirectLinkController::ShouldShowPanel(DateTime now) {
  // On the server on which the stores review the app, only links that allow it are listed.
  return Base::ShouldShowPanel(now) && (Config<DirectLinkConfig>().ShowForReview ||
                                        (ChannelManager::IsInit() && !ChannelManager::CurrentServer().forReview));
}

bool CelebrationDirectLinkController::ShouldPopupPanel(DateTime) { return false; }

// ---- those that differ in nothing but their names

class CelebrationBuyPackageController : public Base {
 public:
  // The factory finds a class by its registered name, so a name that rows use needs its own class
  // even without behaviour of its own. If one is removed, rows that name it get an error in the
  // log and no controller.
  COMPONENT(CelebrationBuyPackageController, CelebrationControllerBase)
};
class CelebrationAllDiscountController : public Base {
 public:
  COMPONENT(CelebrationAllDiscountController, CelebrationControllerBase)
};
class CelebrationFanPaiController : public Base {
 public:
  COMPONENT(CelebrationFanPaiController, CelebrationControllerBase)
};
class CelebrationNiuDanController : public Base {
 public:
  COMPONENT(CelebrationNiuDanController, CelebrationControllerBase)
};
// Scripts tell what these two do, by replacing their steps: see HotFixLua/event_calendar.lua.
class CelebrationSimpleController : public Base {
 public:
  COMPONENT(CelebrationSimpleController, CelebrationControllerBase)
};
class CelebrationLuaController : public Base {
 public:
  COMPONENT(CelebrationLuaController, CelebrationControllerBase)
};

// ---- the names that a row can give

template <class... T>
static List<const ClassInfo*> Registered() {
  // Registration and the list of names come from the same type arguments, so a class can't be in
  // one and be forgotten in the other.
  RegisterClasses<T...>();
  return {&ClassOf<T>()...};
}

// A new controller that rows are to name has to be added here. The order doesn't matter, as the
// factory compares whole names.
static const auto sNamed =
    Registered<CelebrationSignInController, CelebrationSignInOldController, CelebrationNoviceTaskController,
               CelebrationReturnSignInController, CelebrationReturnTaskController, CelebrationReturnCallbackController,
               CelebrationFirstChargeController, CelebrationGrowthFundController, CelebrationDirectLinkController,
               CelebrationExchangeController, CelebrationExchangeListController, CelebrationTaskController,
               CelebrationBuyPackageController, CelebrationFanPaiController, CelebrationNiuDanController,
               CelebrationCollectionDiscountController, CelebrationAllDiscountController, CelebrationLuaController,
               CelebrationCarnivalController, CelebrationSnowBallController, CelebrationYearMonsterController,
               CelebrationRollDiceController, CelebrationEverydayRewardController, CelebrationChargeRewardController,
               CelebrationMorveshController, CelebrationSimpleController, CelebrationSpysiesController>();
// A row can't name these three. They are added by the event's type.
REGISTER_COMPONENT(CelebrationShareController)
REGISTER_COMPONENT(CelebrationKaiHeiController)
REGISTER_COMPONENT(CelebrationValentinesDayController)

CelebrationControllerBase* CelebrationControllerFactory::AddControllerComponent(Node& object, std::string_view name) {
  // The cast to Base relies on each class in sNamed being derived from it. Keep other components
  // out of that list.
  for (auto* kind : sNamed)
    if (kind->name == name) return static_cast<Base*>(object.Add(*kind));
  LogUtils::Error("AddControllerComponent 失败，name: {}，这里需要添加！", name);  // "It isn't in the list above."
  // The node then has no new controller, and the caller has to expect null.
  return nullptr;
}

CelebrationControllerBase* CelebrationControllerFactory::AddControllerComponent(Node& object,
                                                                                const CelebrationInfo& cel) {
  // The type decides only when the row names no controller; a name in the row goes first. Other
  // types go on to the lookup by name, where only the classes of sNamed can match.
  if (cel.Controller.empty()) {
    if (cel.Type == CelebrationType::Share) return object.Add<CelebrationShareController>();
    if (cel.Type == CelebrationType::KaiHei) return object.Add<CelebrationKaiHeiController>();
    if (cel.Type == CelebrationType::ValentinesDay) return object.Add<CelebrationValentinesDayController>();
  }
  return AddControllerComponent(object, cel.Controller);
}

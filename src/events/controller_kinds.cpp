// When each kind of event is listed, pops up, and has its red point.

#include "events/controllers.h"
#include "events/event_requests.h"
#include "events/event_rules.h"
#include "events/year_monster.h"
#include "model/game_player.h"
#include "startup/channel_manager.h"

namespace {

using Base = CelebrationControllerBase;

Player& Me() { return *MeManager::MainPlayer(); }
bool Owns(int32_t collectionId) { return Me().ExistCollection(collectionId); }

template <class T>
auto StateOf(const Base& controller) {
  return CelebrationUtils::GetCelebrationPlayerData<T>(Me(), controller.myCelebrationId);
}

}  // namespace

// ---- day by day

class CelebrationSignInController : public Base {
 public:
  void Started() override { Follow(MyEventManager::OnCelebrationSignInChanged); }
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now) && Days(now).IsOpen(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRed(now); }
  bool IsRed(DateTime now) override { return Days(now).CanClaim(); }
  virtual EventProgress Days(DateTime now) { return Celebration_SignInReward::CalcProgresses(now, *myInfo, Me()); }
  COMPONENT(CelebrationSignInController, CelebrationControllerBase)
};

class CelebrationSignInOldController : public CelebrationSignInController {
 public:
  void Started() override { Follow(MyEventManager::OnCelebrationSignInOldChanged); }
  EventProgress Days(DateTime now) override { return Celebration_SignInOldReward::CalcProgresses(now, *myInfo, Me()); }
  COMPONENT(CelebrationSignInOldController, CelebrationSignInController)
};

class CelebrationEverydayRewardController : public Base {
 public:
  void Started() override { FollowState(); }
  bool IsRed(DateTime now) override {
    return IsRunning(now) && Celebration_EverydayReward::CanGetReward(Celebration_Common::ToLocal(now), *myInfo,
                                                                      StateOf<PlayerEverydayRewardInfo>(*this));
  }
  COMPONENT(CelebrationEverydayRewardController, CelebrationControllerBase)
};

class CelebrationShareController : public Base {
 public:
  void Started() override { Follow(MyEventManager::OnCelebrationShareChanged); }
  bool ShouldPopupPanel(DateTime now) override { return Today(now).IsOpen(); }
  bool IsRed(DateTime now) override { return Today(now).CanClaim(); }
  EventProgress Today(DateTime now) { return Celebration_ShareReward::CalcProgresses(now, *myInfo, Me()); }
  COMPONENT(CelebrationShareController, CelebrationControllerBase)
};

// ---- tasks

class CelebrationNoviceTaskController : public Base {
 public:
  void Started() override { Follow(MyEventManager::OnTaskUpdate); }
  bool ShouldShowPanel(DateTime now) override {
    return Base::ShouldShowPanel(now) && AnyTask([](const TaskData& task) {
             return task.TaskState == TaskState::Working || task.TaskState == TaskState::Completed;
           });
  }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && ShouldShowPanel(now); }
  bool IsRed(DateTime) override { return AnyTask(&TaskData::CanGetReward); }
  COMPONENT(CelebrationNoviceTaskController, CelebrationControllerBase)

 private:
  bool AnyTask(const std::function<bool(const TaskData&)>& fits) const {
    auto& ids = Config<TaskRewardConfig>().TaskIds;
    return std::ranges::any_of(Me().Tasks, [&](auto& task) { return ids.contains(task->TaskClassId) && fits(*task); });
  }
};

class CelebrationTaskController : public CelebrationNoviceTaskController {
 public:
  bool ShouldShowPanel(DateTime now) override {
    return Config<TaskRewardConfig>().AlwaysShow ? Base::ShouldShowPanel(now)
                                                 : CelebrationNoviceTaskController::ShouldShowPanel(now);
  }
  bool IsRed(DateTime now) override { return IsRunning(now) && CelebrationNoviceTaskController::IsRed(now); }
  COMPONENT(CelebrationTaskController, CelebrationNoviceTaskController)
};

// ---- coming back, and friends

class CelebrationReturnSignInController : public CelebrationSignInOldController {
 public:
  bool ShouldShowPanel(DateTime now) override {
    return Me().IsInReturnActivity() && CelebrationSignInOldController::ShouldShowPanel(now) && NewDays(now).IsOpen();
  }
  bool IsRed(DateTime now) override { return Me().IsInReturnActivity() && NewDays(now).CanClaim(); }
  EventProgress NewDays(DateTime now) { return Celebration_SignInOldReward::CalcProgresses_New(now, *myInfo, Me()); }
  COMPONENT(CelebrationReturnSignInController, CelebrationSignInOldController)
};

class CelebrationReturnTaskController : public CelebrationNoviceTaskController {
 public:
  bool ShouldShowPanel(DateTime now) override {
    return Me().IsInReturnActivity() && CelebrationNoviceTaskController::ShouldShowPanel(now);
  }
  bool IsRed(DateTime now) override { return Me().IsInReturnActivity() && CelebrationNoviceTaskController::IsRed(now); }
  COMPONENT(CelebrationReturnTaskController, CelebrationNoviceTaskController)
};

class CelebrationReturnCallbackController : public Base {
 public:
  void Started() override { Follow(MyEventManager::OnPlayerReturnCallbackListUpdate); }
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now) && Steps().IsOpen(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && Steps().CanClaim(); }
  bool IsRed(DateTime now) override { return Base::ShouldShowPanel(now) && Steps().CanClaim(); }
  EventProgress Steps() { return Celebration_ReturnCallback::CalcProgresses(*myInfo, Me()); }
  COMPONENT(CelebrationReturnCallbackController, CelebrationControllerBase)
};

class CelebrationKaiHeiController : public Base {
 public:
  void Started() override { FollowState(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && Steps().IsOpen(); }
  bool IsRed(DateTime now) override { return IsRunning(now) && Steps().CanClaim(); }
  EventProgress Steps() { return Celebration_KaiHei::CalcProgresses(*myInfo, Me()); }
  COMPONENT(CelebrationKaiHeiController, CelebrationControllerBase)
};

class CelebrationValentinesDayController : public Base {
 public:
  bool ShouldPopupPanel(DateTime now) override {
    auto progress = Celebration_ValentinesDay::CalcProgresses(now, *myInfo, Me());
    return progress.started && progress.finishCount < Config<ValentinesDayConfig>().MaxRewardCount;
  }
  COMPONENT(CelebrationValentinesDayController, CelebrationControllerBase)
};

// ---- paying and buying

class CelebrationChargeRewardController : public Base {
 public:
  void Started() override { FollowState(); }
  bool ShouldPopupPanel(DateTime now) override {
    auto& steps = Config<ChargeRewardConfig>().Rewards;
    auto info = StateOf<PlayerChargeRewardInfo>(*this);
    bool open = !info;
    for (int32_t i = 0; !open && i < steps.Count(); ++i) {
      auto* drawn = info->RewardsGot2.Find(i);
      open = !info->RewardsGot.contains(i) || !drawn || drawn->size() < steps[i].RewardIds.size();
    }
    return open && IsRunning(now);
  }
  bool IsRed(DateTime now) override {
    auto& cfg = Config<ChargeRewardConfig>();
    auto info = StateOf<PlayerChargeRewardInfo>(*this);
    return IsRunning(now) && (Celebration_ChargeReward::CalcProgresses(info, cfg).CanClaim() ||
                              Celebration_ChargeReward::CanGetAnyReward2(info, cfg));
  }
  COMPONENT(CelebrationChargeRewardController, CelebrationControllerBase)
};

class CelebrationFirstChargeController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now) && CanShow(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && CanShow(); }
  static bool CanShow() {
    constexpr double kFirstCharge = 6;
    return !Me().HasPay && Me().PayAmount.ToDouble() < kFirstCharge;
  }
  COMPONENT(CelebrationFirstChargeController, CelebrationControllerBase)
};

class CelebrationGrowthFundController : public Base {
 public:
  void Started() override { Follow(MyEventManager::OnPlayerGrowthFundUpdate), FollowLevel(); }
  void PlayerUpdateHandler() override { UpdateRed(), FollowLevel(); }
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now) && Steps().IsOpen(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && Steps().CanClaim(); }
  bool IsRed(DateTime now) override { return Base::ShouldShowPanel(now) && Steps().CanClaim(); }
  EventProgress Steps() { return Celebration_GrowthFund::CalcProgresses(*myInfo, Me()); }
  COMPONENT(CelebrationGrowthFundController, CelebrationControllerBase)

 private:
  void FollowLevel() {
    if (auto& player = MeManager::MainPlayer()) player->OnLevelUpdate.Add(this, [this](Player&) { UpdateRed(); });
  }
};

class CelebrationCollectionDiscountController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now) && !AllHave(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && !AllHave(); }
  bool AllHave() const { return std::ranges::all_of(Config<CollectionDiscountConfig>().CollectionIds, Owns); }
  COMPONENT(CelebrationCollectionDiscountController, CelebrationControllerBase)
};

// ---- exchanges

class CelebrationExchangeController : public Base {
 public:
  void Started() override { FollowItems(), FollowExchanges(); }
  bool ShouldPopupPanel(DateTime now) override { return IsRunning(now) && AnyExchange(Rules::HasTimesLeft); }
  bool IsRed(DateTime now) override {
    return IsRunning(now) && AnyExchange([this](const CelebrationInfo& cel, const Player& player) {
             return Rules::HasTimesLeft(cel, player) && Rules::HasItems(cel, player) &&
                    (myInfo == &cel || Rules::IsUnlocked(cel, player));
           });
  }
  virtual List<int32_t> Exchanges() const { return {myCelebrationId}; }
  COMPONENT(CelebrationExchangeController, CelebrationControllerBase)

 private:
  using Rules = Celebration_Exchange;
  void FollowExchanges() {
    MyEventManager::OnExchangeItemSuc.Add(this, [this](const Ref<CelebrationInfo>& cel) {
      if (cel && Exchanges().contains(cel->ID)) UpdateRed();
    });
  }
  bool AnyExchange(const std::function<bool(const CelebrationInfo&, const Player&)>& fits) const {
    return std::ranges::any_of(Exchanges(), [&](int32_t id) { return fits(*CelebrationManager::GetInfo(id), Me()); });
  }
};

class CelebrationExchangeListController : public CelebrationExchangeController {
 public:
  List<int32_t> Exchanges() const override { return Config<ItemExchangeListInfo>().Ids; }
  COMPONENT(CelebrationExchangeListController, CelebrationExchangeController)
};

// ---- games

class CelebrationRollDiceController : public Base {
 public:
  void Started() override { FollowItems(); }
  bool ShouldPopupPanel(DateTime) override { return false; }
  bool IsRed(DateTime now) override { return IsRunning(now) && Owns(Config<RollDiceConfig>().DiceId); }
  COMPONENT(CelebrationRollDiceController, CelebrationControllerBase)
};

class CelebrationSpysiesController : public Base {
 public:
  void Started() override { FollowState(), FollowItems(); }
  bool IsRed(DateTime now) override { return IsRunning(now) && Owns(Config<SpysiesConfig>().CoinId); }
  COMPONENT(CelebrationSpysiesController, CelebrationControllerBase)
};

class CelebrationYearMonsterController : public Base {
 public:
  void Started() override { FollowState(), Follow(MyEventManager::OnTaskUpdate); }
  bool ShouldPopupPanel(DateTime now) override {
    auto info = StateOf<PlayerYearMonsterInfo>(*this);
    return IsRunning(now) && info &&
           (!info->Monster->Dead || Celebration_YearMonster::IsDifferentDay(now, TimeManager::ToDateTime(info->InitTime)));
  }
  bool IsRed(DateTime now) override {
    auto info = StateOf<PlayerYearMonsterInfo>(*this);
    return IsRunning(now) && info && !info->IsOver() &&
           std::ranges::any_of(info->Me->Cards, [](auto& card) { return Celebration_YearMonster::CanPlay(Me(), *card); });
  }
  COMPONENT(CelebrationYearMonsterController, CelebrationControllerBase)
};

// Its red point follows from what all players have handed in, which only the server knows.
class CelebrationCarnivalController : public Base {
 public:
  void Started() override { MyEventManager::OnCarnivalUpdate.Add(this, &CelebrationCarnivalController::AskCount); }
  void UpdateRed() override { Run(myPoll, Poll()); }
  void OnTicketCountUpdate(int32_t count) {
    SetRed(Celebration_Common::Now() <= Config<CarnivalConfig>().TicketEndTime &&
           Celebration_Carnival::CalcProgresses(*myInfo, Me(), count).CanClaim());
  }
  COMPONENT(CelebrationCarnivalController, CelebrationControllerBase)

 private:
  void AskCount() {
    OperPlayerGetCarnivalTicketCount::DoOperation({this, &CelebrationCarnivalController::OnTicketCountUpdate});
  }
  Routine Poll() {
    for (;;) {
      AskCount();
      co_await Seconds(30);
    }
  }
  RoutineSlot myPoll;
};

// ---- those that never pop up

class CelebrationSnowBallController : public Base {
 public:
  bool ShouldPopupPanel(DateTime) override { return false; }
  COMPONENT(CelebrationSnowBallController, CelebrationControllerBase)
};

class CelebrationMorveshController : public Base {
 public:
  bool ShouldPopupPanel(DateTime) override { return false; }
  COMPONENT(CelebrationMorveshController, CelebrationControllerBase)
};

class CelebrationDirectLinkController : public Base {
 public:
  bool ShouldShowPanel(DateTime now) override {
    return Base::ShouldShowPanel(now) &&
           (Config<DirectLinkConfig>().ShowForReview || (ChannelManager::IsInit() && !ChannelManager::Server().forReview));
  }
  bool ShouldPopupPanel(DateTime) override { return false; }
  COMPONENT(CelebrationDirectLinkController, CelebrationControllerBase)
};

// ---- those that go by their windows alone

class CelebrationBuyPackageController : public Base {
  COMPONENT(CelebrationBuyPackageController, CelebrationControllerBase)
};
class CelebrationAllDiscountController : public Base {
  COMPONENT(CelebrationAllDiscountController, CelebrationControllerBase)
};
class CelebrationFanPaiController : public Base {
  COMPONENT(CelebrationFanPaiController, CelebrationControllerBase)
};
class CelebrationNiuDanController : public Base {
  COMPONENT(CelebrationNiuDanController, CelebrationControllerBase)
};

// These two have steps of their own, so that a script can replace them for the one kind.
class CelebrationSimpleController : public Base {
 public:
  void Init() override { Base::Init(); }
  void Started() override {}
  void Destroyed() override {}
  void OnLobbyUIInited() override { Base::OnLobbyUIInited(); }
  void PlayerUpdateHandler() override { Base::PlayerUpdateHandler(); }
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now); }
  bool ShouldPopupPanel(DateTime now) override { return Base::ShouldPopupPanel(now); }
  void UpdateRed() override { Base::UpdateRed(); }
  COMPONENT(CelebrationSimpleController, CelebrationControllerBase)
};

class CelebrationLuaController : public Base {
 public:
  void Init() override { Base::Init(); }
  void Started() override {}
  void Destroyed() override {}
  void OnLobbyUIInited() override { Base::OnLobbyUIInited(); }
  void PlayerUpdateHandler() override { Base::PlayerUpdateHandler(); }
  bool ShouldShowPanel(DateTime now) override { return Base::ShouldShowPanel(now); }
  bool ShouldPopupPanel(DateTime now) override { return Base::ShouldPopupPanel(now); }
  void UpdateRed() override { Base::UpdateRed(); }
  COMPONENT(CelebrationLuaController, CelebrationControllerBase)
};

// ---- the names that a row can give

template <class... T>
static List<const ClassInfo*> Registered() {
  RegisterClasses<T...>();
  return {&ClassOf<T>()...};
}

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
REGISTER_COMPONENT(CelebrationShareController)
REGISTER_COMPONENT(CelebrationKaiHeiController)
REGISTER_COMPONENT(CelebrationValentinesDayController)

CelebrationControllerBase* CelebrationControllerFactory::AddControllerComponent(Node& object, std::string_view name) {
  for (auto* kind : sNamed)
    if (kind->name == name) return static_cast<Base*>(object.Add(*kind));
  LogUtils::Error("AddControllerComponent 失败，name: {}，这里需要添加！", name);
  return nullptr;
}

CelebrationControllerBase* CelebrationControllerFactory::AddControllerComponent(Node& object,
                                                                                const CelebrationInfo& cel) {
  if (cel.Controller.empty()) {
    if (cel.Type == CelebrationType::Share) return object.Add<CelebrationShareController>();
    if (cel.Type == CelebrationType::KaiHei) return object.Add<CelebrationKaiHeiController>();
    if (cel.Type == CelebrationType::ValentinesDay) return object.Add<CelebrationValentinesDayController>();
  }
  return AddControllerComponent(object, cel.Controller);
}

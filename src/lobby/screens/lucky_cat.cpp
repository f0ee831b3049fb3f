// The cat beside the robot shows the player's monthly cards, and what waits to be collected.

#include "account/me.h"
#include "engine/frame_time.h"
#include "events/event_rules.h"
#include "lobby/screens/lobby_scene.h"
#include "net/my_event_manager.h"
#include "progression/battle_pass.h"
#include "progression/task_manager.h"
#include "protocol/source_operate.h"
#include "shop/monthly_rewards.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/player_ui_base.h"
#include "ui/windows/window_name.h"

CONSTANTS(CatState, None = 0, HaveLittleFish = 1, HaveCatFood = 2, HaveDiamond = 4, HaveOtherReward = 8)

class LuckyCatModel : public PlayerUIBase {
 public:
  void UpdateState(int32_t state);
  void OnCeleBtnClick();
  void Created() override;
  void Enabled() override { inited = false; }
  COMPONENT(LuckyCatModel, PlayerUIBase, myBtn, myCeleBtn, catBowlAnim, catLittleFish, catFood, catBowl, catLuckyEff,
            catCanOpenEff, catOpenEff, myBookEff, myBattleTaskTypes)

 private:
  void HandlePlayerUpdate() override;
  void ItemUpdateHandler(Player& player, PlayerItemType type, DCSourceOperate source, int32_t delta);
  void RefreshBook();
  void OnClick();
  void Collected(const Map<PlayerItemType, int32_t>& rewards);
  Weak<LobbyModelButton> myBtn, myCeleBtn;  // the cat, and what it wears during an event
  Weak<Animator> catBowlAnim;
  Weak<Node> catLittleFish, catFood, catBowl, catLuckyEff, catCanOpenEff, catOpenEff;
  List<Weak<Node>> myBookEff;
  List<TaskType> myBattleTaskTypes;
  int32_t catState = CatState::None;
  bool inited = false;
  bool myOpening = false;     // the next change waits for the bowl's animation
  double myCollectTime = -1;  // when the player last got something, by FrameTime::realNow
  SingleRequest myRequest;    // Until its reply has come, further taps send nothing.
};

class LuckyCat : public SceneInstance<LuckyCat, PlayerUIBase> {
 public:
  static constexpr int32_t LittleFishId = 1000, CatFoodId = 1001;  // the cards' products
  void UpdateState();
  void Created() override { SetInstance(); }
  void Enabled() override { Run(KeepUpdating()); }
  COMPONENT(LuckyCat, PlayerUIBase, myModel, CeleRelativeGo)

 private:
  void HandlePlayerUpdate() override;
  Routine KeepUpdating();
  Weak<LuckyCatModel> myModel;
  Weak<Node> CeleRelativeGo;  // what it wears during an event
};

REGISTER_COMPONENT(LuckyCatModel)
REGISTER_COMPONENT(LuckyCat)

// Called with each new record of the player, as after a reconnect.
void LuckyCat::HandlePlayerUpdate() {
  Me().OnMonthlyRewardInfoUpdate.Add(this, &LuckyCat::UpdateState);
  UpdateState();
}

// Cards run out and daily rewards fall due without any news from the server, so the cat looks every few seconds.
Routine LuckyCat::KeepUpdating() {
  for (;;) {
    co_await Seconds(5);
    if (MeManager::MainPlayer()) UpdateState();
  }
}

// HaveDiamond stands for anything that the player can collect now.
void LuckyCat::UpdateState() {
  int32_t state = CatState::None;
  int64_t now = TimeManager::GetTime();
  for (auto& [id, card] : Me().MonthlyRewardInfos) {
    if (now < card->ExpireTime && card->ProductId == LittleFishId) state |= CatState::HaveLittleFish;
    if (now < card->ExpireTime && card->ProductId == CatFoodId) state |= CatState::HaveCatFood;
    if (MonthlyRewardUtils::CalcMissedMonthlyRewardNum(*card, now) >= 1) state |= CatState::HaveDiamond;
  }
  // An event can give gold every day. The cat then has something for players without a card, too.
  bool isEventOn = false;
  bool canGetGold = false;
  auto config = Celebration_MonthlyCard::Check1(Celebration_Common::Now(), Me(), isEventOn, canGetGold);
  if (isEventOn && Me().MonthlyRewardInfos.empty())
    state = CatState::HaveOtherReward | (canGetGold ? CatState::HaveDiamond : CatState::None);
  // The event names what the cat wears while it runs.
  Parts::Show(CeleRelativeGo, config && config->ShowLobbyGo == CeleRelativeGo->name);
  myModel->UpdateState(state);
}

void LuckyCatModel::Created() {
  myBtn->OnClick.Add(this, &LuckyCatModel::OnClick);
  myCeleBtn->OnClick.Add(this, &LuckyCatModel::OnCeleBtnClick);
  // The book beside the cat tells of the battle pass and its tasks.
  MyEventManager::OnTaskUpdate.Add(this, &LuckyCatModel::RefreshBook);
  MyEventManager::OnBattleRewardRecived.Add(this, &LuckyCatModel::RefreshBook);
}

void LuckyCatModel::HandlePlayerUpdate() {
  Me().OnPlayerItemUpdate.Add(this, &LuckyCatModel::ItemUpdateHandler);
  RefreshBook();
}

void LuckyCatModel::ItemUpdateHandler(Player&, PlayerItemType type, DCSourceOperate, int32_t /*delta*/) {
  if (type == PlayerItemType::BattleExp) RefreshBook();
}

// `state` has flags of CatState. With HaveDiamond, the player can open the bowl and collect something.
void LuckyCatModel::UpdateState(int32_t state) {
  if (inited && state == catState) return;
  // The player has just collected something, which has changed the state, and the bowl is still opening. The cat looks
  // again in a few seconds, and shows the new state then.
  if (myOpening) {
    myOpening = false;
    return;
  }
  inited = true;
  catState = state;
  bool canOpen = state & CatState::HaveDiamond;
  catLittleFish->SetActive(state & CatState::HaveLittleFish);
  catFood->SetActive(state & CatState::HaveCatFood);
  catBowl->SetActive(state & (CatState::HaveDiamond | CatState::HaveLittleFish | CatState::HaveCatFood));
  if (!catBowl->IsActive()) return;
  catOpenEff->SetActive(false);
  catCanOpenEff->SetActive(canOpen);
  catLuckyEff->SetActive(!canOpen);
  catBowlAnim->Play(canOpen ? "canOpen" : "lucky");
}

// The book beside the cat sparkles while a reward of the battle pass or of its tasks can be claimed.
void LuckyCatModel::RefreshBook() {
  auto waits = [this](const Ref<TaskData>& task) {
    return task->Info() && myBattleTaskTypes.contains(task->Info()->TaskType) && task->CanGetReward();
  };
  Parts::Show(myBookEff, std::ranges::any_of(Me().Tasks, waits) || !BattleRewardManager::AllCanGetLevels(Me()).empty());
}

static void OpenBattlePass() { WindowManager::Instance()->Popup(WindowName::BATTLE_PASS__PANEL); }

// Collects what the monthly cards have for the player. If nothing waits, the cat leads to the battle pass.
void LuckyCatModel::OnClick() {
  constexpr double kOpens = 1;  // seconds for which the player watches the bowl open; taps don't count meanwhile
  if (FrameTime::realNow - myCollectTime < kOpens) return;
  if (catState & CatState::HaveDiamond)
    myRequest.Run([this] { OperPlayerReceiveMonthlyReward::DoOperation({this, &LuckyCatModel::Collected}); });
  else
    OpenBattlePass();
}

// Without rewards there was nothing to collect after all, or the request has failed.
void LuckyCatModel::Collected(const Map<PlayerItemType, int32_t>& rewards) {
  if (rewards.empty()) return OpenBattlePass();
  myOpening = true;
  myCollectTime = FrameTime::realNow;
  catOpenEff->SetActive(true);
  catBowlAnim->Play("open");
}

void LuckyCatModel::OnCeleBtnClick() { Prompts::Tell("luckycat_yuandan"); }

// The games of luck: cards to turn, a die to roll, and a light that runs round a board.

#include "core/random_utils.h"
#include "events/screens/event_page.h"
#include "lobby/lobby_ui_root.h"
#include "ui/controls/quick_taps.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/widget_sound.h"
#include "ui/widgets/script_data.h"

using namespace event_page;

// ---- cards

class CelebrationFanPaiPanelItem : public CelebrationItem {
 public:
  void Created() override;
  void Init(const Ref<PlayerFanPaiResult>& turned, const Ref<Texture>& back);  // `turned` is null for a hidden card.
  COMPONENT(CelebrationFanPaiPanelItem, CelebrationItem, myBtn, myRewardParent, myBg)

 private:
  void OnBtnClick();
  void ConfirmFanPai();
  Weak<Button> myBtn;
  Weak<Node> myRewardParent;
  Weak<RawImage> myBg;
};
REGISTER_COMPONENT(CelebrationFanPaiPanelItem)

void CelebrationFanPaiPanelItem::Created() { myBtn->OnClick.Add(this, &CelebrationFanPaiPanelItem::OnBtnClick); }

void CelebrationFanPaiPanelItem::Init(const Ref<PlayerFanPaiResult>& turned, const Ref<Texture>& back) {
  myBg->texture = back;
  Parts::Show(myBtn, !turned);
  myRewardParent->SetActive(bool(turned));
  if (!turned) return;
  Reward items;  // The list holds an item's id, its amount, the next item's id, and so on.
  for (size_t i = 0; i + 1 < turned->Items.size(); i += 2) items[turned->Items[i]] += turned->Items[i + 1];
  ShowItems(*myRewardParent, items);
}

void CelebrationFanPaiPanelItem::OnBtnClick() {
  auto& cfg = myPanel->Config<FanPaiConfig>();
  if (Me().GetCollectionAmount(cfg.CostId) < cfg.CostCount) return Prompts::Tell("fanpai_no_item");
  Prompts::Ask({this, &CelebrationFanPaiPanelItem::ConfirmFanPai}, "fanpai_confirm");
}

void CelebrationFanPaiPanelItem::ConfirmFanPai() {
  auto showRewards = [done = myPanel->ClaimCallback()](auto& rewards, auto& finalReward) {
    done(rewards);
    LobbyUIRoot::PopupRewardInQueue(finalReward);  // Only the last card gives one.
  };
  myRequest.Run([&] { OperPlayerFanPai::FanPai(myPanel->myCelebrationId, myIndex, showRewards); });
}

class CelebrationFanPaiPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationFanPaiPanel, CelebrationPanelBase, myRefreshBtn, myParent, myCount, myFinalRewardParent, myBgs)

 private:
  void RefreshImpl() override;
  void OnRefreshClick();
  Weak<Button> myRefreshBtn;
  Weak<Node> myParent, myFinalRewardParent;
  Weak<Label> myCount;
  List<Ref<Texture>> myBgs;  // the back of each card
};
REGISTER_COMPONENT(CelebrationFanPaiPanel)

void CelebrationFanPaiPanel::Created() { myRefreshBtn->OnClick.Add(this, &CelebrationFanPaiPanel::OnRefreshClick); }

void CelebrationFanPaiPanel::RefreshImpl() {
  auto& cfg = Config<FanPaiConfig>();
  auto info = State<PlayerFanPaiInfo>();
  // RuleIds has an entry for each card. What the card hides is up to the server.
  FillItems<CelebrationFanPaiPanelItem>(*myParent, cfg.RuleIds, [&](auto& card, int32_t) {
    card.Init(info ? info->Dict.Get(card.Index()) : nullptr, myBgs[card.Index()]);
  });
  SetUsable(*myRefreshBtn, info && !info->Dict.empty());  // Before the first turn a shuffle would be paid for nothing.
  myCount->text = ToText(Me().GetCollectionAmount(cfg.CostId));
  ShowItems(*myFinalRewardParent, RewardOf(cfg.FinalRewardId));
}

void CelebrationFanPaiPanel::OnRefreshClick() {
  if (myRequest.IsBusy()) return;  // The cards are being shuffled.
  auto& cfg = Config<FanPaiConfig>();
  auto shuffle = [this] {
    auto ask = [this] { OperPlayerFanPai::Refresh(myCelebrationId, {this, &CelebrationFanPaiPanel::Refresh}); };
    myRequest.Run(ask);
  };
  auto info = State<PlayerFanPaiInfo>();
  bool areAllTurned = info && info->Dict.size() >= cfg.RuleIds.size();
  if (areAllTurned) return shuffle();  // It is free then.
  Prompts::Ask({this, shuffle}, "fanpai_buy_confirm", cfg.RefreshMoney);
}

// ---- boards

static Node& PartOf(Node& cell, std::string_view name) { return *Ptr(cell.Get<ScriptData>()->Get(name)); }

// Shows an item in a cell of a board. `countPart` names the cell's part for the amount.
static void ShowInCell(Node& cell, std::pair<int32_t, int32_t> item, Vector2 scale, std::string_view countPart) {
  auto [id, amount] = item;
  auto& view = *ShowBareItem(cell, id, amount).node;
  view.SetLocalScale({scale.x, scale.y, 1});
  auto& count = PartOf(cell, countPart);
  count.SetActive(amount > 1);
  count.SetAsLastSibling();  // over the item's picture
  LabelOf(&count).text = ToText(amount);
}

class CelebrationRollDicePanel : public CelebrationDrawPanel {
 public:
  void Created() override;
  COMPONENT(CelebrationRollDicePanel, CelebrationDrawPanel, myBtn, myDiceImg, myParent, myItemIndex, myItemScale,
            myCount, myDice, myDiceAni, myDiceAniInterval, myDiceAniCount, myStepSound)

 private:
  void Build();
  void RefreshImpl() override;
  int32_t CurrentCell() const;
  void SelectIndex(int32_t index);
  void OnClick();
  Routine ShowResult(int32_t rollResult, int32_t oldIndex, int32_t newIndex);

  Weak<Button> myBtn;
  Weak<Picture> myDiceImg;
  Weak<Node> myParent;
  List<int32_t> myItemIndex;  // which children of myParent are cells, in the order in which the marker passes them
  Vector2 myItemScale{1, 1};
  Weak<Label> myCount;
  List<Ref<Sprite>> myDice;       // the die's six faces
  List<Ref<Sprite>> myDiceAni;    // pictures of the rolling die
  float myDiceAniInterval = 0;    // seconds for each of them
  int32_t myDiceAniCount = 0;     // how often they are all shown
  Weak<WidgetSound> myStepSound;  // heard while the die rolls, and with each step of the marker
  List<Weak<Node>> myList;        // the cells
  QuickTaps myTaps;
};
REGISTER_COMPONENT(CelebrationRollDicePanel)

void CelebrationRollDicePanel::Created() {
  myBtn->OnClick.Add(this, &CelebrationRollDicePanel::OnClick);
  // A grid would move the cells together where a child between them is hidden. So it is switched off, and they stay
  // where the template has them.
  if (auto grid = myParent->Get<GridGroup>()) grid->SetEnabled(false);
  for (auto* child : myParent->Children()) child->SetActive(myItemIndex.contains(child->SiblingIndex()));
}

void CelebrationRollDicePanel::Build() {
  auto& rewards = Config<RollDiceConfig>().Rewards;
  if (rewards.size() != myItemIndex.size()) LogUtils::Error("cfg.Rewards.Count != myItemIndex.Count");
  for (size_t i = 0; i < std::min(rewards.size(), myItemIndex.size()); ++i) {
    int32_t child = myItemIndex[i];  // Not all children of myParent are cells.
    auto& cell = *myList.emplace_back(&ChildAt(myParent, child));
    if (auto& reward = RewardOf(rewards[i]); !reward.empty()) ShowInCell(cell, *reward.begin(), myItemScale, "Num");
    PartOf(cell, "Mark").SetAsLastSibling();
  }
}

void CelebrationRollDicePanel::RefreshImpl() {
  if (myList.empty()) Build();
  myCount->text = ToText(Me().GetCollectionAmount(Config<RollDiceConfig>().DiceId));
  SelectIndex(CurrentCell());
  myDiceImg->sprite = myDice[0];  // Until the next roll the die shows a one.
}

int32_t CelebrationRollDicePanel::CurrentCell() const {
  auto info = State<PlayerRollDiceInfo>();
  return info && CelebrationUtils::CheckIndex(info->Index, myList.size(), "a board's cell") ? info->Index : 0;
}

void CelebrationRollDicePanel::SelectIndex(int32_t index) {
  for (int32_t i = 0; i < myList.Count(); ++i)
    for (auto* part : {"Mark", "Sel"}) PartOf(*myList[i], part).SetActive(i == index);
}

void CelebrationRollDicePanel::OnClick() {
  if (myTaps.IsSecond()) return;
  auto rolled = [this, from = CurrentCell()](const PlayerRollDiceResponse& rep) {
    myCount->text = ToText(Me().GetCollectionAmount(Config<RollDiceConfig>().DiceId));
    ShowRewardsAfter(rep.CollectionList, ShowResult(rep.RollResult, from, CurrentCell()));
  };
  myRequest.Run([&] { OperPlayerRollDice::DoOperation(myCelebrationId, {this, rolled}); });
}

Routine CelebrationRollDicePanel::ShowResult(int32_t rollResult, int32_t oldIndex, int32_t newIndex) {
  for (int32_t round = 0; round < myDiceAniCount; ++round) {
    myStepSound->Play();
    for (auto& frame : myDiceAni) {
      myDiceImg->sprite = frame;
      co_await Seconds(myDiceAniInterval);
    }
  }
  if (CelebrationUtils::CheckIndex(int64_t{rollResult} - 1, myDice.size(), "a die's face"))
    myDiceImg->sprite = myDice[rollResult - 1];
  co_await Seconds(0.5);  // The player reads the number.

  // The marker goes on, cell by cell.
  SelectIndex(oldIndex);
  for (int32_t cell = oldIndex; cell != newIndex;) {
    co_await Seconds(0.3);
    cell = (cell + 1) % myList.Count();
    SelectIndex(cell);
    myStepSound->Play();
  }
}

class CelebrationSpysiesPanel : public CelebrationDrawPanel {
 public:
  void Created() override;
  COMPONENT(CelebrationSpysiesPanel, CelebrationDrawPanel, myLuckyDrawItems, myLuckyDrawMasks, myLuckyDrawBtn,
            myDrawParam, myItemScale, myLeftCount, myStepSound)

 private:
  struct DrawParam {
    // Seconds for a step: of the first one, and of the fastest. Each step takes myAccer less than the one before, and
    // at the end myDecer more.
    float myInitSpeed = 0, myMaxSpeed = 0, myAccer = 0, myDecer = 0;
    int32_t myRound = 0;  // laps before the last one
    // The number of steps at the end that get slower is drawn from the first of these up to, but not including, the
    // second.
    int32_t myStartDecerGrids = 0, myStartDecerGridt = 1;
    DESCRIBE(DrawParam, myInitSpeed, myMaxSpeed, myAccer, myDecer, myRound, myStartDecerGrids, myStartDecerGridt)
  };
  const SpysiesConfig& Board() const;
  int32_t KnownCell(int32_t cell) const;  // the same cell; 0, and logged, if the board doesn't have it
  void MoveTo(int32_t cell);
  int32_t ShowCoins();
  void RefreshImpl() override;
  void OnLuckyDrawClick();
  Routine ShowResult(int32_t newIndex);

  Weak<Node> myLuckyDrawItems, myLuckyDrawMasks;
  Weak<Button> myLuckyDrawBtn;
  DrawParam myDrawParam;
  Vector2 myItemScale{1, 1};
  Weak<Label> myLeftCount;
  Weak<WidgetSound> myStepSound;  // heard with each step of the light
  bool inited = false;            // The cells show their rewards.
  int32_t Index = 0;              // the cell where the light is
};
REGISTER_COMPONENT(CelebrationSpysiesPanel)

void CelebrationSpysiesPanel::Created() {
  myLuckyDrawBtn->OnClick.Add(this, &CelebrationSpysiesPanel::OnLuckyDrawClick);
}

const SpysiesConfig& CelebrationSpysiesPanel::Board() const { return Config<SpysiesConfig>(); }

int32_t CelebrationSpysiesPanel::KnownCell(int32_t cell) const {
  return CelebrationUtils::CheckIndex(cell, Board().Rewards.size(), "a draw's cell") ? cell : 0;
}

void CelebrationSpysiesPanel::MoveTo(int32_t cell) {
  PartOf(ChildAt(myLuckyDrawItems, Index), "Mark").SetActive(false);
  Index = cell;
  PartOf(ChildAt(myLuckyDrawItems, Index), "Mark").SetActive(true);
}

// Returns how many coins the player has left.
int32_t CelebrationSpysiesPanel::ShowCoins() {
  int32_t coins = Me().GetCollectionAmount(Board().CoinId);
  myLeftCount->text = ToText(coins);
  return coins;
}

void CelebrationSpysiesPanel::RefreshImpl() {
  auto info = State<PlayerSpysiesInfo>();
  auto& cells = Board().Rewards;
  if (!inited) {
    inited = true;
    MoveTo(info ? KnownCell(info->CurrentIndex) : 0);  // Later the light stays where its last run has ended.
    for (int32_t i = 0; i < cells.Count(); ++i) {
      for (auto& item : RewardOf(cells[i].RewardId))
        ShowInCell(ChildAt(myLuckyDrawItems, i), item, myItemScale, "Count");
    }
  }
  for (int32_t i = 0; i < cells.Count(); ++i)
    ChildAt(myLuckyDrawMasks, i).SetActive(Celebration_Spysies::IsExhausted(Board(), info, i));
  SetUsable(*myLuckyDrawBtn, ShowCoins() > 0);
}

void CelebrationSpysiesPanel::OnLuckyDrawClick() {
  // Until Refresh: ShowRewardsAfter calls it after the animation, and an error at once.
  SetUsable(*myLuckyDrawBtn, false);
  auto drawn = [this](const SpysiesRewardResponse& rep) {
    ShowCoins();
    ShowRewardsAfter(rep.CollectionList, ShowResult(KnownCell(rep.DrawIndex)));
  };
  OperPlayerCelebrationOp::SpysiesLuckyDraw(myCelebrationId, {this, drawn}, {this, &CelebrationSpysiesPanel::Refresh});
}

// The light runs around the board, faster and faster, then slows down and stops on the cell that was drawn.
Routine CelebrationSpysiesPanel::ShowResult(int32_t newIndex) {
  auto& param = myDrawParam;
  int32_t cells = Board().Rewards.Count();
  int32_t slowSteps = RandomUtils::Range(param.myStartDecerGrids, param.myStartDecerGridt);  // at the end
  int32_t stepsInLastLap = (newIndex + cells - 1 - Index) % cells + 1;  // at least one, up to a whole lap
  float wait = param.myInitSpeed;  // Here the speeds are seconds from one cell to the next.
  for (int32_t stepsLeft = stepsInLastLap + param.myRound * cells; stepsLeft > 0; --stepsLeft) {
    MoveTo((Index + 1) % cells);
    myStepSound->Play();
    if (stepsLeft > slowSteps)
      wait = std::max(wait - param.myAccer, param.myMaxSpeed);
    else
      wait += param.myDecer;
    co_await Seconds(wait);
  }
}

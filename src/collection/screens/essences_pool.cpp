// The screens of the essences pool, which fills by itself: how much it holds, and the upgrades of its speed and size.
// The levels stand in essences_pool_manager.h.

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/essences_pool_manager.h"
#include "engine/animator.h"
#include "lobby/red_points.h"
#include "presentation/ui_sound.h"
#include "progression/function_limits.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/delay_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

// The pool with its content. A press collects that.
class EssencesPoolUI : public PlayerUIBase {
 public:
  void UpdateContent();
  void Created() override;
  void Enabled() override;
  COMPONENT(EssencesPoolUI, PlayerUIBase, myBtn, myEffectList, myClickEffect, myContentText)

 private:
  void HandlePlayerUpdate() override;
  Routine EachSecond();
  void Pick();
  Weak<Button> myBtn;
  List<Weak<Node>> myEffectList;  // from empty to full
  Weak<Node> myClickEffect;
  Weak<Label> myContentText;
  SingleRequest myRequest;
};

// One half of the window for upgrades: that of the speed, or that of the size.
struct EssencesPoolSide {
  Weak<Label> myLevelText, myValueText, myCostText;
  Weak<Picture> myCostImage;
  Weak<Button> myLevelUpBtn;
  Color myDelayColor;
  Weak<Node> myFullObj, myNotFullObj;
  List<Weak<Node>> myUpgradeEffects;
  Text myUpgradeAnim;
  DESCRIBE(EssencesPoolSide, myLevelText, myValueText, myCostText, myCostImage, myLevelUpBtn, myDelayColor, myFullObj,
           myNotFullObj, myUpgradeEffects, myUpgradeAnim)

  // `value` is the speed or size at this level. `full` means that there is no higher level; otherwise `row` tells what
  // the next one costs.
  void Show(int32_t level, int32_t value, bool full, Ptr<const EssencesPoolInfo> row) const;
};

class EssencesPoolInfoPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(EssencesPoolInfoPanel, Component, myPoolUI, mySpd, myMax, myInitAnim, myLvUpSound, Optional, myAnim)

 private:
  void Refresh();
  void Upgrade(const EssencesPoolSide& side, const EssencesPoolInfo& (*presentRow)(), void (*request)(OnErrCode));
  void HandleReply(const EssencesPoolSide& side, int32_t errCode);
  Weak<EssencesPoolUI> myPoolUI;
  EssencesPoolSide mySpd, myMax;
  Weak<Animator> myAnim;
  Text myInitAnim;
  Weak<UISound> myLvUpSound;
};

// A red point that shows when the pool is more than half full.
class EssencesFullMark : public RedPoint {
 public:
  void Enabled() override;
  COMPONENT(EssencesFullMark, RedPoint, Optional, myObj)

 private:
  void HandlePlayerUpdate() override;
  Weak<Node> myObj;
};

REGISTER_COMPONENT(EssencesPoolUI)
REGISTER_COMPONENT(EssencesPoolInfoPanel)
REGISTER_COMPONENT(EssencesFullMark)

void EssencesPoolUI::Created() { myBtn->OnClick.Add(this, &EssencesPoolUI::Pick); }
void EssencesPoolUI::Enabled() {
  Parts::Show(myClickEffect, false);  // else the effect of an earlier press would play again
  Run(EachSecond());
}
void EssencesPoolUI::HandlePlayerUpdate() { UpdateContent(); }

// The pool fills by itself, and the client reckons its content from the time.
Routine EssencesPoolUI::EachSecond() {
  for (;;) {
    if (MeManager::MainPlayer()) UpdateContent();
    co_await Seconds(1);
  }
}

void EssencesPoolUI::UpdateContent() {
  int32_t size = Me().CalcEssencesPoolMaxValue();
  float content = Me().EssencesPool();
  float share = size > 0 ? content / static_cast<float>(size) : 0;
  // There is an effect for each level of the content, from empty to full.
  Parts::ShowOnly(myEffectList, static_cast<int>(share * static_cast<float>(myEffectList.Count() - 1)));
  Parts::SetText(myContentText, Format("{0}/{1}", static_cast<int32_t>(content), size));
}

void EssencesPoolUI::Pick() {
  if (Me().EssencesPool() <= 1) return;  // Too little has gathered yet.
  Parts::Replay(myClickEffect);
  auto answered = [this](int32_t errCode) {
    Prompts::ToastError(errCode);
    UpdateContent();
  };
  myRequest.Run([&] { OperPlayerPickEssences::DoOperation({this, answered}); });
}

// ---- upgrades

void EssencesPoolSide::Show(int32_t level, int32_t value, bool full, Ptr<const EssencesPoolInfo> row) const {
  if (!row) full = true;  // The table has no row for such a level.
  myLevelText->text = ToText(level);
  myValueText->text = ToText(value);
  Parts::Show(myFullObj, full);
  Parts::Show(myNotFullObj, !full);
  myLevelUpBtn->interactable = !full;
  if (full) return;
  Parts::SetSprite(myCostImage, UIUtils::GetPlayerItemSpriteName(row->CostType));
  myCostText->text = ToText(row->Cost);
}

// The rows of the player's levels, which tell what the next ones cost.
static const EssencesPoolInfo& SpeedRow() { return *EssencesPoolManager::GetSpdInfo(Me().EssencesPoolSpdLevel); }
static const EssencesPoolInfo& SizeRow() { return *EssencesPoolManager::GetMaxInfo(Me().EssencesPoolMaxLevel); }

void EssencesPoolInfoPanel::Created() {
  mySpd.myLevelUpBtn->OnClick.Add(this, [this] { Upgrade(mySpd, SpeedRow, OperPlayerUpgradeEssPoolSpd::DoOperation); });
  myMax.myLevelUpBtn->OnClick.Add(this, [this] { Upgrade(myMax, SizeRow, OperPlayerUpgradeEssPoolMax::DoOperation); });

  // A reply can be lost with the link, though the server has done the upgrade. The new record then has other prices.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive()) Refresh();
  });
}

void EssencesPoolInfoPanel::Enabled() {
  Refresh();
  Parts::Play(myAnim, myInitAnim);
  Parts::Show(mySpd.myUpgradeEffects, false);
  Parts::Show(myMax.myUpgradeEffects, false);
}

void EssencesPoolInfoPanel::Refresh() {
  using Levels = EssencesPoolManager;
  int32_t spdLevel = Me().EssencesPoolSpdLevel;
  int32_t maxLevel = Me().EssencesPoolMaxLevel;
  mySpd.Show(spdLevel, Me().CalcEssencesPoolSpeed(), /*full=*/spdLevel >= Levels::SpdMaxLevel,
             Levels::GetSpdInfo(spdLevel).get());
  myMax.Show(maxLevel, Me().CalcEssencesPoolMaxValue(), /*full=*/maxLevel >= Levels::MaxMaxLevel,
             Levels::GetMaxInfo(maxLevel).get());
}

// A bar runs full before the request goes out. Until then the player can cancel it.
void EssencesPoolInfoPanel::Upgrade(const EssencesPoolSide& side, const EssencesPoolInfo& (*presentRow)(),
                                    void (*request)(OnErrCode)) {
  auto* row = &presentRow();
  if (Me().GetPlayerItem(row->CostType) < row->Cost) return Prompts::Toast("EssencesPoolInfoPanel.cost");
  OnErrCode answered{this, [this, &side](int32_t errCode) { HandleReply(side, errCode); }};
  auto onceBarIsFull = [=] {
    // A new record may have brought a higher level meanwhile. The player hasn't agreed to its price.
    if (row == &presentRow()) request(answered);
  };
  DelayDialog::Show(onceBarIsFull, /*cancelAction=*/{}, side.myDelayColor);
}

void EssencesPoolInfoPanel::HandleReply(const EssencesPoolSide& side, int32_t errCode) {
  if (Prompts::ToastError(errCode)) return;
  Refresh();
  Parts::Play(myAnim, side.myUpgradeAnim);
  Parts::Replay(side.myUpgradeEffects);
  if (myLvUpSound) myLvUpSound->Play();
  if (myPoolUI) myPoolUI->UpdateContent();
}

// ---- the red point

void EssencesFullMark::Enabled() {
  if (MeManager::MainPlayer()) HandlePlayerUpdate();
}

// Called when the mark is shown, and when the pool's content is set, as by a press on the pool. While the pool fills by
// itself, the mark stays as it is.
void EssencesFullMark::HandlePlayerUpdate() {
  Me().EssencePoolUpdate.Add(this, &EssencesFullMark::HandlePlayerUpdate);
  int32_t half = Me().CalcEssencesPoolMaxValue() / 2;
  Show(!FunctionLimitManager::IsLimit(&Me(), FunctionType::Institute) &&
       Me().EssencesPool() > static_cast<float>(half));
  Parts::Show(myObj, CanShow());
}

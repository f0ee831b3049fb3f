#include "shop/screens/lobby_chests.h"

#include "account/me.h"
#include "battle/triggers/trigger_manager.h"
#include "collection/screens/item_parts.h"
#include "core/schedule.h"
#include "engine/animator.h"
#include "lobby/lobby_ui_root.h"
#include "progression/award_manager.h"
#include "shop/chest_manager.h"
#include "shop/screens/chest_dialog.h"
#include "shop/shop_requests.h"
#include "ui/controls/press_buttons.h"
#include "ui/effects/attract_effect.h"
#include "ui/effects/show_effects.h"
#include "ui/windows/tooltips.h"

static int32_t CostOf(int32_t chestId, PlayerItemType type) {
  return ChestManager::GetChestInfo(chestId)->Cost.Get(static_cast<int32_t>(type));
}

// What he had of it before the match that he comes from; what he has now when he comes from none.
static int32_t AmountBeforeMatch(PlayerItemType type) {
  auto& awards = *AwardManager::Instance();
  return awards.AwardDictOnGameComplete.IsAbsent() || Me().Name.empty() ? Me().GetPlayerItem(type)
                                                                        : awards.GetPreValue(type);
}

static bool IsLobbyInSight() {
  return LobbyUIRoot::Instance()->IsStarted() && !WindowManager::Instance()->HasWindowPopup();
}

static Text NextChestText(std::string_view key) {
  int64_t minutes = INT64_MAX;
  for (auto& time : Const::DAILY_REWARD_SCHEDULE)
    minutes = std::min(minutes, ScheduleManager::CalcNextScheduleMinutes({ScheduleRule::InDay, time}));
  return LanguageManager::GetText(key, minutes / 60, minutes % 60);
}

REGISTER_COMPONENT(ChestWidget)

bool ChestWidget::Watches(PlayerItemType type) const {
  return type == PlayerItemType::Medal || type == PlayerItemType::Chest;
}

void ChestWidget::HandlePlayerUpdate() {
  Me().OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t) {
    if (Watches(type)) ItemChanged();
  });
  UpdateStatus();
}

// ---- buttons

class ChestBtn : public ChestWidget {
 public:
  void Created() override { myBtn->OnClick.Add(this, &ChestBtn::Click); }
  COMPONENT(ChestBtn, ChestWidget, myBtn, myIndex, myNormalMemo, myHasDisable, myDisableType, Optional, myNormalObj,
            myDisableObj)

 protected:
  bool Watches(PlayerItemType type) const override { return CostOf(myIndex, type) != 0; }
  void UpdateStatus() override;

 private:
  void Click();

  Weak<Button> myBtn;
  int32_t myIndex = 0;
  List<Weak<Node>> myNormalObj, myDisableObj;
  Weak<MemoObj> myNormalMemo;
  bool myHasDisable = false, myCanPay = false;
  PlayerItemType myDisableType = PlayerItemType::Chest;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(ChestBtn)

void ChestBtn::UpdateStatus() {
  myCanPay = std::ranges::none_of(ChestManager::GetChestInfo(myIndex)->Cost, [](auto& cost) {
    return ItemParts::InfoOf(cost.first).CollectionType == CollectionType::PlayerItem &&
           Me().GetPlayerItem(static_cast<PlayerItemType>(cost.first)) < cost.second;
  });
  bool disabled = myHasDisable && Me().GetPlayerItem(myDisableType) < CostOf(myIndex, myDisableType);
  Parts::Show(myDisableObj, disabled);
  Parts::Show(myNormalObj, !disabled);
}

// The server opens as many as he can pay for; what it has taken tells how many.
void ChestBtn::Click() {
  if (!myCanPay) return myNormalMemo->Show();
  auto opened = [id = myIndex](const Ref<PlayerOpenChestResponse>& rep, int32_t) {
    int32_t count = 1;
    for (auto& [item, paid] : rep->CostDict)
      if (int32_t each = ChestManager::GetChestInfo(id)->Cost.Get(item))
        count = ClampTo<int32_t>(std::abs(int64_t{paid} / each));
    ChestRewardDialog::ShowChestOpenResult(id, rep->RewardList, count);
  };
  myRequest.Run([&] {
    OperPlayerOpenChest::DoOperation(myIndex, 0, opened, [](auto&, int32_t errCode) { ShowError(errCode); });
  });
}

// Warns when no more keys can be gained.
class ChestBtnKey : public ChestBtn {
 public:
  void Created() override {
    ChestBtn::Created();
    progressOriColor = progressBgImage->color;
  }
  COMPONENT(ChestBtnKey, ChestBtn, myKeyFullMemo, progressBgImage, progressColorFull)

 private:
  void UpdateStatus() override;

  Weak<Node> myKeyFullMemo;
  Weak<Picture> progressBgImage;
  Color progressColorFull, progressOriColor;
};
REGISTER_COMPONENT(ChestBtnKey)

void ChestBtnKey::UpdateStatus() {
  ChestBtn::UpdateStatus();
  bool full = Me().Key() >= Const::KEY_NO_GAIN;
  myKeyFullMemo->SetActive(full);
  progressBgImage->color = full ? progressColorFull : progressOriColor;
}

// How much of a chest's cost he has. What a match has brought flies in, once nothing covers the lobby.
class ChestCostProgressUI : public ChestWidget {
 public:
  void Created() override;
  void Enabled() override { ItemChanged(); }
  COMPONENT(ChestCostProgressUI, ChestWidget, myChestIndex, myItemType, myText, mySlider, myActiveEffect,
            myAttractEffect, myAttractSourceTag, myAtractTarget, myAttractCountPerValue, myIconEffect, myIconEffectSlot,
            myTestPre, myTestPost, Optional, myTestBtn)

 private:
  bool Watches(PlayerItemType type) const override { return type == myItemType; }
  void Init() override;
  void UpdateStatus() override;
  void ItemChanged() override;
  void Show(int32_t value);
  Routine Play(int32_t pre, int32_t post);

  int32_t myChestIndex = 0, myTestPre = 20, myTestPost = 70;
  PlayerItemType myItemType{};
  Weak<Label> myText;
  Weak<Slider> mySlider;
  Weak<Node> myActiveEffect, myAtractTarget, myIconEffect, myIconEffectSlot;
  Weak<AttractEffect> myAttractEffect;
  Text myAttractSourceTag = "robot_screen";
  float myAttractCountPerValue = 1, myCurValue = 0;
  Weak<Button> myTestBtn;
  RoutineSlot myPlay;
};
REGISTER_COMPONENT(ChestCostProgressUI)

void ChestCostProgressUI::Created() {
  if (myTestBtn) myTestBtn->OnClick.Add(this, [this] { Run(myPlay, Play(myTestPre, myTestPost)); });
}

void ChestCostProgressUI::Init() {
  int32_t pre = AmountBeforeMatch(myItemType), post = Me().GetPlayerItem(myItemType);
  if (myAttractEffect && pre < post) Run(myPlay, Play(pre, post));
}

void ChestCostProgressUI::UpdateStatus() {
  if (MeManager::MainPlayer() && !myPlay.IsRunning()) Show(Me().GetPlayerItem(myItemType));
}

void ChestCostProgressUI::ItemChanged() {
  myPlay.Stop();
  if (myAttractEffect) {
    myAttractEffect->OnArrived.RemoveAll(this);
    myAttractEffect->Stop();
  }
  UpdateStatus();
}

void ChestCostProgressUI::Show(int32_t value) {
  int32_t cost = CostOf(myChestIndex, myItemType);
  mySlider->SetRange(0, static_cast<float>(std::max(cost, 1)));
  mySlider->SetValue(static_cast<float>(value));
  myText->text = Format("{0}/{1}", value, cost);
  myActiveEffect->SetActive(value >= cost);
}

Routine ChestCostProgressUI::Play(int32_t pre, int32_t post) {
  Show(pre);
  co_await Until(IsLobbyInSight);
  myCurValue = static_cast<float>(pre);
  myAttractEffect->OnArrived.Add(this, [this, post] {
    myCurValue += 1 / myAttractCountPerValue;
    Show(myAttractEffect->myRemainCount() == 0 ? post : std::min(ClampTo<int32_t>(myCurValue), post));
    if (auto* effect = ItemParts::ShowCopy(myIconEffect, myIconEffectSlot)) effect->Destroy(2);
  });
  myAttractEffect->Play(ClampTo<int>(std::ceil(myAttractCountPerValue * static_cast<float>(post - pre))),
                        World::FindWithTag(myAttractSourceTag).get(), *myAtractTarget);
}

// ---- texts, written when they are shown

class ChestKeyInfoText : public Component {
 public:
  void Enabled() override { myText->text = LanguageManager::GetText(myStr, CostOf(myChestIndex, myItemType)); }
  COMPONENT(ChestKeyInfoText, Component, myText, myStr, myChestIndex, myItemType)

 private:
  Weak<Label> myText;
  Text myStr = "chest_key_info";
  int32_t myChestIndex = 1;
  PlayerItemType myItemType = PlayerItemType::Key;
};
REGISTER_COMPONENT(ChestKeyInfoText)

class ChestMedalInfoText : public Component {
 public:
  void Enabled() override;
  COMPONENT(ChestMedalInfoText, Component, myText, myStr, myCountStr, myCountFullStr, myCountEmptyStr)

 private:
  Weak<Label> myText;
  Text myStr = "chest_medal_info", myCountStr = "chest_amount", myCountFullStr = "chest_amount_full",
       myCountEmptyStr = "chest_amount_empty";
};
REGISTER_COMPONENT(ChestMedalInfoText)

void ChestMedalInfoText::Enabled() {
  int32_t chests = Me().Chest();
  bool full = chests == Const::PlayerItemMaxValue.at(PlayerItemType::Chest);
  Text stock = chests == 0 ? NextChestText(myCountEmptyStr)
                           : LanguageManager::GetText(full ? myCountFullStr : myCountStr, chests);
  myText->text = LanguageManager::GetText(myStr, Const::CHEST_NEED_MEDAL, Const::WIN_MEDAL, Const::LOSE_MEDAL,
                                          Const::MVP_MEDAL, stock);
}

class ChestMedalLeftTimeText : public Component {
 public:
  void Enabled() override { myText->text = NextChestText(myStr); }
  COMPONENT(ChestMedalLeftTimeText, Component, myText, myStr)

 private:
  Weak<Label> myText;
  Text myStr = "chest_left_time";
};
REGISTER_COMPONENT(ChestMedalLeftTimeText)

// ---- the medal chest

// Marks that he has none, and tells when the next one comes.
class PlayerChest : public ChestWidget {
 public:
  void ShowMemo() { myMemoObj->Show(); }
  MESSAGES(ShowMemo)
  void Enabled() override { Run(CountDown()); }
  COMPONENT(PlayerChest, ChestWidget, myShowDisable, myLeftTimeText, myMemoObj)

 private:
  void UpdateStatus() override { myShowDisable->SetActive(Me().Chest() == 0); }
  Routine CountDown();

  Weak<Node> myShowDisable;
  Weak<Label> myLeftTimeText;
  Weak<MemoObj> myMemoObj;
};
REGISTER_COMPONENT(PlayerChest)

Routine PlayerChest::CountDown() {
  for (;;) {
    co_await Until([&] { return myLeftTimeText->IsActive(); });
    myLeftTimeText->text = NextChestText("chest_left_time");
    co_await Seconds(1);
  }
}

REGISTER_COMPONENT(PlayerChestModel)

void PlayerChestModel::Created() {
  SetInstance();
  myOpenBtn->OnClick.Add(this, &PlayerChestModel::HandleOnOpenClick);
  for (auto& button : {myDisableBtn, myProgressBtn}) {
    button->OnClick.Add(this, [this] {
      PlayAnimation(myClickAnim);
      myMemoObj->Show();
    });
  }
}

void PlayerChestModel::Started() {
  ChestWidget::Started();
  if (MeManager::MainPlayer() && AmountBeforeMatch(PlayerItemType::Medal) < Me().Medal())
    Run(DoPlay(AmountBeforeMatch(PlayerItemType::Medal), Me().Medal()));
}

void PlayerChestModel::UpdateStatus() { Refresh(Me().Medal()); }

void PlayerChestModel::Refresh(int32_t medal) {
  bool hasChest = Me().Chest() > 0, ready = hasChest && medal >= Const::CHEST_NEED_MEDAL;
  int stage =
      hasChest ? static_cast<int>(std::ranges::lower_bound(myMedalProgress, medal) - myMedalProgress.begin()) - 1 : -1;
  if (std::exchange(myStage, stage) != stage) {
    ItemParts::Remove(myCurrentMedalProgressEffect);
    myCurrentMedalProgressEffect = ItemParts::ShowCopy(ItemParts::ValueAt(myMedalProgressEffect, stage), myEffectSlot);
  }
  myShowOpen->SetActive(ready);
  myShowProgress->SetActive(hasChest && !ready);
  myShowDisable->SetActive(!hasChest);
  myAnimator->Play(ready ? myIdleFullAnim : myIdleAnim);
  myAnimator->SetParameter(myOpenParam, ready);
  myProgress->SetProgress(medal);
}

void PlayerChestModel::PlayAnimation(const Text& animName, int layer) {
  auto now = myAnimator->CurrentState(layer);
  if (now.Is(animName) && now.loop) return;
  myAnimator->Play(now.Is(animName) ? Text(animName + REPEAT_ANIM_POSTFIX) : animName, layer);
}

void PlayerChestModel::HandleOnOpenClick() {
  constexpr int32_t kMedalChest = 2;
  PlayAnimation(myClickAnim);
  myRequest.Run([&] { ChestRewardDialog::Open(kMedalChest, 0, {this, &PlayerChestModel::HandleOnChestRewrad}); });
}

Routine PlayerChestModel::DoPlay(int32_t preMedal, int32_t medal) {
  Refresh(preMedal);
  co_await Until(IsLobbyInSight);
  for (int32_t i = 0; i < medal - preMedal; ++i) {
    Run(DelayRefreshUI(preMedal + i + 1, i));
    if (myMedalInterval > 0) co_await Seconds(myMedalInterval);
  }
}

Routine PlayerChestModel::DelayRefreshUI(int32_t medal, int index) {
  myTriggerList.Add(TriggerManager::ExecuteTrigger(ItemParts::ValueAtOrLast(myMedalEffectTriggers, index),
                                                   myMedalSource, myMedalTarget));
  co_await Seconds(myChestMedalEffectDelay);
  Refresh(medal);
  if (auto* effect = ItemParts::ShowCopy(myMedalChangeEffect, myEffectSlot)) effect->Destroy(2);
  PlayAnimation(myMedalChangeAnim);
}

void PlayerChestModel::StopPlay() {
  StopRoutines();
  myTriggerList.End(true);
}

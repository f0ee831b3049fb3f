#include "shop/screens/lobby_chests.h"

#include "account/me.h"
#include "battle/triggers/trigger_manager.h"
#include "collection/screens/item_parts.h"
#include "core/schedule.h"
#include "engine/animator.h"
#include "lobby/lobby_ui_root.h"
#include "progression/award_manager.h"
#include "protocol/source_operate.h"
#include "shop/chest_manager.h"
#include "shop/screens/chest_dialog.h"
#include "shop/shop_requests.h"
#include "ui/controls/press_buttons.h"
#include "ui/effects/attract_effect.h"
#include "ui/effects/show_effects.h"
#include "ui/windows/tooltips.h"

// How many keys or medals it costs to open the chest; 0 when it doesn't cost any of these.
static int32_t CostOf(int32_t chestId, PlayerItemType type) {
  return ChestManager::GetChestInfo(chestId)->Cost.Get(static_cast<int32_t>(type));
}

// How much the player had of it before the match from which he comes into the lobby. If he comes from no match, it is
// what he has now. So it is for a new player without a name: the lobby asks for that first, and shows him no gains.
static int32_t AmountBeforeMatch(PlayerItemType type) {
  auto& awards = *AwardManager::Instance();
  bool showsGains = !awards.AwardDictOnGameComplete.IsAbsent() && !Me().Name.empty();
  return showsGains ? awards.GetPreValue(type) : Me().GetPlayerItem(type);
}

static bool IsLobbyInSight() {
  return LobbyUIRoot::Instance()->IsStarted() && !WindowManager::Instance()->HasWindowPopup();
}

// Fills a text with the hours and minutes until the player gets his next medal chest.
static Text NextChestText(std::string_view key) {
  int64_t minutes = INT64_MAX;
  for (auto& timeOfDay : Const::DAILY_REWARD_SCHEDULE)
    minutes = std::min(minutes, ScheduleManager::CalcNextScheduleMinutes({ScheduleRule::InDay, timeOfDay}));
  return LanguageManager::GetText(key, minutes / 60, minutes % 60);
}

REGISTER_COMPONENT(ChestWidget)

// Whether the widget shows something of this currency, and so is drawn anew when its amount changes.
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

// Opens a chest, or tells what is missing for it.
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
  int32_t myIndex = 0;  // the chest's id
  List<Weak<Node>> myNormalObj, myDisableObj;
  Weak<MemoObj> myNormalMemo;  // tells what is missing
  bool myCanPay = false;
  // With myHasDisable, the button looks switched off while the player has too little of myDisableType.
  bool myHasDisable = false;
  PlayerItemType myDisableType = PlayerItemType::Chest;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(ChestBtn)

void ChestBtn::UpdateStatus() {
  // Only what is merely counted, such as keys, is checked here. The server refuses when another item is missing.
  auto isLacking = [](auto& cost) {
    auto& [id, amount] = cost;
    return ItemParts::InfoOf(id).CollectionType == CollectionType::PlayerItem &&
           Me().GetPlayerItem(static_cast<PlayerItemType>(id)) < amount;
  };
  myCanPay = std::ranges::none_of(ChestManager::GetChestInfo(myIndex)->Cost, isLacking);
  bool disabled = myHasDisable && Me().GetPlayerItem(myDisableType) < CostOf(myIndex, myDisableType);
  Parts::Show(myDisableObj, disabled);
  Parts::Show(myNormalObj, !disabled);
}

// The server opens as many chests as the player can pay for. How many these were follows from what it has taken for
// them.
void ChestBtn::Click() {
  if (!myCanPay) return myNormalMemo->Show();
  auto opened = [id = myIndex](const Ref<PlayerOpenChestResponse>& rep, int32_t) {
    int32_t count = 1;
    for (auto& [item, paid] : rep->CostDict) {  // Each item of the price gives the same count.
      int32_t costOfOne = ChestManager::GetChestInfo(id)->Cost.Get(item);
      if (costOfOne != 0) count = ClampTo<int32_t>(std::abs(int64_t{paid} / costOfOne));
    }
    ChestRewardDialog::ShowChestOpenResult(id, rep->RewardList, count);
  };
  myRequest.Run([&] {
    auto refused = [](auto&, int32_t errCode) { ShowError(errCode); };
    OperPlayerOpenChest::DoOperation(myIndex, OperPlayerOpenChest::kNotFromShop, opened, refused);
  });
}

// Warns the player when he has so many keys that he gets no more.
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
  bool full = Me().Key() >= Const::KEY_NO_GAIN;  // Whoever has so many keys gets no more.
  myKeyFullMemo->SetActive(full);
  progressBgImage->color = full ? progressColorFull : progressOriColor;
}

// Shows how much the player has of what a chest costs, as "70/100". What the last match has earned him flies in, as
// soon as nothing covers the lobby.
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

  int32_t myChestIndex = 0;                 // the chest's id
  int32_t myTestPre = 20, myTestPost = 70;  // the amounts that the test button shows
  PlayerItemType myItemType{};
  Weak<Label> myText;
  Weak<Slider> mySlider;
  Weak<Node> myActiveEffect, myAtractTarget, myIconEffect, myIconEffectSlot;
  Weak<Node> myShownIconEffect;  // the copy for the last icon that has arrived
  Weak<AttractEffect> myAttractEffect;
  Text myAttractSourceTag = "robot_screen";
  float myAttractCountPerValue = 1;  // icons that fly in for each unit
  float myCurValue = 0;              // the shown amount while they fly
  Weak<Button> myTestBtn;
  RoutineSlot myPlay;
};
REGISTER_COMPONENT(ChestCostProgressUI)

void ChestCostProgressUI::Created() {
  // A template can have this button to try the animation. Those of the game don't.
  if (myTestBtn) myTestBtn->OnClick.Add(this, [this] { Run(myPlay, Play(myTestPre, myTestPost)); });
}

// Comes after Enabled, which would stop the icons.
void ChestCostProgressUI::Init() {
  int32_t pre = AmountBeforeMatch(myItemType);
  int32_t post = Me().GetPlayerItem(myItemType);
  if (myAttractEffect && pre < post) Run(myPlay, Play(pre, post));
}

void ChestCostProgressUI::UpdateStatus() {
  if (MeManager::MainPlayer() && !myPlay.IsRunning()) Show(Me().GetPlayerItem(myItemType));
}

// If icons are still flying in for the last match, they stop, and the new amount is shown at once.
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
    constexpr float kEffectTime = 2;  // seconds
    myCurValue += 1 / myAttractCountPerValue;
    bool isLastIcon = myAttractEffect->myRemainCount() == 0;
    Show(isLastIcon ? post : std::min(ClampTo<int32_t>(myCurValue), post));
    ItemParts::Remove(myShownIconEffect);  // The glow of several at once would hide the chest.
    myShownIconEffect = ItemParts::ShowCopy(myIconEffect, myIconEffectSlot);
    if (myShownIconEffect) myShownIconEffect->Destroy(kEffectTime);
  });
  auto icons = ClampTo<int>(std::ceil(myAttractCountPerValue * static_cast<float>(post - pre)));
  // The icons fly on when this routine has ended. ItemChanged stops them.
  myAttractEffect->Play(icons, World::FindWithTag(myAttractSourceTag).get(), *myAtractTarget);
}

// ---- texts that are written when they are shown

// Tells how many keys a chest costs.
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

// Tells how many medals the medal chest costs, what earns them, and how many chests the player has.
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
  bool hasMostPossible = chests == Const::PlayerItemMaxValue.at(PlayerItemType::Chest);
  Text stock = LanguageManager::GetText(hasMostPossible ? myCountFullStr : myCountStr, chests);
  if (chests == 0) stock = NextChestText(myCountEmptyStr);
  myText->text = LanguageManager::GetText(myStr, Const::CHEST_NEED_MEDAL, Const::WIN_MEDAL, Const::LOSE_MEDAL,
                                          Const::MVP_MEDAL, stock);
}

// Tells when the next medal chest comes. Without a chest ChestMedalInfoText says it, and who has as many as he can hold
// gets no further one.
class ChestMedalLeftTimeText : public Component {
 public:
  void Enabled() override;
  COMPONENT(ChestMedalLeftTimeText, Component, myText, myStr)

 private:
  Weak<Label> myText;
  Text myStr = "chest_left_time";
};
REGISTER_COMPONENT(ChestMedalLeftTimeText)

void ChestMedalLeftTimeText::Enabled() {
  int32_t chests = Me().Chest();
  bool isNews = chests > 0 && chests < Const::PlayerItemMaxValue.at(PlayerItemType::Chest);
  myText->text = isNews ? NextChestText(myStr) : "";
}

// ---- the medal chest

// Shows that the player has no chest, and counts down until he gets the next one.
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
  auto explain = [this] {
    PlayAnimation(myClickAnim);
    myMemoObj->Show();
  };
  myDisableBtn->OnClick.Add(this, explain);
  myProgressBtn->OnClick.Add(this, explain);
}

void PlayerChestModel::Started() {
  ChestWidget::Started();
  // The medals that the player has just won in a match fly in one by one.
  if (MeManager::MainPlayer() && AmountBeforeMatch(PlayerItemType::Medal) < Me().Medal())
    Run(DoPlay(AmountBeforeMatch(PlayerItemType::Medal), Me().Medal()));
}

void PlayerChestModel::UpdateStatus() { Refresh(Me().Medal()); }

void PlayerChestModel::Refresh(int32_t medal) {
  bool hasChest = Me().Chest() > 0;
  bool isReady = hasChest && medal >= Const::CHEST_NEED_MEDAL;

  auto passedStages = std::ranges::lower_bound(myMedalProgress, medal) - myMedalProgress.begin();
  int stage = hasChest ? static_cast<int>(passedStages) - 1 : -1;  // -1: none is passed, and there is no effect
  if (stage != myStage) {
    ItemParts::Remove(myCurrentMedalProgressEffect);
    myCurrentMedalProgressEffect = ItemParts::ShowCopy(ItemParts::ValueAt(myMedalProgressEffect, stage), myEffectSlot);
  }
  myStage = stage;

  myShowOpen->SetActive(isReady);
  myShowProgress->SetActive(hasChest && !isReady);
  myShowDisable->SetActive(!hasChest);
  myAnimator->Play(isReady ? myIdleFullAnim : myIdleAnim);
  myAnimator->SetParameter(myOpenParam, isReady);
  myProgress->SetProgress(medal);
}

// An animation that is already playing is only begun anew by its twin, a copy with a longer name.
void PlayerChestModel::PlayAnimation(const Text& animName, int layer) {
  auto current = myAnimator->CurrentState(layer);
  bool isPlaying = current.Is(animName);
  if (isPlaying && current.loop) return;
  myAnimator->Play(isPlaying ? Text(animName + REPEAT_ANIM_POSTFIX) : animName, layer);
}

void PlayerChestModel::HandleOnOpenClick() {
  constexpr int32_t kMedalChest = 2;
  PlayAnimation(myClickAnim);
  myRequest.Run([&] {
    ChestRewardDialog::Open(kMedalChest, OperPlayerOpenChest::kNotFromShop,
                            {this, &PlayerChestModel::HandleOnChestRewrad});
  });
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
  constexpr float kEffectTime = 2;  // seconds
  if (auto* effect = ItemParts::ShowCopy(myMedalChangeEffect, myEffectSlot)) effect->Destroy(kEffectTime);
  PlayAnimation(myMedalChangeAnim);
}

void PlayerChestModel::StopPlay() {
  StopRoutines();
  myTriggerList.End(/*immediate=*/true);
}

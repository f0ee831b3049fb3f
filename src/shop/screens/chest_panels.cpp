#include "shop/screens/chest_panels.h"

#include "battle/triggers/trigger_manager.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_dialogs.h"
#include "collection/screens/reward_model.h"
#include "core/random_utils.h"
#include "engine/animator.h"
#include "engine/ui/layout.h"
#include "lobby/ui_models.h"
#include "net/my_event_manager.h"
#include "presentation/ui_sound.h"
#include "shop/chest_manager.h"
#include "shop/screens/product_units.h"
#include "startup/template_asset.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/layout/free_size.h"
#include "ui/windows/popup_window.h"

using Rewards = RewardCardsPanel::Rewards;

// The quality that the player sees: much of a currency looks better than a little.
static CollectionQuality QualityOf(const ChestRewardData& reward) {
  return ItemParts::InfoOf(reward.Id).GetCountQuality(reward.Amount);
}

// The index of the reward's quality in a list, or else that of white; -1, and an error line, when neither is there.
static int QualityIndexOf(const List<CollectionQuality>& qualities, const ChestRewardData& reward) {
  for (auto quality : {QualityOf(reward), CollectionQuality::White})
    if (qualities.contains(quality)) return qualities.IndexOf(quality);
  LogUtils::Error("chest reward item effect not exist {}", NameOf(QualityOf(reward)));
  return -1;
}

static void Play(const Weak<UISound>& sound) {
  if (sound) sound->Play();
}

// ---- the chest

// Stands on the models of chests that have effects of their own.
class ChestRewardModel : public Component {
 public:
  void Show() { myIdleEffect = ItemParts::ShowCopy(myIdleEffectPrefab, myEffectSlot); }
  void Open(bool multi);  // `multi`: several chests open as one, and faster
  COMPONENT(ChestRewardModel, Component, myIdleEffectPrefab, myOpenEffectPrefab, myEffectSlot, myAnimator, myMultiSpeed,
            Optional, myOpenEffectQuickPrefab)

 private:
  Weak<Node> myIdleEffectPrefab, myOpenEffectPrefab, myOpenEffectQuickPrefab, myEffectSlot, myIdleEffect;
  Weak<Animator> myAnimator;
  float myMultiSpeed = 1;
};
REGISTER_COMPONENT(ChestRewardModel)

void ChestRewardModel::Open(bool multi) {
  myAnimator->speed = multi ? myMultiSpeed : 1;
  ItemParts::Remove(myIdleEffect);
  ItemParts::ShowCopy(multi && myOpenEffectQuickPrefab ? myOpenEffectQuickPrefab : myOpenEffectPrefab, myEffectSlot);
  myAnimator->Play("open");
}

// Moves the view of a chest nearer and further away. Animations call it.
class ChestRewardCamera : public Component {
 public:
  void CloseUp() { node->Get<Animator>()->Play(myCloseAnim); }
  void FarFrom() { node->Get<Animator>()->Play(myFarAnim); }
  MESSAGES(CloseUp, FarFrom)
  COMPONENT(ChestRewardCamera, Component, myCloseAnim, myFarAnim)

 private:
  Text myCloseAnim, myFarAnim;
};
REGISTER_COMPONENT(ChestRewardCamera)

// ---- the cards

// Shows one reward: as a model if the card's template can show its type so, else by its picture.
class RewardCard : public Component {
 public:
  Weak<RewardModel> myModel;

  virtual void Init(const ChestRewardData& reward);
  virtual void Show();  // plays how it appears
  COMPONENT(RewardCard, Component, myImage, Optional, myModel)

 private:
  Weak<Picture> myImage;
};
REGISTER_COMPONENT(RewardCard)

void RewardCard::Init(const ChestRewardData& reward) {
  auto& info = ItemParts::InfoOf(reward.Id);
  bool isShownAsModel = myModel && myModel->Init(info);
  Parts::Show(myImage, !isShownAsModel);
  ItemParts::ShowIcon(myImage, CollectionItemUI::GetIcon(info, reward.Amount));
}

void RewardCard::Show() {
  if (myModel) myModel->Play();
}

// The large card of the window that shows one reward at a time.
class ChestRewardItem : public RewardCard {
 public:
  void Init(const ChestRewardData& reward) override;
  COMPONENT(ChestRewardItem, RewardCard, myTypeText, myNameText, myCountText, myCountObj, myProductQuality)

 private:
  Weak<Label> myTypeText, myNameText, myCountText;
  Weak<Node> myCountObj;
  Weak<ProductQuality> myProductQuality;
};
REGISTER_COMPONENT(ChestRewardItem)

void ChestRewardItem::Init(const ChestRewardData& reward) {
  RewardCard::Init(reward);
  myNameText->text = ItemParts::Name(reward.Id);
  myTypeText->text = LanguageManager::GetEnumName(ItemParts::InfoOf(reward.Id).CollectionType);
  myCountObj->SetActive(reward.Amount > 1);
  myCountText->text = ToText(reward.Amount);
  myProductQuality->Init(reward.Id);
}

// The money that the player got in place of an item that he had already.
class ChestRewardMoney : public Component {
 public:
  void Init(const ChestRewardData& data);
  COMPONENT(ChestRewardMoney, Component, myDesStr, myDesText, myItemTypeImage, myAmountText)

 private:
  Text myDesStr;
  Weak<Label> myDesText, myAmountText;
  Weak<Picture> myItemTypeImage;
};
REGISTER_COMPONENT(ChestRewardMoney)

void ChestRewardMoney::Init(const ChestRewardData& data) {
  myDesText->text = LanguageManager::GetText(myDesStr, ItemParts::Name(data.ItemType));
  ItemParts::ShowIcon(myItemTypeImage, data.ItemType);
  myAmountText->text = ToText(data.Agiotage);  // how much the player got for the item
}

// The frame of a small card, which lies face down at first. Each of its lists of effects has one for each of myQuality.
class ChestMultiRewardItemBase : public Component {
 public:
  Weak<Node> myContentSlot;
  float myOpenAnimStartTime = 0;  // where the animation begins: 0 at its start, 1 at its end
  float myOpenAnimSpeed = 1;
  float myOpenEffectDelay = 0.3f, myLoopEffectDelay = 0.2f;  // seconds

  void Init(const ChestRewardData& reward);
  void Open();  // turns the card over
  void Show();  // plays the effects of the reward on it
  COMPONENT(ChestMultiRewardItemBase, Component, myNameText, myCountText, myCountObjs, myAgiotageObj, myPlayerItemImage,
            myMoneyText, myQuality, myOpenQualityEffect, myLoopQualityEffect, myCornerEffectOffset, myOpenEffectSlot,
            myLoopEffectSlot, myContentSlot, myFrameAnimator, myOpenAnimStartTime, myOpenEffectDelay, myLoopEffectDelay,
            myOpenAnimSpeed, Optional, myCountFreesize, myShowQualityEffect, myCornerEffect, myCornerEffectSlot,
            myIdleEffectSlot, myEffectTween)

 private:
  // Shows the effect for the reward's quality; null when there is none.
  Node* Effect(const List<Weak<Node>>& shapes, const Weak<Node>& slot) const {
    return ItemParts::ShowCopy(ItemParts::ValueAt(shapes, myQualityIndex), slot);
  }

  Weak<Label> myNameText, myCountText, myMoneyText;
  List<Weak<Node>> myCountObjs, myShowQualityEffect, myOpenQualityEffect, myLoopQualityEffect, myCornerEffect,
      myCornerEffectSlot;
  Weak<FreeSizeBase> myCountFreesize;
  Weak<Node> myAgiotageObj, myIdleEffectSlot, myOpenEffectSlot, myLoopEffectSlot, myIdleEffect;
  Weak<Picture> myPlayerItemImage;
  List<CollectionQuality> myQuality;
  List<Vector3> myCornerEffectOffset;
  Weak<UGUITweener> myEffectTween;
  Weak<Animator> myFrameAnimator;
  int myQualityIndex = -1;  // of the reward, in myQuality
};
REGISTER_COMPONENT(ChestMultiRewardItemBase)

void ChestMultiRewardItemBase::Init(const ChestRewardData& reward) {
  myQualityIndex = QualityIndexOf(myQuality, reward);
  myNameText->text = ItemParts::Name(reward.Id);
  Parts::Show(myCountObjs, myCountText && reward.Amount > 1);
  Parts::SetText(myCountText, ToText(reward.Amount));
  if (myCountFreesize) myCountFreesize->ResizeTree();
  // Agiotage is the money for an item that the player had already and can have only once.
  Parts::Show(myAgiotageObj, reward.Agiotage >= 1);
  if (reward.Agiotage >= 1) ItemParts::ShowIcon(myPlayerItemImage, reward.ItemType);
  Parts::SetText(myMoneyText, ToText(reward.Agiotage));
  if (auto frame = node->Get<ProductQuality>()) frame->Init(QualityOf(reward));
  myIdleEffect = Effect(myShowQualityEffect, myIdleEffectSlot);
}

void ChestMultiRewardItemBase::Open() {
  myFrameAnimator->speed = myOpenAnimSpeed;
  myFrameAnimator->Play("open", /*layer=*/0, myOpenAnimStartTime);
  After(myOpenEffectDelay, [this] {
    ItemParts::Remove(myIdleEffect);
    Effect(myOpenQualityEffect, myOpenEffectSlot);
  });
}

void ChestMultiRewardItemBase::Show() {
  if (myEffectTween) {
    myEffectTween->ResetToStart();
    myEffectTween->PlayForward();
  }
  for (auto& corner : myCornerEffectSlot) {
    if (auto* effect = Effect(myCornerEffect, corner))
      effect->SetLocalPosition(effect->LocalPosition() + ItemParts::ValueAt(myCornerEffectOffset, myQualityIndex));
  }
  After(myLoopEffectDelay, [this] { Effect(myLoopQualityEffect, myLoopEffectSlot); });
}

// A small card: its content lies in a frame, which has a template of its own.
class ChestMultiRewardItem : public RewardCard {
 public:
  Weak<ChestMultiRewardItemBase> myItemBase;

  void Init(const ChestRewardData& reward) override;
  void Open() { myItemBase->Open(); }
  void Show() override {
    myItemBase->Show();
    RewardCard::Show();
  }
  COMPONENT(ChestMultiRewardItem, RewardCard, myItemBasePrefab, myContent)

 private:
  Weak<Node> myItemBasePrefab, myContent;
};
REGISTER_COMPONENT(ChestMultiRewardItem)

void ChestMultiRewardItem::Init(const ChestRewardData& reward) {
  RewardCard::Init(reward);
  myItemBase = UIUtils::Instantiate(*myItemBasePrefab, *node)->Get<ChestMultiRewardItemBase>();
  myItemBase->Init(reward);
  if (myContent) UIUtils::Attach(*myContent, *myItemBase->myContentSlot);
}

// ---- what the windows share

REGISTER_COMPONENT(RewardCardsPanel)
REGISTER_COMPONENT(ChestOpeningPanel)

Node* RewardCardsPanel::MakeCard(const ChestRewardData& reward, Node& slot) {
  auto type = ItemParts::InfoOf(reward.Id).CollectionType;
  auto* card = ItemParts::ShowCopy(ItemParts::ValueAt(myItemPrefabs, myTypeList, type, myDefItemPrefab), &slot);
  if (!card) {
    LogUtils::Error("{} myTypeList missing type: {}", GetClass().name, NameOf(type));
    return nullptr;
  }
  card->Get<RewardCard>()->Init(reward);
  myObjs.push_back(card);
  return card;
}

void RewardCardsPanel::RemoveCards() {
  for (auto& shown : myObjs) ItemParts::Remove(shown);
  myObjs.clear();
}

void RewardCardsPanel::Disabled() { RemoveCards(); }

void ChestOpeningPanel::Created() {
  myBtn->OnClick.Add(this, &ChestOpeningPanel::Tapped);
  // The Escape key does what a tap does. If it closed the window, the player wouldn't see what he has got.
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) {
    if (myBtn->IsInteractable()) Tapped();
  });
}

// Another page has covered the window, and with that the chest or the reward is gone. A closed chest comes again, and
// otherwise the window goes on as after a tap. When the window is only just opening, Begin cancels this.
void ChestOpeningPanel::Enabled() {
  After(0, [this] {
    if (myNextReward == 0)
      Begin(myChestId);
    else
      Tapped();
  });
}

// The window may have been hidden while the button was off. A tap must lead on when it is shown again.
void ChestOpeningPanel::Disabled() {
  RewardCardsPanel::Disabled();
  ItemParts::Remove(myChest);
  myBtn->interactable = true;
}

void ChestOpeningPanel::Begin(int32_t chestId) {
  StopRoutines();  // also what Enabled has put off to the next frame
  myChestId = chestId;
  myNextReward = 0;
  myBtn->interactable = false;  // until the chest stands there
  if (myRewardList.empty()) return Prompts::CloseWindowOf(*this);
  Run(BringChest(ChestManager::GetChestInfo(chestId)->Model));
}

Routine ChestOpeningPanel::BringChest(Text model) {
  constexpr float kUntilItComes = 0.2f;
  constexpr float kUntilItStands = 0.7f;
  co_await Seconds(kUntilItComes);
  if (auto shape = ResourceManager::LoadPrefab(model)) {
    myChest = UIUtils::Instantiate(*shape->Root(), myChestSlot->Slot());
    if (auto chest = myChest->Get<ChestRewardModel>()) chest->Show();
  }
  co_await Seconds(kUntilItStands);
  myBtn->interactable = true;
  OnChestReady();
}

void ChestOpeningPanel::Tapped() {
  if (myNextReward < myRewardList.Count())
    Run(Advance());
  else
    Prompts::CloseWindowOf(*this);
}

// What a tap does: it shows the next rewards. The first one also opens the chest.
Routine ChestOpeningPanel::Advance() {
  myBtn->interactable = false;
  if (myNextReward == 0) {
    OpenChest(/*multi=*/false);
    co_await Seconds(myOpenTime);
  }
  RemoveCards();
  co_await ShowNext();
  myBtn->interactable = true;
}

void ChestOpeningPanel::OpenChest(bool multi) {
  node->Get<Animator>()->Play(myOpenAnim);
  Play(myOpenSound);
  if (!myChest) return;  // Its model couldn't be loaded.
  if (auto chest = myChest->Get<ChestRewardModel>()) return chest->Open(multi);

  // A simple chest only has an animator.
  if (auto animator = myChest->GetBelow<Animator>()) {
    for (int i = 0; i < myChestOpenAnims.Count(); ++i)
      animator->CrossFade(myChestOpenAnims[i], /*seconds=*/0, ItemParts::ValueAt(myChestOpenAnimLayers, i));
  }
}

// ---- one by one

REGISTER_COMPONENT(ChestRewardPanel)

// Inserts a reward by chance before one of those from index `first` on. If none stands there, it becomes the last.
static void InsertAtRandom(int first, Rewards& list, const Ref<ChestRewardData>& reward) {
  list.insert(list.begin() + first + RandomUtils::Below(list.Count() - first), reward);
}

// The first reward stays first. The second one is put behind it and all others before the second, so it comes last.
Rewards ChestRewardPanel::Shuffled(const Rewards& rewardList) {
  Rewards shuffled;
  for (auto& reward : rewardList) InsertAtRandom(shuffled.empty() ? 0 : 1, shuffled, reward);
  return shuffled;
}

void ChestRewardPanel::Init(int32_t chestId, const Rewards& rewardList) {
  myRewardList = Shuffled(WithoutUnknownItems(rewardList));
  Parts::Show(myMoney, false);
  Begin(chestId);
}

Routine ChestRewardPanel::ShowNext() {
  float delay = ItemParts::ValueAtOrLast(myShowItemDelay, myNextReward);
  float time = ItemParts::ValueAtOrLast(myShowTime, myNextReward);
  Parts::Show(myMoney, false);
  if (myNextReward == 0)
    After(myShowItemEffectDelay, [this] { myObjs.push_back(ItemParts::ShowCopy(myShowItemEffect, node)); });
  After(delay, [this, reward = myRewardList[myNextReward]] { ShowCard(*reward); });
  co_await Seconds(std::max(delay, time));
  ++myNextReward;  // Only now has the player seen it. If another window has covered this one before, it is shown again.
}

void ChestRewardPanel::ShowCard(const ChestRewardData& reward) {
  myObjs.push_back(
      ItemParts::ShowCopy(ItemParts::ValueAt(myEffectPrefabs, myQualityList, QualityOf(reward)), myEffectSlot));
  if (auto* made = MakeCard(reward, *mySlot)) {
    auto& card = *made->Get<RewardCard>();
    // A drag over myViewer turns the model.
    if (card.myModel && myViewer) card.myModel->TurnBy(*myViewer);
    card.Show();
  }
  // Agiotage is the money for an item that the player had already and can have only once.
  Parts::Show(myMoney, reward.Agiotage > 0);
  if (reward.Agiotage > 0) myMoney->Init(reward);
  Play(myShowItemSound);
}

// ---- in waves

REGISTER_COMPONENT(ChestMultiRewardPanel)

// Currencies keep their order. Of the other rewards behind one, the first comes last, as InsertAtRandom puts all others
// before it.
Rewards ChestMultiRewardPanel::Shuffled(const Rewards& rewardList) {
  Rewards shuffled;
  int bound = 0;  // what stands before this index keeps its place
  for (auto& reward : rewardList) {
    if (ItemParts::InfoOf(reward->Id).CollectionType == CollectionType::PlayerItem) {
      shuffled.push_back(reward);
      bound = shuffled.Count();
    } else {
      InsertAtRandom(bound, shuffled, reward);
    }
  }
  return shuffled;
}

void ChestMultiRewardPanel::Init(int32_t chestId, const Rewards& rewardList, int32_t chestCount) {
  myRewardList = Shuffled(WithoutUnknownItems(rewardList));
  myChestCount = chestCount;
  if (chestCount > 1) Parts::SetText(myChestCountText, ToText(chestCount));
  Parts::Show(myChestCountObj, false);  // until the chest stands there
  Begin(chestId);
}

void ChestMultiRewardPanel::OnChestReady() { Parts::Show(myChestCountObj, myChestCount > 1); }

void ChestMultiRewardPanel::OpenChest(bool) {
  Parts::Show(myChestCountObj, false);
  ChestOpeningPanel::OpenChest(/*multi=*/true);
}

// Shows a wave of cards: they fly to their places face down, and are then turned over one by one.
Routine ChestMultiRewardPanel::ShowNext() {
  int count = std::min(myShowCountOnce, myRewardList.Count() - myNextReward);
  List<int> qualities;  // of the cards in myObjs
  for (int i = 0; i < count; ++i) {
    auto& reward = *myRewardList[myNextReward + i];
    int quality = QualityIndexOf(myQuality, reward);
    if (quality < 0) continue;  // The template lacks the effects for it, which is logged.
    if (MakeCard(reward, *mySlot)) qualities.push_back(quality);
  }

  // Where the cards will lie depends on their number.
  Layout::RebuildNow(mySlot.get());
  for (int i = 0; i < qualities.Count(); ++i) {
    myPosSlot->Children()[i]->SetPosition(myObjs[i]->Position());
    myObjs[i]->SetActive(false);  // until it has arrived
    Fly(qualities[i], i);
  }
  co_await Seconds(myShowItemDelay);

  constexpr float kPauseAfterWave = 0.5f;
  float delay = 0;
  for (auto& card : myObjs) {
    card->SetActive(true);
    Run(Reveal(card->Get<ChestMultiRewardItem>(), delay));
    delay += myShowItemInterval;
  }
  co_await Seconds(delay + kPauseAfterWave);
  myNextReward += count;  // only now, as in ChestRewardPanel
}

void ChestMultiRewardPanel::Fly(int quality, int cardIndex) {
  // A track is the path on which the reward flies.
  int trackIndex = myRandom ? static_cast<int>(RandomUtils::Below(myItemTrackName.Count())) : cardIndex;
  Text track = ItemParts::ValueAt(myItemTrackName, trackIndex);
  auto* carrier = TriggerManager::ExecuteTrigger(myQualityItemEffectTrigger[quality], myItemSource,
                                                 myPosSlot->Children().at(cardIndex), /*parentObj=*/{},
                                                 TriggerParams::Of({{"track", track}}))
                      .GetNode();
  if (!carrier) return;
  carrier->SetParent(myItemSource->Parent(), /*keepWorld=*/false);
  // What flies has an effect of its own.
  TriggerManager::ExecuteTrigger(ItemParts::ValueAt(myQualityFlyTrigger, quality), /*source=*/carrier,
                                 /*target=*/carrier);
}

Routine ChestMultiRewardPanel::Reveal(Weak<ChestMultiRewardItem> card, float delay) {
  constexpr float kTurnTime = 0.3f;
  co_await Seconds(delay);
  card->Open();
  co_await Seconds(kTurnTime);
  card->Show();
  Play(myItemSound);
}

// ---- as balls

// A ball that rolls out of the machine, in the colour of its reward's quality.
class NiuDanRewardPanelBallExit : public Component {
 public:
  void Init(const Ref<Sprite>& sprite) { myBallImage->sprite = sprite; }
  COMPONENT(NiuDanRewardPanelBallExit, Component, myBallImage)

 private:
  Weak<Picture> myBallImage;
};
REGISTER_COMPONENT(NiuDanRewardPanelBallExit)
REGISTER_COMPONENT(NiuDanRewardPanel)

// The chest's id isn't needed: the balls come out of the machine, and no chest is seen.
void NiuDanRewardPanel::Init(int32_t, const Rewards& rewardList) {
  myRewardList = WithoutUnknownItems(rewardList);
  Begin();
}

// A page has covered the window, which has removed the cards. The balls roll once more.
void NiuDanRewardPanel::Enabled() {
  if (!myRewardList.empty()) Begin();
}

void NiuDanRewardPanel::OnClose() { myRewardList.clear(); }  // so that Enabled doesn't show them the next time

void NiuDanRewardPanel::Begin() {
  StopRoutines();
  RemoveCards();
  if (myEffectParent) myEffectParent->DestroyChildren();
  Parts::Show(myOkBtn, false);  // It isn't needed, as a tap closes the window.
  LetClose(false);
  Run(Show());
}

Routine NiuDanRewardPanel::Show() {
  Play(myOpenSound);
  co_await Seconds(myStartAnimationDuration);
  constexpr float kScale = 0.9f;
  constexpr float kScaleOfSingle = 1.8f;  // It has all the room for itself.
  myRewardParent->SetLocalScale(myRewardList.Count() == 1 ? kScaleOfSingle : kScale);
  List<Weak<Node>> slots;
  // The first child is the hidden template of all others.
  UIUtils::FillList(*myRewardParent->Children().at(0), myRewardList,
                    [&](Node& slot, auto&) { slots.push_back(&slot); });
  for (size_t i = 0; i < slots.size(); ++i) {
    Run(RollBallAndShowItem(myRewardList[i], slots[i]));
    co_await Seconds(myBallInterval);
  }

  // The player can close the window at about the time when the last ball goes. The loop has already waited
  // myBallInterval for that ball, and kPause stands for the time in which it rolls before it shows its item.
  constexpr float kPause = 0.5f;
  co_await Seconds(std::max(0.f, myBallDestroyTime - myBallInterval) + kPause);
  LetClose(true);
}

void NiuDanRewardPanel::LetClose(bool canClose) {
  Parts::Show(List{myClickToCloseText, myClickToCloseBtn}, canClose);
  node->Get<PopupWindow>()->myEscapeClose = canClose;
}

Routine NiuDanRewardPanel::RollBallAndShowItem(Ref<ChestRewardData> reward, Weak<Node> itemParent) {
  // With the cards in myObjs the ball also goes if the window is left before this has ended.
  Weak<Node> ball = myObjs.emplace_back(ItemParts::ShowCopy(myBallExit, myBallExit->Parent()));
  // A quality without a ball of its own gets the first one.
  ball->Get<NiuDanRewardPanelBallExit>()->Init(
      ItemParts::ValueAt(myBallSprites, myQualities, QualityOf(*reward), myBallSprites[0]));
  co_await Seconds(myBallShowItemTime);
  ShowItem(*reward, *itemParent);
  co_await Seconds(myBallDestroyTime);
  ItemParts::Remove(ball);
}

void NiuDanRewardPanel::ShowItem(const ChestRewardData& data, Node& itemParent) {
  int quality = QualityIndexOf(myQuality, data);
  auto* made = quality >= 0 ? MakeCard(data, itemParent) : nullptr;
  if (!made) return;
  if (myRewardList.Count() == 1) ItemParts::ShowCopy(ItemParts::ValueAt(myShines, quality), myEffectParent);
  // The ball has opened already, so the card comes open, too.
  auto& card = *made->Get<ChestMultiRewardItem>();
  auto& frame = *card.myItemBase;
  frame.myOpenAnimStartTime = 0.2f;  // The first fifth of the animation is left out.
  frame.myOpenAnimSpeed = 1.5f;
  frame.myOpenEffectDelay = frame.myLoopEffectDelay = 0;
  card.Open();
  card.Show();
  Play(myItemSound);
}

void NiuDanRewardPanel::Disabled() {
  RewardCardsPanel::Disabled();
  MyEventManager::OnNiuDanRewardPanelClose();
}

#include "account/screens/own_items.h"

#include "account/me.h"
#include "engine/animator.h"
#include "net/my_event_manager.h"
#include "protocol/source_operate.h"
#include "ui/effects/attract_effect.h"
#include "ui/parts.h"
#include "ui/sprite_utils.h"

// A bar of counters, of which it shows those that its screen asks for. The shop adds its own for a while.
class MePlayerItemPanel : public Component {
 public:
  void Init(const List<PlayerItemType>& typeList);
  void Created() override;
  COMPONENT(MePlayerItemPanel, Component, myUIList, myChestVoucherUIList, myChestVoucherUIList_Coin)

 private:
  void BlackMarketOpenHandler(bool open);
  List<Weak<MePlayerItemUI>> myUIList;
  List<Weak<Node>> myChestVoucherUIList, myChestVoucherUIList_Coin;
};

// The place of such a bar in a screen. When the screen is created, it puts the bar there with the counters of
// `myTypeList`, and removes `myObj`, which can stand there until then.
class MePlayerItemPrefab : public Component {
 public:
  void Created() override;
  COMPONENT(MePlayerItemPrefab, Component, myTypeList, myPrefab, Optional, myObj)

 private:
  List<PlayerItemType> myTypeList;
  Weak<Node> myPrefab, myObj;
};

REGISTER_COMPONENT(MePlayerItemUI)
REGISTER_COMPONENT(MePlayerItemPanel)
REGISTER_COMPONENT(MePlayerItemPrefab)

static Map<PlayerItemType, Weak<MePlayerItemUI>> InstanceDict;

Weak<MePlayerItemUI> MePlayerItemUI::GetInstance(PlayerItemType type) { return InstanceDict.Get(type); }

void MePlayerItemUI::Enabled() {
  InstanceDict[myType] = this;
  Parts::Show(myChangeText, false);
  if (auto& player = MeManager::MainPlayer()) Show(player->GetPlayerItem(myType));
}

void MePlayerItemUI::Disabled() {
  if (GetInstance(myType) == this) InstanceDict.erase(myType);
  myTmp.reset();
}

void MePlayerItemUI::HandlePlayerUpdate() {
  auto& player = Me();
  myImage->sprite = SpriteUtils::GetPlayerItemTypeSprite(myType);
  Show(player.GetPlayerItem(myType));
  player.OnPlayerItemUpdate.Add(this, &MePlayerItemUI::MainPlayer_OnPlayerItemUpdate);
  if (myAttract) myAttract->OnArrived.Add(this, &MePlayerItemUI::MyAttract_OnArrived);
}

void MePlayerItemUI::Show(int32_t value) {
  myShownAmount = value;
  myMoneyText->text = ToText(value);
}

void MePlayerItemUI::MainPlayer_OnPlayerItemUpdate(Player& player, PlayerItemType type, DCSourceOperate sourceOperate,
                                                   int32_t) {
  if (!IsActive() || type != myType) return;
  myTmp.reset();  // The real change ends a preview.
  DoChangeValue(player.GetPlayerItem(myType), sourceOperate);
}

MePlayerItemUI::Source MePlayerItemUI::SourceOf(DCSourceOperate sourceOperate) const {
  auto found = std::ranges::find(mySources, sourceOperate, &Source::mySourceOperate);
  return found != mySources.end() ? *found : Source();
}

// Where the change comes from decides how it is shown: at once or later, and whether icons fly to the counter.
void MePlayerItemUI::DoChangeValue(int32_t value, DCSourceOperate sourceOperate) {
  int32_t change = value - myShownAmount;
  if (change == 0) return;
  Source source = SourceOf(sourceOperate);
  if (source.myDelay > 0) {
    StopRoutines();  // An earlier change that still waits is part of this one.
    After(source.myDelay, [=, this] {
      PlayChangeEffect(change, source);
      Show(Me().GetPlayerItem(myType));  // It may have changed once more since.
    });
  } else {
    Show(value);
    PlayChangeEffect(change, source);
  }
  Fly(static_cast<int>(std::ceil(static_cast<float>(change) * source.myAttractCountPerVal)), source);
}

// Lets icons fly from where the gain was made to this counter. `source` can name both ends by the tags of their nodes.
void MePlayerItemUI::Fly(int icons, const Source& source) {
  if (icons < 1 || !myAttract) return;
  auto tagged = [](const Text& tag) { return tag.empty() ? nullptr : World::FindWithTag(tag).get(); };
  Node* target = tagged(source.myFlyTargetTag);
  myAttract->Play(icons, tagged(source.myFlySourceTag), target ? *target : *myImage->node);
}

void MePlayerItemUI::PlayChangeEffect(int32_t add, const Source& source) {
  if (!source.myPlayChangeEffect) return;
  Parts::Show(myChangeText, true);
  myChangeText->text = Format(add < 0 ? "{0}" : "+{0}", add);
  myChangeText->color = add < 0 ? myChangeTextMinusColor : myChangeTextAddColor;
  myAnimator->Play(myAddAnim);
  MyAttract_OnArrived();  // the same sparkle as when icons have flown here
}

void MePlayerItemUI::MyAttract_OnArrived() {
  constexpr double kEffectTime = 2;
  if (myIconEffect) myIconEffect->Copy(myImage->node)->Destroy(kEffectTime);
}

void MePlayerItemUI::TempChangeValue(int32_t value, DCSourceOperate sourceOper) {
  myTmp = sourceOper;
  DoChangeValue(value, sourceOper);
}

void MePlayerItemUI::TempHideGain(int32_t gain) {
  StopRoutines();
  Parts::Show(myChangeText, false);
  Show(Me().GetPlayerItem(myType) - gain);
  // TempChangeEnd shows the gain as one from this source: at once, and without icons that fly.
  myTmp = DCSourceOperate::GameEnd;
}

void MePlayerItemUI::TempChangeEnd() {
  if (myTmp) MainPlayer_OnPlayerItemUpdate(Me(), myType, *myTmp, 0);
}

void MePlayerItemUI::Test() {
  Source source = SourceOf(DCSourceOperate::RewardAd);
  Fly(static_cast<int>(30 * source.myAttractCountPerVal), source);
}

// Pages of the shop show the counters of their own currencies by these events, and hide them when they close.
void MePlayerItemPanel::Created() {
  MyEventManager::OnBlackMarketOpen.Add(this, &MePlayerItemPanel::BlackMarketOpenHandler);
  MyEventManager::OnChestVoucherShow.Add(this, [this](bool show) { Parts::Show(myChestVoucherUIList, show); });
  MyEventManager::OnChestVoucherShow_Coin.Add(this,
                                              [this](bool show) { Parts::Show(myChestVoucherUIList_Coin, show); });
}

void MePlayerItemPanel::Init(const List<PlayerItemType>& typeList) {
  for (auto& counter : myUIList) Parts::Show(counter, typeList.contains(counter->myType));
}

void MePlayerItemPanel::BlackMarketOpenHandler(bool open) {
  for (auto& counter : myUIList) {
    if (counter->myType == PlayerItemType::BlackCoin || counter->myType == PlayerItemType::CostumeVoucher)
      Parts::Show(counter, open);
  }
}

void MePlayerItemPrefab::Created() {
  if (myObj) myObj->Destroy();
  UIUtils::Instantiate(*myPrefab, *node, /*resize=*/true)->Get<MePlayerItemPanel>()->Init(myTypeList);
}

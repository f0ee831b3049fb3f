#include "shop/screens/gacha.h"

#include "account/me.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/weapon_kit_manager.h"
#include "events/celebration_manager.h"
#include "events/controllers.h"
#include "events/event_configs.h"
#include "model/game_entity_manager.h"
#include "net/my_event_manager.h"
#include "progression/reward_tables.h"
#include "shop/screens/chest_rates.h"
#include "shop/screens/product_units.h"
#include "startup/template_asset.h"
#include "ui/lists/snap_center_scroll_rect.h"

static const NiuDanConfig& ConfigOf(int32_t celId) {
  return CelebrationManager::GetInfo(celId)->Config<NiuDanConfig>();
}

// The golden prize, after which the others are chosen.
static const CollectionInfo& MainPrizeOf(const NiuDanConfig& config) {
  return *RewardRuleManager::GetCollectionListByPackage(config.GoldPacks[0])[0];
}

// ---- the kits

// One kit, with the weapon that can wear it. A click explains the kit.
class NiuDanWKDisplayItem : public Component {
 public:
  void Init(const CollectionInfo& col, std::optional<UIUtils::PosType> descPosType = {});
  COMPONENT(NiuDanWKDisplayItem, Component, myKitSlot, myKitName, myWeaponImage, Optional, myWeaponName)

 private:
  Weak<Node> myKitSlot;
  Weak<Label> myKitName, myWeaponName;
  Weak<Picture> myWeaponImage;
};
REGISTER_COMPONENT(NiuDanWKDisplayItem)
REGISTER_COMPONENT(NiuDanWKDisplay)

// `descPosType`: on which side of the kit a tap explains it; without one, where there is room.
void NiuDanWKDisplayItem::Init(const CollectionInfo& col, std::optional<UIUtils::PosType> descPosType) {
  auto kit = WeaponKitManager::GetInfo(col.Id);
  if (!kit) return LogUtils::Error("weaponKitInfo == null, id: {}", col.Id);
  if (myKitSlot) CollectionItemManager::Instance()->ShowIn(*myKitSlot, col.Id)->SetClickShowDesc(descPosType);
  Parts::SetText(myKitName, ItemParts::Name(col.Id));
  auto* weapon = dynamic_cast<const WeaponInfo*>(GameEntityManager::GetEntityInfo(kit->FitWeapon).get());
  if (!weapon) return;
  ItemParts::ShowIcon(myWeaponImage, weapon->GameIcon);
  Parts::SetText(myWeaponName, LanguageManager::GetText(weapon->Name));
}

// For an event in which one can win weapon kits (WK): the golden one, and the purple ones beside it.
void NiuDanWKDisplay::Init(int32_t celId) {
  auto& config = ConfigOf(celId);
  if (!InitBaoDi(*ChestManager::GetChestInfo(config.ChestId))) LogUtils::Error("InitBaoDi failed!");
  auto& gold = MainPrizeOf(config);
  if (gold.CollectionType != CollectionType::WeaponKit)
    LogUtils::Error("colGold.CollectionType != CollectionType.WeaponKit");
  // The two lowest bits. Whatever number the template has, they name one of the four sides.
  constexpr int32_t kBitsOfPosType = 3;
  myGoldKit->Init(gold, static_cast<UIUtils::PosType>(myGoldDescPosType & kBitsOfPosType));
  Collections purple;
  for (auto& name : config.PurplePacks) {
    if (auto items = RewardRuleManager::GetCollectionListByPackage(name); items.size() == 1)
      purple.push_back(items[0]);
    else
      LogUtils::Error("colList.Count != 1");
  }
  // The first child is the hidden template of all others.
  UIUtils::FillList(*myPurpleKitParent->Children().at(0), purple,
                    [](Node& view, auto& kit) { view.Get<NiuDanWKDisplayItem>()->Init(*kit, UIUtils::PosType::Left); });
}

// Shows with which draw the guaranteed prize (BaoDi) comes at the latest. A PityRule has exactly one such prize.
bool NiuDanWKDisplay::InitBaoDi(const ChestInfo& chestInfo) {
  auto rule = chestInfo.PityRule();
  if (rule) Parts::SetText(myBaoDiTotalTime, ToText(rule->MinTimes.begin()->second));
  return bool(rule);
}

// ---- the page of one event

class BuyNiuDanSubPanel : public Component {
 public:
  int32_t myCelId = 0;

  void Init(int32_t celId);
  bool InitBaoDi(const ChestInfo& chest);  // how far the guaranteed prize is; false for a chest without one

  void Created() override;
  COMPONENT(BuyNiuDanSubPanel, Component, myTime, myOpenBtnParent, myQuestionmark, myBaoDiGo, myBaoDiLeftTime,
            myBaoDiNames, myWKDisplay, Optional, myBaoDiTotalTime)

 private:
  Weak<Label> myTime, myBaoDiTotalTime, myBaoDiLeftTime;
  Weak<Node> myOpenBtnParent, myBaoDiGo;
  Weak<Button> myQuestionmark;
  List<Weak<Label>> myBaoDiNames;
  Weak<NiuDanWKDisplay> myWKDisplay;
};
REGISTER_COMPONENT(BuyNiuDanSubPanel)

void BuyNiuDanSubPanel::Created() {
  myQuestionmark->OnClick.Add(this, [this] {
    auto& config = ConfigOf(myCelId);
    WindowManager::Open<NiuDanRewardRatePanel>()->Init(config.ChestId, config.GoldPacks, config.PurplePacks);
  });
  auto refresh = [this] {
    if (IsActive() && myCelId != 0 && MeManager::MainPlayer()) Init(myCelId);
  };
  // After a draw the guaranteed prize is nearer.
  MyEventManager::OnNiuDanRewardPanelClose.Add(this, refresh);
  MeManager::Instance()->OnPlayerUpdate.Add(this, refresh);
}

void BuyNiuDanSubPanel::Init(int32_t celId) {
  myCelId = celId;
  auto& config = ConfigOf(celId);
  auto& chest = *ChestManager::GetChestInfo(config.ChestId);
  myTime->text = LanguageManager::TextOrItself(CelebrationManager::GetInfo(celId)->TimeDesc);
  UIUtils::FillList(*myOpenBtnParent->Children().at(0), chest.OpenCounts,
                    [&](Node& button, int32_t count) { button.Get<ProductChestBtn>()->Init(chest, count); });
  // Each event's chest should have a guaranteed prize (BaoDi). The page also works without one.
  if (!InitBaoDi(chest)) LogUtils::Error("InitBaoDi failed!");
  // This display can show only weapon kits (WK).
  if (MainPrizeOf(config).CollectionType == CollectionType::WeaponKit) myWKDisplay->Init(celId);
}

bool BuyNiuDanSubPanel::InitBaoDi(const ChestInfo& chest) {
  myBaoDiGo->SetActive(false);
  auto rule = chest.PityRule();
  if (!rule) return false;
  auto& player = Me();
  auto& [pack, sureWithDraw] = *rule->MinTimes.begin();
  Parts::SetText(myBaoDiTotalTime, ToText(sureWithDraw));

  // The prize is sure only the first so many times. After that nothing is said of it.
  auto wins = player.GetRewardTimes(rule->Id);  // absent until he has won something
  if (!wins.IsAbsent() && wins.Get(pack) >= rule->MinTimesCount) return true;
  auto prizes = RewardRuleManager::GetCollectionListByPackage(pack);
  if (prizes.size() != 1) return false;
  myBaoDiGo->SetActive(true);
  // GetRewardTimes tells how often the player has won a pack, GetRewardAtTimes how often he has drawn since.
  int32_t drawsSinceLastWin = player.GetRewardAtTimes(rule->Id).Get(pack);
  Parts::SetText(myBaoDiLeftTime, ToText(int64_t{sureWithDraw} - drawsSinceLastWin));
  for (auto& label : myBaoDiNames) label->text = ItemParts::Name(prizes[0]->Id);
  return true;
}

// ---- all pages, side by side

REGISTER_COMPONENT(BuyNiuDanPanel)

void BuyNiuDanPanel::Created() { mySnapCenterSR->OnCenter = {this, &BuyNiuDanPanel::OnCenter}; }

void BuyNiuDanPanel::Enabled() {
  auto events = CelebrationTotalController::Instance()->FindAllNiuDanCeles();
  ShowPages(events);
  ShowButtons(events);

  // The pages have their places only in the next frame. An event's own page may have asked for one (sTargetCelId).
  After(0, [this] {
    int index = IndexOf(sTargetCelId);
    sTargetCelId = 0;
    if (index < 0) index = mySubPanelList.HasIndex(lastIndex) ? lastIndex : 0;
    if (!mySubPanelList.empty()) CenterOnSub(mySubPanelList[index]->myCelId);
  });
}

void BuyNiuDanPanel::ShowPages(const Events& events) {
  mySlot->Get<GridGroup>()->cellSize = node->rect->Size();  // so that one page fills the room

  for (auto& page : List(mySubPanelList)) {
    bool isRunning = std::ranges::any_of(events, [&](auto& event) { return event->ID == page->myCelId; });
    if (isRunning) continue;
    mySubPanelList.Remove(page);
    ItemParts::Remove(page->node);
  }

  for (auto& event : events) {
    auto& name = ConfigOf(event->ID).ShopSubPanel;
    if (IndexOf(event->ID) < 0) {
      auto shape = ResourceManager::LoadPrefab("NewUI/Celebration/" + name);
      if (!shape) {
        LogUtils::Error("{}...load failed!", name);
        continue;
      }
      auto page = ItemParts::ShowCopy(shape->Root(), mySlot)->Get<BuyNiuDanSubPanel>();
      page->myCelId = event->ID;
      mySubPanelList.push_back(page);
    }
    mySubPanelList[IndexOf(event->ID)]->Init(event->ID);
  }
  mySnapCenterSR->SetDirty();
}

void BuyNiuDanPanel::ShowButtons(const Events& events) {
  cel2Btn.clear();
  myBtns->SetActive(events.size() > 1);
  UIUtils::FillList(*myBtns->Children().at(0), events, [this](Node& button, auto& event) {
    button.GetBelow<Label>()->text = ToText(event->ID);  // The button is too small for the event's name.
    button.Get<Button>()->OnClick.Add(this, [this, id = event->ID] { CenterOnSub(id); });
    cel2Btn[event->ID] = button.Get<Button>();
  });
}

int BuyNiuDanPanel::IndexOf(int32_t celId) const {
  for (int i = 0; i < mySubPanelList.Count(); ++i)
    if (mySubPanelList[i]->myCelId == celId) return i;
  return -1;
}

void BuyNiuDanPanel::CenterOnSub(int32_t celId) {
  int index = IndexOf(celId);
  if (index < 0) return;
  mySnapCenterSR->CenterOn(index, /*force=*/false);
  // The event's button is marked at once, and not only when its page has come into the middle.
  OnCenter(*mySubPanelList[index]->node);
}

void BuyNiuDanPanel::OnCenter(Node& page) {
  int32_t celId = page.Get<BuyNiuDanSubPanel>()->myCelId;
  lastIndex = IndexOf(celId);
  SelectBtn(celId);
}

void BuyNiuDanPanel::SelectBtn(int32_t celId) {
  for (auto& [id, button] : cel2Btn) button->interactable = id != celId;
}

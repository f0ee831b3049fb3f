#include "battle_ui/entry/choice_lists.h"

#include "account/me.h"
#include "battle/modes/boss_manager.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "collection/new_marks.h"
#include "collection/screens/character_unit.h"
#include "collection/screens/weapon_cards.h"
#include "collection/time_limit_manager.h"
#include "events/celebration_manager.h"
#include "events/event_configs.h"
#include "model/item_requests.h"
#include "shop/screens/product_units.h"
#include "ui/dialogs/prompts.h"
#include "ui/layout/free_size.h"
#include "ui/lists/scroll_grid.h"
#include "ui/widgets/quality_color.h"

REGISTER_COMPONENT(CharacterGrid)
REGISTER_COMPONENT(SkinUnit)
REGISTER_COMPONENT(SkinList)
REGISTER_COMPONENT(WeaponChangePanel)

// ---- heroes

// The cards are sorted by this key, of which the first difference decides: heroes whom the player can take stand before
// others, a carnival's trial cards before the rest, dear heroes before cheap ones, lower ids before higher ones, and a
// hero before his trial card.
static auto SortKey(const CharacterGrid::St& entry, DateTime now) {
  constexpr int32_t kPriceIfNotForSale = 100000;  // above all prices, so that these heroes stand first
  auto& hero = *entry.CharacterInfo;
  auto& card = entry.ExperienceCardInfo;
  int32_t price = CollectionLimitManager::CanBuy(hero, now) ? hero.GetPrice(PlayerItemType::Money) : kPriceIfNotForSale;
  return std::tuple(!card && !Me().ExistCollection(hero.Id),
                    !card || card->CollectionType != CollectionType::CarnivalHeroCard, -price, hero.Id, bool(card));
}

List<CharacterGrid::St> CharacterGrid::Entries() const {
  auto& game = MeManager::MainGame();
  auto& me = Me();

  // In the mode with a boss, the player on the boss's side must play the boss's hero, and the others can't play him.
  // The match has cost a ticket, which tells which hero that is.
  constexpr int32_t kBossFaction = 1;
  auto boss = game && game->Info()->GameType == GameType::Boss ? BossManager::GetTicketInfo(game->CostId) : nullptr;
  if (boss && MeManager::Faction() == kBossFaction) return {{CollectionManager::GetCollectionInfo(boss->CharacterId)}};

  // A hero whom the player hasn't got, but for whom he has a trial card, is shown only by that card.
  bool showsTrialCards = myIncludeExperienceCard && game && game->LendsHeroes();
  List<St> entries;
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character)) {
    auto card = CollectionManager::FindCollectionByCharacterId(CollectionType::HeroExperienceCard, hero->CharacterId);
    bool lent = showsTrialCards && card && me.ExistCollection(card->Id) && !me.ExistCollection(hero->Id);
    if (!lent && !(boss && boss->CharacterId == hero->CharacterId)) entries.push_back({hero});
  }

  // Adds the player's trial cards of that type, each with the hero whom it lends.
  auto addCards = [&](CollectionType type) {
    for (auto& [id, owned] : me.FindCollectionsByType(type)) {
      auto card = CollectionManager::GetCollectionInfo(id);
      auto hero = card ? CollectionManager::GetCollectionInfo(card->CharacterId) : nullptr;
      bool isBoss = boss && card && boss->CharacterId == card->CharacterId;
      if (hero && !owned.empty() && !isBoss) entries.push_back({hero, card, me.GetCollectionAmount(id)});
    }
  };

  auto now = TimeManager::GetDateTime();
  auto carnival = showsTrialCards ? CelebrationManager::FindActiveCelebration(now, CelebrationType::Carnival) : nullptr;
  // The event opens some days before the carnival itself begins.
  if (carnival && now > carnival->Config<CarnivalConfig>().CarnivalStartTime)
    addCards(CollectionType::CarnivalHeroCard);
  if (showsTrialCards) addCards(CollectionType::HeroExperienceCard);

  std::ranges::stable_sort(entries, {}, [&](const St& entry) { return SortKey(entry, now); });
  return entries;
}

// Makes the cards when they are first asked for. The windows around the grid may do that before it has started.
const List<Weak<CharacterUnit>>& CharacterGrid::CharacterList() {
  if (myInited) return myCharacterList;
  myInited = true;
  for (auto& entry : Entries()) {
    auto info = GameEntityManager::GetInfo<CharacterInfo>(entry.CharacterInfo->Id);
    if (!info) continue;
    auto& card = AddCopy(*myPrefab, *myGrid);
    constexpr int kTagged = 2;  // Guides find the first cards by their tags.
    if (myCharacterList.Count() < kTagged) card.tag = Format("change_character_{0}", myCharacterList.Count());
    myCharacterList.emplace_back(card.Get<CharacterUnit>())
        ->Init(info, entry.CharacterInfo, entry.ExperienceCardInfo, entry.experienceCount);
  }
  if (myFreeSize) myFreeSize->ResizeTree();
  return myCharacterList;
}

void CharacterGrid::Started() { CharacterList(); }

CharacterUnit* CharacterGrid::GetCharacterUnit(int32_t classId, int32_t experienceCardId) {
  for (auto& unit : CharacterList()) {
    bool isTrialCard = experienceCardId >= 1 && unit->myExperienceCardId() == experienceCardId;
    bool isHero = experienceCardId < 1 && !unit->myIsExperience() && unit->CollectionInfo->Id == classId;
    if (isTrialCard || isHero) return unit.get();
  }
  return nullptr;
}

// ---- looks of heroes

void SkinUnit::Created() { myBtn->OnClick.Add(this, &SkinUnit::HandleOnClick); }
void SkinUnit::UpdateSelected(bool selected) { Parts::Show(mySelectedObj, selected); }

void SkinUnit::HandleOnClick() {
  CollectionNewMarkManager::Instance()->RemoveNewCollectionsById(myClassId);
  OnClick(*this);
}

void SkinUnit::Init(int32_t classId) {
  myClassId = classId;
  auto& row = *CollectionManager::GetCollectionInfo(classId);
  UIUtils::SetSpriteAsync(*myImage, row.Icon);
  if (myNameText) myNameText->text = LanguageManager::GetText(row.Name);
  UpdateStatus();
  if (myAnim && !myFadeinAnim.empty()) {
    myCanvas->alpha = 0;  // The animation lets it appear.
    myAnim->Play(myFadeinAnim);
  }
  UpdateSelected(false);
  if (myQualityColor) myQualityColor->Init(static_cast<int32_t>(row.Quality));

  if (!myNewObj) return;
  myNewObj->myIdList = {classId};
  CollectionNewMarkManager::Instance()->TriggerUpdateAddition(*myNewObj);  // shows the mark if this look is new
}

void SkinUnit::UpdateStatus() {
  auto& row = *CollectionManager::GetCollectionInfo(myClassId);
  auto& me = Me();
  bool owned = me.ExistCollection(myClassId);
  bool onSale = !owned && CollectionLimitManager::CanBuy(row, TimeManager::GetDateTime());

  // The price, or words in its place: that the player has this look, or why it can't be bought.
  Parts::Show(myHasObj, !onSale);
  Parts::Show(myPriceText, onSale);
  if (onSale && myPriceText) myPriceText->Init(myClassId);
  if (onSale || !myHasObj) return;

  if (!owned)
    myHasObj->text = NotForSaleText(myClassId);
  else if (me.IsCollectionEquip(row.Id, row.CollectionType))
    myHasObj->text = LanguageManager::GetText("collection_equiped");
  else
    myHasObj->text = LanguageManager::GetText("CharacterDetailPanel.has");
}

void SkinList::Init(int32_t skinId) {
  myUnit = nullptr;
  int32_t character = CollectionManager::GetCollectionInfo(skinId)->CharacterId;
  List<int32_t> ids{character};  // The hero himself stands for his plain look.
  for (auto& [id, owned] : Me().FindCollectionsByType(CollectionType::CharacterSkin))
    if (auto row = CollectionManager::GetCollectionInfo(id); row && row->CharacterId == character && !owned.empty())
      ids.push_back(id);

  for (int i = 0; i < ids.Count(); ++i) {
    auto& unit = myUnitList.HasIndex(i) ? *myUnitList[i] : InstantiateUnit(ids[i]);
    unit.node->SetActive(true);
    // Here a tap only chooses the look. Its "new" mark goes when the player wears it.
    unit.myBtn->OnClick.Remove(&unit, &SkinUnit::HandleOnClick);
    unit.Init(ids[i]);  // InstantiateUnit has filled a new one already, which does no harm.
    if (ids[i] == skinId) Select(unit);
  }
  for (int i = ids.Count(); i < myUnitList.Count(); ++i) Parts::Show(myUnitList[i], false);
  if (myFreeSize) myFreeSize->ResizeTree();
}

SkinUnit& SkinList::InstantiateUnit(int32_t classId) {
  auto& unit = *myUnitList.emplace_back(AddCopy(*myUnitPrefab, *mySlot).Get<SkinUnit>());
  unit.Init(classId);
  unit.myBtn->OnClick.Add(this, [this, &unit] { HandleOnClick(unit); });
  return unit;
}

void SkinList::Select(SkinUnit& unit) {
  if (myUnit) myUnit->UpdateSelected(false);
  myUnit = &unit;
  unit.UpdateSelected(true);
}

void SkinList::MarkSkin(int32_t skinId) {
  for (auto& unit : myUnitList)
    if (unit->node->IsActiveSelf() && unit->myClassId == skinId) return Select(*unit);
}

void SkinList::HandleOnClick(SkinUnit& unit) {
  if (myUnit == &unit) return;
  Select(unit);
  OnSelected(unit.myClassId);
}

// ---- weapons

void WeaponChangePanel::Started() {
  myScrollRect->OnFillItem.Add(this, &WeaponChangePanel::FillDataHandler);
  Init();
}

void WeaponChangePanel::Init() {
  myWeaponIdList = WeaponListPanel::GenerateWeaponIdList();
  myScrollRect->Init(*myPrefab, myWeaponIdList.Count());
  myScrollRect->MyScrollRect()->SetNormalizedPosition({0, 1});  // the top of the list
}

// A tap asks the server for that weapon. The window closes once the player has it.
void WeaponChangePanel::FillDataHandler(int index, Node& item) {
  item.Get<WeaponItem>()->Init(myWeaponIdList[index]);
  // The list fills its items again as it scrolls. The listener then replaces the one that the item has.
  item.Get<WeaponItem>()->OnClick.Add(this, [this](WeaponItem& card) {
    OperChangeWeapon::DoOperation(card.myClassId, [close = Prompts::WindowCloser(*this)](auto&&...) { close(); });
  });
}

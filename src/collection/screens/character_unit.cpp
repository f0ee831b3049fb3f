/*
 * Fills the card of one hero from his fixed data and from the player's record, and renews the
 * parts that can change. Init stores whom the card is about and listens for new player records;
 * FollowPlayer then subscribes to the events of the present record and redraws icon, level and
 * grey state. Before Init there is no hero, so the redraws that Enabled starts return early. The
 * rest decides whether a card can be pressed, opens the hero's window and finds the text for
 * heroes who can't be bought.
 */
#include "collection/screens/character_unit.h"

#include "account/me.h"
#include "collection/collection_manager.h"
#include "collection/item_state.h"
#include "collection/new_marks.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/character_growth.h"
#include "model/character_info.h"
#include "model/game.h"
#include "shop/activity_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/effects/gray_ui.h"
#include "ui/layout/free_size.h"
#include "ui/parts.h"
#include "ui/widgets/item_widgets.h"

REGISTER_COMPONENT(CharacterUnit)
REGISTER_COMPONENT(CharacterActiveUnit)
REGISTER_COMPONENT(CharacterDetailBtn)

int32_t CharacterUnit::myExperienceCardId() const { return ExperienceCardInfo ? ExperienceCardInfo->Id : 0; }

// CharacterList calls this again on a card that it already has, to give it another hero. So parts
// that don't apply must be hidden here, not just left alone. The player's record must exist,
// because FollowPlayer reads it.
void CharacterUnit::Init(Ptr<const ::CharacterInfo> characterInfo, Ptr<const ::CollectionInfo> collectionInfo,
                         Ptr<const ::CollectionInfo> experienceCardInfo, int32_t experienceCount) {
  CharacterInfo = characterInfo;
  CollectionInfo = collectionInfo;
  ExperienceCardInfo = experienceCardInfo;

  // The card lends the player this hero.
  auto card = ExperienceCardInfo ? ExperienceCardInfo->CollectionType : CollectionType::None;
  // Without a card the type is None and all three parts are hidden. With a carnival card only the
  // last of them shows.
  Parts::Show(myExperienceGo, card == CollectionType::HeroExperienceCard);
  Parts::Show(myExperienceCount, card == CollectionType::HeroExperienceCard);
  Parts::SetText(myExperienceCount, LanguageManager::GetText("how_many_times", experienceCount));
  Parts::Show(myCarnivalCardObj, card == CollectionType::CarnivalHeroCard);

  Parts::SetText(myNameText, LanguageManager::GetText(CharacterInfo->Name));
  if (myNewObj) InitNewMark();
  if (mySkillRedPoint) mySkillRedPoint->Init(CharacterInfo->ClassId);
  FollowPlayer();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CharacterUnit::FollowPlayer);
  // Comes last, since an override reads the fields that are set above.
  InitImpl();
}

// The mark is for the hero and for all his skins.
void CharacterUnit::InitNewMark() {
  // The assignment drops the ids of a hero whom the card showed before. Hero 7 with the skins 71
  // and 72 gives {7, 71, 72}.
  myNewObj->myIdList = {CharacterInfo->ClassId};
  for (auto& skin : CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin))
    if (skin->CharacterId == CharacterInfo->ClassId) myNewObj->myIdList.push_back(skin->Id);
  CollectionNewMarkManager::Instance()->TriggerUpdateAddition(*myNewObj);
}

// Called with each new record of the player, in which he may have other heroes, looks and levels.
void CharacterUnit::FollowPlayer() {
  auto& me = Me();
  // myUpdateGray only decides whether these events are followed. The refresh at the end runs
  // either way.
  if (myUpdateGray) {
    me.OnCollectionActive.Add(this, [this](auto&&...) { RefreshGray(); });
    me.OnCollectionRemove.Add(this, [this](auto&&...) { RefreshGray(); });  // A lent hero may have run out.
  }
  if (myUseEquippedSkin) me.OnCollectionEquip.Add(this, [this](auto&&...) { RefreshIcon(); });
  RefreshIcon();
  UpdateLevel();
  RefreshGray();
}

void CharacterUnit::RefreshIcon() {
  if (!myIcon) return;
  // A hero lent by a card keeps his plain icon, even if myUseEquippedSkin is set.
  if (!myUseEquippedSkin || myIsExperience()) {
    myIcon->sprite = ResourceManager::LoadSprite(CharacterInfo->Icon);
    return;
  }
  int32_t skinId = Me().GetSelectedSkin(CharacterInfo->ClassId);
  auto skin = CollectionManager::GetCollectionInfo(skinId);
  // Without a row for the skin, the picture stays as it was.
  if (!skin) return LogUtils::Error("characterId:{} equippedSkin:{}", CharacterInfo->ClassId, skinId);
  myIcon->sprite = ResourceManager::LoadSprite(skin->Icon);
}

void CharacterUnit::Enabled() {
  UpdateLevel();
  // RefreshGray uses Me() without a check, whereas UpdateLevel looks for the player itself.
  if (MeManager::MainPlayer()) RefreshGray();
}

void CharacterUnit::UpdateLevel() {
  auto& me = MeManager::MainPlayer();
  if (!CharacterInfo || !me) return;
  // A hero who is lent by a card has the highest level.
  int32_t level = myIsExperience() ? Const::HERO_MAX_LEVEL : me->CalcHeroLevel(CharacterInfo->ClassId);
  for (auto& text : myLevelTexts) text->text = Format("Lv{0}", level);
  Parts::Show(myLevelFullObjs, level >= Const::HERO_MAX_LEVEL);
  Parts::Show(myLevelNotFullObjs, level < Const::HERO_MAX_LEVEL);
  if (!myFreeSize) return;
  myFreeSize->ResizeTree();
  if (IsActive()) After(0, [this] { myFreeSize->ResizeTree(); });  // once more, when the new texts have their sizes
}

// A hero whom the player lacks has a price. Unless a card lends him to the player, he is also grey and has no level.
void CharacterUnit::RefreshGray() {
  if (!CharacterInfo) return;
  bool owned = Me().ExistCollection(CharacterInfo->ClassId);
  // A lent hero whom the player lacks is not grey and shows his level, yet the price below is
  // shown for him too.
  if (myGrayUI) myGrayUI->SetGray(!owned && !myIsExperience());
  Parts::Show(myLevelObj, owned || myIsExperience());
  Parts::Show(myPriceObj, !owned);
  if (!myPriceObj || owned) return;
  bool onSale = ItemState::CanBuyNow(*CollectionInfo);
  Parts::Show(myCanBuyObj, onSale);
  Parts::Show(myCannotBuyText, !onSale);
  if (onSale && myCanBuyObj) myCanBuyObj->Get<UnlockRewardCost>()->Init(CollectionInfo->Id);
  if (!onSale) Parts::SetText(myCannotBuyText, NotForSaleText(CollectionInfo->Id));
  // At the next price change this method runs again and sets the time of the change after that.
  if (myCanBuyObj) myNextPrice.Set(*this, ActivityManager::Instance()->NextChange(), [this] { RefreshGray(); });
}

void CharacterActiveUnit::InitImpl() {
  auto& game = MeManager::MainGame();
  // Without a match `game` is null, and this is false.
  bool isTraining = game && game->Info()->GameType == GameType::TrainingNovice;  // There one may try all heroes.
  bool owned = Me().ExistCollection(CharacterInfo->ClassId);
  bool isLentByCard = myIsExperience();
  bool canPlay = owned || isLentByCard || isTraining;
  myButton->Enable(canPlay, /*setGray=*/true);
  myLockObj->SetActive(!canPlay);
}

void CharacterDetailBtn::Started() {
  if (myBtn) return myBtn->OnClick.Add(this, &CharacterDetailBtn::Open);
  UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { Open(); });
}

// The hero is read at the press, so a card that was given another hero opens that one's window.
void CharacterDetailBtn::Open() { CharacterDetailPanel::Open(myCharacterUnit->CharacterInfo->ClassId); }

Text NotForSaleText(int32_t collectionId) {
  // For item 1203 the key is "1203_not_sell". An item without such a text gets the general one.
  Text key = Format("{0}_not_sell", collectionId);
  return LanguageManager::GetText(LanguageManager::HasText(key) ? key : "hero_not_for_sale");
}

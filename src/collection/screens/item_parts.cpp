/*
 * Turns item ids and currencies into texts, pictures and nodes for the screens that show items.
 * The texts come from the language tables and, where ownership matters, from the player's current
 * record. Nothing is kept between calls, except the listener by which a paying window waits for
 * the player's next record.
 */
#include "collection/screens/item_parts.h"

#include "account/me.h"
#include "battle/match/utils.h"
#include "collection/screens/item_views.h"
#include "ui/dialogs/prompts.h"

Text ItemParts::NameInSentence(PlayerItemType currency) {
  Text key = Format("in_sentence.{0}", NameOf(currency));
  // A currency without a sentence form of its own falls back to its item name.
  return LanguageManager::HasText(key) ? LanguageManager::GetText(key) : Name(currency);
}

Text ItemParts::Description(const CollectionInfo& info) {
  Text desc = LanguageManager::TextOrItself(info.GetDesc());
  bool lacksHero = info.CollectionType == CollectionType::CharacterSkin && !Me().ExistCollection(info.CharacterId);
  if (lacksHero) desc += "\n" + LanguageManager::GetText("buy_lacks_hero", Name(info.CharacterId));
  return desc;
}

Text ItemParts::TimeLeft(const CollectionInfo& info) {
  auto& indexes = Me().FindCollectionsById(info.Id, info.CollectionType);
  // Several entries can end at different times, so none of these is told.
  auto entry = indexes.size() == 1 ? Me().GetCollectionData(indexes[0]) : nullptr;
  // The entry is also null when the player has no such item.
  if (!entry || !entry->CanExpire()) return "";
  auto end = entry->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)->ExpireTime;
  return Utils::ExpireTimeToString(end, TimeManager::GetDateTime());
}

void ItemParts::ShowIcon(const Weak<Picture>& part, const Text& sprite) {
  if (!sprite.empty()) Parts::SetSprite(part, sprite);
}

void ItemParts::ShowFirst(Node& slot, Ptr<const Map<int32_t, int32_t>> reward) {
  // Clearing comes first, so that a missing or empty reward leaves nothing of the one before.
  slot.DestroyChildren();
  if (reward && !reward->empty())
    CollectionItemManager::Instance()->ShowIn(slot, reward->begin()->first, reward->begin()->second);
}

Node* ItemParts::ShowCopy(const Weak<Node>& shape, const Weak<Node>& slot) {
  if (!shape || !slot) return nullptr;
  auto* copy = UIUtils::Instantiate(*shape, *slot);
  copy->SetActive(true);
  return copy;
}

void ItemParts::Remove(const Weak<Node>& part) {
  if (part) {
    part->SetActive(false);
    part->Destroy();
  }
}

void ItemParts::CloseWindowIfPaid(const Component& part, int32_t id) {
  // The amount is taken now, so call this before the request goes out. With 50 held and 20 paid, a
  // record with 30 closes the window, while one that still has 50 leaves it open.
  auto check = [id, before = Me().GetCollectionAmount(id), close = Prompts::WindowCloser(part)] {
    if (Me().GetCollectionAmount(id) < before) close();
  };
  MeManager::Instance()->OnPlayerUpdate.Add(&part, check);
}

List<Ref<ChestRewardData>> ItemParts::SingleReward(int32_t id, int32_t amount) {
  auto line = New<ChestRewardData>();
  line->Id = id;
  line->Amount = amount;
  return {line};
}

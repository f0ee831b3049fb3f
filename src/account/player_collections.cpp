// The entries of a player's record: how they are found, come and go, and which of them he wears. What is only counted,
// such as money, stands in player_items.cpp.

#include "account/player.h"
#include "collection/item_state.h"
#include "core/value_in.h"
#include "protocol/source_operate.h"
#include "sprays/spray_manager.h"

// ---- what there is

Ref<PlayerCollectionData> Player::GetCollectionData(int32_t index) const {
  return index < 1 ? nullptr : CollectionDict.Get(index);
}

const Map<int32_t, List<int32_t>>& Player::FindCollectionsByType(CollectionType type) const {
  return ValueIn(TypedCollectionDict, type);
}

// Returns `type`, but if that is None, the type that the table has for the item.
static CollectionType KindOf(int32_t collectionId, CollectionType type) {
  if (type != CollectionType::None) return type;
  auto info = CollectionManager::GetCollectionInfo(collectionId);
  if (!info) LogUtils::Error("FindCollectionsById, collection not exist:{}", collectionId);
  return info ? info->CollectionType : type;
}
const List<int32_t>& Player::FindCollectionsById(int32_t collectionId, CollectionType type) const {
  return ValueIn(FindCollectionsByType(KindOf(collectionId, type)), collectionId);
}

int32_t Player::GetCollectionAmount(int32_t collectionId, CollectionType type) const {
  type = KindOf(collectionId, type);
  if (type == CollectionType::PlayerItem) return GetPlayerItem(static_cast<PlayerItemType>(collectionId));
  int64_t amount = 0;
  for (int32_t index : ValueIn(FindCollectionsByType(type), collectionId))
    if (auto data = GetCollectionData(index)) amount += data->Count;
  return ClampTo<int32_t>(amount);
}

Map<int32_t, int32_t> Player::CalcAmountDict(const List<CollectionType>& types) const {
  Map<int32_t, int32_t> amounts = Empty;
  for (auto type : types)
    for (auto& [id, indexes] : FindCollectionsByType(type)) amounts[id] = GetCollectionAmount(id, type);
  return amounts;
}

// ---- what comes

void Player::Award(const List<Ref<ChestRewardData>>& rewards, DCSourceOperate source) {
  Map<PlayerItemType, int32_t> items = Empty;
  for (auto& row : rewards) {
    Guard([&] {
      // What the player has already is converted: Agiotage is the amount that he gets instead.
      if (row->Agiotage != 0)
        items[row->ItemType] = ClampTo<int32_t>(items[row->ItemType] + int64_t{row->Agiotage});
      else if (row->OnlyParamChange)  // He gets no more of it, but may keep it longer, for example.
        CollectionParamChange(row->Index, row->ParamDict);
      else
        ActiveCollection(row->Index, row->Id, row->Amount, row->ParamDict, source);
    });
  }
  AwardPlayerItem(items, source);
}

// Somebody who has a new emote or toy shall find it in his next match, so it takes the first empty slot of the wheel.
// Without one the slots stay as the player has arranged them.
static void PutIntoEmptySlot(List<int32_t>& slots, int32_t id) {
  constexpr int32_t kNothing = 0;
  auto empty = std::ranges::find(slots, kNothing);
  bool isIn = slots.contains(id);  // The player had it before, and it was never taken out.
  if (empty != slots.end() && !isIn) *empty = id;
}

// The player has got `count` items of the kind `id`. The server keeps them in the entry `index`.
void Player::ActiveCollection(int32_t index, int32_t id, int32_t count, const CollectionParams& params,
                              DCSourceOperate source) {
  auto info = CollectionManager::GetCollectionInfo(id);
  if (!info) return LogUtils::Error("ActiveCollection, collection not exist:{}", id);
  if (info->CollectionType == CollectionType::PlayerItem)
    return void(PlayerItemAdd(static_cast<PlayerItemType>(id), count, source));

  // Items that can overlap lie in one entry, which counts them. Each other item has an entry of its own. `params` is
  // for a new entry: only CollectionParamChange changes those of an old one.
  if (auto data = GetCollectionData(index)) {
    if (!info->CanOverlap)
      LogUtils::Error("ActiveCollection overlap error, index:{} id:{} count:{} preCount:{}", index, id, count,
                      data->Count);
    data->Count = ClampTo<int32_t>(data->Count + int64_t{count});
  } else {
    if (count > 1 && !info->CanOverlap)
      LogUtils::Error("ActiveCollection overlap error2, index:{} id:{} count:{}", index, id, count);
    data = New<PlayerCollectionData>();
    data->Index = index;
    data->Id = id;
    data->Count = count;
    data->ParamDict = params;
    CollectionDict[index] = data;
    TypedCollectionDict[info->CollectionType][id].push_back(index);
    if (info->CollectionType == CollectionType::Spray) SprayManager::AddTo(*this, id);
    if (info->CollectionType == CollectionType::Emotion || info->CollectionType == CollectionType::GameToy)
      PutIntoEmptySlot(CommonEmotions, id);
    if (!IsServerCopy) OnNewCollection(index);  // The local server's copy of the record has no screens.
  }
  OnCollectionActive(*this, index, *info, count);
}

void Player::CollectionParamChange(int32_t index, const CollectionParams& params) {
  auto data = GetCollectionData(index);
  if (!data) return LogUtils::Error("CollectionParamChange data==null,index: {}", index);
  data->ParamDict = params;
}

// ---- what goes

bool Player::RemoveCollectionByIndex(int32_t index, int32_t count, DCSourceOperate) {
  auto data = GetCollectionData(index);
  if (!data) {
    LogUtils::Error("RemoveCollectionByIndex index not exist:{}", index);
    return false;
  }
  return RemoveCollection(data, count, *CollectionManager::GetCollectionInfo(data->Id));
}

bool Player::RemoveCollection(int32_t collectionId, int32_t count, DCSourceOperate source) {
  auto info = CollectionManager::GetCollectionInfo(collectionId);
  if (!info) {
    LogUtils::Error("RemoveCollection collectionId not exist:{}", collectionId);
    return false;
  }
  if (info->CollectionType == CollectionType::PlayerItem)
    return PlayerItemMinus(static_cast<PlayerItemType>(collectionId), count, source);
  // Without CanOverlap each piece has an entry of its own, and only one can be removed at a time.
  if (count > 1 && !info->CanOverlap) {
    LogUtils::Error("RemoveCollection for cannot overlap count:{} id:{}", count, collectionId);
    return false;
  }
  auto& indexes = FindCollectionsById(collectionId, info->CollectionType);
  return !indexes.empty() && RemoveCollection(GetCollectionData(indexes[0]), count, *info);
}

bool Player::RemoveCollection(const Ref<PlayerCollectionData>& data, int32_t count, const CollectionInfo& info) {
  if (!data || data->Count < count) return false;
  data->Count -= count;
  if (data->Count == 0) {  // The entry goes, and the player takes off what he no longer has.
    CollectionDict.erase(data->Index);
    auto& ofType = TypedCollectionDict[info.CollectionType];
    ofType[info.Id].Remove(data->Index);
    if (ofType[info.Id].empty()) ofType.erase(info.Id);
    RemoveDecorationsInUseIfInvalid(info.Id);
    if (CanCollectionEquip(info) || info.CollectionType == CollectionType::WeaponSkin)
      ItemState::TakeOffWhatHasGone(*this);
    if (info.CollectionType == CollectionType::Title && !ofType.contains(info.Id)) {
      TitleTime.erase(info.Id);
      if (Title == info.Id) Title = 0;
    }
  }
  // While the record is still being read, nobody is told.
  if (Inited) OnCollectionRemove(*this, data->Index, info, count);
  return true;
}

// ---- what is worn

// Whether EquipCollection can put on items of this kind.
bool Player::CanCollectionEquip(const CollectionInfo& info) {
  switch (info.CollectionType) {
    case CollectionType::Character:
    case CollectionType::CharacterSkin:
    case CollectionType::WinAction:
    case CollectionType::LoseAction:
    case CollectionType::MVPAction:
      return true;
    default:
      return false;
  }
}

void Player::EquipCollection(const CollectionInfo& info) {
  switch (info.CollectionType) {
    case CollectionType::Character:  // as its own skin: its plain look
    case CollectionType::CharacterSkin:
      SelectCharacterSkin(info.CharacterId, info.Id);
      break;
    case CollectionType::WinAction:
      WinActionId = info.Id;
      break;
    case CollectionType::LoseAction:
      LoseActionId = info.Id;
      break;
    case CollectionType::MVPAction:
      MVPActionId = info.Id;
      break;
    default:  // The server refuses to put on what CanCollectionEquip excludes.
      break;
  }
  OnCollectionEquip(*this, info.CollectionType, info.Id);
}

bool Player::IsCollectionEquip(int32_t collectionId, CollectionType type) const {
  auto& skins = SelectedCharacterSkinId;
  switch (type) {
    case CollectionType::Character:
      // A hero who wears himself has his plain look.
      return GetSelectedSkin(collectionId) == collectionId;
    case CollectionType::CharacterSkin:
      return std::any_of(skins.begin(), skins.end(), [&](auto& skin) { return skin.second == collectionId; });
    case CollectionType::WinAction:
      return WinActionId == collectionId;
    case CollectionType::LoseAction:
      return LoseActionId == collectionId;
    case CollectionType::MVPAction:
      return MVPActionId == collectionId;
    default:
      return false;
  }
}

void Player::SelectWeaponSkin(int32_t weaponId, int32_t skinId) {
  if (skinId < 1)
    WeaponSkins.erase(weaponId);
  else
    WeaponSkins[weaponId] = skinId;
}

void Player::RemoveDecorationsInUseIfInvalid(int32_t id) {
  if (!ExistCollection(id)) RemoveDecorationsInUse(id);
}

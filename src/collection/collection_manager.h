#pragma once
// The table of everything that a player can own or be given: characters and their skins, emotions, currencies,
// weapon kits and so on, each with a collection id.
//
//   CollectionManager::GetCollectionInfo(id)->Name;                          // at any time
//   CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin);  // those that there are now

#include "collection/records.h"
#include "core/table.h"

ENUM(CollectionQuality, White, Blue, Purple, Gold, None)

struct CollectionInfo;

// What the table of one kind, like that of the weapon kits, adds to the rows of its items.
struct CollectionPartInfo {
  Ptr<const ::CollectionInfo> CollectionInfo;

  virtual ~CollectionPartInfo() = default;
  virtual Text GetDesc() const;
};

struct CollectionInfo {
  int32_t Id = 0;
  Text Name, Icon, IconEffect, Desc;  // Name and Desc are keys of texts
  ::CollectionType CollectionType{};
  CollectionQuality Quality{};
  int32_t CharacterId = 0;  // whose it is
  List<int32_t> CountQuality;
  Map<PlayerItemType, int32_t> Price;
  int32_t Agio = 0, AgioPrice = 0;
  PlayerItemType AgioItemType{};
  bool CanSell = false;
  int32_t SellPrice = 0;
  PlayerItemType SellItemType{};
  bool CanDrop = false;
  int32_t DropLevel = 0, DropWeight = 0, DropWeightGroup = 0;
  bool CanBuy = false, CanRepeat = false, ShowInBag = false, CanGive = false;
  bool CanOverlap = false;  // several copies are one entry
  int32_t ExpireDay = 0;
  DateTime ExpireTime = NO_EXPIRE_TIME;
  int32_t Season = 0;
  DESCRIBE(CollectionInfo, Id, Name, Icon, IconEffect, Desc, CollectionType, Quality, CharacterId, CountQuality, Price,
           Agio, AgioPrice, AgioItemType, CanSell, SellPrice, SellItemType, CanDrop, DropLevel, DropWeight,
           DropWeightGroup, CanBuy, CanRepeat, ShowInBag, CanGive, CanOverlap, ExpireDay, ExpireTime, Season)
  OPTIONAL_COLUMNS(Icon, IconEffect, Desc, CountQuality, ExpireDay, ExpireTime, Season)
  COLUMN_NAMES(Desc = description, CollectionType = reward_type)

  Ptr<const CollectionPartInfo> PartInfo;

  int32_t GetPrice(PlayerItemType currency) const { return Price.Get(currency); }
  bool TryGetPrice(PlayerItemType currency, int32_t& price) const {
    price = GetPrice(currency);
    return HasPrice(currency);
  }
  const Text& GetIcon() const { return Icon; }
  bool HasPrice(PlayerItemType currency) const { return Price.contains(currency); }
  PlayerItemType PreferBuyItemType() const;                // the currency that the table names first
  CollectionQuality GetCountQuality(int32_t count) const;  // a large stack looks better than one copy
  Text GetDesc() const;
  bool CanExpire() const { return ExpireTime < NO_EXPIRE_TIME; }
};
using Collections = List<Ptr<const CollectionInfo>>;

struct CollectionManager {
  static void Init();
  static Ptr<const CollectionInfo> GetCollectionInfo(int32_t id);
  static void Attach(int32_t id, CollectionPartInfo& part);  // for good; an id that has no row is logged

  // What there is now: items can come and go by the time limits. In the order of quality and price.
  static const Collections& GetCollectionsByType(CollectionType type);
  // What can drop from chests; None stands for every quality or type.
  static const Collections& GetCollectionsByQuality(CollectionQuality quality);
  static const Collections& GetQualityTypedCollections(CollectionQuality quality, CollectionType type);
  static const Map<CollectionType, Collections>& GetTypedCollectionsByQuality(CollectionQuality quality);
  static int32_t GetTotalCollectionNumber();  // of what the book of collections counts
  static int32_t GetRandomCharacterId();      // 0 when there is none
  static Ptr<const CollectionInfo> FindCollectionByCharacterId(CollectionType type, int32_t characterId);

  static inline int32_t MinTitleId = 0, MaxTitleId = 0;
};

// What belongs to one owned entry, as a JSON text with each part under the name of its kind; absent for nothing.
// What can't be read of one is logged and left out; a text that is no JSON object throws.
using CollectionParamDict = Map<CollectionParamType, Ref<CollectionParam>>;
Text SerializeCollectionParamDict(const CollectionParamDict& params);
CollectionParamDict DeserializeCollectionParamDict(std::string_view text);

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

// The row that an item has in the table of its kind, such as weapon_kits.csv, beside that in collection_config.csv.
struct CollectionPartInfo {
  Ptr<const ::CollectionInfo> CollectionInfo;  // the item's other row; CollectionManager::Attach sets it

  virtual ~CollectionPartInfo() = default;
  virtual Text GetDesc() const;  // in the player's language
};

// One kind of item: a row of collection_config.csv.
struct CollectionInfo {
  int32_t Id = 0;
  Text Name, Desc;  // keys of texts
  Text Icon;
  // The effect that plays over the icon: a template built into the app, by its path below "Bundles/Prefabs/". Empty for
  // none.
  Text IconEffect;
  ::CollectionType CollectionType{};
  CollectionQuality Quality{};
  int32_t CharacterId = 0;     // the hero to whom a skin or a card belongs; of a hero his own id
  List<int32_t> CountQuality;  // A stack that has reached the first of these sizes looks one quality better, and so on.
  Map<PlayerItemType, int32_t> Price;
  int32_t Agio = 0;               // only for the real servers
  int32_t AgioPrice = 0;          // what a player gets in place of an item that he has already and can have only once
  PlayerItemType AgioItemType{};  // the currency in which he gets that
  bool CanSell = false;
  int32_t SellPrice = 0;
  PlayerItemType SellItemType{};  // the currency that selling it brings
  bool CanDrop = false;           // chests can give it
  int32_t DropLevel = 0, DropWeight = 0, DropWeightGroup = 0;
  bool CanBuy = false;
  bool CanRepeat = false;  // A player may have more than one.
  bool ShowInBag = false;
  bool CanGive = false;                  // to a friend
  bool CanOverlap = false;               // All copies that a player has are one entry with a count.
  int32_t ExpireDay = 0;                 // days that it lasts for who gets it; 0 is for good
  DateTime ExpireTime = NO_EXPIRE_TIME;  // when it ends for everybody
  int32_t Season = 0;
  DESCRIBE(CollectionInfo, Id, Name, Icon, IconEffect, Desc, CollectionType, Quality, CharacterId, CountQuality, Price,
           Agio, AgioPrice, AgioItemType, CanSell, SellPrice, SellItemType, CanDrop, DropLevel, DropWeight,
           DropWeightGroup, CanBuy, CanRepeat, ShowInBag, CanGive, CanOverlap, ExpireDay, ExpireTime, Season)
  OPTIONAL_COLUMNS(Icon, IconEffect, Desc, CountQuality, ExpireDay, ExpireTime, Season)
  COLUMN_NAMES(Desc = description, CollectionType = reward_type)

  Ptr<const CollectionPartInfo> PartInfo;  // its row in the table of its kind; null when that kind has none

  // The price in the table, without discounts; 0 when it isn't sold for this currency.
  int32_t GetPrice(PlayerItemType currency) const { return Price.Get(currency); }
  bool TryGetPrice(PlayerItemType currency, int32_t& price) const {
    price = GetPrice(currency);
    return HasPrice(currency);
  }
  const Text& GetIcon() const { return Icon; }
  bool HasPrice(PlayerItemType currency) const { return Price.contains(currency); }
  PlayerItemType PreferBuyItemType() const;  // the currency that the table names first; gold when it names none
  CollectionQuality GetCountQuality(int32_t count) const;  // the quality that a stack of this size is shown with
  Text GetDesc() const;                                    // in the player's language
  bool CanExpire() const { return ExpireTime < NO_EXPIRE_TIME; }
};
using Collections = List<Ptr<const CollectionInfo>>;

struct CollectionManager {
  static void Init();
  static Ptr<const CollectionInfo> GetCollectionInfo(int32_t id);  // null for an unknown id
  // Joins the row of an item with `part`, its row in the table of its kind. An unknown id is logged.
  static void Attach(int32_t id, CollectionPartInfo& part);

  // The following lists hold only items that exist at present: TimeLimitManager tells when an item comes and goes.

  // All items of this type, ordered by quality and then by price in gold, lowest first.
  static const Collections& GetCollectionsByType(CollectionType type);
  // The items that can drop from chests. None stands for every quality or type.
  static const Collections& GetCollectionsByQuality(CollectionQuality quality);
  static const Collections& GetQualityTypedCollections(CollectionQuality quality, CollectionType type);
  static const Map<CollectionType, Collections>& GetTypedCollectionsByQuality(CollectionQuality quality);
  // How many items a player can collect: heroes, skins, emotions, poses, animations and toys.
  static int32_t GetTotalCollectionNumber();
  static int32_t GetRandomCharacterId();  // 0 when there is no hero
  // The first item of this type that belongs to the hero; null for none.
  static Ptr<const CollectionInfo> FindCollectionByCharacterId(CollectionType type, int32_t characterId);

  static inline int32_t MinTitleId = 0, MaxTitleId = 0;  // the lowest and the highest id of a title
};

// What one owned entry has of its own, such as the time when it expires. As a text this is a JSON object with the kinds
// as keys, or an absent text when there is nothing. Parts that can't be read are logged and left out, but a text that
// is no JSON object throws.
using CollectionParamDict = Map<CollectionParamType, Ref<CollectionParam>>;
Text SerializeCollectionParamDict(const CollectionParamDict& params);
CollectionParamDict DeserializeCollectionParamDict(std::string_view text);

#pragma once
// What the smaller kinds of items are and do: packages, items that are used up, and decorations.

#include "collection/collection_manager.h"

struct PlayerCollectionData;

// Items that are sold together.
struct CollectionPackageInfo {
  int32_t Id = 0;
  Text Name;
  Map<int32_t, int32_t> Collections, Price;  // by item: how many, and what they cost within the package
  PlayerItemType PriceType{};
  bool InActivity = false;
  DESCRIBE(CollectionPackageInfo, Id, Name, Collections, Price, PriceType, InActivity)
  COLUMN_NAMES(InActivity = activity)
};
struct CollectionPackageManager {
  static void Init();
  static Ptr<const CollectionPackageInfo> GetInfo(int32_t id);
};

// An item that is exchanged for one of several others.
struct SelectableItemInfo : CollectionPartInfo {
  int32_t ID = 0;
  Map<int32_t, int32_t> SelectDict;  // how many of each
  List<int32_t> RuleList;
  bool AllowDuplicate = false;
  Map<int32_t, int32_t> CollectionDict;
  PlayerItemType AgiotageType{};  // what he gets who can take none of them
  int32_t AgiotageAmount = 0;
  DESCRIBE(SelectableItemInfo, ID, SelectDict, RuleList, AllowDuplicate, CollectionDict, AgiotageType, AgiotageAmount)
  OPTIONAL_COLUMNS(SelectDict, RuleList, CollectionDict)
  COLUMN_NAMES(ID = id)

  Map<int32_t, int32_t> OptionsOf(const PlayerCollectionData& entry) const;  // its own first
};
struct SelectableItemManager {
  static void Init();
  static Ptr<const SelectableItemInfo> GetInfo(int32_t id);
  static List<int32_t> GetIDList();
};

ENUM(UsableItemType, AddExpireTime)
struct UsableItemInfo_AddExpireTime {
  int32_t ToId = 0, AddDay = 0;
  DESCRIBE(UsableItemInfo_AddExpireTime, ToId, AddDay)
};
struct UsableItemInfo : CollectionPartInfo {
  int32_t Id = 0;
  UsableItemType UsableType{};
  UsableItemInfo_AddExpireTime Obj;
  DESCRIBE(UsableItemInfo, Id, UsableType, Obj)
  COLUMN_NAMES(Obj = param)
};
struct UsableItemManager {
  static void Init();
  static Ptr<const UsableItemInfo> GetInfo(int32_t id);
};

// An item that raises a currency or the key pool.
ENUM(AffectPropType, PlayerItem, KeyPool)
struct AffectPropItemInfo {
  int32_t ID = 0, AffectValue = 0;
  Text ResponseMsg, TypeIcon;
  ::AffectPropType AffectPropType{};
  PlayerItemType AffectPlayerItemType{};
  DESCRIBE(AffectPropItemInfo, ID, AffectValue, ResponseMsg, TypeIcon, AffectPropType)
  COLUMN_NAMES(ID = id, AffectPropType = affect_prop)
};
struct AffectPropItemManager {
  static void Init();
  static Ptr<const AffectPropItemInfo> GetInfo(int32_t id);
  static List<int32_t> GetIDList();
};

// What stands in the lobby for an item on display.
struct DecorationInfo {
  int32_t collectionId = 0, decorationId = 0;
  DESCRIBE(DecorationInfo, collectionId, decorationId)
  COLUMN_NAMES(collectionId = collection_id, decorationId = decoration_id)
};
struct DecorationManager {
  static void Init();
  static Ptr<const DecorationInfo> GetByCollectionId(int32_t collectionId);
};

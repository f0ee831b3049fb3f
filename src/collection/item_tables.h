#pragma once
// What the smaller kinds of items are and do: packages, items that are used up, and decorations.

#include "collection/collection_manager.h"

struct PlayerCollectionData;

// Items that are sold together.
struct CollectionPackageInfo {
  int32_t Id = 0;
  Text Name;
  Map<int32_t, int32_t> Collections;  // by item: how many the package has
  Map<int32_t, int32_t> Price;        // by item: what all of these cost within the package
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
  Map<int32_t, int32_t> SelectDict;  // by item that can be chosen: how many one gets of it
  List<int32_t> RuleList;
  bool AllowDuplicate = false;
  Map<int32_t, int32_t> CollectionDict;
  PlayerItemType AgiotageType{};  // the currency for a player who has all of them already
  int32_t AgiotageAmount = 0;     // how much of that currency he gets
  DESCRIBE(SelectableItemInfo, ID, SelectDict, RuleList, AllowDuplicate, CollectionDict, AgiotageType, AgiotageAmount)
  OPTIONAL_COLUMNS(SelectDict, RuleList, CollectionDict)
  COLUMN_NAMES(ID = id)

  // What this entry offers, in the form of SelectDict. A server can give an entry options of its own; they count before
  // those of the table.
  Map<int32_t, int32_t> OptionsOf(const PlayerCollectionData& entry) const;
};
struct SelectableItemManager {
  static void Init();
  static Ptr<const SelectableItemInfo> GetInfo(int32_t id);
  static List<int32_t> GetIDList();
};

// An item that does something when it is used up. So far there is one effect: it lends the player the item `ToId` for
// `AddDay` days, or for so many more.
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
  int32_t ID = 0;
  int32_t AffectValue = 0;     // by how much it raises that
  Text ResponseMsg, TypeIcon;  // what the player then sees: the key of a text, and a picture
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

// A decoration that the player owns and can put up in the lobby: `decorationId` is the thing that then stands there.
struct DecorationInfo {
  int32_t collectionId = 0, decorationId = 0;
  DESCRIBE(DecorationInfo, collectionId, decorationId)
  COLUMN_NAMES(collectionId = collection_id, decorationId = decoration_id)
};
struct DecorationManager {
  static void Init();
  static Ptr<const DecorationInfo> GetByCollectionId(int32_t collectionId);
};

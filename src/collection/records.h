#pragma once
// Records of this feature's requests and pushes, and what an owned entry can have of its own. Their names and members
// are the servers'.

#include "model/records.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"
#include "protocol/source_operate.h"

void RegisterCollectionRecords();

// ---- what an owned entry can have of its own, each kind at most once

inline const DateTime NO_EXPIRE_TIME = DateTime::Of(2099, 1, 1);  // stands for "never"

struct CollectionParamExpireTime : CollectionParam {
  DateTime ExpireTime = NO_EXPIRE_TIME;
  CollectionParamType GetParamType() const override { return CollectionParamType::ExpireTime; }
  bool CanExpire() const { return ExpireTime < NO_EXPIRE_TIME; }
  RECORD(CollectionParamExpireTime, CollectionParam, ExpireTime)
};
struct SelectableItemParam : CollectionParam {
  Map<int32_t, int32_t> IdCountDict = Empty;  // what the entry offers to choose from: items and their counts
  CollectionParamType GetParamType() const override { return CollectionParamType::SelectableItem; }
  RECORD(SelectableItemParam, CollectionParam, IdCountDict)
};

// ---- requests and pushes

struct PlayerCharacterActiveRequest : PlayerRequestData {
  int32_t CharacterClassId = 0;
  RECORD(PlayerCharacterActiveRequest, PlayerRequestData, CharacterClassId)
};
struct PlayerCollectionActiveRequest : PlayerRequestData {
  int32_t Id = 0;
  PlayerItemType PayCurrency{};
  int32_t Count = 0, CouponIndex = 0;
  RECORD(PlayerCollectionActiveRequest, PlayerRequestData, Id, PayCurrency, Count, CouponIndex)
};
struct PlayerCollectionSellRequest : PlayerRequestData {
  int32_t Index = 0, Count = 0;
  DCSourceOperate SourceOperate{}, RewardSourceOperate{};
  RECORD(PlayerCollectionSellRequest, PlayerRequestData, Index, Count, SourceOperate, RewardSourceOperate)
};
struct PlayerCollectionMultiSellRequest : PlayerRequestData {
  Map<int32_t, int32_t> IdCount;
  DCSourceOperate SourceOperate{}, RewardSourceOperate{};
  RECORD(PlayerCollectionMultiSellRequest, PlayerRequestData, IdCount, SourceOperate, RewardSourceOperate)
};
struct PlayerCostCollectionMsg : MessageData {
  Map<int32_t, int32_t> CollectionDict = Empty;
  DCSourceOperate SourceOperate{};
  RECORD(PlayerCostCollectionMsg, MessageData, CollectionDict, SourceOperate)
};
struct PlayerComposeKitResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  int32_t LuckyValue = 0;
  RECORD(PlayerComposeKitResponse, ResponseData, CollectionList, LuckyValue)
};

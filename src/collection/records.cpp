#include "collection/records.h"

#include "protocol/register_records.h"

void RegisterCollectionRecords() {
  RegisterRecords<CollectionParamExpireTime, SelectableItemParam, PlayerCharacterActiveRequest,
                  PlayerCollectionActiveRequest, PlayerCollectionSellRequest, PlayerCollectionMultiSellRequest,
                  PlayerCostCollectionMsg, PlayerComposeKitResponse>();
}

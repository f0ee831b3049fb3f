#include "collection/records.h"

#include "protocol/register.h"

void RegisterCollectionRecords() {
  RegisterRecords<CollectionParamExpireTime, SelectableItemParam, PlayerCharacterActiveRequest,
                  PlayerCollectionActiveRequest, PlayerCollectionSellRequest, PlayerCollectionMultiSellRequest,
                  PlayerCostCollectionMsg, PlayerComposeKitResponse>();
}

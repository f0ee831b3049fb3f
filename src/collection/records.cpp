#include "collection/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterCollectionRecords() {
  RegisterRecords<CollectionParamExpireTime, SelectableItemParam, PlayerCharacterActiveRequest,
                  PlayerCollectionActiveRequest, PlayerCollectionSellRequest, PlayerCollectionMultiSellRequest,
                  PlayerCostCollectionMsg, PlayerComposeKitResponse>();
}

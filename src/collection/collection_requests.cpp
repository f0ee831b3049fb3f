#include "collection/collection_requests.h"

#include "collection/collection_manager.h"

void OperPlayerCollectionEquip::DoOperation(int32_t id, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_EQUIP, id, Silent, [=] {
    MeManager::MainPlayer()->EquipCollection(*CollectionManager::GetCollectionInfo(id));
    callback();
  });
}

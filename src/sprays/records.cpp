#include "sprays/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterSpraysRecords() {
  RegisterRecords<ImageInfo, SprayRequest, SprayMsg, PlayerSprayStateMsg, SprayListResponse,
                  PlayerSprayLikeAddedRequest, PlayerSprayPriceRequest>();
}

#include "sprays/records.h"

#include "protocol/register_records.h"

void RegisterSpraysRecords() {
  RegisterRecords<ImageInfo, SprayRequest, SprayMsg, PlayerSprayStateMsg, SprayListResponse,
                  PlayerSprayLikeAddedRequest, PlayerSprayPriceRequest>();
}

#include "sprays/records.h"

#include "protocol/register.h"

void RegisterSpraysRecords() {
  RegisterRecords<ImageInfo, SprayRequest, SprayMsg, PlayerSprayStateMsg, SprayListResponse,
                  PlayerSprayLikeAddedRequest, PlayerSprayPriceRequest>();
}

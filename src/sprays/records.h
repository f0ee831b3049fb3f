#pragma once

#include "core/event.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterSpraysRecords();

struct ImageInfo : MySerializable {
  int64_t Id = 0;
  Text FileName;
  ImageState State{};
  ::ImageType ImageType{};
  int64_t Time = 0;
  int32_t PlayerId = 0, Like = 0;
  float ScoreFactor = 0;
  int32_t Price = 0, SellCount = 0, Deposit = 0;
  bool ForSale = false;
  RECORD(ImageInfo, MySerializable, Id, FileName, State, ImageType, Time, PlayerId, Like, ScoreFactor, Price, SellCount,
         Deposit, ForSale)
  Event<> OnLikeUpdate;
};
struct SprayIncomeData {  // of one sale; never on the wire
  int32_t PlayerId = 0, Buyer = 0;
  Text FileName;
  int32_t Income = 0;
  int64_t Timer = 0;
};
struct SprayRequest : GameRequestData {
  Text SprayName;
  RECORD(SprayRequest, GameRequestData, SprayName)
};
struct SprayMsg : GameMessageData {
  int32_t CharacterId = 0;
  Text SprayName = "";
  RECORD(SprayMsg, GameMessageData, CharacterId, SprayName)
};
struct PlayerSprayStateMsg : MessageData {
  Text FileName;
  ImageState State{};
  RECORD(PlayerSprayStateMsg, MessageData, FileName, State)
};
struct SprayListResponse : ResponseData {
  ::List<Ref<ImageInfo>> List = Empty;
  RECORD(SprayListResponse, ResponseData, List)
};
struct PlayerSprayLikeAddedRequest : PlayerRequestData {
  Text FileName;
  RECORD(PlayerSprayLikeAddedRequest, PlayerRequestData, FileName)
};
struct PlayerSprayPriceRequest : PlayerRequestData {
  Text FileName;
  int32_t Price = 0;
  bool ForSale = false;
  RECORD(PlayerSprayPriceRequest, PlayerRequestData, FileName, Price, ForSale)
};

#pragma once
// Records about players' images: sprays, which are shown in matches and sold, and photos.

#include "core/event.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterSpraysRecords();

// An uploaded image. Who has bought a spray has a copy of its record.
struct ImageInfo : MySerializable {
  int64_t Id = 0;
  Text FileName;  // its name in the storage, by which all requests mean it
  ImageState State{};
  ::ImageType ImageType{};
  int64_t Time = 0;      // when it was uploaded, in ms
  int32_t PlayerId = 0;  // its author; 0 for sprays that come with the game
  int32_t Like = 0;
  float ScoreFactor = 0;  // raises or lowers its place on the wall: see spray_score.h
  int32_t Price = 0;      // diamonds
  int32_t SellCount = 0;  // how often it was sold
  int32_t Deposit = 0;    // gold that the author gets back if the image passes the review
  bool ForSale = false;
  RECORD(ImageInfo, MySerializable, Id, FileName, State, ImageType, Time, PlayerId, Like, ScoreFactor, Price, SellCount,
         Deposit, ForSale)
  Event<> OnLikeUpdate;
};
struct SprayIncomeData {  // one sale of a spray; never sent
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

#pragma once
// What every push, request and reply derives from. A request's base tells which service it is for.

#include "protocol/serializable.h"

// ---- pushes

struct MessageData : MySerializable {
  RECORD_BASE(MessageData, MySerializable)
};
struct GameMessageData : MessageData {  // of a running match
  RECORD_BASE(GameMessageData, MessageData)
};

// ---- requests

struct RequestData : MySerializable {
  RECORD_BASE(RequestData, MySerializable)
};
struct AAARequestData : RequestData {  // account server
  RECORD_BASE(AAARequestData, RequestData)
};
struct PlayerRequestData : RequestData {
  RECORD_BASE(PlayerRequestData, RequestData)
};
struct LobbyRequestData : RequestData {
  RECORD_BASE(LobbyRequestData, RequestData)
};
struct RobotRequestData : RequestData {
  RECORD_BASE(RobotRequestData, RequestData)
};
struct PlayerInfoRequestData : RequestData {
  RECORD_BASE(PlayerInfoRequestData, RequestData)
};
struct TeamRequestData : RequestData {
  RECORD_BASE(TeamRequestData, RequestData)
};
struct GameRequestData : RequestData {
  int64_t Time = 0;  // when it was sent, in milliseconds; set by the game server's route
  RECORD_BASE(GameRequestData, RequestData, Time)
};

// ---- replies

struct ResponseData : MySerializable {
  RECORD_BASE(ResponseData, MySerializable)
};
struct GameResponseData : ResponseData {
  int64_t NowTime = 0;  // the server's clock when it writes the reply, in milliseconds
  void OnBeforeSerialize() override;
  RECORD_BASE(GameResponseData, ResponseData, NowTime)
};
struct LobbyResponseData : ResponseData {
  int64_t NowTime = 0;  // likewise
  void OnBeforeSerialize() override;
  RECORD_BASE(LobbyResponseData, ResponseData, NowTime)
};

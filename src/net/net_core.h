#pragma once
// What all connections have in common: how a message is tagged, and the types, services and error codes that belong to
// the connection itself.

#include <functional>

#include "core/record.h"

struct NetCore {
  // A tag is a message type in its low 24 bits, a source in the next 3 and a sign in the next 2. In a
  // reply the type is the number of the request's session.
  CONSTANTS(TAG_SOURCE, SERVICE, TIMER, CONNECTION, OTHER_NODE1, OTHER_NODE2, USR1, USR2, USR3)
  CONSTANTS(TAG_SIGN, NORMAL, REQUEST, REPLY)
  static constexpr int32_t MSG_TYPE_MASK = 0xFFFFFF;
  static constexpr int32_t Tag(int32_t msgType, int32_t source, int32_t sign) {
    return msgType | source << 24 | sign << 27;
  }

  CONSTANTS(NetMessageType, CONNECTED = 1, DISCONNECTED = 2, NET_ERROR = 3,  // made here, never sent
            HEART_BEAT = 13, MESSAGE_USR_START = 1000, MESSAGE_USR_MAX = 0x7FFFFF)

  // The servers' own services; those of the game begin at USR_HANDLE_START.
  static constexpr int32_t S_HEART_BEAT_HANDLE = 203, USR_HANDLE_START = 204;

  // The codes of replies up to 100; those of the game are in protocol/err_code.h.
  CONSTANTS(ErrCode, ERR_NONE = 0, ERR_INVALID_NODE = 1, ERR_INVALID_HANDLE = 2, ERR_INVALID_MSGTYPE = 3,
            ERR_INVALID_SESSION = 4, ERR_INVALID_DATA = 5, ERR_EXCEPTION = 6, ERR_TIME_OUT = 7, ERR_UNCONNECTED = 11,
            ERR_DISCONNECT = 12, ERR_USR_START = 100)

  struct NetMessage {
    int32_t msgTagType = 0;   // the message type with its source and sign: see Tag
    int32_t session = 0;      // In a request its number, which the reply's tag repeats. In a reply the error code.
    Ref<GSerializable> data;  // the record; none if the message has none
    int32_t handle = 0;       // the service that a request is for; only servers receive it

    int32_t msgType() const { return msgTagType & MSG_TYPE_MASK; }
    int32_t GetSource() const { return msgTagType >> 24 & 7; }
    int32_t GetSign() const { return msgTagType >> 27 & 3; }
    bool isReply() const { return GetSign() == TAG_SIGN::REPLY; }
    bool isNormal() const { return GetSign() == TAG_SIGN::NORMAL; }
  };

  // Called with a reply: its record, which may be none, and its error code. After a connect: with none and 0.
  using NetCallBack = std::function<void(const Ref<GSerializable>& param, int32_t errcode)>;
  using MessageListener = std::function<void(const NetMessage& msg)>;
};

#pragma once
// Whole message bodies: a record's type code and its members.

#include "protocol/serializable.h"

struct MPSerializer {
  // In a buffer of the calling thread: until it writes the next body.
  static Bytes SerializeUnsafe(const GSerializable* record);
  // None for a code without a record; bytes behind the body don't matter. Throws what can't be read.
  static Ref<GSerializable> Deserialize(Bytes body) {
    WireReader in(body);
    return body.empty() ? nullptr : ReadBody(in);
  }
};

struct SerializeUtils {
  static uint16_t GetSerializeType(const MySerializable* record);  // a class without one is logged
  static std::vector<uint8_t> SerializeSafe(const MySerializable* record);
  static Ref<MySerializable> DeserializeSafe(Bytes body) {
    return MPSerializer::Deserialize(body).As<MySerializable>();
  }
};

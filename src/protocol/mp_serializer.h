#pragma once
// Whole message bodies: a record's type code and its members.

#include "protocol/serializable.h"

struct MPSerializer {
  // The bytes are good until the calling thread writes its next body.
  static Bytes SerializeUnsafe(const GSerializable* record);
  // None for a code without a record. Bytes behind the body don't matter. A body that can't be read throws.
  static Ref<GSerializable> Deserialize(Bytes body) {
    WireReader in(body);
    return body.empty() ? nullptr : ReadBody(in);
  }
};

struct SerializeUtils {
  static uint16_t GetSerializeType(const MySerializable* record);  // 0, and logged, for a class without a type code
  static std::vector<uint8_t> SerializeSafe(const MySerializable* record);
  static Ref<MySerializable> DeserializeSafe(Bytes body) {
    return MPSerializer::Deserialize(body).As<MySerializable>();
  }
};

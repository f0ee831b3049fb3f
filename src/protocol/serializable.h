#pragma once
#include "core/record.h"

enum class SerializeType : int32_t;  // protocol/serialize_type.h, which few need to know

// The root of the game's records. A record finds its type code by its name; one without a code of its
// own has its base's.
class MySerializable : public GSerializable {
 public:
  SerializeType GetSerializeType() const { return static_cast<SerializeType>(GetOpCode()); }
  RECORD_BASE(MySerializable, GSerializable)
};

#pragma once
#include "core/record.h"
#include "protocol/serialize_type.h"

// The root of the game's records. A record finds its type code by its name; one without a code of its
// own has its base's.
class MySerializable : public GSerializable {
 public:
  SerializeType GetSerializeType() const { return static_cast<SerializeType>(GetOpCode()); }
  RECORD_BASE(MySerializable, GSerializable)
};

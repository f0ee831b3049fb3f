/*
 * Writes a record into a buffer that the thread reuses, and gives out a view of it; SerializeSafe
 * copies that view, so its result outlasts later calls.
 */
#include "protocol/mp_serializer.h"

#include "core/log.h"

Bytes MPSerializer::SerializeUnsafe(const GSerializable* record) {
  thread_local WireWriter out;  // The result lies in here, until the thread's next call overwrites it.
  out.Clear();
  // Null gives an empty body, which Deserialize turns back into null.
  if (record) WriteBody(out, record);
  return out.Written();
}

uint16_t SerializeUtils::GetSerializeType(const MySerializable* record) {
  if (!record) return 0;
  if (record->GetOpCode() == 0) LogUtils::Error("序列化对象类型{0}未定义", record->GetClass().name);
  return record->GetOpCode();
}

std::vector<uint8_t> SerializeUtils::SerializeSafe(const MySerializable* record) {
  Bytes body = MPSerializer::SerializeUnsafe(record);
  return {body.begin(), body.end()};
}

// How records and described values are written to the wire and to JSON, and read from them.

#include "core/codec.h"
#include "core/log.h"
#include "core/record.h"
#include "core/register_class.h"

// ---- records on the wire

// Reads what another version of the program has written, with fewer members than this one knows, or more.
void ReadSentMembers(WireReader& in, std::span<const Member> members, void* object, size_t sentCount) {
  auto sent = members.first(std::min(sentCount, members.size()));
  for (auto& member : sent) member.type->read(in, member.AddressIn(object));
  for (auto& member : members.subspan(sent.size())) member.type->reset(member.AddressIn(object));
  for (size_t i = sent.size(); i < sentCount; ++i) in.Skip();
}

namespace {

[[maybe_unused]] const bool sRegistered = RegisterClasses<GSerializable>();

// The class itself or its nearest base class that has a type code. Null when none has.
const ClassInfo* FindClassWithCode(const ClassInfo* info) {
  while (info && info->typeCode == 0) info = info->base;
  return info;
}

void WriteMembers(WireWriter& out, const ClassInfo& info, const GSerializable* record) {
  const_cast<GSerializable*>(record)->OnBeforeSerialize();  // It may still set members, as the time of sending.
  auto& members = info.WireMembers();
  out.ArrayHeader(members.size());
  for (auto *member = members.data(), *end = member + members.size(); member != end;) {
    if (member->adjacentInts > 0) {  // That many int32_t members lie side by side.
      out.Ints(static_cast<const int32_t*>(member->AddressIn(record)), member->adjacentInts);
      member += member->adjacentInts;
    } else {
      member->type->write(out, member->AddressIn(record));
      ++member;
    }
  }
}

[[gnu::always_inline]] inline void ReadMembers(WireReader& in, const ClassInfo& info, AnyRef& value) {
  size_t count;
  if (!in.ArrayHeader(count)) return Ref<GSerializable>().Swap(value);  // No record was sent.
  WireReader::DepthLimit nest(in);

  // A record that its owner's constructor has just made is filled in place. Any other one may be in use elsewhere.
  auto* object = static_cast<GSerializable*>(value.Base());
  if (!object || object->IsShared() || &object->GetClass() != &info) {
    object = static_cast<GSerializable*>(info.create());
    Ref<GSerializable>::OfNew(object).Swap(value);
  }

  std::span members(info.WireMembers());
  if (count != members.size()) [[unlikely]] {
    ReadSentMembers(in, members, object, count);
  } else {
    for (auto *member = members.data(), *end = member + count; member != end;) {
      if (member->adjacentInts > 0) [[likely]] {  // That many int32_t members lie side by side.
        in.Ints(static_cast<int32_t*>(member->AddressIn(object)), member->adjacentInts);
        member += member->adjacentInts;
      } else {
        member->type->read(in, member->AddressIn(object));
        ++member;
      }
    }
  }
  object->OnAfterDeserialize();
}

}  // namespace

uint16_t GSerializable::GetOpCode() const {
  auto* info = FindClassWithCode(&GetClass());
  return info ? info->typeCode : 0;
}

void WriteBody(WireWriter& out, const GSerializable* record) {
  if (!record) return out.Code(0);
  auto* info = FindClassWithCode(&record->GetClass());
  if (!info) {
    LogUtils::Error("{} has no record type code and is left out", record->GetClass().name);
    return out.Code(0);
  }
  // When another class has been registered with this code, the record would be read as one of that class. Nothing
  // is written then, not even a code, and the message stays empty.
  if (ClassInfo::FindByTypeCode(info->typeCode) != info) return;
  out.Code(info->typeCode);
  WriteMembers(out, *info, record);
}

Ref<GSerializable> ReadBody(WireReader& in, bool strict) {
  uint16_t code = in.Code();
  if (code == 0) return nullptr;
  auto* info = ClassInfo::FindByTypeCode(code);
  // A whole message of an unknown class can be ignored. Within another record (`strict`) nobody could tell where the
  // unknown one ends.
  if (!info && strict) throw WireError("no record has the type code " + std::to_string(code));
  Ref<GSerializable> record;
  if (info) ReadMembers(in, *info, record);
  return record;
}

// Where a member may hold a record of a derived class, the class's type code is sent as well.
void WriteRecord(WireWriter& out, const ClassInfo& declared, const GSerializable* record) {
  if (declared.polymorphic)
    WriteBody(out, record);
  else if (record)
    WriteMembers(out, declared, record);
  else
    out.Nil();
}

// A record of a class that doesn't fit the member is dropped.
[[gnu::noinline]] static void ReadPolymorphic(WireReader& in, const ClassInfo& declared, AnyRef& value) {
  auto record = ReadBody(in, /*strict=*/true);
  if (record && !record->GetClass().IsKindOf(declared)) record = nullptr;
  value.Swap(record);
}

// Reads what WriteRecord has written.
void ReadRecord(WireReader& in, const ClassInfo& declared, AnyRef& value) {
  if (declared.polymorphic)
    ReadPolymorphic(in, declared, value);
  else
    ReadMembers(in, declared, value);
}

// Reads the entries of a map, whose keys and records lie `step` bytes apart in memory.
void ReadRecords(WireReader& in, const ClassInfo& declared, size_t count, size_t step, void* firstKey,
                 AnyRef* firstRecord) {
  auto *keys = static_cast<std::byte*>(firstKey), *records = reinterpret_cast<std::byte*>(firstRecord);
  for (size_t offset = 0; offset < count * step; offset += step) {
    auto key = in.Int<int32_t>();
    std::memcpy(keys + offset, &key, sizeof(key));  // not assigned, as the map's key may be an enumeration
    auto& record = *reinterpret_cast<AnyRef*>(records + offset);
    if (declared.polymorphic)
      ReadPolymorphic(in, declared, record);
    else
      ReadMembers(in, declared, record);
  }
}

// Null for a record that can't be sent, since its class has no type code.
Ref<GSerializable> CloneRecord(const GSerializable& record) {
  WireWriter out;
  WriteBody(out, &record);
  WireReader in(out.Written());
  return ReadBody(in);
}

// Maps and sets with the same entries in another order count as different.
bool SameRecord(const GSerializable* a, const GSerializable* b) {
  if (a == b || !a || !b) return a == b;
  if (&a->GetClass() != &b->GetClass()) return false;
  auto& members = a->GetClass().Members();
  return std::all_of(members.begin(), members.end(),
                     [&](auto& member) { return member.type->same(member.AddressIn(a), member.AddressIn(b)); });
}

// ---- JSON

Json MembersToJson(std::span<const Member> members, const void* object) {
  Json::Object out;
  for (auto& member : members)
    out.emplace_back(std::string(member.name), member.type->toJson(member.AddressIn(object)));
  return out;
}

void MembersFromJson(const Json& json, std::span<const Member> members, void* object) {
  json.AsObject();  // throws when it is none
  for (auto& member : members) {
    auto* value = json.Find(member.name);
    if (!value) continue;  // The member keeps its default.
    try {
      member.type->fromJson(*value, member.AddressIn(object));
    } catch (const JsonError& error) {
      throw JsonError(std::string(member.name) + ": " + error.what());
    }
  }
}

Json RecordToJson(const GSerializable* record) {
  return record ? MembersToJson(record->GetClass().Members(), record) : Json();
}

// A record of a derived class names it: {"$class": "PhyCircleInfo", "Radius": 2}.
Ref<GSerializable> RecordFromJson(const Json& json, const ClassInfo& declared) {
  if (json.IsNull()) return nullptr;
  auto* className = json.IsObject() ? json.Find("$class") : nullptr;
  auto* info = className ? ClassInfo::Find(className->AsString(), declared) : &declared;
  if (!info) className->ThrowExpected("a kind of " + std::string(declared.name));
  if (!info->create) json.ThrowExpected("nothing for the abstract " + std::string(info->name));
  Ref<GSerializable> record(static_cast<GSerializable*>(info->create()));
  MembersFromJson(json, info->Members(), record.get());
  return record;
}

Json ItemsToJson(const ValueType& type, const void* items, size_t count) {
  Json::Array out;
  for (size_t i = 0; i < count; ++i) out.push_back(type.toJson(static_cast<const std::byte*>(items) + i * type.size));
  return out;
}

// `items` must already be as many as the array in `json` has.
void ItemsFromJson(const Json& json, const ValueType& type, void* items) {
  auto* item = static_cast<std::byte*>(items);
  for (auto& value : json.AsArray()) {
    type.fromJson(value, item);
    item += type.size;
  }
}

bool SameItems(const ValueType& type, const void* a, const void* b, size_t count) {
  auto *itemsA = static_cast<const std::byte*>(a), *itemsB = static_cast<const std::byte*>(b);
  for (size_t offset = 0; offset < count * type.size; offset += type.size)
    if (!type.same(itemsA + offset, itemsB + offset)) return false;
  return true;
}

void EntryToJson(Json& object, const ValueType& keyType, const void* key, const ValueType& type, const void* value) {
  Json name = keyType.toJson(key);
  object.AsObject().emplace_back(name.IsString() ? name.AsString() : name.ToString(), type.toJson(value));
}

// Reads the key of a map. In JSON each key is a text, also that of a map by numbers.
void KeyFromJson(const std::string& name, uint32_t line, const ValueType& type, void* key) {
  Json json = name;
  char* end = nullptr;
  int64_t number = std::strtoll(name.c_str(), &end, 10);
  bool isNumber = !name.empty() && *end == 0;
  if (isNumber && type.kind != ValueKind::Text) json = number;
  json.line = line;
  type.fromJson(json, key);
}

// ---- the larger codecs

// Times travel as MessagePack's extension -1: seconds since 1970, and nanoseconds if there are any. The form of 4 bytes
// has only seconds, that of 8 bytes has them in its lower 34 bits and the nanoseconds above, that of 12 bytes has both
// as numbers of their own.
namespace {
constexpr uint8_t kTimeExtension = 0xff;  // -1
constexpr int kSecondsBits = 34;
constexpr uint8_t kLongTimeSize = 12;
constexpr int64_t kTicksToNanoseconds = 100;
}  // namespace

void Codec<DateTime>::Write(WireWriter& out, DateTime value) {
  int64_t ticks = value.ticks - DateTime::kUnixEpoch;
  int64_t seconds = ticks / DateTime::kTicksPerSecond;
  int64_t rest = ticks % DateTime::kTicksPerSecond;
  if (rest < 0) {  // before 1970
    rest += DateTime::kTicksPerSecond;
    --seconds;
  }
  auto nanoseconds = static_cast<uint32_t>(rest * kTicksToNanoseconds);
  bool needsLongForm = seconds < 0 || seconds >> kSecondsBits != 0;
  if (needsLongForm) {
    out.Byte(WireForm::Extension8);
    out.Byte(kLongTimeSize);
    out.Byte(kTimeExtension);
    out.Raw(nanoseconds);
    out.Raw(static_cast<uint64_t>(seconds));
  } else if (nanoseconds == 0 && seconds <= UINT32_MAX) {
    out.TypeAndValue(WireForm::FixedExtension4, kTimeExtension);
    out.Raw(static_cast<uint32_t>(seconds));
  } else {
    out.TypeAndValue(WireForm::FixedExtension8, kTimeExtension);
    out.Raw(static_cast<uint64_t>(nanoseconds) << kSecondsBits | static_cast<uint64_t>(seconds));
  }
}

void Codec<DateTime>::Read(WireReader& in, DateTime& value) {
  uint8_t form = in.Byte();
  if (form == WireForm::Extension8) {  // Only this form is followed by its size.
    uint8_t size = in.Byte();
    if (size != kLongTimeSize) WireReader::ThrowBadCode(form);
  } else if (form != WireForm::FixedExtension4 && form != WireForm::FixedExtension8) {
    WireReader::ThrowBadCode(form);
  }
  uint8_t extension = in.Byte();
  if (extension != kTimeExtension)
    throw WireError("typeCode is invalid. typeCode:" + std::to_string(static_cast<int8_t>(extension)));

  int64_t seconds, nanoseconds = 0;
  if (form == WireForm::FixedExtension4) {
    seconds = in.Raw<uint32_t>();
  } else if (form == WireForm::FixedExtension8) {
    auto both = in.Raw<uint64_t>();
    seconds = static_cast<int64_t>(both & ((uint64_t{1} << kSecondsBits) - 1));
    nanoseconds = static_cast<int64_t>(both >> kSecondsBits);
  } else {
    nanoseconds = in.Raw<uint32_t>();
    seconds = static_cast<int64_t>(in.Raw<uint64_t>());
  }
  constexpr int64_t kYear1 = -DateTime::kUnixEpoch / DateTime::kTicksPerSecond;
  constexpr int64_t kEndOfYear9999 = 253'402'300'799;
  if (seconds < kYear1 || seconds > kEndOfYear9999 || nanoseconds > 999'999'999)
    throw WireError("the time is out of range");
  value.ticks = DateTime::kUnixEpoch + seconds * DateTime::kTicksPerSecond + nanoseconds / kTicksToNanoseconds;
}

void Codec<Color>::FromJson(const Json& json, Color& value) {
  if (!json.IsString()) return FloatsCodec::FromJson(json, value);
  auto& text = json.AsString();
  bool hasAlpha = text.size() == 9;  // "#FF8000FF"
  char* end = nullptr;
  uint32_t number = text.starts_with('#') ? static_cast<uint32_t>(std::strtoul(text.c_str() + 1, &end, 16)) : 0;
  if (!end || *end != 0 || (text.size() != 7 && !hasAlpha)) json.ThrowExpected("a colour like \"#FF8000\"");
  value = hasAlpha ? Color::Hex(number >> 8, static_cast<float>(number & 255) / 255) : Color::Hex(number);
}

// Of a Json nothing declares what it holds. Fractions therefore have a type byte here, which they lack elsewhere.
void Codec<Json>::Write(WireWriter& out, const Json& value) {
  if (value.IsNull()) {
    out.Nil();
  } else if (value.IsBool()) {
    out.Bool(value.AsBool());
  } else if (value.IsInteger()) {
    out.Int(value.AsInteger());
  } else if (value.IsNumber()) {
    out.TypeAndValue(WireForm::Float32, std::bit_cast<uint32_t>(static_cast<float>(value.AsNumber())));
  } else if (value.IsString()) {
    out.String(value.AsString());
  } else if (value.IsArray()) {
    out.ArrayHeader(value.AsArray().size());
    for (auto& item : value.AsArray()) Write(out, item);
  } else {
    out.MapHeader(value.AsObject().size());
    for (auto& [name, item] : value.AsObject()) {
      out.String(name);
      Write(out, item);
    }
  }
}

void Codec<Json>::Read(WireReader& in, Json& value) {
  WireReader::DepthLimit nest(in);
  uint8_t form = in.Peek();
  // A short form holds the length in its low bits, so it takes all numbers up to the next form.
  auto isBetween = [form](int first, int last) { return form >= first && form <= last; };
  if (in.SkipNil()) {
    value = {};
  } else if (form == WireForm::False || form == WireForm::True) {
    value = in.Bool();
  } else if (form == WireForm::Float32) {
    in.Byte();  // the form, which Float() doesn't expect
    value = static_cast<double>(in.Float());
  } else if (form == WireForm::Float64) {
    in.Byte();
    value = std::bit_cast<double>(in.Raw<uint64_t>());
  } else if (isBetween(WireForm::ShortText, WireForm::Nil - 1) || isBetween(WireForm::Text8, WireForm::Text32)) {
    value = std::string(in.String());
  } else if (isBetween(WireForm::ShortArray, WireForm::ShortText - 1) ||
             isBetween(WireForm::Array16, WireForm::Array32)) {
    Json::Array items;  // It grows with what is there, not with what is announced.
    for (size_t count = in.ArrayHeader(); count > 0; --count) Read(in, items.emplace_back());
    value = std::move(items);
  } else if (isBetween(WireForm::ShortMap, WireForm::ShortArray - 1) || isBetween(WireForm::Map16, WireForm::Map32)) {
    size_t count = 0;
    in.MapHeader(count);  // It returns false for nil only.
    Json::Object members;
    for (; count > 0; --count) {
      auto& [name, item] = members.emplace_back();
      name = in.String();
      Read(in, item);
    }
    value = std::move(members);
  } else {  // a whole number; Int throws for any other form
    value = in.Int<int64_t>();
  }
}

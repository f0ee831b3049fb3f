#include "core/describe.h"

#include <strings.h>

#include <mutex>
#include <ranges>

#include "core/codec.h"
#include "core/log.h"
#include "core/record.h"
#include "core/register.h"

// ---- class infos

namespace {
std::vector<const ClassInfo*>& Classes() {
  static auto* classes = new std::vector<const ClassInfo*>;
  return *classes;
}
std::vector<const ClassInfo*> sByCode;
}  // namespace

void ClassInfo::Register(ClassInfo& info) {
  if (std::find(Classes().begin(), Classes().end(), &info) == Classes().end()) Classes().push_back(&info);
  if (info.typeCode == 0) return;
  if (sByCode.size() <= info.typeCode) sByCode.resize(info.typeCode + 1u);
  sByCode[info.typeCode] = &info;
}

const std::vector<const ClassInfo*>& ClassInfo::All() { return Classes(); }

const ClassInfo* ClassInfo::FindByTypeCode(uint16_t code) { return code < sByCode.size() ? sByCode[code] : nullptr; }

const ClassInfo* ClassInfo::Find(std::string_view name, const ClassInfo& root) {
  for (auto* info : Classes())
    if (info->name == name && info->IsKindOf(root)) return info;
  return nullptr;
}

static std::mutex sTypesMutex;
static std::vector<const ValueType*> sTypes;
void RememberType(const ValueType& type) {
  std::lock_guard lock(sTypesMutex);
  if (std::find(sTypes.begin(), sTypes.end(), &type) == sTypes.end()) sTypes.push_back(&type);
}
std::vector<const ValueType*> RememberedTypes() {
  std::lock_guard lock(sTypesMutex);
  return sTypes;
}

const Member* ClassInfo::FindMember(std::string_view name) const {
  const Member* found = nullptr;
  for (auto& member : Members()) {
    if (member.name == name) return &member;
    if (!found && member.name.size() == name.size() && strncasecmp(member.name.data(), name.data(), name.size()) == 0)
      found = &member;
  }
  return found;
}

const ClassInfo::Lists& ClassInfo::MakeMemberLists() const {
  static std::recursive_mutex mutex;
  std::lock_guard lock(mutex);
  if (auto* lists = myLists.load(std::memory_order_acquire)) return *lists;
  if (!ownMembers) throw AccessError("a class is used that nobody has registered");
  auto* lists = new Lists;
  if (base) *lists = base->MemberLists();
  bool travels = true;
  bool isOptional = false;
  for (auto* member = ownMembers(); member->type; ++member) {
    if (member->type->kind == ValueKind::OffWire) {
      travels = false;
      continue;
    }
    if (member->type->kind == ValueKind::Optional) {
      isOptional = true;
      continue;
    }
    if (travels) lists->wireMembers.push_back(*member);
    if (member->type->kind != ValueKind::Gap) lists->members.push_back(*member);
    if (isOptional) lists->members.back().isOptional = true;
  }
  Member* next = nullptr;
  for (auto& key : lists->wireMembers | std::views::reverse) {
    if (key.type == TypeOf<int32_t>)
      key.adjacentInts = 1 + (next && next->offset == key.offset + sizeof(int32_t) ? next->adjacentInts : 0);
    next = &key;
  }
  myLists.store(lists, std::memory_order_release);
  return *lists;
}

// ---- records on the wire

namespace {

[[maybe_unused]] const bool sRegistered = RegisterClasses<GSerializable>();

const ClassInfo* FindClassWithCode(const ClassInfo* info) {
  while (info && info->typeCode == 0) info = info->base;
  return info;
}

void WriteMembers(WireWriter& out, const ClassInfo& info, const GSerializable* record) {
  const_cast<GSerializable*>(record)->OnBeforeSerialize();
  auto& keys = info.WireMembers();
  out.ArrayHeader(keys.size());
  for (auto& key : keys) {
    if (key.type == TypeOf<int32_t>)
      out.Int(*static_cast<const int32_t*>(key.AddressIn(record)));
    else
      key.type->write(out, key.AddressIn(record));
  }
}

// What another version has written, with fewer members or more.
void ReadOtherVersion(WireReader& in, std::span<const Member> keys, void* object, size_t count) {
  auto known = keys.first(std::min(count, keys.size()));
  for (auto& key : known) key.type->read(in, key.AddressIn(object));
  for (auto& key : keys.subspan(known.size())) key.type->reset(key.AddressIn(object));
  for (size_t i = known.size(); i < count; ++i) in.Skip();
}

[[gnu::always_inline]] inline void ReadMembers(WireReader& in, const ClassInfo& info, AnyRef& value) {
  size_t count;
  if (!in.ArrayHeader(count)) return Ref<GSerializable>().Swap(value);
  WireReader::DepthLimit nest(in);
  auto* object = static_cast<GSerializable*>(value.Base());
  if (!object || object->IsShared() || &object->GetClass() != &info) {  // else its owner's constructor has just made it
    object = static_cast<GSerializable*>(info.create());
    Ref<GSerializable>::OfNew(object).Swap(value);
  }
  std::span keys(info.WireMembers());
  if (count != keys.size()) [[unlikely]] {
    ReadOtherVersion(in, keys, object, count);
  } else {
    for (auto *key = keys.data(), *end = key + count; key != end;) {
      if (key->adjacentInts > 0) [[likely]] {
        in.Ints(static_cast<int32_t*>(key->AddressIn(object)), key->adjacentInts);
        key += key->adjacentInts;
      } else {
        key->type->read(in, key->AddressIn(object));
        ++key;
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
  if (ClassInfo::FindByTypeCode(info->typeCode) != info) return;  // nobody could read it
  out.Code(info->typeCode);
  WriteMembers(out, *info, record);
}

Ref<GSerializable> ReadBody(WireReader& in, bool strict) {
  uint16_t code = in.Code();
  if (code == 0) return nullptr;
  auto* info = ClassInfo::FindByTypeCode(code);
  if (!info && strict) throw WireError("no record has the type code " + std::to_string(code));
  Ref<GSerializable> record;
  if (info) ReadMembers(in, *info, record);
  return record;
}

void WriteRecord(WireWriter& out, const ClassInfo& declared, const GSerializable* record) {
  if (declared.polymorphic)
    WriteBody(out, record);
  else if (record)
    WriteMembers(out, declared, record);
  else
    out.Nil();
}

[[gnu::noinline]] static void ReadPolymorphic(WireReader& in, const ClassInfo& declared, AnyRef& value) {
  auto record = ReadBody(in, true);
  if (record && !record->GetClass().IsKindOf(declared)) record = nullptr;
  value.Swap(record);
}

void ReadRecord(WireReader& in, const ClassInfo& declared, AnyRef& value) {
  declared.polymorphic ? ReadPolymorphic(in, declared, value) : ReadMembers(in, declared, value);
}

void ReadRecords(WireReader& in, const ClassInfo& declared, size_t count, size_t step, void* key, AnyRef* value) {
  auto *keys = static_cast<std::byte*>(key), *values = reinterpret_cast<std::byte*>(value);
  for (size_t at = 0; at < count * step; at += step) {
    auto number = in.Int<int32_t>();
    std::memcpy(keys + at, &number, sizeof(number));
    auto& record = *reinterpret_cast<AnyRef*>(values + at);
    declared.polymorphic ? ReadPolymorphic(in, declared, record) : ReadMembers(in, declared, record);
  }
}

Ref<GSerializable> CloneRecord(const GSerializable& record) {
  WireWriter out;
  WriteBody(out, &record);
  WireReader in(out.Written());
  return ReadBody(in);
}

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
  json.AsObject();
  for (auto& member : members) {
    auto* value = json.Find(member.name);
    if (!value) continue;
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

// One of a derived class names it: {"$class": "PhyCircleInfo", "Radius": 2}.
Ref<GSerializable> RecordFromJson(const Json& json, const ClassInfo& declared) {
  if (json.IsNull()) return nullptr;
  auto* named = json.IsObject() ? json.Find("$class") : nullptr;
  auto* type = named ? ClassInfo::Find(named->AsString(), declared) : &declared;
  if (!type) named->ThrowExpected("a kind of " + std::string(declared.name));
  if (!type->create) json.ThrowExpected("nothing for the abstract " + std::string(type->name));
  Ref<GSerializable> record(static_cast<GSerializable*>(type->create()));
  MembersFromJson(json, type->Members(), record.get());
  return record;
}

Json ItemsToJson(const ValueType& type, const void* items, size_t count) {
  Json::Array out;
  for (size_t i = 0; i < count; ++i) out.push_back(type.toJson(static_cast<const std::byte*>(items) + i * type.size));
  return out;
}

void ItemsFromJson(const Json& json, const ValueType& type, void* items) {
  auto* at = static_cast<std::byte*>(items);
  for (auto& item : json.AsArray()) {
    type.fromJson(item, at);
    at += type.size;
  }
}

bool SameItems(const ValueType& type, const void* a, const void* b, size_t count) {
  auto *x = static_cast<const std::byte*>(a), *y = static_cast<const std::byte*>(b);
  for (size_t at = 0; at < count * type.size; at += type.size)
    if (!type.same(x + at, y + at)) return false;
  return true;
}

void EntryToJson(Json& object, const ValueType& keyType, const void* key, const ValueType& type, const void* value) {
  Json name = keyType.toJson(key);
  object.AsObject().emplace_back(name.IsString() ? name.AsString() : name.ToString(), type.toJson(value));
}

void KeyFromJson(const std::string& name, uint32_t line, const ValueType& type, void* key) {
  Json json = name;
  char* end = nullptr;
  int64_t number = std::strtoll(name.c_str(), &end, 10);
  if (type.kind != ValueKind::Text && !name.empty() && *end == 0) json = number;
  json.line = line;
  type.fromJson(json, key);
}

// ---- the larger codecs

void Codec<DateTime>::Write(WireWriter& out, DateTime value) {
  int64_t ticks = value.ticks - DateTime::kUnixEpoch, seconds = ticks / DateTime::kTicksPerSecond;
  int64_t rest = ticks % DateTime::kTicksPerSecond;
  if (rest < 0) {
    rest += DateTime::kTicksPerSecond;
    --seconds;
  }
  auto nanoseconds = static_cast<uint32_t>(rest * 100);
  if (seconds >> 34 != 0) {
    out.TypeAndValue<uint16_t>(0xc7, 0x0cff);
    out.Raw(nanoseconds);
    out.Raw(static_cast<uint64_t>(seconds));
  } else if (nanoseconds == 0 && seconds <= UINT32_MAX) {
    out.TypeAndValue<uint8_t>(0xd6, 0xff);
    out.Raw(static_cast<uint32_t>(seconds));
  } else {
    out.TypeAndValue<uint8_t>(0xd7, 0xff);
    out.Raw(static_cast<uint64_t>(nanoseconds) << 34 | static_cast<uint64_t>(seconds));
  }
}

void Codec<DateTime>::Read(WireReader& in, DateTime& value) {
  uint8_t form = in.Byte();
  if (form != 0xd6 && form != 0xd7 && !(form == 0xc7 && in.Byte() == 12)) WireReader::ThrowBadCode(form);
  if (auto type = static_cast<int8_t>(in.Byte()); type != -1)
    throw WireError("typeCode is invalid. typeCode:" + std::to_string(type));
  int64_t seconds, nanoseconds = 0;
  if (form == 0xd6) {
    seconds = in.Raw<uint32_t>();
  } else if (form == 0xd7) {
    auto both = in.Raw<uint64_t>();
    seconds = static_cast<int64_t>(both & ((uint64_t{1} << 34) - 1));
    nanoseconds = static_cast<int64_t>(both >> 34);
  } else {
    nanoseconds = in.Raw<uint32_t>();
    seconds = static_cast<int64_t>(in.Raw<uint64_t>());
  }
  constexpr int64_t maxSeconds = 253'402'300'799,
                    minSeconds = -DateTime::kUnixEpoch / DateTime::kTicksPerSecond;  // years 1 to 9999
  if (seconds < minSeconds || seconds > maxSeconds || nanoseconds > 999'999'999)
    throw WireError("the time is out of range");
  value.ticks = DateTime::kUnixEpoch + seconds * DateTime::kTicksPerSecond + nanoseconds / 100;
}

void Codec<Color>::FromJson(const Json& json, Color& value) {
  if (!json.IsString()) return FloatsCodec::FromJson(json, value);
  auto& text = json.AsString();
  char* end = nullptr;
  uint32_t number = text.starts_with('#') ? static_cast<uint32_t>(std::strtoul(text.c_str() + 1, &end, 16)) : 0;
  if (!end || *end != 0 || (text.size() != 7 && text.size() != 9)) json.ThrowExpected("a colour like \"#FF8000\"");
  value = text.size() == 7 ? Color::Hex(number) : Color::Hex(number >> 8, static_cast<float>(number & 255) / 255);
}

// Numbers with a fraction are the only ones that need their type byte: nothing declares them.
void Codec<Json>::Write(WireWriter& out, const Json& value) {
  if (value.IsNull()) {
    out.Nil();
  } else if (value.IsBool()) {
    out.Bool(value.AsBool());
  } else if (value.IsInteger()) {
    out.Int(value.AsInteger());
  } else if (value.IsNumber()) {
    out.TypeAndValue(0xca, std::bit_cast<uint32_t>(static_cast<float>(value.AsNumber())));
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
  uint8_t code = in.Peek();
  if (in.SkipNil()) {
    value = {};
  } else if (code == 0xc2 || code == 0xc3) {
    value = in.Bool();
  } else if (code == 0xca) {
    in.Byte();
    value = static_cast<double>(in.Float());
  } else if (code == 0xcb) {
    in.Byte();
    value = std::bit_cast<double>(in.Raw<uint64_t>());
  } else if ((code >= 0xa0 && code <= 0xbf) || (code >= 0xd9 && code <= 0xdb)) {
    value = std::string(in.String());
  } else if ((code >= 0x90 && code <= 0x9f) || code == 0xdc || code == 0xdd) {
    Json::Array items;  // grows with what is there, not with what is announced
    for (size_t count = in.ArrayHeader(); count > 0; --count) Read(in, items.emplace_back());
    value = std::move(items);
  } else if ((code >= 0x80 && code <= 0x8f) || code == 0xde || code == 0xdf) {
    size_t count = 0;
    in.MapHeader(count);
    Json::Object members;
    for (; count > 0; --count) {
      auto& [name, item] = members.emplace_back();
      name = in.String();
      Read(in, item);
    }
    value = std::move(members);
  } else {
    value = in.Int<int64_t>();
  }
}

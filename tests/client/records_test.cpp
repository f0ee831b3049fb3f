#include <gtest/gtest.h>

#include <random>

#include "client/register_records.h"
#include "core/codec.h"
#include "core/time_manager.h"
#include "model/game_manager.h"
#include "protocol/mp_serializer.h"
#include "protocol/serialize_type.h"
#include "support/core.h"

namespace {

// A value other than the one a type starts with.
Json Sample(const ValueType& type, int depth) {
  switch (type.kind) {
    case ValueKind::Bool:
      return true;
    case ValueKind::Integer:
      return type.isSigned ? -3 : 200;
    case ValueKind::Enum:
      return 1;
    case ValueKind::Float:
      return 1.5;
    case ValueKind::Text:
      return "text";
    case ValueKind::Decimal:
      return "12.5";
    case ValueKind::DateTime:
      return "2026-01-02 03:04:05";
    case ValueKind::Vector2:
    case ValueKind::Vector3:
    case ValueKind::Quaternion:
      return Json::Array{0.5, 2};
    case ValueKind::Binary:
      return Json::Array{1, 255};
    case ValueKind::Any:
      return Json::Array{Json(), false, 300, 0.25, "text"};
    case ValueKind::List:
    case ValueKind::Set:
      return Json::Array{Sample(*type.item, depth + 1)};
    case ValueKind::Map: {
      Json item = Sample(*type.item, depth + 1);
      if (item.IsNull()) return Json::Object();  // A team's row drops seats without a player.
      return Json::Object{{type.key->kind == ValueKind::Text ? "key" : "7", item}};
    }
    case ValueKind::Record: {
      if (depth > 3 || (type.declaredClass->polymorphic && type.declaredClass->typeCode == 0))
        return {};  // a base that doesn't travel itself
      Json::Object members;
      for (auto& member : type.declaredClass->Members()) {
        // from the experience: none here
        bool follows = type.declaredClass->name == "Player" && member.name == "Level";
        members.emplace_back(std::string(member.name), follows ? Json(1) : Sample(*member.type, depth + 1));
      }
      return members;
    }
    default:
      ADD_FAILURE() << "a type of member that no record should have";
      return {};
  }
}

// Each class with a code of its own, empty and with all its members set.
std::vector<Ref<GSerializable>> AllRecords() {
  RegisterAllRecords();
  TimeManager::HandleServerTime(DateTime::Of(2026, 1, 1).TotalMilliseconds(), true);  // replies carry it
  const std::string games = "AssetBundles/Config/Game/";  // a match is read only when its kind is known
  TextFiles files{{games + "game_list.txt", "FreeFight_0.json\nFreeFight_1.json"},
                  {games + "FreeFight_0.json", "{}"},
                  {games + "FreeFight_1.json", R"({"ClassId": -3})"}};
  GameManager::Init();
  std::vector<Ref<GSerializable>> records;
  for (auto& [name, code] : EnumNames::Of(EnumList(SerializeType())).Entries()) {
    auto* info = ClassInfo::FindByTypeCode(static_cast<uint16_t>(code));
    if (!info) continue;
    EXPECT_EQ(info->name, name);
    ValueType type{};
    type.kind = ValueKind::Record;
    type.declaredClass = info;
    records.push_back(RecordFromJson(Json::Object(), *info));
    records.push_back(RecordFromJson(Sample(type, 0), *info));
  }
  return records;
}

TEST(Records, AllAreKnownAndReadBackAsWritten) {
  auto records = AllRecords();
  EXPECT_EQ(records.size(), 2 * 957u);
  for (auto& record : records) {
    WireReader in(MPSerializer::SerializeUnsafe(record.get()));
    auto read = ReadBody(in);
    EXPECT_EQ(in.BytesLeft(), 0u) << record->GetClass().name;
    EXPECT_TRUE(SameRecord(read.get(), record.get())) << record->GetClass().name;
  }
}

// What others have written comes out again to the byte: nothing of it is passed over.
TEST(Records, KeepAllMembersOfForeignBodies) {
  RegisterAllRecords();
  for (std::vector<uint8_t> body : std::initializer_list<std::vector<uint8_t>>{
           {0xac, 0x05, 0x95, 1, 2, 3, 2, 0xc4, 2, 10, 255},                 // a piece of a recorded match
           {0xad, 0x05, 0x93, 0xc0, 2, 0xc4, 2, 10, 255},                    // and its head
           {0x36, 0x4e, 0x95, 0xc0, 0xc0, 0xc0, 0xc0, 0x2c, 0x23, 0x91, 5},  // a GM's request with a record
           {0x2b, 0x06, 0x93, 0x91, 7, 0x80, 0x92, 0x91, 7, 0x91, 1}}) {     // players called back
    EXPECT_EQ(SerializeUtils::SerializeSafe(SerializeUtils::DeserializeSafe(body).get()), body);
  }
}

TEST(Records, DamagedBodiesAreReadOrRefused) {
  std::mt19937 random(1);
  size_t refused = 0;
  for (auto& record : AllRecords()) {
    auto body = SerializeUtils::SerializeSafe(record.As<MySerializable>().get());
    for (int round = 0; round < 30; ++round) {
      auto damaged = body;
      for (int change = 0; change <= round % 3; ++change)
        damaged[random() % body.size()] = static_cast<uint8_t>(random());
      if (round % 4 == 0) damaged.resize(random() % (body.size() + 1));
      try {
        if (auto read = MPSerializer::Deserialize(damaged)) MPSerializer::SerializeUnsafe(read.get());
      } catch (const AccessError&) {
        ++refused;
      }
    }
  }
  EXPECT_GT(refused, 1000u);
}

}  // namespace

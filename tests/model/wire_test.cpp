/*
 * Pins down how model records look as bytes and what is left of them after a round trip. Some
 * tests compare the exact MessagePack bytes, others clone a record and look at which fields
 * survived. The record types have to be registered before anything is serialized, which the
 * fixture does once for the suite.
 */
#include <gtest/gtest.h>

#include "model/character_entity.h"
#include "model/client_skill_trigger_formatter.h"
#include "model/moving_entities.h"
#include "model/records.h"
#include "protocol/mp_serializer.h"
#include "protocol/records.h"
#include "support/core.h"

namespace {

// Gives the caller bytes of its own, which stay as they are when the writer is cleared and used
// again.
std::vector<uint8_t> Copy(Bytes bytes) { return {bytes.begin(), bytes.end()}; }

struct ModelWire : testing::Test {
  static void SetUpTestSuite() {
    RegisterProtocolRecords();
    RegisterModelRecords();
  }
};

TEST_F(ModelWire, OfASourceOnlyTheIdsTravel) {
  auto skill = New<SkillEntity>();
  skill->SourceInfo.Id = 7;
  skill->SourceInfo.ExcutorId = 9;
  skill->SourceInfo.PlayerId = 1;
  skill->SourceInfo.Inited = true;
  auto copy = Clone(skill);
  EXPECT_EQ(copy->SourceInfo.Id, 7);
  EXPECT_EQ(copy->SourceInfo.ExcutorId, 9);
  // Fields that don't travel come back with their default values.
  EXPECT_EQ(copy->SourceInfo.PlayerId, 0);
  EXPECT_FALSE(copy->SourceInfo.Inited);
}

TEST_F(ModelWire, ABagIsAListOfItsCells) {
  auto character = New<CharacterEntity>();
  for (int32_t index : {3, 1}) {
    auto cell = New<BagCell>();
    cell->Index = index;
    cell->Entities = {index * 100};
    character->Bag[index] = cell;
  }
  auto body = Copy(MPSerializer::SerializeUnsafe(character.get()));
  // 0x92 opens a list of two, and each cell is itself a pair of index and entity list. 300 needs
  // the 0xcd form, 1 * 256 + 44, while 100 fits in one byte. Cell 3 comes first because it was put
  // in first.
  const uint8_t cells[] = {0x92, 0x92, 3, 0x91, 0xcd, 1, 44, 0x92, 1, 0x91, 100};
  EXPECT_NE(std::search(body.begin(), body.end(), std::begin(cells), std::end(cells)), body.end());
  auto read = MPSerializer::Deserialize(body).As<CharacterEntity>();
  // The map's keys are not sent separately; they are found again from each cell's index.
  EXPECT_EQ(read->Bag.at(1)->Entities, List<int32_t>{100});
}

TEST_F(ModelWire, AShortSkillTriggerHoldsOnlyThePlacesItHas) {
  ClientSkillTriggerMsg message;
  message.SkillId = 5;
  message.TriggerIndex = 1;
  message.ClientTriggerId = 300;
  WireWriter out;
  ClientSkillTriggerMsgFormatter::Serialize(out, message);
  // No list header precedes the values. Both places are missing, and each costs one 0xc2, which is
  // false.
  EXPECT_EQ(Copy(out.Written()), (std::vector<uint8_t>{5, 1, 0xcd, 1, 0x2c, 0xc2, 0xc2}));

  message.CustomPos = true;
  message.TriggerPos = {1, 0, 0};
  message.TriggerRot = Quaternion::Identity();
  out.Clear();
  ClientSkillTriggerMsgFormatter::Serialize(out, message);
  auto body = Copy(out.Written());
  // The 7 bytes of the short form, 12 for the position and 16 for the rotation. The rotation
  // therefore starts at byte 19, and 0x3f800000 is 1.
  EXPECT_EQ(body.size(), 35u);
  EXPECT_EQ(std::vector<uint8_t>(body.begin() + 19, body.begin() + 23),
            (std::vector<uint8_t>{0x3f, 0x80, 0, 0}));  // w first
  WireReader in(body);
  ClientSkillTriggerMsg read;
  ClientSkillTriggerMsgFormatter::Deserialize(in, read);
  EXPECT_TRUE(SameRecord(&read, &message));
}

// A place of the field has a code, and yet no body of its own.
TEST_F(ModelWire, PlacesOfTheFieldTravelInTheirListOnly) {
  auto spot = New<FieldSpot>();
  spot->Faction = 2;
  LogLines lines;
  EXPECT_EQ(SerializeUtils::GetSerializeType(spot.get()), 1556);
  EXPECT_TRUE(MPSerializer::SerializeUnsafe(spot.get()).empty());
  EXPECT_TRUE(lines.Errors().empty());
  // The code comes first, low byte before high: 0x0614 is 1556. An empty list follows, and even
  // that yields no record.
  const uint8_t body[] = {0x14, 0x06, 0x90};
  EXPECT_FALSE(MPSerializer::Deserialize(body));
  auto all = New<FootballSpotMsg>();
  all->SpotList.emplace_back(spot);
  EXPECT_EQ(Clone(all)->SpotList[0]->Faction, 2);
}

}  // namespace

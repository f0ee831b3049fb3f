/*
 * Drives a player's collection entries through awards, stacking, removal, wearing and expiry. An
 * entry sits under an index and holds a collection id with a count, so the same id can lie under
 * several indexes. The fixture turns the player's events into text, and tests compare that text
 * along with the amounts and the logged errors. Most tests build on the state their earlier lines
 * left, so the order of calls matters.
 */
#include "core/json_utils.h"
#include "player_fixture.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"

namespace {
struct PlayerCollections : PlayerTest {
  void SetUp() override {
    PlayerTest::SetUp();
    // Index, id and count make one word: entry 8 receiving one 2000 reads "8:2000+1 ".
    me->OnCollectionActive.Add(this, [this](Player&, int32_t index, const CollectionInfo& info, int32_t count) {
      Hear("{}:{}+{}", index, info.Id, count);
    });
    me->OnCollectionRemove.Add(this, [this](Player&, int32_t index, const CollectionInfo& info, int32_t count) {
      Hear("{}:{}-{}", index, info.Id, count);
    });
    me->OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t change) {
      Hear("item{}{:+}", static_cast<int32_t>(type), change);
    });
  }
  void Get(int32_t index, int32_t id, int32_t count = 1) {
    me->ActiveCollection(index, id, count, {}, DCSourceOperate::Debug);
  }
  static Ref<ChestRewardData> Row(const char* json) { return JsonUtils::FromJson<ChestRewardData>(json); }
};

// Two rows with ItemType 1 are summed and paid after the others: 50 and 30 come last as
// "item1+80". Id 5 is a PlayerItem, so it goes to the item counts and needs no index. Three rows
// book nothing (the unknown id 99999, the null and the bare parameter change), and three errors
// are logged; none of them stops the rows that follow.
TEST_F(PlayerCollections, AwardBooksWhatItCan) {
  me->Award({Row(R"({"ItemType": 1, "Agiotage": 50})"), Row(R"({"Index": 8, "Id": 2000, "Amount": 1})"),
             Row(R"({"Index": 9, "Id": 99999, "Amount": 1})"), nullptr, Row(R"({"Id": 5, "Amount": 100})"),
             Row(R"({"Index": 77, "OnlyParamChange": true})"), Row(R"({"ItemType": 1, "Agiotage": 30})")},
            DCSourceOperate::ChestAward);
  EXPECT_EQ(heard, "8:2000+1 item5+100 item1+80 ");
  EXPECT_EQ(logged.Errors().size(), 3u);
  EXPECT_TRUE(me->ExistCollection(2000));
  EXPECT_EQ(me->GetCollectionAmount(5), 100);
}

TEST_F(PlayerCollections, ATitleIsWornAsLongAsItIsOwned) {
  Get(1, 16031);
  Get(2, 16031);
  me->Title = 16031;
  me->SetTitleTime(16031);
  // The first removal leaves one of the two entries, so the title stays; the second takes the last
  // one and must clear both Title and its time.
  for (int32_t title : {16031, 0}) {
    me->RemoveCollection(16031, 1, DCSourceOperate::Expire);
    EXPECT_EQ(me->Title, title);
    EXPECT_EQ(me->TitleTime.contains(16031), title != 0);
  }
}

// Book 5000 stacks: entry 1 grows to 3 + 2 = 5 and entry 2 holds 4, which makes 9. Skin 2000 lies
// in entries 3 and 4 and adds up to 3, as the repeated Get is logged as an error and still
// counted.
TEST_F(PlayerCollections, EntriesStackAndGo) {
  Get(1, 5000, 3);
  Get(1, 5000, 2);
  Get(2, 5000, 4);
  Get(3, 2000);
  Get(3, 2000);  // doesn't stack: told, and counted
  Get(4, 2000);
  EXPECT_EQ(logged.Errors().size(), 1u);
  EXPECT_EQ(me->GetCollectionAmount(5000), 9);
  EXPECT_EQ(me->GetCollectionAmount(99999), 0);
  // Asking for the amount of an unknown id gives 0 but logs the second error.
  EXPECT_EQ(logged.Errors().size(), 2u);
  EXPECT_EQ(me->FindCollectionsById(2000), (List<int32_t>{3, 4}));
  EXPECT_EQ(me->CalcAmountDict({CollectionType::CharacterSkin, CollectionType::SkillBook}),
            (Map<int32_t, int32_t>{{2000, 3}, {5000, 9}}));
  // Drops the events of the adding above, so that the removals are compared alone.
  Heard();

  auto source = DCSourceOperate::Debug;
  // Nine books are owned, yet 6 can't be taken because entry 1 holds 5; a refused removal takes
  // nothing and raises no event.
  EXPECT_FALSE(me->RemoveCollection(5000, 6, source)) << "only from the first entry";
  EXPECT_FALSE(me->RemoveCollection(2000, 2, source));
  EXPECT_FALSE(me->RemoveCollection(3001, 1, source));
  EXPECT_TRUE(me->RemoveCollection(5000, 5, source));
  EXPECT_TRUE(me->RemoveCollectionByIndex(4, 1, DCSourceOperate::Debug));
  EXPECT_EQ(heard, "1:5000-5 4:2000-1 ");
  // An entry that reaches zero is deleted, not kept with a count of 0.
  EXPECT_FALSE(me->HasCollectionData(1));
  EXPECT_TRUE(me->RemoveCollectionByIndex(2, 4, DCSourceOperate::Debug));
  EXPECT_FALSE(me->FindCollectionsByType(CollectionType::SkillBook).contains(5000));
}

TEST_F(PlayerCollections, WhatIsWorn) {
  EXPECT_TRUE(me->IsCollectionEquip(100, CollectionType::Character)) << "the plain look, as long as none is chosen";
  // Skin 2000 belongs to character 100 and takes the place of its plain look; equipping the
  // character itself brings the plain look back.
  me->EquipCollection(*CollectionManager::GetCollectionInfo(2000));
  EXPECT_FALSE(me->IsCollectionEquip(100, CollectionType::Character));
  EXPECT_TRUE(me->IsCollectionEquip(2000, CollectionType::CharacterSkin));
  me->EquipCollection(*CollectionManager::GetCollectionInfo(100));
  EXPECT_TRUE(me->IsCollectionEquip(100, CollectionType::Character));
  // Equipping doesn't ask for ownership: 6001 is worn here before it is owned.
  me->EquipCollection(*CollectionManager::GetCollectionInfo(6001));
  EXPECT_TRUE(me->IsCollectionEquip(6001, CollectionType::WinAction));
  Get(1, 6001);
  Get(2, 6002);
  me->RemoveCollectionByIndex(1, 1, DCSourceOperate::Expire);
  EXPECT_TRUE(me->IsCollectionEquip(6002, CollectionType::WinAction)) << "the one that is left";
}

TEST_F(PlayerCollections, KitsAreWornByTheRules) {
  // Indexes 1 to 4 hold kits 4000 to 4003, index 6 a second 4000 and index 50 a character. WearKit
  // takes such an index, not the id.
  for (int32_t index : {1, 2, 3, 4}) Get(index, 3999 + index);
  Get(6, 4000);
  Get(50, 100);
  struct {
    int32_t slot, weapon, kit, code;
  } cases[] = {
      {0, 311, 0, ErrCode::PLAYER_PARAM_ID_ERROR},    {-1, 311, 1, ErrCode::PLAYER_PARAM_ID_ERROR},
      {4, 311, 1, ErrCode::PLAYER_KIT_SLOT_LIMIT},    {0, 311, 49, ErrCode::PLAYER_KIT_NOT_EXIST},
      {0, 311, 50, ErrCode::PLAYER_KIT_NOT_EXIST},  // a hero
      {0, 311, 4, ErrCode::PLAYER_KIT_WEAPON_NO_FIT}, {1, 311, 2, 0},
      {2, 311, 2, ErrCode::PLAYER_KIT_WEARED},        {2, 311, 3, ErrCode::PLAYER_KIT_UNIQUE},
      {1, 311, 1, ErrCode::PLAYER_KIT_SLOT_FULL},     {3, 311, 6, 0},
  };
  // The cases run in order on one weapon with slots 0 to 3. Once index 2 sits in slot 1, it can't
  // be worn twice, its slot is full, and index 3 is refused because both are unique kits.
  for (auto& c : cases) EXPECT_EQ(me->WearKit(c.slot, c.weapon, c.kit), c.code) << c.slot << ' ' << c.kit;
  EXPECT_EQ(me->WeaponKits.at(311), (List<int32_t>{0, 2, 0, 6}));
  EXPECT_EQ(me->GetEmptyKitSlots(311), (List<int32_t>{0, 2}));
  EXPECT_EQ(me->GetWeaponKitDict().at(311), (List<int32_t>{4001, 4000}));
  // Ids come back here, the gold ones first and both copies of 4000; 4003 is left out as it fits
  // weapon 312.
  EXPECT_EQ(me->GetOwnKitsByWeapon(311), (List<int32_t>{4001, 4002, 4000, 4000}));

  EXPECT_EQ(me->TakeoffKit(0, 311), ErrCode::PLAYER_KIT_NOT_EXIST);
  EXPECT_EQ(me->TakeoffKit(1, 311), 0);
  EXPECT_FALSE(me->IsKitWeared(2));
}

TEST_F(PlayerCollections, AnEntryExpiresByItsOwnDate) {
  PlayerCollectionData entry;
  EXPECT_FALSE(entry.IsExpired());
  auto expiry = New<CollectionParamExpireTime>();
  entry.AddParam(expiry);
  // A parameter whose date was never set doesn't make the entry expire.
  EXPECT_FALSE(entry.CanExpire());
  expiry->ExpireTime = TimeManager::GetDateTime();
  EXPECT_TRUE(entry.CanExpire());
  // The comparison is strict: at the very millisecond of its date the entry is still valid, one
  // millisecond later it has expired.
  EXPECT_FALSE(entry.IsExpired());
  expiry->ExpireTime = expiry->ExpireTime.AddMilliseconds(-1);
  EXPECT_TRUE(entry.IsExpired());
  // Asking for a parameter as the wrong class gives null instead of a miscast object.
  EXPECT_FALSE(entry.GetParam<SelectableItemParam>(CollectionParamType::ExpireTime));
}
}  // namespace

/*
 * Puts one character into a running match and changes it and other entities through their methods,
 * then checks the stored values and what the events told. Tests of configuration lay down text
 * files of their own and call GameEntityManager::Init() again before creating entities, because
 * the classes are read at that moment. Where a value depends on time, the test moves the clock
 * itself, so the expected numbers are exact.
 */
#include "core/time_manager.h"
#include "model/accessory_mutex.h"
#include "model/item_entities.h"
#include "model/match_hooks.h"
#include "model/moving_entities.h"
#include "model/spawn_entities.h"
#include "model/weapon_entities.h"
#include "protocol/err_code.h"
#include "support/match_test.h"

namespace {

using enum PropType;

// Bran in a match, with full health and his own properties.
struct Entities : MatchTest {
  Ref<Game> game;
  Ref<CharacterEntity> bran;

  // Health is set last because it is read from the MaxHp property of the finished character; later
  // tests count on 3200.
  void SetUp() override {
    MatchTest::SetUp();
    AccessoryMutexManager::Init();
    game = MakeGame();
    bran = MakeCharacter(11, 100, 0, 1);
    game->AddEntity(bran);
    game->Apply();
    bran->SetHp(bran->GetProp(MaxHp));
  }
  // The id is set before the entity joins, since the game looks entities up by it. T has to fit
  // the class: As gives an empty Ref for another type, and the next line already uses it.
  template <class T>
  Ref<T> Add(int32_t id, int32_t classId) {
    auto entity = GameEntityManager::CreateGameEntity(classId).As<T>();
    entity->Id = id;
    game->AddEntity(entity);
    return entity;
  }
};

TEST_F(Entities, HealingBeyondFullHealthGivesExperience) {
  std::string heard;
  bran->OnUnlimitedHpUpdated.Add(this, [&](auto&, int32_t change, ChangeHpType, bool toExp) {
    heard += fmt::format("{}{} ", change, toExp ? "exp" : "");
  });
  // exp is the running total. At full health every started 30 points give 1 experience: 30 give 1,
  // then 31 give 2 and make 3. The last case heals the same 31 without hpToExp, and the total
  // stays.
  struct {
    int32_t heal;
    bool hpToExp;
    int32_t exp;
  } cases[] = {{0, true, 0}, {30, true, 1}, {31, true, 3}, {31, false, 3}};
  for (auto& [heal, hpToExp, exp] : cases) {
    bran->AddHp(heal, ChangeHpType::HPItem, hpToExp);
    EXPECT_EQ(bran->Exp, exp);
    EXPECT_EQ(bran->Hp(), 3200);
  }
  EXPECT_EQ(heard, "30exp 31exp 31 ");
  bran->SetHp(-50, ChangeHpType::None, false);
  EXPECT_EQ(bran->Hp(), 0);
}

TEST_F(Entities, AngerAndEnergy) {
  std::string heard;
  bran->OnAngerUpdated.Add(this, [&](auto&, int32_t from, int32_t to) { heard += fmt::format("{}>{} ", from, to); });
  bran->OnAddAnger.Add(this, [&](auto&, int32_t gain) { heard += fmt::format("+{} ", gain); });
  bran->SetAnger(12'000);
  bran->SetAnger(12'000);  // held at the maximum, but told
  // The amount is compared before it is cut to the maximum: 12'000 differs from the held 10'000
  // and is told, while a plain 10'000 equals it and isn't.
  bran->SetAnger(10'000);
  // While anger is stopped, a gain is still announced through OnAddAnger but changes nothing.
  // Decreasing works all the same.
  bran->SetStopAnger(true);
  bran->AddAnger(10, true);
  bran->DecreaseAnger(4'000);
  EXPECT_EQ(heard, "0>10000 10000>10000 +10 10000>6000 ");

  bran->RelativePreEnergyTime = 0;
  EXPECT_EQ(bran->GetEnegy(), 10'000) << "without a stamp it is full";
  // SetEnegy also stamps the time, and GetEnegy adds 1.5 points for each millisecond since: 2 +
  // 2250 = 2252 after 1'500 ms. A minute later the sum would pass the maximum and is held there.
  bran->SetEnegy(2);
  clock.Advance(1'500);
  EXPECT_EQ(bran->GetEnegy(), 2 + 1'500 * 3 / 2);
  clock.Advance(60'000);
  EXPECT_EQ(bran->GetEnegy(), 10'000);
}

TEST_F(Entities, LayersOfPropertiesKeepTheShareOfHealth) {
  int updates = 0;
  bran->OnPropUpdated.Add(this, [&](auto&) { ++updates; });
  bran->SetHp(1600);
  // Half of the health stays half: the maximum doubles from 3200 to 6400, so 1600 becomes 3200.
  bran->AddActionProp(7, {{MaxHp, 3200}});
  EXPECT_EQ(std::pair(bran->Hp(), bran->GetProp(MaxHp)), std::pair(3200, 6400));
  // A second layer under a key in use is refused. Neither that nor the empty layer 8 counts as an
  // update.
  EXPECT_THROW(bran->AddActionProp(7, {{MaxHp, 1}}), std::exception);
  bran->AddActionProp(8, Empty);
  bran->RemoveActionProp(8);
  EXPECT_EQ(updates, 1);
  // This replaces layer 7 whole, so its MaxHp is gone and health returns to 1600 of 3200. Scale
  // sums over the layers: 10000 + 2000 + 2000 reads as 1.4.
  bran->SetActionProp(7, {{Scale, 2000}});
  bran->AddAccessoryProp(3, {{Scale, 2000}});
  EXPECT_EQ(bran->GetFloatProp(Scale), 1.4f);
  EXPECT_EQ(bran->Hp(), 1600);
  bran->AddPassivePropDict({{Attack, 100}});
  bran->AddPassivePropDict({{Attack, 100}});
  EXPECT_EQ(bran->GetProp(Attack), 200);
  bran->ResetPassiveProp();
  EXPECT_EQ(bran->GetProp(Attack), 0);

  int32_t shield = 0;
  bran->OnShieldUpdate.Add(this, [&](auto&, int32_t change) { shield = change; });
  // Shields of different actions add up to 50; removing the first leaves 20 and tells the change
  // of -30.
  bran->SetActionShield(1, 30);
  bran->SetActionShield(2, 20);
  bran->RemoveActionShield(1);
  EXPECT_EQ(std::pair(bran->Shield(), shield), std::pair(20, -30));
}

TEST_F(Entities, LevelsFollowExperience) {
  int32_t from = -1;
  bran->OnLevelUpdated.Add(this, [&](auto&, int32_t old) { from = old; });
  bran->SetExp(119);
  EXPECT_EQ(from, -1);
  // AddLevel lifts experience to the threshold of the level it reaches, 300 for level 2. Asked for
  // too many levels, it stops at the highest, 11.
  bran->AddLevel(2);
  EXPECT_EQ(std::tuple(bran->Exp, bran->Level, from), std::tuple(300, 2, 0));
  bran->AddLevel(100);
  EXPECT_EQ(std::pair(bran->Exp, bran->Level), std::pair(4620, 11));
}

TEST_F(Entities, TheBagStacksWhatIsOfAClass) {
  auto bun = Add<ItemEntity>(21, 560), second = Add<ItemEntity>(22, 560), ammo = Add<ItemEntity>(23, 561);
  EXPECT_EQ(bran->AddToBag(*bun, bran->FindBagIndex(*bun)), 0);
  bran->AddToBag(*ammo, 2);
  EXPECT_EQ(bran->FindBagIndex(*second), 1) << "buns don't stack";
  // The info belongs to the class and is handed out as const. Once it allows Overlay, ammo is sent
  // to cell 2, where its own class lies, although cell 1 is free.
  const_cast<ItemInfo&>(*ammo->ItemInfo()).Overlay = true;
  EXPECT_EQ(bran->FindBagIndex(*ammo), 2);
  // A cell can hold several entities: the bun put into cell 2 joins the ammo, so taking out 23
  // leaves 21. With all eight cells in use, a class that doesn't stack gets -1.
  for (int32_t cell = 0; cell < 8; ++cell) bran->AddToBag(*bun, cell);
  EXPECT_EQ(bran->FindBagIndex(*bun), -1);
  bran->RemoveInBag(2, 23);
  EXPECT_EQ(bran->SelectInBag(2), 21);
  int told = 0;
  bran->OnBagUpdated.Add(this, [&](auto&, int32_t) { ++told; });
  bran->RemoveInBag(3, 21);
  bran->RemoveInBag(3, 0);
  EXPECT_EQ(std::pair(bran->SelectInBag(3), told), std::pair(-1, 1));
}

TEST_F(Entities, KitsChangeTheWeaponThatWearsThem) {
  static const Map<int32_t, WeaponKit> kits = {
      {1, {.ClassId = 1, .FitWeapon = 311, .Unique = true, .Props = {{Attack, 5}}}},
      {2, {.ClassId = 2, .FitWeapon = 311, .Unique = true}},
      {3,
       {.ClassId = 3,
        .FitWeapon = 311,
        .Props = {{Attack, 7}, {SpeedScale, 1000}},
        .Params = {{WeaponKitParamType::NormalSkill, 99}, {WeaponKitParamType::ThrowReturnBack, true}}}},
      {4, {.ClassId = 4, .FitWeapon = 312}},
  };
  MatchHooks::FindWeaponKit = [](int32_t id) { return Ptr(kits.Find(id)); };
  auto hammer = Add<WeaponEntity>(31, 311);
  EXPECT_EQ(hammer->GetSkillId(), 31101);
  // Kit 2 is refused as a second unique one and 4 because it fits another weapon, both with an
  // error; 5 is unknown to the hook and passed over in silence. The attack of the accepted kits
  // sums to 5 + 7 = 12.
  hammer->LoadKits({1, 2, 3, 4, 5});
  // The hook outlives the test, so it is cleared. The weapon keeps what LoadKits took from the
  // kits.
  MatchHooks::FindWeaponKit = {};
  EXPECT_EQ(hammer->Kits, (List<int32_t>{1, 3}));
  EXPECT_EQ(hammer->KitPropDict.Get(Attack), 12);
  EXPECT_EQ(hammer->PropDict.Get(SpeedScale), 1000);
  EXPECT_EQ(std::pair(hammer->GetSkillId(), hammer->GetThrowSkillId()), std::pair(99, 31100));
  EXPECT_TRUE(hammer->IsThrowReturnBack());
  EXPECT_EQ(logged.Errors(), (std::vector<std::string>{"Unsupport Another Unique Kit, Kit ID:2, WeaponID:311",
                                                       "Unsupport Kit, Kit ID:4, WeaponID:311"}));
  hammer->UnloadKits();
  EXPECT_EQ(hammer->GetSkillId(), 31101);

  auto glove = Add<WeaponChargeEntity>(32, 314);
  glove->Enegy = 10;
  glove->RelativeEnegyUpdateTime = game->GetRelativeTime();
  clock.Advance(1'500);
  EXPECT_EQ(glove->CalcEnegy(), 35);  // a quarter of the way in a quarter of the time
}

TEST_F(Entities, StoresTellWhoCanBuyWhat) {
  TextFiles files{{"AssetBundles/Config/Entity/entity_list.txt", "ManualStore_70.json\nWeapon_311.json\n"},
                  {"AssetBundles/Config/Entity/Weapon_311.json", R"({"ClassId": 311, "Price": 3})"},
                  {"AssetBundles/Config/Entity/ManualStore_70.json",
                   R"({"ClassId": 70, "Faction": 1, "Groups": [{"Name": "A", "IdList": [1, 2], "PriceList": [5, -1]},
                       {"Name": "B", "IdList": [311], "PriceList": [-1]}],
                       "GroupParent": [{"Name": "T", "Groups": ["B", "A"]}]})"}};
  GameEntityManager::Init();
  auto store = Add<ManualStoreEntity>(71, 70);
  EXPECT_EQ(store->ManualStoreInfo()->EntityIdList, (List<int32_t>{1, 2, 311}));
  EXPECT_EQ(store->ManualStoreInfo()->ProductDict.at("T")[0]->Name, "B");
  EXPECT_EQ(store->StoreEntity::GetPrice(311), 3) << "that of the hammer itself";
  // CanBuy goes by PriceDict: 5 would cover the weapon's own price of 3 but not these 6, and
  // exactly 6 is enough. A result of 0 means yes.
  store->PriceDict = {{311, 6}};
  bran->SetMoney(5);
  EXPECT_EQ(store->CanBuy(*bran, 311), ErrCode::MONEY_NOT_ENOUPH);
  EXPECT_EQ(store->CanBuy(*bran, 312), ErrCode::GOODS_NOT_FOUND);
  bran->SetMoney(6);
  EXPECT_EQ(store->CanBuy(*bran, 311), 0);
  bran->Faction = 2;
  EXPECT_EQ(store->CanBuy(*bran, 311), ErrCode::FACTION_ERROR);
}

TEST_F(Entities, AccessoriesThatRefuseEachOther) {
  Add<AccessoryEntity>(41, 9001);
  EXPECT_FALSE(bran->IsAccessoryDiscard(9001));
  // The list holds entity ids, while the question is about a class. 40 names no entity in the game
  // and is passed over.
  bran->AccessoryList = {40, 41};
  EXPECT_TRUE(bran->IsAccessoryDiscard(9001));
  EXPECT_FALSE(bran->IsAccessoryDiscard(9002) || bran->IsAccessoryDiscard(1));
}

TEST_F(Entities, ToysAreLimited) {
  TextFiles files{
      {"AssetBundles/Config/Entity/entity_list.txt", "GameToy_80.json\nWeapon_81.json\nWeapon_82.json\n"},
      {"AssetBundles/Config/Entity/GameToy_80.json", R"({"ClassId": 80, "CD": 5})"},
      {"AssetBundles/Config/Entity/Weapon_81.json", R"({"ClassId": 81, "ToyInfo": {"MaxCountPerPerson": 2}})"},
      {"AssetBundles/Config/Entity/Weapon_82.json", R"({"ClassId": 82, "ToyInfo": {"ExcludeGames": [1]}})"}};
  GameEntityManager::Init();
  auto& toys = *game->GameToyRecorder;
  EXPECT_EQ(toys.CanUseToy(1, 80), 0);
  toys.UseToy(1, 80);
  EXPECT_EQ(toys.CanUseToy(1, 80), ErrCode::GAME_TOY_IN_CD);
  clock.Advance(5'000);
  EXPECT_EQ(toys.CanUseToy(1, 80), 0);
  toys.UseToy(1, 81, 11);  // an entity that is there
  toys.UseToy(1, 81, 11);
  EXPECT_EQ(toys.CanUseToy(1, 81), ErrCode::GAME_TOY_LIMIT_COUNT);
  // 99 isn't in the game. CanUseToy strikes such ids from the list before it counts, which leaves
  // one use of the two allowed.
  toys.GameToyEntityDict[1][81] = {11, 99};
  EXPECT_EQ(toys.CanUseToy(1, 81), 0);
  EXPECT_EQ(toys.GameToyEntityDict[1][81], List<int32_t>{11});
  for (int32_t none : {82, 4711}) EXPECT_EQ(toys.CanUseToy(1, none), ErrCode::GAME_TOY_LIMIT_GAME);
}

TEST_F(Entities, StayWithinReachOfTheMap) {
  float edge = game->Info()->SceneMax.x + 100;
  // Along x the limit lies 100 beyond the scene and is itself accepted; the height of 1e6 passes
  // too. Each case first returns to a known position.
  struct {
    Vector3 pos;
    bool accepted;
  } cases[] = {{{edge, 1e6f, 0}, true}, {{edge + 0.01f, 0, 0}, false}, {{0, 0, std::nanf("")}, false}};
  for (auto& [pos, accepted] : cases) {
    bran->SetPos({1, 2, 3});
    bran->SetPos(pos);
    EXPECT_EQ(bran->Pos() == pos, accepted) << pos.x;
  }
}

TEST_F(Entities, ClassesAreReadByTheNamesOfTheirFiles) {
  const std::string folder = "AssetBundles/Config/Entity/";
  TextFiles files{
      {folder + "entity_list.txt",
       "ItemBagPassive_1.json\r\n\r\nSkillOperate_2.json\nItem_3.json\nWeapon_4.json\nWeapon_5.json\nSkill_6.json\n"
       "AccessoryMine_7.json\nCharacter_8.json"},
      {folder + "ItemBagPassive_1.json", R"({"ClassId": 1, "PropKeys": ["MaxHp"], "PropValues": [5]})"},
      {folder + "SkillOperate_2.json", R"({"ClassId": 2})"},
      {folder + "Item_3.json", R"({"ClassId": 3})"},
      {folder + "Weapon_4.json", R"({"ClassId": 4})"},
      {folder + "Weapon_5.json", R"({"ClassId": 4, "Quality": 9})"},
      {folder + "AccessoryMine_7.json", R"({"ClassId": 7, "PropKeys": [1, 2], "PropValues": [5]})"},
      {folder + "Skill_6.json", R"({"ClassId": 6})"},
      {folder + "Skill_6/trigger_list.json",
       R"({"List": [{"Keys": ["file"], "Values": ["HitTrackPenetrate_0.json"]}, {"Keys": ["file"], "Values": ["None.json"]},
           {"Keys": ["x", "file"], "Values": ["", "2_SourceWeaponAction.json"]}]})"},
      {folder + "Skill_6/HitTrackPenetrate_0.json", R"({"HitType": 1})"},
      {folder + "Skill_6/2_SourceWeaponAction.json", "{}"}};
  GameEntityManager::Init();
  EXPECT_EQ(logged.Errors().size(), 5u);  // 3, the second 4, the unknown step, 7 and 8
  // An id is listed even if its class can't be used: 7 has two keys but one value and can't be
  // created. 4 stands twice, yet the first file wins, so Quality stays 0.
  EXPECT_EQ(GameEntityManager::ItemIdList, (List<int32_t>{1, 7}));
  EXPECT_EQ(GameEntityManager::WeaponIdList, (List<int32_t>{4, 4}));
  EXPECT_EQ(dynamic_cast<const WeaponInfo&>(*GameEntityManager::GetEntityInfo(4)).Quality, 0);
  EXPECT_TRUE(GameEntityManager::CreateGameEntity(1).As<ItemBagPassiveEntity>()->ItemPassiveBuffInfo());
  EXPECT_EQ(std::string_view(GameEntityManager::CreateGameEntity(2)->GetClass().name), "OperateSkillEntity");
  EXPECT_FALSE(GameEntityManager::CreateGameEntity(7));
  // Each entry gives one step, read from the value beside the key "file", wherever that key
  // stands. An unknown name leaves an empty step, so the others keep their index.
  auto& steps = dynamic_cast<const SkillInfo&>(*GameEntityManager::GetEntityInfo(6)).TriggerList;
  ASSERT_EQ(steps.size(), 3u);
  EXPECT_EQ(steps[0].To<HitInfoTrackPenetrate>().HitType, HitType::Cure);
  EXPECT_EQ(steps[0].To<HitInfoTrackPenetrate>().MaxPenetrateCount, -1);
  EXPECT_FALSE(steps[1]);
  EXPECT_TRUE(steps[2].As<StInfoSourceAction>());
}

// The wire form of entities stands; what is computed or shared doesn't travel.
TEST_F(Entities, TravelWithTheirSources) {
  auto skill = New<SkillEntity>();
  skill->_ClassID = 10001;
  skill->SourceInfo = {.Id = 11, .ExcutorId = 15, .Inited = true};
  auto read = AsReceived(skill);
  EXPECT_EQ(std::tuple(read->SourceInfo.Id, read->ExcutorId(), read->SourceInfo.Inited), std::tuple(11, 15, false));
  EXPECT_EQ(read->SkillInfo()->AttackValue, 330);
  // Source and executor travel as ids and are looked up in the game the skill joins: 11 is Bran,
  // 15 is nobody.
  game->AddEntity(read);
  EXPECT_EQ(read->GetSourceCharacter(), bran);
  EXPECT_FALSE(read->GetExcutor());
}

TEST_F(Entities, TheSampleClassesAreWhole) {
  EXPECT_TRUE(logged.Errors().empty());
  EXPECT_TRUE(GameEntityManager::CharacterIdList.contains(100));
  for (int32_t id : GameEntityManager::CharacterIdList) {
    auto& info = dynamic_cast<const CharacterInfo&>(*GameEntityManager::GetEntityInfo(id));
    EXPECT_TRUE(GameEntityManager::GetEntityInfo(info.DefSkillId)) << id;
    for (int32_t skill : info.AllSkillList) EXPECT_TRUE(GameEntityManager::GetEntityInfo(skill)) << id;
  }
  for (int32_t id : GameEntityManager::WeaponIdList) {
    auto weapon = GameEntityManager::CreateGameEntity(id).As<WeaponEntity>();
    if (weapon.As<WeaponBallEntity>() || weapon->WeaponInfo()->IsSceneWeapon) continue;      // they hurt nobody
    int32_t own = weapon->GetSkillId() ? weapon->GetSkillId() : weapon->GetBrokenSkillId();  // a pot is only thrown
    for (int32_t skill : {own, weapon->GetThrowSkillId()}) EXPECT_TRUE(GameEntityManager::GetEntityInfo(skill)) << id;
  }
  for (int32_t id : GameEntityManager::SkillIdList)
    for (auto& step : dynamic_cast<const SkillInfo&>(*GameEntityManager::GetEntityInfo(id)).TriggerList)
      EXPECT_TRUE(step) << id;
}

}  // namespace

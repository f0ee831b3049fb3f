// The numbers of kits and levels, new marks, and what replies and pushes do to the record.

#include "collection/better_kits.h"
#include "collection/character_kits.h"
#include "collection/collection_requests.h"
#include "collection/drawing_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/new_marks.h"
#include "collection/records.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/item_views.h"
#include "collection/screens/model_panels.h"
#include "collection/weapon_kit_manager.h"
#include "collection_fixture.h"
#include "core/resouce_utils.h"
#include "device/setting_manager.h"
#include "engine/register_component.h"
#include "engine/template.h"
#include "engine/ui/node_rect.h"
#include "lobby/ui_models.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/weapon_entities.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "social/relation_requests.h"
#include "social/screens/gifts.h"

namespace {

struct CollectionRules : CollectionTest {
  // Gives the player new copies of these kits, and lets the hammer wear them. A negative id stands for a locked kit, 0
  // for an empty slot.
  void Wears(const List<int32_t>& ids) {
    // The slots hold indices of entries, not ids: Wears({-4001, 0}) leaves {1001, 0} on the first
    // call, with 1001 locked. Former slots are emptied, but their kits stay in the bag. Only the
    // client's record changes, so a comparison with the server's would fail afterwards.
    auto& slots = Me().WeaponKits[311] = Empty;
    for (int32_t id : ids) {
      slots.push_back(id == 0 ? 0 : ++myLastIndex);
      if (id != 0) Me().ActiveCollection(myLastIndex, std::abs(id), 1, {}, DCSourceOperate::Debug);
      if (id < 0) Me().LockCollection(myLastIndex);
    }
  }
  // Goes on counting over several calls, so that new copies do not take the index of earlier ones.
  int32_t myLastIndex = 1000;
};

TEST_F(CollectionRules, TheNumbersOfTheTables) {
  using enum ViewPropType;
  // Rates count in hundredths of a percent, so 1250 is 12.5%. Ranges count in ten-thousandths of a
  // metre and keep two significant digits: 1234 is 0.1234 and becomes 0.12, while 999 is 0.0999
  // and is rounded up to 0.1. The other two types are shown as they are.
  const std::tuple<ViewPropType, int32_t, const char*> texts[] = {
      {StunRate, 1250, "12.5%"}, {StunRate, -300, "-3%"}, {Range, 15000, "1.5m"}, {Range, 1234, "0.12m"},
      {Range, 123, "0.012m"},    {Range, 999, "0.1m"},    {Damage, -7, "-7"},     {ThrowRebound, 3, "3"}};
  for (auto& [type, value, text] : texts) EXPECT_EQ(ViewPropCfgManager::GetText(type, value), text);

  // Two ids and the answer expected for them; -1 puts the first one ahead. With -1 as the first id
  // the answer is -1 even against itself, and with -1 as the second it is 1.
  const std::array<int32_t, 3> orders[] = {{-1, -1, -1},    {4000, -1, 1},   {4006, 4002, -1},
                                           {4007, 4000, 1}, {4000, 4000, 0}, {77, 4006, -1}};
  for (auto [x, y, order] : orders) EXPECT_EQ(WeaponKitManager::Compare(x, y), order) << x << " " << y;
  // Counts are spread out into single copies, and 4006 moves ahead although it is given last.
  EXPECT_EQ(WeaponKitManager::BreakKits({{4000, 2}, {4006, 1}}), (List{4006, 4000, 4000}));
  // The text has to follow a change of language, so it is compared with the name in the language
  // set just before.
  for (auto* language : {"en_US", "zh_CN"}) {
    SettingManager::SetLanguage(language);
    EXPECT_EQ(WeaponKitManager::GetInfo(4000)->GetDesc(), LanguageManager::GetEnumName(Attack) + "+5%") << language;
  }
  EXPECT_EQ(std::get<int32_t>(WeaponKitManager::GetInfo(4002)->Params.at(WeaponKitParamType::ThrowCount)), 2);
  EXPECT_FALSE(WeaponKitComposeManager::FindFormula(List<int32_t>()));

  // Here the real table counts, in which level 2 starts at 50 and level 3 at 151. The largest int
  // must end at 30 without an overflow.
  for (auto [exp, level] : {std::pair(49, 1), {50, 2}, {150, 2}, {151, 3}, {INT32_MAX, 30}})
    EXPECT_EQ(HeroLevelManager::CalcLevel(100, exp), level);
  EXPECT_TRUE(DrawingManager::GetDrawingInfo(5203)->GetDesc().ends_with("+5%"));
  EXPECT_TRUE(DrawingManager::GetDrawingInfo(5205)->GetDesc().ends_with("x300"));
  EXPECT_EQ(CharacterDetailPanel::ScrollPositionOf(3, 7), 0.5f);
  EXPECT_EQ(CharacterDetailPanel::ScrollPositionOf(4, 7), 0);
  CharacterKitManager::Init();
  EXPECT_EQ(CharacterKitManager::GetInfo(1)->Props.at(PropType::MaxHp), 200);
}

TEST_F(CollectionRules, KitsAreMeasuredAgainstTheSameBaseAndReachTheWeapon) {
  Wears({4000, 0, 4001, 4007});
  auto shown = WeaponKitManager::CalcWeaponFinalProps(311, Me().WeaponKits.at(311));
  // 690 is 600 with 5 and 10 percent of that same 600 added. If the second kit were measured
  // against the result of the first, it would be 693.
  EXPECT_EQ(shown.at(ViewPropType::Damage), 690);
  EXPECT_EQ(shown.at(ViewPropType::Range), 23100);
  auto hammer = GameEntityManager::CreateGameEntity(311).As<WeaponEntity>();
  // The same kits now go into a weapon entity, outside a match. The scale is the sum of 500 and
  // 1000; the empty slot adds nothing.
  hammer->LoadKits(Me().GetWeaponKitDict().at(311));
  EXPECT_EQ(Formula::GetWeaponKitProp(hammer.get(), PropType::AttackScale), 1500);
}

// The sample player also has six white kits for the hammer in the bag, a blue one and a unique purple one.
TEST_F(CollectionRules, BetterKitsAreCountedAndRated) {
  using enum KitRating;
  EXPECT_EQ(KitBluePointManager::CountBetterKits(Me()).Get(311), 8);
  // The kits worn, the number of better ones in the bag, and the ratings of the blue 4001 and the
  // unique 4002. A locked kit is not up for exchange: in the fourth case blue is Equal to the worn
  // 4001, where the locked white would have made it Up. A unique kit that is worn and locked is
  // rated None. Count and rating are separate answers: the second case has 0 beside two Ups.
  const std::tuple<List<int32_t>, int32_t, KitRating, KitRating> cases[] = {
      {{4001, 0, 0, 0}, 8, Up, Up},
      {{-4001, 0, 0, 0}, 0, Up, Up},
      {{4000, 4001, 4001, 4001}, 2, Up, Up},
      {{-4000, 4001, 4001, 4008}, 1, Equal, Up},
      {{4008, 4008, 4008, 4002}, 0, Down, Equal},
      {{4000, 4000, 4000, -4002}, 1, Up, None},
      {{-4000, -4000, -4000, -4000}, 0, None, None}};
  for (auto& [worn, count, blue, unique] : cases) {
    Wears(worn);
    EXPECT_EQ(KitBluePointManager::CountBetterKits(Me()).Get(311), count) << worn[0] << " " << worn[3];
    EXPECT_EQ(RateKit(Me(), *WeaponKitManager::GetInfo(4001)), blue) << worn[0] << " " << worn[3];
    EXPECT_EQ(RateKit(Me(), *WeaponKitManager::GetInfo(4002)), unique) << worn[0] << " " << worn[3];
    // The copies have to go before the next case, or they would lie in the bag and be counted as
    // kits that he could put on.
    for (int32_t index : Me().WeaponKits.at(311))
      if (index > 0) Me().RemoveCollectionByIndex(index, 1, DCSourceOperate::Debug);
  }
}

// A listener that tries to take a mark away while it is being told of it. It counts the rounds of
// telling, not the entries.
struct Meddler : Component, ICollectionNewMark {
  int told = 0;
  void BeforeNewCollectionUpdate() override { ++told; }
  void OnNewCollectionUpdate(int32_t index, const CollectionInfo&) override {
    CollectionNewMarkManager::Instance()->RemoveNewCollections(index);
  }
  void AfterNewCollectionUpdate() override {}
  COMPONENT(Meddler, Component)
};

REGISTER_COMPONENT(Meddler)

TEST_F(CollectionRules, MarksFollowTheEntriesAndAreNotChangedWhileTheyAreTold) {
  // Names the error that the meddler's call will log. The refusal is the point: the marks must
  // still be there after the round.
  ExpectError("Can not Do this operation in Updating");
  auto& marks = *CollectionNewMarkManager::Instance();
  auto& meddler = *(new Node())->Add<Meddler>();
  marks.Register(meddler);
  Me().ActiveCollection(500, 25000, 2, {}, DCSourceOperate::Debug);
  Me().ActiveCollection(501, 2000, 1, {}, DCSourceOperate::Debug);
  Wait(0.2);
  // Two entries came, but they are told of in one round, and that happens after the change and not
  // during it.
  EXPECT_EQ(meddler.told, 1);
  EXPECT_TRUE(FindVisible("BagBtn/NewObj"));
  Me().RemoveCollectionByIndex(500, 1, DCSourceOperate::Debug);
  Me().EquipCollection(*CollectionManager::GetCollectionInfo(2000));
  // Entry 500 had two pieces and still has one, so its mark stays. Entry 501 lost its mark by
  // being put on.
  EXPECT_TRUE(marks.IsNewCollection(500));
  EXPECT_FALSE(marks.IsNewCollection(501));
  Me().RemoveCollectionByIndex(500, 1, DCSourceOperate::Debug);
  Wait(0.1);
  // The dot goes out once neither entry has a mark: the last piece of 500 is gone, and 501 is in
  // use.
  EXPECT_FALSE(FindVisible("BagBtn/NewObj"));
}

TEST_F(CollectionRules, WhatHasExpiredGoesAndHidesNoValidCopy) {
  auto over = New<CollectionParamExpireTime>();
  over->ExpireTime = DateTime::Of(2020, 1, 1);
  Me().GetCollectionData(IndexOf(4007))->AddParam(over);
  // The player has a second copy of 4007 without this date, and it has to count although the
  // expired one is found first.
  EXPECT_TRUE(ItemState::IsOwned(Me(), *CollectionManager::GetCollectionInfo(4007)));
  auto expired = New<IntListMsg>();
  // 9999 is the index of no entry. It stands first, so the two after it show that an unknown index
  // does not stop the rest.
  expired->ValList = {9999, IndexOf(4007), IndexOf(5300)};
  server.PushTo(Me().Id, MsgType::PLAYER_CLEAR_EXPIRE_COLLECTION, expired);
  Wait(0.1);
  EXPECT_EQ(Me().GetCollectionAmount(4007), 1);
  EXPECT_EQ(Me().GetCollectionAmount(5300), 0);
}

TEST_F(CollectionRules, ALookThatRunsOutIsTakenOffAtOnce) {
  Click("ProfileBtn");
  ASSERT_TRUE(WaitFor("CollectionBox/Collection"));
  auto countBefore = TextOf("CollectionBox/Collection");
  Gets({{2000, 1}});
  EXPECT_NE(TextOf("CollectionBox/Collection"), countBefore);
  auto& look = *CollectionManager::GetCollectionInfo(2000);
  constexpr int32_t kHammer = 311;
  constexpr int32_t kHammerSkin = 6700;
  // Both records are changed directly, as no request is sent that would bring them in line.
  for (auto* player : {&Me(), &MeOnServer()}) {
    player->EquipCollection(look);
    player->SelectWeaponSkin(kHammer, kHammerSkin);
  }
  auto end = New<CollectionParamExpireTime>();
  end->ExpireTime = DateTime::Now().AddMilliseconds(500);
  // Only the server's entries get the date, so the client can learn of the end only from the
  // server. The indices are looked up in the client's record and used in the server's, which works
  // because both number their entries alike.
  for (int32_t id : {2000, kHammerSkin}) MeOnServer().GetCollectionData(IndexOf(id))->AddParam(end);
  Wait(4);
  for (auto* player : {&Me(), &MeOnServer()}) {
    EXPECT_FALSE(player->ExistCollection(2000));
    // Without a skin the hero's own id is the answer, here 100.
    EXPECT_EQ(player->GetSelectedSkin(100), 100);
    EXPECT_FALSE(player->WeaponSkins.contains(kHammer));
  }
  // The window has been open the whole time and must count the lost item by itself.
  EXPECT_EQ(TextOf("CollectionBox/Collection"), countBefore);
}

TEST_F(CollectionRules, WhatEndsForAllOnOneDateIsNeverSaidToBeForGood) {
  constexpr int32_t kNowForGood = -1;
  // Changes the shared entry of the table in place. The old date has to be put back before the
  // last gift, which is the one without an end.
  auto& look = const_cast<CollectionInfo&>(*CollectionManager::GetCollectionInfo(2000));
  auto givenAgain = [&] { return Give(MeOnServer(), {{look.Id, 1}}, DCSourceOperate::Debug)[0]; };
  DateTime never = look.ExpireTime;
  look.ExpireTime = DateTime::Now().AddDays(9);
  Gets({{look.Id, 1}});
  auto dated = givenAgain();
  look.ExpireTime = never;
  // He has the look already, so the gift can only change its params. As the date comes from the
  // table, another piece adds 0 days, and it must not be reported as -1, which means for good.
  EXPECT_TRUE(dated->OnlyParamChange);
  EXPECT_EQ(dated->ExprieDayDelta, 0);
  EXPECT_EQ(givenAgain()->ExprieDayDelta, kNowForGood);
}

TEST_F(CollectionRules, WhatIsOnDisplayIsNotGivenAway) {
  constexpr int32_t kFountain = 5601;
  Gets({{kFountain, 1}});
  int32_t index = IndexOf(kFountain);
  // Asks the list behind the gift window, anew at each call, so that it can be compared before and
  // after the item is put on display.
  auto offered = [=] { return SendGiftPanel::GetCanSendCollections(Me()).contains(index); };
  EXPECT_TRUE(offered());
  OperPlayerDecorations::Decorate(index, true);
  // The set holds ids of items, while the request above took the index of the entry.
  ASSERT_TRUE(WaitUntil([=] { return Me().DecorationsInUse.contains(kFountain); }, 5));
  EXPECT_FALSE(offered());
  int32_t refusal = 0;
  // Sends the gift without the window, as the server has to refuse it too and not rely on the
  // client's list.
  OperPlayerGive::DoOperation(101, {{index, 1}}, [&](int32_t errCode) { refusal = errCode; });
  Wait(0.2);
  EXPECT_EQ(refusal, ErrCode::COLLECTION_CANNOT_GIVE);
  ExpectSameAsOnServer();
}

TEST_F(CollectionRules, RefusalsChangeNothing) {
  // Takes the codes in the order of the requests, so the list below has to keep the order of the
  // calls.
  List<int32_t> codes;
  auto note = [&](int32_t errCode) { codes.push_back(errCode); };
  auto buy = [&](int32_t id, PlayerItemType currency, int32_t count, int32_t couponIndex) {
    OperPlayerCollectionActive::DoOperation(id, currency, count, couponIndex, {}, /*popupFail=*/false, note);
  };
  constexpr int32_t kNoCoupon = 0;
  buy(101, PlayerItemType::Money, 1, kNoCoupon);
  buy(103, PlayerItemType::Diamond, 1, IndexOf(6400));
  buy(5800, PlayerItemType::Money, 21, kNoCoupon);
  OperPlayerWearWeaponKit::DoOperation(0, 312, IndexOf(4002), note);
  OperPlayerHeroLevelUp::DoOperation(100, 901, note);
  OperPlayerDrawingMake::DoOperation(5201, note);
  // The first entry is named twice among the four, so one kit would have to serve as two.
  OperPlayerKitCompose::DoOperation({IndexOf(4000), IndexOf(4000), IndexOf(4000, 1), IndexOf(4000, 2)},
                                    [&](int32_t errCode, auto&) { note(errCode); });
  // Also waits for the replies, so it has to come before the codes are compared.
  ExpectSameAsOnServer();
  EXPECT_EQ(codes, (List<int32_t>{420, 5451, ErrCode::PLAYER_MONEY_NOT_ENOUGH, 447, 5401, 466, 5417}));
  EXPECT_EQ(Me().Money(), 20'000);
}

TEST_F(CollectionRules, AViewThatIsUsedAgainKeepsNothingOfTheItemBefore) {
  auto& slot = *FindVisible("BagBtn");
  auto& view = *CollectionItemManager::Instance()->Instantiate(5002, slot, 3);
  // 5002 moves its icon by 6 and shows a count of 3. Init with another item has to undo both: the
  // icon goes back to 0, and a single piece shows no number.
  EXPECT_EQ(view.node->Find("Icon")->LocalPosition().x, 6);
  view.Init(5800, 1);
  EXPECT_EQ(view.node->Find("Icon")->LocalPosition().x, 0);
  EXPECT_FALSE(view.node->Find("CountText")->IsActive());
  for (int32_t id : {2000, 1400}) CollectionItemManager::Instance()->InstantiateModel(id, slot);
  Wait(0.2);
  EXPECT_TRUE(World::Find("ModelStage"));
}

TEST_F(CollectionRules, PreviewsShowWhatWasAskedForLastAndKeepFewModels) {
  auto& shape = *Assets::Template("Bundles/Prefabs/UI/Collection/ModelPanel");
  auto& panel = *shape.Copy(FindVisible("BagBtn"))->Get<CollectionModelPanel>();
  // Waits until the model has been loaded and lets one step pass. What it returns turns false once
  // the model is destroyed, which the checks of first rely on.
  auto shows = [&](int32_t id) {
    panel.Show(id);
    WaitUntil([&] { return bool(panel.myCurrentObj); });
    Step();
    return panel.myCurrentObj;
  };
  auto first = shows(100);
  // Another model is asked for before this one is there, so its callback must not run any more.
  // The call after it gets the same object for 100 as before.
  panel.Show(101, [] { ADD_FAILURE(); });
  EXPECT_EQ(shows(100), first);
  for (int32_t id : {101, 102, 103, 2000, 2010, 2020, 2030}) shows(id);
  // The first model outlives the seven shown after it and is destroyed when the eighth comes.
  EXPECT_TRUE(first);
  shows(311);
  EXPECT_FALSE(first);
  EXPECT_EQ(panel.myCurrentObj->Parent()->Children().size(), 3u);

  // Builds a row with two viewers from a template written here, so the valid slots are 0 and 1.
  auto row = ReadTemplate(Json::Parse(R"({"CollectionModels": {}, "children": [{"name": "ModelViewers", "children": [
    {"use": "Bundles/Prefabs/UI/Common/ModelView"}, {"use": "Bundles/Prefabs/UI/Common/ModelView"}]}]})"),
                          "test");
  auto& models = *row->Copy(FindVisible("BagBtn"))->Get<CollectionModels>();
  auto slotOf = [&](int index) { return models.node->GetAll<ModelView>()[index]->Slot().Children(); };
  models.Show(102, 0);
  Wait(0.2);
  models.Show(102, 1);
  // The same hero in another slot does not appear twice: the first slot is emptied.
  EXPECT_TRUE(slotOf(0).empty());
  EXPECT_EQ(slotOf(1).size(), 1u);
  // Slot 2 is just past the end. The call must log this and return without running the callback.
  ExpectError("SlotIndex out of range :2");
  models.Show(102, 2, [] { ADD_FAILURE(); });
}

TEST_F(CollectionRules, AKitHasParametersOfEachKindAndMayReplaceWhatItsWeaponShows) {
  // The old loader is kept and put back right after Init, so that later loads get the real files.
  // In between, the row of 4000 is exchanged while the table is read.
  auto load = ResouceUtils::AssetLoader;
  ResouceUtils::AssetLoader = [&](std::string_view path) {
    std::string table = load(path);
    // The newline in the search makes sure that 4000 is found at the start of a row; the + 1 then
    // steps over it. The exchange stops before the next newline, which stays.
    size_t row = table.find("\n4000,") + 1;
    return Text(
        table.replace(row, table.find('\n', row) - row,
                      R"(4000,false,,311,"{""AttackScale"":500}","{""ComboSkill"":[{""Time"":0.5,""SkillID"":7}],)"
                      R"(""SyringePoison"":true,""BulletType"":""fire"",""ThrowAngle"":12.5}",314,,Attack,1,,,)"
                      R"("{""StatusRate"":{""3"":40},""ChargeSkill"":[{""Time"":1,""Skill"":9}]}")"));
  };
  WeaponKitManager::Init();
  ResouceUtils::AssetLoader = load;
  auto& kit = *WeaponKitManager::GetInfo(4000);
  using enum WeaponKitParamType;
  // The kind of value depends on the parameter. std::get throws if a value was read as another
  // kind, so these lines check the kind as well as the content.
  EXPECT_EQ(std::get<List<WeaponComboSkillInfo>>(kit.Params.at(ComboSkill)).size(), 1u);
  EXPECT_TRUE(std::get<bool>(kit.Params.at(SyringePoison)));
  EXPECT_EQ(std::get<Text>(kit.Params.at(BulletType)), "fire");
  EXPECT_EQ(std::get<float>(kit.Params.at(ThrowAngle)), 12.5f);
  EXPECT_EQ((std::get<Map<int32_t, int32_t>>(kit.SkillParams.at(SkillParamType::StatusRate)).at(3)), 40);
  EXPECT_EQ(std::get<List<StepSkill>>(kit.SkillParams.at(SkillParamType::ChargeSkill)).size(), 1u);
  // Takes the index of the entry, not the id. The new row names weapon 314, whose values are shown
  // in place of the hammer's: 441 is 420 with 5 percent added and 861 is 820 with 5 percent, while
  // the hammer's 600 would give 630.
  auto shown = WeaponKitManager::CalcWeaponFinalProps(311, {IndexOf(4000)});
  EXPECT_EQ(shown.at(ViewPropType::Damage), 441);
  EXPECT_EQ(shown.at(ViewPropType::DamageCharge), 861);
}

TEST_F(CollectionRules, RequestsWithoutAButtonAndPushesAreBooked) {
  OperPlayerSellMultiKit::DoOperation({{IndexOf(4000), 1}, {IndexOf(4004), 1}});
  OperPlayerDecorations::Decorate(IndexOf(5600), true);
  // The display has to be confirmed before it is cleared, or the check for an empty set would pass
  // without anything having been put up.
  ASSERT_TRUE(WaitUntil([] { return !Me().DecorationsInUse.empty(); }, 5));
  OperPlayerDecorations::Clear();
  // Has to come before the pushes below. Those are sent to the client alone and leave the server's
  // record as it is, so the two differ afterwards.
  ExpectSameAsOnServer();
  EXPECT_TRUE(Me().DecorationsInUse.empty());
  EXPECT_EQ(Me().GetCollectionAmount(4000), 3);
  EXPECT_GT(Me().Money(), 20'150);

  auto cost = New<PlayerCostCollectionMsg>();
  // The key is the id of an item and not the index of an entry, and the value is the number of
  // pieces to take.
  cost->CollectionDict[5800] = 3;
  auto gains = New<IntDictMsg>();
  gains->Dict[311] = 25;
  server.PushTo(Me().Id, MsgType::PLAYER_COST_COLLECTION, cost);
  server.PushTo(Me().Id, MsgType::PLAYER_WEAPON_EXP_UPDATE, gains);
  server.PushTo(Me().Id, MsgType::PLAYER_USE_EXPERIENCE_CARD, WithValue<IntMsg>(6300));
  Wait(0.1);
  EXPECT_EQ(Me().GetCollectionAmount(5800), 1);
  EXPECT_EQ(Me().GetWeaponExp(311), 25);
  EXPECT_EQ(Me().GetCollectionAmount(6300), 1);
}

}  // namespace

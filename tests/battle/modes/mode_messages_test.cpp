// What the pushes of the modes and stores do to the client's records, also when they are amiss.

#include "battle/modes/mode_messages.h"

#include "battle/modes/mode_requests.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/stores.h"
#include "battle/terrain/game_grid_terrain.h"
#include "battle_ui/mini_map/mini_map.h"
#include "device/setting_manager.h"
#include "engine/camera.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/action_path.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "net/local_event_manager.h"
#include "net/my_tav_network.h"
#include "progression/award_manager.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/match_shop.h"
#include "server/game/weapon_body.h"
#include "server/rewards.h"

namespace {

constexpr int32_t kAmmoBox = 561;

using sim::Filled;

// Drives the client's records in two ways: by acting on the server's match, whose pushes then
// travel over the link, or by handing a record straight to the client with Receive. The second way
// serves for messages that the server wouldn't send, such as empty or broken ones.
struct ModeMessages : GameServerTest {
  // Enters a duel of the given class and returns the client's game as the type that the test
  // expects.
  template <class Mode>
  Mode& Entered(int32_t gameClassId) {
    // EXPECT and not ASSERT, because a fatal assertion can't be used in a function that returns a
    // value.
    EXPECT_TRUE(EnterLobby() && EnterMatch(DuelIn(gameClassId)));
    // Robots would walk, shoot and win on their own, so the fighters are left to the test.
    for (auto& seat : Mine().seats) seat.fighter->SetRobotControl(false);
    return MeManager::MainGame().To<Mode>();
  }
  // Calls the client's listener for this code directly. The server knows nothing of it, so the two
  // sides may differ afterwards.
  static void Receive(int32_t code, const Ref<GSerializable>& record) {
    (*MyTavNetwork::Instance()->GameNetwork->GetMsgListener(code))({.msgTagType = code, .data = record});
  }
  // Moves the player's fighter on the server, to the nearest spot where he can stand, and waits
  // until the client has followed.
  void Put(Vector3 place) {
    MyFighter().Place(Mine().ground.Nearest(place));
    MyFighter().AnnouncePose();
    Wait(0.3);
  }
  // Sends a request that needs no data and ignores the answer; the tests look at its effects
  // instead.
  void Ask(int32_t type) {
    GameNetUtils::GameRPC(type, New<GameRequestData>(), [](int32_t) {});
  }
};

TEST_F(ModeMessages, ABombIsPlantedAndGoesOffAndThenTheRolesChange) {
  auto& game = Entered<GameTeamC4>(kBombMatch);
  // One string for all events, so that the comparison covers their order as well as their number.
  std::string heard;
  game.OnPlaceC4.Add(this, [&](AccessoryC4*, int32_t, int32_t) { heard += "placed "; });
  game.OnExplodeC4.Add(this, [&](int32_t) { heard += "exploded "; });
  game.OnExchangeRole.Add(this, [&] { heard += "exchanged"; });
  for (int round = 1; round <= 2; ++round) {
    // A new round must have begun and the fighter must be free to act, otherwise planting would be
    // refused.
    ASSERT_TRUE(WaitUntil([&] { return game.IsStarted && MyFighter().Can(MyActionType::Skill); }));
    EXPECT_TRUE(game.GetBomb(Shown(MyFighter())));
    Put({12, 0, 10});
    Ask(ReqType::GAME_BTN_ACTION_DOWN);
    // Nobody defuses the bomb, as the rival stands idle, so the round ends with the explosion.
    ASSERT_TRUE(WaitUntil([&] { return !game.IsStarted; }));
    EXPECT_EQ(game.PlaceC4CountDict.at(Me().Id), round);
  }
  // The third round begins with the sides changed. The events must have come once per round, and
  // the exchange once, after the second.
  ASSERT_TRUE(WaitUntil([&] { return game.IsStarted; }));
  EXPECT_EQ(heard, "placed exploded placed exploded exchanged");
  // Faction 0 planted the bombs in both rounds and now defends.
  EXPECT_EQ(game.GetRoleType(0), RoleType::CT);
  // The stores change places with the roles, and the client must have moved them as the server
  // did.
  for (auto* shop : Mine().All<sim::Shop>()) EXPECT_EQ(game.GetEntity(shop->Id())->_Pos, shop->Pos());

  // A message with nothing filled in: the disposal is credited to nobody and passes without an
  // error.
  Receive(MsgType::GAME_DISPOSE_C4, New<C4Msg>());
  EXPECT_TRUE(game.DisposeC4CountDict.empty());
  EXPECT_TRUE(logged.Errors().empty());
  ExpectError("AccessoryC4");
  // The explosion does need its bomb, so the same empty message is logged, once, and does no more.
  Receive(MsgType::GAME_EXPLODE_C4, New<C4Msg>());
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(ModeMessages, AStoreSellsToWhoStandsInItWhileItIsOpen) {
  Entered<Game>(kTeamMatch);
  auto& shop = *Mine().All<sim::Shop>()[0];
  // Tells whether the purchase went through: the callback runs on success, and 0.3 seconds are
  // enough for the answer.
  auto buys = [&] {
    bool bought = false;
    OperBuyItem::DoOperation(shop.Id(), kHammer, [&] { bought = true; });
    Wait(0.3);
    return bought;
  };

  MyFighter().SetMoney(20);
  // He has the money but stands elsewhere, so the refusal comes from his place.
  EXPECT_FALSE(buys());
  Put(shop.Pos());
  EXPECT_TRUE(MeManager::MainStore());
  shop.SetOpen(false);
  // Now the place is right and the store is closed, which must also stop the sale.
  EXPECT_FALSE(buys());
  EXPECT_FALSE(MeManager::MainStore()->myStoreEntity()->Enable);

  shop.SetOpen(true);
  EXPECT_TRUE(buys());
  auto& hero = Shown(MyFighter());
  EXPECT_EQ(hero.Money(), 20 - shop.self.GetPrice(kHammer));
  // Weapon holds the id of an entity, so the class is looked up through the game.
  EXPECT_EQ(MainGame().GetEntity(hero.Weapon)->_ClassID, kHammer);
  Put({-12, 0, 5});
  EXPECT_FALSE(MeManager::MainStore());

  ExpectError("MsgBuy, store not exist, id: 999");
  // Store 999 doesn't exist, which has to be logged. Money holds all that he has left, and he must
  // end with 0 in spite of the error.
  Receive(MsgType::GAME_BUY, Filled<BuyMsg>([&](auto& msg) {
            msg.CharacterId = hero.Id;
            msg.EntityId = 999;
            msg.Money = hero.Money();
          }));
  EXPECT_EQ(hero.Money(), 0);
}

TEST_F(ModeMessages, AGoalIsToldAndABrokenClockChangesNothing) {
  auto& game = Entered<GameTeamBall>(kLawnBall);
  int32_t scorer = 0;
  game.OnGoal.Add(this, [&](int32_t characterId, int32_t, int32_t) { scorer = characterId; });
  Wait(3);
  // The ball lies in the middle and is picked up by walking there. It counts as his weapon, which
  // the assertion below relies on.
  Put({});
  Put({0, 0, 15});
  ASSERT_TRUE(MyFighter().weapon);
  // An unrotated throw from here flies into the goal; 0 means that it was accepted.
  ASSERT_EQ(MyFighter().ThrowOrPickUp({Quaternion::Identity(), true}), 0);
  ASSERT_TRUE(WaitUntil([&] { return scorer == MyFighter().Id(); }, 3));

  // The first text is the new start time, the second the total time.
  auto overtime = [](List<Text> texts) {
    Receive(MsgType::GAME_BALL_OVERTIME, Filled<GameStringArrayMsg>([&](auto& msg) { msg.List = texts; }));
  };
  ExpectError("no numbers");
  overtime({"1500", "12.5"});
  // 2000 can be read but "soon" can't. Both texts must be read before either is stored, or the
  // clock would be left with the new start and the old length.
  overtime({"2000", "soon"});
  EXPECT_EQ(std::pair(game.RelativeMatchStartTime, game.TotalTime), std::pair(1500, 12.5f));
}

TEST_F(ModeMessages, AFailingListenerDoesntLoseTheRestOfAList) {
  auto& mines = *Entered<GameTeamMine>(kGemMatch).MineRecorder;
  // Throws for the player of faction 0, whose count is 1, but not for the one of faction 1, whose
  // count is 2.
  mines.OnDataUpdate.Add(this, [](GamePlayerMineData& data) {
    if (data.MineCount == 1) throw AccessError("a listener fails");
  });
  ExpectError("a listener fails");
  auto update = New<GamePlayerMineDataUpdateMsg>();
  for (auto& seat : Mine().seats) {
    update->MineDataList.push_back(Filled<GamePlayerMineData>([&](auto& data) {
      data.PlayerId = seat.Id();
      data.Faction = seat.Faction();
      data.MineCount = 1 + seat.Faction();
    }));
  }
  Receive(MsgType::GAME_MINE_DATA_UPDATE, update);
  // With one player on each side the sums are 1 and 2. The 2 proves that the entry after the
  // failing one was still taken in.
  EXPECT_EQ(std::pair(mines.GetFactionMine(0), mines.GetFactionMine(1)), std::pair(1, 2));
  Receive(MsgType::GAME_STAR_DATA_REMOVE, New<CharacterStarDataRemoveMsg>());  // a push of another mode
}

TEST_F(ModeMessages, TheRoyalesMapMarksTheHammersThatNobodyHas) {
  auto& game = Entered<GameChiji>(kRoyale);
  // He has to jump from the plane and land first, as the hammer is placed by his position.
  Ask(ReqType::GAME_PLANE_DROP);
  Wait(3);
  // At 0.7 of his position the hammer lies between him and the middle of the map, out of his
  // reach.
  auto& hammer = dynamic_cast<sim::WeaponBody&>(Mine().Spawn(kHammer, MyFighter().Pos() * 0.7f));
  Wait(0.2);
  SavePicture("marks");
  EXPECT_TRUE(game.GetMiniMapEnt(hammer.Id()));
  hammer.GiveTo(MyFighter(), true);
  Wait(0.2);
  // A hammer in somebody's hands is no longer marked.
  EXPECT_FALSE(game.GetMiniMapEnt(hammer.Id()));
  MyFighter().ThrowOrPickUp({RotationTo(MyFighter().Pos(), {}), true});
  Wait(2);
  // After the throw the mark must be back near the new place. It may lag a little behind the
  // hammer, hence the tolerance.
  EXPECT_LT(sim::Distance(game.GetMiniMapEnt(hammer.Id())->Pos, hammer.Pos()), 2.1f);

  auto before = MeManager::MainGame();
  Mine().peace = true;  // so that the robot who plays for him meanwhile doesn't win
  server.DropGameConnections();
  // Coming back builds a new game object, so the wait is for one that differs from the old and has
  // taken over the server's state.
  ASSERT_TRUE(
      WaitUntil([&] { return MeManager::MainGame() && MeManager::MainGame() != before && MainGame().Applyed; }));
  Wait(0.2);
  auto isMarked = [](auto* arm) { return arm->ClassId() == kHammer && !arm->owner; };
  // The marks are rebuilt from the server's state. Equal numbers mean that none is lost and that
  // no hammer with an owner is marked.
  EXPECT_EQ(MainGame().MiniMapEntDict().Count(), std::ranges::count_if(Mine().All<sim::WeaponBody>(), isMarked));
}

TEST_F(ModeMessages, TheLawnsMapIsTurnedLikeItsCameraFromTheStartOn) {
  // Compares the camera's direction with the upward direction of the map. Subtracting the map
  // position of the world's origin leaves a pure direction, and up to 5% sideways is allowed:
  // (0.04, 1) passes, (0.06, 1) doesn't.
  auto isAligned = [] {
    Vector3 ahead = Camera::Main()->node->Forward();
    // The camera looks down at the lawn, and the map knows no height, so the direction is laid
    // flat.
    ahead.y = 0;
    auto& map = *MiniMapUI::Instance()->myMiniMap;
    Vector3 onMap = map.TransformWorldPosToMiniMapWorldPos(ahead) - map.TransformWorldPosToMiniMapWorldPos({});
    return onMap.y > 0 && std::abs(onMap.x) < 0.05f * onMap.y;
  };
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(DuelIn(kLawnBall)) && WaitUntil([] { return MainGame().Started; }));
  EXPECT_TRUE(WaitUntil(isAligned, 0.8)) << "before the first kick-off";
  // Changing the camera's mode during the match must turn the map along with it.
  for (int32_t mode : {CameraMode::OBLIQUE, CameraMode::HORIZON}) {
    SettingManager::SetCameraMode(mode);
    EXPECT_TRUE(WaitUntil(isAligned, 3)) << mode;
  }
}

TEST_F(ModeMessages, APadOfACatalogueChangesItsGoodsInTime) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kTraining)));
  auto shops = Mine().All<sim::Shop>();
  constexpr int32_t kCataloguePad = 1620;
  // The list holds pointers, so one star is for the iterator and one for the pointer.
  auto& pad = **std::ranges::find(shops, kCataloguePad, &sim::Shop::ClassId);
  // Beside the pad, not on it: whoever steps on it takes the goods.
  Put(pad.Pos() + Vector3{-2, 0, 1});
  Set<int32_t> offered;
  // Ends as soon as two different goods have been seen. A turn may offer the same again, which the
  // set swallows, so up to six looks are allowed, about 101 seconds in total.
  for (int turn = 0; turn < 6 && offered.size() < 2; ++turn) {
    Wait(turn == 0 ? 1 : 20);
    int32_t goods = pad.entity.To<AutoStoreInTypeEntity>().GoodsClassId;
    // The client must show the goods that the server has on the pad at this moment.
    EXPECT_EQ(MainGame().GetEntity(pad.Id()).To<AutoStoreInTypeEntity>().GoodsClassId, goods);
    offered.Add(goods);
  }
  EXPECT_EQ(offered.size(), 2u);
  SavePicture("catalogue_pad");
  Put(pad.Pos());
  // A reference to the live entity, so that the wait sees the goods change to 0, which stands for
  // an empty pad.
  auto& onServer = pad.entity.To<AutoStoreInTypeEntity>();
  EXPECT_TRUE(WaitUntil([&] { return onServer.GoodsClassId == 0; }, 1)) << "he has taken them";
}

TEST_F(ModeMessages, PushesForWhichTheLocalServerHasNoOccasionHaveTheirEffects) {
  auto& game = Entered<GameTeamMine>(kGemMatch);
  auto& grid = *game.GridTerrain;
  auto& rival = *Mine().seats[1].fighter;
  int32_t ammoBox = Mine().Spawn(kAmmoBox, MyFighter().Pos() + Vector3{3, 0, 0}).Id();
  int32_t score = Me().Score();
  // These three cells must carry terrain at the start, or the checks before the pushes would fail.
  int32_t puddle = grid.Vector2Grid({11, 0, 0});
  int32_t slick = grid.Vector2Grid({5, 0, 2});
  int32_t meadow = grid.Vector2Grid({3, 0, 6});
  // Gives the map a mark with id 2 for the list of moves below. Id 1 is left without one on
  // purpose.
  game.AddMiniMapEnt(2, kHammer, {});
  Wait(0.2);

  // The agent may not exist before the first push, so it is checked before its object.
  auto pickable = [] { return Hero()->myPickAgent && Hero()->myPickAgent->myPickableObj; };
  // The cases run in this order and build on each other: the box is added before it is removed,
  // and the puddle is cleared alone and then once more in the list, which must not disturb the
  // cells around it in that list.
  const struct {
    int32_t code;
    Ref<GSerializable> msg;
    std::function<bool()> effect;
  } cases[] = {
      {MsgType::GAME_BAG_PICKABLE_ADD, WithValue<GameIntMsg>(ammoBox), pickable},
      {MsgType::GAME_BAG_PICKABLE_REMOVE, WithValue<GameIntMsg>(ammoBox), [&] { return !pickable(); }},
      {MsgType::GAME_GRID_TERRAIN_CLEAR_GRID,
       Filled<GameGridTerrainClearGridMsg>([&](auto& data) { data.Grid = puddle; }),
       [&] { return !grid.GetTerrain(puddle); }},
      {MsgType::GAME_GRID_TERRAIN_CLEAR_LIST,
       Filled<GameGridTerrainClearListMsg>([&](auto& data) { data.ClearList = {slick, puddle, meadow}; }),
       [&] { return !grid.GetTerrain(slick) && !grid.GetTerrain(meadow); }},
      {MsgType::GAME_MINIMAP_LIST_MOVE, Filled<MiniMapListMoveMsg>([](auto& data) {
         // The two lists belong together by position, so mark 2 goes to (2, 0, 2). The unknown
         // mark 1 must not be created by a move.
         data.Id = {1, 2};
         data.Pos = {{1, 0, 1}, {2, 0, 2}};
       }),
       [&] { return game.GetMiniMapEnt(2)->Pos == Vector3{2, 0, 2} && !game.GetMiniMapEnt(1); }},
      {MsgType::GAME_MINE_DATA_REMOVE,
       Filled<GamePlayerMineDataRemoveMsg>([&](auto& data) { data.PlayerId = rival.PlayerId(); }),
       [&] { return !game.MineRecorder->GetGameData(Shown(rival)); }},
      {MsgType::GAME_DATA_REMOVE, Filled<GameDataRemoveMsg>([&](auto& data) { data.PlayerId = rival.PlayerId(); }),
       [&] { return !game.PlayerDataHandler->GetGameData(rival.PlayerId()); }},
      {MsgType::PLAYER_GAME_END, Filled<PlayerGameEndMsg>([&](auto& data) {
         // Give takes the point from the server's record while this table is being built. The
         // client's score falls only when the push arrives, which is what the effect checks.
         data.PunishList =
             Give(MeOnServer(), {{static_cast<int32_t>(PlayerItemType::Score), -1}}, DCSourceOperate::GameEnd);
       }),
       [&] { return Me().Score() == score - 1 && !AwardManager::Instance()->PunishDict.empty(); }},
  };

  for (auto& [code, msg, effect] : cases) {
    SCOPED_TRACE(MsgType::ToString(code));
    // The effect must be absent before the push, otherwise finding it afterwards would prove
    // nothing.
    EXPECT_FALSE(effect());
    // The end of a game is news for the account and goes over the server; the others are sent by
    // the match.
    if (code == MsgType::PLAYER_GAME_END)
      server.Announce(code, msg);
    else
      Mine().Announce(code, msg);
    Wait(0.2);
    EXPECT_TRUE(effect());
  }
}

TEST_F(ModeMessages, ARobotGloatsOverItsSecondKillOnceNoFoeIsNear) {
  Entered<Game>(kTeamMatch);
  auto& rival = *Mine().seats[1].fighter;
  Node* speaker = nullptr;
  LocalEventManager::Instance()->OnSpeek.Add(this, [&](Node* who, const Text&, float) { speaker = who; });
  Vector3 home = rival.Pos();
  rival.Place(MyFighter().Pos() + Vector3{2, 0, 0});
  // CountKill takes the victim first and then those who get the credit. The rival is the one who
  // kills here, and the player is the foe who stands two metres away.
  for (int kills = 0; kills < 2; ++kills) Mine().CountKill(MyFighter(), {{&rival, 0, 0}});
  Wait(0.5);
  // Two kills would be enough, but with a foe this near the robot keeps silent.
  EXPECT_FALSE(speaker);
  rival.Place(home);
  // Back at his own end he has no foe around, so the next kill makes him speak.
  Mine().CountKill(MyFighter(), {{&rival, 0, 0}});
  Wait(0.5);
  EXPECT_EQ(speaker, GameObjectManager::Find(rival.Id())->node);
}

TEST_F(ModeMessages, TheStarsOfOneWhoIsTakenOutAreForgotten) {
  auto& stars = *Entered<GameTeamStar>(kStarMatch).StarRecorder;
  auto& rival = *Mine().seats[1].fighter;
  // Without this check the last line would also pass if the stars had not been recorded at all.
  ASSERT_TRUE(stars.GetGameData(Shown(rival)));
  // The field is called PlayerId, but here it takes the fighter's own id, unlike the removals of
  // mine and game data above.
  Receive(MsgType::GAME_STAR_DATA_REMOVE,
          Filled<CharacterStarDataRemoveMsg>([&](auto& data) { data.PlayerId = rival.Id(); }));
  Wait(0.2);
  EXPECT_FALSE(stars.GetGameData(Shown(rival)));
}

TEST_F(ModeMessages, ASideIsOutOnceAndTheCircleStaysAtItsLastStep) {
  auto& game = Entered<GameChiji>(kRoyale);
  // The same side is reported twice and must be listed once.
  for (int i = 0; i < 2; ++i) Receive(MsgType::GAME_CHIJI_FACTION_END, WithValue<GameIntMsg>(3));
  EXPECT_EQ(game.EndFactions, List{3});
  // Step 99 lies beyond the last one. The centre of the message is taken over, while the radius
  // stays at that of the last step, 0.
  Receive(MsgType::GAME_CHIJI_STEP, Filled<ChijiStepMsg>([](auto& msg) {
            msg.Step = 99;
            msg.Center = {1, 0, 2};
          }));
  Wait(0.2);
  EXPECT_EQ(game.GetSafeCircle(1000).center, (Vector3{1, 0, 2}));
  EXPECT_EQ(game.GetSafeCircle(1000).radius, 0);
}

TEST_F(ModeMessages, WhatIsMissingOrUnevenDoesNoHarm) {
  ASSERT_TRUE(EnterLobby());
  // These games are created without a match, so that their records can be spoiled at will.
  auto stars = GameManager::CreateGame(kStarMatch).As<GameTeamStar>();
  stars->StarRecorder = nullptr;
  // Must put a recorder in the place of the missing one, so that questions about unknown players
  // get an empty answer.
  stars->OnAfterDeserialize();
  EXPECT_FALSE(stars->StarRecorder->GetGameData(1));

  auto bombs = GameManager::CreateGame(kBombMatch).As<GameTeamC4>();
  bombs->PlaceC4CountDict = {};
  // Neither the missing bomb nor the missing entry for player 5 may stop the count, which starts
  // at 1.
  bombs->FirePlaceC4(nullptr, 0, 5);
  EXPECT_EQ(bombs->PlaceC4CountDict.at(5), 1);
  EXPECT_EQ(bombs->InfoTeamC4()->GetReliveTime(RoleType::None), 0);
  constexpr int32_t kAttackersStore = 1601;
  constexpr int32_t kDefendersStore = 1602;
  int32_t id = 0;
  // Ids and places agree: stores 1 and 2 belong to the attackers and stand at x = 1 and 2, store 3
  // belongs to the defenders and stands at x = 3.
  for (int32_t classId : {kAttackersStore, kAttackersStore, kDefendersStore}) {
    ++id;
    auto store = GameEntityManager::CreateGameEntity(classId);
    store->Id = id;
    store->_Pos.x = static_cast<float>(id);
    bombs->AddEntity(store);
  }
  bombs->ExchangeRole();
  // Stores change places in pairs. Store 1 moves to x = 3, the place of the defenders' store;
  // store 2 finds no partner and stays at 2.
  EXPECT_EQ(std::pair(bombs->GetEntity(1)->_Pos.x, bombs->GetEntity(2)->_Pos.x), std::pair(3.f, 2.f));
}

TEST_F(ModeMessages, MonsterKillsAreCountedAndOnlyChallengesAreFiled) {
  ASSERT_TRUE(EnterLobby());
  auto game = GameManager::CreateGame(kCastleMatch).As<GameMonsterDefence>();
  // Returns a filler with a generic parameter, so that it fits the messages for adding and for
  // updating alike.
  auto kills = [](int32_t count) {
    return [count](auto& msg) { msg.Data = Filled<MonsterKillData>([&](auto& data) { data.KillCount = count; }); };
  };
  MsgMonsterKillDataAdd(*game, *Filled<MonsterKillDataAddMsg>(kills(1)));
  // No player is named, so both messages are for the same key. Adding it twice is an error; a
  // change has to come as an update.
  EXPECT_ANY_THROW(MsgMonsterKillDataAdd(*game, *Filled<MonsterKillDataAddMsg>(kills(2))));
  MsgMonsterKillDataUpdate(*game, *Filled<MonsterKillDataUpdateMsg>(kills(3)));
  EXPECT_EQ(game->MonsterKillRecorder->GetGameData(0)->KillCount, 3);
  // The empty message names the same key, 0, and so removes the one entry there is.
  MsgMonsterKillDataRemove(*game, {});
  EXPECT_TRUE(game->MonsterKillRecorder->DataDict.empty());

  auto added = New<PlayerBossChallengeDataAddMsg>();
  for (int32_t boss : {1, 2}) {
    added->DataList.push_back(Filled<BossChallengeData>([&](auto& data) {
      data.BossId = boss;
      // Boss 1 gets a type that isn't Challenge and must be reported. It comes first, so that
      // finding boss 2 afterwards shows that the rest of the list was still filed.
      data.BossGameType = boss == 2 ? BossGameType::Challenge : static_cast<BossGameType>(9);
    }));
  }
  ExpectError("not of a challenge, boss: 1");
  server.PushTo(Me().Id, MsgType::PLAYER_BOSS_CHALLENGE_DATA_ADD, added);
  Wait(0.2);
  EXPECT_TRUE(Me().GetBossChallengeData(2, BossGameType::Challenge));
}

}  // namespace

// Actions as the local server sends them, and the requests that start and end them.

#include "battle/actions/action_kit.h"
#include "battle/actions/action_requests.h"
#include "battle/actions/ride_manager.h"
#include "battle/control/drag_skill_button.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/triggers/base_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/skill_panel.h"
#include "core/enum_names.h"
#include "engine/animator.h"
#include "engine/renderer.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/game_entity_manager.h"
#include "model/item_requests.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/game/fighter.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"
#include "server/rewards.h"
#include "support/client_match.h"

namespace {

// ---- weapons and things that only these tests need
constexpr int32_t kSupplyBox = 327;
constexpr int32_t kClayPot = 340;
constexpr int32_t kSyringe = 343;
constexpr int32_t kNurseBee = 347;
constexpr int32_t kFirecracker = 348;
constexpr int32_t kBomb = 1009;
constexpr int32_t kPliers = 1010;
constexpr int32_t kGem = 1020;
constexpr int32_t kRollerSkates = 9002;
constexpr int32_t kHelmet = 9010;
constexpr int32_t kKingCrab = 900;
constexpr int32_t kCar = 906;

using enum MyActionType;

// Tests act on the server's own fighters and then look at the client's objects; both run in this
// process. So a test can set up a scene at the server without a request and see whether the news
// of it arrives.
struct Served : ClientMatchTest {
  // Looks the match up afresh at each call and dereferences the result, so the player has to be in
  // a match already. The same holds for Own(), which also needs a fighter in his seat.
  sim::Match& Server() { return *server.Get<GameService>().MatchOf(Me().Id); }
  sim::Fighter& Own() { return *Server().SeatOf(Me().Id)->fighter; }
  static bool Does(int32_t id, MyActionType type) { return ActionAgentOf(FindObject(id))->IsCurrentActionType(type); }

  // The robots stand still, and one of the enemies beside him.
  sim::Fighter& FoeBeside() {
    // This takes the robot control from all fighters, his own included. The foe loses his
    // invincibility so that blows and catches can take hold, and his pose is announced after the
    // move, so that what goes out is the new place, 1 m to the side in x.
    for (auto* fighter : Server().fighters) fighter->SetRobotControl(false);
    auto& foe = **std::ranges::find_if(Server().fighters, [&](auto* other) { return Own().IsFoeOf(*other); });
    foe.EndAction(Invincible);
    foe.Place(Own().Pos() + Vector3{1, 0, 0});
    foe.AnnouncePose();
    return foe;
  }

  sim::Fighter& FreeMount() {
    // A mount is a fighter like the others; what marks it is that it can be ridden, and it is free
    // while it isn't doing BeenRide. One has to exist, as the result of the search is dereferenced
    // at once.
    auto isFree = [](auto* fighter) { return fighter->info.RideInfo.CanRide && !fighter->Doing(BeenRide); };
    return **std::ranges::find_if(Server().fighters, isFree);
  }

  // Anger, energy and most places never travel: the client has to find them by itself, within half a second.
  void Watch(double seconds, sim::Match* known = nullptr) {
    // A caller that holds the match already can pass it, and then it isn't looked up by the
    // player.
    auto& match = known ? *known : Server();
    // Ends early once the match is over at the server or the client has its end, so less time than
    // asked for may pass.
    for (; seconds > 0 && match.phase != sim::Match::Phase::Over && !MainGame().End; seconds -= kFrameMs / 1000.0) {
      Step();
      // A body that the client has no object for is passed over here, so whether something appears
      // at all has to be checked by the test itself.
      for (auto* body : match.All<sim::Body>())
        if (auto* object = FindObject<ActionObject>(body->Id())) Compare(*body, *object);
    }
  }
  // Compares one body with its object on the client for one frame. The place counts only while the
  // object is visible and hangs on no other node, since something carried or ridden moves with its
  // parent.
  void Compare(sim::Body& body, ActionObject& object) {
    Vector3 place = object.node->Position();
    auto check = [&](std::string_view what, int32_t cookie, bool same) {
      // The count belongs to one body, one property and one action, and a single frame of
      // agreement sets it back to 0. The key keeps a view of the name and not a copy, so the text
      // has to outlive the map, as a literal does.
      int& frames = framesOff[{body.Id(), what, cookie}];
      frames = same ? 0 : frames + 1;
      // Testing for exactly 15 reports a lasting difference once: 14 frames off and then a good
      // one give no failure, and 40 in a row give one, at the fifteenth.
      EXPECT_NE(frames, 15) << fmt::format("{} of a {} at ({}, {}), seen at ({}, {}), after {} s", what, body.ClassId(),
                                           body.Pos().x, body.Pos().z, place.x, place.z, body.match.SecondsSince(0));
    };
    auto& agent = *object.myActionAgent;
    // Actions are matched by cookie in both directions: what plays on the client must exist at the
    // server, and below, what the server has on record must be playing on the client. GameEnd is
    // exempt from the first.
    for (auto& action : agent.Actions()) {
      seen.Add(action->myType());
      check(NameOf(action->myType()), action->myCookie(),
            action->myType() == GameEnd || body.FindAction(action->myCookie()));
    }
    for (auto& record : dynamic_cast<IActionHandleEntity&>(*body.entity).ActionHandler->Actions)
      check(NameOf(record->ActionType), record->Cookie, agent.HasCookiePlaying(record->Cookie));
    // Where a robot ends the way of his hero, the server halts him at once, but his own client lets skates and scooters
    // roll to a stop. At 8 m/s a scooter needs 0.8 m for that.
    check("place", 0, !object.Visible() || object.node->Parent() || sim::Distance(place, body.Pos()) < 1);
    // Health, anger and energy exist for fighters alone; weapons and pickups are done after the
    // place. Refresh comes first, so that the values read from self are up to date.
    if (auto* fighter = dynamic_cast<sim::Fighter*>(&body)) {
      auto& entity = object.myEntity.To<CharacterEntity>();
      fighter->Refresh();
      check("health", 0, entity.Hp() == fighter->self.Hp());
      // A rage wears off with each frame, and the anger of a blow goes by the striker's strength. So they may differ by
      // some points of the 10,000.
      check("anger", 0, std::abs(entity.Anger - fighter->self.Anger) <= 5);
      check("energy", 0, std::abs(entity.GetEnegy() - fighter->self.PreEnegy) < 500);
    }
  }
  // Filled by Compare, so it holds what the client showed during a Watch; Wait and Step add
  // nothing. It grows through the whole test unless somebody clears it, as Training::Stands does.
  Set<MyActionType> seen;
  std::map<std::tuple<int32_t, std::string_view, int32_t>, int> framesOff;
};

// The rival catches a mate directly at the server, then the hero catches the rival by a request
// from the client. That makes a chain of which the first link has to break.
TEST_F(Served, HeCatchesAndDropsSomebodyFallsAndLands) {
  ASSERT_TRUE(EnterMatch());
  Wait(1);
  auto& rival = FoeBeside();
  int32_t foe = rival.Id();
  int32_t own = Own().Id();
  // Somebody with a seat who is neither himself nor a foe. He loses his invincibility like the
  // rival did in FoeBeside.
  auto& mate = **std::ranges::find_if(
      Server().fighters, [&](auto* other) { return other != &Own() && other->seat && !Own().IsFoeOf(*other); });
  mate.EndAction(Invincible);
  ASSERT_EQ(rival.Catch(mate), 0);
  Wait(0.2);
  ASSERT_TRUE(Does(mate.Id(), Catched));
  OperCatchCharacter::DoOperation(*FindObject<MyCharacter>(foe));
  Wait(0.3);
  EXPECT_FALSE(Does(mate.Id(), Catched)) << "whoever is caught lets go of another";
  Own().Refresh();
  EXPECT_NEAR(Hero()->myCharacterEntity()->GetEnegy(), Own().self.PreEnegy, 200);
  EXPECT_EQ(Hero()->myActionAgent->GetCurrentCountByActionType(CatchCharacter), 1);
  // Whoever is caught is held up, above 1 m, and has to be back near the ground, below 0.3 m,
  // after the drop.
  EXPECT_GT(FindObject(foe)->node->Position().y, 1);
  SavePicture("caught");
  OperDropCharacter::DoOperation();
  Wait(0.3);
  EXPECT_FALSE(Does(own, CatchCharacter) || Does(foe, Catched));
  EXPECT_LT(FindObject(foe)->node->Position().y, 0.3f);

  // The client sinks below -2 within the second. Once the fall ends, he has to be back where the
  // server has him, to within 0.1 m.
  OperFall::DoOperation(nullptr);
  Wait(1);
  EXPECT_LT(Hero()->node->Position().y, -2);
  OperEndFall::DoOperation();
  Wait(0.3);
  EXPECT_FALSE(Does(own, Fall));
  EXPECT_LT(Vector3::Distance(Hero()->node->Position(), Own().Pos()), 0.1f);

  OperCatchWeapon::DoOperation();
  EXPECT_TRUE(WaitUntil([&] { return Does(own, CatchWeapon); }, 1));
}

// All skills and weapons are used by the same fighter, straight at the server, whichever hero a
// skill belongs to. The failures come mostly from Compare, which runs in each Watch.
TEST_F(Served, TheSampleHeroesAndWeaponsUseEveryFamily) {
  ASSERT_TRUE(EnterMatch());
  Wait(1);

  // Puts both fighters in the same state before each act: nothing going on, 2 m apart along x, and
  // health enough to outlast it. After the act 3 s are watched, with the picture at 0.6 s.
  auto afresh = [&](std::string name, const std::function<void(const sim::Aim&)>& act) {
    auto& foe = FoeBeside();
    for (auto [fighter, x] : {std::pair{&Own(), -10.f}, {&foe, -8.f}}) {
      fighter->EndAll();
      fighter->Place({x, 0, 5});
      fighter->AnnouncePose();
      fighter->Gain([](auto& buff) {
        buff.Hp = 9999;
        buff.HpToExp = buff.UseGlobalEffect = false;
      });
    }
    Watch(0.2);
    // A turn of 90 degrees about y looks along +x, which is where the foe stands: at -8, seen from
    // -10.
    act({Quaternion::Euler(0, 90, 0), true, foe.Pos()});
    Watch(0.6);
    SavePicture(name);
    Watch(2.4);
    // Without this the next act would start with the gear of this one still on him.
    Own().DropAll();
  };

  for (int32_t hero : {kBran, kMika, kOtto, kSuri})
    for (int32_t skill : GameEntityManager::GetInfo<CharacterInfo>(hero)->AllSkillList)
      afresh(fmt::format("skill_{}", skill), [&](auto& aim) { Own().StartCast(sim::SkillOf(skill), aim); });
  for (int32_t weapon : {kHammer, kBubbleGun, kPotLid, kRocketGlove}) {
    // Watches for a second between press and release, so that weapons that go on while the button
    // is held show this too. Those frames are compared like the others.
    afresh(fmt::format("strike_{}", weapon), [&](auto& aim) {
      Own().ReceiveGear(weapon);
      Own().PressAttack(aim);
      Watch(1);
      Own().ReleaseAttack(aim, false);
    });
    afresh(fmt::format("throw_{}", weapon), [&](auto& aim) {
      Own().ReceiveGear(weapon);
      Own().ThrowOrPickUp(aim);
    });
  }
  afresh("catch", [&](auto&) { Own().Catch(*Own().NearestFoe(3)); });
  // Checked once at the end, as seen has gathered the actions of all acts. It doesn't tell which
  // act brought which action.
  for (auto type : {Catched, KnockFly, Ride, Shield, Stun, Knockback, WeaponFly, WeaponPartBack, CoveredByBubble})
    EXPECT_TRUE(seen.contains(type)) << NameOf(type);
}

TEST_F(Served, HeRidesAMountOfTheMatchAndGetsOff) {
  ASSERT_TRUE(EnterMatch(kRoyale));
  ASSERT_TRUE(WaitUntil([&] { return Own().Can(Ride); }));
  auto& mounts = RideManager::Instance()->UsableAmountSet;
  // This is a reference to the live set, so the wait below sees it change. It has to be empty
  // first, or the wait would prove nothing about coming near a mount.
  ASSERT_TRUE(mounts.empty());

  Own().Place(FreeMount().Pos() + Vector3{0, 0, 1});
  Own().AnnouncePose();
  ASSERT_TRUE(WaitUntil([&] { return !mounts.empty(); }, 1));
  auto mount = mounts[0];
  Click("DriveBtn");
  // The driver steers the mount in place of the hero, so the character that the controls move has
  // to change, and change back after the ride.
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainMoveCharacter() == mount; }, 1));

  Vector3 start = mount->node->Position();
  for (int i = 0; i < 7; ++i) {
    MeManager::Instance()->TryMove({0, 0, 1});
    Watch(0.1);
  }
  EXPECT_EQ(Hero()->myAnimationController->myAnimator->CurrentState().name, "run_ride");
  EXPECT_TRUE(FindVisible("Step")) << "the dust";
  SavePicture("riding");

  MeManager::Instance()->Stop();
  Watch(0.7);
  OperRideEnd::DoOperation();
  Watch(1);
  EXPECT_EQ(MeManager::MainMoveCharacter(), Hero());
  // The start is where the mount stood. The hero himself must now be over 3 m from it, so he gets
  // off where the ride ended and isn't put back where it began.
  EXPECT_GT(Vector3::Distance(Hero()->node->Position(), start), 3);
}

TEST_F(Served, WhatSomebodyWearsIsSeenOnHim) {
  ASSERT_TRUE(EnterMatch());
  Wait(1);
  auto& foe = FoeBeside();
  foe.Face(Quaternion::Euler(0, 180, 0));
  for (int32_t worn : {kBomb, kPliers, kGem, kBulletBelt, kRollerSkates, kHelmet}) {
    foe.ReceiveGear(worn);
    // Three things have to hold for one running effect: it is made from the wear effect of this
    // very thing, it comes from the foe's node, and there is a renderer below it, so there is
    // something to see.
    auto isSeen = [&] {
      auto running = TriggerManager::Instance()->node->GetAll<TriggerInfo>();
      auto* thing = FindObject<Accessory>(foe.carried.back()->Id());
      return thing && std::ranges::any_of(running, [&](TriggerInfo* effect) {
               return effect->myPrefab == thing->myWearEffect && effect->mySource == FindObject(foe.Id())->node &&
                      effect->node->GetBelow<Renderer>();
             });
    };
    EXPECT_TRUE(WaitUntil(isSeen, 1)) << worn;
    Wait(0.3);
    SavePicture(fmt::format("worn_{}", worn));
    // The check takes the last thing carried as the one just received, so each thing goes before
    // the next one comes.
    foe.DropAll();
  }
}

TEST_F(Served, TwoShareAMountAndOneOfThemDrives) {
  ASSERT_TRUE(EnterMatch(kRoyale));
  ASSERT_TRUE(WaitUntil([&] { return Own().Can(Ride); }));
  for (auto* fighter : Server().fighters) fighter->SetRobotControl(false);
  // This is a copy, so that the two searches walk over the same unchanging list. The second one
  // starts right behind the first hit, which makes the third rider somebody other than the driver.
  auto all = Server().fighters;
  auto& mount = FreeMount();
  auto isOtherOnFoot = [&](auto* fighter) { return fighter->seat && fighter != &Own() && !fighter->mount; };
  auto other = std::ranges::find_if(all, isOtherOnFoot);
  auto& driver = **other;
  auto& third = **std::ranges::find_if(other + 1, all.end(), isOtherOnFoot);
  ASSERT_TRUE(WaitUntil([&] { return driver.Can(Ride) && third.Can(Ride); })) << "they have landed, too";

  Own().Place(mount.Pos() + Vector3{0, 0, 1});
  Own().AnnouncePose();
  ASSERT_TRUE(WaitUntil([&] { return !RideManager::Instance()->UsableAmountSet.empty(); }, 1));
  Click("SitBtn");
  ASSERT_TRUE(WaitUntil([&] { return Does(Own().Id(), Ride); }, 1));
  EXPECT_EQ(MeManager::MainMoveCharacter(), Hero()) << "a passenger steers nobody else";
  // The refusals are tested in order: as a foe he may not get on at all, and after the change of
  // faction he gets the driver's seat, which leaves none for the third.
  EXPECT_EQ(driver.Ride(mount, -1, -1), ErrCode::CHARACTER_CANNOT_BEEN_RIDE) << "a foe";
  for (auto* mate : {&driver, &third}) mate->self.Faction = Own().Faction();
  EXPECT_EQ(driver.Ride(mount, -1, -1), 0) << "only the driver's seat is free";
  EXPECT_EQ(third.Ride(mount, -1, -1), ErrCode::SEAT_BUSY);

  Vector3 start = Hero()->node->Position();
  Steer({1, 0, 0});
  Watch(0.5);
  Steer({});
  EXPECT_LT(Vector3::Distance(Hero()->node->Position(), start), 0.1f) << "a passenger stays in his seat";

  // The hero steers nothing now, so the more than 1.5 m that he covers in this second can come
  // only from the mount that carries him.
  driver.GoTo(mount.Pos() + Vector3{0, 0, -4});
  Watch(0.5);
  SavePicture("sidecar");
  Watch(0.5);
  EXPECT_GT(Vector3::Distance(Hero()->node->Position(), start), 1.5f);

  // When the driver leaves, the mount still counts as ridden, because the passenger sits on it.
  // Only when he gets off too does BeenRide end.
  driver.EndAction(Ride, driver.EndInfoHere());
  Watch(0.3);
  EXPECT_TRUE(Does(mount.Id(), BeenRide) && Does(Own().Id(), Ride));
  OperRideEnd::DoOperation();
  Watch(0.5);
  EXPECT_FALSE(Does(mount.Id(), BeenRide) || Does(Own().Id(), Ride));
}

// A barrel of one's own: one at a time, and none where sides fight on even terms.
struct ServedBarrel : Served, testing::WithParamInterface<std::pair<int32_t, int>> {};
// The second value is how many barrels may stand there after two requests: 1 in the team match,
// where the second request adds none, and 0 in the arena, though he owns one there as well.
TEST_P(ServedBarrel, IsAToyWhereItsOwnerMayHaveIt) {
  auto [game, allowed] = GetParam();
  ASSERT_TRUE(EnterMatch(game));
  Give(MeOnServer(), {{kBarrel, 1}}, DCSourceOperate::Debug);
  StopRobots();
  Wait(1);
  for (int i = 0; i < 2; ++i) {
    OperGameToy::DoOperation(kBarrel, Own().Pos() + Vector3{0, 0, 2});
    Wait(0.7);
  }
  SavePicture(fmt::format("toy_{}", game));
  auto arms = Server().All<sim::WeaponBody>();
  EXPECT_EQ(std::ranges::count(arms, kBarrel, &sim::WeaponBody::ClassId), allowed);
  for (auto* arm : arms)
    if (arm->ClassId() == kBarrel)
      EXPECT_LT(Vector3::Distance(GameObjectManager::Find(arm->Id())->node->Position(), arm->Pos()), 0.1f);
}
INSTANTIATE_TEST_SUITE_P(, ServedBarrel, testing::Values(std::pair{kTeamMatch, 1}, std::pair{kArena, 0}));

// A plane brings the next one.
TEST_F(Served, ASupplyBoxIsBrokenForWhatIsInside) {
  ASSERT_TRUE(EnterMatch());
  StopRobots();  // They would take what comes out.
  Wait(1);
  auto& foe = FoeBeside();
  foe.Place({-10, 0, -8});
  foe.AnnouncePose();

  auto arms = Server().All<sim::WeaponBody>();
  // The reference is kept through the whole test, because the box that comes back is the same body
  // with the same id. Broken, it is merely off the ground and invisible.
  auto& box = **std::ranges::find(arms, kSupplyBox, &sim::WeaponBody::ClassId);
  auto things = [&] { return Server().All<sim::Pickup>().size(); };
  size_t before = things();

  // He stands 1 m before the box in z and looks along +z, so that the hammer meets it. The foe was
  // sent far off, so that no blow goes to him instead.
  Own().Place(box.Pos() + Vector3{0, 0, -1});
  Own().Face(Quaternion::Identity());
  Own().AnnouncePose();
  Own().ReceiveGear(kHammer);
  Watch(0.5);
  // Up to 8 blows with at most half a second each; it stops as soon as the box breaks, so the
  // number of blows it takes isn't fixed here.
  for (int i = 0; i < 8 && box.IsOnGround(); ++i) {
    PressKey(KeyCode::K);
    SavePicture("supply");
    WaitUntil([&] { return !box.IsOnGround(); }, 0.5);
  }
  EXPECT_FALSE(box.IsOnGround());
  EXPECT_GT(things(), before);  // He may take them at once.
  Watch(0.5);
  SavePicture("planks");
  EXPECT_FALSE(FindObject<MyGameObject>(box.Id())->Visible());

  Watch(26);
  SavePicture("plane");
  EXPECT_TRUE(WaitUntil([&] { return box.IsOnGround() && FindObject<MyGameObject>(box.Id())->Visible(); }, 4));
}

// The match is entered in SetUp, so the tests start inside it. If that fails, the assertion there
// keeps the test body from running.
struct Training : Served {
  void SetUp() override { ASSERT_TRUE(EnterMatch(kTraining)); }

  // He stands there with this weapon, and a fresh dummy so far ahead of him.
  sim::Fighter& Stands(Vector3 at, int32_t weapon, float gap) {
    // Goes over a copy, as Remove changes the list itself. All other fighters go, among them the
    // dummy of the last call, so a reference returned earlier must not be used after this.
    for (auto* other : std::vector(Server().fighters))
      if (other != &Own()) Server().Remove(*other);
    // Held weapons are removed and not dropped, so none lies about for the next scene to stumble
    // on.
    for (auto* held : {Own().weapon, Own().spareWeapon})
      if (held) Server().Remove(*held);
    Own().EndAll();
    Own().Place(at);
    Own().Face(Quaternion::Identity());
    Own().AnnouncePose();
    Own().Gain([](auto& buff) {
      buff.Hp = 9999;
      buff.HpToExp = false;
    });
    if (weapon) Own().ReceiveGear(weapon);
    // Cleared before anything is watched, so a later look into seen speaks of this scene alone.
    seen.clear();
    // The gap counts along z, the way he faces. A negative one puts the dummy behind him: standing
    // at z 8 with a gap of -8, it comes near z 0.
    return dynamic_cast<sim::Fighter&>(Server().Spawn(kDummy, Server().ground.Nearest(at + Vector3{0, 0, gap})));
  }
  // The wait comes before the key, which gives a weapon just received time to arrive and the last
  // blow time to pass. Nothing is waited for after the last press, so the caller has to watch on.
  void Strikes(int times) {
    for (int i = 0; i < times; ++i) {
      Watch(0.45);
      PressKey(KeyCode::K);
    }
  }
  void ExpectSameProps(sim::Fighter& fighter) {
    EXPECT_EQ(MainGame().GetEntity(fighter.Id()).To<CharacterEntity>().PropDict, fighter.self.PropDict);
  }
};

TEST_F(Training, EachPlaceDoesItsThing) {
  struct {
    const char* name;
    Vector3 at;
    int strikes;
    MyActionType shows;
    // Where he has to be after 2 s, to within 0.5 m. Left out, the client merely has to show him
    // where the server has him.
    std::optional<Vector3> ends;
  } places[] = {{"portal", {-9, 0, 12}, 0, ArmWeapon, Vector3{12, 0, -12}},
                {"stream", {18, 0, -5}, 0, Drifting, Vector3{18, 0, 6}},
                {"pit", {13, 0, 1.5f}, 0, Fall, Vector3{13, 0, 0.3f}},
                {"roof", {-15, 0, -11}, 0, RoofHide},
                {"lever", {0, 0, 6}, 0, Scared},
                {"boulder", {-14, 0, -4.5f}, 1, Flat},
                {"keg", {-6, 0, 1}, 1, Poison},
                {"trap", {-3, 0, -10}, 0, Freeze},
                {"magnet", {3, 0, -10}, 0, Attracted},
                {"gift", {0, 0, 13}, 0, ChangeBody},
                {"springboard", {-17, 0, 5.5f}, 0, TrackMove, Vector3{-17, 0, 12}},
                {"rope", {-5, 0, 12.5f}, 0, SkillTransfer, Vector3{4, 0, 13}},
                {"remote control", {5, 0, 6.5f}, 0, Control}};

  Wait(1);
  for (auto& place : places) {
    SCOPED_TRACE(place.name);
    Stands(place.at, kHammer, 5);
    Strikes(place.strikes);
    Watch(0.8);
    SavePicture(place.name);
    // The properties are compared at 0.8 s, while the effect of the place may still be on him, and
    // the end place only after another 1.2 s, when he has been moved.
    ExpectSameProps(Own());
    Watch(1.2);
    EXPECT_TRUE(seen.contains(place.shows));
    EXPECT_LT(Vector3::Distance(Hero()->node->Position(), place.ends.value_or(Own().Pos())), 0.5f);
  }

  Stands({-9.5f, 0, -6}, kHammer, 5);
  Watch(0.2);
  EXPECT_FALSE(Hero()->myEquipAgent->myWeapon) << "the bin takes it";
}

// The dummy stands behind him, out of the way of the blow. The second walk goes on from where the
// gate stopped the first, so only the broken gate lets him past z 11.
TEST_F(Training, TheGateOpensTheWayOnceItIsBroken) {
  Stands({0, 0, 8}, kHammer, -8);
  auto walks = [&] {
    Steer({0, 0, 1});
    Watch(1);
    Steer({});
    Watch(0.3);
    return Hero()->node->Position().z;
  };
  EXPECT_LT(walks(), 10);
  Strikes(1);
  Watch(1);
  EXPECT_GT(walks(), 11);
}

TEST_F(Training, EachCuriousWeaponDoesItsThing) {
  struct {
    int32_t weapon;
    float gap;
    int strikes;
    MyActionType shows;
    // The distance between the two about 2 s after the last blow, to within 0.3 m. It shows what
    // the action did: the plunger gun draws the dummy from 6 m to 1.2 m, and the short sword
    // drives it from 1.5 m to 3.7 m.
    float endGap;
  } weapons[] = {{kClayPot, 4, 1, SmokeHide, 4.8f},
                 {kBarrel, 4, 1, Covered, 4},
                 {kLongGun, 2.5f, 2, WeaponAim, 3.3f},
                 {kSyringe, 1.5f, 1, WeaponSyringeFull, 1.5f},
                 {kPlungerGun, 6, 1, Catched, 1.2f},
                 {kShortSword, 1.5f, 3, Knockback, 3.7f},
                 {kButterflyNet, 1.5f, 2, KnockFly, 6.3f},
                 {kNurseBee, 4, 1, WeaponPartStay, 4},
                 {kToyBow, 5, 1, ArrowHook, 5}};

  for (auto& with : weapons) {
    SCOPED_TRACE(with.weapon);
    auto& dummy = Stands({-1.5f, 0, -4}, with.weapon, with.gap);
    Strikes(with.strikes);
    Watch(0.4);
    SavePicture(std::to_string(with.weapon));
    ExpectSameProps(Own());
    Watch(1.6);
    EXPECT_TRUE(seen.contains(with.shows));
    EXPECT_NEAR(sim::Distance(dummy.Pos(), Own().Pos()), with.endGap, 0.3f);
  }
}

// The strike key lights it and J throws it. It mustn't have gone off 2 s after the lighting, when
// the dummy still has over 80% of its health, but must have by 4 s.
TEST_F(Training, ALitFirecrackerGoesOffWhereverItIs) {
  auto& dummy = Stands({-1.5f, 0, -4}, kFirecracker, 3);
  Strikes(1);
  Watch(1);
  SavePicture("fuse");
  EXPECT_TRUE(Own().weapon->Doing(Status) && !Own().Doing(Status)) << "the fuse burns on it, not on him";
  PressKey(KeyCode::J);
  Watch(1);
  float before = dummy.self.HpPercent();
  EXPECT_GT(before, 0.8f);
  Watch(2);
  EXPECT_LT(dummy.self.HpPercent(), before - 0.2f);
  EXPECT_FALSE(Own().weapon);

  // The dummy goes at once, so this throw hits nobody and the firecracker comes to lie on the
  // ground.
  Server().Remove(Stands({-1.5f, 0, -4}, kFirecracker, 3));
  Strikes(1);
  Watch(0.5);
  // Taken before the throw, as his weapon pointer no longer leads to it afterwards. Once it has
  // gone off, the check searches the match by class and leaves this reference alone.
  auto& missing = *Own().weapon;
  PressKey(KeyCode::J);
  Watch(1);
  EXPECT_TRUE(missing.IsOnGround() && missing.Doing(Status)) << "its fuse burns on where it lies";
  Watch(2);
  auto isFirecracker = [](auto* arm) { return arm->ClassId() == kFirecracker; };
  EXPECT_TRUE(std::ranges::none_of(Server().All<sim::WeaponBody>(), isFirecracker)) << "until it goes off";
}

TEST_F(Training, ANetTakesWhatLiesAboutAndThrowsIt) {
  // The dummy is 6 m off and the hammer 1.2 m ahead, at -2.8 seen from -4, so it is the hammer
  // that gets into the net.
  Stands({-1.5f, 0, -4}, kButterflyNet, 6);
  auto& hammer = dynamic_cast<sim::WeaponBody&>(Server().Spawn(kHammer, {-1.5f, 0, -2.8f}));
  Strikes(1);
  Watch(0.5);
  EXPECT_TRUE(seen.contains(WeaponCatchOther) && hammer.Doing(Catched));
  SavePicture("net");
  PressKey(KeyCode::J);
  Watch(1);
  // J throws what is in the net while the net itself stays in his hand.
  EXPECT_TRUE(seen.contains(WeaponFly) && hammer.IsOnGround() && Own().weapon);
  EXPECT_GT(sim::Distance(hammer.Pos(), Own().Pos()), 3);
}

// What a potion, a boss or a weapon may do to somebody.
TEST_F(Training, EachRareStatusIsTheSameAtBothEnds) {
  for (int32_t status : {183, 186, 187, 188, 189, 190, 193, 194, 195, 196, 200, 203, 204, 205, 207}) {
    SCOPED_TRACE(status);
    auto& dummy = Stands({0, 0, -2}, kHammer, 3);
    Own().ApplyAction(status, dummy, dummy.Pos());
    Watch(0.7);
    SavePicture(fmt::format("status_{}", status));
    if (status == 186 || status == 190) Watch(10);  // they change with each frame until then
    ExpectSameProps(Own());
    Watch(2);
  }
  Stands({0, 0, -2}, kHammer, 3);
  Watch(0.3);
  ExpectSameProps(Own());
}

TEST_F(Training, EachTrickOfTheKingCrabReachesHim) {
  struct {
    int32_t skill;
    MyActionType shows;
    // When the picture is taken, in seconds after the cast. The checks don't hang on it, as
    // another 1.5 s are watched before them.
    double until;
  } tricks[] = {{10903, CharacterPartFly, 0.9},
                {10904, ItemMove, 1.4},
                {10905, SkillMove, 1},
                {10901, SkillMove, 1.3},
                {10907, Freeze, 0.9}};  // the Frost Crab's own
  for (auto& trick : tricks) {
    SCOPED_TRACE(trick.skill);
    // The dummy is removed again, so that he is alone with the crab. It stands 4.8 m ahead, turned
    // towards him, and without robot control, so that it does nothing but the trick in question.
    Server().Remove(Stands({0, 0, -2}, /*weapon=*/0, 8));
    auto& crab = dynamic_cast<sim::Fighter&>(Server().Spawn(kKingCrab, {0, 0, 2.8f}, Quaternion::Euler(0, 180, 0)));
    crab.SetRobotControl(false);
    Watch(0.3);
    crab.StartCast(sim::SkillOf(trick.skill), {Quaternion::Euler(0, 180, 0), true, Own().Pos()});
    Watch(trick.until);
    SavePicture(fmt::format("crab_{}", trick.skill));
    Watch(1.5);
    EXPECT_TRUE(seen.contains(trick.shows));
    EXPECT_LT(Own().self.HpPercent(), 1);
  }
}

// Stands isn't used here: it removes all other fighters, and the car is one of them.
TEST_F(Training, ACarGoesRoundAndTakesPeopleAlong) {
  // Whoever is in the middle of something isn't taken along, however near he is.
  auto& car = **std::ranges::find(Server().fighters, kCar, &sim::Fighter::ClassId);
  // Asking has an effect: each time it puts him right onto the car, so that distance can't be the
  // reason why he isn't taken.
  auto isTaken = [&] {
    Own().Place(car.Pos());
    return Own().Doing(Attach) != nullptr;
  };
  Own().AddStatus(Stun, 1);
  EXPECT_FALSE(WaitUntil(isTaken, 0.9));
  Own().StartCast(sim::SkillOf(kPunch), {Own().Rot()});
  EXPECT_FALSE(WaitUntil(isTaken, 0.2));

  // Now he waits idle at one spot until the car comes by. He doesn't steer afterwards, so the way
  // he makes is the car's, and it has to let him go within the next 6.5 s.
  Own().Place({14, 0, 11.6f});
  Own().AnnouncePose();
  ASSERT_TRUE(WaitUntil([&] { return Own().Doing(Attach) != nullptr; }, 15));
  Vector3 from = Own().Pos();
  Watch(1.5);
  SavePicture("carousel");
  EXPECT_GT(sim::Distance(from, Own().Pos()), 1);
  Watch(5);
  EXPECT_FALSE(Own().Doing(Attach));
}

TEST_F(Training, ALidThatIsThrownAtArmsLengthComesBackIntoTheHand) {
  Stands({0, 0, -4}, kPotLid, 1.2f);
  Watch(0.3);
  PressKey(KeyCode::J);
  Watch(1);
  EXPECT_TRUE(seen.contains(Knockback) && Hero()->myEquipAgent->myWeapon);
}

// The first blow with this gun opens the scope. While it is open, J closes it and doesn't throw,
// so the weapon must still be there at the end.
TEST_F(Training, TheScopeRootsHimUntilHeLeavesItByItsKey) {
  Stands({0, 0, -4}, kLongGun, 6);
  Strikes(1);
  Watch(0.2);
  PressKey(KeyCode::D, 0.5);
  EXPECT_NEAR(Own().Pos().x, 0, 0.01f);
  PressKey(KeyCode::J);
  Watch(0.2);
  PressKey(KeyCode::D, 0.5);
  EXPECT_TRUE(Own().Pos().x > 1 && Own().weapon);
}

TEST_F(Training, HeFiresWhereHeDragsWhileHeRunsElsewhere) {
  constexpr int kThumb = 2;
  auto& dummy = Stands({3, 0, -4}, kBubbleGun, 0);
  // The target is moved 6 m to the left, while a second dummy stands 4 m ahead. An aim at the
  // nearest would take that one, so harm to this one shows that the drag decides.
  dummy.Place({-3, 0, -4});
  dummy.AnnouncePose();
  Server().Spawn(kDummy, {3, 0, 0});  // nearer
  Watch(0.3);

  auto button = CenterOf(*SkillPanel::Instance()->myBtnB->node);
  Input::Press(button, kThumb);
  Watch(0.1);
  Input::Move(button + Vector2{-60, 0}, kThumb);
  Step();
  Input::Move(button + Vector2{-70, 0}, kThumb);
  for (int i = 0; i < 20; ++i) {
    // The steering goes to the right with a tiny change in each frame, so he keeps getting new
    // directions to run in. He still has to face left, where he fires, until the button is
    // released.
    Steer({1, 0, i % 2 ? 0.05f : -0.05f});
    Step();
  }
  EXPECT_LT(Hero()->node->Forward().x, -0.9f);
  EXPECT_LT(dummy.self.HpPercent(), 1);

  Input::Release(kThumb);
  for (int i = 0; i < 15; ++i) {
    Steer({1, 0, 0});
    Step();
  }
  EXPECT_GT(Hero()->node->Forward().x, 0.9f);
}

TEST_F(Training, ASlideGoesOnAtTheServerToo) {
  Stands({-3, 0, -2}, /*weapon=*/0, -9);
  Own().ReceiveGear(kRollerSkates);
  Watch(0.2);
  // He has to be moving before he slides. The place is noted just before the slide, so the 0.3 m
  // are covered by the slide at the server, without Move going on there.
  MeManager::Instance()->Move({1, 0, 0});
  Watch(0.6);
  float from = Own().Pos().x;
  MeManager::Instance()->Slide();
  Watch(0.15);
  EXPECT_TRUE(Own().Doing(Slide) && !Own().Doing(Move));
  EXPECT_GT(Own().Pos().x, from + 0.3f);
}

struct ServedBrawl : Served, testing::WithParamInterface<int32_t> {};

// There is no expectation here, as Compare makes them in each frame. The fixed seed is there so
// that a failure can be met again.
TEST_P(ServedBrawl, KeepsInStepWithTheServer) {
  ASSERT_TRUE(EnterMatch({.gameClassId = GetParam(), .seed = 3}));
  auto& match = Server();
  for (int second = 0; second < 60 && !MainGame().End; ++second) {
    // Renewed each second, since the seat may have no fighter for a while or have got another one,
    // which would stand idle.
    if (auto* own = match.SeatOf(Me().Id)->fighter) own->SetRobotControl(true);
    Watch(1, &match);
  }
}
INSTANTIATE_TEST_SUITE_P(, ServedBrawl, testing::Values(kTeamMatch, kBombMatch, kRoyale),
                         testing::PrintToStringParamName());

}  // namespace

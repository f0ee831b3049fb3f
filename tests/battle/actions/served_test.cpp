// Actions as the local server sends them, and the requests that start and end them.

#include "battle/actions/action_kit.h"
#include "battle/actions/action_requests.h"
#include "battle/actions/ride_manager.h"
#include "core/enum_names.h"
#include "model/game_entity_manager.h"
#include "server/game/fighter.h"
#include "server/game/gear.h"
#include "support/client_match.h"

namespace {

using enum MyActionType;

struct Served : ClientMatchTest {
  sim::Match& Server() { return *server.Get<GameService>().MatchOf(Me().Id); }
  sim::Fighter& Own() { return *Server().SeatOf(Me().Id)->fighter; }
  static bool Does(int32_t id, MyActionType type) { return AgentOf(ObjectOf(id))->IsCurrentActionType(type); }

  // The robots stand still, and one of the enemies beside him.
  sim::Fighter& FoeBeside() {
    for (auto* fighter : Server().fighters) fighter->Automate(false);
    auto& foe = **std::ranges::find_if(Server().fighters, [&](auto* other) { return Own().IsFoeOf(*other); });
    foe.End(Invincible);
    foe.Place(Own().Pos() + Vector3{1, 0, 0});
    foe.TellPlace();
    return foe;
  }

  // Anger, energy and most places never travel: the client has to find them by itself, within half a second.
  void Watch(double seconds, sim::Match* known = nullptr) {
    auto& match = known ? *known : Server();
    for (; seconds > 0 && match.phase != sim::Match::Phase::Over; seconds -= kFrameMs / 1000.0) {
      Step();
      for (auto* body : match.All<sim::Body>())
        if (auto* object = ObjectOf<ActionObject>(body->Id())) Compare(*body, *object);
    }
  }
  void Compare(sim::Body& body, ActionObject& object) {
    Vector3 place = object.node->Position();
    auto check = [&](std::string_view what, int32_t cookie, bool same) {
      int& frames = framesOff[{body.Id(), what, cookie}];
      frames = same ? 0 : frames + 1;
      EXPECT_NE(frames, 15) << fmt::format("{} of a {} at ({}, {}), seen at ({}, {}), after {} s", what, body.ClassId(),
                                           body.Pos().x, body.Pos().z, place.x, place.z, body.match.Since(0));
    };
    auto& agent = *object.myActionAgent;
    for (auto& action : agent.Actions()) {
      seen.Add(action->myType());
      check(NameOf(action->myType()), action->myCookie(),
            action->myType() == GameEnd || body.Running(action->myCookie()));
    }
    for (auto& record : dynamic_cast<IActionHandleEntity&>(*body.entity).ActionHandler->Actions)
      check(NameOf(record->ActionType), record->Cookie, agent.HasCookiePlaying(record->Cookie));
    check("place", 0, !object.Visible() || object.node->Parent() || sim::Distance(place, body.Pos()) < 0.8f);
    if (auto* fighter = dynamic_cast<sim::Fighter*>(&body)) {
      auto& entity = object.myEntity.To<CharacterEntity>();
      fighter->Refresh();
      check("health", 0, entity.Hp() == fighter->self.Hp());
      check("anger", 0, entity.Anger == fighter->self.Anger);
      check("energy", 0, std::abs(entity.GetEnegy() - fighter->self.PreEnegy) < 500);
    }
  }
  Set<MyActionType> seen;
  std::map<std::tuple<int32_t, std::string_view, int32_t>, int> framesOff;
};

TEST_F(Served, HeCatchesAndDropsSomebodyFallsAndLands) {
  ASSERT_TRUE(EntersMatch());
  Wait(1);
  int32_t foe = FoeBeside().Id(), own = Own().Id();
  OperCatchCharacter::DoOperation(*ObjectOf<MyCharacter>(foe));
  Wait(0.3);
  EXPECT_EQ(Hero()->myActionAgent->GetCurrentCountByActionType(CatchCharacter), 1);
  EXPECT_GT(ObjectOf(foe)->node->Position().y, 1);
  Snap("caught");
  OperDropCharacter::DoOperation();
  Wait(0.3);
  EXPECT_FALSE(Does(own, CatchCharacter) || Does(foe, Catched));
  EXPECT_LT(ObjectOf(foe)->node->Position().y, 0.3f);

  OperFall::DoOperation(nullptr);
  Wait(1);
  EXPECT_LT(Hero()->node->Position().y, -2);
  OperEndFall::DoOperation();
  Wait(0.3);
  EXPECT_FALSE(Does(own, Fall));
  EXPECT_LT(Vector3::Distance(Hero()->node->Position(), Own().Pos()), 0.1f);

  OperCatchWeapon::DoOperation();
  EXPECT_TRUE(Until([&] { return Does(own, CatchWeapon); }, 1));
}

TEST_F(Served, TheSampleHeroesAndWeaponsUseEveryFamily) {
  ASSERT_TRUE(EntersMatch());
  Wait(1);
  auto afresh = [&](std::string name, const std::function<void(const sim::Aim&)>& act) {
    auto& foe = FoeBeside();
    for (auto [fighter, x] : {std::pair{&Own(), -10.f}, {&foe, -8.f}}) {
      fighter->EndAll();
      fighter->Place({x, 0, 5});
      fighter->TellPlace();
      fighter->Gain([](auto& buff) { buff.Hp = 9999, buff.HpToExp = buff.UseGlobalEffect = false; });
    }
    Watch(0.2);
    act({Quaternion::Euler(0, 90, 0), true, foe.Pos()});
    Watch(0.6);
    Snap(name);
    Watch(2.4);
    Own().DropAll();
  };
  for (int32_t hero : {100, 101, 102, 103})
    for (int32_t skill : GameEntityManager::GetInfo<CharacterInfo>(hero)->AllSkillList)
      afresh(fmt::format("skill_{}", skill), [&](auto& aim) { Own().Perform(sim::SkillOf(skill), aim); });
  for (int32_t weapon : {311, 312, 313, 314}) {
    afresh(fmt::format("strike_{}", weapon), [&](auto& aim) {
      Own().Receive(weapon);
      Own().PressAttack(aim);
      Watch(1);
      Own().ReleaseAttack(aim, false);
    });
    afresh(fmt::format("throw_{}", weapon), [&](auto& aim) { Own().Receive(weapon), Own().Throw(aim); });
  }
  afresh("catch", [&](auto&) { Own().Catch(*Own().NearestFoe(3)); });
  for (auto type : {Catched, KnockFly, Ride, Shield, Stun, Knockback, WeaponFly, WeaponPartBack, CoveredByBubble})
    EXPECT_TRUE(seen.contains(type)) << NameOf(type);
}

TEST_F(Served, HeRidesAMountOfTheMatchAndGetsOff) {
  constexpr int32_t kRoyale = 8;
  ASSERT_TRUE(EntersMatch(kRoyale));
  ASSERT_TRUE(Until([&] { return Own().Can(Ride); }));
  auto& mounts = RideManager::Instance()->UsableAmountSet;
  ASSERT_TRUE(mounts.empty());
  auto& far = **std::ranges::find_if(Server().fighters, [](auto* one) { return one->info.RideInfo.CanRide; });
  Own().Place(far.Pos() + Vector3{0, 0, 1});
  Own().TellPlace();
  ASSERT_TRUE(Until([&] { return !mounts.empty(); }, 1));
  auto mount = mounts[0];
  Click("DriveBtn");
  ASSERT_TRUE(Until([&] { return MeManager::MainMoveCharacter() == mount; }, 1));
  Vector3 start = mount->node->Position();
  for (int i = 0; i < 7; ++i) {
    MeManager::Instance()->TryMove({0, 0, 1});
    Watch(0.1);
  }
  Snap("riding");
  MeManager::Instance()->Stop();
  Watch(0.7);
  OperRideEnd::DoOperation();
  Watch(1);
  EXPECT_EQ(MeManager::MainMoveCharacter(), Hero());
  EXPECT_GT(Vector3::Distance(Hero()->node->Position(), start), 3);
}

struct ServedBrawl : Served, testing::WithParamInterface<int32_t> {};

TEST_P(ServedBrawl, KeepsInStepWithTheServer) {
  ASSERT_TRUE(EntersMatch({.gameClassId = GetParam(), .seed = 3}));
  auto& match = Server();
  for (int second = 0; second < 60 && !TheGame().End; ++second) {
    if (auto* own = match.SeatOf(Me().Id)->fighter) own->Automate(true);
    Watch(1, &match);
  }
}
INSTANTIATE_TEST_SUITE_P(, ServedBrawl, testing::Values(1, 4, 8), testing::PrintToStringParamName());

}  // namespace

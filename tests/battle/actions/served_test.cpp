// Actions as the local server sends them, and the requests that start and end them.

#include "battle/actions/action_kit.h"
#include "battle/actions/action_requests.h"
#include "core/enum_names.h"
#include "server/game/fighter.h"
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

// Anger, energy and most places never travel: the client has to find them by itself.
struct ServedBrawl : Served, testing::WithParamInterface<int32_t> {};

TEST_P(ServedBrawl, KeepsInStepWithTheServer) {
  ASSERT_TRUE(EntersMatch({.gameClassId = GetParam(), .seed = 3}));
  auto& match = Server();
  std::map<std::string, int> off;  // for how many frames in a row
  auto check = [&](sim::Body& body, std::string_view what, bool same) {
    int& frames = off[fmt::format("{} {}", body.Id(), what)];
    frames = same ? 0 : frames + 1;
    Vector3 seen = ObjectOf(body.Id())->node->Position();
    EXPECT_NE(frames, 15) << fmt::format("{} of a {} at ({}, {}), seen at ({}, {}), after {} s", what, body.ClassId(),
                                         body.Pos().x, body.Pos().z, seen.x, seen.z, match.Since(0));
  };
  for (int frame = 0; frame < 90 * 30 && match.phase != sim::Match::Phase::Over; ++frame) {
    if (auto* own = match.SeatOf(Me().Id)->fighter) own->Automate(true);
    Step();
    for (auto* body : match.All<sim::Body>()) {
      auto* object = ObjectOf(body->Id());
      auto* agent = AgentOf(object);
      if (!agent) continue;
      auto& records = dynamic_cast<IActionHandleEntity&>(*body->entity).ActionHandler->Actions;
      for (auto& action : agent->Actions())
        check(*body, fmt::format("action {} {}", NameOf(action->myType()), action->myCookie()),
              action->myType() == GameEnd || body->Running(action->myCookie()));
      for (auto& record : records)
        check(*body, fmt::format("missing {} {}", NameOf(record->ActionType), record->Cookie),
              agent->HasCookiePlaying(record->Cookie));
      if (!object->Visible() || object->node->Parent()) continue;
      check(*body, "place", sim::Distance(object->node->Position(), body->Pos()) < 0.8f);
      if (auto* fighter = dynamic_cast<sim::Fighter*>(body)) {
        auto& seen = object->myEntity.To<CharacterEntity>();
        fighter->Refresh();
        check(*body, "health", seen.Hp() == fighter->self.Hp());
        check(*body, "anger", seen.Anger == fighter->self.Anger);
        check(*body, "energy", std::abs(seen.GetEnegy() - fighter->self.PreEnegy) < 500);
      }
    }
  }
}
INSTANTIATE_TEST_SUITE_P(, ServedBrawl, testing::Values(1, 4, 8), testing::PrintToStringParamName());

}  // namespace

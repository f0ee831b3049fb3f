/*
 * Checks the life of nodes and components: waking, frames, messages, routines, scene loads,
 * destruction, copies and templates read from JSON. Recorder writes its calls into one shared
 * string, and Heard hands that string out and empties it, so an expectation covers what has
 * happened since the last call. Doer lets a test act from inside such a call. Time passes just in
 * World::RunFrame, which also carries out scene loads and the delayed part of a destruction. Each
 * test ends with the world shut down.
 */
#include "engine/node.h"

#include <gtest/gtest.h>

#include "engine/register_component.h"
#include "engine/world.h"
#include "support/core.h"

namespace {

std::string sLog;

// Writes the name of its node and the call, as in "a:created ", so that the order across several
// nodes can be read from one string.
class Recorder : public Component {
 public:
  void Created() override { Say("created"); }
  void Enabled() override { Say("enabled"); }
  void Started() override { Say("started"); }
  void EachFrame() override { Say("frame"); }
  void LateFrame() override { Say("late"); }
  void Disabled() override { Say("disabled"); }
  void Destroyed() override { Say("destroyed"); }
  void OnOpen() { Say("open"); }
  void OnValue(int value) { Say("value" + std::to_string(value)); }
  // Says "a" at once, "b" a frame later, and "c" and "d" together when the inner routine has
  // waited its second.
  Routine Steps() {
    Say("a");
    co_await NextFrame();
    Say("b");
    co_await Inner();
    Say("d");
  }
  Routine Inner() {
    co_await Seconds(1);
    Say("c");
  }
  // Send finds by name what is listed here.
  MESSAGES(OnOpen, OnValue)

  int number = 0;
  // These references don't keep their targets alive. Templates fill them by path, and copies have
  // to turn them towards themselves.
  List<Weak<Recorder>> friends;
  Weak<Node> place;
  COMPONENT(Recorder, Component, number, friends, place)

 private:
  void Say(const std::string& what) { sLog += node->name + ":" + what + " "; }
};
REGISTER_COMPONENT(Recorder)

class Faulty : public Component {
 public:
  // Throws in each frame and on a message, to show that its neighbours still get their calls.
  void EachFrame() override { throw AccessError("broken"); }
  void OnOpen() { throw AccessError("broken"); }
  MESSAGES(OnOpen)
  COMPONENT(Faulty, Component)
};
REGISTER_COMPONENT(Faulty)

// Does what a test wants at one moment of its life.
class Doer : public Component {
 public:
  // Static, because Created runs inside Add, before a test could set anything on the new
  // component.
  static inline std::function<void(Doer&)> onCreated, onDisabled, onLate;
  static constexpr LateStep kLateStep = LateStep::Bones;
  void Created() override { Do(onCreated); }
  void Disabled() override { Do(onDisabled); }
  void LateFrame() override { Do(onLate); }
  COMPONENT(Doer, Component)

 private:
  void Do(std::function<void(Doer&)>& what) {
    // The function is taken out before it runs, so it runs once even if it brings about the same
    // moment again, and it may set a successor.
    if (auto once = std::exchange(what, {})) once(*this);
  }
};
REGISTER_COMPONENT(Doer)

class Panel : public Component {
 public:
  // A field is filled with the node of its name: myTitle looks for "Title". What follows Optional
  // in the list below may be missing without an error.
  Weak<Node> myTitle, myHint;
  COMPONENT(Panel, Component, myTitle, Optional, myHint)
};
REGISTER_COMPONENT(Panel)

struct Scene : testing::Test {
  void SetUp() override { sLog.clear(); }
  void TearDown() override { World::ShutDown(); }
  std::string Heard() { return std::exchange(sLog, {}); }
};

TEST_F(Scene, LifeOfAComponent) {
  auto* a = new Node("a");
  a->SetActive(false);
  // In an inactive node not even Created is called.
  a->Add<Recorder>();
  (new Node("b", a))->Add<Recorder>();
  EXPECT_EQ(Heard(), "");
  a->SetActive(true);
  // All are created before the first is enabled, so a component can rely on the others of its tree
  // in Enabled. Started waits for the next frame.
  EXPECT_EQ(Heard(), "a:created b:created a:enabled b:enabled ");
  World::RunFrame(0.1);
  EXPECT_EQ(Heard(), "a:started b:started a:frame b:frame a:late b:late ");
  a->SetActive(false);
  a->SetActive(true);
  // Switching off and on repeats neither Created nor Started.
  EXPECT_EQ(Heard(), "a:disabled b:disabled a:enabled b:enabled ");
  a->Child("b")->Destroy();
  // The child leaves its parent at once, but it still takes part in the next frame and goes at its
  // end.
  EXPECT_TRUE(a->Children().empty());
  World::RunFrame(0.1);
  EXPECT_EQ(Heard(), "a:frame b:frame a:late b:late b:disabled b:destroyed ");
}

TEST_F(Scene, WithADelayANodeGoesOnUntilItsTime) {
  auto* a = new Node("a");
  a->SurviveSceneLoads();
  auto* b = new Node("b", a);
  b->Add<Recorder>();
  b->Destroy(1);
  // The survivor takes its child along, and the load doesn't cut the delay short.
  World::LoadScene("next", [] {});
  World::RunFrame(0.5);
  EXPECT_EQ(a->Child("b"), b);
  Heard();
  World::RunFrame(0.5);
  EXPECT_EQ(Heard(), "b:frame b:late b:disabled b:destroyed ");
  EXPECT_TRUE(a->Children().empty());
}

TEST_F(Scene, WhatIsDestroyedOnTheWayIsToldToo) {
  auto* a = new Node("a");
  (new Node("b", a))->Add<Recorder>();
  a->Add<Doer>();
  // The child is already going with its parent when it is destroyed a second time here. It must
  // still be told exactly once.
  Doer::onDisabled = [](Doer& doer) { doer.node->DestroyChildren(); };
  Heard();
  a->Destroy();
  World::RunFrame(0);
  EXPECT_EQ(Heard(), "b:started b:frame b:late b:disabled b:destroyed ");
}

TEST_F(Scene, WhatTheLatePassMakesIsStartedFirst) {
  (new Node("a"))->Add<Doer>();
  Doer::onLate = [](Doer&) { (new Node("b"))->Add<Recorder>(); };
  World::RunFrame(0);
  // Made too late for the frame call, the new component has its late call in the same pass, and
  // Started must come before that.
  EXPECT_EQ(Heard(), "b:created b:enabled b:started b:late ");
}

TEST_F(Scene, ARemovedComponentIsNotFoundAgain) {
  auto* a = new Node("a");
  a->Add<Recorder>()->Destroy();
  // The destroyed component is there until the frame ends, but it must not be handed out any more.
  auto* next = a->GetOrAdd<Recorder>();
  World::RunFrame(0);
  EXPECT_EQ(a->Get<Recorder>(), next);
}

TEST_F(Scene, AFailureStaysWithItsComponent) {
  auto* node = new Node("a");
  node->Add<Faulty>();
  auto* last = node->Add<Recorder>();
  World::RunFrame(0.1);
  Heard();
  World::RunFrame(0.1);
  // The failing component stands first in the node, and the one behind it still gets its calls.
  EXPECT_EQ(Heard(), "a:frame a:late ");
  node->Send("OnOpen");
  // A message reaches those that list it; one that nobody lists does nothing.
  node->Send("OnValue", 5);
  node->Send("OnNothing");
  EXPECT_EQ(Heard(), "a:open a:value5 ");
  last->Destroy();
  // A single component is disabled right away, without waiting for the end of the frame.
  EXPECT_EQ(Heard(), "a:disabled ");
}

TEST_F(Scene, CopiesPointIntoThemselves) {
  auto shape = Node::MakeTemplate("row");
  auto* outside = new Node("outside");
  auto* recorder = shape->Add<Recorder>();
  recorder->number = 4;
  auto inner = std::make_unique<Recorder>();
  // Released because the child hangs on the template from the next line on.
  auto* child = Node::MakeTemplate("child").release();
  child->SetParent(shape.get());
  recorder->place = child;
  // Three kinds of target: the component itself, one further down in the same template, and one
  // outside of it.
  recorder->friends = {recorder, child->Add<Recorder>(), outside->Add<Recorder>()};
  Heard();
  auto* copy = shape->Copy(outside);
  EXPECT_EQ(Heard(), "row:created child:created row:enabled child:enabled ");
  auto copied = copy->Get<Recorder>();
  EXPECT_EQ(copied->number, 4);
  EXPECT_EQ(copied->place, copy->Child("child"));
  // References into the template now lead into the copy, the one to the outside stays, and the
  // template keeps its own.
  EXPECT_EQ(copied->friends[0], copied);
  EXPECT_EQ(copied->friends[1]->node, copy->Child("child"));
  EXPECT_EQ(copied->friends[2]->node, outside);
  EXPECT_EQ(recorder->friends[1]->node, child);
}

TEST_F(Scene, RoutinesRunAtOnceAndEndWithTheirComponent) {
  auto* a = new Node("a");
  auto* recorder = a->Add<Recorder>();
  Heard();
  RoutineSlot slot;
  recorder->Run(slot, recorder->Steps());
  // A routine runs to its first wait inside Run.
  EXPECT_EQ(Heard(), "a:a ");
  recorder->SetEnabled(false);
  recorder->SetEnabled(true);
  Heard();
  // Disabling has ended the routine, and enabling doesn't bring it back.
  EXPECT_FALSE(slot.IsRunning());
  recorder->Run(slot, recorder->Steps());
  // Enabling what is enabled already must not end the routine.
  a->Get<Recorder>()->SetEnabled(true);
  World::RunFrame(0.5);
  World::RunFrame(0.5);
  World::RunFrame(0.4);
  sLog.clear();
  // The wait began in the first of these frames. Since then 0.5 + 0.4 have passed, and 0.2 more
  // complete the second.
  World::RunFrame(0.2);
  EXPECT_NE(Heard().find("a:c a:d"), std::string::npos);
  EXPECT_FALSE(slot.IsRunning());
}

TEST_F(Scene, ARoutineMayBeginWithItsComponent) {
  RoutineSlot slots[2];
  for (bool stays : {true, false}) {
    Doer::onCreated = [&](Doer& doer) {
      // The node is a parameter and not a capture: parameters are copied into the routine, while
      // captures would be lost with the lambda once the statement ends.
      doer.Run(slots[stays], [](Node* node) -> Routine {
        co_await NextFrame();
        node->name = "ran";
      }(doer.node));
      doer.node->SetActive(stays);
    };
    auto* node = new Node("a");
    node->Add<Doer>();
    // Created has run inside Add, and switching the node off there has already ended the routine.
    EXPECT_EQ(slots[stays].IsRunning(), stays);
    World::RunFrame(0);
    EXPECT_EQ(node->name, stays ? "ran" : "a");
  }
}

TEST_F(Scene, WhatARoutineHoldsGoesBeforeItsComponent) {
  // Its destructor uses the component, so "open" shows the moment when the routine lets go of what
  // it holds.
  struct Told {
    Recorder& recorder;
    ~Told() { recorder.OnOpen(); }
  };
  auto* recorder = (new Node("a"))->Add<Recorder>();
  recorder->Run([](Recorder& recorder) -> Routine {
    Told told{recorder};
    // Switching off the node ends the routine from within its own condition. What it holds can go
    // just after the condition has returned, so "open" follows "disabled", and the late call is
    // dropped.
    co_await Until([&] {  // it ends itself while it is asked
      recorder.node->SetActive(false);
      return false;
    });
  }(*recorder));
  Heard();
  World::RunFrame(0);
  EXPECT_EQ(Heard(), "a:started a:frame a:disabled a:open ");
  recorder->node->SetActive(true);
  recorder->Run([](Recorder& recorder) -> Routine {
    Told told{recorder};
    co_await Seconds(5);
  }(*recorder));
  recorder->node->Destroy();
  Heard();
  World::RunFrame(0);
  // When the node is destroyed, the routine goes first, while its component is still enabled.
  EXPECT_EQ(Heard(), "a:frame a:late a:open a:disabled a:destroyed ");
}

TEST_F(Scene, AConditionThatFailsEndsOnlyItsRoutine) {
  auto* recorder = (new Node("a"))->Add<Recorder>();
  RoutineSlot slot;
  // The reference is empty, so asking it fails in the first check. That ends the routine, and the
  // component still gets its late call.
  recorder->Run(slot, [](Weak<Node> gone) -> Routine { co_await Until([&] { return gone->IsActive(); }); }({}));
  World::RunFrame(0);
  EXPECT_FALSE(slot.IsRunning());
  EXPECT_NE(Heard().find("a:late"), std::string::npos);
}

TEST_F(Scene, ASceneLoadDestroysTheOldSceneFirst) {
  auto* old = new Node("old");
  old->Add<Recorder>();
  auto* kept = new Node("kept");
  kept->SurviveSceneLoads();
  Heard();
  World::LoadScene("next", [] { (new Node("new"))->Add<Recorder>(); });
  World::RunFrame(0.1);
  // The load waits for the end of the frame. The old scene is gone before the new one is built,
  // and the new components start in the next frame.
  EXPECT_EQ(Heard(), "old:started old:frame old:late old:disabled old:destroyed new:created new:enabled ");
  EXPECT_EQ(World::Find("kept"), kept);
  EXPECT_EQ(World::SceneName(), "next");
}

TEST_F(Scene, EachSceneIsBuiltUnderItsOwnName) {
  (new Node("old"))->Add<Doer>();
  // It asks for yet another scene when it goes.
  Doer::onDisabled = [](Doer&) { World::LoadScene("second", [] { new Node("b"); }); };
  World::LoadScene("first", [] { new Node("a"); });
  World::RunFrame(0.1);
  EXPECT_EQ(World::SceneName(), "first");
  EXPECT_TRUE(World::Find("a"));
  World::RunFrame(0.1);
  EXPECT_EQ(World::SceneName(), "second");
  EXPECT_TRUE(World::Find("b"));
}

TEST_F(Scene, TemplatesAreReadFromText) {
  // Paths start at the node that holds the component: "row/cell" leads down and ".." to the
  // parent. An unknown field or class doesn't stop the reading.
  auto shape = ReadTemplate(Json::Parse(R"({
    "name": "panel", "active": false,
    "Recorder": {"number": 3, "place": "nowhere", "colour": 1, "friends": ["row", "row/cell"]},
    "children": [
      {"name": "row", "Recorder": {"place": ".."}, "Unknown": {}, "children": [{"name": "cell", "Recorder": {}}]},
      {"name": "Place"}
    ]})"),
                            "panel.json");
  auto* copy = shape->Copy();
  auto recorder = copy->Get<Recorder>();
  EXPECT_EQ(recorder->number, 3);
  EXPECT_EQ(recorder->friends[1]->node, copy->Child("row/cell"));
  EXPECT_EQ(copy->Child("row")->Get<Recorder>()->place, copy);
  EXPECT_FALSE(recorder->place);  // "Place" is told from "place"
  // The copy is inactive like its template, so nothing has been called yet.
  EXPECT_EQ(Heard(), "");
  copy->SetActive(true);
  EXPECT_TRUE(Heard().starts_with("panel:created row:created cell:created "));
}

TEST_F(Scene, ATemplateLacksOnlyWhatIsOptional) {
  // The log is caught for one template at a time, so errors don't mix.
  auto errorsOf = [](const char* json) {
    LogLines log;
    ReadTemplate(Json::Parse(json), "UI/Panel");
    return log.Errors();
  };
  // The hint is missing too, but it is optional.
  EXPECT_EQ(errorsOf(R"({"Panel": {}, "children": [{"name": "Title"}]})"), std::vector<std::string>());
  auto misnamed = errorsOf(R"({"Panel": {}, "children": [{"name": "Titel"}, {"name": "Hint"}]})");
  ASSERT_EQ(misnamed.size(), 1u);
  EXPECT_NE(misnamed[0].find("UI/Panel:1: Panel.myTitle finds no node \"Title\""), std::string::npos) << misnamed[0];
  auto misspelt = errorsOf("{\"name\": \"Panel\",\n \"use\": \"Widgets/Buton\"}");
  ASSERT_EQ(misspelt.size(), 1u);
  EXPECT_NE(misspelt[0].find("UI/Panel:2: there is no widget Buton"), std::string::npos) << misspelt[0];
}

TEST_F(Scene, ATemplateMayNeedAnotherOneOnTheWay) {
  std::unique_ptr<Node> row;
  // The outer template is still being read when this reads another one, and the inner reading must
  // not disturb it. The row is read once and owned by the test, so the pointer stays valid.
  Assets::findPackageTemplate = [&](std::string_view) {
    if (!row) row = ReadTemplate(Json::Parse(R"({"children": [{"name": "cell", "Recorder": {}}]})"), "row.json");
    return row.get();
  };
  auto shape = ReadTemplate(Json::Parse(R"({"Recorder": {},
    "children": [{"name": "title", "Recorder": {"place": "@row", "friends": [".."]}}]})"),
                            "panel.json");
  // The function refers to a local variable and must not outlive this test.
  Assets::findPackageTemplate = {};
  EXPECT_EQ(shape->Child("title")->Get<Recorder>()->place, row.get());
  // The path behind "@row" still has to count from the outer template.
  EXPECT_EQ(shape->Child("title")->Get<Recorder>()->friends[0]->node, shape.get());
}

TEST_F(Scene, PlacesFollowTheParent) {
  auto* parent = new Node("parent");
  auto* child = new Node("child", parent);
  child->SetLocalPosition({0, 0, 1});
  parent->SetLocalRotation(Quaternion::Euler(0, 90, 0));
  parent->SetLocalScale(2);
  // The turn leads z to x, and the scale doubles the distance of 1.
  EXPECT_NEAR(child->Position().x, 2, 1e-5);
  // Leaving the parent keeps the place and the size in the world, so they now show up as local
  // values.
  child->SetParent(nullptr);
  EXPECT_NEAR(child->LocalPosition().x, 2, 1e-5);
  EXPECT_NEAR(child->LocalScale().y, 2, 1e-5);
}

}  // namespace

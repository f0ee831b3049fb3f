/*
 * Drives an Animator through small JSON tables and checks which states it enters and leaves, when
 * calls fire and what the tracks write. Use() reads a table, hangs a Companion on its states and
 * hands it to the animator; RunFrame() or Step() then moves time on. The Companion passes entries
 * and exits to the Witness on the same node, which writes them down in one string. The Witness's
 * one-shot callbacks let a test interfere in the middle of a change. Heard() empties the string,
 * so where it is called decides which events a check covers.
 */
#include "engine/animator.h"

#include <gtest/gtest.h>

#include "engine/last_picture.h"
#include "engine/register_component.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "engine/world.h"

namespace {

class Witness : public Component {
 public:
  std::string heard;
  double share = 0;
  std::function<void()> onShown, onIdleLeft;  // each is called once
  void OnShown() {
    heard += "shown ";
    // Emptied before the call, so a callback that leads back here doesn't run twice.
    if (auto once = std::exchange(onShown, {})) once();
  }
  void Enter(int layer, const Animator::StateInfo& state) { heard += fmt::format("+{}{} ", layer, state.name); }
  void Exit(int layer, const Animator::StateInfo& state) {
    heard += fmt::format("-{}{}@{} ", layer, state.name, state.normalizedTime);
    if (!state.Is("idle")) return;
    if (auto once = std::exchange(onIdleLeft, {})) once();
  }
  MESSAGES(OnShown)
  COMPONENT(Witness, Component, share)
};
REGISTER_COMPONENT(Witness)

// Accompanies every state, and tells the witness of it.
struct Companion : StateBehaviour {
  static Witness& Of(Animator& animator) { return *animator.node->Get<Witness>(); }
  void OnStateEnter(Animator& animator, const Animator::StateInfo& state, int layer) override {
    Of(animator).Enter(layer, state);
  }
  void OnStateExit(Animator& animator, const Animator::StateInfo& state, int layer) override {
    Of(animator).Exit(layer, state);
  }
  COMPONENT(Companion, StateBehaviour)
};
REGISTER_COMPONENT(Companion)

struct Animators : testing::Test {
  void SetUp() override {
    node = new Node("node");
    child = new Node("Panel", node);
    label = child->Add<Label>();
    witness = node->Add<Witness>();
    animator = node->Add<Animator>();
  }
  void TearDown() override { World::ShutDown(); }
  void Use(const char* text) {
    auto table = AnimatorTable::Read(Json::Parse(text));
    std::shared_ptr<Node> behaviours = Node::MakeTemplate("behaviours");
    behaviours->Add<Companion>();
    // The behaviours must be in place before the animator gets the table, or the first entry could
    // go unheard.
    for (auto& layer : table->layers)
      for (auto& state : layer.states) state.behaviours = behaviours;
    animator->table = table;
  }
  std::string Heard() { return std::exchange(witness->heard, {}); }
  Node *node, *child;
  Label* label;
  Witness* witness;
  Animator* animator;
};

TEST_F(Animators, WithoutATableEveryStateIsKnownAndOver) {
  // No table is set, yet code that waits for a state to come and end must be able to go on.
  animator->Play("show");
  World::RunFrame(0.1);
  EXPECT_TRUE(animator->CurrentState().Is("show"));
  EXPECT_TRUE(animator->CurrentState().IsOver());
}

TEST_F(Animators, StatesFollowEachOtherByTheirRules) {
  Use(R"({"parameters": {"open": false}, "states": {
    "idle": {"length": 2, "loop": true, "next": [{"to": "show", "when": "open", "fade": 0.5}]},
    "show": {"length": 1, "calls": [[0.75, "OnShown"]], "next": [{"to": "hide", "atEnd": true}]},
    "hide": {"length": 1}}})");
  // 2.5 seconds of a state that lasts 2 make 1.25; a loop's time counts on instead of starting
  // over at 1.
  for (int i = 0; i < 5; ++i) World::RunFrame(0.5);
  EXPECT_EQ(Heard(), "+0idle ");
  EXPECT_FLOAT_EQ(animator->CurrentState().normalizedTime, 1.25f);
  animator->SetParameter("open", true);
  // The rule takes hold in this frame and show is entered at once, but idle stays current while
  // the fade of 0.5 runs for two more frames. By then idle has run 3.25 seconds, hence 1.625.
  World::RunFrame(0.25);
  EXPECT_EQ(Heard(), "+0show ");
  World::RunFrame(0.25);
  EXPECT_TRUE(animator->CurrentState().Is("idle"));
  EXPECT_TRUE(animator->NextState().Is("show"));
  World::RunFrame(0.25);
  EXPECT_TRUE(animator->CurrentState().Is("show"));
  EXPECT_EQ(Heard(), "-0idle@1.625 ");
  // Show has half a second behind it, so this step reaches both the call at 0.75 and the end at 1;
  // the call comes before the exit.
  World::RunFrame(0.5);
  EXPECT_EQ(Heard(), "shown -0show@1 +0hide ");
  EXPECT_TRUE(animator->CurrentState().Is("hide"));
  animator->Play("missing");  // logged
  EXPECT_TRUE(animator->CurrentState().Is("hide"));
}

TEST_F(Animators, ASlowFrameMissesNoEnd) {
  // drop gives no length and so ends with its last key at 0.5. A rule without conditions waits for
  // that end.
  Use(R"({"states": {"drop": {"tracks": {"Panel:position": [[0, [0, 3, 0]], [0.5, [0, 1, 0]]]}, "next": [{"to": "idle"}]},
    "idle": {"tracks": {"Panel:scale": [[0, 2]]}}}})");
  World::RunFrame(0);
  EXPECT_EQ(child->LocalPosition().y, 3);
  // The step jumps past the end, and the last key must still be written before idle takes over.
  World::RunFrame(0.7);
  EXPECT_TRUE(animator->CurrentState().Is("idle"));
  EXPECT_EQ(child->LocalPosition().y, 1);
}

TEST_F(Animators, ThePlayerSeesHowAPageBeginsThatTookLongToOpen) {
  Use(R"({"states": {"come": {"tracks": {"Panel:scale": [[0, 0], [0.4, 1]]}}}})");
  World::RunFrame(0.05);  // The page opens.
  // A tenth of the long frame counts: 0.05 + 0.5 * 0.1 = 0.1 seconds, a quarter of the way to 0.4.
  // The share is static, so it goes back to 1 afterwards.
  LastPicture::seenShare = 0.1f;
  World::RunFrame(0.5);
  LastPicture::seenShare = 1;
  EXPECT_FLOAT_EQ(child->LocalScale().x, 0.25f);
  World::RunFrame(0.1);
  EXPECT_FLOAT_EQ(child->LocalScale().x, 0.5f);
}

TEST_F(Animators, StandsStillWhenSwitchedOffAndBeginsAnewWhenHidden) {
  Use(R"({"states": {"idle": {}, "hide": {"length": 1, "calls": [[0.5, "OnShown"]]}}})");
  animator->Play("hide");
  World::RunFrame(0.25);
  animator->SetEnabled(false);
  World::RunFrame(1);
  animator->SetEnabled(true);
  EXPECT_EQ(animator->CurrentState().normalizedTime, 0.25f);
  Heard();
  // Hidden from within its own call, the animator drops the state without telling of an exit, and
  // starts with the first state when shown again.
  witness->onShown = [&] { node->SetActive(false); };
  World::RunFrame(0.5);
  EXPECT_EQ(Heard(), "shown ");
  node->SetActive(true);
  EXPECT_EQ(Heard(), "+0idle ");
}

// A row that is covered while it fades in would otherwise stay half transparent.
TEST_F(Animators, WhatIsHiddenOnTheWayIsShownAtTheEndOfIt) {
  Use(R"({"states": {"rest": {}, "come": {"tracks": {"Panel:scale": [[0, 0], [0.2, 1]]}},
    "turn": {"loop": true, "tracks": {"Panel:scale": [[0, 1], [0.2, 2]]}}}})");
  auto scaleAfterHiding = [&](const char* state) {
    animator->Play(state);
    World::RunFrame(0.1);
    node->SetActive(false);
    node->SetActive(true);
    World::RunFrame(0.1);
    return child->LocalScale().x;
  };
  // Hidden half way at 0.5, yet the last key's value is what remains.
  EXPECT_FLOAT_EQ(scaleAfterHiding("come"), 1);
  EXPECT_FLOAT_EQ(scaleAfterHiding("turn"), 1.5f) << "a loop has no end";
}

TEST_F(Animators, WhoHearsOfAChangeMayChangeTheTable) {
  Use(R"({"states": {"idle": {}, "show": {}, "hide": {}}})");
  animator->Play("idle");
  animator->CrossFade("show", 1);
  // Runs inside Play("hide"), between the two exits. CurrentState() makes the new table start its
  // three layers at once, while Play is still busy with the old one; it finishes telling of the
  // old states, but the new layers stay at rest.
  witness->onIdleLeft = [&] {
    Use(R"({"layers": [{"states": {"rest": {}}}, {"states": {"rest": {}}}, {"states": {"rest": {}}}]})");
    animator->CurrentState();
  };
  Heard();
  animator->Play("hide");
  EXPECT_EQ(Heard(), "-0idle@1 +0rest +1rest +2rest -0show@1 +0hide ");
  EXPECT_TRUE(animator->CurrentState().Is("rest"));
}

TEST_F(Animators, ACallMayChangeTheTable) {
  // The step of 0.75 passes both calls, but the first replaces the table, so the second is dropped
  // and "shown" is heard once.
  Use(R"({"states": {"idle": {"length": 1, "calls": [[0.5, "OnShown"], [0.6, "OnShown"]]}}})");
  World::RunFrame(0);
  witness->onShown = [&] {
    Use(R"({"layers": [{"states": {"rest": {}, "hide": {"length": 2}}}, {"states": {"rest": {}}}, {"states": {"rest": {}}}]})");
    animator->Play("hide");
  };
  Heard();
  World::RunFrame(0.75);
  EXPECT_EQ(Heard(), "shown +0rest +1rest +2rest -0rest@1 +0hide ");
  EXPECT_TRUE(animator->CurrentState().Is("hide"));
}

TEST_F(Animators, WhatARoutineShowsIsDrawnAsItsStateBegins) {
  Use(R"({"states": {"grow": {"tracks": {"scale": [[0, 0], [1, 1]]}}}})");
  node->SetActive(false);
  auto* clock = (new Node("clock"))->Add<Witness>();
  clock->After(0, [this] { node->SetActive(true); });
  while (!node->IsActive()) World::RunFrame(0.1);
  // Without a pose written in the same frame, the node would be drawn once at full size.
  EXPECT_EQ(node->LocalScale(), Vector3(0, 0, 0));
}

TEST_F(Animators, TracksWriteMembersByName) {
  Use(R"({"layers": [{"states": {"rest": {}, "grow": {"tracks": {
    "Panel:scale": [[0, 0.5], [1, 1.5]], "Panel:Label.color": [[0, "#FF0000"], [1, "#0000FF"]],
    "Panel:Label.text": [[0, "low"], [0.5, "high"]], "Panel:rect.size": [[0, [10, 20]], [1, [30, 20]]],
    "position": [[0, [0, 0, 0]], [1, [0, 8, 0]]], "Witness.share": [[0, 0], [1, 0.5]]}}}}]})");
  animator->Play("grow");
  animator->Step(0);
  EXPECT_EQ(child->LocalScale(), Vector3(0.5f, 0.5f, 0.5f));
  EXPECT_EQ(label->text, "low");
  // Numbers, colours and vectors are blended between keys, while a text switches at its key, here
  // exactly at 0.5.
  World::RunFrame(0.5);
  EXPECT_EQ(child->LocalScale(), Vector3(1, 1, 1));
  EXPECT_EQ(label->color, Color(0.5f, 0, 0.5f, 1));
  EXPECT_EQ(label->text, "high");
  EXPECT_EQ(child->rect->Size(), Vector2(20, 20));
  EXPECT_EQ(node->LocalPosition(), Vector3(0, 4, 0));
  EXPECT_EQ(witness->share, 0.25);
  // Starts at 0.75, and a step of no time writes that pose: 10 + 0.75 * 20 = 25.
  animator->Play("grow", 0, 0.75f);
  animator->Step(0);
  EXPECT_EQ(child->rect->Size(), Vector2(25, 20));
}

TEST_F(Animators, AStateLikeAnotherMayHaveItsOwnSpeed) {
  Use(R"({"parameters": {"pace": 3}, "states": {
    "walk": {"length": 10, "speed": "pace"}, "run": {"like": "walk", "speed": 2}, "limp": {"like": "run", "speed": "pace"}}})");
  // One second at speed 3 is 3 of 10. A state's own speed replaces the inherited one and isn't
  // multiplied with it.
  for (auto [state, share] : {std::pair{"walk", 0.3f}, {"run", 0.2f}, {"limp", 0.3f}}) {
    animator->Play(state);
    animator->Step(1);
    EXPECT_FLOAT_EQ(animator->CurrentState().normalizedTime, share) << state;
  }
}

TEST_F(Animators, AStateLikeAnotherMayMoveTheSameMemberElsewhere) {
  Use(R"({"states": {"rest": {}, "low": {"tracks": {"Panel:scale": [[0, 2]], "Witness.share": [[0, 1]]}},
    "high": {"like": "low", "tracks": {"Witness.share": [[0, 3]]}}}})");
  animator->CrossFade("high", 1);
  animator->Step(0.5f);
  // Half way from 0 to the state's own 3; the inherited track to 1 is gone. The scale still comes
  // from low, half way from 1 to 2.
  EXPECT_EQ(witness->share, 1.5);
  EXPECT_EQ(child->LocalScale().x, 1.5f);
}

TEST_F(Animators, ATrackForNothingIsAnError) {
  for (const char* track : {"Panel:postion", "Panel:Label", "Label.colour", "rect.width"}) {
    auto table = Json::Parse(fmt::format(R"({{"states": {{"rest": {{"tracks": {{"{}": [[0, 1]]}}}}}}}})", track));
    EXPECT_THROW(AnimatorTable::Read(table), JsonError) << track;
  }
}

TEST_F(Animators, AllNumbersOfAStateFadeIn) {
  Use(R"({"states": {"rest": {}, "grow": {"tracks": {"Witness.share": [[0, 1]]}}}})");
  animator->CrossFade("grow", 1);
  animator->Step(0.25f);
  // rest has no track for it, so the fade starts from the value the member already has: 0 + 0.25 *
  // 1.
  EXPECT_EQ(witness->share, 0.25);
}

}  // namespace

// What moves nodes: animators with rest poses, tweens, spring bones and the capsule walker; and rays.

#include <gtest/gtest.h>

#include "engine/physics.h"
#include "engine/spring_bone.h"

namespace {

// Filled by the components below in the order of their calls, so that one comparison checks both
// the calls and their order.
std::string sTold;

// Notes "+word" when its state begins and "-word" when it ends. The word comes from the table of
// the animator.
struct TellingState : StateBehaviour {
  Text word;
  void OnStateEnter(Animator&, const Animator::StateInfo&, int) override { sTold += "+" + word; }
  void OnStateExit(Animator&, const Animator::StateInfo&, int) override { sTold += "-" + word; }
  COMPONENT(TellingState, StateBehaviour, word)
};
REGISTER_COMPONENT(TellingState)

struct StartsLate : Component {
  void Started() override { sTold += "late"; }
  COMPONENT(StartsLate, Component)
};
// The -1 puts this class before StartsLate, which sets no order of its own.
struct StartsEarly : Component {
  static constexpr int32_t kStartOrder = -1;
  void Started() override { sTold += "early "; }
  COMPONENT(StartsEarly, Component)
};
REGISTER_COMPONENT(StartsLate)
REGISTER_COMPONENT(StartsEarly)

struct Motion : testing::Test {
  // Clearing comes last, so that whatever is told while the world shuts down doesn't reach the
  // next test.
  ~Motion() override {
    World::ShutDown();
    sTold.clear();
  }
  // The template is gone when this returns; the copy lives in the world until that is shut down.
  static Node* Make(const char* text) { return ReadTemplate(Json::Parse(text), "test")->Copy(); }
};

TEST_F(Motion, ClassesStartInTheirOrder) {
  // The late one sits on the parent and would come first if the tree decided.
  Make(R"({"StartsLate": {}, "children": [{"StartsEarly": {}}]})");
  World::RunFrame(0.1);
  EXPECT_EQ(sTold, "early late");
}

TEST_F(Motion, ARelativeTableCountsFromTheRestPoseAndReturnsToIt) {
  // Positions in a relative table are added to the rest pose, and scales multiply it. "jump_gun"
  // is a second name for "jump", so both use the same tracks and tell the same word.
  Node* model = Make(R"({"children": [{"name": "Hip", "position": [0, 2, 0], "scale": 2}], "Animator": {"table": {
    "relative": true, "next": [{"to": "idle", "when": "tired"}], "states": {
      "idle": {},
      "jump": {"smooth": true, "speed": "pace", "behaviours": {"TellingState": {"word": "jump"}},
               "tracks": {"Hip:position": [[0, [0, 0, 0]], [1, [0, 1, 0]]], "Hip:scale": [[0, 1.5]]}},
      "jump_gun": "jump"}}}})");
  auto& animator = *model->Get<Animator>();
  Node& hip = *model->Child("Hip");
  animator.SetParameter("pace", 0.5f);
  animator.Play("jump_gun");
  World::RunFrame(0.5);
  // At half speed, 0.5 seconds lead to 0.25 in the track. Smoothing gives 3 * 0.25² - 2 * 0.25³ =
  // 0.15625, on top of the resting height of 2. The scale is 2 * 1.5.
  EXPECT_NEAR(hip.LocalPosition().y, 2.15625f, 1e-4);
  EXPECT_EQ(hip.LocalScale().x, 3);
  animator.CrossFade("idle", 1);
  World::RunFrame(0.5);
  // Halfway through the fade the scale is halfway between 3 and the resting 2.
  EXPECT_NEAR(hip.LocalScale().x, 2.5f, 1e-4);
  World::RunFrame(0.6);
  animator.Play("jump");
  // The transition of the whole table leads to "idle" from any state, so the jump ends within the
  // next frame and the hip is exactly at rest. "idle" has no behaviour and tells nothing.
  animator.SetParameter("tired", 1);
  World::RunFrame(0.1);
  EXPECT_EQ(hip.LocalPosition(), (Vector3{0, 2, 0}));
  EXPECT_EQ(sTold, "+jump-jump+jump-jump");
}

TEST_F(Motion, AnAnimatorOutOfSightRestsAsItsCullingSays) {
  Node* model = Make(
      R"({"MeshRenderer": {}, "Animator": {"table": {"states": {"grow": {"tracks": {"scale": [[0, 1], [1, 3]]}}}}}})");
  auto& animator = *model->Get<Animator>();
  // No camera sees the renderer. The first setting stops the clock too, the second lets it run
  // without moving the node.
  for (auto culling : {Animator::Culling::CullCompletely, Animator::Culling::CullUpdateTransforms}) {
    animator.culling = culling;
    World::RunFrame(0.25);
  }
  EXPECT_EQ(model->LocalScale().x, 1);
  animator.culling = Animator::Culling::AlwaysAnimate;
  World::RunFrame(0.25);
  // The scale grows from 1 to 3 in a second, so 2 means that 0.5 seconds have counted: the second
  // frame and this one. Had the first counted as well, it would be 2.5.
  EXPECT_EQ(model->LocalScale().x, 2);
}

TEST(Curves, AreReadInPlaceOrByTheirPath) {
  // The reader is shared by the whole program, so the old one is kept and put back at the end.
  auto before = std::exchange(
      Assets::read, [](std::string_view path) { return path == "pop" ? Text("[[0, 0], [1, 4], [3, 0]]") : Text(); });
  auto curve = AnimationCurve::Read("pop");
  // Between its keys the curve is straight: a quarter of the way to 4 is 1, and so is three
  // quarters of the way from 4 back to 0.
  EXPECT_FLOAT_EQ(curve.Evaluate(0.25f), 1);
  EXPECT_FLOAT_EQ(curve.Evaluate(2.5f), 1);
  EXPECT_THROW(AnimationCurve::Read("lost"), JsonError);
  // Two keys at the same time are refused.
  EXPECT_THROW(AnimationCurve::Read(Json::Parse("[[1, 0], [1, 4]]")), JsonError);
  Assets::read = before;
}

TEST_F(Motion, ASpringBoneLagsAndComesToRest) {
  Node* head = Make(R"({"children": [{"name": "Ear", "SpringBone": {}}]})");
  Node& ear = *head->Child("Ear");
  head->SetPosition({5, 0, 0});
  World::RunFrame(0.03);
  // The sudden move tilts the ear 50 degrees against the direction of the head; the factor turns
  // degrees into radians. Six seconds later it stands upright again.
  EXPECT_NEAR(ear.Up().x, -std::sin(50 * 0.0174533f), 0.02f);
  for (int i = 0; i < 200; ++i) World::RunFrame(0.03);
  EXPECT_NEAR(ear.Up().y, 1, 1e-3);
}

TEST_F(Motion, RaysAndWalkersMeetColliders) {
  // The floor's upper side is at 0. The wall is turned, so its thin side faces the walker and
  // begins at 3.9. The ball's upper side is at 4.
  Node* level = Make(R"({"children": [
    {"name": "Floor", "position": [0, -1, 0], "scale": [40, 2, 40], "BoxCollider": {}},
    {"name": "Wall", "position": [4, 1, 0], "rotation": [0, 90, 0], "BoxCollider": {"size": [20, 2, 0.2]}},
    {"name": "Ball", "layer": "Buttons", "position": [-6, 3, 0], "scale": 2, "BoxCollider": {}},
    {"name": "Walker", "position": [0, 0.5, 0], "CharacterController": {}}]})");
  // The direction has a length of 2, yet distances come out in units of the world: from 10 down to
  // 4 is 6. A reach of 5 therefore ends too early.
  Ray down{{-6, 10, 0}, {0, -2, 0}};
  EXPECT_EQ(Physics::Raycast(down, 100)->collider->node->name, "Ball");
  EXPECT_NEAR(Physics::Raycast(down, 100)->distance, 6, 1e-4);
  EXPECT_NEAR(Physics::Raycast(down, 100, Layers::Mask({"Default"}))->point.y, 0, 1e-4);
  EXPECT_FALSE(Physics::Raycast(down, 5));

  auto& walker = *level->GetBelow<CharacterController>();
  walker.Move({10, -2, 3});
  // The wall stops the walker 0.5 before its face, at 3.4, while the sideways part of 3 is kept
  // whole. The floor ends the fall at 0.
  EXPECT_LT(Vector3::Distance(walker.node->Position(), {3.4f, 0, 3}), 0.01f);
  EXPECT_TRUE(walker.IsGrounded());
}

}  // namespace

// Tweens, and the effects that are made of them or move by the same clock.

#include "lists.h"
#include "ui/effects/attract_effect.h"
#include "ui/effects/button_effect.h"
#include "ui/effects/effect_lists.h"
#include "ui/effects/show_effects.h"
#include "ui/effects/tween_kinds.h"
#include "ui/effects/widget_sound.h"
#include "ui/texts/value_texts.h"
#include "ui/widgets/countdown_ui.h"

namespace {

std::string sHeard;
// Reading also empties the log, so each expectation covers only what was heard since the previous
// call.
std::string Heard() { return std::exchange(sHeard, {}); }

// What the presentation's sounds look like from here.
class EnableSound : public WidgetSound {
 public:
  Text myClip;
  float myVolume = 1;
  // A played clip named "ding" is logged as "(ding) " and a stopped one as "(-ding) ".
  void Play() override { sHeard += "(" + myClip + ") "; }
  void Stop() override { sHeard += "(-" + myClip + ") "; }
  COMPONENT(EnableSound, WidgetSound, myClip, myVolume)
};
REGISTER_COMPONENT(EnableSound)

struct Tweens : ListTest {
  static void Seconds(double seconds) {
    // The time is cut into ten equal frames, so tweens and timers pass through steps in between
    // instead of jumping to their end. Seconds(1) runs ten frames of 0.1 s.
    for (int i = 0; i < 10; ++i) World::RunFrame(seconds / 10);
  }
};

TEST_F(Tweens, PlayThereAndBack) {
  auto* node = Make(R"({"rect": {}, "UGUITweenPosition": {"to": [100, 0, 0], "autoPlay": false, "delay": 1}})");
  auto tween = node->Get<UGUITweenPosition>();
  auto* other = node->Add<UGUITweenScale>();
  // With no duration this tween ends inside PlayForward, so a second tween finishes while the
  // first is still calling its listeners. Afterwards `current` must name the outer tween again, or
  // the next listener logs "? ".
  other->duration = 0;
  // A listener that throws must not keep the later ones from being called. It shows up as the
  // single logged error expected below.
  tween->onFinished.Add(this, [] { throw std::runtime_error("listener"); });
  tween->onFinished.Add(this, [=] { other->PlayForward(); });  // comes to its end at once
  tween->onFinished.Add(this, [=] { sHeard += UGUITweener::current == tween ? "finished " : "? "; });
  // The list of listeners is replaced while it is being walked. The new listener stays silent in
  // this run and is the only one left for the next, hence "end finished " first and "end next "
  // later.
  tween->onFinished.Add(this, [=] { tween->SetOnFinished(tween.get(), [] { sHeard += "next "; }); });
  // This event is shared by all tweens, so the handler compares addresses to leave out the scale
  // tween. It is cleared at the end of the test because its captures would otherwise outlive the
  // test.
  UGUITweener::OnTweenEnd.Add(this, [=](UGUITweener& ended) { sHeard += &ended == tween.get() ? "end " : ""; });
  // Without autoPlay nothing moves, and the delay doesn't run down before PlayForward is called.
  Seconds(1);
  EXPECT_EQ(node->LocalPosition().x, 0);
  tween->PlayForward();
  Seconds(0.95);
  EXPECT_EQ(node->LocalPosition().x, 0);
  // 0.95 s was still within the delay of 1 s. Now 1.45 s have passed, 0.45 s of them in motion, so
  // the node is near the middle but not at either end.
  Seconds(0.5);
  EXPECT_GT(node->LocalPosition().x, 30);
  EXPECT_LT(node->LocalPosition().x, 70);
  Seconds(0.7);
  EXPECT_EQ(node->LocalPosition().x, 100);
  EXPECT_FALSE(tween->IsEnabled());
  EXPECT_FALSE(UGUITweener::current);
  EXPECT_EQ(Heard(), "end finished ");
  EXPECT_EQ(log.Errors().size(), 1u);
  tween->delay = 0;
  tween->PlayReverse();
  Seconds(1.2);
  EXPECT_EQ(node->LocalPosition().x, 0);
  EXPECT_EQ(Heard(), "end next ");
  UGUITweener::OnTweenEnd.Clear();
}

TEST_F(Tweens, EaseAndBend) {
  auto* node = Make(R"({"rect": {}, "Picture": {}})");
  auto* scale = node->Add<UGUITweenScale>();
  auto* alpha = node->Add<UGUITweenAlpha>();
  std::initializer_list<UGUITweener*> both = {scale, alpha};
  for (auto* tween : both) tween->SetEnabled(false);
  // Going from 0 to 1 makes the node's scale equal to the bent factor itself, so the table can
  // list the curve's values directly. Both tweens are disabled, so only the calls of Sample move
  // them.
  scale->from = {};
  scale->to = {1, 1, 1};
  struct Case {
    TweenMethod method;
    bool steep;
    float factor, value;
  };
  // The sine curves can be checked by hand: EaseIn at 0.5 is 1 - sin(45°) = 0.292893, and its
  // steeper form is the square of that, 0.085786. EaseOut mirrors both. A factor of -3 is clamped
  // to 0. BounceOut at 0.454546 is 1 minus BounceIn at 0.545454, so 1 - 0.75 = 0.25.
  for (auto& [method, steep, factor, value] : {Case{TweenMethod::Linear, false, 0.3f, 0.3f},
                                               {TweenMethod::Linear, false, -3, 0},
                                               {TweenMethod::EaseIn, false, 0.5f, 0.292893f},
                                               {TweenMethod::EaseIn, true, 0.5f, 0.085786f},
                                               {TweenMethod::EaseOut, false, 0.5f, 0.707107f},
                                               {TweenMethod::EaseOut, true, 0.5f, 0.914214f},
                                               {TweenMethod::EaseInOut, false, 0.25f, 0.090845f},
                                               {TweenMethod::EaseInOut, true, 0.25f, 0.016506f},
                                               {TweenMethod::BounceIn, false, 0.545454f, 0.75f},
                                               {TweenMethod::BounceIn, false, 1, 1},
                                               {TweenMethod::BounceOut, false, 0.454546f, 0.25f}}) {
    scale->method = method;
    scale->steeperCurves = steep;
    scale->Sample(factor, /*isFinished=*/false);
    EXPECT_NEAR(node->LocalScale().x, value, 1e-4) << static_cast<int>(method) << steep;
  }
  scale->method = TweenMethod::Linear;
  alpha->from = 0;
  for (auto* tween : both) {
    // Each key holds time, value and the slopes before and after it. The first half is a straight
    // line, as both slopes are 1.2 / 0.5 = 2.4, so a factor of 0.25 gives 0.6. The peak of 1.2
    // lies beyond the end value: a scale follows it, while an alpha stops at 1.
    tween->animationCurve.keys = {{0, 0, 0, 2.4f}, {0.5f, 1.2f, 2.4f, 0}, {1, 1, 0, 0}};
    tween->Sample(0.5f, /*isFinished=*/false);
  }
  EXPECT_NEAR(node->LocalScale().x, 1.2f, 1e-5);  // beyond its end
  EXPECT_EQ(node->Get<Picture>()->color.a, 1);
  scale->Sample(0.25f, /*isFinished=*/false);
  EXPECT_NEAR(node->LocalScale().x, 0.6f, 1e-5);
  // Begin takes the tween that is already on the node instead of adding a second. With a duration
  // of 0 it sets the end value at once and leaves the tween disabled.
  EXPECT_EQ(UGUITweenAlpha::Begin(*node, 0, 0.5f), alpha);
  EXPECT_EQ(node->Get<Picture>()->color.a, 0.5f);
  EXPECT_FALSE(alpha->IsEnabled());
}

TEST_F(Tweens, DelaysCountAcrossHiding) {
  auto* node = Make(R"({"rect": {}, "UGUITweenScale": {"delay": 3}, "SetTweenerDelay": {}})");
  Seconds(1);
  node->SetActive(false);
  // Hiding the node leaves the rest of the delay in the field, 3 - 1 = 2, so the wait can go on
  // from there. The tolerance allows for the rounding of frame times.
  EXPECT_NEAR(node->Get<UGUITweener>()->delay, 2, 0.01);
  Seconds(1);
  node->SetActive(true);
  Seconds(5);
  node->SetActive(false);
  // Five seconds are more than what was left, and the field ends at exactly 0 rather than below
  // it.
  EXPECT_EQ(node->Get<UGUITweener>()->delay, 0);
}

TEST_F(Tweens, ManyNodesShareTheEffectsOfOneTemplate) {
  auto* node = Make(R"({"rect": {}, "Picture": {}, "UIEnableEffectPrefab": {"myPrefab": "Shape"}, "children": [
    {"name": "Shape", "active": false, "rect": {}, "UIEnableEffect": {"myTweenerList": [".", "."]},
      "UGUITweenAlpha": {"from": 0, "duration": 0.5, "autoPlay": false}, "EnableSound": {"myClip": "ding", "myVolume": 0.5},
      "UGUITweenScale": {"from": [0.5, 0.5, 0.5], "duration": 0.5, "autoPlay": false}}]})");
  auto alpha = [=] { return node->Get<Picture>()->color.a; };
  // The start values must be in place as soon as the node is made, before a frame has run, or it
  // would flash up at full size and opacity.
  EXPECT_EQ(alpha(), 0);
  EXPECT_EQ(node->LocalScale().x, 0.5f);
  // The sound is copied from the template with its settings: 0.5, not the default volume of 1.
  EXPECT_EQ(node->Get<EnableSound>()->myVolume, 0.5f);
  Seconds(1);
  EXPECT_EQ(alpha(), 1);
  EXPECT_EQ(node->LocalScale().x, 1);
  node->SetActive(false);
  node->SetActive(true);
  // Showing the node again starts the effect over, so the alpha is below 1 before the next frame.
  EXPECT_LT(alpha(), 1);
}

TEST_F(Tweens, ButtonsShrinkWhileTheyArePressed) {
  auto* node = Make(R"({"use": "Widgets/Button", "ButtonEffectPrefab": {"myPrefab": "Shape"}, "children": [
    {"name": "Shape", "active": false, "rect": {}, "ButtonEffect": {"myDownTweener": "Down", "myUpTweener": "Up"}, "children": [
      {"name": "Down", "rect": {}, "UGUITweenScale": {"to": [0.9, 0.9, 1], "duration": 0.1, "autoPlay": false}},
      {"name": "Up", "rect": {}, "UGUITweenScale": {"duration": 0.1, "autoPlay": false}}]}]})");
  // The scale is changed before InitSourceScale, which takes the present scale as the base of the
  // effect. Pressed, the button is 2 * 0.9 = 1.8, and released it returns to 2 rather than to 1.
  node->SetLocalScale(2);
  node->Get<ButtonEffect>()->InitSourceScale();
  Seconds(0.5);
  Input::Press(Middle(*node));
  Seconds(0.5);
  EXPECT_FLOAT_EQ(node->LocalScale().x, 1.8f);
  Input::Release();
  Seconds(0.5);
  EXPECT_FLOAT_EQ(node->LocalScale().x, 2);
  // A button that can't be used keeps its size even while it is held down.
  node->Get<Button>()->interactable = false;
  Input::Press(Middle(*node));
  Seconds(0.5);
  EXPECT_FLOAT_EQ(node->LocalScale().x, 2);
}

TEST_F(Tweens, PanelsFoldAtAClick) {
  auto* node =
      Make(R"({"rect": {"size": [100, 100]}, "Graphic": {}, "UGUITweenPosition": {"to": [0, 50, 0], "duration": 0.1},
    "ExpandUI": {"myExpandTween": ".", "myClickArea": ".", "myDefaultExpand": true, "myPlayWhenStart": true, "myPlayDelay": 0.5}})");
  Seconds(0.4);
  node->SetActive(false);  // The movement begins anew when the panel is shown again.
  node->SetActive(true);
  Seconds(0.4);
  // 0.8 s have passed in all, more than the delay of 0.5 s, but only 0.4 s since the panel was
  // shown again.
  EXPECT_EQ(node->LocalPosition().y, 0);
  for (float y : {50.f, 0.f, 50.f}) {
    Seconds(1);
    EXPECT_EQ(node->LocalPosition().y, y);
    // The middle is worked out for each click because the panel has moved by then. Each click
    // turns the movement round, from 50 to 0 and back.
    Input::Press(Middle(*node));
    Input::Release();
  }
}

TEST_F(Tweens, FieldsBlinkForAWhile) {
  auto* node = Make(
      R"({"rect": {}, "UGUITweenPosition": {"to": [100, 0, 0], "duration": 0.18, "style": "PingPong", "autoPlay": false},
    "UGUITweenController": {"myTweener": ".", "myPlayTime": 1}})");
  auto blink = node->Get<UGUITweenController>();
  blink->BeginPlay();
  Seconds(0.7);
  blink->BeginPlay();  // counts anew
  Seconds(0.9);
  // 1.6 s after the first call but only 0.9 s after the second, the field still blinks, so the
  // play time of 1 s counts from the latest call.
  EXPECT_NE(node->LocalPosition().x, 0);
  Seconds(0.2);
  // After 1.1 s a swing of 0.18 s would be somewhere on its way. Exactly 0 shows that stopping
  // puts the field back at its start.
  EXPECT_EQ(node->LocalPosition().x, 0);
  EXPECT_FALSE(node->Get<UGUITweener>()->IsEnabled());
}

TEST_F(Tweens, PiecesFlyToTheirTarget) {
  auto* purse = new Node("Purse");
  purse->SetPosition({300, 0, 0});
  // Both ways of flying, straight and along a curve, must report the same events. The curve may
  // end up to 30 units from the target.
  for (bool curve : {false, true}) {
    auto* node =
        Make(R"({"rect": {}, "AttractEffect": {"myObj": ["Coin"], "mySpeed": 400, "myAcc": 2000, "myMaxSpd": 900,
      "myMaxCount": 4, "myMaxDefDist": 50, "myInitDelay": 0.05}, "children": [{"name": "Coin", "rect": {}}]})");
    auto effect = node->Get<AttractEffect>();
    *static_cast<bool*>(effect->GetClass().FindMember("myPlayerBezier")->AddressIn(effect.get())) = curve;
    effect->OnArrived.Add(this, [] { sHeard += "coin "; });
    effect->OnEnd.Add(this, [] { sHeard += "end "; });
    World::RunFrame(0.02);
    effect->Play(9, nullptr, *purse);
    // Nine pieces were asked for, but myMaxCount lets only four fly.
    EXPECT_EQ(effect->myRemainCount(), 4);
    // Playing again ends the flight under way first: one "end " without any "coin ", and then only
    // the three new pieces arrive.
    effect->Play(3, nullptr, *purse);
    EXPECT_EQ(Heard(), "end ");
    Frames(150);
    EXPECT_EQ(Heard(), "coin coin coin end ");
    EXPECT_NEAR(node->Child("Coin")->Position().x, 300, curve ? 30 : 0.1);
    effect->Play(2, nullptr, *purse);
    Frames(2);
    node->SetActive(false);
    EXPECT_EQ(Heard(), "end ");
    // Stopping from inside the arrival event must not report the end twice.
    effect->OnArrived.Add(effect.get(), [=] { effect->Stop(); });
    effect->Play(1, nullptr, *purse);
    Frames(150);
    EXPECT_EQ(Heard(), "coin end ");
  }
}

TEST_F(Tweens, CountersCount) {
  auto* node = Make(R"({"rect": {}, "Label": {}, "RollIntText": {"myText": "."}, "EnableSound": {"myClip": "beep"},
    "CountdownUI": {"myText": ".", "myFormat": "mm:ss", "mySoundTimeList": [61], "mySoundList": ["."]}})");
  // This is a reference to the label's own text, so it follows the counters, and assigning to it
  // below changes the label.
  auto& text = node->Get<Label>()->text;
  auto countdown = node->Get<CountdownUI>();
  std::string shown;
  countdown->StartCountdown(62);
  for (int i = 0; i < 3; ++i) {
    shown += text + " ";
    Seconds(1.01);
  }
  EXPECT_EQ(shown, "01:02 01:01 01:00 ");
  EXPECT_EQ(Heard(), "(beep) ");
  countdown->StartCountdown(0);
  Seconds(3);
  EXPECT_EQ(text, "00:00");
  text = "soon";
  countdown->StartCountdown(-1);  // its time is over already
  Seconds(1);
  EXPECT_EQ(text, "soon");
  countdown->StartCountdown(69);  // late frames, and a long one, cost it nothing
  // 1010 frames of 0.041 s are 41.41 s, and 69 - 41 leaves 28. If each tick dropped its remainder,
  // a second would take 25 frames, only 40 would be counted and the text would read 00:29.
  for (int i = 0; i < 1010; ++i) World::RunFrame(0.041);
  EXPECT_EQ(text, "00:28");
  // This one frame spans several seconds, and all must be counted: 48.93 s in total, so 69 - 48 =
  // 21.
  World::RunFrame(7.5);
  World::RunFrame(0.02);
  EXPECT_EQ(text, "00:21");

  auto roll = node->Get<RollIntText>();
  roll->Init(0);
  Seconds(0.1);
  // A float holds every whole number only up to 16,777,216 and would turn this one into
  // 20,000,000. The last step must therefore show the exact integer.
  roll->UpdateValue(20'000'001);  // more than a float holds
  Seconds(0.2);
  EXPECT_NE(text, "0");
  EXPECT_NE(text, "20000001");
  Seconds(0.5);
  EXPECT_EQ(text, "20000001");
  roll->UpdateValue(0);
  roll->Init(7);  // ends what rolls
  Seconds(0.2);
  EXPECT_EQ(text, "7");
  roll->UpdateValue(5);
  // Hiding the node in mid-roll jumps to the target, so the label isn't left with a number in
  // between.
  node->SetActive(false);
  EXPECT_EQ(text, "5");
}

}  // namespace

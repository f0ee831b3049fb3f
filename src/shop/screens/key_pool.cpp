// The screens of the key pool. It fills with keys by itself: fast up to a first mark, then slowly up to a second one.
// Matches pay the keys out.

#include "account/console_info_recorder.h"
#include "account/me.h"
#include "collection/screens/item_parts.h"
#include "engine/animator.h"
#include "engine/renderer.h"
#include "lobby/lobby_ui_root.h"
#include "model/formula.h"
#include "shop/shop_requests.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/attract_effect.h"
#include "ui/windows/window_name.h"

static int32_t FirstMark() { return Me().GetProp(PlayerPropType::KeyPoolMax); }
static int32_t SecondMark() { return Me().GetProp(PlayerPropType::KeyPoolMax2); }
static void OpenWindow() { WindowManager::Instance()->Popup(WindowName::KEY_POOL_INFO_PANEL); }

// One bar goes up to the first mark, and another one from there to the second.
static void ShowOnSliders(int32_t value, Slider& first, Slider& second) {
  first.SetRange(0, static_cast<float>(std::max(1, FirstMark())));
  first.SetValue(static_cast<float>(value));
  second.SetRange(0, static_cast<float>(std::max(1, SecondMark() - FirstMark())));
  second.SetValue(static_cast<float>(value - FirstMark()));
}

// If the pool has gained something that nobody has shown yet, lets keys fly to `target`: one for each `perPiece` of the
// gain.
static void PlayGain(AttractEffect& effect, float perPiece, Node& target) {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  if (!recorder.myKeyPoolUpdated) return;
  recorder.myKeyPoolUpdated = false;
  int pieces = std::max(1, ClampTo<int>(recorder.myKeyPoolAdd / perPiece));
  // They burst out of the target and fall back to it.
  effect.Play(pieces, &target, target);
}

// ---- its window

class KeyPoolInfoPanel : public PlayerUIBase {
 public:
  void RefreshUI();
  void BuyKeyPoolHandler();

  void Created() override { myBuyKeyPoolBtn->OnClick.Add(this, &KeyPoolInfoPanel::BuyKeyPoolHandler); }
  void Enabled() override { Run(Follow()); }
  COMPONENT(KeyPoolInfoPanel, PlayerUIBase, myAwardCountText, myAwardLimitText, myRecoverText, myBuyKeyPoolCostText,
            myBuyKeyPoolAmountText, myBuyKeyPoolBtn, mySlider, mySlider2, myNormalColor, myOverflowColor, myFullColor,
            myPowerOverflowColor, myValueChangeEffect, myEffectSlot, myTopLimitText)

 private:
  void HandlePlayerUpdate() override;
  Routine Follow();

  Weak<Label> myTopLimitText;  // The other limit is the mark from which on the pool fills more slowly.
  Weak<Label> myAwardCountText, myAwardLimitText, myRecoverText, myBuyKeyPoolCostText, myBuyKeyPoolAmountText;
  Weak<Button> myBuyKeyPoolBtn;
  SingleRequest myRequest;
  Weak<Slider> mySlider, mySlider2;
  Color myNormalColor, myOverflowColor, myFullColor, myPowerOverflowColor;
  Weak<Node> myValueChangeEffect, myEffectSlot;
  int32_t myPreKeyPoolValue = 0;  // the last KeyPoolUpdateValue
};
REGISTER_COMPONENT(KeyPoolInfoPanel)

// Called for each new record of the player, which has no listeners yet.
void KeyPoolInfoPanel::HandlePlayerUpdate() {
  // KeyPoolUpdateValue is what the servers have told last. That the pool fills by itself doesn't change it.
  myPreKeyPoolValue = ClampTo<int32_t>(Me().KeyPoolUpdateValue);
  Me().OnKeyPoolUpdate.Add(this, [this](Player& player, float, float) {
    constexpr float kEffectTime = 2;  // seconds
    auto value = ClampTo<int32_t>(player.KeyPoolUpdateValue);
    bool hasChanged = value != myPreKeyPoolValue;
    myPreKeyPoolValue = value;
    auto* effect = hasChanged && IsActive() ? ItemParts::ShowCopy(myValueChangeEffect, myEffectSlot) : nullptr;
    if (effect) effect->Destroy(kEffectTime);
    RefreshUI();
  });
  RefreshUI();
}

// The pool fills by itself, which no event tells.
Routine KeyPoolInfoPanel::Follow() {
  for (;;) {
    RefreshUI();
    co_await Seconds(1);
  }
}

void KeyPoolInfoPanel::RefreshUI() {
  if (!MeManager::MainPlayer()) return;
  auto value = ClampTo<int32_t>(Me().KeyPool());
  ShowOnSliders(value, *mySlider, *mySlider2);
  myAwardCountText->text = ToText(value);
  myAwardCountText->color = value < FirstMark() ? myNormalColor : myPowerOverflowColor;
  Parts::SetText(myAwardLimitText, ToText(FirstMark()));
  myTopLimitText->text = ToText(SecondMark());

  int32_t keysPerHour = 0;
  if (value < FirstMark()) {
    keysPerHour = Me().GetProp(PlayerPropType::KeyPoolSpd);
    myRecoverText->color = myNormalColor;
  } else if (value < SecondMark()) {
    keysPerHour = Me().GetProp(PlayerPropType::KeyPoolSpd2);
    myRecoverText->color = myOverflowColor;
  } else {  // The pool is full.
    myRecoverText->color = myFullColor;
  }
  myRecoverText->text = ToText(keysPerHour);

  myBuyKeyPoolAmountText->text = LanguageManager::GetText("KeyPoolInfoPanel.buy_amount", Formula::BUY_KEY_POOL_AMOUNT);
  myBuyKeyPoolCostText->text = ToText(Formula::BUY_KEY_POOL_COST);
}

void KeyPoolInfoPanel::BuyKeyPoolHandler() {
  if (Me().KeyPoolBuyTimesToday() >= Formula::BUY_KEY_POOL_TIMES)
    return Prompts::Tell("KeyPoolInfoPanel.buy_times_limit", Formula::BUY_KEY_POOL_TIMES);
  auto agreed = [this] { myRequest.Run([] { OperBuyKeyPool::DoOperation(); }, myBuyKeyPoolBtn); };
  Prompts::Ask({this, agreed}, "buy_key_pool", Formula::BUY_KEY_POOL_COST, Formula::BUY_KEY_POOL_AMOUNT);
}

// ---- its counter in the lobby

// A press opens the window.
class KeyPoolItem : public PlayerUIBase {
 public:
  void HandleOnClick() { OpenWindow(); }
  void Created() override { myBtn->OnClick.Add(this, &KeyPoolItem::HandleOnClick); }
  COMPONENT(KeyPoolItem, PlayerUIBase, myBtn)

 private:
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(KeyPoolItem)

// What the pool holds, as bars and a number. Keys fly there when it has gained some.
class KeyPoolItemProgressUI : public PlayerUIBase {
 public:
  void UpdateProgress();
  void PlayAnim();
  void StopPlay();
  void HandleOnTestClick();
  MESSAGES(HandleOnTestClick)

  void Enabled() override {
    Run(Follow());
    PlayAnim();
  }
  void Disabled() override { StopPlay(); }
  COMPONENT(KeyPoolItemProgressUI, PlayerUIBase, myText, mySlider, mySlider2, myFactor, myTestAmount, Optional,
            myAttractEffect, myAtractTarget)

 private:
  void HandlePlayerUpdate() override;
  Routine Follow();

  Weak<Label> myText;
  Weak<Slider> mySlider, mySlider2;
  Weak<AttractEffect> myAttractEffect;
  Weak<Node> myAtractTarget;
  float myFactor = 5;  // so many keys for each one that flies
  int32_t myTestAmount = 50;
};
REGISTER_COMPONENT(KeyPoolItemProgressUI)

// Called for each new record of the player, which has no listeners yet.
void KeyPoolItemProgressUI::HandlePlayerUpdate() {
  Me().OnKeyPoolUpdate.Add(this, [this](auto&&...) {
    StopPlay();  // Keys may still fly for an earlier gain.
    PlayAnim();
    UpdateProgress();
  });
  UpdateProgress();
}

Routine KeyPoolItemProgressUI::Follow() {
  for (;;) {
    UpdateProgress();
    co_await Seconds(1);
  }
}

void KeyPoolItemProgressUI::UpdateProgress() {
  if (!MeManager::MainPlayer()) return;
  auto value = ClampTo<int32_t>(Me().KeyPool());
  ShowOnSliders(value, *mySlider, *mySlider2);
  myText->text = Format("{0}/{1}", value, FirstMark());  // "120/100" when the pool is filling slowly
}

void KeyPoolItemProgressUI::PlayAnim() {
  if (IsActive() && myAttractEffect) PlayGain(*myAttractEffect, myFactor, *myAtractTarget);
}

void KeyPoolItemProgressUI::StopPlay() {
  if (myAttractEffect) myAttractEffect->Stop();
}

// Plays a gain of myTestAmount keys that the pool hasn't had.
void KeyPoolItemProgressUI::HandleOnTestClick() {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  recorder.myKeyPoolUpdated = true;
  recorder.myKeyPoolAdd = static_cast<float>(myTestAmount);
  PlayAnim();
}

// Lets the keys of a gain fly as soon as no window covers the lobby.
class KeyPoolAttractUI : public Component {
 public:
  void TryPlay();
  void Enabled() override;
  COMPONENT(KeyPoolAttractUI, Component, myAttract, myFactor)

 private:
  Weak<AttractEffect> myAttract;
  float myFactor = 5;  // so many keys for each one that flies
};
REGISTER_COMPONENT(KeyPoolAttractUI)

void KeyPoolAttractUI::Enabled() {
  // The lobby is just opening, and the managers may come after this node.
  After(0, [this] {
    WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node&) { TryPlay(); });
    ConsoleInfoRecorder::Instance()->OnPlayerKeyPoolUpdate.Add(this, &KeyPoolAttractUI::TryPlay);
    TryPlay();
  });
}

void KeyPoolAttractUI::TryPlay() {
  if (IsActive() && WindowManager::Instance()->myWindowList.empty()) PlayGain(*myAttract, myFactor, *node);
}

// Puts the counter into another screen.
class PanelKeyPoolItem : public Component {
 public:
  void Created() override { UIUtils::Instantiate(*myKeyPoolPrefab, *node); }
  COMPONENT(PanelKeyPoolItem, Component, myKeyPoolPrefab)

 private:
  Weak<Node> myKeyPoolPrefab;
};
REGISTER_COMPONENT(PanelKeyPoolItem)

// ---- the pool as a thing that stands in the lobby

// A press on it opens the window.
class KeyPoolInfoBtn : public SceneInstance<KeyPoolInfoBtn, LobbyUIBase> {
 public:
  void Created() override {
    SetInstance();
    myButton->OnClick.Add(OpenWindow);
  }
  COMPONENT(KeyPoolInfoBtn, LobbyUIBase, myButton, myAnimator, myShowAnim)

 private:
  void OnRootUIReady() override { myAnimator->Play(myShowAnim); }

  Weak<IButton> myButton;
  Weak<Animator> myAnimator;
  Text myShowAnim;
};
REGISTER_COMPONENT(KeyPoolInfoBtn)

// Its two gauges. Each is filled by moving its texture.
class KeyPoolSlider : public PlayerUIBase {
 public:
  float Value = 0;   // how full the pool is up to the first mark, from 0 to 1; above 1 when it holds more
  float Value2 = 0;  // how full it is between the two marks, from 0 to 1

  void SetValue(float first, float second);  // the new Value and Value2
  void Enabled() override { Run(myUpdate, Follow()); }
  COMPONENT(KeyPoolSlider, PlayerUIBase, myRenderer, myRenderer2, myStartOffset, myEndOffset, myStartColor,
            myMiddleColor, myEndColor, myOverflowColor)

 private:
  void Init() override { Enabled(); }
  Routine Follow();

  Weak<Renderer> myRenderer, myRenderer2;
  Vector2 myStartOffset{0.5f, 0}, myEndOffset{1, 0};
  Color myStartColor, myMiddleColor, myEndColor, myOverflowColor;
  RoutineSlot myUpdate;
};
REGISTER_COMPONENT(KeyPoolSlider)

Routine KeyPoolSlider::Follow() {
  auto share = [](float part, int32_t whole) { return whole > 0 ? part / static_cast<float>(whole) : 0; };
  while (MeManager::MainPlayer()) {
    float pool = Me().KeyPool(), beyond = pool - static_cast<float>(FirstMark());
    // The first share may be above 1: only then does SetValue fill the second gauge.
    SetValue(share(pool, FirstMark()), std::clamp(share(beyond, SecondMark() - FirstMark()), 0.f, 1.f));
    co_await Seconds(1);
  }
}

void KeyPoolSlider::SetValue(float first, float second) {
  Value = first;
  Value2 = second;
  if (!myRenderer || !myRenderer2) return;
  // The gauge's shader learns by the texture's offset how full it is: empty at myStartOffset, full at myEndOffset.
  auto fill = [this](Renderer& gauge, float share, Color color) {
    gauge.OwnMaterial()->SetTextureOffset("_MainTex",
                                          myStartOffset + (myEndOffset - myStartOffset) * std::clamp(share, 0.f, 1.f));
    gauge.OwnMaterial()->SetColor("_Color", color);
  };
  bool isInFirstHalf = first <= 0.5f;
  Color color = isInFirstHalf ? Color::Lerp(myStartColor, myMiddleColor, 2 * first)
                              : Color::Lerp(myMiddleColor, myEndColor, std::min(2 * first - 1, 1.f));
  fill(*myRenderer, first, color);
  fill(*myRenderer2, first <= 1 ? 0 : second, myOverflowColor);
}

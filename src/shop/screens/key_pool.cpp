// The key pool, which fills by the hour: fast up to one mark, then slowly up to a second one.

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

static int32_t FirstMark() { return Me().GetProp(PlayerPropType::KeyPoolMax); }
static int32_t SecondMark() { return Me().GetProp(PlayerPropType::KeyPoolMax2); }
static void OpenWindow() { WindowManager::Instance()->Popup(WindowName::KEY_POOL_INFO_PANEL); }

static void ShowOnSliders(int32_t value, Slider& first, Slider& second) {
  first.SetRange(0, static_cast<float>(std::max(1, FirstMark())));
  first.SetValue(static_cast<float>(value));
  second.SetRange(0, static_cast<float>(std::max(1, SecondMark() - FirstMark())));
  second.SetValue(static_cast<float>(value - FirstMark()));
}

// A gain is shown once, by whoever asks first.
static void PlayGain(AttractEffect& effect, float perPiece, Node& at) {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  if (std::exchange(recorder.myKeyPoolUpdated, false))
    effect.Play(std::max(1, ClampTo<int>(recorder.myKeyPoolAdd / perPiece)), &at, at);
}

// ---- its window

class KeyPoolInfoPanel : public PlayerUIBase {
 public:
  void RefreshUI();
  void BuyKeyPoolHandler();

  void Created() override { myBuyKeyPoolBtn->OnClick.Add(this, &KeyPoolInfoPanel::BuyKeyPoolHandler); }
  void Enabled() override { RefreshUI(); }
  COMPONENT(KeyPoolInfoPanel, PlayerUIBase, myAwardCountText, myAwardLimitText, myRecoverText, myBuyKeyPoolCostText,
            myBuyKeyPoolAmountText, myBuyKeyPoolBtn, mySlider, mySlider2, myNormalColor, myOverflowColor, myFullColor,
            myPowerOverflowColor, myValueChangeEffect, myEffectSlot)

 private:
  void HandlePlayerUpdate() override;

  Weak<Label> myAwardCountText, myAwardLimitText, myRecoverText, myBuyKeyPoolCostText, myBuyKeyPoolAmountText;
  Weak<Button> myBuyKeyPoolBtn;
  SingleRequest myRequest;
  Weak<Slider> mySlider, mySlider2;
  Color myNormalColor, myOverflowColor, myFullColor, myPowerOverflowColor;
  Weak<Node> myValueChangeEffect, myEffectSlot;
  int32_t myPreKeyPoolValue = 0;
};
REGISTER_COMPONENT(KeyPoolInfoPanel)

void KeyPoolInfoPanel::HandlePlayerUpdate() {
  myPreKeyPoolValue = ClampTo<int32_t>(Me().KeyPoolUpdateValue);
  Me().OnKeyPoolUpdate.Add(this, [this](Player& player, float, float) {
    auto stored = ClampTo<int32_t>(player.KeyPoolUpdateValue);
    if (std::exchange(myPreKeyPoolValue, stored) != stored && IsActive())
      if (auto* effect = ItemParts::ShowCopy(myValueChangeEffect, myEffectSlot)) effect->Destroy(2);
    RefreshUI();
  });
  RefreshUI();
}

void KeyPoolInfoPanel::RefreshUI() {
  if (!MeManager::MainPlayer()) return;
  auto value = ClampTo<int32_t>(Me().KeyPool());
  bool fast = value < FirstMark(), full = value >= SecondMark() && !fast;
  ShowOnSliders(value, *mySlider, *mySlider2);
  myAwardCountText->text = ToText(value);
  myAwardCountText->color = fast ? myNormalColor : myPowerOverflowColor;
  Parts::SetText(myAwardLimitText, ToText(FirstMark()));
  myRecoverText->text =
      ToText(full ? 0 : Me().GetProp(fast ? PlayerPropType::KeyPoolSpd : PlayerPropType::KeyPoolSpd2));
  if (fast)
    myRecoverText->color = myNormalColor;
  else if (full)
    myRecoverText->color = myFullColor;
  else
    myRecoverText->color = myOverflowColor;
  myBuyKeyPoolAmountText->text = LanguageManager::GetText("KeyPoolInfoPanel.buy_amount", Formula::BUY_KEY_POOL_AMOUNT);
  myBuyKeyPoolCostText->text = ToText(Formula::BUY_KEY_POOL_COST);
}

void KeyPoolInfoPanel::BuyKeyPoolHandler() {
  if (Me().KeyPoolBuyTimesToday() >= Formula::BUY_KEY_POOL_TIMES)
    return Prompts::Tell("KeyPoolInfoPanel.buy_times_limit", Formula::BUY_KEY_POOL_TIMES);
  Prompts::Ask({this, [this] { myRequest.Run([] { OperBuyKeyPool::DoOperation(); }, myBuyKeyPoolBtn); }},
               "buy_key_pool", Formula::BUY_KEY_POOL_COST, Formula::BUY_KEY_POOL_AMOUNT);
}

// ---- on the screen

class KeyPoolItem : public PlayerUIBase {
 public:
  void HandleOnClick() { OpenWindow(); }
  void Created() override { myBtn->OnClick.Add(this, &KeyPoolItem::HandleOnClick); }
  COMPONENT(KeyPoolItem, PlayerUIBase, myBtn)

 private:
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(KeyPoolItem)

class KeyPoolItemProgressUI : public PlayerUIBase {
 public:
  void UpdateProgress();
  void PlayAnim();
  void StopPlay();
  void HandleOnTestClick();
  MESSAGES(HandleOnTestClick)

  void Enabled() override {
    UpdateProgress();
    PlayAnim();
  }
  void Disabled() override { StopPlay(); }
  COMPONENT(KeyPoolItemProgressUI, PlayerUIBase, myText, mySlider, mySlider2, myFactor, myTestAmount, Optional,
            myAttractEffect, myAtractTarget)

 private:
  void HandlePlayerUpdate() override;

  Weak<Label> myText;
  Weak<Slider> mySlider, mySlider2;
  Weak<AttractEffect> myAttractEffect;
  Weak<Node> myAtractTarget;
  float myFactor = 5;
  int32_t myTestAmount = 50;
};
REGISTER_COMPONENT(KeyPoolItemProgressUI)

void KeyPoolItemProgressUI::HandlePlayerUpdate() {
  Me().OnKeyPoolUpdate.Add(this, [this](auto&&...) {
    StopPlay();
    PlayAnim();
    UpdateProgress();
  });
  UpdateProgress();
}

void KeyPoolItemProgressUI::UpdateProgress() {
  if (!MeManager::MainPlayer()) return;
  auto value = ClampTo<int32_t>(Me().KeyPool());
  ShowOnSliders(value, *mySlider, *mySlider2);
  myText->text = Format("{0}/{1}", value, FirstMark());
}

void KeyPoolItemProgressUI::PlayAnim() {
  if (IsActive() && myAttractEffect) PlayGain(*myAttractEffect, myFactor, *myAtractTarget);
}

void KeyPoolItemProgressUI::StopPlay() {
  if (myAttractEffect) myAttractEffect->Stop();
}

void KeyPoolItemProgressUI::HandleOnTestClick() {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  recorder.myKeyPoolUpdated = true;
  recorder.myKeyPoolAdd = static_cast<float>(myTestAmount);
  PlayAnim();
}

// Shows a gain once no window is open.
class KeyPoolAttractUI : public Component {
 public:
  void TryPlay();
  void Enabled() override;
  COMPONENT(KeyPoolAttractUI, Component, myAttract, myFactor)

 private:
  Weak<AttractEffect> myAttract;
  float myFactor = 5;
};
REGISTER_COMPONENT(KeyPoolAttractUI)

void KeyPoolAttractUI::Enabled() {
  After(0, [this] {
    WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node&) { TryPlay(); });
    ConsoleInfoRecorder::Instance()->OnPlayerKeyPoolUpdate.Add(this, &KeyPoolAttractUI::TryPlay);
    TryPlay();
  });
}

void KeyPoolAttractUI::TryPlay() {
  if (IsActive() && WindowManager::Instance()->myWindowList.empty()) PlayGain(*myAttract, myFactor, *node);
}

// Its place in a screen.
class PanelKeyPoolItem : public Component {
 public:
  void Created() override { UIUtils::Instantiate(*myKeyPoolPrefab, *node); }
  COMPONENT(PanelKeyPoolItem, Component, myKeyPoolPrefab)

 private:
  Weak<Node> myKeyPoolPrefab;
};
REGISTER_COMPONENT(PanelKeyPoolItem)

// ---- as a thing of the lobby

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

// Two gauges, each filled by moving its texture.
class KeyPoolSlider : public PlayerUIBase {
 public:
  float Value = 0, Value2 = 0;  // of the first mark, and of the way from there to the second

  void SetValue(float val, float val2);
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
    SetValue(share(pool, FirstMark()), std::clamp(share(beyond, SecondMark() - FirstMark()), 0.f, 1.f));
    co_await Seconds(1);
  }
}

void KeyPoolSlider::SetValue(float val, float val2) {
  Value = val;
  Value2 = val2;
  if (!myRenderer || !myRenderer2) return;
  auto fill = [this](Renderer& gauge, float share, Color color) {
    gauge.OwnMaterial()->SetTextureOffset("_MainTex",
                                          myStartOffset + (myEndOffset - myStartOffset) * std::clamp(share, 0.f, 1.f));
    gauge.OwnMaterial()->SetColor("_Color", color);
  };
  fill(*myRenderer, val,
       val <= 0.5f ? Color::Lerp(myStartColor, myMiddleColor, 2 * val)
                   : Color::Lerp(myMiddleColor, myEndColor, std::min(2 * val - 1, 1.f)));
  fill(*myRenderer2, val <= 1 ? 0 : val2, myOverflowColor);
}

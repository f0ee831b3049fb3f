#include "battle_ui/hud/bubbles.h"

#include <numbers>

#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/text_manager.h"
#include "core/string_util.h"
#include "net/local_event_manager.h"
#include "ui/layout/free_size.h"
#include "ui/texts/ugui_text.h"

REGISTER_COMPONENT(FadingMessageUI)
REGISTER_COMPONENT(BubbleDialogManager)
REGISTER_COMPONENT(AttachExpMessageUI)
REGISTER_COMPONENT(AttachBtnMessageUI)
REGISTER_COMPONENT(AttachEmojiBubbleDialog)
REGISTER_COMPONENT(BubbleDialog)
REGISTER_COMPONENT(KeptInFreeArea)
REGISTER_COMPONENT(KeepsBubblesAway)

constexpr float kSpaceWidth = 10;  // width of a blank at the end of a text, in units of the screen

// The size of a label's text. One that wraps is no wider than its label.
static Vector2 SizeOf(const Label& label, float spaceWidth) {
  Vector2 size = UGUIText::GetSize(label, label.text, spaceWidth);
  if (label.wrap) size.x = std::min(size.x, label.node->rect->Width());
  return size;
}

void BubbleDialogManager::Created() { SetInstance(); }

void BubbleDialogManager::Init() {
  auto events = LocalEventManager::Instance();
  if (!events) return;
  events->OnSpeek.Add(
      this, [this](Node* obj, const Text& msg, float time) { PopupTextDialog(msg, *obj, /*single=*/false, time); });
  events->OnSpeekEmoji.Add(this, [this](const LocalEventManager::SpeekEmoji& said) {
    PopupEmojiTextDialog(said.emoji, said.msg, *said.go, said.offset, said.skipTime, said.disappearTime,
                         said.destroyCallback);
  });
}

void BubbleDialogManager::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  if (!postChar) return;
  mySubscriptions.Add(postChar->myCharacterEntity()->OnExpUpdated, this, [this](auto&, int32_t oldExp, int32_t newExp) {
    MeManager_MainCharacterEntity_OnExpUpdated(oldExp, newExp);
  });
}

// The hero says something when his experience reaches the next step for which there is a text.
void BubbleDialogManager::MeManager_MainCharacterEntity_OnExpUpdated(int32_t oldExp, int32_t newExp) {
  Text message = TextManager::GetExpMessage(newExp);
  if (newExp > oldExp && !message.empty() && message != TextManager::GetExpMessage(oldExp))
    PopupTextDialog(message, *MeManager::MainCharacter()->node, /*single=*/false, /*disappearTime=*/2);
}

// The bubble over `obj`; null if there is none, or only one that is just going.
template <class Dialogs>
static Node* BubbleOf(const Dialogs& dialogs, const Node& obj) {
  for (auto& [speaker, bubble] : dialogs)
    if (speaker == &obj && bubble && !bubble->IsDoomed()) return bubble.get();
  return nullptr;
}

Node* BubbleDialogManager::GetDialog(const Node& obj) const { return BubbleOf(myDialogDict, obj); }
Node* BubbleDialogManager::GetEmojiDialog(const Node& obj) const { return BubbleOf(myEmojiDialogDict, obj); }

Node& BubbleDialogManager::InstantiateDialog(Dialogs& dialogs, const Node& prefab, Node& obj) {
  if (auto* old = BubbleOf(dialogs, obj)) old->Destroy();
  // Bubbles go away by themselves and leave their entries.
  std::erase_if(dialogs, [](auto& entry) { return !entry.second; });
  return *dialogs.emplace_back(&obj, &AddCopy(prefab, *mySlot)).second;
}

void BubbleDialogManager::RemoveBubble(const Node& obj) {
  if (auto* bubble = GetDialog(obj)) bubble->Destroy();
}

// Adds a line to those of a bubble, unless it says the same as the last one. Of five lines the first one goes.
static Text WithLine(Text lines, const Text& line) {
  auto pieces = StringUtil::ExplodeString(lines, "\n");
  if (!pieces.empty() && pieces.back() == line) return lines;
  constexpr size_t kMaxLines = 5;
  if (pieces.size() >= kMaxLines) lines.erase(0, lines.find('\n') + 1);
  return lines + '\n' + line;
}

void BubbleDialogManager::PopupTextDialog(const Text& text, Node& obj, bool single, float disappearTime) {
  auto* present = GetDialog(obj);
  // A bubble with other content than a text doesn't count: a new one takes its place.
  auto bubble = present ? present->Get<AttachExpMessageUI>() : nullptr;
  Text message = bubble && !single ? WithLine(bubble->Message(), text) : text;
  if (!bubble) bubble = InstantiateDialog(myDialogDict, *myTextDialogPrefab, obj).Get<AttachExpMessageUI>();
  bubble->myDelayDestroyTime = disappearTime;
  bubble->Init(obj, message);
}

void BubbleDialogManager::PopupEmojiTextDialog(const Ref<Sprite>& emoji, const Text& text, Node& obj, Vector3 offset,
                                               float skipTime, float disappearTime, Callback<void()> destroyCallback) {
  // The old bubble's callback is called only after the new bubble is complete, as it may open another one.
  Callback<void()> callbackOfOld;
  if (auto* old = GetEmojiDialog(obj)) {
    auto& oldBubble = *old->GetBelow<AttachEmojiBubbleDialog>();
    callbackOfOld = std::exchange(oldBubble.OnDialogDestroyed, {});
  }

  auto& dialog = InstantiateDialog(myEmojiDialogDict, *myEmojiDialogPrefab, obj);
  dialog.GetBelow<AttachToObjUI>()->myOffset = offset;
  auto& bubble = *dialog.GetBelow<AttachEmojiBubbleDialog>();
  bubble.myDelayDestroyTime = disappearTime;
  bubble.mySkipTime = skipTime;
  bubble.OnDialogDestroyed = std::move(destroyCallback);
  bubble.Init(obj, emoji, text);
  callbackOfOld();
}

void BubbleDialogManager::PopupComplexDialog(Node& content, Node& obj, bool instantiate) {
  InstantiateDialog(myDialogDict, *myComplexDialogPrefab, obj).Get<BubbleDialog>()->Init(content, obj, instantiate);
}

// ---- texts

const Text& AttachExpMessageUI::Message() const { return myText->text; }

void AttachExpMessageUI::Init(Node& go, const Text& message) {
  myAttach->SetAttachObject(&go);
  myText->text = message;
  myBG->rect->SetSize(SizeOf(*myText, kSpaceWidth) + myBGOffset);
  Run(myCoro, DestroyUI());  // A further text gives the bubble its whole time again.
}

Routine AttachExpMessageUI::DestroyUI() {
  co_await Seconds(myDelayDestroyTime);
  node->Destroy();
}

// ---- texts that fade

void FadingMessageUI::Enabled() {
  if (myEnding) return node->Destroy();  // It was hidden while it faded out, as with the button beside which it stands.
  Run(myFade, FadeIn());
}

void FadingMessageUI::DestroyUI() {
  if (myEnding) return;
  // A message that isn't shown can't fade, and goes at once.
  myEnding = true;
  if (IsActive())
    Run(myFade, FadeOut());
  else
    node->Destroy();
}

void FadingMessageUI::StayIfFading() {
  if (!myEnding) return;
  myEnding = false;
  Run(myFade, FadeIn());
}

Routine FadingMessageUI::DelayDestroyUI() {
  co_await Seconds(myDelayDestroyTime);
  DestroyUI();
}

Routine FadingMessageUI::FadeIn() {
  for (float time = 0; time <= myFadeTime;) {
    time += FrameTime::delta;
    myCanvasGroup->alpha = myAnimationCurve.Evaluate(std::min(time / myFadeTime, 1.f));
    co_await NextFrame();
  }
}

// Goes through the curve of FadeIn backwards.
Routine FadingMessageUI::FadeOut() {
  for (float time = myFadeTime - FrameTime::delta; time >= 0; time -= FrameTime::delta) {
    myCanvasGroup->alpha = myAnimationCurve.Evaluate(time / myFadeTime);
    co_await NextFrame();
  }
  node->Destroy();
}

void AttachBtnMessageUI::Init(const Text& message) {
  StayIfFading();  // A lesson may give the button its next hint while the last one goes.
  myText->text = message;
  myBG->rect->SetSize(SizeOf(*myText, kSpaceWidth) + myBGOffset);
  myCoro.Stop();
  if (myDelayDestroyTime > 0) Run(myCoro, DelayDestroyUI());
}

void AttachEmojiBubbleDialog::Init(Node& go, const Ref<Sprite>& emoji, const Text& message) {
  myAttach->SetAttachObject(&go);
  myEmojiObj->SetActive(bool(emoji));
  myEmoji->sprite = emoji;
  myText->text = message;
  Vector2 size = SizeOf(*myText, /*spaceWidth=*/0) + myBGOffset;  // Blanks at the end of the text take no room.
  myBG->rect->SetSize({std::max(size.x, myMinSize.x), std::max(size.y, myMinSize.y)});
  myQuickSkipBtn->OnClick.Add(this, &AttachEmojiBubbleDialog::Skip);
  myCoro.Stop();
  mySkipCoro.Stop();
  // Below 0 seconds: the bubble never closes by itself, and never offers the button to skip it.
  if (myDelayDestroyTime >= 0) Run(myCoro, DelayDestroyUI());
  if (mySkipTime >= 0) Run(mySkipCoro, DelayActiveSkip());
}

Routine AttachEmojiBubbleDialog::DelayActiveSkip() {
  co_await Seconds(mySkipTime);
  ActiveSkip();
}

void AttachEmojiBubbleDialog::ActiveSkip() { myQuickSkipBtn->node->SetActive(true); }
void AttachEmojiBubbleDialog::Skip() { DestroyUI(); }

void AttachEmojiBubbleDialog::DestroyUI() {
  FadingMessageUI::DestroyUI();
  auto callback = std::exchange(OnDialogDestroyed, {});  // The callback comes only once.
  callback();
}

// ---- at the edge of the screen, and beside its buttons

static std::vector<KeepsBubblesAway*> sShown;
const std::vector<KeepsBubblesAway*>& KeepsBubblesAway::AllShown() { return sShown; }
void KeepsBubblesAway::Enabled() { sShown.push_back(this); }
void KeepsBubblesAway::Disabled() { std::erase(sShown, this); }

void KeptInFreeArea::Started() {
  myRestPosition = node->LocalPosition();
  if (myTail) myTailRestPosition = myTail->LocalPosition();
}

// How far a bubble between these corners, which are in the coordinates of the free area, must go up so that it meets no
// button and no hint.
static float HowFarUpToBeClear(const Node& freeArea, Vector3 bottomLeft, Vector3 topRight) {
  constexpr float kRoomForTail = 16;
  struct Obstacle {
    Vector3 bottomLeft, topRight;
  };
  std::vector<Obstacle> obstacles;
  for (auto* shown : KeepsBubblesAway::AllShown()) {
    auto group = shown->node->GetAbove<CanvasGroup>();
    if (group && group->alpha == 0) continue;  // the stick, while a fallen player watches others
    auto corners = shown->node->rect->WorldCorners();
    obstacles.push_back({freeArea.ToLocal(corners[0]), freeArea.ToLocal(corners[2])});
  }
  // From the lowest upper edge on, so that a bubble above one of them can only meet those that follow.
  std::ranges::sort(obstacles, {}, [](auto& obstacle) { return obstacle.topRight.y; });

  float up = 0;
  for (auto& [from, to] : obstacles) {
    bool isBeside = topRight.x < from.x || bottomLeft.x > to.x;
    bool isBelow = topRight.y + up < from.y;
    if (!isBeside && !isBelow) up = std::max(up, to.y + kRoomForTail - bottomLeft.y);
  }
  return up;
}

void KeptInFreeArea::LateFrame() {
  auto* freeArea = myFollower->node->Parent();
  if (!freeArea || !freeArea->rect) return;
  node->SetLocalPosition(myRestPosition);

  // Somebody out of sight may be very far away on the screen. His bubble begins at its edge, on the line from the
  // middle, which is the origin, towards him. In a corner it would seem to come from another side.
  Vector3 speaker = myFollower->node->Position();
  Vector2 edge = Canvas::Size() * 0.5f;
  float timesTooFar = std::max(std::abs(speaker.x) / edge.x, std::abs(speaker.y) / edge.y);
  if (timesTooFar > 1) myFollower->node->SetPosition(speaker * (1 / timesTooFar));

  // All of this is in the coordinates of the free area.
  auto corners = node->rect->WorldCorners();
  Vector3 bottomLeft = freeArea->ToLocal(corners[0]);
  Vector3 topRight = freeArea->ToLocal(corners[2]);
  Rect area = freeArea->rect->Area();
  // How far the stretch from..to must move to lie within min..max. One that is too long for that stays where it is.
  auto shiftInto = [](float from, float to, float min, float max) {
    return to - from > max - min ? 0 : std::clamp(0.f, min - from, max - to);
  };
  Vector3 shift{shiftInto(bottomLeft.x, topRight.x, area.x, area.x + area.width),
                shiftInto(bottomLeft.y, topRight.y, area.y, area.y + area.height), 0};

  shift.y += HowFarUpToBeClear(*freeArea, bottomLeft + shift, topRight + shift);
  node->SetPosition(node->Position() + freeArea->ToWorld(shift) - freeArea->ToWorld({}));

  // The tail moves back by as much as the bubble was shifted, now in the bubble's own coordinates.
  if (!myTail) return;
  constexpr float kTailMargin = 26;  // from the middle of the tail to the round corner of the background
  float reach = std::max(0.f, node->rect->Width() / 2 - kTailMargin);
  float tailX = myTailRestPosition.x - shift.x * freeArea->Scale().x / std::max(node->Scale().x, 0.01f);
  myTail->SetLocalPosition({std::clamp(tailX, -reach, reach), myTailRestPosition.y, 0});
}

// ---- any content

void BubbleDialog::Init(Node& content, Node& attachObj, bool instantiate) {
  // The bubble takes the given node itself, or a copy of it if `instantiate`.
  auto* shown = instantiate ? UIUtils::Instantiate(content, *mySlot) : UIUtils::Attach(content, *mySlot);
  myFreeSizeWrap->SetChild(shown->rect ? shown : nullptr);  // A node without a rectangle has no size to wrap.
  myFreeSizeWrap->Resize();
  myAttachUI->SetAttachObject(&attachObj);
  Run(PopIn());
  node->Destroy(myDestroyTime);
}

// The bubble grows beyond its size, and swings to it in ever smaller waves.
Routine BubbleDialog::PopIn() {
  Vector3 scale = node->LocalScale();
  constexpr float kSwings = 1 / 0.3f;  // until it has its size
  for (float time = 0; time < myScaleTime; time += FrameTime::delta) {
    float t = time / myScaleTime;
    float swing = std::cos(t * 2 * std::numbers::pi_v<float> * kSwings);
    node->SetLocalScale(scale * (1 - std::exp2(-10 * t) * swing));
    co_await NextFrame();
  }
  node->SetLocalScale(scale);
}

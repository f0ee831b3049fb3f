#pragma once
// Speech bubbles over the characters and things of a match, and the hints that guides put beside buttons.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"
#include "ui/effects/ugui_tweener.h"

class AttachToObjUI;
class Button;
class CanvasGroup;
class FreeSizeWrap;
class Label;
class Picture;
struct CharacterEntity;
struct Sprite;

// Opens the bubbles. Over one node there is at most one with a text or other content, and one with an emoji; a new one
// takes the place of the old one.
class BubbleDialogManager : public SceneInstance<BubbleDialogManager, GameUIBase> {
 public:
  void Created() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;

  // If `single`, the text replaces what the bubble says; else it becomes a further line. Times are in seconds.
  void PopupTextDialog(const Text& text, Node& obj, bool single, float disappearTime);
  // After `skipTime` the player may close the bubble, after `disappearTime` it closes by itself; below 0 means never.
  // The callback is called once, also when another bubble takes its place.
  void PopupEmojiTextDialog(const Ref<Sprite>& emoji, const Text& text, Node& obj, Vector3 offset, float skipTime,
                            float disappearTime, Callback<void()> destroyCallback);
  void PopupComplexDialog(Node& content, Node& obj, bool instantiate);  // shows a copy if `instantiate`
  void RemoveBubble(const Node& obj);                                   // leaves the one with an emoji
  Node* GetDialog(const Node& obj) const;                               // null: there is none
  Node* GetEmojiDialog(const Node& obj) const;
  COMPONENT(BubbleDialogManager, GameUIBase, mySlot, myTextDialogPrefab, myEmojiDialogPrefab, myComplexDialogPrefab)

 private:
  using Dialogs = std::vector<std::pair<Weak<Node>, Weak<Node>>>;  // each speaker with his bubble
  Node& InstantiateDialog(Dialogs& dialogs, const Node& prefab, Node& obj);
  void MeManager_MainCharacterEntity_OnExpUpdated(int32_t oldExp, int32_t newExp);
  Weak<Node> mySlot, myTextDialogPrefab, myEmojiDialogPrefab, myComplexDialogPrefab;
  Dialogs myDialogDict, myEmojiDialogDict;
  Subscriptions mySubscriptions;
};

// A bubble with a text.
class AttachExpMessageUI : public Component {
 public:
  float myDelayDestroyTime = 2;  // seconds until it goes by itself
  void Init(Node& go, const Text& message);
  const Text& Message() const;
  COMPONENT(AttachExpMessageUI, Component, myText, myBG, myAttach, myBGOffset)

 private:
  Routine DestroyUI();
  Weak<Label> myText;
  Weak<Node> myBG;
  Weak<AttachToObjUI> myAttach;
  Vector2 myBGOffset;
  RoutineSlot myCoro;
};

// The base of texts on a background of their size that fade in and, after DestroyUI, out.
class FadingMessageUI : public Component {
 public:
  float myDelayDestroyTime = 0;
  void Enabled() override;
  virtual void DestroyUI();  // begins to fade out; further calls change nothing
  COMPONENT(FadingMessageUI, Component, myText, myBG, myDelayDestroyTime, myBGOffset, myFadeTime, myAnimationCurve,
            myCanvasGroup)

 protected:
  void StayIfFading();  // A message that already fades out comes back.
  Routine DelayDestroyUI();
  Weak<Label> myText;
  Weak<Node> myBG;
  Vector2 myBGOffset;
  RoutineSlot myCoro;

 private:
  Routine FadeIn();
  Routine FadeOut();
  float myFadeTime = 0.3f;
  AnimationCurve myAnimationCurve;
  Weak<CanvasGroup> myCanvasGroup;
  RoutineSlot myFade;
  bool myEnding = false;  // the bubble fades out
};

// Put on the background of a bubble. Where the bubble would leave the free part of the screen, that is the rectangle of
// the node that holds all bubbles, this shifts it back. Its tail stays at who speaks, as far as the background reaches.
// Where a bubble would meet a node with KeepsBubblesAway, it goes above that.
class KeptInFreeArea : public Component {
 public:
  static constexpr LateStep kLateStep = LateStep::Layout;  // after the follower has moved
  void Started() override;
  void LateFrame() override;
  COMPONENT(KeptInFreeArea, Component, myFollower, myTail)

 private:
  Weak<AttachToObjUI> myFollower;  // what keeps the bubble over the speaker
  Weak<Node> myTail;
  Vector3 myRestPosition, myTailRestPosition;  // within their parents, for a bubble that isn't shifted
};

// Put on buttons, which would cover a bubble, and on hints, which a bubble would cover.
class KeepsBubblesAway : public Component {
 public:
  static const std::vector<KeepsBubblesAway*>& AllShown();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(KeepsBubblesAway, Component)
};

// A hint beside a button. Without a myDelayDestroyTime it stays until DestroyUI.
class AttachBtnMessageUI : public FadingMessageUI {
 public:
  void Init(const Text& message);
  COMPONENT(AttachBtnMessageUI, FadingMessageUI)
};

// A bubble with an emoji, a text, or both.
class AttachEmojiBubbleDialog : public FadingMessageUI {
 public:
  Callback<void()> OnDialogDestroyed;
  float mySkipTime = -1;  // seconds until it offers a button to close it; below 0: never
  void Init(Node& go, const Ref<Sprite>& emoji, const Text& message);
  void Skip();
  void ActiveSkip();
  void DestroyUI() override;
  COMPONENT(AttachEmojiBubbleDialog, FadingMessageUI, myEmojiObj, myEmoji, myAttach, myMinSize, myQuickSkipBtn)

 private:
  Routine DelayActiveSkip();
  Weak<Node> myEmojiObj;
  Weak<Picture> myEmoji;
  Weak<AttachToObjUI> myAttach;
  Vector2 myMinSize;
  Weak<Button> myQuickSkipBtn;
  RoutineSlot mySkipCoro;
};

// A bubble with any content. It grows to its size with a swing.
class BubbleDialog : public Component {
 public:
  void Init(Node& content, Node& attachObj, bool instantiate);
  COMPONENT(BubbleDialog, Component, myAttachUI, myFreeSizeWrap, mySlot, myScaleTime, myDestroyTime)

 private:
  Routine PopIn();
  Weak<AttachToObjUI> myAttachUI;
  Weak<FreeSizeWrap> myFreeSizeWrap;
  Weak<Node> mySlot;
  float myScaleTime = 0.6f, myDestroyTime = 3;
};

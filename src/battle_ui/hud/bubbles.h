#pragma once
// What characters and other things of a match say, and the hints of guides.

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

// A node has at most one bubble with a text or other content, and one with an emoji.
class BubbleDialogManager : public SceneInstance<BubbleDialogManager, GameUIBase> {
 public:
  void Created() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;

  // Without `single` the text is a further line of the bubble that is there.
  void PopupTextDialog(const Text& text, Node& obj, bool single, float disappearTime);
  // Times below 0 are never. The callback is called once, also when another bubble takes this one's place.
  void PopupEmojiTextDialog(const Ref<Sprite>& emoji, const Text& text, Node& obj, Vector3 offset, float skipTime,
                            float disappearTime, Callback<void()> destroyCallback);
  void PopupComplexDialog(Node& content, Node& obj, bool instantiate);  // a copy of the content, or itself
  void RemoveBubble(const Node& obj);                                   // not the one with an emoji
  Node* GetDialog(const Node& obj) const;
  Node* GetEmojiDialog(const Node& obj) const;
  COMPONENT(BubbleDialogManager, GameUIBase, mySlot, myTextDialogPrefab, myEmojiDialogPrefab, myComplexDialogPrefab)

 private:
  using Dialogs = std::vector<std::pair<Weak<Node>, Weak<Node>>>;  // who speaks, and his bubble
  Node& InstantiateDialog(Dialogs& dialogs, const Node& prefab, Node& obj);
  void MeManager_MainCharacterEntity_OnExpUpdated(int32_t oldExp, int32_t newExp);
  Weak<Node> mySlot, myTextDialogPrefab, myEmojiDialogPrefab, myComplexDialogPrefab;
  Dialogs myDialogDict, myEmojiDialogDict;
  Subscriptions mySubscriptions;
};

class AttachExpMessageUI : public Component {
 public:
  float myDelayDestroyTime = 2;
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

// A text on a background of its size, which fades in, and out at its end.
class FadingMessageUI : public Component {
 public:
  float myDelayDestroyTime = 0;
  void Enabled() override;
  virtual void DestroyUI();
  COMPONENT(FadingMessageUI, Component, myText, myBG, myDelayDestroyTime, myBGOffset, myFadeTime, myAnimationCurve,
            myCanvasGroup)

 protected:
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
};

// A hint beside a button. Without a myDelayDestroyTime it stays until DestroyUI.
class AttachBtnMessageUI : public FadingMessageUI {
 public:
  void Init(const Text& message);
  COMPONENT(AttachBtnMessageUI, FadingMessageUI)
};

class AttachEmojiBubbleDialog : public FadingMessageUI {
 public:
  Callback<void()> OnDialogDestroyed;
  float mySkipTime = -1;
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

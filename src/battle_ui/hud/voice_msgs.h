#pragma once
// Short calls to one's own side: choosing them, and hearing them.

#include "battle_ui/hud/game_ui_base.h"
#include "engine/ui/pointer.h"
#include "model/match_types.h"

class AudioSource;
class Button;
class GridGroup;
class Label;
class Picture;

class VoiceMsgItem : public Component {
 public:
  Callback<void(VoiceMsgType)> OnItemClick;
  Weak<Node> Line;                                      // below it
  static Text VoiceMsgType2TextKey(VoiceMsgType type);  // also the name of its sound
  void Init(VoiceMsgType type);
  COMPONENT(VoiceMsgItem, Component, myBtn, myText, Line)

 private:
  Weak<Button> myBtn;
  Weak<Label> myText;
};

// The button and its list. The grid's first child is the shape of a row, and its grandparent the list's frame.
class VoiceMsgUI : public GameUIBase, public IPressHandler {
 public:
  void Init() override;
  void RefreshVoiceList();
  void ShowMsgList();
  void HideMsgList();
  void OnPointerDown(PointerEvent&) override {}
  void OnPointerUp(PointerEvent&) override { HideMsgList(); }
  COMPONENT(VoiceMsgUI, GameUIBase, myBtn, MsgList, Grid)

 private:
  Weak<Button> myBtn;
  Weak<Node> MsgList;
  Weak<GridGroup> Grid;
  Subscriptions mySubscriptions;
};

// The last call of anybody, for a while.
class GameVoiceMsgPanel : public Component {
 public:
  void Started() override;
  void OnVoiceMsgReceived(MyCharacter* character, VoiceMsgType type);
  void Hide();
  COMPONENT(GameVoiceMsgPanel, Component, myMsg, myProfile, myImage, myText, myMargin, VoiceMsgTrigger, audioSource,
            myShowTime)

 private:
  void Show(MyCharacter& character, VoiceMsgType type);
  void PlaySound(MyCharacter& character, VoiceMsgType type);
  Routine Stay();
  Weak<Node> myMsg, myProfile, VoiceMsgTrigger;
  Weak<Picture> myImage;
  Weak<Label> myText;
  Weak<AudioSource> audioSource;
  float myMargin = 5, myShowTime = 5;
  RoutineSlot myShowing;
};

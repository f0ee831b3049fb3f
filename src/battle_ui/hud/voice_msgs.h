#pragma once
// Short calls, such as "Heal me!", that a player sends to his own side by a button: sending them, and hearing them.

#include "battle_ui/hud/game_ui_base.h"
#include "engine/ui/pointer.h"
#include "model/match_types.h"

class AudioSource;
class Button;
class GridGroup;
class Label;
class Picture;

// A row of the list of calls.
class VoiceMsgItem : public Component {
 public:
  Callback<void(VoiceMsgType)> OnItemClick;
  Weak<Node> Line;                                      // between this row and the next one
  static Text VoiceMsgType2TextKey(VoiceMsgType type);  // the key of the call's text, and the name of its sound
  void Init(VoiceMsgType type);
  COMPONENT(VoiceMsgItem, Component, myBtn, myText, Line)

 private:
  Weak<Button> myBtn;
  Weak<Label> myText;
};

// The button, and the list that it opens. The template holds the list in a frame: the grandparent of Grid. The grid's
// first child is the prefab of a row.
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

// Shows the last call of a team-mate for some seconds, in a band and over his head, and lets it be heard.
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

#pragma once
// What the battle screen announces: banners of kills, messages of the match, lines for the player, the kill feed.

#include <deque>

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class Label;
class Picture;
class UIEffectList;
class UISound;
struct AudioClip;

class BattleMsgManager : public SceneInstance<BattleMsgManager, GameUIBase> {
 public:
  static constexpr int32_t FirstBloodPriority = 99, AcePriority = 98, ComboKillPriority = 50;
  void Created() override;
  void Init() override;

  void ShowMsg(const Text& msg, int32_t priority = 0);  // a finished text, as that of ShowMeMsg
  void ShowMeMsg(const Text& msg);
  void ShowTaskCompleteMsg(int32_t taskClassId);
  void ShowBattleMsg(const Text& msg, int32_t killer, int32_t dead, int32_t priority);  // a key; players' ids
  void ShowBattleEffect(bool revenge, bool killBig, int32_t killCount);
  void Clear();  // what decides the match is told alone

  Event<const Text&, int32_t> OnShowMsg;
  Event<const Text&> OnTaskMsg, OnShowMeMsg;
  Event<const Text&, int32_t, int32_t, int32_t> OnShowBattleMsg;
  Event<bool, bool, int32_t> OnShowBattleEffect;
  Event<> OnClear;
  COMPONENT(BattleMsgManager, GameUIBase)

 private:
  void OnKillData(int32_t killer, int32_t dead, int32_t noDieCount, int32_t comboCount);
};

ENUM(BattleMsgType, Common, Task, Battle)

struct BattleMsg {
  int32_t Priority = 0;
  Text Msg;
  int32_t Killer = 0, Dead = 0;
  int64_t Time = 0;
};

// Shows the messages of one type, one after the other.
class BattleMsgPanel : public SceneInstance<BattleMsgPanel> {
 public:
  void Created() override;
  void Started() override;
  void Enabled() override;
  void Disabled() override;
  void Pause();
  void Restart();
  COMPONENT(BattleMsgPanel, Component, myBackground, myText, myAnimator, myDelayEnd, myTime, myMsgType, myFriendColor,
            myEnemyColor, myExpireTime, Optional, mySound, myKillerFrame, myDeadFrame, myKillerImg, myDeadImg,
            myKillerName, myDeadName)

 private:
  void Queue(BattleMsg msg);
  void Clear();
  void Resume();
  Routine ShowAll();
  bool FillBanner(const BattleMsg& msg);
  void PlayVoice(const Text& key);

  Weak<Node> myBackground;
  Weak<Label> myText, myKillerName, myDeadName;
  Weak<UISound> mySound;
  Weak<Animator> myAnimator;
  float myDelayEnd = 0.5f, myTime = 3, myExpireTime = 15;
  BattleMsgType myMsgType{};
  Weak<Picture> myKillerFrame, myDeadFrame, myKillerImg, myDeadImg;
  Color myFriendColor, myEnemyColor;
  std::deque<BattleMsg> myMsgList;
  RoutineSlot myShowing;
  bool myPaused = false;
  Map<Text, Ref<AudioClip>> myMsgCVDict;
};

class BattleMeMsgPanel : public SceneInstance<BattleMeMsgPanel> {
 public:
  void Created() override;
  void Started() override;
  COMPONENT(BattleMeMsgPanel, Component, mySlot, myTextPrefab, myTime)

 private:
  void ShowMsg(const Text& msg);
  Weak<Node> mySlot, myTextPrefab;
  float myTime = 2;
};

class KillMsgItem : public Component {
 public:
  void Show(const Text& name1, std::string_view verbKey, const Text& name2);
  COMPONENT(KillMsgItem, Component, myTweenerList, myText1, myText2, myTextMid, myAppearTime)

 private:
  Routine Stay();
  Weak<UIEffectList> myTweenerList;
  Weak<Label> myText1, myText2, myTextMid;
  float myAppearTime = 4;
};

class KillMsg : public Component {
 public:
  void Started() override;
  void ShowMsg(const Text& name1, const Text& name2);
  COMPONENT(KillMsg, Component, myMsgItemPefab, myGrid)

 private:
  void OnKill(int32_t dead, int32_t killer);
  KillMsgItem& GetItem();
  Weak<Node> myMsgItemPefab, myGrid;
  List<Weak<KillMsgItem>> msgItems;
};

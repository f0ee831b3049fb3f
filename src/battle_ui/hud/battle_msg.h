#pragma once
// News of a match on the battle screen: banners for feats, messages to all, lines for the player alone, and the list of
// knock-outs. BattleMsgManager is where others hand news in; the panels listen to it, each to its own kind.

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
  // The priorities with which banners are handed in. They don't change the order in which banners are shown.
  static constexpr int32_t FirstBloodPriority = 99, AcePriority = 98, ComboKillPriority = 50;
  void Created() override;
  void Init() override;

  // A message of the match, as it is to be read. Those without a priority wait in a queue; of the others only the most
  // important one waits, before all of these.
  void ShowMsg(const Text& msg, int32_t priority = 0);
  // A line for this player alone, as it is to be read.
  void ShowMeMsg(const Text& msg);
  void ShowTaskCompleteMsg(int32_t taskClassId);
  // A banner with the heads of two players. `msg` is the key of its text and of its voice, the others are players' ids.
  void ShowBattleMsg(const Text& msg, int32_t killer, int32_t dead, int32_t priority);
  // Praise over the player's hero: for a revenge, for knocking out a strong rival, or for the number in a row.
  void ShowBattleEffect(bool revenge, bool killBig, int32_t killCount);
  // Takes all messages and banners away, also those that wait. What decides the match then stands alone.
  void Clear();
  // The same for the lines in the middle only, so that what is told next is seen at once.
  void ClearLines();

  Event<const Text&, int32_t> OnShowMsg;
  Event<const Text&> OnTaskMsg, OnShowMeMsg;
  Event<const Text&, int32_t, int32_t, int32_t> OnShowBattleMsg;
  Event<bool, bool, int32_t> OnShowBattleEffect;
  Event<bool> OnClear;  // `alsoBanners`
  COMPONENT(BattleMsgManager, GameUIBase)

 private:
  // `noDieCount` is how many the killer has knocked out since his own last fall, `comboCount` how many just now.
  void OnKillData(int32_t killer, int32_t dead, int32_t noDieCount, int32_t comboCount);
};

ENUM(BattleMsgType, Common, Task, Battle)

struct BattleMsg {
  int32_t Priority = 0;
  Text Msg;                      // the key of a banner's text; for other messages the text itself
  int32_t Killer = 0, Dead = 0;  // players' ids, of a banner
  int64_t Time = 0;              // when a banner was handed in, in server time; it may come too late
};

// Shows the messages of one type, one after the other. The template says which type.
class BattleMsgPanel : public SceneInstance<BattleMsgPanel> {
 public:
  void Created() override;
  void Started() override;
  void Enabled() override;
  void Disabled() override;
  void Pause();    // hides the present message; the others wait
  void Restart();  // goes on with the next one
  COMPONENT(BattleMsgPanel, Component, myBackground, myText, myAnimator, myDelayEnd, myTime, myMsgType, myFriendColor,
            myEnemyColor, myExpireTime, Optional, mySound, myKillerFrame, myDeadFrame, myKillerImg, myDeadImg,
            myKillerName, myDeadName)

 private:
  void Queue(BattleMsg msg);
  void Clear(bool alsoBanners);
  void Resume();
  Routine ShowAll();
  bool FillBanner(const BattleMsg& msg);  // false if it comes too late, or a player has left
  void PlayVoice(const Text& key);

  Weak<Node> myBackground;
  Weak<Label> myText, myKillerName, myDeadName;
  Weak<UISound> mySound;
  Weak<Animator> myAnimator;
  float myDelayEnd = 0.5f;  // seconds in which a message goes away
  float myTime = 3;         // seconds from the beginning of a message until it has gone away
  float myExpireTime = 15;  // seconds after which a banner that has waited isn't shown any more
  BattleMsgType myMsgType{};
  Weak<Picture> myKillerFrame, myDeadFrame, myKillerImg, myDeadImg;
  Color myFriendColor, myEnemyColor;
  std::deque<BattleMsg> myMsgList;
  RoutineSlot myShowing;
  bool myPaused = false;
  Map<Text, Ref<AudioClip>> myMsgCVDict;
};

// Shows the lines for the player alone, below each other.
class BattleMeMsgPanel : public SceneInstance<BattleMeMsgPanel> {
 public:
  void Created() override;
  void Started() override;
  void KeepMsg(const Text& msg);    // shows a line until RemoveMsg
  void RemoveMsg(const Text& msg);  // takes a line away before its time, if it is shown
  COMPONENT(BattleMeMsgPanel, Component, mySlot, myTextPrefab, myTime)

 private:
  void ShowMsg(const Text& msg);
  Node& AddLine(const Text& msg);
  Weak<Node> mySlot, myTextPrefab;
  float myTime = 2;  // seconds for which a line is shown
};

// A row of the list of knock-outs: who, the verb, and whom.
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

// The list of knock-outs.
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

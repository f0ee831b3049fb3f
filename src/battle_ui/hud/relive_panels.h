#pragma once
// What a player sees while his character is dead.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"

class BaseAction;
class Label;
class MyCharacter;
class MyGameObject;
class SceneObject;
struct CharacterEntity;

// The whole seconds until a dead character is back, at least 1. `reliveTime` is the time from its death.
float GetSecondsUntilRelive(const CharacterEntity& dead, float reliveTime);

// Who or what has killed the character whose death that is; null if it is no longer in the match.
MyGameObject* GetKiller(const BaseAction& death);

// "X has knocked you out": X is a player or a monster, and `byCharacter` the text's key. A thing has words of its own,
// and so has the poison of a battle royale. In all other cases the player is told the text of `byNobody`. The killer
// may be null.
Text TellKiller(const SceneObject* killer, const Text& byCharacter, const Text& byNobody);

// The window that tells the player who has knocked him out, and counts the seconds until he is back. It closes then.
class MeRelivePanel : public Component {
 public:
  void Init(SceneObject* killer, float reliveTime);  // `killer` may be null
  // Opens it if the player's character is dead already, as when he comes back into a match.
  static void Resume();
  void Enabled() override;
  void OnClose();
  MESSAGES(OnClose)
  COMPONENT(MeRelivePanel, Component, myText, myInfo, myTimeText, killMyselfInfo)

 private:
  Routine CountDown(float seconds);
  Weak<Label> myText, myTimeText;
  Text myInfo;                            // the key of the text that names the killer
  Text killMyselfInfo = "msg_kill_self";  // the same where there is nobody to name
  std::optional<float> myReliveTime;      // seconds from death to return; none while the window is closed
  RoutineSlot myCountdown;
  Subscriptions mySubscriptions;
};

// Covers the screen while a dead player watches the others. A tap goes on to the next one.
class ArenaObserveUI : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Init(int32_t killer);  // looks at the next one in a while
  void ObserveNext();
  // Whether a band invites the player to watch the next one. It is hidden all the same while there is no next one.
  void ShowInvitation(bool isShown);
  void EachFrame() override;
  void StopObserve(Callback<void()> callback = {});  // back to the own character; the callback comes with the answer
  COMPONENT(ArenaObserveUI, Component, mySwitchCameraTime, mySwitchNextOnDie)

 private:
  void DelaySwitch();
  void OnSwitch(int32_t characterId);
  int32_t mySwitchCameraTime = 2;  // seconds from a death until the next one is watched
  bool mySwitchNextOnDie = false;  // goes on by itself when the one who is watched dies
  double myAppearTime = 0;         // when the view was last shown, as FrameTime::realNow tells it
  Weak<MyCharacter> myWatched;
  bool myInvites = true;
  Subscriptions myWatching;
};

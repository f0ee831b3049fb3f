#pragma once
// What the screens of several modes have in common.

#include "battle/control/me_manager.h"
#include "battle_ui/hud/game_ui.h"
#include "model/game_modes.h"

struct AccessoryC4Entity;
class ArenaObserveUI;
class CountdownUI;
class Label;
class Material;
class MyGameObject;
class Picture;

// The session's match as that of a mode. Throws for another.
template <class Mode>
Mode& MatchOf() {
  return MeManager::MainGame().To<Mode>();
}

Ref<CharacterEntity> FindCharacter(int32_t entityId);  // null if the match has no such character
std::vector<Ref<CharacterEntity>> AllCharacters();     // in the order in which they have come into the match
bool IsDead(const CharacterEntity& character);
bool IsMe(int32_t playerId);
bool HasTeamMates();  // the player's faction has more than one place

// The bomb that has been planted in this round, be it defused by now or not. Null if there is none.
Ref<AccessoryC4Entity> FindPlantedBomb();

void ShowBattleMessage(std::string_view key);  // shows the text of that key as a message of the match
// Shows the countdown. It runs for `seconds` from `since`, a server time, or from now on.
void ShowCountdown(CountdownUI& countdown, float seconds, std::optional<int64_t> since = {});

// Lets the player watch others, and return to his own character. The view begins with the next hero who may be watched.
// Only scripts make use of his killer, who may be null.
void StartWatching(ArenaObserveUI& view, const MyGameObject* killer);
void StopWatching(ArenaObserveUI& view);

// A band with a count-down to the end of the match. Colour and words tell which side wins if it runs out.
class SideBand : public Component {
 public:
  void Created() override;
  void ShowSide(int32_t faction);
  void Tick(int32_t left);  // a sound for the last seconds, for count-downs that aren't a CountdownUI
  COMPONENT(SideBand, Component, myBand, myCaption, myOwnKey, myEnermyKey, mySpectatorKey, myOwnColor, myEnermyColor)

 private:
  Weak<Picture> myBand;
  Weak<Label> myCaption;
  // What the player's side has to do now. Spectators read what is going on.
  Text myOwnKey = "hud_we_win_in", myEnermyKey = "hud_they_win_in", mySpectatorKey = "hud_side_wins_in";
  Color myOwnColor = Color::Hex(0x1D5FB0), myEnermyColor = Color::Hex(0xB02A26);
};

// The base of rows that show the head of a hero. It is grey while he is dead.
class HeadItem : public Component {
 public:
  COMPONENT(HeadItem, Component, myHeadImage, myGrayMat)

 protected:
  void ShowHead(int32_t classId);
  void ShowDead(bool dead);
  Weak<Picture> myHeadImage;
  Ref<Material> myGrayMat;
  Subscriptions mySubscriptions;
};

// The base of the modes in which many sides fight until one is left. The player leaves them when he likes.
class SurvivalUI : public GameUI {
 public:
  bool IsGameEndPanelActiveManual() const override { return true; }
  COMPONENT(SurvivalUI, GameUI, myObserveUI, myLeftPlayerText, myTotalPlayerText)

 protected:
  // Calls the two handlers below when the player's character dies and returns, and now if he is dead already.
  void ListenToOwnDeaths();
  virtual void CharacterDieHandler(MyCharacter* character, MyGameObject* killer);
  virtual void CharacterReliveHandler(MyCharacter* character);
  void HandleOnGameEnd();
  static bool HasMateInMatch(const MyCharacter& character);  // be he dead or alive

  Weak<ArenaObserveUI> myObserveUI;
  Weak<Label> myLeftPlayerText, myTotalPlayerText;
};

#pragma once
// What the screens of several modes have in common.

#include "battle_ui/hud/game_ui.h"
#include "model/game_modes.h"
#include "net/me_manager.h"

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

Ref<CharacterEntity> FindCharacter(int32_t entityId);  // may be none
std::vector<Ref<CharacterEntity>> AllCharacters();     // in the order of their coming
bool IsDead(const CharacterEntity& character);
bool IsMe(int32_t playerId);
bool HasTeamMates();  // his faction has more than one place

void ShowBattleMessage(std::string_view key);  // as a message of the match
void Replay(const Weak<Node>& effect);
// Shows it, and counts from the whole seconds that are left of `seconds` since that time.
void ShowCountdown(CountdownUI& countdown, float seconds, std::optional<int64_t> since = {});

void StartWatching(ArenaObserveUI& view, const MyGameObject* killer);
void StopWatching(ArenaObserveUI& view);  // if it is shown

// A band that tells by its colour and its words for which side something is good.
class SideBand : public Component {
 public:
  void Created() override;
  void ShowSide(int32_t faction);
  void Tick(int32_t left);  // audibly, for who counts down on it by himself
  COMPONENT(SideBand, Component, myBand, myCaption, myOwnKey, myEnermyKey, myOwnColor, myEnermyColor)

 private:
  Weak<Picture> myBand;
  Weak<Label> myCaption;
  Text myOwnKey = "hud_we_win_in", myEnermyKey = "hud_they_win_in";
  Color myOwnColor = Color::Hex(0x1D5FB0), myEnermyColor = Color::Hex(0xB02A26);
};

// The base of the rows that show a hero's head, which is grey while he is dead.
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
  void ListenToOwnDeaths();  // through his deaths, also one that he lies in now
  virtual void CharacterDieHandler(MyCharacter* character, MyGameObject* killer);
  virtual void CharacterReliveHandler(MyCharacter* character);
  void HandleOnGameEnd();
  static bool HasMateInMatch(const MyCharacter& character);  // dead or alive

  Weak<ArenaObserveUI> myObserveUI;
  Weak<Label> myLeftPlayerText, myTotalPlayerText;
};

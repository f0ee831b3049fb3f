#pragma once
// One player challenges another, or a guild's leader another guild.

#include "account/records.h"
#include "engine/ui/buttons.h"
#include "guilds/records.h"
#include "ui/controls/single_request.h"

// The challenger chooses among toggles that are named by numbers: games, or players a side.
class ChallengePanel : public Component {
 public:
  void CancelChallenge();
  void Created() override;
  void Enabled() override;
  COMPONENT(ChallengePanel, Component, myStatus, myTargetName, myToggles, myLiveToggle, myBtn, myCancelBtn)

 protected:
  void SetTarget(int32_t id, const Text& name);
  int32_t GetChosenNumber(int32_t fallback) const;
  Callback<void()> WaitingStarter();  // what the request calls on success: from then on the player waits for the answer
  virtual void SendChallenge() {}

  int32_t myTargetId = 0;
  Weak<Toggle> myLiveToggle;

 private:
  PlayerStatus myStatus = PlayerStatus::InChallenge;  // while he waits for the answer
  Weak<Label> myTargetName;
  Weak<ToggleGroup> myToggles;
  Weak<Button> myBtn, myCancelBtn;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};

class SoloChallengePanel : public ChallengePanel {
 public:
  void SetTargetPlayer(const PlayerBriefInfo& targetPlayer) { SetTarget(targetPlayer.Id, targetPlayer.Name); }
  COMPONENT(SoloChallengePanel, ChallengePanel)

 private:
  void SendChallenge() override;
};

class GuildChallengePanel : public ChallengePanel {
 public:
  void SetTargetGuild(const Guild& guild) { SetTarget(guild.Id, guild.Name); }
  COMPONENT(GuildChallengePanel, ChallengePanel)

 private:
  void SendChallenge() override;
};

// Shows a challenge, and sends exactly one answer to it. If the player doesn't accept in time, that is a refusal.
class ChallengeAcceptPanel : public Component {
 public:
  static bool IsBetweenMatches();
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(ChallengeAcceptPanel, Component, myAcceptBtn, myRefuseBtn, myRefuseTimeText, myGameText, myLiveObj)

 protected:
  void ShowChallenge(int32_t challengerId, const Text& what, bool isLive);
  virtual void Answer(int32_t /*challengerId*/, bool /*accept*/) {}
  int32_t myPlayerId = 0;  // who has sent the challenge that is shown

 private:
  void AnswerOnce(bool accept);

  Weak<Button> myAcceptBtn, myRefuseBtn;
  Weak<Label> myRefuseTimeText, myGameText;
  Weak<Node> myLiveObj;
  int64_t myTime = 0;      // when the challenge came
  bool myResponse = true;  // The answer is sent.
};

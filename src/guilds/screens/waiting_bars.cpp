#include "guilds/screens/waiting_bars.h"

#include "guilds/competition.h"
#include "guilds/guild_requests.h"
#include "guilds/screens/competition_entry.h"
#include "model/game.h"
#include "startup/my_scene_manager.h"
#include "teams/screens/invitations.h"
#include "teams/screens/team_panel.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/texts/time_format_util.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_parts.h"

using W = WindowName;

void TopWaitPanel::Created() {
  SetInstance();
  if (auto me = MeManager::Instance()) {
    me->OnPlayerStatusUpdate.Add(this, &TopWaitPanel::Enabled);
    me->OnPlayerReset.Add(this, &TopWaitPanel::NoteLostChallenge);
    me->OnPlayerUpdate.Add(this, &TopWaitPanel::TellLostChallenge);
  }
}

// The link was lost and is back, and a new record of the player is about to come. It clears his statuses, so this looks
// before that whether he was waiting for the answer to a challenge.
void TopWaitPanel::NoteLostChallenge() {
  auto& me = *MeManager::Instance();
  myHasLostChallenge =
      me.HasPlayerStatus(PlayerStatus::InChallenge) || me.HasPlayerStatus(PlayerStatus::InGuildChallenge);
  Enabled();
}

// The link is back. While it was lost, the server has withdrawn the player's challenge.
void TopWaitPanel::TellLostChallenge() {
  if (myHasLostChallenge) Prompts::Toast("challenge_lost");
  myHasLostChallenge = false;
}

// Shows a bar for each thing in which the player is engaged (his PlayerStatus), such as a challenge. Is called again
// whenever one of them begins or ends.
void TopWaitPanel::Enabled() {
  // If this listens already, Add changes nothing.
  if (auto windows = WindowManager::Instance()) windows->OnWindowChanged.Add(this, &TopWaitPanel::Place);
  Place();
  auto me = MeManager::Instance();
  // In the login's scene the player's record may be there already, but he hasn't gone to the lobby yet.
  bool isPastLogin = me && MeManager::MainPlayer() && World::SceneName() != MySceneManager::Instance()->LoginScene();
  for (auto status : myStatusList) {
    bool waits = isPastLogin && me->HasPlayerStatus(status);
    if (waits && !myWaitUIDict.contains(status)) {
      myWaitUIDict[status] =
          UIUtils::Instantiate(*Ptr(Assets::Template(Format("Bundles/Prefabs/NewUI/TopWait/{0}", status))), *node);
    }
    Parts::Show(myWaitUIDict.Get(status), waits);
  }
}

// Puts the bars where they cover nothing that the player needs: in the lobby his money, in a match the score and the
// list of knock-outs, and in both the head of a dialog.
void TopWaitPanel::Place() {
  if (!myUsualRect) myUsualRect = node->rect->Get();
  auto rect = *myUsualRect;
  if (ClearOfDialogs::IsDialogSeen()) {
    rect.position = myPositionOverDialog;
  } else if (MeManager::MainGame()) {
    rect.position = myPositionInMatch;
    rect.size.x = myWidthInMatch;
  }
  node->rect->Set(rect);
}

// The base of all bars: a text, a time that runs out, and buttons.
class TopWaitUI : public Component {
 public:
  COMPONENT(TopWaitUI, Component, myContent, myText, myTime, myBtn, myCancelBtn)

 protected:
  void ShowTime(TimeSpan left);
  void CountDownTo(int64_t time) {
    ShowTime({TimeManager::TimeToTick(std::clamp<int64_t>(time - TimeManager::GetTime(), 0, INT32_MAX))});
  }

  Weak<Node> myContent;
  Weak<Label> myText, myTime;
  Weak<Button> myBtn, myCancelBtn;
};

void TopWaitUI::ShowTime(TimeSpan left) {
  int64_t hours = left.TotalSeconds() / TimeFormatUtil::HOUR;
  myTime->text = Format(hours > 0 ? "{0}:{1:D2}:{2:D2}" : "{1:D2}:{2:D2}", hours, left.Minutes(), left.Seconds());
}

class TopWaitUIInChallenge : public TopWaitUI {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(TopWaitUIInChallenge, TopWaitUI, myStatus)

 private:
  PlayerStatus myStatus = PlayerStatus::InChallenge;
};

void TopWaitUIInChallenge::Created() {
  myCancelBtn->OnClick.Add(myStatus == PlayerStatus::InChallenge ? OperPlayerSoloChallengeCancel::DoOperation
                                                                 : OperPlayerGuildChallengeCancel::DoOperation);
}

void TopWaitUIInChallenge::EachFrame() {
  auto until = MeManager::Instance()->GetPlayerStatusParam(myStatus);  // null once the challenge is over
  if (until)
    CountDownTo(until->dateTime.TotalMilliseconds());
  else
    node->SetActive(false);
}

class TopWaitUIInGuildTeam : public TopWaitUI {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(TopWaitUIInGuildTeam, TopWaitUI)
};

// A tap on the bar leads back to the window of the team; its other button leaves the team.
void TopWaitUIInGuildTeam::Created() {
  myBtn->OnClick.Add(this, [] {
    if (TeamManager::Instance())  // Only the lobby has one.
      WindowManager::Instance()->Popup(W::TEAM_PANEL_GUILD);
    else
      ShowTeamInLobby();
  });
  myCancelBtn->OnClick.Add(this, [] {
    auto leave = [] {
      OperPlayerTeamLeave::DoOperation([] { WindowManager::Instance()->Close(W::TEAM_PANEL_GUILD); });
    };
    if (auto team = MeManager::MainTeam()) AskToLeave(*team, leave, "msg_leave_team");
  });
}

void TopWaitUIInGuildTeam::EachFrame() {
  auto team = MeManager::MainTeam();
  if (!team || team->GameType != GameListType::Guild) return node->SetActive(false);
  auto& windows = *WindowManager::Instance();
  // Once both sides are complete, the match begins earlier than the bar says, and a window counts the last seconds.
  myContent->SetActive(!windows.IsWindowPopup(W::TEAM_COMPLETE_BLOCK));
  myText->text = LanguageManager::GetText(windows.IsWindowPopup(W::TEAM_PANEL_GUILD) ? "距离开始时间"
                                                                                     : "战队组队中，点击返回组队界面");
  CountDownTo(team->CreateTime + team->AutoStartTime);
}

class TopWaitUIInCompetition : public TopWaitUI {
 public:
  void Enabled() override;
  COMPONENT(TopWaitUIInCompetition, TopWaitUI)

 private:
  Routine Watch();
  void Redraw();
  void Click();
};

void TopWaitUIInCompetition::Enabled() {
  myContent->SetActive(false);
  if (MeManager::MainGame() && !MeManager::Instance()->IsObserve) return;  // Only spectators see it in a match.
  myBtn->OnClick.Add(this, &TopWaitUIInCompetition::Click);
  Run(Watch());
}

Routine TopWaitUIInCompetition::Watch() {
  co_await NextFrame();  // By then the scene has its WindowManager.
  WindowManager::Instance()->OnWindowChanged.Add(this, &TopWaitUIInCompetition::Redraw);
  for (int second = 0;; ++second) {
    // Every 5 seconds the server is asked whether the team has its next opponent, and when they play.
    if (second % 5 == 0) OperPlayerCompetitionQuery::QueryPlayerStatus({this, &TopWaitUIInCompetition::Redraw});
    Redraw();
    co_await Seconds(1);
  }
}

// Tells when the tournament begins for which the player has signed up, and later when his next match does.
void TopWaitUIInCompetition::Redraw() {
  using enum PlayerCompetitionStatus;
  auto& state = *CompetitionStateManager::Instance();
  bool isSignedUp = state.PlayerStatus == SignUp;
  // The window of the sign-up tells the same, so the bar is hidden while that one is seen.
  bool isToldByWindow = isSignedUp && WindowManager::Instance()->IsWindowPopup(W::COMPETITION_PREPARE_PANEL);
  myContent->SetActive((isSignedUp || state.PlayerStatus == Started) && !isToldByWindow);

  // While the round goes on, for the player's own team or for its next rivals, no time is known. A faint 00:00 stands
  // there then.
  bool knowsNextMatch = state.EnterGameTime > 0;
  constexpr float kFaint = 0.3f;
  myTime->color.a = isSignedUp || knowsNextMatch ? 1 : kFaint;
  if (isSignedUp) {
    myText->text = LanguageManager::GetText("Zanzo挑战赛报名中，距比赛开始还剩");
    if (auto status = state.GetCompetitionStatus(state.CompetitionId)) ShowTime(status->TimeLeft());
  } else if (knowsNextMatch) {
    myText->text = LanguageManager::GetText("Zanzo挑战赛进行中，即将进入比赛");
    CountDownTo(state.EnterGameTime);
  } else {
    myText->text = LanguageManager::GetText("Zanzo挑战赛进行中，正在等待对手");
    ShowTime(/*left=*/{});
  }
}

void TopWaitUIInCompetition::Click() {
  auto& state = *CompetitionStateManager::Instance();
  // Spectators of a match see the bar, too, but the windows belong to the lobby.
  if (World::SceneName() != MySceneManager::Instance()->LobbyScene()) return;
  if (state.PlayerStatus == PlayerCompetitionStatus::SignUp)
    WindowManager::Open<CompetitionPreparePanel>()->Init(state.CompetitionId);
  if (state.PlayerStatus == PlayerCompetitionStatus::Started)
    CompetitionStateManager::OpenOwnGroup(/*withHierarchy=*/false, ShowError);
}

// Counts down the last minute of a tournament's match.
class TopWaitUIInCompetitionGameCountDown : public TopWaitUI {
 public:
  void Created() override { myContent->SetActive(false); }
  void EachFrame() override;
  COMPONENT(TopWaitUIInCompetitionGameCountDown, TopWaitUI)
};

void TopWaitUIInCompetitionGameCountDown::EachFrame() {
  auto& game = MeManager::MainGame();
  // The player has left the match. TopWaitPanel shows the bar again in the next one.
  if (!game) return node->SetActive(false);
  if (!game->Started) return;
  int64_t played = (TimeManager::GetTime() - game->StartTime()) / 1000;
  myContent->SetActive(played > Const::COMPETITION_GAME_START_COUNT_DOWN_TIME &&
                       played < Const::COMPETITION_GAME_END_TIME);
  // The bar is only seen in the last minute, so there are no minutes to be counted.
  myTime->text = Format("00:{0:D2}", Const::COMPETITION_GAME_END_TIME - played);
}

REGISTER_COMPONENT(TopWaitPanel)
REGISTER_COMPONENT(TopWaitUI)
REGISTER_COMPONENT(TopWaitUIInChallenge)
REGISTER_COMPONENT(TopWaitUIInGuildTeam)
REGISTER_COMPONENT(TopWaitUIInCompetition)
REGISTER_COMPONENT(TopWaitUIInCompetitionGameCountDown)

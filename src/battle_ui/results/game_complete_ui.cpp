#include "battle_ui/results/game_complete_ui.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/results/award_panel.h"
#include "battle_ui/results/duel_panels.h"
#include "battle_ui/results/team_panels.h"
#include "model/game_complete.h"
#include "model/game_mode_info.h"
#include "net/my_event_manager.h"
#include "sprays/oss_manager.h"
#include "startup/my_scene_manager.h"
#include "ui/effects/widget_sound.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(GameEndPanel)
REGISTER_COMPONENT(ResultSummary)
REGISTER_COMPONENT(GameCompleteUI)

// What the last match has brought. GameCompleteType::Chiji there stands for all modes in which the last side wins.
using Result = GameCompleteManager;

// ---- the outcome, over the match

void GameEndPanel::Created() {
  myBtn->OnClick.Add(this, [this] {
    myBtn->interactable = false;  // The next match has a panel of its own.
    // The screen of the mode, or that of the spectators, leaves the match.
    MyEventManager::OnExitAfterGameEnd();
  });
}

// The end of the match and the player's own result come over two links. If the end is faster, it only tells which side
// has won. `Win` is then still false for a player without a character, such as one who waits for his turn.
static bool HasWon() { return Result::Win || Result::WinFaction == MeManager::Faction(); }

// Whether the player has lost a match in which the others still fight.
static bool IsOutEarly() {
  // Those for whom the match is over. It is empty until the player's own result is there.
  auto& ended = Result::PlayerEndBatchDict;
  bool othersFight = !ended.empty() && ended.Count() < Result::EndCharacterList.Count();
  return Result::CompleteType == GameCompleteType::Chiji && !HasWon() && othersFight;
}

// Whether no side has beaten the other one. There is no draw against monsters, or in the lesson.
static bool IsDraw() {
  if (HasWon() || Result::WinFaction >= 0) return false;
  // Where places count, several sides may be first together when the time is over.
  if (Result::CompleteType == GameCompleteType::Chiji) return Result::Rank == 0 && !IsOutEarly();
  auto type = Result::CompleteGameInfo ? Result::CompleteGameInfo->GameType : GameType{};
  return type != GameType::MonsterDefence && type != GameType::Boss && Result::CompleteType != GameCompleteType::Guide;
}

// What the end of the match means for the player: a victory, a rank, a castle that was held.
static Text Outcome() {
  if (MeManager::Instance()->IsObserve) return LanguageManager::GetText("hud_match_over");
  if (Result::CompleteType == GameCompleteType::Guide) return LanguageManager::GetText("end_lesson");
  auto type = Result::CompleteGameInfo ? Result::CompleteGameInfo->GameType : GameType{};
  // The defence may also fail because the time is over, while the castle still stands.
  if (type == GameType::MonsterDefence)
    return LanguageManager::GetText(HasWon() ? "end_castle_held" : "end_defence_failed");
  if (type == GameType::Boss) return LanguageManager::GetText(HasWon() ? "boss_won" : "boss_lost");
  if (IsDraw()) return LanguageManager::GetText("msg_draw");
  // Where the last side wins, a loser is told his place. It comes with his own result.
  bool placesCount = Result::CompleteType == GameCompleteType::Chiji;
  if (placesCount && !HasWon() && Result::Rank != Result::kNoRank)
    return LanguageManager::GetText(IsOutEarly() ? "end_out" : "individual_rank", Result::Rank + 1);
  return LanguageManager::GetText(HasWon() ? "hud_victory" : "hud_defeat");
}

// Whether the player's side has won because all rivals have quit. The score doesn't tell that.
static bool HaveRivalsQuit() {
  if (Result::WinFaction != MeManager::Faction()) return false;
  bool hadRivals = false;  // Monsters aren't in the list.
  for (auto& character : Result::EndCharacterList) {
    if (character->Faction == MeManager::Faction()) continue;
    if (!character->HasLeft) return false;
    hadRivals = true;
  }
  return hadRivals;
}

// Whether a boss has won because the time was over, and not because all heroes were down at once.
static bool HasBossWonByTime() {
  auto fight = Result::OtherData.As<GameBossChallengeCompleteData>();
  return fight && !fight->Win && fight->Time >= Result::CompleteGameInfo->GameOvertime;
}

// The score as "3 : 1", the player's side first. Where a castle is defended, it tells how many waves are beaten, and
// after a fight against a boss whether the time was over. In other matches it is empty unless there are two sides with
// a score each.
static Text FinalScore() {
  if (HasBossWonByTime()) return LanguageManager::GetText("boss_time_up");
  auto& scores = Result::FactionScore;
  int32_t own = MeManager::Faction();
  if (auto* defence = dynamic_cast<const GameInfoMonsterDefence*>(Result::CompleteGameInfo.get()))
    return LanguageManager::GetText("end_waves_beaten", scores.Get(own), defence->BatchInfos.Count());
  if (scores.Count() != 2 || !scores.contains(own)) return Empty;
  for (auto& [faction, score] : scores) {
    if (faction == own) continue;
    if (HaveRivalsQuit()) return LanguageManager::GetText("end_rivals_left");
    return Format("{0} : {1}", scores.at(own), score);
  }
  return Empty;
}

// "Won by X & Y". Empty while others still fight.
static Text WinnersLine() {
  Text names = Empty;
  for (auto& player : MeManager::Instance()->GamePlayerList) {
    if (player->Faction != Result::WinFaction) continue;
    if (!names.empty()) names += " & ";
    names += FactionName(player->Name, player->Faction);
  }
  return names.empty() ? names : LanguageManager::GetText("end_won_by", names);
}

// Makes its label the title of a result without a victory: a defeat or a draw. It stands only on results of two sides,
// which have drawn if neither has won.
class LostOrDrawnTitle : public Component {
 public:
  void Enabled() override {
    node->Get<Label>()->text = LanguageManager::GetText(Result::WinFaction < 0 ? "hud_draw" : "hud_defeat");
  }
  COMPONENT(LostOrDrawnTitle, Component)
};
REGISTER_COMPONENT(LostOrDrawnTitle)

void GameEndPanel::Enabled() {
  // Spectators can still like the players and reward them, or leave by their own button. So no mask covers these.
  if (MeManager::Instance()->IsObserve) node->Get<PopupWindow>()->myMaskType = WinMaskType::None;

  auto& game = MeManager::MainGame();
  if (!game || !game->End) return;
  myKillerLine = Empty;  // ShowOutcome finds it.
  ShowOutcome();
  if (IsOutEarly() && !MeManager::Instance()->IsObserve) {
    myAnimator->Play(myOutAnimation);
    game->OnWinnerKnown.Add(this, [this](int32_t) { myAnimator->Play("decided"); });
  }
  After(mySoundDelay, [this] { SoundOutcome(); });
}

// The player's rank comes with his own result, which may follow while the panel is open. So may the last point, and the
// news that the rivals have left.
void GameEndPanel::EachFrame() {
  auto& game = MeManager::MainGame();
  if (game && game->End) ShowOutcome();
}

// The killer may soon leave the player's view, and this client forgets him then. So the line is kept.
void GameEndPanel::FindKiller() {
  auto me = MeManager::MainCharacter();
  auto death = me ? me->myActionAgent->GetActionByType(MyActionType::Die) : nullptr;
  if (death && myKillerLine.empty()) myKillerLine = TellKiller(GetKiller(*death), "hud_killed_by", "msg_kill_self");
}

void GameEndPanel::ShowOutcome() {
  bool isBright = HasWon() || MeManager::Instance()->IsObserve;
  myText->text = Outcome();
  myText->color = isBright ? myWinColor : myLoseColor;
  Parts::Show(myRays, isBright);

  // Where the last side wins, a loser has no use for the score.
  bool isLastSideTheWinner = Result::CompleteType == GameCompleteType::Chiji;
  bool isWinner = HasWon() && !MeManager::Instance()->IsObserve;  // Spectators read who has won, whomever they follow.
  if (!isLastSideTheWinner || isWinner) return Parts::SetText(myScore, FinalScore());
  FindKiller();
  Text winners = WinnersLine();
  Parts::SetText(myScore, winners.empty() ? myKillerLine : winners);
}

void GameEndPanel::SoundOutcome() {
  if (MeManager::Instance()->IsObserve || IsDraw()) return;  // nobody's joy or grief
  auto& sound = HasWon() ? myWinSound : myLoseSound;
  if (sound) sound->Play();
}

void GameEndPanel::ActiveManual() {
  After(myActiveManualDelay, [this] { myBtn->node->SetActive(true); });
}

// ---- the result, in a scene of its own

void ResultSummary::Started() {
  Parts::SetText(myScore, FinalScore());
  for (auto& reward : Result::RewardList) {
    auto type = reward ? static_cast<PlayerItemType>(reward->Id) : PlayerItemType{};
    if (type == PlayerItemType::Exp || type == PlayerItemType::Money || type == PlayerItemType::Key ||
        type == PlayerItemType::Medal)
      AddCopy(*myAwardPrefab, *myAwards).Get<AwardItem>()->Init(type, reward->Amount);
  }
}

// A result that can't be shown must not keep the player here.
void GameCompleteUI::Started() {
  // Loads the pictures that players have made for themselves. The training match shows none.
  if (Result::CompleteType != GameCompleteType::Guide) (new Node("RemoteImageManager"))->Add<OSSManager>();
  try {
    ShowCompletePanel();
  } catch (const std::exception& error) {
    LogUtils::Error("The result can't be shown: {}", error.what());
    LeaveResultScreen();
  }
}

// The player, and those of his side for whom the match ended at the same time.
static CompleteInfos TeamMatesAtEnd() {
  auto& me = *Result::MeCharacter;
  CompleteInfos team;
  for (auto& character : Result::EndCharacterList) {
    bool endedWithHim = Result::GetPlayerEndBatch(character->PlayerId) == Result::GetPlayerEndBatch(me.PlayerId);
    if (character->Faction == me.Faction && endedWithHim) team.push_back(character);
  }
  return team;
}

void GameCompleteUI::ShowCompletePanel() {
  auto showDuel = [](std::string_view name) {
    WindowManager::Open<DuelCompletePanel>(name)->Init(Result::EndCharacterList, *Result::MeCharacter,
                                                       Result::WinFaction);
  };
  // All players of the match. The list of those who started exists only after a battle royale whose start he has seen.
  auto& all = Result::StartGameCharacterList.empty() ? Result::EndCharacterList : Result::StartGameCharacterList;
  switch (Result::CompleteType) {
    case GameCompleteType::Chiji:
      return WindowManager::Open<GameIndividualCompletePanel>()->Init(
          TeamMatesAtEnd(), all, Result::Rank, Result::Win, Result::RewardList, Result::KeyReason, Result::IsPrivate);
    case GameCompleteType::Guide:  // The lesson has no result screen.
      return MySceneManager::Instance()->EnterLobbyScene();
    case GameCompleteType::Solo:
      return showDuel(WindowName::GAME_SOLO_COMPLETE_PANEL);
    case GameCompleteType::GuildInTurn:
      // Strangers play this mode, too. They have no guilds to show, so they see the players.
      if (Result::GameListType != GameListType::Guild) return ShowWithMvp(WindowName::GAME_TEAM_COMPLETE_PANEL);
      return showDuel(WindowName::GAME_GUILD_COMPLETE_PANEL);
    case GameCompleteType::SoloInTurn:
      return showDuel(WindowName::GAME_SOLOINTURN_COMPLETE_PANEL);
    case GameCompleteType::Boss:
      return ShowWithMvp(WindowName::GAME_BOSS_COMPLETE_PANEL);
    default:
      return ShowWithMvp(WindowName::GAME_TEAM_COMPLETE_PANEL);
  }
}

// The result is filled first, but its window is closed again while the best player is shown. It opens after that.
void GameCompleteUI::ShowWithMvp(std::string_view windowName) {
  auto panel = WindowManager::Open<GameTeamCompletePanel>(windowName);
  panel->Init(Result::EndCharacterList, Result::MeCharacter, Result::WinFaction, Result::RewardList, Result::Mvp,
              Result::KeyReason, *Result::CompleteGameInfo, Result::IsPrivate);
  auto mvp = std::ranges::find_if(Result::EndCharacterList,
                                  [](auto& character) { return Result::Mvp.contains(character->PlayerId); });
  if (mvp == Result::EndCharacterList.end()) return panel->Show();
  WindowManager::Instance()->Close(*panel->node);
  WindowManager::Open<GameCompleteMvpPanel>()->Init(
      **mvp, [windowName] { WindowManager::Open<GameTeamCompletePanel>(windowName)->Show(); });
}

void GameCompleteUI::Destroyed() {
  // The session forgets the way back into the match that is over. But in a cup the next match may have begun while the
  // result was still shown. The session then knows the way into that one, which it needs if the link is lost.
  auto me = MeManager::Instance();
  if (me && me->GameCookie == Result::GameCookie) {
    me->GameManagerHandle = -1;
    me->GameNodeId = -1;
  }
  Result::Clear();
}

#include "battle_ui/results/game_complete_ui.h"

#include "battle_ui/hud_utils.h"
#include "battle_ui/results/award_panel.h"
#include "battle_ui/results/duel_panels.h"
#include "battle_ui/results/team_panels.h"
#include "model/game_complete.h"
#include "sprays/oss_manager.h"
#include "startup/my_scene_manager.h"

REGISTER_COMPONENT(GameEndPanel)
REGISTER_COMPONENT(ResultSummary)
REGISTER_COMPONENT(GameCompleteUI)

using Result = GameCompleteManager;

void GameEndPanel::Created() {
  myBtn->OnClick.Add(this, [this] {
    myBtn->interactable = false;
    MyEventManager::OnExitAfterGameEnd();
  });
}

static Text Outcome() {
  bool watches = MeManager::Instance()->IsObserve;
  auto type = Result::CompleteGameInfo ? Result::CompleteGameInfo->GameType : GameType{};
  bool survival = Result::CompleteType == GameCompleteType::Chiji;
  if (watches) return LanguageManager::GetText("hud_match_over");
  if (Result::CompleteType == GameCompleteType::Guide) return LanguageManager::GetText("end_lesson");
  if (type == GameType::MonsterDefence)
    return LanguageManager::GetText(Result::Win ? "end_castle_held" : "end_castle_fell");
  if (type == GameType::Boss) return LanguageManager::GetText(Result::Win ? "boss_won" : "boss_lost");
  bool goesOn = Result::PlayerEndBatchDict.Count() < Result::EndCharacterList.Count();  // without him
  if (survival && !Result::Win)
    return LanguageManager::GetText(goesOn ? "end_out" : "individual_rank", Result::Rank + 1);
  if (Result::WinFaction < 0) return LanguageManager::GetText("msg_draw");
  return LanguageManager::GetText(Result::Win ? "hud_victory" : "hud_defeat");
}

// His own first; none unless two sides have one.
static Text ScoreOfSides() {
  auto& scores = Result::FactionScore;
  int32_t own = MeManager::Faction();
  if (scores.Count() != 2 || !scores.contains(own)) return Empty;
  for (auto& [faction, score] : scores)
    if (faction != own) return Format("{0} : {1}", scores.at(own), score);
  return Empty;
}

void GameEndPanel::Enabled() {
  auto& game = MeManager::MainGame();
  if (!game || !game->End) return;
  myText->text = Outcome();
  myText->color = Result::Win || MeManager::Instance()->IsObserve ? myWinColor : myLoseColor;
  auto showScore = [this](auto...) { Parts::SetText(myScore, ScoreOfSides()); };
  game->FactionScoreRecorder->OnFactionScoreUpdated.Add(this, showScore);  // the last one may still be under way
  showScore();
}

void ResultSummary::Started() {
  Parts::SetText(myScore, ScoreOfSides());
  for (auto& reward : Result::RewardList) {
    auto type = reward ? static_cast<PlayerItemType>(reward->Id) : PlayerItemType{};
    if (type == PlayerItemType::Exp || type == PlayerItemType::Money || type == PlayerItemType::Key)
      AddCopy(*myAwardPrefab, *myAwards).Get<AwardItem>()->Init(type, reward->Amount);
  }
}

void GameEndPanel::ActiveManual() {
  After(myActiveManualDelay, [this] { myBtn->node->SetActive(true); });
}

// A result that can't be shown must not keep the player here.
void GameCompleteUI::Started() {
  if (Result::CompleteType != GameCompleteType::Guide) (new Node("RemoteImageManager"))->Add<OSSManager>();
  try {
    ShowCompletePanel();
  } catch (const std::exception& error) {
    LogUtils::Error("The result can't be shown: {}", error.what());
    LeaveResultScreen();
  }
}

// Those of the player's side who ended together with him.
static CompleteInfos TeamMatesAtEnd() {
  auto& me = *Result::MeCharacter;
  CompleteInfos team;
  for (auto& one : Result::EndCharacterList)
    if (one->Faction == me.Faction &&
        Result::GetPlayerEndBatch(one->PlayerId) == Result::GetPlayerEndBatch(me.PlayerId))
      team.push_back(one);
  return team;
}

void GameCompleteUI::ShowCompletePanel() {
  auto showDuel = [](std::string_view name) {
    WindowManager::Open<DuelCompletePanel>(name)->Init(Result::EndCharacterList, *Result::MeCharacter,
                                                       Result::WinFaction);
  };
  // Only a battle royale that he has seen begin has noted who started.
  auto& all = Result::StartGameCharacterList.empty() ? Result::EndCharacterList : Result::StartGameCharacterList;
  switch (Result::CompleteType) {
    case GameCompleteType::Chiji:
      return WindowManager::Open<GameIndividualCompletePanel>()->Init(
          TeamMatesAtEnd(), all, Result::Rank, Result::Win, Result::RewardList, Result::KeyReason, Result::IsPrivate);
    case GameCompleteType::Guide:
      return MySceneManager::Instance()->EnterLobbyScene();
    case GameCompleteType::Solo:
      return showDuel(WindowName::GAME_SOLO_COMPLETE_PANEL);
    case GameCompleteType::GuildInTurn:
      return showDuel(WindowName::GAME_GUILD_COMPLETE_PANEL);
    case GameCompleteType::SoloInTurn:
      return showDuel(WindowName::GAME_SOLOINTURN_COMPLETE_PANEL);
    case GameCompleteType::Boss:
      return ShowWithMvp(WindowName::GAME_BOSS_COMPLETE_PANEL);
    default:
      return ShowWithMvp(WindowName::GAME_TEAM_COMPLETE_PANEL);
  }
}

// The panel is made ready behind the best player's, and begins when that is closed.
void GameCompleteUI::ShowWithMvp(std::string_view windowName) {
  auto panel = WindowManager::Open<GameTeamCompletePanel>(windowName);
  panel->Init(Result::EndCharacterList, Result::MeCharacter, Result::WinFaction, Result::RewardList, Result::Mvp,
              Result::KeyReason, *Result::CompleteGameInfo, Result::IsPrivate);
  auto mvp =
      std::ranges::find_if(Result::EndCharacterList, [](auto& one) { return Result::Mvp.contains(one->PlayerId); });
  if (mvp == Result::EndCharacterList.end()) return panel->Show();
  WindowManager::Instance()->Close(*panel->node);
  WindowManager::Open<GameCompleteMvpPanel>()->Init(
      **mvp, [windowName] { WindowManager::Open<GameTeamCompletePanel>(windowName)->Show(); });
}

void GameCompleteUI::Destroyed() {
  if (auto me = MeManager::Instance()) me->GameManagerHandle = me->GameNodeId = -1;
  Result::Clear();
}

#include "guilds/screens/competition_results.h"

#include "account/ask_again.h"
#include "account/me.h"
#include "account/player_info_manager.h"
#include "account/player_requests.h"
#include "battle/triggers/trigger_manager.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"
#include "progression/screens/top_panel.h"
#include "protocol/player_text.h"
#include "social/screens/player_card.h"
#include "spectating/screens/observe_hall.h"
#include "teams/screens/game_cards.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

// How many teams are still in the tournament at that level of the bracket. Level 0 is the champion's.
static int64_t FieldSize(int32_t nodeLevel) {
  return int64_t{1} << (nodeLevel & 31);  // The level comes from the server, and mustn't shift too far.
}

// The name of the stage, followed by "冠军" (champion), "亚军" (second) or, for instance, "8强" (last eight).
static Text GetPlacingText(const Text& stage, int32_t nodeLevel) {
  auto* key = "{0}{1}强";
  if (nodeLevel == 0) key = "{0}冠军";
  if (nodeLevel == 1) key = "{0}亚军";
  return LanguageManager::GetText(key, stage, FieldSize(nodeLevel));
}

// The name of a stage: "总决赛" (the final) at level 0, `group` at the last level, else `division`. Both of these may
// contain the number. Only the peak tournament has stages; for others the text is empty.
static Text Stage(int32_t competitionId, int32_t level, int32_t levels, std::string_view group,
                  std::string_view division, int64_t number = 0) {
  if (competitionId != CompetitionManager::kPeakId) return "";
  std::string_view key = level == int64_t{levels} - 1 ? group : division;
  if (level == 0) key = "总决赛";
  return LanguageManager::GetText("competition_stage", LanguageManager::GetText(key, number));
}

static Text Stage(const PlayerCompetitonResult& result, std::string_view division) {
  return Stage(result.CompetitionId, result.GroupLevel, result.GroupLevelCount, "{0:D2}小组赛", division,
               int64_t{result.GroupIndex} + 1);
}

// ---- after a game

void CompetitionResultPanel::Init(const PlayerCompetitonResult& result, const List<Ref<ChestRewardData>>& rewardList) {
  Parts::SetText(myResultText, Describe(result));
  if (auto hero = myHero ? myHero->Show(Me().CharacterClassId, "complete") : nullptr)
    CompleteActionManager::PlayCompleteAction(*hero, IsWon() ? Me().WinActionId : Me().LoseActionId);
  // The window may still be open with an earlier result, whose rewards aren't shown yet.
  myRewards.insert(myRewards.end(), rewardList.begin(), rewardList.end());
  node->Get<PopupWindow>()->OnCloseEvent.Add(this, &CompetitionResultPanel::ShowRewards);
}

// First a chest comes, and when the player closes it, what was in it. This window is only hidden meanwhile.
void CompetitionResultPanel::ShowRewards(PopupWindow&) {
  if (myRewards.empty()) return;
  auto& chest = *WindowManager::Open<PopupWindow>(WindowName::COMPETITION_REWARD_PANEL);
  chest.OnCloseEvent.Add(this, [this](PopupWindow&) {
    auto rewards = std::exchange(myRewards, {});
    if (!rewards.empty()) LobbyUIRoot::PopupRewardInQueue2(rewards);
  });
}

class CompetitionWinPanel : public CompetitionResultPanel {
 public:
  COMPONENT(CompetitionWinPanel, CompetitionResultPanel)

 private:
  Text Describe(const PlayerCompetitonResult& result) const override;
};

Text CompetitionWinPanel::Describe(const PlayerCompetitonResult& result) const {
  Text stage = Stage(result, "{0:D2}分区赛");
  // The place that the team has won for good. A team that has won its stage keeps that title, though it plays on.
  bool hasWonStage = result.NodeLevel == 0 && !stage.empty();
  if (result.IsEnd || hasWonStage) return LanguageManager::GetText("获得{0}", GetPlacingText(stage, result.NodeLevel));
  // How far it has come by now: into the final, when only two teams are left, or among the last 4, 8 and so on.
  bool isInFinal = result.NodeLevel < 2;
  return LanguageManager::GetText(isInFinal ? "进入{0}决赛" : "进入{0}{1}强", stage, FieldSize(result.NodeLevel));
}

class CompetitionLosePanel : public CompetitionResultPanel {
 public:
  COMPONENT(CompetitionLosePanel, CompetitionResultPanel)

 private:
  Text Describe(const PlayerCompetitonResult& result) const override {
    return GetPlacingText(Stage(result, "{0:D2}分区赛决赛"), result.NodeLevel);
  }
  bool IsWon() const override { return false; }
};

// Shows only the number of the last teams, as in "among the best 8": the window has the words.
class CompetitionResultTopPanel : public CompetitionResultPanel {
 public:
  COMPONENT(CompetitionResultTopPanel, CompetitionResultPanel)

 private:
  Text Describe(const PlayerCompetitonResult& result) const override { return ToText(FieldSize(result.NodeLevel)); }
};

// ---- the finalists

class CompetitionCharacterItem : public PlayerRow {
 public:
  void Init(int32_t playerId, int32_t characterId, const Weak<Node>& trigger);
  void Disabled() override { myTrigger.End(); }
  COMPONENT(CompetitionCharacterItem, PlayerRow, myView, myBtn)

 private:
  Weak<ModelView> myView;
  Weak<Button> myBtn;
  EffectHandle myTrigger;
};

void CompetitionCharacterItem::Init(int32_t playerId, int32_t characterId, const Weak<Node>& trigger) {
  myTrigger.End();
  myView->Clear();
  if (auto model = characterId > 0 ? myView->Show(characterId, "complete") : nullptr) {
    model->SetForceUseGlobalLight(true);  // The heroes of a team stand side by side, in the same light.
    if (trigger) myTrigger = TriggerManager::ExecuteTrigger(trigger, /*source=*/model->node, /*target=*/model->node);
  }
  myName->text = "";
  // An answer about the player who was shown before is dropped.
  PlayerInfoManager::GetInfo(playerId, {myShown.NewOwner(), [this](auto& info) { Show(info); }});
  // Add replaces the listener for that player, too.
  myBtn->OnClick.Add(this, [playerId] { PlayerInfoPanel::Open(playerId); });
}

void CompetitionResultUI::Init(const List<int32_t>& players, const Map<int32_t, int32_t>& characters) {
  UIUtils::FillList(*myItem, players,
                    [&](CompetitionCharacterItem& item, int32_t id) { item.Init(id, characters.Get(id), myTrigger); });
}

// One button leads to the recordings of tournaments, the other to their list of the best.
void CompetitionResultUI::Created() {
  if (myGameRecordBtn) {
    myGameRecordBtn->OnClick.Add(this, [] {
      ObserveHallPanel::sLastPanelName = "Competition";
      ObserveHallPanel::OpenLastPanel();
    });
  }
  if (myTopBtn) {
    myTopBtn->OnClick.Add(this, [] {
      TopPanel::ShowCompetitionTop = true;
      WindowManager::Open<TopPanel>();
    });
  }
}

void CompetitionResultUI::Enabled() {
  AskAgainWhenBack(*this, &CompetitionResultUI::Enabled);  // if the link is lost before the answer has come
  if (myCompetitionId > 0) OperPlayerCompetitionQuery::QueryTop(myCompetitionId, {this, &CompetitionResultUI::ShowTop});
}

// `top` is the last tournament that has ended. Its first slot holds the champions.
void CompetitionResultUI::ShowTop(const Ref<CompGroupResult>& top) {
  auto champions = top ? GetTreeNode(top->NodeLists, /*level=*/0, /*index=*/0) : nullptr;
  myEmptyObj->SetActive(!champions);
  myContent->SetActive(bool(champions));
  if (!champions) return;
  Init(champions->Players, champions->Chars);
  myGameType->text = GameName(top->GameClassId);
}

// ---- giving up

class CompetitionVoteItem : public PlayerRow {
 public:
  void Init(const Ref<PlayerBriefInfo>& playerInfo, bool agree);
  COMPONENT(CompetitionVoteItem, PlayerRow, myVoteState, myVoteBg, myAgreeBgColor, myRefuseBgColor, myOfflineBgColor)

 private:
  Weak<Label> myVoteState;
  Weak<Picture> myVoteBg;
  Color myAgreeBgColor, myRefuseBgColor, myOfflineBgColor;
};

void CompetitionVoteItem::Init(const Ref<PlayerBriefInfo>& playerInfo, bool agree) {
  Show(playerInfo);
  if (!playerInfo->Status->Online) {
    myVoteState->text = LanguageManager::GetText("离线");
    myVoteBg->color = myOfflineBgColor;
    return;
  }
  myVoteState->text = LanguageManager::GetText(agree ? "同意" : "反对");
  myVoteBg->color = agree ? myAgreeBgColor : myRefuseBgColor;
}

void CompetitionExitVotePanel::Created() {
  auto vote = [this](bool agree) { myRequest.Run([=] { OperPlayerCompetitionGiveup::Vote(agree); }); };
  myAgreeBtn->OnClick.Add(this, [=] { vote(true); });
  myRefuseBtn->OnClick.Add(this, [=] { vote(false); });
}

void CompetitionExitVotePanel::Init(const Ref<CompGiveupVoteInfo>& info) {
  if (!info || TimeManager::GetTime() >= info->EndTime) return Prompts::CloseWindowOf(*this);
  myInfo = info;
  bool voted = info->Votes.contains(Me().Id);
  Parts::Show(myAgreeBtn, !voted);
  Parts::Show(myRefuseBtn, !voted);
  // Nothing leads back to this window. Who closed it by the Escape key before he has voted would lose his vote.
  node->Get<PopupWindow>()->myEscapeClose = voted;
  auto show = [this](const OperPlayerGetInfo::Infos& voters) {
    // The first vote is that of the player who has asked whether to give up.
    myName->text =
        voters.empty() ? "" : LanguageManager::GetText("competition_vote_by", PlayerText::CleanName(voters[0]->Name));
    UIUtils::FillList(*myItem, voters,
                      [&](CompetitionVoteItem& item, auto& voter) { item.Init(voter, myInfo->Votes.Get(voter->Id)); });
  };
  show({});  // without names until the server has told them
  List<int32_t> ids = Empty;
  for (auto [id, agrees] : info->Votes) ids.push_back(id);
  // An answer about an earlier vote is dropped.
  OperPlayerGetInfo::DoOperation(ids, {myShown.NewOwner(), show});
}

// At 0 the window stays until the server has told the outcome.
void CompetitionExitVotePanel::EachFrame() {
  if (myInfo) myTime->text = ToText(std::max<int64_t>(myInfo->EndTime - TimeManager::GetTime(), 0) / 1000);
}

// ---- earlier tournaments

class CompetitionHistroyUI : public Component {
 public:
  void Init(const Ref<PlayerCompResult>& result);  // Null hides the row.
  COMPONENT(CompetitionHistroyUI, Component, myMembers, myGameType, myRank)

 private:
  Weak<PlayerRows> myMembers;
  Weak<Label> myGameType, myRank;
};

// The placing is a text like "小组赛8强" ("Groups: Top 8"). GroupLevel tells the stage, NodeLevel gives the 8.
void CompetitionHistroyUI::Init(const Ref<PlayerCompResult>& result) {
  node->SetActive(bool(result));
  if (!result) return;
  myGameType->text = GameName(result->GameClassId);
  myRank->text = GetPlacingText(Stage(result->CompId, result->GroupLevel, result->GroupLevelCount, "小组赛", "分区赛"),
                                result->NodeLevel);
  myMembers->Show(result->Players);
}

class CompetitionHistroyPanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(CompetitionHistroyPanel, Component, myCompetitionId, myLastHistroy, myBestHistroy, myEmptyObj)

 private:
  int32_t myCompetitionId = 0;
  Weak<CompetitionHistroyUI> myLastHistroy, myBestHistroy;
  Weak<Node> myEmptyObj;
};

void CompetitionHistroyPanel::Enabled() {
  auto& data = *Me().CompetitionData;
  auto last = data.LastDict.Get(myCompetitionId), best = data.BestDict.Get(myCompetitionId);
  myLastHistroy->Init(last);
  myBestHistroy->Init(best);
  myEmptyObj->SetActive(!last && !best);
}

class CompetitionTopUnit : public Component {
 public:
  void Init(const List<int32_t>& players, int32_t level);
  COMPONENT(CompetitionTopUnit, Component, myMembers, myChampionObj, myRunnerUpObj, myOtherTopName, myBg, myBgColors,
            mySelfBgColor, myHighLightObjs, myHighLightColors, mySelfHighLightColor)

 private:
  Weak<PlayerRows> myMembers;
  Weak<Node> myChampionObj, myRunnerUpObj;
  Weak<Label> myOtherTopName;
  Weak<Picture> myBg;
  List<Weak<Picture>> myHighLightObjs;
  List<Color> myBgColors, myHighLightColors;  // by level, the last for all further ones
  Color mySelfBgColor, mySelfHighLightColor;
};

// `level` is how far the team came: 0 is the champion, 1 the second, 2 the last four, and so on.
void CompetitionTopUnit::Init(const List<int32_t>& players, int32_t level) {
  myMembers->Show(players);
  myChampionObj->SetActive(level == 0);
  myRunnerUpObj->SetActive(level == 1);
  myOtherTopName->text = level > 1 ? GetPlacingText("", level) : "";
  auto color = [&](const List<Color>& byLevel, Color own) {
    return players.contains(Me().Id) ? own : byLevel[std::min(level, byLevel.Count() - 1)];
  };
  myBg->color = color(myBgColors, mySelfBgColor);
  for (auto& light : myHighLightObjs) light->color = color(myHighLightColors, mySelfHighLightColor);
}

// How a tournament has ended: each team once, at the best level that it has reached.
class CompetitionTopUI : public Component {
 public:
  void Enabled() override;
  void Disabled() override { Parts::Show(myFriendToggle, true); }
  COMPONENT(CompetitionTopUI, Component, myCompetitionId, myEmptyObj, myFriendToggle, myItemPrefab, myScrollGrid)

 private:
  void Show(const Ref<CompGroupResult>& top);

  int32_t myCompetitionId = 0;
  Weak<Node> myEmptyObj, myFriendToggle, myItemPrefab;
  Weak<ScrollGrid> myScrollGrid;
};

void CompetitionTopUI::Enabled() {
  AskAgainWhenBack(*this, &CompetitionTopUI::Enabled);  // if the link is lost before the answer has come
  Parts::Show(myFriendToggle, false);  // Other lists of the best can show only friends, this one can't.
  OperPlayerCompetitionQuery::QueryTop(myCompetitionId, {this, &CompetitionTopUI::Show});
}

void CompetitionTopUI::Show(const Ref<CompGroupResult>& top) {
  List<std::pair<List<int32_t>, int32_t>> entries;
  // A team stands in each slot that it has reached. The first one, with the lowest level, is its place.
  Set<int32_t> seen;
  for (int32_t level = 0; top && level < top->NodeLists.Count(); ++level) {
    for (auto& team : top->NodeLists[level])
      if (team && seen.Add(team->TeamId)) entries.emplace_back(team->Players, level);
  }
  myEmptyObj->SetActive(entries.empty());
  // Add replaces the listener that has filled the rows from an earlier answer.
  myScrollGrid->OnFillItem.Add(this, [entries](int index, Node& row) {
    auto& [players, level] = entries[index];
    row.Get<CompetitionTopUnit>()->Init(players, level);
  });
  myScrollGrid->Init(*myItemPrefab, entries.Count());
}

REGISTER_COMPONENT(CompetitionResultPanel)
REGISTER_COMPONENT(CompetitionResultUI)
REGISTER_COMPONENT(CompetitionExitVotePanel)
REGISTER_COMPONENT(CompetitionWinPanel)
REGISTER_COMPONENT(CompetitionLosePanel)
REGISTER_COMPONENT(CompetitionResultTopPanel)
REGISTER_COMPONENT(CompetitionCharacterItem)
REGISTER_COMPONENT(CompetitionVoteItem)
REGISTER_COMPONENT(CompetitionHistroyUI)
REGISTER_COMPONENT(CompetitionHistroyPanel)
REGISTER_COMPONENT(CompetitionTopUnit)
REGISTER_COMPONENT(CompetitionTopUI)

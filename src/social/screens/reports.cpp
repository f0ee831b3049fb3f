#include "social/screens/reports.h"

#include "model/game_complete.h"
#include "model/game_info.h"
#include "protocol/player_text.h"
#include "social/relation_requests.h"
#include "social/screens/player_row.h"
#include "spectating/observe_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"

void AccusationReasonItem::Created() { node->Get<Label>()->text = LanguageManager::GetEnumName(myReason); }

class AccusationResultPanel : public Component {
 public:
  void Init(const Text& name) { myText->text = LanguageManager::GetText(myContent, PlayerText::CleanName(name)); }
  COMPONENT(AccusationResultPanel, Component, myText, myContent)

 private:
  Weak<Label> myText;
  Text myContent;
};

class AccusationPlayerListItem : public PlayerRow {
 public:
  void Init(const Ref<CharacterCompleteInfo>& info);
  COMPONENT(AccusationPlayerListItem, PlayerRow, myAccuseBtn, myAccusedObj)

 private:
  void RefreshUI();
  Weak<Button> myAccuseBtn;
  Weak<Node> myAccusedObj;
  Ref<CharacterCompleteInfo> myInfo;
};

REGISTER_COMPONENT(AccusationReasonItem)
REGISTER_COMPONENT(AccusationResultPanel)
REGISTER_COMPONENT(AccusationPlayerListItem)
REGISTER_COMPONENT(AccusationPlayerListPanel)
REGISTER_COMPONENT(AccusationPanel)

void AccusationPanel::Created() { mySubmitBtn->OnClick.Add(this, &AccusationPanel::HandleOnClick); }

// On purpose the reason and the text of the last report stay in the form: they may go for several players of a match.
void AccusationPanel::Init(const CharacterCompleteInfo& info, Callback<void()> callback) {
  myPlayerId = info.PlayerId;
  myPlayerName = info.Name;
  myIsRobot = info.IsRobot;
  myGameId = GameCompleteManager::GameId;  // the match that has just ended
  myGameClassId = GameCompleteManager::CompleteGameInfo->ClassId;
  PrepareForm(std::move(callback));
}

// Such a report is about no match, and has nothing in common with the last one. So the form is emptied.
void AccusationPanel::Init(int32_t playerId, const Text& playerName) {
  constexpr int32_t kFirstPersonId = 202;  // Lower ids are robots'.
  myPlayerId = playerId;
  myPlayerName = playerName;
  myIsRobot = playerId < kFirstPersonId;
  myGameId = myGameClassId = 0;
  PrepareForm(/*callback=*/{});
  myToggleGroup->AllOff();
  myInputField->SetText("");
}

void AccusationPanel::PrepareForm(Callback<void()> callback) {
  myHeader->text = LanguageManager::GetText("social_report_player", PlayerText::CleanName(myPlayerName));
  myCallback = std::move(callback);
  mySubmitBtn->interactable = true;
}

void AccusationPanel::HandleOnClick() {
  auto* chosen = myToggleGroup->ChosenToggle();
  if (!chosen) return Prompts::Tell("select_accusation_type");
  mySubmitBtn->interactable = false;  // Whatever the server answers, the window closes. The next report enables it.
  // When the reply comes, the form may be open for another report. So the callback has copies of what this one is
  // about, and `close` does nothing then.
  auto submitted = [close = Prompts::WindowCloser(*this), gameId = myGameId, name = myPlayerName,
                    done = myCallback](int32_t errCode) {
    // Keeps the match as evidence for the staff, even if the report was refused.
    if (gameId > 0) OperGaMaSaveGameRecord::DoOperation(gameId);
    close();
    if (errCode != 0) return ShowError(errCode);
    WindowManager::Open<AccusationResultPanel>()->Init(name);
    done();
  };
  OperPlayerSubmitAccusation::DoOperation(myPlayerId, myIsRobot, myGameId, myGameClassId,
                                          chosen->node->Get<AccusationReasonItem>()->myReason, myInputField->GetText(),
                                          {this, submitted});
}

void AccusationPlayerListPanel::Init(const List<Ref<CharacterCompleteInfo>>& characterInfos) {
  myScrollGrid->OnFillItem.Add(this, [characterInfos](int index, Node& row) {
    row.Get<AccusationPlayerListItem>()->Init(characterInfos[index]);
  });
  myScrollGrid->Init(*myItemPrefab, characterInfos.Count());
}

// A PlayerRow shows a player's card. So what the match's result knows of him is put into one.
void AccusationPlayerListItem::Init(const Ref<CharacterCompleteInfo>& info) {
  myInfo = info;
  auto brief = New<PlayerBriefInfo>();
  brief->Id = info->PlayerId;
  brief->Name = info->Name;
  brief->Icon = info->Icon;
  brief->Male = info->Gender == GenderType::Male;
  brief->Rank = info->Rank;
  brief->Season = info->Season;
  Show(brief);
  RefreshUI();
  // It replaces the listener for the player whom this row showed before.
  myAccuseBtn->OnClick.Add(this, [this] {
    WindowManager::Open<AccusationPanel>()->Init(*myInfo, {this, [this, info = myInfo] {
                                                             info->Accused = true;
                                                             RefreshUI();
                                                           }});
  });
}

void AccusationPlayerListItem::RefreshUI() {
  Parts::Show(myAccuseBtn, !myInfo->Accused && !IsMe());
  Parts::Show(myAccusedObj, myInfo->Accused);
}

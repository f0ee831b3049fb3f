#include "battle_ui/entry/game_prepare_ui.h"

#include "account/me.h"
#include "battle/match/lobby_manager.h"
#include "battle_ui/hud_utils.h"
#include "social/accusation_manager.h"
#include "ui/widgets/countdown_ui.h"

REGISTER_COMPONENT(GamePrepareUI)
REGISTER_COMPONENT(ExitGameBtn)
REGISTER_COMPONENT(PrepareCharacterIcon)
REGISTER_COMPONENT(PrepareCharacterGrid)

// One player against another, or guild against guild.
static bool IsChallenge(const Game& game) {
  return game.GameListType == GameListType::Solo || game.GameListType == GameListType::Guild;
}

void GamePrepareUI::Init() {
  auto& game = *MeManager::MainGame();
  auto& me = *MeManager::Instance();
  // In a challenge and in a cup the opponents wait for each other, so nobody is offered to leave.
  // OnGamePlayerCountUpdate tells when a challenge can be left all the same.
  if (IsChallenge(game) || game.IsCompetition()) Parts::Show(myExitBtn, false);
  if (me.IsObserve && myExitBtn) myExitBtn->Destroy();  // The spectators' own screen has such a button.
  mySubscriptions.Add(game.OnWaitCountdown, this, &GamePrepareUI::MainGame_OnWaitCountdown);
  mySubscriptions.Add(game.OnWaitCountdownEnd, this, &GamePrepareUI::MainGame_OnWaitCountdownEnd);
  mySubscriptions.Add(me.OnSelectCharacterEnd, this, &GamePrepareUI::UpdatePlayerCount);
  mySubscriptions.Add(me.OnGamePlayerAdd, this, &GamePrepareUI::OnGamePlayerCountUpdate);
  mySubscriptions.Add(me.OnGamePlayerRemove, this, &GamePrepareUI::OnGamePlayerCountUpdate);
  if (game.RelativeWaitCountTime > 0 && !game.Started) MainGame_OnWaitCountdown();  // It has begun before this screen.
  UpdatePlayerCount();
  myStateText->text = LanguageManager::GetText("msg_matching", LanguageManager::GetText(game.Info()->Name));
}

void GamePrepareUI::UpdatePlayerCount() {
  auto& game = *MeManager::MainGame();
  auto& players = MeManager::Instance()->GamePlayerList;
  bool ofAnySize = game.IsPrivate() || game.IsBossGame();  // The match starts with those who are there.
  ShowNumber(myMaxPlayerText, ofAnySize ? players.Count() : game.Info()->MaxPlayerCount);
  ShowNumber(myCurrentPlayerText,
             std::ranges::count_if(players, [](auto& player) { return player->SelectedCharacter; }));
}

void GamePrepareUI::MainGame_OnWaitCountdown() {
  myCountdownObj->SetActive(true);
  float elapsed = TimeManager::CalcTimeElapsed(MeManager::MainGame()->WaitCountTime());
  myCountdownUI->StartCountdown(static_cast<int32_t>(Const::WAIT_COUNT_DOWN_TIME - elapsed));
  Parts::Show(myExitBtn, false);  // The button returns if the count-down is broken off.
  // The heroes stand still now, so the buttons make way for them. In modes with a camp (HasWait) the players run about
  // in it up to the start, and in the lesson the guide's script looks for the buttons already.
  auto& info = *MeManager::MainGame()->Info();
  Parts::Show(myStandingStill, !info.HasWait && info.GameType != GameType::Guide);
}

// Somebody has lost his link, so the match doesn't start yet. Nobody has to wait for him, not even where Init has
// hidden the button.
void GamePrepareUI::MainGame_OnWaitCountdownEnd() {
  myCountdownObj->SetActive(false);
  Parts::Show(myExitBtn, true);
  Parts::Show(myStandingStill, false);
}

// Somebody has come or gone. A challenge can be left as long as the other side isn't there, but not during the
// count-down.
void GamePrepareUI::OnGamePlayerCountUpdate() {
  UpdatePlayerCount();
  if (!IsChallenge(*MeManager::MainGame()) || (myCountdownObj && myCountdownObj->IsActiveSelf())) return;
  Set<int32_t> factions;
  for (auto& player : MeManager::Instance()->GamePlayerList) factions.Add(player->Faction);
  Parts::Show(myExitBtn, factions.Count() < 2);
}

void GamePrepareUI::Fadeout() {
  mySubscriptions.Clear();
  myAnimator->Play(myFadeoutAnim);
  myCountdownObj->Destroy();  // goes at once; only the rest fades
  node->Destroy(myFadeoutTime);
}

// The question before the player leaves, with what it costs him. Before the start he only gives up his place.
static Text ExitQuestion() {
  Text question = LanguageManager::GetText("exit_confirm");
  auto& game = MeManager::MainGame();
  if (!game || MeManager::Instance()->IsObserve) return question;
  auto addLine = [&](const auto&... keyAndValues) { question += "\n" + LanguageManager::GetText(keyAndValues...); };
  addLine("exit_no_return");
  auto rule = AccusationManager::RuleFor(Me().Level, game->GameListType, game->Info()->ClassId,
                                         CreditScoreRuleType::ForceExitGame);
  if (game->Started && rule) addLine("exit_costs_credit", rule->BaseCost);
  if (game->Started && game->GameListType == GameListType::Ranking) addLine("exit_costs_star");
  if (game->IsCompetition()) addLine("exit_costs_cup");
  return question;
}

static void AskToLeave(const Weak<Button>& button) {
  Text question = ExitQuestion();
  ConfirmDialog::Popup(question, [button, question] {
    // If the match has started meanwhile, leaving costs more than the player has read.
    if (MeManager::MainGame() && ExitQuestion() != question) return AskToLeave(button);
    ExitGameBtn::Leave(button);
  });
}

void ExitGameBtn::Started() {
  myButton->OnClick.Add(this, [this] { AskToLeave(myButton); });
}

void ExitGameBtn::Leave(const Weak<Button>& button) {
  if (button) button->interactable = false;
  // Whatever the server answers, the lobby is entered then. If the button is still there, it works again.
  LobbyManager::ExitToLobby([button] {
    if (button) button->interactable = true;
  });
}

// ---- the team-mates

void PrepareCharacterIcon::Init(const Ref<GamePlayerInfo>& player) {
  myPlayerInfo = player;
  if (myNameText) {
    myNameText->text = player->Name;
    myNameText->SetEnabled(MeManager::MainGame()->IsPrivate());  // Before a public match, players stay nameless.
  }

  // The events below tell of everybody's choice: that it begins, each hero who is picked, and that it is made.
  auto update = [this](const Ref<GamePlayerInfo>& chooser, auto...) {
    if (chooser->PlayerId != myPlayerInfo->PlayerId) return;
    UpdateIcon();
    UpdateReady();
  };
  update(player);
  auto& me = *MeManager::Instance();
  me.OnSelectCharacter.Add(this, update);
  me.OnSelectCharacterStart.Add(this, update);
  me.OnSelectCharacterEnd.Add(this, update);
}

void PrepareCharacterIcon::UpdateIcon() {
  int32_t classId = myPlayerInfo->CharacterClassId;
  auto info = classId >= 1 ? GameEntityManager::GetEntityInfo(classId) : nullptr;
  Parts::Show(myCharacterIcon, bool(info));
  myNoneIcon->SetActive(!info);
  if (!info) return;
  myCharacterIcon->sprite = ResourceManager::LoadSprite(info->Icon);
  if (!myCharacterIcon->sprite) LogUtils::Error("character icon == null, classId: {} icon: {}", classId, info->Icon);
}

void PrepareCharacterIcon::UpdateReady() {
  myReadyObj->SetActive(!myPlayerInfo->SelectingCharacter && myPlayerInfo->CharacterClassId >= 1);
}

void PrepareCharacterGrid::Enabled() {
  auto& me = *MeManager::Instance();
  mySlot->DestroyChildren();
  myIconDict.clear();
  for (auto& player : me.GamePlayerList) InstantiateUI(player);
  mySubscriptions.Add(me.OnGamePlayerAdd, this, &PrepareCharacterGrid::InstantiateUI);
  mySubscriptions.Add(me.OnGamePlayerRemove, this, [this](const Ref<GamePlayerInfo>& player) {
    if (auto icon = myIconDict.Get(player->PlayerId)) icon->Destroy();
    myIconDict.erase(player->PlayerId);
  });
}

void PrepareCharacterGrid::Disabled() { mySubscriptions.Clear(); }

void PrepareCharacterGrid::InstantiateUI(const Ref<GamePlayerInfo>& player) {
  int32_t id = player->PlayerId;
  // Only team-mates have an icon here, and each has one only.
  if (player->Faction != MeManager::Faction() || id == Me().Id || myIconDict.contains(id)) return;
  auto& icon = AddCopy(*myIconPrefab, *mySlot);
  myIconDict[id] = &icon;
  icon.Get<PrepareCharacterIcon>()->Init(player);
}

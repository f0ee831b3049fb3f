#include "teams/screens/game_cards.h"

#include "model/game_info.h"
#include "model/game_manager.h"
#include "progression/function_limits.h"
#include "teams/team.h"
#include "ui/parts.h"

REGISTER_COMPONENT(GameIconConfig)
REGISTER_COMPONENT(GameIcon)
REGISTER_COMPONENT(GameCard)
REGISTER_COMPONENT(GameImage)
REGISTER_COMPONENT(GameModeNameUI)
REGISTER_COMPONENT(GameModeToken)
REGISTER_COMPONENT(GameRuleBtn)
REGISTER_COMPONENT(GameRulePanel)

Text GameName(int32_t gameClassId) {
  auto info = GameManager::GetGameInfo(gameClassId);
  return info ? LanguageManager::GetText(info->Name) : Text(Empty);
}

static void ShowTexture(const Weak<RawImage>& image, const Text& path) {
  if (image) image->texture = path.empty() ? nullptr : ResourceManager::LoadTexture(path);
}

void GameIcon::Init(int32_t gameClassId) {
  auto info = GameManager::GetGameInfo(gameClassId);
  // mySprites1 are the icons of single games. A game without one has that of its type, from mySprites2.
  if (int own = myConfig->myGameClassIds.IndexOf(gameClassId); own >= 0)
    myIcon->sprite = myConfig->mySprites1[own];
  else if (int ofType = info ? myConfig->myGameTypes.IndexOf(info->GameType) : -1; ofType >= 0)
    myIcon->sprite = myConfig->mySprites2[ofType];
}

// "3 v 3" if there are two sides. Otherwise all fight alone ("Solo"), in pairs ("Duo") or in teams of up to so many.
Text GameCard::PlayerCountText(const GameInfo& info) {
  int32_t players = info.FactionPlayerCount[0];
  if (info.FactionPlayerCount.size() == 2) return LanguageManager::GetText("GameImage.pc_nvn", players);
  if (players == 1 || players == 2) return LanguageManager::GetText(Format("GameImage.pc_{0}", players));
  return LanguageManager::GetText("GameImage.pc_n", players);
}

void GameCard::Created() {
  if (myBtn) myBtn->OnClick.Add(this, &GameCard::HandleOnClick);
  if (myGameDescBtn) myGameDescBtn->OnClick.Add(this, &GameCard::HandleDescClick);
}

bool GameCard::ShowGame(int32_t classId) {
  auto info = GameManager::GetGameInfo(classId);
  if (!info) return false;
  myClassId = classId;
  for (auto& image : myImages) ShowTexture(image, info->GameImage);
  ShowTexture(myNameImage, info->GameNameImage);
  Parts::SetText(myNameText, GameName(classId));
  Parts::SetText(myPlayerCountText, PlayerCountText(*info));
  return true;
}

// Locks the card until the player has the level that its game needs.
void GameCard::UpdateLock() {
  if (!myLockObj) return;
  Locked = FunctionLimitManager::IsGameLimit(MeManager::MainPlayer().get(), myClassId);
  if (Locked)
    Parts::SetText(myLockText, LanguageManager::GetText("game_lock", FunctionLimitManager::GetGameLimit(myClassId)));
  myLockObj->SetActive(Locked);
  if (myBtn) myBtn->interactable = !Locked;
}

void GameCard::HandleDescClick() { WindowManager::Open<GameRulePanel>()->Init(myClassId); }

void GameImage::Init(int32_t classId) {
  if (ShowGame(classId)) UpdateLock();
}

void GameImage::HandleOnClick() { OnClick(myClassId); }

void GameModeNameUI::Enabled() {
  auto team = MeManager::MainTeam();
  myText->text = GameName(team ? team->GameClassId : 0);
}

void GameRuleBtn::Created() {
  myBtn->OnClick.Add(this, [this] { WindowManager::Open<GameRulePanel>()->Init(myGameClassId); });
}

void GameRulePanel::Init(int32_t gameClassId) {
  auto info = GameManager::GetGameInfo(gameClassId);
  myNameText->text = GameName(gameClassId);
  myRuleText->text = info ? LanguageManager::GetText(Format("game_rule_{0}", gameClassId)) : Text(Empty);
  ShowTexture(myGameImage, info ? info->GameImage : Text());
  // The button leads to the picture of football that a player can share.
  Parts::Show(myShareBtn, info && info->GameType == GameType::TeamBall);
}

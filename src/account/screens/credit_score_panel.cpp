#include "account/screens/credit_score_panel.h"

#include "protocol/source_operate.h"
#include "ui/parts.h"

REGISTER_COMPONENT(CreditScorePanel)

void CreditScorePanel::Init(int32_t score) {
  myOutsideScore = true;  // It is another player's, so the panel doesn't follow the player's own one.
  RefreshUI(score);
}

void CreditScorePanel::Enabled() {
  if (myOutsideScore) return;
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CreditScorePanel::OnPlayerUpdate);
  OnPlayerUpdate();
}

void CreditScorePanel::OnPlayerUpdate() {
  auto& player = MeManager::MainPlayer();
  if (!player || myOutsideScore) return;
  // The player's record may be a new one. If it is still the old one, Add replaces this panel's listener.
  // Init may come later. From then on the panel shows the other player's score, whatever happens to this one.
  player->OnPlayerItemUpdate.Add(this, [this](Player& changed, PlayerItemType type, DCSourceOperate, int32_t) {
    if (type == PlayerItemType::CreditScore && !myOutsideScore) RefreshUI(changed.CreditScore());
  });
  RefreshUI(player->CreditScore());
}

void CreditScorePanel::RefreshUI(int32_t score) {
  constexpr int32_t kHighScore = 90;    // from here on, matches bring more keys
  constexpr int32_t kNormalScore = 60;  // below this, the player is barred from matches for a time
  constexpr int32_t kExtraKeys = 2;
  StopRoutines();
  for (auto& label : myScoreTexts) label->text = ToText(score);
  Parts::Show(myHighScoreObjs, score >= kHighScore);
  Parts::Show(myNormalScoreObjs, score >= kNormalScore && score < kHighScore);
  Parts::Show(myLowScoreObjs, score < kNormalScore);
  myWarnText->text = LanguageManager::GetText(myWarnTextKey, kNormalScore);
  myRewardText->text = LanguageManager::GetText(myRewardTextKey, kExtraKeys);
  // Only the player's own ban is known, so nothing is counted down for another player.
  if (!myOutsideScore && score < kNormalScore && IsActive()) Run(CountDownBanTime());
}

Routine CreditScorePanel::CountDownBanTime() {
  while (auto player = MeManager::MainPlayer()) {
    auto left = static_cast<int64_t>(TimeManager::CalTimeRemain(player->CreditScoreUnbanTime));
    myBanText->text = LanguageManager::GetText(myBanTextKey, ToText(left / 3600, "D2"), ToText(left / 60 % 60, "D2"),
                                               ToText(left % 60, "D2"));
    co_await Seconds(1);
  }
}

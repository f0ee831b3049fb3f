#include "progression/screens/rank_setter.h"

#include "account/me.h"
#include "progression/player_rank_manager.h"
#include "ui/parts.h"

REGISTER_COMPONENT(RankSetter)
REGISTER_COMPONENT(RankStar)

static bool IsPresent(int32_t season) { return season == Me().Season; }

void RankSetter::SetRank(int32_t rank, int32_t season) {
  // A rank from another season than the present one is shown as none.
  int32_t grade = IsPresent(season) ? PlayerRankManager::CalcGradeByRank(rank) : 0;
  if (grade == 0) rank = 0;
  SetGrade(grade);

  // If the grade has several ranks, a numeral tells which of them it is.
  bool hasSeveralRanks = PlayerRankManager::GetGradeRank(grade) >= 2;
  Parts::Show(myImageRank, hasSeveralRanks);
  if (myImageRank && hasSeveralRanks) {
    int numeralStyle = grade < 3 ? 1 : 2;  // The two lowest grades have numerals of their own.
    int32_t numeral = PlayerRankManager::CalcRemainRank(rank);
    ShowEmblem(*myImageRank, Format("rank/rank_{0}_{1}", numeralStyle, numeral));
  }

  if (myTextGrade) myTextGrade->text = LanguageManager::GetText(Format("grade_{0}", grade));
  if (myTextRank) myTextRank->text = LanguageManager::GetText(Format("rank_{0}", rank));
}

void RankSetter::SetGrade(int32_t grade) { ShowEmblem(*myImageGrade, Format("rank/grade_{0}", grade)); }

void RankSetter::ShowEmblem(Picture& image, const Text& sprite) const {
  image.sprite = ResourceManager::LoadSprite(sprite);
  if (myImageNativeSize) image.SetNativeSize();
}

void RankStar::Init(int32_t rank, int32_t allScore, int32_t season) {
  // A rank of another season has no stars.
  int32_t stars = IsPresent(season) ? PlayerRankManager::CalcRemainScore(rank, allScore) : 0;
  myHugeStar->SetActive(stars > myMaxStar);
  myGrid->SetActive(stars <= myMaxStar);
  if (stars > myMaxStar) return Parts::SetText(myStarCountText, Format("x{0}", stars));
  while (std::ssize(myGrid->Children()) < stars) myStarPrefab->Copy(myGrid.get());
  for (int i = 0; i < std::ssize(myGrid->Children()); ++i) myGrid->Children()[i]->SetActive(i < stars);
}

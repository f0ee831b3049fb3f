// What the parts of player records know of themselves.

#include "account/records.h"
#include "collection/records.h"
#include "core/time_manager.h"

void PlayerCollectionData::AddParam(const Ref<CollectionParam>& param) { ParamDict[param->GetParamType()] = param; }
bool PlayerCollectionData::CanExpire() const {
  auto expiry = GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime);
  return expiry && expiry->CanExpire();
}
bool PlayerCollectionData::IsExpired() const {
  return CanExpire() &&
         TimeManager::GetDateTime() > GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)->ExpireTime;
}

// A match in this mode is over.
void PlayerGameStyleInfo::Record(GameStyle style, GameStyleRate rate, bool win) {
  PlayCount += 1;
  LastGameStyle = {style, LastGameStyle.empty() ? GameStyle::Normal : LastGameStyle[0]};  // the latest first
  LastGameRate = rate;
  ConLoseCount = win ? 0 : ConLoseCount + 1;
}

GameStyle PlayerGameStyleInfo::GetNextStyle(int32_t rank, bool rankingGame) const {
  using enum GameStyle;
  if (PlayCount == 0) return First;
  auto style = [&](int matchIndex) { return LastGameStyle.HasIndex(matchIndex) ? LastGameStyle[matchIndex] : Normal; };
  GameStyle last = style(0);
  bool wasBad = LastGameRate == GameStyleRate::Bad;
  bool wasGood = LastGameRate == GameStyleRate::Good;  // If it was neither, it was excellent.

  // The first matches in a mode have easier opponents, in three steps: First, Second, Third. After a good match the
  // player goes on to the next step, and after an excellent one he skips a step. After a bad match he stays where he
  // is, and after a second bad one he goes back.
  if (last == First || last == Second || last == Third) {
    if (PlayCount > 4) return Normal;  // Nobody is a beginner for longer than that.
    if (wasBad) {
      GameStyle stepBefore = last == Third ? Second : First;
      return style(1) == last ? stepBefore : last;
    }
    if (last == First) return wasGood ? Second : Third;
    return last == Second && wasGood ? Third : Normal;
  }
  // Later on, a player who has lost too many matches in a row gets easier opponents once (Compensate). Players of
  // higher ranks have to bear more losses before that.
  int32_t bearableLosses = 0;
  if (rankingGame && rank > 3) ++bearableLosses;
  if (rankingGame && rank > 6) ++bearableLosses;
  if (rank > 10) ++bearableLosses;
  return ConLoseCount > bearableLosses ? Compensate : Normal;
}

PlayerStatus PlayerBriefStatus::GetStatus() const {
  for (auto& [status, holds] : StatusDict)
    if (holds) return status;
  return PlayerStatus::None;
}
void PlayerBriefStatus::Reset() {
  Online = false;
  GameClassId = 0;
  StatusDict.clear();
}

Map<int32_t, Ref<PlayerGameScoreData>> PlayerBriefInfo::GameScoreDict() const {
  Map<int32_t, Ref<PlayerGameScoreData>> scores = Empty;
  for (auto& score : GameScores) scores[score->GameClassId] = score;
  return scores;
}

void PlayerInfoGetResponse::OnAfterDeserialize() {
  InfoList.clear();
  for (auto& info : BriefInfos)
    if (info) InfoList.Add(info->Id, info);
}

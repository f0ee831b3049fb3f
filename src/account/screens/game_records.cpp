/*
 * Turns the results that a player has in each game mode into rows of labels. The GameRecordPanel
 * first shows what DataGameRecord holds already, then asks the server about the modes that have a
 * row, and fills the same rows again when the answer is there. The request stores the answer in
 * DataGameRecord before it calls back, so both fillings read from that one map. Rows are copied
 * from templates, and the template decides which kind of GameRecordItem a mode gets. DataLoaded is
 * virtual: each derived row has the base fill the common texts, then adds its own.
 */
#include "account/screens/game_records.h"

#include "account/ask_again.h"
#include "account/me.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/match_hooks.h"
#include "protocol/req_type.h"
#include "ui/parts.h"

// The player's results in one mode. A template has those of the texts that it shows.
class GameRecordItem : public Component {
 public:
  void Init(const GameInfo& info);
  // May run many times on one row, so it writes each text anew instead of adding to it.
  virtual void DataLoaded(const PlayerGameData& data);
  COMPONENT(GameRecordItem, Component, GameName, PlayCount, TotalScore, WeekScore, GameImage, WinRate, Optional,
            KillCount, KillDieRate)

 protected:
  // What DataLoaded divides by PlayCount for the win rate. A mode that counts its wins elsewhere
  // overrides this alone.
  virtual int32_t Wins(const PlayerGameData& data) const { return data.WinCount; }

 private:
  Weak<Label> GameName, PlayCount, TotalScore, WeekScore, WinRate, KillCount, KillDieRate;
  Weak<RawImage> GameImage;
};

class GameTeamRecordItem : public GameRecordItem {
 public:
  COMPONENT(GameTeamRecordItem, GameRecordItem, MVPCount)

 private:
  // Private here, but still reached through the GameRecordItem that Rows() keeps, because the call
  // is virtual.
  void DataLoaded(const PlayerGameData& data) override;
  Weak<Label> MVPCount;
};

// Counts the matches that ended within ranges of places.
class GameChijiRecordItem : public GameRecordItem {
 public:
  COMPONENT(GameChijiRecordItem, GameRecordItem, MinRank, MaxRank, RankCount)

 private:
  void DataLoaded(const PlayerGameData& data) override;
  int32_t Wins(const PlayerGameData& data) const override { return data.RankCount.empty() ? 0 : data.RankCount[0]; }
  // Both ends belong to the range. The two lists run parallel to the labels in RankCount and need
  // an entry for each of them.
  List<int32_t> MinRank, MaxRank;
  List<Weak<Label>> RankCount;
};

class FootballRecordItem : public GameRecordItem {
 public:
  COMPONENT(FootballRecordItem, GameRecordItem, GoalCount, AssistCount, StealCount)

 private:
  void DataLoaded(const PlayerGameData& data) override;
  Weak<Label> GoalCount, AssistCount, StealCount;
};

// Fills the StrangerGameRecordPanel on its node with the player's own results.
class GameRecordPanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(GameRecordPanel, Component)

 private:
  void OnGameRecordReceived(const PlayerGetGameRecordResponse& rep);
};

REGISTER_COMPONENT(GameRecordItem)
REGISTER_COMPONENT(GameTeamRecordItem)
REGISTER_COMPONENT(GameChijiRecordItem)
REGISTER_COMPONENT(FootballRecordItem)
REGISTER_COMPONENT(StrangerGameRecordPanel)
REGISTER_COMPONENT(GameRecordPanel)

void OperPlayerGetGameRecord::DoOperation(const List<int32_t>& gameClassId,
                                          Callback<void(const PlayerGetGameRecordResponse&)> callback) {
  auto req = New<PlayerGetGameRecordRequest>();
  req->GameClassId = gameClassId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_GAME_RECORD, req, IgnoreError,
                          [=](const PlayerGetGameRecordResponse& rep) {
                            auto& records = Me().DataGameRecord;
                            // Modes that the answer leaves out vanish from the record, even those
                            // that weren't asked for.
                            records = Empty;
                            for (auto& record : rep.PlayerGameData)
                              if (record && record->GameClassId > 0) records[record->GameClassId] = record;
                            // Must come last: OnGameRecordReceived ignores the response and reads
                            // DataGameRecord.
                            callback(rep);
                          });
}

// The cast comes before the division, so 3 wins in 4 matches give 0.75 and not 0. Without matches
// or deaths the result is 0: 7 kills and no death show as 0.00.
static float Ratio(int32_t part, int32_t whole) {
  return whole < 1 ? 0 : static_cast<float>(part) / static_cast<float>(whole);
}

void GameRecordItem::Init(const GameInfo& info) {
  Parts::SetText(GameName, LanguageManager::GetText(info.Name));
  Text own = Format("GameRecordImage/{0}", info.ClassId);  // Only some modes have a picture for this list.
  Text path = ResourcesManager::Instance().PathsBelow("Bundles/Image/" + own).empty() ? info.GameImage : own;
  // If neither picture has a path, the template's own texture stays.
  if (GameImage && !path.empty()) GameImage->texture = ResourceManager::LoadTexture(path);
}

void GameRecordItem::DataLoaded(const PlayerGameData& data) {
  Parts::SetText(PlayCount, ToText(data.PlayCount));
  Parts::SetText(TotalScore, ToText(data.GameScore));
  Parts::SetText(WeekScore, ToText(data.WeekGameScore));
  Parts::SetText(WinRate, ToText(Ratio(Wins(data), data.PlayCount), "P"));  // as a percentage
  Parts::SetText(KillCount, ToText(data.KillCount));
  Parts::SetText(KillDieRate, ToText(Ratio(data.KillCount, data.DieCount), "F2"));  // with two decimals
}

void GameTeamRecordItem::DataLoaded(const PlayerGameData& data) {
  GameRecordItem::DataLoaded(data);
  Parts::SetText(MVPCount, ToText(data.MVPCount));
}

// Each label counts the matches that ended at one of its places, from MinRank to MaxRank. The winner's place is 0.
void GameChijiRecordItem::DataLoaded(const PlayerGameData& data) {
  GameRecordItem::DataLoaded(data);
  for (size_t i = 0; i < RankCount.size(); ++i) {
    int64_t count = 0;
    // Ends early where the data has no more places. With the range 1 to 4 and the counts 2, 1, 0,
    // 3, it adds places 1 to 3 and gets 4.
    for (int32_t rank = MinRank[i]; rank <= MaxRank[i] && data.RankCount.HasIndex(rank); ++rank)
      count += data.RankCount[rank];
    RankCount[i]->text = ToText(count);
  }
}

void FootballRecordItem::DataLoaded(const PlayerGameData& data) {
  GameRecordItem::DataLoaded(data);
  Parts::SetText(GoalCount, ToText(data.Goal));
  Parts::SetText(AssistCount, ToText(data.Assistant));
  Parts::SetText(StealCount, ToText(data.Steal));
}

// Sorts by ShowOrder first: order 2 with level 30 gives 230, order 3 with level 5 gives 305. This
// holds while the levels stay below 100. If no mode qualifies, the map stays empty and the next
// call tries again.
const Map<int32_t, Weak<GameRecordItem>>& StrangerGameRecordPanel::Rows() {
  if (!myItemList.empty()) return myItemList;
  List<Ptr<const GameInfo>> games;
  for (int32_t id : myGameIdList)
    if (auto game = GameManager::GetGameInfo(id); game && game->InGameRecord) games.push_back(game);
  // Of modes with the same order, the one that opens at the lower level comes first.
  std::ranges::stable_sort(games, {},
                           [](auto game) { return game->ShowOrder * 100 + MatchHooks::GetGameLimit(game->ClassId); });
  for (auto game : games) {
    // The games are sorted by now, so the template is found by the id's position in myGameIdList,
    // not by the loop's.
    Node& shape = *myRecordItemPrefab[myGameIdList.IndexOf(game->ClassId)];
    auto& row = myItemList[game->ClassId];
    row = UIUtils::Instantiate(shape, *mySlot)->Get<GameRecordItem>();
    row->Init(*game);
  }
  return myItemList;
}

// Goes through the rows, not the data. A mode without results gets an empty PlayerGameData, which
// also wipes what an earlier call has shown; results without a row are passed over.
void StrangerGameRecordPanel::Init(const Map<int32_t, Ref<PlayerGameData>>& gameDatas) {
  for (auto& [classId, row] : Rows()) {
    auto data = gameDatas.Get(classId);
    row->DataLoaded(data ? *data : PlayerGameData());
  }
}

void GameRecordPanel::Enabled() {
  AskAgainWhenBack(*this, &GameRecordPanel::Enabled);               // if the link is lost before the answer has come
  node->Get<StrangerGameRecordPanel>()->Init(Me().DataGameRecord);  // as far as his record knows them
  List<int32_t> classIds = Empty;
  for (auto& [classId, row] : node->Get<StrangerGameRecordPanel>()->Rows()) classIds.push_back(classId);
  OperPlayerGetGameRecord::DoOperation(classIds, {this, &GameRecordPanel::OnGameRecordReceived});
}

void GameRecordPanel::OnGameRecordReceived(const PlayerGetGameRecordResponse&) {
  node->Get<StrangerGameRecordPanel>()->Init(Me().DataGameRecord);
}

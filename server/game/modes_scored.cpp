// The modes that are played without a break until a side has reached a count: points, stars or gems. The dead come
// back. The header of their base class, mode.h, tells when each method is called.

#include "model/formula.h"
#include "model/game_modes.h"
#include "protocol/msg_type.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"

namespace sim {
namespace {

// Whether a player has knocked out a player of another side.
bool IsKill(const Fighter& dead, const Fighter* killer) {
  return dead.seat && killer && killer->seat && killer->IsFoeOf(dead);
}

// The higher the fallen one's level, the more he is worth.
class TeamNormal : public ModeOf<GameTeamNormal, GameInfoTeamNormal> {
 public:
  using ModeOf::ModeOf;

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Mode::FighterDied(dead, killer);
    if (!IsKill(dead, killer)) return;
    int32_t points = info.GetScore(dead.self.Level);
    Award(*killer, points);  // for his own score; AddScore is for that of his side
    // AddScore tells that the side has enough points to win. Until the delay is over, the other side can still
    // overtake. Each further kill can start another such delay, but the first one to be over ends the match.
    if (AddScore(killer->Faction(), points))
      match.After(info.CheckCompleteDelay, [this] { match.Finish(LeadingFaction()); });
  }
};
MODE(TeamNormal)

// A kill gives a star, and half of those that the fallen one had. A hero with enough stars wins for his side if he
// lives through a count-down. The score of a side is what its best hero has. So the winners' is never the lower one,
// unless their rivals have left. It decides when the time runs out.
class TeamStar : public ModeOf<GameTeamStar, GameInfoTeamStar> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    for (auto& seat : match.seats) {
      auto data = Filled<GamePlayerStarData>([&](auto& it) { it.CharacterId = seat.fighter->Id(); });
      game.StarRecorder->AddData(data);
      match.Announce<CharacterStarDataAddMsg>(MsgType::GAME_STAR_DATA_ADD,
                                              [&](auto& msg) { msg.CharacterStarData = data; });
    }
  }
  // All have read that the leader's side is about to win, so it also does when the match ends before that.
  int32_t LeadingFaction() const override { return myLeader ? myLeader->Faction() : Mode::LeadingFaction(); }
  bool IsBeingDecidedSince(int32_t time) const override { return myLeader && myLeadTime < time; }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Mode::FighterDied(dead, killer);
    if (!dead.seat) return;  // It was no player's hero, and had no stars.
    int32_t stars = StarsOf(dead);
    if (IsKill(dead, killer)) {
      int32_t won = 1 + stars / 2;  // Of an odd number, the star in the middle is lost to both.
      Award(*killer, won);
      AddStars(*killer, won);
    }
    AddStars(dead, -(stars + 1) / 2);  // He keeps the other half.
    if (myLeader == &dead) ChooseLeader();
  }
  void Step() override {
    if (!myLeader) ChooseLeader();  // Somebody may have won his last star while he was knocked out, and is back now.
    if (myLeader && match.SecondsSince(myLeadTime) >= info.CheckCompleteDelay) match.Finish(myLeader->Faction());
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    // The leader goes home, his foes hunt him, and his mates guard him. Each moves about up to `within` metres from the
    // place. On an urgent errand a robot fights only those whom it meets on its way. While there is no leader, the
    // robots do what they like.
    if (!myLeader) return {};
    if (myLeader == &robot) return Errand{.to = StartOf(*robot.seat).pos, .urgent = true, .within = 3};
    if (robot.IsFoeOf(*myLeader)) return Errand{.to = myLeader->Pos(), .urgent = true, .within = 6, .prey = myLeader};
    return Errand{.to = myLeader->Pos(), .within = 3};
  }

 private:
  int32_t StarsOf(const Fighter& fighter) const { return game.StarRecorder->GetGameData(fighter.self)->StarCount; }

  // `stars` is below 0 when the fighter loses some.
  void AddStars(Fighter& fighter, int32_t stars) {
    auto data = game.StarRecorder->GetGameData(fighter.self);
    // Nobody holds more than `CompleteStar`. With that many he wins for his side if he lives through a count-down.
    stars = std::min(stars, info.CompleteStar - data->StarCount);
    data->StarCount += stars;
    data->TotalStarCount += std::max(0, stars);  // all that he has won, even if he has lost them since
    match.Announce<CharacterStarDataUpdateMsg>(MsgType::GAME_STAR_DATA_UPDATE,
                                               [&](auto& msg) { msg.CharacterStarDataList = {data}; });

    int32_t mostStars = 0;
    for (auto& seat : match.seats)
      if (seat.Faction() == fighter.Faction()) mostStars = std::max(mostStars, StarsOf(*seat.fighter));
    match.SetScore(fighter.Faction(), mostStars);
  }

  // Finds the living hero with enough stars; of several, the one who has won the most in this match.
  void ChooseLeader() {
    Fighter* leader = nullptr;
    int32_t mostWon = -1;
    for (auto& seat : match.seats) {
      auto* fighter = seat.fighter;
      if (!fighter->Alive() || StarsOf(*fighter) < info.CompleteStar) continue;
      int32_t won = game.StarRecorder->GetGameData(fighter->self)->TotalStarCount;
      if (won <= mostWon) continue;
      leader = fighter;
      mostWon = won;
    }
    if (leader == myLeader) return;

    myLeader = leader;
    myLeadTime = match.Now();
    game.UpdateStarComplete(leader ? leader->Id() : 0);
    match.Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                                   [&](auto& msg) { msg.CharacterId = game.CompleteCharacterId; });
  }

  Fighter* myLeader = nullptr;  // the fighter who has enough stars, while the count-down runs; else null
  int32_t myLeadTime = 0;       // when the count-down began
};
MODE(TeamStar)

// Gems come from a mine and fall from the dead. A side wins when it has held enough of them, and more than the other,
// for the time of a count-down.
class TeamMine : public ModeOf<GameTeamMine, GameInfoTeamMine> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    for (auto& seat : match.seats) {
      auto data = Filled<GamePlayerMineData>([&](auto& it) {
        it.PlayerId = seat.Id();
        it.Faction = seat.Faction();
      });
      game.MineRecorder->AddData(data);  // This counts the gems that he gets from the mine.
      match.Announce<GamePlayerMineDataAddMsg>(MsgType::GAME_MINE_DATA_ADD, [&](auto& msg) { msg.MineData = data; });
    }
  }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }
  bool IsBeingDecidedSince(int32_t time) const override {
    return game.CompleteFactionId != kNobody && myLeadTime < time;
  }

  // Gems decide the match, so whoever brings them in has done as much for it as whoever fights.
  int32_t Deeds(const Seat& seat) const override {
    constexpr int32_t kGemsForKnockout = 2;  // As many gems are worth as much as a knock-out.
    return game.MineRecorder->GetGameData(seat.Id())->TotalMineCount / kGemsForKnockout;
  }

  void PickupOwnerChanged(Fighter& fighter, Pickup& thing) override {
    bool isGem = thing.entity->Info()->EntityType == EntityType::AccessoryMine;
    if (!isGem) return;
    auto data = game.MineRecorder->GetGameData(fighter.self);
    data->MineCount += thing.owner ? 1 : -1;
    if (thing.owner) {
      ++data->TotalMineCount;
      Award(fighter, 1);
    }
    match.Announce<GamePlayerMineDataUpdateMsg>(MsgType::GAME_MINE_DATA_UPDATE,
                                                [&](auto& msg) { msg.MineDataList = {data}; });
    match.SetScore(data->Faction, game.MineRecorder->GetFactionMine(data->Faction));
  }

  void Step() override {
    int32_t leader = LeadingFaction();
    bool hasEnough = leader != kDraw && match.Score(leader) >= info.CompleteMine;
    if (!hasEnough) leader = kNobody;
    // CompleteFactionId is the side for which the count-down runs. It begins anew for another one.
    if (leader != game.CompleteFactionId) {
      myLeadTime = match.Now();
      game.UpdateMineComplete(leader);
      match.Announce<TeamMineCompleteUpdateMsg>(MsgType::GAME_MINE_COMPLETE_UPDATE,
                                                [&](auto& msg) { msg.FactionID = leader; });
    }
    if (leader != kNobody && match.SecondsSince(myLeadTime) >= info.CheckCompleteDelay) match.Finish(leader);
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    // The side that leads takes its gems home, and the other one goes there for whoever holds the most of them. Before,
    // each robot has a post near the mine.
    constexpr int32_t kFewGems = 2;  // With more it takes them home, and minds no foes on its way.
    bool isRich = game.MineRecorder->GetGameData(robot.self)->MineCount > kFewGems;
    if (game.CompleteFactionId == robot.Faction())
      return Errand{.to = StartOf(*robot.seat).pos, .urgent = isRich, .within = 3};
    if (game.CompleteFactionId != kNobody) {
      auto* richest = RichestOf(game.CompleteFactionId);
      if (!richest) return {};
      return Errand{.to = richest->Pos(), .urgent = true, .within = 6, .prey = richest};
    }
    auto& posts = robot.Faction() == 0 ? info.RoamPos0 : info.RoamPos1;
    return Errand{.to = posts[static_cast<size_t>(robot.seat->indexInFaction) % posts.size()], .within = 2.5f};
  }

 private:
  static constexpr int32_t kNobody = -1;  // as CompleteFactionId: no side holds enough gems

  // The living hero of this side who holds the most gems; null when none of them lives.
  Fighter* RichestOf(int32_t faction) const {
    Fighter* richest = nullptr;
    int32_t mostGems = -1;
    for (auto& seat : match.seats) {
      if (seat.Faction() != faction || !seat.fighter->Alive()) continue;
      int32_t gems = game.MineRecorder->GetGameData(seat.Id())->MineCount;
      if (gems <= mostGems) continue;
      richest = seat.fighter;
      mostGems = gems;
    }
    return richest;
  }

  int32_t myLeadTime = 0;  // when the present side began to lead
};
MODE(TeamMine)

}  // namespace
}  // namespace sim

// The modes that are played through, with the dead coming back, until a count is reached.

#include "model/formula.h"
#include "model/game_modes.h"
#include "server/game/gear.h"
#include "server/game/mode.h"

namespace sim {
namespace {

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
    Award(*killer, points);
    if (AddScore(killer->Faction(), points))
      match.After(info.CheckCompleteDelay, [this] { match.Finish(LeadingFaction()); });
  }
};
MODE(TeamNormal)

// A kill gives a star and half of the fallen one's. Who has enough and survives the count-down wins for his side.
class TeamStar : public ModeOf<GameTeamStar, GameInfoTeamStar> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    Mode::SpawnFighters();
    for (auto& seat : match.seats) {
      auto data = Filled<GamePlayerStarData>([&](auto& it) { it.CharacterId = seat.fighter->Id(); });
      game.StarRecorder->AddData(data);
      match.Announce<CharacterStarDataAddMsg>(MsgType::GAME_STAR_DATA_ADD,
                                              [&](auto& msg) { msg.CharacterStarData = data; });
    }
  }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Mode::FighterDied(dead, killer);
    if (!dead.seat) return;
    int32_t stars = StarsOf(dead);
    if (IsKill(dead, killer)) {
      Award(*killer, 1 + stars / 2);
      AddStars(*killer, 1 + stars / 2);
    }
    AddStars(dead, -(stars + 1) / 2);
    if (myStar == &dead || !myStar) Crown(&dead);
  }
  void Step() override {
    if (myStar && match.SecondsSince(myCrownTime) >= info.CheckCompleteDelay) match.Finish(myStar->Faction());
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!myStar) return {};
    if (myStar == &robot) return Errand{StartOf(*robot.seat).pos, true, 3};
    bool hunts = robot.IsFoeOf(*myStar);
    return Errand{.to = myStar->Pos(), .urgent = hunts, .within = hunts ? 6.f : 3.f, .prey = hunts ? myStar : nullptr};
  }

 private:
  int32_t StarsOf(const Fighter& fighter) const { return game.StarRecorder->GetGameData(fighter.self)->StarCount; }

  void AddStars(Fighter& fighter, int32_t stars) {
    auto data = game.StarRecorder->GetGameData(fighter.self);
    stars = std::min(stars, info.CompleteStar - data->StarCount);
    data->StarCount += stars;
    data->TotalStarCount += std::max(0, stars);
    match.Announce<CharacterStarDataUpdateMsg>(MsgType::GAME_STAR_DATA_UPDATE,
                                               [&](auto& msg) { msg.CharacterStarDataList = {data}; });
    AddScore(fighter.Faction(), stars);
  }

  void Crown(const Fighter* but) {
    Fighter* star = nullptr;  // of several, who has won the most
    auto won = [this](auto* one) { return one ? game.StarRecorder->GetGameData(one->self)->TotalStarCount : -1; };
    for (auto& seat : match.seats)
      if (seat.fighter != but && seat.fighter->Alive() && StarsOf(*seat.fighter) >= info.CompleteStar)
        if (won(seat.fighter) > won(star)) star = seat.fighter;
    if (std::exchange(myStar, star) == star) return;
    myCrownTime = match.Now();
    game.UpdateStarComplete(star ? star->Id() : 0);
    match.Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                                   [&](auto& msg) { msg.CharacterId = game.CompleteCharacterId; });
  }

  Fighter* myStar = nullptr;
  int32_t myCrownTime = 0;
};
MODE(TeamStar)

// Gems come from the mine and fall from the dead. The side that holds enough, and more than the other, through the
// count-down wins.
class TeamMine : public ModeOf<GameTeamMine, GameInfoTeamMine> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    Mode::SpawnFighters();
    for (auto& seat : match.seats) {
      auto data = Filled<GamePlayerMineData>([&](auto& it) {
        it.PlayerId = seat.Id();
        it.Faction = seat.Faction();
      });
      game.MineRecorder->AddData(data);
      match.Announce<GamePlayerMineDataAddMsg>(MsgType::GAME_MINE_DATA_ADD, [&](auto& msg) { msg.MineData = data; });
    }
  }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }

  void PickupOwnerChanged(Fighter& fighter, Pickup& thing) override {
    if (thing.entity->Info()->EntityType != EntityType::AccessoryMine) return;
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
    if (leader >= 0 && match.Score(leader) < info.CompleteMine) leader = -1;
    if (leader != game.CompleteFactionId) {
      myLeadTime = match.Now();
      game.UpdateMineComplete(leader);
      match.Announce<TeamMineCompleteUpdateMsg>(MsgType::GAME_MINE_COMPLETE_UPDATE,
                                                [&](auto& msg) { msg.FactionID = leader; });
    }
    if (leader >= 0 && match.SecondsSince(myLeadTime) >= info.CheckCompleteDelay) match.Finish(leader);
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    bool rich = game.MineRecorder->GetGameData(robot.self)->MineCount > 2;
    if (game.CompleteFactionId == robot.Faction()) return Errand{StartOf(*robot.seat).pos, rich, 3};
    if (game.CompleteFactionId >= 0) return {};
    auto& posts = robot.Faction() == 0 ? info.RoamPos0 : info.RoamPos1;
    return Errand{.to = posts[static_cast<size_t>(robot.seat->indexInFaction) % posts.size()], .within = 2.5f};
  }

 private:
  int32_t myLeadTime = 0;
};
MODE(TeamMine)

}  // namespace
}  // namespace sim

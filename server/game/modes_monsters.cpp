// The modes in which the players stand together against monsters: the siege, with its waves, and the boss. The header
// of their base class, mode.h, tells when each method is called.

#include "battle/modes/boss_manager.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/scenery_info.h"
#include "protocol/msg_type.h"
#include "server/game/mode.h"

namespace sim {
namespace {

// The players are faction 0. When the time is up before anything is decided, they have lost.
class Together : public Mode {
 public:
  using Mode::Mode;
  int32_t LeadingFaction() const override { return myWinFaction; }

 protected:
  // What was decided first stays so, even if the time runs out before the match ends.
  void Win() { EndWith(/*winFaction=*/0); }
  void Lose() { EndWith(Fighter::kMonsterFaction); }

  // Brings all monsters of a spawner at once, as its class says.
  void SpawnFrom(const EntityAppearInfo& spawner, int32_t extraLevels) {
    auto& settings = dynamic_cast<const MonsterSpawnInfo&>(*GameEntityManager::GetEntityInfo(spawner.ClassId));
    for (int32_t i = 0; i < settings.Amount; ++i) {
      int32_t classId = match.RandomId(settings.MonsterIds, settings.Weights);
      Vector3 pos = match.RandomPositionNear(spawner.Pos, settings.Range);
      auto& monster = AddMonster(classId, pos, extraLevels, settings.AiInfo);
      for (int32_t actionId : settings.ActionList) monster.ApplyAction(actionId, monster, monster.Pos());
    }
  }

  bool myIsDecided = false;  // The match ends in a moment.

 private:
  void EndWith(int32_t winFaction) {
    if (myIsDecided) return;
    myIsDecided = true;
    myWinFaction = winFaction;
    // Once the last blow is over. Clients show the fall that has decided the match if the result comes right after it.
    match.After(0, [this] { match.Finish(myWinFaction); });
  }
  int32_t myWinFaction = Fighter::kMonsterFaction;
};

// The players defend a castle against waves of monsters.
class MonsterDefence : public ModeOf<GameMonsterDefence, GameInfoMonsterDefence, Together> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    // The castle is a fighter of the players' side that nothing can move.
    for (auto& placed : info.EntityList) {
      if (placed.Tag == info.BaseSpawnTag)
        myCastle = &match.Add<Fighter>(placed.ClassId, Pose{placed.Pos}, /*faction=*/0);
    }
    myCastle->AddStatus(Filled<StatusActionEntity>([](auto& it) { it.ActionType = MyActionType::SuperArmor; }),
                        /*seconds=*/-1);  // for the whole match

    // The places for small crabs. There is none to the north, where players wouldn't see them behind the castle.
    constexpr float kToWall = 2.4f;  // metres from the castle's middle to where a small crab's blows reach its wall
    constexpr float kHidden = 59;    // degrees to either side of the north
    constexpr float kGap = 22;       // degrees between two places; almost a metre
    for (float angle = kHidden; angle <= 360 - kHidden; angle += kGap)
      myPlaces.push_back({.pos = myCastle->Pos() + Ahead(Quaternion::Euler(0, angle, 0)) * kToWall});

    // The heroes have been there since LineUp. In this mode clients offer no other ones after the start.
    for (auto& seat : match.seats) {
      int32_t heroId = seat.fighter->Id();
      game.MonsterKillRecorder->DataDict[heroId] =
          Filled<MonsterKillData>([&](auto& data) { data.CharacterId = heroId; });
    }
  }
  void MatchStarted() override { ScheduleWave(/*wave=*/0); }

  void Step() override {
    if (myWaveIsComing || myIsDecided) return;
    auto nextWave = static_cast<size_t>(game.BatchIndex) + 1;
    bool isCleared = Survivors(Fighter::kMonsterFaction) == 0;
    // The score is the number of beaten waves, which is also the index of the next one.
    if (isCleared) match.SetScore(/*faction=*/0, static_cast<int32_t>(nextWave));
    // A wave with AfterDie waits until the one before it is beaten. Any other follows by its delay alone.
    bool hasMore = nextWave < info.BatchInfos.size();
    if (hasMore) {
      if (isCleared || !info.BatchInfos[nextWave].AfterDie) ScheduleWave(nextWave);
    } else if (isCleared) {
      Win();
    }
  }

  int32_t KillMoney(const Fighter& dead) const override {
    return IsBoss(dead) ? info.MonsterKillRecoderInfo.BossMoney : info.MonsterKillRecoderInfo.NormalMoney;
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (&dead == myCastle) return Lose();
    for (auto& place : myPlaces) std::erase(place.crabs, &dead);
    Mode::FighterDied(dead, killer);
    if (!killer || !killer->IsFoeOf(dead)) return;  // A player's keg may fell a mate.
    auto data = game.MonsterKillRecorder->GetGameData(killer->self);
    if (!data) return;  // No player's hero has killed it.
    ++(IsBoss(dead) ? data->BossKillCount : data->KillCount);
    Award(*killer, 1);  // a point for the player himself
  }

  const Fighter* Castle() const override { return myCastle; }
  // Monsters go for the castle. The players' robots stand before it, and go for whoever comes near it. An errand lets a
  // robot move about up to `within` metres from the place. If it is urgent, the robot fights only those whom it meets
  // on its way. It attacks its `prey` rather than others.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    bool isMonster = !robot.seat;
    if (isMonster && IsBoss(robot)) {  // Only a boss stops for foes on its way.
      constexpr float kInItsWay = 4;   // metres
      return Errand{.to = myCastle->Pos(), .urgent = !robot.NearestFoe(kInItsWay), .within = 2};
    }
    if (isMonster) return Errand{.to = TakePlace(robot), .urgent = true, .within = 0, .prey = myCastle};

    constexpr float kNear = 7;    // metres from the castle, or from the robot
    constexpr float kBefore = 5;  // metres from the castle to the line of its defenders
    constexpr float kGap = 4;     // metres between two of them
    auto* besieger = myCastle->NearestFoe(kNear);
    // The second of the three players stands in the middle.
    float aside = static_cast<float>(robot.seat->indexInFaction - 1) * kGap;
    return Errand{.to = myCastle->Pos() + Vector3{aside, 0, kBefore},
                  .urgent = besieger && !robot.NearestFoe(kNear),
                  .within = 2.5f,
                  .prey = besieger};
  }

 private:
  static bool IsBoss(const Fighter& monster) { return monster.info.AngerSkillId > 0; }

  // Each wave is a level stronger than the one before.
  void ScheduleWave(size_t wave) {
    myWaveIsComing = true;
    match.After(info.BatchInfos[wave].Delay, [this, wave] {
      myWaveIsComing = false;
      game.BatchIndex = static_cast<int32_t>(wave);
      match.Announce<MonsterDefenceBatchMsg>(MsgType::GAME_MONSTER_DEFENCE_BATCH,
                                             [&](auto& msg) { msg.BatchIndex = game.BatchIndex; });
      for (auto& placed : info.EntityList)
        if (placed.Tag == info.BatchInfos[wave].MonsterSpawnerTag) SpawnFrom(placed, /*extraLevels=*/game.BatchIndex);
    });
  }

  // Returns the place from which a small crab strikes the castle. The crab keeps it until it dies. A new crab takes the
  // nearest of the places that the fewest others have.
  Vector3 TakePlace(const Fighter& crab) {
    auto own = std::ranges::find_if(myPlaces, [&](auto& place) { return std::ranges::count(place.crabs, &crab) > 0; });
    if (own != myPlaces.end()) return own->pos;

    auto best = std::ranges::min_element(
        myPlaces, {}, [&](auto& place) { return std::pair(place.crabs.size(), Distance(crab.Pos(), place.pos)); });
    best->crabs.push_back(&crab);
    return best->pos;
  }

  struct Place {
    Vector3 pos;
    std::vector<const Fighter*> crabs;  // one, unless there are more crabs than places
  };
  std::vector<Place> myPlaces;  // around the castle
  Fighter* myCastle = nullptr;
  bool myWaveIsComing = false;
};
MODE(MonsterDefence)

// The ticket tells which boss it is, and how hard. It calls for help as it weakens.
class Boss : public ModeOf<GameBoss, GameInfoBoss, Together> {
 public:
  explicit Boss(Match& match) : ModeOf(match) {
    // A match that was ordered without a ticket is against the first boss.
    if (!BossManager::GetTicketInfo(game.CostId)) game.CostId = BossManager::GetInfo(/*bossId=*/1)->TicketId;
  }

  void SpawnFighters() override {
    // The clients get the boss after this, and so with the health that it is given here.
    match.AnnounceTogether([this] {
      myBoss = &AddMonster(Row().CharacterId, Spawner().Pos);
      // With each level of difficulty it has half of its health more.
      auto& self = myBoss->self;
      int32_t levelsAbove = static_cast<int32_t>(Row().Level) - 1;
      self.LevelPropDict[PropType::MaxHp] += self.GetProp(PropType::MaxHp) / 2 * levelsAbove;
      Formula::CALC_PROP(self);
      self.SetHp(self.GetProp(PropType::MaxHp));
    });
    // With the difficulty the boss also gets a higher level, which makes it stronger. This is announced at once, so the
    // clients must have the boss by now.
    Raise(*myBoss, Level());
    for (int32_t action : info.BossActions) myBoss->ApplyAction(action, *myBoss, myBoss->Pos());
  }
  void FighterAttacked(Fighter& fighter) override {
    constexpr int32_t kMostCalls = 3;  // at three quarters of its health, at half and at a quarter
    float nextCallAt = 1 - static_cast<float>(myCalls + 1) / (kMostCalls + 1);
    if (&fighter != myBoss || fighter.self.HpPercent() > nextCallAt) return;
    ++myCalls;
    fighter.Say("!!!");
    match.After(0, [this] { SpawnFrom(Spawner(), Level()); });  // once the blow is over
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    bool hasWon = &dead == myBoss;
    if (!hasWon) Mode::FighterDied(dead, killer);
    if (!hasWon && Survivors(/*faction=*/0) > 0) return;

    match.peace = true;  // Nobody can be hurt any more: what is decided stays so until it is told.
    if (hasWon)
      Win();
    else
      Lose();
  }
  const Fighter* MainFoe() const override { return myBoss; }
  // One of its helpers has about a hundredth of the boss's health. So each hundredth counts like a knock-out. An
  // average mark expects as many helps and falls, but blows against the boss bring neither, so they count like all
  // three.
  int32_t BalancedDeeds(const Seat& seat) const override {
    return static_cast<int32_t>(100 * seat.damageToBoss / myBoss->self.GetProp(PropType::MaxHp));
  }

  Ref<MySerializable> OtherData(const MatchResult& result) const override {
    return Filled<GameBossChallengeCompleteData>([&](auto& data) {
      data.GameType = GameType::Boss;
      data.GameId = game.Id;
      data.BossId = Row().Id;
      data.Win = result.winFaction == 0;
      data.Time = static_cast<float>(result.endTime - result.startTime) / 1000;
    });
  }

 private:
  const BossInfo& Row() const { return *BossManager::GetTicketInfo(game.CostId); }
  // The levels that the boss and its helpers get on top of their first. Row().Level is the difficulty, from 1 to 3.
  int32_t Level() const { return 5 * (static_cast<int32_t>(Row().Level) - 1); }
  const EntityAppearInfo& Spawner() const {
    return *std::ranges::find(info.BossSpawnerList, Row().SpawnerId, &EntityAppearInfo::Id);
  }

  Fighter* myBoss = nullptr;
  int32_t myCalls = 0;
};
MODE(Boss)

}  // namespace
}  // namespace sim

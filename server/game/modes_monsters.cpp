// The modes in which the players stand together against the game: waves of monsters, a boss, and the lessons.

#include "battle/modes/boss_manager.h"
#include "guides/guide_progress.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/scene_entities.h"
#include "model/scenery_info.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "server/game/command.h"
#include "server/game/gear.h"

namespace sim {
namespace {

// The players are faction 0. When the time is up, they have lost.
class Together : public Mode {
 public:
  using Mode::Mode;
  int32_t LeadingFaction() const override { return Fighter::kMonsterFaction; }

 protected:
  void Win() {
    match.After(1.5f, [this] { match.Finish(0); });
  }
  void Lose() {
    match.After(1.5f, [this] { match.Finish(Fighter::kMonsterFaction); });
  }

  // All that a spawner brings at once, as its class says.
  void Spawn(const EntityAppearInfo& spawner, int32_t level) {
    auto& kind = dynamic_cast<const MonsterSpawnInfo&>(*GameEntityManager::GetEntityInfo(spawner.ClassId));
    for (int32_t i = 0; i < kind.Amount; ++i) {
      auto& monster = AddMonster(match.RandomId(kind.MonsterIds, kind.Weights),
                                 match.RandomPositionNear(spawner.Pos, kind.Range), level, kind.AiInfo);
      for (int32_t action : kind.ActionList) monster.ApplyAction(action, monster, monster.Pos());
    }
  }
};

class MonsterDefence : public ModeOf<GameMonsterDefence, GameInfoMonsterDefence, Together> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    Mode::SpawnFighters();
    for (auto& placed : info.EntityList)
      if (placed.Tag == info.BaseSpawnTag) myBase = &match.Add<Fighter>(placed.ClassId, Pose{placed.Pos}, 0);
    myBase->AddStatus(Filled<StatusActionEntity>([](auto& it) { it.ActionType = MyActionType::SuperArmor; }), -1);
    for (auto& seat : match.seats)
      game.MonsterKillRecorder->DataDict[seat.fighter->Id()] =
          Filled<MonsterKillData>([&](auto& data) { data.CharacterId = seat.fighter->Id(); });
  }
  void MatchStarted() override { ScheduleWave(0); }

  void Step() override {
    if (myAnnounced || myOver) return;
    auto next = static_cast<size_t>(game.BatchIndex) + 1;
    bool cleared = Survivors(Fighter::kMonsterFaction) == 0;
    if (cleared) match.SetScore(0, static_cast<int32_t>(next));  // the waves that are beaten
    if (next < info.BatchInfos.size()) {
      if (cleared || !info.BatchInfos[next].AfterDie) ScheduleWave(next);
    } else if (cleared) {
      myOver = true;
      Win();
    }
  }

  int32_t KillMoney(const Fighter& dead) const override {
    return IsBoss(dead) ? info.MonsterKillRecoderInfo.BossMoney : info.MonsterKillRecoderInfo.NormalMoney;
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (&dead == myBase) {
      myOver = true;
      return Lose();
    }
    Mode::FighterDied(dead, killer);
    auto data = killer ? game.MonsterKillRecorder->GetGameData(killer->self) : nullptr;
    if (!data) return;
    ++(IsBoss(dead) ? data->BossKillCount : data->KillCount);
    Award(*killer, 1);
  }

  // Who strikes the castle is fought first.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!robot.seat && IsBoss(robot)) return Errand{myBase->Pos(), !robot.NearestFoe(4), 2};
    if (!robot.seat) return Errand{.to = myBase->Pos(), .urgent = true, .within = 1.5f, .prey = myBase};
    constexpr float kGate = 7;
    auto* besieger = myBase->NearestFoe(kGate);
    return Errand{.to = myBase->Pos() + Vector3{static_cast<float>(robot.seat->indexInFaction - 1) * 4, 0, 5},
                  .urgent = besieger && !robot.NearestFoe(kGate),
                  .within = 2.5f,
                  .prey = besieger};
  }

 private:
  static bool IsBoss(const Fighter& monster) { return monster.info.AngerSkillId > 0; }

  void ScheduleWave(size_t batch) {
    myAnnounced = true;
    match.After(info.BatchInfos[batch].Delay, [this, batch] {
      myAnnounced = false;
      game.BatchIndex = static_cast<int32_t>(batch);
      for (auto& placed : info.EntityList)
        if (placed.Tag == info.BatchInfos[batch].MonsterSpawnerTag) Spawn(placed, game.BatchIndex);
    });
  }

  Fighter* myBase = nullptr;
  bool myAnnounced = false, myOver = false;
};
MODE(MonsterDefence)

// The ticket tells which boss it is, and how hard. It calls for help as it weakens.
class Boss : public ModeOf<GameBoss, GameInfoBoss, Together> {
 public:
  explicit Boss(Match& match) : ModeOf(match) {
    if (!BossManager::GetTicketInfo(game.CostId)) game.CostId = BossManager::GetInfo(1)->TicketId;
  }

  void SpawnFighters() override {
    Mode::SpawnFighters();
    match.AnnounceTogether([this] {
      myBoss = &AddMonster(Row().CharacterId, Spawner().Pos);
      auto& self = myBoss->self;  // with each level it has half of its health more
      self.LevelPropDict[PropType::MaxHp] +=
          self.GetProp(PropType::MaxHp) / 2 * (static_cast<int32_t>(Row().Level) - 1);
      Formula::CALC_PROP(self);
      self.SetHp(self.GetProp(PropType::MaxHp));
    });
    Raise(*myBoss, Level());
    for (int32_t action : info.BossActions) myBoss->ApplyAction(action, *myBoss, myBoss->Pos());
  }
  void FighterAttacked(Fighter& fighter) override {
    constexpr int32_t kCalls = 3;
    if (&fighter != myBoss || fighter.self.HpPercent() > 1 - static_cast<float>(myCalls + 1) / (kCalls + 1)) return;
    ++myCalls;
    fighter.Say("!!!");
    match.After(0, [this] { Spawn(Spawner(), Level()); });
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (&dead == myBoss) {
      match.peace = true;
      return Win();
    }
    Mode::FighterDied(dead, killer);
    if (Survivors(0) == 0) Lose();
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
  int32_t Level() const { return 5 * (static_cast<int32_t>(Row().Level) - 1); }
  const EntityAppearInfo& Spawner() const {
    return *std::ranges::find(info.BossSpawnerList, Row().SpawnerId, &EntityAppearInfo::Id);
  }

  Fighter* myBoss = nullptr;
  int32_t myCalls = 0;
};
MODE(Boss)

// Any hero and any weapon against dummies that stand up again, until the player walks out by the gate.
class TrainingNovice : public ModeOf<GameTrainingNovice, GameInfoTrainingNovice> {
 public:
  using ModeOf::ModeOf;

  void MatchStarted() override {
    match.After(info.ShowExitTipDelay, [this] { ShowExitTip(); });
    for (auto* dummy : match.fighters) myHomes[dummy->Id()] = {dummy->Pos(), dummy->Rot()};
    for (auto* body : match.All<Body>())
      if (body->entity.As<ExitEntity>()) myGate = body;
  }
  int32_t LeadingFaction() const override { return 0; }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }

  void Step() override {
    auto& hero = *match.seats[0].fighter;
    // The player's client fills his anger by itself when the skill has ended.
    if (hero.self.Anger < hero.self.GetProp(PropType::MaxAnger) && !hero.self.StopAnger()) hero.FillAnger();
    auto& gate = *myGate->entity.To<ExitEntity>().TrainingOutGateInfo();
    if (Touches(*gate.PhyInfo, myGate->Pos(), myGate->Rot(), hero.Pos())) match.Finish(0);
  }

  std::optional<Errand> ErrandOf(Fighter&) override {
    return myTipShown ? std::optional(Errand{.to = myGate->Pos(), .urgent = true, .within = 0}) : std::nullopt;
  }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (dead.seat) return Mode::FighterDied(dead, killer);
    match.After(info.ReliveDelay, [this, &dead] { dead.Relive(myHomes.at(dead.Id())); });
    if (killer && killer->seat) {
      Award(*killer, 1);
      AddScore(0, 1);
    }
    if (match.Score(0) >= info.ShowExitTipKillCount) ShowExitTip();
  }

  int32_t ChangeWeapon(Fighter& fighter, const IntRequest& req) {
    if (!info.DependWeaponList.contains(req.Val)) return ErrCode::WEAPON_NOT_EXIST;
    if (fighter.weapon) match.Remove(*fighter.weapon);
    fighter.ReceiveGear(req.Val);
    return 0;
  }

 private:
  void ShowExitTip() {
    if (!info.CanShowExitTip || std::exchange(myTipShown, true)) return;
    match.Announce<GameNoviceShowExitTipMsg>(MsgType::GAME_NOVICE_SHOW_EXIT_TIP,
                                             [&](auto& msg) { msg.KillCount = match.Score(0); });
  }
  Map<int32_t, Pose> myHomes;
  Body* myGate = nullptr;
  bool myTipShown = false;
};
MODE(TrainingNovice)
COMMAND(GAME_CHANGE_WEAPON, &TrainingNovice::ChangeWeapon)

// The client's script leads: it moves the coach, brings things on, calls the foes and ends the match. Where none has
// begun to after a while, the foes come by themselves and beating them ends it.
class Guide : public ModeOf<GameGuide, GameInfoGuide> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    Mode::SpawnFighters();
    for (int32_t action : info.MeActionList) Hero().ApplyAction(action, Hero(), Hero().Pos());
    for (auto& npc : info.NpcList) myCoaches.push_back(&Bring(npc));
  }
  void MatchStarted() override {
    constexpr float kPatience = 8;
    match.After(kPatience, [this] {
      if (myScripted) return;
      CallFoes();
      myScripted = false;  // the coach looks on, or the beating would be his
    });
  }
  int32_t LeadingFaction() const override { return 0; }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Mode::FighterDied(dead, killer);
    if (dead.Faction() != 0) AddScore(0, 1);
    if (!myScripted && Survivors(1) == 0) match.After(1.5f, [this] { match.Finish(0); });
  }

  void CallFoes() {
    myScripted = true;
    if (std::exchange(myFoesCame, true)) return;
    for (auto& npc : info.EnemyList) {
      auto& foe = Bring(npc);
      foe.SetRobotControl(true);
      myBrought.push_back(&foe);
    }
  }

  AIInfo SettingsOf(const Fighter& who) const override {
    auto* npc = myNpcs.Get(who.Id());
    return {.AiType = CharacterAiType::Guide,
            .StrategyInfoList = npc        ? npc->AiStrategyList
                                : who.seat ? info.MeAiStrategyList
                                           : Empty};
  }

  void Drive(const DriveAiRequest& req) {
    auto& who = Named<Fighter>(req.CharacterId);
    auto* leader = req.Type == AiStrategyType::GuideFollow ? &Named<Body>(req.FollowEntityId) : nullptr;
    Vector3 place = Checked(leader ? req.Offset : req.TargetPos);
    Quaternion rot = Checked(req.TargetRot);
    float pace = req.SpeedScale > 0 ? std::min(req.SpeedScale, 3.f) : 1;
    who.SetRobotControl(false);
    switch (req.Type) {
      case AiStrategyType::GuideFollow:
        who.SetRobotControl(true);
        who.robot->script = [=, &who, looks = req.LookFollower] {
          if (Distance(who.Pos(), leader->Pos() + place) > 1)
            who.GoTo(leader->Pos() + place, pace);
          else if (looks && !who.Doing(MyActionType::NavMove))
            Face(who, leader->Pos() - who.Pos());
        };
        break;
      case AiStrategyType::GuideMove:
        if (who.GoTo(place, pace) && req.ShouldRotate)
          who.Doing(MyActionType::NavMove)->onEnd = [&who, rot](bool broken) {
            if (!broken) Face(who, Ahead(rot));
          };
        break;
      case AiStrategyType::GuideTurn:
        Face(who, req.FixedRot ? Ahead(rot) : place - who.Pos());
        break;
      case AiStrategyType::GuideThrow:
        who.ThrowOrPickUp({req.FixedRot ? rot : RotationTo(who.Pos(), place), true});
        break;
      default:
        who.SetRobotControl(req.Type != AiStrategyType::None && !who.seat);
    }
  }

  Ref<IntGameResponse> SpawnEntity(const GuideSpawnEntityRequest& req) {
    constexpr float kDropTime = 0.35f;
    myScripted = true;
    Require(info.PreloadEntityId.contains(req.EntityClassId), ErrCode::ENTITY_TYPE_NOT_SUPPORT);
    auto* taker = req.Arm ? &Named<Fighter>(req.SourceId) : nullptr;
    auto& thing = match.Spawn(req.EntityClassId, match.ground.Nearest(Checked(req.Pos)), Checked(req.Rot));
    myBrought.push_back(&thing);
    auto* arm = dynamic_cast<WeaponBody*>(&thing);
    if (arm && taker) arm->GiveTo(*taker, false);
    if (arm && req.Drop)
      arm->StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourcePos = arm->Pos(); }, kDropTime);
    return WithValue<IntGameResponse>(thing.Id());
  }

  void SpawnWeapon(const WeaponSpawnRequest& req) {
    Require(info.DependWeaponList.contains(req.ClassID), ErrCode::WEAPON_NOT_EXIST);
    match.Spawn(req.ClassID, Named<Body>(req.PosIndex).Pos());
  }

  void Destroy(const DestroyEntityRequest& req) {
    auto& thing = Named<Body>(req.EntityId);
    Require(&thing != &Hero() && thing.IsKept(), ErrCode::ENTITY_TYPE_NOT_SUPPORT);
    match.Remove(thing, req.Immediate);
  }

  void NoteProgress(const IntRequest& req) {
    myScripted = true;
    myProgress = GuideGameProgressType(req.Val);
    if (myProgress == GuideGameProgressType::Start) ClearYard();
  }
  void Step() override {
    bool triesSkill = myProgress == GuideGameProgressType::Boom;  // as often as he needs
    if (triesSkill && Hero().self.Anger < Hero().self.GetProp(PropType::MaxAnger) && !Hero().self.StopAnger())
      Hero().FillAnger();
  }
  // Skipped before it has begun, it still begins: only then there is a result to lead him out.
  static void End(Match& match, Seat& seat) {
    Require(match.info.GameType == GameType::Guide && !seat.isSpectator, ErrCode::GAME_WRONG);
    FinishSoon(match);
  }

 private:
  Fighter& Hero() const { return *match.seats[0].fighter; }

  // A turn goes on until its stick is let go.
  static void Face(Fighter& who, Vector3 dir) {
    if (who.Turn(dir) == 0) who.match.After(0.5f, [&who] { who.EndAction(MyActionType::Turn); });
  }

  static void FinishSoon(Match& match) {
    match.After(kStepTime, [&match] {
      bool heroCame = match.game->Started && match.SecondsSince(match.game->RelativeStartTime) > 1;
      heroCame ? match.Finish(0) : FinishSoon(match);
    });
  }

  // A client that comes back begins its script anew. The coach is needed to its end: nobody goes for him.
  void ClearYard() {
    for (auto* thing : std::exchange(myBrought, {})) match.Remove(*thing);
    for (auto* coach : myCoaches) {
      std::erase(match.fighters, coach);
      std::erase(match.targets, coach);
    }
    myFoesCame = false;
  }

  template <class T>
  T& Named(int32_t entityId) {
    myScripted = true;
    auto* body = dynamic_cast<T*>(match.Find(entityId));
    Require(body && body->IsKept(), ErrCode::GAME_ENTITY_NOT_EXIST);
    return *body;
  }

  Fighter& Bring(const GuideNpcInfo& npc) {
    auto& fighter = match.Add<Fighter>(npc.CharacterClassId, StartAt(npc.Faction, npc.PosIndex), npc.Faction);
    myNpcs[fighter.Id()] = &npc;
    if (npc.DefaultWeaponClassId > 0) fighter.ReceiveGear(npc.DefaultWeaponClassId);
    for (int32_t action : npc.ActionList) fighter.ApplyAction(action, fighter, fighter.Pos());
    return fighter;
  }

  bool myScripted = false, myFoesCame = false;
  GuideGameProgressType myProgress{};
  Map<int32_t, const GuideNpcInfo*> myNpcs;  // by entity id
  std::vector<Fighter*> myCoaches;
  std::vector<Body*> myBrought;  // for the script
};
MODE(Guide)
COMMAND(GAME_GUIDE_DRIVE_AI, &Guide::Drive)
COMMAND(GAME_GUIDE_SPAWN_ENTITY, &Guide::SpawnEntity)
COMMAND(GAME_GUIDE_ENEMY_APPEAR, &Guide::CallFoes)
COMMAND(GAME_GUIDE_DESTROY_ENTITY, &Guide::Destroy)
COMMAND(GAME_GUIDE_END_GAME, &Guide::End)
COMMAND(GAME_GUIDE_RECORD_PROGRESS, &Guide::NoteProgress)
COMMAND(GAME_FORCE_SPAWN_WEAPON, &Guide::SpawnWeapon)

}  // namespace
}  // namespace sim

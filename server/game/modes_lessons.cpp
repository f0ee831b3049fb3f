// The modes in which one learns: the training ground, and the lesson with which a new player begins. The header of
// their base class, mode.h, tells when each method is called.

#include "guides/guide_progress.h"
#include "model/action_path.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/scene_entities.h"
#include "model/scenery_info.h"
#include "model/weapon_actions.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/command.h"
#include "server/game/weapon_body.h"

namespace sim {
namespace {

// Fills the hero's anger again, so that the player can try his great skill as often as he likes. While he uses it, his
// anger is left alone: his client fills it by itself at the end.
void KeepAngerFull(Fighter& hero) {
  if (hero.self.Anger < hero.self.GetProp(PropType::MaxAnger) && !hero.self.StopAnger()) hero.FillAnger();
}

// The training ground: any hero and any weapon against dummies that stand up again, until the player walks out by the
// gate.
class TrainingNovice : public ModeOf<GameTrainingNovice, GameInfoTrainingNovice> {
 public:
  using ModeOf::ModeOf;

  void MatchStarted() override {
    match.After(info.ShowExitTipDelay, [this] { ShowExitTip(); });
    for (auto* fighter : match.fighters) myHomes[fighter->Id()] = {fighter->Pos(), fighter->Rot()};
    for (auto* body : match.All<Body>())
      if (body->entity.As<ExitEntity>()) myGate = body;
  }
  int32_t LeadingFaction() const override { return 0; }
  int32_t KillMoney(const Fighter&) const override { return info.KillMoney; }

  void Step() override {
    auto& hero = *match.seats[0].fighter;
    KeepAngerFull(hero);
    auto& gate = *myGate->entity.To<ExitEntity>().TrainingOutGateInfo();
    bool walksOut = Touches(*gate.PhyInfo, myGate->Pos(), myGate->Rot(), hero.Pos());
    if (walksOut) match.Finish(/*winFaction=*/0);
  }

  // A robot plays for the player while his link is lost. It walks out by the gate as soon as that is suggested.
  std::optional<Errand> ErrandOf(Fighter&) override {
    if (!myTipIsShown) return {};
    return Errand{.to = myGate->Pos(), .urgent = true, .within = 0};  // 0 metres: to the very spot
  }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    auto* home = myHomes.Find(dead.Id());
    bool isDummy = !dead.seat && home;  // a dummy has stood there from the start
    if (!isDummy) return Mode::FighterDied(dead, killer);
    match.After(info.ReliveDelay, [home = *home, &dead] { dead.Relive(home); });
    if (killer && killer->seat) {
      Award(*killer, 1);
      AddScore(/*faction=*/0, 1);
    }
    if (match.Score(0) >= info.ShowExitTipKillCount) ShowExitTip();
  }

  // The player has picked a weapon from the list that his client shows here. The reply tells its id in the match. By
  // `OwnHero` the request is refused unless his hero is alive.
  Ref<IntGameResponse> ChangeWeapon(OwnHero hero, const IntRequest& req) {
    auto& fighter = hero.fighter;
    Require(info.DependWeaponList.contains(req.Val), ErrCode::WEAPON_NOT_EXIST);
    if (fighter.weapon) match.Remove(*fighter.weapon);
    fighter.ReceiveGear(req.Val);
    return WithValue<IntGameResponse>(fighter.weapon->Id());
  }

 private:
  // Tells the player that he can leave by the gate: after a while, or when he has beaten many dummies.
  void ShowExitTip() {
    if (!info.CanShowExitTip || myTipIsShown) return;
    myTipIsShown = true;
    match.Announce<GameNoviceShowExitTipMsg>(MsgType::GAME_NOVICE_SHOW_EXIT_TIP,
                                             [&](auto& msg) { msg.KillCount = match.Score(0); });
  }

  Map<int32_t, Pose> myHomes;  // where each dummy stands, by its id
  Body* myGate = nullptr;
  bool myTipIsShown = false;  // the tip that one can leave by the gate
};
MODE(TrainingNovice)
COMMAND(GAME_CHANGE_WEAPON, &TrainingNovice::ChangeWeapon)

// The first lesson. A script of the client leads it: it moves the coach, brings things on, calls the foes and ends the
// match. If no script has begun to after a while, the foes come by themselves, and beating them ends the match. The
// player and the coach are of faction 0, the foes of faction 1.
class Guide : public ModeOf<GameGuide, GameInfoGuide> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    // The statuses with which the player begins. They come from himself, as each must come from somebody.
    for (int32_t actionId : info.MeActionList) Hero().ApplyAction(actionId, Hero(), Hero().Pos());
    for (auto& npc : info.NpcList) myCoaches.push_back(&AddNpc(npc));
  }
  void MatchStarted() override {
    constexpr float kTimeForScript = 8;  // seconds
    match.After(kTimeForScript, [this] {
      if (!myScriptLeads) BringFoes();
    });
  }
  int32_t LeadingFaction() const override { return 0; }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Mode::FighterDied(dead, killer);
    if (dead.Faction() != 0) AddScore(/*faction=*/0, 1);
    constexpr float kTimeToSeeEnd = 1.5f;
    if (!myScriptLeads && Survivors(/*faction=*/1) == 0)  // A script ends the match itself.
      match.After(kTimeToSeeEnd, [this] { match.Finish(/*winFaction=*/0); });
  }

  AIInfo SettingsOf(const Fighter& fighter) const override {
    AIInfo settings{.AiType = CharacterAiType::Guide};
    if (auto* npc = myNpcs.Get(fighter.Id()))
      settings.StrategyInfoList = npc->AiStrategyList;
    else if (fighter.seat)
      settings.StrategyInfoList = info.MeAiStrategyList;
    return settings;
  }

  // ---- what the script asks for

  void CallFoes() {
    myScriptLeads = true;
    BringFoes();
  }

  // Lets a fighter follow somebody, go somewhere, turn or throw. Without a type the player steers it again.
  void Drive(const DriveAiRequest& req) {
    auto& fighter = RequireThing<Fighter>(req.CharacterId);
    auto* leader = req.Type == AiStrategyType::GuideFollow ? &RequireThing<Body>(req.FollowEntityId) : nullptr;
    Vector3 place = RequireFinite(leader ? req.Offset : req.TargetPos);  // relative to the leader, if there is one
    Quaternion rot = RequireFinite(req.TargetRot);
    constexpr float kMostPace = 3;  // times its usual speed
    float pace = req.SpeedScale > 0 ? std::min(req.SpeedScale, kMostPace) : 1;
    fighter.SetRobotControl(false);  // ends what it was told before
    switch (req.Type) {
      case AiStrategyType::GuideFollow:
        Follow(fighter, *leader, place, pace, /*looksAtHim=*/req.LookFollower);
        break;
      case AiStrategyType::GuideMove: {
        bool isOnItsWay = fighter.GoTo(place, pace);
        if (req.ShouldRotate && !isOnItsWay) Face(fighter, Ahead(rot));  // It is there already.
        if (req.ShouldRotate && isOnItsWay) {
          fighter.Doing(MyActionType::NavMove)->onEnd = [&fighter, rot](bool broken) {
            if (!broken) Face(fighter, Ahead(rot));
          };
        }
        break;
      }
      case AiStrategyType::GuideTurn:
        Face(fighter, req.FixedRot ? Ahead(rot) : place - fighter.Pos());
        break;
      case AiStrategyType::GuideThrow:
        fighter.ThrowOrPickUp({.rot = req.FixedRot ? rot : RotationTo(fighter.Pos(), place), .exact = true});
        break;
      case AiStrategyType::None:
        break;
      default:  // Any other type lets a monster or helper do what it likes. The player's hero is left to him.
        if (!fighter.seat) fighter.SetRobotControl(true);
    }
  }

  void SpawnEntity(const GuideSpawnEntityRequest& req) {
    constexpr float kDropTime = 0.35f;  // seconds
    myScriptLeads = true;
    Require(info.PreloadEntityId.contains(req.EntityClassId), ErrCode::ENTITY_TYPE_NOT_SUPPORT);
    auto* taker = req.Arm ? &RequireThing<Fighter>(req.SourceId) : nullptr;
    Vector3 place = match.ground.Nearest(RequireFinite(req.Pos));
    // The first thing that the script brings after the player has taken his weapon is the target for his throw.
    bool isToThrowAt = myProgress == GuideGameProgressType::TakeWeaponEnd;
    // What it brings after the throw is the target for his great skill, which reaches 2 metres far.
    bool isForGreatSkill = myProgress == GuideGameProgressType::ThrowEnd;
    bool isSomebody = bool(GameEntityManager::GetInfo<CharacterInfo>(req.EntityClassId));
    float distance = Distance(Hero().Pos(), place);
    if (isToThrowAt && distance < 4)  // not where he could strike it
      place = PlaceBesideHero(place, 5);
    else if (isForGreatSkill)  // where he hits it without a step
      place = PlaceBesideHero(place, 1.6f);
    else if (isSomebody && IsHiddenByHero(place))  // within reach of his fists
      place = PlaceBesideHero(place, 1.3f);
    auto& thing = match.Spawn(req.EntityClassId, place, RequireFinite(req.Rot));
    myBrought.push_back(&thing);
    auto* arm = dynamic_cast<WeaponBody*>(&thing);
    if (arm && taker) arm->GiveTo(*taker, /*picked=*/false);
    if (arm && req.Drop)
      arm->StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourcePos = arm->Pos(); }, kDropTime);
  }

  // In spite of its name PosIndex is the id of a thing: the new weapon appears where that one is.
  Ref<IntGameResponse> SpawnWeapon(const WeaponSpawnRequest& req) {
    Require(info.DependWeaponList.contains(req.ClassID), ErrCode::WEAPON_NOT_EXIST);
    return WithValue<IntGameResponse>(match.Spawn(req.ClassID, RequireThing<Body>(req.PosIndex).Pos()).Id());
  }

  void Destroy(const DestroyEntityRequest& req) {
    auto& thing = RequireThing<Body>(req.EntityId);
    Require(&thing != &Hero(), ErrCode::ENTITY_TYPE_NOT_SUPPORT);
    match.Remove(thing, req.Immediate);
  }

  void NoteProgress(const IntRequest& req) {
    myScriptLeads = true;
    myProgress = GuideGameProgressType(req.Val);
    if (myProgress == GuideGameProgressType::Start) ClearYard();  // The script begins, maybe not for the first time.
  }
  void Step() override {
    if (myProgress == GuideGameProgressType::Boom) KeepAngerFull(Hero());  // There he learns to use his great skill.
  }

  // The player may skip the lesson before it has begun. It begins all the same, since only a match that has begun has a
  // result, which leads him back to the lobby.
  static void End(Match& match, Seat& seat) {
    Require(match.info.GameType == GameType::Guide && !seat.isSpectator, ErrCode::GAME_WRONG);
    FinishSoon(match);
  }

 private:
  Fighter& Hero() const { return *match.seats[0].fighter; }

  void BringFoes() {
    if (myFoesCame) return;
    myFoesCame = true;
    for (auto& npc : info.EnemyList) {
      auto& foe = AddNpc(npc);
      foe.SetRobotControl(true);
      myBrought.push_back(&foe);
    }
  }

  static void Face(Fighter& fighter, Vector3 dir) {
    constexpr float kTurnTime = 0.5f;  // A player's turn goes on until he lets the stick go. This ends it here.
    if (fighter.Turn(dir) == 0) fighter.match.After(kTurnTime, [&fighter] { fighter.EndAction(MyActionType::Turn); });
  }

  static void Follow(Fighter& fighter, const Body& leader, Vector3 offset, float pace, bool looksAtHim) {
    constexpr float kNear = 1;  // metres
    fighter.SetRobotControl(true);
    // Called a few times a second, in place of the robot's own mind.
    fighter.robot->script = [=, &fighter, &leader] {
      if (Distance(fighter.Pos(), leader.Pos() + offset) > kNear)
        fighter.GoTo(leader.Pos() + offset, pace);
      else if (looksAtHim && !fighter.Doing(MyActionType::NavMove))
        Face(fighter, leader.Pos() - fighter.Pos());
    };
  }

  // Returns a place that is so many metres from the player: on the side of him where `place` is, or else where there is
  // room and he sees it.
  Vector3 PlaceBesideHero(Vector3 place, float distance) const {
    Vector3 hero = Hero().Pos();
    for (float turn : {0.f, 45.f, -45.f, 90.f, -90.f, 135.f, -135.f, 180.f}) {
      Quaternion side = Quaternion::Euler(0, turn, 0) * RotationTo(hero, place);
      Vector3 beside = hero + Ahead(side) * distance;
      if (match.ground.IsClear(hero, beside) && !IsHiddenByHero(beside)) return beside;
    }
    return place;
  }

  // Whether the player wouldn't see somebody there, as the hero covers him, or the hero's name and bars. The camera
  // looks along +z, down by 50 degrees.
  bool IsHiddenByHero(Vector3 place) const {
    constexpr float kHalfWidth = 0.9f;  // metres, as the rest
    constexpr float kBefore = 0.8f;
    constexpr float kBehind = 3;
    Vector3 apart = place - Hero().Pos();
    return std::abs(apart.x) < kHalfWidth && apart.z > -kBefore && apart.z < kBehind;
  }

  // Ends the match as soon as the hero has been there for a second.
  static void FinishSoon(Match& match) {
    match.After(kStepTime, [&match] {
      bool heroCame = match.game->Started && match.SecondsSince(match.game->RelativeStartTime) > 1;
      if (heroCame)
        match.Finish(/*winFaction=*/0);
      else
        FinishSoon(match);
    });
  }

  // Makes the yard ready for a script that begins.
  void ClearYard() {
    // A client that comes back begins its script anew, and asks for all things again.
    for (auto* thing : std::exchange(myBrought, {})) match.Remove(*thing);
    // The script needs the coach to its end, so nobody can hurt him.
    for (auto* coach : myCoaches) {
      std::erase(match.fighters, coach);
      std::erase(match.targets, coach);
    }
    myFoesCame = false;
  }

  template <class T>
  T& RequireThing(int32_t entityId) {
    myScriptLeads = true;  // Only a script asks for things by their ids.
    auto* body = dynamic_cast<T*>(match.Find(entityId));
    // What isn't kept in memory may be deleted while the lesson still points to it.
    Require(body && body->IsKept(), ErrCode::GAME_ENTITY_NOT_EXIST);
    return *body;
  }

  Fighter& AddNpc(const GuideNpcInfo& npc) {
    auto& fighter = match.Add<Fighter>(npc.CharacterClassId, StartAt(npc.Faction, npc.PosIndex), npc.Faction);
    myNpcs[fighter.Id()] = &npc;
    if (npc.DefaultWeaponClassId > 0) fighter.ReceiveGear(npc.DefaultWeaponClassId);
    for (int32_t actionId : npc.ActionList) fighter.ApplyAction(actionId, fighter, fighter.Pos());
    return fighter;
  }

  bool myScriptLeads = false;  // The client's script has asked for something, and so leads the lesson.
  bool myFoesCame = false;
  GuideGameProgressType myProgress{};        // how far the script has come
  Map<int32_t, const GuideNpcInfo*> myNpcs;  // by entity id
  std::vector<Fighter*> myCoaches;
  std::vector<Body*> myBrought;  // foes and things that the script has asked for
};
MODE(Guide)
// The requests of clients that these methods answer, see command.h.
COMMAND(GAME_GUIDE_DRIVE_AI, &Guide::Drive)
COMMAND(GAME_GUIDE_SPAWN_ENTITY, &Guide::SpawnEntity)
COMMAND(GAME_GUIDE_ENEMY_APPEAR, &Guide::CallFoes)
COMMAND(GAME_GUIDE_DESTROY_ENTITY, &Guide::Destroy)
COMMAND(GAME_GUIDE_END_GAME, &Guide::End)
COMMAND(GAME_GUIDE_RECORD_PROGRESS, &Guide::NoteProgress)
COMMAND(GAME_FORCE_SPAWN_WEAPON, &Guide::SpawnWeapon)

}  // namespace
}  // namespace sim

#include "server/game/match.h"

#include "battle/terrain/game_grid_terrain.h"
#include "core/random_utils.h"
#include "model/game_manager.h"
#include "model/status_actions.h"
#include "protocol/const.h"
#include "protocol/msg_type.h"
#include "server/game/fighter.h"
#include "server/game/mode.h"
#include "server/game/replay.h"
#include "server/game/scenery.h"
#include "server/game/terrain.h"
#include "spectating/records.h"

namespace sim {

// Clients show a count-down of 10 seconds, but ours is shorter. We therefore tell them that it began some seconds ago.
// The clock of a match starts at 10 seconds, so that this moment is never before 0.
constexpr float kClientCountDown = Const::WAIT_COUNT_DOWN_TIME;
// Clients count 3, 2, 1 and show the line-up of both sides meanwhile. The match starts when they come to 0. The moment
// over 3 seconds is for the way of the message: clients leave out a second that has begun.
constexpr float kCountDown = 3.2f;

Match::Match(GameService& service, const MatchOrder& order, int32_t id)
    : service(service),
      order(order),
      createTime(LocalServer::Now()),
      game(GameManager::CreateGame(order.gameClassId)),
      heldInfo(game->Info().get()),
      ground(info),
      mySteps(static_cast<int64_t>(kClientCountDown) * kStepsASecond),
      myChance(order.seed.value_or(static_cast<uint32_t>(RandomUtils::Range(0, INT32_MAX)))) {
  game->Id = id;
  game->InitTime = LocalServer::Now() - Now();
  game->GameListType = order.listType;
  game->CostId = order.costId;
  game->Fingerprint = fmt::format("{}-{}", id, game->InitTime);
  game->WeaponLimitList = info.DependWeaponList;
  if (info.EnableGridTerrain) game->GridTerrain = New<GameGridTerrain>();
  game->OnAfterDeserialize();  // sets up what the record doesn't hold, as on the clients
  if (game->GridTerrain) terrain = std::make_unique<Terrain>(*this);
  for (int32_t faction = 0; faction < info.FactionPlayerCount.Count(); ++faction) SetScore(faction, 0);

  mode = Mode::All().at(info.GameType)(*this);  // makes the object that has the rules of this kind of match
  for (auto& placed : info.EntityList) {
    if (!placed.Tag.empty()) continue;              // The mode places these itself.
    bool hasRotation = placed.Rot != Quaternion();  // The file gives none when all four numbers are 0.
    Guard([&] { Spawn(placed.ClassId, placed.Pos, hasRotation ? placed.Rot : Quaternion::Identity()); });
  }
  ground.LimitToCamp(info.HasWait);  // In games with HasWait the players run about in a camp until the start.
  FillSeats();
}

Match::~Match() = default;

// ---- time

void Match::CatchUp(int64_t clock) {
  // When the clock leaps ahead, we skip all but the last ten seconds.
  constexpr int64_t kMostStepsBehind = 10 * kStepsASecond;
  int64_t dueSteps = (clock - game->InitTime) * kStepsASecond / 1000;
  mySteps = std::max(mySteps, dueSteps - kMostStepsBehind);
  while (mySteps < dueSteps) Step();
}

void Match::Step() {
  ++mySteps;
  if (phase == Phase::Over) return;

  // During play a step that fails is logged and the match goes on. Before the start it ends the match.
  auto run = [this](const std::function<void()>& step) {
    if (phase == Phase::Playing)
      Guard(step);
    else
      step();
  };
  while (phase != Phase::Over && !myTimers.empty() && myTimers.begin()->first <= Now()) {
    auto timer = myTimers.extract(myTimers.begin());
    run(timer.mapped());
  }
  // Any of the following may end the match, so each asks for the phase anew.
  if (phase == Phase::Choosing) TryStartCountDown();
  StepBodies();
  if (phase == Phase::Playing && terrain) run([this] { terrain->Step(); });
  if (phase == Phase::Playing) run([this] { mode->Step(); });

  if (phase == Phase::Playing) {
    for (auto& seat : seats) {
      if (seat.isRealPlayer && !seat.link && !seat.hasFinished) seat.totalTimeWithoutLink += kStepTime;
      if (seat.link && seat.fighter) seat.longestIdleTime = std::max(seat.longestIdleTime, seat.fighter->IdleTime());
    }
  }
  if (phase == Phase::Playing && Now() >= myEndTime && !mode->IsBeingDecidedSince(myEndTime))
    Finish(mode->LeadingFaction());
  if (phase == Phase::Playing) EndIfDeserted();
  DropRemovedBodies();
}

void Match::StepBodies() {
  // A body that steps later has seen the others move. To be fair, every other step goes through the bodies backwards.
  bool backwards = mySteps % 2 == 1;
  size_t count = myBodies.size();  // Bodies that are added meanwhile come after these.
  for (size_t i = 0; i < myBodies.size() && phase != Phase::Over; ++i) {
    auto& body = *myBodies[backwards && i < count ? count - 1 - i : i];
    if (!body.gone) Guard([&] { body.Step(); });
  }
}

void Match::After(float seconds, std::function<void()> step) {
  myTimers.emplace(Now() + ToMilliseconds(seconds), std::move(step));
}

// ---- chance

float Match::Random(float from, float to) {
  constexpr int32_t kValues = 1 << 20;
  return from + (to - from) * static_cast<float>(RandomBelow(kValues)) / kValues;
}

int32_t Match::RandomId(const List<int32_t>& ids, const List<int32_t>& weights) {
  int32_t picked = 0;  // stays so when there is nothing to pick
  int32_t total = 0;   // the sum of the weights up to here
  for (size_t i = 0; i < ids.size(); ++i) {
    int32_t weight = i < weights.size() ? weights[i] : 1;
    if (weight <= 0) continue;
    // Each id takes the place of the one before with a chance of weight / total. In the end all have their share.
    total += weight;
    if (RandomBelow(total) < weight) picked = ids[i];
  }
  return picked;
}

Vector3 Match::RandomPositionNear(Vector3 center, float radius) {
  Vector3 direction = Ahead(Quaternion::Euler(0, Random(0, 360), 0));
  return ground.Nearest(center + direction * (radius * Random(0.5f, 1)));
}

// ---- the start

void Match::TryStartCountDown() {
  // A challenge without an opponent doesn't start. The client of the player who is left tells him so and leaves.
  bool allAreReady = !IsChallenge() || (HasMembers(0) && HasMembers(1));
  for (auto& seat : seats) {
    if (!seat.isRealPlayer) continue;
    if (Now() < seat.choiceDeadline)
      allAreReady = false;
    else if (!seat.player->SelectedCharacter)
      EndChoice(seat);  // His time is over, and the server chooses for him.
  }
  if (!allAreReady) return;

  phase = Phase::CountDown;
  int32_t shownStart = Now() - ToMilliseconds(kClientCountDown - kCountDown);
  game->RelativeWaitCountTime = shownStart;
  Announce(MsgType::GAME_WAIT_COUNT_DOWN, shownStart);
  mode->LineUp();
  After(kCountDown, [this, shownStart] {
    bool wasCancelled = game->RelativeWaitCountTime != shownStart;
    if (!wasCancelled) Start();
  });
}

void Match::Start() {
  // Some players may have begun to choose anew, or have emptied a slot. In a camp they keep the hero who runs about
  // there, else they get what they have picked last.
  for (auto& seat : seats) {
    if (seat.player->SelectingCharacter && info.HasWait) CancelNewChoice(seat);
    // His last pick may have come just after his time to choose had run out.
    bool hasOtherHero = seat.fighter && seat.fighter->ClassId() != seat.lineUp[0];
    if (seat.player->SelectingCharacter || seat.lineUp.contains(0) || hasOtherHero) EndChoice(seat);
  }
  ground.LimitToCamp(false);
  mode->SpawnFighters();

  game->RelativeStartTime = Now();
  // The replay begins with all that is there now. From now on Announce adds its messages.
  myReplay = std::make_unique<Replay>(*Filled<GameRecordHead>([&](auto& head) {
    head.Game = game;
    head.PlayerList = PlayerRecords();
    head.EntityList = EntityRecords();
  }));
  game->Started = true;
  phase = Phase::Playing;
  peace = false;
  if (myEndTime == 0) EndIn(info.GameOvertime);  // The mode may have called EndIn before.
  Announce(MsgType::GAME_WAIT_END, Now());

  for (auto& seat : seats)
    if (seat.fighter) ShowTitle(seat);
  // The head of a replay has no member for the cells of the terrain, so they are its first message.
  if (terrain) myReplay->Note(MsgType::GAME_GRID_TERRAIN_ENTITY_ADD, /*time=*/0, *terrain->Cells());

  StartSpawning(*this);
  mode->MatchStarted();
  Guard([&] { service.OnMatchStarted(*this); });
}

// Clients show the player's title over his hero when they hear of this action.
void Match::ShowTitle(Seat& seat) {
  if (seat.player->Title > 0) seat.fighter->AddStatus(New<AppearActionEntity>(), kStepTime);
}

// ---- bodies

Body& Match::AddBody(std::unique_ptr<Body> body) {
  body->Refresh();  // sets what changes with time, such as energy
  if (myEntitiesToAnnounce)
    myEntitiesToAnnounce->EntityList.push_back(body->entity);
  else
    Announce<EntityAppearMsg>(MsgType::GAME_ENTITY_APPEAR, [&](auto& msg) { msg.Entity = body->entity; });
  return *myBodies.emplace_back(std::move(body));
}

void Match::AnnounceTogether(const std::function<void()>& act) {
  myEntitiesToAnnounce = New<EntityListAppearMsg>();
  myActionsToAnnounce = New<ActionListMsg>();
  Guard(act);  // If it fails, what it has added so far must be told all the same.
  auto entities = std::exchange(myEntitiesToAnnounce, nullptr);
  auto actions = std::exchange(myActionsToAnnounce, nullptr);
  if (!entities->EntityList.empty()) Announce(MsgType::GAME_ENTITY_LIST_APPEAR, entities);
  if (!actions->ActionList.empty()) Announce(MsgType::GAME_ACTION_LIST, actions);
}

void Match::AnnounceAction(int32_t entityId, const Ref<ActionEntity>& action) {
  // Only AnnounceTogether gathers the actions, to send them in one message.
  if (!myActionsToAnnounce) {
    Announce<ActionMsg>(MsgType::GAME_ACTION, [&](auto& msg) {
      msg.EntityId = entityId;
      msg.Action = action;
    });
    return;
  }
  // The record of a new entity holds its actions already.
  if (std::ranges::any_of(myEntitiesToAnnounce->EntityList, [&](auto& entity) { return entity->Id == entityId; }))
    return;
  myActionsToAnnounce->EntityIdList.push_back(entityId);
  myActionsToAnnounce->ActionList.push_back(action);
}

Body& Match::Spawn(int32_t classId, Vector3 pos, Quaternion rot) { return SpawnBody(*this, classId, pos, rot); }

Fighter& Match::SpawnHero(Seat& seat) { return SpawnHero(seat, FirstHeroOf(seat), mode->StartOf(seat)); }

Fighter& Match::SpawnHero(Seat& seat, int32_t classId, const Pose& start) {
  auto* previous = seat.fighter;
  auto& fighter = Add<Fighter>(classId, start, seat.Faction(), &seat);
  seat.fighter = &fighter;
  seat.player->CharacterClassId = classId;
  seat.player->CharacterId = fighter.Id();
  seat.experienceCardId = seat.player->ExperienceCardId;
  SendTo(&seat, MsgType::GAME_ME_CHARACTER_CREATE, WithValue<GameIntMsg>(fighter.Id()));

  // The heroes stand still until the count-down is over. Only in a camp do they run about up to the start.
  float timeToStart = kClientCountDown - SecondsSince(game->RelativeWaitCountTime);
  if (phase == Phase::CountDown && !info.HasWait && timeToStart > 0) fighter.AddStatus(MyActionType::Halt, timeToStart);

  // A test may let a robot play for a player who is there. It goes on with his next hero.
  bool wasRobot = previous && previous->robot;
  fighter.SetRobotControl(!seat.link || wasRobot);
  if (previous && previous->Alive()) Remove(*previous);  // Clients still count the dead, so these stay.
  return fighter;
}

bool Match::TakeOffMap(Body& body) {
  if (body.gone) return false;  // The body was removed before.
  body.gone = true;
  body.Removing();
  std::erase(targets, &body);
  game->RemoveEntity(body.Id());
  return true;
}

void Match::Remove(const std::vector<Body*>& bodies) {
  auto removed = New<EntityListDisappearMsg>();
  for (auto* body : bodies)
    if (TakeOffMap(*body)) removed->IdList.push_back(body->Id());
  if (!removed->IdList.empty()) Announce(MsgType::GAME_ENTITY_LIST_DISAPPEAR, removed);
}

void Match::Remove(Body& body, bool immediately) {
  if (!TakeOffMap(body)) return;
  // Clients let things go slowly. A fighter would stand around meanwhile, even if he has fallen before.
  bool isFighter = dynamic_cast<Fighter*>(&body) != nullptr;
  Announce<EntityDisappearMsg>(MsgType::GAME_ENTITY_DISAPPEAR, [&](auto& msg) {
    msg.EntityId = body.Id();
    msg.Immediate = immediately || isFighter;
  });
}

// Others may still point to a removed body, so most are kept until the match is deleted.
void Match::DropRemovedBodies() {
  for (auto& body : myBodies)
    if (body->gone && body->IsKept()) myRemovedBodies.push_back(std::move(body));
  std::erase_if(myBodies, [](auto& body) { return !body || body->gone; });
}

Body* Match::Find(int32_t entityId) const {
  for (auto& body : myBodies)
    if (body->Id() == entityId && !body->gone) return body.get();
  return nullptr;
}

// ---- messages to the clients

void Match::Announce(int32_t type, const Ref<GSerializable>& msg) {
  if (phase == Phase::Over) return;  // Clients show the result by now, and the replay is complete.
  if (myReplay) myReplay->Note(type, Now() - game->RelativeStartTime, *msg);
  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) SendTo(&seat, type, msg);
}

void Match::Announce(int32_t type, const List<int32_t>& values) {
  Announce<GameIntListMsg>(type, [&](auto& msg) { msg.ValList = values; });
}

void Match::SendTo(const Seat* seat, int32_t type, const Ref<GSerializable>& msg) {
  if (!seat || !seat->link) return;
  auto start = seat->typesInReply.empty() ? nullptr : msg.As<ActionMsg>();
  if (start && seat->typesInReply.contains(start->Action->ActionType)) return;  // The reply to his request brings it.
  service.server->PushOverLink(seat->link, type, msg);
}

void Match::EndMarks(Seat& seat) {
  if (seat.aimingCharacterId == 0) return;
  Announce(MsgType::GAME_SKILL_INDICATE_END, seat.aimingCharacterId);
  seat.aimingCharacterId = 0;
}

}  // namespace sim

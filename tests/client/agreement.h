#pragma once
// Compares what the client holds and shows with what the server holds. Both sides keep the same records, so these are
// compared member by member, whatever their class. In a match, what the scene shows of each entity is compared, too.
//
//   Agreement agreement(/*patience=*/2);
//   agreement.Look(match, seconds);  // some times a second, while the client hears of all that happens in the match
//   for (auto& fault : agreement.Faults()) ADD_FAILURE() << fault;
//
// News take a moment to arrive, and some things the client works out by itself. So a difference in a match is a fault
// only once the very same has lasted for the whole patience.

#include <map>
#include <regex>
#include <set>
#include <unordered_map>

#include "battle/actions/action_agent.h"
#include "battle/actions/action_kit.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/triggers/base_trigger.h"
#include "core/codec.h"
#include "engine/animator.h"
#include "engine/renderer.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"
#include "support/client_match.h"

class Agreement {
 public:
  explicit Agreement(double patience) : myPatience(patience) {}  // in seconds

  // `now` comes from any clock that counts seconds.
  void Look(sim::Match& match, double now) {
    BeginLook(now);
    auto& game = *MeManager::MainGame();
    mySubject = "the match";
    mySituation.clear();
    CompareRecords(game, *match.game);
    for (auto* body : match.All<sim::Body>()) {
      body->Refresh();
      mySubject = NameOfEntity(*body->entity);
      mySituation = SituationOf(*body);
      auto entity = game.GetEntity(body->Id());
      if (!entity) {
        Note("is unknown to the client");
        continue;
      }
      CompareRecords(*entity, *body->entity);
      if (auto* object = FindObject<MyGameObject>(body->Id())) CompareObject(*object, *body);
    }
    for (auto& [id, entity] : game.EntityDict()) {
      mySubject = NameOfEntity(*entity);
      if (!match.Find(id)) Note("is on the client only");
    }
    EndLook();
  }

  // The same match on the screens of two clients, as each tells it by TellScene.
  void LookAtScenes(const Json& first, const Json& second, double now) {
    BeginLook(now);
    for (auto& [entity, shown] : first.AsObject()) {
      mySubject = entity;
      if (auto* other = second.Find(entity))
        CompareValues(entity.substr(0, entity.find(' ')), shown, *other);
      else
        Note("is on the first client only");
    }
    for (auto& [entity, shown] : second.AsObject()) {
      mySubject = entity;
      if (!first.Find(entity)) Note("is on the second client only");
    }
    EndLook();
  }

  // All that this client holds and shows of the match, by entity.
  static Json TellScene() {
    EffectsBySource effects;
    for (auto* effect : World::FindComponents<TriggerInfo>()) effects[effect->mySource.get()].push_back(effect);
    Json::Object entities;
    for (auto& [id, entity] : MeManager::MainGame()->EntityDict()) {
      Json::Object told{{"Record", RecordToJson(entity.get())}};
      if (auto* object = FindObject<MyGameObject>(id)) told.emplace_back("Scene", TellObject(*object, effects));
      entities.emplace_back(NameOfEntity(*entity), std::move(told));
    }
    return entities;
  }
  const std::vector<std::string>& Faults() const { return myFaults; }

  // What differs right now, for moments in which no request is under way.
  static std::vector<std::string> Differences(const Player& client, const Player& server) {
    Agreement agreement(0);
    agreement.mySubject = "the player";
    agreement.CompareRecords(client, server);
    return agreement.myFaults;
  }

 private:
  // In metres: how far apart one and the same thing may be seen. When the player gets off a scooter at full speed, it
  // rolls on for a moment on his client alone.
  static constexpr float kFarthest = 1.5f;

  struct Difference {
    double since;
    bool isStillThere;
    bool isTold;
  };
  struct Rest {
    Vector3 place;
    double since;
  };

  void BeginLook(double now) {
    // While the link is lost nobody looks. What differed before has nothing to do with what differs afterwards.
    constexpr double kLongestPause = 1;  // seconds between two looks
    if (now - myNow > kLongestPause) myDifferences.clear();
    myNow = now;
    mySituation.clear();
    for (auto& [what, difference] : myDifferences) difference.isStillThere = false;
  }
  void EndLook() {
    std::erase_if(myDifferences, [](auto& entry) { return !entry.second.isStillThere; });
  }

  // ---- what may differ: members, by the class of their record, and why

  static bool MayDiffer(const std::string& member) {
    static constexpr std::pair<const char*, const char*> kAllowed[] = {
        {R"(\._(Pos|Rot)$)", "CompareObject looks where the entity is seen"},
        {R"(\.(PreEnegy|RelativePreEnergyTime)$)", "CompareObject looks at the energy of this moment"},
        {R"(^Weapon.*\.(RelativeLastSkillTime|Cd)$)", "CompareObject looks at what is left of the cool-down"},
        {R"(\.Path\[)", "the client goes on from where it shows the hero"},
        {R"(^Weapon.*\.Scale$)", "a dropped weapon keeps its owner's size of that moment, and he may be growing"},
        {R"(^Bubble.*\.Scale$)", "the server's is that of the moment when the bubble is blown"},
        {R"(^Weapon.*\.WeaponSkinId$)", "0 stands for the weapon's own look on the server"},
        {R"(^Accessory.*\.OwnerId$)", "the client follows the action by which it is worn"},
        {R"(^WeaponShield.*\.RelativeLastDamageTime$)", "WeaponShield::LastDamageTime takes its place"},
        {R"(^WeaponSpawn.*\.RelativeSpawnTime$)", "only who connects needs it; others hear when the weapon comes"},
        {R"(^BallEntity\.(Moving|RelativeStartTime)$)", "likewise; others hear when the boulder rolls"},
        {R"(^AutoStoreInType.*\.GoodsIndex$)", "such a store goes by GoodsClassId"},
        {R"(^AutoStoreEntity\.GoodsIndex$)",
         "the client takes away what is sold, and keeps its index until more comes"},
        {R"(^PatrolSkill.*\.(Hp|RelativeDieTime)$)", "only the server looks at it"},
        {R"(\.(WeaponData|GameScore|MonsterKillRecorder|BatchIndex)\b)", "the client is told at the end, or by a push"},
        {R"(Scene\.Part (Own|Mate)$)", "each player has a ring of another colour than his mates"},
        {R"(Scene\.(Part|Effect).* Step$)", "only the player's own steps are seen and heard"},
        {R"(Scene\.Effect.* ShowUITrigger)", "likewise: a mark beside his buttons"},
        {R"(Scene\.Effect.* TimeToLiveTrigger)", "a blow has its effect only where the player sees it"},
        {R"(Scene\.Effect.* SoundTrigger)", "a sound plays only near the player's hero"},
        {R"(Scene\.Effect.* SequenceTrigger)", "what a blow shows is there until its sound has ended"},
        {R"(Scene\.Pose0$)", "each client draws one of several ways to fall"},
        {R"(Scene\.Pose[25]$)", "a blow is seen for a moment, and under fire that may never be the same one on both"},
        {R"(^Player\.(CollectionIndex|DailyDataRecordTime)$)", "only the server looks at it"},
        {R"(^Player\.NewTmpInfo\b)", "the client notes there what the player has seen"},
    };
    static const auto all = [] {
      std::vector<std::regex> patterns;
      for (auto& [pattern, reason] : kAllowed) patterns.emplace_back(pattern);
      return patterns;
    }();
    static std::unordered_map<std::string, bool> known;  // The same members are compared at each look.
    auto [found, isNew] = known.try_emplace(member);
    if (isNew)
      found->second = std::ranges::any_of(all, [&](auto& pattern) { return std::regex_search(member, pattern); });
    return found->second;
  }

  // How far two numbers may be apart. Both sides see an event at slightly different times. What is counted must be
  // equal.
  static double Tolerance(const std::string& member, const Json& value) {
    constexpr double kMilliseconds = 500;
    // The anger for a blow goes by the striker's strength. The client may hear of the blow just after a status has run
    // out that made him stronger, or after a skill during which he gains none. For a strong blow that makes up to 280.
    constexpr double kAnger = 300;
    // All health shrinks with the most that one can have. So a blow that arrives just after a status has run out which
    // gave more of it takes a little too much: up to a tenth of the blow.
    constexpr double kHealth = 100;
    constexpr double kShield = 10;  // what that of roller skates charges in half a second
    constexpr double kTurn = 0.5;   // of a direction's length
    if (member.find("Time") != member.npos) return kMilliseconds;
    if (member.find(".Scene.Place") != member.npos) return kFarthest;
    if (member.find(".Scene.Ahead") != member.npos) return kTurn;
    if (member.ends_with(".Anger")) return kAnger;
    if (member.ends_with("._Hp")) return kHealth;
    bool isShield = member.ends_with(".CurValue") || member.find("Shield") != member.npos;
    if (isShield && value.IsInteger()) return kShield;
    return value.IsInteger() ? 0 : 0.02 * std::max(1.0, std::abs(value.AsNumber()));
  }

  // ---- records

  void CompareRecords(const GSerializable& client, const GSerializable& server) {
    CompareValues(std::string(server.GetClass().name), RecordToJson(&client), RecordToJson(&server));
  }

  void CompareValues(const std::string& member, const Json& client, const Json& server) {
    if (client == server || (IsNothing(client) && IsNothing(server)) || MayDiffer(member)) return;
    if (client.IsObject() && server.IsObject()) {
      for (auto& [name, value] : client.AsObject()) CompareValues(member + '.' + name, value, MemberOf(server, name));
      for (auto& [name, value] : server.AsObject())
        if (!client.Find(name)) CompareValues(member + '.' + name, Json(), value);
      return;
    }
    if (client.IsArray() && server.IsArray()) {
      std::map<std::string, std::pair<Json, Json>> items;
      for (size_t i = 0; i < client.AsArray().size(); ++i) items[KeyOf(client, i)].first = client.AsArray()[i];
      for (size_t i = 0; i < server.AsArray().size(); ++i) items[KeyOf(server, i)].second = server.AsArray()[i];
      for (auto& [key, both] : items) CompareValues(fmt::format("{}[{}]", member, key), both.first, both.second);
      return;
    }
    if (client.IsNumber() && server.IsNumber()) {
      double difference = std::abs(client.AsNumber() - server.AsNumber());
      if (difference <= Tolerance(member, client.IsInteger() ? server : client)) return;
    }
    // News of what changes again and again, such as the health of somebody under fire, may be under way at each look.
    // So each number that the client holds is a difference of its own. What it shows moves on by itself.
    bool isHeldNumber = client.IsNumber() && member.find(".Scene.") == member.npos;
    Note(isHeldNumber ? member + ' ' + client.ToString() : member, client.ToString(), server.ToString());
  }

  static bool IsNothing(const Json& value) {
    static const std::set<std::string> kNothing{"null", "\"\"", "[]", "{}"};
    return kNothing.contains(value.ToString());
  }
  static Json MemberOf(const Json& record, const std::string& name) {
    auto* member = record.Find(name);
    return member ? *member : Json();
  }
  // Records in a list are told apart by what names them, other items by their place.
  static std::string KeyOf(const Json& list, size_t index) {
    for (auto* name : {"Cookie", "PlayerId", "Id", "Index"})
      if (auto* key = list.AsArray()[index].Find(name)) return name + (' ' + key->ToString());
    return std::to_string(index);
  }

  // ---- what the scene shows

  void CompareObject(MyGameObject& object, sim::Body& body) {
    auto* fighter = dynamic_cast<sim::Fighter*>(&body);
    auto* arm = dynamic_cast<sim::WeaponBody*>(&body);
    bool isDead = fighter && !fighter->Alive();
    if (!isDead && !(arm && (arm->owner || arm->IsBall()))) ComparePlace(object, body);

    if (auto* actor = dynamic_cast<ActionObject*>(&object)) CompareActions(*actor->myActionAgent, body);
    auto* character = dynamic_cast<MyCharacter*>(&object);
    if (character && fighter && !isDead) CompareCharacter(*character, *fighter);
  }

  // Only of what has stood still for a second.
  void ComparePlace(const MyGameObject& object, const sim::Body& body) {
    auto& rest = myRests[body.Id()];
    if (Vector3::Distance(rest.place, body.Pos()) > 0.05f) rest = {body.Pos(), myNow};
    Vector3 seen = object.node->Position();
    if (myNow - rest.since < 1 || !object.Visible() || sim::Distance(seen, body.Pos()) < kFarthest) return;
    Note("place", fmt::format("{:.1f} {:.1f}", seen.x, seen.z),
         fmt::format("{:.1f} {:.1f}", body.Pos().x, body.Pos().z));
  }

  // While the player's speed changes, his client begins a new walk ten times a second, and the server follows. So walks
  // are compared by their type, and all else by the cookie.
  void CompareActions(const ActionAgent& agent, const sim::Body& body) {
    constexpr auto kWalk = MyActionType::Move;
    auto nameOf = [](const ActionEntity& record) {
      auto name = std::string(NameOf(record.ActionType));
      return record.ActionType == kWalk ? name : fmt::format("{} {}", name, record.Cookie);
    };
    for (auto& action : agent.Actions()) {
      auto type = action->myType();
      bool runsOnServer = body.FindAction(action->myCookie()) || (type == kWalk && body.Doing(type));
      if (!runsOnServer && type != MyActionType::GameEnd) Note(nameOf(*action->myEntity) + " runs on the client only");
    }
    for (auto& record : dynamic_cast<IActionHandleEntity&>(*body.entity).ActionHandler->Actions) {
      auto type = record->ActionType;
      bool isSeen = agent.HasCookiePlaying(record->Cookie) || (type == kWalk && agent.IsCurrentActionType(type));
      if (!isSeen) Note(nameOf(*record) + " isn't seen");
    }
  }

  void CompareCharacter(const MyCharacter& character, sim::Fighter& fighter) {
    using enum MyActionType;
    constexpr int32_t kEnergy = 500;
    constexpr int32_t kProperty = 500;  // for those that change gradually; in fixed point
    auto& entity = *character.myCharacterEntity();
    auto compare = [this](const std::string& what, auto client, auto server, auto tolerance) {
      if (std::abs(client - server) > tolerance) Note(what, fmt::to_string(client), fmt::to_string(server));
    };
    compare("energy", entity.GetEnegy(), fighter.self.PreEnegy, kEnergy);
    for (auto& [prop, value] : fighter.self.PropDict) {
      bool growsWithItsRider = prop == PropType::Scale && fighter.Doing(BeenRide);  // on the clients alone
      if (!growsWithItsRider) compare(std::string(NameOf(prop)), entity.GetProp(prop), value, kProperty);
    }
    for (auto type : {Move, Turn, Skill, CatchWeapon})
      compare(fmt::format("whether he can {}", NameOf(type)), int{character.myActionAgent->CanDoAction(type)},
              int{fighter.Can(type)}, 0);

    // Whoever is held hangs on the other's node. A bubble carries him without that.
    bool isHeld = character.node->Parent() != nullptr;
    bool isHeldOnServer = std::ranges::any_of(std::array{Ride, Catched, CatchedByWeapon, RidePlane},
                                              [&](auto type) { return fighter.Doing(type) != nullptr; });
    if (!fighter.Doing(CoveredByBubble)) compare("whether he is held", int{isHeld}, int{isHeldOnServer}, 0);
    if (!isHeld && fighter.Can(Move) && !character.myMoveAgent->GetMoveEnable())
      Note("can't move, though nothing runs");

    CompareWeapon("weapon in his hand", character.myEquipAgent->myWeapon, fighter.weapon);
    CompareWeapon("weapon on his back", character.myEquipAgent->mySpareWeapon, fighter.spareWeapon);
  }

  void CompareWeapon(const std::string& what, const Weak<Weapon>& seen, const sim::WeaponBody* arm) {
    int32_t seenId = seen ? seen->myEntity->Id : 0;
    int32_t id = arm ? arm->Id() : 0;
    if (seenId != id) return Note(what, std::to_string(seenId), std::to_string(id));
    if (!arm) return;
    auto cooledAfter = [&](const WeaponEntity& weapon) {
      return std::max(0.f, weapon.Cd - arm->match.SecondsSince(weapon.RelativeLastSkillTime));
    };
    float left = cooledAfter(*seen->myWeaponEntity());
    if (std::abs(left - cooledAfter(arm->self)) > 0.5f)
      Note("cool-down of the " + what, std::to_string(left), std::to_string(cooledAfter(arm->self)));
  }

  // ---- what a client tells of its scene

  using EffectsBySource = std::map<const Node*, std::vector<TriggerInfo*>>;

  static Json TellObject(const MyGameObject& object, const EffectsBySource& effects) {
    Json::Object seen;
    auto& node = *object.node;
    seen.emplace_back("IsVisible", object.Visible());
    // What a hero has put away, as the pliers, isn't seen, and its node stays where he picked it up.
    if (object.Visible() || node.Parent()) {
      seen.emplace_back("PlaceX", double{node.Position().x});
      seen.emplace_back("PlaceZ", double{node.Position().z});
    }
    seen.emplace_back("Scale", double{node.LocalScale().x});
    seen.emplace_back("HangsOn", node.Parent() ? std::string(node.Parent()->name) : "");

    // Each by its name, with how many of them there are.
    std::map<std::string, int> parts;
    for (auto* renderer : node.GetAll<Renderer>()) ++parts["Part " + std::string(renderer->node->name)];
    if (auto own = effects.find(&node); own != effects.end())
      for (auto* effect : own->second) ++parts["Effect" + WhatItDoes(*effect)];
    if (auto* actor = dynamic_cast<const ActionObject*>(&object))
      for (auto& action : actor->myActionAgent->Actions()) ++parts[fmt::format("Action {}", NameOf(action->myType()))];
    for (auto& [name, count] : parts) seen.emplace_back(name, count);

    // A player who lets go of the stick in the midst of a turn stays so on his own screen, with all that he holds. The
    // others see the turn done.
    auto* character = dynamic_cast<const MyCharacter*>(&object);
    auto entity = character ? character->myCharacterEntity() : nullptr;
    bool isRealPlayer = entity && entity->IsPlayer && !entity->IsRobot;
    // Whoever dies in the midst of a turn, his own or his mount's, lies as each client has shown him by then. A client
    // that has just come into the match has shown less of the turn.
    bool isDead = character && character->myActionAgent->IsCurrentDie();
    if (!node.Parent() && !isRealPlayer && !isDead) {
      Vector3 ahead = node.Rotation() * Vector3{0, 0, 1};
      seen.emplace_back("AheadX", double{ahead.x});
      seen.emplace_back("AheadZ", double{ahead.z});
    }

    Weak<Animator> animator = character ? character->myAnimationController->myAnimator : nullptr;
    for (int layer = 0; animator && layer < animator->LayerCount(); ++layer)
      seen.emplace_back(fmt::format("Pose{}", layer), std::string(animator->CurrentState(layer).name));
    return seen;
  }

  // Effects have no names, but each is put together from kinds of triggers.
  static std::string WhatItDoes(const TriggerInfo& effect) {
    std::string kinds;
    for (auto& part : effect.node->Components())
      if (part.get() != &effect) kinds += ' ' + std::string(part->GetClass().name);
    for (auto* child : effect.node->Children()) kinds += ' ' + std::string(child->name);
    return kinds;
  }

  // ---- faults

  static std::string NameOfEntity(const GameEntity& entity) {
    return fmt::format("{} {} #{}", entity.GetClass().name, entity._ClassID, entity.Id);
  }
  // What goes on with it on both sides, for whoever looks for the cause.
  static std::string SituationOf(sim::Body& body) {
    std::string text = "; on the server:";
    if (auto* actor = dynamic_cast<IActionHandleEntity*>(body.entity.get()))
      for (auto& record : actor->ActionHandler->Actions) text += fmt::format(" {}", NameOf(record->ActionType));
    text += "; on the client:";
    if (auto* actor = FindObject<ActionObject>(body.Id()))
      for (auto& action : actor->myActionAgent->Actions()) text += fmt::format(" {}", NameOf(action->myType()));
    return text;
  }

  void Note(const std::string& what, const std::string& client = {}, const std::string& server = {}) {
    auto [entry, isNew] = myDifferences.try_emplace(mySubject + ", " + what, Difference{.since = myNow});
    auto& [since, isStillThere, isTold] = entry->second;
    isStillThere = true;
    if (isTold || myNow - since < myPatience) return;
    isTold = true;
    std::string values = client.empty() && server.empty() ? "" : fmt::format(": {} here, {} there", client, server);
    myFaults.push_back(fmt::format("{}{}, since {:.1f} s{}", entry->first, values, since, mySituation));
    LogUtils::Info("agreement: {}", myFaults.back());
  }

  const double myPatience;
  double myNow = 0;
  std::string mySubject, mySituation;               // of what is compared now
  std::map<std::string, Difference> myDifferences;  // by subject and member
  std::map<int32_t, Rest> myRests;                  // where each entity stands on the server, by its id
  std::vector<std::string> myFaults;
};

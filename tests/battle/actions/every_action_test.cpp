// Every kind of record that there is, filled by the names and types of its members.

#include <regex>

#include "battle/actions/action_test.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/nav_object.h"
#include "game_server/ids.h"
#include "model/formula.h"
#include "model/moving_entities.h"
#include "model/scene_entities.h"

namespace {

// Ids go on after the hero's 1 and the enemy's 2 without a gap, so loops from kHero up to kLast,
// which is one past the end, meet all objects.
enum Id { kWeapon = 3, kAimWeapon, kHook, kAccessory, kItem, kBubble, kFireball, kPlane, kSkill, kGrass, kRoof, kLast };
constexpr int32_t kOnce = 1001;  // an effect that ends by itself

template <class T>
struct Rule {
  std::regex name;
  T value;
  Rule(const char* pattern, T value) : name(pattern), value(value) {}
};
// The first rule that fits wins, so special patterns have to stand before general ones:
// "EndEffectId" must meet the rule for effects that end by themselves before the one for any
// effect. Empty if none fits.
template <class T>
std::optional<T> Match(const std::vector<Rule<T>>& rules, const std::string& name) {
  for (auto& rule : rules)
    if (std::regex_search(name, rule.name)) return rule.value;
  return {};
}

// One way to run all kinds. With a number of 0 no speed, length or time is left to divide by, and
// a careless division shows up as a position that isn't finite.
struct Variant {
  const char* name;
  float number = 0;  // every speed, length and time
  int32_t lateMs = 0;
  bool tracks = false;   // the action moves along recorded tracks
  bool removed = false;  // its object is removed while it runs
};

// AddOthers places the objects that the rules below name, Fill writes a record by those rules, and
// Run and ExpectNothingLeft judge the world during and after the action.
struct EveryAction : ActionTest, testing::WithParamInterface<Variant> {
  // On whom a kind runs, unless on the hero.
  const std::vector<Rule<int32_t>> hosts = {
      {"^WeaponCharge", kHero}, {"^WeaponAim", kAimWeapon}, {"^WeaponPart|^WeaponCatch", kHook},
      {"^Weapon", kWeapon},     {"^Accessory", kAccessory}, {"^Item|^InBag", kItem},
      {"^Bubble", kBubble},     {"^Fireball", kFireball}};
  // Whole numbers, by "Record.Member". Effects that an action doesn't keep have to end by themselves.
  const std::vector<Rule<int32_t>> numbers = {
      {"^AimActionEntity.WeaponId", kAimWeapon},
      {"\\.CatchWeaponId", kHook},
      {"\\.WeaponId", kWeapon},
      {"\\.AccessoryId", kAccessory},
      {"\\.BubbleId", kBubble},
      {"\\.PlaneId", kPlane},
      {"\\.SkillId", kSkill},
      {"\\.GrassId", kGrass},
      {"\\.RoofId", kRoof},
      {"(CharacterId|Target(Id|Obj)|Source(Entity)?Id|TraceId|ControllerId|HookObj|Owner|CatchedEntityId)$", kEnemy},
      {"EndEffect(Id)?$|EndTrigger|SourceTriggerId|\\.Sync.*EffectId|HitEffectId", kOnce},
      {"^(Relive|PassiveBuff|UseItem|ThrowWeapon|PutdownWeapon|OwnerMove).*(Effect|Trigger)I[dD]", kOnce},
      {"(Effect|Trigger)I[dD]$", kHeld},
      {"Cookie$", 50}};

  // These objects have to exist before a record is started, as Fill writes their ids into it.
  void AddOthers() {
    for (auto [id, classId] : {std::pair{kWeapon, kHammer},
                               {kAimWeapon, kLongGun},
                               {kHook, kPlungerGun},
                               {kAccessory, 9010},
                               {kItem, 562},
                               {kBubble, 700},
                               {kFireball, 745},
                               {kPlane, 710},
                               {kGrass, 1800},
                               {kRoof, 1044}})
      AddEntity(MakeEntity(id, classId, {float(id), 0, 3}));
    auto skill = MakeEntity<SkillEntity>(kSkill, 10010);
    skill->SourceInfo.Id = skill->SourceInfo.ExcutorId = kHero;
    skill->RelativeStartTime = BareMatch::MainGame().GetRelativeTime();
    AddEntity(skill);
    auto& hook = *FindObject<Weapon>(kHook);
    // The kinds that throw a part of the weapon need one to throw, even if the model brings none.
    if (!hook.myFlyPart) hook.myFlyPart = new Node("FlyPart", hook.node);
    hook.SetOwner(enemy);
  }

  // Values are first chosen by a member's type and then, further down, by its name, so the later
  // lines overwrite the earlier ones.
  void Fill(ActionEntity& record) {
    auto& variant = GetParam();
    float place = 0;
    for (auto& member : record.GetClass().WireMembers()) {
      auto name = fmt::format("{}.{}", record.GetClass().name, member.name);
      void* value = member.AddressIn(&record);
      auto kind = member.type->kind;
      if (kind == ValueKind::Float) *static_cast<float*>(value) = variant.number;
      // Each vector of a record gets another z, so that a start and an end don't coincide. With a
      // number of 0.5 the first is (0.5, 0, 0.5) and the second (0.5, 0, 1).
      if (kind == ValueKind::Vector3) *static_cast<Vector3*>(value) = Vector3{1, 0, ++place} * variant.number;
      if (kind == ValueKind::Quaternion && variant.number > 0)
        *static_cast<Quaternion*>(value) = Quaternion::Euler(0, 30, 0);
      // Flips the default, which reaches the branch that the other variants leave out.
      if (kind == ValueKind::Bool && variant.tracks) *static_cast<bool*>(value) ^= true;
      if (kind == ValueKind::Integer) {
        // Ids from the rules hold in all variants. Other whole numbers become 0 when the number is
        // 0, else 2, or 40000 for a speed, since whole-number speeds count in ten-thousandths.
        int32_t amount = member.name == "Speed" ? 40000 : 2;
        *static_cast<int32_t*>(value) = ::Match(numbers, name).value_or(variant.number > 0 ? amount : 0);
      }
      if (kind == ValueKind::Text && member.name.find("Track") != name.npos &&
          (variant.tracks || name.starts_with("Animation") || name.starts_with("TrackMove")))
        *static_cast<Text*>(value) = "leap";
      if (member.name == "LevelType") *static_cast<Text*>(value) = "rage";
      if (member.name == "SourceInfo") static_cast<SourceInfo*>(value)->Id = kEnemy;
      if (member.name == "PropKeys") *static_cast<List<PropType>*>(value) = {PropType::AttackScale};
      if (member.name == "PropValues" || member.name == "RiderIds" || member.name == "RideActionCookies")
        *static_cast<List<int32_t>*>(value) = {kEnemy};
      if (member.name == "HookBone") *static_cast<List<Text>*>(value) = {"Nowhere", "Weapon_R"};
      // The middle leg has no length, which a walk along the path must get over without dividing
      // by it.
      if (member.name == "Path" && variant.number > 0)
        *static_cast<List<Vector3>*>(value) = {{}, {1, 0, 0}, {1, 0, 0}, {1, 0, 2}};
    }
    if (auto* relive = dynamic_cast<ReliveActionEntity*>(&record)) relive->ExpPercent = 1;
    // The loop may have written 2 into both; this buff is to give neither a level nor experience.
    if (auto* buff = dynamic_cast<PassiveBuffActionEntity*>(&record)) buff->Level = buff->Exp = 0;
    // Set after the loop, which gave 50 to members whose names end in Cookie. No action here has
    // that cookie, so references to a partner lead nowhere, while the test ends this one by 1.
    record.Cookie = 1;
    // 700 ms exceed times of 0.5 s, so such an action arrives when it should be over. With a
    // number of 2 it is joined midway.
    record.RelativeStartTime = BareMatch::MainGame().GetRelativeTime() - variant.lateMs;
  }

  // Goes down through all children, as a broken value may sit in a bone while the root looks
  // right. A default-made quaternion is refused as well as one that isn't finite.
  static bool IsSound(const Node& node) {
    return node.Position().IsFinite() && node.Rotation().IsFinite() && node.LocalScale().IsFinite() &&
           node.Rotation() != Quaternion() && std::ranges::all_of(node.Children(), [](Node* n) { return IsSound(*n); });
  }
  void Run(int steps) {
    for (int i = 0; i < steps; ++i) Step();
    for (auto* root : World::Roots()) EXPECT_TRUE(IsSound(*root)) << root->name;
  }

  void ExpectNothingLeft(const PropMap& props) {
    auto& me = *MeManager::Instance();
    EXPECT_EQ(Runs(kHeld).size(), 0);
    EXPECT_FALSE(World::FindComponent<NavObject>());
    EXPECT_FALSE(FollowCameraController::Instance()->Pause);
    EXPECT_EQ(me.GetFollowEntity(kHero), 0);
    EXPECT_TRUE(me.MyMoveCharacter() == me.MyCharacter() && me.MyControlCharacter() == me.MyCharacter());
    // Ids without an object are skipped, since the host may have been removed. What remains must
    // be idle in its agent and in its handler, visible, and free of any parent such as a hand or a
    // mount.
    for (int32_t id = kHero; id < kLast; ++id) {
      auto* object = FindObject<ActionObject>(id);
      if (!object) continue;
      EXPECT_TRUE(object->node->IsActive() && object->Visible() && !object->node->Parent()) << id;
      EXPECT_TRUE(object->myActionAgent->IsCurrentIdle() && object->myActionAgent->myHandler->IsCurrentIdle()) << id;
      if (auto* character = dynamic_cast<MyCharacter*>(object)) {
        auto entity = character->myCharacterEntity();
        EXPECT_TRUE(character->myMoveAgent->GetMoveEnable() && !character->myMoveAgent->myMoving) << id;
        EXPECT_TRUE(character->SelfVisible() && character->CNVisible() && !character->myEquipAgent->myWeapon) << id;
        EXPECT_TRUE(entity->Shield() == 0 && entity->HideWeaponCount == 0 && entity->AccessoryList.empty()) << id;
        // Compared with the hero's values from before the first action, which serve for both
        // characters. A boost that wasn't taken back shows up here by its type.
        for (auto& [type, value] : entity->PropDict) EXPECT_EQ(value, Formula::GetProp(props, type)) << int(type);
      }
    }
  }
};

TEST_P(EveryAction, RunsCleanlyAndLeavesNothingBehind) {
  const PropMap props = hero->myCharacterEntity()->PropDict;
  int kinds = 0;
  for (auto* kind : ClassInfo::All()) {
    std::string name(kind->name);
    // Classes that aren't records of actions, or whose code lies outside this range, are passed
    // over.
    if (!kind->IsKindOf(ClassOf<ActionEntity>()) || kind->typeCode < 100 || kind->typeCode > 410) continue;
    SCOPED_TRACE(name);
    ++kinds;
    size_t errors = logged.Errors().size();
    AddOthers();
    Ref<ActionEntity> record(static_cast<ActionEntity*>(kind->create()));
    Fill(*record);
    int32_t host = ::Match(hosts, name).value_or(kHero);
    // Set by the listener below and read after the end: if something still holds the action then,
    // it hasn't been let go.
    Weak<BaseAction> action;  // whatever listens for it does so as long as this holds
    ActionAgentOf(FindObject(host))->OnActionStart.Add(this, [&](Node*, BaseAction& started) { action = &started; });
    StartAction(host, record);
    // Taken off at once, since it writes to a local variable and a later start on this host would
    // replace the action under test.
    ActionAgentOf(FindObject(host))->OnActionStart.RemoveAll(this);

    // Twelve frames are 600 ms, enough for an action of 0.5 s to run out. Three are 150 ms, so an
    // object is removed while an action of 2 s is still under way.
    Run(GetParam().removed ? 3 : 12);
    if (GetParam().removed)
      RemoveEntity(host);
    else
      EndAction(host, record->Cookie);
    // The host may have been the hero himself, and then there is nobody left to play.
    if (!FindObject(kHero)) PlayAs(nullptr);
    Run(1);
    EXPECT_FALSE(action);
    ExpectNothingLeft(props);

    PlayAs(nullptr);
    // From the last id down, so that the two characters go after the things that they may hold.
    // Fresh ones are added below, and no kind inherits changes from the one before.
    for (int32_t id = kLast - 1; id >= kHero; --id)
      if (FindObject(id)) RemoveEntity(id);
    Step();
    // The last error is read only if the counts differ.
    EXPECT_EQ(logged.Errors().size(), errors) << logged.Errors().back();
    AddHeroes();
  }
  // Guards the filter above: a kind that drops out of the loop would otherwise go untested without
  // notice. A new kind in the range raises this number.
  EXPECT_EQ(kinds, 125);
}

INSTANTIATE_TEST_SUITE_P(
    Actions, EveryAction,
    testing::Values(Variant{.name = "OnTime", .number = 0.5f},
                    Variant{.name = "LateOnTracks", .number = 0.5f, .lateMs = 700, .tracks = true},
                    Variant{.name = "Removed", .number = 2, .removed = true},
                    Variant{.name = "RemovedLateOnTracks", .number = 2, .lateMs = 700, .tracks = true, .removed = true},
                    Variant{.name = "Zero"}, Variant{.name = "ZeroOnTracks", .lateMs = 700, .tracks = true},
                    Variant{.name = "ZeroRemoved", .tracks = true, .removed = true}),
    [](auto& test) { return test.param.name; });

}  // namespace

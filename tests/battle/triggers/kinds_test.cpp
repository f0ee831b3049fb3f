// Every kind of trigger, and every sample effect, lives its whole life cleanly.

#include "battle/objects/move_agent.h"
#include "core/random_utils.h"
#include "effects.h"
#include "engine/register_component.h"
#include "game_server/ids.h"

// The templates name MarkTrigger as text. It is registered here and not in effects.h, which more
// than one source file includes.
REGISTER_COMPONENT(MarkTrigger)

void EffectTest::SetUp() {
  ArenaTest::SetUp();
  // The list is static and still holds the marks of the test before, while `myToldMarks` begins at
  // 0 with each new fixture. Both have to start together.
  marks.clear();
  // The former finder is kept for the paths that are not special here, and TearDown puts it back.
  // Without that the lambda would be called with a fixture that is gone.
  myFindTemplate = std::exchange(Assets::findPackageTemplate, [this](std::string_view path) {
    // The five characters of "Mark/" are cut off: "Mark/a" gives a node named "a", and this is the
    // letter that Marks() tells.
    if (path.starts_with("Mark/"))
      return Read(fmt::format(R"({{"name": "{}", "TriggerInfo": {{}}, "MarkTrigger": {{}}}})", path.substr(5)));
    if (path == "Thing")
      return Read(R"({"name": "Thing", "ParticleSystem": {}, "TextMesh": {}, "Text3DSetter": {"myTextMesh": "."}})");
    if (path == "Body")
      return Read(R"({"use": "Bundles/Models/Character/101", "MyBody": {}, "AnimationController": {}})");
    return myFindTemplate(path);
  });
  Camera::Main()->node->SetActive(false);
  Make(R"({"use": "Bundles/Prefabs/Battle/Stage"})");
  Cast();
  Step();
}

// Gives a test the starting scene again, with new objects and new ids. Pointers and ids taken
// before the call are out of date after it.
void EffectTest::Cast() {
  for (int32_t id : GameObjectManager::Instance()->IDList()) Remove(id, true);
  // The handle is empty in the first call, and when a test has destroyed the skill itself.
  if (skill) skill->node->Destroy();
  hero = AddOwnHero();
  enemy = AddHero({0, 0, 5}, 1);
  weapon = Add<Weapon>(kHammer);
  hero->myEquipAgent->SetWeapon(weapon);
  auto entity = GameEntityManager::CreateGameEntity(kPunch).As<SkillEntity>();
  // Ids are counted up and not used again, so nothing that still refers to the former skill can
  // meet the new one.
  entity->Id = ++lastId;
  entity->Scale = 1;
  // Tests rely on these places: the skill aims at (3, 0, 4), while the enemy stands at (0, 0, 5),
  // so it can be told which of the two an effect has used.
  entity->TargetPos = {3, 0, 4};
  entity->RelativeStartTime = 10'000;
  // Hero and weapon have to exist by now, since the skill refers to them by id.
  entity->SourceInfo.Id = hero->myEntity->Id;
  entity->AssistantId = weapon->myEntity->Id;
  game->AddEntity(entity);
  skill = Make(R"({"SPAssistant": {}, "SkillScenario": {"myAssistant": "."}})")->Get<SkillScenario>();
  // The entity is in the game before the scenario gets it, and the source follows last.
  skill->SetEntity(entity);
  skill->SetSource(hero.get());
}

// The text is the key, so equal text gives the same node for the whole test. Runs of equal
// triggers thus share one template, which the tests about reused instances need. The fixture owns
// the nodes.
Node* EffectTest::Read(const std::string& json) {
  if (!myPrefabs.contains(json)) myPrefabs[json] = ReadTemplate(Json::Parse(json), "test");
  return myPrefabs[json].get();
}

// Takes members without outer braces. Prefab(kMark, 0.5f), for example, gives {"TriggerInfo":
// {"myFadeoutTime": 0.5}, "MarkTrigger": {}}. Another fade-out makes another text and so another
// template.
Node* EffectTest::Prefab(std::string_view triggers, float fadeout) {
  return Read(fmt::format(R"({{"TriggerInfo": {{"myFadeoutTime": {}}}, {}}})", fadeout, triggers));
}

// Moves on behind what it has told: after "a" a second call gives "" until something else starts.
// A test must not clear `marks`, as the index would then point behind the end.
std::string EffectTest::Marks() {
  std::string names;
  for (; myToldMarks < marks.size(); ++myToldMarks) names += marks[myToldMarks].name;
  return names;
}

namespace {

// A kind that has no row is played with no members at all.
struct Row {
  std::string members;  // members that make the trigger do something
  bool leaves = false;  // a change that outlasts it, on purpose
};
// Pieces of JSON that several rows share; a row adds further members behind a comma.
const std::string kChild = R"("myTrigger": "@Mark/a")", kThing = R"("myPrefab": "@Thing")";
const std::string kMaterial = R"("myMatId": [0], "myMaterial": [{"shader": "Unlit"}])";
// Each key has to be the exact name of a registered trigger. The test counts the rows it has met,
// so a key with a slip in it fails there and does not go unnoticed.
const std::map<std::string, Row> kRows = {
    {"ActiveSourceTrigger", {R"("myDelay": 0.1)", true}},
    {"AnimationDurationTrigger",
     {R"("myStateName": "dance", "myParameterName": "swim", "mySpeed": 2, "myForcePlay": true)"}},
    {"AnimationParameterDurationTrigger",
     {R"("myParameterName": "swim", "UpdateWeaponPostfix": true, "myMutex": true)"}},
    {"AnimationTrigger", {R"("myStateName": "throw", "myUpdateWhenOffscreen": true, "myOverrideAnimLength": 5)"}},
    {"AnimationOnceTrigger", {R"("myAnimController": {"states": {"a": {"length": 1}}})"}},
    {"AnimatorStateTrigger", {R"("myStatePostfix": "gun", "myStateIndex": 3)"}},
    {"AttachObjectAroundTrigger", {kThing + R"(, "myBaseCount": 2, "myMaxCount": 4, "myCountScale": 9, "myScale": 1)"}},
    {"AttachObjectByFactionTrigger", {R"("mySelfObj": "@Thing", "myEnermyObj": "@Thing")"}},
    {"AttachObjectTrigger",
     {R"("myObjPrefeb": "@Thing", "myNotifyGlobalKey": "k", "myShowObjectDelay": 0.1, "myFadeoutTriggerPrefab": "@Mark/a")"}},
    {"AttachObjectWithTrigger", {R"("myObjPrefeb": "@Thing", "triggerPrefab": "@Mark/a")"}},
    {"AttachSourceTrigger", {"", true}},
    {"AttachToBoneTrigger",
     {R"("myBoneName": "top", "myAttachToSource": false, "myRandomRotation": [0, 360, 0], "myHideWhileSourceInvisible": true, "myHideWhileSourceFade": true)"}},
    {"BoneScalerTrigger", {R"("myBoneName": "Head", "myBoneScale": 2)"}},
    {"CameraDistTrigger", {R"("myDistScale": 2)"}},
    {"CameraFollowTrigger", {R"("mySetting": {"fov": 20})"}},
    {"ChangeMaterialTrigger", {kMaterial}},
    {"CharacterChangeBodyTrigger", {R"("myBodyPrefab": "@Body")"}},
    {"CharacterMoveAccTrigger", {R"("myTargetPos": [0, 0, 1], "myAcc": 80)", true}},
    {"CharacterMoveTrigger", {R"("myTargetPos": [0, 0, 1], "myTime": 0.1)", true}},
    {"CharacterSwitchBodyTrigger", {R"("myBodyName": "Body")"}},
    {"CharacterTurnTriggerTrigger", {R"("myStraightTrigger": "@Mark/a")"}},
    {"ConditionTrigger", {R"("myConditionKey": "duration", "myConditions": [1], "myTriggers": ["@Mark/a"])"}},
    {"CountdownTrigger", {kThing}},
    {"CrossMapTrigger", {R"("myObjPrefab": "@Thing", "CrossTrigger": "@Mark/a", "FlyTime": 0.1)"}},
    {"DelayBehaviourTrigger", {R"("myTriggerPrefab": "@Mark/a", "myDelayTime": 0.1)"}},
    {"DestroyParentTrigger", {"", true}},
    {"DestroySourceTrigger", {R"("myDelay": 100)"}},
    {"DirectLinkTrigger",
     {R"("myLinkPrefab": "@Thing", "myEndObjPrefab": "@Thing", "myObjStartTrigger": "@Mark/a", "myObjFadeoutTrigger": "@Mark/b")"}},
    {"EffectColorTrigger", {R"("myColor": "#FF0000", "myFadeOutTime": 0.03)"}},
    {"EndTrigger", {kChild}},
    {"FadeOutTrigger", {R"("myPrefab": "@Mark/a")"}},
    {"MultiOffsetTrigger", {R"("myOffsets": [[1, 0, 0], [2, 0, 0]], "myTriggers": ["@Mark/a"])"}},
    {"MultiTargetPosTrigger",
     {R"("TrackTrigger": ["@Mark/a", "@Mark/b"], "TrackName": ["leap"], "CountPerPeriod": 1, "MaxHitRound": 3)"}},
    {"NotifyGlobalTrigger", {R"("myKey": "k")"}},
    {"NumberTrigger", {kThing}},
    {"RandomRepeatTrigger", {R"("myWeights": [1, 1], "myTriggers": ["@Mark/a", "@Mark/b"], "myInterval": 0.05)"}},
    {"RandomSelectStringTrigger", {kChild + R"(, "myParamKey": "k", "myParamValueList": ["v"])"}},
    {"RandomTrigger", {R"("myWeights": [1, 1], "myTriggers": ["@Mark/a", "@Mark/b"])"}},
    {"RepeatTrigger", {kChild + R"(, "myMaxRepeatInterval": 0.05)"}},
    {"ReplaceMaterialTrigger", {kMaterial}},
    {"RotationTrigger", {R"("myRotationSpeed": [0, 90, 0])"}},
    {"ScaleAnimationTimeTrigger", {R"("myOriginTime": 1)"}},
    {"ScaleSourceTrigger", {R"("Scale": 2, "ResetScaleOnEnd": true, "myMutex": true)"}},
    {"SequenceTrigger", {R"("myTimeList": [0, 0.4], "myPrefabList": ["@Mark/a", "@Mark/b"])"}},
    {"SetStringTrigger", {kThing}},
    {"SpeekTrigger", {R"("myContent": "confirm")"}},
    {"TrackAnimationTrigger",
     {R"("myAnimationName": "leap", "myTargetOnTriggerTarget": true, "myFollowSource": true, "myHideWhileSourceInvisible": true, "myPreEndTime": 9, "myPreEndTrigger": "@Mark/a")"}},
    {"TrackAnimationUITrigger", {R"("myAnimationName": "leap", "myStandardLength": 10)"}},
    {"TrackTrigger", {R"("mySpeed": 4, "myStopIfFadeout": true, "myTrackEndTrigger": "@Mark/a")"}},
    {"WeaponScaleTrigger", {R"("myToScale": 2, "myDuration": 1)", true}},
    {"WrapActionTrigger", {kChild}},
    {"WrapMeTrigger", {kChild + R"(, "myEndSubTriggerWhileEnd": true)"}},
    {"WrapMultiTrackTrigger", {kChild + R"(, "myTracks": ["leap"])"}},
    {"WrapSkillSourceTrigger", {kChild}},
    {"WrapSourceTargetTrigger", {kChild}},
    {"WrapWeaponTrigger", {kChild}},
};

// Writes the world down as text, so that two moments can be compared with one EXPECT_EQ and a
// failure prints what differs.
struct Kinds : EffectTest {
  // A node that is switched off is left out together with all below it, so hidden instances do not
  // count as a change.
  static void Describe(const Node& node, std::string& text) {
    if (!node.IsActiveSelf()) return;
    text += "<" + node.name;
    for (auto& component : node.Components()) {
      // Materials are told by address: an effect has to give back the very material it found, and
      // an equal copy is reported as a difference.
      if (auto* renderer = dynamic_cast<Renderer*>(component.get())) {
        text += fmt::format(" shown {} {}", renderer->IsEnabled(), renderer->castShadows);
        for (auto& material : renderer->materials) text += fmt::format(" {}", fmt::ptr(material.get()));
      }
      // "swim" is the parameter that the animation rows set.
      if (auto* animator = dynamic_cast<Animator*>(component.get()))
        text += fmt::format(" plays {} {} {} {}", animator->IsEnabled(), animator->speed, int(animator->culling),
                            animator->Parameters().Get("swim"));
    }
    for (auto* child : node.Children()) Describe(*child, text);
    text += ">";
  }
  // The added 50 and 2 keep the numbers positive. Otherwise -0.001 would be written as "-0.00" and
  // 0.001 as "0.00", and two equal places would differ as text.
  static std::string Place(const Node& node) {
    Vector3 position = node.Position();
    Vector3 ahead = node.Forward() + Vector3{2, 2, 2};
    return fmt::format(" at {:.2f} {:.2f} {:.2f} to {:.2f} {:.2f} size {:.2f}", position.x + 50, position.y + 50,
                       position.z + 50, ahead.x, ahead.z, node.Scale().x);
  }
  // All that effects change.
  std::string State() {
    // Besides what can be seen it holds the numbers of listeners, so a trigger that forgets to
    // take its listener away is found even if nothing looks different.
    std::string text =
        fmt::format("{} roots, camera {} {} {} {} {}", World::Roots().size(), Eye()->myTempSetting.has_value(),
                    Eye()->myOffset.Length(), Eye()->Pause, Eye()->myAllowSmoothMove, bool(Eye()->myObserve));
    for (auto& character : {hero, enemy}) {
      text += fmt::format(" hero {} {} {} {}", character->IsHideAttachUI(), character->OnFadeUpdated.Count(),
                          character->myAttachAgent->getBone("Head")->LocalScale().x,
                          skill ? skill->OnActionEnd.Count() : 9);
    }
    // The list names the common base, as heroes and weapon are of different types.
    for (Weak<MyGameObject> object : std::initializer_list<Weak<MyGameObject>>{hero, enemy, weapon}) {
      text += fmt::format(" {} {} {} {}", object->Visible(), object->OnVisibleUpdated.Count(),
                          object->OnDestroyEvent.Count(), Place(*object->node));
      Describe(*object->node, text);
    }
    Describe(*TriggerManager::Instance()->node, text);
    return text;
  }
  // A mark runs until it is ended and would be found among the running effects, so this comes
  // before the last State().
  void EndMarks() {
    for (auto& mark : marks) mark.run.End(true);
  }

  // Late, and with a fade-out; gives what was seen on the way.
  std::string Live(Node* prefab, bool leaves, bool losesTarget = false) {
    // Both lives of a kind have to start from the same scene, or their texts could not be equal.
    Cast();
    Wait(0.1);
    // What the new scene has started by itself is ended at once, so that it does not run out
    // between the two states and pass for a change.
    for (auto* running : TriggerManager::Instance()->node->GetAll<TriggerInfo>()) running->EndAndDestroy(true);
    Step();
    std::string before = State();
    std::string seen;
    // The same seed makes the kinds that choose by chance choose alike in both lives.
    RandomUtils::Seed(7);
    // Every kind gets the same parameters, whether it reads them or not, and starts 0.3 seconds
    // late.
    auto run =
        Play(prefab, TriggerParams::Of({{"duration", 2}, {"status_time", 4.f}, {"stringContent", Text("hi")}}), 0.3f);
    for (int frame = 0; frame < 12; ++frame) {
      // The target is lost while the effect is in full run, three frames before its end is asked
      // for.
      if (frame == 3 && losesTarget) Remove(enemy->myEntity->Id, true);
      if (frame == 6) run.End();
      // From frame 6 on this records the fade-out; a run that is over is written as "-".
      seen += Marks() + (run ? Place(*run.GetNode()) : "-");
      if (run) {
        Describe(*run.GetNode(), seen);
        seen += "\n";
      }
      Step();
    }
    run.End(true);
    // An end by force does not cut short a fade-out that has begun, so the run may need this
    // second.
    if (run) Wait(1);
    EXPECT_FALSE(run);
    EndMarks();
    Step();
    // State() reads the enemy, who is gone when the target was lost, so it must not be called
    // then.
    if (!leaves && !losesTarget) EXPECT_EQ(State(), before);
    // Marks() also takes the last names out, so that they do not turn up in the text of the next
    // life.
    return seen + Marks();
  }
};

TEST_F(Kinds, EachLivesTwiceAlikeAndLeavesNothingBehind) {
  size_t kinds = 0, rows = 0;
  for (auto* kind : ClassInfo::All()) {
    std::string name(kind->name);
    // A class that others derive from is passed over as a mere base, unless it has a row of its
    // own.
    auto derives = [&](auto* other) { return other->base == kind; };
    bool isBase = std::ranges::any_of(ClassInfo::All(), derives) && !kRows.contains(name);
    if (!kind->IsKindOf(ClassOf<BaseTrigger>()) || isBase) continue;
    SCOPED_TRACE(name);
    Row row;
    if (kRows.contains(name)) {
      row = kRows.at(name);
      ++rows;
    }
    // With the row of "EndTrigger" the members become "EndTrigger": {"myTrigger": "@Mark/a"}. The
    // short fade-out lets each kind go through that stage too.
    Node* prefab = Prefab(fmt::format(R"("{}": {{{}}})", name, row.members), 0.1f);
    size_t errors = logged.Errors().size();
    std::string first = Live(prefab, row.leaves);
    // The second life must equal the first in every frame, so nothing that the first has changed
    // in a reused instance may remain.
    EXPECT_EQ(Live(prefab, row.leaves), first);
    // Without its target a kind has only to end and to log no error; what it shows is not
    // compared.
    Live(prefab, row.leaves, true);
    EXPECT_EQ(logged.Errors().size(), errors);
    ++kinds;
  }
  // Fails when a row belongs to no kind, after a renaming for example.
  EXPECT_EQ(rows, kRows.size());
  // Keeps the test from passing when hardly any kinds are registered.
  EXPECT_GT(kinds, 110u);
}

// With PICTURES each is seen twice.
TEST_F(Kinds, EachSampleEffectShowsAndGoes) {
  // A floor for the pictures; no check depends on it.
  Make(R"({"scale": [60, 1, 60], "MeshRenderer": {"mesh": "Plane", "color": "#8DC765"}})");
  weapon->SetVisible(false, VisibleFlag::HIDE);
  hero->myMoveAgent->SetRotation(Quaternion::Euler(0, 110, 0));
  skill->mySkillEntity()->TargetPos = {4, 0, -2};
  Wait(2);

  constexpr std::string_view kFolder = "bundles/prefabs/trigger/";
  // These need the screen of a match or a status, or leave their piece behind and are over at once.
  constexpr int32_t kNeedMore[] = {1123, 1142, 1211, 1216, 1218, 1221, 1228, 1328};

  int samples = 0;
  for (auto& path : ResourcesManager::Instance().PathsBelow(kFolder)) {
    // A path that goes on with "1302" gives 1302. One that goes on with a letter gives 0 and is
    // passed over, as are the ids from 1400 on.
    int32_t id = std::atoi(path.c_str() + kFolder.size());
    if (id == 0 || id >= 1400) continue;
    SCOPED_TRACE(id);
    auto run = TriggerManager::ExecuteTrigger(id, hero->node, enemy->node, skill->node);
    Wait(0.09);
    SavePicture(fmt::format("effect_{}_a", id));
    // The listed ids may be over by now, all others must still run.
    EXPECT_TRUE(run || std::ranges::find(kNeedMore, id) != std::end(kNeedMore));
    Wait(0.2);
    SavePicture(fmt::format("effect_{}_b", id));
    run.End();
    EXPECT_TRUE(WaitUntil(
        [&] {
          auto running = TriggerManager::Instance()->node->GetAll<TriggerInfo>();
          // Runs whose source is the weapon may go on. An empty list fulfils this as well.
          return std::ranges::all_of(running, [&](auto* info) { return info->mySource == weapon->node; });
        },
        4));  // seconds; a blast that is played deep lasts that long
    ++samples;
  }
  // Without a lower bound a folder that is not found would pass as success.
  EXPECT_GT(samples, 45);
}

}  // namespace

/*
 * Starts effects on the small scene of EffectTest, lets time pass and compares places, names and
 * numbers with values worked out beforehand. Play() wraps a piece of JSON into a template and
 * returns the run. Children written as "@Mark/a" record their start, so Marks() tells what has
 * begun since it was last asked, and `marks` leads to their runs. As Marks() forgets what it has
 * told, the order of its calls belongs to a test, and so do the lengths of the waits. The tests
 * near the end bring in actions and messages of the server through BareMatch.
 */
#include "battle/match/follow_camera.h"
#include "battle/match/utils.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/move_agent.h"
#include "battle/terrain/grass_manager.h"
#include "battle/triggers/trigger_helper.h"
#include "effects.h"
#include "engine/audio.h"
#include "engine/particles.h"
#include "engine/trails.h"
#include "lobby/extra_animation_manager.h"
#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "presentation/effect_parts.h"
#include "protocol/msg_type.h"
#include "support/bare_match.h"

namespace {

using T = TriggerManager;
constexpr std::string_view kMark = R"("MarkTrigger": {})";

// The coordinates are variadic, so they can be written without braces. The place is evaluated
// again for each number of the message when the check fails, so it should have no side effects.
#define EXPECT_AT(place, ...) \
  EXPECT_LT(Vector3::Distance(place, Vector3{__VA_ARGS__}), 0.02f) << (place).x << " " << (place).y << " " << (place).z

struct Effects : EffectTest {};

// ---- runs

TEST_F(Effects, AMissingTemplateStartsNothingAndIsLookedForOnce) {
  // The error is announced before the call that logs it. The second call with the same id must add
  // none, which the count below shows.
  ExpectError("77777");
  EXPECT_FALSE(T::ExecuteTrigger(77777, hero->node));
  size_t errors = logged.Errors().size();
  EffectHandle held = T::ExecuteTrigger(77777, hero->node);
  // Id 0 and a missing source are quiet cases: they give an empty run, and adding one leaves the
  // handle empty.
  held.Add(T::ExecuteTrigger(0, hero->node));
  held.Add(T::ExecuteTrigger(1301, nullptr));
  EXPECT_FALSE(held);
  EXPECT_EQ(logged.Errors().size(), errors);

  // "Thing" has no TriggerInfo. The second check makes sure that no half-made copy of it stays in
  // the world.
  ExpectError("Trigger Component not exists, name = Thing");
  EXPECT_FALSE(T::ExecuteTrigger(Assets::Template("Thing"), hero->node));
  EXPECT_FALSE(World::Find("Thing"));
}

TEST_F(Effects, AHandleNeverEndsTheNextUserOfItsInstance) {
  auto first = Play(kMark);
  Node* instance = first.GetNode();
  EffectHandle held = first;
  first.End();
  auto second = Play(kMark);
  // The rest is only of value if the instance is really used again, hence ASSERT.
  ASSERT_EQ(second.GetNode(), instance);
  // The handle remembers the run and not merely the node, so it has no hold on the second run in
  // the same node.
  held.End();
  EXPECT_TRUE(second && !first);

  held = second;
  {
    // A handle ends its runs when it goes out of scope. After the move this duty lies with `heir`,
    // and the run is over once the block closes.
    EffectHandle heir = std::move(held);
    held.End();  // NOLINT(bugprone-use-after-move,clang-analyzer-cplusplus.Move): it ends nothing any more
    EXPECT_TRUE(second);
  }
  EXPECT_FALSE(second);
}

TEST_F(Effects, AFadeOutIsNeitherCutShortNorToldTwice) {
  auto run = Play(Prefab(R"("FadeOutTrigger": {"myPrefab": "@Mark/a"})", 0.5f));
  int ends = 0;
  run->OnDestroyEvent.Add(&ends, [&](TriggerInfo&) { ++ends; });
  run.End();
  // Half a second of fading has begun with the first End(). The forced one neither shortens it
  // (still running at 0.4, over at 0.6) nor starts the fade-out effect again.
  run.End(true);
  Wait(0.4);
  EXPECT_TRUE(run && marks[0].run);
  Wait(0.2);
  EXPECT_FALSE(run || marks[0].run);
  // Ended by force from the start, a run has no fade-out at all, so its child does not begin and
  // "a" remains the only mark.
  Play(Prefab(R"("FadeOutTrigger": {"myPrefab": "@Mark/a"})", 0.5f)).End(true);
  EXPECT_EQ(Marks(), "a");
  // The listener belongs to the first run: it is told once despite two calls of End(), and not for
  // the later run.
  EXPECT_EQ(ends, 1);
}

TEST_F(Effects, AFailingStartIsLoggedAndAnEndInAStartStopsThoseBehindIt) {
  // The failing trigger is logged and passed over: the run lives on, and the MarkTrigger behind it
  // still starts.
  ExpectError("Trigger start excep, trigger = SequenceTrigger");
  EXPECT_TRUE(Play(R"("SequenceTrigger": {}, "MarkTrigger": {})", TriggerParams::Of({{"sequenceTimeScale", 2}})));
  // This one ends its own run while it starts, so the MarkTrigger behind it must not begin. The
  // one mark counted below is from the run before.
  EXPECT_FALSE(Play(R"("KnockbackTrigger": {}, "MarkTrigger": {})"));
  EXPECT_EQ(marks.size(), 1u);
}

TEST_F(Effects, EveryRunOfAnInstanceEndsWithItsSource) {
  for (auto victim : {hero, enemy}) {
    // The fade-out of five seconds would keep the run alive if it were ended in the usual way.
    // When the source is removed it has to be over after one step.
    auto run = T::ExecuteTrigger(Prefab(R"("GrayTrigger": {})", 5), victim->node);
    Remove(victim->myEntity->Id, true);
    Step();
    EXPECT_FALSE(run);
  }
}

TEST_F(Effects, ItBeginsAgainWithItsSourceAndStaysItsHolders) {
  Node* source = Make("{}");
  EffectHandle held = T::ExecuteTrigger(Prefab(R"("MarkTrigger": {})"), source);
  held.First()->myReplayWhenSourceReactive = true;
  // Switching off ends the run, switching on starts it anew, and switching on what is already on
  // does nothing. Together with the first start that makes two marks.
  for (bool active : {false, true, true}) {
    source->SetActive(active);
    Step();
  }
  ASSERT_EQ(marks.size(), 2u);
  // The handle was taken before the replay and still has to end the run that came out of it.
  held.End();
  EXPECT_FALSE(marks[1].run);
}

TEST_F(Effects, SpeedAndLatenessReachTheChildren) {
  // At twice the speed a lateness of 0.5 seconds becomes 1 for the child. The weights 0 and 1
  // leave the second entry as the only choice, so chance plays no part.
  skill->mySkillEntity()->Speed = 2;
  Play(R"("RandomTrigger": {"myWeights": [0, 1], "myTriggers": [null, "@Mark/a"]})", {}, 0.5f);
  // A child in real time does not take over the speed of the skill.
  Play(R"("DelayBehaviourTrigger": {"myTriggerPrefab": "@Mark/b", "myUseRealTime": true})");
  Play(kMark, {}, 0.2f);
  EXPECT_EQ(marks[0].late, 1);
  EXPECT_EQ(marks[0].run->SpeedScale(), 2);
  EXPECT_EQ(marks[1].run->SpeedScale(), 1);
  EXPECT_EQ(marks[2].late, 0);
}

TEST_F(Effects, TheManagerKeepsStacksAndHandsValuesOverOnce) {
  auto manager = T::Instance();
  auto& lower = *Play(kMark)->node->Get<BaseTrigger>();
  auto& upper = *Play(kMark)->node->Get<BaseTrigger>();
  // `lower` is announced a second time and yet must not rise above `upper`.
  for (auto* trigger : {&lower, &upper, &lower}) manager->NotifyStartObjectHeapTrigger(*trigger);
  EXPECT_EQ(manager->GetObjHeapLastTrigger(lower), &upper);
  // The first end leaves one trigger in the stack and returns false, the second empties it and
  // returns true.
  EXPECT_FALSE(manager->NotifyEndObjectHeapTrigger(upper));
  EXPECT_TRUE(manager->NotifyEndObjectHeapTrigger(lower));
  for (auto* trigger : {&lower, &upper}) {
    manager->NotifyStartParalTrigger(*trigger);
    manager->NotifyStartObjectParalTrigger(*trigger);
  }
  // The list of all and the list of one object are kept apart: `lower` leaves the first, `upper`
  // the second, and in each the other one stays.
  manager->NotifyEndParalTrigger(lower);
  manager->NotifyEndObjectParalTrigger(upper);
  EXPECT_TRUE(manager->GetParalTriggerCount(lower) == 1 && manager->GetParalTrigger(lower, 0) == &upper);
  EXPECT_TRUE(manager->GetObjectParalTriggerCount(upper) == 1 && manager->GetObjectParalTrigger(upper)[0] == &lower);

  // Takes the names of the two runs above out of the way.
  Marks();
  // The value is used up by the first of the two runs, so the second finds none and starts
  // nothing.
  manager->AddGlobalParam(hero->node, "full", true);
  for (int i = 0; i < 2; ++i) Play(R"("BoolParamTrigger": {"myGlobalParamKey": "full", "myTriggerPrefab": "@Mark/a"})");
  EXPECT_EQ(Marks(), "a");
}

// ---- flow

TEST_F(Effects, ASequenceKeepsItsOrderSkipsGapsAndEndsWithItsLastChild) {
  // The scale of 2 doubles the times: "b" starts at 0, "a" and "c" at 0.6. The empty entry, due at
  // 0.2, is passed over.
  auto run = Play(
      R"("SequenceTrigger": {"myTimeList": [0.3, 0, 0.3, 0.1], "myPrefabList": ["@Mark/a", "@Mark/b", "@Mark/c", null]})",
      TriggerParams::Of({{"sequenceTimeScale", 2.f}}));
  Wait(0.5);
  EXPECT_EQ(Marks(), "b");
  Wait(0.15);
  // Both are due at the same time and start in the order of the list.
  EXPECT_EQ(Marks(), "ac");
  // The sequence has started everything but must run on until the third child has ended.
  for (auto& mark : marks) {
    EXPECT_TRUE(run);
    mark.run.End();
  }
  EXPECT_FALSE(run);
}

TEST_F(Effects, ChoicesStartWhatFits) {
  // `runsOn` tells whether the run still exists right after its start. A wrap that has made its
  // choice, or has none to make, is over by then unless it goes on watching.
  struct Case {
    std::string triggers;
    Ref<TriggerParams> param;
    std::string started;
    bool runsOn = false;
  };
  // The first limit that fits counts: 7 is below 10 but above 5 and gives "b", the text "12" is
  // read as a number and gives "a". With 0 nothing starts, although the list ends with 0.
  std::string condition =
      R"("ConditionTrigger": {"myConditionKey": "n", "myConditions": [10, 5, 0], "myTriggers": ["@Mark/a", "@Mark/b", "@Mark/c"]})";
  // The level is an index that counts from 0: 1 gives "b", and 2 lies behind the end and gives
  // nothing.
  std::string level = R"("WrapStatusLevelTrigger": {"myLevelTrigger": ["@Mark/a", "@Mark/b"]})";
  // The faction of the parameter is compared with the player's own. Without the parameter neither
  // side is assumed.
  std::string faction =
      R"("WrapFactionTrigger": {"myMeTrigger": "@Mark/a", "myEnemyTrigger": "@Mark/b", "myFactionSource": "ParamSourceFaction"})";
  // Kept outside the list to see afterwards that the wrap has written its track into the very
  // parameters it was given.
  auto shared = TriggerParams::Of({{"track", Text("old")}});
  // In the list of class ids two entries fit, and the first of them has to win.
  for (
      auto& choice : std::vector<Case>{
          {condition, TriggerParams::Of({{"n", 7}}), "b"},
          {condition, TriggerParams::Of({{"n", Text("12")}}), "a"},
          {condition, TriggerParams::Of({{"n", 0}}), ""},
          {level, TriggerParams::Of({{"status_level", 1}}), "b"},
          {level, TriggerParams::Of({{"status_level", 2}}), ""},
          {faction, TriggerParams::Of({{"source_faction", MeManager::Faction()}}), "a"},
          {faction, TriggerParams::Of({{"source_faction", 55}}), "b"},
          {faction, {}, ""},
          {R"("WrapActionTrigger": {"myTriggerInAction": true, "myActionTypes": ["Stun"], "myTrigger": "@Mark/a", "myAutoDestroy": false})",
           {},
           "",
           true},
          {R"("WrapBeenRideTrigger": {"myTrigger": "@Mark/a"})", {}, "", true},
          {R"("WrapControlTrigger": {"myTrigger": "@Mark/a"})", {}, ""},
          {R"("WrapEntityClassIdTrigger": {"myClassIds": [7, 100, 100], "myTriggers": ["@Mark/a", "@Mark/b", "@Mark/c"]})",
           {},
           "b",
           true},
          {R"("WrapEntityTypeTrigger": {"myTypes": ["Weapon"], "myTriggers": ["@Mark/a"], "myDefaultTrigger": "@Mark/b"})",
           {},
           "b",
           true},
          {R"("WrapHasWeaponTrigger": {"myWeaponList": [311], "myTrigger": "@Mark/a"})", {}, "a"},
          {R"("WrapHasWeaponTrigger": {"myWeaponList": [312], "myTrigger": "@Mark/a", "myAutoDestroy": false})",
           {},
           ""},
          {R"("WrapMeTrigger": {"myTrigger": "@Mark/a"})", {}, "a"},
          {R"("WrapMultiTrackTrigger": {"myTrigger": "@Mark/a"})", {}, ""},
          {R"("WrapMultiTrackTrigger": {"myTracks": ["new"], "myTrigger": "@Mark/a"})", shared, "a"},
      }) {
    EXPECT_EQ(bool(Play(choice.triggers, choice.param)), choice.runsOn) << choice.triggers;
    EXPECT_EQ(Marks(), choice.started) << choice.triggers;
  }
  EXPECT_EQ(shared->Get<Text>("track"), "new");
  // The wrap exchanges the two roles, so the child runs from the enemy to the hero.
  Play(R"("WrapSourceTargetTrigger": {"myTrigger": "@Mark/a"})");
  EXPECT_TRUE(marks.back().run->SourceCharacter == enemy && marks.back().run->TargetCharacter == hero);
}

TEST_F(Effects, RepeatsCountAfterTheFirst) {
  // Two repeats after the first make three starts. One interval follows the delay, which puts them
  // at 1.5, 2 and 2.5 seconds: none at 1.4, all at 2.8, and then the run is over.
  auto run = Play(
      R"("RepeatTrigger": {"myTrigger": "@Mark/a", "myDelayTime": 1, "myRepeatTime": 2, "myMinRepeatInterval": 0.5, "myMaxRepeatInterval": 0.5})");
  Wait(1.4);
  EXPECT_EQ(Marks(), "");
  Wait(1.4);
  EXPECT_EQ(Marks(), "aaa");
  EXPECT_FALSE(run);
}

TEST_F(Effects, ItEndsWithItsSkillOrOnlyWhenThatIsBroken) {
  for (bool isBreak : {false, true}) {
    // The skill of the round before has been ended, so each round needs its own.
    Cast();
    auto broken = Play(R"("EndByParentSkillTrigger": {})");
    auto always = Play(R"("EndByParentSkillTrigger": {"OnlyBreak": false})");
    // Without the member "OnlyBreak" a run survives the plain end of its skill; with false it ends
    // either way.
    skill->NotifyEnd(0, isBreak);
    EXPECT_EQ(!broken, isBreak);
    EXPECT_FALSE(always);
  }
}

TEST_F(Effects, ACountDownShowsEachNumberForASecond) {
  // Reads the text 0.3 seconds after the start and then once a second, until the run ends by
  // itself. The result is one digit for each second.
  auto shown = [&](std::string_view members) {
    auto run = Play(fmt::format(R"("CountdownTrigger": {{"myPrefab": "@Thing", "myAutoDestroy": true, {}}})", members),
                    TriggerParams::Of({{"duration", 2}}));
    std::string numbers;
    for (Wait(0.3); run; Wait(1)) numbers += run->node->GetBelow<TextMesh>()->text;
    return numbers;
  };
  skill->mySkillEntity()->TimeOffset = 3.5f;
  skill->mySkillEntity()->CountDownList = {5, 9, 1};
  // The duration of 2 from the parameters goes before the member's 5. The 0 is shown for a second
  // as well, which makes three digits.
  EXPECT_EQ(shown(R"("myDuration": 5)"), "210");
  // 3.5 seconds are rounded up, so the count begins with 4.
  EXPECT_EQ(shown(R"("myUseSkillTimeOffset": true)"), "43210");
  // The numbers of the skill's list are shown as they stand, without any counting down.
  EXPECT_EQ(shown(R"("myUseSkillTime": true)"), "591");
}

TEST_F(Effects, AStateOfAnAnimatorStartsAndEndsItsOwn) {
  auto& animator = *Make(R"({"Animator": {"table": {"states": {"idle": {},
      "cast": {"length": 5, "behaviours": {"ForcePlayAnimationBehaviour": {}, "ExtraAnimationStateMachineBehaviour": {},
                                           "TriggerStateMachineBehaviour": {"myTriggerPrefab": "@Mark/a"}}},
      "done": {"behaviours": {"AutoDisableAnimatorState": {}}}}}}})")
                        ->Get<Animator>();
  // Counts the children that are still running, whereas Marks() tells only that one has started.
  auto running = [] { return TriggerManager::Instance()->node->GetAll<MarkTrigger>().size(); };
  animator.Play("cast");
  Wait(0.5);
  EXPECT_EQ(Marks(), "a");
  EXPECT_EQ(running(), 1u);
  // "cast" is left long before its 5 seconds are over, so its child ends because the state is left
  // and not because time has run out. The new state then switches the animator off.
  animator.Play("done");
  Wait(0.5);
  EXPECT_EQ(running(), 0u);
  EXPECT_FALSE(animator.IsEnabled());
}

TEST_F(Effects, AnEmoteThatFollowsAnotherGoesOnUntilItIsEnded) {
  auto* emotes = (new Node("Emotes"))->Add<ExtraAnimationManager>();
  // Only the table is wanted, so another animator is made to read it and the hero's body takes it
  // over. Both emotes loop and would not end by themselves.
  Body().table = Make(R"({"Animator": {"table": {"states": {"idle": {},
      "extra_animation_1": {"loop": true, "behaviours": {"ExtraAnimationStateMachineBehaviour": {}}},
      "extra_animation_2": {"loop": true, "behaviours": {"ExtraAnimationStateMachineBehaviour": {}}}}}}})")
                     ->Get<Animator>()
                     ->table;
  auto& dancers = emotes->DoExtraAnimationCharacterList;
  for (auto* emote : {"extra_animation_1", "extra_animation_2"}) {
    // During the cross-fade one emote is left while the next is entered. The dancer must neither
    // drop out of the list nor stand in it twice.
    hero->myAnimationController->CrossFade(emote, 0.01f);
    Wait(0.1);
    EXPECT_EQ(dancers.size(), 1u) << emote;
  }
  emotes->DoEndAnimation(*hero);
  Wait(0.5);
  EXPECT_TRUE(dancers.empty());
  EXPECT_TRUE(Body().CurrentState().Is("idle"));
}

// ---- places

TEST_F(Effects, TheMatchTellsHowHighItsGroundLies) {
  // The info is handed out as const, so the test has to cast to change it. It puts the 0 back at
  // the end, and failing EXPECTs do not prevent that.
  auto& height = const_cast<GameInfo&>(*BareMatch::MainGame().Info()).GroundHeight;
  EXPECT_EQ(Utils::ToGround({1, 2, 3}), (Vector3{1, 0, 3}));
  height = 0.5f;
  EXPECT_EQ(Utils::ToGround({1, 2, 3}), (Vector3{1, 0.5f, 3}));
  height = 0;
}

TEST_F(Effects, PlacesAreFoundByTheirWords) {
  auto& trigger =
      *Play(kMark, TriggerParams::Of({{"pos", Vector3{-2, 1, 0}}, {"scale", 2.f}}))->node->Get<BaseTrigger>();
  // Finds the object for a word first and then the place on it, in the way a trigger does.
  auto place = [&](std::string_view word) {
    return TriggerHelper::GetTransform(trigger, TriggerHelper::GetParentObj(trigger, false, word), word);
  };
  // With false as second argument the word refers to the target, so the place is above the enemy
  // at z = 5 and as high as he is tall.
  EXPECT_AT(place("top").pos, 0, enemy->myMoveAgent->GetMoveHeight() * enemy->node->Scale().y, 5);
  EXPECT_AT(place("target").pos, 3, 0, 4);
  // The parameter lies at (-2, 1, 0). Seen from the hero at the origin that is along -x, and the
  // height is left out of the direction.
  EXPECT_AT(place("param").rot * Vector3({0, 0, 1}), -1, 0, 0);
  // "param" takes the scale of 2 from the parameters, "paramPos" takes the place without it.
  EXPECT_EQ(place("param").scale.x, 2 * place("paramPos").scale.x);
  EXPECT_EQ(TriggerHelper::GetParentObj(trigger, false, "assistant"), weapon->node);
  EXPECT_FALSE(TriggerHelper::GetParentObj(trigger, false, "weapon"));  // the target holds none
}

TEST_F(Effects, ATrackCatchesUpArrivesAndTellsItOnce) {
  // One second late less 0.4 of delay leaves 0.6 of a flight that takes 1 second. Of the 5 units
  // to the enemy 3 are done at once.
  auto run = Play(
      Prefab(
          R"("TrackTrigger": {"myFixTrackTime": 1, "myStartDelay": 0.4, "myStopIfFadeout": true, "myTrackEndTrigger": "@Mark/a"})",
          0.3f),
      {}, 1);
  EXPECT_AT(run->node->Position(), 0, 0, 3);
  Wait(0.5);
  // It arrives after 0.4 more seconds and then fades for 0.3. The end is told once, although the
  // run still exists.
  EXPECT_EQ(Marks(), "a");
  EXPECT_AT(*marks[0].run->myParam->Get<Vector3>("hit_pos"), 0, 0, 5);
}

TEST_F(Effects, ABulletThatIsTransferredFliesOnBesideItsOldWay) {
  // The second name has no run registered under it, and the transfer has to cope with that.
  auto& shot =
      *Make(R"({"SkillScenario": {"myMoveTrigger": ["bullet", "missing"], "enabled": false}})")->Get<SkillScenario>();
  // Hides the fixture's `skill` for the rest of this test.
  auto skill = BareMatch::MakeEntity(++lastId, 10020);
  skill->GameObject = &shot;
  game->AddEntity(skill);
  auto run = Play(R"("TrackTrigger": {"mySpeed": 5, "myFollowTarget": false, "myTrackEndTrigger": "@Mark/a"})");
  shot.RegistNamedTrigger("bullet", run);
  Wait(0.3);
  // The message for the unknown id must change nothing. If it did, the bullet would be moved twice
  // and end at x = 8.
  for (int32_t id : {99, skill->Id}) {  // the first has ended
    BareMatch::Receive(MsgType::GAME_TRANSFER_BULLET, BareMatch::MakeRecord<TransferBulletMsg>([&](auto& msg) {
                         msg.SkillId = id;
                         msg.Pos = run->node->Position() + Vector3{4, 0, 0};
                       }));
  }
  Wait(1);
  ASSERT_EQ(Marks(), "a");
  // Its goal has been moved by the same 4 units, so it flies on parallel to its old way and does
  // not turn back to the enemy.
  EXPECT_AT(*marks[0].run->myParam->Get<Vector3>("hit_pos"), 4, 0, 5);
}

TEST_F(Effects, ABulletStopsAtAWallInItsOwnHeight) {
  // The ground reaches to about z = 4, and what lies beyond counts as a wall.
  NavMesh::SetCurrent(NavMesh::Read(NavMesh::Bake(*Make(R"({"NavGround": {"size": [20, 0, 8]}})"))));
  Play(
      R"("TrackTrigger": {"myStartOffset": [0, 1, 0], "myEndOffset": [0, 1, 9], "myFollowTarget": false, "mySpeed": 99, "myTrackEndTrigger": "@Mark/a"})");
  Wait(0.2);
  // at() reports a missing mark as an exception, where [] would read behind the end of the list.
  Vector3 end = *marks.at(0).run->myParam->Get<Vector3>("hit_pos");
  EXPECT_NEAR(end.z, 3.7f, 0.25f);
  // The wall is looked for on the ground, but the hit must keep the height of 1 at which the shot
  // flies.
  EXPECT_NEAR(end.y, 1, 0.01f);
}

TEST_F(Effects, ARecordedTrackIsStretchedToItsTargetAndALinkEndsWithIt) {
  auto leap =
      Play(R"("TrackAnimationTrigger": {"myAnimationName": "leap", "myTargetOnTriggerTarget": true, "myStayTime": 9})");
  auto link = Play(R"("LinkTrigger": {"myStartLengthOffset": 1, "myEndLengthOffset": 1})");
  // The wait comes from the recording itself, so the test holds when that becomes longer.
  // "myStayTime" keeps the run at its goal after that.
  Wait(AnimationManager::GetAnimationData("leap")->GetTotalTime() + 0.1);
  EXPECT_AT(leap->node->Position(), 0, 0, 5);
  // The link runs from the hero at 0 towards the enemy and begins 1 unit ahead of him.
  EXPECT_AT(link->node->Position(), 0, 0, 1);
  EXPECT_AT(link->node->LocalScale(), 1, 1, 0.7f);
  // The link has no end of its own here and goes when one of its two ends is removed.
  Remove(enemy->myEntity->Id, true);
  Wait(0.06);
  EXPECT_FALSE(link);
}

TEST_F(Effects, AnObjectWaitsForItsPlaceFollowsFromTheHitAndHidesWithItsSource) {
  auto run = Play(
      R"("AttachObjectTrigger": {"myObjPrefeb": "@Thing"}, "AttachToBoneTrigger": {"myHideWhileSourceInvisible": true})",
      TriggerParams::Of({{"hit_pos", Vector3{1, 1, 1}}}), 0.5f);
  Node* thing = run->node->Find("Thing").get();
  // Started half a second late, the particles are already there as if they had been flowing all
  // that time.
  EXPECT_EQ(thing->Get<ParticleSystem>()->Count(), 5u);
  hero->SetPosition({0, 0, 2});
  Step();
  // It begins at the hit and not at the bone, and then keeps its distance: the hero goes 2 units
  // along z, and so does the object.
  EXPECT_AT(thing->Position(), 1, 1, 3);
  for (bool shown : {false, true}) {
    hero->SetVisible(shown, VisibleFlag::HIDE);
    EXPECT_EQ(thing->Get<TextMesh>()->IsEnabled(), shown);
  }
}

TEST_F(Effects, AnObjectThatHasNotFadedIsLeftToItsFadeOutEffect) {
  Play(R"("AttachObjectTrigger": {"myObjPrefeb": "@Thing", "myFadeoutTriggerPrefab": "@Mark/a"})").End();
  Step();
  // There is no fade-out time, so the run ends at once, but its object becomes the source of the
  // fade-out effect and must still be active for it.
  ASSERT_TRUE(marks.at(0).run->mySource);
  EXPECT_TRUE(marks[0].run->mySource->IsActive());
}

TEST_F(Effects, ARingGrowsInStepsAndTellsWhenItIsClosed) {
  auto run = Play(
      R"("AttachObjectAroundTrigger": {"myPrefab": "@Thing", "myBaseCount": 2, "myBaseRotRange": 90, "myCountScaleBase": 2, "myCountScale": 3,
      "myMaxCount": 6, "myMaxTime": 2, "myRotRangeScale": 3, "myRotRangeScaleBase": 90, "myOffset": [0, 0, 1], "myAttachFinishParam": "full"})");
  // Half of "myMaxTime" has passed and the ring is half way from 2 to 6 pieces. Its last piece
  // sits at the offset (0, 0, 1) turned by a quarter.
  Wait(1);
  ASSERT_EQ(run->node->Children().size(), 4u);
  EXPECT_AT(run->node->Children().back()->LocalPosition(), -1, 0, 0);
  // Fetching takes the value away, so this check has to come while there is none yet.
  EXPECT_FALSE(T::Instance()->FetchGlobalParam(hero->node, "full"));
  Wait(1.1);
  EXPECT_EQ(run->node->Children().size(), 6u);
  EXPECT_TRUE(T::Instance()->FetchGlobalParam(hero->node, "full"));
}

TEST_F(Effects, AMoveCoversExactlyItsWay) {
  // Both moves take a quarter of a second for one unit: from rest, half of 32 times 0.25 squared
  // is 1. The wait is longer, so a move that does not stop in time would go too far.
  for (auto move : {R"("CharacterMoveTrigger": {"myTargetPos": [1, 0, 0], "myTime": 0.25})",
                    R"("CharacterMoveAccTrigger": {"myTargetPos": [1, 0, 0], "myAcc": 32})"}) {
    EXPECT_TRUE(Play(move));
    Wait(0.5);
  }
  EXPECT_AT(hero->myMoveAgent->GetMoveCurrentPos(), 2, 0, 0);
}

// ---- several on one source

TEST_F(Effects, AnAnimationThatIsReplacedLeavesItsSuccessorAloneWhileItFadesOut) {
  // The speeds are multiplied: 2 of the skill, 2 of the trigger, and 1/8 for one second stretched
  // to eight. That makes the 0.5 expected below.
  skill->mySkillEntity()->Speed = 2;
  Play(Prefab(R"("AnimationTrigger": {"myStateName": "throw"})", 0.2f));
  auto second =
      Play(R"("AnimationDurationTrigger": {"myStateName": "dance", "mySpeed": 2, "myAnimatorDefAnim": "idle"})");
  auto stretch = Play(R"("ScaleAnimationTimeTrigger": {"myOriginTime": 1})", TriggerParams::Of({{"status_time", 8.f}}));
  // By now the first run has faded out. Its end must neither stop the dance nor set the speed
  // back.
  Wait(0.6);
  EXPECT_EQ(Body().CurrentState().name, "dance");
  EXPECT_EQ(Body().speed, 0.5f);
  second.End();
  stretch.End();
  Wait(0.3);
  EXPECT_EQ(Body().speed, 1);
  EXPECT_TRUE(Body().CurrentState().name.starts_with("idle"));
}

TEST_F(Effects, ABlowOnTheRunIsStruckByTheUpperBodyWhileTheLegsRunOn) {
  constexpr int kBlows = 4;
  // Tells the controller that he runs, as a moving hero would do again and again.
  auto runs = [&] { hero->myAnimationController->OnRun({0, 0, 1}, {0, 0, 1}, 4); };
  runs();
  for (const char* blow : {"punch", "attack", "attack2", "slam", "slash", "whirl", "scoop", "push", "stab", "shoot",
                           "skill", "block", "throw", "spin"}) {
    auto strike = Play(Assets::Template("Bundles/Prefabs/Skill/Common/" + std::string(blow)));
    Wait(0.1);
    // The run is announced once more in the middle of the blow and must not take the upper body
    // away from it.
    runs();
    Wait(0.1);
    EXPECT_EQ(Body().CurrentState(kBlows).name, blow);
    EXPECT_TRUE(Body().CurrentState().name.starts_with("run"));
    strike.End();
  }
  Wait(0.3);
  // With the last blow over, the layer must be empty again, or it would go on covering the run.
  EXPECT_EQ(Body().CurrentState(kBlows).name, "none");
}

TEST_F(Effects, AHiderThatIsReplacedShowsNothingTooEarly) {
  Node* hider = Prefab(R"("HideWeaponTrigger": {}, "HideSourceTrigger": {})", 0.2f);
  auto first = Play(hider);
  auto second = Play(hider);
  // The first hider has faded out after 0.2 seconds. What it hid must stay hidden, because the
  // second still wants it so.
  Wait(0.3);
  EXPECT_FALSE(first || weapon->Visible() || hero->Visible());
  // Ended by force there is no fade-out to wait for, so both are visible in the same moment.
  second.End(true);
  EXPECT_TRUE(weapon->Visible() && hero->Visible());
}

TEST_F(Effects, AFlashCoversATintAndLeavesIt) {
  auto& model = *hero->myRenderers.front();
  auto own = model.materials.front();
  // The wait is longer than the fade-out of the flash, so a colour is read when it has settled.
  auto tint = [&] {
    Wait(0.15);
    return model.materials.front()->GetColor("_StateColor");
  };
  auto red = Play(R"("EffectColorTrigger": {"myColor": "#FF0000", "myFactor": 0.5})");
  auto flash = Play(R"("EffectColorTrigger": {"myColor": "#0000FF", "myLayer": "Flash", "myFadeOutTime": 0.1})");
  // The flash covers the tint entirely instead of being mixed with it.
  EXPECT_EQ(tint(), Color({0, 0, 1, 1}));
  flash.End();
  // Red at a factor of 0.5 has both its red and its alpha halved.
  EXPECT_EQ(tint(), Color({0.5f, 0, 0, 0.5f}));
  red.End();
  Step();
  // With the last colour gone the model wears its own material object again, not a tinted copy.
  EXPECT_EQ(model.materials.front(), own);
}

TEST_F(Effects, OneCameraEffectTakesOverWhereTheOtherIs) {
  float base = Eye()->CurrentSetting().dist;
  auto far = Play(Prefab(R"("CameraDistTrigger": {"myDistScale": 2})", 1));
  Wait(1);
  float reached = Eye()->GetCurrentSetting().dist;
  // After one second the distance is half way to double, that is 1.5 times the base.
  EXPECT_NEAR(reached, base * 1.5f, base * 0.05f);
  auto narrow = Play(Prefab(R"("CameraFollowTrigger": {"mySetting": {"fov": 20}})", 1));
  Wait(0.6);
  EXPECT_FALSE(far);
  // The second effect sets only the field of view, so the distance stays where the first had
  // brought it and does not jump back.
  EXPECT_FLOAT_EQ(Eye()->GetCurrentSetting().dist, reached);
  EXPECT_FLOAT_EQ(Eye()->GetCurrentSetting().fov, 20);
  narrow.End();
  Wait(0.95);
  // Shortly before the end of the fade-out second the distance has nearly returned to the base,
  // which it must reach without a jump.
  EXPECT_NEAR(Eye()->GetCurrentSetting().dist, base, 0.1f);
}

TEST_F(Effects, AWeaponGrowsAtItsSkillsPaceAlsoWhenThatIsNone) {
  struct Case {
    float speed, from, seconds;
  };
  // At speed 2 the growth takes half a second; a speed of 0 counts as 1. In the last row
  // "myFromScale" equals the goal, and the weapon must still pass 1.5 half way.
  for (auto row : {Case{2, 1, 0.5f}, {0, 1, 1}, {1, 2, 1}}) {
    Cast();
    // Measured anew after each Cast(), as the weapon has a size of its own and only the ratio is
    // of interest.
    float size = weapon->node->LocalScale().x;
    skill->mySkillEntity()->Speed = row.speed;
    Play(fmt::format(R"("WeaponScaleTrigger": {{"myFromScale": {}, "myToScale": 2, "myDuration": 1}})", row.from));
    Wait(row.seconds / 2);
    EXPECT_NEAR(weapon->node->LocalScale().x / size, 1.5f, 0.12f) << row.speed;
  }
}

TEST_F(Effects, SoundsAreDroppedWhenFarOrRepeatedAndRankedAnewEachRun) {
  Wait(0.2);
  Vector3 ear = MyAudioListener::Instance()->node->Position();
  // Plays the same sound at a given distance from the listener, so nearness is all that differs
  // between the calls.
  auto hit = [&](float dist) {
    return T::ExecuteTrigger(1302, enemy->node, {}, {}, TriggerParams::Of({{"hit_pos", ear + Vector3{dist, 0, 0}}}));
  };
  EXPECT_FALSE(hit(9));
  // The second round must give the same priority as the first; a value left in the reused instance
  // would change it.
  for (int i = 0; i < 2; ++i) {
    auto run = hit(5.76f);
    ASSERT_TRUE(run);
    EXPECT_EQ(run->node->Get<AudioSource>()->priority, 53);
    EXPECT_TRUE(run->node->Get<AudioSource>()->IsPlaying());
    // While the first still sounds a repetition at 4 units is dropped, but one right beside the
    // ear is let through.
    EXPECT_FALSE(hit(4));
    EXPECT_TRUE(hit(1));
    Wait(1.1);
    EXPECT_FALSE(run);
  }
}

// ---- heroes who ride, turn and fade, and skills of the server

TEST_F(Effects, WrapsFindAControllerAndAMount) {
  int32_t heroId = hero->myEntity->Id;
  int32_t enemyId = enemy->myEntity->Id;
  auto lastSource = [&] { return marks.back().run->mySource; };
  // The two actions name each other by hero and cookie: 2 belongs to the enemy, 1 to the hero.
  // Both are needed before a wrap can find the other side.
  BareMatch::StartAction<BeenControlActionEntity>(enemyId, 2, [&](auto& record) {
    record.ControllerId = heroId;
    record.ControlActionCookie = 1;
  });
  BareMatch::StartAction<ControlActionEntity>(heroId, 1, [&](auto& record) {
    record.Time = -1;
    record.BeenControlCharacterId = enemyId;
    record.BeenControlActionCookie = 2;
  });

  // Played on the hero, the child starts on the one he controls. The call below goes the other
  // way, from the enemy to the hero who controls him.
  Play(R"("WrapBeenControlTrigger": {"myTrigger": "@Mark/a"})");
  ASSERT_EQ(Marks(), "a");
  EXPECT_EQ(lastSource(), enemy->node);
  T::ExecuteTrigger(Prefab(R"("WrapControlTrigger": {"myTrigger": "@Mark/b"})"), enemy->node);
  ASSERT_EQ(Marks(), "b");
  EXPECT_EQ(lastSource(), hero->node);
  BareMatch::EndAction(heroId, 1);

  // Started before anyone rides, it has to wait and start its child when the ride begins.
  Play(R"("WrapBeenRideTrigger": {"myTrigger": "@Mark/c"})");
  Wait(0.2);
  BareMatch::StartAction<BeenRideActionEntity>(enemyId, 4,
                                               [](auto& record) { record.RiderIds = record.RideActionCookies = {0}; });
  BareMatch::StartAction<RideActionEntity>(heroId, 3, [&](auto& record) {
    record.Time = -1;
    record.BeenRideCharacterId = enemyId;
    record.BeenRideActionCookie = 4;
  });
  Wait(0.2);
  ASSERT_EQ(Marks(), "c");
  // The child belongs to the mount and not to the rider on whom the wrap was played.
  EXPECT_EQ(lastSource(), enemy->node);
}

TEST_F(Effects, TheFasterTheSourceSpinsTheLongerItsTrailAndTheHigherItsSound) {
  auto run = Play(R"("AudioSource": {"clip": "effect/whirl"}, "SoundSpeedByRotateTrigger": {"myBaseSpeed": 400},
    "AttachObjectTrigger": {"myObjPrefeb": "Blade"}, "children": [{"name": "Blade", "active": false, "WeaponTrail": {},
      "XWeaponTrailParamBySourceRotate": {"myBaseSpeed": 200, "myMaxSpeed": 1000, "myBaseMaxFrame": 4, "myTopMaxFrame": 12}}])");
  BareMatch::StartAction<RotateActionEntity>(hero->myEntity->Id, 1, [](auto& record) {
    record.ActionType = MyActionType::Turn;
    record.TurnSpeed = 600;
    record.Angle = 3600;
    record.SourceRot = Quaternion::Identity();
  });
  Wait(0.2);
  // The pitch is the speed in relation to the base: 600 / 400 = 1.5.
  EXPECT_EQ(run.GetNode()->Get<AudioSource>()->pitch, 1.5f);
  // 600 lies half way between 200 and 1000, so the length lies half way between 4 and 12 frames,
  // at 8.
  EXPECT_EQ(run.GetNode()->GetAll<WeaponTrail>(true).back()->maxFrame, 8);
}

TEST_F(Effects, AFadeTurnsBackAndEndsWhenTheSourceIsWhole) {
  auto& model = *hero->node->GetBelow<ModelRenderer>();
  auto own = model.materials[0];
  auto run = Play(R"("FadeInOutTrigger": {"minAlpha": 0.2, "FadeTime": 0.3})");
  // The trigger is steered by messages to its node, just as other components of the same node
  // could send them.
  run.GetNode()->Send("FadeOut");
  Wait(0.5);
  EXPECT_NEAR(model.materials[0]->GetColor("_Color").a, 0.1f, 0.001f);
  run.GetNode()->Send("FadeIn");
  Wait(0.5);
  // Nobody ends the run here. It has to end by itself once the source is whole again.
  EXPECT_FALSE(run);
  EXPECT_EQ(model.materials[0], own);
}

TEST_F(Effects, ADoubleWearsTheBodyOfWhomItsParentEffectIsFor) {
  // A copy with a gloss of its own makes the hero's body distinguishable from the twin's, which
  // comes from the same model.
  auto body = hero->node->GetBelow<ModelRenderer>()->materials[0]->Copy();
  body->name = "Body";
  body->SetFloat("_Gloss", 0.75f);
  hero->node->GetBelow<ModelRenderer>()->materials[0] = body;
  auto& twin = *Make(R"({"use": "Bundles/Models/Character/101"})")->Get<ModelRenderer>();
  auto own = twin.materials[0];
  // The source is the twin, but the parent effect was played on the hero, and it is his material
  // that the twin has to take.
  auto run = T::ExecuteTrigger(Prefab(R"("FollowSourceMatTrigger": {})"), twin.node, {}, Play(kMark).GetNode());
  EXPECT_EQ(twin.materials[0]->GetFloat("_Gloss"), 0.75f);
  run.End();
  EXPECT_EQ(twin.materials[0], own);
}

TEST_F(Effects, AnObjectReachesAsFarAsItsSkill) {
  // Three different numbers show that no axis is exchanged for another.
  skill->mySkillEntity()->AttackRangeScale = {2, 1, 3};
  auto run = Play(R"("AttachObjectTrigger": {"myObjPrefeb": "Beam", "myUseAttackRangeScale": true}, "children": [
    {"name": "Beam", "active": false, "EffectRangeAdjuster": {"myItems": ["Ray"]}, "children": [{"name": "Ray"}]}])");
  Wait(0.1);
  // The object is a copy of the inactive "Beam" and comes last among the children, hence back().
  EXPECT_AT(run.GetNode()->Children().back()->Find("Ray")->LocalScale(), 2, 1, 3);
}

TEST_F(Effects, AChildPlaysAStateOfItsParentsObjectAndEndsWithIt) {
  auto parent = Play(R"("MarkTrigger": {}, "Animator": {"table": {"states": {"rest": {}, "open": {"length": 0.4}}}})");
  // The state is played by the animator of the parent, which is handed over as the last argument.
  auto run = T::ExecuteTrigger(Prefab(R"("AnimationParentTrigger": {"myStateName": "open"})"), hero->node, {}, {}, {},
                               parent.GetNode()->Get<MarkTrigger>().get());
  Wait(0.3);
  EXPECT_TRUE(run && parent.GetNode()->Get<Animator>()->CurrentState().Is("open"));
  Wait(0.3);
  // The state lasts 0.4 seconds. At 0.3 it is still played, at 0.6 it is over and has taken the
  // child with it.
  EXPECT_FALSE(run);
}

TEST_F(Effects, TheServerStartsAndEndsASkillsEffectsAndNamesItsAssistant) {
  // Add() has given the skill the newest id, so `lastId` names it in the messages below. Nothing
  // else may be added in between.
  auto& cast = *Add<SkillScenario, SkillEntity>(
      10020, {}, [&](auto& e) { e.SourceInfo.Id = e.SourceInfo.ExcutorId = enemy->myEntity->Id; });
  // Runs are recognised by their template, so other effects of the scene are not counted.
  auto shields = [] {
    auto effects = T::Instance()->node->GetAll<TriggerInfo>();
    return std::ranges::count(effects, T::Instance()->GetPrefabByTriggerID(1204), &TriggerInfo::myPrefab);
  };
  auto start = BareMatch::MakeRecord<ClientSkillTriggerMsg>([&](auto& msg) {
    msg.SkillId = lastId;
    msg.TriggerIndex = 3;
    msg.ClientTriggerId = 1204;
    msg.HasPos = true;
    msg.SkillPos = {1, 0, 2};
    msg.SkillRot = Quaternion::Identity();
  });

  // The message arrives twice, but the same skill and index may have one run only.
  for (int twice = 0; twice < 2; ++twice) {
    BareMatch::Receive(MsgType::GAME_SKILL_TRIGGER_START, start);
    Wait(0.5);
  }
  EXPECT_EQ(shields(), 1);
  EXPECT_AT(cast.node->Position(), 1, 0, 2);

  // The end names the skill and the index 3 of the start, not the id of the effect.
  BareMatch::Receive(MsgType::GAME_SKILL_TRIGGER_END,
                     BareMatch::MakeRecord<GameIntListMsg>([&](auto& msg) { msg.ValList = {lastId, 3}; }));
  Wait(0.5);
  EXPECT_EQ(shields(), 0);

  cast.myAssistant = cast.node->Add<SPAssistant>();
  // Until the server names an assistant there is none to be had.
  EXPECT_FALSE(cast.myAssistant->myObj());
  BareMatch::Receive(MsgType::GAME_SKILL_ASSISTANT, BareMatch::MakeRecord<GameSkillAssistantMsg>([&](auto& msg) {
                       msg.SkillId = lastId;
                       msg.AssistantId = weapon->myEntity->Id;
                     }));
  EXPECT_EQ(cast.myAssistant->myObj().get(), weapon.get());
}

TEST_F(Effects, ASkillsPlaceLiesAheadOfItsSourceButBeforeAWall) {
  // The wall is 1 thick and stands at z = 3, so its near side is at 2.5. The place wanted 6 units
  // ahead has to stop there.
  Make(R"({"position": [0, 0, 3], "BoxCollider": {"size": [4, 4, 1]}})");
  Node* maker = Make(R"({"SPPositionTarget": {"myRelativeToSource": true, "myOffset": [0, 0, 6]}})");
  Weak<Node> place = maker->Get<SPPositionTarget>()->DoCreateTarget(*skill);
  EXPECT_AT(place->Position(), 0, 1.5f, 2.5f);
  // The place belongs to its maker and has to vanish with it.
  maker->Destroy();
  Wait(0.1);
  EXPECT_FALSE(place);
}

TEST_F(Effects, ANumberFromAParameterIsForItsRunOnly) {
  // The run with a parameter comes first on purpose: the same template is played again without one
  // and must show its own 3, not the 7 left over.
  for (auto [param, shown] : {std::pair{TriggerParams::Of({{"n", 7}}), "7"}, {nullptr, "3"}}) {
    auto run = Play(R"("NumberTrigger": {"myPrefab": "@Thing", "myNumber": 3, "myParamKey": "n"})", param);
    EXPECT_EQ(run.GetNode()->GetBelow<TextMesh>()->text, shown);
    run.End(true);
    Step();
  }
}

TEST_F(Effects, ANumberDoesNotGiveAwayWhoHides) {
  // The source is hidden once before the number appears and once after, as the two take different
  // ways through the trigger.
  for (bool hidesBefore : {true, false}) {
    if (hidesBefore) hero->SetVisible(false, VisibleFlag::FADE);
    auto run =
        Play(R"("AttachToBoneTrigger": {"myHideWhileSourceInvisible": true}, "NumberTrigger": {"myPrefab": "@Thing"})");
    // In the first round this hides him a second time. One single showing must still be enough to
    // bring the number back.
    hero->SetVisible(false, VisibleFlag::FADE);
    auto& number = *run.GetNode()->Children().back();
    EXPECT_FALSE(number.IsActive()) << hidesBefore;
    hero->SetVisible(true, VisibleFlag::FADE);
    EXPECT_TRUE(number.IsActive()) << hidesBefore;
    run.End(true);
    Step();
  }
}

TEST_F(Effects, AnObjectFadesWithItsSourceInTheGrass) {
  Make(R"({"GrassManager": {}})");
  Step();
  auto run = Play(R"("AttachToBoneTrigger": {"myHideWhileSourceFade": true},
    "AttachObjectTrigger": {"myObjPrefeb": "@Bundles/Models/Weapon/311"})");
  auto& model = *run.GetNode()->GetBelow<ModelRenderer>();
  auto own = model.materials[0];
  // The event is raised directly, so no grass has to be grown around him.
  hero->OnFadeUpdated(GrassState::Fade);
  EXPECT_NE(model.materials[0], own);
  hero->OnFadeUpdated(GrassState::Show);
  // It gets back the same material object, not one that merely looks like it.
  EXPECT_EQ(model.materials[0], own);
}

TEST_F(Effects, TargetsAreSortedFromOnePlaceOrFromEachToTheNext) {
  auto at = [](float x) { return Make(fmt::format(R"({{"position": [{}, 0, 0]}})", x)); };
  // The objects stand at 3, -2 and 1, the hero at 0. `chain` is copied before the first sort
  // changes `targets`.
  TriggerHelper::Nodes near{at(-2)}, targets{at(3), near[0], at(1)}, chain = targets;
  // By distance from the hero the order is 1, -2, 3, so the one at -2 is second.
  EXPECT_EQ(TriggerHelper::SortByDist(hero->node, targets)[1], near[0]);
  // From one to the next it is 1, then 3, which is 2 away from there while -2 is 3 away. The one
  // at -2 comes last.
  EXPECT_EQ(TriggerHelper::SortOneByOne(hero->node, chain)[2], near[0]);
}

}  // namespace

// Kinds that show nothing themselves: they decide which other effects run, and when their own one ends. An effect with
// an EndByParentTriggerTrigger ends with its parent. If it shall go on, it gets the parent of this one instead
// (OwnParent).
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.

#include <charconv>

#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "core/random_utils.h"
#include "model/moving_entities.h"

using Prefabs = List<Weak<Node>>;

// Chooses an effect by weight. If all weights are 0 it is the first one; null if the lists are empty.
static Weak<Node> PickByWeight(const List<float>& weights, const Prefabs& prefabs) {
  float total = 0, sum = 0;
  for (float weight : weights) total += weight;
  float drawn = RandomUtils::Range(0.f, total);
  for (size_t i = 0; i < weights.size(); ++i) {
    sum += weights[i];
    if (sum >= drawn) return prefabs[i];
  }
  return {};
}

// ---- time

// Starts each effect at its time, and ends when all have ended.
struct SequenceTrigger : BaseTrigger {
  List<float> myTimeList;
  Prefabs myPrefabList;
  struct Step {
    float time;  // seconds after the start
    Weak<Node> prefab;
  };
  struct {
    std::vector<Step> steps;  // the earliest first
    size_t next = 0;          // index of the next step to start
    float elapsed = 0;
    List<TriggerRun> children;
  } run;
  void OnTriggerFastForward(float time) override { run.elapsed += SpeedScale() * time; }
  bool IsPooled() const override { return false; }  // Each run gets a new copy of the template.
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  void SubTrigger_OnDestroyEvent(TriggerInfo& trigger);
  void EndIfAllAreOver();
  TRIGGER(SequenceTrigger, BaseTrigger, myTimeList, myPrefabList)
};
REGISTER_COMPONENT(SequenceTrigger)

void SequenceTrigger::OnTriggerStart() {
  float scale = Param<float>("sequenceTimeScale").value_or(1);  // Scripts can stretch the whole sequence by it.
  for (size_t i = 0; i < myPrefabList.size(); ++i) run.steps.push_back({myTimeList[i] * scale, myPrefabList[i]});
  std::ranges::stable_sort(run.steps, {}, &Step::time);
  EachFrame();  // starts what is due at once
}

void SequenceTrigger::EachFrame() {
  // Once all have been started, this effect only waits for their ends (SubTrigger_OnDestroyEvent).
  if (run.next == run.steps.size() || !KeepRunningIf(bool(mySource()))) return;
  run.elapsed += DeltaTime();
  // Starts each effect whose time has come, and tells it by how much it is late. One that ends at once isn't waited
  // for, even if it still fades out.
  for (; IsRunning() && run.next < run.steps.size() && run.steps[run.next].time <= run.elapsed; ++run.next) {
    auto [time, prefab] = run.steps[run.next];
    if (auto child = StartChild(prefab, this, run.elapsed - time); child && !child->myEnd) {
      run.children.push_back(child);
      child->OnDestroyEvent.Add(this, &SequenceTrigger::SubTrigger_OnDestroyEvent);
    }
  }
  EndIfAllAreOver();  // The last ones may have ended as soon as they started.
}

void SequenceTrigger::SubTrigger_OnDestroyEvent(TriggerInfo&) { EndIfAllAreOver(); }

// Ends this effect once all steps have been started and none of them runs any more.
void SequenceTrigger::EndIfAllAreOver() {
  if (run.next == run.steps.size() && std::ranges::none_of(run.children, &TriggerRun::operator bool)) EndAndDestroy();
}

void SequenceTrigger::OnTriggerEnd() {
  for (auto& child : run.children)
    if (child) child->OnDestroyEvent.RemoveAll(this);
}

// Starts an effect after myDelayTime seconds.
struct DelayBehaviourTrigger : BaseTrigger {
  Weak<Node> myTriggerPrefab;
  float myDelayTime = 0;
  bool myAutoDestroy = true;
  struct {
    float time = 0;
    bool triggered = false;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void EndDelay();
  TRIGGER(DelayBehaviourTrigger, BaseTrigger, myTriggerPrefab, myDelayTime, myAutoDestroy)
};
REGISTER_COMPONENT(DelayBehaviourTrigger)

void DelayBehaviourTrigger::OnTriggerStart() {
  if (!myTriggerPrefab) LogUtils::Error("DelayBehaviourTrigger, myTriggerPrefab = null, name = {}", node->name);
  // Without a template no effect will start, so there is nothing to wait for.
  if (!myTriggerPrefab || myDelayTime == 0) EndDelay();
}

void DelayBehaviourTrigger::EachFrame() {
  run.time += DeltaTime();
  if (!run.triggered && run.time >= myDelayTime) EndDelay();
}

// Starts the other effect, if there is one. It is as fast as this one, and goes on without it: only an effect that has
// an EndByParentTriggerTrigger needs myAutoDestroy to be off.
void DelayBehaviourTrigger::EndDelay() {
  run.triggered = true;
  StartChild(myTriggerPrefab, this);
  if (myAutoDestroy) EndAndDestroy();
}

// Starts an effect again and again, at random intervals.
struct RepeatTrigger : BaseTrigger {
  float myDelayTime = 0;
  int32_t myRepeatTime = 1;  // how often it is repeated after the first time; below 0: without end
  float myMinRepeatInterval = 0, myMaxRepeatInterval = 1;
  Weak<Node> myTrigger;
  struct {
    float elapsed = 0, interval = 0;
    int32_t started = 0;
    bool begun = false;
  } run;
  void OnTriggerFastForward(float time) override { run.elapsed += SpeedScale() * time; }
  void EachFrame() override;
  void BeginInterval();
  TRIGGER(RepeatTrigger, BaseTrigger, myDelayTime, myRepeatTime, myMinRepeatInterval, myMaxRepeatInterval, myTrigger)
};
REGISTER_COMPONENT(RepeatTrigger)

void RepeatTrigger::EachFrame() {
  // No return here: while this effect fades out, it goes on repeating the other one.
  KeepRunningIf(mySource() && mySource()->IsActive());
  run.elapsed += DeltaTime();
  if (!run.begun && run.elapsed >= myDelayTime) BeginInterval();
  if (!run.begun || run.elapsed < run.interval) return;
  StartChild(myTrigger, OwnParent(), run.elapsed - run.interval);
  BeginInterval();
  ++run.started;
  // The first start is no repetition.
  if (run.started > myRepeatTime && myRepeatTime >= 0) EndAndDestroy();
}

// The first interval begins when the delay is over, so that the first effect comes only after both.
void RepeatTrigger::BeginInterval() {
  run.begun = true;
  run.elapsed = 0;
  run.interval = RandomUtils::Range(myMinRepeatInterval, myMaxRepeatInterval);
}

// ---- choices

// Starts one effect, chosen by weight, and ends with it.
struct RandomTrigger : BaseTrigger {
  List<float> myWeights;
  Prefabs myTriggers;
  struct {
    float late = 0;
    TriggerRun child;
  } run;
  void OnTriggerFastForward(float time) override { run.late += SpeedScale() * time; }
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(RandomTrigger, BaseTrigger, myWeights, myTriggers)
};
REGISTER_COMPONENT(RandomTrigger)

void RandomTrigger::OnTriggerStart() {
  // The chosen effect runs as if it had been started in place of this one, so it gets the same parent.
  run.child = StartChild(PickByWeight(myWeights, myTriggers), OwnParentElseSelf(), run.late);
  // The chosen effect may be over already. Otherwise this one waits for its end.
  if (KeepRunningIf(run.child && !run.child->myEnd))
    run.child->OnDestroyEvent.Add(this, [this](TriggerInfo&) { EndAndDestroy(); });
}

void RandomTrigger::OnTriggerEnd() {
  if (run.child) run.child->OnDestroyEvent.RemoveAll(this);
}

// Starts an effect every myInterval seconds, each chosen by weight, until it is ended itself.
struct RandomRepeatTrigger : BaseTrigger {
  List<float> myWeights;
  Prefabs myTriggers;
  float myInterval = 0;
  struct {
    float late = 0;
  } run;
  void OnTriggerFastForward(float time) override { run.late += SpeedScale() * time; }
  void OnTriggerStart() override { Run(Play()); }
  Routine Play();
  TRIGGER(RandomRepeatTrigger, BaseTrigger, myWeights, myTriggers, myInterval)
};
REGISTER_COMPONENT(RandomRepeatTrigger)

Routine RandomRepeatTrigger::Play() {
  while (auto prefab = PickByWeight(myWeights, myTriggers)) {
    // Each child, not only the first, skips the time by which this effect was late.
    StartChild(prefab, this, run.late);
    co_await Seconds(myInterval);
  }
  LogUtils::Error("RandomRepeatTrigger: {} prefab is null.", node->name);
  EndAndDestroy();
}

// Puts one of its texts into the parameters, the same on all clients that show the skill, and starts an effect with
// them. Whoever shares these parameters sees the text, too.
struct RandomSelectStringTrigger : BaseTrigger {
  Text myParamKey;
  List<Text> myParamValueList;
  Weak<Node> myTrigger;
  void OnTriggerStart() override;
  COMPONENT(RandomSelectStringTrigger, BaseTrigger, myParamKey, myParamValueList, myTrigger)
};
REGISTER_COMPONENT(RandomSelectStringTrigger)

void RandomSelectStringTrigger::OnTriggerStart() {
  if (!KeepRunningIf(!myParamValueList.empty())) return;
  // With the same seed all clients choose the same text. Without a seed each chooses for itself.
  int64_t seed = ParentSkillEntity() ? ParentSkillEntity()->StartTime() : Param<int64_t>("random_seed").value_or(0);
  auto random = seed != 0 ? SimpleRandom(seed) : SimpleRandom();
  auto param = myParam() ? myParam() : TriggerParams::Of();
  param->Set(myParamKey, myParamValueList[static_cast<size_t>(random.Next()) % myParamValueList.size()]);
  StartChild(myTrigger, this, param);
  EndAndDestroy();
}

// Starts the effect that belongs to the first threshold below a parameter's value. So the template lists the highest
// threshold first.
struct ConditionTrigger : BaseTrigger {
  Text myConditionKey;
  List<int32_t> myConditions;
  Prefabs myTriggers;
  bool myAutoDestroy = true;
  void OnTriggerStart() override;
  COMPONENT(ConditionTrigger, BaseTrigger, myConditionKey, myConditions, myTriggers, myAutoDestroy)
};
REGISTER_COMPONENT(ConditionTrigger)

// The whole number in a parameter, which may be a text; absent if it holds anything else.
static std::optional<int32_t> WholeNumber(const TriggerParams::Value& value) {
  std::string text = std::visit(
      []<class T>(const T& held) -> std::string {
        if constexpr (std::is_same_v<T, Text>) return held;
        if constexpr (std::is_arithmetic_v<T>) return fmt::format("{}", held);
        return {};
      },
      value);
  int32_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

void ConditionTrigger::OnTriggerStart() {
  auto* value = myParam() ? myParam()->Find(myConditionKey) : nullptr;
  auto number = value ? WholeNumber(*value) : std::nullopt;
  if (!KeepRunningIf(number.has_value())) return;
  auto met = std::ranges::find_if(myConditions, [&](int32_t threshold) { return threshold < *number; });
  if (met != myConditions.end()) StartChild(myTriggers[static_cast<size_t>(met - myConditions.begin())], this);
  if (myAutoDestroy) EndAndDestroy();
}

// Starts an effect once for each offset, and gives it the offset as the parameter "addition_offset".
struct MultiOffsetTrigger : BaseTrigger {
  List<Vector3> myOffsets;
  Prefabs myTriggers;
  void OnTriggerStart() override;
  COMPONENT(MultiOffsetTrigger, BaseTrigger, myOffsets, myTriggers)
};
REGISTER_COMPONENT(MultiOffsetTrigger)

void MultiOffsetTrigger::OnTriggerStart() {
  for (Vector3 offset : myOffsets) {
    auto param = myParam() ? myParam() : TriggerParams::Of();
    // All effects share these parameters. Each reads its offset when it starts, and the next round replaces it.
    param->Set("addition_offset", offset);
    for (auto& prefab : myTriggers) StartChild(prefab, OwnParent(), param);
  }
  EndAndDestroy();
}

// ---- flags and objects that the effects of one source hand to each other

// Starts an effect if an earlier one has left a flag with the source, and takes the flag away.
struct BoolParamTrigger : BaseTrigger {
  Weak<Node> myTriggerPrefab;
  Text myGlobalParamKey;
  void OnTriggerStart() override;
  COMPONENT(BoolParamTrigger, BaseTrigger, myTriggerPrefab, myGlobalParamKey)
};
REGISTER_COMPONENT(BoolParamTrigger)

void BoolParamTrigger::OnTriggerStart() {
  // Another effect has set the flag for the source, or nobody has. This also takes it away, so it counts only once.
  auto flag = TriggerManager::Instance()->FetchGlobalParam(mySource(), myGlobalParamKey);
  if (flag && std::get<bool>(*flag)) StartChild(myTriggerPrefab, OwnParent());
  EndAndDestroy();
}

// Registers the source under a key, by which a GlobalObjectTrigger finds it as long as this effect runs.
struct NotifyGlobalTrigger : BaseTrigger {
  Text myKey;
  void OnTriggerStart() override;
  void EachFrame() override { KeepRunningIf(bool(mySource())); }
  void OnTriggerEnd() override;
  COMPONENT(NotifyGlobalTrigger, BaseTrigger, myKey)
};
REGISTER_COMPONENT(NotifyGlobalTrigger)

void NotifyGlobalTrigger::OnTriggerStart() {
  if (KeepRunningIf(!myKey.empty())) TriggerManager::Instance()->NotifyAddGlobalObject(*this, myKey, mySource());
}

void NotifyGlobalTrigger::OnTriggerEnd() {
  if (auto manager = TriggerManager::Instance()) manager->NotifyRemoveGloablObject(*this, myKey);
}

// Starts an effect on the object that another effect of the same source has registered under the key. Without such an
// object nothing starts.
struct GlobalObjectTrigger : BaseTrigger {
  Text myKey;
  Weak<Node> myTrigger;
  void OnTriggerStart() override;
  COMPONENT(GlobalObjectTrigger, BaseTrigger, myKey, myTrigger)
};
REGISTER_COMPONENT(GlobalObjectTrigger)

void GlobalObjectTrigger::OnTriggerStart() {
  auto object = TriggerManager::Instance()->FetchGlobalObject(*this, myKey);
  TriggerManager::ExecuteTrigger(myTrigger, /*source=*/object, /*target=*/object);
  EndAndDestroy();
}

// ---- at the end

// Starts another effect when this one ends.
struct EndTrigger : BaseTrigger {
  Weak<Node> myTrigger;
  void OnTriggerEnd() override;
  COMPONENT(EndTrigger, BaseTrigger, myTrigger)
};
REGISTER_COMPONENT(EndTrigger)
void EndTrigger::OnTriggerEnd() { StartChild(myTrigger, this); }

// Runs another effect while this one fades out.
struct FadeOutTrigger : BaseTrigger {
  Weak<Node> myPrefab;
  struct {
    TriggerRun child;
  } run;
  void OnTriggerFadeout(float) override;
  void OnTriggerEnd() override { run.child.End(/*immediate=*/true); }
  TRIGGER(FadeOutTrigger, BaseTrigger, myPrefab)
};
REGISTER_COMPONENT(FadeOutTrigger)
void FadeOutTrigger::OnTriggerFadeout(float) { run.child = StartChild(myPrefab, this, /*param=*/Ref<TriggerParams>()); }

// ---- ending with something else

// Ends as soon as the parent object is gone.
struct EndWhileParentDestroy : BaseTrigger {
  void OnTriggerStart() override { EachFrame(); }
  void EachFrame() override;
  COMPONENT(EndWhileParentDestroy, BaseTrigger)
};
REGISTER_COMPONENT(EndWhileParentDestroy)
void EndWhileParentDestroy::EachFrame() { KeepRunningIf(bool(myParentObject())); }

// Ends DelayTime seconds after the parent object is gone.
struct EndAfterParentDestroy : BaseTrigger {
  float DelayTime = 0;
  struct {
    float elapsed = 0;
  } run;
  void OnTriggerStart() override { KeepRunningIf(bool(myParentObject())); }
  void EachFrame() override;
  TRIGGER(EndAfterParentDestroy, BaseTrigger, DelayTime)
};
REGISTER_COMPONENT(EndAfterParentDestroy)

void EndAfterParentDestroy::EachFrame() {
  if (myParentObject()) return;
  run.elapsed += DeltaTime();
  if (run.elapsed >= DelayTime) EndAndDestroy();
}

// Ends with the action of the parent skill; with OnlyBreak only if that is broken off. In any case it ends when its
// parent object is gone.
struct EndByParentSkillTrigger : BaseTrigger {
  bool OnlyBreak = true, myImmediately = true;
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  void Skill_OnActionEnd();
  COMPONENT(EndByParentSkillTrigger, BaseTrigger, OnlyBreak, myImmediately)
};
REGISTER_COMPONENT(EndByParentSkillTrigger)

void EndByParentSkillTrigger::OnTriggerStart() {
  if (!myParentSkill())
    EachFrame();  // The parent object may be gone already.
  else if (myParentSkill()->myActionEnd)
    Skill_OnActionEnd();
  else
    myParentSkill()->OnActionEnd.Add(this, [this](auto&&...) { Skill_OnActionEnd(); });
}

void EndByParentSkillTrigger::EachFrame() {
  if (!myParentObject()) EndAndDestroy(myImmediately);
}

void EndByParentSkillTrigger::Skill_OnActionEnd() {
  OnTriggerEnd();  // stops listening to the skill
  if (!OnlyBreak || myParentSkill()->IsBreak) EndAndDestroy(myImmediately);
}

void EndByParentSkillTrigger::OnTriggerEnd() {
  if (myParentSkill()) myParentSkill()->OnActionEnd.RemoveAll(this);
}

// Ends with the effect that has started this one.
struct EndByParentTriggerTrigger : BaseTrigger {
  bool myImmediately = true;
  void OnTriggerStart() override { EachFrame(); }
  void EachFrame() override;
  COMPONENT(EndByParentTriggerTrigger, BaseTrigger, myImmediately)
};
REGISTER_COMPONENT(EndByParentTriggerTrigger)

void EndByParentTriggerTrigger::EachFrame() {
  if (!Info().ParentRun) EndAndDestroy(myImmediately);
}

// ---- ending something else

// Ends the effect of the parent skill whose TriggerInfo has this name. If none of that name runs, nothing happens.
struct EndNamedTrigger : BaseTrigger {
  Text myName;
  void OnTriggerStart() override;
  COMPONENT(EndNamedTrigger, BaseTrigger, myName)
};
REGISTER_COMPONENT(EndNamedTrigger)

void EndNamedTrigger::OnTriggerStart() {
  if (myParentSkill()) myParentSkill()->GetNamedTrigger(myName).End();
  EndAndDestroy();
}

// Destroys the effect's parent object. The effect itself runs on, as its template says when it ends: for example by a
// TimeToLiveTrigger beside this one.
struct DestroyParentTrigger : BaseTrigger {
  void OnTriggerStart() override;
  COMPONENT(DestroyParentTrigger, BaseTrigger)
};
REGISTER_COMPONENT(DestroyParentTrigger)

void DestroyParentTrigger::OnTriggerStart() {
  if (KeepRunningIf(bool(myParentObject()))) myParentObject()->Destroy();
}

struct DestroySourceTrigger : BaseTrigger {
  float myDelay = 0;  // seconds
  void OnTriggerStart() override;
  COMPONENT(DestroySourceTrigger, BaseTrigger, myDelay)
};
REGISTER_COMPONENT(DestroySourceTrigger)

void DestroySourceTrigger::OnTriggerStart() {
  mySource()->Destroy(myDelay);
  EndAndDestroy();
}

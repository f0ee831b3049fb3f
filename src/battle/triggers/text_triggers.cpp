// Kinds that show texts and numbers: as they are, or counting down.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a parent
// skill: the cast that has started it.
// KeepRunningIf ends the effect unless its condition holds, and returns whether it does.

#include "battle/actions/action_agent.h"
#include "battle/match/utils.h"
#include "battle/objects/my_character.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "engine/seconds_passed.h"
#include "model/character_actions.h"
#include "model/moving_entities.h"
#include "ui/texts/value_texts.h"

// Shows one of its own children until the effect ends.
struct DisplayTrigger : BaseTrigger {
  Weak<Node> myPrefab;
  Weak<Node> myObject;
  bool myIsVisible = true;  // whether the object that the effect marks is visible
  void OnTriggerReset() override;
  void OnTriggerEnd() override { TriggerKit::Destroy(myObject); }
  void Show(const Weak<Node>& prefab);
  void SetNumber(int32_t num);
  void OnParentVisible(bool visible);
  MESSAGES(OnParentVisible)
  COMPONENT(DisplayTrigger, BaseTrigger, myPrefab)
};
REGISTER_COMPONENT(DisplayTrigger)

void DisplayTrigger::OnTriggerReset() {
  BaseTrigger::OnTriggerReset();
  myIsVisible = true;
}

void DisplayTrigger::Show(const Weak<Node>& prefab) {
  myObject = TriggerKit::CreateShownCopy(prefab, node);
  if (!myObject) return;
  Utils::ParticleScalePrepare(*myObject);
  myObject->SetActive(myIsVisible);  // The message may have come before the object was there.
}

// A message: who carries the effect hides or is seen again. The text would give him away.
void DisplayTrigger::OnParentVisible(bool visible) {
  myIsVisible = visible;
  if (myObject) myObject->SetActive(visible);
}

void DisplayTrigger::SetNumber(int32_t num) {
  if (myObject)
    for (auto* setter : myObject->GetAll<StringSetter>(/*includeInactive=*/true)) setter->Set(std::to_string(num));
}

// Shows the text that the effect gets as the parameter "stringContent".
struct SetStringTrigger : DisplayTrigger {
  void OnTriggerStart() override;
  COMPONENT(SetStringTrigger, DisplayTrigger)
};
REGISTER_COMPONENT(SetStringTrigger)

void SetStringTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(myPrefab))) return;
  myObject = TriggerKit::CreateShownCopy(myPrefab, node);
  // Show isn't used, as it would also scale the object's particles with the effect.
  if (auto text = Param<Text>("stringContent"); text && !text->empty()) myObject->GetBelow<StringSetter>()->Set(*text);
  myObject->SetActive(myIsVisible);
}

// Shows a number, in digits or as one of several nodes.
struct NumberTrigger : DisplayTrigger {
  int32_t myNumber = 0;
  Text myParamKey;                // name of a parameter of the run that holds the number instead
  List<Weak<Node>> myNumberList;  // if myPrefab is empty: one node for each of the numbers 1, 2 and so on
  void OnTriggerStart() override;
  COMPONENT(NumberTrigger, DisplayTrigger, myNumber, myParamKey, Optional, myNumberList)
};
REGISTER_COMPONENT(NumberTrigger)

void NumberTrigger::OnTriggerStart() {
  if (!KeepRunningIf(myPrefab || !myNumberList.empty())) return;
  int32_t number = myParamKey.empty() ? myNumber : Param<int32_t>(myParamKey).value_or(myNumber);
  if (myPrefab) {
    Show(myPrefab);
    SetNumber(number);
  } else if (myNumberList.HasIndex(int64_t{number} - 1)) {
    Show(myNumberList[static_cast<size_t>(number - 1)]);
    if (myObject) {  // It stands where the effect is, wherever the original lies in the template.
      myObject->SetLocalPosition({});
      myObject->SetLocalRotation(Quaternion::Identity());
      myObject->SetLocalScale(1);
    }
  }
}

// Counts down with a number each second, in the world or on the screen.
struct CountdownTrigger : DisplayTrigger {
  bool myIsUI = false;
  Text myAttachBone;
  int32_t myDuration = 0;
  bool myUseSkillTimeOffset = false, myUseSkillTime = false, myUseSourceActionTime = false, myAutoDestroy = false;
  void OnTriggerStart() override;
  void CreateObject();
  Routine StartCountdown(int32_t number, List<int32_t> list);  // shows the entries of `list` instead, if there are any
  COMPONENT(CountdownTrigger, DisplayTrigger, myIsUI, myAttachBone, myDuration, myUseSkillTimeOffset, myUseSkillTime,
            myUseSourceActionTime, myAutoDestroy)
};
REGISTER_COMPONENT(CountdownTrigger)

void CountdownTrigger::OnTriggerStart() {
  if (!KeepRunningIf(myPrefab && (!myIsUI || GameUIRoot::Instance()))) return;

  // The seconds come from the template or a parameter, from the skill, or from an action of the source. Each of
  // these takes the place of those before it, but a list that the skill gives stays.
  auto skill = ParentSkillEntity();
  int32_t number = myUseSkillTimeOffset && skill ? ClampTo<int32_t>(std::nearbyint(skill->TimeOffset))
                                                 : Param<int32_t>("duration").value_or(myDuration);
  List<int32_t> list;
  if (myUseSkillTime && skill) {
    number = skill->CountDown;
    list = skill->CountDownList;
  }

  auto* actions = myUseSourceActionTime && list.empty() ? TriggerKit::ActionAgentOf(mySource()) : nullptr;
  if (auto action = actions ? actions->GetActionBySerType(ClassOf<CountDownActionEntity>().typeCode) : nullptr) {
    auto& record = action->myEntity.To<CountDownActionEntity>();
    number = record.CountDown;
    list = record.CountDownList;
  }

  CreateObject();
  Run(StartCountdown(number, list));
}

// The number stands in the world or, with myIsUI, on the screen above the object that myAttachBone names, or to which
// that bone belongs.
void CountdownTrigger::CreateObject() {
  if (!myIsUI) return Show(myPrefab);
  myObject = UIUtils::Instantiate(*myPrefab, *GameUIRoot::Instance()->myAttachSlot);
  myObject->Get<AttachToObjUI>()->SetAttachObject(
      TriggerHelper::GetParentObj(*this, /*attachToSource=*/true, myAttachBone).get());
  myObject->SetActive(myIsVisible);
}

// Shows another number each second: the entries of `list` or, if that is empty, `number` and then down to 0. An effect
// that isn't ended afterwards goes on showing the last entry, or -1.
Routine CountdownTrigger::StartCountdown(int32_t number, List<int32_t> list) {
  for (SecondsPassed passed; list.empty() || passed < list.Count(); co_await passed.Next()) {
    int32_t shown = list.empty() ? number - passed : list[passed];
    SetNumber(shown);
    if (list.empty() && shown < 0) break;  // The 0 has been seen for a whole second.
    if (!KeepRunningIf(bool(mySource()))) co_return;
  }
  if (myAutoDestroy) EndAndDestroy();
}

// The list of the player's team in a battle royale: how each one fares, and what he has just picked up.

#include <deque>

#include "battle/actions/action_agent.h"
#include "battle/modes/screens/royale_screens.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud_utils.h"
#include "engine/frame_time.h"
#include "model/formula.h"
#include "model/weapon_actions.h"

// The icon of what a team-mate has picked up. It floats by and goes.
class ChijiTeamStatusItemGainItemEffect : public Component {
 public:
  void Init(const GameEntity& entity);
  void Started() override;
  COMPONENT(ChijiTeamStatusItemGainItemEffect, Component, myIcon, myLifeTime)

 private:
  Weak<Picture> myIcon;
  float myLifeTime = 1.2f;
};
REGISTER_COMPONENT(ChijiTeamStatusItemGainItemEffect)

void ChijiTeamStatusItemGainItemEffect::Init(const GameEntity& entity) { myIcon->sprite = GameSprite(*entity.Info()); }
// The icon waits hidden until its turn has come. It starts, and its time runs, only when it is shown.
void ChijiTeamStatusItemGainItemEffect::Started() { node->Destroy(myLifeTime); }

// The row of one player.
class ChijiTeamStatusItem : public Component {
 public:
  void Created() override;
  void Init(const Ref<GamePlayerInfo>& player);
  void AddGainItem(int32_t entityId);
  void EachFrame() override;
  // To try a template: they are called in each frame, and play their effect every three seconds.
  void TestLevelUp();
  void TestGainItem();
  MESSAGES(TestLevelUp, TestGainItem)
  COMPONENT(ChijiTeamStatusItem, Component, myNameTexts, myLevels, myGenders, myGenderObjs, myHpSlider, myActionTypes,
            myStatusImage, myMeObj, myOtherObj, myOffline, myLeaveObj, myGainItemPrefab, myLevelUpObj,
            myLevelUpEffectObj, myDieObjs, myDieColors, myWaitRescueTime)

 private:
  void Follow(const Ref<GameEntity>& entity);  // does nothing unless the entity is this player's character
  void UpdateHp();
  void UpdateLevel();
  void HandleOnBagUpdated(CharacterEntity& character, int32_t index);
  void HandleOnActionStart(Node*, BaseAction& action);
  void HandleOnActionEnd(Node*, BaseAction& action, bool isBreak);
  void SetStatus(MyActionType type);
  void RefreshStatus();
  void StopRescueTime();
  Node& QueueGainItem();

  List<Weak<Label>> myNameTexts, myLevels;
  List<GenderType> myGenders;
  List<Weak<Node>> myGenderObjs;
  Weak<Slider> myHpSlider;
  List<MyActionType> myActionTypes;  // the actions for which there is a picture
  Weak<Picture> myStatusImage;
  Weak<Node> myMeObj, myOtherObj, myOffline, myLeaveObj, myGainItemPrefab, myLevelUpObj, myLevelUpEffectObj;
  List<Weak<Graphic>> myDieObjs;
  List<Color> myDieColors, myPreColors;
  Weak<Label> myWaitRescueTime;

  Ref<GamePlayerInfo> myPlayer;
  Ref<CharacterEntity> myCharacterEnt;
  Map<int32_t, int32_t> myBagCounts;   // by the cell of the player's bag: how many things lie in it
  std::optional<int64_t> myDeathTime;  // when he died, in server time; none once nobody can bring him back
  bool myPlayLevelUpEffect = false, gameCompleted = false;
  std::deque<Weak<Node>> queuedItems;   // icons of what he has picked up; they float by one after the other
  double lastTime = 0;                  // when the last of them set off, in real time
  double testTime1 = 0, testTime2 = 0;  // seconds since the last effect of each test
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(ChijiTeamStatusItem)

void ChijiTeamStatusItem::Created() {
  // Copies of it fly by for what is picked up; the template must be hidden from the start, as the error says.
  if (myGainItemPrefab->IsActiveSelf()) LogUtils::Error("myGainItemPrefab 应初始化为隐藏");
}

void ChijiTeamStatusItem::Init(const Ref<GamePlayerInfo>& player) {
  myPlayer = player;
  for (auto& label : myNameTexts) label->text = player->Name;
  Parts::Show(myMeObj, IsMe(player->PlayerId));
  Parts::Show(myOtherObj, !IsMe(player->PlayerId));
  for (int i = 0; i < myGenderObjs.Count(); ++i) Parts::Show(myGenderObjs[i], i == myGenders.IndexOf(player->Gender));
  for (auto& part : myDieObjs) myPreColors.push_back(part->color);  // the row's colours while the player lives

  myHpSlider->SetRange(0, 10000);  // 10000 stands for the full health, as Formula::Float2Int gives it.
  Parts::Show(myLevelUpObj, false);
  Parts::Show(myLevelUpEffectObj, false);
  myStatusImage->sprite = nullptr;
  StopRescueTime();
  RefreshStatus();

  auto& game = *MeManager::MainGame();
  mySubscriptions.Add(player->OnGameConnChanged, this, &ChijiTeamStatusItem::RefreshStatus);
  MeManager::Instance()->OnGamePlayerLeave.Add(this, [this](const Ref<GamePlayerInfo>& who) {
    if (who->PlayerId == myPlayer->PlayerId) {
      StopRescueTime();
      RefreshStatus();
    }
  });
  game.OnGameComplete.Add(this, [this](int32_t) {
    gameCompleted = true;
    StopRescueTime();
  });
  game.OnAddEntity.Add(this, &ChijiTeamStatusItem::Follow);
  Follow(game.GetEntity(player->CharacterId));
}

// Shows how this player's character fares, once that has come into the match. Other entities are passed over.
void ChijiTeamStatusItem::Follow(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (myCharacterEnt || !character || character->PlayerID != myPlayer->PlayerId) return;
  myCharacterEnt = character;
  UpdateHp();
  UpdateLevel();
  // A team-mate's next levels are shown by an effect, but not the one that he has already.
  myPlayLevelUpEffect = !IsMe(myPlayer->PlayerId);

  auto& actions = *character->ObjectAs<MyCharacter>()->myActionAgent;
  mySubscriptions.Add(character->OnHpUpdated, this, &ChijiTeamStatusItem::UpdateHp);
  mySubscriptions.Add(character->OnLevelUpdated, this, &ChijiTeamStatusItem::UpdateLevel);
  mySubscriptions.Add(character->OnBagUpdated, this, &ChijiTeamStatusItem::HandleOnBagUpdated);
  mySubscriptions.Add(actions.OnActionStart, this, &ChijiTeamStatusItem::HandleOnActionStart);
  mySubscriptions.Add(actions.OnActionEnd, this, &ChijiTeamStatusItem::HandleOnActionEnd);
  for (auto& [index, cell] : character->Bag) myBagCounts[index] = cell->Entities.Count();
  // What the character is doing already is shown in the same way.
  for (auto& action : actions.Actions()) HandleOnActionStart(actions.node, *action);
}

void ChijiTeamStatusItem::UpdateHp() {
  myHpSlider->SetValue(static_cast<float>(Formula::Float2Int(myCharacterEnt->HpPercent())));
}

void ChijiTeamStatusItem::UpdateLevel() {
  // Levels count from 0 here, and from 1 on the screen.
  for (auto& label : myLevels) ShowNumber(label, int64_t{myCharacterEnt->Level} + 1);
  // The player himself has no effect here, nor has the level at which a team-mate is when his row begins to follow him.
  if (myPlayLevelUpEffect) {
    Parts::Replay(myLevelUpObj);
    Parts::Replay(myLevelUpEffectObj);
  }
}

void ChijiTeamStatusItem::HandleOnBagUpdated(CharacterEntity& character, int32_t index) {
  auto cell = character.Bag.Get(index);
  int32_t count = cell ? cell->Entities.Count() : 0;
  int32_t before = std::exchange(myBagCounts[index], count);
  if (count > before && !IsMe(myPlayer->PlayerId)) AddGainItem(cell->Entities[0]);
}

void ChijiTeamStatusItem::HandleOnActionStart(Node*, BaseAction& action) {
  if (myActionTypes.contains(action.myType())) SetStatus(action.myType());
  if (action.myType() == MyActionType::Die) {
    if (!gameCompleted) {  // After the end nobody is rescued.
      myDeathTime = action.myEntity->StartTime();
      Parts::Show(myWaitRescueTime, true);
    }
    for (size_t i = 0; i < myDieObjs.size(); ++i) myDieObjs[i]->color = myDieColors[i];
  }
  // A player who comes back into the match hears of all running actions. What his mates hold already isn't news.
  if (action.myRestored || IsMe(myPlayer->PlayerId)) return;
  if (auto arming = action.myEntity.As<ArmWeaponActionEntity>(); arming && arming->IsPick)
    AddGainItem(arming->WeaponId);
}

// The player no longer does what the picture shows. If he was dead, he lives again, and his row has its colours back.
void ChijiTeamStatusItem::HandleOnActionEnd(Node*, BaseAction& action, bool) {
  if (myActionTypes.contains(action.myType())) SetStatus(MyActionType::Idle);
  if (action.myType() != MyActionType::Die) return;
  StopRescueTime();
  for (size_t i = 0; i < myDieObjs.size(); ++i) myDieObjs[i]->color = myPreColors[i];
}

// Shows the picture of that action. Some have none, such as Idle.
void ChijiTeamStatusItem::SetStatus(MyActionType type) {
  bool has = myActionTypes.contains(type);
  myStatusImage->sprite = has ? ResourceManager::LoadSprite(Format("ChijiTeamStatus/{0}", NameOf(type))) : nullptr;
  RefreshStatus();
}

// A player who has left or lost his link has a sign for that, in place of the picture of what he does.
void ChijiTeamStatusItem::RefreshStatus() {
  bool left = myPlayer->Leave;
  constexpr int32_t kOnline = 1;
  bool isConnected = myPlayer->IsRobot || IsMe(myPlayer->PlayerId) || myPlayer->GameConn >= kOnline;
  bool offline = !left && !isConnected;
  Parts::Show(myLeaveObj, left);
  Parts::Show(myOffline, offline);
  Parts::Show(myStatusImage, !left && !offline && myStatusImage->sprite);
}

void ChijiTeamStatusItem::StopRescueTime() {
  myDeathTime.reset();
  Parts::Show(myWaitRescueTime, false);
}

Node& ChijiTeamStatusItem::QueueGainItem() {
  return *queuedItems.emplace_back(myGainItemPrefab->Copy(myGainItemPrefab->Parent()));
}

// Lets the icon of a thing float by that this player has picked up.
void ChijiTeamStatusItem::AddGainItem(int32_t entityId) {
  auto entity = MeManager::MainGame()->GetEntity(entityId);
  if (!entity) return LogUtils::Error("AddGainItem entity==null id:{}", entityId);
  QueueGainItem().Get<ChijiTeamStatusItemGainItemEffect>()->Init(*entity);
}

void ChijiTeamStatusItem::EachFrame() {
  // What he has picked up floats by, one icon after the other.
  constexpr double kIconInterval = 0.3;
  if (!queuedItems.empty() && FrameTime::realNow - lastTime >= kIconInterval) {
    lastTime = FrameTime::realNow;
    Parts::Show(queuedItems.front(), true);
    queuedItems.pop_front();
  }
  if (!myDeathTime) return;

  // Counts until he comes back by himself, where the dead do that, or until nobody can rescue him any more. In the kind
  // where they come back at first, nobody is rescued later on.
  auto relive = MeManager::MainGame().As<GameChijiRelive>();
  if (relive && relive->Mode == ChijiReliveMode::Death) return StopRescueTime();
  float waitTime = relive ? relive->Info()->ReliveDelay : static_cast<float>(ChijiUI::WAIT_RESCUE_TIME);
  float left = waitTime - TimeManager::CalcTimeElapsed(*myDeathTime);
  myWaitRescueTime->text = left < 0 ? "" : std::to_string(static_cast<int32_t>(std::ceil(left)));
}

// The two tests below are called in each frame, but play their effects only every three seconds: when this is true.
static bool AdvanceTestTimer(double& waited) {
  constexpr double kInterval = 3;
  waited += FrameTime::delta;
  if (waited <= kInterval) return false;
  waited = 0;
  return true;
}

void ChijiTeamStatusItem::TestLevelUp() {
  if (AdvanceTestTimer(testTime1) && myPlayLevelUpEffect) UpdateLevel();
}

void ChijiTeamStatusItem::TestGainItem() {
  if (AdvanceTestTimer(testTime2)) QueueGainItem();
}

class ChijiTeamStatusUI : public Component {
 public:
  void Started() override;
  COMPONENT(ChijiTeamStatusUI, Component, myPrefab)

 private:
  Weak<Node> myPrefab;
};
REGISTER_COMPONENT(ChijiTeamStatusUI)

// A row for each player of the own side, also for the player himself.
void ChijiTeamStatusUI::Started() {
  if (!HasTeamMates()) return node->SetActive(false);
  for (auto& player : MeManager::Instance()->GamePlayerList)
    if (player->Faction == MeManager::Faction())
      AddCopy(*myPrefab, *myPrefab->Parent()).Get<ChijiTeamStatusItem>()->Init(player);
}

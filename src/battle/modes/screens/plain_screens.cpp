// The screens of the modes that need little: the plain team match, the lessons and the boss.

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/match/follow_camera.h"
#include "battle/modes/boss_manager.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/my_character.h"
#include "battle/objects/regions.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud_utils.h"
#include "engine/frame_time.h"
#include "model/skill_info.h"
#include "ui/layout/screen_fit.h"

class GameTeamNormalUI : public GameUI {
 public:
  COMPONENT(GameTeamNormalUI, GameUI)
};
REGISTER_COMPONENT(GameTeamNormalUI)

class GameGuideUI : public GameUI {
 public:
  COMPONENT(GameGuideUI, GameUI)
};
REGISTER_COMPONENT(GameGuideUI)

// ---- the training ground

// Slides up with a word from the coach, and away for good at a tap or after a while.
class GameNoviceMonsterDialog : public Component {
 public:
  Event<> OnMovedDown;
  void Created() override;
  void Init(int32_t killCount);
  COMPONENT(GameNoviceMonsterDialog, Component, myContent, myBtn, myText1, myText2, myEsc, myShowEscDelay, myStayTime,
            myDownPos, myUpPos, myMoveSpeed)

 private:
  Routine StartMoveUp();
  Routine StartMoveDown();
  Routine Slide(Vector2 from, Vector2 to);
  void OnClicked();
  void MovedDown();
  Weak<Node> myContent;
  Weak<Button> myBtn;
  Weak<Label> myText1, myText2;
  Weak<Picture> myEsc;
  float myShowEscDelay = 3;  // seconds until a tap sends the coach away
  float myStayTime = 6;      // seconds after that until the coach goes by himself
  float myMoveSpeed = 2;     // the part of the way up or down that is done in a second
  Vector2 myDownPos, myUpPos;
  bool myMovedUp = false;
  RoutineSlot myMove;
};
REGISTER_COMPONENT(GameNoviceMonsterDialog)

void GameNoviceMonsterDialog::Created() {
  myBtn->OnClick.Add(this, &GameNoviceMonsterDialog::OnClicked);
  node->rect->SetPosition(myDownPos);
}

void GameNoviceMonsterDialog::Init(int32_t killCount) {
  myContent->SetActive(true);
  constexpr int32_t kFewKills = 2;
  Parts::Show(myText1, killCount > kFewKills);   // praise
  Parts::Show(myText2, killCount <= kFewKills);  // encouragement
  Run(myMove, StartMoveUp());
}

Routine GameNoviceMonsterDialog::Slide(Vector2 from, Vector2 to) {
  for (float part = 0; part < 1;) {
    co_await NextFrame();
    part = std::min(part + myMoveSpeed * FrameTime::delta, 1.f);
    node->rect->SetPosition(from + (to - from) * part);
  }
}

// The coach comes up. At first a tap can't send him away, so that he is read; later he goes by himself, too.
Routine GameNoviceMonsterDialog::StartMoveUp() {
  co_await Slide(myDownPos, myUpPos);
  co_await Seconds(myShowEscDelay);
  myMovedUp = true;
  Parts::Show(myEsc, true);
  co_await Seconds(myStayTime);
  myMovedUp = false;
  co_await StartMoveDown();
}

void GameNoviceMonsterDialog::OnClicked() {
  if (!myMovedUp) return;
  myMovedUp = false;
  Run(myMove, StartMoveDown());
}

Routine GameNoviceMonsterDialog::StartMoveDown() {
  co_await Slide(myUpPos, myDownPos);
  MovedDown();
}

void GameNoviceMonsterDialog::MovedDown() {
  OnMovedDown();
  node->Destroy();
}

// The screen of the training ground. There the hero's great skill is ready again as soon as it has ended.
class GameTrainingNoviceUI : public GameUI {
 public:
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  Ptr<const GameInfoTrainingNovice> GameInfo() const { return InfoOf<GameInfoTrainingNovice>(*MeManager::MainGame()); }
  COMPONENT(GameTrainingNoviceUI, GameUI, myMonsterDialog, Optional, myOwnTools, myHeroIcon)

 private:
  void ActionEndHandler(Node*, BaseAction& action, bool isBreak);
  Weak<GameNoviceMonsterDialog> myMonsterDialog;
  Weak<Node> myOwnTools;     // what spectators don't need
  Weak<Picture> myHeroIcon;  // on the button that changes the hero
  Ptr<const SkillInfo> mySkillInfo;
  Weak<MyCharacter> myCharacter;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(GameTrainingNoviceUI)

// When the server finds that it is time to leave the training ground, the coach says so.
void GameTrainingNoviceUI::Init() {
  GameUI::Init();
  Parts::Show(myOwnTools, !MeManager::Instance()->IsObserve);
  MatchOf<GameTrainingNovice>().OnShowExitTip.Add(this, [this](int32_t killCount) {
    if (myMonsterDialog) myMonsterDialog->Init(killCount);
  });
}

// The player has another hero, or none. From now on the screen waits for the end of that hero's great skill.
void GameTrainingNoviceUI::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  myCharacter = postChar;
  if (postChar && myHeroIcon) myHeroIcon->sprite = ResourceManager::LoadSprite(postChar->Info().Icon);
  mySkillInfo = postChar ? GameEntityManager::GetInfo<SkillInfo>(postChar->Info().AngerSkillId) : nullptr;
  if (mySkillInfo)
    mySubscriptions.Add(postChar->myActionAgent->OnActionEnd, this, &GameTrainingNoviceUI::ActionEndHandler);
}

void GameTrainingNoviceUI::ActionEndHandler(Node*, BaseAction& action, bool) {
  if (auto* skill = action.As<SkillAction>(); skill && skill->GetSkillID() == mySkillInfo->ClassId)
    myCharacter->FireSkillReady();
}

// A marker at the edge of the screen that points at the gate, and a sign over the gate for when that is in view.
class GameTrainingExitUI : public ScreenSideUI {
 public:
  void Started() override;
  COMPONENT(GameTrainingExitUI, ScreenSideUI, mySign)

  Weak<AttachToObjUI> mySign;
};
REGISTER_COMPONENT(GameTrainingExitUI)

void GameTrainingExitUI::Started() {
  auto gate = World::FindComponent<Exit>();
  Parts::Show(mySign, bool(gate));
  if (!gate) return;
  myFollow = gate->node;  // The marker at the edge points at it.
  if (mySign) mySign->SetAttachObject(gate->node);
}

// ---- the castle that the players defend

// Shows how the castle fares, wherever the players are, and tells of each wave of monsters.
class DefendedCastleUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(DefendedCastleUI, GameUIBase, myHp, myAlarm, myAlarmFrom)

 private:
  void Follow(const Ref<GameEntity>& entity);
  void UpdateUI();
  void LookAtCastle();
  void TellWave(int32_t wave);  // from 0
  Weak<Slider> myHp;
  Weak<Node> myAlarm;
  float myAlarmFrom = 0.35f;  // the alarm is shown when less than this part of the health is left
  Ref<CharacterEntity> myCastle;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(DefendedCastleUI)

void DefendedCastleUI::Init() {
  // The castle is a character as well. Follow passes over all others.
  for (auto& character : AllCharacters()) Follow(character);
  if (!myCastle) MeManager::MainGame()->OnAddEntity.Add(this, &DefendedCastleUI::Follow);
  MatchOf<GameMonsterDefence>().OnBatchStart.Add(this, &DefendedCastleUI::TellWave);
  // The outcome tells that the castle stands or has fallen, and the player sees it.
  MeManager::MainGame()->OnGameComplete.Add(this, [this](int32_t) { LookAtCastle(); });
}

// Follows the entity if it is the castle. The match's settings list what appears, and the castle's entry has the tag
// BaseSpawnTag.
void DefendedCastleUI::Follow(const Ref<GameEntity>& entity) {
  auto& info = *InfoOf<GameInfoMonsterDefence>(*MeManager::MainGame());
  auto castle = std::ranges::find(info.EntityList, info.BaseSpawnTag, &EntityAppearInfo::Tag);
  if (myCastle || castle == info.EntityList.end() || entity->_ClassID != castle->ClassId) return;
  myCastle = entity.As<CharacterEntity>();
  if (!myCastle) return;
  mySubscriptions.Add(myCastle->OnHpUpdated, this, &DefendedCastleUI::UpdateUI);
  UpdateUI();
}

void DefendedCastleUI::UpdateUI() {
  myHp->SetValue(myCastle->HpPercent());
  Parts::Show(myAlarm, myCastle->HpPercent() < myAlarmFrom);

  if (myCastle->HpPercent() <= 0) LookAtCastle();  // The match is lost now, and the player sees the castle fall.
}

void DefendedCastleUI::TellWave(int32_t wave) {
  auto& waves = InfoOf<GameInfoMonsterDefence>(*MeManager::MainGame())->BatchInfos;
  if (!waves.HasIndex(wave)) return;
  bool isLast = wave == waves.Count() - 1;
  Text news = isLast ? LanguageManager::GetText("castle_last_wave")
                     : LanguageManager::GetText("castle_wave", wave + 1, waves.Count());
  BattleMsgManager::Instance()->ShowMsg(news);
}

// Turns the camera to the castle, wherever the player's own hero stands.
void DefendedCastleUI::LookAtCastle() {
  auto castle = myCastle ? myCastle->ObjectAs<MyCharacter>() : nullptr;
  if (castle) FollowCameraController::Instance()->Observe(castle->node);
}

// The health of the King Crab, whom the last wave brings.
class SiegeBossUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(SiegeBossUI, GameUIBase, myObj, myHp, myName)

 private:
  void Follow(const Ref<GameEntity>& entity);
  void UpdateUI();
  Weak<Node> myObj;  // only shown while he fights
  Weak<Slider> myHp;
  Weak<Label> myName;
  Ref<CharacterEntity> myBoss;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(SiegeBossUI)

void SiegeBossUI::Init() {
  for (auto& character : AllCharacters()) Follow(character);
  MeManager::MainGame()->OnAddEntity.Add(this, &SiegeBossUI::Follow);
}

// Follows the entity if it is a boss. Of the monsters only he has a great skill.
void SiegeBossUI::Follow(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || character->IsPlayer || character->IsRobot || character->CharacterInfo()->AngerSkillId == 0) return;
  myBoss = character;
  myName->text = LanguageManager::GetText(myBoss->Info()->Name);
  mySubscriptions.Clear();
  mySubscriptions.Add(myBoss->OnHpUpdated, this, &SiegeBossUI::UpdateUI);
  UpdateUI();
}

void SiegeBossUI::UpdateUI() {
  myHp->SetValue(myBoss->HpPercent());
  myObj->SetActive(myBoss->HpPercent() > 0);
}

// ---- the boss

class GameBossUI : public GameUI {
 public:
  void Init() override;
  COMPONENT(GameBossUI, GameUI, myBossHp, myBossName, Optional, myBossIcons, myMarker)

 private:
  void UpdateUI();
  Weak<Slider> myBossHp;
  Weak<Label> myBossName;
  List<Weak<Picture>> myBossIcons;  // beside his bar, and on the marker
  Weak<ScreenSideUI> myMarker;      // points at the boss while he is out of sight
  Ref<CharacterEntity> myBoss;
  bool myIsBoss = false;  // the player plays the boss
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(GameBossUI)

void GameBossUI::Init() {
  GameUI::Init();
  // A fight against a boss always costs a ticket, and each boss has a ticket of its own. So there is one to be found.
  auto& boss = *BossManager::GetTicketInfo(MeManager::MainGame()->CostId);
  if (myBossName) myBossName->text = boss.Title();
  auto me = MeManager::MainCharacterEntity();
  myIsBoss = me && me->_ClassID == boss.CharacterId;
  // The boss is there from the start of the match, so nobody needs to wait for him.
  for (auto& character : AllCharacters())
    if (!myBoss && character->_ClassID == boss.CharacterId) myBoss = character;
  if (myIsBoss || !myBoss) return;  // The player sees his own health elsewhere.
  for (auto& icon : myBossIcons) icon->sprite = ResourceManager::LoadSprite(myBoss->Info()->Icon);
  if (myMarker) myMarker->myFollow = myBoss->ObjectAs<MyCharacter>()->node;
  mySubscriptions.Add(myBoss->OnHpUpdated, this, &GameBossUI::UpdateUI);
  UpdateUI();
}

void GameBossUI::UpdateUI() { myBossHp->SetValue(myBoss->HpPercent()); }

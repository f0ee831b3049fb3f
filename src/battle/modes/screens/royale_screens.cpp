// The screens of the battle royale, in which poison drives many sides together until one is left: how many are left,
// the poison on the mini-map, and the jump from the plane. "Chiji" is the name of the mode, and "Posion" means the
// poison: templates and scripts know these names.

#include "battle/modes/screens/royale_screens.h"

#include "battle/actions/action_agent.h"
#include "battle/match/mode_games.h"
#include "battle/modes/mode_requests.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map.h"
#include "battle_ui/mini_map/mini_map_info.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/weapon_info.h"
#include "net/my_event_manager.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/layout/screen_fit.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/widgets/vector_graphics.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(ChijiUI)

// The poison closes in by steps. This picks the present step's value from a setting that lists one for each step. The
// setting may list fewer steps than there are, and the last value then serves for the rest.
static float ValueOfStep(const GameChiji& game, const List<float>& values) {
  return values.empty() ? 0 : values[std::clamp(game.Step, 0, values.Count() - 1)];
}

// Of the circle at which the poison will stop next, in world units.
static float NextRadius(const GameChiji& game) { return ValueOfStep(game, game.InfoChiji()->PosionRadius); }
static bool IsLastStep(const GameChiji& game) { return game.Step >= game.InfoChiji()->PosionRadius.Count() - 1; }
// Below 0 while the poison is moving.
static float SecondsUntilClosing(const GameChiji& game) {
  return ValueOfStep(game, game.InfoChiji()->PosionDelay) - TimeManager::CalcTimeElapsed(game.StepStartTime());
}

// ---- on the mini-map

// The base of what is drawn on the mini-map about the poison.
class ChijiMapLayer : public Component {
 public:
  virtual void Init(MiniMap& miniMap);
  virtual void UpdateUI() {}
  COMPONENT(ChijiMapLayer, Component, myObj)

 protected:
  void ShowCircle(bool shown, Vector3 center, float radius);
  Weak<Node> myObj;
  Weak<MiniMap> myMiniMap;
  Weak<MyGameChiji> myGame;  // Its Center and Radius are those of the circle outside of which the poison is now.
  Ref<GameChiji> myMatch;    // Its Center is that of the circle at which the poison will stop next.
  Weak<ChijiUI> myUI;
};
REGISTER_COMPONENT(ChijiMapLayer)

// The layer is drawn anew when the map changes its scale, with each step of the poison, and when the first circle is
// announced.
void ChijiMapLayer::Init(MiniMap& miniMap) {
  myMiniMap = &miniMap;
  myGame = &dynamic_cast<MyGameChiji&>(*MyGame::Instance());
  myUI = &dynamic_cast<ChijiUI&>(*GameUI::Instance());
  myMatch = MeManager::MainGame().As<GameChiji>();
  miniMap.OnScaleChanged.Add(this, &ChijiMapLayer::UpdateUI);
  myGame->OnStepUpdate.Add(this, &ChijiMapLayer::UpdateUI);
  myUI->OnCountStart.Add(this, &ChijiMapLayer::UpdateUI);
  UpdateUI();
}

// `radius` is in world units; Scale() tells how many units of the map one of them takes.
void ChijiMapLayer::ShowCircle(bool shown, Vector3 center, float radius) {
  myObj->SetActive(shown);
  if (!shown) return;
  node->SetLocalPosition(myMiniMap->TransformWorldPos(center));
  myObj->rect->SetSize(Vector2{2, 2} * (myMiniMap->Scale() * radius));
}

// The circle outside of which the poison is now.
class ChijiPosionUI : public ChijiMapLayer {
 public:
  void UpdateUI() override;
  void EachFrame() override;
  COMPONENT(ChijiPosionUI, ChijiMapLayer)
};
REGISTER_COMPONENT(ChijiPosionUI)

void ChijiPosionUI::UpdateUI() { ShowCircle(myGame->myPosionObj->IsActiveSelf(), myGame->Center, myGame->Radius); }

void ChijiPosionUI::EachFrame() {
  if (SecondsUntilClosing(*myMatch) < 0) UpdateUI();
}

// The circle at which the poison will stop next. After the last step there is none.
class ChijiSaveUI : public ChijiMapLayer {
 public:
  void UpdateUI() override;
  COMPONENT(ChijiSaveUI, ChijiMapLayer)
};
REGISTER_COMPONENT(ChijiSaveUI)

void ChijiSaveUI::UpdateUI() {
  // myCountDownStart is false until the first circle has been announced.
  ShowCircle(myUI->myCountDownStart && !IsLastStep(*myMatch), myMatch->Center, NextRadius(*myMatch));
}

// A line from the character whom the camera follows to the middle of that circle, while he is outside of it.
class ChijiSaveLineUI : public ChijiMapLayer {
 public:
  void UpdateUI() override;
  void EachFrame() override;
  COMPONENT(ChijiSaveLineUI, ChijiMapLayer, myLine)

 private:
  Weak<ImageLine> myLine;
};
REGISTER_COMPONENT(ChijiSaveLineUI)

void ChijiSaveLineUI::EachFrame() { UpdateUI(); }

void ChijiSaveLineUI::UpdateUI() {
  if (!myUI->myCountDownStart || IsLastStep(*myMatch)) return myObj->SetActive(false);
  auto followed = FollowCameraController::Instance()->myFollow;
  if (!followed) return;
  Vector3 position = followed->Position();
  Vector3 center = myMatch->Center;
  bool outside = Vector3::Distance(position, center) >= NextRadius(*myMatch);
  myObj->SetActive(outside);
  if (outside) myLine->SetLine(myMiniMap->TransformWorldPos(center), myMiniMap->TransformWorldPos(position));
}

// ---- the screen

void ChijiUI::Created() {
  GameUI::Created();
  myExitBtn->OnClick.Add(this, &ChijiUI::OnExitBtnClick);
}

// The parts on the mini-map need it complete, so DoInit may have to wait for it.
void ChijiUI::Init() {
  GameUI::Init();
  Parts::Show(myExitBtn, false);
  auto map = MiniMapUI::Instance();
  auto mapInfo = MyGame::Instance()->myMiniMapInfo;
  bool hasMap = map && mapInfo && mapInfo->myEnable;
  if (hasMap && !map->myInited) return map->OnIntied.Add(this, &ChijiUI::DoInit);
  DoInit();
}

void ChijiUI::DoInit() {
  myGame = MeManager::MainGame().As<GameChiji>();
  myGame->OnFactionEnd.Add(this, &ChijiUI::HandleOnFactionEnd);
  MeManager::Instance()->OnGamePlayerLeave.Add(this, &ChijiUI::HandleOnGamePlayerLeave);
  MyEventManager::OnExitAfterGameEnd.Add(this, &ChijiUI::HandleOnGameEnd);  // the button below the outcome
  ShowNumber(myLeftPlayerText, FactionsLeft());
  ShowNumber(myTotalPlayerText, myGame->GetFactionCount());
  ShowTarget(myGame->Info()->Title);
  ListenToOwnDeaths();  // This calls CharacterDieHandler at once for a player who comes back dead.

  auto map = MiniMapUI::Instance();
  if (!map || !map->myInited) return;  // There is no mini-map in this match.
  for (auto& layer : {myPosionUIPrefab, mySafeUIPrefab, mySafeLineUIPrefab})
    map->AddUI(*layer, [](Node& ui, MiniMap& view) { ui.Get<ChijiMapLayer>()->Init(view); });
}

// The line goes again after some seconds.
void ChijiUI::ShowTarget(std::string_view key) {
  myTarget->text = LanguageManager::GetText(key);
  if (!myGame->End) Parts::Replay(myTarget);
}

int32_t ChijiUI::FactionsLeft() const { return myGame->GetFactionCount() - myGame->EndFactions.Count(); }

void ChijiUI::EachFrame() {
  if (!myGame) return;  // DoInit still waits for the mini-map.
  if (MyGameChiji::IsDecided()) return mySafeCount->SetActive(false);
  // The first circle is announced only some seconds after the start.
  if (!myCountDownStart &&
      (myGame->Step != 0 || TimeManager::CalcTimeElapsed(myGame->StepStartTime()) > myCountDelay)) {
    myCountDownStart = true;
    OnCountStart();
  }
  float left = SecondsUntilClosing(*myGame);
  bool counts = myCountDownStart && left >= 0;
  bool poisonBeginsToMove = mySafeCount->IsActiveSelf() && !counts;
  if (poisonBeginsToMove) ShowBattleMessage("fog_closes_in");
  mySafeCount->SetActive(counts);
  if (counts) ShowNumber(mySafeCountText, static_cast<int32_t>(left));
}

// While his mates can still bring him back, a dead player watches. After that he may also leave by the exit button.
void ChijiUI::CharacterDieHandler(MyCharacter* character, MyGameObject* killer) {
  if (!HasMateInMatch(*character)) return;  // Without a mate the player's side is out.
  StartWatching(*myObserveUI, killer);
  auto death = character->myActionAgent->GetActionByType(MyActionType::Die);
  Run(ieWS, StartShowExitBtn(death ? death->myEntity->StartTime() : TimeManager::GetTime()));
}

void ChijiUI::CharacterReliveHandler(MyCharacter* character) {
  SurvivalUI::CharacterReliveHandler(character);
  StopShowExitBtn();
}

Routine ChijiUI::StartShowExitBtn(int64_t deathTime) {
  while (TimeManager::CalcTimeElapsed(deathTime) < WAIT_RESCUE_TIME) co_await Seconds(1);
  Parts::Show(myExitBtn, !myHasComplete);
}

void ChijiUI::StopShowExitBtn() {
  ieWS.Stop();
  Parts::Show(myExitBtn, false);
}

void ChijiUI::HandleOnFactionEnd(int32_t faction) {
  ShowNumber(myLeftPlayerText, FactionsLeft());
  if (faction == MeManager::Instance()->MeFaction) StopShowExitBtn();
}

void ChijiUI::HandleOnGameComplete(int32_t winFaction) {
  GameUI::HandleOnGameComplete(winFaction);
  StopShowExitBtn();
}

void ChijiUI::OnExitBtnClick() {
  if (!myHasComplete) Prompts::Ask({this, &ChijiUI::LeaveEarly}, "chiji_confirm_exit", FactionsLeft());
}

// The dead player leaves the match before it is over, and sees his result.
void ChijiUI::LeaveEarly() {
  if (myHasComplete) return;  // The match has ended while the player was being asked.
  OperGameChijiEndAdvance::DoOperation({this, [this](int32_t errCode) {
                                          if (errCode == 0) HandleOnGameEnd();
                                        }});
}

// Tells the player that a team-mate has left the match.
void ChijiUI::HandleOnGamePlayerLeave(const Ref<GamePlayerInfo>& player) {
  auto& session = *MeManager::Instance();
  if (session.IsObserve || myHasComplete || player->Faction != session.MeFaction || IsMe(player->PlayerId)) return;
  Prompts::Toast("chiji_friend_exit", player->Name);
}

// An arrow at the edge of the screen that points to the team-mate.
class ChijiSideUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(ChijiSideUI, GameUIBase, myFriendSideUI)

 private:
  Weak<ScreenSideUI> myFriendSideUI;
};
REGISTER_COMPONENT(ChijiSideUI)

// The arrow points at a single mate: with several, at the last one in the list of players.
void ChijiSideUI::Init() {
  if (!HasTeamMates()) return node->SetActive(false);
  for (auto& player : MeManager::Instance()->GamePlayerList) {
    if (player->Faction != MeManager::Faction() || IsMe(player->PlayerId)) continue;
    auto mate = GameObjectManager::Find<MyCharacter>(player->CharacterId);
    if (!mate) continue;
    myFriendSideUI->myFollow = mate->node;
    auto forgetFallen = [this, fallen = Weak<Node>(mate->node)] {
      auto royale = MeManager::MainGame().As<GameChijiRelive>();
      bool comesBack = royale && royale->Mode != ChijiReliveMode::Death;
      if (!comesBack && myFriendSideUI->myFollow == fallen) myFriendSideUI->myFollow = nullptr;
    };
    mate->OnDie.Add(this, [=](MyCharacter*, MyGameObject*) { forgetFallen(); });
    if (IsDead(*mate->myCharacterEntity())) forgetFallen();
  }
}

// ---- the kind in which the dead come back by themselves for the first minutes

// Offers a player who comes back the choice of an item. The window stands at the edge of the screen, and closes by
// itself.
class ChijiReliveSelectItemPanel : public Component {
 public:
  void Created() override;
  void Init(const List<int32_t>& items);  // classes of weapons and items; the server offers three at most
  COMPONENT(ChijiReliveSelectItemPanel, Component, myPrefab, myGrid, myCloseBtn, myShowTime)

 private:
  void ItemClickHandler(Node& slot);
  void Close() { Prompts::CloseWindowOf(*this); }
  Weak<Node> myPrefab, myGrid;
  Weak<Button> myCloseBtn;
  float myShowTime = 10;
  List<Weak<Node>> myItemObjList;
  List<int32_t> myItemClassIds;
};
REGISTER_COMPONENT(ChijiReliveSelectItemPanel)

void ChijiReliveSelectItemPanel::Created() {
  constexpr int kSlots = 3;
  while (myItemObjList.Count() < kSlots) {
    auto& slot = AddCopy(*myPrefab, *myGrid);
    UGUIEventListener::Get(slot).onClick.Add(this, &ChijiReliveSelectItemPanel::ItemClickHandler);
    myItemObjList.push_back(&slot);
  }
  myCloseBtn->OnClick.Add(this, &ChijiReliveSelectItemPanel::Close);
}

void ChijiReliveSelectItemPanel::Init(const List<int32_t>& items) {
  myItemClassIds = items;
  for (int i = 0; i < myItemObjList.Count(); ++i) {
    myItemObjList[i]->SetActive(items.HasIndex(i));
    if (!items.HasIndex(i)) continue;
    auto weapon = GameEntityManager::GetInfo<WeaponInfo>(items[i]);
    myItemObjList[i]->Find("Icon")->Get<Picture>()->sprite =
        weapon ? GameSprite(*weapon) : ResourceManager::LoadSprite(Format("item/{0}", items[i]));
  }
  After(myShowTime, [this] { Close(); });
}

void ChijiReliveSelectItemPanel::ItemClickHandler(Node& slot) {
  OperChijiReliveSelectItem::DoOperation(myItemClassIds[myItemObjList.IndexOf(&slot)]);
  Close();
}

class ChijiReliveUI : public ChijiUI {
 public:
  void DoInit() override;
  void HandleOnGameComplete(int32_t winFaction) override;
  COMPONENT(ChijiReliveUI, ChijiUI, myLeftTime)

 private:
  void MainGame_OnGameStart();
  void ModeUpdateHandler();
  void ShowLastPhase();
  void SelectItemHandler(const List<int32_t>& list);
  Weak<CountdownUI> myLeftTime;
};
REGISTER_COMPONENT(ChijiReliveUI)

void ChijiReliveUI::DoInit() {
  ChijiUI::DoInit();
  auto& game = MatchOf<GameChijiRelive>();
  game.OnModeUpdate.Add(this, &ChijiReliveUI::ModeUpdateHandler);
  game.OnSelectItem.Add(this, &ChijiReliveUI::SelectItemHandler);
  // The offer may have come while the scene was loading.
  if (!game.OfferedItemIds.empty()) SelectItemHandler(game.OfferedItemIds);
  game.OnGameStart.Add(this, &ChijiReliveUI::MainGame_OnGameStart);
  if (game.Started) MainGame_OnGameStart();
  if (game.Mode == ChijiReliveMode::Death) ShowLastPhase();  // last, as it hides the clock that the line above shows
}

void ChijiReliveUI::MainGame_OnGameStart() {
  auto& game = MatchOf<GameChijiRelive>();
  ShowCountdown(*myLeftTime, static_cast<float>(game.InfoChijiRelive()->Time), game.StartTime());
}

void ChijiReliveUI::ModeUpdateHandler() {
  if (MatchOf<GameChijiRelive>().Mode != ChijiReliveMode::Death) return;
  ShowBattleMessage("进入死斗模式, 死亡不会复活!!!");  // "Sudden death: nobody comes back!!!"
  ShowLastPhase();
}

// The dead no longer come back. The clock told how long they would, so it is gone from now on.
void ChijiReliveUI::ShowLastPhase() {
  ShowTarget("royale_last_target");
  Parts::Show(myLeftTime, false);
}

// The server keeps only its newest offer. An older one is withdrawn, also if it still waits for its turn.
void ChijiReliveUI::SelectItemHandler(const List<int32_t>& list) {
  WindowManager::Instance()->Withdraw(WindowName::CHIJI_RELIVE_SELECT_ITEM);
  if (list.empty()) return;  // There is nothing to choose from.
  WindowManager::Queue<ChijiReliveSelectItemPanel>(OrderedPopupPriority::High,
                                                   [list](ChijiReliveSelectItemPanel& panel) { panel.Init(list); });
}

void ChijiReliveUI::HandleOnGameComplete(int32_t winFaction) {
  ChijiUI::HandleOnGameComplete(winFaction);
  WindowManager::Instance()->Withdraw(WindowName::CHIJI_RELIVE_SELECT_ITEM);
}

// ---- the plane

// The base of what is shown while the player's character is aboard.
class PlaneRideUI : public Component {
 public:
  void Started() override;
  COMPONENT(PlaneRideUI, Component)

 protected:
  virtual void ShowRide(const RidePlaneActionEntity* /*ride*/) {}  // null: the player isn't aboard
};
REGISTER_COMPONENT(PlaneRideUI)

// Calls ShowRide with the player's ride, also one that has begun already, and with null once he isn't aboard.
void PlaneRideUI::Started() {
  auto me = MeManager::MainCharacter();
  auto aboard = me ? me->myActionAgent->GetActionByType(MyActionType::RidePlane) : nullptr;
  ShowRide(aboard ? &aboard->myEntity.To<RidePlaneActionEntity>() : nullptr);
  if (!me) return;
  me->myActionAgent->OnActionStart.Add(this, [this](Node*, BaseAction& action) {
    if (auto ride = action.myEntity.As<RidePlaneActionEntity>()) ShowRide(ride.get());
  });
  me->myActionAgent->OnActionEnd.Add(this, [this](Node*, BaseAction& action, bool) {
    if (action.myEntity.As<RidePlaneActionEntity>()) ShowRide(nullptr);
  });
}

// The button to jump.
class PlaneDropBtn : public PlaneRideUI {
 public:
  void Created() override;
  void HandleOnClick();
  COMPONENT(PlaneDropBtn, PlaneRideUI, myContent, myBtn)

 private:
  void ShowRide(const RidePlaneActionEntity* ride) override;
  Weak<Node> myContent;
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(PlaneDropBtn)

void PlaneDropBtn::Created() { myBtn->OnClick.Add(this, &PlaneDropBtn::HandleOnClick); }
void PlaneDropBtn::HandleOnClick() { OperPlaneDrop::DoOperation(); }
void PlaneDropBtn::ShowRide(const RidePlaneActionEntity* ride) { myContent->SetActive(ride); }

// How many are still aboard.
class PlaneCharacterCountUI : public PlaneRideUI {
 public:
  void EachFrame() override;
  static Ref<PlaneEntity> GetPlane(const RidePlaneActionEntity& rideAction);  // null once it has left
  COMPONENT(PlaneCharacterCountUI, PlaneRideUI, myCountText, myCurCountText)

 private:
  void ShowRide(const RidePlaneActionEntity* ride) override;
  Text myCountText = "plane_character_count";
  Weak<Label> myCurCountText;
  Ref<PlaneEntity> myPlaneEntity;
  int32_t myPreCount = -1;
};
REGISTER_COMPONENT(PlaneCharacterCountUI)

Ref<PlaneEntity> PlaneCharacterCountUI::GetPlane(const RidePlaneActionEntity& rideAction) {
  return MeManager::MainGame()->GetEntity(rideAction.PlaneId).As<PlaneEntity>();
}

void PlaneCharacterCountUI::ShowRide(const RidePlaneActionEntity* ride) {
  myPlaneEntity = ride ? GetPlane(*ride) : nullptr;
  node->SetActive(bool(myPlaneEntity));
}

// Only shown while the player is aboard, so there is a plane.
void PlaneCharacterCountUI::EachFrame() {
  int32_t count = myPlaneEntity->CharacterList.Count();
  if (myPreCount == count) return;
  myPreCount = count;
  myCurCountText->text = LanguageManager::GetText(myCountText, count);
}

#include "battle_ui/hud/game_ui_root.h"

#include "account/me.h"
#include "battle/actions/action_agent.h"
#include "battle/actions/base_action.h"
#include "battle/match/my_game.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_labels.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/hp_bars.h"
#include "battle_ui/hud/skill_buttons.h"
#include "battle_ui/hud/weapon_buttons.h"
#include "battle_ui/hud_utils.h"
#include "core/random_utils.h"
#include "engine/draw/material.h"
#include "engine/renderer.h"
#include "guilds/screens/competition_bracket.h"
#include "lobby/lobby_ui_root.h"
#include "model/game_modes.h"
#include "net/my_event_manager.h"
#include "presentation/shader_effect.h"
#include "progression/function_limits.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "ui/effects/ugui_tweener.h"

REGISTER_COMPONENT(HPDrift)
REGISTER_COMPONENT(GameUIRoot)
REGISTER_COMPONENT(HideGameFrontBtns)

constexpr double kHpDriftInterval = 0.1;  // seconds between two numbers of one character

void GameUIRoot::Created() { SetInstance(); }

void GameUIRoot::Started() {
  GameUIBase::Started();
  for (auto& atlas : myPreloadAtlas) ResourceManager::LoadAtlas(atlas);
}

void GameUIRoot::Init() {
  auto objects = GameObjectManager::Instance();
  for (auto& object : objects->ObjectList()) OnObjectCreated(object.get());
  objects->OnObjectCreated.Add(this, &GameUIRoot::OnObjectCreated);
  objects->OnObjectRemoved.Add(this, &GameUIRoot::OnObjectRemoved);

  if (MeManager::Instance()->IsObserve) {
    InitObserver();
  } else {
    // After his own match the player doesn't return to the hall of live matches.
    LobbyUIRoot::NextOpenObserveHallPanel = false;
    Parts::Show(mySprayBtn, !Me().SprayFileName.empty());
    bool hasCalls = !MeManager::MainGame()->Info()->VoiceMsgList.empty();
    Parts::Show(myVoiceBtn, hasCalls);
    // The spray's button takes the place of the missing one, so that the column has no hole.
    if (!hasCalls && mySprayBtn) mySprayBtn->rect->SetPosition(myVoiceBtn->Child("Btn")->rect->Position());
    AskForCharacter();
  }
  myInited = true;
  MyEventManager::OnGameUIInited();
}

void GameUIRoot::InitObserver() {
  Parts::Show<Node>(
      {myJoystickPanel, mySkillPanel, myEmotionBtn, mySprayBtn, myVoiceBtn, myChangeCharacterBtn, mySettingBtn}, false);
  auto& screen = *WindowManager::Open<GameObserveUI>();
  auto me = MeManager::Instance();
  if (me->IsWatchingLive)
    screen.node->Add<GameObserveUI_Live>()->Init(screen);
  else
    screen.node->Add<GameObserveUI_Video>()->Init(screen);

  // Whoever has come from the hall of live matches returns there. The windows of a cup lead back by themselves, and the
  // audience of a private match has come from its team's room.
  bool comesFromCup = CompetitionGameVideoBtn::IsWatchingCompetitionVideoFromCompetition;
  CompetitionGameVideoBtn::IsWatchingCompetitionVideoFromCompetition = false;
  if (comesFromCup) return;
  if (!me->IsWatchingLive || me->lvGameInfo->LiveType != LiveType::PrivateLive)
    LobbyUIRoot::NextOpenObserveHallPanel = true;
}

// Opens the choice of a hero, if the player has none yet and the match leaves that to him. When it starts, the server
// has chosen for whoever hasn't.
void GameUIRoot::AskForCharacter() {
  auto& game = *MeManager::MainGame();
  auto me = GamePlayerInfo::Find(Me().Id);
  if (me && me->CharacterClassId < 1 && !game.Info()->AutoSelectCharacter && !game.Started)
    ChangeCharacterBtn::OpenPanel();
}

// ---- factions

Color GameUIRoot::GetFactionUIColor(const CharacterEntity& entity) const {
  return MeManager::MainCharacterEntity() == &entity ? mySelfColor : GetFactionUIColor(entity.Faction);
}

Color GameUIRoot::GetFactionUIColor(int32_t faction) const {
  if (faction == MeManager::Faction()) return myFriendColor;
  if (!MyGame::Instance()->UseSeparateEnemyColor) return myEnermyColor;
  return myEnemyColorList[EnemyIndex(faction, myEnemyColorList.Count())];
}

// The ring on the ground below a character. Some modes give each enemy faction one of its own.
Node* GameUIRoot::GetFactionEffect(int32_t faction) const {
  if (faction == MeManager::Faction()) return myMeFactionEffectPrefab.get();
  if (!MyGame::Instance()->UseSeparateEnemyEffect) return myEnemyFactionEffectPrefab.get();
  return myEnemysFactionEffectPrefab[EnemyIndex(faction, myEnemysFactionEffectPrefab.Count())].get();
}

// All bodies of a side share these copies, so that they can be drawn together.
Ref<Material> GameUIRoot::GetOutlinedMaterial(const Ref<Material>& plain, Color color) {
  for (auto& made : mySideMaterials)
    if (made.plain == plain && made.color == color) return made.outlined;
  auto outlined = plain->Copy();
  outlined->SetFloat("_Outline", myOutlineWidth);
  outlined->SetColor("_OutLineColor", color);
  mySideMaterials.push_back({plain, outlined, color});
  return outlined;
}

// Friend, foe and the player's own hero are told apart by the line around them. An effect may be changing the look of
// the body at the moment: the line is then drawn around that look, and also around the body's own one, which returns
// when the effect ends.
void GameUIRoot::OutlineBody(MyCharacter& character) {
  Color pale = GetFactionUIColor(*character.myCharacterEntity());
  Color color{pale.r * pale.r, pale.g * pale.g, pale.b * pale.b, 1};  // the same tone, stronger
  auto outline = [&](List<Ref<Material>>& materials) {
    for (auto& material : materials) {
      if (!material || !material->shader->ofModels) continue;  // not of the body: a shadow, say, or a glow
      // The body may have its line already, in the colour of another side. `made` then also has its plain material.
      auto made = std::ranges::find(mySideMaterials, material, &SideMaterial::outlined);
      bool isOutlined = made != mySideMaterials.end();
      auto plain = isOutlined ? made->plain : material;
      if (!isOutlined || made->color != color) material = GetOutlinedMaterial(plain, color);
    }
  };

  auto effects = ShaderEffectHelper::Instance();
  for (auto& renderer : character.myRenderers) {
    if (!renderer) continue;
    outline(renderer->materials);
    if (auto* own = effects ? effects->FindOwnMaterials(*renderer) : nullptr) outline(*own);
  }
}

// ---- names and bars over objects

// A later bar lies over an earlier one.
int32_t GameUIRoot::GetHpSortOrder() {
  constexpr int32_t kStep = 10;  // room for the parts of one bar
  int32_t order = CurrentHpSortOrder;
  CurrentHpSortOrder += kStep;
  return order;
}

void GameUIRoot::ReplaceUI(Map<int32_t, Weak<Node>>& dict, int32_t key, Node* ui) {
  if (auto old = dict.Get(key)) old->Destroy();
  if (ui)
    dict[key] = ui;
  else
    dict.erase(key);
}

// The player has another hero now, whose line has a colour of its own.
void GameUIRoot::MeUpdate(MyCharacter* preChar, MyCharacter* postChar) {
  for (auto* character : {preChar, postChar})
    if (character && character->myEntity && character->myShowFactionEffect) OutlineBody(*character);
}

void GameUIRoot::OnObjectCreated(MyGameObject* obj) {
  if (!obj || !obj->myEntity) return;
  if (auto* character = dynamic_cast<MyCharacter*>(obj)) {
    if (character->myShowAttachUI) CreateUI(*character);
    // The ring on the ground and the line around the body tell friend from foe. Some templates do without.
    if (!character->myShowFactionEffect) return;
    AddCopy(*GetFactionEffect(character->GetFaction()), *character->node);
    OutlineBody(*character);
    character->myBodyAgent->OnBodyChanged.Add(this, [this](MyCharacter* changed, MyBody*) { OutlineBody(*changed); });
    return;
  }

  // Of all other things only those have a bar that can be hit and whose template names one.
  auto* target = dynamic_cast<IBattleObject*>(obj);
  if (!target || !target->HpSliderPrefab()) return;
  auto& ui = AddCopy(*target->HpSliderPrefab(), *myAttachSlot);
  auto bar = ui.Get<AttachEntityHpSpriteUI>();
  if (!bar) {
    LogUtils::Error("GameUIRoot --- entity hp --- null {}", obj->node->name);
    return ui.Destroy();
  }
  bar->Init(*target);
  ReplaceUI(myAttachTopUIDict, obj->myEntity->Id, &ui);
}

void GameUIRoot::OnObjectRemoved(MyGameObject* obj) {
  if (!obj->myEntity) return;
  ReplaceUI(myAttachTopUIDict, obj->myEntity->Id, nullptr);
  myLastHpDriftTimeDict.erase(obj->myEntity->Id);
}

static bool ShowsName(const CharacterEntity& entity) {
  return entity.IsPlayer || entity.IsRobot || MyGame::Instance()->ShowMonsterName;
}

// A character that comes back, or that starts the next round, has its full health again. That is no healing, so no
// number floats up.
static bool IsMadeWhole(const MyCharacter& character) {
  auto rounds = MeManager::MainGame().As<GameTeamMatch>();  // null in modes without rounds
  return character.myActionAgent->IsCurrentDie() || (rounds && !rounds->IsStarted);
}

void GameUIRoot::CreateUI(MyCharacter& character) {
  auto entity = character.myCharacterEntity();
  auto& top = *AddCopy(*myTopAttachUIPrefab, *myAttachSlot).Get<AttachToCharacterUI>();
  ReplaceUI(myAttachTopUIDict, entity->Id, top.node);
  top.Init(character);

  auto& main = *top.myMainNode;
  if (auto player = GamePlayerInfo::Find(entity->PlayerID); player && player->Title > 0)
    AddCopy(*myAttachTitlePrefab, *top.myTitleNode).Get<AttachTitleUI>()->Init(character, player->Title);
  if (ShowsName(*entity)) AddCopy(*myNameUIPrefab, main).Get<AttachNameUI>()->Init(character);
  if (MyGame::Instance()->ShowLevel && myLevelUIPrefab)
    AddCopy(*myLevelUIPrefab, main).Get<AttachLevelUI>()->Init(character);
  AddCopy(*myHpUIPrefab, main).Get<AttachHpSpriteUI>()->Init(character);
  if (myCaughtUIPrefab) AddCopy(*myCaughtUIPrefab, main).Get<AttachWeaponCatchUI>()->Init(character);
  // Energy pays for rolling, which function_limit.csv may keep from new players.
  if (MeManager::Instance()->IsMeCharacter(entity) && myEnergyUIPrefab &&
      !FunctionLimitManager::IsRollLimit(MeManager::MainPlayer().get())) {
    AddCopy(*myEnergyUIPrefab, main).Get<CharacterEnegyUI>()->Init(character);
  }

  character.OnDamage.Add(this, &GameUIRoot::Character_OnDamage);
  entity->OnHpUpdated.Add(this, [this](CharacterEntity& healed, int32_t change) {
    // No number tells of the health with which a character comes into being, back to life, or into a new round.
    constexpr Color kGreen{0, 1, 0, 1};
    bool comesIntoBeing = !healed.Applyed;
    auto view = healed.ObjectAs<MyCharacter>();
    if (change > 0 && !comesIntoBeing && view && !IsMadeWhole(*view)) ShowDrift(*view, change, kGreen);
  });
}

AttachToCharacterUI* GameUIRoot::FindTopUI(int32_t entityId) const {
  auto ui = myAttachTopUIDict.Get(entityId);
  return ui ? ui->Get<AttachToCharacterUI>().get() : nullptr;
}

void GameUIRoot::UpdateAttachUIVisibleByRoof(int32_t characterId, bool visible) {
  auto character = GameObjectManager::Find<MyCharacter>(characterId);
  if (!character) return;
  // Beside name and health these are the character's shield, and the stars or gems that he carries.
  for (auto* ui : myAttachSlot->GetAll<AttachToCharacterUI>(/*includeInactive=*/true))
    if (ui->IsAttachedTo(*character)) ui->UpdateRoofHide(!visible);
}

// The node with the name and the bars over a character; null if nothing hangs over him.
Node* GameUIRoot::GetAttachTopUIMainNode(const MyCharacter& character) const {
  int32_t id = character.myEntity->Id;
  if (auto* top = FindTopUI(id)) return top->myMainNode.get();
  if (myAttachTopUIDict.contains(id)) LogUtils::Error("AttachToCharacterUI not exist");
  return nullptr;
}

void GameUIRoot::AttachExtraUIToCharacterTop(const MyCharacter& character, Node& ui) {
  if (!myAttachTopUIDict.contains(character.myEntity->Id)) return LogUtils::Error("character top ui not exist");
  if (auto* main = GetAttachTopUIMainNode(character)) ui.SetParent(main, /*keepWorld=*/false);
}

// Also characters who come later get such a name.
void GameUIRoot::ReplaceAttachName(Node& prefab) {
  myNameUIPrefab = &prefab;
  for (auto& [id, ui] : myAttachTopUIDict) {
    auto character = GameObjectManager::Find<MyCharacter>(id);
    if (!character) continue;
    auto old = ui->GetBelow<AttachNameUI>(/*includeInactive=*/true);
    if (!old) continue;  // a monster without a name
    AddCopy(prefab, *old->node->Parent()).Get<AttachNameUI>()->Init(*character);
    old->node->Destroy();
  }
}

void GameUIRoot::CreateActionShieldHpUI(BaseAction& action, const Node& prefab) {
  if (!action.As<IFilterDamageAction>()) return;
  auto& ui = AddCopy(prefab, *myAttachSlot);
  auto bar = ui.Get<AttachActionShieldHpSpriteUI>();
  if (!bar) {
    LogUtils::Error("GameUIRoot --- action shield hp --- null {}", NameOf(action.myType()));
    return ui.Destroy();
  }
  bar->Init(action);
  ReplaceUI(myAttachActionShieldUIDict, action.myCookie(), &ui);
}

void GameUIRoot::DestroyActionShieldHpUI(int32_t cookie) { ReplaceUI(myAttachActionShieldUIDict, cookie, nullptr); }

// ---- floating numbers

// Whether the player is shown the number for that damage: he sees what his own character takes and deals. A spectator
// sees what the watched player takes and deals, and also all damage without an attacker.
static bool ConcernsPlayer(MyCharacter& victim, IBattleObject* attacker) {
  auto me = MeManager::Instance();
  auto* source = attacker ? dynamic_cast<MyCharacter*>(attacker->GetObject()) : nullptr;
  if (!me->IsObserve) return me->MyCharacter() == &victim || (source && me->MyCharacter() == source);
  auto isWatched = [&](MyCharacter* character) {
    return character && character->myCharacterEntity()->PlayerID == me->ObservePlayerId;
  };
  return !attacker || isWatched(&victim) || isWatched(source);
}

void GameUIRoot::Character_OnDamage(MyCharacter* character, IBattleObject* attacker, int32_t hp) {
  int32_t id = character->myEntity->Id;
  if (hp == 0 || !ConcernsPlayer(*character, attacker) || !myAttachTopUIDict.contains(id)) return;

  // Numbers over one character come at least kHpDriftInterval apart. Those that come sooner wait for their turn.
  double* last = myLastHpDriftTimeDict.Find(id);
  if (!last || FrameTime::now - *last >= kHpDriftInterval) return ShowHPDrift(*character, hp);
  *last += kHpDriftInterval;
  Run(DelayShowHpDrift(character, hp, *last - FrameTime::now));
}

Routine GameUIRoot::DelayShowHpDrift(Weak<MyCharacter> character, int32_t hp, double delayTime) {
  co_await Seconds(delayTime);
  if (character && character->myEntity) ShowHPDrift(*character, hp);
}

void GameUIRoot::ShowHPDrift(MyCharacter& character, int32_t hp) {
  constexpr Color kPlain{1, 1, 1, 1};
  constexpr Color kOwn{1, 0, 0, 1};
  constexpr Color kHeavy{1, 0.92156863f, 0.015686275f, 1};
  double& last = myLastHpDriftTimeDict[character.myEntity->Id];
  last = std::max(last, FrameTime::now);  // It is later than now if further numbers wait for their turn.
  bool heavy = int64_t{hp} * 10 > int64_t{character.GetBattleProp(PropType::MaxHp)} * 3;  // more than 30%
  Color color = kPlain;
  if (MeManager::MainCharacter() == &character)
    color = kOwn;
  else if (heavy)
    color = kHeavy;
  ShowDrift(character, hp, color);
}

// Lets a number float up where the character stands now, in the size of his name and bar.
void GameUIRoot::ShowDrift(MyCharacter& character, int32_t value, Color color) {
  auto top = myAttachTopUIDict.Get(character.myEntity->Id);
  if (!top) return;
  auto& drift = GetHPDrift();
  drift.node->Get<AttachToWorldPosUI>()->myPos = character.node->Position();
  drift.node->SetLocalScale(top->Scale());
  drift.SetColor(color);
  drift.Play(value);
}

HPDrift& GameUIRoot::GetHPDrift() {
  for (auto& drift : myHPDrifts)
    if (drift && !drift->node->IsActiveSelf()) return *drift;
  return *myHPDrifts.emplace_back(AddCopy(*myHPTextPrefab, *myNumberSlot).Get<HPDrift>());
}

void HPDrift::Created() { myTweeners.front()->SetOnFinished(this, &HPDrift::OnPlayEnd); }
void HPDrift::OnPlayEnd() { node->SetActive(false); }
void HPDrift::SetColor(Color color) { myText->color = color; }

bool HPDrift::EndsUpon(const HPDrift& other) const {
  constexpr float kWidth = 96;  // of three digits and a gap, in units of the screen
  constexpr float kHeight = 32;
  Vector3 apart = node->Position() + myEnd - other.node->Position() - other.myEnd;
  return std::abs(apart.x) < kWidth && std::abs(apart.y) < kHeight;
}

void HPDrift::Play(int32_t value) {
  node->SetActive(true);
  node->Get<AttachToWorldPosUI>()->UpdateUI();
  ShowNumber(myText, value);
  for (auto& tweener : myTweeners) {
    tweener->ResetToStart();
    tweener->PlayForward();
  }

  constexpr int32_t kGreatest = 999;  // Greater numbers have an animation of their own.
  List<Text> animations = value > kGreatest ? List<Text>{myHighLightAnimName} : myAnimNames;
  // By chance it takes one of those that end beside all other numbers. If none does, it takes any.
  std::ranges::rotate(animations, animations.begin() + RandomUtils::Range(0, animations.Count()));
  for (auto& animation : animations) {
    myAnim->Play(animation, /*layer=*/0, /*normalizedTime=*/1);
    myAnim->Step(0);
    myEnd = myText->node->LocalPosition();
    myAnim->Play(animation);
    auto numbers = node->Parent()->GetAll<HPDrift>();
    if (std::ranges::none_of(numbers, [this](auto* other) { return other != this && EndsUpon(*other); })) return;
  }
}

// A number that is hidden in the midst of its flight has faded when its parent is shown again.
void HPDrift::Disabled() {
  for (auto& tweener : myTweeners)
    if (tweener) tweener->ResetToEnd();
}

// ---- the front buttons

// Adds the hider to the list, or takes it out. Returns whether the list still has one that lives.
static bool UpdateHiders(List<Weak<const Component>>& hiders, const Component& hider, bool hide) {
  hiders.Remove(&hider);
  if (hide) hiders.push_back(&hider);
  return std::ranges::any_of(hiders, [](auto& hider) { return bool(hider); });
}

// Each button lies in a holder of its own. Only the holders are hidden, so that the buttons stay as others have set
// them.
void GameUIRoot::HideFrontBtns(const Component& hider, bool hide) {
  bool isHidden = UpdateHiders(myFrontBtnHiders, hider, hide);
  Parts::Show(myFrontBtns, !isHidden);
}

void GameUIRoot::HideStick(const Component& hider, bool hide) {
  bool isHidden = UpdateHiders(myStickHiders, hider, hide);
  myStickHolder->alpha = isHidden ? 0 : 1;
}

void HideGameFrontBtns::Enabled() {
  auto root = GameUIRoot::Instance();
  if (!root) return;
  root->HideFrontBtns(*this, /*hide=*/true);
  if (myHidesStick) root->HideStick(*this, /*hide=*/true);
}

void HideGameFrontBtns::Disabled() {
  auto root = GameUIRoot::Instance();
  if (!root || !root->IsActive()) return;  // The whole battle screen goes away.
  root->HideFrontBtns(*this, /*hide=*/false);
  if (myHidesStick) root->HideStick(*this, /*hide=*/false);
}

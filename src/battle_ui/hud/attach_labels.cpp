#include "battle_ui/hud/attach_labels.h"

#include "account/me.h"
#include "account/screens/titles.h"
#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "model/game_modes.h"
#include "presentation/effect_parts.h"
#include "teams/team.h"
#include "ui/texts/ugui_text.h"

REGISTER_COMPONENT(AttachNameUI)
REGISTER_COMPONENT(AttachNameUIC4)
REGISTER_COMPONENT(NamesApart)
REGISTER_COMPONENT(ShownByRelation)
REGISTER_COMPONENT(AttachLevelUI)
REGISTER_COMPONENT(AttachTitleUI)
REGISTER_COMPONENT(AttachTipUI)
REGISTER_COMPONENT(AttachAngerSkillUI)
REGISTER_COMPONENT(AttachBattleEffectUI)

// ---- names

void AttachNameUI::Init(MyCharacter& character) {
  myCharacter = &character;
  mySubscriptions.Clear();
  mySubscriptions.Add(character.OnDie, this, [this] { myText->SetEnabled(false); });
  mySubscriptions.Add(character.OnRelive, this, &AttachNameUI::SetTextEnable);
  mySubscriptions.Add(character.OnAIStateUpdated, this, [this](MyCharacter*, bool isAI) {
    UpdateText(isAI);
    UpdateColor();  // measures the new text, too
  });
  // The player has another character now, so this one may have become his own, a friend or an enemy.
  mySubscriptions.Add(MeManager::Instance()->OnCharacterUpdated, this, &AttachNameUI::UpdateColor);

  auto& entity = *character.myCharacterEntity();
  UpdateText(entity.IsAI);
  UpdateColor();
  SetTextEnable();

  // Until a public match starts, the player sees only the names of his own team.
  auto& game = *MeManager::MainGame();
  auto team = MeManager::MainTeam();
  if (!game.Started && !game.IsPrivate() && !(team && team->FindPlayerInfo(entity.PlayerID))) {
    myText->SetEnabled(false);
    mySubscriptions.Add(game.OnGameStart, this, &AttachNameUI::SetTextEnable);
  }
  if (character.myActionAgent->IsCurrentDie()) myText->SetEnabled(false);
  if (auto namesApart = node->GetAbove<NamesApart>()) namesApart->Add(*this);
}

void AttachNameUI::UpdateText(bool isAI) {
  auto entity = myCharacter->myCharacterEntity();
  if (!entity->IsPlayer && !entity->IsRobot) {
    myText->text = LanguageManager::TextOrItself(entity->Name);  // The name of a monster is the key of a text.
    return;
  }

  // The game's staff also see who is a robot, who is staff, and whom the server steers for the moment.
  Text tag;
  if (Me().IsGM && entity != MeManager::MainCharacterEntity()) {
    if (entity->IsRobot) tag = LanguageManager::GetText("character_name_robot");
    if (!entity->IsRobot && entity->IsGM) tag += LanguageManager::GetText("character_name_gm");
    if (!entity->IsRobot && isAI) tag += LanguageManager::GetText("character_name_ai");
  }
  myText->markup = !tag.empty();  // Players' names are safe for markup: they were cleaned when the match received them.
  myText->text = tag.empty() ? entity->Name : Text(UIUtils::ColorText({0, 1, 0, 1}, tag) + entity->Name);
}

void AttachNameUI::UpdateColor() {
  if (!myCharacter) return;
  int relation = RelationIndex(*myCharacter);
  myText->color = myColors[relation];
  myText->node->SetLocalScale(myScales[relation]);
  myWidth = UGUIText::CalculatePrintedSize(*myText).x * myScales[relation];
}

void AttachNameUI::SetTextEnable() {
  // In the battle royale a player doesn't see who his enemies are. Spectators do.
  bool secret = !MeManager::Instance()->IsObserve && MeManager::MainGame()->Info()->GameType == GameType::Chiji;
  myText->SetEnabled(!secret || myCharacter->GetFaction() == MeManager::Faction());
}

int AttachNameUI::Relation() const {
  // While the player's own hero lives, the camera may follow the foe who carries him.
  auto* own = MeManager::MainCharacter().get();
  bool looksOn = !own || own->myActionAgent->IsCurrentDie();
  bool isFollowed = FollowCameraController::Instance()->FollowObj() == myCharacter->node;
  return looksOn && isFollowed ? 0 : RelationIndex(*myCharacter);
}

bool AttachNameUI::IsShown() const { return myCharacter && myText->IsActive(); }

bool AttachNameUI::LiesUpon(const AttachNameUI& other) const {
  constexpr float kHeight = 18;  // the height of a line, in units of the screen
  Vector3 apart = node->Position() - other.node->Position();
  return std::abs(apart.y) < kHeight && std::abs(apart.x) < (myWidth + other.myWidth) / 2;
}

bool AttachNameUI::LiesUponHeroOf(const AttachNameUI& other) const {
  // In units of the screen, measured from name to name.
  constexpr float kHalfWidth = 66;  // half of a hero, and half of a bar
  constexpr float kAbove = 26;      // a name and its bars
  constexpr float kBelow = 96;      // the same, and the hero
  Vector3 apart = node->Position() - other.node->Position();
  return std::abs(apart.x) < kHalfWidth && apart.y < kAbove && apart.y > -kBelow;
}

void AttachNameUI::FadeTo(float alpha) {
  constexpr float kFadeTime = 0.15f;
  if (!myCanvasGroup) return;
  float step = FrameTime::delta / kFadeTime;
  myCanvasGroup->alpha += std::clamp(alpha - myCanvasGroup->alpha, -step, step);
}

void NamesApart::LateFrame() {
  std::erase_if(myNames, [](auto& name) { return !name; });
  std::vector<AttachNameUI*> placed;
  const AttachNameUI* own = nullptr;
  // The player's own name comes first, or that of the hero whom he watches. Friends' names follow, and then enemies'.
  for (int relation = 0; relation <= 2; ++relation) {
    for (auto& name : myNames) {
      if (!name->IsShown() || name->Relation() != relation) continue;
      if (relation == 0) own = name.get();
      if (std::ranges::any_of(placed, [&](auto* other) { return name->LiesUpon(*other); })) {
        name->FadeTo(0);
        continue;
      }
      constexpr float kFaint = 0.4f;
      bool coversOwnHero = own && own != name.get() && name->LiesUponHeroOf(*own);
      name->FadeTo(coversOwnHero ? kFaint : 1);
      placed.push_back(name.get());
    }
  }
}

void ShownByRelation::Started() {
  MeManager::Instance()->OnCharacterUpdated.Add(this, [this](auto&&...) { ShowPart(); });
  ShowPart();
}

void ShownByRelation::ShowPart() {
  auto character = node->GetAbove<MyCharacter>();
  if (!character) return;
  int shown = std::min(RelationIndex(*character), myParts.Count() - 1);
  for (int i = 0; i < myParts.Count(); ++i) myParts[i]->SetActive(i == shown);
}

void AttachNameUIC4::Init(MyCharacter& character) {
  AttachNameUI::Init(character);
  ExchangeRoleHandler();  // shows the sign of the present side

  // The sign stands to the left of the name.
  constexpr float kGap = 20;
  float width = UGUIText::CalculatePrintedSize(*myText).x + myIcon->node->rect->Width();
  myIcon->node->SetLocalPosition({-width / 2 - kGap, 0, 0});
  myIcon->SetEnabled(!character.myActionAgent->IsCurrentDie());
  mySubscriptions.Add(character.OnDie, this, [this] { myIcon->SetEnabled(false); });
  mySubscriptions.Add(character.OnRelive, this, [this] { myIcon->SetEnabled(true); });
  mySubscriptions.Add(MeManager::MainGame().To<GameTeamC4>().OnExchangeRole, this,
                      &AttachNameUIC4::ExchangeRoleHandler);
}

// The factions take turns in setting the bomb (T) and defusing it (CT), so the sign changes with each exchange.
void AttachNameUIC4::ExchangeRoleHandler() {
  auto role = MeManager::MainGame().To<GameTeamC4>().GetRoleType(myCharacter->GetFaction());
  myIcon->sprite = role == RoleType::CT ? myCTSprite : myTSprite;
}

// ---- levels, titles and icons

void AttachLevelUI::Init(MyCharacter& character) {
  // Levels count from 0 here, and from 1 on the screen.
  auto showLevel = [this](const CharacterEntity& owner) { ShowNumber(myText, int64_t{owner.Level} + 1); };
  auto& entity = *character.myCharacterEntity();
  mySubscriptions.Clear();
  mySubscriptions.Add(entity.OnLevelUpdated, this, [showLevel](CharacterEntity& grown, int32_t) { showLevel(grown); });
  mySubscriptions.Add(character.OnDie, this, [this] { myObj->SetActive(false); });
  mySubscriptions.Add(character.OnRelive, this, [this] { myObj->SetActive(true); });
  // Others have no energy bar below their name, so their level has another place.
  if (entity.PlayerID != Me().Id && entity.PlayerID != MeManager::MainObservePlayerId())
    myObj->SetLocalPosition(myObj->LocalPosition() + myOffset);
  showLevel(entity);
  myObj->SetActive(!character.myActionAgent->IsCurrentDie());
}

void AttachTitleUI::Init(MyCharacter& /*wearer*/, int32_t titleCollectionId) {
  if (auto title = CollectionManager::GetCollectionInfo(titleCollectionId)) myImage->Init(*title);
}

void AttachTitleUI::PlayStart() { myImage->PlayStart(); }
void AttachTitleUI::PlayEnd() { myImage->PlayEnd(); }

void AttachTipUI::Init(MyGameObject& obj) {
  myTipImage->sprite = GameSprite(*obj.myEntity->Info());
  myAttachUI->SetAttachObject(obj.node);
}

void AttachAngerSkillUI::Started() { Run(InitSkillUI()); }

// Around the hero stand the icons of the skills between which he can switch. They appear one after the other.
Routine AttachAngerSkillUI::InitSkillUI() {
  for (auto& prefab : mySkillUIPrefabs) {
    mySkillUITransform.push_back(&AddCopy(*prefab, *node));
    co_await Seconds(myShowInterval);
  }
  mySkillUITransform.front()->GetBelow<Animator>()->Play(mySelectedAnim);  // The hero begins with the first skill.
  if (auto me = MeManager::MainCharacter())
    me->OnSkillSelected.Add(this, &AttachAngerSkillUI::MainCharacter_OnSkillSelected);
}

// The icons around the hero keep their places as the player sees them, however the camera turns.
void AttachAngerSkillUI::EachFrame() {
  auto turn = Quaternion::Euler(0, FollowCameraController::Instance()->GetCurrentSetting().yaw, 0);
  for (size_t i = 0; i < mySkillUITransform.size(); ++i)
    mySkillUITransform[i]->SetLocalPosition(turn * mySkillUIOffsets[i]);
}

void AttachAngerSkillUI::MainCharacter_OnSkillSelected(int32_t index) {
  if (!mySkillUITransform.HasIndex(index)) return;
  mySkillUITransform[myPreSelected]->GetBelow<Animator>()->Play(myUnselectedAnim);
  mySkillUITransform[index]->GetBelow<Animator>()->Play(mySelectedAnim);
  myPreSelected = index;
}

// ---- praise for knock-outs

void AttachBattleEffectUI::Started() {
  BattleMsgManager::Instance()->OnShowBattleEffect.Add(this, &AttachBattleEffectUI::ShowBattleEffect);
}

void AttachBattleEffectUI::ShowBattleEffect(bool revenge, bool killBig, int32_t killCount) {
  if (!IsActive()) return;
  // The greatest praise counts: a revenge, then a strong rival, then the longest row of knock-outs. What is no greater
  // than the praise that waits already is dropped.
  int32_t priority = killCount;
  Weak<Node> effect = KillCountEffect->node;
  if (revenge) {
    priority = MaxKillCount + 2;
    effect = RevengeEffect;
  } else if (killBig) {
    priority = MaxKillCount + 1;
    effect = KillBigEffect;
  }

  // A revenge is always shown. Its priority alone doesn't see to that: a row longer than MaxKillCount may have a higher
  // one.
  if (revenge || priority > Priority) {
    Priority = priority;
    myEffect = effect;
  }
  if (!myShowing.IsRunning()) Run(myShowing, UpdateEffect());
}

Routine AttachBattleEffectUI::UpdateEffect() {
  co_await Seconds(myShowDelay);
  while (Priority >= 1) {  // More praise may have come while this one was shown.
    if (Priority <= MaxKillCount) KillCountEffect->Set(Priority);  // neither a revenge nor a strong rival
    myEffect->SetActive(true);
    Priority = 0;  // ShowBattleEffect sets it again when more praise comes.
    co_await Seconds(myHideDelay);
    HideEffects();
  }
}

void AttachBattleEffectUI::HideEffects() {
  KillCountEffect->Set(0);
  Parts::Show<Node>({RevengeEffect, KillBigEffect, KillCountEffect->node}, false);
}

void AttachBattleEffectUI::Disabled() {
  Priority = 0;  // What hasn't been shown by now would be praise for a later knock-out.
  if (KillCountEffect) HideEffects();
}

#include "battle/modes/screens/mode_parts.h"

#include "account/me.h"
#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/relive_panels.h"
#include "collection/collection_manager.h"
#include "model/item_entities.h"
#include "teams/team_requests.h"
#include "ui/effects/widget_sound.h"
#include "ui/widgets/countdown_ui.h"

REGISTER_COMPONENT(SideBand)
REGISTER_COMPONENT(HeadItem)
REGISTER_COMPONENT(SurvivalUI)

Ref<CharacterEntity> FindCharacter(int32_t entityId) {
  auto& game = MeManager::MainGame();
  return game ? game->GetEntity(entityId).As<CharacterEntity>() : nullptr;
}

std::vector<Ref<CharacterEntity>> AllCharacters() {
  std::vector<Ref<CharacterEntity>> all;
  for (auto& [id, entity] : MeManager::MainGame()->EntityDict())
    if (auto character = entity.As<CharacterEntity>()) all.push_back(character);
  return all;
}

// Without an object in the scene the character's record tells. It has an ActionHandler since the match was applied.
bool IsDead(const CharacterEntity& character) {
  auto shown = character.ObjectAs<MyCharacter>();
  return shown ? shown->myActionAgent->IsCurrentDie() : character.ActionHandler->IsCurrentActionType(MyActionType::Die);
}

bool IsMe(int32_t playerId) { return MeManager::MainPlayer() && Me().Id == playerId; }

bool HasTeamMates() {
  auto& places = MeManager::MainGame()->Info()->FactionPlayerCount;
  return places.HasIndex(MeManager::Faction()) && places[MeManager::Faction()] > 1;
}

Ref<AccessoryC4Entity> FindPlantedBomb() {
  for (auto& [id, entity] : MeManager::MainGame()->EntityDict()) {
    auto bomb = entity.As<AccessoryC4Entity>();
    if (bomb && bomb->State != C4State::Drop && bomb->State != C4State::Pickup) return bomb;
  }
  return nullptr;
}

void ShowBattleMessage(std::string_view key) { BattleMsgManager::Instance()->ShowMsg(LanguageManager::GetText(key)); }

// Counts down `seconds` from the server time `since` on, or from now.
void ShowCountdown(CountdownUI& countdown, float seconds, std::optional<int64_t> since) {
  if (since) seconds -= TimeManager::CalcTimeElapsed(*since);
  countdown.node->SetActive(true);
  constexpr float kLongest = 1e6f;  // seconds; keeps a broken time from overflowing
  // Rounded, so that players whose clients have started a moment apart see the same time.
  countdown.StartCountdown(static_cast<int32_t>(std::lround(std::clamp(seconds, 0.f, kLongest))));
}

void StartWatching(ArenaObserveUI& view, const MyGameObject* killer) {
  // The result of the match comes by another link than the player's death, and may be faster.
  if (MeManager::MainGame()->End) return;
  view.node->SetActive(true);
  view.Init(killer && killer->myEntity ? killer->myEntity->Id : 0);
}

void StopWatching(ArenaObserveUI& view) {
  if (!view.node->IsActiveSelf()) return;
  view.StopObserve();
  view.node->SetActive(false);
}

// The band goes at the end of the match: nothing is left to decide, and the outcome is told in its place.
void SideBand::Created() {
  if (auto& game = MeManager::MainGame()) game->OnGameComplete.Add(this, [this](int32_t) { node->SetActive(false); });
}

void SideBand::ShowSide(int32_t faction) {
  bool own = faction == MeManager::Faction();
  myBand->color = (own ? myOwnColor : myEnermyColor).WithAlpha(myBand->color.a);
  Text task = own ? myOwnKey : myEnermyKey;
  myCaption->text = LanguageManager::GetText(MeManager::Instance()->IsObserve ? mySpectatorKey : task);
}

void SideBand::Tick(int32_t left) {
  constexpr int32_t kFirstHeard = 5;
  if (auto sound = node->Get<WidgetSound>(); sound && left > 0 && left <= kFirstHeard) sound->Play();
}

void HeadItem::ShowHead(int32_t classId) {
  auto info = CollectionManager::GetCollectionInfo(classId);
  myHeadImage->sprite = info ? ResourceManager::LoadSprite(info->Icon) : nullptr;
}

void HeadItem::ShowDead(bool dead) {
  auto frame = node->Get<Picture>();
  for (Picture* picture : {myHeadImage.get(), frame.get()})
    if (picture) picture->material = dead ? myGrayMat : nullptr;
}

// ---- the last side standing

// The player may have come back into the match while he is dead, so that is handled first.
void SurvivalUI::ListenToOwnDeaths() {
  auto me = MeManager::MainCharacter();
  if (!me) return;
  if (auto death = me->myActionAgent->GetActionByType(MyActionType::Die))
    CharacterDieHandler(me.get(), GetKiller(*death));
  me->OnDie.Add(this, &SurvivalUI::CharacterDieHandler);
  me->OnRelive.Add(this, &SurvivalUI::CharacterReliveHandler);
}

// Whoever has died without a killer watches nobody.
void SurvivalUI::CharacterDieHandler(MyCharacter* character, MyGameObject* killer) {
  if (killer && HasMateInMatch(*character)) StartWatching(*myObserveUI, killer);
}

void SurvivalUI::CharacterReliveHandler(MyCharacter*) { StopWatching(*myObserveUI); }

// The player has pressed a button to leave the match: that of the outcome, or in a royale the one for the dead.
void SurvivalUI::HandleOnGameEnd() {
  if (MeManager::Instance()->IsObserve) return;  // GameObserveUI lets spectators leave.
  OperExitGame::DoOperation({this, [this] {
                               // Without a link to the player server a dead player stays in the running match, and
                               // has been told so. He can press the button again.
                               if (!MeManager::MainGame()) ShowCompletePanel();
                             }});
}

// Monsters and mounts may have the same faction, but are no mates.
bool SurvivalUI::HasMateInMatch(const MyCharacter& character) {
  return std::ranges::any_of(AllCharacters(), [own = character.myCharacterEntity()](auto& other) {
    return (other->IsPlayer || other->IsRobot) && other != own && other->Faction == own->Faction;
  });
}

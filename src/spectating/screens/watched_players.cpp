// The heads of all players of a watched match, one side at the left and the other at the right. A touch on one lets the
// camera follow that player.

#include "account/me.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "engine/register_component.h"
#include "model/character_entity.h"
#include "model/character_info.h"
#include "model/game.h"
#include "model/game_info.h"
#include "model/game_mode_info.h"
#include "model/game_player.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"

class GameObserveUICharacter : public Component {
 public:
  using OnClick = Callback<void(const Ref<CharacterEntity>&, bool force)>;
  void Init(const Ref<CharacterEntity>& character, OnClick onClick);
  void SetSelected(bool selected);
  void Created() override;
  COMPONENT(GameObserveUICharacter, Component, myIcon, myButton, mySelected, myPlay)

 private:
  void OnButtonClick();
  Weak<Picture> myIcon;
  Weak<Button> myButton;
  Weak<Node> mySelected, myPlay;
  Ref<CharacterEntity> myC;
  OnClick myOnClick;
};
REGISTER_COMPONENT(GameObserveUICharacter)

void GameObserveUICharacter::Created() { myButton->OnClick.Add(this, &GameObserveUICharacter::OnButtonClick); }

void GameObserveUICharacter::Init(const Ref<CharacterEntity>& character, OnClick onClick) {
  myC = character;
  myOnClick = std::move(onClick);
  myIcon->sprite = ResourceManager::LoadSprite(character->CharacterInfo()->Icon);
}

void GameObserveUICharacter::SetSelected(bool selected) {
  mySelected->SetActive(selected);
  myPlay->SetActive(selected);
}

void GameObserveUICharacter::OnButtonClick() {
  // The callback fills this slot anew, and so replaces both members while it runs. Copies keep them alive.
  auto onClick = myOnClick;
  Ref character = myC;
  onClick(character, /*force=*/false);
}

// ---- the lists

void GameObserveUI::InitShowCharacters() {
  // In these matches the viewer can choose whom to watch. In all others he sees only the player for whom he has come.
  using enum GameListType;
  auto& match = *MeManager::Instance()->lvGameInfo;
  myShowCharacters = match.LiveType == LiveType::PrivateLive || match.GameListType == Solo ||
                     match.GameListType == Guild || match.GameListType == Competition || match.IsLocal || Me().IsGM;
  Parts::Show(myLeftScrollGrid, myShowCharacters);
  Parts::Show(myRightScrollGrid, myShowCharacters);
  if (!myShowCharacters) return;
  myLeftScrollGrid->OnFillItem.Add(this, [this](int index, Node& row) { FillRow(leftCharacters[index], row); });
  myRightScrollGrid->OnFillItem.Add(this, [this](int index, Node& row) { FillRow(rightCharacters[index], row); });
  auto& game = *MeManager::MainGame();
  game.OnCharacterDie.Add(this, [this](MyCharacter* character, SceneObject*) { Game_OnCharacterDie(character); });
  game.OnAddEntity.Add(this, [this](const Ref<GameEntity>& entity) {
    if (entity.As<CharacterEntity>()) UpdatePlayerItems();
  });
  // A viewer who joins a match that runs may have missed the watched player's death, or has come before his turn.
  // Unless that player is there, the camera goes on to another one.
  needReselectObserve = game.Started;
  UpdatePlayerItems();
}

void GameObserveUI::Game_OnCharacterDie(MyCharacter* character) {
  needReselectObserve |= character->myCharacterEntity()->PlayerID == MeManager::MainObservePlayerId();
  UpdatePlayerItems();
}

static bool IsDead(const CharacterEntity& character) {
  return character.ActionHandler && character.ActionHandler->IsCurrentActionType(MyActionType::Die);
}

// Whom the camera is to follow when the watched hero may have fallen: the watched player if he is back by now, or else
// the first living hero of his side. Null if there is none.
static Ref<CharacterEntity> FindLivingHeroToWatch(const MeManager& me) {
  auto watched = me.FindGamePlayer(me.ObservePlayerId);
  if (!watched) return nullptr;
  Ref<CharacterEntity> firstOfHisSide;
  for (auto& player : me.GamePlayerList) {
    auto hero = me.Game()->GetEntity(player->CharacterId).As<CharacterEntity>();
    if (!hero || IsDead(*hero) || hero->Faction != watched->Faction) continue;
    if (player == watched) return hero;
    if (!firstOfHisSide) firstOfHisSide = hero;
  }
  return firstOfHisSide;
}

void GameObserveUI::UpdatePlayerItems() {
  auto& me = *MeManager::Instance();
  auto& info = *me.Game()->Info();
  // Where players fight one after the other, the fallen don't come back, and aren't listed any more.
  bool hidesTheDead = info.GameType == GameType::SoloInTurn || info.GameType == GameType::GuildInTurn;
  // A battle royale has many factions: the first half of them is listed at the left. A squad shares a row.
  auto& factionSizes = info.FactionPlayerCount;
  bool isRoyale = dynamic_cast<const GameInfoChiji*>(&info) != nullptr;
  bool hasSquads = isRoyale && std::ranges::max(factionSizes) > 1;

  leftCharacters.clear();
  rightCharacters.clear();
  for (auto& player : me.GamePlayerList) {
    auto character = me.Game()->GetEntity(player->CharacterId).As<CharacterEntity>();
    if (!character || (hidesTheDead && IsDead(*character))) continue;
    int32_t faction = character->Faction;
    bool isLeft = isRoyale ? faction < factionSizes.Count() / 2 : faction == MeManager::Faction();
    auto& rows = isLeft ? leftCharacters : rightCharacters;
    auto squad = std::ranges::find_if(rows, [&](Row& row) { return hasSquads && row[0]->Faction == faction; });
    auto& row = squad == rows.end() ? rows.emplace_back() : *squad;
    row.push_back(character);
  }
  myLeftScrollGrid->Init(*myLeftItemPrefab, leftCharacters.Count());
  myRightScrollGrid->Init(*myRightItemPrefab, rightCharacters.Count());

  if (!needReselectObserve) return;
  if (auto hero = FindLivingHeroToWatch(me)) OnClickCharacter(hero, /*force=*/true);
}

void GameObserveUI::FillRow(const Row& characters, Node& row) {
  int64_t index = 0;
  for (auto* slot : row.GetAll<GameObserveUICharacter>(/*includeInactive=*/true)) {
    slot->node->SetActive(characters.HasIndex(index));
    if (!characters.HasIndex(index)) continue;
    auto& character = characters[index];
    ++index;
    slot->Init(character, {this, &GameObserveUI::OnClickCharacter});
    slot->SetSelected(character->PlayerID == MeManager::MainObservePlayerId());
  }
}

// Lets the camera follow that player. With `force` it does so also if it follows him already, as his hero may be
// another one now.
void GameObserveUI::OnClickCharacter(const Ref<CharacterEntity>& character, bool force) {
  auto& me = *MeManager::Instance();
  if (character->PlayerID == me.ObservePlayerId && !force) return;
  needReselectObserve = false;
  me.ObservePlayerId = character->PlayerID;  // MeFaction stays, so that the lists don't change sides.
  auto object = GameObjectManager::Find<MyCharacter>(character->Id);
  if (!object) LogUtils::Error("GameObserveUI.OnClickCharacter, obj==null, id:{}", character->Id);
  me.SetMyObCharacter(object);                        // If it is null, EachFrame goes on looking for it.
  FollowCameraController::Instance()->StopObserve();  // It may have shown something else for the last player.
  RefreshWatchedPlayer();
}

/*
 * Fills the screen that ends a match between two sides, as seen by one player, with its follow
 * button. DuelCompletePanel::Init tells win from loss, gathers the characters of other factions
 * and hands them to ShowSides, by which each kind of panel shows the two sides in its own way. The
 * solo panel calls ShowModels once for each side, and the panel for line-ups has its own way of
 * doing that step. The opposing guild and the relation to a player are asked for by requests, so
 * those parts are filled when the answers come.
 */
#include "battle_ui/results/duel_panels.h"

#include "account/me.h"
#include "battle_ui/hud_utils.h"
#include "guilds/guild_requests.h"
#include "guilds/records.h"
#include "guilds/screens/guild_screens.h"
#include "lobby/ui_models.h"
#include "model/game_complete.h"
#include "protocol/player_text.h"
#include "social/records.h"
#include "social/relation_requests.h"
#include "startup/my_scene_manager.h"

REGISTER_COMPONENT(DuelCompletePanel)
REGISTER_COMPONENT(FollowBtn)
REGISTER_COMPONENT(GameGuildCompletePanel)
REGISTER_COMPONENT(GameSoloCompletePanel)
REGISTER_COMPONENT(GameSoloInTurnCompletePanel)

void FollowBtn::Created() {
  Callback<void()> followed{this, [this] { ShowFollowed(true); }};
  // myPlayerId is read at the click, so the handler can be added before Init has set it.
  myFollowBtn->OnClick.Add(
      this, [=, this] { myRequest.Run([&] { OperPlayerFollowAdd::DoOperation(myPlayerId, followed); }); });
}

void FollowBtn::Init(int32_t playerId) {
  myPlayerId = playerId;
  auto show = [this](const PlayerGetRelationResponse& relation) {
    // This must come before the check for a block, as it shows the button again for anyone who
    // isn't followed.
    ShowFollowed(relation.IsFollow);
    // Who is blocked must be unblocked before the player can follow him.
    if (relation.IsShield) Parts::Show(myFollowBtn, false);
  };
  OperPlayerGetRelation::DoOperation(playerId, {this, show});
}

void FollowBtn::ShowFollowed(bool followed) {
  Parts::Show(myFollowBtn, !followed);
  myHasFollowObj->SetActive(followed);
}

// The match was left before this scene has opened, so there is nothing more to leave.
void DuelCompletePanel::Created() {
  myCloseBtn->OnClick.Add(this, [] { MySceneManager::Instance()->EnterLobbyScene(); });
}

void DuelCompletePanel::Init(const Characters& characterList, const CharacterCompleteInfo& meCharacter,
                             int32_t winFaction) {
  // After a draw this is false for both sides, so the lose sign is shown.
  bool isWin = winFaction == meCharacter.Faction;
  myWinObj->SetActive(isWin);
  myLoseObj->SetActive(!isWin);
  Characters opponents;
  // The order of the list is kept; the solo panel takes the first of these as the opponent.
  for (auto& character : characterList)
    if (character->Faction != meCharacter.Faction) opponents.push_back(character);
  ShowSides(meCharacter, opponents, isWin);
}

void GameGuildCompletePanel::ShowSides(const CharacterCompleteInfo& /*me*/, const Characters& opponents,
                                       bool /*isWin*/) {
  if (auto own = MeManager::MainGuild()) {
    mySelfGuildName->text = PlayerText::CleanName(own->Name);
    mySelfGuildIcon->Init(own->Icon);
  }
  // Any of the opponents tells which guild theirs is.
  auto member = std::ranges::find_if(opponents, [](auto& opponent) { return opponent->GuildId > 0; });
  // If no opponent has a guild, the name and icon of theirs stay as they are.
  if (member == opponents.end()) return;
  OperPlayerGetGuild::DoOperation((*member)->GuildId, {this, [this](auto& guild) {
                                                         myEnermyGuildName->text = PlayerText::CleanName(guild->Name);
                                                         myEnermyGuildIcon->Init(guild->Icon);
                                                       }});
}

void GameSoloCompletePanel::ShowSides(const CharacterCompleteInfo& me, const Characters& opponents, bool isWin) {
  auto signOf = [this](GenderType gender) { return gender == GenderType::Female ? myFemaleSprite : myMaleSprite; };
  mySelfName->text = Me().Name;
  mySelfGender->sprite = signOf(Me().Gender);
  // The player's own side is filled before the return below, so it also appears when there is no
  // opponent.
  ShowModels(me, /*own=*/true, isWin);
  Parts::Show(myEnermyGender, !opponents.empty());
  if (opponents.empty()) return;
  auto& opponent = *opponents.front();
  myEnermyName->text = opponent.Name;
  myEnermyGender->sprite = signOf(opponent.Gender);
  myFollowBtn->Init(opponent.PlayerId);
  // It isn't just !isWin: after a draw neither has won, and both pose as losers.
  bool hasOpponentWon = opponent.Faction == GameCompleteManager::WinFaction;
  ShowModels(opponent, /*own=*/false, hasOpponentWon);
}

static void Pose(const Weak<UIModel>& model, const CharacterCompleteInfo& side, bool won) {
  if (model) CompleteActionManager::PlayCompleteAction(*model->node, won ? side.WinActionId : side.LoseActionId);
}

void GameSoloCompletePanel::ShowModels(const CharacterCompleteInfo& side, bool own, bool won) {
  if (side.CharacterInfo)
    Pose((own ? mySelfModel : myEnermyModel)->Show(side.CharacterInfo->ClassId, "complete"), side, won);
}

void GameSoloInTurnCompletePanel::ShowModels(const CharacterCompleteInfo& side, bool own, bool won) {
  auto& views = own ? mySelfModels : myEnermyModels;
  // Counts filled places, not entries: ids 0, 12, 15 put 12 in place 0, where it poses, and 15 in
  // place 1.
  int32_t shown = 0;
  for (int32_t classId : GameCompleteManager::PlayerCharacterIdsDict.Get(side.PlayerId)) {
    // Heroes beyond the last view are left out. Only the views are checked, so there must be at
    // least as many backgrounds.
    if (classId < 1 || !views.HasIndex(shown)) continue;
    (own ? mySelfModelBgs : myEnermyModelBgs)[shown]->SetActive(true);
    auto model = views[shown]->Show(classId, "complete");  // the model that heroes have on result screens
    // Only the first hero of a line-up poses.
    if (shown == 0) Pose(model, side, won);
    ++shown;
  }
}

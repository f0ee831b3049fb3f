#include "spectating/screens/game_observe_ui.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "account/screens/player_icon.h"
#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/match/lobby_manager.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "collection/collection_manager.h"
#include "collection/screens/item_parts.h"
#include "engine/register_component.h"
#include "model/game.h"
#include "model/game_modes.h"
#include "model/game_player.h"
#include "net/my_event_manager.h"
#include "progression/screens/rank_setter.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "shop/chest_manager.h"
#include "social/records.h"
#include "social/relation_requests.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/select_voucher_panel.h"
#include "spectating/screens/spectator_messages.h"
#include "startup/my_scene_manager.h"
#include "ui/dialogs/observe_award_confirm_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"

REGISTER_COMPONENT(GameObserveUI)
REGISTER_COMPONENT(GameObserveUI_Live)
REGISTER_COMPONENT(GameObserveUI_Video)
REGISTER_COMPONENT(MessageDialogObserve)

static MeManager& Session() { return *MeManager::Instance(); }
static int32_t WatchedPlayerId() { return Session().ObservePlayerId; }
static int32_t OwnedAmount(int32_t id) { return Me().GetCollectionAmount(id); }
// Whether the viewer can like players and give them vouchers. Members of the staff who watch without the hall can't.
static bool CanLikeAndGive() { return Session().IsWatchingLive || Session().IsWatchingVideo; }
// Under which this device remembers whether the player wants to see comments.
static Text ShowsCommentsKey() { return Format("bulletenable_{0}", Me().Id); }

void GameObserveUI::Created() {
  myExitBtn->OnClick.Add(this, &GameObserveUI::OnExitClick);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) {
    if (myInput->IsFocused()) return myInput->StopEditing();  // The viewer leaves his comment, not the match.
    OnExitClick();
  });
  myLikeBtn->OnClick.Add(this, [this] { myLikeRequest.Run([this] { OnLickClickImpl(); }); });
  myUnLikeBtn->OnClick.Add(this, &GameObserveUI::OnUnLikeClick);
  myFollowBtn->OnClick.Add(this, &GameObserveUI::OnFollowClick);
  myUnFollowBtn->OnClick.Add(this, &GameObserveUI::OnUnFollowClick);
  myRewardBtn->OnClick.Add(this, &GameObserveUI::OnAwardClick);
  mySelectVoucherBtn->OnClick.Add(this, &GameObserveUI::OnSelectVoucherClick);
  mySendMsgBtn->OnClick.Add(this, &GameObserveUI::OnSendMsgBtnClick);
  // Each of the two buttons shows how it is now. A press changes that.
  myBulletEnableBtn->OnClick.Add(this, [this] { SwitchBullets(/*on=*/false); });
  myBulletDisableBtn->OnClick.Add(this, [this] { SwitchBullets(/*on=*/true); });
  myLikeBtn->node->GetOrAdd<GrayUI>()->SetGray(true);  // It is shown for a player whom the viewer doesn't like yet.
  MyEventManager::OnExitAfterGameEnd.Add(this, &GameObserveUI::OnExitClick);

  auto game = MeManager::MainGame();
  if (!game) return;  // The program `pictures` shows the window without a match.
  game->OnBulletMsg.Add(this, &GameObserveUI::OnBulletMsg);
  game->OnObserveAward.Add(this, &GameObserveUI::OnAwardMsg);
  game->OnLiveOrVideoEnableBullet.Add(this, &GameObserveUI::RefreshBulletRel);
  game->OnLiveGameObserveCountChanged.Add(this, &GameObserveUI::RefreshObserveCount);
  game->OnLiveGameLike.Add(this,
                           [this](int32_t /*toPlayerId*/, const Text& /*fromPlayerName*/) { RefreshLikeCount(); });
}

void GameObserveUI::Init() {
  auto& me = Session();
  InitShowCharacters();
  FindWatchedCharacter();

  // The button begins with the first kind of voucher that the viewer has, or with the first kind of all.
  auto& vouchers = ChestManager::myVouchers;
  auto owned = std::ranges::find_if(vouchers, [](auto& voucher) { return OwnedAmount(voucher->Id) > 0; });
  if (!vouchers.empty()) myVoucherId = (owned == vouchers.end() ? vouchers[0] : *owned)->Id;

  RefreshRewardBtn();
  RefreshWatchedPlayer();
  RefreshObserveCount();
  // Comments ("bullets") are shown unless the viewer has switched them off on this device.
  myBulletEnabledClient = KeyValueStore::GetInt(ShowsCommentsKey(), 1) == 1;
  RefreshBulletRel();
  Parts::Show<Button>({myRewardBtn, mySelectVoucherBtn}, CanLikeAndGive());
  Parts::Show(myLikeCount, CanLikeAndGive());
  Parts::Show(myLiveNodes, me.IsWatchingLive);
  Parts::Show(myVideoNodes, me.IsWatchingVideo);
}

void GameObserveUI::EachFrame() {
  // Tells of the vouchers that viewers have given. Show1AwardMsg removes the entry, which NextKey allows for.
  constexpr double kGroupTime = 1;  // seconds in which further vouchers join the same banner
  size_t position = 0;
  while (auto* giver = awardDict.NextKey(position)) {
    if (FrameTime::realNow >= awardDict.at(*giver).Time + kGroupTime) Show1AwardMsg(*giver);
  }

  if (IsSendMsgInCD()) {
    mySendMsgCDSeconds = std::max(0.f, mySendMsgCDSeconds - FrameTime::delta);
    RefreshBulletRel();
  }
  if (WatchedPlayerId() != 0) FindWatchedCharacter();
}

void GameObserveUI::OnExitClick() {
  myExitRequest.Run([this] { OnExitClickImpl(); });
}

// ---- the watched player

// The action of a dead hero, null while he lives.
static auto DeathOf(MyCharacter& hero) { return hero.myActionAgent->GetActionByType(MyActionType::Die); }

// Whether the player's side has lost already, while others may fight on. That is so where the last side wins.
static bool IsOut(const GamePlayerInfo& player) {
  auto& game = MeManager::MainGame();
  if (auto royale = game.As<GameChiji>()) return royale->EndFactions.contains(player.Faction);
  if (!game.As<GameFreeFight>()) return false;
  auto hero = GameObjectManager::Find<MyCharacter>(player.CharacterId);
  return hero && DeathOf(*hero);  // Everybody fights for himself there.
}

// The hero may not be on the map yet, or be gone for a while. In some modes the player goes on with another one when he
// has fallen. EachFrame therefore looks for him again and again.
void GameObserveUI::FindWatchedCharacter() {
  auto player = Session().FindGamePlayer(WatchedPlayerId());
  if (!player) return WatchAnotherPlayer();
  if (!myShowCharacters && IsOut(*player)) return FollowSomebodyLeft();
  if (auto object = GameObjectManager::Find<MyCharacter>(player->CharacterId)) Session().SetMyObCharacter(object);
}

// The watched player is out, but others fight on. The camera goes on to one of them some seconds after each fall, as
// the viewer would otherwise see an empty place until the end. He can still like the watched player and give him
// vouchers.
void GameObserveUI::FollowSomebodyLeft() {
  constexpr float kTimeWithTheFallen = 3;  // seconds
  if (MeManager::MainGame()->End) return;
  if (auto followed = Session().MyObCharacter()) {
    auto death = DeathOf(*followed);
    if (!death || TimeManager::CalcTimeElapsed(death->myEntity->StartTime()) < kTimeWithTheFallen) return;
  }
  for (auto& player : Session().GamePlayerList) {
    auto hero = GameObjectManager::Find<MyCharacter>(player->CharacterId);
    if (!hero || DeathOf(*hero)) continue;
    FollowCameraController::Instance()->StopObserve();  // It may have shown a mate of the watched player.
    return Session().SetMyObCharacter(hero);
  }
}

// The watched player has left before the match began, and isn't in its list any more. The camera goes on to somebody
// else, if possible of his side. A robot that has taken a place comes after all players, even those of the other side:
// the hall's entry doesn't know its name.
void GameObserveUI::WatchAnotherPlayer() {
  auto& players = Session().GamePlayerList;
  if (players.empty()) return;  // The match hasn't been sent yet, or is sent anew.
  auto& entry = *Session().lvGameInfo;
  int32_t faction = entry.GetPlayerFaction(WatchedPlayerId());
  auto suitability = [&](const Ref<GamePlayerInfo>& player) {
    bool isInEntry = entry.GetPlayerById(player->PlayerId) != nullptr;
    bool isOfHisSide = player->Faction == faction;
    return std::pair(isInEntry, isOfHisSide);
  };
  Session().ObservePlayerId = (*std::ranges::max_element(players, {}, suitability))->PlayerId;
  RefreshWatchedPlayer();
}

void GameObserveUI::RefreshWatchedPlayer() {
  RefreshFollowBtn();
  RefreshLikeBtnAndCount();
  RefreshCurrentPlayer();
  if (!myShowCharacters) return;
  myLeftScrollGrid->RefreshGrid();
  myRightScrollGrid->RefreshGrid();
}

void GameObserveUI::RefreshCurrentPlayer() {
  auto player = Session().lvGameInfo->GetPlayerById(WatchedPlayerId());
  // The hall's entry doesn't know a robot that has taken a player's place. The last player then stays on the screen.
  if (!player) return;
  myName->text = PlayerText::CleanName(player->PlayerName);
  myMale->SetActive(player->Gender == GenderType::Male);
  myFemale->SetActive(player->Gender == GenderType::Female);
  myIcon->Init(player->Icon);
  myRank->SetRank(player->Rank, Me().Season);
}

void GameObserveUI::RefreshLikeBtn() {
  bool liked = Session().ObserveLikes.contains(WatchedPlayerId());
  // Both buttons lie in the same place. The second tap of a quick double tap must not undo the first.
  SecondTapCover::ShowInSamePlace(*myLikeBtn->node, CanLikeAndGive() && !liked, *myUnLikeBtn->node,
                                  CanLikeAndGive() && liked);
}

void GameObserveUI::RefreshLikeCount() {
  myLikeCount->text = ToText(Session().PlayerLikedCount.Get(WatchedPlayerId()));
}
void GameObserveUI::RefreshLikeBtnAndCount() {
  RefreshLikeBtn();
  RefreshLikeCount();
}
void GameObserveUI::RefreshObserveCount() { myObserveCountText->text = ToText(Session().ObserveCount); }

void GameObserveUI::OnUnLikeClick() {
  // The camera may follow somebody else by the time the viewer answers.
  Prompts::Ask({this, [this, liked = WatchedPlayerId()] { OnUnLikeClickImpl(liked); }}, "ConfirmUnlike");
}

void GameObserveUI::RefreshFollowBtn() {
  int32_t id = WatchedPlayerId();
  auto relation = myRelations.Get(id);
  // Neither button is shown until the server has told whether the viewer follows that player. They lie in the same
  // place, where the second tap of a quick double tap must not undo the first.
  bool follows = relation && relation->IsFollow;
  SecondTapCover::ShowInSamePlace(*myFollowBtn->node, relation && !follows, *myUnFollowBtn->node, follows);
  if (relation || id == Me().Id) return;
  OperPlayerGetRelation::DoOperation(id, {this, [this, id](const PlayerGetRelationResponse& rep) {
                                            myRelations[id] = New<PlayerGetRelationResponse>(rep);
                                            if (id == WatchedPlayerId()) RefreshFollowBtn();
                                          }});
}

void GameObserveUI::OnFollowClick() {
  int32_t id = WatchedPlayerId();
  int32_t followedPlayers = Me().FollowersCount;  // Despite its name it counts those whom the viewer follows.
  if (followedPlayers >= Const::MAX_FOLLOWER) {
    return MessageDialog::Popup(
        LanguageManager::GetErrTextParam(ErrCode::PLAYER_MAX_FOLLOWER, {ToText(Const::MAX_FOLLOWER)}));
  }
  bool hasBlockedHim = myRelations.at(id)->IsShield;
  if (hasBlockedHim) return Prompts::Tell("取消拉黑后才能操作");  // "Unblock the player first."
  Callback<void()> followed{this, [this, id] {
                              myRelations.at(id)->IsFollow = true;
                              RefreshFollowBtn();
                            }};
  myFollowRequest.Run([&] { OperPlayerFollowAdd::DoOperation(id, followed); });
}

void GameObserveUI::OnUnFollowClick() {
  int32_t id = WatchedPlayerId();
  Callback<void()> removed{this, [this, id] {
                             myRelations.at(id)->IsFollow = false;
                             RefreshFollowBtn();
                           }};
  Prompts::Ask([=] { OperPlayerFollowRemove::DoOperation(id, removed); }, "ConfirmFollowRemove");
}

// ---- gifts

void GameObserveUI::RefreshRewardBtn() {
  auto voucher = CollectionManager::GetCollectionInfo(myVoucherId);
  bool owned = voucher && OwnedAmount(myVoucherId) > 0;
  myRewardImage->sprite = voucher ? ResourceManager::LoadSprite(voucher->GetIcon()) : nullptr;
  // Grey while the viewer has no such voucher.
  myRewardImage->color = owned ? Color() : Color{0.5f, 0.5f, 0.5f, 1};
  if (auto plate = myRewardBtn->node->Get<Picture>()) plate->color = owned ? Color() : Color{0.8f, 0.8f, 0.8f, 1};
}

void GameObserveUI::OnAwardClick() {
  if (myVoucherId == 0 || OwnedAmount(myVoucherId) < 1) return Prompts::Tell("observe_award_no_voucher");
  // The camera may follow somebody else by the time the viewer answers the question below. The voucher still goes to
  // the player whom it names.
  Callback<void()> award{
      this, [this, voucher = myVoucherId, target = WatchedPlayerId()] { DoAwardImpl(voucher, /*count=*/1, target); }};
  if (Me().ObserveAwardQuiet) return award();
  auto player = Session().lvGameInfo->GetPlayerById(WatchedPlayerId());
  Text voucher = ItemParts::Name(myVoucherId);
  ObserveAwardConfirmDialog::Popup2(
      LanguageManager::GetText("observe_award_confirm", player ? PlayerText::CleanName(player->PlayerName) : Text(),
                               voucher),
      award);
}

void GameObserveUI::OnSelectVoucherClick() {
  auto panel = WindowManager::Open<SelectVoucherPanel>();
  panel->Init(myVoucherId);
  panel->OnClick = {this, &GameObserveUI::OnSelectVoucher};
}

void GameObserveUI::OnSelectVoucher(int32_t collectionId) {
  myVoucherId = collectionId;
  RefreshRewardBtn();
}

// A viewer has given a player a voucher. If others follow within a second, one banner tells of them all (EachFrame).
void GameObserveUI::OnAwardMsg(int32_t giverId, int32_t voucherId, int32_t targetPlayerId) {
  if (!Session().lvGameInfo->GetPlayerById(targetPlayerId))
    return LogUtils::Error("GameObserveUI.OnAwardMsg p == null");
  // Vouchers of another kind, or for another player, begin a new banner.
  auto* waiting = awardDict.Find(giverId);
  if (waiting && (waiting->VoucherId != voucherId || waiting->TargetPlayerId != targetPlayerId)) Show1AwardMsg(giverId);
  auto& group = awardDict[giverId];
  group = {
      .VoucherId = voucherId, .TargetPlayerId = targetPlayerId, .Count = group.Count + 1, .Time = FrameTime::realNow};
}

// Sends a banner across the screen, in a free lane, that tells what this viewer has given. It is due when he has given
// nothing more of the kind for a second. Also removes his entry in awardDict.
void GameObserveUI::Show1AwardMsg(int32_t giverId) {
  AwardMsgInfo group = awardDict.at(giverId);
  awardDict.erase(giverId);
  Text target = Session().lvGameInfo->GetPlayerById(group.TargetPlayerId)->PlayerName;
  auto show = [=, this](const Ref<PlayerBriefInfo>& sender) {
    myAwardScreen->FireMsg([&](int32_t lane, IBullet& banner) {
      dynamic_cast<AwardMsg&>(banner).Init(sender->Icon, sender->Name, group.VoucherId, group.Count, target, lane);
    });
  };
  PlayerInfoManager::GetInfo(giverId, {this, show});
}

// ---- comments

void GameObserveUI::SwitchBullets(bool on) {
  myBulletEnabledClient = on;
  KeyValueStore::SetInt(ShowsCommentsKey(), on);
  KeyValueStore::Save();
  RefreshBulletRel();
}

// Refreshes all that belongs to comments: the two switches, the line to write one, and the time until the next one.
void GameObserveUI::RefreshBulletRel() {
  bool allowed = Session().ObserveBulletEnabled;
  // Both switches lie in the same place. After a quick double tap on one of them, the second tap doesn't press the
  // other.
  SecondTapCover::ShowInSamePlace(*myBulletEnableBtn->node, allowed && myBulletEnabledClient,  //
                                  *myBulletDisableBtn->node, allowed && !myBulletEnabledClient);
  Parts::Show(mySendMsgBtn, allowed && !IsSendMsgInCD());
  Parts::Show(mySendMsgBtnDark, allowed && IsSendMsgInCD());
  Parts::Show(myInput, allowed);
  // Nearly rounded up, so that the last second isn't shown as 0 until it is almost over.
  mySendMsgCDText->text = Format("{0}s", static_cast<int32_t>(mySendMsgCDSeconds + 0.9f));
}

void GameObserveUI::OnSendMsgBtnClick() {
  constexpr float kCoolDown = 10;  // seconds
  Text comment = PlayerText::Trim(myInput->GetText());
  if (comment.empty()) return MessageDialog::Popup(ErrCode::PLAYER_MESSAGE_NULL);
  // For a live match this also runs when the server has refused the comment. The viewer has to wait then, too.
  Callback<void()> sent{this, [this, comment] {
                          // The viewer may have gone on writing while the comment was on its way.
                          if (PlayerText::Trim(myInput->GetText()) == comment) myInput->SetText("");
                          mySendMsgCDSeconds = kCoolDown;
                          RefreshBulletRel();
                        }};
  myCommentRequest.Run([&] { OnSend(comment, sent); });
}

// Sends a viewer's comment across the screen, in a free lane.
void GameObserveUI::OnBulletMsg(int32_t playerId, const Text& msg) {
  // Comments are forbidden in this match, or the viewer has switched them off.
  if (!Session().ObserveBulletEnabled || !myBulletEnabledClient) return;
  auto show = [=, this](const Ref<PlayerBriefInfo>& sender) {
    myBulletScreen->FireMsg([&](int32_t lane, IBullet& comment) {
      dynamic_cast<BulletMsg&>(comment).Init(playerId, sender->Icon, sender->Name, msg, lane);
    });
  };
  PlayerInfoManager::GetInfo(playerId, {this, show});
}

// ---- the requests for live and for recorded matches

void GameObserveUI_Live::Init(GameObserveUI& common) {
  Callback<void()> liked{&common, &GameObserveUI::RefreshLikeBtnAndCount};
  Callback<void()> awarded{&common, &GameObserveUI::RefreshRewardBtn};
  common.OnLickClickImpl = [=] { OperLiveGameLike::DoOperation(WatchedPlayerId(), /*isLike=*/true, liked); };
  common.OnUnLikeClickImpl = [=](int32_t id) { OperLiveGameLike::DoOperation(id, /*isLike=*/false, liked); };
  common.DoAwardImpl = [=](int32_t voucherId, int32_t count, int32_t targetPlayerId) {
    OperLiveGameAward::DoOperation(targetPlayerId, {{voucherId, count}}, awarded);
  };
  common.OnExitClickImpl = [] {
    OperLiveGameExitObserve::DoOperation([] {
      if (MeManager::MainPlayer()) MySceneManager::Instance()->EnterLobbyScene();  // He may have been logged out.
    });
  };
  common.OnSend = OperLiveGameBullectMsg::DoOperation;
  common.Init();
}

void GameObserveUI_Video::Init(GameObserveUI& common) {
  myCommon = &common;
  auto row = [] { return Session().lvGameInfo->RowId; };  // by which the server knows the recording
  Callback<void()> liked{&common, &GameObserveUI::RefreshLikeBtnAndCount};
  common.OnLickClickImpl = [=] { OperPlayerVideoLike::DoOperation(row(), WatchedPlayerId(), /*isLike=*/true, liked); };
  common.OnUnLikeClickImpl = [=](int32_t id) { OperPlayerVideoLike::DoOperation(row(), id, /*isLike=*/false, liked); };
  common.DoAwardImpl = [=, this](int32_t voucherId, int32_t count, int32_t targetPlayerId) {
    // For a live match the server tells all viewers of the voucher. Here the only viewer is told directly.
    auto awarded = [=, this] {
      if (auto game = MeManager::MainGame()) game->OnObserveAward(Me().Id, voucherId, targetPlayerId);
      myCommon->RefreshRewardBtn();
    };
    OperPlayerVideoAward::DoOperation(row(), targetPlayerId, {{voucherId, count}}, {this, awarded});
  };
  common.OnExitClickImpl = [this] {
    StopPlayback();
    LobbyManager::ExitObserveGame();
  };
  common.OnSend = [=](const Text& text, Callback<void()> done) {
    auto& playback = *GamePlaybackManager::Instance();
    // When the replay is over its clock stands at 0. What the viewer says then belongs to the end.
    auto timeMs = static_cast<int32_t>(playback.IsGamePlayback ? playback.CurrentPlaybackTime : playback.GameDuration);
    // The time is below 0 only if a server has set the client's clock back since the replay began.
    OperPlayerVideoBulletMsg::DoOperation(row(), text, std::max(0, timeMs), done);
  };
  common.Init();
}

void GameObserveUI_Video::StopPlayback() {
  if (auto playback = GamePlaybackManager::Instance(); playback && playback->IsGamePlayback) playback->Stop();
}

void GameObserveUI_Video::Destroyed() { StopPlayback(); }

// ---- while a match is being entered

void MessageDialogObserve::Popup() {
  WindowManager::Open<MessageDialogObserve>()->Init(LanguageManager::GetText("EnteringObserve"));
}

void MessageDialogObserve::Close() {
  if (Instance() && Instance()->IsActive()) WindowManager::Instance()->Close(*Instance()->node);
}

void MessageDialogObserve::Init(const Text& msg) {
  SetInstance();
  myText->text = msg;
  // The scene of the match takes a moment after the player has entered. If he never does, the window closes by itself.
  constexpr double kUntilSceneIsThere = 2;  // seconds
  constexpr double kLongestWait = 10;
  MyEventManager::OnEnterGame.Add(this, [this] { myEnd = FrameTime::now + kUntilSceneIsThere; });
  myEnd = FrameTime::now + kLongestWait;
}

// The player can't close the window himself. If another one covers it, it closes as soon as it is seen again.
void MessageDialogObserve::EachFrame() {
  if (FrameTime::now >= myEnd) Close();
}

#include "lobby/lobby_ui_root.h"

#include <ranges>

#include "account/console_info_recorder.h"
#include "account/me.h"
#include "account/player_requests.h"
#include "account/screens/level_up.h"
#include "account/screens/titles.h"
#include "account/sdk_utils.h"
#include "battle/match/lobby_manager.h"
#include "collection/collection_manager.h"
#include "collection/screens/reward_dialogs.h"
#include "engine/app.h"
#include "events/records.h"
#include "events/screens/return_gift.h"
#include "guilds/records.h"
#include "lobby/notices.h"
#include "lobby/questionnaires.h"
#include "lobby/screens/lobby_scene.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/game_player.h"
#include "model/records.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "progression/award_manager.h"
#include "progression/function_limits.h"
#include "progression/screens/rank_panels.h"
#include "progression/screens/season_panels.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "shop/activity_manager.h"
#include "shop/screens/chest_dialog.h"
#include "shop/shop_requests.h"
#include "social/chat.h"
#include "social/friends_manager.h"
#include "spectating/screens/observe_hall.h"
#include "sprays/share_manager.h"
#include "startup/my_scene_manager.h"
#include "startup/version_manager.h"
#include "teams/lesson.h"
#include "teams/team_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"
#include "ui/windows/window_parts.h"

REGISTER_COMPONENT(LobbyUIRoot)
REGISTER_COMPONENT(LobbyUIBase)
REGISTER_COMPONENT(PrepareRootUI)
REGISTER_COMPONENT(MainCameraUIRoot)

// Whether the player comes straight from the login. MySceneManager::IsJustLogin is also true if he has played a match
// between his login and this lobby.
static bool IsFirstVisit() {
  auto scenes = MySceneManager::Instance();
  return scenes && scenes->PreviousScene() == scenes->LoginScene();
}

// Opens the window once those that are open, and the more important ones that wait, have been closed.
static void Queue(std::string_view window) { WindowManager::Instance()->PopupQueue(window, OrderedPopupPriority::Low); }

// Loads the pictures of all games ahead, and ResourceManager keeps them. A list of games shows many of them at once,
// and loading them only then would hold up a frame.
static Routine LoadGamePictures() {
  Ref<Texture> picture;
  for (auto& game : GameManager::GameInfoList())
    if (!game->GameImage.empty()) co_await ResourceManager::LoadTextureAsync(game->GameImage, picture);
}

void LobbyUIRoot::Created() { SetInstance(); }

void LobbyUIRoot::Started() {
  PlayerUIBase::Started();
  for (auto& atlas : myPreloadAtlas) ResourceManager::LoadAtlas(atlas);
  Run(LoadGamePictures());
}

void LobbyUIRoot::Destroyed() {
  if (auto awards = AwardManager::Instance()) awards->ClearAll();
}

// ---- coming in

// Once, after a match in which he was the best, the player is asked to rate the game.
static void AskForReviewOnce(LobbyUIRoot& root) {
  constexpr int32_t kToAsk = 1;  // set at the end of that match
  constexpr int32_t kAsked = 2;
  if (KeyValueStore::GetInt(Const::REVIEW_STATE) != kToAsk) return;
  KeyValueStore::SetInt(Const::REVIEW_STATE, kAsked);
  KeyValueStore::Save();
  root.TryPopupReviewPanel();
}

// Each step stands in a Guard: if one throws, the player still gets the others.
void LobbyUIRoot::Init() {
  if (!CheckServerVersion()) return;
  auto& player = Me();
  MeManager::Instance()->OnServerVersionUpdated.Add(this, &LobbyUIRoot::Instance_OnServerVersionUpdated);
  Guard([&] { FollowMatchAndTeam(); });
  Guard([&] { FollowAwards(); });
  Guard([&] { FollowUnlocks(); });
  WindowManager::Instance()->OnWindowClosed.Add(this, &LobbyUIRoot::Instance_OnWindowClosed);
  Parts::Show(myGM, player.IsGM);
  MyEventManager::OnTaskUpdate.Add(this, &LobbyUIRoot::TryCommitTitleTask);
  OnRootUIReady.Add(this, &LobbyUIRoot::TryPopActivityPanel);
  OnRootUIReady.Add(this, &LobbyUIRoot::TellLostCredit);

  Guard([&] { PlayEntry(); });
  Guard([&] { TryUpdateSeason(); });
  Guard([&] { AwaitNextSeason(); });
  myStarted = true;
  OnStarted();
  Guard([] { MyEventManager::OnLobbyUIInited(); });

  Guard([&] { TryPopQuastionnairePannel(); });
  Guard([&] { AskForReviewOnce(*this); });
  if (!player.UnlockBlackMarket) MyEventManager::OnUnlockBlackMarket.Add(this, &LobbyUIRoot::UnlockBlackMarketHandler);
  Guard([] { FriendsManager::Instance()->RefreshFriendsStates(); });
  Guard([&] { TryPopupFootballShare(); });
}

void LobbyUIRoot::HandlePlayerUpdate() {
  OperPlayerChatSubscribeAuto::DoOperation();  // The server puts the player into a world channel of the chat.
  Me().OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t /*delta*/) {
    if (type == PlayerItemType::CreditScore && RootUIReady) TellLostCredit();
  });
}

// Once a session the player joins the chat of his guild.
static void JoinGuildChat() {
  auto& me = *MeManager::Instance();
  auto& guild = me.Guild();
  if (!guild || guild->Id < 1 || me.GuildChannelSubscribed) return;
  me.GuildChannelSubscribed = true;
  NetHooks::SubscribeGuild(guild->Id, /*subscribe=*/true);
}

void LobbyUIRoot::FollowMatchAndTeam() {
  auto& me = *MeManager::Instance();
  MyEventManager::OnEnterGameFailed.Add(this, &LobbyUIRoot::MyEventManager_OnEnterGameFailure);
  ConnectManager::Instance()->OnAnyConnectGameFailed.Add(this, &LobbyUIRoot::ConnectManager_OnAnyConnectGameFailed);
  TeamManager::Instance()->OnTeamCreate.Add(this, &LobbyUIRoot::HandleOnTeamCreate);
  // The player has a match to go back to. The server tells that after the login, before or after this moment.
  bool canGoBack = me.ReEnterGameClassId >= 1;
  if (canGoBack)
    MyEventManager_OnReEnterGame(me.ReEnterGameClassId);
  else
    MyEventManager::OnReEnterGame.Add(this, &LobbyUIRoot::MyEventManager_OnReEnterGame);
  // The link was lost during a match, and the server names none to go back to: it has ended meanwhile.
  bool hasLostMatch = std::exchange(MySceneManager::Instance()->myHasLostMatch, false);
  if (hasLostMatch && !canGoBack) MyEventManager_OnEnterGameFailure();
  // Somebody who is on his way back would see his team for a moment only. LobbyManager shows it if he can't go back.
  if (me.Team && !canGoBack) HandleOnTeamCreate();
  LobbyManager::ShowUnseenFailure();  // why the player has lost his match, if he hasn't read that yet
  JoinGuildChat();
  ShareManager::Instance();  // The first call makes it. From then on it offers to share new heroes.
  bool comesFromWatching = std::exchange(NextOpenObserveHallPanel, false);
  // Whoever has logged out while he watched, and is back now, begins with the lobby itself.
  bool isSameSession = !MySceneManager::Instance()->IsJustLogin();
  if (comesFromWatching && isSameSession) ObserveHallPanel::OpenLastPanel();
}

void LobbyUIRoot::FollowAwards() {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  auto& awards = *AwardManager::Instance();
  // `happened`: the event was raised before the lobby was there, so its handler runs now.
  auto follow = [this](auto& event, bool happened, void (LobbyUIRoot::*handler)()) {
    event.Add(this, handler);
    if (happened) Guard([&] { (this->*handler)(); });
  };
  follow(recorder.OnPlayerLevelUpdate, recorder.myPlayerLevelUpdated, &LobbyUIRoot::HandleOnPlayerLevelUpdate);
  follow(awards.OnPlayerPunish, !awards.PunishDict.IsAbsent(), &LobbyUIRoot::PlayerPunishHandler);
  // This handler looks for changes by both events, and shows nothing if there are none. So one call now is enough.
  follow(awards.OnPlayerAward, /*happened=*/true, &LobbyUIRoot::PlayerScoreChangeHandler);
  follow(awards.OnPlayerAwardOnGameComplete, /*happened=*/false, &LobbyUIRoot::PlayerScoreChangeHandler);
  follow(awards.OnProtectScoreCardUsed, awards.ProtectScoreCardUsed, &LobbyUIRoot::ProtectScoreCardUsedHandler);
  follow(awards.OnPlayerAwardOnLastLongReturn, awards.ExistLastLongReturn(Me().Id),
         &LobbyUIRoot::TryPopupLastLongReturnAward);
  ShowMissedRewards();
}

void LobbyUIRoot::FollowUnlocks() {
  FunctionOpenManager::OnLobbyFunctionOpen.Add(this, &LobbyUIRoot::Instance_OnFunctionOpen);
  // a copy, as each function leaves the list once its window is seen
  for (auto function : List<LimitFunction>(FunctionOpenManager::NewLobbyFunctionList))
    Instance_OnFunctionOpen(function);
}

// Brings in the lobby's buttons. After a login another animation does that, and sends TryPopupReleaseNotes at its end.
// After this, LobbyRobotController::Init calls FireRootUIReady in both cases. After a match, that is the second call.
void LobbyUIRoot::PlayEntry() {
  if (Me().Name.empty()) return;  // The robot asks for it first, and calls ShowRootPanel afterwards.
  if (IsFirstVisit())
    myAnimator->Play(myInitAfterLoginAnim);
  else
    ShowRootPanel();
}

// Tells that the player can use the lobby. This may come more than once a visit.
void LobbyUIRoot::FireRootUIReady() {
  RootUIReady = true;
  OnRootUIReady();
  Guard([&] { TryCommitTitleTask(); });
}

// The player can use the lobby: its buttons come in, and he reads what is new in this version.
void LobbyUIRoot::ShowRootPanel() {
  FireRootUIReady();
  myAnimator->Play(myInitAnim);
  TryPopupReleaseNotes();
}

bool LobbyUIRoot::CheckServerVersion() {
  auto& version = MeManager::Instance()->ServerVersion();
  if (version.empty() || VersionManager::CheckVersion(version) == 0) return true;
  WindowManager::Open<ConfirmDialog>(WindowName::HOTFIX_CONFIRM_DIALOG)
      ->Init(LanguageManager::GetErrText(ErrCode::AAA_HOT_UPDATE), App::Quit, /*cancelCallback=*/{});
  return false;
}

void LobbyUIRoot::Instance_OnServerVersionUpdated() { CheckServerVersion(); }
void LobbyUIRoot::MyEventManager_OnReEnterGame(int32_t /*classId*/) { LobbyManager::ResumeGame(); }
void LobbyUIRoot::ConnectManager_OnAnyConnectGameFailed(int32_t errCode) { LobbyManager::ShowFailure(errCode); }
void LobbyUIRoot::HandleOnTeamCreate() { TeamManager::Instance()->PopupNewTeamPanel(); }

void LobbyUIRoot::MyEventManager_OnEnterGameFailure() { Prompts::Tell("msg_game_not_exist"); }

void LobbyUIRoot::HandleOnPlayerLevelUpdate() {
  ConsoleInfoRecorder::Instance()->myPlayerLevelUpdated = false;
  WindowManager::Instance()->Popup(WindowName::LEVEL_UP_PANEL);
}

// Shows how the player's stars and rank have changed since his last match began, if they have.
static void ShowRankChange(OrderedPopupPriority priority) {
  auto& awards = *AwardManager::Instance();
  auto& me = Me();
  RankChangePanel::PopupIfChanged(awards.GetPreValue(PlayerItemType::Score), me.Score(), awards.PreRank, me.Rank,
                                  priority);
}

// A lost match or poor conduct has cost the player something. If he has lost stars, this shows how many.
void LobbyUIRoot::PlayerPunishHandler() {
  auto& awards = *AwardManager::Instance();
  ShowRankChange(OrderedPopupPriority::Normal);

  // The window has shown all that changed since the last visit to the lobby. What stays in these records would be shown
  // a second time.
  awards.ClearPunish();
  for (auto* items : {&awards.AwardDictOnGameComplete, &awards.AwardDict}) items->erase(PlayerItemType::Score);
}

static void TellLostCreditUnlessDialogIsSeen() {
  static int32_t sPlayerId = 0;
  static int32_t sKnownCredit = 0;
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  if (player->Id != sPlayerId) sKnownCredit = player->CreditScore();
  sPlayerId = player->Id;

  // The line would cover the dialog's heading. Instance_OnWindowClosed tries again.
  if (ClearOfDialogs::IsDialogSeen()) return;
  int32_t lost = sKnownCredit - player->CreditScore();
  sKnownCredit = player->CreditScore();
  if (lost > 0) Prompts::Toast("credit_lost", lost);
}

// A match that the player has left costs him credit only when it ends. By then he is in the lobby, or in the next
// match. It may cost him a star as well, and the window for that opens a moment later. So the credit waits a little.
void LobbyUIRoot::TellLostCredit() {
  constexpr double kWindowsAreOpen = 0.5;  // seconds
  After(kWindowsAreOpen, TellLostCreditUnlessDialogIsSeen);
}

// The player has lost a card in place of a star. His stars are as before, so the old and the new values are the same.
void LobbyUIRoot::ProtectScoreCardUsedHandler() {
  AwardManager::Instance()->ProtectScoreCardUsed = false;
  auto& me = Me();
  RankChangePanel::PopupOnProtectScoreCardUsed(me.Score(), me.Score(), me.Rank, me.Rank, OrderedPopupPriority::Normal);
}

// What has changed the stars stands in one of two records. It is erased there, so that it is shown only once.
void LobbyUIRoot::PlayerScoreChangeHandler() {
  auto& awards = *AwardManager::Instance();
  bool changed = false;
  for (auto* items : {&awards.AwardDictOnGameComplete, &awards.AwardDict}) {
    if (items->Get(PlayerItemType::Score) != 0) {
      changed = true;
      items->erase(PlayerItemType::Score);
    }
  }
  if (changed) ShowRankChange(OrderedPopupPriority::Low);
}

void LobbyUIRoot::UnlockBlackMarketHandler() {
  MyEventManager::OnUnlockBlackMarket.Remove(this, &LobbyUIRoot::UnlockBlackMarketHandler);
  Queue(WindowName::UNLOCK_BLACK_MARKET_PANEL);
}

void LobbyUIRoot::Instance_OnWindowClosed(Node&) {
  TellLostCredit();
  // With each window that closes, the next one that waits may open: the rewards first. While the gift for a player who
  // is back after a long time is being opened, nothing may come between its windows.
  if (myIsLastLongReturning || CheckPopupNextReward()) return;
  TryUpdateSeason();
  TryPopupLastLongReturnAward();
  if (!WindowManager::Instance()->HasWindowPopup()) TryPopQuastionnairePannel();
}

// ---- rewards

static CollectionType KindOf(const ChestRewardData& reward) {
  auto info = CollectionManager::GetCollectionInfo(reward.Id);
  return info ? info->CollectionType : CollectionType::None;
}

void LobbyUIRoot::PopupRewardInQueue(const Rewards& rewardList) {
  Rewards titles, others;
  for (auto& reward : rewardList) {
    if (KindOf(*reward) == CollectionType::Title)
      titles.push_back(reward);
    else
      others.push_back(reward);
  }
  if (!others.empty()) PopupRewardInQueue2(others);
  for (auto& title : titles) PopupRewardInQueue2({title});
}

// Shows all of them in one dialog. Only the lobby has a queue, so elsewhere it opens at once. But on the way from the
// login, or from one scene to the next, the player couldn't read it, so it waits for the lobby.
void LobbyUIRoot::PopupRewardInQueue2(const Rewards& rewardList) {
  bool isOnTheWay = !WindowManager::Instance() || World::SceneName() == MySceneManager::Instance()->LoginScene();
  if (Instance())
    Instance()->DoPopupRewardInQueue(rewardList);
  else if (isOnTheWay)
    AwardManager::Instance()->MissedRewards.push_back(rewardList);
  else
    PopupCollectionRewardDialog(rewardList);
}

void LobbyUIRoot::ShowMissedRewards() {
  if (DelayUntilNamed(&LobbyUIRoot::ShowMissedRewards)) return;
  for (auto& rewards : std::exchange(AwardManager::Instance()->MissedRewards, {})) DoPopupRewardInQueue(rewards);
}

void LobbyUIRoot::DoPopupRewardInQueue(const Rewards& rewardList) {
  myRewardList.push_back(rewardList);
  CheckPopupNextReward();
}

void LobbyUIRoot::PopupOpenChestResultInQueue(const ChestOpenInfo& info) {
  myChestOpenList.push_back(info);
  CheckPopupNextReward();
}

// Whether the window is open and no fullscreen one lies over it. IsWindowPopup can't tell that here: this is asked
// while a fullscreen window closes, and what that one has hidden is still switched off then.
static bool IsUncovered(std::string_view name) {
  for (auto& window : std::views::reverse(WindowManager::Instance()->myWindowList)) {
    if (!window) continue;
    if (window->node->name == name) return true;
    if (window->myFullscreen) return false;
  }
  return false;
}

void LobbyUIRoot::CloseAllWindows() {
  auto lobby = Instance();
  // When a window closes, the next reward that waits would open its own (CheckPopupNextReward). Not during this.
  if (lobby) lobby->myIsClosingAll = true;
  WindowManager::Instance()->CloseAll();
  if (lobby) lobby->myIsClosingAll = false;
}

// The window of a new title would cover those that tell what a match has brought: the result of a boss fight, a new
// rank, and the poster of a football match. So titles wait until these are closed.
static bool MustTitlesWait() {
  using W = WindowName;
  auto& windows = *WindowManager::Instance();
  if (windows.FindOpen(W::BOSS_CHALLENGE_COMPLETE_PANEL)) return true;
  // The other two mostly come through the queue of windows, and titles wait for them there, too. But while a fullscreen
  // window is open, the queue stands still, which can last long in a team's room. Titles don't wait for the queue then.
  bool isQueueHeld = windows.HasFullscreenWindow();
  for (auto window : {W::RANK_CHANGE_PANEL, W::SHARE_FOOTBALL_PANEL})
    if (windows.FindOpen(window) || (windows.IsInQueue(window) && !isQueueHeld)) return true;
  return false;
}

// False if no reward waits, or if the window of the last one is still open.
bool LobbyUIRoot::CheckPopupNextReward() {
  using W = WindowName;
  if (myIsClosingAll) return false;
  for (auto window :
       {W::MULTIPLE_COLLECTION_REWARD_DIALOG, W::COLLECTION_REWARD_DIALOG, W::CHEST_REWARD_DIALOG,
        W::CHEST_REWARD_PANEL, W::CHEST_MULTI_REWARD_PANEL, W::MUCH_COLLECTION_REWARD_DIALOG, W::TITLE_REWARD_DIALOG})
    if (IsUncovered(window)) return false;

  // No list is empty, and a title is alone in its list.
  bool titlesWait = MustTitlesWait();
  auto next = std::ranges::find_if(
      myRewardList, [&](auto& rewards) { return !titlesWait || KindOf(*rewards[0]) != CollectionType::Title; });
  if (next != myRewardList.end()) {
    Rewards rewards = *next;
    myRewardList.erase(next);
    PopupCollectionRewardDialog(rewards);
    return true;
  }

  if (myChestOpenList.empty()) return false;
  ChestOpenInfo opened = myChestOpenList.front();
  myChestOpenList.RemoveAt(0);
  ChestRewardDialog::DoShowChestOpenResult(opened.ChestId, opened.RewardList, opened.Count);
  return true;
}

// Opens the window for a reward above those that the player hasn't closed yet.
template <class T>
static T& OpenRewardWindow(std::string_view name = T::DescribedName) {
  if (auto windows = WindowManager::Instance()) windows->LeaveOpen(name);
  return *WindowManager::Open<T>(name);
}

void LobbyUIRoot::PopupCollectionRewardDialog(const Rewards& rewardList) {
  constexpr size_t kMostInOneRow = 12;
  if (rewardList.size() > kMostInOneRow) return OpenRewardWindow<MuchCollectionRewardDialog>().Init(rewardList);
  if (rewardList.size() != 1)
    return OpenRewardWindow<CollectionRewardDialog>(WindowName::MULTIPLE_COLLECTION_REWARD_DIALOG).Init(rewardList);

  // For a single reward its kind decides.
  auto& reward = *rewardList[0];
  if (KindOf(reward) == CollectionType::Title)
    OpenRewardWindow<TitleRewardDialog>().Init(reward.Id);
  else if (KindOf(reward) == CollectionType::Chest)
    OpenRewardWindow<ChestRewardDialog>().Init(reward.Id, reward.Amount);
  else
    OpenRewardWindow<CollectionRewardDialog>().Init(rewardList);
}

// Claims the next title whose task is done. The player's first title is put on at once.
void LobbyUIRoot::TryCommitTitleTask() {
  if (!MeManager::MainPlayer()) return;
  auto claimed = [](const Rewards& rewards) {
    PopupRewardInQueue(rewards);
    auto& titles = Me().FindCollectionsByType(CollectionType::Title);
    if (Me().Title == 0 && titles.size() == 1) OperPlayerChangeTitle::DoOperation(titles.begin()->first);
  };
  for (auto& task : TaskManager::TasksOf(Me(), TaskType::Title)) {
    bool wasClaimed = committedTitleTasks.contains(task->TaskId);  // during this visit
    if (wasClaimed || !task->CanGetReward()) continue;
    committedTitleTasks.Add(task->TaskId);
    return OperPlayerReceiveTaskReward::DoOperation(task->TaskId, claimed);
  }
}

// ---- windows that open by themselves

// A new player still names himself at the robot, and no window may open before he is done. Returns true then; `step`
// runs again when the camera has come back from the robot.
bool LobbyUIRoot::DelayUntilNamed(void (LobbyUIRoot::*step)()) {
  auto& player = MeManager::MainPlayer();
  if (!player) return true;  // Nobody is logged in: the step is left out.
  auto& cameraIsBack = LobbyCameraController::Instance()->OnRestoreEnd;
  if (player->Name.empty())
    cameraIsBack.Add(this, step);
  else
    cameraIsBack.Remove(this, step);
  return player->Name.empty();
}

void LobbyUIRoot::TryUpdateSeason() {
  if (DelayUntilNamed(&LobbyUIRoot::TryUpdateSeason) || !WindowManager::Instance()->myWindowList.empty()) return;
  // Each request blocks the screen for a moment. So the client asks once a visit, and again only when the player's
  // season is over by its own table.
  int32_t season = Me().Season;
  bool isOver = SeasonManager::CalcSeason(TimeManager::GetDateTime(), season).Id != season;
  if (myAsksForSeason || (myHasAskedForSeason && !isOver)) return;
  myAsksForSeason = myHasAskedForSeason = true;
  auto answered = [this](const Ref<PlayerSeasonUpdateResponse>& rep, int32_t /*errCode*/, int32_t preRank,
                         int32_t preScore) {
    myAsksForSeason = false;
    AwaitNextSeason();
    if (rep)  // null if the player's season goes on, or the request has failed
      WindowManager::Open<NewSeasonParentPanel>()->Init(rep->RewardList, preRank, preScore);
  };
  OperPlayerUpdateSeason::DoOperation({this, answered});
}

// A season may end while the player is in the lobby and no window is open. Until his record is in the new season, all
// other players would look unranked to him. If a window is open, its closing asks for the new season.
void LobbyUIRoot::AwaitNextSeason() {
  constexpr int64_t kForTheServer = 1000;  // ms; a question that comes before the server has changed isn't repeated
  auto next = SeasonManager::GetSeasonInfo(Me().Season + 1);
  if (next) myNextSeason.Set(*this, next->StartTime.AddMilliseconds(kForTheServer), [this] { TryUpdateSeason(); });
}

// After a login, the windows of all activities that have something for the player now open one after the other.
void LobbyUIRoot::TryPopActivityPanel() {
  if (!MeManager::MainPlayer() || !IsFirstVisit()) return;
  for (auto& activity : ActivityManager::Instance()->myCurrentActivity) {
    if (!activity->WindowName.empty() && ActivityUtil::IsOnOffer(*activity, Me(), TimeManager::GetDateTime()))
      Queue(activity->WindowName);
  }
}

// Who comes back after a long time is told how long he was away, and opens the chest that he gets for it.
void LobbyUIRoot::TryPopupLastLongReturnAward() {
  if (DelayUntilNamed(&LobbyUIRoot::TryPopupLastLongReturnAward) || !WindowManager::Instance()->myWindowList.empty())
    return;
  int32_t playerId = Me().Id;
  auto gift = AwardManager::Instance()->TryGetLastLongReturn(playerId);
  if (!gift) return;
  AwardManager::Instance()->ClearAwardOnLastLongReturn(playerId);
  // Other windows wait until EndLastLongReturn, as the gift takes several steps: the greeting, the chest, the reward.
  myIsLastLongReturning = true;
  WindowManager::Instance()->PauseWaitPopupWindow();
  auto opened = [this](const Ref<PlayerOpenChestResponse>& rep, int32_t errCode) {
    Guard([&] {  // If this window fails, the others that wait must still follow.
      if (errCode == 0)
        PopupCollectionRewardDialog(rep->RewardList);
      else
        MessageDialog::Popup(errCode);
    });
    EndLastLongReturn();
  };
  auto open = [=, this] {
    if (gift->RewardDataList.empty()) return EndLastLongReturn();
    OperPlayerOpenChest::DoOperation(gift->RewardDataList[0]->Id, OperPlayerOpenChest::kNotFromShop,
                                     /*callback=*/{this, opened}, /*errCallback=*/{this, opened});
  };
  DateTime away{gift->TimeSpanTicks};  // not a date, but how long he was away
  CelebrationReturnGiftPanel::Popup(LanguageManager::GetText("last_long_return_award", away.TotalDays(), away.Hour()),
                                    {this, open});
}

void LobbyUIRoot::EndLastLongReturn() {
  myIsLastLongReturning = false;
  WindowManager::Instance()->ResumeWaitPopupWindow();
}

// Something in the game has become open to the player, by his level for instance. For some kinds a window tells of it.
void LobbyUIRoot::Instance_OnFunctionOpen(const LimitFunction& function) {
  std::string_view window;
  switch (function.FunctionType) {
    case FunctionType::UniqueSkill:
      window = WindowName::OPEN_UNIQUE_SKILL_PANEL;
      break;
    case FunctionType::Switch:
      window = WindowName::OPEN_SWITCH_PANEL;
      break;
    case FunctionType::Roll:
      window = WindowName::OPEN_ROLL_PANEL;
      break;
    case FunctionType::Game: {
      auto info = GameManager::GetGameInfo(/*classId=*/function.Index);
      // The lists of modes don't offer such a game, so there is nothing to tell.
      if (!info || !info->NormalGame) return FunctionOpenManager::NotifyLobbyFunctionOpenEnd(function);
      window = WindowName::OPEN_GAME_PANEL;
      break;
    }
    default:
      return;  // Nothing else is announced, so no other type comes here.
  }
  // Until its window is seen, the function stays in NewLobbyFunctionList. A team may take the player into the next
  // match before that, and then the next visit to the lobby tells him (FollowUnlocks).
  auto seen = [function](Node& shown) {
    FunctionOpenManager::NotifyLobbyFunctionOpenEnd(function);
    if (function.FunctionType == FunctionType::Game) shown.Get<LevelUpGameImage>()->Init(function.Index);
  };
  WindowManager::Instance()->PopupQueue(window, OrderedPopupPriority::Low, seen);
}

// A newcomer reads them after his lesson. Before it he knows nothing of which they could tell news.
void LobbyUIRoot::TryPopupReleaseNotes() {
  if (!MeManager::MainPlayer() || Lesson::IsDue()) return;
  if (WindowManager::Instance()->IsInQueue(WindowName::RELEASE_NOTES_PANEL)) return;
  for (auto& key : VersionManager::GetReleaseNotes()) {
    if (KeyValueStore::Has(key)) continue;  // These notes were shown on this device.
    WindowManager::Queue<ReleaseNotesPanel>(OrderedPopupPriority::High, [key](ReleaseNotesPanel& panel) {
      KeyValueStore::SetInt(key, 1);
      KeyValueStore::Save();
      panel.Init(LanguageManager::GetText(key));
    });
  }
}

void LobbyUIRoot::TryPopQuastionnairePannel() {
  auto& player = MeManager::MainPlayer();
  if (HasAnswered || !player || player->Name.empty()) return;
  if (!player->AllQuestionnaires.IsAbsent()) return CheckQuestionnaire();
  // Until the reply comes. A refusal opens a dialog, whose closing would ask again without end. After a lost link the
  // next visit to the lobby asks.
  HasAnswered = true;
  OperPlayerGetAllQuestionnaire::DoOperation({this, [this] {
                                                HasAnswered = false;
                                                CheckQuestionnaire();
                                              }});
}

void LobbyUIRoot::CheckQuestionnaire() {
  auto offered = FindOpenQuestionnaire(Me());
  if (!offered) return;
  HasAnswered = true;  // No other one is offered during this visit.
  OperPlayerGetQuestionnaire::DoOperation(offered->QuestionnaireId, {this, &LobbyUIRoot::PopQuastionnairePannel});
}

void LobbyUIRoot::PopQuastionnairePannel(const Ref<Questionnaire>& info) {
  if (!info || info->Questions.empty()) return;
  WindowManager::Queue<QuestionnairePanel>(OrderedPopupPriority::Low,
                                           [info](QuestionnairePanel& panel) { panel.Init(info); });
}

void LobbyUIRoot::TryPopupReviewPanel() {
  LogUtils::Debug("TryPopupReviewPanel");
  // Only some stores take reviews. CanPopupReview gives the store's app, or an absent text. TapTap isn't among them, as
  // it takes reviews on a page of its own.
  if (!SDKUtils::CanPopupReview().IsAbsent() || SDKUtils::IsTapTap()) Queue(WindowName::APP_REVIEW_PANEL);
}

// After the first football match that is won on this device, the player is asked to share it.
void LobbyUIRoot::TryPopupFootballShare() {
  constexpr std::string_view kShown = "ShareFootball";
  if (KeyValueStore::GetInt(kShown) != 0 || !MeManager::LastWinFootball) return;
  MeManager::LastWinFootball = false;
  Queue(WindowName::SHARE_FOOTBALL_PANEL);
  KeyValueStore::SetInt(kShown, 1);
  KeyValueStore::Save();
}

// ---- other roots

void LobbyUIBase::Init() {
  auto& root = *LobbyUIRoot::Instance();
  if (root.RootUIReady)
    OnRootUIReady();
  else
    root.OnRootUIReady.Add(this, &LobbyUIBase::OnRootUIReady);
}

void PrepareRootUI::Created() { SetInstance(); }

void MainCameraUIRoot::PlayInit() { myAnimator->Play(myInitAnim); }
void MainCameraUIRoot::PlayInitAfterLogin() { myAnimator->Play(myInitAfterLoginAnim); }

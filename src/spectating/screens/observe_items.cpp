#include "spectating/screens/observe_items.h"

#include <filesystem>

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "engine/files.h"
#include "engine/register_component.h"
#include "guilds/guild_caches.h"
#include "guilds/records.h"
#include "guilds/screens/guild_screens.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "progression/screens/rank_setter.h"
#include "protocol/player_text.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "spectating/screens/observe_hall.h"
#include "sprays/oss_manager.h"
#include "startup/version_manager.h"
#include "teams/screens/game_cards.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

namespace fs = std::filesystem;

// ---- who plays: one player, a guild, or all players of a side

class ObserveListPanelItemPlayer : public Component {
 public:
  void Init(const Ref<LVPlayerInfo>& playerInfo);  // With null it shows an empty place.
  COMPONENT(ObserveListPanelItemPlayer, Component, myIcon, Optional, myRankSetter, myFemale, myMale, myName)

 private:
  Weak<RankSetter> myRankSetter;
  Weak<Node> myFemale, myMale;
  Weak<Label> myName;
  Weak<PlayerIcon> myIcon;
};

class ObserveListPanelItemGuild : public Component {
 public:
  void Init(int32_t guildId);
  void Created() override;
  COMPONENT(ObserveListPanelItemGuild, Component, myIcon, myName)

 private:
  void Show(const Ref<Guild>& guild);
  void Select();
  Weak<GuildIconItem> myIcon;
  Weak<Label> myName;
  Ref<Guild> myGuild;
  CallbackOwner myShown;  // the owner of callbacks about the guild that is shown now
};

class ObserveListPanelItemPlayerList : public Component {
 public:
  void Init(int32_t faction, const Map<int32_t, Ref<LVPlayerInfo>>& players);
  COMPONENT(ObserveListPanelItemPlayerList, Component, myParent)

 private:
  Weak<Node> myParent;  // Its first child is hidden, and is copied for each player.
};

// Deletes one of the player's own recordings.
class DeleteRecordBtn : public Component {
 public:
  void Created() override;
  COMPONENT(DeleteRecordBtn, Component, myBtn)

 private:
  void Click();
  Weak<Button> myBtn;
};

REGISTER_COMPONENT(ObserveListPanelItemPlayer)
REGISTER_COMPONENT(ObserveListPanelItemGuild)
REGISTER_COMPONENT(ObserveListPanelItemPlayerList)
REGISTER_COMPONENT(ObserveListPanelItem)
REGISTER_COMPONENT(DeleteRecordBtn)

// An empty place (null) has no name, the first rank and the male sign.
void ObserveListPanelItemPlayer::Init(const Ref<LVPlayerInfo>& playerInfo) {
  if (myRankSetter) myRankSetter->SetRank(playerInfo ? playerInfo->Rank : 1, Me().Season);
  Parts::Show(myFemale, playerInfo && playerInfo->Gender == GenderType::Female);
  Parts::Show(myMale, !playerInfo || playerInfo->Gender == GenderType::Male);
  Parts::SetText(myName, playerInfo ? PlayerText::CleanName(playerInfo->PlayerName) : Text());
  if (myIcon && playerInfo) myIcon->Fill(playerInfo->PlayerId, playerInfo->Icon);
}

void ObserveListPanelItemGuild::Created() { myIcon->OnSelect = {this, &ObserveListPanelItemGuild::Select}; }

void ObserveListPanelItemGuild::Init(int32_t guildId) {
  Show(nullptr);  // no name and icon until the answer is there
  // An answer about the guild that was shown before is dropped.
  GuildInfoManager::GetInfo(guildId, {myShown.NewOwner(), [this](const Ref<Guild>& guild) { Show(guild); }});
}

void ObserveListPanelItemGuild::Show(const Ref<Guild>& guild) {
  myGuild = guild;
  myName->text = guild ? PlayerText::CleanName(guild->Name) : Text();
  myIcon->Init(guild ? guild->Icon : Text());
}

void ObserveListPanelItemGuild::Select() {
  if (myGuild) GuildPanel::Open(myGuild);
}

void ObserveListPanelItemPlayerList::Init(int32_t faction, const Map<int32_t, Ref<LVPlayerInfo>>& players) {
  List<Ref<LVPlayerInfo>> list;
  for (auto& [id, player] : players)
    if (player && player->Faction == faction) list.push_back(player);
  UIUtils::FillList(*myParent->GetBelow<ObserveListPanelItemPlayer>(/*includeInactive=*/true), list,
                    [](auto& row, auto& player) { row.Init(player); });
}

// ---- the entry

void ObserveListPanelItem::Created() { myPlayBtn->OnClick.Add(this, &ObserveListPanelItem::OnPlayClick); }

void ObserveListPanelItem::Init(const ObserveHallPanel_Base& panel, ObserveTab tab, const Ref<LVGameInfo>& info,
                                bool isLive, int32_t liveObserveCount, int32_t liveObservePlayerId) {
  myGameInfo = info;
  myIsLive = isLive;
  myIsLocal = tab == ObserveTab::Me;
  myLiveObservePlayerId = liveObservePlayerId;
  auto game = GameManager::GetGameInfo(info->GameClassId);
  myGameName->text = game ? LanguageManager::GetText(game->Name) : Text();
  Parts::Show(myGameImage, bool(game));
  if (game) myGameImage->Init(info->GameClassId);
  myPlayBtn->interactable = bool(game);
  myLiveNode->SetActive(isLive);
  myVideoNode->SetActive(!isLive);
  myDeleteBtn->SetActive(myIsLocal);
  myObserveCount->text = ToText(liveObserveCount);
  myLikeCount->text = ToText(info->LikedCount);
  ShowTime(isLive ? TimeManager::GetDateTime() : info->GameEndTime);

  Parts::Show(myRowId, tab == ObserveTab::GM);
  if (tab == ObserveTab::GM) ShowStaffText(panel.ListsByPlayer());
  ShowWhoPlays(panel.ListsByPlayer());
}

// Shows one player, two opponents, or the players of both sides. Which it is depends on the kind of match, unless the
// entry is about one player (`byPlayer`). Private matches show nobody.
void ObserveListPanelItem::ShowWhoPlays(bool byPlayer) {
  Parts::Show(myPlayers, false);
  Parts::Show(myGuilds, false);
  Parts::Show(myPlayerLists, false);
  LiveType type = myGameInfo->LiveType;
  myRecommendNode->SetActive(!byPlayer && type == LiveType::Recommend);

  constexpr size_t kOnlyPlayer = 1;  // the index of the place in which a single player is shown
  if (byPlayer) {
    ShowPlayer(kOnlyPlayer, myLiveObservePlayerId);
  } else if (type == LiveType::Recommend) {
    ShowPlayer(kOnlyPlayer, myGameInfo->MainPlayerId);
    ShowTags();
  } else if (type == LiveType::Match) {
    ShowOpponents();
  } else if (type == LiveType::Competition) {
    for (int32_t faction : {0, 1}) {
      Parts::Show(myPlayerLists[faction], true);
      myPlayerLists[faction]->Init(faction, myGameInfo->Players);
    }
  }
}

void ObserveListPanelItem::InitCompetition(const CompVideoInfo& compVideoInfo) {
  Text key = Format("CompetitionTitle{0}", compVideoInfo.NodeLevel);
  if (LanguageManager::HasText(key)) myGameName->text = LanguageManager::GetText(key);
}

void ObserveListPanelItem::EachFrame() {
  if (myIsLive) ShowTime(TimeManager::GetDateTime());
}

// Shows how long the match has lasted until `end`.
void ObserveListPanelItem::ShowTime(DateTime end) {
  int64_t seconds =
      std::max<int64_t>(0, (end.TotalMilliseconds() - myGameInfo->GameStartTime.TotalMilliseconds()) / 1000);
  if (seconds == myShownSeconds) return;
  myShownSeconds = seconds;
  myTime->text = fmt::format("{:02}:{:02}", seconds / 60, seconds % 60);
}

// The staff also read the ids of the match and of the player of whom the entry tells.
void ObserveListPanelItem::ShowStaffText(bool byPlayer) {
  auto& info = *myGameInfo;
  Text text = myIsLive ? "" : Format("RowId {0} ", info.RowId);
  text += LanguageManager::GetText("游戏ID {0}  {1} ", info.GameId, LanguageManager::GetEnumName(info.GameListType));
  int32_t id = 0;
  if (byPlayer)
    id = myLiveObservePlayerId;
  else if (info.LiveType == LiveType::Recommend)
    id = info.MainPlayerId;
  if (id > 0) text += "\n" + LanguageManager::GetText("玩家ID {0} ", id);
  if (auto player = info.GetPlayerById(id); player && id > 0) text += LanguageManager::GetEnumName(player->Style);
  myRowId->text = text;
}

void ObserveListPanelItem::ShowPlayer(size_t slot, int32_t playerId) {
  Parts::Show(myPlayers[slot], true);
  myPlayers[slot]->Init(myGameInfo->GetPlayerById(playerId));
}

void ObserveListPanelItem::ShowTags() {
  using enum RecommendLiveTag;
  List<Text> labels;
  // RecommendTag is the sum of the match's tags. ManyLikes has no label.
  for (auto tag : {Expert, NewSkin, ManyWins}) {
    if (static_cast<int32_t>(myGameInfo->RecommendTag) & static_cast<int32_t>(tag))
      labels.push_back(LanguageManager::GetEnumName(tag));
  }
  myRecommendTagBg->SetActive(!labels.empty());
  int64_t index = 0;
  for (auto* tag : myRecommendTagsParent->Children()) {
    tag->SetActive(labels.HasIndex(index));
    if (labels.HasIndex(index)) tag->GetBelow<Label>(/*includeInactive=*/true)->text = labels[index];
    ++index;
  }
}

// Shows the two players of a duel, or the two guilds of a guild match.
void ObserveListPanelItem::ShowOpponents() {
  if (myGameInfo->GameListType == GameListType::Solo) {
    size_t playersShown = 0;
    for (auto& [id, player] : myGameInfo->Players) {
      if (playersShown == myPlayers.size()) return;
      ShowPlayer(playersShown, id);
      ++playersShown;
    }
  }
  if (myGameInfo->GameListType != GameListType::Guild) return;

  List<int32_t> guilds;
  for (auto& [id, player] : myGameInfo->Players)
    if (player && player->GuildId > 0 && !guilds.contains(player->GuildId)) guilds.push_back(player->GuildId);
  if (guilds.size() != 2) return LogUtils::Error("GameListType.Guild guild id count != 2");
  for (size_t side : {0, 1}) {
    Parts::Show(myGuilds[side], true);
    myGuilds[side]->Init(guilds[side]);
  }
}

// ---- watching it

void ObserveListPanelItem::OnPlayClick() {
  if (myIsLocal) return EnterLocal();
  myRequest.Run([this] {
    if (myIsLive)
      OperPlayerEnterLiveGame::DoOperation(myGameInfo, myLiveObservePlayerId, MessageDialogObserve::Popup);
    else
      OperPlayerEnterVideo::DoOperation(myGameInfo, [video = myGameInfo] { DownloadAndPlay(video); });
  });
}

// Plays one of the player's own matches. No server is asked for the match itself, but its file may still have to be
// downloaded.
void ObserveListPanelItem::EnterLocal() {
  // "The recording was made by an older version and can't be played."
  if (myGameInfo->Version != VersionManager::GameRecordVersion)
    return Prompts::Tell("录像版本号低于当前版本号, 无法播放");
  OperPlayerEnterVideo::EnterLocal(myGameInfo);
  DownloadAndPlay(myGameInfo);
}

void ObserveListPanelItem::DownloadAndPlay(const Ref<LVGameInfo>& lvGameInfo) {
  std::error_code ignored;
  if (auto path = GamePlaybackManager::PathOf(*lvGameInfo); fs::exists(path, ignored))
    return GamePlaybackManager::Instance()->Playback(lvGameInfo, path);
  MessageDialogObserve::Popup();
  auto storage = OSSManager::Instance();  // where the servers keep large files
  auto failed = [] { Fail("DownloadFileFailed"); };
  if (!storage) return failed();
  storage->GetRecordFile(
      lvGameInfo->FileName, [=](const Text& /*name*/, const std::string& data) { OnDownload(lvGameInfo, data); },
      failed);
}

// A recording stays on the device, so that it needn't be downloaded again. Of too many the oldest go.
static void ForgetOldRecordings(const fs::path& folder) {
  constexpr size_t kMostFiles = 30;
  std::error_code ignored;
  std::vector<std::pair<fs::file_time_type, fs::path>> files;  // with the times of their downloads
  for (auto& file : fs::directory_iterator(folder, ignored))
    files.emplace_back(file.last_write_time(ignored), file.path());
  std::ranges::sort(files, std::greater());  // the newest first
  for (size_t i = kMostFiles; i < files.size(); ++i) fs::remove(files[i].second, ignored);
}

void ObserveListPanelItem::OnDownload(const Ref<LVGameInfo>& lvGameInfo, const std::string& data) {
  auto& me = *MeManager::Instance();
  // The player may have given up waiting, and be in another match or watch another recording by now.
  if (me.Game() || !me.IsWatchingVideo || me.lvGameInfo->RowId != lvGameInfo->RowId) return;
  std::error_code ignored;
  auto path = GamePlaybackManager::PathOf(*lvGameInfo);
  if (fs::exists(path, ignored)) {
    // The file was asked for twice, and the other download has come first.
    MessageDialogObserve::Close();
    return LogUtils::Error("File:{} already exists", path);
  }
  fs::create_directories(fs::path(path).parent_path(), ignored);
  if (!Files::Write(path, data)) {
    LogUtils::Error("{} can't be written", path);
    return Fail("SaveFileFailed");
  }
  ForgetOldRecordings(fs::path(path).parent_path());
  GamePlaybackManager::Instance()->Playback(lvGameInfo, path);  // The message closes when the match has been entered.
}

void ObserveListPanelItem::Fail(std::string_view key) {
  auto playback = GamePlaybackManager::Instance();
  // This is no longer of interest if the player has gone into a match meanwhile, or closes the game.
  if (!playback || MeManager::MainGame() || !WindowManager::Instance()) return;
  playback->LeaveReplay();
  Prompts::Tell(key);
}

// ---- deleting one's own

void DeleteRecordBtn::Created() { myBtn->OnClick.Add(this, &DeleteRecordBtn::Click); }

void DeleteRecordBtn::Click() {
  auto item = node->GetAbove<ObserveListPanelItem>();
  if (!item) return;
  auto deleted = [page = Weak(node->GetAbove<ObserveHallPanel_Me>())] {
    if (page) page->UpdateItems();
    Prompts::Toast("删除成功");  // "It is deleted."
  };
  // "Delete this recording?"
  Prompts::Ask([=, video = item->GameInfo()] { OperPlayerVideoDeleteSelf::DoOperation(video->Fingerprint, deleted); },
               "确定要删除这个录像?");
}

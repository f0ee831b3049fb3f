#include "spectating/game_playback_manager.h"

#include <filesystem>

#include "battle/match/lobby_manager.h"
#include "engine/files.h"
#include "engine/register_component.h"
#include "model/game.h"
#include "model/game_manager.h"
#include "model/records.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "protocol/mp_serializer.h"
#include "protocol/mp_serializer_lz4.h"
#include "protocol/msg_type.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "sprays/image_cache.h"
#include "startup/version_manager.h"

REGISTER_COMPONENT(GamePlaybackManager)

// The servers name the files. These lie in a folder of their own, so that no name can stand for another file of the
// client.
std::string GamePlaybackManager::PathOf(const LVGameInfo& video) {
  return Files::DataFolder() + "/Replays/" + LocalFileName(video.FileName);
}

void GamePlaybackManager::Created() {
  MyEventManager::BeforeGameApply.Add(this, &GamePlaybackManager::MyEventManager_BeforeGameApply);
}

// ---- loading

// Reads a part of a file. Returns false, and logs it, if the file is damaged there.
static bool TryRead(auto step) {
  try {
    step();
    return true;
  } catch (const std::exception& error) {
    LogUtils::Error("GamePlaybackManager: {}", error.what());
    return false;
  }
}

void GamePlaybackManager::Playback(const Ref<LVGameInfo>& recordInfo, const std::string& filePath) {
  Stop();
  Text file = Files::Read(filePath);
  if (file.IsAbsent()) return Fail(LanguageManager::GetText("录像文件不存在"));  // "There is no such recording."
  myGameInfo = recordInfo;
  myFilePath = filePath;
  // Load throws if the file is damaged. A whole file that can't be played is refused by Load itself.
  if (TryRead([&] { Load(file); })) return;
  DeleteFile();
  Fail(LanguageManager::GetText("读取录像文件异常"));  // "The recording is damaged."
}

void GamePlaybackManager::Load(std::string_view file) {
  Bytes stream = MPSerializerLz4::UnpackBlock({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
  myStream.assign(stream.begin(), stream.end());
  auto& reader = GameRecordDataReader.emplace(myStream);
  GameDuration = reader.Read<int64_t>();
  if (Text version(reader.ReadString()); version != VersionManager::GameRecordVersion) {
    // "It was made by another version and can't be played", with both versions.
    DeleteFile();
    return Fail(LanguageManager::GetText("版本不匹配，无法回放") + "\n" +
                LanguageManager::GetText("录像文件版本:{0} 当前版本:{1}", version, VersionManager::GameRecordVersion));
  }
  auto head = ReadBody().As<GameRecordHead>();
  if (!head || !head->Game || !GameManager::GetGameInfo(head->Game->_ClassID)) {
    DeleteFile();
    return Fail(LanguageManager::GetText("读取录像文件失败"));  // "The recording can't be read."
  }
  EnterMatch(*head);
}

// The session now has this match, as if a server had sent the player there. The first pushes tell who and what is in
// it; their handlers wait with them until the scene is ready.
void GamePlaybackManager::EnterMatch(const GameRecordHead& head) {
  IsGamePlayback = true;
  MeManager::Instance()->ResetGameContent();
  myGame = head.Game;
  MeManager::Instance()->SetGame(myGame);
  auto players = New<PlayerListMsg>();
  players->PlayerList = head.PlayerList;
  FirePlaybackMsg(MsgType::GAME_PLAYER_ADD, players);
  auto entities = New<EntityListAppearMsg>();
  entities->EntityList = head.EntityList;
  FirePlaybackMsg(MsgType::GAME_ENTITY_ADD, entities);

  // The first recorded push ends the waiting for all players. The scene isn't opened before that.
  ReadNextMsg();
  if (NextMsg && NextMsgType == MsgType::GAME_WAIT_END) {
    FirePlaybackMsg(NextMsgType, NextMsg);
    ReadNextMsg();
  } else {
    LogUtils::Error("GamePlaybackManager: first message is not GAME_WAIT_END");
  }
  MyEventManager::OnEnterGame();

  constexpr int32_t kLongestMatch = 3'600'000;  // ms
  myBullets.clear();
  OperPlayerVideoGetBullets::DoOperation(myGameInfo->RowId, /*start=*/0, /*end=*/kLongestMatch,
                                         {this, &GamePlaybackManager::OnBullets});
}

// Reads the next record of the file. Its length stands before it.
Ref<GSerializable> GamePlaybackManager::ReadBody() {
  auto length = static_cast<uint32_t>(GameRecordDataReader->Read7BitInt());
  Bytes body = GameRecordDataReader->ReadBytes(length);
  if (body.size() != length) throw WireError("the file ends within a record");
  return MPSerializer::Deserialize(body);
}

// At the end of the file NextMsg stays null, which ends the playback.
void GamePlaybackManager::ReadNextMsg() {
  NextMsg = nullptr;
  if (GameRecordDataReader->IsAtEnd()) return;
  NextMsgType = GameRecordDataReader->ReadUInt16();
  NextMsgTime = GameRecordDataReader->Read7BitInt();
  NextMsg = ReadBody().As<MessageData>();
}

// The server has sent the viewers' comments ("bullets") on a recording.
void GamePlaybackManager::OnBullets(int64_t rowId, const List<Ref<BulletMsgInfo>>& list) {
  if (!IsGamePlayback || rowId != myGameInfo->RowId) return;  // The viewer has gone on to another match.
  myBullets.clear();
  myBulletIndex = 0;
  for (auto& bullet : list)
    if (bullet) myBullets.push_back(bullet);
  std::ranges::stable_sort(myBullets, {}, [](auto& bullet) { return bullet->Time; });
}

// ---- playing

// The scene is ready. The match's clock begins now, whenever the match was really played.
void GamePlaybackManager::MyEventManager_BeforeGameApply() {
  if (!IsGamePlayback || MeManager::MainGame() != myGame || myStarted) return;
  myStarted = true;
  myGame->InitTime = TimeManager::GetTime() - myGame->RelativeStartTime;
}

void GamePlaybackManager::EachFrame() {
  if (!IsGamePlayback) return;
  if (MeManager::MainGame() != myGame) return Stop();  // The player has left the match.
  if (!myStarted) return;
  CurrentPlaybackTime = TimeManager::GetTime() - myGame->StartTime();

  // What came before a damaged place in the file is still shown.
  bool isReadable = TryRead([&] { CollectDueMessages(); });
  for (auto& [msgType, data] : currentMsgs) Guard([&, type = msgType] { FirePlaybackMsg(type, data); });
  currentMsgs.clear();
  if (!isReadable) {  // "The recording is damaged."
    DeleteFile();
    MessageDialog::Popup(LanguageManager::GetText("读取录像文件异常"), LobbyManager::ExitObserveGame);
  }

  bool isOver = !NextMsg;  // The file has ended, or can't be read any further.
  if (WaitStopTime > 0) {
    WaitStopTime -= FrameTime::delta;
    isOver |= WaitStopTime <= 0;
  }
  if (isOver) Stop();
}

void GamePlaybackManager::CollectDueMessages() {
  while (NextMsg && NextMsgTime < CurrentPlaybackTime) {
    currentMsgs.emplace_back(NextMsgType, NextMsg);
    constexpr float kSecondsAfterTheEnd = 1;
    bool endsMatch = NextMsgType == MsgType::GAME_GAME_COMPLETE || NextMsgType == MsgType::GAME_DESTROY;
    if (endsMatch && WaitStopTime <= 0) WaitStopTime = kSecondsAfterTheEnd;
    ReadNextMsg();
  }

  // The viewers' comments are no part of the file. They are turned into the pushes by which live ones come.
  for (; myBulletIndex < myBullets.size() && myBullets[myBulletIndex]->Time < CurrentPlaybackTime; ++myBulletIndex) {
    auto msg = New<LiveGameBulletMsg>();
    msg->PlayerId = myBullets[myBulletIndex]->PlayerId;
    msg->Msg = myBullets[myBulletIndex]->Message;
    currentMsgs.emplace_back(MsgType::LIVE_GAME_BULLET_MSG, msg);
  }
}

// Hands a push to the handler that it would reach if a game server had just sent it.
void GamePlaybackManager::FirePlaybackMsg(int32_t msgType, const Ref<GSerializable>& data) {
  if (auto* listener = MyTavNetwork::Instance()->GameNetwork->GetMsgListener(msgType))
    (*listener)({.msgTagType = msgType, .data = data});
}

// ---- ending

void GamePlaybackManager::Stop() {
  GameRecordDataReader.reset();
  myStream = std::vector<uint8_t>();
  myGame = nullptr;
  IsGamePlayback = myStarted = false;
  CurrentPlaybackTime = 0;
  WaitStopTime = 0;
}

void GamePlaybackManager::LeaveReplay() {
  auto& me = *MeManager::Instance();
  if (myGame && me.Game() == myGame) me.ResetGameContent();
  Stop();  // It forgets myGame, so it comes after the line above.
  // IsObserve also holds for the viewer of a live match, and isn't touched then.
  if (me.IsWatchingVideo) me.IsObserve = me.IsWatchingVideo = false;
  MessageDialogObserve::Close();  // the waiting window, if the file was still on its way
}

void GamePlaybackManager::Fail(const Text& message) {
  LeaveReplay();
  MessageDialog::Popup(message);
}

// Without the file, the player's next try downloads it again.
void GamePlaybackManager::DeleteFile() {
  std::error_code ignored;
  std::filesystem::remove(myFilePath, ignored);
}

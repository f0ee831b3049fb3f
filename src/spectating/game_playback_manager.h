#pragma once
// Plays a recorded match in the ordinary match client: the head of its file becomes the session's match, and the
// pushes behind it go to the game network's handlers as their time comes.
//
// A file is a length and an LZ4 block. That holds the duration, the version, the head, and the pushes, each with its
// type and its milliseconds since the start.

#include <optional>

#include "core/containers.h"
#include "engine/world.h"
#include "protocol/binary_stream.h"

struct BulletMsgInfo;
struct Game;
struct GSerializable;
struct LVGameInfo;
struct MessageData;

class GamePlaybackManager : public MonoSingleton<GamePlaybackManager> {
 public:
  bool IsGamePlayback = false;
  int64_t CurrentPlaybackTime = 0, GameDuration = 0;  // ms
  Ref<LVGameInfo> myGameInfo;

  static std::string PathOf(const LVGameInfo& video);  // where its file is kept, whatever the servers call it
  // What goes wrong is told to the player, and a damaged file is deleted.
  void Playback(const Ref<LVGameInfo>& recordInfo, const std::string& filePath);
  void Stop();         // the scene stays
  void LeaveReplay();  // and the session no longer watches

  void Created() override;
  void EachFrame() override;
  COMPONENT(GamePlaybackManager, Component)

 private:
  void Load(std::string_view file);
  void Fail(const Text& message);
  void DeleteFile();
  Ref<GSerializable> ReadBody();
  void ReadNextMsg();
  void CollectDueMessages();
  void FirePlaybackMsg(int32_t msgType, const Ref<GSerializable>& data);
  void OnBullets(int64_t rowId, const List<Ref<BulletMsgInfo>>& list);
  void MyEventManager_BeforeGameApply();

  bool myStarted = false;  // the clock runs
  float WaitStopTime = 0;  // seconds that are left after the match's end
  std::string myFilePath;
  std::vector<uint8_t> myStream;
  std::optional<MyBinaryReader> GameRecordDataReader;
  Ref<Game> myGame;
  Ref<MessageData> NextMsg;
  int32_t NextMsgType = 0;
  int64_t NextMsgTime = 0;
  List<Ref<BulletMsgInfo>> myBullets;
  size_t myBulletIndex = 0;
  std::vector<std::pair<int32_t, Ref<GSerializable>>> currentMsgs;
};

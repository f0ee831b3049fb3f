#pragma once
// Plays a recorded match. The client is made to believe that it is in the match: the head of the file tells how the
// match began, and the pushes that a server once sent are handed to the same handlers again, each at its time.
//
// A file is a length and a block packed by LZ4. Unpacked, that is the duration, the version of the recording client,
// the head (a GameRecordHead), and the pushes. Each push has its type, its milliseconds since the start, and its
// record.

#include <optional>

#include "core/containers.h"
#include "engine/world.h"
#include "protocol/binary_stream.h"

struct BulletMsgInfo;
struct Game;
struct GameRecordHead;
struct GSerializable;
struct LVGameInfo;
struct MessageData;

class GamePlaybackManager : public MonoSingleton<GamePlaybackManager> {
 public:
  bool IsGamePlayback = false;      // a recorded match is being played
  int64_t CurrentPlaybackTime = 0;  // ms since the match's start
  int64_t GameDuration = 0;         // ms
  Ref<LVGameInfo> myGameInfo;

  static std::string PathOf(const LVGameInfo& video);  // where the match's file lies on this device
  // Begins to play a file. If that fails, a dialog tells why, and a file that is damaged or too old is deleted.
  void Playback(const Ref<LVGameInfo>& recordInfo, const std::string& filePath);
  void Stop();         // Ends the playing. The match's scene stays as it is.
  void LeaveReplay();  // The same, and the session has no match any more and isn't watching.

  void Created() override;
  void EachFrame() override;
  COMPONENT(GamePlaybackManager, Component)

 private:
  void Load(std::string_view file);
  void EnterMatch(const GameRecordHead& head);
  void Fail(const Text& message);
  void DeleteFile();
  Ref<GSerializable> ReadBody();
  void ReadNextMsg();
  void CollectDueMessages();
  void FirePlaybackMsg(int32_t msgType, const Ref<GSerializable>& data);
  void OnBullets(int64_t rowId, const List<Ref<BulletMsgInfo>>& list);
  void MyEventManager_BeforeGameApply();

  bool myStarted = false;  // The scene is ready, and the match's clock runs.
  float WaitStopTime = 0;  // seconds until the playing stops; counts once the match has ended
  std::string myFilePath;
  std::vector<uint8_t> myStream;
  std::optional<MyBinaryReader> GameRecordDataReader;
  Ref<Game> myGame;
  Ref<MessageData> NextMsg;  // the next push, which waits for its time; null at the end of the file
  int32_t NextMsgType = 0;
  int64_t NextMsgTime = 0;             // ms since the match's start
  List<Ref<BulletMsgInfo>> myBullets;  // the viewers' comments, by time
  size_t myBulletIndex = 0;            // the next one to be shown
  // pushes that are due in this frame, with their types
  std::vector<std::pair<int32_t, Ref<GSerializable>>> currentMsgs;
};

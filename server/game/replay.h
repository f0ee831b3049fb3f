#pragma once
// A match as a file that clients can play again: its state at the start, and all messages from then on.

#include "protocol/binary_stream.h"

struct GameRecordHead;

namespace sim {

class Replay {
 public:
  explicit Replay(const GameRecordHead& head);
  // Adds a message that all clients get. `time` is in milliseconds since the start.
  void Note(int32_t type, int32_t time, const GSerializable& msg);
  std::string File(int64_t duration) const;  // the whole file's content, packed; `duration`: milliseconds

 private:
  void Append(const GSerializable& record);
  MyBinaryWriter myStream;
  WireWriter myBody;
};

}  // namespace sim

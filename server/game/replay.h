#pragma once
// A match as a file that clients can play: its state at the start, and all that was told from then on.

#include "protocol/binary_stream.h"

struct GameRecordHead;

namespace sim {

class Replay {
 public:
  explicit Replay(const GameRecordHead& head);
  void Note(int32_t type, int32_t time, const GSerializable& msg);  // milliseconds since the start
  std::string File(int64_t duration) const;

 private:
  void Append(const GSerializable& record);
  MyBinaryWriter myStream;
  WireWriter myBody;
};

}  // namespace sim

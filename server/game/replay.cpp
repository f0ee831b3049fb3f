#include "server/game/replay.h"

#include <lz4.h>

#include "spectating/records.h"
#include "startup/version_manager.h"

namespace sim {

Replay::Replay(const GameRecordHead& head) { Append(head); }

void Replay::Note(int32_t type, int32_t time, const GSerializable& msg) {
  myStream.Write(static_cast<uint16_t>(type));
  myStream.Write7BitInt(time);
  Append(msg);
}

// Each record stands behind its size in bytes.
void Replay::Append(const GSerializable& record) {
  myBody.Clear();
  WriteBody(myBody, &record);
  myStream.Write7BitInt(static_cast<int32_t>(myBody.Size()));
  myStream.Write(myBody.Written());
}

std::string Replay::File(int64_t duration) const {
  MyBinaryWriter whole;
  whole.Write(duration);
  whole.Write(std::string_view(VersionManager::GameRecordVersion));
  whole.Write(myStream.Written());
  int size = static_cast<int>(whole.Written().size());
  int largestPackedSize = LZ4_compressBound(size);

  // The file begins with the size that the rest has when it is unpacked, in the form that numbers have in messages.
  WireWriter length;
  length.Int(size);
  std::string file(length.Written().begin(), length.Written().end());
  file.resize(length.Size() + static_cast<size_t>(largestPackedSize));
  int packed = LZ4_compress_default(reinterpret_cast<const char*>(whole.Written().data()), file.data() + length.Size(),
                                    size, largestPackedSize);
  file.resize(length.Size() + static_cast<size_t>(packed));
  return file;
}

}  // namespace sim

#pragma once
// Bytes packed as an LZ4 block behind their length, marked by a MessagePack extension of their own.

#include "core/wire.h"

struct MPSerializerLz4 {
  // Fewer than 64 bytes stay as they are. Use the result before the thread's next call, and while `bytes` still exist.
  static Bytes LZ4Compress(Bytes bytes);
  // Bytes without the mark are given back as they are. A block that doesn't unpack to its length throws a WireError.
  static Bytes LZ4Decompress(Bytes bytes);
  static Bytes UnpackBlock(Bytes bytes);  // Unpacks what stands behind the mark: a length and its block.
};

#include "protocol/mp_serializer_lz4.h"

#include <lz4.h>

namespace {
constexpr uint8_t kExtension = 99;                             // the number by which MessagePack knows these blocks
constexpr size_t kNumberSize = 5;                              // bytes of a number of 32 bits with its code
constexpr size_t kHeaderSize = kNumberSize + 1 + kNumberSize;  // packed length, kExtension, unpacked length
constexpr size_t kMinSizeToPack = 64;

// An extension begins with a code and, but for short ones, its length. This gives the bytes of the length, or -1 when
// the code is that of something else.
int LengthSizeOf(uint8_t code) {
  if (code >= WireForm::FixedExtension1 && code <= WireForm::FixedExtension16) return 0;
  if (code == WireForm::Extension8) return 1;
  if (code == WireForm::Extension16) return 2;
  if (code == WireForm::Extension32) return 4;
  return -1;
}
}  // namespace

Bytes MPSerializerLz4::LZ4Compress(Bytes bytes) {
  if (bytes.size() < kMinSizeToPack) return bytes;
  if (bytes.size() > LZ4_MAX_INPUT_SIZE) throw WireError("too long to be compressed");
  int size = static_cast<int>(bytes.size());
  int maxPackedSize = LZ4_compressBound(size);
  thread_local std::vector<uint8_t> buffer;
  if (buffer.size() < kHeaderSize + static_cast<size_t>(maxPackedSize))
    buffer.resize(kHeaderSize + static_cast<size_t>(maxPackedSize));
  int packed = LZ4_compress_default(reinterpret_cast<const char*>(bytes.data()),
                                    reinterpret_cast<char*>(buffer.data() + kHeaderSize), size, maxPackedSize);
  WireWriter header;
  // The content of the extension is the unpacked length and the packed bytes.
  header.TypeAndValue(WireForm::Extension32, static_cast<uint32_t>(packed + kNumberSize));
  header.Byte(kExtension);
  header.TypeAndValue(WireForm::Int32, static_cast<uint32_t>(size));
  std::memcpy(buffer.data(), header.Written().data(), kHeaderSize);
  return {buffer.data(), kHeaderSize + static_cast<size_t>(packed)};
}

Bytes MPSerializerLz4::LZ4Decompress(Bytes bytes) {
  int lengthSize = bytes.empty() ? -1 : LengthSizeOf(bytes[0]);
  if (lengthSize < 0) return bytes;
  size_t numberPlace = 1 + static_cast<size_t>(lengthSize);  // where the extension's number stands
  if (numberPlace >= bytes.size() || bytes[numberPlace] != kExtension) return bytes;
  return UnpackBlock(bytes.subspan(numberPlace + 1));
}

Bytes MPSerializerLz4::UnpackBlock(Bytes bytes) {
  WireReader in(bytes);
  int64_t size = in.Int<int64_t>();
  Bytes block = in.Take(in.BytesLeft());
  // A block can't grow more than 255 times.
  if (size < 0 || size > std::min<int64_t>(INT32_MAX, static_cast<int64_t>(block.size()) * 255))
    throw WireError("no length of an LZ4 block");
  thread_local std::vector<uint8_t> buffer;
  if (buffer.size() < static_cast<size_t>(size)) buffer.resize(static_cast<size_t>(size));
  int unpacked =
      LZ4_decompress_safe(reinterpret_cast<const char*>(block.data()), reinterpret_cast<char*>(buffer.data()),
                          static_cast<int>(block.size()), static_cast<int>(size));
  if (unpacked != size) throw WireError("the LZ4 block is damaged");
  return {buffer.data(), static_cast<size_t>(size)};
}

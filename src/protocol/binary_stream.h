#pragma once
// Plain binary files, like those of recorded games: numbers low byte first, texts behind their length.

#include "core/wire.h"

class MyBinaryWriter {
 public:
  Bytes Written() const { return myOut.Written(); }
  template <class T>
    requires std::is_arithmetic_v<T>
  void Write(T value) {
    myOut.Append(&value, sizeof(value));
  }
  void Write(Bytes bytes) { myOut.Append(bytes.data(), bytes.size()); }
  void Write(std::string_view text) {
    Write7BitInt(static_cast<int32_t>(text.size()));
    myOut.Append(text.data(), text.size());
  }
  // Seven bits a byte, the lowest first: small numbers are short, negative ones take five bytes.
  void Write7BitInt(int32_t value) {
    auto rest = static_cast<uint32_t>(value);
    for (; rest > 0x7f; rest >>= 7) myOut.Byte(static_cast<uint8_t>(rest | 0x80));
    myOut.Byte(static_cast<uint8_t>(rest));
  }

 private:
  WireWriter myOut;
};

class MyBinaryReader {
 public:
  explicit MyBinaryReader(Bytes bytes) : myIn(bytes) {}
  bool IsAtEnd() const { return myIn.BytesLeft() == 0; }
  template <class T>
  T Read() {
    T value;
    std::memcpy(&value, myIn.Take(sizeof(T)).data(), sizeof(T));
    return value;
  }
  uint16_t ReadUInt16() { return Read<uint16_t>(); }
  Bytes ReadBytes(size_t count) { return myIn.Take(std::min(count, myIn.BytesLeft())); }  // fewer at the end
  std::string_view ReadString() {
    Bytes bytes = myIn.Take(static_cast<uint32_t>(Read7BitInt()));
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
  }
  int32_t Read7BitInt() {
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {  // Five bytes are enough for 32 bits.
      uint8_t byte = myIn.Byte();
      value |= static_cast<uint32_t>(byte & 0x7f) << shift;
      if (byte < 0x80) return static_cast<int32_t>(value);
    }
    throw WireError("Too many bytes in what should have been a 7 bit encoded Int32.");
  }

 private:
  WireReader myIn;
};

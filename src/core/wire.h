#pragma once
// Writing and reading the servers' MessagePack dialect: integers in their shortest form, 32-bit
// floats as four raw bytes without a type byte.

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

#include "core/error.h"

struct WireError : AccessError {
  using AccessError::AccessError;
};

using Bytes = std::span<const uint8_t>;

// Numbers of several bytes travel high byte first.
template <class T>
T BigEndian(T value) {
  if constexpr (sizeof(T) == 8)
    return __builtin_bswap64(value);
  else if constexpr (sizeof(T) == 4)
    return __builtin_bswap32(value);
  else if constexpr (sizeof(T) == 2)
    return __builtin_bswap16(value);
  else
    return value;
}

class WireWriter {
 public:
  Bytes Written() const { return {myBuffer.data(), mySize}; }
  size_t Size() const { return mySize; }
  void Clear() { mySize = 0; }

  void Byte(uint8_t value) { *AddSpace(1) = value; }
  void Code(uint16_t code) {  // low byte first
    uint8_t* at = AddSpace(2);
    at[0] = static_cast<uint8_t>(code);
    at[1] = static_cast<uint8_t>(code >> 8);
  }
  void Nil() { Byte(0xc0); }
  void Bool(bool value) { Byte(value ? 0xc3 : 0xc2); }
  void Int(int64_t value) {
    if (value >= 0) [[likely]]
      return Uint(static_cast<uint64_t>(value));
    if (value >= -32) return Byte(static_cast<uint8_t>(value));
    if (value >= INT8_MIN) return TypeAndValue(0xd0, static_cast<uint8_t>(value));
    if (value >= INT16_MIN) return TypeAndValue(0xd1, static_cast<uint16_t>(value));
    if (value >= INT32_MIN) return TypeAndValue(0xd2, static_cast<uint32_t>(value));
    TypeAndValue(0xd3, static_cast<uint64_t>(value));
  }
  void Uint(uint64_t value) {
    if (value <= 127) return Byte(static_cast<uint8_t>(value));
    if (value <= UINT8_MAX) return TypeAndValue(0xcc, static_cast<uint8_t>(value));
    if (value <= UINT16_MAX) return TypeAndValue(0xcd, static_cast<uint16_t>(value));
    if (value <= UINT32_MAX) return TypeAndValue(0xce, static_cast<uint32_t>(value));
    TypeAndValue(0xcf, value);
  }
  void Float(float value) { Raw(std::bit_cast<uint32_t>(value)); }
  void String(std::string_view text);
  void Binary(Bytes bytes);
  void ArrayHeader(size_t count) { Header(count, 0x90, 0xdc); }
  void MapHeader(size_t count) { Header(count, 0x80, 0xde); }
  template <class T>
  void Raw(T value) {
    value = BigEndian(value);
    std::memcpy(AddSpace(sizeof(T)), &value, sizeof(T));
  }
  template <class T>
  void TypeAndValue(uint8_t type, T value) {
    uint8_t* at = AddSpace(1 + sizeof(T));
    *at = type;
    value = BigEndian(value);
    std::memcpy(at + 1, &value, sizeof(T));
  }
  void Append(const void* data, size_t size) {
    if (size) std::memcpy(AddSpace(size), data, size);
  }

 private:
  void Header(size_t count, uint8_t fix, uint8_t wide) {
    if (count <= 15) return Byte(static_cast<uint8_t>(fix + count));
    if (count <= UINT16_MAX) return TypeAndValue(wide, static_cast<uint16_t>(count));
    TypeAndValue(static_cast<uint8_t>(wide + 1), static_cast<uint32_t>(count));
  }
  uint8_t* AddSpace(size_t size) {
    if (mySize + size > myBuffer.size()) [[unlikely]]
      Grow(size);
    mySize += size;
    return myBuffer.data() + mySize - size;
  }
  void Grow(size_t size);
  std::vector<uint8_t> myBuffer;
  size_t mySize = 0;
};

// Reads within the bytes it is given; what can't be read throws a WireError.
class WireReader {
 public:
  explicit WireReader(Bytes bytes) : myAt(bytes.data()), myEnd(bytes.data() + bytes.size()), myStart(myAt) {}
  size_t Position() const { return static_cast<size_t>(myAt - myStart); }
  size_t BytesLeft() const { return static_cast<size_t>(myEnd - myAt); }

  uint8_t Peek() const {
    RequireBytes(1);
    return *myAt;
  }
  uint8_t Byte() {
    RequireBytes(1);
    return *myAt++;
  }
  uint16_t Code() {
    RequireBytes(2);
    myAt += 2;
    return static_cast<uint16_t>(myAt[-2] | myAt[-1] << 8);
  }
  bool SkipNil() { return Peek() == 0xc0 && (++myAt, true); }
  bool Bool() {
    uint8_t code = Byte();
    if (code != 0xc2 && code != 0xc3) ThrowBadCode(code);
    return code == 0xc3;
  }
  // Takes just the forms that the servers may use for a T: no signed ones for an unsigned T, and
  // 64-bit ones for a 64-bit T only.
  template <class T>
  T Int() {
    if (myAt < myEnd && *myAt <= 0x7f) return static_cast<T>(*myAt++);
    auto [next, value] = LongInt<T>(myAt, myEnd);
    myAt = next;
    return value;
  }
  template <class T>
  void Ints(T* items, size_t count) {        // many in a row, at several times the speed
    const uint8_t *at = myAt, *end = myEnd;  // kept in registers
    for (T* last = items + count; items != last; ++items) {
      if (at < end && *at <= 0x7f) [[likely]] {
        *items = static_cast<T>(*at++);
      } else {
        auto [next, value] = LongInt<T>(at, end);
        at = next;
        *items = value;
      }
    }
    myAt = at;
  }
  float Float() { return std::bit_cast<float>(Raw<uint32_t>()); }
  // Until the bytes it was read from are gone; data() is null for nil.
  std::string_view String();
  Bytes Binary();
  // How many elements follow: never more than the bytes left can hold, one byte each. False for nil.
  bool ArrayHeader(size_t& count) { return Header<0x90>(count); }
  bool MapHeader(size_t& count) { return Header<0x80>(count); }
  size_t ArrayHeader() {
    size_t count;
    return ArrayHeader(count) ? count : (ThrowBadCode(0xc0), 0);
  }
  // For how many of the announced items memory may be taken at once: few bytes can't ask for much.
  template <class T>
  size_t CountToReserve(size_t count) const {
    return std::min(count, 1 + BytesLeft() / std::max<size_t>(1, sizeof(T) / 16));
  }
  void Skip();  // one value, with all that it holds
  template <class T>
  T Raw() {
    RequireBytes(sizeof(T));
    myAt += sizeof(T);
    return Load<T>(myAt - sizeof(T));
  }
  Bytes Take(size_t size) {
    RequireBytes(size);
    myAt += size;
    return Bytes(myAt - size, size);
  }

  [[noreturn]] static void ThrowBadCode(uint8_t code);

  // Held while a nested value is read: received data can't nest without end.
  struct DepthLimit {
    explicit DepthLimit(WireReader& reader) : reader(reader) {
      if (++reader.myDepth > 64) [[unlikely]]
        ThrowDepth();
    }
    ~DepthLimit() { --reader.myDepth; }
    WireReader& reader;
  };

 private:
  void RequireBytes(size_t size) const {
    if (BytesLeft() < size) [[unlikely]]
      ThrowEnd();
  }
  template <class T>
  static T Load(const uint8_t* at) {
    T value;
    std::memcpy(&value, at, sizeof(T));
    return BigEndian(value);
  }
  [[noreturn]] static void ThrowEnd();
  [[noreturn]] static void ThrowDepth();
  template <class T>
  struct Got {
    const uint8_t* next;
    T value;
  };
  template <class T>
  static Got<T> LongInt(const uint8_t* at, const uint8_t* end);  // the usual forms, else AnyInt
  template <class T>
  [[gnu::noinline]] static Got<T> AnyInt(const uint8_t* at, const uint8_t* end);
  template <uint8_t Fix>
  bool Header(size_t& count) {
    uint8_t code = Peek();
    if ((code & 0xf0) == Fix && (count = code & 15u) < BytesLeft()) [[likely]] {
      ++myAt;
      return true;
    }
    return code == 0xc0 ? (++myAt, false) : (WideHeader(Fix, count), true);
  }
  void WideHeader(uint8_t fix, size_t& count);
  const uint8_t* myAt;
  const uint8_t* myEnd;
  const uint8_t* myStart;
  int myDepth = 0;
};

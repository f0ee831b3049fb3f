#pragma once
// Writing and reading the servers' dialect of MessagePack: integers in their shortest form, 32-bit floats as four raw
// bytes without a type byte.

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

// The first byte of a value tells its form. The numbers 0 to 127 and -32 to -1 are that byte themselves; short maps,
// arrays and texts have their length in its lower bits.
namespace WireForm {
enum : uint8_t {
  LargestSmallInt = 0x7f,
  ShortMap = 0x80,    // 0 to 15 entries
  ShortArray = 0x90,  // 0 to 15 items
  ShortText = 0xa0,   // 0 to 31 bytes
  Nil = 0xc0,
  False = 0xc2,
  True = 0xc3,
  Binary8 = 0xc4,  // The length follows as a number of so many bits.
  Binary16 = 0xc5,
  Binary32 = 0xc6,
  Extension8 = 0xc7,
  Extension16 = 0xc8,
  Extension32 = 0xc9,
  Float32 = 0xca,
  Float64 = 0xcb,
  Uint8 = 0xcc,
  Uint16 = 0xcd,
  Uint32 = 0xce,
  Uint64 = 0xcf,
  Int8 = 0xd0,
  Int16 = 0xd1,
  Int32 = 0xd2,
  Int64 = 0xd3,
  FixedExtension1 = 0xd4,  // extensions of 1, 2, 4, 8 and 16 bytes
  FixedExtension4 = 0xd6,
  FixedExtension8 = 0xd7,
  FixedExtension16 = 0xd8,
  Text8 = 0xd9,
  Text16 = 0xda,
  Text32 = 0xdb,
  Array16 = 0xdc,
  Array32 = 0xdd,
  Map16 = 0xde,
  Map32 = 0xdf,
  SmallestSmallInt = 0xe0,
};
}

// Turns a number from memory, which has its low byte first, into the wire's form with the high byte first, and back.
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
    uint8_t* bytes = AddSpace(2);
    bytes[0] = static_cast<uint8_t>(code);
    bytes[1] = static_cast<uint8_t>(code >> 8);
  }
  void Nil() { Byte(WireForm::Nil); }
  void Bool(bool value) { Byte(value ? WireForm::True : WireForm::False); }
  void Int(int64_t value) {
    uint8_t* start = Reserve(kLongestInt);
    mySize += static_cast<size_t>(PutInt(start, value) - start);
  }
  void Uint(uint64_t value) {
    uint8_t* start = Reserve(kLongestInt);
    mySize += static_cast<size_t>(PutUint(start, value) - start);
  }
  // Many in a row, which is several times as fast.
  template <class T>
  void Ints(const T* items, size_t count) {
    uint8_t *start = Reserve(count * kLongestInt), *next = start;
    for (const T* item = items; item != items + count; ++item) {
      if constexpr (std::is_signed_v<T>)
        next = PutInt(next, *item);
      else
        next = PutUint(next, *item);
    }
    mySize += static_cast<size_t>(next - start);
  }
  void Float(float value) { Raw(std::bit_cast<uint32_t>(value)); }
  void String(std::string_view text);
  void Binary(Bytes bytes);
  void ArrayHeader(size_t count) { Header(count, WireForm::ShortArray, WireForm::Array16); }
  void MapHeader(size_t count) { Header(count, WireForm::ShortMap, WireForm::Map16); }
  template <class T>
  void Raw(T value) {
    value = BigEndian(value);
    std::memcpy(AddSpace(sizeof(T)), &value, sizeof(T));
  }
  template <class T>
  void TypeAndValue(uint8_t type, T value) {
    Put(AddSpace(1 + sizeof(T)), type, value);
  }
  void Append(const void* data, size_t size) {
    if (size) std::memcpy(AddSpace(size), data, size);
  }

 private:
  static constexpr size_t kLongestInt = 9;  // bytes

  // These write at an address where there is room, and return the one behind what they have written.
  template <class T>
  static uint8_t* Put(uint8_t* to, uint8_t form, T value) {
    *to = form;
    value = BigEndian(value);
    std::memcpy(to + 1, &value, sizeof(T));
    return to + 1 + sizeof(T);
  }
  static uint8_t* PutInt(uint8_t* to, int64_t value) {
    if (value >= 0) [[likely]]
      return PutUint(to, static_cast<uint64_t>(value));
    if (value >= -32) {  // -32 to -1 are one byte without a form before it: 0xe0 to 0xff.
      *to = static_cast<uint8_t>(value);
      return to + 1;
    }
    if (value >= INT8_MIN) return Put(to, WireForm::Int8, static_cast<uint8_t>(value));
    if (value >= INT16_MIN) return Put(to, WireForm::Int16, static_cast<uint16_t>(value));
    if (value >= INT32_MIN) return Put(to, WireForm::Int32, static_cast<uint32_t>(value));
    return Put(to, WireForm::Int64, static_cast<uint64_t>(value));
  }
  static uint8_t* PutUint(uint8_t* to, uint64_t value) {
    if (value <= WireForm::LargestSmallInt) {
      *to = static_cast<uint8_t>(value);
      return to + 1;
    }
    if (value <= UINT8_MAX) return Put(to, WireForm::Uint8, static_cast<uint8_t>(value));
    if (value <= UINT16_MAX) return Put(to, WireForm::Uint16, static_cast<uint16_t>(value));
    if (value <= UINT32_MAX) return Put(to, WireForm::Uint32, static_cast<uint32_t>(value));
    return Put(to, WireForm::Uint64, value);
  }

  // `form16` is that of a length of 16 bits; the next one is that of 32 bits.
  void Header(size_t count, uint8_t shortForm, uint8_t form16) {
    if (count <= 15) return Byte(static_cast<uint8_t>(shortForm + count));
    if (count <= UINT16_MAX) return TypeAndValue(form16, static_cast<uint16_t>(count));
    TypeAndValue(static_cast<uint8_t>(form16 + 1), static_cast<uint32_t>(count));
  }
  // Room for so many bytes behind what is written, which doesn't count them yet.
  uint8_t* Reserve(size_t size) {
    if (mySize + size > myBuffer.size()) [[unlikely]]
      Grow(size);
    return myBuffer.data() + mySize;
  }
  uint8_t* AddSpace(size_t size) {
    uint8_t* space = Reserve(size);
    mySize += size;
    return space;
  }
  void Grow(size_t size);
  std::vector<uint8_t> myBuffer;
  size_t mySize = 0;
};

// Reads within the bytes it is given. What can't be read throws a WireError.
class WireReader {
 public:
  explicit WireReader(Bytes bytes) : myNext(bytes.data()), myEnd(bytes.data() + bytes.size()), myStart(myNext) {}
  size_t Position() const { return static_cast<size_t>(myNext - myStart); }
  size_t BytesLeft() const { return static_cast<size_t>(myEnd - myNext); }

  uint8_t Peek() const {
    RequireBytes(1);
    return *myNext;
  }
  uint8_t Byte() {
    RequireBytes(1);
    return *myNext++;
  }
  uint16_t Code() {  // low byte first
    RequireBytes(2);
    myNext += 2;
    return static_cast<uint16_t>(myNext[-2] | myNext[-1] << 8);
  }
  // Reads a nil. When another value comes next, it is left there and the result is false.
  bool SkipNil() {
    if (Peek() != WireForm::Nil) return false;
    ++myNext;
    return true;
  }
  bool Bool() {
    uint8_t form = Byte();
    if (form != WireForm::False && form != WireForm::True) ThrowBadCode(form);
    return form == WireForm::True;
  }
  // Takes just the forms that the servers may use for a T: no signed ones for an unsigned T, and 64-bit ones for a
  // 64-bit T only.
  template <class T>
  T Int() {
    if (myNext < myEnd && *myNext <= WireForm::LargestSmallInt) return static_cast<T>(*myNext++);
    auto [next, value] = LongInt<T>(myNext, myEnd);
    myNext = next;
    return value;
  }
  // Many in a row, which is several times as fast.
  template <class T>
  void Ints(T* items, size_t count) {
    const uint8_t *next = myNext, *end = myEnd;  // The compiler keeps these in registers, but not the members.
    for (T* last = items + count; items != last; ++items) {
      if (next < end && *next <= WireForm::LargestSmallInt) [[likely]] {
        *items = static_cast<T>(*next++);
      } else {
        auto [behind, value] = LongInt<T>(next, end);
        next = behind;
        *items = value;
      }
    }
    myNext = next;
  }
  float Float() { return std::bit_cast<float>(Raw<uint32_t>()); }
  // These point into the bytes that are read, and are good for as long as those. data() is null for nil.
  std::string_view String();
  Bytes Binary();
  // Read how many items or entries follow. False for nil. Each takes a byte at least, so a number of more than the
  // bytes that are left throws.
  bool ArrayHeader(size_t& count) { return Header<WireForm::ShortArray>(count); }
  bool MapHeader(size_t& count) { return Header<WireForm::ShortMap>(count); }
  size_t ArrayHeader() {  // throws for nil
    size_t count = 0;
    if (!ArrayHeader(count)) ThrowBadCode(WireForm::Nil);
    return count;
  }
  // For how many of the announced items memory may be taken at once, so that a few bytes can't ask for much of it.
  template <class T>
  size_t CountToReserve(size_t count) const {
    return std::min(count, 1 + BytesLeft() / std::max<size_t>(1, sizeof(T) / 16));
  }
  void Skip();  // passes over one value with all that it holds
  template <class T>
  T Raw() {
    RequireBytes(sizeof(T));
    myNext += sizeof(T);
    return Load<T>(myNext - sizeof(T));
  }
  Bytes Take(size_t size) {
    RequireBytes(size);
    myNext += size;
    return Bytes(myNext - size, size);
  }

  [[noreturn]] static void ThrowBadCode(uint8_t form);  // This form doesn't fit the value that was to be read.

  // Held while a nested value is read: received data can't nest without end.
  struct DepthLimit {
    explicit DepthLimit(WireReader& reader) : reader(reader) {
      constexpr int kDeepest = 64;
      ++reader.myDepth;
      if (reader.myDepth > kDeepest) [[unlikely]]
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
  static T Load(const uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof(T));
    return BigEndian(value);
  }
  [[noreturn]] static void ThrowEnd();
  [[noreturn]] static void ThrowDepth();

  // A number that was read, and where the next value begins.
  template <class T>
  struct IntAndNext {
    const uint8_t* next;
    T value;
  };
  // Reads a number of more than one byte. LongInt knows the usual forms, AnyInt all of them.
  template <class T>
  static IntAndNext<T> LongInt(const uint8_t* from, const uint8_t* end);
  template <class T>
  [[gnu::noinline]] static IntAndNext<T> AnyInt(const uint8_t* from, const uint8_t* end);

  // Reads how many elements follow. False for nil, which the other side sends for a container that is absent.
  template <uint8_t ShortForm>
  bool Header(size_t& count) {
    uint8_t form = Peek();
    if ((form & 0xf0) == ShortForm) [[likely]] {
      count = form & 15u;
      // BytesLeft() still counts this byte, and each element takes one at least. With fewer, LongHeader throws.
      if (count < BytesLeft()) [[likely]] {
        ++myNext;
        return true;
      }
    }
    if (SkipNil()) return false;
    LongHeader(ShortForm, count);  // From 16 elements on the count has bytes of its own. Throws for any other value.
    return true;
  }
  void LongHeader(uint8_t shortForm, size_t& count);  // all forms; throws for a count that can't be true
  const uint8_t* myNext;
  const uint8_t* myEnd;
  const uint8_t* myStart;
  int myDepth = 0;
};

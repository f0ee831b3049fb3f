/*
 * Writes and reads MessagePack values. The writer picks the smallest form that holds a length. The
 * reader takes the form byte first, and from it decides how many bytes or nested values follow; a
 * form that doesn't suit the wanted type throws a WireError. Integers go through LongInt, which
 * handles the frequent forms itself and leaves the rest to AnyInt. Counts of lists and maps are
 * compared with the bytes left before anything relies on them.
 */
#include "core/wire.h"

#include <algorithm>

// `size` is how many bytes are to be added, not the new total. Doubling keeps repeated small
// writes from copying the buffer each time; the last term serves a large one: with 250 of 256
// bytes used and 1000 to add, the buffer becomes 1250.
void WireWriter::Grow(size_t size) { myBuffer.resize(std::max({size_t{256}, myBuffer.size() * 2, mySize + size})); }

// The length is in bytes of UTF-8, not in characters.
void WireWriter::String(std::string_view text) {
  size_t size = text.size();
  if (size <= 31)  // fits into the first byte
    Byte(static_cast<uint8_t>(WireForm::ShortText + size));
  else if (size <= UINT8_MAX)
    TypeAndValue(WireForm::Text8, static_cast<uint8_t>(size));
  else if (size <= UINT16_MAX)
    TypeAndValue(WireForm::Text16, static_cast<uint16_t>(size));
  else
    TypeAndValue(WireForm::Text32, static_cast<uint32_t>(size));
  Append(text.data(), size);
}

// Unlike texts, binaries have no form with the length in the first byte, so even an empty one is
// written as Binary8 with a length of 0.
void WireWriter::Binary(Bytes bytes) {
  size_t size = bytes.size();
  if (size <= UINT8_MAX)
    TypeAndValue(WireForm::Binary8, static_cast<uint8_t>(size));
  else if (size <= UINT16_MAX)
    TypeAndValue(WireForm::Binary16, static_cast<uint16_t>(size));
  else
    TypeAndValue(WireForm::Binary32, static_cast<uint32_t>(size));
  Append(bytes.data(), size);
}

void WireReader::ThrowEnd() { throw WireError("the bytes end within a value"); }
void WireReader::ThrowDepth() { throw WireError("nested too deeply"); }

// What the format, MessagePack, calls a value that begins with this byte. For the texts of errors.
static const char* NameOfForm(uint8_t form) {
  // Indexed by the distance from WireForm::Nil, so the order must be that of the form bytes, and
  // the unused one needs its place too.
  static const char* const names[] = {
      // from WireForm::Nil on
      "nil",       "(never used)", "false",    "true",     "bin 8",    "bin 16",   "bin 32",   "ext 8",
      "ext 16",    "ext 32",       "float 32", "float 64", "uint 8",   "uint 16",  "uint 32",  "uint 64",
      "int 8",     "int 16",       "int 32",   "int 64",   "fixext 1", "fixext 2", "fixext 4", "fixext 8",
      "fixext 16", "str 8",        "str 16",   "str 32",   "array 16", "array 32", "map 16",   "map 32"};
  // The tests go upward through the byte values; each relies on those before it having failed.
  if (form <= WireForm::LargestSmallInt) return "positive fixint";
  if (form < WireForm::ShortArray) return "fixmap";
  if (form < WireForm::ShortText) return "fixarray";
  if (form < WireForm::Nil) return "fixstr";
  if (form < WireForm::SmallestSmallInt) return names[form - WireForm::Nil];
  return "negative fixint";
}

void WireReader::ThrowBadCode(uint8_t form) {
  throw WireError(fmt::format("code is invalid. code:{} format:{}", form, NameOfForm(form)));
}

template <class T>
WireReader::IntAndNext<T> WireReader::LongInt(const uint8_t* from, const uint8_t* end) {
  // The usual forms are read here, as AnyInt takes longer. With 5 bytes left none of them can reach beyond the end.
  constexpr ptrdiff_t kLongestUsual = 5;  // bytes
  // Types below 4 bytes go to AnyInt, which checks the range. A T of 4 bytes or more holds any
  // uint16_t, so the two forms below need no check.
  if (sizeof(T) >= 4 && end - from >= kLongestUsual) {
    if (*from == WireForm::Uint16) return {from + 3, static_cast<T>(Load<uint16_t>(from + 1))};
    if (*from == WireForm::Uint8) return {from + 2, static_cast<T>(from[1])};
    // Of the larger ones AnyInt finds out whether they fit into a T. The highest byte comes first.
    bool fitsInt32 = from[1] <= 0x7f;
    if (*from == WireForm::Uint32 && fitsInt32) return {from + 5, static_cast<T>(Load<uint32_t>(from + 1))};
  }
  return AnyInt<T>(from, end);
}

// Works on a reader of its own and returns the position after the number, so the caller has to
// move on to it.
template <class T>
WireReader::IntAndNext<T> WireReader::AnyInt(const uint8_t* from, const uint8_t* end) {
  constexpr bool isSigned = std::is_signed_v<T>;
  WireReader in({from, end});
  uint8_t form = in.Byte();
  bool isSmall = form <= WireForm::LargestSmallInt || (isSigned && form >= WireForm::SmallestSmallInt);
  // Going through int8_t gives the sign: 0x05 stays 5, 0xff becomes -1. For an unsigned T the
  // negative ones aren't small and end in the default case below, which throws.
  if (isSmall) return {in.myNext, static_cast<T>(static_cast<int8_t>(form))};

  // Reads a number that is sent as a `Sent`.
  auto read = [&]<class Sent>(Sent) -> IntAndNext<T> {
    // The form alone decides here, not the value: a Uint64 holding 1 is refused for an int32_t,
    // and any signed form is refused for an unsigned T.
    if (sizeof(Sent) > sizeof(T) || (std::is_signed_v<Sent> && !isSigned)) ThrowBadCode(form);
    // Smaller numbers than 128 are sent without a form, so that none of these can fit into an int8_t.
    if (std::is_same_v<Sent, uint8_t> && std::is_same_v<T, int8_t>) ThrowBadCode(form);
    // Read as unsigned and then cast, so that the bytes ff fe of an Int16 become -2.
    auto value = static_cast<Sent>(in.Raw<std::make_unsigned_t<Sent>>());
    // Still needed when both have the same size but differ in sign: 3,000,000,000 sent as Uint32
    // doesn't fit an int32_t.
    if (!std::in_range<T>(value)) throw WireError("the number is too large for its member");
    return {in.myNext, static_cast<T>(value)};
  };
  switch (form) {
    case WireForm::Uint8:
      return read(uint8_t());
    case WireForm::Uint16:
      return read(uint16_t());
    case WireForm::Uint32:
      return read(uint32_t());
    case WireForm::Uint64:
      return read(uint64_t());
    case WireForm::Int8:
      return read(int8_t());
    case WireForm::Int16:
      return read(int16_t());
    case WireForm::Int32:
      return read(int32_t());
    case WireForm::Int64:
      return read(int64_t());
    default:
      ThrowBadCode(form);
  }
}

// LongInt is defined in this source, so each type that other sources read must be instantiated
// here. Both long and long long are listed because they are distinct types even where their sizes
// agree.
#define LONG_INT(T) template WireReader::IntAndNext<T> WireReader::LongInt(const uint8_t*, const uint8_t*)
LONG_INT(signed char);
LONG_INT(short);
LONG_INT(int);
LONG_INT(long);
LONG_INT(long long);
LONG_INT(unsigned char);
LONG_INT(unsigned short);
LONG_INT(unsigned);
LONG_INT(unsigned long);
LONG_INT(unsigned long long);
#undef LONG_INT

// Nil reads as an empty text, so the caller can't tell the two apart. The text isn't copied: the
// view points at the bytes that were read.
std::string_view WireReader::String() {
  uint8_t form = Byte();
  size_t size;
  if (form == WireForm::Nil) return {};
  if (form >= WireForm::ShortText && form < WireForm::Nil)
    size = form - size_t{WireForm::ShortText};
  else if (form == WireForm::Text8)
    size = Byte();
  else if (form == WireForm::Text16)
    size = Raw<uint16_t>();
  else if (form == WireForm::Text32)
    size = Raw<uint32_t>();
  else
    ThrowBadCode(form);
  auto bytes = Take(size);
  return {reinterpret_cast<const char*>(bytes.data()), size};
}

// Nil gives empty bytes. The text forms aren't accepted in place of binary ones.
Bytes WireReader::Binary() {
  uint8_t form = Byte();
  if (form == WireForm::Nil) return {};
  if (form == WireForm::Binary8) return Take(Byte());
  if (form == WireForm::Binary16) return Take(Raw<uint16_t>());
  if (form == WireForm::Binary32) return Take(Raw<uint32_t>());
  ThrowBadCode(form);
}

// `shortForm` must be ShortArray or ShortMap; anything but ShortArray is treated as a map. For a
// map the count is one of pairs, so the check against the bytes left is a lower bound there.
void WireReader::LongHeader(uint8_t shortForm, size_t& count) {
  uint8_t form = Byte();
  uint8_t form16 = shortForm == WireForm::ShortArray ? WireForm::Array16 : WireForm::Map16;
  if (form == form16)
    count = Raw<uint16_t>();
  else if (form == form16 + 1)  // Array32 or Map32
    count = Raw<uint32_t>();
  else if (form >= shortForm && form < shortForm + 16)  // It holds the count, for which Header has found too few bytes.
    count = form - size_t{shortForm};
  else
    ThrowBadCode(form);
  // Each element takes at least one byte, so a larger count can't be true.
  if (count > BytesLeft()) throw WireError("the bytes end within a list");
}

// Passes over one value of any form, with all that is nested in it. The form sets either `bytes`
// or `values`; the other stays 0, so the common end below serves both kinds.
void WireReader::Skip() {
  using namespace WireForm;
  uint8_t form = Byte();
  if (form <= LargestSmallInt || form >= SmallestSmallInt) return;
  size_t bytes = 0;   // that follow
  size_t values = 0;  // that follow, each with its own first byte
  if (form < ShortArray) {
    // Key and value are skipped separately: a map of 3 pairs is 6 values.
    values = (form - size_t{ShortMap}) * 2;
  } else if (form < ShortText) {
    values = form - size_t{ShortArray};
  } else if (form < WireForm::Nil) {
    bytes = form - size_t{ShortText};
  } else {
    constexpr size_t kExtensionType = 1;  // a byte before the content of an extension
    switch (form) {
      case WireForm::Nil:
      case False:
      case True:
        return;
      case Binary8:
      case Text8:
        bytes = Byte();
        break;
      case Binary16:
      case Text16:
        bytes = Raw<uint16_t>();
        break;
      case Binary32:
      case Text32:
        bytes = Raw<uint32_t>();
        break;
      case Extension8:
        // The length that is sent leaves out the type byte: 5 means that 6 bytes follow.
        bytes = Byte() + kExtensionType;
        break;
      case Extension16:
        bytes = Raw<uint16_t>() + kExtensionType;
        break;
      case Extension32:
        bytes = Raw<uint32_t>() + kExtensionType;
        break;
      case Uint8:
      case Int8:
        bytes = 1;
        break;
      case Uint16:
      case Int16:
        bytes = 2;
        break;
      case Float32:
      case Uint32:
      case Int32:
        bytes = 4;
        break;
      case Float64:
      case Uint64:
      case Int64:
        bytes = 8;
        break;
      case Array16:
        values = Raw<uint16_t>();
        break;
      case Array32:
        values = Raw<uint32_t>();
        break;
      case Map16:
        values = Raw<uint16_t>() * size_t{2};
        break;
      case Map32:
        // The factor is a size_t so that, where that has 64 bits, doubling a count of 2^31 or more
        // doesn't wrap around to a small number.
        values = Raw<uint32_t>() * size_t{2};
        break;
      default:
        // The five fixed extensions follow one another, each with twice the content of the one
        // before: FixedExtension4 is 2 after the first, so 1 + (1 << 2) = 5 bytes. Other forms
        // that get here are invalid.
        if (form < FixedExtension1 || form > FixedExtension16) ThrowBadCode(form);
        bytes = kExtensionType + (size_t{1} << (form - FixedExtension1));
    }
  }
  Take(bytes);
  // Each value takes at least one byte, so a count beyond the bytes left is refused before the
  // loop starts.
  if (values > BytesLeft()) throw WireError("the bytes end within a list");
  // Each level of nesting is one more recursive call, so deep nesting in the data would otherwise
  // use up the stack.
  DepthLimit nest(*this);
  for (; values > 0; --values) Skip();
}

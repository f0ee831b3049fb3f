#include "core/wire.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

void WireWriter::Grow(size_t size) { myBuffer.resize(std::max({size_t{256}, myBuffer.size() * 2, mySize + size})); }

void WireWriter::String(std::string_view text) {
  size_t size = text.size();
  if (size <= 31)
    Byte(static_cast<uint8_t>(0xa0 + size));
  else if (size <= UINT8_MAX)
    TypeAndValue(0xd9, static_cast<uint8_t>(size));
  else if (size <= UINT16_MAX)
    TypeAndValue(0xda, static_cast<uint16_t>(size));
  else
    TypeAndValue(0xdb, static_cast<uint32_t>(size));
  Append(text.data(), size);
}

void WireWriter::Binary(Bytes bytes) {
  size_t size = bytes.size();
  if (size <= UINT8_MAX)
    TypeAndValue(0xc4, static_cast<uint8_t>(size));
  else if (size <= UINT16_MAX)
    TypeAndValue(0xc5, static_cast<uint16_t>(size));
  else
    TypeAndValue(0xc6, static_cast<uint32_t>(size));
  Append(bytes.data(), size);
}

void WireReader::ThrowEnd() { throw WireError("the bytes end within a value"); }
void WireReader::ThrowDepth() { throw WireError("nested too deeply"); }

void WireReader::ThrowBadCode(uint8_t code) {
  static const char* const names[] = {
      "nil",       "(never used)", "false",    "true",     "bin 8",    "bin 16",   "bin 32",   "ext 8",
      "ext 16",    "ext 32",       "float 32", "float 64", "uint 8",   "uint 16",  "uint 32",  "uint 64",
      "int 8",     "int 16",       "int 32",   "int 64",   "fixext 1", "fixext 2", "fixext 4", "fixext 8",
      "fixext 16", "str 8",        "str 16",   "str 32",   "array 16", "array 32", "map 16",   "map 32"};
  const char* name = code <= 0x7f   ? "positive fixint"
                     : code <= 0x8f ? "fixmap"
                     : code <= 0x9f ? "fixarray"
                     : code <= 0xbf ? "fixstr"
                     : code <= 0xdf ? names[code - 0xc0]
                                    : "negative fixint";
  throw WireError(fmt::format("code is invalid. code:{} format:{}", code, name));
}

template <class T>
WireReader::Got<T> WireReader::LongInt(const uint8_t* at, const uint8_t* end) {
  if (sizeof(T) >= 4 && end - at >= 5) {
    if (*at == 0xcd) return {at + 3, static_cast<T>(Load<uint16_t>(at + 1))};
    if (*at == 0xcc) return {at + 2, static_cast<T>(at[1])};
    if (*at == 0xce && at[1] <= 0x7f) return {at + 5, static_cast<T>(Load<uint32_t>(at + 1))};
  }
  return AnyInt<T>(at, end);
}

template <class T>
WireReader::Got<T> WireReader::AnyInt(const uint8_t* at, const uint8_t* end) {
  constexpr bool isSigned = std::is_signed_v<T>;
  WireReader in({at, end});
  uint8_t code = in.Byte();
  if (code <= 0x7f || (isSigned && code >= 0xe0)) return {in.myAt, static_cast<T>(static_cast<int8_t>(code))};
  auto read = [&]<class Form>(Form) -> Got<T> {
    if (sizeof(Form) > sizeof(T) || (std::is_signed_v<Form> && !isSigned)) ThrowBadCode(code);
    if (std::is_same_v<Form, uint8_t> && std::is_same_v<T, int8_t>) ThrowBadCode(code);
    auto value = static_cast<Form>(in.Raw<std::make_unsigned_t<Form>>());
    if (!std::in_range<T>(value)) throw WireError("the number is too large for its member");
    return {in.myAt, static_cast<T>(value)};
  };
  switch (code) {
    case 0xcc:
      return read(uint8_t());
    case 0xcd:
      return read(uint16_t());
    case 0xce:
      return read(uint32_t());
    case 0xcf:
      return read(uint64_t());
    case 0xd0:
      return read(int8_t());
    case 0xd1:
      return read(int16_t());
    case 0xd2:
      return read(int32_t());
    case 0xd3:
      return read(int64_t());
    default:
      ThrowBadCode(code);
  }
}

#define LONG_INT(T) template WireReader::Got<T> WireReader::LongInt(const uint8_t*, const uint8_t*)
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

std::string_view WireReader::String() {
  uint8_t code = Byte();
  size_t size;
  if (code == 0xc0) return {};
  if (code >= 0xa0 && code <= 0xbf)
    size = code - 0xa0u;
  else if (code == 0xd9)
    size = Byte();
  else if (code == 0xda)
    size = Raw<uint16_t>();
  else if (code == 0xdb)
    size = Raw<uint32_t>();
  else
    ThrowBadCode(code);
  auto bytes = Take(size);
  return {reinterpret_cast<const char*>(bytes.data()), size};
}

Bytes WireReader::Binary() {
  uint8_t code = Byte();
  if (code == 0xc0) return {};
  if (code == 0xc4) return Take(Byte());
  if (code == 0xc5) return Take(Raw<uint16_t>());
  if (code == 0xc6) return Take(Raw<uint32_t>());
  ThrowBadCode(code);
}

void WireReader::WideHeader(uint8_t fix, size_t& count) {
  uint8_t code = Byte(), wide = fix == 0x90 ? 0xdc : 0xde;
  if (code == wide)
    count = Raw<uint16_t>();
  else if (code == wide + 1)
    count = Raw<uint32_t>();
  else if (code >= fix && code < fix + 16)
    count = code - size_t{fix};
  else
    ThrowBadCode(code);
  if (count > BytesLeft()) throw WireError("the bytes end within a list");
}

void WireReader::Skip() {
  uint8_t code = Byte();
  size_t size = 0, values = 0;
  if (code <= 0x7f || code >= 0xe0) return;
  if (code <= 0x8f)
    values = (code - 0x80u) * 2;
  else if (code <= 0x9f)
    values = code - 0x90u;
  else if (code <= 0xbf)
    size = code - 0xa0u;
  else
    switch (code) {
      case 0xc0:
      case 0xc2:
      case 0xc3:
        return;
      case 0xc4:
      case 0xd9:
        size = Byte();
        break;
      case 0xc5:
      case 0xda:
        size = Raw<uint16_t>();
        break;
      case 0xc6:
      case 0xdb:
        size = Raw<uint32_t>();
        break;
      case 0xc7:
        size = Byte() + size_t{1};
        break;
      case 0xc8:
        size = Raw<uint16_t>() + size_t{1};
        break;
      case 0xc9:
        size = Raw<uint32_t>() + size_t{1};
        break;
      case 0xca:
      case 0xce:
      case 0xd2:
        size = 4;
        break;
      case 0xcb:
      case 0xcf:
      case 0xd3:
        size = 8;
        break;
      case 0xcc:
      case 0xd0:
        size = 1;
        break;
      case 0xcd:
      case 0xd1:
        size = 2;
        break;
      case 0xd4:
      case 0xd5:
      case 0xd6:
      case 0xd7:
      case 0xd8:
        size = 1 + (size_t{1} << (code - 0xd4));
        break;
      case 0xdc:
        values = Raw<uint16_t>();
        break;
      case 0xdd:
        values = Raw<uint32_t>();
        break;
      case 0xde:
        values = Raw<uint16_t>() * size_t{2};
        break;
      case 0xdf:
        values = Raw<uint32_t>() * size_t{2};
        break;
      default:
        ThrowBadCode(code);
    }
  Take(size);
  if (values > BytesLeft()) throw WireError("the bytes end within a list");
  DepthLimit nest(*this);
  while (values-- > 0) Skip();
}

#include "core/json.h"

#include <rapidjson/error/en.h>
#include <rapidjson/memorystream.h>
#include <rapidjson/reader.h>
#include <strings.h>

#include <cmath>

#include "core/string_util.h"

namespace {

// Builds the tree while the reader walks the text, and counts its lines on the way.
struct Builder : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Builder> {
  explicit Builder(const rapidjson::MemoryStream& text) : text(text) {}

  // True tells the reader to go on.
  bool AddValue(Json value) {
    for (; counted < text.src_; ++counted)
      if (*counted == '\n') ++line;
    value.line = line;
    if (open.empty())
      root = std::move(value);
    else if (open.back()->IsArray())
      open.back()->AsArray().push_back(std::move(value));
    else
      open.back()->AsObject().emplace_back(std::move(key), std::move(value));
    return true;
  }
  // The value that AddValue has added last: the root, or the last item or member of the innermost open container.
  Json* LastAdded() {
    if (open.empty()) return &root;
    if (open.back()->IsArray()) return &open.back()->AsArray().back();
    return &open.back()->AsObject().back().second;
  }
  // Begins an array or object. False ends the reading, as too many lie in each other.
  bool OpenContainer(Json value) {
    if (open.size() == kDeepest) return false;
    AddValue(std::move(value));
    open.push_back(LastAdded());
    return true;
  }
  bool Null() { return AddValue({}); }
  bool Bool(bool value) { return AddValue(value); }
  bool Int(int value) { return AddValue(value); }
  bool Uint(unsigned value) { return AddValue(value); }
  bool Int64(int64_t value) { return AddValue(value); }
  bool Uint64(uint64_t value) { return AddValue(static_cast<double>(value)); }
  bool Double(double value) { return AddValue(value); }
  bool String(const char* value, rapidjson::SizeType size, bool) { return AddValue(std::string(value, size)); }
  bool Key(const char* value, rapidjson::SizeType size, bool) {
    key.assign(value, size);
    return true;
  }
  bool StartObject() { return OpenContainer(Json::Object()); }
  bool StartArray() { return OpenContainer(Json::Array()); }
  bool EndObject(rapidjson::SizeType) {
    open.pop_back();
    return true;
  }
  bool EndArray(rapidjson::SizeType) {
    open.pop_back();
    return true;
  }

  // Values within values. Functions that walk over them call themselves, so that more would overflow the stack.
  static constexpr size_t kDeepest = 500;
  const rapidjson::MemoryStream& text;
  const char* counted = text.begin_;  // The lines are counted up to here.
  uint32_t line = 1;
  Json root;
  // The arrays and objects that the reader is in. Each lies in the one before it, which gets no further values, and so
  // doesn't move them, until the inner one is closed.
  std::vector<Json*> open;
  std::string key;  // of the next value in an object
};

void WriteString(std::string& out, std::string_view text) {
  out += '"';
  while (!text.empty()) {
    auto before = text;
    char32_t c = TakeCharacter(text);
    auto bytes = before.substr(0, before.size() - text.size());
    bool isBrokenByte = c > 0x7f && bytes.size() == 1;
    if (c == '"' || c == '\\') {
      out += '\\';
      out += bytes;
    } else if (c == '\n') {
      out += "\\n";
    } else if (c < 0x20) {
      out += fmt::format("\\u{:04x}", static_cast<unsigned>(c));
    } else if (isBrokenByte) {
      out += "\\ufffd";  // the sign for a broken character, as JSON must be valid UTF-8
    } else {
      out += bytes;
    }
  }
  out += '"';
}

// `level` is how deep the value is nested, or kOnOneLine.
constexpr int kOnOneLine = -1;
void WriteValue(std::string& out, const Json& value, int level) {
  auto beginLine = [&](int levelOfLine) {
    if (level != kOnOneLine) out.append(1, '\n').append(static_cast<size_t>(levelOfLine) * 2, ' ');
  };
  int inner = level == kOnOneLine ? kOnOneLine : level + 1;
  if (value.IsNull()) {
    out += "null";
  } else if (value.IsBool()) {
    out += value.AsBool() ? "true" : "false";
  } else if (value.IsInteger()) {
    out += std::to_string(value.AsInteger());
  } else if (value.IsNumber()) {
    double number = value.AsNumber();
    std::string text = std::isfinite(number) ? fmt::format("{}", number) : "null";  // JSON has no infinity.
    out += text;
  } else if (value.IsString()) {
    WriteString(out, value.AsString());
  } else if (value.IsArray()) {
    out += '[';
    const char* separator = "";
    for (auto& item : value.AsArray()) {
      out += separator;
      separator = ",";
      beginLine(inner);
      WriteValue(out, item, inner);
    }
    if (!value.AsArray().empty()) beginLine(level);
    out += ']';
  } else {
    out += '{';
    const char* separator = "";
    for (auto& [name, member] : value.AsObject()) {
      out += separator;
      separator = ",";
      beginLine(inner);
      WriteString(out, name);
      out += level == kOnOneLine ? ":" : ": ";
      WriteValue(out, member, inner);
    }
    if (!value.AsObject().empty()) beginLine(level);
    out += '}';
  }
}

}  // namespace

Json Json::Parse(std::string_view text, std::string_view source) {
  constexpr auto flags = rapidjson::kParseCommentsFlag | rapidjson::kParseTrailingCommasFlag |
                         rapidjson::kParseValidateEncodingFlag | rapidjson::kParseIterativeFlag |
                         rapidjson::kParseFullPrecisionFlag;
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);  // the mark that some editors put before UTF-8
  rapidjson::MemoryStream stream(text.data(), text.size());
  rapidjson::Reader reader;
  Builder builder(stream);
  if (auto result = reader.Parse<flags>(stream, builder); !result) {
    auto before = text.substr(0, std::min(result.Offset(), text.size()));
    auto line = std::count(before.begin(), before.end(), '\n') + 1;
    auto column = before.size() - (before.rfind('\n') + 1) + 1;
    throw JsonError(fmt::format("{}:{}:{}: {}", source, line, column, rapidjson::GetParseError_En(result.Code())));
  }
  return std::move(builder.root);
}

std::string Json::ToString(bool indented) const {
  std::string out;
  WriteValue(out, *this, indented ? 0 : kOnOneLine);
  return out;
}

void Json::ThrowExpected(std::string_view expected) const {
  std::string text = ToString();
  if (text.size() > 40) text = text.substr(0, 37) + "...";
  throw JsonError(line ? fmt::format("line {}: {} expected, not {}", line, expected, text)
                       : fmt::format("{} expected, not {}", expected, text));
}

bool Json::AsBool() const {
  if (!IsBool()) ThrowExpected("true or false");
  return std::get<bool>(myValue);
}
int64_t Json::AsInteger() const {
  if (IsInteger()) return std::get<int64_t>(myValue);
  double number = AsNumber();
  if (!(std::abs(number) < 9.2e18)) ThrowExpected("a whole number");  // It doesn't fit into an int64_t.
  return static_cast<int64_t>(number);
}
double Json::AsNumber() const {
  if (IsInteger()) return static_cast<double>(std::get<int64_t>(myValue));
  if (!std::holds_alternative<double>(myValue)) ThrowExpected("a number");
  return std::get<double>(myValue);
}
const std::string& Json::AsString() const {
  if (!IsString()) ThrowExpected("a text");
  return std::get<std::string>(myValue);
}
const Json::Array& Json::AsArray() const {
  if (!IsArray()) ThrowExpected("a list");
  return std::get<Array>(myValue);
}
const Json::Object& Json::AsObject() const {
  if (!IsObject()) ThrowExpected("an object");
  return std::get<Object>(myValue);
}

const Json* Json::Find(std::string_view name) const {
  if (!IsObject()) return nullptr;
  const Json* inOtherCase = nullptr;
  for (auto& [key, value] : AsObject()) {
    if (key == name) return &value;
    bool hasSameLetters = key.size() == name.size() && strncasecmp(key.data(), name.data(), name.size()) == 0;
    if (hasSameLetters && !inOtherCase) inOtherCase = &value;
  }
  return inOtherCase;
}
const Json& Json::at(std::string_view name) const {
  const Json* found = Find(name);
  if (!found) throw JsonError(fmt::format("line {}: \"{}\" is missing", line, name));
  return *found;
}
Json& Json::operator[](std::string_view name) {
  if (IsNull()) myValue = Object();
  if (auto* found = Find(name)) return const_cast<Json&>(*found);
  return AsObject().emplace_back(std::string(name), Json()).second;
}

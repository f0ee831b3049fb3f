#include "core/format.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <optional>

namespace {

// A number as it is shown: digits d1 d2 d3 … for 0.d1d2d3… × 10^point.
struct Digits {
  std::string digits;
  int point = 0;
  bool negative = false;

  // To so many decimals, halves away from zero.
  void Round(int decimals) {
    int keep = point + decimals;
    if (keep >= static_cast<int>(digits.size())) return;
    bool up = keep >= 0 && digits[static_cast<size_t>(keep)] >= '5';
    digits.resize(static_cast<size_t>(std::max(keep, 0)));
    if (!up) return;
    while (!digits.empty() && digits.back() == '9') digits.pop_back();
    if (!digits.empty()) {
      ++digits.back();
    } else {
      digits += '1';
      ++point;
    }
  }

  void Write(std::string& out, int minWholeDigits, int decimals, int maxDecimals) {
    Round(maxDecimals);
    while (!digits.empty() && digits.back() == '0') digits.pop_back();
    if (digits.empty()) point = 0;
    if (negative && !digits.empty()) out += '-';
    auto digit = [&](int place) {  // before the point: 0 and up, behind it: -1 and down
      int at = point - 1 - place;
      return at >= 0 && at < static_cast<int>(digits.size()) ? digits[static_cast<size_t>(at)] : '0';
    };
    for (int place = std::max(point, minWholeDigits) - 1; place >= 0; --place) out += digit(place);
    int behind = std::max(decimals, static_cast<int>(digits.size()) - point);
    if (behind > 0) out += '.';
    for (int place = 1; place <= behind; ++place) out += digit(-place);
  }
};

std::optional<Digits> DigitsOf(double value, int precision) {
  if (!std::isfinite(value)) return {};
  char text[40];
  auto end = std::to_chars(text, std::end(text), std::abs(value), std::chars_format::scientific, precision - 1).ptr;
  auto* exponent = std::find(text, end, 'e');
  Digits number;
  std::copy_if(text, exponent, std::back_inserter(number.digits), [](char c) { return c != '.'; });
  number.point = std::atoi(std::string(exponent + 1, end).c_str()) + 1;
  number.negative = std::signbit(value);
  return number;
}

Digits DigitsOf(int64_t value) {
  Digits number;
  number.digits = std::to_string(value);
  if (value < 0) {
    number.digits.erase(0, 1);
    number.negative = true;
  }
  number.point = static_cast<int>(number.digits.size());
  return number;
}

constexpr int kAllDecimals = 400;  // more decimals than any number has

// A letter with a count behind it, as in D2; the letter is 0 for other patterns.
struct FormatLetter {
  char letter = 0;
  int count = -1;
  explicit FormatLetter(std::string_view format) {
    auto end = format.data() + format.size();
    if (format.empty() || !std::isalpha(static_cast<unsigned char>(format[0]))) return;
    if (format.size() > 1) {
      auto read = std::from_chars(format.data() + 1, end, count);
      if (read.ec != std::errc() || read.ptr != end || count > 99) return;
    }
    letter = static_cast<char>(std::toupper(format[0]));
  }
};

void WriteNumber(std::string& out, Digits number, std::string_view format) {
  FormatLetter letter(format);
  int decimals = letter.count < 0 ? 2 : letter.count;
  if (letter.letter == 'D') return number.Write(out, std::max(letter.count, 1), 0, 0);
  if (letter.letter == 'F') return number.Write(out, 1, decimals, decimals);
  if (letter.letter == 'P') {
    number.point += 2;
    number.Write(out, 1, decimals, decimals);
    out += '%';
    return;
  }
  auto first = format.find_first_of("#0");
  if (letter.letter != 0 || first == format.npos) return number.Write(out, 1, 0, kAllDecimals);
  auto last = format.find_last_of("#0") + 1;
  auto places = format.substr(first, last - first);
  auto whole = places.substr(0, places.find('.'));
  auto part = places.substr(std::min(whole.size() + 1, places.size()));
  auto zeros = [](std::string_view text) { return static_cast<int>(std::count(text.begin(), text.end(), '0')); };
  if (format.find('%') != format.npos) number.point += 2;
  out += format.substr(0, first);
  number.Write(out, zeros(whole), zeros(part), static_cast<int>(part.size()));
  out += format.substr(last);
}

struct Writer {
  std::string& out;
  std::string_view format;
  void operator()(std::string_view value) const { out += value; }
  void operator()(DateTime value) const { out += format.empty() ? value.ToString() : value.ToString(format); }
  void operator()(int64_t value) const {
    FormatLetter letter(format);
    if (letter.letter == 'X') {
      out += fmt::format("{:0{}X}", value, std::max(letter.count, 1));
    } else {
      WriteNumber(out, DigitsOf(value), format);
    }
  }
  void operator()(float value) const { Fraction(value, 7); }
  void operator()(double value) const { Fraction(value, 15); }
  void Fraction(double value, int precision) const {
    if (auto digits = DigitsOf(value, precision))
      WriteNumber(out, *digits, format);
    else
      out += fmt::format("{}", value);
  }
};

}  // namespace

void FormatValue::Write(std::string& out, std::string_view format) const { std::visit(Writer{out, format}, myValue); }

Text FormatList(std::string_view pattern, std::span<const FormatValue> values) {
  Text out = Empty;
  for (size_t i = 0; i < pattern.size(); ++i) {
    char c = pattern[i];
    if ((c == '{' || c == '}') && i + 1 < pattern.size() && pattern[i + 1] == c) {
      out += c;
      ++i;
      continue;
    }
    size_t end = c == '{' ? pattern.find('}', i) : pattern.npos;
    if (end != pattern.npos) {
      auto inside = pattern.substr(i + 1, end - i - 1);
      size_t index = 0;
      auto read = std::from_chars(inside.data(), inside.data() + inside.size(), index);
      auto rest = inside.substr(static_cast<size_t>(read.ptr - inside.data()));
      if (read.ec == std::errc() && index < values.size() && (rest.empty() || rest[0] == ':')) {
        values[index].Write(out, rest.substr(std::min<size_t>(1, rest.size())));
        i = end;
        continue;
      }
    }
    out += c;
  }
  return out;
}

#include "core/format.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <optional>

namespace {

// The decimal digits of a number, and where its point stands: 12.5 is "125" with the point behind 2 digits, 0.05 is "5"
// with the point at -1.
struct Digits {
  std::string digits;
  int point = 0;
  bool negative = false;

  // Rounds to so many decimals, halves away from zero.
  void Round(int decimals) {
    int keep = point + decimals;  // digits
    if (keep >= static_cast<int>(digits.size())) return;
    bool up = keep >= 0 && digits[static_cast<size_t>(keep)] >= '5';
    digits.resize(static_cast<size_t>(std::max(keep, 0)));
    if (!up) return;
    // Each 9 at the end becomes a 0, which needn't be kept, and the digit before it goes up instead.
    while (!digits.empty() && digits.back() == '9') digits.pop_back();
    if (!digits.empty()) {
      ++digits.back();
    } else {  // 9.9 has become 10
      digits += '1';
      ++point;
    }
  }

  // The digit at a place: 0 stands before the point, 1 before that, -1 behind the point.
  char DigitAt(int place) const {
    int index = point - 1 - place;
    return index >= 0 && index < static_cast<int>(digits.size()) ? digits[static_cast<size_t>(index)] : '0';
  }

  // Writes at least `minDecimals` decimals, and more of them up to `maxDecimals` where they aren't 0.
  void Write(std::string& out, int minWholeDigits, int minDecimals, int maxDecimals) {
    Round(maxDecimals);
    while (!digits.empty() && digits.back() == '0') digits.pop_back();
    if (digits.empty()) point = 0;
    if (negative && !digits.empty()) out += '-';  // 0 has no sign, also when a small number was rounded to it.
    int wholeDigits = std::max(point, minWholeDigits);
    for (int place = wholeDigits - 1; place >= 0; --place) out += DigitAt(place);
    int decimals = std::max(minDecimals, static_cast<int>(digits.size()) - point);
    if (decimals > 0) out += '.';
    for (int place = 1; place <= decimals; ++place) out += DigitAt(-place);
  }
};

// The first `precision` digits. Nothing for infinity and NaN.
std::optional<Digits> DigitsOf(double value, int precision) {
  if (!std::isfinite(value)) return {};
  char text[40];                 // as "1.25e+01": one digit, the point, the others, and the power of ten
  int decimals = precision - 1;  // One of the digits stands before the point.
  auto end = std::to_chars(text, std::end(text), std::abs(value), std::chars_format::scientific, decimals).ptr;
  auto* exponent = std::find(text, end, 'e');
  Digits number;
  std::copy_if(text, exponent, std::back_inserter(number.digits), [](char c) { return c != '.'; });
  number.point = std::atoi(std::string(exponent + 1, end).c_str()) + 1;  // With a power of 0 it is behind one digit.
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
  number.point = static_cast<int>(number.digits.size());  // It stands behind all digits.
  return number;
}

constexpr int kAllDecimals = 400;  // more decimals than any number has

// Reads a format that is one letter with a count, as "D2" or "F".
struct FormatLetter {
  char letter = 0;  // in upper case; 0 when the format is another one
  int count = -1;   // -1 when it has none
  explicit FormatLetter(std::string_view format) {
    auto end = format.data() + format.size();
    if (format.empty() || !std::isalpha(static_cast<unsigned char>(format[0]))) return;
    if (format.size() > 1) {
      constexpr int kLargestCount = 99;  // so that a slip in a table of texts can't fill the screen with zeros
      auto read = std::from_chars(format.data() + 1, end, count);
      if (read.ec != std::errc() || read.ptr != end || count > kLargestCount) return;
    }
    letter = static_cast<char>(std::toupper(format[0]));
  }
};

// Writes a number by its format: D3 for three digits, F1 for one decimal, P0 for per cent, or a pattern.
void WriteNumber(std::string& out, Digits number, std::string_view format) {
  constexpr int kToPercent = 2;  // places that the point moves

  FormatLetter letter(format);
  int decimals = letter.count < 0 ? 2 : letter.count;
  if (letter.letter == 'D')
    return number.Write(out, /*minWholeDigits=*/std::max(letter.count, 1), /*minDecimals=*/0, /*maxDecimals=*/0);
  if (letter.letter == 'F') return number.Write(out, /*minWholeDigits=*/1, decimals, decimals);
  if (letter.letter == 'P') {
    number.point += kToPercent;
    number.Write(out, /*minWholeDigits=*/1, decimals, decimals);
    out += '%';
    return;
  }

  // A pattern like "#0.## %": the digits stand between the first and the last of # and 0. Without one, and with any
  // other letter, the number is written as it is.
  auto first = format.find_first_of("#0");
  bool isPattern = letter.letter == 0 && first != format.npos;
  if (!isPattern) return number.Write(out, /*minWholeDigits=*/1, /*minDecimals=*/0, kAllDecimals);
  auto end = format.find_last_of("#0") + 1;
  auto places = format.substr(first, end - first);
  auto wholePlaces = places.substr(0, places.find('.'));
  auto decimalPlaces = places.substr(std::min(wholePlaces.size() + 1, places.size()));
  auto countZeros = [](std::string_view text) { return static_cast<int>(std::count(text.begin(), text.end(), '0')); };
  if (format.find('%') != format.npos) number.point += kToPercent;
  out += format.substr(0, first);
  number.Write(out, countZeros(wholePlaces), countZeros(decimalPlaces), static_cast<int>(decimalPlaces.size()));
  out += format.substr(end);
}

// Writes each kind of value that a FormatValue holds.
struct Writer {
  std::string& out;
  std::string_view format;
  void operator()(std::string_view value) const { out += value; }
  void operator()(DateTime value) const { out += format.empty() ? value.ToString() : value.ToString(format); }
  void operator()(int64_t value) const {
    FormatLetter letter(format);
    if (letter.letter == 'X') {  // hexadecimal
      out += fmt::format("{:0{}X}", value, std::max(letter.count, 1));
    } else {
      WriteNumber(out, DigitsOf(value), format);
    }
  }
  void operator()(float value) const { Fraction(value, /*precision=*/7); }
  void operator()(double value) const { Fraction(value, /*precision=*/15); }
  void Fraction(double value, int precision) const {
    if (auto digits = DigitsOf(value, precision))
      WriteNumber(out, *digits, format);
    else
      out += fmt::format("{}", value);  // "inf" or "nan"
  }
};

}  // namespace

void FormatValue::Write(std::string& out, std::string_view format) const { std::visit(Writer{out, format}, myValue); }

Text FormatList(std::string_view pattern, std::span<const FormatValue> values) {
  Text out = Empty;
  for (size_t i = 0; i < pattern.size(); ++i) {
    char c = pattern[i];
    bool isDoubled = (c == '{' || c == '}') && i + 1 < pattern.size() && pattern[i + 1] == c;
    if (isDoubled) {  // "{{" stands for a brace that is shown.
      out += c;
      ++i;
      continue;
    }
    size_t end = c == '{' ? pattern.find('}', i) : pattern.npos;
    if (end != pattern.npos) {
      auto inside = pattern.substr(i + 1, end - i - 1);  // "0" or "0:F1"
      size_t index = 0;
      auto read = std::from_chars(inside.data(), inside.data() + inside.size(), index);
      auto rest = inside.substr(static_cast<size_t>(read.ptr - inside.data()));
      if (read.ec == std::errc() && index < values.size() && (rest.empty() || rest[0] == ':')) {
        auto format = rest.substr(std::min<size_t>(1, rest.size()));
        values[index].Write(out, format);
        i = end;
        continue;
      }
    }
    out += c;  // also of a placeholder that doesn't fit
  }
  return out;
}

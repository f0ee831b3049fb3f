/*
 * Reads decimal text into a whole number, a scale and a sign, and writes these back digit by
 * digit. Trailing zeros survive the round trip, so equality strips them from copies first.
 */
#include "core/decimal.h"

#include <algorithm>
#include <cstdlib>

#include "core/error.h"

Decimal Decimal::Parse(std::string_view text) {
  // The servers' limits
  constexpr auto kLargestDigits = (static_cast<unsigned __int128>(1) << 96) - 1;  // the number without its point
  constexpr int kMostDecimals = 28;
  Decimal value;
  auto rest = text;
  if (rest.starts_with('-') || rest.starts_with('+')) {
    value.myNegative = rest[0] == '-';
    rest.remove_prefix(1);
  }
  bool isBehindPoint = false, hasDigits = false;
  for (char c : rest) {
    if (c == '.' && !isBehindPoint) {
      isBehindPoint = true;
      continue;
    }
    bool isDigit = c >= '0' && c <= '9';
    // Can't overflow: myDigits stays below 2^96, so ten times it fits in 128 bits.
    auto withDigit = value.myDigits * 10 + (isDigit ? static_cast<unsigned>(c - '0') : 0);
    // A second point ends here as a non-digit. A 29th decimal throws even if it is 0; nothing is
    // rounded.
    if (!isDigit || withDigit > kLargestDigits || value.myScale == kMostDecimals)
      throw AccessError("no decimal number: " + std::string(text));
    value.myDigits = withDigit;
    if (isBehindPoint) ++value.myScale;
    hasDigits = true;
  }
  if (!hasDigits) throw AccessError("no decimal number: " + std::string(text));
  return value;
}

std::string Decimal::ToString() const {
  std::string reversed;  // from the last digit to the first
  auto rest = myDigits;
  // myScale is the number of digits behind the point.
  for (int place = 0; rest != 0 || place <= myScale; ++place) {
    // Digits 5 with scale 2 are collected as "50.0", which reversed is "0.05".
    if (place == myScale && place > 0) reversed += '.';
    reversed += static_cast<char>('0' + static_cast<int>(rest % 10));
    rest /= 10;
  }
  if (myNegative && myDigits != 0) reversed += '-';
  std::reverse(reversed.begin(), reversed.end());
  return reversed;
}

// Through text, strtod rounds once from the exact digits.
double Decimal::ToDouble() const { return std::strtod(ToString().c_str(), nullptr); }

bool Decimal::operator==(const Decimal& other) const {
  auto withoutTrailingZeros = [](Decimal value) {
    // 150 with scale 2 becomes 15 with scale 1; the scale check also ends the loop for zero.
    while (value.myScale > 0 && value.myDigits % 10 == 0) {
      value.myDigits /= 10;
      --value.myScale;
    }
    return value;
  };
  Decimal a = withoutTrailingZeros(*this), b = withoutTrailingZeros(other);
  if (a.myDigits == 0) return b.myDigits == 0;  // 0 and -0 are equal
  return a.myDigits == b.myDigits && a.myScale == b.myScale && a.myNegative == b.myNegative;
}

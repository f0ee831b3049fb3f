#pragma once
// Money as the servers count it: 96 bits and 0 to 28 decimal places. It travels as text and is only
// compared and shown.

#include <cstdint>
#include <string>
#include <string_view>

class Decimal {
 public:
  Decimal() = default;
  Decimal(int64_t value)
      : myDigits(value < 0 ? -static_cast<unsigned __int128>(value) : value), myNegative(value < 0) {}
  // Digits with an optional sign and point; throws for anything else.
  static Decimal Parse(std::string_view text);
  std::string ToString() const;
  double ToDouble() const;
  bool operator==(const Decimal& other) const;  // 1.5 equals 1.50

 private:
  unsigned __int128 myDigits = 0;  // the number without its point
  uint8_t myScale = 0;             // how many of the digits stand behind the point
  bool myNegative = false;
};

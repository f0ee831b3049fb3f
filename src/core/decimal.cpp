#include "core/decimal.h"

#include <algorithm>
#include <cstdlib>

#include "core/error.h"

Decimal Decimal::Parse(std::string_view text) {
  constexpr auto maxDigits = (static_cast<unsigned __int128>(1) << 96) - 1;
  Decimal value;
  auto rest = text;
  if (rest.starts_with('-') || rest.starts_with('+')) {
    value.myNegative = rest[0] == '-';
    rest.remove_prefix(1);
  }
  bool point = false, digits = false;
  for (char c : rest) {
    if (c == '.' && !point) {
      point = true;
      continue;
    }
    auto next = value.myDigits * 10 + static_cast<unsigned>(c - '0');
    if (c < '0' || c > '9' || next > maxDigits || value.myScale == 28)
      throw AccessError("no decimal number: " + std::string(text));
    value.myDigits = next;
    value.myScale += point;
    digits = true;
  }
  if (!digits) throw AccessError("no decimal number: " + std::string(text));
  return value;
}

std::string Decimal::ToString() const {
  std::string out;
  auto rest = myDigits;
  for (int place = 0; rest != 0 || place <= myScale; ++place, rest /= 10) {
    if (place == myScale && place > 0) out += '.';
    out += static_cast<char>('0' + static_cast<int>(rest % 10));
  }
  if (myNegative && myDigits != 0) out += '-';
  std::reverse(out.begin(), out.end());
  return out;
}

double Decimal::ToDouble() const { return std::strtod(ToString().c_str(), nullptr); }

bool Decimal::operator==(const Decimal& other) const {
  auto plain = [](Decimal value) {
    while (value.myScale > 0 && value.myDigits % 10 == 0) {
      value.myDigits /= 10;
      --value.myScale;
    }
    return value;
  };
  Decimal a = plain(*this), b = plain(other);
  return a.myDigits == b.myDigits && (a.myDigits == 0 || (a.myScale == b.myScale && a.myNegative == b.myNegative));
}

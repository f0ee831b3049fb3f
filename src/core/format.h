#pragma once
// The one formatter of shown texts. Patterns come from text tables and may be wrong: what doesn't fit
// stays as it is written, and nothing throws.
//
//   Format("{0}/{1}", 3, 10)        3/10
//   Format("{0:D2}:{1:F1}", 3, 2.5) 03:2.5    D2 two digits at least, F1 one decimal, X2 hexadecimal
//   Format("{0:P}", 0.5)            50.00%
//   Format("{0:#0.##} %", 12.50)    12.5 %    0 a digit always, # one that is needed
//   Format("{0:yyyy/MM/dd}", date)  2031/02/03
//   Format("{{{0}}}", 1)            {1}

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "core/containers.h"
#include "core/date_time.h"
#include "core/decimal.h"
#include "core/enum_names.h"

// A value to show. A float shows 7 digits, a double 15, so that neither shows how it is stored.
class FormatValue {
 public:
  template <class T>
    requires std::is_integral_v<T>
  FormatValue(T value) : myValue(static_cast<int64_t>(value)) {}
  template <class T>
    requires std::is_enum_v<T>
  FormatValue(T value) : myValue(NameOf(value)) {
    if (NameOf(value).empty()) myValue = static_cast<int64_t>(value);
  }
  FormatValue(bool value) : myValue(std::string_view(value ? "True" : "False")) {}
  FormatValue(float value) : myValue(value) {}
  FormatValue(double value) : myValue(value) {}
  FormatValue(DateTime value) : myValue(value) {}
  FormatValue(const Decimal& value) : myValue(value.ToString()) {}
  FormatValue(std::string_view value) : myValue(value) {}
  FormatValue(const std::string& value) : myValue(std::string_view(value)) {}
  FormatValue(const char* value) : myValue(std::string_view(value)) {}

  void Write(std::string& out, std::string_view format) const;

 private:
  std::variant<int64_t, float, double, DateTime, std::string_view, std::string> myValue;
};

Text FormatList(std::string_view pattern, std::span<const FormatValue> values);

template <class... A>
Text Format(std::string_view pattern, const A&... values) {
  const std::array<FormatValue, sizeof...(A)> list{FormatValue(values)...};
  return FormatList(pattern, list);
}

// One value by a pattern as it stands behind the colon: ToText(0.125f, "F2").
inline Text ToText(const FormatValue& value, std::string_view format = {}) {
  Text out = Empty;
  value.Write(out, format);
  return out;
}

#pragma once
// Any value of a JSON text: objects keep the order of their members, integers stay integers, and
// each value knows its line, so that who reads it can say where it is wrong.

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "core/error.h"

struct JsonError : AccessError {
  using AccessError::AccessError;
};

class Json {
 public:
  using Array = std::vector<Json>;
  using Object = std::vector<std::pair<std::string, Json>>;

  uint32_t line = 0;  // 1 and up when it was read from a text

  Json() = default;
  Json(std::nullptr_t) {}
  template <class T>
    requires std::is_same_v<T, bool>
  Json(T value) : myValue(value) {}
  template <class T>
    requires(std::is_integral_v<T> && !std::is_same_v<T, bool>)
  Json(T value) : myValue(static_cast<int64_t>(value)) {}
  Json(double value) : myValue(value) {}
  Json(std::string value) : myValue(std::move(value)) {}
  Json(std::string_view value) : myValue(std::string(value)) {}
  Json(const char* value) : myValue(std::string(value)) {}
  Json(Array value) : myValue(std::move(value)) {}
  Json(Object value) : myValue(std::move(value)) {}

  // Comments and trailing commas are allowed. A malformed text throws a JsonError that names
  // `source`, line and column.
  static Json Parse(std::string_view text, std::string_view source = "json");
  // On one line, or indented by two blanks a level.
  std::string ToString(bool indented = false) const;

  bool IsNull() const { return myValue.index() == 0; }
  bool IsObject() const { return std::holds_alternative<Object>(myValue); }
  bool IsArray() const { return std::holds_alternative<Array>(myValue); }
  bool IsString() const { return std::holds_alternative<std::string>(myValue); }
  bool IsNumber() const { return std::holds_alternative<int64_t>(myValue) || std::holds_alternative<double>(myValue); }
  bool IsInteger() const { return std::holds_alternative<int64_t>(myValue); }
  bool IsBool() const { return std::holds_alternative<bool>(myValue); }

  // Each throws when the value is of another kind. A fraction read as an integer is cut toward zero.
  bool AsBool() const;
  int64_t AsInteger() const;
  double AsNumber() const;
  const std::string& AsString() const;
  const Array& AsArray() const;
  const Object& AsObject() const;
  Array& AsArray() { return const_cast<Array&>(std::as_const(*this).AsArray()); }
  Object& AsObject() { return const_cast<Object&>(std::as_const(*this).AsObject()); }

  // A member by its name, else by its name in other case; none when it is absent or this is no object.
  const Json* Find(std::string_view name) const;
  const Json& at(std::string_view name) const;  // throws when it is absent
  Json& operator[](std::string_view name);      // adds it; null becomes an object

  bool operator==(const Json& other) const { return myValue == other.myValue; }

  [[noreturn]] void ThrowExpected(std::string_view expected) const;

 private:
  std::variant<std::monostate, bool, int64_t, double, std::string, Array, Object> myValue;
};

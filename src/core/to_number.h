#pragma once
#include <charconv>
#include <optional>
#include <string_view>

// The number that a whole text is: ToNumber<int>("12"). None for anything else, also for one beyond the type.
template <class T>
std::optional<T> ToNumber(std::string_view text) {
  T number{};
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

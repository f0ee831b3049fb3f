#pragma once
#include "core/string_util.h"
#include "core/to_number.h"

// The number that somebody has typed: blanks around it and a plus before it are no fault.
template <class T>
std::optional<T> InputToNumber(std::string_view text) {
  text = StringUtil::Trim(text);
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  return ToNumber<T>(text);
}

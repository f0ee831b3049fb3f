#pragma once
// The MD5 digest of a text, as servers and signatures expect it.

#include <string_view>

#include "core/containers.h"

struct EnctryptUtil {
  // 32 upper-case hexadecimal digits; "" for an encoding other than UTF-8.
  static Text Md5(std::string_view text, std::string_view encoding = "UTF-8");
};

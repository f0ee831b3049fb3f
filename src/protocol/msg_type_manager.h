#pragma once
#include <string_view>

#include "core/containers.h"

// The names of the request and push codes by their number. Init fills it, and logs numbers that were given twice. Only
// scripts call it.
class MsgTypeManager {
 public:
  static MsgTypeManager& Instance();
  void Init();

 private:
  using Names = Map<int32_t, std::string_view>;
  static void GenerateType(std::string_view type, std::string_view list, Names& names);
  Names ReqTypeDict, MsgTypeDict;
};

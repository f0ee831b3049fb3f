#include <string_view>

#include "core/containers.h"
#include "core/enum_names.h"
#include "core/log.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"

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

MsgTypeManager& MsgTypeManager::Instance() {
  static MsgTypeManager manager;
  return manager;
}

void MsgTypeManager::Init() {
  GenerateType("ReqType", ReqType::List(), ReqTypeDict);
  GenerateType("MsgType", MsgType::List(), MsgTypeDict);
}

// Notes the name of each code in the list. One that stands there twice is logged as a duplicate of this `type`.
void MsgTypeManager::GenerateType(std::string_view type, std::string_view list, Names& names) {
  for (auto& [name, code] : EnumNames::Of(list).Entries()) {
    auto number = static_cast<int32_t>(code);
    if (auto* first = names.Find(number))
      LogUtils::Error("{2} duplicate between {0} and {1}", name, *first, type);
    else
      names.Add(number, name);
  }
}

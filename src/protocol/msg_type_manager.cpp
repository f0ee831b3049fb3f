#include "protocol/msg_type_manager.h"

#include "core/enum_names.h"
#include "core/log.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"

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

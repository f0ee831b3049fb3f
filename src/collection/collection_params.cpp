// Writes and reads what one owned entry has of its own, as declared in collection_manager.h.

#include "collection/collection_manager.h"
#include "core/codec.h"
#include "core/enum_names.h"

Text SerializeCollectionParamDict(const CollectionParamDict& params) {
  if (params.empty()) return {};
  Json text{Json::Object()};
  for (auto& [type, param] : params) text[NameOf(type)] = RecordToJson(param.get());
  return text.ToString();
}

CollectionParamDict DeserializeCollectionParamDict(std::string_view text) {
  if (text.empty() || text == "{}") return {};  // absent: the entry has nothing of its own
  struct Kind {
    std::string_view name;
    const ClassInfo* record;
  };
  static const Kind kKinds[] = {{"CollectionParam", nullptr},  // the base class, of which no entry can have one
                                {"ExpireTime", &ClassOf<CollectionParamExpireTime>()},
                                {"SelectableItem", &ClassOf<SelectableItemParam>()}};
  CollectionParamDict params = Empty;
  auto json = Json::Parse(text);
  for (auto& [name, value] : json.AsObject()) {
    auto known = std::ranges::find(kKinds, name, &Kind::name);
    if (!value.IsObject()) {
      LogUtils::Error("DeserializeCollectionParamDict, jObj == null, key: {}", name);
    } else if (known == std::end(kKinds)) {
      LogUtils::Error("DeserializeCollectionParamDict, !sDeserializeMethod.TryGetValue({}, ...)", name);
    } else if (!known->record) {
      LogUtils::Error("DeserializeCollectionParamDict, fun == null, key: {}", name);
    } else {
      try {
        auto param = RecordFromJson(value, *known->record).As<CollectionParam>();
        params[param->GetParamType()] = param;
      } catch (const std::exception& error) {
        LogUtils::Error("DeserializeCollectionParamDict, ex: {}", error.what());
      }
    }
  }
  return params;
}

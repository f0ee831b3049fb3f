#include "collection/collection_manager.h"
#include "core/codec.h"
#include "core/enum_names.h"

Text SerializeCollectionParamDict(const CollectionParamDict& params) {
  if (params.empty()) return {};
  Json text{Json::Object()};
  for (auto& [type, param] : params) text[NameOf(type)] = RecordToJson(param.get());
  return text.Write();
}

CollectionParamDict DeserializeCollectionParamDict(std::string_view text) {
  if (text.empty() || text == "{}") return {};
  static const std::pair<std::string_view, const ClassInfo*> kClasses[] = {
      {"ExpireTime", &ClassOf<CollectionParamExpireTime>()}, {"SelectableItem", &ClassOf<SelectableItemParam>()}};
  CollectionParamDict params = Empty;
  auto json = Json::Parse(text);
  for (auto& [name, value] : json.AsObject())
    Guard([&] {
      auto known = std::find_if(std::begin(kClasses), std::end(kClasses), [&](auto& c) { return c.first == name; });
      if (known == std::end(kClasses))
        return LogUtils::Error("DeserializeCollectionParamDict, no param is called {}", name);
      value.AsObject();
      auto param = RecordFromJson(value, *known->second).As<CollectionParam>();
      params[param->GetParamType()] = param;
    });
  return params;
}

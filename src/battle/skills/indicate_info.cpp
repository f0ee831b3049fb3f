/*
 * Fills one table from the JSON files that a list names, emptying it first so that a repeated Init
 * starts afresh, and answers lookups by id from it.
 */
#include "battle/skills/indicate_info.h"

#include "core/config_steps.h"
#include "core/json_utils.h"
#include "core/resouce_utils.h"
#include "core/to_number.h"

static Map<int32_t, SkillIndicateInfo> sInfos;

CONFIG_STEP(IndicateInfoManager)
void IndicateInfoManager::Init() {
  const std::string folder = "AssetBundles/Config/Indicate/";
  sInfos.clear();
  for (auto& name : ResouceUtils::LoadLines(folder + "indicate_list.txt")) {
    Guard([&] {
      auto info = JsonUtils::FromJson<SkillIndicateInfo>(ResouceUtils::LoadText(folder + name));
      // Each file is named by the id of its marks.
      info.ClassId = ToNumber<int32_t>(std::string_view(name).substr(0, name.find('.'))).value();
      // For "205.json" the key is 205, whatever ClassId the JSON holds. A name without a number
      // before its first dot fails at value(), so nothing is added for it.
      sInfos.Add(info.ClassId, info);
    });
  }
}

Ptr<const SkillIndicateInfo> IndicateInfoManager::GetIndicateInfo(int32_t id) { return sInfos.Find(id); }

#pragma once
// A configuration object that is read from its text asset at first use and kept. While the asset is
// missing there is none, and each use tries again. Sources that use one include core/json_utils.h.
//
//   struct DependencePath { static constexpr auto GetPath = "AssetBundles/…/DependenceConfig.asset"; };
//   struct DependenceConfig : ConfigSingleton<DependenceConfig, DependencePath> { … DESCRIBE(…) };
//   DependenceConfig::Instance()->…

#include <optional>

#include "core/ref.h"
#include "core/resouce_utils.h"

struct JsonUtils;

template <class T, class Path>
struct ConfigSingleton {
  template <class Reader = JsonUtils>  // a template, as JsonUtils is complete only where Instance is called
  static Ptr<T> Instance() {
    static std::optional<T> held;
    if (!held)
      if (Text text = ResouceUtils::LoadText(Path::GetPath); !text.IsAbsent())
        held = Reader::template FromJson<T>(text);
    return held ? &*held : nullptr;
  }
};

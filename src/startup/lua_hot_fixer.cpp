#include "startup/lua_hot_fixer.h"

#include "core/resouce_utils.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "startup/simple_encrypt.h"

REGISTER_COMPONENT(LuaGCWhenLevelLoaded)

LuaHotFixer& LuaHotFixer::Instance() {
  static auto* fixer = new LuaHotFixer;
  return *fixer;
}

void LuaHotFixer::Init() {
  // After a failed update this may be called again. The loader is then there already.
  if (myLuaEnv.Loaders().empty()) myLuaEnv.AddLoader(DecryptLoad);
  myLuaEnv.DoString("require(\"main\")", "chunk");
  myInit = true;
}

std::optional<std::string> LuaHotFixer::DecryptLoad(const std::string& name) {
  std::string bytes = ResouceUtils::LoadText("HotFixLua/" + name + ".bytes");
  if (bytes.empty()) {
    LogUtils::Error("加载lua bytes文件失败:{}", name);  // "The script can't be loaded."
    return std::nullopt;
  }
  SimpleEncrypt::decode(bytes);
  return bytes;
}

std::optional<std::string> LuaHotFixer::NormalLoad(const std::string& name) {
  std::string text = ResouceUtils::LoadText("HotFixLua/" + name + ".txt");
  if (text.empty()) {
    LogUtils::Error("加载lua txt文件失败:{}", name);  // "The script can't be loaded."
    return std::nullopt;
  }
  return text;
}

void LuaHotFixer::DoFile(const std::string& name, const LuaTable& scriptEnv) {
  auto& loaders = myLuaEnv.Loaders();  // none, or the one that Init has added
  auto chunk = loaders.empty() ? std::nullopt : loaders[0](name);
  if (!chunk) throw ScriptError("there is no script " + name);
  myLuaEnv.DoString(*chunk, name, scriptEnv);
}

void LuaHotFixer::GC() {
  if (myInit) myLuaEnv.FullGc();
}

void LuaGCWhenLevelLoaded::Created() { World::OnSceneLoaded.Add(&LuaGCWhenLevelLoaded::OnSceneLoaded); }
void LuaGCWhenLevelLoaded::OnSceneLoaded(const std::string&) { LuaHotFixer::Instance().GC(); }

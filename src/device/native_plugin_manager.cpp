#include "device/native_plugin_manager.h"

#include "core/log.h"
#include "engine/register_component.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(NativePluginManager)

void NativePluginManager::Created() { SetInstance(); }

// For developers: writes the text to the log, and onto two labels if the scene has them. The log calls every text that
// of a login.
void DebugUtil::ShowMsg(const Text& data) {
  LogUtils::Info("LoginCallback success1 : {}", data);
  for (auto* name : {"showMsgText", "showMsgText2"})
    if (auto node = World::Find(name); node && node->Get<Label>()) node->Get<Label>()->text = data;
}

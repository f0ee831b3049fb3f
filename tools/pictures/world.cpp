// Scenes of the world, with a window over them.

#include "engine/world.h"

#include "core/language_manager.h"
#include "engine/camera.h"
#include "engine/template.h"
#include "pictures.h"
#include "ui/dialogs/message_dialog.h"

static void Garden() {
  World::Find("Canvas")->Destroy();  // the backdrop
  Assets::Template("Scenes/Garden")->Copy();
  Light::Main()->shadowSize = 2048;
}

PICTURE(Garden) { Garden(); }
PICTURE(GardenDialog) { Garden(), MessageDialog::Popup(LanguageManager::GetText("msg_kick")); }

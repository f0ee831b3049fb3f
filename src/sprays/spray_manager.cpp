#include "sprays/spray_manager.h"

#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "core/to_number.h"
#include "engine/register.h"
#include "engine/renderer.h"
#include "model/character_entity.h"
#include "model/game.h"
#include "model/game_info.h"
#include "net/local_event_manager.h"
#include "sprays/oss_manager.h"
#include "sprays/records.h"
#include "sprays/spray_requests.h"
#include "ui/windows/broadcast_manager.h"
#include "ui/windows/window_buttons.h"

REGISTER_COMPONENT(SprayManager)

static constexpr std::string_view kBuiltIn = "Spray/";

Ref<Texture> SprayManager::GetTexture(int32_t sprayId) {
  return ResourceManager::LoadTexture(std::string(kBuiltIn) + std::to_string(sprayId));
}

void SprayManager::Started() {
  if (auto events = LocalEventManager::Instance()) events->OnSpray.Add(this, &SprayManager::MyEventManager_OnSpray);
}

// Other players name the picture: of those that come with the client it can only be a spray.
void SprayManager::MyEventManager_OnSpray(MyCharacter* character, const Text& fileName) {
  if (!character) return;
  auto place = [this, id = character->myCharacterEntity()->Id](const Ref<Texture>& texture) {
    GenerateSpray(id, texture);
  };
  if (fileName.find("remote") != Text::npos) {
    if (auto storage = OSSManager::Instance()) storage->GetImage(fileName, ImageType::Spray, 0, 0, {this, place});
  } else if (fileName.starts_with(kBuiltIn)) {
    auto id = ToNumber<int32_t>(std::string_view(fileName).substr(kBuiltIn.size()));
    if (auto texture = id ? GetTexture(*id) : nullptr) place(New<Texture>(texture->Read(), Sampling::Pixelated));
  }
}

void SprayManager::GenerateSpray(int32_t characterId, const Ref<Texture>& texture) {
  auto character = GameObjectManager::Find<MyCharacter>(characterId);
  if (!character || !texture) return;
  auto& spray = myCharacterSpray[character->myCharacterEntity()->PlayerID];
  if (spray) spray->Destroy();
  spray = mySprayPrefab->Copy();
  spray->GetBelow<MeshRenderer>()->OwnMaterial()->SetTexture("_MainTex", texture);
  spray->SetPosition(character->node->Position() + myOffset);
  spray->SetRotation(Quaternion::Euler(0, character->node->Rotation().EulerAngles().y, 0));
}

static void MsgSpray(Game&, const SprayMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (auto events = LocalEventManager::Instance(); events && character) events->OnSpray(character.get(), msg.SprayName);
}
GAME_PUSH(GAME_SPRAY, MsgSpray)

class SprayBtn : public WindowBtn {
  COMPONENT(SprayBtn, WindowBtn)
  void Click() override;
};
REGISTER_COMPONENT(SprayBtn)

void SprayBtn::Click() {
  auto& name = MeManager::MainPlayer()->SprayFileName;
  auto game = MeManager::MainGame();
  if (name.empty() || !game || game->End) return;
  if (game->Info()->GameType == GameType::Chiji && game->GameListType == GameListType::Ranking)
    return BroadcastManager::SystemMsgImmediately(LanguageManager::GetText("为防恶意组队，限制在吃鸡排位赛中使用喷涂"));
  auto image = MeManager::MainPlayer()->GetImageInfo(name);
  if (!image || image->State != ImageState::Pass) return;
  OperSpray::DoOperation(name);
  if (auto events = LocalEventManager::Instance()) events->OnSpray(MeManager::MainCharacter().get(), name);
}

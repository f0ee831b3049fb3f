#include "sprays/spray_manager.h"

#include "account/me.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "core/to_number.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "model/character_entity.h"
#include "model/game.h"
#include "model/game_info.h"
#include "net/local_event_manager.h"
#include "net/push.h"
#include "sprays/oss_manager.h"
#include "sprays/records.h"
#include "sprays/spray_requests.h"
#include "ui/windows/broadcast_manager.h"
#include "ui/windows/window_buttons.h"

REGISTER_COMPONENT(SprayManager)

static constexpr std::string_view kBuiltIn = "Spray/";  // The names of the sprays that come with the game begin so.

Ref<Texture> SprayManager::GetTexture(int32_t sprayId) {
  return ResourceManager::LoadTexture(std::string(kBuiltIn) + std::to_string(sprayId));
}

// The name comes from other players. So only the number in it is used: any other path could show any picture of the
// client.
Ref<Texture> SprayManager::GetTexture(const Text& fileName) {
  if (!fileName.starts_with(kBuiltIn)) return {};
  auto id = ToNumber<int32_t>(std::string_view(fileName).substr(kBuiltIn.size()));
  auto texture = id ? GetTexture(*id) : nullptr;
  // Sprays are small drawings that are shown large. Their pixels stay sharp only in a copy of their own, as the loaded
  // texture is smoothed.
  return texture ? New<Texture>(texture->Read(), Sampling::Pixelated) : nullptr;
}

void SprayManager::AddTo(Player& player, int32_t sprayId) {
  auto image = New<ImageInfo>();
  image->FileName = std::string(kBuiltIn) + std::to_string(sprayId);
  image->ImageType = ImageType::Spray;
  image->State = ImageState::Pass;
  if (player.GetImageInfo(image->FileName)) return;
  player.AddImage(image);
  // Whoever still uses the spray with which all players begin finds his new one in the next match.
  if (player.SprayFileName == Const::DEF_SELECT_SPRAY) player.SetSprayFileName(image->FileName);
}

void SprayManager::Started() {
  if (auto events = LocalEventManager::Instance()) events->OnSpray.Add(this, &SprayManager::MyEventManager_OnSpray);
}

void SprayManager::MyEventManager_OnSpray(MyCharacter* character, const Text& fileName) {
  if (!character) return;
  auto show = [this, id = character->myCharacterEntity()->Id](const Ref<Texture>& texture) {
    GenerateSpray(id, texture);
  };
  bool isUploaded = fileName.find("remote") != Text::npos;  // OSSManager names them so.
  if (isUploaded) {
    if (auto storage = OSSManager::Instance())
      storage->GetImage(fileName, ImageType::Spray, /*width=*/0, /*height=*/0, {this, show});  // in its own size
  } else if (auto texture = GetTexture(fileName)) {
    show(texture);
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

// The button of a match that sprays.
class SprayBtn : public WindowBtn {
 public:
  COMPONENT(SprayBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(SprayBtn)

void SprayBtn::Click() {
  auto& name = Me().SprayFileName;
  auto game = MeManager::MainGame();
  if (name.empty() || !game || game->End) return;
  // In the ranked battle royale, sprays could be signs between players who secretly help each other.
  if (game->Info()->GameType == GameType::Chiji && game->GameListType == GameListType::Ranking)
    return BroadcastManager::SystemMsgImmediately(LanguageManager::GetText("为防恶意组队，限制在吃鸡排位赛中使用喷涂"));
  // The player could only choose a spray that had passed the review. It may have been deleted or blocked since.
  auto image = Me().GetImageInfo(name);
  if (!image || image->State != ImageState::Pass) return;
  OperSpray::DoOperation(name);
  // The player sees his spray at once, without waiting for the server, which tells the others.
  if (auto events = LocalEventManager::Instance()) events->OnSpray(MeManager::MainCharacter().get(), name);
}

#include "sprays/screens/share_panels.h"

#include "account/me.h"
#include "account/records.h"
#include "account/screens/player_icon.h"
#include "account/sdk_utils.h"
#include "analytics/records.h"
#include "collection/collection_manager.h"
#include "core/random_utils.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "sprays/screens/spray_items.h"
#include "sprays/share_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/window_buttons.h"

REGISTER_COMPONENT(SharePanel)
REGISTER_COMPONENT(SharePreview)
REGISTER_COMPONENT(ShareHeroPanel)
REGISTER_COMPONENT(ShareSprayPanel)

// ---- the choice of the app

void SharePanel::Created() {
  for (auto [button, channel] :
       {std::pair(myWeixinSessionBtn, ShareChannel::WX_SESSSION),
        std::pair(myWeixinTimelineBtn, ShareChannel::WX_TIMELINE), std::pair(myQQFriendBtn, ShareChannel::QQFRIEND),
        std::pair(myQZoneBtn, ShareChannel::QZONE)}) {
    button->OnClick.Add(this, [=, this] {
      auto share = std::exchange(myChooseCallback, {});  // A second tap must not share again.
      share(Text(channel));
      Prompts::CloseWindowOf(*this);
    });
  }
}

void SharePanel::Share(std::string image, std::string thumb, ShareType shareType, const Text& data) {
  WindowManager::Open<SharePanel>()->Init([=, image = std::move(image), thumb = std::move(thumb)](const Text& channel) {
    ShareManager::Instance()->ShareImage(channel, image, thumb, shareType, data);
  });
}

// With a small picture for the app's preview.
static void ShareJpeg(const Bitmap& picture, ShareType shareType, const Text& data) {
  SharePanel::Share(picture.Jpeg(), picture.Scaled(188, 324).Jpeg(), shareType, data);
}

// ---- the layouts of pictures

// A hero or a skin with what the player has reached as that hero.
class RenderCharacterObj : public ShareRenderObj {
 public:
  void Init(const Ref<Texture>& tex, int32_t lookId, ShareType shareType);  // `lookId`: the hero's or the skin's
  COMPONENT(RenderCharacterObj, ShareRenderObj, myMsg, myCharacterName, mySkillName, myPlayCount, myRank, myWinRate)

 private:
  Weak<Label> myMsg, myCharacterName, mySkillName, myPlayCount, myRank, myWinRate;
};

REGISTER_COMPONENT(ShareRenderObj)
REGISTER_COMPONENT(RenderPlayerIdObj)
REGISTER_COMPONENT(RenderCharacterObj)

void ShareRenderObj::Show(const Ref<Texture>& tex, ShareType shareType) {
  myImage->texture = tex;
  Parts::Show(myImage, bool(tex));
  // The codes lead to the game's own publisher, so the editions of others show none.
  auto code = SDKUtils::IsOrvell() ? ShareManager::GetQRCode(shareType) : nullptr;
  if (myQRCode) myQRCode->texture = code;
  Parts::Show(myQRCodeObj, bool(code));
}

// Draws the node and all below it into the texture.
void ShareRenderObj::LateFrame() {
  if (!target || !Screen::IsDrawing()) return;
  static Painter painter;
  painter.Begin(node->rect->Area(), target);
  for (auto* graphic : node->GetAll<Graphic>()) {
    auto& part = *graphic->node;
    painter.transform = Matrix4::Transform(part.Position(), part.Rotation(), part.Scale());
    graphic->Paint(painter, part.rect->Area());
  }
  painter.End();
}

void RenderPlayerIdObj::Init(const Ref<Texture>& tex, ShareType shareType) {
  Show(tex, shareType);
  Parts::SetText(myNameText, Me().Name);
  Parts::SetText(myPlayerIdText, ToText(Me().Id));
  if (myIcon) myIcon->Init(Me().Icon);
}

void RenderCharacterObj::Init(const Ref<Texture>& tex, int32_t lookId, ShareType shareType) {
  Show(tex, shareType);
  myMsg->text = LanguageManager::GetText("share_hero_msg", Me().Name);
  int32_t heroId = CollectionManager::GetCollectionInfo(lookId)->CharacterId;
  auto& hero = dynamic_cast<const CharacterInfo&>(*GameEntityManager::GetEntityInfo(heroId));
  myCharacterName->text = LanguageManager::GetText(hero.Name);
  mySkillName->text = LanguageManager::GetText(Format("{0}_name", hero.AngerSkillId));
  // The results are counted by look: those of the hero and of all his skins are added up.
  int64_t wins = 0, plays = 0;
  for (auto& [id, record] : Me().DataCharacterRecord) {
    auto skin = CollectionManager::GetCollectionInfo(id);
    if (id == heroId ||
        (skin && skin->CollectionType == CollectionType::CharacterSkin && skin->CharacterId == heroId)) {
      wins += record->WinCount;
      plays += record->PlayCount;
    }
  }
  myPlayCount->text = ToText(plays);
  myWinRate->text = ToText(plays == 0 ? 0 : 100.0 * static_cast<double>(wins) / static_cast<double>(plays), "F2") + "%";
  myRank->text = LanguageManager::GetText(Format("rank_{0}", Me().Rank));
}

// ---- the previews

void SharePreview::Created() {
  myShareBtn->OnClick.Add(this, [this] {
    if (!myRawImage->texture) return;
    Bitmap picture = myRawImage->texture->Read();  // The texture goes with the window.
    Prompts::CloseWindowOf(*this);
    Send(picture);  // opens the choice of an app in place of this window
  });
}

void SharePreview::OnClose() {
  if (myObj) myObj->Destroy();
  myObj = nullptr;
  myRawImage->texture = nullptr;
}

Node& SharePreview::RenderPicture(const Node& shape, int width, int height) {
  OnClose();  // An earlier picture goes.
  myObj = shape.Copy();
  myObj->rect->SetSize({static_cast<float>(width), static_cast<float>(height)});
  myRawImage->texture = myObj->Get<ShareRenderObj>()->target = Texture::Target(width, height, /*samples=*/0);
  return *myObj;
}

static constexpr int kHeroWidth = 750, kHeroHeight = 1297;

void ShareHeroPanel::InitShareCharacter(int32_t characterId) {
  myShareType = ShareType::Hero;
  myShareData = ToText(characterId);
  auto picture = ResourceManager::LoadTexture("CharacterShare/" + myShareData);
  // There are three layouts. Two lists name the heroes and skins whose pictures don't have the usual one.
  if (ShareManager::ShareSkins.contains(characterId)) {
    return RenderPicture(*myRenderObj2, kHeroWidth, kHeroHeight)
        .Get<RenderCharacterObj>()
        ->Init(picture, characterId, myShareType);
  }
  auto& shape = ShareManager::ShareSkins2.contains(characterId) ? *myRenderObj3 : *myRenderObj;
  RenderPicture(shape, kHeroWidth, kHeroHeight).Get<RenderPlayerIdObj>()->Init(picture, myShareType);
}

void ShareHeroPanel::InitSpysies() {
  myShareType = ShareType::Spysies;
  myShareData = ShareManager::kNoDetail;
  RenderPicture(*myRenderObj, kHeroWidth, kHeroHeight)
      .Get<RenderPlayerIdObj>()
      ->Init(ResourceManager::LoadTexture("SpysiesShare/1"), myShareType);
}

void ShareHeroPanel::InitCelebration(const Text& data, const Ref<Texture>& texture2D) {
  myShareType = ShareType::Celebration;
  myShareData = data;
  constexpr int kPostcardHeight = 1334;
  RenderPicture(*myRenderObj, kHeroWidth, kPostcardHeight).Get<RenderPlayerIdObj>()->Init(texture2D, myShareType);
}

// All pictures go out in the same size. A postcard, which is a little higher, is pressed into it.
void ShareHeroPanel::Send(const Bitmap& picture) {
  ShareJpeg(picture.Scaled(kHeroWidth, kHeroHeight), myShareType, myShareData);
}

void ShareSprayPanel::Init(const Ref<Texture>& tex, const Text& sprayName) {
  mySprayName = sprayName;
  RenderPicture(*myRenderObj, /*width=*/647, /*height=*/764).Get<RenderPlayerIdObj>()->Init(tex, ShareType::Spray);
}

void ShareSprayPanel::Send(const Bitmap& picture) {
  Bitmap square = picture.Scaled(512, 512);
  SharePanel::Share(square.Png(), square.Scaled(128, 128).Png(), ShareType::Spray, mySprayName);
}

// Shares one of several ready pictures, drawn by chance.
class ShareImagePanel : public SharePreview {
 public:
  void Enabled() override;
  COMPONENT(ShareImagePanel, SharePreview, myTextures, myProcessQRCode)

 private:
  void Send(const Bitmap& picture) override {
    ShareJpeg(picture.Scaled(395, 870), ShareType::Football, ShareManager::kNoDetail);
  }
  List<Text> myTextures;
  bool myProcessQRCode = true;  // Each picture also comes without a QR code, for editions of other publishers.
};
REGISTER_COMPONENT(ShareImagePanel)

void ShareImagePanel::Enabled() {
  myRawImage->texture = ResourceManager::LoadTexture(myTextures[RandomUtils::Range(0, myTextures.Count())] +
                                                     (myProcessQRCode && !SDKUtils::IsOrvell() ? "_noqrcode" : ""));
}

// ---- the buttons

class ShareGameBtn : public WindowBtn {
 public:
  COMPONENT(ShareGameBtn, WindowBtn)

 private:
  void Click() override;
};
class ShareSprayBtn : public WindowBtn {
 public:
  COMPONENT(ShareSprayBtn, WindowBtn)

 private:
  void Click() override;
};
class ShareRemoteSprayBtn : public WindowBtn {
 public:
  COMPONENT(ShareRemoteSprayBtn, WindowBtn, myItem)

 private:
  void Click() override;
  Weak<RemoteIcon> myItem;
};
REGISTER_COMPONENT(ShareGameBtn)
REGISTER_COMPONENT(ShareSprayBtn)
REGISTER_COMPONENT(ShareRemoteSprayBtn)

void ShareGameBtn::Click() { SharePanel::ShareGame(); }

void SharePanel::ShareGame() {
  WindowManager::Open<SharePanel>()->Init([](const Text& channel) { ShareManager::Instance()->ShareGame(channel); });
}

void ShareSprayBtn::Click() {
  auto& item = *node->GetAbove<LocalImageItem>();
  WindowManager::Open<ShareSprayPanel>()->Init(New<Texture>(item.Pixels(), Sampling::Pixelated), item.FileName());
}

void ShareRemoteSprayBtn::Click() {
  WindowManager::Open<ShareSprayPanel>()->Init(myItem->node->Get<RawImage>()->texture, myItem->IconURL());
}

#include "sprays/screens/spray_items.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "account/screens/player_icon.h"
#include "engine/register_component.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/relation_requests.h"
#include "sprays/local_image_manager.h"
#include "sprays/records.h"
#include "sprays/spray_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/parts.h"

REGISTER_COMPONENT(LocalImageItem)
REGISTER_COMPONENT(RemoteImageItem)
REGISTER_COMPONENT(SpraySellUI)
REGISTER_COMPONENT(SpraySellPriceText)
REGISTER_COMPONENT(BuySprayUI)
REGISTER_COMPONENT(LikeSprayBtn)

void LocalImageItem::Init(const Text& fileName) {
  myFileName = fileName;
  Text bytes = LocalImageManager::Instance()->GetBytes(fileName);
  if (bytes.IsAbsent()) return;  // The drawing has been deleted. The last picture stays until the list hides the item.
  myPixels = {};
  bool read = Guard([&] { myPixels = Bitmap::Decode(bytes); });
  // A damaged file stays in the list, without a picture.
  myRawImage->texture = read ? New<Texture>(myPixels, Sampling::Pixelated) : nullptr;
}

void RemoteImageItem::Init(const Ref<ImageInfo>& info) {
  if (myRemoteIcon->IconURL() != info->FileName) myRemoteIcon->ClearIconTexture();
  myImageInfo = info;
  myRemoteIcon->Init(info->FileName);
  Parts::Show(myReviewObj, info->State != ImageState::Pass);
  Parts::SetText(myReviewText, LanguageManager::GetText(info->State == ImageState::Block ? "未通过" : "审核中"));
  Parts::Show(myLikeText, info->PlayerId == Me().Id);
  Parts::SetText(myLikeText, ToText(info->Like));
  if (mySellUI) mySellUI->Init(info, SpraySellUI::kMainPlayer);
  if (myBuyUI) myBuyUI->Init(info);
  if (mySellText) mySellText->Init(info);
  OnInit();
}

// ---- selling

// The window in which an author offers his spray for sale and sets its price.
class ModifySprayPricePanel : public Component {
 public:
  void Init(const Text& spray);
  void Created() override;
  COMPONENT(ModifySprayPricePanel, Component, mySlider, mySaleToggle, myPriceText, myAddBtn, myMinusBtn, myConfirmBtn)

 private:
  static constexpr int32_t kPriceStep = Const::SPRAY_MIN_PRICE;  // All prices are multiples of the lowest one.
  int32_t Price() const { return static_cast<int32_t>(mySlider->Value() * kPriceStep); }
  void SetOnSale(bool onSale);
  void Confirm();
  Weak<Slider> mySlider;  // Its value is the price in steps.
  Weak<Toggle> mySaleToggle;
  Weak<Label> myPriceText;
  Weak<Button> myAddBtn, myMinusBtn, myConfirmBtn;
  Text mySprayName;
};
REGISTER_COMPONENT(ModifySprayPricePanel)

void ModifySprayPricePanel::Created() {
  constexpr int32_t kMostSteps = Const::SPRAY_MAX_PRICE / kPriceStep;
  mySlider->SetRange(1, kMostSteps);
  mySlider->OnValueChanged.Add(this, [this](float) { myPriceText->text = ToText(Price()); });
  mySaleToggle->OnValueChanged.Add(this, &ModifySprayPricePanel::SetOnSale);
  myAddBtn->OnClick.Add(this, [this] { mySlider->SetValue(mySlider->Value() + 1); });
  myMinusBtn->OnClick.Add(this, [this] { mySlider->SetValue(mySlider->Value() - 1); });
  myConfirmBtn->OnClick.Add(this, &ModifySprayPricePanel::Confirm);
}

void ModifySprayPricePanel::Init(const Text& spray) {
  mySprayName = spray;
  auto& image = *Me().GetImageInfo(spray);
  int32_t price = image.ForSale ? image.Price : kPriceStep;  // The lowest price is one step.
  mySaleToggle->SetOn(image.ForSale);
  SetOnSale(image.ForSale);  // SetOn only calls this if the toggle has changed.
  mySlider->SetValue(static_cast<float>(price / kPriceStep));
  myPriceText->text = ToText(price);
}

void ModifySprayPricePanel::SetOnSale(bool onSale) {
  mySlider->interactable = myAddBtn->interactable = myMinusBtn->interactable = onSale;
  mySlider->node->GetOrAdd<GrayUI>()->SetGray(!onSale);
}

void ModifySprayPricePanel::Confirm() {
  bool onSale = mySaleToggle->IsOn();
  if (onSale && Price() < 1) return Prompts::Tell("SellSprayPriceError");
  auto answered = [close = Prompts::WindowCloser(*this)](int32_t errCode) {
    if (errCode != 0) return MessageDialog::Popup(errCode);
    close();
  };
  OperPlayerModifySprayPrice::DoOperation(mySprayName, onSale ? Price() : 0, onSale, {this, answered});
}

void SpraySellUI::Created() {
  if (myModifyPriceBtn) myModifyPriceBtn->OnClick.Add(this, &SpraySellUI::Modify);
  myModifyPriceBtn2->OnClick.Add(this, &SpraySellUI::Modify);
  myInfoBtn->OnClick.Add(this, [this] { PlayerIcon::OpenCard(myImage->PlayerId); });
  // It may have been the window in which the player sets the price.
  WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node&) {
    if (IsActive() && myImage && MeManager::MainPlayer()) Refresh();
  });
}

void SpraySellUI::Init(const Ref<ImageInfo>& image, int32_t ownerId) {
  myImage = image;
  myOwnerId = ownerId == kMainPlayer ? Me().Id : ownerId;
  Parts::SetText(myAuthorText, "");
  Refresh();
}

void SpraySellUI::Refresh() {
  bool isInAuthorsList = myOwnerId == myImage->PlayerId;
  bool hasAuthor = myImage->PlayerId > 0;  // Sprays that come with the game have none.

  // In its author's list: whether it is for sale, and how often it was sold.
  Parts::Show(myPriceText, isInAuthorsList && myImage->ForSale);
  Parts::SetText(myPriceText, ToText(myImage->Price));
  Parts::Show(myPrivateObj, isInAuthorsList && !myImage->ForSale);
  Parts::Show(mySellCountText, isInAuthorsList);
  Parts::SetText(mySellCountText, ToText(myImage->SellCount));
  Parts::Show(myModifyPriceBtn, false);  // Of a layout's two buttons only the second one is in use.
  // In other lists the author's name covers this button, so that nobody else can press it.
  Parts::Show(myModifyPriceBtn2, hasAuthor);

  // In all other lists: who drew it.
  Parts::Show(myAuthorText, !isInAuthorsList);
  Parts::Show(myInfoBtn, hasAuthor);
  auto* request = myShown.NewOwner();  // drops the reply about the spray that was shown before
  if (!hasAuthor) return Parts::SetText(myAuthorText, LanguageManager::GetText("spray_of_game"));
  if (isInAuthorsList || !myAuthorText) return;
  PlayerInfoManager::GetInfo(myImage->PlayerId, {request, [this](const Ref<PlayerBriefInfo>& author) {
                                                   myAuthorText->text = PlayerText::CleanName(author->Name);
                                                 }});
}

void SpraySellUI::Modify() {
  if (myImage->State != ImageState::Pass) return MessageDialog::Popup(ErrCode::PLAYER_SPRAY_NOT_PASS);
  WindowManager::Open<ModifySprayPricePanel>()->Init(myImage->FileName);
}

void SpraySellPriceText::Created() {
  // It may have been the window in which a new price has come to light.
  WindowManager::Instance()->OnWindowClosed.Add(this, [this](Node&) {
    if (myImage) Init(myImage);
  });
}

void SpraySellPriceText::Init(const Ref<ImageInfo>& image) {
  myImage = image;
  myPrice->text = ToText(image->Price);
  node->SetActive(image->ForSale);
}

// ---- buying and liking

void BuySprayUI::Created() {
  Callback<void(int32_t)> answered{this, &BuySprayUI::Answered};
  myBuyBtn->OnClick.Add(this, [=, this] {
    myRequest.Run([&] { OperPlayerBuySpray::DoOperation(myImage->FileName, myImage->Price, answered); });
  });
  // This button brings back a spray that the player had bought and then deleted.
  myGetBtn->OnClick.Add(
      this, [=, this] { myRequest.Run([&] { OperPlayerFetchSpray::DoOperation(myImage->FileName, answered); }); });
  // After a broken link the player's new record tells whether the purchase has arrived.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (myImage && MeManager::MainPlayer()) Init(myImage);
  });
}

// A spray that the player has bought and then deleted can be had again for nothing: that is what myGetBtn does.
void BuySprayUI::Init(const Ref<ImageInfo>& image) {
  myImage = image;
  bool bought = Me().HasBuySpray(image->FileName);
  bool owned = bool(Me().GetImageInfo(image->FileName));
  bool canGetBack = bought && !owned;
  Parts::Show(myBuyUI, image->ForSale && image->PlayerId != Me().Id);
  Parts::Show(myHasOwnObj, owned);
  Parts::Show(myHasBuyObj, canGetBack);
  Parts::Show(myGetBtn, canGetBack);
  Parts::Show(myBuyBtn, !bought);
  Parts::Show(myPriceText, !bought);
  Parts::SetText(myPriceText, ToText(image->Price));
}

void BuySprayUI::Answered(int32_t errCode) {
  if (errCode == ErrCode::PLAYER_SPRAY_PRICE_NEED_UPDATE || errCode == ErrCode::PLAYER_BUY_SPRAY_CLOSE) FetchOffer();
  if (errCode != 0) return MessageDialog::Popup(errCode);
  Init(myImage);
}

// The author has changed or ended his offer since the spray was listed. Shows the present one.
void BuySprayUI::FetchOffer() {
  auto fetched = [this, image = myImage](const PlayerDetailGetResponse& rep) {
    auto& sprays = rep.Info->Sprays;
    auto present = std::ranges::find_if(sprays, [&](auto& spray) { return spray->FileName == image->FileName; });
    image->ForSale = present != sprays.end() && (*present)->ForSale;
    if (image->ForSale) image->Price = (*present)->Price;
    if (image == myImage) Init(image);
  };
  OperPlayerGetStangerDetail::DoOperation(myImage->PlayerId, {this, fetched});
}

void LikeSprayBtn::Created() { myButton->OnClick.Add(this, &LikeSprayBtn::Click); }

void LikeSprayBtn::Init(const Ref<ImageInfo>& info) {
  if (myImageInfo) myImageInfo->OnLikeUpdate.RemoveAll(this);
  myImageInfo = info;
  myImageInfo->OnLikeUpdate.Add(this, &LikeSprayBtn::Refresh);
  Refresh();
}

void LikeSprayBtn::Refresh() { myLikeText->text = ToText(myImageInfo->Like); }

void LikeSprayBtn::Click() {
  // The button may show another spray by the time the reply comes.
  auto done = [liked = myImageInfo] {
    ++liked->Like;
    liked->OnLikeUpdate();
  };
  myRequest.Run([&] { OperPlayerSprayLike::DoOperation(myImageInfo->PlayerId, myImageInfo->FileName, done); });
}

#pragma once
// A spray in a list: a drawing on this device (LocalImageItem), or an uploaded one (RemoteImageItem). On an uploaded
// one there can be buttons to sell, buy and like it.

#include "core/callback.h"
#include "engine/draw/bitmap.h"
#include "engine/ui/buttons.h"
#include "ui/controls/single_request.h"

class RemoteIcon;
struct ImageInfo;

class LocalImageItem : public Component {
 public:
  void Init(const Text& fileName);
  const Text& FileName() const { return myFileName; }
  const Bitmap& Pixels() const { return myPixels; }  // empty if the file holds no picture
  COMPONENT(LocalImageItem, Component, myRawImage)

 private:
  Text myFileName;
  Weak<RawImage> myRawImage;
  Bitmap myPixels;
};

// Shows the spray's price and sales if it is in its author's own list, and else who drew it.
class SpraySellUI : public Component {
 public:
  static constexpr int32_t kMainPlayer = -1;                // in place of his id
  void Init(const Ref<ImageInfo>& image, int32_t ownerId);  // `ownerId`: whose list it is
  void Created() override;
  COMPONENT(SpraySellUI, Component, myPriceText, myAuthorText, mySellCountText, myPrivateObj, myModifyPriceBtn2,
            myInfoBtn, Optional, myModifyPriceBtn)

 private:
  void Refresh();
  void Modify();
  Weak<Label> myPriceText, myAuthorText, mySellCountText;
  Weak<Node> myPrivateObj;
  Weak<Button> myModifyPriceBtn, myModifyPriceBtn2, myInfoBtn;
  Ref<ImageInfo> myImage;
  int32_t myOwnerId = 0;
  CallbackOwner myShown;
};

class SpraySellPriceText : public Component {
 public:
  void Init(const Ref<ImageInfo>& image);
  void Created() override;
  COMPONENT(SpraySellPriceText, Component, myPrice)

 private:
  Ref<ImageInfo> myImage;
  Weak<Label> myPrice;
};

class BuySprayUI : public Component {
 public:
  void Init(const Ref<ImageInfo>& image);
  void Created() override;
  COMPONENT(BuySprayUI, Component, myBuyUI, myBuyBtn, myGetBtn, myHasBuyObj, myHasOwnObj, myPriceText)

 private:
  void Answered(int32_t errCode);
  void FetchOffer();
  Weak<Node> myBuyUI, myHasBuyObj, myHasOwnObj;
  Weak<Button> myBuyBtn, myGetBtn;
  Weak<Label> myPriceText;
  Ref<ImageInfo> myImage;
  SingleRequest myRequest;
};

class LikeSprayBtn : public Component {
 public:
  void Init(const Ref<ImageInfo>& info);
  void Created() override;
  COMPONENT(LikeSprayBtn, Component, myButton, myLikeText)

 private:
  void Refresh();
  void Click();
  Weak<Button> myButton;
  Weak<Label> myLikeText;
  Ref<ImageInfo> myImageInfo;
  SingleRequest myRequest;
};

class RemoteImageItem : public Component {
 public:
  Event<> OnInit;  // The item shows another image.
  void Init(const Ref<ImageInfo>& info);
  const Ref<ImageInfo>& Info() const { return myImageInfo; }
  COMPONENT(RemoteImageItem, Component, myRemoteIcon, Optional, myReviewObj, myReviewText, myLikeText, mySellUI,
            myBuyUI, mySellText)

 private:
  Weak<RemoteIcon> myRemoteIcon;
  Weak<Node> myReviewObj;
  Weak<Label> myReviewText, myLikeText;
  Weak<SpraySellUI> mySellUI;
  Weak<BuySprayUI> myBuyUI;
  Weak<SpraySellPriceText> mySellText;
  Ref<ImageInfo> myImageInfo;
};

// The window with one of the player's uploaded sprays in large, and the buttons for it.
class RemoteSprayMenuPanel : public Component {
 public:
  void Init(const ImageInfo& imageInfo);
  COMPONENT(RemoteSprayMenuPanel, Component, myImage)

 private:
  Weak<RemoteIcon> myImage;
};

#pragma once
// One spray in a list, drawn or stored, and the parts of the market on it. A template may leave out any of those.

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
  const Bitmap& Pixels() const { return myPixels; }  // none where its file holds no picture
  COMPONENT(LocalImageItem, Component, myRawImage)

 private:
  Text myFileName;
  Weak<RawImage> myRawImage;
  Bitmap myPixels;
};

// To its author what it costs and how often it was sold, to others who drew it.
class SpraySellUI : public Component {
 public:
  void Init(const Ref<ImageInfo>& image, int32_t ownerId);  // of the list; -1 is the player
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
  void Init(const ImageInfo& image);
  COMPONENT(SpraySellPriceText, Component, myPrice)

 private:
  Weak<Label> myPrice;
};

class BuySprayUI : public Component {
 public:
  void Init(const Ref<ImageInfo>& image);
  void Created() override;
  COMPONENT(BuySprayUI, Component, myBuyUI, myBuyBtn, myGetBtn, myHasBuyObj, myHasOwnObj, myPriceText)

 private:
  void Answered(int32_t errCode);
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
  Event<> OnInit;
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

// A stored spray in large.
class RemoteSprayMenuPanel : public Component {
 public:
  void Init(const ImageInfo& imageInfo);
  COMPONENT(RemoteSprayMenuPanel, Component, myImage)

 private:
  Weak<RemoteIcon> myImage;
};

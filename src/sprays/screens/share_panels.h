#pragma once
// The windows by which a player shares: a preview of the picture, then the choice of the app.

#include "core/callback.h"
#include "engine/ui/buttons.h"

class RemoteIcon;
enum class ShareType : int32_t;

class SharePanel : public Component {
 public:
  // Lets the player choose an app, and shares the encoded picture there. `data` tells what it shows, such as a hero's
  // id.
  static void Share(std::string image, std::string thumb, ShareType shareType, const Text& data);
  static void ShareGame();  // The same with one of the game's posters.
  void Init(Callback<void(const Text& channel)> callback) { myChooseCallback = std::move(callback); }
  void OnClose() { myChooseCallback = {}; }
  void Created() override;
  MESSAGES(OnClose)
  COMPONENT(SharePanel, Component, myWeixinSessionBtn, myWeixinTimelineBtn, myQQFriendBtn, myQZoneBtn)

 private:
  Weak<Button> myWeixinSessionBtn, myWeixinTimelineBtn, myQQFriendBtn, myQZoneBtn;
  Callback<void(const Text&)> myChooseCallback;
};

// The layout of a picture to be shared. It isn't on the screen, but draws itself into a texture.
class ShareRenderObj : public Component {
 public:
  Ref<Texture> target;  // the texture; nothing is drawn while it is null
  static constexpr LateStep kLateStep = LateStep::Layout;
  void LateFrame() override;
  COMPONENT(ShareRenderObj, Component, myImage, myQRCode, myQRCodeObj)

 protected:
  void Show(const Ref<Texture>& tex, ShareType shareType);

 private:
  Weak<RawImage> myImage, myQRCode;
  Weak<Node> myQRCodeObj;
};

// The same with the player's head, name and id.
class RenderPlayerIdObj : public ShareRenderObj {
 public:
  void Init(const Ref<Texture>& tex, ShareType shareType);
  COMPONENT(RenderPlayerIdObj, ShareRenderObj, myNameText, myIcon, myPlayerIdText)

 private:
  Weak<Label> myNameText, myPlayerIdText;
  Weak<RemoteIcon> myIcon;
};

// A window that shows the picture before it is shared. The layout that draws it goes with the window.
class SharePreview : public Component {
 public:
  void OnClose();
  void Created() override;
  MESSAGES(OnClose)
  COMPONENT(SharePreview, Component, myRawImage, myShareBtn, Optional, myRenderObj)

 protected:
  // Makes a copy of a layout, which draws a picture of this size (pixels), and shows that picture. Returns the copy.
  Node& RenderPicture(const Node& shape, int width, int height);
  virtual void Send(const Bitmap&) {}  // The player has pressed "Share".
  Weak<RawImage> myRawImage;
  Weak<Button> myShareBtn;
  Weak<Node> myRenderObj, myObj;
};

class ShareHeroPanel : public SharePreview {
 public:
  void InitShareCharacter(int32_t characterId);  // a hero or a skin
  void InitSpysies();                            // a fixed picture
  // An event's postcard; `data` is the event's id.
  void InitCelebration(const Text& data, const Ref<Texture>& texture2D);
  COMPONENT(ShareHeroPanel, SharePreview, myRenderObj2, myRenderObj3)

 private:
  void Send(const Bitmap& picture) override;
  Weak<Node> myRenderObj2, myRenderObj3;
  ShareType myShareType{};
  Text myShareData;
};

class ShareSprayPanel : public SharePreview {
 public:
  void Init(const Ref<Texture>& tex, const Text& sprayName);
  COMPONENT(ShareSprayPanel, SharePreview)

 private:
  void Send(const Bitmap& picture) override;
  Text mySprayName;
};

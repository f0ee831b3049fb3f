#include "sprays/screens/spray_wall.h"

#include "account/player_info_manager.h"
#include "account/screens/player_icon.h"
#include "core/const.h"
#include "engine/register.h"
#include "social/records.h"
#include "social/relation_requests.h"
#include "sprays/records.h"
#include "sprays/screens/spray_items.h"
#include "sprays/spray_requests.h"
#include "ui/controls/toggles.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/parts.h"
#include "ui/windows/window_buttons.h"

using Sprays = List<Ref<ImageInfo>>;

static bool IsShown(const Ref<ImageInfo>& image) {
  return image && image->ImageType == ImageType::Spray && image->State == ImageState::Pass &&
         !Const::DEF_SPRAY.contains(image->FileName);
}

static void Fill(RemoteImageItem& unit, const Sprays& sprays) {
  UIUtils::FillList(unit, sprays, [](RemoteImageItem& item, const Ref<ImageInfo>& image) {
    item.Init(image);
    Ptr(item.node->GetBelow<LikeSprayBtn>(true))->Init(image);
    if (auto* author = item.node->GetBelow<SprayAuthor>(true)) author->Init(image->PlayerId);
  });
}

// With one request for all of them.
static void WithAuthors(const Sprays& sprays, Callback<void(const PlayerInfoManager::Infos&)> then) {
  List<int32_t> authors;
  for (auto& image : sprays)
    if (!authors.contains(image->PlayerId)) authors.push_back(image->PlayerId);
  PlayerInfoManager::GetInfos(authors, std::move(then));
}

REGISTER_COMPONENT(SprayListPanel)

void SprayListPanel::Init(int32_t playerId, const Sprays& info) {
  Sprays shown;
  for (auto& image : info)
    if (IsShown(image) && (image->PlayerId == playerId) == myIsOwn && shown.Count() < myInitCount)
      shown.push_back(image);
  Fill(*myItemPrefab, shown);
  myEmptyObj->SetActive(shown.empty());
}

// ---- the wall

class SprayWallIconWrap : public Component {  // one row
 public:
  int32_t myInitCount = 4;
  void Init(const Sprays& showList) { Fill(*myUnitPrefab, showList); }
  COMPONENT(SprayWallIconWrap, Component, myInitCount, myUnitPrefab)

 private:
  Weak<RemoteImageItem> myUnitPrefab;
};
REGISTER_COMPONENT(SprayWallIconWrap)

class SprayScrollRect : public Component {
 public:
  void Init(const Sprays& info);
  COMPONENT(SprayScrollRect, Component, myScrollRect, myEmptyObj)

 private:
  Weak<FreeSizeScrollRect> myScrollRect;
  Weak<Node> myEmptyObj;
  List<Sprays> myData;
};
REGISTER_COMPONENT(SprayScrollRect)

void SprayScrollRect::Init(const Sprays& info) {
  int32_t length = Ptr(node->GetBelow<SprayWallIconWrap>(true))->myInitCount;
  myData.clear();
  for (auto& image : info)
    if (IsShown(image))
      (myData.empty() || myData.back().Count() >= length ? myData.emplace_back() : myData.back()).push_back(image);
  myEmptyObj->SetActive(myData.empty());
  myScrollRect->OnFillData = [this](Node& row, int index) { Ptr(row.Get<SprayWallIconWrap>())->Init(myData[index]); };
  myScrollRect->Init(myData.Count());
}

class SprayWallPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(SprayWallPanel, Component, myListUI)

 private:
  Weak<SprayScrollRect> myListUI;
};
REGISTER_COMPONENT(SprayWallPanel)

void SprayWallPanel::OnOpen() {
  OperPlayerSprayWall::DoOperation({this, [this](Sprays list) {
                                      list.erase(std::remove_if(list.begin(), list.end(), std::not_fn(IsShown)),
                                                 list.end());
                                      WithAuthors(list, {this, [=, this] { myListUI->Init(list); }});
                                    }});
}

// ---- reporting one

class SprayAccusationPanel : public Component {
 public:
  void Init(int32_t playerId, const Text& fileName);
  void Created() override;
  COMPONENT(SprayAccusationPanel, Component, myToggleGroup, myReasons, mySubmitBtn)

 private:
  void Submit();
  Weak<ToggleGroupDispatcher> myToggleGroup;
  List<AccusationReason> myReasons;  // of its toggles
  Weak<Button> mySubmitBtn;
  int32_t myPlayerId = 0;
  Text mySprayFileName;
};
REGISTER_COMPONENT(SprayAccusationPanel)

void SprayAccusationPanel::Created() { mySubmitBtn->OnClick.Add(this, &SprayAccusationPanel::Submit); }

void SprayAccusationPanel::Init(int32_t playerId, const Text& fileName) {
  myPlayerId = playerId, mySprayFileName = fileName;
  mySubmitBtn->interactable = true;
  myToggleGroup->SetCurrentSelect(nullptr);
}

void SprayAccusationPanel::Submit() {
  auto* reason = myToggleGroup->CurrentSelect();
  if (!reason) return MessageDialog::Popup(LanguageManager::GetText("select_accusation_type"));
  mySubmitBtn->interactable = false;
  auto answered = [this](int32_t errCode) {
    WindowManager::Instance()->Close(*node);
    errCode ? MessageDialog::Popup(errCode) : MessageDialog::Popup(LanguageManager::GetText("accusation_success"));
  };
  OperPlayerSubmitAccusation::DoOperation(myPlayerId, false, 0, 0, myReasons[reason->SiblingIndex()], mySprayFileName,
                                          {this, answered});
}

class SprayAccusationBtn : public WindowBtn {
 public:
  void Init(int32_t playerId, const Text& fileName) { myPlayerId = playerId, mySprayFileName = fileName; }
  COMPONENT(SprayAccusationBtn, WindowBtn)
  void Click() override { WindowManager::Open<SprayAccusationPanel>()->Init(myPlayerId, mySprayFileName); }
  int32_t myPlayerId = 0;
  Text mySprayFileName;
};
REGISTER_COMPONENT(SprayAccusationBtn)

// ---- one of them in large

class SprayInfoPanel : public Component {
 public:
  void Init(const Ref<ImageInfo>& imageInfo, const PlayerBriefInfo& playerInfo);
  COMPONENT(SprayInfoPanel, Component, mySpray, myAuthor, myLikeBtn, myBuySprayUI, myAccusationBtn)

 private:
  Weak<RemoteIcon> mySpray;
  Weak<SprayAuthor> myAuthor;
  Weak<LikeSprayBtn> myLikeBtn;
  Weak<BuySprayUI> myBuySprayUI;
  Weak<SprayAccusationBtn> myAccusationBtn;
};
REGISTER_COMPONENT(SprayInfoPanel)

void SprayInfoPanel::Init(const Ref<ImageInfo>& imageInfo, const PlayerBriefInfo& playerInfo) {
  mySpray->ClearIconTexture();
  mySpray->Init(imageInfo->FileName);
  myAuthor->Fill(playerInfo);
  myLikeBtn->Init(imageInfo);
  if (myAccusationBtn) myAccusationBtn->Init(playerInfo.Id, imageInfo->FileName);
  bool offered = imageInfo->ForSale && imageInfo->PlayerId != MeManager::MainPlayer()->Id;
  Parts::Show(myBuySprayUI, offered);
  if (myBuySprayUI && offered) myBuySprayUI->Init(imageInfo);
}

class SprayWallUnitClickMsg : public WindowBtn {
  COMPONENT(SprayWallUnitClickMsg, WindowBtn)
  void Click() override;
};
REGISTER_COMPONENT(SprayWallUnitClickMsg)

void SprayWallUnitClickMsg::Click() {
  auto image = Ptr(node->GetAbove<RemoteImageItem>())->Info();
  PlayerInfoManager::GetInfo(image->PlayerId, {this, [=](const Ref<PlayerBriefInfo>& author) {
                                                 if (author)
                                                   WindowManager::Open<SprayInfoPanel>()->Init(image, *author);
                                               }});
}

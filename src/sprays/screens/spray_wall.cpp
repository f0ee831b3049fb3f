#include "sprays/screens/spray_wall.h"

#include "account/player_info_manager.h"
#include "account/screens/player_icon.h"
#include "engine/register_component.h"
#include "protocol/const.h"
#include "social/records.h"
#include "social/relation_requests.h"
#include "social/screens/friends_screens.h"
#include "social/screens/reports.h"
#include "sprays/records.h"
#include "sprays/screens/spray_items.h"
#include "sprays/spray_requests.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_opening.h"

using Sprays = List<Ref<ImageInfo>>;

static bool IsShown(const Ref<ImageInfo>& image) {
  // `Pass` means that the drawing was checked and allowed. Sprays that come with the game are left out, as they have no
  // author who could be liked or looked up.
  return image && image->ImageType == ImageType::Spray && image->State == ImageState::Pass && image->PlayerId > 0 &&
         !Const::DEF_SPRAY.contains(image->FileName);
}

// Shows the sprays in copies of `unit`. Their authors' names must be fetched first, so they are shown a little later.
// By then an item may show another spray: that is why it is asked again.
static void Fill(RemoteImageItem& unit, const Sprays& sprays) {
  List<int32_t> authors = Empty;
  List<std::pair<Weak<RemoteImageItem>, Weak<FriendsUnit>>> waiting;
  UIUtils::FillList(unit, sprays, [&](RemoteImageItem& item, const Ref<ImageInfo>& image) {
    item.Init(image);
    item.node->GetBelow<LikeSprayBtn>(/*includeInactive=*/true)->Init(image);
    auto author = item.node->GetBelow<FriendsUnit>(/*includeInactive=*/true);
    if (!author) return;
    author->node->SetActive(false);
    waiting.emplace_back(&item, author);
    if (!authors.contains(image->PlayerId)) authors.push_back(image->PlayerId);
  });
  PlayerInfoManager::GetInfos(authors, [waiting](const PlayerInfoManager::Infos& infos) {
    for (auto& [item, author] : waiting) {
      for (auto& info : infos) {
        if (author && item->Info()->PlayerId == info->Id) {
          author->node->SetActive(true);
          author->Fill(info, /*isFans=*/false);  // tells what the author does now, not when he was last seen
        }
      }
    }
  });
}

REGISTER_COMPONENT(SprayListPanel)

// Shows the sprays that the player has drawn or, without myIsOwn, those that he has bought; myInitCount at most.
void SprayListPanel::Init(int32_t playerId, const Sprays& info) {
  Sprays shown;
  for (auto& image : info) {
    if (IsShown(image) && (image->PlayerId == playerId) == myIsOwn && shown.Count() < myInitCount)
      shown.push_back(image);
  }
  Fill(*myItemPrefab, shown);
  myEmptyObj->SetActive(shown.empty());
}

// ---- the wall

// One row of the wall.
class SprayWallIconWrap : public Component {
 public:
  int32_t myInitCount = 4;  // sprays in a row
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
  List<Sprays> myData;  // by row
};
REGISTER_COMPONENT(SprayScrollRect)

void SprayScrollRect::Init(const Sprays& info) {
  int32_t spraysPerRow = node->GetBelow<SprayWallIconWrap>(/*includeInactive=*/true)->myInitCount;
  myData.clear();
  for (auto& image : info) {
    if (!IsShown(image)) continue;
    if (myData.empty() || myData.back().Count() >= spraysPerRow) myData.emplace_back();
    myData.back().push_back(image);
  }
  myEmptyObj->SetActive(myData.empty());
  myScrollRect->OnFillData = [this](Node& row, int index) { row.Get<SprayWallIconWrap>()->Init(myData[index]); };
  myScrollRect->Init(myData.Count());
}

class SprayWallPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(SprayWallPanel, Component, myListUI)

 private:
  Weak<SprayScrollRect> myListUI;
  bool myIsLoaded = false;
};
REGISTER_COMPONENT(SprayWallPanel)

void SprayWallPanel::OnOpen() {
  // The link may have been lost before the reply came. When it is back, the player gets a new record. A wall that has
  // come is left alone then, as a new one would begin at the top again.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && !myIsLoaded) OnOpen();
  });
  myIsLoaded = false;
  OperPlayerSprayWall::DoOperation({this, [this](auto& sprays) {
                                      myIsLoaded = true;
                                      myListUI->Init(sprays);
                                    }});
}

// ---- reporting one

class SprayAccusationPanel : public Component {
 public:
  void Init(int32_t playerId, const Text& fileName);
  void Created() override;
  COMPONENT(SprayAccusationPanel, Component, myToggleGroup, mySubmitBtn)

 private:
  void Submit();
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Button> mySubmitBtn;
  int32_t myPlayerId = 0;
  Text mySprayFileName;
};
REGISTER_COMPONENT(SprayAccusationPanel)

void SprayAccusationPanel::Created() { mySubmitBtn->OnClick.Add(this, &SprayAccusationPanel::Submit); }

void SprayAccusationPanel::Init(int32_t playerId, const Text& fileName) {
  myPlayerId = playerId;
  mySprayFileName = fileName;
  mySubmitBtn->interactable = true;
  myToggleGroup->SetCurrentSelect(nullptr);
}

void SprayAccusationPanel::Submit() {
  auto* reason = myToggleGroup->CurrentSelect();
  if (!reason) return Prompts::Tell("select_accusation_type");
  mySubmitBtn->interactable = false;
  auto answered = [close = Prompts::WindowCloser(*this)](int32_t errCode) {
    close();  // also when the server refuses: each opening of the window is for one report
    if (errCode != 0) return MessageDialog::Popup(errCode);
    Prompts::Tell("accusation_success");
  };
  OperPlayerSubmitAccusation::DoOperation(myPlayerId, /*isRobot=*/false, /*gameId=*/0, /*gameClassId=*/0,
                                          reason->Get<AccusationReasonItem>()->myReason, mySprayFileName,
                                          {this, answered});
}

class SprayAccusationBtn : public WindowBtn {
 public:
  void Init(int32_t playerId, const Text& fileName) {
    myPlayerId = playerId;
    mySprayFileName = fileName;
  }
  COMPONENT(SprayAccusationBtn, WindowBtn)

 private:
  void Click() override { WindowManager::Open<SprayAccusationPanel>()->Init(myPlayerId, mySprayFileName); }
  int32_t myPlayerId = 0;
  Text mySprayFileName;
};
REGISTER_COMPONENT(SprayAccusationBtn)

// ---- one of them in large

class SprayInfoPanel : public Component {
 public:
  void Init(const Ref<ImageInfo>& imageInfo, const Ref<PlayerBriefInfo>& playerInfo);
  COMPONENT(SprayInfoPanel, Component, mySpray, myFriendUnit, myLikeBtn, myBuySprayUI, myAccusationBtn)

 private:
  Weak<RemoteIcon> mySpray;
  Weak<FriendsUnit> myFriendUnit;
  Weak<LikeSprayBtn> myLikeBtn;
  Weak<BuySprayUI> myBuySprayUI;
  Weak<SprayAccusationBtn> myAccusationBtn;
};
REGISTER_COMPONENT(SprayInfoPanel)

void SprayInfoPanel::Init(const Ref<ImageInfo>& imageInfo, const Ref<PlayerBriefInfo>& playerInfo) {
  mySpray->ClearIconTexture();
  mySpray->Init(imageInfo->FileName);
  myFriendUnit->Fill(playerInfo, /*isFans=*/false);
  myLikeBtn->Init(imageInfo);
  if (myAccusationBtn) myAccusationBtn->Init(playerInfo->Id, imageInfo->FileName);
  if (myBuySprayUI) myBuySprayUI->Init(imageInfo);  // hides itself if the spray isn't for sale
}

class SprayWallUnitClickMsg : public WindowBtn {
 public:
  COMPONENT(SprayWallUnitClickMsg, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(SprayWallUnitClickMsg)

void SprayWallUnitClickMsg::Click() {
  auto image = node->GetAbove<RemoteImageItem>()->Info();
  auto open = [=](const Ref<PlayerBriefInfo>& author) { WindowManager::Open<SprayInfoPanel>()->Init(image, author); };
  PlayerInfoManager::GetInfo(image->PlayerId, {WindowOpening::UntilClosed(*this), open});
}

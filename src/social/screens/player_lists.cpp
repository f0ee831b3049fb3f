// The players who are near, and those who are blocked.

#include "account/ask_again.h"
#include "account/player_requests.h"
#include "device/device_manager.h"
#include "device/permissions.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"
#include "social/friends_manager.h"
#include "social/location_manager.h"
#include "social/relation_requests.h"
#include "social/screens/player_card.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"

class PlayerLocationNearItem : public PlayerRow {
 public:
  void Fill(const Ref<PlayerBriefInfo>& info, const PlayerNear& near, bool isFollowed);
  void Created() override;
  COMPONENT(PlayerLocationNearItem, PlayerRow, myDistance, myFollowedObj, myFollowBtn)

 private:
  void Refresh(bool followed) {
    Parts::Show(myFollowedObj, followed);
    Parts::Show(myFollowBtn, !followed);
  }
  void HandleOnClick();

  Weak<Label> myDistance;
  Weak<Node> myFollowedObj;
  Weak<Button> myFollowBtn;
};

void PlayerLocationNearItem::Created() {
  auto followed = [this] {
    Refresh(/*followed=*/true);
    SecondTapCover::Start();  // The button is hidden now, and a second tap would open the player's card.
  };
  // If the row shows another player when the reply comes, `followed` isn't called.
  myFollowBtn->OnClick.Add(this, [this, followed] { Follow({myShown.CurrentOwner(), followed}); });
  node->Get<Button>()->OnClick.Add(this, &PlayerLocationNearItem::HandleOnClick);
}

void PlayerLocationNearItem::Fill(const Ref<PlayerBriefInfo>& info, const PlayerNear& near, bool isFollowed) {
  Show(info);
  myDistance->text = near.Distance > 1000
                         ? LanguageManager::GetText("Location.distance.kilometer", std::trunc(near.Distance / 1000))
                         : LanguageManager::GetText("Location.distance.meter", std::trunc(near.Distance));
  Refresh(isFollowed);
}

void PlayerLocationNearItem::HandleOnClick() {
  if (IsMe()) return;
  // On the card he can follow the other player, or cease to. This row then shows it as well.
  auto listen = [this](PlayerInfoPanel& card) {
    card.OnFollowStatusChanged.Add(myShown.CurrentOwner(),
                                   [this, id = myPlayerInfo->Id](int32_t playerId, bool followed) {
                                     if (playerId == id) Refresh(followed);
                                   });
  };
  PlayerInfoPanel::Open(myPlayerInfo, {myShown.CurrentOwner(), listen});
}

class NearListPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(NearListPanel, Component, myScrollGrid, myItemPrefab, myEmptyObj, myWaiting)

 private:
  using Rows = List<std::pair<Ref<PlayerBriefInfo>, Ref<PlayerNear>>>;
  void Permitted(const Text& permission, bool allow, bool shouldShowReason);
  void AskWhoIsNear();
  Routine Fetch();
  void Found(const PlayerGetLocationNearResponse& rep);
  void Show(const Rows& rows, const List<int32_t>& followed);
  void RefreshRows();

  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab, myEmptyObj;
  Weak<Node> myWaiting;  // what is seen while the device looks for its place
  Rows myShowList;
  List<int32_t> myFollowList;
  CallbackOwner myLoad;  // Its callbacks are dropped when the list is loaded anew.
};

void NearListPanel::Created() {
  myScrollGrid->OnFillItem.Add(this, [this](int index, Node& row) {
    auto& [info, near] = myShowList[index];
    row.Get<PlayerLocationNearItem>()->Fill(info, *near, myFollowList.contains(info->Id));
  });
  // The player has begun or ceased to follow somebody, also by a row of this list. `Follower` names the list of those
  // whom he follows.
  MyEventManager::OnFriendAdd.Add(this, [this](auto& item, FriendState state) {
    if (state != FriendState::Follower) return;
    myFollowList.push_back(item->PlayerId);
    RefreshRows();
  });
  MyEventManager::OnFriendRemove.Add(this, [this](int32_t playerId, FriendState state) {
    if (state != FriendState::Follower) return;
    myFollowList.Remove(playerId);
    RefreshRows();
  });
}

// In the next frame, as a row that has just asked to follow its player waits for its own answer still.
void NearListPanel::RefreshRows() {
  if (IsActive()) After(0, [this] { myScrollGrid->RefreshGrid(); });
}

void NearListPanel::Enabled() {
  myWaiting->SetActive(false);  // The player may have closed the window while it waited.
  DeviceManager::Instance().RequestPermission(DeviceManager::ACCESS_LOCATION, {this, &NearListPanel::Permitted});
}

void NearListPanel::Permitted(const Text&, bool allow, bool shouldShowReason) {
  if (allow) return AskWhoIsNear();
  ExplainMissingPermission("location", shouldShowReason);
}

void NearListPanel::AskWhoIsNear() {
  AskAgainWhenBack(*this, &NearListPanel::AskWhoIsNear);  // if the link is lost before the answer has come
  Run(Fetch());
}

Routine NearListPanel::Fetch() {
  // So many seconds may pass until the device knows. If it fails, LocationManager tells the player why.
  constexpr int kLongestWait = 20;
  for (int secondsLeft = kLongestWait; secondsLeft > 0; --secondsLeft) {
    if (auto location = LocationManager::Instance()->GetLocation()) {
      myWaiting->SetActive(false);
      co_return OperPlayerGetLocationNear::DoOperation(location,
                                                       {myLoad.NewOwner(), [this](auto& rep) { Found(rep); }});
    }
    myWaiting->SetActive(LocationManager::Instance()->IsLooking());
    co_await Seconds(1);
  }
  myWaiting->SetActive(false);
}

// The server has told who is near, and how far away. The list also needs the players' cards, and which of them the
// player follows.
void NearListPanel::Found(const PlayerGetLocationNearResponse& rep) {
  auto nearest = rep.NearList;
  std::stable_sort(nearest.begin(), nearest.end(), [](auto& a, auto& b) { return a->Distance < b->Distance; });
  List<int32_t> ids = Empty;  // Without `= Empty` a list without ids would be sent as null.
  Map<int32_t, Ref<PlayerNear>> byId;
  for (auto& near : nearest) {
    ids.push_back(near->PlayerId);
    byId[near->PlayerId] = near;
  }
  auto known = [=, this](const PlayerInfos& infos) {
    Rows rows;
    for (auto& info : infos) rows.emplace_back(info, byId.at(info->Id));
    OperPlayerGetMultiRelation::DoOperation(
        ids, {myLoad.CurrentOwner(), [=, this](auto& followed) { Show(rows, followed); }});
  };
  OperPlayerGetInfo::DoOperation(ids, {myLoad.CurrentOwner(), known});  // gives them in the order of `ids`
}

void NearListPanel::Show(const Rows& rows, const List<int32_t>& followed) {
  myShowList = rows;
  myFollowList = followed;
  myEmptyObj->SetActive(rows.empty());
  myScrollGrid->MyScrollRect()->SetNormalizedPosition({0, 1});  // the top
  myScrollGrid->Init(*myItemPrefab, rows.Count());
}

class PlayerBlockItem : public PlayerRow {
 public:
  void Fill(const Ref<PlayerBriefInfo>& info, Callback<void()> onRefresh);
  COMPONENT(PlayerBlockItem, PlayerRow, myBtn)

 private:
  Weak<Button> myBtn;
};

void PlayerBlockItem::Fill(const Ref<PlayerBriefInfo>& info, Callback<void()> onRefresh) {
  Show(info);
  auto unblocked = [onRefresh] {
    SecondTapCover::Start();  // The next player moves up to this place.
    onRefresh();
  };
  // It replaces the listener for the player whom this row showed before.
  myBtn->OnClick.Add(this, [id = info->Id, unblocked] { OperPlayerUnShield::DoOperation(id, unblocked); });
}

class PlayerBlockListPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(PlayerBlockListPanel, Component, myItemPrefab, myScrollGrid, myEnptyObj, myCountPerPage)

 private:
  void Load(const List<int32_t>& blockIdList, int32_t from);

  Weak<Node> myItemPrefab, myEnptyObj;
  Weak<ScrollGrid> myScrollGrid;
  int32_t myCountPerPage = 100;
  PlayerInfos blockInfoList;
  CallbackOwner myLoad;  // Its callbacks are dropped when the list is loaded anew.
};

void PlayerBlockListPanel::OnOpen() {
  AskAgainWhenBack(*this, &PlayerBlockListPanel::OnOpen);  // if the link is lost before the answer has come
  myScrollGrid->Clear();
  blockInfoList.clear();
  myEnptyObj->SetActive(false);
  // This runs at each opening. Add replaces the listener of the last one.
  myScrollGrid->OnFillItem.Add(this, [this](int index, Node& row) {
    // When the player unblocks somebody, the list is loaded anew.
    row.Get<PlayerBlockItem>()->Fill(blockInfoList[index], {this, &PlayerBlockListPanel::OnOpen});
  });
  OperPlayerGetBlockList::DoOperation({myLoad.NewOwner(), [this](const List<int32_t>& ids) { Load(ids, 0); }});
}

// Batch after batch; one that fails is left out.
void PlayerBlockListPanel::Load(const List<int32_t>& blockIdList, int32_t from) {
  if (from >= blockIdList.Count()) {
    myEnptyObj->SetActive(blockInfoList.empty());
    return myScrollGrid->Init(*myItemPrefab, blockInfoList.Count());
  }
  int32_t to = std::min(from + myCountPerPage, blockIdList.Count());
  auto request = New<PlayerInfoGetRequest>();
  request->IdList = {blockIdList.begin() + from, blockIdList.begin() + to};
  auto ended = [=, this](const Ref<PlayerInfoGetResponse>& rep) {  // `rep` is null if the request has failed.
    for (int32_t id : request->IdList)
      if (rep && rep->InfoList.contains(id)) blockInfoList.push_back(rep->InfoList.at(id));
    Load(blockIdList, to);  // the next batch, or the end
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_INFO_GET, request,
                          Callback<void(const Ref<PlayerInfoGetResponse>&)>(myLoad.CurrentOwner(), ended));
}

REGISTER_COMPONENT(PlayerLocationNearItem)
REGISTER_COMPONENT(NearListPanel)
REGISTER_COMPONENT(PlayerBlockItem)
REGISTER_COMPONENT(PlayerBlockListPanel)

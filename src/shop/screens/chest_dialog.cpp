#include "shop/screens/chest_dialog.h"

#include "account/me.h"
#include "collection/screens/item_views.h"
#include "lobby/lobby_ui_root.h"
#include "shop/chest_manager.h"
#include "shop/screens/chest_panels.h"
#include "shop/shop_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

REGISTER_COMPONENT(ChestRewardDialog)

// Null, and an error line with the name of the function that asks, for an unknown chest.
static Ptr<const ChestInfo> FindOrLog(int32_t chestId, std::string_view asker) {
  auto chest = ChestManager::GetChestInfo(chestId);
  if (!chest) LogUtils::Error("{} chestInfo == null, id={}", asker, chestId);
  return chest;
}

static bool IsVoucherChest(int32_t chestId) {
  auto chest = ChestManager::GetChestInfo(chestId);
  return chest && chest->SubType == ChestSubType::Voucher;
}

void ChestRewardDialog::ShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count) {
  auto chest = FindOrLog(chestId, "ShowChestOpenResult");
  auto lobby = LobbyUIRoot::Instance();
  // Outside the lobby nothing is shown. The player has the rewards in any case.
  if (!chest || !lobby) return;
  if (chest->Model.empty())  // There is nothing that could be seen opening.
    LobbyUIRoot::PopupRewardInQueue(rewardList);
  else
    lobby->PopupOpenChestResultInQueue({.ChestId = chestId, .RewardList = rewardList, .Count = count});
}

// Chooses the window: the machine for vouchers has one of its own, what was in a chest of the kind Voucher is only
// listed, and many rewards are shown in waves, as nobody wants to see them one by one.
void ChestRewardDialog::DoShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count) {
  constexpr size_t kMostOneByOne = 9;  // rewards for each of which the player would tap once
  auto chest = FindOrLog(chestId, "ShowChestOpenResult");
  if (!chest) return;
  if (chest->SubType == ChestSubType::NiuDan)
    WindowManager::Open<NiuDanRewardPanel>()->Init(chestId, rewardList);
  else if (chest->SubType == ChestSubType::Voucher)
    LobbyUIRoot::PopupRewardInQueue(rewardList);
  else if (count <= 1 && rewardList.size() <= kMostOneByOne)
    WindowManager::Open<ChestRewardPanel>()->Init(chestId, rewardList);
  else
    WindowManager::Open<ChestMultiRewardPanel>()->Init(chestId, rewardList, count);
}

Text ChestRewardDialog::GetChestOpenBtnText(int32_t chestId, bool isBag) {
  if (!FindOrLog(chestId, "GetChestOpenBtnText") || !IsVoucherChest(chestId))
    return LanguageManager::GetText("open_chest");
  return LanguageManager::GetText(isBag ? "use_chest" : "confirm");
}

void ChestRewardDialog::Open(int32_t chestId, int32_t count, Callback<void()> opened) {
  auto show = [=](const Ref<PlayerOpenChestResponse>& rep, int32_t) {
    ShowChestOpenResult(chestId, rep->RewardList, /*count=*/1);  // Several are shown as one, with all that was in them.
    opened();
  };
  OperPlayerOpenChest::DoOperation(chestId, count, show, [](auto&, int32_t errCode) { ShowError(errCode); });
}

void ChestRewardDialog::Created() {
  myOpenBtn->OnClick.Add(this, &ChestRewardDialog::HandleOpen);
  // The link may have been lost after the server had opened the chest. The new record then no longer has it.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && !Me().ExistCollection(myChest)) Prompts::CloseWindowOf(*this);
  });
}

void ChestRewardDialog::Init(int32_t chest, int32_t count) {
  myChest = chest;
  myChestUI->Init(chest, /*count=*/1, /*showRedPoint=*/true);
  Parts::Show(myCountText, count > 1);
  Parts::SetText(myCountText, Format("x{0}", count));
  // The button opens a single chest. The others stay in the bag.
  bool leavesSome = count > 1 && !IsVoucherChest(chest);
  myOpenBtnText->text =
      leavesSome ? LanguageManager::GetText("shop_open_one") : GetChestOpenBtnText(chest, /*isBag=*/false);
  Parts::Show(myLaterBtn, !IsVoucherChest(chest));  // HandleOpen only closes the window then.
}

void ChestRewardDialog::HandleOpen() {
  if (!ChestManager::GetChestInfo(myChest)) return;
  if (IsVoucherChest(myChest)) return Prompts::CloseWindowOf(*this);  // The bag opens it.
  myRequest.Run([&] { Open(myChest, OperPlayerOpenChest::kNotFromShop, Prompts::WindowCloser(*this)); });
}

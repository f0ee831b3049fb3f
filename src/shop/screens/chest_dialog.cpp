#include "shop/screens/chest_dialog.h"

#include "account/me.h"
#include "collection/screens/item_views.h"
#include "lobby/lobby_ui_root.h"
#include "shop/chest_manager.h"
#include "shop/screens/chest_panels.h"
#include "shop/shop_requests.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(ChestRewardDialog)

static Ptr<const ChestInfo> FindOrLog(int32_t chestId, std::string_view asker) {
  auto chest = ChestManager::GetChestInfo(chestId);
  if (!chest) LogUtils::Error("{} chestInfo == null, id={}", asker, chestId);
  return chest;
}

void ChestRewardDialog::ShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count) {
  auto chest = FindOrLog(chestId, "ShowChestOpenResult");
  auto lobby = LobbyUIRoot::Instance();
  if (!chest || !lobby) return;
  chest->Model.empty() ? LobbyUIRoot::PopupRewardInQueue(rewardList)
                       : lobby->PopupOpenChestResultInQueue({chestId, rewardList, count});
}

void ChestRewardDialog::DoShowChestOpenResult(int32_t chestId, const Rewards& rewardList, int32_t count) {
  constexpr size_t kMostOneByOne = 9;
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
  auto chest = FindOrLog(chestId, "GetChestOpenBtnText");
  bool isVoucher = chest && chest->SubType == ChestSubType::Voucher;
  if (!isVoucher) return LanguageManager::GetText("open_chest");
  return LanguageManager::GetText(isBag ? "use_chest" : "confirm");
}

void ChestRewardDialog::Open(int32_t chestId, int32_t count, Callback<void()> opened) {
  auto show = [=](const Ref<PlayerOpenChestResponse>& rep, int32_t) {
    ShowChestOpenResult(chestId, rep->RewardList, 1);
    opened();
  };
  OperPlayerOpenChest::DoOperation(chestId, count, show, [](auto&, int32_t errCode) { ShowError(errCode); });
}

void ChestRewardDialog::Created() {
  myOpenBtn->OnClick.Add(this, &ChestRewardDialog::HandleOpen);
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {  // the reply that it is open may have been lost
    if (IsActive() && !Me().ExistCollection(myChest)) Prompts::CloseWindowOf(*this);
  });
}

void ChestRewardDialog::Init(int32_t chest) {
  myChestUI->Init(myChest = chest, 1, true);
  myOpenBtnText->text = GetChestOpenBtnText(chest, false);
}

void ChestRewardDialog::HandleOpen() {
  auto chest = ChestManager::GetChestInfo(myChest);
  if (!chest) return;
  Callback<void()> close(this, [this] { Prompts::CloseWindowOf(*this); });
  chest->SubType == ChestSubType::Voucher ? close() : myRequest.Run([&] { Open(myChest, 0, close); });
}

#include "settings/screens/network_diagnosis_page.h"

#include "net/network_acc.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(RevezaRow)
REGISTER_COMPONENT(RevezaPage)

// 0 is good, 1 is fair and 2 is bad. Grey: not measured.
Color RevezaRow::Status2Color(int32_t status) {
  const Color colors[] = {{0.35f, 0.83f, 0.37f, 1}, {1, 0.82f, 0.2f, 1}, {1, 0.33f, 0.3f, 1}};
  return status >= 0 && status < 3 ? colors[status] : Color{0.5f, 0.5f, 0.5f, 1};
}

void RevezaRow::Show(int32_t status, const Text& value, const Text& desc) {
  myStatusImage->color = Status2Color(status);
  myJumpText->text = value;
  myDescText->text = desc;
}

Text RevezaPage::GetJumpNetwork(int32_t kind) {
  constexpr const char* kNames[] = {"none", "2G", "3G", "4G", "wifi"};
  return kind >= 0 && kind < 5 ? kNames[kind] : "unknow";
}

void RevezaPage::Enabled() {
  myStartBtn->OnClick.Add(this, &RevezaPage::OnStartReveza);  // in place of the one from the last time
  constexpr int32_t kNotMeasured = -1;
  // "Not tested yet"
  for (auto* row : myWifiRoot->GetAll<RevezaRow>()) row->Show(kNotMeasured, "", LanguageManager::GetText("等待检测"));
  myWifiRoot->SetActive(true);
  my4GRoot->SetActive(false);
  myJumpNetworkText->text = LanguageManager::GetText("未知");                            // "Unknown"
  ShowStart(NetworkAcc::Instance() && NetworkAcc::Instance()->AccEnable(), "开始检测");  // "Start test"
}

void RevezaPage::Disabled() {
  myLastQueryCookie = "";
  if (auto acc = NetworkAcc::Instance()) acc->AbandonQuery();
}

void RevezaPage::ShowStart(bool possible, std::string_view caption) {
  UIUtils::EnableButton(*myStartBtn, possible);
  myStartText->text = LanguageManager::GetText(caption);
}

// Starts a test of the network. The service gives it a mark (cookie), by which its result is known.
void RevezaPage::OnStartReveza() {
  if (!myLastQueryCookie.empty()) return Prompts::Tell("查询中...");  // "A test is running..."
  LogUtils::Info("start kartin!!!");
  myLastQueryCookie = NetworkAcc::Instance()->QueryReveza(
      {this, [this](const Text& result) { OnGetResult(JsonUtils::FromJson<RevezaRet>(result)); }});
  // Without a mark none was started: a test still runs that the player began before he left this page and came back. He
  // reads "Too soon. Try again in a few seconds."
  if (myLastQueryCookie.empty()) return Prompts::Tell("过于频繁, 请稍等几秒再试");
  ShowStart(/*possible=*/false, "检测中...");  // "Testing..."
}

// Shows how good each stretch of the way to the servers is. The tag tells whether the result is of the latest test.
void RevezaPage::OnGetResult(const RevezaRet& ret) {
  if (!IsActive() || myLastQueryCookie.empty() || ret.tag != myLastQueryCookie) return;
  myLastQueryCookie = "";
  ShowStart(/*possible=*/true, "开始检测");                            // "Start test"
  if (ret.flag != 0) return Prompts::Tell("诊断结果: {0}", ret.desc);  // The test has failed: "Result: {0}".
  myJumpNetworkText->text = GetJumpNetwork(ret.jump_network);
  bool wifi = ret.jump_network == RevezaRet::kWifi;
  if (!wifi && ret.jump_network != RevezaRet::kMobile) return;  // For other networks there are no rows.
  myWifiRoot->SetActive(wifi);
  my4GRoot->SetActive(!wifi);

  enum Row { DirectWay, AcceleratorExit, DevicesOnWifi, Router };
  auto rows = (wifi ? myWifiRoot : my4GRoot)->GetAll<RevezaRow>();
  rows.at(DirectWay)->Show(ret.direct_status, Format("{0}ms", ret.jump_direct), ret.direct_desc);
  rows.at(AcceleratorExit)->Show(ret.export_status, Format("{0}ms", ret.jump_export), ret.export_desc);
  if (!wifi) return;
  auto deviceCount = LanguageManager::GetText("{0}台", ret.jump_terminal);  // a number with the word for devices
  rows.at(DevicesOnWifi)->Show(ret.terminal_status, deviceCount, ret.terminal_desc);
  rows.at(Router)->Show(ret.router_status, Format("{0}ms", ret.jump_router), ret.router_desc);
}

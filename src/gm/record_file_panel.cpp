// The window in which the staff looks for the recordings of matches, downloads them and plays them.

#include <filesystem>

#include "engine/files.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "sprays/oss_manager.h"
#include "ui/controls/input_to_number.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

class GameRecordFileItem : public Component {
 public:
  void Init(const Ref<LVGameInfo>& info);
  void Created() override;
  COMPONENT(GameRecordFileItem, Component, myGameIdText, myFileSizeText, myFileNameText, myDownloadBtn, myPlaybackBtn)

 private:
  static std::filesystem::path LocalPathOf(const Text& fileName);
  static void OnDownload(const Text& filePath, const std::string& data);
  void ShowButtons();
  Weak<Label> myGameIdText, myFileSizeText, myFileNameText;
  Weak<Button> myDownloadBtn, myPlaybackBtn;
  Ref<LVGameInfo> myInfo;
};

REGISTER_COMPONENT(GameRecordFileItem)

// Where the recording is kept on this device. Empty for a name that would lead out of the data folder.
std::filesystem::path GameRecordFileItem::LocalPathOf(const Text& fileName) {
  std::filesystem::path name(fileName.c_str());
  if (name.empty() || name.has_root_path() || std::count(name.begin(), name.end(), "..") > 0) return {};
  return Files::DataFolder() / name;
}

void GameRecordFileItem::Created() {
  myDownloadBtn->OnClick.Add(this, [this] {
    if (LocalPathOf(myInfo->FileName).empty())
      return LogUtils::Error("File:{} is no name for a record", myInfo->FileName);
    auto keep = [row = Weak<GameRecordFileItem>(this)](auto& name, auto& data) {
      OnDownload(name, data);
      if (row) row->ShowButtons();
    };
    OSSManager::Instance()->GetRecordFile(myInfo->FileName, keep);
  });
  myPlaybackBtn->OnClick.Add(this, [this] {
    // The client is now one that watches a match, and gets it from the file instead of a server.
    OperPlayerEnterVideo::EnterLocal(myInfo);
    GamePlaybackManager::Instance()->Playback(myInfo, LocalPathOf(myInfo->FileName));
    ShowButtons();  // A file that couldn't be played has been deleted, and can be downloaded again.
  });
}

void GameRecordFileItem::Init(const Ref<LVGameInfo>& info) {
  myInfo = info;
  myGameIdText->text = std::to_string(info->GameId);
  myFileSizeText->text = Format("{0}Kb", info->FileSize / 1024);
  myFileNameText->text = info->FileName;
  ShowButtons();
}

void GameRecordFileItem::ShowButtons() {
  std::error_code error;
  bool stored = std::filesystem::exists(LocalPathOf(myInfo->FileName), error);
  Parts::Show(myDownloadBtn, !stored);
  Parts::Show(myPlaybackBtn, stored);
}

// Keeps the recording on this device, where the button for playing it finds it.
void GameRecordFileItem::OnDownload(const Text& filePath, const std::string& data) {
  auto copy = LocalPathOf(filePath);
  std::error_code error;
  if (std::filesystem::exists(copy, error)) return LogUtils::Error("File:{} already exists", filePath);
  std::filesystem::create_directories(copy.parent_path(), error);
  if (!Files::Write(copy, data)) LogUtils::Error("File:{} can't be written", filePath);
}

class GMGameRecordFilePanel : public Component {
 public:
  static constexpr int32_t CountPerPage = 100;
  void Created() override;
  COMPONENT(GMGameRecordFilePanel, Component, myInputField, myGameIdSearchBtn, myTimeInput1, myTimeInput2,
            myTimeSearchBtn, myItemPrefab, myCountText, myNextPageBtn, myPrePageBtn, myPageText)

 private:
  static constexpr const char* kTimeFormat = "yyyyMMddHH";
  void SearchByTime(int32_t page);
  void Show(const VideoSearchResponse& rep);
  Weak<InputField> myInputField, myTimeInput1, myTimeInput2;
  Weak<Button> myGameIdSearchBtn, myTimeSearchBtn, myNextPageBtn, myPrePageBtn;
  Weak<GameRecordFileItem> myItemPrefab;
  Weak<Label> myCountText, myPageText;
  int32_t currentPage = 0;  // The first is 0, also where the staff reads it.
};

REGISTER_COMPONENT(GMGameRecordFilePanel)

void GMGameRecordFilePanel::Created() {
  auto localTime = DateTime::Now().AddMilliseconds(DateTime::Now().LocalOffset());
  myTimeInput1->SetText(localTime.AddDays(-1).ToString(kTimeFormat));
  // an hour from now, as the field only has whole hours
  myTimeInput2->SetText(localTime.AddMilliseconds(3'600'000).ToString(kTimeFormat));
  myGameIdSearchBtn->OnClick.Add(this, [this] {
    if (auto id = InputToNumber<int32_t>(myInputField->GetText()))
      OperPlayerGetGameRecordFile::SearchByGameId(*id, {this, &GMGameRecordFilePanel::Show});
  });
  myTimeSearchBtn->OnClick.Add(this, [this] { SearchByTime(0); });
  myNextPageBtn->OnClick.Add(this, [this] { SearchByTime(currentPage + 1); });
  myPrePageBtn->OnClick.Add(this, [this] { SearchByTime(std::max(0, currentPage - 1)); });
}

void GMGameRecordFilePanel::SearchByTime(int32_t page) {
  currentPage = page;
  using Request = OperPlayerGetGameRecordFile;
  auto from = Request::ReadHour(myTimeInput1->GetText()), to = Request::ReadHour(myTimeInput2->GetText());
  if (!from || !to) return Prompts::Tell("时间格式错误");
  Request::SearchByTime(*from, *to, page, {this, &GMGameRecordFilePanel::Show});
}

void GMGameRecordFilePanel::Show(const VideoSearchResponse& rep) {
  myCountText->text = std::to_string(rep.Count);
  UIUtils::FillList(*myItemPrefab, rep.List, [](auto& row, auto& info) { row.Init(info); });
  bool paged = rep.Count > CountPerPage;
  Parts::Show(myNextPageBtn, paged);
  Parts::Show(myPrePageBtn, paged);
  Parts::Show(myPageText, paged);
  myPageText->text = Format("{0}/{1}", currentPage, (rep.Count - 1) / CountPerPage + 1);
}

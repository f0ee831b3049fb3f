#include "startup/asset_bundle_downloader.h"

#include <charconv>

#include "core/language_manager.h"
#include "engine/web.h"
#include "startup/ab_caching.h"

namespace {

// Attempts and seconds: for the list of packages (and the size of each), and for a package itself.
constexpr int MAX_TRY_TIMES = 5;
constexpr double MAX_TIME_OUT = 6;
constexpr int TRY_TIMES_DL_META_NODE = 5;
constexpr double TIMEOUT_DL_META_NODE = 30;

// Where the server has the package. Its name comes from a file's, and may hold a blank or a "#", which can't stand in
// an address as they are.
std::string AddressOf(std::string_view packageName) {
  std::string escaped;
  for (char c : packageName) {
    bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (isLetter || std::string_view("-._~!$&'()*+,;=:@").find(c) != std::string_view::npos)
      escaped += c;
    else
      escaped += fmt::format("%{:02X}", static_cast<uint8_t>(c));
  }
  return ABUtil::ABFileName2RemotePath(escaped);
}

}  // namespace

void AssetBundleDownloader::IFeedBack::FeedBack(bool continueDownload) {
  myDone = true;
  myResult = continueDownload;
}

// Uses only the packages that come with the app.
Routine AssetBundleDownloader::StartDownload_Streaming() {
  ReadStreamingManifest();
  myTargetManifest = myStreamingManifest;
  myResultCaching = Empty;
  co_return;
}

// Uses only the server's packages.
Routine AssetBundleDownloader::StartDownload_Caching() {
  co_await ReadRemoteManifest();
  co_await UpdateCache(ABUtil::FullDiff(*myRemoteManifest));
}

// Uses the app's own packages, and from the server those that the app lacks or has in another version.
Routine AssetBundleDownloader::StartDownload_Hybrid() {
  ReadStreamingManifest();
  co_await ReadRemoteManifest();
  co_await UpdateCache(ABUtil::DiffManifest(*myStreamingManifest, *myRemoteManifest));
}

void AssetBundleDownloader::ReadStreamingManifest() {
  auto read = [&] {
    myStreamingManifest = PackageManifest::Read(*AssetPackage::Open(ABUtil::StreamingAssetManifest()));
  };
  // "The app's own list of packages can't be read."
  if (!Guard(read)) throw UpdateError(LanguageManager::GetText("读取内部资源配置失败"));
}

Routine AssetBundleDownloader::ReadRemoteManifest() {
  WebAnswer answer;
  for (int tries = 1;; ++tries) {
    answer = co_await WebRequest::Get(ABUtil::RemoteAssetBundleManifestPath(), MAX_TIME_OUT);
    if (!answer.IsError()) break;
    if (tries == MAX_TRY_TIMES)  // "The list of packages can't be downloaded. Try again with a good link. Reason: "
      throw UpdateError(LanguageManager::GetText("下载资源配置失败, 网络连接正常后重试, 错误原因: ") + answer.error +
                        " , code: " + std::to_string(answer.code));
    // "Attempt {} to download the list has failed, reason: {}", with attempts counted from 0.
    LogUtils::Info("第{}次下载资源配置失败, 错误原因: {}, code: {}", tries - 1, answer.error, answer.code);
  }
  try {
    myRemoteManifest = PackageManifest::ReadSigned(*AssetPackage::FromBytes(std::move(answer.body)));
  } catch (const std::exception& error) {
    // "The list of packages is damaged."
    LogUtils::Error("资源配置解析失败{}", error.what());
    throw UpdateError(LanguageManager::GetText("资源配置表解析失败, 请确保网络连接正常后重试"));
  }
  LogUtils::Info("读取远程AB配置成功!!!");  // "The server's list has been read."
}

Routine AssetBundleDownloader::UpdateCache(ABMetaNodes diff) {
  co_await ProcessDiff(ABUtil::DiffCaching(diff, ABCaching::Read()));
  // "The index of the cache can't be saved."
  if (!ABCaching::Save(diff)) throw UpdateError(LanguageManager::GetText("保存缓冲资源配置失败"));
  myTargetManifest = myRemoteManifest;
  myResultCaching = std::move(diff);
}

Routine AssetBundleDownloader::ProcessDiff(List<ABMetaNode> nodes) {
  // "The cache is up to date." The listeners of DownloadEvent are told of 0 packages then, and must answer, too.
  if (nodes.empty()) LogUtils::Info("没有差异, 无需执行Cache变更");
  co_await PromptDownload(nodes);
  ProgressEvent(0);
  for (size_t i = 0; i < nodes.size(); ++i) {
    auto& node = nodes[i];
    ProgressEvent(static_cast<float>(i) / static_cast<float>(nodes.size()));
    if (node.tempTag > ABMetaNode::Unchanged) {  // changed or new; all others are no longer needed
      co_await DownloadMetaNode(node);
    } else {
      ABUtil::SafeDelete(ABUtil::ABFileName2CachePath(node.name));
      LogUtils::Info("删除文件:{}", node.name);  // "deleted: {}"
      co_await NextFrame();
    }
  }
  ProgressEvent(1);
  co_await NextFrame();
}

// Finds out how much is to be downloaded, and waits until a listener of DownloadEvent has allowed it.
Routine AssetBundleDownloader::PromptDownload(const List<ABMetaNode>& nodes) {
  std::vector<std::pair<std::string, WebRequest>> sizes;  // all are asked at once
  for (auto& node : nodes) {
    if (node.tempTag <= ABMetaNode::Unchanged) continue;  // It will be deleted.
    std::string path = AddressOf(node.name);
    sizes.emplace_back(path, WebRequest::Head(path, MAX_TIME_OUT));
  }
  int64_t downloadSize = 0;
  for (auto& [path, request] : sizes) {
    WebAnswer answer = co_await request;
    auto text = answer.Header("Content-Length");
    int64_t size = 0;
    // A package whose size the server doesn't tell is downloaded all the same. Only the sum lacks it.
    if (answer.IsError() || std::from_chars(text.begin(), text.end(), size).ec != std::errc()) continue;
    LogUtils::Info("path:{}\tsize:{}", path, size);
    downloadSize += size;
  }
  auto feedBack = New<IFeedBack>();
  DownloadEvent(static_cast<int32_t>(sizes.size()), downloadSize, feedBack);
  co_await Until([&] { return feedBack->Done(); });
  // "You have refused the download. Start the game again to go on."
  if (!feedBack->Result()) throw UpdateError(LanguageManager::GetText("用户取消下载, 重启游戏以继续"));
}

Routine AssetBundleDownloader::DownloadMetaNode(const ABMetaNode& node) {
  for (int tries = 1;; ++tries) {
    WebAnswer answer = co_await WebRequest::Get(AddressOf(node.name), TIMEOUT_DL_META_NODE);
    // The server has the file, but nothing is in it. Another try wouldn't help. "The update is wrong."
    if (!answer.IsError() && answer.body.empty())
      throw UpdateError(LanguageManager::GetText("下载更新错误, 请确保网络连接正常后重试"));
    if (answer.IsError() || !Guard([&] { AssetPackage::Check(answer.body, node.hash); })) {
      if (tries == TRY_TIMES_DL_META_NODE)  // "The download has failed. Try again with a good link."
        throw UpdateError(LanguageManager::GetText("下载更新失败, 请确保网络连接正常后重试"));
      continue;
    }
    if (!ABUtil::SafeWrite(ABUtil::ABFileName2CachePath(node.name), answer.body))  // "There isn't enough room."
      throw UpdateError(LanguageManager::GetText("下载失败, 请确保释放足够空间后重试"));
    LogUtils::Info("下载成功：{}", node.name);  // "downloaded: {}"
    co_return;
  }
}

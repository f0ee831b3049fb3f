#include "engine/web.h"

#include <SDL.h>
#include <curl/curl.h>
#include <strings.h>

#include <mutex>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/log.h"

// One thread moves all transfers. A transfer that only this thread still holds is given up.
class WebThread {
 public:
  using Transfer = WebRequest::Transfer;

  static WebThread& Instance() {
    static WebThread thread;
    return thread;
  }

  void Start(std::shared_ptr<Transfer> transfer) {
    std::lock_guard lock(myMutex);
    myNew.push_back(std::move(transfer));
    curl_multi_wakeup(myMulti);
  }

 private:
  WebThread() {
    curl_global_init(CURL_GLOBAL_DEFAULT);
    myMulti = curl_multi_init();
    curl_multi_setopt(myMulti, CURLMOPT_MAX_HOST_CONNECTIONS, 8L);  // Further requests to the same server wait.
    myThread = std::thread([this] { Work(); });
  }
  ~WebThread() {
    myStopping = true;
    curl_multi_wakeup(myMulti);
    myThread.join();
    curl_multi_cleanup(myMulti);
    curl_global_cleanup();
  }

  void Work() {
    while (!myStopping) {
      for (auto& transfer : TakeNew()) Open(std::move(transfer));
      int running = 0, left = 0;  // The library tells by them how many transfers and messages there are. Unused.
      curl_multi_perform(myMulti, &running);
      while (auto* message = curl_multi_info_read(myMulti, &left))
        if (message->msg == CURLMSG_DONE) Finish(message->easy_handle, message->data.result);
      std::erase_if(myRunning, [&](auto& entry) {
        bool isAwaited = entry.second.use_count() > 1;  // by others than this thread
        if (!isAwaited) Close(entry.first);
        return !isAwaited;
      });
      // New requests and bytes that come end the wait at once. But nobody tells when a transfer is given up, so while
      // there are any, we look ten times a second.
      int longestWait = myRunning.empty() ? 60'000 : 100;  // milliseconds
      curl_multi_poll(myMulti, /*otherSockets=*/nullptr, /*theirCount=*/0, longestWait, nullptr);
    }
    for (auto& [easy, transfer] : myRunning) Close(easy);
  }

  std::vector<std::shared_ptr<Transfer>> TakeNew() {
    std::lock_guard lock(myMutex);
    return std::exchange(myNew, {});
  }

  void Open(std::shared_ptr<Transfer> transfer) {
    CURL* easy = curl_easy_init();
    curl_easy_setopt(easy, CURLOPT_URL, transfer->url.c_str());
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(easy, CURLOPT_MAXREDIRS, 10L);
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);  // Signals could hit any of the program's threads.
    curl_easy_setopt(easy, CURLOPT_NOBODY, transfer->method == WebRequest::Method::Head ? 1L : 0L);
    if (transfer->method == WebRequest::Method::Put) PrepareUpload(easy, *transfer);
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, static_cast<long>(transfer->seconds * 1000));
    curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, transfer->problem);
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, Append);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, &transfer->answer.body);
    curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, Append);
    curl_easy_setopt(easy, CURLOPT_HEADERDATA, &transfer->answer.headers);
    curl_multi_add_handle(myMulti, easy);
    myRunning.emplace(easy, std::move(transfer));
  }

  void PrepareUpload(CURL* easy, Transfer& transfer) {
    curl_easy_setopt(easy, CURLOPT_UPLOAD, 1L);
    // By itself the library adds a header "Expect", and waits until the server says that it wants the bytes. A header
    // that is given without a value is left out, so that the bytes are sent at once.
    static char noExpect[] = "Expect:";
    static curl_slist headers{noExpect, nullptr};
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, &headers);
    curl_easy_setopt(easy, CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(transfer.bytes.size()));
    curl_easy_setopt(easy, CURLOPT_READFUNCTION, Take);
    curl_easy_setopt(easy, CURLOPT_READDATA, &transfer);
    curl_easy_setopt(easy, CURLOPT_SEEKFUNCTION, Rewind);
    curl_easy_setopt(easy, CURLOPT_SEEKDATA, &transfer);
  }

  // The library hands over so many bytes that have come. When fewer are taken, it gives up the request.
  static size_t Append(char* bytes, size_t /*always 1*/, size_t count, std::string* to) {
    constexpr size_t kLargestAnswer = 128 << 20;  // Anybody may have sent it: signatures are only checked later.
    if (to->size() + count > kLargestAnswer) return 0;
    to->append(bytes, count);
    return count;
  }
  // The library asks for the next bytes to send. 0 ends them.
  static size_t Take(char* to, size_t /*always 1*/, size_t room, Transfer* transfer) {
    size_t count = transfer->bytes.copy(to, room, transfer->sent);
    transfer->sent += count;
    return count;
  }
  static int Rewind(Transfer* transfer, curl_off_t place, int) {  // The library sends the bytes once more from there.
    transfer->sent = static_cast<size_t>(place);
    return CURL_SEEKFUNC_OK;
  }

  void Finish(CURL* easy, CURLcode result) {
    auto transfer = myRunning.extract(easy).mapped();
    auto& answer = transfer->answer;
    long code = 0;
    curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &code);
    answer.code = static_cast<int32_t>(code);
    bool isExplained = *transfer->problem != 0;  // The library has written a text there.
    if (result != CURLE_OK)
      answer.error = isExplained ? transfer->problem : curl_easy_strerror(result);
    else if (code >= 400)
      answer.error = "HTTP status " + std::to_string(code);
    Close(easy);
    transfer->done = true;  // last, as from now on the game's thread may read the answer
  }

  void Close(CURL* easy) {
    curl_multi_remove_handle(myMulti, easy);
    curl_easy_cleanup(easy);
  }

  CURLM* myMulti;
  std::mutex myMutex;
  std::vector<std::shared_ptr<Transfer>> myNew;
  std::unordered_map<CURL*, std::shared_ptr<Transfer>> myRunning;  // this thread's own
  std::atomic<bool> myStopping = false;
  std::thread myThread;
};

WebRequest::WebRequest(Method method, std::string url, double seconds, std::string bytes)
    : myTransfer(new Transfer{method, std::move(url), seconds, std::move(bytes)}) {
  WebThread::Instance().Start(myTransfer);
}

WebRequest WebRequest::Get(std::string url, double seconds) { return {Method::Get, std::move(url), seconds}; }
WebRequest WebRequest::Head(std::string url, double seconds) { return {Method::Head, std::move(url), seconds}; }
WebRequest WebRequest::Put(std::string url, std::string bytes, double seconds) {
  return {Method::Put, std::move(url), seconds, std::move(bytes)};
}

std::string_view WebAnswer::Header(std::string_view name) const {
  std::string_view left = headers, found;  // the lines that come next, and the value of the last one that fitted
  while (!left.empty()) {
    auto line = left.substr(0, left.find('\n'));
    left.remove_prefix(std::min(left.size(), line.size() + 1));
    if (line.size() <= name.size() || line[name.size()] != ':') continue;
    if (strncasecmp(line.data(), name.data(), name.size()) != 0) continue;
    line.remove_prefix(std::min(line.find_first_not_of(" \t", name.size() + 1), line.size()));
    // After redirections there are the headers of several answers, of which the last one counts.
    found = line.substr(0, line.find_last_not_of(" \t\r") + 1);
  }
  return found;
}

Routine MyWWW::WaitForLoaded() {
  for (int tries = 1;; ++tries) {
    WebAnswer answer = co_await WebRequest::Get(myUrl, myTimeout);
    text = std::move(answer.body);
    error = std::move(answer.error);
    if (!IsError()) co_return;
    bool last = tries >= myRetryTimes;
    LogUtils::Error("{}{}, error: {}", last ? "load www failed!!! url:" : "load www failed!!! try again:", myUrl,
                    error);
    if (last) co_return;
    co_await NextFrame();
  }
}

void OpenInBrowser(const std::string& url) {
  bool web = url.starts_with("https://") || url.starts_with("http://");
  if (web && !SDL_WasInit(SDL_INIT_VIDEO)) return LogUtils::Info("no browser without a window: {}", url);
  if (!web || SDL_OpenURL(url.c_str()) != 0) LogUtils::Error("this address can't be shown: {}", url);
}

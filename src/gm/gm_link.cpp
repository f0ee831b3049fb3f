#include "gm/gm_link.h"

#include "core/enctrypt_util.h"
#include "core/time_util.h"
#include "protocol/const.h"
#include "protocol/req_type.h"
#include "sprays/records.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/message_dialog.h"

REGISTER_COMPONENT(MyGMTavNetwork)

void MyGMTavNetwork::Connect(const std::string& ip, int port) {
  // OnConnect tells that the attempt begins. A link that closes later counts as an error, too.
  GMNetwork.ErrorListener = GMNetwork.CloseListener = [this](auto&) { OnConnectError(); };
  GMNetwork.Connect(ip, port, [this](auto&, int) { OnConnected(); });
  OnConnect();
}

// ---- signing

// `toCase` sets the case of the digits: the servers want small letters in a signature, and capitals in a password's
// digest.
static Text Md5(const Text& text, int (*toCase)(int)) {
  std::string digits = EnctryptUtil::Md5(text);
  std::ranges::transform(digits, digits.begin(), toCase);
  return digits;
}

static Text Sign(const Text& user, int32_t msgType, const Text& rest) {
  return Md5(Format("#{0}#{1}#{2}#{3}#", user, msgType, TimeUtil::GetTimeDesc("yyyyMMdd"), rest), ::tolower);
}

Text AuthenticateUtils::CalcRequestSign(const Text& user, const Text& password, int32_t msgType, const Text& version) {
  return Sign(user, msgType, Format("{0}#{1}{2}", version, password, ClientConfigManager::Config.GM_SIGN_WORD));
}

Text AuthenticateUtils::CalcRequestSign2(const Text& user, int32_t msgType, const Text& version) {
  return Sign(user, msgType, version + ClientConfigManager::Config.SECOND_SIGN_WORD);
}

Text AuthenticateUtils::Digest(const Text& password) { return Md5(password, ::toupper); }

constinit const Route GMNetUtils::GMRPC{
    [] { return MyGMTavNetwork::Instance() ? &MyGMTavNetwork::Instance()->GMNetwork : nullptr; },
    [] { return Const::GM_HANDLE; },
    [](int32_t reqType, const Ref<RequestData>& req, Route::OutcomeCallback callback) {
      auto& header = req.To<GMRequestData>();
      header.GmName = MyGMTavNetwork::GMName;
      header.Password = MyGMTavNetwork::GMPassword;
      header.Version = kVersion;
      header.Sign = AuthenticateUtils::CalcRequestSign(header.GmName, header.Password, reqType, kVersion);
      return callback;
    }};

// ---- requests

static auto ShowFailure(const char* failure) {
  return [failure](int32_t errCode) { MessageDialog::Popup(LanguageManager::GetText(failure) + ToText(errCode)); };
}

template <class T>
static Ref<T> MakeListRequest(const decltype(T::List)& values) {
  auto req = New<T>();
  req->List = values;
  return req;
}

namespace GMTool {

// Like every request, this one has the name and password in its header (GMRPC). The login wants them in its list,
// too. The reply's `Val` is false if they are wrong.
void OperAuth::DoOperation(Callback<void(const Ref<BoolResponse>&, int32_t)> callback) {
  GMNetUtils::GMRPC(ReqType::GM_AUTH,
                    MakeListRequest<GMStringArrayRequest>({MyGMTavNetwork::GMName, MyGMTavNetwork::GMPassword}),
                    callback);
}

void OperQueryImages::DoOperation(ImageState state, ImageType imageType, int64_t startTime, int64_t endTime,
                                  int32_t playerId, Callback<void(const Ref<GMImageGetResponse>&, int32_t)> callback) {
  auto req = New<GMImageGetRequest>();
  req->State = state;
  req->ImageType = imageType;
  req->PlayerId = playerId;
  req->StartTime = startTime;
  req->EndTime = endTime;
  GMNetUtils::GMRPC(ReqType::GM_QUERY_IMAGE, req, callback);
}

void OperImageReview::DoOperation(const Text& fileName, ImageState state, int32_t playerId, float scoreFactor,
                                  int64_t time, bool isForWall, Callback<void(int32_t)> callback) {
  // The server knows these by their order, and takes all of them as texts.
  auto req = MakeListRequest<GMStringArrayRequest>({fileName, Text(NameOf(state)), std::to_string(playerId),
                                                    fmt::format("{:.7g}", scoreFactor), std::to_string(time),
                                                    isForWall ? "True" : "False"});
  GMNetUtils::GMRPC(ReqType::GM_IMAGE_REVIEW, req, callback);
}

void OperQueryInTopSpray::DoOperation(Callback<void(const Images&)> callback) {
  GMNetUtils::GMRPC(ReqType::GM_SPRAY_WALL_QUERY_TOP, New<GMRequestData>(), ShowFailure("获取失败:"),
                    [=](const SprayListResponse& rep) { callback(rep.List); });
}

void OperQueryTopSpray::DoOperation(int32_t index, int32_t count, Callback<void(const Images&)> callback) {
  GMNetUtils::GMRPC(ReqType::GM_SPRAY_WALL_QUERY, MakeListRequest<GMIntArrayRequest>({index, count}),
                    ShowFailure("获取失败:"), [=](const SprayListResponse& rep) { callback(rep.List); });
}

// No window asks for this list or the one above, but scripts can. Both send the same request, and only read another
// kind of reply.
void OperQueryOutTopSpray::DoOperation(int32_t index, int32_t count, Callback<void(const Images&)> callback) {
  GMNetUtils::GMRPC(ReqType::GM_SPRAY_WALL_QUERY, MakeListRequest<GMIntArrayRequest>({index, count}),
                    ShowFailure("获取失败:"), [=](const GMImageGetResponse& rep) { callback(rep.Images); });
}

void OperSprayWallDelete::DoOperation(const Text& sprayId, Callback<void()> callback) {
  auto req = New<GMStringRequest>();
  req->Val = sprayId;
  GMNetUtils::GMRPC(ReqType::GM_SPRAY_WALL_DELETE, req, ShowFailure("删除涂鸦墙失败:"), callback);
}

void OperSprayWallResort::DoOperation(Callback<void()> callback) {
  GMNetUtils::GMRPC(ReqType::GM_SPRAY_WALL_RESORT, New<GMRequestData>(), ShowFailure("获取失败:"), callback);
}

}  // namespace GMTool

void OperGMChangeSwitch::DoOperation(const Map<Text, bool>& data, Callback<void()> callback) {
  auto req = New<GMSwitchRequest>();
  req->Switch = data;
  GMNetUtils::GMRPC(ReqType::GM_CHANGE_SWITCH, req, ShowFailure("修改失败："), callback);
}

#pragma once
// The servers of the game as their operators publish them.

#include "core/containers.h"
#include "core/describe.h"

ENUM(ServerStatus, Green, Yellow, Red, Gray)  // Gray is maintenance

struct UpdateNotice {
  bool show = false;
  Text title, content;
  DESCRIBE(UpdateNotice, show, title, content)
};

struct ServerConfig {
  Text name, ip;  // of the account server
  int32_t port = 0;
  Text zone;     // "cn" or "en"
  Text version;  // the client's version that this server expects
  int32_t id = 0, weight = 0;
  Map<Text, Text> updateURL;   // store links by channel and media, else "default"
  Text uploadURL;              // where players' pictures are stored
  bool acc = false;            // the accelerator for slow connections may be used
  Text assetBundleUrlAndroid;  // used on every platform
  Text assetBundleUrlIos;
  ServerStatus status = ServerStatus::Green;
  bool forReview = false;  // a store's reviewers use this server, so some offers are hidden
  bool autoLogin = false, showGiftCode = false;
  int32_t updateSize = 0;  // bytes; shown when the size of a download can't be found out
  bool showUpdateConfirm = false, hideSpray = false, loginQueue = false;
  bool disableHotFix = false;  // only the app's own packages
  int32_t taskRewardFactor = 1;
  Map<int32_t, UpdateNotice> hotfixNotices;
  DESCRIBE(ServerConfig, name, ip, port, zone, version, id, weight, updateURL, uploadURL, acc, assetBundleUrlAndroid,
           assetBundleUrlIos, status, forReview, autoLogin, showGiftCode, updateSize, showUpdateConfirm, hideSpray,
           loginQueue, disableHotFix, taskRewardFactor, hotfixNotices)
};

struct ServerList {
  UpdateNotice notice, update;  // for everybody, and for those who need a new app
  List<ServerConfig> list;
  DESCRIBE(ServerList, notice, update, list)
};

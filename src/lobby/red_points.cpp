#include "lobby/red_points.h"

#include "account/me.h"
#include "core/to_number.h"
#include "social/chat.h"
#include "startup/my_scene_manager.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/parts.h"

// Raises the triggers of what has come for the player.
class LobbyUIRedPoint : public PlayerUIBase {
 public:
  COMPONENT(LobbyUIRedPoint, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void CheckNewFans();
  void CheckNewSystemMessage();
  void MeManager_MainPlayer_OnFansCountUpdate(Player& player, int32_t oldCount);
  static Text GetFansCountKey();
};

REGISTER_COMPONENT(RedPointManager)
REGISTER_COMPONENT(RootRedPoint)
REGISTER_COMPONENT(RestingRedPoint)
REGISTER_COMPONENT(RedPoint)
REGISTER_COMPONENT(MultiRedPointMsg)
REGISTER_COMPONENT(RedPointMsg)
REGISTER_COMPONENT(RPClickTrigger)
REGISTER_COMPONENT(LobbyUIRedPoint)

// The badges listen for a new record from Started on, and read the triggers then. By listening from Created on, this
// manager hears of the record before them.
void RedPointManager::Created() {
  SetInstance();
  if (auto me = MeManager::Instance()) me->OnPlayerUpdate.Add(this, &RedPointManager::PlayerUpdateHandler);
  PlayerUpdateHandler();
}

Text RedPointManager::GetKey(std::string_view name) {
  auto& player = MeManager::MainPlayer();
  return player ? Format("RP_{0}_{1}", player->Id, name) : Text();
}

// The saved triggers are kept by player, so they are read with each player's record.
void RedPointManager::PlayerUpdateHandler() {
  myConditionDict.clear();
  for (auto& [name, trigger] : EnumNames::Of(EnumList(RedPointTrigger())).Entries())
    myConditionDict[static_cast<RedPointTrigger>(trigger)] = KeyValueStore::GetInt(GetKey(name)) > 0;
}

// With `save` the trigger is still set when the game starts again.
void RedPointManager::SetTrigger(RedPointTrigger trigger, bool value, bool save) {
  if (GetTrigger(trigger) == value) return;
  myConditionDict[trigger] = value;
  if (save) {
    KeyValueStore::SetInt(GetKey(ToText(trigger)), value);
    KeyValueStore::Save();
  }
  OnTriggerUpdate(trigger, value);
}

int32_t RootRedPoint::WaitingCount() const {
  int32_t count = 0;
  for (auto& point : myPoints)
    if (auto badge = point ? point->Get<IRedPoint>() : nullptr) count += badge->WaitingCount();
  return count;
}

// One of the badges has changed, or myCanShow has: shows what they stand for now.
void RootRedPoint::ValueChanged() {
  OnValueChanged();
  bool mark = false, isNew = false;
  for (auto& point : myPoints) {
    if (auto badge = point ? point->Get<IRedPoint>() : nullptr; badge && badge->CanShow()) {
      mark |= badge->GetRedPointType() == RedPointType::Mark;
      isNew |= badge->GetRedPointType() == RedPointType::New;
    }
  }
  myObj->SetActive(myCanShow && mark);
  Parts::Show(myNewObj, myCanShow && isNew && !mark);
}

void RestingRedPoint::Started() {
  auto scenes = MySceneManager::Instance();
  if (MeManager::MainPlayer() && scenes && scenes->IsJustLogin()) SeenCount() = 0;  // The badge shows again.
  auto& root = *node->Get<RootRedPoint>();
  root.OnValueChanged.Add(this, &RestingRedPoint::Update);
  WindowManager::Instance()->OnWindowClosed.Add(this, &RestingRedPoint::HandleWindowClosed);
  root.ValueChanged();
}

// How many things the player has left in the window when he last closed it. It outlasts the lobby's scene.
int32_t& RestingRedPoint::SeenCount() const {
  static Map<Text, int32_t> sSeenCounts;
  return sSeenCounts[Format("{0}_{1}", Me().Id, node->name)];
}

void RestingRedPoint::Update() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  auto& root = *node->Get<RootRedPoint>();
  int32_t count = root.WaitingCount();
  // With a new record the badges begin anew. That they count less then doesn't mean that the player has taken anything.
  if (player.get() != myRecord) myLastCount = 0;
  myRecord = player.get();
  // What the player takes is no longer among the things that he has left behind. Otherwise as many new ones could come
  // without a badge.
  int32_t taken = std::max(0, myLastCount - count);
  SeenCount() = std::max(0, SeenCount() - taken);
  myLastCount = count;
  root.myCanShow = count > SeenCount();
}

void RestingRedPoint::HandleWindowClosed(Node& window) {
  if (window.name != myWindow || !MeManager::MainPlayer()) return;
  if (!myPage.empty() && !window.Find(myPage)->IsActiveSelf()) return;
  auto& root = *node->Get<RootRedPoint>();
  SeenCount() = root.WaitingCount();
  root.ValueChanged();
}

void RedPoint::Show(bool enable) {
  // A plain picture is the badge itself. That of a button stays.
  if (auto image = node->Get<Picture>(); image && !node->Get<Selectable>()) image->SetEnabled(enable);
  Parts::Show(myRedObj, enable);
  bool hasChanged = myEnable != enable;
  if (!hasChanged && !enable) return;  // But one that stays on may stand for more than before: the group hears of that.
  myEnable = enable;
  if (hasChanged) OnEnableChanged();
  if (!myRootRedPoint) myRootRedPoint = node->GetAbove<RootRedPoint>();
  if (!myRootRedPoint) return;
  if (!myRootRedPoint->myPoints.contains(node)) myRootRedPoint->myPoints.push_back(node);
  myRootRedPoint->ValueChanged();
}

void MultiRedPointMsg::Enabled() { CheckEnable(); }

void MultiRedPointMsg::Started() {
  RedPoint::Started();
  RedPointManager::Instance()->OnTriggerUpdate.Add(this, &MultiRedPointMsg::TriggerUpdateHandler);
}

int32_t MultiRedPointMsg::WaitingCount() {
  if (!CanShow()) return 0;
  return static_cast<int32_t>(
      std::ranges::count_if(myTriggers, [](auto trigger) { return RedPointManager::Instance()->GetTrigger(trigger); }));
}

void MultiRedPointMsg::HandlePlayerUpdate() {
  if (myLevelLimit > 0) Me().OnLevelUpdate.Add(this, &MultiRedPointMsg::PlayerLevelUpdateHandler);
  CheckEnable();
}

void MultiRedPointMsg::CheckEnable() {
  auto& player = MeManager::MainPlayer();
  if (!player || player->Level < myLevelLimit) return;  // It is still off, as nobody loses a level.
  Show(std::ranges::any_of(myTriggers, [](auto trigger) { return RedPointManager::Instance()->GetTrigger(trigger); }));
}

void MultiRedPointMsg::TriggerUpdateHandler(RedPointTrigger trigger, bool /*value*/) {
  if (myTriggers.contains(trigger)) CheckEnable();
}

void MultiRedPointMsg::PlayerLevelUpdateHandler(Player&) { CheckEnable(); }

void RedPointMsg::Created() {
  myTriggers = {myTrigger};
  myRedPointType = RedPointType::New;
}

void RPClickTrigger::Started() { UGUIEventListener::Get(*node).onClick.Add(this, &RPClickTrigger::ClickHandler); }

void RPClickTrigger::ClickHandler(Node&) {
  if (Me().Level >= myLevelLimit) RedPointManager::Instance()->SetTrigger(myTrigger, myClickValue, /*save=*/true);
}

// Called with each new record of the player, as after a reconnect.
void LobbyUIRedPoint::HandlePlayerUpdate() {
  Me().OnFansCountUpdate.Add(this, &LobbyUIRedPoint::MeManager_MainPlayer_OnFansCountUpdate);
  CheckNewFans();
  ChatManager::Instance()->OnMessageUpdate.Add(this, [this](uint32_t channel, const ChatLines&) {
    if (channel == ChatChannelManager::GMChannel) CheckNewSystemMessage();
  });
  CheckNewSystemMessage();
}

// Lights the badge if a message from the staff is newer than the newest one that this device knows.
void LobbyUIRedPoint::CheckNewSystemMessage() {
  auto& lines = ChatManager::Instance()->GetMessages(ChatChannelManager::GMChannel);
  if (lines.empty()) return;
  int64_t newest = std::ranges::max(lines, {}, [](auto& line) { return line->Time; })->Time;
  Text key = ChatManager::GetSystemMessageTimeKey();
  if (newest > ToNumber<int64_t>(KeyValueStore::GetText(key)).value_or(-1))
    RedPointManager::Instance()->SetTrigger(RedPointTrigger::SystemMessage, /*value=*/true, /*save=*/true);
  KeyValueStore::SetText(key, ToText(newest));
}

Text LobbyUIRedPoint::GetFansCountKey() { return Format("{0}:FansCount", Me().Id); }

// Lights the badge if the player has won fans since this device last looked.
void LobbyUIRedPoint::CheckNewFans() {
  int32_t fans = Me().FansCount;
  if (KeyValueStore::GetInt(GetFansCountKey()) < fans)
    RedPointManager::Instance()->SetTrigger(RedPointTrigger::NewFans, /*value=*/true, /*save=*/true);
  KeyValueStore::SetInt(GetFansCountKey(), fans);
}

// New fans light the badge. It goes out when none are left, but stays as it is when only some have gone.
void LobbyUIRedPoint::MeManager_MainPlayer_OnFansCountUpdate(Player& player, int32_t oldCount) {
  bool grew = oldCount < player.FansCount;
  if (grew || player.FansCount == 0)
    RedPointManager::Instance()->SetTrigger(RedPointTrigger::NewFans, grew, /*save=*/true);
  KeyValueStore::SetInt(GetFansCountKey(), player.FansCount);
}

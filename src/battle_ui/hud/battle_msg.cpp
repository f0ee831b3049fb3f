#include "battle_ui/hud/battle_msg.h"

#include "account/me.h"
#include "battle_ui/hud_utils.h"
#include "net/local_event_manager.h"
#include "net/push.h"
#include "presentation/audio_mixer.h"
#include "presentation/ui_sound.h"
#include "progression/task_manager.h"
#include "startup/template_asset.h"
#include "ui/effects/effect_lists.h"

REGISTER_COMPONENT(BattleMsgManager)
REGISTER_COMPONENT(BattleMsgPanel)
REGISTER_COMPONENT(BattleMeMsgPanel)
REGISTER_COMPONENT(KillMsgItem)
REGISTER_COMPONENT(KillMsg)

static void MsgKill(Game&, const GameDulIntMsg& msg) {
  int32_t deadPlayerId = msg.Val1;
  int32_t killerPlayerId = msg.Val2;
  if (auto events = LocalEventManager::Instance()) events->OnKill(deadPlayerId, killerPlayerId);
}
GAME_PUSH(GAME_KILL, MsgKill)

// ---- handing news in

void BattleMsgManager::Created() { SetInstance(); }

void BattleMsgManager::Init() {
  if (auto events = LocalEventManager::Instance()) {
    events->OnKillData.Add(this, &BattleMsgManager::OnKillData);
    // This player has had a share in the knock-out of another one.
    events->OnKillContribute.Add(this, [this](const LocalEventManager::KillContribute& kill) {
      auto player = GamePlayerInfo::Find(kill.playerId);
      if (!player || player->PlayerId == Me().Id) return;
      auto share = static_cast<int32_t>(MathUtils::Clamp(0.f, 100.f, kill.hp * 100));  // percent of the damage
      ShowMeMsg(LanguageManager::GetText(kill.isKiller ? "msg_kill" : "msg_help",
                                         FactionName(player->Name, player->Faction), share));
      if (kill.isKiller) ShowBattleEffect(kill.revenge, kill.killBig, kill.killCount);
    });
  }
  MeManager::Instance()->OnGamePlayerAdd.Add(this, [this](const Ref<GamePlayerInfo>& player) {
    if (MeManager::MainGame()->IsPrivate())
      ShowMeMsg(LanguageManager::GetText("msg_enter_game", FactionName(player->Name, player->Faction)));
  });
}

void BattleMsgManager::OnKillData(int32_t killer, int32_t dead, int32_t noDieCount, int32_t comboCount) {
  // The texts know combos of up to four, and streaks from five to nine. A streak of five has the key ..._3.
  constexpr int32_t kLongestCombo = 4;
  constexpr int32_t kShortestStreak = 5;
  constexpr int32_t kLongestStreak = 9;
  constexpr int32_t kStreakWithKey0 = 2;

  // The server tells a combo of one only for the first knock-out of the match.
  if (comboCount >= 1) {
    int32_t priority = FirstBloodPriority;
    if (comboCount > 1) priority = ComboKillPriority + std::min(comboCount, INT32_MAX / 2);  // can't overflow
    ShowBattleMsg(Format("battle_msg_kill_{0}", std::min(comboCount, kLongestCombo)), killer, dead, priority);
  } else if (noDieCount >= kShortestStreak) {
    int32_t keyNumber = std::min(noDieCount, kLongestStreak) - kStreakWithKey0;
    ShowBattleMsg(Format("battle_msg_no_die_kill_{0}", keyNumber), killer, dead, noDieCount);
  }
}

void BattleMsgManager::ShowMsg(const Text& msg, int32_t priority) { OnShowMsg(msg, priority); }
void BattleMsgManager::ShowMeMsg(const Text& msg) { OnShowMeMsg(msg); }

void BattleMsgManager::ShowBattleMsg(const Text& msg, int32_t killer, int32_t dead, int32_t priority) {
  OnShowBattleMsg(msg, killer, dead, priority);
}

void BattleMsgManager::ShowBattleEffect(bool revenge, bool killBig, int32_t killCount) {
  OnShowBattleEffect(revenge, killBig, killCount);
}

void BattleMsgManager::Clear() { OnClear(/*alsoBanners=*/true); }
void BattleMsgManager::ClearLines() { OnClear(/*alsoBanners=*/false); }

void BattleMsgManager::ShowTaskCompleteMsg(int32_t taskClassId) {
  if (auto task = TaskManager::GetTaskInfo(taskClassId))
    // "The task is complete."
    OnTaskMsg(LanguageManager::GetText(task->Name) + ' ' + LanguageManager::GetText("任务已完成"));
}

// ---- banners

void BattleMsgPanel::Created() { SetInstance(); }

void BattleMsgPanel::Started() {
  auto manager = BattleMsgManager::Instance();
  manager->OnClear.Add(this, &BattleMsgPanel::Clear);
  switch (myMsgType) {
    case BattleMsgType::Common:
      return manager->OnShowMsg.Add(
          this, [this](const Text& msg, int32_t priority) { Queue({.Priority = priority, .Msg = msg}); });
    case BattleMsgType::Task:
      return manager->OnTaskMsg.Add(this, [this](const Text& msg) { Queue({.Msg = msg}); });
    case BattleMsgType::Battle:
      return manager->OnShowBattleMsg.Add(
          this, [this](const Text& msg, int32_t killer, int32_t dead, int32_t priority) {
            Queue({.Priority = priority, .Msg = msg, .Killer = killer, .Dead = dead, .Time = TimeManager::GetTime()});
          });
  }
}

void BattleMsgPanel::Enabled() { Resume(); }
void BattleMsgPanel::Disabled() { myBackground->SetActive(false); }

void BattleMsgPanel::Pause() {
  myPaused = true;
  myShowing.Stop();
  myBackground->SetActive(false);
}

void BattleMsgPanel::Clear(bool alsoBanners) {
  if (myMsgType == BattleMsgType::Battle && !alsoBanners) return;
  myMsgList.clear();
  myShowing.Stop();
  myBackground->SetActive(false);
}

void BattleMsgPanel::Restart() {
  myPaused = false;
  Resume();
}

void BattleMsgPanel::Resume() {
  if (IsActive() && !myPaused && !myShowing.IsRunning()) Run(myShowing, ShowAll());
}

// Messages wait in the order in which they come, banners whatever their priority is. Only a common message with a
// priority goes before all others. No more than one of these waits: the most important one, and of equal ones the
// latest.
void BattleMsgPanel::Queue(BattleMsg msg) {
  if (auto& game = MeManager::MainGame(); game && game->End) return;  // Only the outcome counts now.
  bool goesFirst = myMsgType == BattleMsgType::Common && msg.Priority >= 1;
  if (!goesFirst || myMsgList.empty())
    myMsgList.push_back(std::move(msg));
  else if (myMsgList.front().Priority == 0)
    myMsgList.push_front(std::move(msg));
  else if (msg.Priority >= myMsgList.front().Priority)
    myMsgList.front() = std::move(msg);
  Resume();
}

Routine BattleMsgPanel::ShowAll() {
  while (!myMsgList.empty()) {
    BattleMsg msg = std::move(myMsgList.front());
    myMsgList.pop_front();
    bool banner = myMsgType == BattleMsgType::Battle;
    if (banner && !FillBanner(msg)) continue;
    myText->text = banner ? LanguageManager::GetText(msg.Msg) : msg.Msg;
    myBackground->SetActive(true);
    myAnimator->Play("show");
    if (banner) PlayVoice(msg.Msg);
    co_await Seconds(myTime - myDelayEnd);  // The last myDelayEnd seconds are for its way out.
    myAnimator->CrossFade("hide", /*seconds=*/banner ? 0 : 0.15f);
    co_await Seconds(myDelayEnd);
    myBackground->SetActive(false);
  }
}

// False for news that aren't shown: they are too old by now, or one of the two players isn't in the match or has no
// hero.
bool BattleMsgPanel::FillBanner(const BattleMsg& msg) {
  if (TimeManager::CalcTimeElapsed(msg.Time) > myExpireTime) return false;
  auto killer = GamePlayerInfo::Find(msg.Killer);
  auto dead = GamePlayerInfo::Find(msg.Dead);
  int32_t killerClass = killer ? killer->CharacterClassId : 0;
  int32_t deadClass = dead ? dead->CharacterClassId : 0;
  auto killerInfo = GameEntityManager::GetInfo<CharacterInfo>(killerClass);
  auto deadInfo = GameEntityManager::GetInfo<CharacterInfo>(deadClass);
  if (!killerInfo || !deadInfo) {
    LogUtils::LogToServer(Format("clientlog BattleMsgPanel --- kill or dead is null {0}, {1}", killerClass, deadClass));
    return false;
  }

  auto fill = [this](const GamePlayerInfo& player, const CharacterInfo& info, Picture& frame, Picture& img,
                     Label& name) {
    frame.color = player.Faction == MeManager::Faction() ? myFriendColor : myEnemyColor;
    img.sprite = ResourceManager::LoadSprite(info.Icon);
    name.text = player.Name;
  };
  fill(*killer, *killerInfo, *myKillerFrame, *myKillerImg, *myKillerName);
  fill(*dead, *deadInfo, *myDeadFrame, *myDeadImg, *myDeadName);
  return true;
}

void BattleMsgPanel::PlayVoice(const Text& key) {
  if (!myMsgCVDict.contains(key)) {
    auto prefab = ResourceManager::LoadPrefab("Sound/" + key);
    auto holder = prefab ? prefab->Root()->Get<MyAudioClipHolder>() : nullptr;
    myMsgCVDict[key] = holder ? holder->myClip : nullptr;  // null for a message without a voice
  }
  mySound->myClip = myMsgCVDict.at(key);
  if (mySound->myClip) mySound->Play();
}

// ---- lines for the player

void BattleMeMsgPanel::Created() { SetInstance(); }
void BattleMeMsgPanel::Started() { BattleMsgManager::Instance()->OnShowMeMsg.Add(this, &BattleMeMsgPanel::ShowMsg); }

void BattleMeMsgPanel::ShowMsg(const Text& msg) { AddLine(msg).Destroy(myTime); }

Node& BattleMeMsgPanel::AddLine(const Text& msg) {
  auto& line = AddCopy(*myTextPrefab, *mySlot);
  line.GetBelow<Label>()->text = msg;
  return line;
}

// The same line may be there already, but bound to go. This one takes its place.
void BattleMeMsgPanel::KeepMsg(const Text& msg) {
  RemoveMsg(msg);
  AddLine(msg);
}

void BattleMeMsgPanel::RemoveMsg(const Text& msg) {
  for (auto* label : mySlot->GetAll<Label>())
    if (label->text == msg) label->node->Destroy();
}

// ---- the list of knock-outs

void KillMsgItem::Show(const Text& name1, std::string_view verbKey, const Text& name2) {
  myText1->text = name1;
  myText2->text = name2;
  myTextMid->text = LanguageManager::GetText(verbKey);

  // The texts stand side by side, around the middle of the row. Each begins at the left edge of its label.
  constexpr float kGap = 7;
  auto widthOf = [](const Label& label) {
    return label.text.empty() ? 0 : std::min(label.PreferredWidth(), label.node->rect->Width()) + kGap;
  };
  float left = -(widthOf(*myText1) + widthOf(*myTextMid) + widthOf(*myText2) - kGap) / 2;
  for (auto& label : {myText1, myTextMid, myText2}) {
    label->node->SetLocalPosition({left + label->node->rect->Width() / 2, 0, 0});
    left += widthOf(*label);
  }

  node->SetSiblingIndex(0);  // The latest row stands first.
  node->SetActive(true);
  myTweenerList->ResetToStart();  // The row looks as before its way out, which Stay begins.
  myTweenerList->Stop();
  Run(Stay());
}

Routine KillMsgItem::Stay() {
  co_await Seconds(myAppearTime);
  myTweenerList->PlayForward();
  co_await Seconds(myTweenerList->myTime);
  node->SetActive(false);
}

void KillMsg::Started() {
  if (auto events = LocalEventManager::Instance()) events->OnKill.Add(this, &KillMsg::OnKill);
}

void KillMsg::ShowMsg(const Text& name1, const Text& name2) { GetItem().Show(name1, "game_msg_kill", name2); }

void KillMsg::OnKill(int32_t deadId, int32_t killerId) {
  auto dead = GamePlayerInfo::Find(deadId);
  auto killer = GamePlayerInfo::Find(killerId);
  if (!dead || !IsActive()) return;
  if (dead == killer)
    GetItem().Show(dead->Name, "game_msg_killself", "");
  else if (!killer || killer->Name.empty())  // It was no player: a monster, say, or a fall.
    GetItem().Show(dead->Name, "game_msg_die", "");
  else
    ShowMsg(killer->Name, dead->Name);
}

KillMsgItem& KillMsg::GetItem() {
  for (auto& item : msgItems)
    if (!item->node->IsActiveSelf()) return *item;
  return *msgItems.emplace_back(AddCopy(*myMsgItemPefab, *myGrid).Get<KillMsgItem>());
}

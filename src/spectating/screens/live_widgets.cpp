#include "spectating/screens/live_widgets.h"

#include "engine/register_component.h"
#include "model/character_entity.h"
#include "model/character_info.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "spectating/records.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/message_block.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"

REGISTER_COMPONENT(LiveGameItem)
REGISTER_COMPONENT(LiveGameWallPanel)
REGISTER_COMPONENT(LiveGamePlayerItem)
REGISTER_COMPONENT(GameTypeItem)
REGISTER_COMPONENT(GameTypeSelect)
REGISTER_COMPONENT(GameWaitTimeItem)
REGISTER_COMPONENT(MyLiveGamePanel)

void LiveGameItem::Init(const Ref<LVGameInfo>& info) {
  myInfo = info;
  myGameTypeName->text = LanguageManager::GetText(GameManager::GetGameInfo(info->GameClassId)->Name);
  // The servers don't tell who has opened the match, nor how many watch it. Fixed words stand in their place.
  myName->text = "CREATOR NAME";
  myTime->text = LanguageManager::GetText("正在游戏中");                    // "being played"
  myPopular->text = LanguageManager::GetText("人气:{0}", "OBSERVE COUNT");  // "viewers: {0}"
}

// Gives up entering the match after 10 seconds, unless myBlock is gone by then.
Routine LiveGameItem::DelayClose() {
  co_await Seconds(10);
  if (!myBlock) co_return;
  myBlock->Close();
  myBlock = nullptr;
  Prompts::Tell("进入直播间失败");  // "The match can't be entered."
}

void LiveGameWallPanel::Created() {
  myScrollGrid->OnFillItem.Add(this,
                               [this](int index, Node& card) { card.Get<LiveGameItem>()->Init(LiveList[index]); });
}

void LiveGameWallPanel::Refresh() {
  myEmptyObject->SetActive(LiveList.empty());
  myScrollGrid->Init(*myItemPrefab, LiveList.Count());
}

void LiveGamePlayerItem::Created() {
  myBtn->OnClick.Add(this, [this] { OnClick(myCharacter); });
}

void LiveGamePlayerItem::Init(const Ref<CharacterEntity>& character) {
  myCharacter = character;
  myNameText->text = character->Name;
  myHeadImage->sprite = ResourceManager::LoadSprite(character->CharacterInfo()->Icon);
}

void GameTypeItem::Init(const GameInfo& info) {
  GameClassId = info.ClassId;
  myGameTypeName->text = LanguageManager::GetText(info.Name);
}

// Offers the usual modes, without those whose matches the players' records don't list (InGameRecord). Unless the
// template says otherwise, the last one is chosen at first.
void GameTypeSelect::Started() {
  myToggleGroup->myToggleChangedEvent.Add(this, [this](Node* item) {
    if (item) CurrentSelectGameClassId = item->Get<GameTypeItem>()->GameClassId;
  });
  Node* last = nullptr;
  for (auto& info : GameManager::GameInfoList()) {
    if (!info->InGameRecord) continue;
    last = myItemPrefab->Copy(myItemPrefab->Parent());
    last->Get<GameTypeItem>()->Init(*info);
    last->SetActive(true);
  }
  if (!myToggleGroup->CurrentSelect()) myToggleGroup->SetCurrentSelect(last);
}

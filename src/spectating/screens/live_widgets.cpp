// Parts for a wall of live matches and for starting one's own. No window of the sample content carries them.

#include "engine/register.h"
#include "model/character_entity.h"
#include "model/character_info.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "spectating/records.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/message_block.h"
#include "ui/lists/scroll_grid.h"

class LiveGameItem : public Component {
 public:
  Weak<MessageBlock> myBlock;
  void Init(const Ref<LVGameInfo>& info);
  Routine DelayClose();
  COMPONENT(LiveGameItem, Component, myBtn, myGameTypeName, myName, myTime, myPopular)

 private:
  Weak<Button> myBtn;
  Weak<Label> myGameTypeName, myName, myTime, myPopular;
  Ref<LVGameInfo> myInfo;
};
REGISTER_COMPONENT(LiveGameItem)

void LiveGameItem::Init(const Ref<LVGameInfo>& info) {
  myInfo = info;
  myGameTypeName->text = LanguageManager::GetText(GameManager::GetGameInfo(info->GameClassId)->Name);
  myName->text = "CREATOR NAME";
  myTime->text = LanguageManager::GetText("正在游戏中");
  myPopular->text = LanguageManager::GetText("人气:{0}", "OBSERVE COUNT");
}

Routine LiveGameItem::DelayClose() {
  co_await Seconds(10);
  if (!myBlock) co_return;
  std::exchange(myBlock, nullptr)->Close();
  MessageDialog::Popup(LanguageManager::GetText("进入直播间失败"));
}

class LiveGameWallPanel : public Component {
 public:
  int32_t CurrentPage = 0, TotalPage = 0;
  List<Ref<LVGameInfo>> LiveList;
  void Created() override;
  COMPONENT(LiveGameWallPanel, Component, myItemPrefab, myScrollGrid, myEmptyObject)

 private:
  Weak<Node> myItemPrefab, myEmptyObject;
  Weak<ScrollGrid> myScrollGrid;
};
REGISTER_COMPONENT(LiveGameWallPanel)

void LiveGameWallPanel::Created() {
  myScrollGrid->OnFillItem.Add(this,
                               [this](int index, Node& card) { Ptr(card.Get<LiveGameItem>())->Init(LiveList[index]); });
}

class LiveGamePlayerItem : public Component {
 public:
  Event<const Ref<CharacterEntity>&> OnClick;
  void Init(const Ref<CharacterEntity>& character);
  void Created() override;
  COMPONENT(LiveGamePlayerItem, Component, myNameText, myHeadImage, myBtn)

 private:
  Weak<Label> myNameText;
  Weak<Picture> myHeadImage;
  Weak<Button> myBtn;
  Ref<CharacterEntity> myCharacter;
};
REGISTER_COMPONENT(LiveGamePlayerItem)

void LiveGamePlayerItem::Created() {
  myBtn->OnClick.Add(this, [this] { OnClick(myCharacter); });
}

void LiveGamePlayerItem::Init(const Ref<CharacterEntity>& character) {
  myCharacter = character;
  myNameText->text = character->Name;
  myHeadImage->sprite = ResourceManager::LoadSprite(character->CharacterInfo()->Icon);
}

class GameTypeItem : public Component {
 public:
  int32_t GameClassId = 0;
  void Init(const GameInfo& info);
  COMPONENT(GameTypeItem, Component, myGameTypeName, mySelectToggle)

 private:
  Weak<Label> myGameTypeName;
  Weak<Toggle> mySelectToggle;
};
REGISTER_COMPONENT(GameTypeItem)

void GameTypeItem::Init(const GameInfo& info) {
  GameClassId = info.ClassId;
  myGameTypeName->text = LanguageManager::GetText(info.Name);
}

class GameTypeSelect : public Component {
 public:
  int32_t CurrentSelectGameClassId = 0;
  void Started() override;
  COMPONENT(GameTypeSelect, Component, myToggleGroup, myItemPrefab)

 private:
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Node> myItemPrefab;
};
REGISTER_COMPONENT(GameTypeSelect)

void GameTypeSelect::Started() {
  myToggleGroup->myToggleChangedEvent.Add(this, [this](Node* item) {
    if (item) CurrentSelectGameClassId = Ptr(item->Get<GameTypeItem>())->GameClassId;
  });
  Node* last = nullptr;
  for (auto& info : GameManager::GameInfoList()) {
    if (!info->InGameRecord || !info->NormalGame) continue;
    last = myItemPrefab->Copy(myItemPrefab->Parent());
    Ptr(last->Get<GameTypeItem>())->Init(*info);
    last->SetActive(true);
  }
  if (!myToggleGroup->CurrentSelect()) myToggleGroup->SetCurrentSelect(last);
}

class GameWaitTimeItem : public Component {
 public:
  int32_t myWaitTime = 0;
  COMPONENT(GameWaitTimeItem, Component, myWaitTime)
};
REGISTER_COMPONENT(GameWaitTimeItem)

class MyLiveGamePanel : public Component {
 public:
  int32_t CurrentSelectWaitTime = 0;
  COMPONENT(MyLiveGamePanel, Component, myToggleGroup, myGameTypeSelect, myStartBtn)

 private:
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<GameTypeSelect> myGameTypeSelect;
  Weak<Button> myStartBtn;
};
REGISTER_COMPONENT(MyLiveGamePanel)

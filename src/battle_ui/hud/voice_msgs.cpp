#include "battle_ui/hud/voice_msgs.h"

#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/bubbles.h"
#include "battle_ui/hud_utils.h"
#include "engine/audio.h"
#include "model/game_modes.h"
#include "net/local_event_manager.h"
#include "social/emotions.h"

REGISTER_COMPONENT(VoiceMsgItem)
REGISTER_COMPONENT(VoiceMsgUI)
REGISTER_COMPONENT(GameVoiceMsgPanel)

Text VoiceMsgItem::VoiceMsgType2TextKey(VoiceMsgType type) {
  Text key = "voice_";
  for (char letter : NameOf(type)) key += static_cast<char>(std::tolower(letter));
  return key;
}

void VoiceMsgItem::Init(VoiceMsgType type) {
  myText->text = LanguageManager::GetText(VoiceMsgType2TextKey(type));
  myBtn->OnClick.Add(this, [this, type] { OnItemClick(type); });
}

void VoiceMsgUI::Init() {
  myBtn->OnClick.Add(this, [this] { MsgList->SetActive(!MsgList->IsActiveSelf()); });
  RefreshVoiceList();
  // The open list would cover the word that tells the result.
  mySubscriptions.Add(MeManager::MainGame()->OnGameComplete, this, &VoiceMsgUI::HideMsgList);
  auto bombs = MeManager::MainGame().As<GameTeamC4>();  // there the calls go by the side's role
  if (!bombs) return;
  mySubscriptions.Add(bombs->StartMatchEvent, this, &VoiceMsgUI::RefreshVoiceList);
  mySubscriptions.Add(bombs->OnExchangeRole, this, &VoiceMsgUI::RefreshVoiceList);
}

void VoiceMsgUI::ShowMsgList() { MsgList->SetActive(true); }
void VoiceMsgUI::HideMsgList() { MsgList->SetActive(false); }

void VoiceMsgUI::RefreshVoiceList() {
  auto& grid = *Grid->node;
  // The first child is the template of a row, and stays.
  while (grid.Children().size() > 1) grid.Children().back()->Destroy();
  if (grid.Children().empty() || !MeManager::MainGame()) return;

  auto types = MeManager::MainGame()->GetVoiceMsgTypes(MeManager::Faction());
  if (types.empty()) return;
  float rows = types.Count() > 7 ? 6.5f : static_cast<float>(types.Count());  // half a row shows that there are more
  grid.Parent()->Parent()->rect->SetHeight(Grid->cellSize.y * rows);

  for (int i = 0; i < types.Count(); ++i) {
    auto& row = *AddCopy(*grid.Children().front(), grid).Get<VoiceMsgItem>();
    row.Init(types[i]);
    row.OnItemClick = [this](VoiceMsgType type) {
      OperVoiceMsg::DoOperation(type);
      HideMsgList();
    };
    row.Line->SetActive(types.HasIndex(i + 1));
  }
}

// ---- phrases that arrive

static void MsgGameVoiceMsg(Game&, const GameVoiceMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  auto events = LocalEventManager::Instance();
  bool known = msg.MsgType != VoiceMsgType::Count && !NameOf(msg.MsgType).empty();
  if (character && events && known) events->OnVoiceMsgReceived(character.get(), msg.MsgType);
}
GAME_PUSH(GAME_VOICE_MSG, MsgGameVoiceMsg)

void GameVoiceMsgPanel::Started() {
  if (auto events = LocalEventManager::Instance())
    events->OnVoiceMsgReceived.Add(this, &GameVoiceMsgPanel::OnVoiceMsgReceived);
}

void GameVoiceMsgPanel::OnVoiceMsgReceived(MyCharacter* character, VoiceMsgType type) {
  Show(*character, type);
  PlaySound(*character, type);
  TriggerManager::ExecuteTrigger(VoiceMsgTrigger, character->node, character->node);
}

void GameVoiceMsgPanel::Show(MyCharacter& character, VoiceMsgType type) {
  Run(myShowing, Stay());
  Text phrase = LanguageManager::GetText(VoiceMsgItem::VoiceMsgType2TextKey(type));
  myImage->sprite = ResourceManager::LoadSprite(character.Info().Icon);
  myText->text = Format("{0}：{1}", character.myCharacterEntity()->Name, phrase);
  float portrait = myProfile->rect->Width();
  float words = std::min(myText->PreferredWidth(), myText->node->rect->Width());
  float half = (portrait + words + myMargin) / 2;  // Both stand side by side, around the middle.
  myProfile->SetLocalPosition({portrait / 2 - half, 0, 0});
  myText->node->SetLocalPosition({half - words / 2, 0, 0});
  BubbleDialogManager::Instance()->PopupTextDialog(phrase, *character.node, /*single=*/true, /*disappearTime=*/2);
}

Routine GameVoiceMsgPanel::Stay() {
  myMsg->SetActive(true);
  co_await Seconds(myShowTime);
  Hide();
}

void GameVoiceMsgPanel::PlaySound(MyCharacter& character, VoiceMsgType type) {
  Text path =
      Format("GameVoice/{0}/{1}", character.myCharacterEntity()->Gender, VoiceMsgItem::VoiceMsgType2TextKey(type));
  auto clip = ResourceManager::LoadAudio(path);
  if (!clip) return LogUtils::Error("Load audio failed: {}", path);
  audioSource->clip = clip;
  audioSource->Play();
}

void GameVoiceMsgPanel::Hide() {
  myMsg->SetActive(false);
  if (auto panel = BattleMsgPanel::Instance()) panel->Restart();  // in case the messages were paused
}

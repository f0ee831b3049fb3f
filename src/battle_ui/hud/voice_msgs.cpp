// Short calls, such as "Heal me!", that a player sends to his own side by a button: sending them, and hearing them.

#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/bubbles.h"
#include "battle_ui/hud/game_ui_base.h"
#include "battle_ui/hud_utils.h"
#include "engine/audio.h"
#include "engine/ui/pointer.h"
#include "model/game_modes.h"
#include "model/match_types.h"
#include "net/local_event_manager.h"
#include "net/push.h"
#include "social/emotions.h"

class AudioSource;
class Button;
class GridGroup;
class Label;
class Picture;

// A row of the list of calls.
class VoiceMsgItem : public Component {
 public:
  Callback<void(VoiceMsgType)> OnItemClick;
  Weak<Node> Line;                                      // between this row and the next one
  static Text VoiceMsgType2TextKey(VoiceMsgType type);  // the key of the call's text, and the name of its sound
  void Init(VoiceMsgType type);
  COMPONENT(VoiceMsgItem, Component, myBtn, myText, Line)

 private:
  Weak<Button> myBtn;
  Weak<Label> myText;
};

// The button, and the list that it opens. The template holds the list in a frame: the grandparent of Grid. The grid's
// first child is the prefab of a row.
class VoiceMsgUI : public GameUIBase, public IPressHandler {
 public:
  void Init() override;
  void RefreshVoiceList();
  void ShowMsgList();
  void HideMsgList();
  void OnPointerDown(PointerEvent&) override {}
  void OnPointerUp(PointerEvent&) override { HideMsgList(); }
  COMPONENT(VoiceMsgUI, GameUIBase, myBtn, MsgList, Grid)

 private:
  Weak<Button> myBtn;
  Weak<Node> MsgList;
  Weak<GridGroup> Grid;
  Subscriptions mySubscriptions;
};

// Shows the last call of a team-mate for some seconds, in a band and over his head, and lets it be heard.
class GameVoiceMsgPanel : public Component {
 public:
  void Started() override;
  void OnVoiceMsgReceived(MyCharacter* character, VoiceMsgType type);
  void Hide();
  COMPONENT(GameVoiceMsgPanel, Component, myMsg, myProfile, myImage, myText, myMargin, VoiceMsgTrigger, audioSource,
            myShowTime)

 private:
  void Show(MyCharacter& character, VoiceMsgType type);
  void PlaySound(MyCharacter& character, VoiceMsgType type);
  Routine Stay();
  Weak<Node> myMsg, myProfile, VoiceMsgTrigger;
  Weak<Picture> myImage;
  Weak<Label> myText;
  Weak<AudioSource> audioSource;
  float myMargin = 5, myShowTime = 5;
  RoutineSlot myShowing;
};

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

// Called once, when the match is there.
void VoiceMsgUI::Init() {
  myBtn->OnClick.Add(this, [this] { MsgList->SetActive(!MsgList->IsActiveSelf()); });
  RefreshVoiceList();
  // The open list would cover the word that tells the result of the match or of a round.
  mySubscriptions.Add(MeManager::MainGame()->OnGameComplete, this, &VoiceMsgUI::HideMsgList);
  if (auto rounds = MeManager::MainGame().As<GameTeamMatch>())
    mySubscriptions.Add(rounds->MatchEndEvent, this, &VoiceMsgUI::HideMsgList);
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
  constexpr int kMostRows = 7;
  constexpr float kRowsOfLongList = 6.5f;  // Half a row shows that the list goes on below.
  float rows = types.Count() > kMostRows ? kRowsOfLongList : static_cast<float>(types.Count());
  // The grid lies in a frame in which it scrolls. This is the height of the frame.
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

// ---- calls that arrive

static void MsgGameVoiceMsg(Game&, const GameVoiceMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  auto events = LocalEventManager::Instance();
  bool known = msg.MsgType != VoiceMsgType::Count && !NameOf(msg.MsgType).empty();
  if (character && events && known) events->OnVoiceMsgReceived(character.get(), msg.MsgType);
}
GAME_PUSH(GAME_VOICE_MSG, MsgGameVoiceMsg)

void GameVoiceMsgPanel::Started() {
  if (auto ball = MeManager::MainGame().As<GameTeamBall>()) ball->MatchEndEvent.Add(this, [this](int32_t) { Hide(); });
  if (auto events = LocalEventManager::Instance())
    events->OnVoiceMsgReceived.Add(this, &GameVoiceMsgPanel::OnVoiceMsgReceived);
}

void GameVoiceMsgPanel::OnVoiceMsgReceived(MyCharacter* character, VoiceMsgType type) {
  Show(*character, type);
  PlaySound(*character, type);
  // An effect beside the character, by which others see who has called.
  TriggerManager::ExecuteTrigger(VoiceMsgTrigger, /*source=*/character->node, /*target=*/character->node);
}

void GameVoiceMsgPanel::Show(MyCharacter& character, VoiceMsgType type) {
  // After a goal the score stands where the band would be. The bubble over the character tells of the call, too.
  auto ball = MeManager::MainGame().As<GameTeamBall>();
  if (!ball || ball->IsStarted) Run(myShowing, Stay());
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
  if (auto panel = BattleMsgPanel::Instance()) panel->Restart();  // in case a script has paused the messages
}

/*
 * Checks which sounds the game plays, and when, by noting the name of each clip as it starts. Most
 * tests build small node trees from JSON, drive them by clicks, messages and waiting, and compare
 * the names in their order. Loudness, mixer groups and lifetimes are read from the audio sources
 * themselves. The last two tests go below that, to the mixed samples and the decoder.
 */
#include "device/setting_manager.h"
#include "presentation/bgm.h"
#include "presentation/ui_sound.h"
#include "support/client.h"
#include "ui/controls/choice_fields.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/widgets/countdown_ui.h"

namespace {

struct Hearing : ClientTest {
  std::string heard;
  CallbackOwner listener;
  // The listener is added last, after the login scene has started and its music was told to fade,
  // so that the scene's own start isn't among the names.
  void SetUp() override {
    ASSERT_TRUE(WaitForScene("Login"));
    Step();
    BgmManager::Instance()->Fadeout(0);  // its own music
    Audio::OnPlay.Add(listener.NewOwner(), [this](const AudioClip& clip) { heard += clip.name + " "; });
  }
  // Empties the list as it returns it, so each check sees only what has begun since the one
  // before. A space follows every name, as in "coin win ".
  std::string Heard() { return std::exchange(heard, ""); }
  static Node* Make(const char* text) { return ReadTemplate(Json::Parse(text), "test")->Copy(); }
  static AudioSource& Music() { return *BgmManager::Instance()->node->Get<AudioSource>(); }
};

TEST_F(Hearing, ButtonsClickAndTheLobbyHasMusic) {
  ASSERT_TRUE(EnterLobby());
  Wait(2);
  EXPECT_TRUE(heard.starts_with("click click ")) << heard;
  EXPECT_TRUE(Music().IsPlaying() && Music().clip->name.starts_with("lobby"));  // one of its two tunes

  SettingManager::SetMusic(0.5f);
  // The level follows the natural logarithm: 20 * ln(0.5) is -13.86, where a logarithm to base 10
  // would give -6.02.
  EXPECT_NEAR(Music().group->decibels, -13.86f, 0.01f);
  SettingManager::SetSound(0);
  // The logarithm of 0 is not finite, yet the gain must come out as exactly 0.
  EXPECT_EQ(SoundManagerClick::Instance()->myAudioSource->group->Gain(), 0);
}

TEST_F(Hearing, PassingMusicFadesInAndHandsBack) {
  Make(R"({"Bgm": {"myClip": "music/lobby", "myFadeinTime": 0}})");
  EXPECT_EQ(Music().volume, 1);
  Node* panel = Make(R"({"Bgm": {"myClip": "music/match", "myVolume": 0.5, "myResumeOnEnd": true}})");
  Wait(0.2);
  // The old tune fades out before the new one begins: after 0.2 seconds it is at half and "match"
  // hasn't started. After 1 second "match" has reached 0.25, half of its own volume of 0.5.
  EXPECT_NEAR(Music().volume, 0.5f, 0.05f);
  EXPECT_EQ(Heard(), "lobby ");
  Wait(0.8);
  EXPECT_EQ(Heard(), "match ");
  EXPECT_NEAR(Music().volume, 0.25f, 0.05f);
  panel->SetActive(false);  // from half its level in half the time
  // If the fall is even, a whole fade takes about 0.4 seconds and this one about 0.2, so 0.3 are
  // enough only because it starts from half.
  Wait(0.3);
  EXPECT_EQ(Heard(), "lobby ");
}

TEST_F(Hearing, WidgetsSoundAtTheirMoments) {
  auto toggle = Make(R"({"use": "Widgets/Toggle", "ToggleSound": {"myClip": "ui/tick"}})")->Get<Toggle>();
  toggle->SetOn(true);
  toggle->SetOn(false);
  // Two changes but one tick: only switching on makes a sound.
  EXPECT_EQ(Heard(), "tick ");

  Node* window = Make(R"({"WindowPopupSound": {"myClip": "ui/open"}, "DisableSound": {"myClip": "ui/back"}})");
  window->Send("OnOpen");
  // The window closes in the same frame in which it opened, so its opening sound must not come. Of
  // two openings only the second is heard.
  window->SetActive(false);
  Wait(0.2);
  window->SetActive(true);
  window->Send("OnOpen");
  Wait(0.2);
  EXPECT_EQ(Heard(), "back open ");

  auto& shared = *SoundManager::Instance()->myAudioSource;
  Node* humming = Make(R"({"EnableSound": {"myClip": "ui/coin", "myLoop": true}, "UISound": {"myClip": "ui/go"}})");
  Wait(3);
  // The looped clip still plays after 3 seconds, and ends only when its node is switched off.
  EXPECT_TRUE(shared.IsPlaying());
  humming->SetActive(false);
  EXPECT_FALSE(shared.IsPlaying());
  humming->SetActive(true);
  Step();
  humming->Get<UISound>()->Play();
  // By now another sound has taken over the shared source, so switching off the node whose loop
  // played there before must not silence it.
  humming->SetActive(false);
  EXPECT_TRUE(shared.IsPlaying() && shared.clip->name == "go");
}

TEST_F(Hearing, AButtonsOwnSoundsReplaceThePlainClick) {
  Make(R"({"Canvas": {"order": 500}, "children": [
    {"name": "Jukebox", "use": "Widgets/Button", "ButtonSound": {"myClip": "ui/coin"}, "ButtonBgm": {"myClip": "match/win"}}]})");
  Make(R"({"BgmList": {"myClips": ["music/match"], "myVolumes": [0.3], "myFadeinTime": 0}})");
  Step();
  EXPECT_EQ(Music().volume, 0.3f);
  Click("Jukebox");
  // The name "match" comes from the list of tunes before the click. The button then gives its own
  // sound and music, without a "click".
  EXPECT_EQ(Heard(), "match coin win ");
  EXPECT_TRUE(Music().volume == 1 && !Music().loop);
}

TEST_F(Hearing, DialogsListsAndPicturesHaveTheirSounds) {
  MessageDialog::Popup("Hello");
  Wait(0.3);
  EXPECT_EQ(Heard(), "open ");
  Node& parts = *Make(R"({"Canvas": {"order": 500}, "UIBgm": {"myClip": "match/win"}, "children": [
    {"name": "Bell", "rect": {"size": [99, 99]}, "Picture": {}, "UIPlaySound": {"myClip": "ui/coin"}},
    {"name": "List", "IDropDown": {}, "IDropDownSound": {"myClip": "ui/tick"}},
    {"name": "Shared", "UISound": {"myClip": "ui/go"}}, {"name": "Borrowed", "UISoundPrefab": {"myPrefab": "../Shared"}}]})");
  Click("Bell");
  parts.Child("List")->Get<IDropDown>()->FireClick();
  // The list ticks for being opened and again for a choice, hence two ticks.
  parts.Child("List")->Get<IDropDown>()->FireSelect();
  // This node has no clip of its own and plays that of its sibling, found by the path "../Shared".
  parts.Child("Borrowed")->Send("Play");
  parts.Get<UIBgm>()->Play();
  EXPECT_EQ(Heard(), "coin tick tick go win ");
}

TEST_F(Hearing, TheLastSecondsOfAMatchClimb) {
  Node& screen =
      *Make(R"({"Canvas": {}, "children": [{"name": "Clock", "use": "Bundles/Prefabs/UI/Battle/LastSeconds"}]})");
  // Starts at 6 to show that the first second is silent. Only 5 to 1 have a clip, and none follows
  // at 0.
  screen.Child("Clock")->Get<CountdownUI>()->StartCountdown(6);
  Wait(6.5);
  EXPECT_EQ(Heard(), "last_5 last_4 last_3 last_2 last_1 ");
}

TEST_F(Hearing, AScreenGivesTheSceneItsOwnTrackBack) {
  // It doesn't play by itself, so the single "island" heard below was started by the screen, which
  // names no clip.
  Make(R"({"name": "Music", "Bgm": {"myClip": "music/island", "myPlayOnStart": false}})");
  Make(R"({"UIBgm": {}})")->Get<UIBgm>()->Play();
  EXPECT_EQ(Heard(), "island ");
}

TEST_F(Hearing, AOneShotFindsItsGroupAndGoesWhenItIsOver) {
  // A weak pointer doesn't keep the node alive and turns empty when it goes, which must happen
  // between 0.9 and 1.1 seconds.
  Weak<Node> bang = Make(
      R"({"AudioSource": {"clip": "match/hit"}, "AudioMixerGroupFixer": {"myAudioMixerName": "boom"}, "AutoDestroySound": {}})");
  EXPECT_EQ(bang->Get<AudioSource>()->group->name, "boom");
  Wait(0.9);
  EXPECT_TRUE(bang);
  Wait(0.2);
  EXPECT_FALSE(bang);
}

TEST_F(Hearing, ATuneBeginsAnewWithoutAGap) {
  ASSERT_TRUE(Audio::OpenInMemory());
  auto* source = (new Node("Tune"))->Add<AudioSource>();
  source->clip = ResourceManager::LoadAudio("music/lose");
  source->loop = true;
  source->Play();
  constexpr size_t kLength = 2 * 733824;  // samples of both sides: 16.64 seconds
  constexpr size_t kBeginning = 2 * size_t{Audio::kMixRate};
  std::vector<int16_t> tape;
  // Records one whole round and one second of the next, about 17.64 seconds, in pieces of a tenth.
  while (tape.size() < kLength + kBeginning) {
    auto heard = Audio::Mix(0.1);
    tape.insert(tape.end(), heard.begin(), heard.end());
  }
  constexpr size_t kFadeIn = kBeginning / 20;  // The library lets a source swell for a moment.
  int32_t furthest = 0;
  // Compares each sample with the one a full round later. A gap or a shift at the seam would make
  // them differ by far more than 8.
  for (size_t i = kFadeIn; i < kBeginning; ++i) furthest = std::max(furthest, std::abs(tape[i] - tape[i + kLength]));
  EXPECT_LE(furthest, 8) << "each round sounds like the first";
  // A silent tape would pass the comparison too, so it must also be loud somewhere.
  EXPECT_GT(*std::ranges::max_element(tape), 3000);
  Audio::Close();
}

TEST_F(Hearing, BrokenSoundFilesAreRefused) {
  Text file = ResourcesManager::Instance().Load2<TextAsset>("Bundles/Audio/ui/click")->text;
  EXPECT_NEAR(AudioClip::Decode(file).Length(), 0.07f, 0.001f);
  EXPECT_THROW(AudioClip::Decode(""), AccessError);
  EXPECT_THROW(AudioClip::Decode(file.substr(0, file.size() / 2)), AccessError);
  // One wrong byte may go unnoticed, but does no harm.
  for (size_t i = 0; i < file.size(); i += 7) {
    Text broken = file;
    // Turns over all eight bits, so the byte is certain to differ from what it was.
    broken[i] = static_cast<char>(~broken[i]);
    // Either outcome is fine, a decoded clip or an AccessError; any other exception fails the
    // test.
    try {
      AudioClip::Decode(broken);
    } catch (const AccessError&) {
    }
  }
}

}  // namespace

// Widgets that each show one value of the player's record, and follow it.

#include "account/console_info_recorder.h"
#include "account/me.h"
#include "account/player_level_manager.h"
#include "account/screens/level_up.h"
#include "collection/collection_manager.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/records.h"
#include "progression/screens/rank_setter.h"
#include "ui/parts.h"
#include "ui/player_ui_base.h"
#include "ui/widgets/item_widgets.h"

// Keeps small widgets in step with the player's own record. When the record is there,
// HandlePlayerUpdate lets a widget subscribe in Follow to the events that concern it, then draws
// it through Show; later each of those events calls Show again. Text widgets supply only Value and
// Follow, and share the Show of PlayerValueText, which puts the value into a format. The sliders,
// ranks and icons override Show itself. The level-up classes at the end stand apart from this:
// they are filled once, by OnOpen or Init, and don't follow anything.
class PlayerValueUI : public PlayerUIBase {
 public:
  COMPONENT(PlayerValueUI, PlayerUIBase)

 protected:
  virtual void Follow(Player&) {}  // Calls On for each event by which the value changes.
  virtual void Show(Player&) {}
  template <class... A>
  void On(Event<A...>& changed) {
    // The lambda takes whatever arguments the event carries and ignores them, so one helper fits
    // events of different signatures. Show gets the record afresh from Me(), and the reference
    // that Follow was given isn't kept.
    changed.Add(this, [this](const A&...) { Show(Me()); });
  }

 private:
  void HandlePlayerUpdate() override;
};

// Writes the value into myText, or into the label on its own node.
class PlayerValueText : public PlayerValueUI {
 public:
  COMPONENT(PlayerValueText, PlayerValueUI, myFormat, Optional, myText)

 private:
  // Has a body, and isn't pure, because this class is registered as a component itself. A derived
  // class that forgets to override it shows its format around an empty text.
  virtual Text Value(Player&) const { return {}; }
  void Show(Player& player) override;
  Weak<Label> myText;
  Text myFormat = "{0}";  // or the key of one
};

// Adds up what the player owns of each listed type and sets it against a total that the caller
// supplies. With 3 of one type, 2 of another and `ofAll` 40, the text is "5 / 40". A type listed
// twice would be counted twice.
static Text Owned(const Player& player, std::initializer_list<CollectionType> types, int32_t ofAll) {
  int32_t owned = 0;
  for (auto type : types) owned += player.FindCollectionsByType(type).Count();
  return Format("{0} / {1}", owned, ofAll);
}

static Text OwnedCharacters(const Player& player) {
  auto type = CollectionType::Character;
  return Owned(player, {type}, CollectionManager::GetCollectionsByType(type).Count());
}

static Text OwnedCollections(const Player& player) {
  using enum CollectionType;
  // The total doesn't come from this list but from the CollectionManager's own count. Whoever adds
  // a type here must make sure that the total covers it too, or the two numbers no longer belong
  // together.
  return Owned(player, {Character, Emotion, ExtraAnimation, WinAction, LoseAction, MVPAction, CharacterSkin, GameToy},
               CollectionManager::GetTotalCollectionNumber());
}

class PlayerIdText : public PlayerValueText {
 public:
  COMPONENT(PlayerIdText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.Id); }
  void Follow(Player& player) override { On(player.OnNameChanged); }
};
// Money, diamonds, score and credit score are read through methods and share OnPlayerItemUpdate,
// so one such event redraws all four widgets. The level and the counts of fans, followers and
// likes further down are plain fields, each with an event of its own.
class PlayerMoneyText : public PlayerValueText {
 public:
  COMPONENT(PlayerMoneyText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.Money()); }
  void Follow(Player& player) override { On(player.OnPlayerItemUpdate); }
};
class PlayerDiamondText : public PlayerValueText {
 public:
  COMPONENT(PlayerDiamondText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.Diamond()); }
  void Follow(Player& player) override { On(player.OnPlayerItemUpdate); }
};
class PlayerScoreText : public PlayerValueText {
 public:
  COMPONENT(PlayerScoreText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.Score()); }
  void Follow(Player& player) override { On(player.OnPlayerItemUpdate); }
};
class PlayerCreditScoreText : public PlayerValueText {
 public:
  COMPONENT(PlayerCreditScoreText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.CreditScore()); }
  void Follow(Player& player) override { On(player.OnPlayerItemUpdate); }
};
class PlayerLevelText : public PlayerValueText {
 public:
  COMPONENT(PlayerLevelText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.Level); }
  void Follow(Player& player) override { On(player.OnLevelUpdate); }
};
class FansCountText : public PlayerValueText {
 public:
  COMPONENT(FansCountText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.FansCount); }
  void Follow(Player& player) override { On(player.OnFansCountUpdate); }
};
class FollowerCountText : public PlayerValueText {
 public:
  COMPONENT(FollowerCountText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.FollowersCount); }
  void Follow(Player& player) override { On(player.OnFollowersCountUpdate); }
};
class LikedCountText : public PlayerValueText {
 public:
  COMPONENT(LikedCountText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return ToText(player.LikedCount); }
  void Follow(Player& player) override { On(player.OnLikedCountUpdate); }
};
class ActiveCharacterText : public PlayerValueText {
 public:
  COMPONENT(ActiveCharacterText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return OwnedCharacters(player); }
  // Both events are needed: without the second, the number would stay too high after something is
  // taken away.
  void Follow(Player& player) override {
    On(player.OnCollectionActive);
    On(player.OnCollectionRemove);
  }
};
class ActiveCollectionText : public PlayerValueText {
 public:
  COMPONENT(ActiveCollectionText, PlayerValueText)

 private:
  Text Value(Player& player) const override { return OwnedCollections(player); }
  void Follow(Player& player) override {
    On(player.OnCollectionActive);
    On(player.OnCollectionRemove);
  }
};

class PlayerExpSlider : public PlayerValueUI {
 public:
  COMPONENT(PlayerExpSlider, PlayerValueUI, mySlider)

 private:
  // The experience moves the slider between its ends, and the level sets those ends, so a change
  // of either one calls for a redraw.
  void Follow(Player& player) override {
    On(player.OnPlayerItemUpdate);
    On(player.OnLevelUpdate);
  }
  void Show(Player& player) override;
  Weak<Slider> mySlider;
};

// These two fill the RankSetter and the RankStar beside them.
class PlayerRank : public PlayerValueUI {
 public:
  COMPONENT(PlayerRank, PlayerValueUI)

 private:
  void Follow(Player& player) override { On(player.OnRankUpdate); }
  void Show(Player& player) override;
};
class MeRankStar : public PlayerValueUI {
 public:
  COMPONENT(MeRankStar, PlayerValueUI)

 private:
  // The stars are drawn from the score as well as the rank, and these two are announced by
  // different events.
  void Follow(Player& player) override {
    On(player.OnPlayerItemUpdate);
    On(player.OnRankUpdate);
  }
  void Show(Player& player) override;
};

// Shows how many of one item of the collection the player has.
class MePlayerItemChestVoucher : public PlayerValueUI {
 public:
  COMPONENT(MePlayerItemChestVoucher, PlayerValueUI, myImage, myMoneyText, myCollectionId)

 private:
  void Follow(Player& player) override {
    On(player.OnCollectionActive);
    On(player.OnCollectionRemove);
  }
  void Show(Player& player) override;
  Weak<Picture> myImage;
  Weak<Label> myMoneyText;
  int32_t myCollectionId = 0;
};

class SexIcon : public PlayerValueUI {
 public:
  COMPONENT(SexIcon, PlayerValueUI, myIcon, myMaleSprite, myFemaleSprite)

 private:
  void Follow(Player& player) override { On(player.OnGenderChanged); }
  void Show(Player& player) override;
  Weak<Picture> myIcon;
  Ref<Sprite> myMaleSprite, myFemaleSprite;
};

// Shows the player's gender, and opens the box in which he changes it.
class SexBtn : public PlayerValueUI {
 public:
  void Created() override;
  COMPONENT(SexBtn, PlayerValueUI, myButton, myBox, myMale, myFemale)

 private:
  void Follow(Player& player) override { On(player.OnGenderChanged); }
  void Show(Player& player) override;
  Weak<Button> myButton;
  Weak<Node> myBox, myMale, myFemale;
};

class SelectCharacterGrid : public Component {
 public:
  Ref<Team> myTeam;
  void Init(const Ref<Team>& team) { myTeam = team; }
  COMPONENT(SelectCharacterGrid, Component)
};

class LevelUpPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(LevelUpPanel, Component, myPreLvText, myPostLvText, myItemPrefab, mySlot)

 private:
  Weak<Label> myPreLvText, myPostLvText;
  Weak<Node> myItemPrefab, mySlot;
};

// Each component class declared above has its line here, the base classes too, and a new widget
// needs one as well. LevelUpGameImage is declared in a header, but its Init stands below.
REGISTER_COMPONENT(PlayerValueUI)
REGISTER_COMPONENT(PlayerValueText)
REGISTER_COMPONENT(PlayerIdText)
REGISTER_COMPONENT(PlayerMoneyText)
REGISTER_COMPONENT(PlayerDiamondText)
REGISTER_COMPONENT(PlayerScoreText)
REGISTER_COMPONENT(PlayerCreditScoreText)
REGISTER_COMPONENT(PlayerLevelText)
REGISTER_COMPONENT(FansCountText)
REGISTER_COMPONENT(FollowerCountText)
REGISTER_COMPONENT(LikedCountText)
REGISTER_COMPONENT(ActiveCharacterText)
REGISTER_COMPONENT(ActiveCollectionText)
REGISTER_COMPONENT(PlayerExpSlider)
REGISTER_COMPONENT(PlayerRank)
REGISTER_COMPONENT(MeRankStar)
REGISTER_COMPONENT(MePlayerItemChestVoucher)
REGISTER_COMPONENT(SexIcon)
REGISTER_COMPONENT(SexBtn)
REGISTER_COMPONENT(SelectCharacterGrid)
REGISTER_COMPONENT(LevelUpPanel)
REGISTER_COMPONENT(LevelUpGameImage)

void PlayerValueUI::HandlePlayerUpdate() {
  Follow(Me());
  // The events tell only of later changes, so the present value has to be drawn once here.
  Show(Me());
}

void PlayerValueText::Show(Player& player) {
  // Looked up at the first Show and then kept. If myText isn't set, the widget's own node must
  // carry a Label.
  if (!myText) myText = node->Get<Label>();
  // If myFormat is a key whose text is "Lv. {0}", a value of 12 gives "Lv. 12". A format that
  // isn't a key is used as it stands, so the default "{0}" shows the bare value.
  myText->text = Format(LanguageManager::TextOrItself(myFormat), Value(player));
}

void PlayerExpSlider::Show(Player& player) {
  // Both are running totals: the experience at which the present level begins, and that at which
  // the next one does.
  int32_t low = PlayerLevelManager::GetLevelExp(player.Level), high = PlayerLevelManager::GetLevelExp(player.Level + 1);
  // If the level begins at 400, the next at 700, and the player has 550, the slider stands at 150
  // / 300 = 0.5. The casts come before the division, which in integers would give 0. The max keeps
  // the divisor from being 0 when both levels have the same threshold.
  mySlider->SetValue(static_cast<float>(player.Exp() - low) / static_cast<float>(std::max(high - low, 1)));
}

void PlayerRank::Show(Player& player) { node->Get<RankSetter>()->SetRank(player.Rank, player.Season); }

void MeRankStar::Show(Player& player) { node->Get<RankStar>()->Init(player.Rank, player.Score(), player.Season); }

void MePlayerItemChestVoucher::Show(Player& player) {
  // myCollectionId must belong to an item that GetCollectionInfo knows, since the result is
  // dereferenced at once.
  myImage->sprite = ResourceManager::LoadSprite(CollectionManager::GetCollectionInfo(myCollectionId)->Icon);
  myMoneyText->text = ToText(player.GetCollectionAmount(myCollectionId));
}

void SexIcon::Show(Player& player) {
  // Any gender other than Male gets the female sprite. SexBtn differs: it tests for both, and
  // shows neither mark for a third value.
  myIcon->sprite = player.Gender == GenderType::Male ? myMaleSprite : myFemaleSprite;
}

void SexBtn::Created() {
  // A second tap closes the box again without a choice.
  myButton->OnClick.Add(this, [this] { myBox->SetActive(!myBox->IsActiveSelf()); });
}

// Runs for the first drawing too, so the box starts out closed, whatever state it was saved in.
void SexBtn::Show(Player& player) {
  myBox->SetActive(false);  // the box of choices: the player may just have chosen in it
  myMale->SetActive(player.Gender == GenderType::Male);
  myFemale->SetActive(player.Gender == GenderType::Female);
}

// The recorder has noted which level the player had before, and what the new ones have brought him.
void LevelUpPanel::OnOpen() {
  auto& recorder = *ConsoleInfoRecorder::Instance();
  Parts::SetText(myPreLvText, ToText(recorder.myPreLevel));
  // The record already holds the new level by now, which is why the old one has to come from the
  // recorder.
  myPostLvText->text = ToText(Me().Level);
  // Clears the rewards of an earlier opening, which would otherwise pile up. The template
  // myItemPrefab must therefore not lie under mySlot.
  mySlot->DestroyChildren();
  for (auto& reward : recorder.myRewardList) {
    auto* item = UIUtils::Instantiate(*myItemPrefab, *mySlot);
    // The template may be switched off to keep it out of sight, so the copy is switched on
    // explicitly.
    item->SetActive(true);
    item->Get<RewardItem>()->SetReward(reward->Id, reward->Amount);
  }
}

void LevelUpGameImage::Init(int32_t gameId) {
  // `gameId` must be that of a known game: the result is dereferenced without a test.
  auto& game = *GameManager::GetGameInfo(gameId);
  // All images get the same texture: the game's picture for levelling up, or its general one if
  // that name is empty.
  for (auto& image : myImages)
    image->texture = ResourceManager::LoadTexture(game.GameLvUpImage.empty() ? game.GameImage : game.GameLvUpImage);
  Parts::SetText(myNameText, LanguageManager::GetText(game.Name));
}

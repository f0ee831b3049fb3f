#include "ui/texts/value_texts.h"

#include "core/language_manager.h"
#include "core/to_number.h"
#include "engine/frame_time.h"
#include "engine/renderer.h"
#include "engine/ui/graphic.h"
#include "startup/art_cache.h"
#include "ui/ui_hooks.h"

// Writes to the label beside it.
class LabelSetter : public StringSetter {
 public:
  void Set(const Text& text) override { node->Get<Label>()->text = text; }
  void SetColor(Color color) override { node->Get<Label>()->color = color; }
  COMPONENT(LabelSetter, StringSetter)
};

REGISTER_COMPONENT(StringSetter)
REGISTER_COMPONENT(LabelSetter)
REGISTER_COMPONENT(Text3DSetter)
REGISTER_COMPONENT(TextMeshNumberSetter)
REGISTER_COMPONENT(SpriteNumberSetter)
REGISTER_COMPONENT(RollIntText)
REGISTER_COMPONENT(SkillNameText)
REGISTER_COMPONENT(SkillDetailText)
REGISTER_COMPONENT(RewardNameText)
REGISTER_COMPONENT(RewardDetailText)
REGISTER_COMPONENT(SkillIcon)

// ---- in the world

void Text3DSetter::Set(const Text& number) { myTextMesh->text = number; }
void Text3DSetter::SetColor(Color color) { myTextMesh->color = color; }

void TextMeshNumberSetter::SetN() { Set(myNum); }

void TextMeshNumberSetter::Set(const Text& text) {
  myText->text = text;
  if (myReactiveWhileSet) {  // Its effects play whenever the node is shown, so they play again with each change.
    node->SetActive(false);
    node->SetActive(true);
  }
}
void TextMeshNumberSetter::SetColor(Color color) { myText->color = color; }

void SpriteNumberSetter::SetN() { Set(myNum); }

void SpriteNumberSetter::Set(const Text& text) {
  myContainer->DestroyChildren();
  auto number = ToNumber<int32_t>(text);
  if (!number || *number < 0) return;  // There are only pictures of digits.
  Text digits = ToText(*number);
  for (size_t i = 0; i < digits.size(); ++i) CreateSprite(static_cast<size_t>(digits[i] - '0'), i, digits.size());
}

void SpriteNumberSetter::CreateSprite(size_t number, size_t index, size_t totalCount) {
  auto* digit = new Node("Digit", myContainer.get());
  auto* picture = digit->Add<SpriteRenderer>();
  picture->sprite = myNumSprites[number];
  picture->color = myColor;
  if (myMat) picture->materials = {myMat};
  // The digits stand side by side around the middle of the container. Their distance is divided by the font size:
  // templates are made for that.
  float fromMiddle = static_cast<float>(index) - static_cast<float>(totalCount - 1) * 0.5f;  // in digits
  digit->SetLocalScale({myFontSize, myFontSize, 1});
  digit->SetLocalPosition({fromMiddle * (myCharSpace + picture->Size().x * myFontSize) / myFontSize, 0, 0});
}

// ---- counters

void RollIntText::Disabled() {  // a hidden one is at its value at once
  if (myVal != myTarget) Init(myTarget);
}

void RollIntText::Show(int32_t val) {
  myVal = val;
  if (myText) myText->text = ToText(val);
}

void RollIntText::Init(int32_t val) {
  StopRoutines();
  myTarget = val;
  Show(val);
}

void RollIntText::UpdateValue(int32_t val) {
  if (val == myTarget) return;
  // A hidden text can't roll, so it shows the value at once.
  if (!IsActive()) return Init(val);
  StopRoutines();
  myTarget = val;
  Run(Roll());
}

Routine RollIntText::Roll() {
  double start = myVal, difference = static_cast<double>(myTarget) - start;
  for (float elapsed = FrameTime::delta; elapsed < myRollTime; elapsed += FrameTime::delta) {
    Show(static_cast<int32_t>(start + difference * elapsed / myRollTime));
    co_await NextFrame();
  }
  Show(myTarget);
}

// ---- texts of ids

static Text TextOf(int32_t id, const char* part) { return LanguageManager::GetText(ToText(id) + part); }

void SkillNameText::Init(int32_t skillId) { myText->text = TextOf(skillId, "_name"); }
void RewardDetailText::Init(int32_t characterId) { myText->text = TextOf(characterId, "_memo"); }

// `valuation` is how good the skill is, from 0 for a D to 4 for an S. Below 0 no letter is shown.
void SkillDetailText::Init(int32_t skillId, int32_t valuation) {
  constexpr std::string_view SKILL_VALUATION = "DCBAS";
  myText->text = TextOf(skillId, "_memo");
  if (valuation < 0) return;
  Text letter(SKILL_VALUATION.substr(static_cast<size_t>(std::min(valuation, 4)), 1));
  myText->text += LanguageManager::GetText("skill_valuation_memo", letter);
}

void RewardNameText::Init(int32_t rewardId) {
  if (auto item = UiHooks::FindCollection(rewardId)) myText->text = LanguageManager::GetText(item->name);
}

void SkillIcon::Init(int32_t skillId) {
  Text icon = UiHooks::FindSkillIcon(skillId);
  if (myImage && !icon.empty()) myImage->sprite = ResourceManager::LoadSprite(icon);
}

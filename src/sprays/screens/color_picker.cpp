#include "sprays/screens/color_picker.h"

#include "engine/register_component.h"
#include "sprays/draw_image.h"

REGISTER_COMPONENT(ColorTape)
REGISTER_COMPONENT(HSVColorSelector)
REGISTER_COMPONENT(ColorPicker)

void ColorTape::Paint(Painter& painter, const Rect& area) {
  constexpr uint16_t kQuad[] = {0, 1, 2, 2, 1, 3};
  for (int i = 0; i + 1 < myColors.Count(); ++i) {
    auto corner = [&](int stop, float y) {
      float x = area.x + area.width * static_cast<float>(stop) / static_cast<float>(myColors.Count() - 1);
      return PaintPoint{{x, area.y + y, 0}, {}, myColors[stop]};
    };
    const PaintPoint points[] = {corner(i, 0), corner(i, area.height), corner(i + 1, 0), corner(i + 1, area.height)};
    painter.Triangles(points, kQuad, {});
  }
}

// ---- the sliders

void HSVColorSelector::Created() {
  myHTape->SetColors(
      {{1, 0, 0, 1}, Pixel(255, 235, 4), {0, 1, 0, 1}, {0, 1, 1, 1}, {0, 0, 1, 1}, {1, 0, 1, 1}, {1, 0, 0, 1}});
  for (auto& slider : {myHSlider, mySSlider, myVSlider, myAlphaSlier})
    slider->OnValueChanged.Add(this, &HSVColorSelector::ValueChangedHandler);
  myConfirmBtn->OnClick.Add(this, [this] {
    node->SetActive(false);
    OnConfirm(GetColor());
  });
  myCancelBtn->OnClick.Add(this, [this] {
    node->SetActive(false);
    OnCancel();
  });
  CalTapeColor();
}

void HSVColorSelector::Show(Color color) {
  node->SetActive(true);
  myStartReplaceColor = false;
  auto [h, s, v] = TextureUtils::Convert2HSV(color);
  myHSlider->SetValue(static_cast<float>(h) / 360);
  mySSlider->SetValue(s);
  myVSlider->SetValue(v);
  myAlphaSlier->SetValue(color.a);
  myStartReplaceColor = true;
}

int HSVColorSelector::GetH() const { return static_cast<int>(myHSlider->Value() * 360) % 360; }

Color HSVColorSelector::GetColor() const {
  Color color = TextureUtils::Convert2RGB(GetH(), mySSlider->Value(), myVSlider->Value());
  color = TextureUtils::Int2Color(TextureUtils::Color2Int(color));
  color.a = myAlphaSlier->Value();
  return color;
}

void HSVColorSelector::CalTapeColor() {
  constexpr float kStops = 7;
  List<Color> saturations, values;
  for (float k = 0; k < kStops; ++k) {
    saturations.push_back(TextureUtils::Convert2RGB(GetH(), k / kStops, myVSlider->Value()));
    values.push_back(TextureUtils::Convert2RGB(GetH(), mySSlider->Value(), k / kStops));
  }
  mySTape->SetColors(saturations);
  myVTape->SetColors(values);
}

void HSVColorSelector::ValueChangedHandler(float) {
  CalTapeColor();
  if (myStartReplaceColor) OnColorChanged(GetColor());
}

// ---- the palette

void ColorPicker::Created() {
  for (auto& unit : myColorUnits)
    unit->node->GetOrAdd<Button>()->OnClick.Add(this, [=, this] { UnitClickHandler(unit); });
  mySelector->OnColorChanged.Add(this, &ColorPicker::SelectorColorChangedHandler);
  mySelector->OnConfirm.Add(this, [this](Color) { EndEdit(true); });
  mySelector->OnCancel.Add(this, [this] { EndEdit(false); });
  myOpenSelectorBtn->OnClick.Add(this, &ColorPicker::OpenSelectorBtnClickHandler);
}

void ColorPicker::LoadColors(const List<int32_t>& colors) {
  mySelector->node->SetActive(false);
  for (int k = 0; k < myColorUnits.Count(); ++k) {
    if (colors.HasIndex(k)) myColorUnits[k]->color = TextureUtils::Int2Color(colors[k]);
    if (colors.empty() && myColors.HasIndex(k)) myColorUnits[k]->color = myColors[k];
  }
  SelectObj(myColorUnits[0]);
}

List<int32_t> ColorPicker::GetColors() const {
  List<int32_t> colors = Empty;
  for (auto& unit : myColorUnits) colors.push_back(TextureUtils::Color2Int(unit->color));
  return colors;
}

void ColorPicker::SetCurrentColor(Color color) {
  if (!TextureUtils::IsEqual(color, myCurrentColor)) OnColorChanged(myCurrentColor = color);
}

void ColorPicker::SelectObj(const Weak<Picture>& unit) {
  if (mySelectedUnit) mySelectedUnit->node->SetLocalScale(1);
  mySelectedUnit = unit;
  unit->node->SetAsLastSibling();
  unit->node->SetLocalScale(1.2f);
  SetCurrentColor(unit->color);
}

// Open sliders go on with the new swatch, unless it is transparent.
void ColorPicker::UnitClickHandler(const Weak<Picture>& unit) {
  bool editing = mySelector->IsActive();
  FinishEdit();
  SelectObj(unit);
  if (editing && unit->color.a > 0) OpenSelectorBtnClickHandler();
}

void ColorPicker::OpenSelectorBtnClickHandler() {
  if (mySelector->IsActive()) return;
  mySelector->Show(myCurrentColor);
  OnColorReplaceStart();
}

void ColorPicker::SelectorColorChangedHandler(Color color) {
  if (!TextureUtils::IsEqual(color, mySelectedUnit->color))
    OnColorReplace(std::exchange(mySelectedUnit->color, color), color);
}

void ColorPicker::FinishEdit() {
  if (mySelector->IsActive()) {
    mySelector->node->SetActive(false);
    EndEdit(true);
  }
}

// The swatch already has the colour that the picture has got.
void ColorPicker::EndEdit(bool confirm) {
  confirm ? SetCurrentColor(mySelectedUnit->color) : void(mySelectedUnit->color = myCurrentColor);
  OnColorReplaceEnd(confirm);
}

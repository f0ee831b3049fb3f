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
    painter.Triangles(points, kQuad);
  }
}

// ---- the sliders

void HSVColorSelector::Created() {
  // The circle of hues, from red to red. Its yellow is a little warmer than the pure one.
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
  myStartReplaceColor = false;  // What the sliders raise now isn't the player's doing.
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
  color = TextureUtils::Int2Color(TextureUtils::Color2Int(color));  // rounded, as the picture will store it
  color.a = myAlphaSlier->Value();
  return color;
}

// The strips behind two of the sliders show which colours the player would get there. Their seven colours are those for
// 0/7 to 6/7 of the slider. So a strip is a little paler or darker at its end than what the player gets there.
void HSVColorSelector::CalTapeColor() {
  constexpr float kStops = 7;
  List<Color> saturations, values;
  for (float stop = 0; stop < kStops; ++stop) {
    saturations.push_back(TextureUtils::Convert2RGB(GetH(), stop / kStops, myVSlider->Value()));
    values.push_back(TextureUtils::Convert2RGB(GetH(), mySSlider->Value(), stop / kStops));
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
  mySelector->OnConfirm.Add(this, [this](Color) { EndEdit(/*confirm=*/true); });
  mySelector->OnCancel.Add(this, [this] { EndEdit(/*confirm=*/false); });
  myOpenSelectorBtn->OnClick.Add(this, &ColorPicker::OpenSelectorBtnClickHandler);
}

void ColorPicker::LoadColors(const List<int32_t>& colors) {
  mySelector->node->SetActive(false);  // What the sliders were changing went with the last picture.
  // Without colours of its own, a picture gets the usual ones.
  for (int i = 0; i < myColorUnits.Count(); ++i) {
    if (colors.HasIndex(i)) myColorUnits[i]->color = TextureUtils::Int2Color(colors[i]);
    if (colors.empty() && myColors.HasIndex(i)) myColorUnits[i]->color = myColors[i];
  }
  SelectObj(myColorUnits[0]);
}

List<int32_t> ColorPicker::GetColors() const {
  List<int32_t> colors = Empty;
  for (auto& unit : myColorUnits) colors.push_back(TextureUtils::Color2Int(unit->color));
  return colors;
}

void ColorPicker::SetCurrentColor(Color color) {
  if (TextureUtils::IsEqual(color, myCurrentColor)) return;
  myCurrentColor = color;
  OnColorChanged(color);
}

// Chooses a swatch, and shows it larger than the others.
void ColorPicker::SelectObj(const Weak<Picture>& unit) {
  if (mySelectedUnit) mySelectedUnit->node->SetLocalScale(1);
  mySelectedUnit = unit;
  unit->node->SetAsLastSibling();
  unit->node->SetLocalScale(1.2f);
  SetCurrentColor(unit->color);
}

// If the sliders are open, the player goes on with them at the new swatch, unless that is transparent.
void ColorPicker::UnitClickHandler(const Weak<Picture>& unit) {
  bool editing = IsEditing();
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
  if (TextureUtils::IsEqual(color, mySelectedUnit->color)) return;
  mySelectedUnit->color = color;
  OnColorReplace(myCurrentColor, color);
}

void ColorPicker::FinishEdit() {
  if (mySelector->node->IsActiveSelf()) {  // also while another window covers it
    mySelector->node->SetActive(false);
    EndEdit(/*confirm=*/true);
  }
}

// While the sliders moved, only the swatch and the picture have got the new colour, not the pen.
void ColorPicker::EndEdit(bool confirm) {
  if (confirm)
    SetCurrentColor(mySelectedUnit->color);
  else
    mySelectedUnit->color = myCurrentColor;
  OnColorReplaceEnd(confirm);
}

#pragma once
// The palette of a drawing. The player picks the pen's colour in it. He can change that colour with sliders, and with
// it all pixels of the drawing that have it.

#include "core/event.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"

// A strip that runs from left to right through its colours, behind a slider.
class ColorTape : public Graphic {
 public:
  void SetColors(List<Color> colors) { myColors = std::move(colors); }
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(ColorTape, Graphic)

 private:
  List<Color> myColors;
};

// The sliders for hue, saturation, brightness and alpha.
class HSVColorSelector : public Component {
 public:
  Event<Color> OnColorChanged, OnConfirm;
  Event<> OnCancel;
  void Show(Color color);  // Opens with this colour, without raising OnColorChanged.
  Color GetColor() const;
  void Created() override;
  COMPONENT(HSVColorSelector, Component, myHTape, mySTape, myVTape, myHSlider, mySSlider, myVSlider, myAlphaSlier,
            myConfirmBtn, myCancelBtn)

 private:
  int GetH() const;
  void CalTapeColor();
  void ValueChangedHandler(float);
  Weak<ColorTape> myHTape, mySTape, myVTape;
  Weak<Slider> myHSlider, mySSlider, myVSlider, myAlphaSlier;
  Weak<Button> myConfirmBtn, myCancelBtn;
  bool myStartReplaceColor = false;  // The player moves the sliders, not Show.
};

class ColorPicker : public Component {
 public:
  Event<Color> OnColorChanged;  // the pen's new colour

  // The player changes the colour with the sliders: it begins, tells the colour with which it began and a new one again
  // and again, and ends with whether he keeps the last one.
  Event<> OnColorReplaceStart;
  Event<Color, Color> OnColorReplace;
  Event<bool> OnColorReplaceEnd;

  Color CurrentColor() const { return myCurrentColor; }
  // Colours are packed by TextureUtils::Color2Int. With an absent or empty list the palette has its usual ones.
  void LoadColors(const List<int32_t>& colors);
  List<int32_t> GetColors() const;
  bool IsEditing() const { return mySelector->IsActive(); }  // whether the sliders are open
  void FinishEdit();  // If the sliders are open, closes them and keeps their colour.
  void Created() override;
  COMPONENT(ColorPicker, Component, myColors, myColorUnits, mySelector, myOpenSelectorBtn)

 private:
  void SetCurrentColor(Color color);
  void SelectObj(const Weak<Picture>& unit);
  void UnitClickHandler(const Weak<Picture>& unit);
  void OpenSelectorBtnClickHandler();
  void SelectorColorChangedHandler(Color color);
  void EndEdit(bool confirm);
  List<Color> myColors;              // the usual palette
  List<Weak<Picture>> myColorUnits;  // its swatches
  Weak<HSVColorSelector> mySelector;
  Weak<Button> myOpenSelectorBtn;
  Weak<Picture> mySelectedUnit;
  Color myCurrentColor;
};

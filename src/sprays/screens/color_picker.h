#pragma once
// The palette of a drawing. Its chosen swatch is the pen's colour, and can be changed with sliders.

#include "core/event.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"

// Its colours from left to right, blending into each other.
class ColorTape : public Graphic {
 public:
  void SetColors(List<Color> colors) { myColors = std::move(colors); }
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(ColorTape, Graphic)

 private:
  List<Color> myColors;
};

class HSVColorSelector : public Component {
 public:
  Event<Color> OnColorChanged, OnConfirm;
  Event<> OnCancel;
  void Show(Color color);  // tells nobody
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
  bool myStartReplaceColor = false;
};

class ColorPicker : public Component {
 public:
  Event<Color> OnColorChanged;
  Event<> OnColorReplaceStart;
  Event<Color, Color> OnColorReplace;  // the old one, the new one
  Event<bool> OnColorReplaceEnd;       // whether it stays

  Color CurrentColor() const { return myCurrentColor; }
  void LoadColors(const List<int32_t>& colors);  // none: the usual ones
  List<int32_t> GetColors() const;
  void FinishEdit();  // what the sliders show stays
  void Created() override;
  COMPONENT(ColorPicker, Component, myColors, myColorUnits, mySelector, myOpenSelectorBtn)

 private:
  void SetCurrentColor(Color color);
  void SelectObj(const Weak<Picture>& unit);
  void UnitClickHandler(const Weak<Picture>& unit);
  void OpenSelectorBtnClickHandler();
  void SelectorColorChangedHandler(Color color);
  void EndEdit(bool confirm);
  List<Color> myColors;
  List<Weak<Picture>> myColorUnits;
  Weak<HSVColorSelector> mySelector;
  Weak<Button> myOpenSelectorBtn;
  Weak<Picture> mySelectedUnit;
  Color myCurrentColor;
};

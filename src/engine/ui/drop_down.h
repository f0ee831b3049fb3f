#pragma once
// A choice from a list that opens below it, or above it where there is no room below.

#include "engine/ui/buttons.h"

class DropDown : public Selectable, public IClickHandler {
 public:
  MulAction<int> OnValueChanged;
  const List<Text>& Options() const { return options; }
  void SetOptions(const List<Text>& texts);  // keeps the index that is chosen, as far as there are options
  int Value() const { return value; }        // index of the chosen option
  void SetValue(int index);
  void Open();
  void Close();
  bool IsOpen() const { return !!myList; }

  void Created() override;
  void Disabled() override;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(DropDown, Selectable, options, value, myTemplate)

 protected:
  // Makes and destroys the node of the list. `shape` is the node "Template", or that of the theme. Its first toggle is
  // the model of a row, of which Open adds one for each option afterwards.
  virtual Node* CreateDropdownList(Node& shape);
  virtual void DestroyDropdownList(Node& list);

 private:
  void UpdateLook();
  void AddRows(Node& firstRow);
  void FitList(Node& rows, float rowHeight);
  List<Text> options;
  int32_t value = 0;
  Weak<Node> myTemplate;
  Weak<Node> myList, myBlocker;  // empty while it is closed
};

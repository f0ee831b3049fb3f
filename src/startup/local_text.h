#pragma once
// Writes the text of a key on the label beside it, for words that stand in templates:
//   {"name": "Title", "Label": {}, "LocalText": {"key": "Launch.server_list"}}

#include "core/containers.h"
#include "engine/component.h"

class LocalText : public Component {
 public:
  Text key;
  void Created() override;
  void SetKey(const Text& value);
  // Writes all of them anew, in the language that is set now. A label on which code has written something else stays as
  // it is.
  static void RewriteAll();
  COMPONENT(LocalText, Component, key)

 private:
  Text& LabelText() const;
  Text myWritten;  // what this component has written last
};

// The same for a picture that differs between languages: its key's text is the sprite's name.
class LocalPicture : public Component {
 public:
  Text key;
  void Created() override;
  COMPONENT(LocalPicture, Component, key)
};

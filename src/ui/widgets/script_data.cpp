#include "ui/widgets/script_data.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(ScriptData)

Node* ScriptData::Get(std::string_view key) const {
  // If a name stands twice, the last one counts.
  for (size_t i = std::min(myNames.size(), myObjects.size()); i-- > 0;)
    if (myNames[i] == key) return myObjects[i].get();
  return nullptr;
}

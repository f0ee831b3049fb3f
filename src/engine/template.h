#pragma once
// Templates as text: a tree of nodes with their components and authored members.
//
//   {
//     "name": "QuitDialog", "active": false, "rect": {"size": [400, 200]},
//     "QuitDialog": {"myDelay": 0.5},                    // a component, by the name of its class
//     "children": [
//       {"name": "Title", "Label": {"text": "Leave?"}},
//       {"use": "Bundles/Prefabs/UI/Button", "name": "OkButton"}   // starts as a copy of another template
//     ]
//   }
//
// A member that refers to a node or component takes a path below its own node ("Panel/Title"), ".." for
// the parent, "/" for the root of the template, or "@path" for another template. One that is left out
// finds its node by name: myOkButton takes "OkButton", a list takes the children of the node of its name.
//
// Other members name assets: sprites, textures, sounds (below Bundles/Audio), and by their whole path without its
// ending materials, shaders, meshes, animator tables and curves. The last five can also be written in place.
//
// A component with "enabled": false begins switched off. A child {"edit": "Body/Head", ...} is no new node, but goes
// on with one that "use" has brought.

#include <functional>
#include <memory>
#include <string_view>

#include "core/containers.h"
#include "core/json.h"
#include "engine/node.h"

// What can't be read is logged with its file and line and left out.
std::unique_ptr<Node> ReadTemplate(const Json& json, std::string_view source);

struct Assets {
  // The template at a path, none when it is missing. Set by who loads the packages.
  static std::function<Node*(std::string_view path)> findPackageTemplate;
  // The same with the toolkit's own ones, as "Widgets/Button".
  static Node* Template(std::string_view path);
  // As findPackageTemplate, for sprites, textures and other assets of type T.
  template <class T>
  static inline std::function<Ref<T>(std::string_view path)> find;
  // The bytes of any asset, absent when it is missing.
  static inline std::function<Text(std::string_view path)> read;
};

// While a template is read: the node that a reference names. Throws when there is none.
Node& ReadNodeReference(const Json& json);

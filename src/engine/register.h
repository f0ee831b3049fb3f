/*
 * Resolves links in JSON to weak references to a node or one of its components, and registers
 * component classes while static variables are initialized.
 */
#pragma once
// For the source file of a component: REGISTER_COMPONENT(QuitDialog).

#include "core/register.h"
#include "engine/node.h"
#include "engine/template.h"

// References to nodes and components are authored in templates, never sent.
template <class T>
struct Codec<Weak<T>> {
  static constexpr auto kind = ValueKind::Scene;
  static constexpr void Describe(ValueType& type) {
    // For a link to a plain node `info` stays as it was.
    if constexpr (std::is_base_of_v<Component, T>) type.info = &Described<T>::info;
    type.hasLinks = true;
    type.links = [](void* value, auto visit, void* context) { visit(*static_cast<Weak<T>*>(value), context); };
  }
  static void Write(WireWriter&, const Weak<T>&) { throw WireError("scene objects don't travel"); }
  static void Read(WireReader&, Weak<T>&) { throw WireError("scene objects don't travel"); }
  static Json ToJson(const Weak<T>&) { return {}; }
  static void FromJson(const Json& json, Weak<T>& value) {
    if (json.IsNull()) return void(value = nullptr);
    Node& node = FindLink(json);
    if constexpr (std::is_same_v<T, Node>) {
      value = &node;
    } else {
      value = node.Get<T>();
      // Only a JSON null may give an empty link; a node that lacks a T is an error.
      if (!value) json.Fail("a node with another component");
    }
  }
};

// The comma gives the variable its value whatever the call returns; the class in its name lets one
// file register several.
#define REGISTER_COMPONENT(Class) \
  [[maybe_unused]] static const bool sRegistered##Class = (RegisterClasses<Class>(), true);

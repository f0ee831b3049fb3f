#pragma once
// Properties by their type, in fixed point where they are fractions: 10,000 is 1. One that isn't there has
// its default. They are read, added and used by the rules of model/formula.h.

#include "core/containers.h"
#include "model/prop_type.h"

using PropMap = Map<PropType, int32_t>;

// What makes up the properties of a character. Formula::CALC_PROP adds all layers to the base, in this
// order; whoever changes one has it do so.
struct PropLayers {
  PropMap PropDict = Empty;      // the result, which everything reads
  PropMap InfoPropDict = Empty;  // the base; without entries it is the configuration's
  PropMap LevelPropDict;         // from the server
  PropMap PassivePropDict = Empty;
  Map<int32_t, PropMap> TaggedPassivePropDict = Empty;        // of passive items in the bag, by entity id
  Map<int32_t, PropMap> ActionPropDict = Empty;               // of running actions, by cookie
  Map<Text, Map<int32_t, PropMap>> AdditionPropDict = Empty;  // the same by level type; the more, the less each counts
  PropMap WeaponPropDict;                                     // of the weapon in hand
  Map<int32_t, PropMap> AccessoryPropDict = Empty;            // of worn accessories, by entity id
  PropMap GamePropDict = Empty;                               // from the server, for the whole match
  Map<int32_t, PropMap> SkillPropDict = Empty;                // by skill id; no layer
};

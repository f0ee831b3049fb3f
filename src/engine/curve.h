#pragma once
// A smooth curve through its keys. Without keys, Evaluate gives what it gets. Templates write it in one of three ways:
//
//   {"keys": [{"time": 0, "value": 0, "outTangent": 2}, {"time": 1, "value": 1}]}
//   [[0, 0], [0.2, 1], [1, 0]]   // times and values, joined by straight lines
//   "Bundles/Curves/pop"         // the path of a file with one of the above

#include "core/containers.h"
#include "core/describe.h"

class Json;

struct CurveKeys {
  struct Key {
    float time = 0, value = 0;
    float inTangent = 0, outTangent = 0;  // how steeply the curve comes and leaves
    DESCRIBE(Key, time, value, inTangent, outTangent)
  };
  List<Key> keys;
  DESCRIBE(CurveKeys, keys)
};

struct AnimationCurve : CurveKeys {
  float Evaluate(float time) const;
  static AnimationCurve Read(const Json& json);
};

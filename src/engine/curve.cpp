#include "engine/curve.h"

#include <algorithm>

float AnimationCurve::Evaluate(float time) const {
  if (keys.empty()) return time;  // a straight line from 0 to 1
  auto next = std::find_if(keys.begin(), keys.end(), [&](auto& key) { return key.time > time; });
  if (next == keys.begin()) return keys.front().value;
  if (next == keys.end()) return keys.back().value;
  auto &from = *(next - 1), &to = *next;
  float length = to.time - from.time;
  float passed = (time - from.time) / length, left = 1 - passed;
  // The cubic curve that goes through both keys with their slopes.
  return left * left * ((1 + 2 * passed) * from.value + passed * length * from.outTangent) +
         passed * passed * ((1 + 2 * left) * to.value - left * length * to.inTangent);
}

AnimationCurve AnimationCurve::Read(const Json& json) {
  if (json.IsString()) {
    Text bytes = Assets::read ? Assets::read(json.AsString()) : Text();
    if (bytes.IsAbsent()) json.ThrowExpected("the path of a curve");
    Json file = Json::Parse(bytes, json.AsString());
    if (file.IsString()) file.ThrowExpected("a curve");  // Another path could lead back to this file, without end.
    return Read(file);
  }
  AnimationCurve curve;
  if (!json.IsArray()) {  // An object tells the slopes at its keys, too.
    Codec<CurveKeys>::FromJson(json, curve);
    return curve;
  }
  // A mere list of points [time, value] is joined by straight lines.
  for (auto& point : json.AsArray()) {
    Vector2 timeAndValue;
    Codec<Vector2>::FromJson(point, timeAndValue);
    Key key{timeAndValue.x, timeAndValue.y};
    if (!curve.keys.empty()) {
      auto& last = curve.keys.back();
      if (key.time <= last.time) point.ThrowExpected("a later time than before");
      last.outTangent = key.inTangent = (key.value - last.value) / (key.time - last.time);
    }
    curve.keys.push_back(key);
  }
  return curve;
}

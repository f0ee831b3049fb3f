#include "model/track.h"

#include <charconv>
#include <cmath>

#include "core/config_steps.h"
#include "core/log.h"
#include "core/numbers.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"

CONFIG_STEP(AnimationManager)  // lets the start of the program call its Init

float AnimationData::GetTotalTime() const {
  return 1 / static_cast<float>(FrameRate) * static_cast<float>(GetFrameCount() - 1);
}

Pose AnimationData::Sample(float time) const {
  if (Frames.size() < 2) {
    LogUtils::Error("Animation length == {}, anim:{}", Frames.size(), Name);
    return Frames.empty() ? Pose() : Frames[0];
  }
  // Not `time * FrameRate`, which would round differently from the servers.
  float frame = std::max(time, 0.f) / (1 / static_cast<float>(FrameRate));
  size_t wholeFrame = ClampTo<size_t>(frame);
  if (time >= GetTotalTime() || wholeFrame + 1 >= Frames.size()) return Frames.back();
  float part = frame - static_cast<float>(wholeFrame);
  auto &a = Frames[wholeFrame], &b = Frames[wholeFrame + 1];
  return {Vector3::Lerp(a.pos, b.pos, part), Quaternion::Lerp(a.rot, b.rot, part),
          Vector3::Lerp(a.scale, b.scale, part)};
}
Pose AnimationData::Sample(float time, TrackSampleType type, float totalTime) const {
  time = std::max(time, 0.f);
  float length = GetTotalTime();
  if (type == TrackSampleType::Stretch) time = totalTime == 0 ? 0 : time * length / totalTime;
  if (type == TrackSampleType::Loop) time = length > 0 ? std::fmod(time, length) : 0;
  return Sample(time);
}

// ---- loading

namespace {
constexpr std::string_view kFolder = "AssetBundles/Config/Animation/";
Map<Text, AnimationData> sTracks;

// Reads as many numbers as `numbers` has room for; commas stand between them. What follows the last one is ignored.
// False when there are too few, or something that is no number.
bool ReadNumbers(std::string_view text, std::span<float> numbers) {
  for (float& number : numbers) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    text.remove_prefix(static_cast<size_t>(end - text.begin()));
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    if (error != std::errc() || !std::isfinite(number)) return false;
    if (!text.empty() && text[0] != ',') return false;
    if (text.empty() && &number != &numbers.back()) return false;
    text.remove_prefix(text.empty() ? 0 : 1);
  }
  return true;
}

// The file has the frame rate, then a line a frame: position, angles in degrees, and scale. One that can't be read
// gives no frames and a frame rate of 0.
AnimationData LoadAnimData(std::string_view path) {
  Text text = ResouceUtils::LoadText(path);
  while (text.ends_with('\n') || text.ends_with('\r')) text.pop_back();
  AnimationData track;
  bool valid = true;
  ForEachLine(text, [&](std::string_view line) {
    if (!valid) return;
    float numbers[9] = {};
    if (track.FrameRate == 0) {
      valid = ReadNumbers(line, {numbers, 1}) && numbers[0] >= 1;
      track.FrameRate = ClampTo<int32_t>(numbers[0]);
    } else if (line.empty()) {
      // An empty line is a frame in which nothing can be seen: its scale is 0.
      track.Frames.push_back({{}, {}, {}});
      return;
    } else {
      valid = ReadNumbers(line, numbers);
      auto* n = numbers;
      track.Frames.push_back({{n[0], n[1], n[2]}, Quaternion::Euler(n[3], n[4], n[5]), {n[6], n[7], n[8]}});
    }
    if (!valid) LogUtils::Error("try to parse {} error.{}", line, path);
  });
  return valid ? track : AnimationData();
}
}  // namespace

void AnimationManager::Init() {
  sTracks.clear();
  for (auto& file : ResouceUtils::LoadLines(std::string(kFolder) + "animation_list.txt")) {
    auto track = LoadAnimData(std::string(kFolder) + file);
    if (track.FrameRate == 0) continue;  // The file can't be read, which is logged.
    track.Name = file;
    sTracks[file.substr(0, file.rfind('.'))] = std::move(track);
  }
}
Ptr<const AnimationData> AnimationManager::GetAnimationData(std::string_view name) {
  return std::as_const(sTracks).Find(name);
}

/*
 * Carries a SourceInfo as its bare Id, on the wire and in JSON.
 */
#pragma once
// For the sources that register records with a SourceInfo.

#include "core/codec.h"
#include "model/source_info.h"

template <>
struct Codec<SourceInfo> {
  static constexpr auto kind = ValueKind::Integer;
  static void Write(WireWriter& out, const SourceInfo& value) { out.Int(value.Id); }
  // Replaces the whole value, so the other fields return to defaults and Inited becomes false.
  static void Read(WireReader& in, SourceInfo& value) { value = SourceInfo{in.Int<int32_t>()}; }
  static Json ToJson(const SourceInfo& value) { return value.Id; }
  static void FromJson(const Json& json, SourceInfo& value) {
    value = SourceInfo{static_cast<int32_t>(json.AsInteger())};
  }
  // Differences in unsent fields don't count.
  static bool Same(const SourceInfo& a, const SourceInfo& b) { return a.Id == b.Id; }
};

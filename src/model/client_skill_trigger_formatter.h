#pragma once
#include "core/wire.h"

struct ClientSkillTriggerMsg;

// A shorter form of a skill trigger for who wants it: its values one after another, and a place only
// where there is one. Messages carry the usual form.
struct ClientSkillTriggerMsgFormatter {
  static void Serialize(WireWriter& out, const ClientSkillTriggerMsg& message);
  static void Deserialize(WireReader& in, ClientSkillTriggerMsg& message);
};

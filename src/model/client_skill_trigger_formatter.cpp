/*
 * Writes a skill trigger as a bare run of values and reads it back. Nothing in the data names a
 * value, so both methods must go through the ids and the two poses in the same order.
 */
#include "model/client_skill_trigger_formatter.h"

#include "model/records.h"

// A flag tells whether a place follows. In this form a rotation begins with its w.
void ClientSkillTriggerMsgFormatter::Serialize(WireWriter& out, const ClientSkillTriggerMsg& message) {
  auto writePose = [&](bool has, Vector3 pos, Quaternion rot) {
    out.Bool(has);
    // A missing place costs just its flag, while one that is there adds seven floats.
    if (!has) return;
    for (float value : {pos.x, pos.y, pos.z, rot.w, rot.x, rot.y, rot.z}) out.Float(value);
  };
  out.Int(message.SkillId);
  out.Int(message.TriggerIndex);
  out.Int(message.ClientTriggerId);
  writePose(message.HasPos, message.SkillPos, message.SkillRot);
  writePose(message.CustomPos, message.TriggerPos, message.TriggerRot);
}

void ClientSkillTriggerMsgFormatter::Deserialize(WireReader& in, ClientSkillTriggerMsg& message) {
  auto readPose = [&](bool& has, Vector3& pos, Quaternion& rot) {
    has = in.Bool();
    if (!has) return;
    for (float* value : {&pos.x, &pos.y, &pos.z, &rot.w, &rot.x, &rot.y, &rot.z}) *value = in.Float();
  };
  // Clears a reused message first, because readPose leaves position and rotation as they were when
  // the flag is false.
  message = {};
  message.SkillId = in.Int<int32_t>();
  message.TriggerIndex = in.Int<int32_t>();
  message.ClientTriggerId = in.Int<int32_t>();
  readPose(message.HasPos, message.SkillPos, message.SkillRot);
  readPose(message.CustomPos, message.TriggerPos, message.TriggerRot);
}

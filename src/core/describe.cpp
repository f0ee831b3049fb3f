#include "core/describe.h"

#include <strings.h>

#include <mutex>
#include <ranges>

#include "core/codec.h"

namespace {
std::vector<const ClassInfo*>& Classes() {
  static auto* classes = new std::vector<const ClassInfo*>;
  return *classes;
}
std::vector<const ClassInfo*> sByTypeCode;  // null where no class has the code
}  // namespace

void ClassInfo::Register(ClassInfo& info) {
  if (std::find(Classes().begin(), Classes().end(), &info) == Classes().end()) Classes().push_back(&info);
  if (info.typeCode == 0) return;  // It never travels with a code.
  if (sByTypeCode.size() <= info.typeCode) sByTypeCode.resize(info.typeCode + 1u);
  sByTypeCode[info.typeCode] = &info;  // Of several classes with one code the last one counts.
}

const std::vector<const ClassInfo*>& ClassInfo::All() { return Classes(); }

const ClassInfo* ClassInfo::FindByTypeCode(uint16_t code) {
  return code < sByTypeCode.size() ? sByTypeCode[code] : nullptr;
}

const ClassInfo* ClassInfo::Find(std::string_view name, const ClassInfo& root) {
  for (auto* info : Classes())
    if (info->name == name && info->IsKindOf(root)) return info;
  return nullptr;
}

static std::mutex sTypesMutex;
static std::vector<const ValueType*> sTypes;
void MakeKnownToScripts(const ValueType& type) {
  std::lock_guard lock(sTypesMutex);
  if (std::find(sTypes.begin(), sTypes.end(), &type) == sTypes.end()) sTypes.push_back(&type);
}
std::vector<const ValueType*> RememberedTypes() {
  std::lock_guard lock(sTypesMutex);
  return sTypes;
}

const Member* ClassInfo::FindMember(std::string_view name) const {
  const Member* inOtherCase = nullptr;
  for (auto& member : Members()) {
    if (member.name == name) return &member;
    bool isSameLetters =
        member.name.size() == name.size() && strncasecmp(member.name.data(), name.data(), name.size()) == 0;
    if (isSameLetters && !inOtherCase) inOtherCase = &member;
  }
  return inOtherCase;
}

const ClassInfo::Lists& ClassInfo::MakeMemberLists() const {
  static std::recursive_mutex mutex;  // The base classes' lists are made on the way.
  std::lock_guard lock(mutex);
  if (auto* lists = myLists.load(std::memory_order_acquire)) return *lists;
  if (!ownMembers) throw AccessError("a class is used that nobody has registered");
  auto* lists = new Lists;
  if (base) *lists = base->MemberLists();

  bool travels = true;
  bool isOptional = false;
  for (auto* member = ownMembers(); member->type; ++member) {
    if (member->type->kind == ValueKind::OffWire) {
      travels = false;  // The members behind this mark stay off the wire.
      continue;
    }
    if (member->type->kind == ValueKind::Optional) {
      isOptional = true;  // A template may lack the members behind this mark.
      continue;
    }
    if (travels) lists->wireMembers.push_back(*member);
    if (member->type->kind == ValueKind::Gap) continue;  // It only keeps a place free on the wire.
    lists->members.push_back(*member);
    lists->members.back().isOptional = isOptional;
  }

  // Numbers that lie side by side are read and written at once. They are counted from the last member to the first, as
  // each adds one to the count of the member behind it.
  const Member* behind = nullptr;
  for (auto& member : lists->wireMembers | std::views::reverse) {
    if (member.type == TypeOf<int32_t>) {
      bool touches = behind && behind->offset == member.offset + sizeof(int32_t);
      member.adjacentInts = 1 + (touches ? behind->adjacentInts : 0);
    }
    behind = &member;
  }
  myLists.store(lists, std::memory_order_release);
  return *lists;
}

#include "core/script_hooks.h"

// The linker gathers the hooks of all sources; there may be none.
extern "C" {
[[gnu::weak]] extern HookMethod __start_hooks[];
[[gnu::weak]] extern HookMethod __stop_hooks[];
[[gnu::weak]] extern HookEvent __start_hook_events[];
[[gnu::weak]] extern HookEvent __stop_hook_events[];
}

std::span<HookMethod> HookMethod::All() { return {__start_hooks, __stop_hooks}; }
std::span<HookEvent> HookEvent::All() { return {__start_hook_events, __stop_hook_events}; }

bool HookMethod::IsReplaced(const void* self) const { return Hooks::IsReplaced(*this, const_cast<void*>(self)); }

#pragma once
// For the source file of a component, which templates can name from then on: REGISTER_COMPONENT(QuitDialog)

#include "core/register_class.h"
#include "engine/scene_codecs.h"

#define REGISTER_COMPONENT(Class) [[maybe_unused]] static const bool sRegistered##Class = RegisterClasses<Class>();

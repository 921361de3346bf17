#pragma once

#include "Engine/Scene/Entity.h"

// The editor's handle for a group of objects placed together. Levels contain the objects themselves; components that
// need a real entity refuse to attach to it.
class VPrefabInstance : public VisBaseEntity_cl
{
  V_DECLARE_CLASS
};

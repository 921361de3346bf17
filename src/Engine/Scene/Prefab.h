#pragma once

#include "Engine/Scene/Entity.h"

// The handle of a group of objects that an editor places as one. Levels hold the objects themselves; components that
// need a real entity refuse this one.
class VPrefabInstance : public VisBaseEntity_cl
{
  V_DECLARE_CLASS
};

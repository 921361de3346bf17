/*
 * Registers VPrefabInstance with the engine module as an abstract entity class.
 */
#include "Engine/Scene/Prefab.h"

V_DEFINE_ABSTRACT_CLASS(VPrefabInstance, VisBaseEntity_cl, Vision::EngineModule);

/*
 * Lets go of a zone's remaining objects when the zone is destroyed.
 */
#include "Engine/Scene/ZoneResource.h"

V_DEFINE_CLASS(VisZoneResource_cl, VisTypedEngineObject_cl, Vision::EngineModule);

VisZoneResource_cl::~VisZoneResource_cl()
{
  while (!m_Objects.empty())
    m_Objects.back()->VisTypedEngineObject_cl::SetParentZone(nullptr);
}

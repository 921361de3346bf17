#include "Engine/Scene/ZoneResource.h"

#include <algorithm>

V_DEFINE_CLASS(VisZoneResource_cl, VisTypedEngineObject_cl, Vision::EngineModule);

VisZoneResource_cl::~VisZoneResource_cl()
{
  while (!m_Objects.empty())
    m_Objects.back()->VisTypedEngineObject_cl::SetParentZone(nullptr);
}

void VisZoneResource_cl::RemoveObject(VisTypedEngineObject_cl* object)
{
  const auto entry = std::find(m_Objects.rbegin(), m_Objects.rend(), object);  // the youngest go most often
  if (entry != m_Objects.rend())
    m_Objects.erase(std::next(entry).base());
}

#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VCompiledTechnique;

// Covers doorways to unloaded zones with dark fog, where the sky would otherwise show. The fog fades out when the zone
// has loaded, and back in before it unloads.
class DoorwayVeils
{
public:
  DoorwayVeils();
  ~DoorwayVeils();
  void Draw() const;  // into the current context

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

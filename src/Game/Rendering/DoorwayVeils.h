#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VCompiledTechnique;

// Covers doorways to unloaded zones with dark fog, because the sky would be visible there. The fog fades out when the
// zone was loaded, and fades in before it is unloaded.
class DoorwayVeils
{
public:
  DoorwayVeils();
  ~DoorwayVeils();
  void Draw() const;  // draws into the current context

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VCompiledTechnique;

// Fills the openings to zones that aren't there with dark fog, in place of the sky that would show in
// them. As such a zone comes its room appears out of that haze, and it sinks into it before it goes.
class DoorwayVeils
{
public:
  DoorwayVeils();
  ~DoorwayVeils();
  void Draw() const;  // into the current context, over what lies behind the openings

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VCompiledTechnique;
class VisionVisibilityCollector_cl;

// Darkens the floor below characters, corpses and dropped weapons when the player's settings leave out moving shadows.
// Otherwise, they would seem to float.
class GroundShadows
{
public:
  GroundShadows();
  ~GroundShadows();
  void Draw(const VisionVisibilityCollector_cl& collector) const;  // draws into the current context

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

#pragma once

#include "Engine/Base/Ref.h"

class VFogObject;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VParticleWallmark;

// Draws invisible examples of objects whose shaders the first picture of a scene may not use, but later pictures do:
// glass, decals, fog, shadows of a point light, a fade between two colour gradings. Drivers complete a shader when it
// is first used, which can take 0.1 s on a software driver. With these examples, that happens behind the loading
// screen.
class ShaderExamples
{
public:
  ShaderExamples();  // places the examples in front of the camera
  ~ShaderExamples();

private:
  VSmartPtr<VisLightSource_cl> m_Light;
  VSmartPtr<VisBaseEntity_cl> m_Glass;
  VSmartPtr<VParticleWallmark> m_Decal;
  VSmartPtr<VFogObject> m_Fog;
};

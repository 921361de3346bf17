#pragma once

#include "Engine/Base/Ref.h"

class VFogObject;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VParticleWallmark;

// Invisible examples of what the first picture of a scene may lack and later ones show: glass, decals, fog, the shadows
// of a point light, a fade between two colour gradings. Drivers finish a shader at its first draw, which takes a
// software driver up to 0.1 s. With the examples in the first picture, it happens behind the loading screen.
class ShaderExamples
{
public:
  ShaderExamples();  // in front of the camera
  ~ShaderExamples();

private:
  VSmartPtr<VisLightSource_cl> m_Light;
  VSmartPtr<VisBaseEntity_cl> m_Glass;
  VSmartPtr<VParticleWallmark> m_Decal;
  VSmartPtr<VFogObject> m_Fog;
};

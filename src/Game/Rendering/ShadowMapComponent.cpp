/*
 * Reads the player's scale for shadow fade distances afresh on each call, so callers needn't cache
 * it.
 */
#include "Game/Rendering/ShadowMapComponent.h"

#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Settings.h"

V_DEFINE_ABSTRACT_CLASS(IVShadowMapComponent, VaelComponent, GameModule);

float GetShadowDistanceFadeFactor()
{
  return GetGameGlobals()->GetSettings().GetFloat("Graphics.Shadow.DistanceFadeFactor");
}

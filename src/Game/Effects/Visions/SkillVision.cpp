/*
 * Gives the picture its skill look: the camera's depth of field from the game constants, and a
 * screen mask of waving air that depends on the mode. SetMode stores the mode and starts a new
 * initialisation when the look changes, which leads back to CreateScreenMask. CopyParametersFrom
 * takes the same path, so a copied mode also brings its mask.
 */
#include "Game/Effects/Visions/SkillVision.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Effects/Visions/VisionLooks.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"

V_DEFINE_CLASS(SkillVision, BaseVision, GameModule);
V_REGISTER_VARIABLES(SkillVision, BaseVision_BuildVarList, "Skill vision effect");

void SkillVision::CopyParametersFrom(VPostProcessingBaseComponent* other)
{
  if (const auto* source = VCast<SkillVision>(other))
    SetMode(source->m_Mode);
}

// Changes the mode. A new look requires a new initialisation, because only that creates the screen mask.
void SkillVision::SetMode(Mode mode)
{
  // From kMode_Skill to kMode_Dash both sides are false, so the mask stays; from kMode_UvLight to
  // kMode_Dash they differ. m_Mode must change before the new initialisation, because
  // CreateScreenMask reads it.
  const bool isNewLook = (mode == kMode_UvLight) != (m_Mode == kMode_UvLight);
  m_Mode = mode;
  if (isNewLook)
    ReInitializePostProcessor();
}

void SkillVision::ModifyViewParameters(CameraViewParameters& parameters) const
{
  // A constant of -1 keeps the value that the camera already has; another number, even 0, replaces
  // it.
  constexpr float kUnset = -1.0f;
  const GameConstants::Camera& constants = GetGameGlobals()->GetConstants().camera;
  const auto replace = [](float& value, float newValue) {
    if (newValue != kUnset)
      value = newValue;
  };
  replace(parameters.nearFocus, constants.dof_skill_nearfocus);
  replace(parameters.focusPoint, constants.dof_skill_focuspoint);
  replace(parameters.focusDepth, constants.dof_skill_focusdepth);
  replace(parameters.focusDepthSecond, constants.dof_skill_focusdepthsecond);
  replace(parameters.speedMax, constants.dof_skill_speedmax_degsec);
  replace(parameters.blurScale, constants.dof_skill_blurscale);
  replace(parameters.blurOffsetScale, constants.dof_skill_bluroffsetscale);
}

VSmartPtr<ScreenMaskHandle> SkillVision::CreateScreenMask() const
{
  constexpr WavingMask kUvLook{.technique = "Contortion_UvVision", .maxSpeed = 2.0f, .height = 0.76f, .size = 0.45f};
  constexpr WavingMask kSkillLook{
      .technique = "Contortion_SkillVision", .maxSpeed = 1.5f, .height = 0.45f, .size = 0.5f};
  return (m_Mode == kMode_UvLight ? kUvLook : kSkillLook).Create();
}

/*
 * Holds what the types of camera modes share: reading their values from XML, following a target
 * and calculating the field of view. Advance splits a frame into small steps, moves
 * m_TargetPosition along with them and leaves the view itself to the virtual Step.
 * ApplyToMainCamera then writes the result, so it has to follow Advance.
 */
#include "Game/Avatar/Camera/CameraMode.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// The file

// Reads a number in the notation of C.
static bool ReadNumber(const char* text, float& value)
{
  char* end = nullptr;
  const float number = std::strtof(text, &end);
  // Only white space and the letter f may follow the number: "1.5f" is read as 1.5, but "1,5" is
  // refused. Text that overflows to infinity is refused as well.
  const std::string_view rest(end);
  if (end == text || !std::isfinite(number) || rest.find_first_not_of(" \t\r\nfF") != rest.npos)
    return false;
  value = number;
  return true;
}

void CameraFileElement::Read(const char* child, float& value, const char* attribute)
{
  const TiXmlElement* element = m_Element.FirstChildElement(child);
  const char* text = element ? element->Attribute(attribute) : nullptr;
  // A missing child, a missing attribute and a bad number all count as the same fault, reported at
  // the child's row or, without a child, at the parent's.
  if (!text || !ReadNumber(text, value))
    m_Faults.push_back(FormatString("(%i): '%s' needs a child '%s' with a number in '%s'",
                                    element ? element->Row() : m_Element.Row(), m_Element.Value(), child, attribute));
}

void CameraMode::Load(CameraFileElement& element, bool /*reload*/)
{
  element.Read("Smoothness", Smoothness);
  element.Read("FOVMod", FOVMod);
}

// Life

CameraMode::CameraMode(const CameraManager& manager) : m_Manager(manager)
{
  constexpr float kLeastSmoothingTime = 0.016f;
  const Settings& settings = GetGameGlobals()->GetSettings();
  m_MouseSmoothingFactor = std::clamp(settings.GetFloat("Mouse.SmoothingFactor"), 0.0f, 1.0f);
  m_MouseSmoothingTime = std::max(settings.GetFloat("Mouse.SmoothingTime"), kLeastSmoothingTime);
}

void CameraMode::SnapToTarget()
{
  const VisObject3D_cl* target = GetTarget();
  // During Advance the target position is moved in parts. A snap in between would have the
  // remaining parts added on top and overshoot the target.
  if (!target || m_IsStepping)
    return;
  m_TargetPosition = target->GetPosition();
  m_TargetRotation = target->GetRotationMatrix();
}

void CameraMode::CopyFrom(const CameraMode& previous)
{
  V_ASSERT(&previous != this);
  // Another target's position would make the next Advance treat the gap between both objects as
  // motion.
  if (previous.GetTarget() != GetTarget())
    return;
  m_TargetPosition = previous.m_TargetPosition;
  m_TargetRotation = previous.m_TargetRotation;
}

void CameraMode::ApplyToMainCamera() const
{
  if (VisContextCamera_cl* camera = GetMainCamera())
    camera->Set(hkvMat3(m_CameraRotation), m_CameraPosition);
}

// Motion

void CameraMode::Advance(const CameraBlend& blend, float seconds)
{
  constexpr float kStepSeconds = 0.001f;
  V_ASSERT(!m_IsStepping);
  const VisObject3D_cl* target = GetTarget();
  // Measured from where the last frame ended, and spread over the steps below, whose shares add up
  // to 1. The rotation isn't spread; it applies from the first step. If seconds is 0, no step runs
  // and the motion is left for the next frame.
  const hkvVec3 targetMotion = target ? target->GetPosition() - m_TargetPosition : hkvVec3();
  if (target)
    m_TargetRotation = target->GetRotationMatrix();
  if (const VisContextCamera_cl* camera = GetMainCamera())
    m_CameraPosition = camera->GetPosition();

  m_IsStepping = true;
  for (float rest = seconds; rest > 0.0f;)
  {
    // Includes the remainder; a very short last step would make the view shake.
    const bool isLast = rest < 2.0f * kStepSeconds;
    // A frame of 16.5 ms takes 15 steps of 1 ms and a last one of 1.5 ms.
    const float step = isLast ? rest : kStepSeconds;
    rest = isLast ? 0.0f : rest - step;
    m_TargetPosition += targetMotion * (step / seconds);
    Step(blend, step, isLast);
  }
  m_IsStepping = false;
}

// Field of view

// Returns the horizontal angle that the screen covers in the player's view, in degrees.
static float CalculateScreenAngle(const Settings& settings)
{
  constexpr float kCentimetresPerInch = 2.54f;
  int width = 0, height = 0;
  if (const InferredRenderingSystem* node = GetVaelApp()->GetRenderSetup().GetMainRendererNode())
    node->GetViewContext()->GetSize(width, height);
  const float aspect = height > 0 ? static_cast<float>(width) / static_cast<float>(height) : 16.0f / 9.0f;
  const float diagonal = settings.GetFloat("Screen.DiagonalInch") * kCentimetresPerInch;
  // Follows from Pythagoras: 24 inches are 60.96 cm, which at 16:9 gives a width of about 53.1 cm.
  // Seen from 60 cm, that covers about 48 degrees. The distance must be in centimetres, too.
  const float screenWidth = diagonal * aspect / std::sqrt(aspect * aspect + 1.0f);
  return 2.0f * std::atan2(screenWidth / 2.0f, settings.GetFloat("Screen.Distance")) * kDegreesPerRadian;
}

float CameraMode::GetFieldOfView() const
{
  const Settings& settings = GetGameGlobals()->GetSettings();
  const bool isCalculated = settings.GetString("FOV.Mode") == "calculate";
  const float degrees = isCalculated && GetVaelApp() ? CalculateScreenAngle(settings) : settings.GetFloat("FOV.Fixed");
  // Keeps the angle between 0 and 180 degrees, whatever the settings and FOVMod yield.
  return std::clamp(degrees * FOVMod, 1.0f, 179.0f);
}

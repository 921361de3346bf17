/*
 * Provides the queries and effects that menus share: context and mouse tests, sounds with pad
 * vibration, and setters that treat the states of a control alike. The tests for the mouse
 * position and mouse use depend on the context of the given window, and fail if neither it nor its
 * owners have one, whereas the press tests read the input directly.
 */
#include "Game/GUI/Controls/GuiHelpers.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/SoundEvents.h"
#include "Game/Console/Input/VaelInputMap.h"

#include <algorithm>

// Contexts and input

VSmartPtr<IVGUIContext> GetMainGUIContext()
{
  const VaelApp* application = GetVaelApp();
  return application ? application->GetGUIContext() : nullptr;
}

IVGUIContext* GetWindowContext(VWindowBase& window)
{
  // The search climbs through the owners and stores the result in each window on the way. A window
  // that has a context keeps it, even if its owner gets another one later.
  if (!window.GetContext() && window.GetOwner())
    window.SetContext(GetWindowContext(*window.GetOwner()));
  return window.GetContext();
}

bool IsMouseActive(VWindowBase& window)
{
  const IVGUIContext* context = GetWindowContext(window);
  return context && context->IsMouseActive();
}

bool IsMouseInside(VWindowBase& window)
{
  const IVGUIContext* context = GetWindowContext(window);
  return context && window.GetBoundingBox().Contains(context->GetMousePosition());
}

bool IsMouseClicked()
{
  return VInput::WentDown(CT_MOUSE_LEFT_BUTTON);
}

bool IsTriggered(int trigger)
{
  return GetInputMap()->GetTriggerState(trigger) != 0.0f;
}

// Feedback

static constexpr float kMenuVibrationFrequency = 0.01f;

void PlayMenuSound(const char* eventPath)
{
  PlaySoundEvent(eventPath);
}

void PlayConfirmVibration()
{
  GetInputMap()->PlayForceFeedback(15000, kMenuVibrationFrequency, 0.1f);
}

void PlayMoveVibration()
{
  GetInputMap()->PlayForceFeedback(6000, kMenuVibrationFrequency, 0.07f);
}

void PlayMenuFeedback(const char* eventPath)
{
  PlayMenuSound(eventPath);
  PlayConfirmVibration();
}

// Appearance

VColorRef ColorFromFloats(float red, float green, float blue, float alpha)
{
  const auto toByte = [](float channel) {
    // The limit applies before the conversion, so 1.0 gives 255 rather than 255.99, and larger
    // values also give 255. A value of 0.5 gives 127.995, which is cut to 127. Negative values and
    // NaN fail the comparison and give 0.
    return channel > 0.0f ? static_cast<int>(std::min(channel * 255.99f, 255.0f)) : 0;
  };
  return {toByte(red), toByte(green), toByte(blue), toByte(alpha)};
}

void SetTextStatesFont(VTextStates& texts, VGuiFont* font)
{
  texts.SetFont(font);
}

void SetImageStatesTexture(VWindowBase& control, VTextureObject* texture)
{
  if (VImageStates* images = control.GetImageStates())
    images->SetTexture(texture);
}

void SetImageStatesTextureFile(VImageStates& images, std::string_view fileName)
{
  images.SetTexture(VGUIManager::GlobalManager().LoadTexture(fileName));
}

void SetImageStatesTextureRect(VImageStates& images, const VRectanglef& fractions)
{
  images.SetRange(fractions);
}

void RotateControlOnRing(const VWindowBase& ring, VTransform2D& transform, VWindowBase& control, float radians)
{
  // The rotation is built anew and not added to the old one, so radians is the whole angle from
  // the unrotated position. The caller's transform is set even if the control has no images.
  transform = VTransform2D::RotationAbout(ring.GetBoundingBox().GetCenter(), radians);
  if (VImageStates* images = control.GetImageStates())
    images->SetTransform(transform);
}

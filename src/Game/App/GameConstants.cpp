#include "Game/App/GameConstants.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

namespace
{
// Returns the numbers of a text, which are separated by blanks or commas.
std::vector<float> ParseNumbers(const char* text)
{
  std::vector<float> numbers;
  while (*text)
  {
    char* end = nullptr;
    const float number = strtof(text, &end);
    if (end == text)
    {
      ++text;
      continue;
    }
    numbers.push_back(number);
    text = end;
  }
  return numbers;
}

// Reads the attributes of one element. If an attribute is missing or not a finite number, the value stays unchanged.
class ConstantsElement
{
public:
  ConstantsElement(const TiXmlNode* root, const char* name) : m_Element(root ? root->FirstChildElement(name) : nullptr)
  {}

  void Read(const char* name, float& value) const
  {
    const char* text = GetText(name);
    if (const float number = text ? strtof(text, nullptr) : value; CheckNumbers(name, {number}))
      value = number;
  }

  void Read(const char* name, int& value) const
  {
    if (const char* text = GetText(name))
      value = static_cast<int>(strtol(text, nullptr, 10));
  }

  void Read(const char* name, VString& value) const
  {
    if (const char* text = GetText(name))
      value = text;
  }

  void Read(const char* name, std::array<float, 4>& values) const
  {
    const std::vector<float> numbers = GetNumbers(name);
    if (numbers.size() >= 3)
      std::copy_n(numbers.begin(), std::min<size_t>(numbers.size(), 4), values.begin());
  }

  void Read(const char* name, hkvVec3& value) const
  {
    const std::vector<float> numbers = GetNumbers(name);
    if (numbers.size() >= 3)
      value = hkvVec3(numbers[0], numbers[1], numbers[2]);
  }

  void Read(const char* name, VColorRef& color) const
  {
    std::vector<float> numbers = GetNumbers(name);
    if (numbers.size() < 3)
      return;
    numbers.resize(4, 255.0f);  // the alpha value may be missing
    color = VColorFromFloats(numbers[0] / 255.0f, numbers[1] / 255.0f, numbers[2] / 255.0f, numbers[3] / 255.0f);
  }

private:
  const char* GetText(const char* name) const { return m_Element ? m_Element->Attribute(name) : nullptr; }
  std::vector<float> GetNumbers(const char* name) const
  {
    const char* text = GetText(name);
    std::vector<float> numbers = text ? ParseNumbers(text) : std::vector<float>();
    return CheckNumbers(name, numbers) ? numbers : std::vector<float>();
  }
  bool CheckNumbers(const char* name, const std::vector<float>& numbers) const
  {
    const bool isSound = std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
    if (!isSound)
      VisError_cl::Warning("GameConstants::Load: constants.xml, line %i: %s=\"%s\" is no number; the default counts",
                           m_Element->Row(), name, GetText(name));
    return isSound;
  }

  const TiXmlElement* m_Element;
};

// Attributes have the names of the members.
#define READ(name) element.Read(#name, values.name)

void Read(const ConstantsElement& element, GameConstants::Camera& values)
{
  READ(dof_default_focuspoint);
  READ(dof_default_focusdepth);
  READ(dof_default_focusdepthsecond);
  READ(dof_default_blurradius);
  READ(dof_motion_speedmax_degsec);
  READ(dof_motion_focuspoint);
  READ(dof_motion_focusdepth);
  READ(dof_motion_focusdepthsecond);
  READ(dof_motion_blurscale);
  READ(dof_motion_bluroffsetscale);
  READ(dof_skill_nearfocus);
  READ(dof_skill_focuspoint);
  READ(dof_skill_focusdepth);
  READ(dof_skill_focusdepthsecond);
  READ(dof_skill_speedmax_degsec);
  READ(dof_skill_blurscale);
  READ(dof_skill_bluroffsetscale);
  READ(dof_zoom_depth_factor);
  READ(dof_zoom_depth_offset);
  READ(dof_zoom_blurradius);
}

void Read(const ConstantsElement& element, GameConstants::Footstep& values)
{
  READ(historyTimeout);
  READ(suspiciousNoiseRunBoost);
}

void Read(const ConstantsElement& element, GameConstants::Selection& values)
{
  READ(highlightFadeInTimeInSeconds);
  READ(highlightFadeOutTimeInSeconds);
  READ(iconFadeInTimeInSeconds);
  READ(iconFadeOutTimeInSeconds);
  READ(iconDisplayDelayInSeconds);
  READ(maxOcclusionQueries);
  READ(highlightSelectionColorNear);
  READ(highlightSelectionColorFar);
  READ(highlightSelectionColorAOE);
}

void Read(const ConstantsElement& element, GameConstants::ObjectFadeTime& values)
{
  READ(enemyShadowBoltFadeOut);
  READ(weaponFadeOut);
}

void Read(const ConstantsElement& element, GameConstants::SecurityCamera& values)
{
  READ(apertureAngle);
  READ(viewDistance);
  READ(visualizationDistance);
  READ(pitch);
  READ(turnSpeed);
  READ(turnSpeedTracking);
  READ(detectionTime);
  READ(trajectoryTrackingTime);
  READ(trackingLostTime);
  READ(colorRed);
  READ(colorYellow);
  READ(colorGreen);
}

void Read(const ConstantsElement& element, GameConstants::UvLight& values)
{
  READ(dps);
  READ(increase_multiplier);
}

void Read(const ConstantsElement& element, GameConstants::Stomp& values)
{
  READ(damageAmount);
  READ(damageRadius);
  READ(shakeScreenIntensity);
  READ(stunDuration);
  READ(soundEffect);
  READ(particleEffect);
}

void Read(const ConstantsElement& element, GameConstants::TextureManager& values)
{
  READ(TexturePanicModeEnabled);
  READ(TexturePanicUnloadStart);
  READ(TexturePanicUnloadEnd);
  READ(TexturePanicResetAllPanicTextures);
}

void Read(const ConstantsElement& element, GameConstants::Challenge& values)
{
  READ(penalty);
}

void Read(const ConstantsElement& element, GameConstants::Dialog& values)
{
  READ(upgradeDistance);
  READ(upgradeHeight);
  READ(listenerOffset);
}
}

void GameConstants::Load()
{
  TiXmlDocument document;
  if (!LoadXml(document, "constants.xml") && document.ErrorId() != TiXmlBase::TIXML_ERROR_OPENING_FILE)
  {
    VisError_cl::Warning("GameConstants::Load: constants.xml, line %i: %s; what stands behind it keeps its defaults",
                         document.ErrorRow(), document.ErrorDesc());
  }
  const TiXmlElement* root = document.RootElement();
  Read({root, "camera"}, camera);
  Read({root, "footstep"}, footstep);
  Read({root, "selectionmanager"}, selectionmanager);
  Read({root, "objectfadetime"}, objectfadetime);
  Read({root, "securitycamera"}, securitycamera);
  Read({root, "uvlight"}, uvlight);
  Read({root, "morvikJumpStomp"}, morvikJumpStomp);
  Read({root, "morvikBullrushStomp"}, morvikBullrushStomp);
  Read({root, "TextureManager"}, textureManager);
  Read({root, "challenge"}, challenge);
  Read({root, "dialog"}, dialog);
  ConstantsElement(root, "threedirlighting").Read("values", threedirlighting);
  morvikJumpStomp.damageAmount = std::max(morvikJumpStomp.damageAmount, 1);
  morvikBullrushStomp.damageAmount = std::max(morvikBullrushStomp.damageAmount, 1);
}

/*
 * Fills the tuning values from an XML file on top of the defaults that the members already hold.
 * Load wraps child elements of the root and hands them to Read overloads chosen by the type of the
 * group, which fetch the attributes through ConstantsElement. A missing file, element or attribute
 * leaves the affected values as they were, so the calls need no checks of their own. Only the two
 * damage amounts are corrected afterwards.
 */
#include "Game/App/GameConstants.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/XmlNumbers.h"

#include <algorithm>
#include <vector>

namespace
{
// Reads the attributes of one element. If an attribute is missing or malformed, the value stays unchanged.
class ConstantsElement
{
public:
  // Both a null root and a root without such a child give a null element, which the readers below
  // treat as having no attributes.
  ConstantsElement(const TiXmlNode* root, const char* name) : m_Element(root ? root->FirstChildElement(name) : nullptr)
  {}

  // Serves the plain numbers; for strings, arrays, vectors and colours the non-template overloads
  // below win, as C++ prefers them on an equal match.
  template <typename Number>
  void Read(const char* name, Number& value) const
  {
    if (m_Element)
      ReadXmlAttribute(*m_Element, name, value);
  }

  void Read(const char* name, VString& value) const
  {
    if (const char* text = m_Element ? m_Element->Attribute(name) : nullptr)
      value = text;
  }

  void Read(const char* name, std::array<float, 4>& values) const
  {
    const std::vector<float> numbers = ReadList(name);
    // Three numbers replace the first three values and leave the fourth at its default; numbers
    // after the fourth are ignored.
    std::copy_n(numbers.begin(), std::min<size_t>(numbers.size(), 4), values.begin());
  }

  void Read(const char* name, hkvVec3& value) const
  {
    // Indexing up to 2 is in range because ReadList gives back no list of one or two numbers.
    if (const std::vector<float> numbers = ReadList(name); !numbers.empty())
      value = hkvVec3(numbers[0], numbers[1], numbers[2]);
  }

  void Read(const char* name, VColorRef& color) const
  {
    std::vector<float> numbers = ReadList(name);
    if (numbers.empty())
      return;
    numbers.resize(4, 255.0f);  // the alpha value may be missing
    // The file counts channels from 0 to 255: "255, 51, 0" becomes 1, 0.2 and 0, with alpha filled
    // up to 255 and so 1. The resize has also cut off numbers after the fourth.
    color = VColorFromFloats(numbers[0] / 255.0f, numbers[1] / 255.0f, numbers[2] / 255.0f, numbers[3] / 255.0f);
  }

private:
  // Returns at least three numbers, or none.
  std::vector<float> ReadList(const char* name) const
  {
    std::vector<float> numbers;
    if (m_Element)
      numbers = ReadXmlNumbers(*m_Element, name, m_Element->Attribute(name), " ,");
    // A short list such as "10, 20" is dropped as a whole, so a vector or colour is not changed in
    // part.
    return numbers.size() >= 3 ? numbers : std::vector<float>();
  }

  const TiXmlElement* m_Element;
};

// Attributes have the names of the members.
#define READ(name) element.Read(#name, values.name)

// READ(dof_zoom_blurradius) expands to element.Read("dof_zoom_blurradius",
// values.dof_zoom_blurradius), so renaming a member also renames the attribute that is looked up.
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
  // A file that can't be opened is accepted silently; other errors, such as malformed XML, give
  // the warning.
  if (!LoadXml(document, "constants.xml") && document.ErrorId() != TiXmlBase::TIXML_ERROR_OPENING_FILE)
  {
    VisError_cl::Warning("GameConstants::Load: constants.xml, line %i: %s; what stands behind it keeps its defaults",
                         document.ErrorRow(), document.ErrorDesc());
  }
  // With a null root each lookup below ends in a null element and the defaults stay.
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
  // Clamped after both elements are read, so 0 or a negative number in the file becomes 1.
  morvikJumpStomp.damageAmount = std::max(morvikJumpStomp.damageAmount, 1);
  morvikBullrushStomp.damageAmount = std::max(morvikBullrushStomp.damageAmount, 1);
}

/*
 * Holds the settings of a light's flare and derives two values from them for drawing: the texture
 * and the rotation in radians. UpdateTexture computes both, when the component is attached and
 * again after a variable changes. The other settings are plain values that are stored with the
 * level and read as they are.
 */
#include "Game/Effects/Components/VaelerLensFlare.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/Zones/ZoneResource.h"

V_DEFINE_CLASS(VaelerLensFlare, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VaelerLensFlare, VaelerLensFlare_BuildVarList,
                     "Adds on/off status to geometry supporting emissive textures and optionally an on/off status.");

// Constructor and destructor are defined here because the header only forward-declares
// VTextureObject, which the smart pointer member refers to.
VaelerLensFlare::VaelerLensFlare() = default;
VaelerLensFlare::~VaelerLensFlare() = default;

void VaelerLensFlare::VaelerLensFlare_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  VisVariable_cl::s_szActiveCategory = "Vael Lens Flare";
  // Status is an int32_t, so the type is given explicitly to make it appear as a bool.
  list.Add<&VaelerLensFlare::Status, VULPTYPE_BOOL>("Status", "TRUE", "Light trigger status");
  list.Add<&VaelerLensFlare::LensFlareTexture>("LensFlareTexture", "", "Textures/effe/effe_lensflare1_diff.zct");
  list.Add<&VaelerLensFlare::ScaleFactor>("ScaleFactor", "2.5", "Size scale factor", "CLAMP(0,20)");
  // The names stand in the same order as the enumerators of RotationMode; keep the two in step.
  list.Add<&VaelerLensFlare::m_RotationMode>("RotationMode", "Fixed", "Rotation mode of lens flare",
                                             "Fixed,RandomFixed,Distance");
  list.Add<&VaelerLensFlare::Rotation>("Rotation", "0.01", "Degrees per unit. Sign controls direction.");
  list.Add<&VaelerLensFlare::ColorOverwrite>("ColorOverwrite", "0/0/0",
                                             "Color overwrite. Set to black to use light color");
  list.Add<&VaelerLensFlare::RadiusOverwrite>("RadiusOverwrite", "0.0",
                                              "Visibility radius overwrite. Set to 0 to use light's original");
  list.Add<&VaelerLensFlare::AngleOverwrite>("AngleOverwrite", "0.0",
                                             "Angle overwrite. Set to 0 to use light's original. Also allows to make "
                                             "an omni lights LensFlare only visible from a certain angle.");
  list.Add<&VaelerLensFlare::BloomFactor>("BloomFactor", "0.25", "Bloom factor");
  list.Add<&VaelerLensFlare::PositionOffset>("PositionOffset", "0/0/0",
                                             "Position offset to light in light's local space");
}

void VaelerLensFlare::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(Status, LensFlareTexture, ScaleFactor, m_RotationMode, Rotation, ColorOverwrite, RadiusOverwrite,
                   AngleOverwrite, BloomFactor, PositionOffset);
}

bool VaelerLensFlare::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisLightSource_cl>(object);
}

// Before the component is attached, nothing is loaded here, because OnAttach calls UpdateTexture
// anyway. It doesn't matter which variable changed, so in RotationMode::RandomFixed each change
// also picks a new angle.
void VaelerLensFlare::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelComponent::OnVariableValueChanged(variable, text);
  // While loading a level, the loader creates disposed temporary objects, which need no texture.
  if (GetOwner() && !IsDisposed())
    UpdateTexture();
}

void VaelerLensFlare::UpdateTexture()
{
  // An empty name drops the current texture.
  m_Texture =
      LensFlareTexture.IsEmpty() ? nullptr : Vision::GetTextureManager().Load2DTexture(LensFlareTexture.AsChar());
  AddTextureUser(m_Texture, VCast<ZoneResource>(GetParentZone()));
  // A random number of half kEngineRandMax gives 180 degrees, stored as about 3.14. The other two
  // modes convert Rotation, so in RotationMode::Distance the result is radians for each unit of
  // distance.
  const float degrees = m_RotationMode == RotationMode::RandomFixed
                            ? 360.0f * static_cast<float>(EngineRand()) / static_cast<float>(kEngineRandMax)
                            : Rotation;
  m_RotationRadians = degrees / kDegreesPerRadian;
}

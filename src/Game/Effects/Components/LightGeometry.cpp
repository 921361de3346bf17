/*
 * Switches a lamp between lit and unlit by creating a custom surface set for its entity and
 * writing material data, and in some cases another diffuse texture, to the surfaces. Attaching,
 * property changes and SetStatus lead to SetGlow, which takes its colour from GetGlowColor. A
 * DisplayComponent on the same entity draws into this set, so it is told when this component comes
 * or goes, and is refreshed after a new set is installed.
 */
#include "Game/Effects/Components/LightGeometry.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/DisplayComponent.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <cmath>
#include <utility>

V_DEFINE_CLASS(LightGeometry, VaelRenderComponent, GameModule);
V_REGISTER_VARIABLES(LightGeometry, LightGeometry_BuildVarList,
                     "Adds on/off status to geometry supporting emissive textures and optionally an on/off status.");

void LightGeometry::LightGeometry_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  VisVariable_cl::s_szActiveCategory = "Light Geometry";
  list.Add<&LightGeometry::Status, VULPTYPE_BOOL>("Status", "TRUE", "Light trigger status");
  list.Add<&LightGeometry::BaseColor, VULPTYPE_VECTOR_FLOAT>("BaseColor", "0.4/0.4/0.4", "Light color");
  list.Add<&LightGeometry::ColorMultiplierNew>("ColorMultiplierNew", "0.85",
                                               "Light to LightGeometry intensity multiplier");
}

void LightGeometry::Serialize(VArchive& archive)
{
  VaelRenderComponent::Serialize(archive);
  archive.ExchangeVersion(0);
  archive.Exchange(Status, BaseColor.x, BaseColor.y, BaseColor.z, BaseColor.w, ColorMultiplierNew);
}

void LightGeometry::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelRenderComponent::OnVariableValueChanged(variable, text);
  SetGlow(Status);
}

void LightGeometry::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelRenderComponent::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
}

void LightGeometry::ExchangeState()
{
  bool isOn = Status;
  SaveGameExchangeBool(isOn);
  // The colour is restored before SetStatus, which computes the glow from it. ColorMultiplierNew
  // is not part of the save.
  for (float* channel : {&BaseColor.x, &BaseColor.y, &BaseColor.z, &BaseColor.w})
    SaveGameExchangeFloat(*channel);
  if (!GetSaveStream()->IsWriting())
    SetStatus(isOn);
}

// Owner

bool LightGeometry::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisBaseEntity_cl>(object);
}

VisBaseEntity_cl* LightGeometry::GetEntity() const
{
  return VCast<VisBaseEntity_cl>(GetOwner());
}

DisplayComponent* LightGeometry::GetDisplay() const
{
  return GetOwner()->FindComponent<DisplayComponent>();
}

void LightGeometry::OnAttach()
{
  VaelRenderComponent::OnAttach();
  LinkDisplay(true);
  SetGlow(Status);
}

void LightGeometry::OnDetach()
{
  // The set must go before the display is unlinked. LinkDisplay lets the display create a set of
  // its own, which this call would otherwise remove.
  GetEntity()->SetCustomTextureSet(nullptr);
  LinkDisplay(false);
  VaelRenderComponent::OnDetach();
}

void LightGeometry::LinkDisplay(bool isLinked)
{
  DisplayComponent* display = GetDisplay();
  // Refreshes only if the link changed, so not if the display already found this component in its
  // own OnAttach.
  if (display && std::exchange(display->glowLinked, isLinked) != isLinked)
    display->Refresh();
}

// The glow

float LightGeometry::GetEffectiveMultiplier() const
{
  const float multiplier = std::max(ColorMultiplierNew, 0.0f);
  if (GetOwner() && GetShapeInfo().GetPairedLight(GetOwner()->GetUniqueID()) != 0)
    return multiplier < 0.8f ? 0.8f * std::pow(std::min(1.25f * multiplier, 0.1f), 0.25f) : multiplier;
  // Below 5 the curve lowers positive values, and it meets the plain value again at 5. The default
  // 0.85 gives 5 * 0.17^1.125, about 0.68.
  return multiplier < 5.0f ? 5.0f * std::pow(0.2f * multiplier, 1.125f) : multiplier;
}

hkvVec4 LightGeometry::GetGlowColor() const
{
  constexpr float kMaxLuminance = 4.0f;
  const hkvVec4 color = BaseColor * GetEffectiveMultiplier();
  const float luminance = color.GetXyz().Dot({0.299f, 0.587f, 0.114f});
  // Scales all channels by the same factor, which keeps the hue. With BaseColor 1/1/1 and a
  // multiplier of 8, the luminance is 8, the factor 4/8 and the result 4/4/4. A zero, infinite or
  // NaN luminance cannot be divided by sensibly and gives hkvVec4(), which SetGlow treats as no
  // glow.
  return std::isnormal(luminance) ? color * (std::min(luminance, kMaxLuminance) / luminance) : hkvVec4();
}

void LightGeometry::SetStatus(bool isOn)
{
  Status = isOn;
  SetGlow(isOn);
}

// Exchanges "lamp_on_diff.dds" and "lamp_off_diff.dds". Other textures are not changed.
static void SwitchLampTexture(VTextureLink& texture, bool isOn, ZoneResource* user)
{
  constexpr size_t kExtensionLength = 3;
  const std::string_view unwanted = isOn ? "_off_diff." : "_on_diff.";
  std::string name(texture.GetFileName());
  // The match is made at the end of the name and expects a three-letter extension. For
  // "lamp_on_diff.dds" the tail is 9 + 3 = 12 characters, so the comparison starts at index 4.
  const size_t tail = unwanted.size() + kExtensionLength;
  if (name.size() < tail || name.compare(name.size() - tail, unwanted.size(), unwanted) != 0)
    return;
  name.replace(name.size() - tail, unwanted.size(), isOn ? "_on_diff." : "_off_diff.");
  // Drops one leading slash, but keeps a name that starts with two backslashes, like a network
  // path. The length check above ensures that name[1] exists.
  if ((name[0] == '/' || name[0] == '\\') && name[1] != '\\')
    name.erase(0, 1);
  texture.SetFileName(name.c_str());
  AddTextureUser(texture.GetTexture(), user);
}

void LightGeometry::SetGlow(bool isOn)
{
  // While loading a level, the loader creates disposed temporary objects. Their owner is set, but the component is not
  // attached to it.
  VisBaseEntity_cl* entity = IsDisposed() ? nullptr : GetEntity();
  const VSmartPtr<VisSurfaceTextureSet_cl> surfaces = entity ? entity->CreateCustomTextureSet(true) : nullptr;
  if (!surfaces)
    return;
  const hkvVec4 color = GetGlowColor();
  // A lamp that is on but has no colour counts as unlit, also for the choice of its texture.
  const bool glows = isOn && color != hkvVec4();
  DisplayComponent* display = GetDisplay();
  for (VisSurface_cl* surface : surfaces->GetSurfaces())
  {
    VTextureLink& diffuse = surface->GetTexture(VSurfaceTexture::Diffuse);
    if (!diffuse)
      continue;
    if (!display)
      SwitchLampTexture(diffuse, glows, VCast<ZoneResource>(GetParentZone()));
    const bool isEmissive = surface->GetName().BeginsWith("illu") || surface->GetName().BeginsWith("emis");
    surface->m_UserData = glows && isEmissive ? FormatString("GlowColor=%.4f,%.4f,%.4f", color.x, color.y, color.z)
                                              : VString("base=noemis;noreplace=true");
    surface->SetEffect(nullptr);
  }
  entity->SetCustomTextureSet(surfaces);
  // Must follow SetCustomTextureSet, because a linked display writes into the set that the entity
  // holds at that moment.
  if (display)
    display->Refresh();
}

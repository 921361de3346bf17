/*
 * Keeps a textured mark in the world in step with the decal's placement, visibility and light.
 * Placement data comes from a level, an archive or SetPlacement; ComputeProjection turns it into a
 * position and a rotation, and Update replaces the wall mark with a new one. The texture is loaded
 * by the first Update that finds the decal visible, and the projection is then computed again
 * because it depends on the picture's proportions.
 */
#include "Game/Effects/Components/VaelDecal.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/Object3D.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Engine/Scene/Resource.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <utility>

V_DEFINE_CLASS(VaelDecal, VisTypedEngineObject_cl, GameModule);
V_REGISTER_VARIABLES(VaelDecal, VaelDecal_BuildVarList, "");

static constexpr const char* kBlankDecalTexture = "Textures/test/test_blank_diff.zct";

static void ExchangeDecalVisibility(VaelSaveGame& stream, VaelDecal& decal)
{
  bool isVisible = decal.IsVisible();
  stream.Exchange(isVisible);
  // When saving, the value is unchanged and SetVisible does nothing. When loading, it creates or
  // removes the mark.
  decal.SetVisible(isVisible);
}

static const bool s_IsDecalKindRegistered =
    RegisterObjectKind<VaelDecal>({&VaelDecal::SetVisible, ExchangeDecalVisibility});

// Life

VaelDecal::VaelDecal(const char* textureName) : m_TextureName(textureName)
{
  Vision::Callbacks.OnBeforeWorldDeInit.RegisterCallback(this);
}

VaelDecal::~VaelDecal()
{
  RemoveWallmark();
}

// These properties are set by level files. A decal with m_IsPrePlaced takes its rotation from the object's orientation
// and half its size from the object's scaling.
void VaelDecal::VaelDecal_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VaelDecal::m_IsVisible>("Visible", "TRUE");
  list.Add<&VaelDecal::m_Direction>("Direction", "0/0/1");
  list.Add<&VaelDecal::m_SizeX>("SizeX", "24");
  list.Add<&VaelDecal::m_SizeY>("SizeY", "24");
  list.Add<&VaelDecal::m_Angle>("Angle", "0");
  list.Add<&VaelDecal::m_Color>("Color", "255/255/255/255");
  list.Add<&VaelDecal::m_Transparency>("Transparency", "2");
  list.Add<&VaelDecal::m_TextureName>("Texture", "");
  list.Add<&VaelDecal::m_IsPrePlaced>("PrePlaced", "FALSE");
}

void VaelDecal::Serialize(VArchive& archive)
{
  constexpr int32_t kVersion = 3;
  VisTypedEngineObject_cl::Serialize(archive);
  int32_t version = kVersion;
  archive.Exchange(version);
  // An unknown version leaves the remaining fields as they are.
  if (version < 1 || version > kVersion)
    return;
  archive.Exchange(m_IsVisible, m_Position, m_Direction, m_SizeX);
  // Version 1 had a single size, which is used for both sides. Versions before 3 have no rotation,
  // and ComputeProjection derives it after loading.
  if (version >= 2)
    archive.Exchange(m_SizeY);
  else
    m_SizeY = m_SizeX;
  archive.Exchange(m_Angle, m_Color, m_Transparency, m_TextureName);
  if (version >= 3)
    return archive.Exchange(m_IsPrePlaced, m_Rotation);
  m_IsPrePlaced = false;
  m_Rotation = hkvMat3();
}

void VaelDecal::OnDeserializationCallback()
{
  // The zone is looked up first because Update may load the texture, and LoadTexture registers the
  // zone as its user.
  if (!GetParentZone() && ZoneSceneManager::Get())
    if (ZoneResource* zone = ZoneSceneManager::Get()->FindZoneAtPosition(m_Position))
      zone->AddObject(this);
  // The flag is set only if there is a zone, so a decal without one can still be held at a later
  // call. Once it is set, HoldInScene is not repeated.
  if (GetParentZone() && !std::exchange(m_IsOwnedByZone, true))
    HoldInScene();
  ComputeProjection();
  Update();
}

void VaelDecal::GetDependencies(VResourceSnapshot& snapshot)
{
  if (!m_TextureName.IsEmpty())
    snapshot.AddFile("Textures", m_TextureName);
}

void VaelDecal::SetParentZone(VisZoneResource_cl* zone)
{
  VisTypedEngineObject_cl::SetParentZone(zone);
  UpdateLightGridColor();
}

// Runs before the world is torn down. Hiding the decal removes its wall mark while the world still
// exists.
void VaelDecal::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/)
{
  SetVisible(false);
}

// Placement

void VaelDecal::SetPlacement(const hkvVec3& direction, const hkvVec3& position, float angle)
{
  constexpr float kSize = 24.0f;
  constexpr int kAlphaBlended = 2;
  m_Position = position;
  m_Direction = direction;
  m_SizeX = m_SizeY = kSize;
  m_Angle = angle;
  m_Color = {255, 255, 255, 255};
  m_Transparency = kAlphaBlended;
  m_IsPrePlaced = false;
  ComputeProjection();
  Update();
}

// Only stores the values; the mark follows at the next ComputeProjection and Update. The scale
// goes into the columns of the rotation, so a scaling of 12 gives a side of 24. Without
// m_IsPrePlaced, ComputeProjection overwrites this rotation.
void VaelDecal::SetPlacement(const VPlacement& placement)
{
  m_Position = placement.position;
  for (int i = 0; i < 3; ++i)
    m_Rotation.SetColumn(i, placement.rotation.GetColumn(i) * placement.scaling[i]);
}

void VaelDecal::ComputeProjection()
{
  m_MarkPosition = m_Position;
  if (m_IsPrePlaced)
    return;
  // Stands in until the texture is loaded and its proportions are known.
  hkvVec2 size(1.0f, 1.0f);
  if (m_Texture)
  {
    const float aspect = static_cast<float>(m_Texture->GetWidth()) / static_cast<float>(m_Texture->GetHeight());
    // The longer side of the picture keeps its full size. With both sizes at 24, a 512 x 256
    // texture has aspect 2 and gives 24 x 12, and a 256 x 512 texture gives 12 x 24.
    size = aspect >= 1.0f ? hkvVec2(m_SizeX, m_SizeY / aspect) : hkvVec2(m_SizeX * aspect, m_SizeY);
  }
  if (VWallmarkManager::TryAlignWallmark(m_Position, m_Direction, size.x, size.y, m_Angle, m_MarkPosition, m_Rotation))
    return;
  m_Rotation = VWallmarkManager::MakeRotation(m_Direction.GetNormalized(), size.x, size.y, m_Angle);
  // The offset is as long as m_Direction itself, which is normalized only for the rotation.
  m_MarkPosition = m_Position + m_Direction;  // there is no surface on which the decal could lie
}

// The wall mark

void VaelDecal::SetVisible(bool isVisible)
{
  if (std::exchange(m_IsVisible, isVisible) != isVisible)
    Update();
}

void VaelDecal::Update()
{
  constexpr float kEndless = -1.0f;
  // The old mark goes first, so a hidden or disposed decal ends up with none.
  RemoveWallmark();
  if (!m_IsVisible || IsDisposed())
    return;
  if (!m_Texture)
  {
    LoadTexture();
    ComputeProjection();
  }
  if (!m_Texture)
    return;
  m_Wallmark = VWallmarkManager::GlobalManager().CreateWallmark(m_Texture, m_Transparency, m_MarkPosition, m_Rotation,
                                                                m_Color, kEndless, 0.0f);
  UpdateLightGridColor();
}

void VaelDecal::LoadTexture()
{
  if (!m_TextureName.IsEmpty())
    m_Texture = Vision::GetTextureManager().Load2DTexture(m_TextureName.AsChar());
  // The blank texture replaces an empty name or a failed load. If it is null too, Update creates
  // no mark.
  if (!m_Texture)
    m_Texture = Vision::GetTextureManager().Load2DTexture(kBlankDecalTexture);
  // Register a user, because a streamed texture without user stays transparent.
  if (auto* zone = VCast<ZoneResource>(GetParentZone()))
    AddTextureUser(m_Texture, zone);
  else
    KeepTextureAtFullSize(m_Texture);
}

// Updates the light of the decal. It has only one normal, so all six directions get the colour for that normal.
void VaelDecal::UpdateLightGridColor()
{
  if (!m_Wallmark)
    return;
  const VLightGrid_cl* grid = GetRelevantLightGrid();
  // Without a light grid only m_Glow remains, which is added equally to the three channels.
  const hkvVec3 light =
      grid ? grid->EvaluateColorAtPosition(m_Wallmark->GetCenter(), m_Wallmark->GetNormal()) : hkvVec3();
  m_Wallmark->m_LightGridColors.emplace().fill(light + hkvVec3(m_Glow, m_Glow, m_Glow));
}

void VaelDecal::RemoveWallmark()
{
  // m_Wallmark is cleared before Remove, while the local pointer keeps the mark alive during the
  // call. A second call finds null and does nothing.
  if (const VSmartPtr<VParticleWallmark> mark = std::exchange(m_Wallmark, nullptr))
    mark->Remove();
}

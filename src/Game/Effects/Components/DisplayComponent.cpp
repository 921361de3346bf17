/*
 * Puts a texture into the diffuse slot of one mesh surface, through a custom surface set on the
 * owning entity. Attaching, property changes, SetTexture and loading a save all end in Refresh,
 * which picks the picture and hands it to Show, or calls Restore if there is none. If the entity
 * also has a LightGeometry, both components work on the same surface set, and LightGeometry calls
 * Refresh after it has installed a new one.
 */
#include "Game/Effects/Components/DisplayComponent.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Prefab.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneResource.h"

V_DEFINE_CLASS(DisplayComponent, VaelRenderComponent, GameModule);
V_REGISTER_VARIABLES(DisplayComponent, DisplayComponent_BuildVarList,
                     "Allows controlling of the diffuse texture of a surface.");

DisplayComponent::DisplayComponent() = default;
DisplayComponent::~DisplayComponent() = default;

void DisplayComponent::DisplayComponent_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  VisVariable_cl::s_szActiveCategory = "Display";
  list.Add<&DisplayComponent::m_TextureName>("Texture", "", "Texture to display");
}

void DisplayComponent::Serialize(VArchive& archive)
{
  VaelRenderComponent::Serialize(archive);
  archive.ExchangeVersion(0);
  // Only the name is exchanged here. The picture appears when OnAttach calls Refresh.
  if (archive.IsLoading())
    m_TextureName = archive.ReadProxyObject();
  else
    archive.WriteProxyObject(m_TextureName.AsChar());
}

void DisplayComponent::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelRenderComponent::OnVariableValueChanged(variable, text);
  Refresh();
}

void DisplayComponent::GetDependencies(VResourceSnapshot& snapshot)
{
  if (!m_TextureName.IsEmpty())
    snapshot.AddFile("Textures", m_TextureName);
}

void DisplayComponent::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelRenderComponent::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
}

// The same calls write and read, so their order is the layout of the saved data. When loading,
// they overwrite both flags.
void DisplayComponent::ExchangeState()
{
  bool isPowered = IsPowered();
  bool hasTexture = !m_TextureName.IsEmpty();
  SaveGameExchangeBool(isPowered);
  SaveGameExchangeBool(hasTexture);
  if (hasTexture)
    SaveGameExchangeString(m_TextureName);
  else
    m_TextureName = "";
  // Uses the power state from the save instead of IsPowered(), because the LightGeometry may not
  // have restored its Status yet.
  if (!GetSaveStream()->IsWriting())
    Refresh(isPowered);
}

// Owner

bool DisplayComponent::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisBaseEntity_cl>(object) && !VCast<VPrefabInstance>(object);
}

VisBaseEntity_cl* DisplayComponent::GetEntity() const
{
  return VCast<VisBaseEntity_cl>(GetOwner());
}

static int FindDisplaySurface(const VDynamicMesh* mesh)
{
  // A null mesh skips the loop and gives -1, like a mesh without a matching surface.
  for (int i = 0; mesh && i < std::ssize(mesh->GetSurfaces()); ++i)
    if (mesh->GetSurfaces()[static_cast<size_t>(i)]->GetName().View().ends_with("display"))
      return i;
  return -1;
}

void DisplayComponent::OnAttach()
{
  VaelRenderComponent::OnAttach();
  m_SurfaceIndex = FindDisplaySurface(GetEntity()->GetMesh());
  // Covers a LightGeometry that was attached first. One that is attached later sets the flag
  // through LinkDisplay.
  glowLinked = GetEntity()->FindComponent<LightGeometry>();
  Refresh();
}

void DisplayComponent::OnDetach()
{
  // Restore does nothing once the index is -1, so the index is reset after it.
  Restore();
  m_SurfaceIndex = -1;
  VaelRenderComponent::OnDetach();
}

// The picture

void DisplayComponent::SetTexture(const char* fileName)
{
  m_TextureName = fileName ? fileName : "";
  Refresh();
}

const char* DisplayComponent::GetDisplayTexture() const
{
  // Reads the mesh and not the custom surface set, so the result is the model's own texture even
  // while another one is shown.
  const VDynamicMesh* mesh = GetEntity() ? GetEntity()->GetMesh() : nullptr;
  const int index = FindDisplaySurface(mesh);
  if (index < 0)
    return nullptr;
  return mesh->GetSurfaces()[static_cast<size_t>(index)]->GetTexture(VSurfaceTexture::Diffuse).GetFileName().AsChar();
}

bool DisplayComponent::IsPowered() const
{
  const LightGeometry* glow = glowLinked && GetOwner() ? GetOwner()->FindComponent<LightGeometry>() : nullptr;
  return !glow || glow->Status;
}

void DisplayComponent::Refresh(bool isPowered)
{
  if (m_SurfaceIndex < 0)
    return;
  // Without power the grey texture is shown even if m_TextureName is empty. With power, an empty
  // name or a null texture leads to Restore.
  const char* name = isPowered ? m_TextureName.AsChar() : "Textures/colo/colo_grey90_diff.zct";
  if (const VSmartPtr<VTextureObject> texture = *name ? Vision::GetTextureManager().Load2DTexture(name) : nullptr)
    Show(texture);
  else
    Restore();
}

void DisplayComponent::Restore()
{
  if (m_SurfaceIndex < 0)
    return;
  const char* ownTexture = GetDisplayTexture();
  // An unlinked component can drop the whole set. For a linked one that would remove the glow too,
  // so it puts the model's texture back into the shared set.
  if (!glowLinked)
    GetEntity()->SetCustomTextureSet(nullptr);
  else if (ownTexture && *ownTexture)
    Show(Vision::GetTextureManager().Load2DTexture(ownTexture));
}

void DisplayComponent::Show(VTextureObject* texture)
{
  VisBaseEntity_cl& entity = *GetEntity();
  m_SurfaceIndex = FindDisplaySurface(entity.GetMesh());  // the entity may have another model by now
  if (m_SurfaceIndex < 0)
    return;
  // Reusing the shared set keeps the material data that LightGeometry wrote to its surfaces.
  VSmartPtr<VisSurfaceTextureSet_cl> surfaces = glowLinked ? entity.GetCustomTextureSet() : nullptr;
  if (!surfaces)
    surfaces = entity.CreateCustomTextureSet(glowLinked);
  surfaces->SetTexture(m_SurfaceIndex, VSurfaceTexture::Diffuse, texture);
  AddTextureUser(texture, VCast<ZoneResource>(GetParentZone()));
  entity.SetCustomTextureSet(surfaces);
}

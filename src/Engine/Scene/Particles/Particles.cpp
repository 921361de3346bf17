/*
 * Runs particle effects from loading their file to disposing them. A file object owns the group
 * descriptions; SetFile makes one group from each, and the groups point back into that data. The
 * manager's Update steps the listed effects, each effect steps its groups, and
 * UpdateVisibilityBoundingBox then rebuilds the arrays and bounds that renderers read. Effects
 * enter a shared creation-order list when constructed and leave it with the scene or on
 * destruction.
 */
#include "Engine/Scene/Particles/Particles.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/CreationOrder.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/PosedMesh.h"
#include "Engine/Scene/Particles/ParticleFile.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(VisParticleEffect_cl, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VisParticleEffect_cl, VisParticleEffect_BuildVarList, "Particle effect");

// Files

VisParticleEffectFile_cl::VisParticleEffectFile_cl(const char* fileName) : VManagedResource(fileName) {}
// Defined here because the header only forward-declares VParticleGroupData, and destroying the
// unique_ptrs needs the complete type.
VisParticleEffectFile_cl::~VisParticleEffectFile_cl() = default;

bool VisParticleEffectFile_cl::Reload()
{
  return ReadParticleFile(GetFilename().AsChar(), m_Groups);
}

void VisParticleEffectFile_cl::Unload()
{
  m_Groups.clear();
}

VisParticleEffect_cl* VisParticleEffectFile_cl::CreateParticleEffectInstance(const hkvVec3& position,
                                                                             const hkvVec3& orientation, float scaling,
                                                                             uint32_t seed)
{
  auto* effect = new VisParticleEffect_cl;
  effect->m_IsMadeByCode = true;
  effect->m_Seed = seed;
  effect->SetPosition(position);
  effect->SetOrientation(orientation);
  effect->SetScaling(scaling);
  // Comes last, because SetFile restarts the effect, which reads the seed for the groups and the
  // position for the bounds.
  effect->SetFile(this);
  return effect;
}

VisParticleGroupManager_cl::VisParticleGroupManager_cl() : IVResourceManager("Particle effects", true) {}

VisParticleGroupManager_cl& VisParticleGroupManager_cl::GlobalManager()
{
  // The manager is never destroyed, so resources released late during exit can still reach it.
  static auto& manager = *new VisParticleGroupManager_cl;
  return manager;
}

VSmartPtr<VisParticleEffectFile_cl> VisParticleGroupManager_cl::LoadFromFile(const char* fileName)
{
  const auto make = [](const char* name) -> VManagedResource* { return new VisParticleEffectFile_cl(name); };
  return static_cast<VisParticleEffectFile_cl*>(LoadResource(fileName, make).Get());
}

VisParticleEffect_cl* VStartParticleEffect(const char* fileName, const hkvVec3& position, const hkvVec3& orientation,
                                           float scaling)
{
  const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName);
  if (!file)
    return nullptr;
  VisParticleEffect_cl* effect = file->CreateParticleEffectInstance(position, orientation, scaling);
  effect->SetRemoveWhenFinished(true);
  return effect;
}

void VisParticleGroupManager_cl::Update(float seconds)
{
  // A copy, because finished effects are disposed.
  const std::vector<VisParticleEffect_cl*> effects = VisParticleEffect_cl::GetEffects();
  for (VisParticleEffect_cl* effect : effects)
  {
    // Disposal at the end of an effect happens in Step, so a paused effect neither ages nor
    // disappears.
    if (!effect->IsDisposed() && !effect->IsPaused() && effect->IsInLoadedZone())
      effect->Step(seconds);
  }
}

// Effects

using EffectList = VCreationOrder<VisParticleEffect_cl>;

const std::vector<VisParticleEffect_cl*>& VisParticleEffect_cl::GetEffects()
{
  return EffectList::Get().GetObjects();
}

VisParticleEffect_cl::VisParticleEffect_cl()
{
  EffectList::Get().Add(this);
}

VisParticleEffect_cl::~VisParticleEffect_cl()
{
  EffectList::Get().Remove(this);
}

void VisParticleEffect_cl::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  // Stops updates for an effect that has left the scene but is still referenced. The destructor
  // removes it again, so Remove must accept an object that is no longer listed.
  EffectList::Get().Remove(this);
}

void VisParticleEffect_cl::VisParticleEffect_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VisParticleEffect_cl::m_FileName>("File", "", "What it does: a file in particles");
  list.Add<&VisParticleEffect_cl::m_Scaling>("Scaling", "1", "Of sizes, ways and speeds");
  list.Add<&VisParticleEffect_cl::m_Seed>("Seed", "0", "The same number gives the same course; 0 another each time");
  list.Add<&VisParticleEffect_cl::m_IsPaused>("Paused", "FALSE", "Stands still at first");
}

void VisParticleEffect_cl::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  // A loaded value passes through SetScaling, which rejects negative and non-finite numbers; when
  // saving, this only writes the current value back.
  float scaling = m_Scaling;
  archive.Exchange(m_FileName, scaling, m_Seed, m_IsPaused, m_VisibleBitmask);
  SetScaling(scaling);
  if (archive.IsSaving() || m_FileName.IsEmpty())
    return;
  // SetFile overwrites m_FileName and empties it if loading failed. The copy restores the name, so
  // that saving the scene again keeps the reference to a missing file.
  const VString fileName = m_FileName;
  SetFile(VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName.AsChar()));
  m_FileName = fileName;
  if (!m_File)
    VisError_cl::Warning("VisParticleEffect_cl: %s can't be loaded, the effect '%s' shows nothing", fileName.AsChar(),
                         GetObjectKey().AsChar());
}

void VisParticleEffect_cl::GetDependencies(VResourceSnapshot& snapshot)
{
  VisObject3D_cl::GetDependencies(snapshot);
  if (!m_File)
    return;
  snapshot.AddFile(m_FileName, m_FileName);
  for (const std::unique_ptr<VParticleGroupData>& group : m_File->GetGroups())
    snapshot.AddFile(m_FileName, group->texture.GetFileName());
}

void VisParticleEffect_cl::SetFile(VisParticleEffectFile_cl* file)
{
  // The old groups go before m_File changes, because they hold raw pointers into the data of the
  // old file.
  for (VisParticleGroup_cl* group : m_Groups)
    group->DisposeObject();
  m_Groups.clear();
  m_File = file;
  m_FileName = file ? file->GetFilename() : VString();
  for (size_t i = 0; file && i < file->GetGroups().size(); ++i)
    m_Groups.emplace_back(new VisParticleGroup_cl(this, file->GetGroups()[i].get()));
  Restart();
}

// Running

void VisParticleEffect_cl::Restart()
{
  constexpr uint32_t kSpread = 2654435769u;  // gives neighbouring seeds very different values
  // The random seed stays out of m_Seed, so that a value of 0 keeps picking a new one at each
  // restart.
  uint32_t seed = m_Seed != 0 ? m_Seed : static_cast<uint32_t>(EngineRand() + 1);
  // Each group gets its own sequence: seed 7 gives the first two groups 8 and 9 times kSpread,
  // modulo 2^32. The lowest bit is set because the groups' xorshift generator would stay at 0
  // forever.
  for (VisParticleGroup_cl* group : m_Groups)
    group->Start(++seed * kSpread | 1u);
  UpdateVisibilityBoundingBox();
}

void VisParticleEffect_cl::SetFinished()
{
  for (VisParticleGroup_cl* group : m_Groups)
    group->StopEmitting();
}

bool VisParticleEffect_cl::IsFinished() const
{
  // Also true without groups, for example when the file is missing.
  return std::ranges::none_of(m_Groups, [](const VisParticleGroup_cl* group) { return group->IsAlive(); });
}

void VisParticleEffect_cl::Step(float seconds)
{
  for (VisParticleGroup_cl* group : m_Groups)
    group->Step(seconds);
  // Groups share the posed surface within one step; the next step must pose it again, because the
  // entity may have moved.
  m_EmitterSurface.reset();
  UpdateVisibilityBoundingBox();
  // Disposal comes after all other work on the members.
  if (IsFinished() && (m_IsRemovedWhenFinished || IsForgotten()))
    DisposeObject();
}

// Returns whether only the scene still references an effect that was created by code. Nothing can restart such an
// effect.
bool VisParticleEffect_cl::IsForgotten() const
{
  return m_IsMadeByCode && GetRefCount() == 1;
}

// Looks

void VisParticleEffect_cl::SetScaling(float scaling)
{
  // An invalid value leaves the old scaling in place. Living particles change their size with the
  // next update of the looks, but keep the speed they were born with.
  if (std::isfinite(scaling) && scaling >= 0.0f)
    m_Scaling = scaling;
}

void VisParticleEffect_cl::SetColor(VColorRef color)
{
  // The colour is stored in the groups, so it survives Restart but not SetFile, which creates new
  // groups. It also replaces an alpha set earlier by SetAlpha.
  for (VisParticleGroup_cl* group : m_Groups)
    group->m_Color = color;
}

void VisParticleEffect_cl::SetAlpha(float alpha)
{
  for (VisParticleGroup_cl* group : m_Groups)
    group->m_Color.a = VColorFromFloats(0.0f, 0.0f, 0.0f, alpha).a;
}

void VisParticleEffect_cl::SetRayLength(float length)
{
  for (VisParticleGroup_cl* group : m_Groups)
    group->SetRayLength(length);
}

void VisParticleEffect_cl::IncPosition(const hkvVec3& delta, bool takesParticles)
{
  IncPosition(delta);
  for (VisParticleGroup_cl* group : m_Groups)
  {
    // MoveParticles also shifts the groups' last position, so new particles are not strewn along
    // the jump. An invalid delta would spoil the place of each particle for the rest of its life.
    if (takesParticles && delta.IsValid())
      group->MoveParticles(delta);
  }
}

VisParticleGroup_cl* VisParticleEffect_cl::GetGroup(int index) const
{
  // The index must be from 0 to GetGroupCount() - 1. Ended groups still count, so a loop over the
  // groups has to expect null.
  VisParticleGroup_cl* group = m_Groups[static_cast<size_t>(index)];
  return group->IsAlive() ? group : nullptr;
}

void VisParticleEffect_cl::UpdateVisibilityBoundingBox()
{
  // Starts as a box of no size at the effect, so that the bounds are valid without particles.
  m_BoundingBox = {GetPosition(), GetPosition()};
  for (VisParticleGroup_cl* group : m_Groups)
  {
    group->UpdateLooks();
    m_BoundingBox.ExpandToInclude(group->GetBoundingBox());
  }
}

// Influences

void VisParticleEffect_cl::SetMeshEmitter(VisBaseEntity_cl* entity)
{
  m_MeshEmitter = entity;
}

VisBaseEntity_cl* VisParticleEffect_cl::GetMeshEmitter() const
{
  return m_MeshEmitter.Get();
}

const VPosedMesh* VisParticleEffect_cl::GetEmitterSurface()
{
  const VisBaseEntity_cl* emitter = GetMeshEmitter();
  // Posed only when a group first asks for it, which spares effects without mesh groups the work.
  if (!m_EmitterSurface && emitter && emitter->GetMesh())
    m_EmitterSurface = std::make_unique<VPosedMesh>(*emitter);
  // A mesh without triangles counts as no surface; the particles then start around the effect's
  // own position, within the extent.
  return m_EmitterSurface && m_EmitterSurface->GetTriangleCount() > 0 ? m_EmitterSurface.get() : nullptr;
}

void VisParticleEffect_cl::AddConstraint(VisParticleGravityPoint_cl* constraint)
{
  // Compares addresses, since adding a point twice would double its pull. The point must not be
  // null, because GetPull reads it without a check.
  if (std::ranges::find(m_Constraints, constraint, &VSmartPtr<VisParticleGravityPoint_cl>::Get) == m_Constraints.end())
    m_Constraints.emplace_back(constraint);
}

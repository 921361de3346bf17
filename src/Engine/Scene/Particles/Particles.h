#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Object3D.h"

#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class VisBaseEntity_cl;
class VisParticleEffectFile_cl;
class VisParticleEffect_cl;
class VPosedMesh;
struct VParticleGroupData;
struct VParticleRange;

enum class VParticleGroupType
{
  Ray = 1,       // one beam along the effect's x axis
  Billboard = 5  // squares that face the camera
};

inline constexpr int kRenderOrder_Refracting = 0x10000000;  // distorts the scene behind it with a normal map

// Pulls the particles of the effects that it is attached to.
class VisParticleGravityPoint_cl : public VRefTarget
{
public:
  VisParticleGravityPoint_cl(float radius, float strength, bool isActive = true, bool fallsOff = true)
      : m_Radius(radius),
        m_Strength(strength),
        m_IsActive(isActive),
        m_FallsOff(fallsOff)
  {}

  hkvVec3 m_Position;
  float m_Radius;    // radius within which the full strength applies
  float m_Strength;  // cm/s²; negative values repel
  bool m_IsActive;
  bool m_FallsOff;  // inverse-square falloff outside the radius
};

// One kind of particle in a running effect. Renderers read its arrays, which have an entry for each living particle.
class VisParticleGroup_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisParticleGroup_cl(VisParticleEffect_cl* effect, const VParticleGroupData* data);
  ~VisParticleGroup_cl() override;

  VisParticleEffect_cl* GetEffect() const { return m_Effect; }
  bool IsAlive() const { return m_IsAlive; }  // true from the start to the end of the group's lifetime
  float GetAge() const { return m_Age; }      // seconds since the start
  // Seconds until the last particle dies; infinite if the group emits forever.
  float GetLifeTime() const { return m_LifeTime; }
  bool IsEndless() const { return std::isinf(m_LifeTime); }

  // Appearance
  VParticleGroupType GetType() const;
  VTextureObject* GetTexture() const;  // null if there is none
  int GetTransparency() const;         // a surface transparency type
  bool IsPiercing() const;             // the particles shine through what hides them
  int m_RenderOrder = 0x200;           // the render hook at which the group is drawn, or kRenderOrder_Refracting
  unsigned int m_VisibleBitmask = 0xffffffffu;
  VColorRef m_Color{255, 255, 255};  // multiplies the particles' colours
  void SetRayLength(float length) { m_RayLength = length; }

  // The group's particles, in world space
  int GetParticleCount() const { return static_cast<int>(m_Positions.size()); }
  // Centres of the particles, or the start of a ray.
  std::span<const hkvVec3> GetPositions() const { return m_Positions; }
  std::span<const float> GetSizes() const { return m_Sizes; }        // edge length, or the width of a ray
  std::span<const float> GetAngles() const { return m_Angles; }      // degrees, counter-clockwise
  std::span<const VColorRef> GetColors() const { return m_Colors; }  // already multiplied by the group's colour
  hkvVec3 GetRayEnd() const;
  const hkvAlignedBBox& GetBoundingBox() const { return m_BoundingBox; }  // encloses all particles with their sizes

private:
  friend class VisParticleEffect_cl;
  struct Particle;

  // Running
  void Start(uint32_t seed);
  void StopEmitting();
  void Step(float seconds);
  float GetSpeedLeft(float seconds) const;
  bool Move(Particle& particle, float seconds, float speedLeft) const;
  hkvVec3 GetPull(const Particle& particle) const;
  hkvVec3 GetAnchor() const;
  void MoveParticles(const hkvVec3& delta);

  // Emission
  void Emit(float seconds);
  void AddParticle(float age, float stepSeconds);
  hkvVec3 GetRandomDirection();
  hkvVec3 GetRandomOffset();
  bool GetRandomPlaceOnMesh(hkvVec3& place);
  float GetRandom(const VParticleRange& range);

  void UpdateLooks();
  void AddLook(const hkvVec3& position, float shareOfLife, float angle);
  VColorRef GetParticleColor(float alpha) const;

  VisParticleEffect_cl* m_Effect = nullptr;
  const VParticleGroupData* m_Data = nullptr;  // owned by the effect's file
  bool m_IsAlive = false;
  float m_Age = 0.0f;
  float m_LifeTime = 0.0f;
  float m_EmitTime = 0.0f;  // time since the start in which the group emits; infinite if it never ends
  double m_SecondsToBirth = 0.0;
  std::optional<hkvVec3> m_LastPosition;  // position at the previous step; empty if the effect was hidden then
  uint32_t m_RandomState = 1;
  std::vector<Particle> m_Particles;
  float m_RayLength = 0.0f;
  std::vector<hkvVec3> m_Positions;
  std::vector<float> m_Sizes;
  std::vector<float> m_Angles;
  std::vector<VColorRef> m_Colors;
  hkvAlignedBBox m_BoundingBox;
};

// A particle effect in the scene. Particles are simulated in world space, so they stay behind when the effect moves,
// unless the file attaches them.
class VisParticleEffect_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisParticleEffect_cl();
  ~VisParticleEffect_cl() override;
  static void VisParticleEffect_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;

  // Returns all effects in the scene, in the order of their creation.
  static const std::vector<VisParticleEffect_cl*>& GetEffects();

  VisParticleEffectFile_cl* GetFile() const { return m_File; }  // null if the file is missing
  void SetFile(VisParticleEffectFile_cl* file);                 // restarts the effect

  // Running
  void Restart();           // starts the effect again, even if it has finished
  void SetFinished();       // stops emitting; living particles finish their lives
  bool IsFinished() const;  // true if no particle is alive or will be emitted
  void SetPause(bool paused) { m_IsPaused = paused; }
  bool IsPaused() const { return m_IsPaused; }
  // If set, the effect is disposed when it finishes; otherwise it stays and can be restarted.
  void SetRemoveWhenFinished(bool remove) { m_IsRemovedWhenFinished = remove; }

  // Appearance
  void SetVisible(bool visible) { m_VisibleBitmask = visible ? 0xffffffffu : 0; }  // a hidden effect keeps running
  bool IsVisible() const { return m_VisibleBitmask != 0; }
  unsigned int m_VisibleBitmask = 0xffffffffu;
  float GetScaling() const { return m_Scaling; }
  void SetScaling(float scaling);   // scales sizes, distances and speeds
  void SetColor(VColorRef color);   // sets the colour of all groups
  void SetAlpha(float alpha);       // sets the alpha of all groups, 0 to 1
  void SetRayLength(float length);  // sets the ray length of all groups
  using VisObject3D_cl::IncPosition;
  void IncPosition(const hkvVec3& delta, bool takesParticles);

  // The groups, in the order of the file
  int GetGroupCount() const { return static_cast<int>(m_Groups.size()); }
  VisParticleGroup_cl* GetGroup(int index) const;  // null if the group has ended

  // Returns the bounds of all particles. Without particles, this is only the effect's position.
  const hkvAlignedBBox& GetVisibilityBoundingBox() const { return m_BoundingBox; }
  void UpdateVisibilityBoundingBox();  // updates the bounds at once; each frame updates them, too

  // Influences
  void SetMeshEmitter(VisBaseEntity_cl* entity);  // groups of shape "mesh" emit from the entity's surface; may be null
  VisBaseEntity_cl* GetMeshEmitter() const;
  void AddConstraint(VisParticleGravityPoint_cl* constraint);  // ignored if already added
  const std::vector<VSmartPtr<VisParticleGravityPoint_cl>>& GetConstraints() const { return m_Constraints; }

protected:
  void LeaveScene() override;

private:
  friend class VisParticleEffectFile_cl;
  friend class VisParticleGroupManager_cl;
  friend class VisParticleGroup_cl;
  void Step(float seconds);
  bool IsForgotten() const;
  const VPosedMesh* GetEmitterSurface();  // null without a mesh

  VString m_FileName;
  VSmartPtr<VisParticleEffectFile_cl> m_File;
  std::vector<VSmartPtr<VisParticleGroup_cl>> m_Groups;
  std::vector<VSmartPtr<VisParticleGravityPoint_cl>> m_Constraints;
  VWeakPtr<VisBaseEntity_cl> m_MeshEmitter;
  std::unique_ptr<VPosedMesh> m_EmitterSurface;  // cached during a step
  hkvAlignedBBox m_BoundingBox;
  float m_Scaling = 1.0f;
  uint32_t m_Seed = 0;  // 0 picks a new random seed for each run
  bool m_IsPaused = false;
  bool m_IsRemovedWhenFinished = false;
  bool m_IsMadeByCode = false;
};

// The definition of a particle effect, loaded from "particles/*.xml".
class VisParticleEffectFile_cl : public VManagedResource
{
public:
  ~VisParticleEffectFile_cl() override;

  // Starts an effect. The orientation is yaw, pitch and roll.
  VisParticleEffect_cl* CreateParticleEffectInstance(const hkvVec3& position, const hkvVec3& orientation = {},
                                                     float scaling = 1.0f, uint32_t seed = 0);
  const std::vector<std::unique_ptr<VParticleGroupData>>& GetGroups() const { return m_Groups; }

protected:
  bool Reload() override;
  void Unload() override;

private:
  friend class VisParticleGroupManager_cl;
  explicit VisParticleEffectFile_cl(const char* fileName);
  std::vector<std::unique_ptr<VParticleGroupData>> m_Groups;
};

class VisParticleGroupManager_cl : public IVResourceManager
{
public:
  static VisParticleGroupManager_cl& GlobalManager();

  VSmartPtr<VisParticleEffectFile_cl> LoadFromFile(const char* fileName);  // null if the file is missing or damaged
  static void Update(float seconds);  // updates all effects; call this once a frame

private:
  VisParticleGroupManager_cl();
};

// Starts an effect that removes itself when it has finished. Returns null if the file is missing or damaged.
VisParticleEffect_cl* VStartParticleEffect(const char* fileName, const hkvVec3& position,
                                           const hkvVec3& orientation = {}, float scaling = 1.0f);

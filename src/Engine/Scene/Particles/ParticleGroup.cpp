#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/PosedMesh.h"
#include "Engine/Scene/Particles/ParticleFile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

V_DEFINE_ABSTRACT_CLASS(VisParticleGroup_cl, VisObject3D_cl, Vision::EngineModule);

struct VisParticleGroup_cl::Particle
{
  hkvVec3 place;  // in the world, or relative to the effect if the group is attached to it
  hkvVec3 velocity;
  float age = 0.0f;
  float life = 1.0f;
  float angle = 0.0f;
  float spin = 0.0f;
};

namespace
{
constexpr int kPremultiplied = 10;  // transparency type of colours that are multiplied by the opacity
constexpr float kEndless = std::numeric_limits<float>::infinity();

float GetRadians(float degrees)
{
  return degrees / kDegreesPerRadian;
}

}

VisParticleGroup_cl::VisParticleGroup_cl(VisParticleEffect_cl* effect, const VParticleGroupData* data)
    : m_RenderOrder(data->isRefracting ? kRenderOrder_Refracting : data->renderOrder),
      m_Effect(effect),
      m_Data(data),
      m_RayLength(data->extent.x)
{
  AttachToParent(effect);
  ResetLocalTransformation();
}

VisParticleGroup_cl::~VisParticleGroup_cl() = default;

// Looks

VParticleGroupType VisParticleGroup_cl::GetType() const
{
  return m_Data->type;
}

VTextureObject* VisParticleGroup_cl::GetTexture() const
{
  return m_Data->texture.GetTexture();
}

int VisParticleGroup_cl::GetTransparency() const
{
  return m_Data->transparency;
}

bool VisParticleGroup_cl::IsPiercing() const
{
  return m_Data->isPiercing;
}

// Running

void VisParticleGroup_cl::Start(uint32_t seed)
{
  m_RandomState = seed;
  m_Particles.clear();
  m_Age = 0.0f;
  m_EmitTime = m_Data->emitTime > 0.0f ? m_Data->emitTime : kEndless;
  m_LifeTime = m_EmitTime + m_Data->life.max;
  m_SecondsToBirth = 0.0f;
  m_LastPosition.reset();
  m_IsAlive = true;
}

void VisParticleGroup_cl::StopEmitting()
{
  if (m_Age >= m_EmitTime)
    return;
  m_EmitTime = m_Age;
  m_LifeTime = m_Age + (GetType() == VParticleGroupType::Ray ? m_Data->life.max : 0.0f);
  for (const Particle& particle : m_Particles)
    m_LifeTime = std::max(m_LifeTime, m_Age + particle.life - particle.age);
  m_IsAlive = m_Age < m_LifeTime;
}

void VisParticleGroup_cl::Step(float seconds)
{
  if (!m_IsAlive || seconds <= 0.0f)  // waits for the first step with a duration, because that step emits the burst
    return;
  if (GetType() == VParticleGroupType::Billboard)
  {
    const float speedLeft = GetSpeedLeft(seconds);
    std::erase_if(m_Particles, [&](Particle& particle) { return !Move(particle, seconds, speedLeft); });
    Emit(seconds);
  }
  m_Age += seconds;
  m_IsAlive = m_Age < m_LifeTime;
  if (m_Effect->IsVisible())
    m_LastPosition = GetPosition();
  else
    m_LastPosition.reset();
}

// Returns the share of the speed that is left by drag.
float VisParticleGroup_cl::GetSpeedLeft(float seconds) const
{
  return std::exp(-m_Data->drag * seconds);
}

// Moves the particle. Returns false at the end of its life.
bool VisParticleGroup_cl::Move(Particle& particle, float seconds, float speedLeft) const
{
  particle.age += seconds;
  const hkvVec3 before = particle.velocity;
  particle.velocity = (before + GetPull(particle) * seconds) * speedLeft;
  particle.place += (before + particle.velocity) * (seconds * 0.5f);
  particle.angle += particle.spin * seconds;
  return particle.age < particle.life;
}

hkvVec3 VisParticleGroup_cl::GetPull(const Particle& particle) const
{
  hkvVec3 pull(0, 0, -m_Data->gravity);
  for (const VisParticleGravityPoint_cl* point : m_Effect->GetConstraints())
  {
    const hkvVec3 way = point->m_Position - GetAnchor() - particle.place;
    const float distance = way.GetLength();
    if (!point->m_IsActive || distance == 0.0f)
      continue;
    const float share = point->m_FallsOff && distance > point->m_Radius ? point->m_Radius / distance : 1.0f;
    pull += way * (point->m_Strength * share * share / distance);
  }
  return pull;
}

// Returns the origin of the particles' positions.
hkvVec3 VisParticleGroup_cl::GetAnchor() const
{
  return m_Data->isAttached ? GetPosition() : hkvVec3();
}

void VisParticleGroup_cl::MoveParticles(const hkvVec3& delta)
{
  for (Particle& particle : m_Particles)
    particle.place += m_Data->isAttached ? hkvVec3() : delta;
  if (m_LastPosition)
    *m_LastPosition += delta;
}

// Emission. Particles are emitted at exact times within the step, so that the result does not depend on the length of
// the steps.

void VisParticleGroup_cl::Emit(float seconds)
{
  for (int i = 0; i < m_Data->burst && m_Age == 0.0f; ++i)
    AddParticle(seconds, seconds);
  constexpr double kTolerance = 1e-4;  // seconds; tolerance for the sum of many steps
  const double emitSeconds = std::min(seconds, m_EmitTime - m_Age);
  if (m_Data->rate <= 0.0f || emitSeconds <= 0.0)
    return;
  const double interval = 1.0 / m_Data->rate;
  const double births = std::max(0.0, std::ceil((emitSeconds - m_SecondsToBirth - kTolerance) / interval));
  const double skipped = std::max(0.0, births - m_Data->maxCount);
  for (double birth = skipped; birth < births; ++birth)
    AddParticle(seconds - static_cast<float>(m_SecondsToBirth + birth * interval), seconds);
  m_SecondsToBirth += births * interval - emitSeconds;
}

// Adds a particle that was born within the current step and has lived for the given age.
void VisParticleGroup_cl::AddParticle(float age, float stepSeconds)
{
  if (m_Particles.size() >= static_cast<size_t>(m_Data->maxCount))
    return;
  Particle particle;
  particle.life = GetRandom(m_Data->life);
  particle.spin = GetRandom(m_Data->spin);
  particle.angle = particle.spin != 0.0f ? GetRandom({0.0f, 360.0f}) : 0.0f;
  particle.velocity = GetRandomDirection() * (GetRandom(m_Data->speed) * m_Effect->GetScaling());
  // Particles start along the effect's way since the last step, so that a fast effect leaves no gaps.
  const hkvVec3 wayBack = m_LastPosition && !m_Data->isAttached ? *m_LastPosition - GetPosition() : hkvVec3();
  if (!GetRandomPlaceOnMesh(particle.place))
    particle.place = GetPosition() + wayBack * (age / stepSeconds) + GetRandomOffset();
  particle.place -= GetAnchor();
  if (Move(particle, age, GetSpeedLeft(age)))
    m_Particles.push_back(particle);
}

hkvVec3 VisParticleGroup_cl::GetRandomDirection()
{
  const float cosine = 1.0f - GetRandom({0.0f, 1.0f - std::cos(GetRadians(m_Data->spread))});
  const float sine = std::sqrt(std::max(0.0f, 1.0f - cosine * cosine));
  const float around = GetRandom({0.0f, 2.0f * std::numbers::pi_v<float>});
  hkvMat3 cone;
  cone.setLookInDirectionMatrix(m_Data->direction);
  return GetRotationMatrix() * (cone * hkvVec3(cosine, std::cos(around) * sine, std::sin(around) * sine));
}

hkvVec3 VisParticleGroup_cl::GetRandomOffset()
{
  hkvVec3 place;  // in a box from -1 to 1
  do
  {
    for (int axis = 0; axis < 3; ++axis)
      place[axis] = GetRandom({-1.0f, 1.0f});
  } while (m_Data->shape == VParticleShape::Sphere && place.GetLengthSquared() > 1.0f);
  if (m_Data->shape == VParticleShape::Ring)
  {
    const float around = place.x * std::numbers::pi_v<float>;
    place = {std::cos(around), std::sin(around), place.z};
  }
  for (int axis = 0; axis < 3; ++axis)
    place[axis] *= m_Data->shape == VParticleShape::Point ? 0.0f : m_Data->extent[axis] * 0.5f;
  return GetRotationMatrix() * place * m_Effect->GetScaling();
}

bool VisParticleGroup_cl::GetRandomPlaceOnMesh(hkvVec3& place)
{
  const VPosedMesh* mesh = m_Data->shape == VParticleShape::Mesh ? m_Effect->GetEmitterSurface() : nullptr;
  if (!mesh)
    return false;
  const VTriangle triangle = mesh->GetTriangle(mesh->FindTriangleByArea(GetRandom({0.0f, 1.0f})));
  float alongB = GetRandom({0.0f, 1.0f});
  float alongC = GetRandom({0.0f, 1.0f});
  if (alongB + alongC > 1.0f)  // the point lies in the other half of the parallelogram
  {
    alongB = 1.0f - alongB;
    alongC = 1.0f - alongC;
  }
  place = triangle.a + (triangle.b - triangle.a) * alongB + (triangle.c - triangle.a) * alongC;
  return true;
}

// Returns a random number of the range. The group has its own generator, because it needs thousands of numbers a frame,
// and because an effect with a seed must look the same each time.
float VisParticleGroup_cl::GetRandom(const VParticleRange& range)
{
  m_RandomState ^= m_RandomState << 13;
  m_RandomState ^= m_RandomState >> 17;
  m_RandomState ^= m_RandomState << 5;
  constexpr float kUnit = 1.0f / (1 << 24);
  return range.min + (range.max - range.min) * static_cast<float>(m_RandomState >> 8) * kUnit;
}

// For renderers

void VisParticleGroup_cl::UpdateLooks()
{
  m_Positions.clear();
  m_Sizes.clear();
  m_Angles.clear();
  m_Colors.clear();
  m_BoundingBox = hkvAlignedBBox();
  const hkvVec3 anchor = GetAnchor();
  for (const Particle& particle : m_Particles)
    AddLook(anchor + particle.place, particle.age / particle.life, particle.angle);
  if (GetType() == VParticleGroupType::Ray && m_IsAlive)
  {
    AddLook(GetPosition(), std::max(0.0f, m_Age - m_EmitTime) / m_Data->life.max, 0.0f);
    m_BoundingBox.ExpandToInclude(GetRayEnd());
  }
  if (!m_Sizes.empty())
    // The corners of rotated squares are farther away than half their size.
    m_BoundingBox.AddBoundary(*std::ranges::max_element(m_Sizes));
}

void VisParticleGroup_cl::AddLook(const hkvVec3& position, float shareOfLife, float angle)
{
  m_BoundingBox.ExpandToInclude(position);
  m_Positions.push_back(position);
  m_Sizes.push_back(std::max(0.0f, m_Data->size.GetLookupValue(shareOfLife)) * m_Effect->GetScaling());
  m_Angles.push_back(angle);
  m_Colors.push_back(GetParticleColor(m_Data->alpha.GetLookupValue(shareOfLife)));
}

VColorRef VisParticleGroup_cl::GetParticleColor(float alpha) const
{
  constexpr float kUnit = 1.0f / (255.0f * 255.0f);
  const VColorRef& own = m_Data->color;
  const float opacity = std::clamp(alpha, 0.0f, 1.0f) * static_cast<float>(own.a * m_Color.a) * kUnit;
  const float light = GetTransparency() == kPremultiplied ? opacity * kUnit : kUnit;
  return VColorFromFloats(static_cast<float>(own.r * m_Color.r) * light, static_cast<float>(own.g * m_Color.g) * light,
                          static_cast<float>(own.b * m_Color.b) * light, opacity);
}

hkvVec3 VisParticleGroup_cl::GetRayEnd() const
{
  return GetPosition() + GetDirection() * m_RayLength;
}

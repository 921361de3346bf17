/*
 * Moves a spot light and a visible cone of particles together as one lamp. Create must come first,
 * because Shine uses the light without a check; after that, Shine and SwitchOff may alternate. The
 * light is kept while it is off, but the cone is disposed of and created anew by the next Shine.
 */
#include "Game/AI/Enemy/EnemyFlashlight.h"

#include "Engine/Scene/Light.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/World/VaelGame.h"

EnemyFlashlight::EnemyFlashlight() = default;
EnemyFlashlight::~EnemyFlashlight() = default;

void EnemyFlashlight::Create(const hkvVec3& position)
{
  constexpr float kReach = 800.0f;
  constexpr VColorRef kColor{255, 241, 165};
  if (m_Light)
    return;
  m_Light = VaelGame::Get()->SpawnLight(position, VisLightType::Spot, kReach);
  m_Light->SetColor(kColor);
  m_Light->SetMultiplier(0.5f);
  m_Light->SetProjectionAngle(60.0f);
  m_Light->m_IsMovable = true;
  VaelGame::Get()->SwitchLightOff(m_Light);
}

void EnemyFlashlight::Shine(const hkvVec3& position, const hkvMat3& rotation)
{
  if (!m_Cone)
  {
    const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile("particles/part_flashlightcone.xml");
    m_Cone = file ? file->CreateParticleEffectInstance(position) : nullptr;
  }
  for (VisObject3D_cl* part : {static_cast<VisObject3D_cl*>(m_Light), static_cast<VisObject3D_cl*>(m_Cone)})
  {
    if (!part)
      continue;
    part->SetPosition(position);
    part->SetRotationMatrix(rotation);
  }
  if (!m_Light->IsOn())
    VaelGame::Get()->SwitchLightOn(m_Light);
}

void EnemyFlashlight::SwitchOff()
{
  if (m_Cone)
    m_Cone->DisposeObject();
  m_Cone = nullptr;
  if (m_Light && m_Light->IsOn())
    VaelGame::Get()->SwitchLightOff(m_Light);
}

void EnemyFlashlight::Release()
{
  // SwitchOff needs the light, so the reference is dropped only afterwards.
  SwitchOff();
  m_Light = nullptr;
}

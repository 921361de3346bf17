/*
 * Draws the avatar's damage as a screen mask with a matching sound, and hits as arrows that fade.
 * ShowHitDirection adds an arrow and Flash starts a flash; Update, given the elapsed seconds, lets
 * both run out and derives mask and sound from the current health. An update that finds no mask
 * creates one, so dropping it is enough to have it rebuilt. Hiding this part of the HUD or
 * destroying the object also stops the sound.
 */
#include "Game/GUI/Hud/HudDamage.h"

#include "Engine/Base/Assert.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

static hkvVec2 GetMainContextSize()
{
  int width = 0, height = 0;
  VisRenderContext_cl::GetMainContext()->GetSize(width, height);
  return {static_cast<float>(width), static_cast<float>(height)};
}

bool g_HideBloodMask = false;
bool g_NoHitpointRegenSound = false;

// Defined here because the header only declares the types in its smart pointers, which must be
// complete for creating and destroying them.
HudDamage::HudDamage() = default;

HudDamage::~HudDamage()
{
  StopDyingSound();
}

void HudDamage::Reset()
{
  m_HitIndicators.clear();
  if (m_DamageMask)
    m_DamageMask->SetVisible(false);
  StopDyingSound();
}

void HudDamage::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  if (!visible)
    Reset();
}

void HudDamage::Update(float seconds)
{
  UpdateHitIndicators(seconds);
  UpdateDamageMask(seconds);
}

void HudDamage::OnScreenChanged()
{
  // The mask keeps the screen size from its creation, so it must be made again.
  m_DamageMask = nullptr;
}

// Hit direction

static constexpr float kHitIndicatorTime = 0.5f;  // seconds

// Shows an arrow on an ellipse around the middle of the screen, or in the middle for a shot from straight ahead.
void HudDamage::ShowHitDirection(const hkvVec3& attacker)
{
  constexpr hkvVec2 kSize(60.0f, 160.0f);
  constexpr hkvVec2 kBorder(120.0f, 240.0f);  // area without arrows, as the sum of both sides
  constexpr float kNegligible = 1e-6f;
  constexpr int kRenderOrder = 4194304;
  V_ASSERT(attacker.IsValid());
  if (!m_IsVisible)
    return;
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  // The transposed rotation is its inverse and turns the way to the attacker into the camera's
  // axes. The forward part is left out below, so an attacker straight ahead or behind gives a
  // direction near zero, which isn't normalised and puts the arrow in the middle.
  const hkvVec3 way = camera.GetRotationMatrix().GetTransposed() * (attacker - camera.GetPosition());
  hkvVec2 direction(way.y, way.z);  // to the left and up
  if (std::abs(direction.x) > kNegligible || std::abs(direction.y) > kNegligible)
    direction = direction * (1.0f / direction.GetLength());

  VSmartPtr<ScreenMaskHandle> handle = new ScreenMaskHandle("Textures/GUI/hit_direction.zct");
  VisScreenMask_cl& mask = handle->GetMask();
  const hkvVec2 screen = GetMainContextSize();
  mask.SetTargetSize(kSize.x, kSize.y);
  // At 1920 by 1080, an attacker exactly to the left gives direction (1, 0) and position (30,
  // 460), so the arrow's centre is 60 pixels from the left edge, half of kBorder.x.
  mask.SetPos(0.5f * (screen.x - (screen.x - kBorder.x) * direction.x - kSize.x),
              0.5f * (screen.y - (screen.y - kBorder.y) * direction.y - kSize.y));
  mask.SetRotation(std::atan2(direction.x, direction.y) * kDegreesPerRadian + 90.0f);
  mask.SetTransparency(2);
  mask.SetRenderOrder(kRenderOrder);
  mask.SetVisible(true);
  m_HitIndicators.push_back({std::move(handle), kHitIndicatorTime});
}

void HudDamage::Flash()
{
  constexpr float kFlashTime = 0.25f;  // seconds
  // Another hit restarts the flash instead of adding to it.
  m_DamageFlash = kFlashTime;
}

void HudDamage::UpdateHitIndicators(float seconds)
{
  constexpr float kAlphaPerSecond = 255.0f / kHitIndicatorTime;
  for (HitIndicator& indicator : m_HitIndicators)
  {
    indicator.remainingSeconds -= seconds;
    // Alpha falls evenly with the remaining time: 0.25 seconds give 127.
    indicator.mask->GetMask().SetColor({255, 255, 255, static_cast<int>(indicator.remainingSeconds * kAlphaPerSecond)});
  }
  std::erase_if(m_HitIndicators, [](const HitIndicator& indicator) { return indicator.remainingSeconds <= 0.0f; });
}

// Damage

void HudDamage::CreateDamageMask()
{
  const hkvVec2 screen = GetMainContextSize();
  m_DamageMask = new VisScreenMask_cl("Textures/playerdamage_screenmask.tga");
  m_DamageMask->SetTechnique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects2.ShaderLib", "PlayerDamage"));
  m_DamageMask->SetTransparency(2);
  m_DamageMask->SetRenderOrder(5);
  m_DamageMask->SetTargetSize(screen.x, screen.y);
  m_DamageMask->SetVisible(false);
}

// Shows blood at the screen's border. It covers more of the screen the more the avatar is hurt, and flashes with each
// hit.
void HudDamage::UpdateDamageMask(float seconds)
{
  constexpr float kUnhurt = 0.999999f, kNegligible = 0.0001f;
  if (!m_DamageMask)
    CreateDamageMask();
  const auto& avatar = *static_cast<const Avatar*>(VaelGame::Get()->m_Avatar);
  const float health = 1.0f - avatar.m_Health.m_fDamageTaken / avatar.GetMaxHitPoints();
  // An unhurt avatar gives 0.2, half health 0.475 and no health 0.75; a fresh flash adds 0.2. As
  // the result exceeds kNegligible even without damage, the test of health is what keeps the blood
  // away at full health.
  const float damage = 1.0f - (0.55f * health + 0.25f) + 0.8f * m_DamageFlash;
  const bool isHurt = damage > kNegligible && health < kUnhurt;
  if (isHurt)
    EffectPass(m_DamageMask->GetTechnique()).Set("Data", {2.0f, 2.0f * damage - 2.0f, 0.0f, 0.0f});
  m_DamageMask->SetVisible(isHurt && m_IsVisible && !g_HideBloodMask);
  UpdateDyingSound(isHurt && !g_NoHitpointRegenSound ? damage : 0.0f);
  m_DamageFlash = std::max(m_DamageFlash - seconds, 0.0f);
}

void HudDamage::UpdateDyingSound(float intensity)
{
  if (intensity <= 0.0f)
    return StopDyingSound();
  // Starts the sound only if there is no instance; otherwise each update would start another one.
  if (!GetSoundInstance(m_DyingSound))
    m_DyingSound = PlaySoundEvent("vael/sfx/character/dying");
  if (VSoundInstance* sound = GetSoundInstance(m_DyingSound))
    sound->SetParameter("intensity", intensity);
}

void HudDamage::StopDyingSound()
{
  if (VSoundInstance* sound = GetSoundInstance(m_DyingSound))
    sound->Stop();
  m_DyingSound = nullptr;
}

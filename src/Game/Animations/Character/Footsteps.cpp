/*
 * Turns each step of a character into a footprint and a sound. TakeStep passes the foot to both,
 * and both read the surfaces that the ground rays stored in m_Feet while the character moved.
 * Footprints are recorded even while they are hidden, so that SetFootprintsVisible can show the
 * recent trail at once; decals exist only while they are visible. The name of the surface selects
 * the sound event, and the speed sets its velocity parameter.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/SteppingCharacter.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/SoundEvents.h"
#include "Game/Effects/Components/VaelDecal.h"

#include <algorithm>

namespace
{
// A surface's name begins with its material or its kind of trap.
constexpr const char* kFootstepMaterials[] = {"clot", "conc", "gras", "meta", "wate", "wood"};
constexpr std::string_view kTrapPrefix = "trap_";
// The first match wins, so the general "trap_" must stay last. The events are complete paths,
// without the character's prefix.
constexpr struct
{
  const char* surface;
  const char* event;
} kTrapSounds[] = {
    {"trap_glas", "vael/sfx/footsteps/trap_glass"}, {"trap_leaf", "vael/sfx/footsteps/trap_leaves"},
    {"trap_wate", "vael/sfx/footsteps/trap_water"}, {"trap_pape", "vael/sfx/footsteps/trap_paper"},
    {"trap_", "vael/sfx/footsteps/trap_garbage"},
};

void CreateFootprintDecal(Footprint& footprint)
{
  constexpr float kGlow = 20.0f;  // Night sight dims everything else
  footprint.decal = new VaelDecal(footprint.isLeft ? "Textures/deca/deca_bloodybootleft_diff.zct"
                                                   : "Textures/deca/deca_bloodybootright_diff.zct");
  footprint.decal->m_Glow = kGlow;
  footprint.decal->SetPlacement({0, 0, 1}, footprint.position, footprint.angle);
  footprint.decal->SetVisible(true);
}
}

void SteppingCharacter::TakeStep(bool isLeft)
{
  AddFootprint(isLeft);
  PlayFootstep(isLeft);
}

// Sounds

void SteppingCharacter::PreloadFootstepSounds() const
{
  // An empty prefix marks a character without footstep sounds; PlayFootstep makes the same test.
  if (m_FootstepEventPrefix.IsEmpty())
    return;
  for (const char* material : kFootstepMaterials)
    VSoundManager::GlobalManager().PreloadEvent(m_FootstepEventPrefix + material);
}

// Traps come first, so they sound the same under everyone. Next comes the fixed sound of the
// character's traits, then the material. A surface beginning with "wood" gives the prefix plus
// "wood"; unknown or empty names, such as "NULL", give "conc".
VString SteppingCharacter::GetFootstepEvent(const VString& surface) const
{
  for (const auto& trap : kTrapSounds)
  {
    if (surface.BeginsWith(trap.surface))
      return trap.event;
  }
  if (const char* footsteps = GetTraits().footsteps)
    return m_FootstepEventPrefix + footsteps;
  const auto material =
      std::ranges::find_if(kFootstepMaterials, [&](const char* name) { return surface.BeginsWith(name); });
  return m_FootstepEventPrefix + (material != std::end(kFootstepMaterials) ? *material : "conc");
}

float SteppingCharacter::GetFootstepVelocity(float speed) const
{
  // The two ranges don't overlap, so the parameter also tells sneaking from walking: a speed of
  // 0.5 gives 0.15 when sneaking and 0.5 otherwise.
  return IsSneaking() ? std::clamp(speed * 0.3f, 0.01f, 0.29f) : std::clamp(speed, 0.31f, 0.99f);
}

void SteppingCharacter::PlayFootstep(bool isLeft)
{
  const VString& underFoot = (isLeft ? m_Feet.underLeftFoot : m_Feet.underRightFoot).name;
  // A trap under the middle of the body overrides the surface under the foot, so it is heard even
  // if the ray of this foot has missed it.
  const VString& surface = m_Feet.underOrigin.name.BeginsWith(kTrapPrefix) ? m_Feet.underOrigin.name : underFoot;
  // This comes before the test of the prefix, because the acoustic environment must follow the
  // avatar even if his steps are silent.
  if (IsAvatar())
    SelectAcousticEnvironment(surface);
  if (m_FootstepEventPrefix.IsEmpty())
    return;

  const float speed = GetMoveSpeedParameter();
  const float velocity = GetFootstepVelocity(speed);
  const VString event = GetFootstepEvent(surface);
  m_LastFootstepText.Format("footsteps: %s   soundEventName: %s   velocity: %f (raw: %f)", surface.AsChar(),
                            event.AsChar(), velocity, speed);

  VSoundStart start{.position = GetPosition(), .orientation = GetDirection()};
  start.parameters[0] = {"velocity", velocity};
  // Trap events get the velocity alone; the parameter for the side is set just for ordinary
  // ground.
  if (!surface.BeginsWith(kTrapPrefix))
    start.parameters[1] = {"rightfoot", isLeft ? 0.1f : 0.9f};
  const VSoundObjectPtr sound = VSoundManager::GlobalManager().PlayEvent(event, start);
  OnFootstep(sound, surface.BeginsWith(kTrapPrefix), speed);
}

// Footprints

void SteppingCharacter::AddFootprint(bool isLeft)
{
  constexpr float kTextureAngle = 45.0f;  // degrees; the boot lies diagonally in its texture
  RemoveExpiredFootprints();
  const GroundSurface& ground = isLeft ? m_Feet.underLeftFoot : m_Feet.underRightFoot;
  const hkvVec3 underAnkle =
      Flatten(GetBonePosition(isLeft ? BONE_LEFT_FOOT : BONE_RIGHT_FOOT)) + hkvVec3(0.0f, 0.0f, GetPosition().z);
  // A ray's point can be some frames old, but it lies on the real ground. The substitute has the
  // ankle's current place at the height of the entity.
  const hkvVec3 position = ground.name.IsEmpty() ? underAnkle : ground.point;  // civilians cast no ground rays
  m_Footprints.push_back(
      {Vision::GetTimer()->GetTime(), position, kTextureAngle - GetYaw(GetDirection()), isLeft, ground.name, nullptr});
  if (m_bFootprintsVisible)
    CreateFootprintDecal(m_Footprints.back());
}

// AddFootprint calls this before it adds an entry, which keeps the list from growing during a long
// walk.
void SteppingCharacter::RemoveExpiredFootprints()
{
  const float oldestTime = Vision::GetTimer()->GetTime() - GetGameGlobals()->GetConstants().footstep.historyTimeout;
  std::erase_if(m_Footprints, [oldestTime](const Footprint& footprint) { return footprint.time < oldestTime; });
}

void SteppingCharacter::DeleteFootprints()
{
  m_bFootprintsVisible = false;
  m_Footprints.clear();
}

void SteppingCharacter::SetFootprintsVisible(bool visible)
{
  // Without a change there is nothing to do; a repeated call would otherwise create a second decal
  // for each footprint.
  if (std::exchange(m_bFootprintsVisible, visible) == visible)
    return;
  for (Footprint& footprint : m_Footprints)
  {
    // Hiding gives up the decal but keeps the record, from which CreateFootprintDecal can build it
    // again.
    if (visible)
      CreateFootprintDecal(footprint);
    else
      footprint.decal = nullptr;
  }
}

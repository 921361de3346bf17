/*
 * Colours the picture for vampiric vision and decides which entities glow. ApplyHighlight removes
 * the glow from entities that are hidden or too far away, and passes the others by type to a
 * helper, which picks a HighlightStyle and, for some kinds, asks the player's skills first. The
 * result lives in a VampiricHighlight component on the entity, so a later call finds it there and
 * need not add it again. Highlights placed in the editor are configured to appear and switched off
 * to disappear.
 */
#include "Game/Effects/Visions/VampireVision.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Effects/Visions/VisionLooks.h"
#include "Game/Entities/Surveillance/SecurityCamera.h"
#include "Game/Entities/VaelSoundTrap.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(VampireVision, BaseVision, GameModule);
V_REGISTER_VARIABLES(VampireVision, BaseVision_BuildVarList, "Vampire vision effect");

// The picture

const char* VampireVision::GetGradingTexture() const
{
  return "Textures/cg_vampirevision.dds";
}

void VampireVision::ModifyBloomParameters(BloomSettings& settings) const
{
  constexpr VisionBloom kBloom{
      .thresholdMax = 0.2f, .outputMin = 0.05f, .outputMax = 0.5f, .applyScale = 0.75f, .spare = {0.0075f, 0.45f}};
  kBloom.Apply(settings);
}

void VampireVision::ModifyViewParameters(CameraViewParameters& parameters) const
{
  SetVisionFocus(parameters, 3500.0f);
}

VSmartPtr<ScreenMaskHandle> VampireVision::CreateScreenMask() const
{
  return WavingMask{.technique = "Contortion_VampireVision", .maxSpeed = 1.5f, .height = 0.75f, .size = 1.0f}.Create();
}

// Looks

namespace
{
struct HighlightStyle
{
  VampiricHighlight::Colors colors;
  bool isPulsing = false;
  bool isOverlay = false;  // drawn on top of the entity's normal look; other objects can hide it
};

constexpr VampiricHighlight::Colors kUndeadColors{
    .rim = {0.28235295f, 0.22058825f, 0.51764708f, 0.0015f}, .inverseRim = {0, 0, 0, 0.02f}, .inner = {0, 0, 0, 0.05f}};
constexpr HighlightStyle kLivingHuman{.colors = {.rim = {0.8f, 0, 0, 0}, .inverseRim = {}, .inner = {0, 0, 0, 0.05f}},
                                      .isPulsing = true};
constexpr HighlightStyle kDeadHuman{
    .colors = {.rim = {0.35f, 0.15f, 0.15f, 0.25f}, .inverseRim = {}, .inner = {0, 0, 0, 0.7f}}};
constexpr HighlightStyle kUndead{.colors = kUndeadColors};
constexpr HighlightStyle kAvatar{.colors = kUndeadColors, .isOverlay = true};
constexpr HighlightStyle kDevice{.colors = {.rim = {1, 1, 0, 0.1f}, .inverseRim = {}, .inner = {1, 1, 0, 0.2f}}};
constexpr HighlightStyle kCommunication{.colors = {.rim = {1, 0, 1, 0}, .inverseRim = {}, .inner = {0, 0, 0, 0.5f}}};

void Configure(VampiricHighlight& highlight, const HighlightStyle& style, float intensity)
{
  highlight.Configure(style.colors, style.isOverlay, style.isOverlay, style.isPulsing, intensity);
}

// Gives an entity a new highlight. Callers look for an existing one first and come here only if
// there is none. An entity without a mesh is skipped, and the style is set only if the entity
// accepts the component.
void AddHighlight(VisBaseEntity_cl& entity, const HighlightStyle& style, float intensity)
{
  if (!entity.GetMesh())
    return;
  VampireVision::RemoveHighlight(entity);
  const VSmartPtr<VampiricHighlight> highlight = new VampiricHighlight;
  if (entity.AddComponent(highlight))
    Configure(*highlight, style, intensity);
}

// Returns the player's skills. Without an avatar, everything is revealed at any distance.
const SkillManager* GetSkills()
{
  const VaelGame* game = VaelGame::Get();
  return game && game->m_Avatar ? &game->m_Avatar->GetSkillManager() : nullptr;
}

bool IsRevealed(std::string_view skillValue)
{
  const SkillManager* skills = GetSkills();
  return !skills || skills->GetValue(skillValue) != 0.0f;
}

bool IsInViewDistance(const VisBaseEntity_cl& entity)
{
  const SkillManager* skills = GetSkills();
  return !skills || entity.GetPosition().GetDistanceTo(skills->GetAvatar().GetPosition()) <=
                        skills->GetValue("vampiric_vision_view_distance");
}
}

// Which entities glow

void VampireVision::RemoveHighlight(VisBaseEntity_cl& entity)
{
  auto* highlight = entity.FindExactComponent<VampiricHighlight>();
  if (!highlight)
    return;
  // A highlight from the editor carries the designer's m_EditorHighlightType, which
  // HighlightMarkedObject needs to switch it on again. Removing it would lose the marking, so it
  // is only made inactive.
  if (!highlight->IsPlacedInEditor())
  {
    entity.RemoveComponent(highlight);
    return;
  }
  highlight->m_IsActive = false;
  highlight->ApplyState();
}

// Highlights a character. An existing highlight keeps its look, so somebody who dies in view still pulses like a living
// person.
static void HighlightCharacter(GrannyEntity& character, VampiricHighlight* highlight, float factor)
{
  // The order of the checks matters. None comes first, so a character that stops qualifying loses
  // even an existing highlight. The skill is asked last, so living and dead humans glow without
  // it, and undead ones need it only when the highlight is added.
  const VampireVisionKind kind = character.GetVampireVisionHighlight();
  if (kind == VampireVisionKind::None)
    VampireVision::RemoveHighlight(character);
  else if (highlight)
    highlight->SetIntensity(factor);
  else if (kind == VampireVisionKind::LivingHuman)
    AddHighlight(character, kLivingHuman, factor);
  else if (kind == VampireVisionKind::DeadHuman)
    AddHighlight(character, kDeadHuman, factor);
  else if (IsRevealed("vampiric_vision_undead"))
    AddHighlight(character, kUndead, factor);
}

// Adds the device highlight once, when the device is in use and the skill reveals it; later calls
// leave it alone until the device goes out of use.
static void HighlightDevice(VisBaseEntity_cl& device, bool isInUse, std::string_view skillValue, float factor)
{
  if (!isInUse)
    VampireVision::RemoveHighlight(device);
  else if (!device.FindExactComponent<VampiricHighlight>() && IsRevealed(skillValue))
    AddHighlight(device, kDevice, factor);
}

// Objects that designers have marked with a highlight
static void HighlightMarkedObject(VampiricHighlight& highlight, float factor)
{
  struct Marking
  {
    std::string_view skillValue;
    const HighlightStyle& style;
  };
  // m_EditorHighlightType is the index into this table, so the order of the rows must stay: type 2
  // reads "vampiric_vision_uv" and gets the style kDevice.
  static constexpr Marking kMarkings[] = {{"vampiric_vision_radio", kCommunication},
                                          {"vampiric_vision_pda", kCommunication},
                                          {"vampiric_vision_uv", kDevice},
                                          {"vampiric_vision_traps", kDevice}};
  // A negative type becomes a huge number here, so the one comparison with the table size rejects
  // it as well.
  const auto type = static_cast<size_t>(highlight.m_EditorHighlightType);
  // GetSkills is asked separately because IsRevealed says yes without an avatar, while marked
  // objects then stay as they are.
  if (!highlight.IsShown() && GetSkills() && type < std::size(kMarkings) && IsRevealed(kMarkings[type].skillValue))
    Configure(highlight, kMarkings[type].style, factor);
}

// A weapon without a holder does not count, nor does one held by a deactivated enemy. Other
// holders count, whether they are enemies or not.
static bool IsCarried(const Weapon& weapon)
{
  const GrannyEntity* holder = weapon.GetHolder();
  const auto* enemy = VCast<Enemy>(holder);
  return holder && !(enemy && enemy->GetState() == kEnemyState_Deactivated);
}

// True for entities that are hidden by the game, like the avatar while the camera zooms.
static bool IsHidden(const VisBaseEntity_cl& entity)
{
  const auto* owner = VCast<VaelBaseEntity>(&entity);
  return owner && !owner->IsVisible();
}

void VampireVision::ApplyHighlight(VisBaseEntity_cl& entity, float factor)
{
  if (IsHidden(entity) || !IsInViewDistance(entity))
    return RemoveHighlight(entity);
  auto* highlight = entity.FindExactComponent<VampiricHighlight>();
  const bool isMarked = highlight && highlight->IsPlacedInEditor();
  // The avatar comes first to get its own style. A marked character skips the character branch
  // and, unless one of the device types matches, ends in HighlightMarkedObject.
  if (VCast<Avatar>(&entity))
  {
    if (!highlight)
      AddHighlight(entity, kAvatar, factor);
  }
  else if (auto* character = VCast<GrannyEntity>(&entity); character && !isMarked)
    HighlightCharacter(*character, highlight, factor);
  else if (const auto* weapon = VCast<Weapon>(&entity))
    HighlightDevice(entity, IsCarried(*weapon), "vampiric_vision_weapon", factor);
  else if (const auto* camera = VCast<SecurityCamera>(&entity))
    HighlightDevice(entity, camera->GetState() != SecurityCamera::State::Inactive, "vampiric_vision_camera", factor);
  else if (VCast<VaelSoundTrap>(&entity))
    HighlightDevice(entity, true, "vampiric_vision_traps", factor);
  else if (isMarked)
    HighlightMarkedObject(*highlight, factor);
}

/*
 * Draws the debugging aids for animated characters and registers the console switches and
 * profiling elements that belong to them. DrawDebugInfo reads the shared g_CharacterSwitches and
 * calls one helper for each display that is on; the helpers only read the character's state and
 * pass text, lines and capsules to the debug primitives. DrawBoneNames, DrawFootstepDebug and
 * DrawSyncBars are not part of that path and have to be called separately. Overhead texts use
 * different heights, so that several displays can be on together, though some share
 * kOverheadHeight and overlap.
 */
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Zones/ZoneResource.h"

CharacterSwitches g_CharacterSwitches;
CharacterProfiling g_CharacterProfiling;

void RegisterGrannyConsole()
{
  using Switches = CharacterSwitches;
  // Each row names a switch by a pointer to member, so that one loop can register them all. A new
  // switch needs a bool in CharacterSwitches and a row here.
  constexpr struct
  {
    bool Switches::*value;
    const char* name;
    const char* helpText;
  } kSwitches[] = {
      {&Switches::showCutsceneInfo, "granny_showCutsceneInfo", "shows currently or last played cutscene animation"},
      {&Switches::showFootIk, "granny_showFootIk", "shows FootIk Raycasts"},
      {&Switches::showAiming, "granny_showAiming", "shows Aiming Vectors"},
      {&Switches::showStates, "granny_showStates", "shows the current + next States on top of the entity"},
      {&Switches::showLod, "granny_showLod", "shows lod information"},
      {&Switches::showAnimEvents, "granny_showAnimEvents", "shows AnimationEvents of all entity"},
      {&Switches::showAnimSyncBars, "granny_showAnimSyncBars", "shows AnimationSynchronizationbars"},
      {&Switches::showMotionVectors, "granny_showMotionVectors", "shows MotionVector (length * 100)"},
      {&Switches::showCapsule, "granny_showCapsule", "show the character-controller's capsule"},
      {&Switches::showStatesExplicit, "granny_showStatesExplicit", "shows the currently active States and substates"},
      {&Switches::footsteps, "granny_footsteps", "Show debug info for footsteps..."},
      {&Switches::showVisionSkeletons, "granny_showVisionSkeletons", "Draws skeletons"},
      {&Switches::showGrannySkeletons, "granny_showGrannySkeletons", "Draws skeletons"},
      {&Switches::showMoods, "granny_showMoods", "Show Moods"},
      {&Switches::showVirtualMotionDelta, "granny_showVirtualMotionDelta", "Show VirtualMotionDelta"},
      {&Switches::showDeserializedStates, "granny_showDeserializedStates",
       "show all deserialized states at the entity position"},
  };
  // The switches go back to their defaults before the variables are created from them.
  g_CharacterSwitches = {};
  for (const auto& row : kSwitches)
    new ConsoleBoolVariable(g_CharacterSwitches.*row.value, row.name, row.helpText);
}

void RegisterGrannyProfiling()
{
  // Finds an existing element of that name or adds one, so registering again doesn't depend on a
  // first call having been undone.
  const auto add = [](const char* name) {
    return VisProfiling_cl::FindOrAddElement("GrannyAnimations", name, kNoProfilingElement);
  };
  // The elements are assigned by position. Their order here has to match the order in
  // CharacterProfiling, or times would be booked under the wrong name.
  g_CharacterProfiling = {add("ThinkFunction"),      add("FootIk"),  add("SamplingAnimations"),
                          add("AimingIk"),           add("Ragdoll"), add("ApplyToVisionSkeleton"),
                          add("AnyGetBoneTransform")};
}

// The height is measured from the object's position, which for a character is at the feet.
void ShowTextAbove(const VisObject3D_cl& object, float height, const VString& text, VColorRef color, float seconds)
{
  GetDebugPrimitives().AddText(text, color, seconds, object.GetPosition() + hkvVec3(0.0f, 0.0f, height));
}

static constexpr float kOverheadHeight = 200.0f;

// Lists the paths downwards from the given height: three paths that start at 200 appear at 200,
// 180 and 160.
static void ShowStatePaths(const VisObject3D_cl& object, float height, const std::vector<VString>& paths,
                           VColorRef color)
{
  constexpr float kLineDistance = 20.0f;
  for (const VString& path : paths)
  {
    ShowTextAbove(object, height, path, color);
    height -= kLineDistance;
  }
}

static void ShowMood(const GrannyEntity& character)
{
  // Indexed by Mood, so the texts must keep the order of that enum.
  constexpr const char* kMoodTexts[] = {"MOOD: ANGRY",     "MOOD: NEUTRAL", "MOOD: HAPPY",     "MOOD: SAD",
                                        "MOOD: SURPRISED", "MOOD: PAIN",    "MOOD: SUSPICIOUS"};
  // A negative value becomes a huge index in the unsigned type, so the single comparison below
  // rejects values on both sides of the range.
  const auto index = static_cast<size_t>(character.GetMood());
  if (index < std::size(kMoodTexts))
    ShowTextAbove(character, kOverheadHeight, kMoodTexts[index], CharacterColors::kWhite);
}

static void ShowCapsule(const GrannyEntity& character)
{
  constexpr int kSegments = 12;
  const CapsuleRecord capsule = character.GetCapsule();
  // The capsule is drawn where the entity stands, using the controller's own size and offset. Its
  // end points are the centres of the half-spheres: with height 100 they lie 50 above and 50 below
  // the centre.
  const hkvVec3 center = character.GetPosition() + capsule.offset;
  const hkvVec3 halfAxis(0.0f, 0.0f, capsule.height * 0.5f);
  // Red marks a controller that exists but is detached, as it is while the character is hidden.
  GetDebugPrimitives().AddCapsule(center - halfAxis, center + halfAxis, capsule.radius, kSegments,
                                  character.HasControllerAttached() ? CharacterColors::kYellow : CharacterColors::kRed);
}

// Draws ten centimetres of the bone's local x axis, which shows both its place and its direction.
// A bone without a matrix is skipped, so callers can pass on the result of a lookup unchecked.
static void ShowBone(const GrannyMatrix4* bone, VColorRef color)
{
  if (bone)
    GetDebugPrimitives().AddLine(bone->GetTranslation(), bone->TransformPoint({10, 0, 0}), color);
}

void GrannyEntity::DrawDebugInfo()
{
  const CharacterSwitches& show = g_CharacterSwitches;
  if (show.showCutsceneInfo)
    DrawCutsceneInfo();
  // Simple characters are left out here and in the display of the level of detail.
  if (show.showAiming && !m_IsSimple)
    DrawAimingDebug();
  if (show.showStates)
    DrawStateBlock();
  if (show.showLod && !m_IsSimple && m_Rig->IsModelReady())
    DrawLodDebug();
  // The motion is in entity space and must be rotated into the world first. One frame's step is
  // too short to see, so it is enlarged: 2 cm become a line of 200 cm.
  if (show.showMotionVectors)
    GetDebugPrimitives().AddLine(GetPosition(), GetPosition() + GetRotationMatrix() * m_Motion.translation * 100.0f,
                                 CharacterColors::kYellow);
  if (show.showCapsule && m_Controller)
    ShowCapsule(*this);
  if (show.showStatesExplicit)
    ShowStatePaths(*this, kOverheadHeight, GetCurrentStatePaths(), CharacterColors::kGreen);
  // Without a pose there are no bone matrices to draw, so HasPose has to be checked before
  // DrawSkeletonDebug is called.
  if ((show.showVisionSkeletons || show.showGrannySkeletons) && m_Rig->HasPose())
    DrawSkeletonDebug();
  if (show.showMoods)
    ShowMood(*this);
  // These paths start at the entity's own position and run downwards, which keeps them apart from
  // the current states overhead.
  if (show.showDeserializedStates)
    ShowStatePaths(*this, 0.0f, m_RestoredStatePaths, CharacterColors::kYellow);
}

void GrannyEntity::DrawCutsceneInfo() const
{
  // A negative slot means that no one-shot clip is active, and nothing is shown.
  const int slot = GetActiveOneShotSlot();
  if (slot >= 0)
    ShowTextAbove(*this, 140.0f,
                  FormatString("Cutscene Animation: %s", m_Playback.slots[static_cast<size_t>(slot)].name.AsChar()),
                  CharacterColors::kYellow);
}

void GrannyEntity::DrawAimingDebug() const
{
  ShowTextAbove(*this, 100.0f,
                FormatString("Aiming: %d\nTargetInFocus %d\nAimingSpeed: %f\nAimingReachedLimits: %d",
                             static_cast<int>(m_Aim.mode), m_Aim.isOnTarget, m_Aim.speed, m_Aim.isAtLimit),
                CharacterColors::kWhite);
  // While the aim is stopping, only the yellow line is drawn, as the rotation is still of interest
  // but the target is not.
  if (m_Aim.mode == AimMode::None)
    return;
  const hkvVec3 origin = GetBonePosition(BONE_SPINE2);
  // Yellow shows where the spine points now, 300 cm along the x axis of the aim rotation. Red
  // leads to the target, so the angle between the two is what the aim still has to cover.
  GetDebugPrimitives().AddLine(origin, origin + m_Aim.rotation * hkvVec3(300, 0, 0), CharacterColors::kYellow);
  if (m_Aim.IsAiming())
    GetDebugPrimitives().AddLine(origin, m_Aim.target, CharacterColors::kRed);
}

void GrannyEntity::DrawStateBlock() const
{
  // Without a controller, or with its gravity off, the text says "disabled" instead of a velocity
  // of zero, which a standing character could have as well.
  const bool hasGravity = m_Controller && m_Controller->IsGravityEnabled();
  const hkvVec3 fall = hasGravity ? m_Controller->GetGravityVelocity() : hkvVec3();
  const VString gravitation = hasGravity ? FormatString("%.2f, %.2f, %.2f", fall.x, fall.y, fall.z) : "disabled";
  const ZoneResource* zone = VCast<ZoneResource>(GetParentZone());
  // The arguments must follow the labels in number, order and type. Some labels differ from the
  // names in the code: "MotionDelta" prints isBlended, "WeaponPulled" prints isWeaponDrawn and
  // "ExpectedWeaponPulled" prints IsWeaponBusy.
  const VString text = FormatString(
      "FootIk: %d\nMotionDelta: %d\nState: %s\nVisionBoneCount: %d\nGrannyBoneCount: %d\nGravitation: %s\n"
      "GravitationEnabled: %d\nWeaponPulled: %d\nModel: %s\nParentZone: %s\nUnique ID: %.2llX\nExpectedWeaponPulled: "
      "%d",
      m_Feet.m_FootIkAllowed, m_Motion.isBlended, GetCurrentStatePath().AsChar(),
      GetEngineSkeleton() ? GetEngineSkeleton()->GetBoneCount() : 0,
      m_Rig->IsModelReady() ? m_Rig->GetSkeleton().GetBoneCount() : 0, gravitation.AsChar(), hasGravity,
      m_UpperBody.isWeaponDrawn, GetMesh() ? GetMesh()->GetFilename().AsChar() : "",
      zone ? zone->GetZoneName().AsChar() : "MainLayer", static_cast<unsigned long long>(GetUniqueID()),
      IsWeaponBusy());
  ShowTextAbove(*this, kOverheadHeight, text, CharacterColors::kGreen);
}

void GrannyEntity::DrawLodDebug() const
{
  // Relies on the caller's check that the model is ready, because the skeleton is read without
  // another test.
  const float lod = GetLodValue();
  ShowTextAbove(
      *this, 60.0f,
      FormatString("LodValue: %.2f\nEffectiveBones: %d\nHeadActive: %s", lod,
                   GrannyGetBoneCountForLOD(m_Rig->GetSkeleton(), lod), m_Rig->IsFaceWithinLod(lod) ? "true" : "false"),
      CharacterColors::kWhite);
}

void GrannyEntity::DrawSkeletonDebug() const
{
  const VisSkeleton_cl* engineSkeleton = g_CharacterSwitches.showVisionSkeletons ? GetEngineSkeleton() : nullptr;
  // Both loops read the same rig matrices. This one goes through the engine skeleton and
  // translates each index to a Granny bone, so yellow shows the bones that the engine skeleton
  // knows. The null pointer in the loop condition skips it when the switch is off or there is no
  // engine skeleton.
  for (int bone = 0; engineSkeleton && bone < engineSkeleton->GetBoneCount(); ++bone)
    ShowBone(m_Rig->GetBoneMatrix(m_Rig->ToGrannyBone(bone)), CharacterColors::kYellow);
  // Drawn second, so that every bone of the Granny skeleton gets a green line, including those the
  // engine skeleton lacks.
  for (int bone = 0; g_CharacterSwitches.showGrannySkeletons && bone < m_Rig->GetSkeleton().GetBoneCount(); ++bone)
    ShowBone(m_Rig->GetBoneMatrix(bone), CharacterColors::kGreen);
}

void GrannyEntity::DrawBoneNames() const
{
  const GrannySkeleton& skeleton = m_Rig->GetSkeleton();
  for (int bone = 0; bone < skeleton.GetBoneCount(); ++bone)
  {
    // A bone without a matrix gets neither a line nor a name.
    const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(bone);
    ShowBone(matrix, CharacterColors::kBlue);
    if (matrix)
      GetDebugPrimitives().AddTextEx(skeleton.bones[static_cast<size_t>(bone)].name, matrix->GetTranslation());
  }
}

void GrannyEntity::DrawFootstepDebug()
{
  // Old footprints are removed first, so that the loop doesn't draw them again. This is why the
  // method can't be const.
  RemoveExpiredFootprints();
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  for (const Footprint& footprint : GetFootprints())
  {
    const VColorRef color = footprint.isLeft ? CharacterColors::kRed : CharacterColors::kGreen;
    shapes.AddSphere(footprint.position, 5.0f, color);
    shapes.AddTextEx(FormatString("%s: %s", footprint.isLeft ? "Left" : "Right", footprint.surface.AsChar()),
                     footprint.position + hkvVec3(0.0f, 0.0f, 10.0f), color);
  }
  // This text has a fixed place on the screen, where those of several characters would cover each
  // other. Only the avatar writes it.
  if (IsAvatar())
    shapes.AddText2D(
        FormatString("Footstep Left:  %s\nFootstep Right: %s\nLast played: %s", m_Feet.underLeftFoot.name.AsChar(),
                     m_Feet.underRightFoot.name.AsChar(), GetLastFootstepText().AsChar()),
        200, 200);
}

// Draws bars that begin at the same line. They show how much later this character has started than its partner, and how
// far both have played.
void GrannyEntity::DrawSyncBars(const GrannyEntity& partner) const
{
  constexpr float kOrigin = 200.0f;  // pixels
  constexpr float kPixelsPerSecond = 100.0f;
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  // A bar's length is time: 0.5 seconds reach from 200 to 250 pixels. Negative seconds draw the
  // bar to the left of the origin.
  const auto drawBar = [&](float y, float seconds, VColorRef color) {
    shapes.AddLine2D(kOrigin, y, kOrigin + seconds * kPixelsPerSecond, y, color);
  };
  shapes.AddLine2D(kOrigin, 90.0f, kOrigin, 130.0f);
  // If this character's state was requested at 12.5 and the partner's at 12.0, the yellow bar is
  // 50 pixels long. It points left if this character was first.
  drawBar(100.0f, m_RequestStamp.engineTime - partner.m_RequestStamp.engineTime, CharacterColors::kYellow);
  drawBar(110.0f, GetTimeSinceRequest(), CharacterColors::kGreen);
  drawBar(120.0f, partner.GetTimeSinceRequest(), CharacterColors::kRed);
}

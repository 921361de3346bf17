/*
 * Keeps one target and moves, fades and hides the particle effects that mark it. SetTarget and
 * ClearTarget only store the target, its flags and two times; Update turns these into an alpha and
 * picks the marker from the flags and from whether the avatar is aiming a leap. Load has to run
 * before anything can appear, but the methods that show or hide markers check for a null effect
 * and do nothing for it. UpdateLure sets the state that ShowLure reads, so the blinking of that
 * icon advances only when UpdateLure is called.
 */
#include "Game/Avatar/Selection/TargetMarkers.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/InScenePrompt.h"
#include "Game/Avatar/Selection/NoticePreview.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Life

void TargetMarkers::Load()
{
  // The rows follow the order of Kind, because the same index picks the file here and the marker
  // in m_Markers. A new Kind needs its row at the same place.
  static constexpr std::pair<const char*, const char*> kFiles[kMarkerCount] = {
      {"particles/part_teleportcover.xml", "Assets/part/part_coverspawn.model"},
      {"particles/part_teleportposition.xml", "Assets/part/part_positionspawn.model"},
      {"particles/part_switchcover.xml", "Assets/part/part_positionspawn.model"},
      {"particles/part_teleportledge.xml", "Assets/part/part_ledgespawn.model"},
      {"particles/part_teleportvisibilityeye.xml", ""},
      {"particles/part_teleportvisibilityear.xml", ""},
      {"particles/part_skillshadowlurebeacon.xml", ""},
      {"particles/part_lurevisibilitysound.xml", ""}};
  // Disposes of the markers from an earlier Load first, since the loop below overwrites their
  // pointers.
  Release();
  for (size_t i = 0; i < m_Markers.size(); ++i)
  {
    Marker& marker = m_Markers[i];
    if (const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(kFiles[i].first))
      marker.effect = file->CreateParticleEffectInstance({});
    if (!marker.effect)
      continue;
    marker.effect->SetVisible(false);
    if (*kFiles[i].second)
      marker.model = VaelGame::Get()->SpawnEntity("VisBaseEntity_cl", kFiles[i].second, {});
    if (!marker.model)
      continue;
    // The model is hidden because it only supplies the surface for the particles. The effect is
    // attached to it, so ShowTargetMarker can move both by moving the model.
    marker.model->SetVisibleBitmask(0);
    marker.effect->SetMeshEmitter(marker.model);
    marker.effect->AttachToParent(marker.model);
  }
}

void TargetMarkers::Release()
{
  for (Marker& marker : m_Markers)
  {
    if (marker.effect)
      marker.effect->DisposeObject();
    if (marker.model)
      marker.model->DisposeObject();
    marker = {};
  }
}

// The target

void TargetMarkers::SetTarget(uint32_t flags, const CoverCandidate& target, float time)
{
  // The distance is measured from the target of the previous call, not from where the fade-in
  // began. A target that slides from 0 to 30 to 60 moves 30 each time and stays the same one,
  // while a jump of 60 restarts the fade-in.
  constexpr float kSameTargetDistance = 50.0f;
  const bool isSame = m_Target.isValid && (target.target - m_Target.target).GetLength() <= kSameTargetDistance;
  if (!isSame)
    m_SinceTime = time;
  m_ChangedTime = time;
  m_Target = target;
  m_Flags = flags;
}

// Only the first call after a valid target stores the time. Later calls leave it alone, otherwise
// the fade-out would start again with each call. The position in m_Target stays, and Update no
// longer moves the markers once the flags are 0.
void TargetMarkers::ClearTarget(float time)
{
  m_Flags = 0;
  if (m_Target.isValid)
    m_ChangedTime = time;
  m_Target.isValid = false;
}

void TargetMarkers::ForgetTarget()
{
  m_Flags = m_LastShownFlags = 0;
  m_Target = {};
}

// A leap marker still counts while it fades out, because SetAlpha hides an effect only when alpha
// reaches 0. The marker for switching cover is not counted.
bool TargetMarkers::IsLeapShown() const
{
  return std::ranges::any_of(std::array{kMarker_Cover, kMarker_Position, kMarker_Ledge}, [this](Kind kind) {
    return m_Markers[kind].effect && m_Markers[kind].effect->IsVisible();
  });
}

// Showing

void TargetMarkers::SetAlpha(float alpha)
{
  // This never makes a hidden effect visible; only ShowEffect does that. Passing the fade's alpha
  // to all markers therefore affects just those that are already on screen.
  for (const Marker& marker : m_Markers)
  {
    if (marker.effect && alpha <= 0.0f)
      marker.effect->SetVisible(false);
    else if (marker.effect)
      marker.effect->SetAlpha(alpha);
  }
}

void TargetMarkers::Hide(Kind kind)
{
  if (VisParticleEffect_cl* effect = m_Markers[kind].effect)
    effect->SetVisible(false);
}

static void ShowEffect(VisParticleEffect_cl& effect, float alpha)
{
  // Callers move the effect before they call this, so the bounding box is brought up to date while
  // the effect is still hidden.
  if (!effect.IsVisible())
  {
    effect.UpdateVisibilityBoundingBox();
    effect.SetVisible(true);
  }
  effect.SetAlpha(alpha);
}

void TargetMarkers::ShowTargetMarker(Kind kind, const hkvVec3& position, const hkvVec3* normal, float alpha)
{
  constexpr hkvVec3 kUp(0.0f, 0.0f, 1.0f);
  const Marker& marker = m_Markers[kind];
  if (!marker.effect)
    return;
  VisObject3D_cl& base = marker.model ? static_cast<VisObject3D_cl&>(*marker.model) : *marker.effect;
  base.SetPosition(position);
  // For a horizontal unit normal, the three axes are perpendicular and of length 1. A normal of
  // (0, 1, 0) gives (1, 0, 0) as the cross product and so no rotation at all. Without a normal,
  // the marker keeps its last rotation.
  if (normal)
    base.SetRotationMatrix({normal->Cross(kUp), *normal, kUp});
  ShowEffect(*marker.effect, alpha);
}

// Shows an icon that is turned towards the camera.
void TargetMarkers::ShowFacingMarker(Kind kind, const hkvVec3& position, float alpha)
{
  VisParticleEffect_cl* effect = m_Markers[kind].effect;
  if (!effect)
    return;
  effect->SetPosition(position);
  effect->SetDirection(position - VaelGame::Get()->GetCameraManager().GetActiveModePosition());
  ShowEffect(*effect, alpha);
}

void TargetMarkers::ShowNotice(int notice, const hkvVec3& position, float alpha)
{
  constexpr float kIconSpacing = 30.0f;
  float height = 95.0f;
  // The ear comes first and takes the lowest free height. With both flags the ear is at 95 and the
  // eye at 125; with only the eye, the eye is at 95.
  for (const auto& [flag, kind] :
       {std::pair(kPromptNotice_Heard, kMarker_Ear), std::pair(kPromptNotice_Seen, kMarker_Eye)})
  {
    if (!(notice & flag))
    {
      Hide(kind);
      continue;
    }
    ShowFacingMarker(kind, position + hkvVec3(0.0f, 0.0f, height), alpha);
    height += kIconSpacing;
  }
}

// While SetTarget is called each frame, m_ChangedTime equals the current time and only the fade-in
// counts. After ClearTarget the fade-out takes over: with a fade-out time of 0.5 s, a fully shown
// marker has an alpha of 1 - 0.25 / 0.5 = 0.5 after 0.25 s.
float TargetMarkers::GetAlpha(float time) const
{
  const GameConstants::Selection& constants = GetGameGlobals()->GetConstants().selectionmanager;
  const float fadeOut = std::min(1.0f, (time - m_ChangedTime) / constants.highlightFadeOutTimeInSeconds);
  const float fadeIn = std::min(1.0f, (time - m_SinceTime) / constants.highlightFadeInTimeInSeconds);
  return (1.0f - fadeOut) * fadeIn;
}

void TargetMarkers::Update(Avatar& avatar, NoticePreview& preview, const hkvVec3& behindLedge, float time)
{
  const float alpha = GetAlpha(time);
  if (!m_IsEnabled || m_Flags == 0)
    return SetAlpha(alpha);
  // When the kind of target changes, all markers are hidden first, so that the old one doesn't
  // stay beside the new one. The Show methods switch the needed ones on again in the same call.
  if (m_LastShownFlags != m_Flags)
    SetAlpha(0.0f);
  if (avatar.IsAimingLeap())
    ShowWhileAiming(avatar, preview, behindLedge, alpha);
  else
    ShowOtherwise(avatar, preview, alpha);
}

// Shows the marker for the target of a leap.
void TargetMarkers::ShowWhileAiming(Avatar& avatar, NoticePreview& preview, const hkvVec3& behindLedge, float alpha)
{
  // Where the centre of the avatar's bounding box would be if the avatar stood at the target. With
  // a centre 90 above the avatar's position, this is 90 above the target.
  const hkvVec3 raised = m_Target.target + avatar.GetBoundingBox().GetCenter() - avatar.GetPosition();
  if (m_Flags & kTarget_Ground)
  {
    ShowTargetMarker(kMarker_Position, m_Target.target, nullptr, alpha);
    ShowNotice(preview.PreviewTeleportTarget(avatar, raised, nullptr, true), m_Target.target, alpha);
  }
  else if (m_Flags & kTarget_Ledge)
  {
    constexpr hkvVec3 kAboveRailing(0.0f, 0.0f, 30.0f);
    ShowTargetMarker(kMarker_Ledge, m_Target.target + kAboveRailing, &m_Target.wallNormal, alpha);
    ShowNotice(preview.PreviewTeleportTarget(avatar, behindLedge, nullptr, false), raised, alpha);
  }
  else if (m_Flags & kTarget_Cover)
  {
    const hkvVec3& view = VisRenderContext_cl::GetMainContext()->GetCamera()->GetDirection();
    const hkvVec3 towardsWall = -m_Target.wallNormal;
    // The sign of the 2D cross product of view and wall normal tells to which side of the wall the
    // camera looks. For a normal of (-1, 0), a view of (1, -0.2) gives -0.2 and true, and (1, 0.2)
    // gives 0.2 and false. Looking straight at the wall gives 0, which counts as true.
    m_CoverSide = view.x * m_Target.wallNormal.y - m_Target.wallNormal.x * view.y <= 0.0f;
    ShowTargetMarker(kMarker_Cover, m_Target.target, &towardsWall, alpha);
    ShowNotice(preview.PreviewTeleportTarget(avatar, raised, &m_Target.wallNormal, true), m_Target.target, alpha);
  }
  else
    return SetAlpha(0.0f);
  m_LastShownFlags = m_Flags;
}

void TargetMarkers::ShowOtherwise(Avatar& avatar, NoticePreview& preview, float alpha)
{
  if (m_Flags & kTarget_Lure)
    ShowLure(alpha);
  else if (m_Flags & kTarget_CoverSwitch)
  {
    const hkvVec3 towardsWall = -m_Target.wallNormal;
    ShowTargetMarker(kMarker_SwitchCover, m_Target.target, &towardsWall, alpha);
    ShowNotice(preview.PreviewTeleportTarget(avatar, m_Target.target, &m_Target.wallNormal, false), m_Target.target,
               alpha);
  }
  else
    return;
  m_LastShownFlags = m_Flags;
}

// Shadow lure

void TargetMarkers::ShowLure(float alpha)
{
  constexpr hkvVec3 kAboveBeacon(0.0f, 0.0f, 80.0f);
  ShowTargetMarker(kMarker_LureBeacon, m_Target.target, nullptr, alpha);
  if (m_WouldEnemyReactToLure || !m_IsLureBlinkVisible)
    Hide(kMarker_LureUnheard);
  else
    ShowFacingMarker(kMarker_LureUnheard, m_Target.target + kAboveBeacon, alpha);
}

// Updates the icon which tells that no guard would hear the lure. It blinks for a moment when the player tries to use
// the lure anyway.
void TargetMarkers::UpdateLure(bool wouldEnemyReact)
{
  constexpr float kBlinkInterval = 0.1f;  // seconds
  m_WouldEnemyReactToLure = wouldEnemyReact;
  if (wouldEnemyReact)
  {
    m_IsLureBlinkVisible = false;
    m_LureBlinkTime = m_LureBlinkPhase = 0.0f;
    return;
  }
  // No blinking is under way, so the icon is simply on. This also switches it on again if the
  // blinking ended in an off phase.
  if (m_LureBlinkTime <= 0.0f)
  {
    m_IsLureBlinkVisible = true;
    return;
  }
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  m_LureBlinkTime -= seconds;
  m_LureBlinkPhase -= seconds;
  if (m_LureBlinkPhase > 0.0f)
    return;
  // The phase restarts at the full interval, so the icon switches at most once per call. The 0.8 s
  // set by BlinkLure give about eight switches.
  m_LureBlinkPhase = kBlinkInterval;
  m_IsLureBlinkVisible = !m_IsLureBlinkVisible;
}

/*
 * Shows how much the player is noticed: arrows towards the observers, a ring, the bar of the alarm
 * and the crosshair. Between the start and the end of a scene update, each call of ReportAwareness
 * claims an arrow and raises the frame's maximum, which colors the ring. BeginFrame releases the
 * claims and EndFrame removes what wasn't claimed again, so observers must report in every frame
 * to stay visible. The state of the guards is separate: SetAwarenessState stores it and announces
 * changes, and Render turns it into the bar.
 */
#include "Game/GUI/Hud/AwarenessRadar.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

// Selects how GetRadarDirection works: by the position on the ground, or by the projection onto
// the screen.
static bool hud_awarenessRadarTopDownView = true;
static constexpr const char* kRingTexture = "Textures/GUI/hud/awareness_ring.zct";

AwarenessRadar* GetAwarenessRadar()
{
  const VaelGame* game = VaelGame::Get();
  return game ? game->GetAwarenessRadar() : nullptr;
}

void RegisterAwarenessRadarConsole()
{
  new ConsoleBoolVariable(hud_awarenessRadarTopDownView, "hud_awarenessRadarTopDownView", "");
}

VColorRef GetAwarenessColor(float awareness)
{
  // Goes from white at 0 to red at 1. For 0.5, the product is cut to 127, which leaves 128 for
  // green and blue. Values outside this range are clamped.
  const uint8_t calmness = static_cast<uint8_t>(255 - std::clamp(static_cast<int>(awareness * 255.0f), 0, 255));
  return {255, calmness, calmness};
}

static hkvVec2 GetScreenCenter()
{
  int width = 0;
  int height = 0;
  VisRenderContext_cl::GetMainContext()->GetSize(width, height);
  return {width / 2.0f, height / 2.0f};
}

static hkvVec2 GetGuiScale()
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  return context ? context->GetScale() : hkvVec2(1.0f, 1.0f);
}

static bool IsStereo()
{
  // Every display mode except for number 0 counts as stereo.
  return GetVaelApp()->GetRenderSetup().m_DisplayModeNumber != 0;
}

// Creates a HUD image in the middle of the screen.
static VSmartPtr<ScreenMaskHandle> CreateHudMask(const char* textureName)
{
  const VSmartPtr<ScreenMaskHandle> mask = new ScreenMaskHandle(textureName);
  const hkvVec2 scale = GetGuiScale();
  // The texture's size is taken as GUI units. With a scale of 0.5, an image of 256 x 256 covers
  // 128 x 128 pixels, and on a screen of 1280 x 720 its corner is at (576, 296).
  const hkvVec2 size(mask->GetWidth() * scale.x, mask->GetHeight() * scale.y);
  const hkvVec2 corner = GetScreenCenter() - size * 0.5f;
  mask->GetMask().SetRenderOrder(kHook_Gui);
  mask->GetMask().SetTransparency(2);
  mask->GetMask().SetTargetSize(size.x, size.y);
  mask->GetMask().SetPos(corner.x, corner.y);
  return mask;
}

// Life

AwarenessRadar::AwarenessRadar()
{
  Vision::Callbacks.OnUpdateSceneBegin.RegisterCallback(this);
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  GetVaelApp()->m_OnGuiChanged.RegisterCallback(this);
  // The ring's texture is loaded once here, while m_Ring itself is created and dropped as
  // awareness comes and goes.
  if (VVideoDevice::HasWindow())
    m_RingTexture = Vision::GetTextureManager().Load2DTexture(kRingTexture);
}

AwarenessRadar::~AwarenessRadar()
{
  if (VDialog* dialog = m_ZoneStateDialog)
    dialog->Close();
}

void AwarenessRadar::Reset()
{
  // Set directly and not with SetAwarenessState, so that a reset plays no sound and shows no
  // notice.
  m_State = Normal;
  m_FrameMaximum = m_LastMaximum = 0.0f;
  m_HostileTimeShare = 0.0f;
  m_Arrows.clear();
  m_Ring = nullptr;
  // After this, each observer can cost time in a challenge again.
  m_PenalisedObservers.clear();
  if (m_ZoneStateDialog)
    m_ZoneStateDialog->SetVisible(false);
}

void AwarenessRadar::ExchangeState()
{
  SaveGameExchangeInt(m_State);
  // Keeps a loaded value within the enum. No sound or notice follows; if the state is hostile, the
  // next Render shows the bar.
  m_State = std::clamp<int>(m_State, Normal, Hostile);
}

void AwarenessRadar::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnUpdateSceneBegin)
    BeginFrame();
  else if (data->m_pSender == &Vision::Callbacks.OnUpdateSceneFinished)
    EndFrame();
  else  // they are created again for the new screen size in the next frame
  {
    m_Arrows.clear();
    m_Ring = nullptr;
    m_Crosshair = nullptr;
    m_CrosshairObject = nullptr;
  }
}

void AwarenessRadar::BeginFrame()
{
  // The arrows keep their images, so ShowArrow can use them again instead of creating new ones.
  for (Arrow& arrow : m_Arrows)
    arrow.observer = nullptr;
  // m_LastMaximum keeps the finished value of the previous frame while m_FrameMaximum grows from 0
  // again.
  m_LastMaximum = std::exchange(m_FrameMaximum, 0.0f);
  m_IsRingWanted = false;
}

void AwarenessRadar::EndFrame()
{
  std::erase_if(m_Arrows, [](const Arrow& arrow) { return !arrow.observer; });
  // Without a report in this frame the ring goes away, and the next report creates it again with
  // its sound.
  if (!m_IsEnabled || m_FrameMaximum <= 0.0f)
    m_Ring = nullptr;
}

// Awareness

void AwarenessRadar::ReportAwareness(float awareness, VisObject3D_cl* observer)
{
  // The observer may be null. Such a report counts for the maximum and the ring, but gets no arrow
  // and no penalty. Penalties and the maximum also work while the radar is disabled.
  if (awareness <= 0.0f)
    return;
  if (awareness >= 1.0f && observer)
    PunishChallenger(*observer);
  const auto* character = VCast<GrannyEntity>(observer);
  // One observer without this animation set is enough to show the ring for the rest of the frame.
  m_IsRingWanted |= !character || character->GetAnimationSetName() != "KestorMorvik";
  if (m_IsEnabled && observer)
    ShowArrow(awareness, *observer);
  // Must come before ShowRing, which takes its color from the maximum.
  m_FrameMaximum = std::max(m_FrameMaximum, awareness);
  if (m_IsEnabled)
    ShowRing();
}

// In a challenge, each guard or camera that recognises the player costs time once.
void AwarenessRadar::PunishChallenger(const VisObject3D_cl& observer)
{
  // The insertion succeeds only for an ID that isn't in the set yet, which limits the penalty to
  // one for each observer until Reset. Outside challenges the set isn't filled.
  if (VaelGame::Get()->m_ChallengeMode && m_PenalisedObservers.insert(observer.GetUniqueID()).second)
    GetGUIIngame()->m_Notices.AddChallengePenalty();
}

// Returns the direction on the screen in which the radar shows a point; y points down. Returns false if there is none.
static bool GetRadarDirection(const hkvVec3& point, hkvVec2& direction)
{
  const VisRenderContext_cl& view = *VisRenderContext_cl::GetMainContext();
  const VisContextCamera_cl& camera = *view.GetCamera();
  const hkvVec3 toPoint = point - camera.GetPosition();
  if (hud_awarenessRadarTopDownView)
  {
    const hkvVec3& left = camera.GetRotationMatrix().GetColumn(1);
    // The cross product with the vertical axis is horizontal, so looking up or down doesn't
    // matter. For a point 3 ahead and 4 to the right, the direction is (4, -3), which becomes
    // (0.8, -0.6): right and up on the screen.
    const hkvVec3 ahead = left.Cross({0.0f, 0.0f, 1.0f});
    direction = {-Flatten(toPoint).Dot(left), -toPoint.Dot(ahead)};
  }
  else
  {
    // Mirror points behind the camera to the front, so that they stay on the same side.
    const hkvVec3& forward = camera.GetDirection();
    // Reflects the point in the plane through the camera: one that is 5 behind moves forward by 10
    // and is then 5 ahead, with the same offset to the side.
    const hkvVec3 mirrored = point - forward * (2.0f * toPoint.Dot(forward));
    hkvVec2 pixel;
    if (!view.Project(point, pixel.x, pixel.y) && !view.Project(mirrored, pixel.x, pixel.y))
      return false;
    direction = pixel - GetScreenCenter();
  }
  const float length = direction.GetLength();
  // A point in the center has no direction, for example one straight above the camera in the
  // top-down view. It is shown on the right, which avoids a division by zero.
  direction = length < 0.0001f ? hkvVec2(1.0f, 0.0f) : direction * (1.0f / length);
  return true;
}

void AwarenessRadar::ShowArrow(float awareness, VisObject3D_cl& observer)
{
  constexpr float kRadius = 278.0f;  // GUI units
  hkvAlignedBBox box;
  const auto* entity = VCast<VisBaseEntity_cl>(&observer);
  const bool hasBox = entity && entity->GetCollisionBoundingBox(box);
  hkvVec2 direction;
  // The center of the collision box is preferred to the entity's position. Without a direction no
  // arrow is claimed, so EndFrame removes a spare one.
  if (!GetRadarDirection(hasBox ? box.GetCenter() : observer.GetPosition(), direction))
    return;

  // An arrow without an observer is free in this frame. Arrows aren't tied to observers, so the
  // same image may serve another one in the next frame.
  auto arrow = std::ranges::find_if(m_Arrows, [](const Arrow& one) { return !one.observer; });
  if (arrow == m_Arrows.end())
    arrow = m_Arrows.insert(arrow, {nullptr, CreateHudMask("Textures/GUI/hud/awareness_arrow.zct")});
  arrow->observer = &observer;
  VisScreenMask_cl& mask = arrow->mask->GetMask();
  const hkvVec2 scale = GetGuiScale();
  // The radius is scaled for each axis, and half the image's size is subtracted because the
  // position is that of the corner.
  const hkvVec2 corner = GetScreenCenter() + hkvVec2(direction.x * scale.x * kRadius, direction.y * scale.y * kRadius) -
                         mask.GetTargetSize() * 0.5f;
  mask.SetPos(corner.x, corner.y);
  // y points down, so straight ahead is (0, -1) with an angle of -90 degrees, which gives 360, the
  // same as no rotation. A point on the right gives 270.
  mask.SetRotation(WrapAngle360(270.0f - std::atan2(direction.y, direction.x) * kDegreesPerRadian));
  mask.SetColor(GetAwarenessColor(awareness));
}

void AwarenessRadar::ShowRing()
{
  if (IsStereo())
    return;
  if (!m_Ring)
  {
    // The sound belongs to the creation of the ring, so it plays when awareness begins and not in
    // each frame, even if the ring itself stays invisible.
    m_Ring = CreateHudMask(kRingTexture);
    PlaySoundEvent("vael/sfx/menu/awareness_display");
  }
  m_Ring->GetMask().SetVisible(m_IsRingWanted);
  m_Ring->GetMask().SetColor(GetAwarenessColor(m_FrameMaximum));
}

// The state of the guards

void AwarenessRadar::SetAwarenessState(int state)
{
  constexpr float kIntensityPerLevel = 0.5f;
  V_ASSERT(state >= Normal && state <= Hostile);
  // Normal gives an intensity of 0, and each level above it adds 0.5. This and the mark for
  // hostility are applied at every call, even if the state stays the same.
  VSoundManager::GlobalManager().SetIntensity(static_cast<float>(state - Normal) * kIntensityPerLevel);
  if (state == Hostile)
    XPSystem::MarkWasHostile();
  // Stores the new state and compares it with the old one, so sounds and notices follow only real
  // changes.
  if (state == std::exchange(m_State, state))
    return;
  switch (state)
  {
    case Hostile:
      PlaySoundEvent("vael/sfx/aiStingerInHostile");
      GetGUIIngame()->m_Notices.QueueNotice("ui_notice_ai_hostile");
      break;
    case Suspicious:
      PlaySoundEvent("vael/sfx/aiStingerInSuspicious");
      GetGUIIngame()->m_Notices.QueueNotice("ui_notice_ai_suspicious");
      break;
    default:
      PlaySoundEvent("vael/sfx/aistinger_normalagain");
      break;
  }
}

void AwarenessRadar::SetHostileTime(float remaining, float full)
{
  // The small addition prevents a division by zero if the full time is 0, and hardly changes the
  // share: 15 of 30 seconds give 0.4998.
  m_HostileTimeShare = remaining / (full + 0.01f);
}

// While the guards are hostile, shows a bar with the remaining time of the alarm.
void AwarenessRadar::UpdateZoneState()
{
  if (m_State != Hostile)
  {
    // The check for a running fade prevents a new one from starting in each frame.
    if (m_ZoneStateDialog && m_ZoneStateDialog->IsVisible() && !m_ZoneStateDialog->IsFadingOut())
      m_ZoneStateDialog->FadeOut();
    return;
  }
  if (!m_ZoneStateDialog)
    m_ZoneStateDialog = GetMainGUIContext()->ShowDialog("GUI\\Dialogs\\AiZoneState.xml");
  if (!m_ZoneStateDialog)
    return;
  // This also brings the dialog back if the guards become hostile again while it is still fading
  // out.
  if (!m_ZoneStateDialog->IsVisible() || m_ZoneStateDialog->IsFadingOut())
    m_ZoneStateDialog->FadeIn();
  constexpr hkvVec2 kBarSize{199.0f, 64.0f};
  VDlgControlBase& bar = m_ZoneStateDialog->Items().Require("bar");
  // The size and the texture range shrink together, so the image is cut off and not squeezed. At a
  // share of 0.5 the bar is 99.5 units wide and shows about the left half of its image.
  bar.SetSize({kBarSize.x * m_HostileTimeShare, kBarSize.y});
  if (VImageStates* images = bar.GetImageStates())
    SetImageStatesTextureRect(*images, {{0.01f, 0.01f}, {m_HostileTimeShare, 0.99f}});
}

// Drawing

void AwarenessRadar::Render()
{
  // UpdateZoneState uses the main context without checking it, so this test must come first.
  if (!GetGUIIngame() || !GetMainGUIContext())
    return;
  if (!m_IsEnabled)
  {
    SetCrosshairVisible(false);
    if (m_ZoneStateDialog)
      m_ZoneStateDialog->SetVisible(false);
    return;
  }
  // Without an avatar there is no crosshair; the ray in ShowCrosshairObject is given the avatar.
  SetCrosshairVisible(VaelGame::Get()->m_Avatar && GetGameGlobals()->GetSettings().GetBool("Gameplay.crosshair"));
  UpdateZoneState();
}

void AwarenessRadar::SetCrosshairVisible(bool visible)
{
  if (IsStereo())
  {
    // Only one form of the crosshair exists at a time, so a change of the display mode drops the
    // other one here or below.
    m_Crosshair = nullptr;
    ShowCrosshairObject(visible);
    return;
  }
  m_CrosshairObject = nullptr;
  if (!visible)
    m_Crosshair = nullptr;
  else if (!m_Crosshair)
    m_Crosshair = CreateHudMask("Textures/GUI/Interface/crosshair.zct");
}

// Shows the crosshair in stereo modes. Both eyes must see it at the depth of the object behind it.
void AwarenessRadar::ShowCrosshairObject(bool visible)
{
  constexpr float kFarthest = 32000.0f;
  // Created once and then only shown or hidden, until a change of the GUI or a mode without stereo
  // drops it.
  if (!m_CrosshairObject)
  {
    const VAtlasImage* image =
        VGUIManager::GlobalManager().GetGuiAtlas().FindGuiTexture("Textures/GUI/Interface/crosshair.zct");
    if (!image)
      return;
    m_CrosshairObject = CreateImageGUIContext(*image);
  }
  m_CrosshairObject->SetRender(visible);
  if (!visible)
    return;
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  const hkvVec3 end = camera.GetPosition() + camera.GetDirection() * kFarthest;
  WeaponLaserRaycast ray;
  ray.Aim(camera.GetPosition(), end, VaelGame::Get()->m_Avatar);
  vPhysXModule::Get()->PerformRaycast(&ray, kCollisionMask_Sight);
  // If the ray hits nothing, the crosshair is placed at its far end, so it still lies in the line
  // of sight.
  m_CrosshairObject->SetWorldAnchor(ray.m_HasHit ? ray.m_Hit.point : end);
}

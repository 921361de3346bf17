#include "Game/GUI/Hud/AwarenessRadar.h"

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
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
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
  return GetVaelApp()->GetRenderSetup().m_DisplayModeNumber != 0;
}

// Creates a HUD image in the middle of the screen.
static VSmartPtr<ScreenMaskHandle> CreateHudMask(const char* textureName)
{
  const VSmartPtr<ScreenMaskHandle> mask = new ScreenMaskHandle(textureName);
  const hkvVec2 scale = GetGuiScale();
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
  m_State = m_ToldState = Normal;
  m_TopObserver = nullptr;
  m_FrameMaximum = m_LastMaximum = 0.0f;
  m_IsHuntOn = false;
  m_HostileTimeShare = 0.0f;
  m_Arrows.clear();
  m_Ring = nullptr;
  m_PenalisedObservers.clear();
  if (m_ZoneStateDialog)
    m_ZoneStateDialog->SetVisible(false);
}

static void SetMusicIntensity(int state)
{
  constexpr float kIntensities[] = {0.0f, 0.0f, 0.5f, 1.0f};
  VSoundManager::GlobalManager().SetIntensity(kIntensities[state]);
}

void AwarenessRadar::ExchangeState()
{
  for (int* state : {&m_State, &m_ToldState})
  {
    SaveGameExchangeInt(*state);
    *state = std::clamp<int>(*state, Normal, Hostile);
  }
  SaveGameExchangeFloat(m_SecondsOfSafety);
  SaveGameExchangeFloat(m_SecondsWithoutRing);
  m_IsHuntOn = m_ToldState == Hostile;  // until the guards have reported again
  SetMusicIntensity(m_IsHuntOn ? Hostile : m_State);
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
  for (Arrow& arrow : m_Arrows)
    arrow.observer = nullptr;
  m_LastMaximum = std::exchange(m_FrameMaximum, 0.0f);
  m_TopObserver = nullptr;
  m_IsRingWanted = false;
}

void AwarenessRadar::EndFrame()
{
  std::erase_if(m_Arrows, [](const Arrow& arrow) { return !arrow.observer; });
  if (!m_IsEnabled || m_FrameMaximum <= 0.0f)
    m_Ring = nullptr;
  m_WasRingVisible = m_Ring && m_IsRingWanted;
  if (m_Ring)
    FadeRingBehindPeople();
  m_SecondsWithoutRing = m_Ring ? 0.0f : m_SecondsWithoutRing + Vision::GetTimer()->GetTimeDifference();
  if (std::exchange(m_HasNewState, false))
  {
    if (m_ToldState != Normal)
      TellThatAllIsWell();
    m_IsHuntOn = m_IsSomebodyHostile;
    m_HostileTimeShare = m_FrameHostileTimeShare;
  }
  m_IsSomebodyHostile = false;
  m_FrameHostileTimeShare = 0.0f;
}

// Awareness

void AwarenessRadar::ReportAwareness(float awareness, VisObject3D_cl* observer)
{
  if (awareness <= 0.0f)
    return;
  if (awareness >= 1.0f && observer)
    PunishChallenger(*observer);
  const auto* character = VCast<GrannyEntity>(observer);
  m_IsRingWanted |= !character || character->GetAnimationSetName() != "KestorMorvik";
  if (m_IsEnabled && observer)
    ShowArrow(awareness, *observer);
  if (awareness > m_FrameMaximum)
  {
    m_FrameMaximum = awareness;
    m_TopObserver = observer;
  }
  if (m_IsEnabled)
    ShowRing(observer);
}

void AwarenessRadar::PointAt(VisObject3D_cl& enemy)
{
  if (m_IsEnabled)
    ShowArrow(0.0f, enemy);
}

// In a challenge, each guard or camera that recognises the player costs time once.
void AwarenessRadar::PunishChallenger(const VisObject3D_cl& observer)
{
  if (VaelGame::Get()->m_ChallengeMode && m_PenalisedObservers.insert(observer.GetUniqueID()).second)
    GetGUIIngame()->AddChallengePenalty();
}

// Spreads the angles that the picture shows over the upper half of the radar, in degrees from straight ahead to the
// left. Otherwise, the arrow of a guard at the picture's left edge would point up to a wall.
static float SpreadView(const VisRenderContext_cl& view, float angle)
{
  float width = 0.0f;
  float height = 0.0f;
  view.GetFOV(width, height);
  const float edge = width / 2.0f;
  const float size = std::abs(angle);
  const float spread = size < edge ? size / edge * 90.0f : 180.0f - (180.0f - size) / (180.0f - edge) * 90.0f;
  return std::copysign(spread, angle);
}

bool GetRadarDirection(const hkvVec3& point, hkvVec2& direction)
{
  const VisRenderContext_cl& view = *VisRenderContext_cl::GetMainContext();
  const VisContextCamera_cl& camera = *view.GetCamera();
  const hkvVec3 toPoint = point - camera.GetPosition();
  if (hud_awarenessRadarTopDownView)
  {
    const hkvVec3& left = camera.GetRotationMatrix().GetColumn(1);
    const hkvVec3 ahead = left.Cross({0.0f, 0.0f, 1.0f});
    const float angle = std::atan2(Flatten(toPoint).Dot(left), toPoint.Dot(ahead)) * kDegreesPerRadian;
    const float spread = SpreadView(view, angle) / kDegreesPerRadian;
    direction = {-std::sin(spread), -std::cos(spread)};
  }
  else
  {
    // Mirror points behind the camera to the front, so that they stay on the same side.
    const hkvVec3& forward = camera.GetDirection();
    const hkvVec3 mirrored = point - forward * (2.0f * toPoint.Dot(forward));
    hkvVec2 pixel;
    if (!view.Project(point, pixel.x, pixel.y) && !view.Project(mirrored, pixel.x, pixel.y))
      return false;
    direction = pixel - GetScreenCenter();
  }
  const float length = direction.GetLength();
  direction = length < 0.0001f ? hkvVec2(1.0f, 0.0f) : direction * (1.0f / length);
  return true;
}

// Returns the place of an arrow on the curve around the middle of the picture, in GUI units. The avatar stands in the
// lower half, a little to the left, where the curve keeps to the picture's edge: an arrow on his coat isn't noticed.
static hkvVec2 GetArrowOffset(const hkvVec2& direction)
{
  constexpr float kSide = 450.0f, kTop = 278.0f, kBottom = 470.0f;
  const bool isAhead = direction.y < 0.0f;
  const float exponent = isAhead ? 2.0f : 4.0f;  // an ellipse, and a rectangle with round corners
  const float x = std::pow(std::abs(direction.x) / kSide, exponent);
  const float y = std::pow(std::abs(direction.y) / (isAhead ? kTop : kBottom), exponent);
  return direction * std::pow(x + y, -1.0f / exponent);
}

void AwarenessRadar::ShowArrow(float awareness, VisObject3D_cl& observer)
{
  hkvAlignedBBox box;
  const auto* entity = VCast<VisBaseEntity_cl>(&observer);
  const bool hasBox = entity && entity->GetCollisionBoundingBox(box);
  const hkvVec3 middle = hasBox ? box.GetCenter() : observer.GetPosition();
  const auto* enemy = VCast<Enemy>(&observer);
  const bool isBoss = enemy && enemy->IsBoss();
  hkvVec2 direction, pixel;
  float depth = 0.0f;
  // Above a boss in the picture stands his mark.
  if ((isBoss && ProjectToScreen(middle, pixel.x, pixel.y, depth) && IsOnScreen(pixel.x, pixel.y, 0.0f)) ||
      !GetRadarDirection(middle, direction))
    return;

  auto arrow =
      std::ranges::find_if(m_Arrows, [&](const Arrow& one) { return !one.observer && one.isOfBoss == isBoss; });
  if (arrow == m_Arrows.end())
    arrow = m_Arrows.insert(arrow, {nullptr,
                                    CreateHudMask(isBoss ? "Textures/GUI/hud/awareness_arrow_boss.zct"
                                                         : "Textures/GUI/hud/awareness_arrow.zct"),
                                    isBoss});
  arrow->observer = &observer;
  VisScreenMask_cl& mask = arrow->mask->GetMask();
  const hkvVec2 scale = GetGuiScale();
  const hkvVec2 offset = GetArrowOffset(direction);
  const hkvVec2 corner =
      GetScreenCenter() + hkvVec2(offset.x * scale.x, offset.y * scale.y) - mask.GetTargetSize() * 0.5f;
  mask.SetPos(corner.x, corner.y);
  mask.SetRotation(WrapAngle360(270.0f - std::atan2(direction.y, direction.x) * kDegreesPerRadian));
  mask.SetColor(GetAwarenessColor(awareness));
}

std::vector<VRectanglef> AwarenessRadar::GetArrowBoxes() const
{
  std::vector<VRectanglef> boxes;
  for (const Arrow& arrow : m_Arrows)
    boxes.push_back(VRectanglef::FromSize(arrow.mask->GetMask().GetPos(), arrow.mask->GetMask().GetTargetSize()));
  return boxes;
}

void AwarenessRadar::ShowRing(const VisObject3D_cl* observer)
{
  if (IsStereo())
    return;
  constexpr float kSoundPause = 1.5f;  // seconds; prevents repeated sounds when the ring appears and disappears quickly
  if (!m_Ring)
  {
    m_Ring = CreateHudMask(kRingTexture);
    m_RingAlpha = 1.0f;
    if (m_IsRingWanted && m_SecondsWithoutRing > kSoundPause)
      PlaySoundEvent(VSoundManager::GlobalManager(), observer ? &observer->GetPosition() : nullptr,
                     "vael/sfx/menu/awareness_display");  // from the observer's side
  }
  m_Ring->GetMask().SetVisible(m_IsRingWanted);
}

static bool IsAnybodyInRing()
{
  constexpr float kRingRadius = 0.24f;  // fraction of the picture's height
  for (const Enemy& enemy : EnemyRange())
    if (enemy.IsActive() && GetDistanceToMiddle(enemy) < kRingRadius && IsFaceOrChestInSight(enemy))
      return true;
  return false;
}

// The player must see the people whom he looks at. The arrows and the marks above their heads stay.
void AwarenessRadar::FadeRingBehindPeople()
{
  constexpr float kFaintAlpha = 0.2f;
  constexpr float kFadeRate = 1.2f;  // per second; slow enough to notice a new ring
  const float step = kFadeRate * Vision::GetTimer()->GetUnslowedTimeDifference();
  m_RingAlpha = std::clamp(m_RingAlpha + (IsAnybodyInRing() ? -step : step), kFaintAlpha, 1.0f);
  VColorRef color = GetAwarenessColor(m_FrameMaximum);
  color.a = static_cast<uint8_t>(255.0f * m_RingAlpha);
  m_Ring->GetMask().SetColor(color);
}

// The state of the guards

void AwarenessRadar::SetAwarenessState(int state)
{
  SetMusicIntensity(m_IsHuntOn ? Hostile : state);
  const bool hasOnlyVictimHeard = state == Normal && m_State == Suspicious && GetInstantKillManager().IsRunning();
  if (hasOnlyVictimHeard)
  {
    m_ToldState = Normal;
    GetGUIIngame()->WithdrawNotice("ui_notice_ai_suspicious");
  }
  m_State = state;
  m_HasNewState = true;
  if (state != Normal && state != std::exchange(m_ToldState, state))
    TellState();
}

void AwarenessRadar::TellState()
{
  const bool isHostile = m_State == Hostile;
  PlaySoundEvent(isHostile ? "vael/sfx/aiStingerInHostile" : "vael/sfx/aiStingerInSuspicious");
  GUIIngame& hud = *GetGUIIngame();
  hud.WithdrawNotice(isHostile ? "ui_notice_ai_suspicious" : "ui_notice_ai_hostile");  // true no longer
  hud.QueueNotice(isHostile ? "ui_notice_ai_hostile" : "ui_notice_ai_suspicious");
  if (isHostile)  // "No alarm since the last goal" must not come up in a hunt
    hud.DropWaitingEventTexts();
}

// Tells the player that he is safe, but only after some seconds. Guards may calm down for a moment between two actions
// or when the avatar dies, and guards in another zone may still be hostile.
void AwarenessRadar::TellThatAllIsWell()
{
  constexpr float kSecondsOfDoubt = 4.0f;  // must be longer than a boss is stunned
  const bool isSafe = m_State == Normal && !m_IsSomebodyHostile && m_FrameMaximum < 1.0f;
  m_SecondsOfSafety = isSafe ? m_SecondsOfSafety + Vision::GetTimer()->GetTimeDifference() : 0.0f;
  if (m_SecondsOfSafety < kSecondsOfDoubt)
    return;
  m_ToldState = Normal;
  m_SecondsOfSafety = 0.0f;
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar; avatar && avatar->IsAlive())
    PlaySoundEvent("vael/sfx/aistinger_normalagain");
}

void AwarenessRadar::ReportHostility(float remainingTime, float fullTime)
{
  XPSystem::MarkWasHostile();  // the player sees the alarm, so he won't believe that nobody has hunted him
  m_IsSomebodyHostile = true;
  m_FrameHostileTimeShare = std::max(m_FrameHostileTimeShare, remainingTime / (fullTime + 0.01f));
}

// While guards are hostile, shows a bar with the remaining time of the alarm. It stays when the player leaves their
// room, because they come after him.
void AwarenessRadar::UpdateZoneState()
{
  if (m_State != Hostile && !m_IsHuntOn)
  {
    if (m_ZoneStateDialog && m_ZoneStateDialog->IsVisible() && !m_ZoneStateDialog->IsFadingOut())
      m_ZoneStateDialog->FadeOut();
    return;
  }
  if (!m_ZoneStateDialog)
    m_ZoneStateDialog = GetMainGUIContext()->ShowDialog("GUI\\Dialogs\\AiZoneState.xml");
  if (!m_ZoneStateDialog)
    return;
  if (!m_ZoneStateDialog->IsVisible() || m_ZoneStateDialog->IsFadingOut())
    m_ZoneStateDialog->FadeIn();
  constexpr hkvVec2 kBarSize{199.0f, 64.0f};
  VDlgControlBase& bar = m_ZoneStateDialog->Items().Require("bar");
  bar.SetSize({kBarSize.x * m_HostileTimeShare, kBarSize.y});
  if (VImageStates* images = bar.GetImageStates())
    SetImageStatesTextureRect(*images, {{0.01f, 0.01f}, {m_HostileTimeShare, 0.99f}});
}

// Drawing

void AwarenessRadar::Render()
{
  if (!GetGUIIngame() || !GetMainGUIContext())
    return;
  if (!m_IsEnabled)
  {
    SetCrosshairVisible(false);
    if (m_ZoneStateDialog)
      m_ZoneStateDialog->SetVisible(false);
    return;
  }
  SetCrosshairVisible(VaelGame::Get()->m_Avatar && GetGameGlobals()->GetSettings().GetBool("Gameplay.crosshair"));
  UpdateZoneState();
}

void AwarenessRadar::SetCrosshairVisible(bool visible)
{
  if (IsStereo())
  {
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
  m_CrosshairObject->SetWorldAnchor(ray.m_HasHit ? ray.m_Hit.point : end);
}

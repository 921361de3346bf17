/*
 * Plays a sound event at its owner and keeps it in place as the owner or, for a plane, the camera
 * moves. Think does the automatic part: it resumes a loaded sound, stops one that is too far away
 * and starts one that is missing. Every start goes through Play, which uses the arguments that
 * Start or a saved game left in m_Start. The distance tests and the playback share
 * GetSoundPosition, so they agree on where the sound is.
 */
#include "Game/Entities/VaelSoundComp.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"

#include <utility>

V_DEFINE_CLASS(VaelSoundComp, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VaelSoundComp, VaelSoundComp_BuildVarList,
                     "Attach this component to an entity to be able to spawn sounds at its position. This will follow "
                     "the entity if it moves.");

static const bool s_IsSoundCompKindRegistered =
    RegisterObjectKind<VaelSoundComp>({.setActive = &VaelSoundComp::SetActive});

// A playing sound stops only when it is this much farther away than the start distance. Otherwise it would start and
// stop repeatedly at the boundary.
static constexpr float kSoundStopMargin = 5000.0f;

static const hkvVec3& GetMainCameraPosition()
{
  return VisRenderContext_cl::GetMainContext()->GetCamera()->GetPosition();
}

// Life

void VaelSoundComp::VaelSoundComp_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&VaelSoundComp::m_SoundEventName>("SoundEventName", "vael/sfx/sinus_500hz",
                                             "Name of the sound event to play (FMOD Designer)");
  list.Add<&VaelSoundComp::m_AutoRestart>("AutoRestart", "TRUE",
                                          "Automatic (re)start sound if it doesn't play for any reason");
  list.Add<&VaelSoundComp::m_MaxCameraStartDistance>(
      "MaxCameraStartDistance", "513", "Max. allowed distance of this sound to the camera to be able to start");
  list.Add<&VaelSoundComp::m_PositionOffset>("PositionOffset", "0/0/0",
                                             "Position offset to apply to the owners position");
  list.Add<&VaelSoundComp::m_ParameterName>("ParameterName", "",
                                            "Default name of parameter to set when this sound starts (unless it's "
                                            "overwritten by the Start() call) -- leave empty for no param to set");
  list.Add<&VaelSoundComp::m_ParameterValue>("ParameterValue", "0",
                                             "Default value of default param name to set when this sound starts "
                                             "(unless it's overwritten by the Start() call)");
  list.Add<&VaelSoundComp::m_IsPlane>("IsPlane", "FALSE",
                                      "Set if this is a plane sound. If true, this sets the sound event param "
                                      "PlaneDistance to the defined plane. Use Scale to modify the plane.");
  list.Add<&VaelSoundComp::m_PlaneWidth>("PlaneWidth", "500", "Width of the plane (if IsPlane is enabled)");
  list.Add<&VaelSoundComp::m_PlaneHeight>("PlaneHeight", "200", "Height of the plane (if IsPlane is enabled)");
}

void VaelSoundComp::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  // When reading, the stored number replaces the 4. Version 2 ends after the position offset,
  // version 3 adds the plane, and version 4 adds the parameter, which stands before the plane.
  int32_t version = 4;
  archive.Exchange(version);
  if (version < 2 || version > 4)
    return;
  archive.Exchange(m_SoundEventName);
  archive.ExchangeBoolAsInt(m_AutoRestart);
  archive.Exchange(m_MaxCameraStartDistance, m_PositionOffset);
  if (version >= 4)
    archive.Exchange(m_ParameterName, m_ParameterValue);
  if (version < 3)
    return;
  archive.ExchangeBoolAsInt(m_IsPlane);
  archive.Exchange(m_PlaneWidth, m_PlaneHeight);
}

void VaelSoundComp::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
}

void VaelSoundComp::ExchangeState()
{
  constexpr int32_t kSilent = -1;
  bool isActive = IsRegisteredForTick();
  // A sound that still waits to be resumed isn't playing, so its pending position is saved
  // instead. Otherwise, saving directly after loading would lose it.
  int32_t position = IsPlaying() ? GetInstance()->GetPosition() : m_ResumePosition.value_or(kSilent);
  SaveGameExchangeBool(isActive);
  SaveGameExchangeInt(position);
  SaveGameExchangeString(m_Start.soundName);
  SaveGameExchangeString(m_Start.parameterName);
  SaveGameExchangeFloat(m_Start.parameterValue);
  if (GetSaveStream()->IsWriting())
    return;
  // Must come before the position is set, because Stop clears m_ResumePosition. The sound itself
  // starts in a later Think, with the loaded m_Start.
  Stop();
  if (position != kSilent)
    m_ResumePosition = position;
  if (isActive)
    RegisterForTick();
  else
    LeaveTick();
}

void VaelSoundComp::OnAttach()
{
  ConnectToParent(VCast<VisBaseEntity_cl>(GetOwner()));
  RegisterForTick();
}

void VaelSoundComp::OnDetach()
{
  LeaveTick();
  ConnectToParent(nullptr);
  Stop();
}

// True for hidden objects. They don't start their sound by themselves, but scripts may start it.
static bool IsHidden(const VisTypedEngineObject_cl* owner)
{
  const auto* entity = VCast<VaelBaseEntity>(owner);
  return entity && !entity->IsVisible();
}

void VaelSoundComp::Think()
{
  // Stop also drops a pending resume position. Without m_AutoRestart, the sound of a hidden owner
  // plays on.
  if (m_AutoRestart && IsHidden(GetOwner()))
    return Stop();
  // The exchange empties the position, so resuming is tried only once. Play is called directly,
  // because Start would replace the loaded arguments and could refuse because of the distance.
  if (const std::optional<int> position = std::exchange(m_ResumePosition, std::nullopt))
  {
    Play();
    if (IsPlaying())
      GetInstance()->SkipTo(*position);
  }
  // With a start distance of 513, the sound may start up to 513 units away and stops beyond 5513.
  if (IsPlaying() && !IsCameraWithin(m_MaxCameraStartDistance + kSoundStopMargin))
    Stop();
  // If the sound was just stopped for its distance, Start refuses here, because the camera is
  // outside the smaller start distance too.
  if (!IsPlaying() && m_AutoRestart)
    StartWithDefaults();
  // The nearest point of a plane changes with the camera even if the owner stands still. Other
  // sounds only move in OnParentAltered.
  if (m_IsPlane)
    MoveSound();
}

void VaelSoundComp::OnParentAltered()
{
  MoveSound();
}

void VaelSoundComp::SetActive(bool active)
{
  if (active)
  {
    RegisterForTick();
    // Starts the sound even if m_AutoRestart is off, in which case Think wouldn't do it.
    StartWithDefaults();
  }
  else
  {
    LeaveTick();
    Stop();
  }
}

// Sound

bool VaelSoundComp::Start(bool restart, const char* soundName, const char* parameterName, float parameterValue)
{
  if (IsPlaying() && !restart)
    return false;
  // Needed even if nothing plays, because it drops a resume position that Think would otherwise
  // act on after the new start. As it comes before the distance test, a restart out of range ends
  // the old sound and returns false.
  Stop();
  if (!IsCameraWithin(m_MaxCameraStartDistance))
    return false;
  // Kept because saved games store these values and a resumed sound needs them again. Null names
  // become empty.
  m_Start = {soundName ? soundName : "", parameterName ? parameterName : "", parameterValue};
  Play();
  return IsPlaying();
}

void VaelSoundComp::Play()
{
  const VisObject3D_cl* entity = GetModuleParent();
  if (!entity)
    return;
  VSoundManager& manager = VSoundManager::GlobalManager();
  manager.PreloadEvent(m_SoundEventName);
  m_Sound =
      manager.PlayEvent(m_SoundEventName, {.soundName = m_Start.soundName.View(),
                                           .position = GetSoundPosition(),
                                           .orientation = entity->GetDirection(),
                                           .parameters = {{{m_Start.parameterName.View(), m_Start.parameterValue}}}});
}

void VaelSoundComp::StartWithDefaults()
{
  Start(false, nullptr, m_ParameterName.AsChar(), m_ParameterValue);
}

void VaelSoundComp::Stop()
{
  m_ResumePosition.reset();
  if (VSoundInstance* instance = GetInstance())
    instance->Stop();
}

void VaelSoundComp::StopOrKeyOff()
{
  if (IsPlaying() && m_SoundEventName.EndsWith("_keyoff"))
    GetInstance()->KeyOff();
  else
    Stop();
}

hkvVec3 VaelSoundComp::GetSoundPosition() const
{
  const VisObject3D_cl* entity = GetModuleParent();
  if (!entity)
    return {};
  const hkvMat3& rotation = entity->GetRotationMatrix();
  // The offset is in the owner's axes, so it turns with the owner. For a plane, this is the corner
  // from which width and height extend.
  const hkvVec3 corner = entity->GetPosition() + rotation * m_PositionOffset;
  if (!m_IsPlane)
    return corner;

  hkvVec3 onEdge, onPlane;
  // Finds the nearest point on the lower edge, then goes up from there. As the two axes are
  // perpendicular, this is the point of the rectangle nearest to the camera. On a plane of 500 by
  // 200, a camera at 700 along the width and 50 along the height gives 500 and 50.
  ProjectPointOntoSegment(GetMainCameraPosition(), corner, corner + rotation.GetColumn(1) * m_PlaneWidth, onEdge);
  ProjectPointOntoSegment(GetMainCameraPosition(), onEdge, onEdge + rotation.GetColumn(2) * m_PlaneHeight, onPlane);
  return onPlane;
}

void VaelSoundComp::MoveSound()
{
  if (IsPlaying() && GetModuleParent())
    GetInstance()->Set3D(GetSoundPosition(), GetModuleParent()->GetDirection());
}

bool VaelSoundComp::IsCameraWithin(float distance) const
{
  // Comparing squares saves the root: a distance of 513 allows up to 263169. For a plane, the
  // distance counts from its nearest point.
  return (GetSoundPosition() - GetMainCameraPosition()).GetLengthSquared() <= distance * distance;
}

/*
 * Helpers with which nodes start animations and follow them to their end, load them in advance,
 * and resolve characters. PlayNodeAnimation stores the ID that the character returns, and the
 * playback's callback later compares it with the ID of each finished animation. Loading works with
 * a deadline on the game's clock, which also tells whether a wait was started. The remaining
 * functions are independent of each other.
 */
#include "Game/Cutscenes/NodeRoutines.h"

#include "Engine/Base/Math/Random.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Entities/VaelSoundComp.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// Animations

void SetStartPlacement(AnimPlayRequest& request, Node& node, const VString& location, const VString& lookAt,
                       const hkvVec3& otherwise)
{
  const hkvVec3 lookPoint = ResolvePositionReference(lookAt.AsChar(), node.GetCutscene());
  const auto* object = VaelReference<VisObject3D_cl>::Resolve(location, node, false);
  hkvVec3 position = object ? object->GetPosition() : ResolvePositionReference(location.AsChar(), node.GetCutscene());
  // The position comes from the object, else from the position reference, else from the caller. If
  // none is valid, the request stays unchanged.
  if (!position.IsValid())
    position = otherwise;
  // Without a look point, the direction must come from the object. This check therefore also
  // ensures that the object exists when its direction is read below.
  if (!position.IsValid() || (!object && !lookPoint.IsValid()))
    return;
  request.m_vTargetPosition = position;
  request.m_vTargetDirection = lookPoint.IsValid() ? lookPoint - position : object->GetDirection();
}

void PlayNodeAnimation(NodeAnimationPlayback& playback, GrannyEntity& character, const AnimPlayRequest& request,
                       NodeAnimationSlot slot)
{
  playback.m_Name = request.m_Name;
  playback.m_Character = &character;
  playback.m_IsFinished = false;  // set before the call, because a clip may end while it is being started
  switch (slot)
  {
    case NodeAnimationSlot::Main:
      playback.m_AnimationId = character.PlayAnimation(request, false);
      break;
    case NodeAnimationSlot::Overlay:
      playback.m_AnimationId = character.PlayOverlayAnimation(request);
      break;
    case NodeAnimationSlot::UpperBody:
      playback.m_AnimationId = character.CreateCutsceneNode(request);
      break;
  }
  // An ID of 0 counts as finished at once, so that no node waits for an end that is never
  // reported.
  playback.m_IsFinished = playback.m_AnimationId == 0;
}

bool NodeAnimationPlayback::IsOver() const
{
  return m_IsFinished || !m_Character;
}

void NodeAnimationPlayback::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Ends of other animations don't match the ID, and |= keeps them from clearing a flag that is
  // already set.
  if (data->m_pSender == &g_Callbacks.OnAnimationFinished)
    m_IsFinished |= static_cast<AnimationFinishedData&>(*data).m_RequestId == m_AnimationId;
}

bool NodeAnimationLoad::Start(const Node& node, const std::vector<VString>& names)
{
  constexpr float kLongestWait = 120.0f;  // seconds
  m_Names = names;
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  const int requester = zones ? zones->GetZoneIndex(VCast<ZoneResource>(node.GetParentZone())) : -1;
  bool isLoading = false;
  // The |= evaluates its right side for each name, so all listed files are requested even after
  // the first one has to be loaded.
  for (const VString& name : names)
    isLoading |= GrannyFileCache::IsListed(name) && GrannyFileCache::PreCache(requester, name);
  // If loading begins at 50 s, the deadline is 170 s. A deadline of 0 means that there is nothing
  // to wait for, which IsStarted relies on.
  m_Deadline = isLoading ? GetGameGlobals()->GetGameTimer().GetTime() + kLongestWait : 0.0f;
  return isLoading;
}

bool NodeAnimationLoad::IsPending() const
{
  // After the deadline the wait is over even if a file is still pending.
  return GetGameGlobals()->GetGameTimer().GetTime() <= m_Deadline &&
         std::ranges::any_of(m_Names, GrannyFileCache::IsPreCachePending);
}

void AddAnimationDependency(const Node& node, const VString& name, VResourceSnapshot& snapshot)
{
  // "pla_headache_01" becomes "Granny\pla_headache_01.gr2".
  node.AddFileDependency(VString("Granny\\" + name + ".gr2").AsChar(), snapshot);
}

CharacterBone FindCharacterBone(Node& node)
{
  const std::unique_ptr<PositionTracker> tracker = node.FindTracker("engineObjectID", node.m_EngineObjectID);
  auto* character = tracker ? VCast<GrannyEntity>(tracker->GetObject()) : nullptr;
  if (character)
    return {character, tracker->GetBoneName(), tracker->HasExplicitBone(), tracker->GetPosition()};
  // Adds the text only if a tracker was found but its object is not a GrannyEntity. Without a
  // tracker, the empty result is returned directly.
  if (tracker)
    node.AppendErrorText("engineObjectID",
                         FormatString("Missing tracker engineObjectID '%s'", node.m_EngineObjectID.AsChar()));
  return {};
}

void AnimationEventRecorder::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Names are kept in the order of the events, including repeated ones, until the node takes them
  // out.
  if (data->m_pSender == &g_Callbacks.OnAnimationEvent)
    m_Names.push_back(static_cast<NamedEventData&>(*data).m_Name);
}

// Sounds

void SetSoundEventParameter(const VString& name, VaelSoundComp& sound, float value)
{
  // With an empty name, the component is not even asked for its instance.
  if (VSoundInstance* instance = name.IsEmpty() ? nullptr : sound.GetInstance())
    instance->SetParameter(name, value);
}

int RandomInt(int count)
{
  // A draw of 16384 with a count of 3 gives 49152 / 32768 = 1. The multiplication must come first,
  // because the integer division alone would give 0.
  return EngineRand() * count / 32768;
}

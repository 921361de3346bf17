/*
 * Recreates figures made by scripts after a scene is loaded, and supervises their walks. Members
 * hold keys and not pointers, so each use looks the figure up again. One handler receives both
 * callbacks: the one after loading spawns the members, and the one in each frame runs Watch, which
 * compares every walking figure with its position in the last frame. SendTo sets the goals that
 * Watch clears one by one.
 */
#include "tests/Drive/Troupe.h"

#include "Engine/Base/Vision.h"
#include "Engine/Scene/Game.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static constexpr float kTroupeSpacing = 130.0f;  // cm, like the next two constants
static constexpr float kLongestStride = 40.0f;   // longest way in a frame; a longer one is a teleport
static constexpr float kGoalTolerance = 110.0f;  // distance at which an occupied goal counts as reached

Troupe& Troupe::Get()
{
  static Troupe troupe;
  return troupe;
}

Troupe::Troupe()
{
  g_Callbacks.OnAfterZoneLoaded.RegisterCallback(this);
  Vision::Callbacks.OnPerFrameUpdate.RegisterCallback(this);
}

GrannyEntity* Troupe::Add(const VString& key, const VString& model, const hkvVec3& position)
{
  m_SceneName = VaelGame::Get()->m_SceneName;
  GrannyEntity* figure = Spawn({key, model}, position);
  // A figure that couldn't be created isn't remembered, so later loads don't try it again.
  if (figure)
    m_Members.push_back({key, model});
  return figure;
}

GrannyEntity* Troupe::Spawn(const Member& member, const hkvVec3& position)
{
  auto* figure = VCast<GrannyEntity>(VisGame_cl::CreateEntity("GrannyEntity", position, member.model.AsChar()));
  if (!figure)
    return nullptr;
  figure->SetObjectKey(member.key);
  figure->m_FootstepEventPrefix = "vael/sfx/footsteps/footstep_guard_";
  figure->AddComponent(new VaelSteerer);
  return figure;
}

void Troupe::SendTo(const hkvVec3& corner, int rowLength, float speedFactor)
{
  m_Mishaps = 0;
  int place = 0;
  for (Member& member : m_Members)
  {
    auto* figure = VCast<GrannyEntity>(FindObjectsByKey(member.key));
    if (!figure || figure->IsRagdollEnabled())
      continue;
    // Only figures that are sent take a place, so the rows have no gaps. With a row length of 4,
    // place 5 is in column 1 of row 1, 130 cm from the corner along both axes. The row length must
    // not be 0.
    member.goal = corner + hkvVec3(static_cast<float>(place % rowLength), static_cast<float>(place / rowLength), 0) *
                               kTroupeSpacing;
    member.lastPosition = figure->GetPosition();
    GetSteerer(figure)->MoveTo(member.goal, speedFactor);
    ++place;
  }
}

// The callback for the scene's own objects has no zone. It is raised just before their saved state is read.
void Troupe::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The sender is checked first, because the cast below fits only the callback for loaded zones.
  if (data->m_pSender == &Vision::Callbacks.OnPerFrameUpdate)
    return Watch();
  if (static_cast<ObjectCallbackData*>(data)->m_Object)
    return;
  if (VaelGame::Get()->m_SceneName != m_SceneName)
    m_Members.clear();
  for (Member& member : m_Members)
  {
    // The origin will do, because the saved state is read afterwards. The goal is kept, so a
    // figure that was on its way is still watched.
    Spawn(member, {});
    member.lastPosition = hkvVec3::Unset();
  }
}

void Troupe::Watch()
{
  const auto isOnItsWay = [](const Member& member) { return member.goal.IsValid(); };
  if (std::ranges::none_of(m_Members, isOnItsWay))
    return;
  for (Member& member : m_Members)
  {
    const auto* figure = VCast<GrannyEntity>(FindObjectsByKey(member.key));
    if (!figure || !isOnItsWay(member))
      continue;
    if (figure->IsSteererBusy())
      member.goal = GetSteerer(figure)->GetDestination();  // furniture may stand at the place that was asked for
    const hkvVec3 position = figure->GetPosition(), before = std::exchange(member.lastPosition, position);
    const bool hasJumped = position.GetDistanceTo(before) > kLongestStride;
    // A figure that stops 90 cm from an occupied goal has arrived; one that stops 150 cm away has
    // given up. A jump doesn't end the way.
    if (hasJumped || (!figure->IsSteererBusy() && position.GetDistanceTo(member.goal) > kGoalTolerance))
    {
      ConsolePrint("%s has %s at %s", member.key.AsChar(), hasJumped ? "jumped" : "given up",
                   FormatVec3(before).AsChar());
      ++m_Mishaps;
    }
    if (!figure->IsSteererBusy())
      member.goal = hkvVec3::Unset();
  }
  // The early return above keeps this from being printed again until figures are sent anew.
  if (std::ranges::none_of(m_Members, isOnItsWay))
    ConsolePrint("the troupe has arrived with %d mishaps", m_Mishaps);
}

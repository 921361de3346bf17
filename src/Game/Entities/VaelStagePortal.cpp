/*
 * Watches a point above the streaming reference and reports which stage was entered when that
 * point leaves the box or jumps across it. ThinkFunction compares the point with the state of the
 * previous run, m_IsInside and m_PreviousSample, and ReportCrossing then decides the side.
 * Whatever moves the reference without walking must reset this state, or a crossing would be
 * reported that never took place.
 */
#include "Game/Entities/VaelStagePortal.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(VaelStagePortal, TriggerBoxEntity_cl, GameModule);
V_REGISTER_VARIABLES(VaelStagePortal, VaelStagePortal_BuildVarList, "A passage between two stages");

static bool g_ShowStagePortals = false;
static constexpr float kSampleHeight = 70.0f;  // height above the feet of the streaming reference

void RegisterStagePortalConsole()
{
  new ConsoleBoolVariable(g_ShowStagePortals, "showStagePortals", "Shows Stage Portals");
}

void VaelStagePortal::VaelStagePortal_BuildVarList(VARIABLE_LIST& list)
{
  TriggerBoxEntity_BuildVarList(list);
  list.Add<&VaelStagePortal::m_FirstStage>("FirstStage", "", "Stage on the side of the x axis");
  list.Add<&VaelStagePortal::m_SecondStage>("SecondStage", "", "Stage on the other side");
  list.Add<&VaelStagePortal::m_Excluded>("Excluded", "0", "Left out when a way between two stages is searched");
}

void VaelStagePortal::InitFunction()
{
  SetThinkFunctionStatus(true);
  // An unset position fails the test in HasPassedThrough, so the first run can't be taken for a
  // jump across the box.
  m_PreviousSample = hkvVec3::Unset();
  TriggerBoxEntity_cl::InitFunction();
}

void VaelStagePortal::Serialize(VArchive& archive)
{
  TriggerBoxEntity_cl::Serialize(archive);
  archive.Exchange(m_FirstStage, m_SecondStage, m_Excluded);
}

void VaelStagePortal::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  // The same call writes and reads the position. It must read the value even if the next step
  // discards it, because the stream has to move past it.
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    GetSaveStream()->Exchange(&m_PreviousSample, sizeof m_PreviousSample);
  // When the zone is loaded again by streaming, the reference has moved meanwhile, so the saved position is useless.
  if (id == VAEL_MSG_LOAD_STATE && !VaelGame::Get()->GetSaves().IsLoading())
    m_PreviousSample = hkvVec3::Unset();
  TriggerBoxEntity_cl::MessageFunction(id, paramA, paramB);
}

static std::vector<VaelStagePortal*> GetPortals()
{
  // The list is built by a scan of all entities on every call, so it is too costly for use in each
  // frame. The pointers are only borrowed.
  std::vector<VaelStagePortal*> portals;
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    if (auto* portal = VCast<VaelStagePortal>(VisElementManager_cl::GetElement(i)))
      portals.push_back(portal);
  }
  return portals;
}

VaelStagePortal* VaelStagePortal::FindBetween(std::string_view stage, std::string_view otherStage)
{
  for (VaelStagePortal* portal : GetPortals())
  {
    // Both orders are tried below, because a portal leads both ways and which stage is first
    // depends only on how it was placed.
    const auto joins = [portal](std::string_view first, std::string_view second) {
      return portal->m_FirstStage.EqualsI(first) && portal->m_SecondStage.EqualsI(second);
    };
    if (portal->m_Excluded == 0 && (joins(stage, otherStage) || joins(otherStage, stage)))
      return portal;
  }
  return nullptr;
}

void VaelStagePortal::OnReferenceTeleported()
{
  for (VaelStagePortal* portal : GetPortals())
  {
    // The unset position rules out a jump across the box, and the cleared flag rules out a report
    // for leaving it. If the reference arrives inside the box, the next run sets the flag again
    // without a report.
    portal->m_PreviousSample = hkvVec3::Unset();
    portal->m_IsInside = false;
  }
}

void VaelStagePortal::ThinkFunction()
{
  static const int element = VisProfiling_cl::FindOrAddElement("Entities", "VaelStagePortal", kNoProfilingElement);
  const VProfilingScope profiling(element);
  const hkvVec3 sample =
      Vision::GetSceneManager()->GetStreamingReferenceSafe()->GetPosition() + hkvVec3(0.0f, 0.0f, kSampleHeight);
  if (!sample.IsValid())
    return;

  const hkvAlignedBBox box = GetWorldBox();
  const bool isInside = box.Contains(sample);
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar; avatar && avatar->WasJustPlaced())
  {
    m_PreviousSample = sample;  // the avatar was placed here, so he has not crossed the portal
    m_IsInside = isInside;
    return;
  }
  const bool hasChanged = isInside != m_IsInside;
  m_IsInside = isInside;
  // A change counts only when the point leaves the box, since the side is not decided on entering.
  // Without a change, a fast move may still have skipped the box: if it spans x from -100 to 100
  // and the point goes from -200 to 300, both samples are outside, but the crossing is reported.
  if (hasChanged ? !isInside : HasPassedThrough(sample, box))
    ReportCrossing(sample);
  if (hasChanged && m_RemoveAfterTrigger)
    Remove();
  // This is stored last, because HasPassedThrough needs the old position.
  m_PreviousSample = sample;
  if (g_ShowStagePortals)
    DrawDebugShapes(sample, box);
}

// True if the reference has crossed the whole box within one frame, so that it was never inside.
bool VaelStagePortal::HasPassedThrough(const hkvVec3& sample, const hkvAlignedBBox& box) const
{
  return m_PreviousSample.IsValid() && !box.Contains(sample) && !box.Contains(m_PreviousSample) &&
         box.IntersectsRay(m_PreviousSample, sample);
}

void VaelStagePortal::ReportCrossing(const hkvVec3& point) const
{
  // The side follows from the angle between the portal's direction and the way from its position
  // to the point. With the direction (1, 0, 0), a point at (50, 80, 0) from the portal gives about
  // 58 degrees, so the first stage is entered; (-50, 80, 0) gives about 122 degrees and the
  // second. Exactly 90 degrees counts as the first side.
  const bool isOnSecondSide = (point - GetPosition()).GetAngleBetween(GetDirection()) > 90.0f;
  const VString& entered = isOnSecondSide ? m_SecondStage : m_FirstStage;
  const VString& left = isOnSecondSide ? m_FirstStage : m_SecondStage;
  StagePortalCrossedData data(&g_Callbacks.OnStagePortalCrossed, entered, left);
  g_Callbacks.OnStagePortalCrossed.TriggerCallbacks(&data);
}

void VaelStagePortal::DrawDebugShapes(const hkvVec3& sample, const hkvAlignedBBox& box) const
{
  // Red marks the portal's position, green the box that is tested, and yellow the sampled point.
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  shapes.AddObjectAABB(GetPosition(), {100, 100, 100}, {255, 0, 0});
  shapes.AddAABB(box.m_vMin, box.m_vMax, {0, 255, 0});
  shapes.AddObjectAABB(sample, {8, 8, 8}, {255, 255, 0});
}

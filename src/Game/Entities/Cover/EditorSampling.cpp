/*
 * Samples a whole zone for covers and keeps the result in a file that can be shown again later.
 * Four tasks cast rays along x and y in both directions, each into its own list; the calling
 * thread waits for them, joins the lists, filters them, writes the file and places the decals.
 * Loading takes the shorter way from the file to the decals. Both ways replace the candidates that
 * the finder's other searches use as well.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <array>
#include <filesystem>

// Searches covers along one axis, with rays from a grid of points. After each wall, the ray continues behind it. Each
// task has its own list of candidates.
class CoverFinder::SamplingTask : public VThreadedTask
{
public:
  // The task keeps a reference to the finder and only reads from it, since four tasks share it at
  // the same time.
  SamplingTask(const CoverFinder& finder, const hkvAlignedBBox& zone, int axis, float sign)
      : m_Finder(finder),
        m_Center(zone.GetCenter()),
        m_Reach(zone.GetExtent()),
        m_Axis(axis),
        m_Sign(sign)
  {}

  void Run() override
  {
    // Gives the other horizontal axis: 1 for x and 0 for y.
    const int across = 1 - m_Axis;
    hkvVec3 start = m_Center;
    // Starts at the side of the box from which the rays set out: the lower end for a sign of 1,
    // the upper end for -1.
    start[m_Axis] -= m_Reach[m_Axis] * m_Sign;
    // The grid includes both edges if the step fits. A reach of 100 gives offsets from -100 to 100
    // in steps of 25, which makes 9 columns.
    for (start[across] = m_Center[across] - m_Reach[across]; start[across] <= m_Center[across] + m_Reach[across];
         start[across] += kGridStep)
      for (start.z = m_Center.z - m_Reach.z; start.z <= m_Center.z + m_Reach.z; start.z += kGridStep)
        SampleLine(start);
  }

  const Candidates& GetCandidates() const { return m_Candidates; }

private:
  static constexpr float kGridStep = 25.0f;

  void SampleLine(hkvVec3 start)
  {
    hkvVec3 end = start;
    end[m_Axis] = m_Center[m_Axis] + m_Reach[m_Axis] * m_Sign;
    // Multiplying by the sign makes the remaining way positive for both directions, so one
    // condition serves both.
    while ((end[m_Axis] - start[m_Axis]) * m_Sign > 0.0f)
    {
      const std::optional<VisPhysicsHit_t> hit = CastCoverRay(start, end);
      if (!hit)
        return;
      AddWall(*hit);
      start[m_Axis] += kGridStep * m_Sign;
    }
  }

  void AddWall(const VisPhysicsHit_t& hit)
  {
    CoverCandidate candidate = m_Finder.MakeCandidate(hit);
    // The ground is found here, inside the task, so the joined list needs no further ground step
    // before FilterPlaces.
    if (!m_Finder.IsWall(hit.normal) || !m_Finder.FindGround(candidate))
      return;
    const bool isNew = std::ranges::none_of(m_Candidates, [&](const CoverCandidate& other) {
      // Compares the ground points with their height, so covers on different floors above each
      // other both stay. Only this task's own list is searched, which needs no lock.
      return (other.groundPoint - candidate.groundPoint).GetLengthSquared() <= m_Finder.UniqueRayMinDistanceSquared;
    });
    if (isNew)
      m_Candidates.push_back(candidate);
  }

  const CoverFinder& m_Finder;
  const hkvVec3 m_Center;
  const hkvVec3 m_Reach;
  const int m_Axis;    // 0 for x, 1 for y
  const float m_Sign;  // direction along the axis: 1 or -1
  Candidates m_Candidates;
};

// Returns the path of the sampling file, next to the zone's file, or "" if there is no zone.
static VString GetSamplingFileName()
{
  const ZoneResource* zone = ZoneSceneManager::Get() ? ZoneSceneManager::Get()->GetCurrentZone() : nullptr;
  if (!zone)
    return "";
  VString path;
  // Takes the first data directory that contains the zone's file. If none does, the path in the
  // last directory remains.
  for (const VString& directory : Vision::File.GetDataDirectories())
  {
    path = directory + "/" + zone->m_FileName;
    // With an error code, exists reports a failure as false instead of throwing, and the search
    // goes on.
    std::error_code error;
    if (std::filesystem::exists(path.AsChar(), error))
      break;
  }
  return path + ".editorsampling";
}

void CoverFinder::CalculateEditorSampling()
{
  const ZoneResource* zone = ZoneSceneManager::Get() ? ZoneSceneManager::Get()->GetCurrentZone() : nullptr;
  if (!zone)
    return;
  // Two directions for each axis let the rays meet walls from both sides. The tasks live on the
  // stack, so this method must not return before all of them have finished.
  std::array<SamplingTask, 4> tasks{
      SamplingTask(*this, zone->m_BoundingBox, 0, 1.0f), SamplingTask(*this, zone->m_BoundingBox, 0, -1.0f),
      SamplingTask(*this, zone->m_BoundingBox, 1, 1.0f), SamplingTask(*this, zone->m_BoundingBox, 1, -1.0f)};
  for (SamplingTask& task : tasks)
    Vision::GetThreadManager()->ScheduleTask(&task, 0);
  m_Candidates.clear();
  for (SamplingTask& task : tasks)
  {
    // A list may be read only after its task has ended. Waiting in array order also keeps the
    // order of the joined list independent of which task ends first.
    Vision::GetThreadManager()->WaitForTask(&task);
    m_Candidates.insert(m_Candidates.end(), task.GetCandidates().begin(), task.GetCandidates().end());
  }
  FilterPlaces();

  // The file ends with the number of candidates, all of its bits inverted.
  const auto count = static_cast<int32_t>(m_Candidates.size());
  // For 3 candidates this is -4, and the file has 4 + 3 * 76 + 4 = 236 bytes.
  const int32_t end = ~count;
  std::string content(reinterpret_cast<const char*>(&count), sizeof count);
  // Writes the structs as they lie in memory. A changed order of fields makes existing files
  // unreadable, and the assertion on the struct's size doesn't notice it.
  content.append(reinterpret_cast<const char*>(m_Candidates.data()), m_Candidates.size() * sizeof(CoverCandidate));
  content.append(reinterpret_cast<const char*>(&end), sizeof end);
  if (VReplaceFile(GetSamplingFileName().AsChar(), content))
    ShowSampling();
}

static CoverCandidate ReadCandidate(IVFileInStream& file)
{
  // The first four bytes are read apart from the rest, because a bool or enum must not receive
  // arbitrary bytes. Any kind other than 0 becomes Position.
  uint8_t flags[4] = {};
  CoverCandidate candidate;
  file.Read(flags, sizeof flags);
  // Reads the six vectors in one go, 76 - 4 = 72 bytes, so they must stay together behind the
  // first four bytes.
  file.Read(&candidate.wallPoint, sizeof(CoverCandidate) - sizeof flags);
  candidate.kind = flags[0] == 0 ? CoverKind::Cover : CoverKind::Position;
  candidate.isValid = flags[1] != 0;
  return candidate;
}

void CoverFinder::LoadEditorSampling()
{
  const VString fileName = GetSamplingFileName();
  const VInStreamPtr file = VOpenFileByPath(fileName.AsChar());
  if (fileName.IsEmpty() || !file)
    return;
  int32_t count = 0;
  file->Read(&count, sizeof count);
  // An upper bound for a plausible count: 236 bytes allow at most 3 candidates. This keeps a
  // damaged count from driving the loop below.
  const size_t capacity = file->GetSize() / sizeof(CoverCandidate);
  if (count < 0 || static_cast<size_t>(count) > capacity)
  {
    VisError_cl::Warning("CoverFinder::LoadEditorSampling: %s is damaged, and is not shown", fileName.AsChar());
    return;
  }
  // Cleared only after the check, so a damaged file leaves the present candidates and decals
  // alone.
  m_Candidates.clear();
  for (int32_t i = 0; i < count; ++i)
    m_Candidates.push_back(ReadCandidate(*file));
  ShowSampling();
}

void CoverFinder::ShowSampling()
{
  constexpr int kAlphaBlended = 2;
  constexpr float kSize = 20.0f, kHeight = 0.1f, kEndless = -1.0f;
  // The old decals go first, so a repeated call replaces them instead of adding to them.
  for (const VSmartPtr<VParticleWallmark>& decal : m_Decals)
    decal->Remove();
  m_Decals.clear();
  VSmartPtr<VTextureObject> texture = Vision::GetTextureManager().Load2DTexture("Textures/GUI/Interface/crosshair.zct");
  if (!texture)
    texture = Vision::GetTextureManager().GetPlainWhiteTexture();
  // The decal lies flat: the first vector points up, and the other two span it along x and y.
  const hkvMat3 frame(hkvVec3(0, 0, 1), hkvVec3(kSize, 0, 0), hkvVec3(0, kSize, 0));
  for (const CoverCandidate& candidate : m_Candidates)
    m_Decals.push_back(VWallmarkManager::GlobalManager().CreateWallmark(texture, kAlphaBlended,
                                                                        candidate.target + hkvVec3(0.0f, 0.0f, kHeight),
                                                                        frame, {255, 255, 255}, kEndless, 0.0f));
}

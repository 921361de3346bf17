/*
 * Compares the game's path search with bare Detour on the museum's navigation mesh. Both
 * benchmarks use the same start, goals and search radius, and both report the length of their
 * path, so that speed can be judged together with the result. For Detour, the triangles are first
 * converted to its own format and coordinates, outside the timed loop.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"

#include <filesystem>

#include <benchmark/benchmark.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>

static constexpr hkvVec3 kStart(-1300, -1600, 0);
static constexpr hkvVec3 kGoals[] = {{4850, 2120, 0}, {3300, 2760, 360}};  // behind the clock, and on the mezzanine
static constexpr float kSearchRadius = 300.0f;

static const NavMeshContainer& LoadMuseumMesh()
{
  if (!GetSceneNavMesh())
  {
    // Starts from the program's own place, so the working directory does not matter. The folder
    // Data has to lie beside the executable.
    Vision::File.AddDataDirectory((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data").c_str());
    VXaitMapNavmeshResourceManager::GlobalManager().Load("Museum/Nocturne.nav");
  }
  return *GetSceneNavMesh();
}

// Finds a path across the museum, from two free points to its list of points. At most 1.5 times BM_PathInBareDetour.
static void BM_Path(benchmark::State& state)
{
  LoadMuseumMesh();
  std::vector<hkvVec3> points;
  float length = 0.0f;
  for (auto _ : state)
  {
    points.clear();
    SearchNavMeshPath(kStart, kGoals[state.range(0)], kSearchRadius, 1, &points, &length, SearchConfig());
  }
  state.counters["length"] = length;
}
BENCHMARK(BM_Path)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);

// Converts a point to Detour's coordinates, whose y axis points up.
static hkvVec3 ToDetour(const hkvVec3& point)
{
  // This is a rotation, not a mirror image, so lengths and the winding of the triangles stay the
  // same. (3300, 2760, 360) becomes (3300, 360, -2760).
  return {point.x, point.z, -point.y};
}

// Makes a Detour mesh of the same triangles, with their vertices on a grid of 1 cm.
static void ConvertToDetour(const NavMeshContainer& source, dtNavMesh& mesh)
{
  constexpr unsigned short kNoNeighbour = 0xffff;
  hkvAlignedBBox bounds;
  // The bounds must be complete before the second pass, which stores each vertex as an unsigned
  // distance from the minimum.
  for (const NavMeshNode& node : source.GetNodes())
  {
    for (const hkvVec3& vertex : node.vertices)
      bounds.ExpandToInclude(ToDetour(vertex));
  }
  std::vector<unsigned short> vertices, polygons;
  // Each triangle adds six numbers: its three vertices, then its three neighbours. Triangles share
  // no vertices, so triangle 2 has the vertices 6, 7 and 8, and only the neighbours connect it to
  // others. The indices have to fit into 16 bits.
  for (const NavMeshNode& node : source.GetNodes())
  {
    for (const hkvVec3& vertex : node.vertices)
    {
      polygons.push_back(static_cast<unsigned short>(vertices.size() / 3));
      for (int axis = 0; axis < 3; ++axis)
        vertices.push_back(static_cast<unsigned short>(ToDetour(vertex)[axis] - bounds.m_vMin[axis] + 0.5f));
    }
    for (const GlobalNodeID neighbour : node.neighbours)
      polygons.push_back(neighbour.IsValid() ? static_cast<unsigned short>(source.GetIndex(neighbour)) : kNoNeighbour);
  }
  // The default dtQueryFilter accepts only polygons with a flag set, so 0 would close the whole
  // mesh.
  const std::vector<unsigned short> flags(source.GetNodes().size(), 1);
  const std::vector<unsigned char> areas(source.GetNodes().size(), 0);
  dtNavMeshCreateParams params{};
  params.verts = vertices.data();
  params.vertCount = static_cast<int>(vertices.size() / 3);
  params.polys = polygons.data();
  params.polyFlags = flags.data();
  params.polyAreas = areas.data();
  params.polyCount = static_cast<int>(flags.size());
  params.nvp = 3;
  params.cs = params.ch = 1.0f;
  params.buildBvTree = true;
  for (int axis = 0; axis < 3; ++axis)
  {
    params.bmin[axis] = bounds.m_vMin[axis];
    params.bmax[axis] = bounds.m_vMax[axis];
  }
  unsigned char* data = nullptr;
  int size = 0;
  dtCreateNavMeshData(&params, &data, &size);
  // Hands the buffer over to the mesh, which frees it.
  mesh.init(data, size, DT_TILE_FREE_DATA);
}

static void BM_PathInBareDetour(benchmark::State& state)
{
  constexpr int kMaxPoints = 1024;
  dtNavMesh mesh;
  ConvertToDetour(LoadMuseumMesh(), mesh);
  dtNavMeshQuery query;
  query.init(&mesh, 8192);
  const dtQueryFilter filter;
  const hkvVec3 ends[] = {ToDetour(kStart), ToDetour(kGoals[state.range(0)])};
  const float reach[] = {kSearchRadius, kSearchRadius, kSearchRadius};
  std::vector<dtPolyRef> corridor(kMaxPoints);
  std::vector<hkvVec3> points(kMaxPoints);
  int pointCount = 0;
  for (auto _ : state)
  {
    dtPolyRef nodes[2];
    float snapped[2][3];
    // The game's search also starts from free points, so finding the nearest polygons belongs to
    // the measured work.
    for (int i = 0; i < 2; ++i)
      query.findNearestPoly(&ends[i].x, reach, &filter, &nodes[i], snapped[i]);
    int count = 0;
    query.findPath(nodes[0], nodes[1], snapped[0], snapped[1], &filter, corridor.data(), &count, kMaxPoints);
    // Detour writes the corners as consecutive floats, so hkvVec3 has to consist of exactly three.
    query.findStraightPath(snapped[0], snapped[1], corridor.data(), count, &points[0].x, nullptr, nullptr, &pointCount,
                           kMaxPoints);
  }
  float length = 0.0f;
  for (size_t i = 1; i < static_cast<size_t>(pointCount); ++i)
    length += points[i].GetDistanceTo(points[i - 1]);
  state.counters["length"] = length;
}
BENCHMARK(BM_PathInBareDetour)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();

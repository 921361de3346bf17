/*
 * Reads the input as a navigation mesh and, for up to eight nodes, runs a ray test, a ground query
 * and a path search.
 */
#include "Engine/Navigation/NavMeshFile.h"
#include "Engine/Navigation/PathSearch.h"

// Any navigation file must load or fail. If it loads, it can be queried and searched.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  const std::optional<NavMeshData> file = ReadNavMeshFile({data, size}, "input.nav");
  if (!file)
    return 0;
  const NavMeshContainer mesh(*file);
  const std::span<const NavMeshNode> nodes = mesh.GetNodes();
  for (size_t i = 0; i < nodes.size() && i < 8; ++i)
  {
    hkvVec3 start = nodes[i].vertices[0] + hkvVec3(0, 0, 20);
    mesh.intersect({start, nodes.back().middle});
    mesh.setToGroundHeight(start);
    // Pairs nodes from opposite ends of the list: with 5 nodes, 0 goes to 4, 1 to 3, and 2 to
    // itself.
    SearchRequest request(mesh.searchNearestPoint(start, 5000),
                          mesh.searchNearestPoint(nodes[nodes.size() - 1 - i].middle, 5000), SearchConfig());
    PathSearchInstance search(10 * mesh.GetHeightOffset(), mesh);
    if (search.init(request))
      search.run();
  }
  return 0;
}

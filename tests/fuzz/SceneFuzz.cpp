/*
 * Reads the input as a scene file, sets it up with a minimal manager and checks the links between
 * the resulting zones, portals and objects.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Loading/SceneFile.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>

namespace
{
class SceneManager : public IVisSceneManager_cl
{
public:
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return nullptr; }
};
}

// The valid parts of any scene file can be created, and all their references resolve.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("input.xml", {reinterpret_cast<const char*>(data), size});

  VSceneFile scene;
  scene.Read("input.xml");
  SceneManager manager;
  scene.SetUp(manager);
  for (const std::unique_ptr<VisVisibilityZone_cl>& zone : manager.GetVisibilityZones())
  {
    for (const VisPortal_cl* portal : zone->m_Portals)
    {
      // A portal joins two zones, and the zone that lists it must be one of them.
      if (portal->m_Zones[0] != zone.get() && portal->m_Zones[1] != zone.get())
        std::abort();
    }
  }
  for (const VObjectRecord& object : scene.m_Objects.m_Objects)
  {
    // A parent is an index into the same list: with 3 records, 3 aborts. A negative one passes,
    // and the cast keeps that comparison signed.
    if (!object.type || object.parent >= static_cast<int>(scene.m_Objects.m_Objects.size()))
      std::abort();
  }
  return 0;
}

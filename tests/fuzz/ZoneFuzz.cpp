/*
 * Writes the input as a zone file, loads it in steps with engine frames in between, then disposes
 * of the zone's objects and aborts if an element or zone object is left. Linked gives zone files
 * an entity class that both serializes a reference and answers link messages.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Engine/Scene/Messages.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>

namespace
{
constinit VModule FuzzModule("Fuzz");

// An entity with a link named "Friend", which accepts every target.
class Linked : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void Serialize(VArchive& archive) override
  {
    VisBaseEntity_cl::Serialize(archive);
    // The reference follows the base class's data in the archive, so this order is part of the
    // format.
    archive.ExchangeReference(m_Friend);
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    // The type behind paramA depends on the id: a vector to append to when listing links,
    // otherwise a single ObjectLink.
    if (id == VAEL_MSG_LIST_LINKS)
      reinterpret_cast<std::vector<ObjectLink>*>(paramA)->push_back({"Friend", "Friend"});
    else if (id == VAEL_MSG_MAY_LINK)
      reinterpret_cast<ObjectLink*>(paramA)->isAllowed = true;
    else if (id == VAEL_MSG_LINKED)
      m_Friend = reinterpret_cast<const ObjectLink*>(paramA)->target;
    VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
  }

private:
  // Weak, so two entities linked to each other don't keep each other alive.
  VWeakPtr<VisTypedEngineObject_cl> m_Friend;
};
V_DEFINE_CLASS(Linked, VisBaseEntity_cl, FuzzModule);

void RunFrame()
{
  VisElementManager_cl::RunPreThink();
  VisElementManager_cl::RunThink();
  VisElementManager_cl::EndFrame();
}
}

// Any zone file must load, with frames of the game between the steps, and must be unloaded completely.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  Vision::RegisterModule(&FuzzModule);
  if (!isMounted)
    return 1;
  folder.Write("input.zone", {reinterpret_cast<const char*>(data), size});

  const VSmartPtr<VisZoneResource_cl> zone = new VisZoneResource_cl;
  {
    VObjectLoader loader("input.zone", zone);
    for (int i = 0; i < 50; ++i)
    {
      loader.CreateSomeObjects(0.0);
      RunFrame();
    }
    // Creates whatever the 50 steps left over.
    loader.CreateAllObjects();
    // Must be read before the loader goes out of scope.
    zone->m_Progress = loader.GetProgress();
  }
  RunFrame();
  for (VisTypedEngineObject_cl* object : zone->GetObjects())
    object->DisposeObject();
  RunFrame();
  if (VisElementManager_cl::GetElementCount() > 0 || !zone->GetObjects().empty())
    std::abort();
  return 0;
}

#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <vector>

class GrannyEntity;

// The figures that a script has spawned. No level holds them, so the troupe spawns them again whenever their scene is
// loaded, in time for their saved state. It also sends them all to one place, and prints what goes wrong on the way.
class Troupe : private IVisCallbackHandler_cl
{
public:
  static Troupe& Get();

  GrannyEntity* Add(const VString& key, const VString& model, const hkvVec3& position);  // null for a missing model
  // Sends all figures to places in rows of the given length along x, starting at the corner. Those who lie on the
  // ground stay.
  void SendTo(const hkvVec3& corner, int rowLength, float speedFactor);

private:
  struct Member
  {
    VString key;
    VString model;
    hkvVec3 goal = hkvVec3::Unset();  // unset while it isn't on its way
    hkvVec3 lastPosition = hkvVec3::Unset();
  };

  Troupe();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void Watch();
  static GrannyEntity* Spawn(const Member& member, const hkvVec3& position);

  VString m_SceneName;
  std::vector<Member> m_Members;
  int m_Mishaps = 0;  // on the present way
};

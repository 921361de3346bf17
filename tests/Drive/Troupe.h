#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <vector>

class GrannyEntity;

// The figures that a script has created. They are in no level file, so the troupe creates them again whenever their
// scene is loaded, before their saved state is read. It can also send all figures to one place, and prints what goes
// wrong on the way.
class Troupe : private IVisCallbackHandler_cl
{
public:
  static Troupe& Get();

  GrannyEntity* Add(const VString& key, const VString& model, const hkvVec3& position);  // null if the model is missing
  // Sends all figures to places in rows of the given length along x, starting at the corner. Figures that lie on the
  // ground stay there.
  void SendTo(const hkvVec3& corner, int rowLength, float speedFactor);

private:
  struct Member
  {
    VString key;
    VString model;
    hkvVec3 goal = hkvVec3::Unset();  // unset if the figure is not on its way
    hkvVec3 lastPosition = hkvVec3::Unset();
  };

  Troupe();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void Watch();
  static GrannyEntity* Spawn(const Member& member, const hkvVec3& position);

  VString m_SceneName;
  std::vector<Member> m_Members;
  int m_Mishaps = 0;  // problems on the current way
};

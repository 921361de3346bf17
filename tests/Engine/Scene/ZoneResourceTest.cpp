/*
 * Checks that an object is listed in one zone at a time, and that the link between the two ends
 * when the object moves on, when it is disposed or when the zone is deleted.
 */
#include "Engine/Scene/Component.h"
#include "Engine/Scene/ZoneResource.h"
#include "tests/Support/SceneFixture.h"

namespace
{
constinit VModule TestModule("Test");
class Badge : public IVObjectComponent
{
  V_DECLARE_CLASS
};
V_DEFINE_CLASS(Badge, IVObjectComponent, TestModule);
}

using ZoneResourceTest = SceneFixture;

TEST_F(ZoneResourceTest, ObjectsBelongToOneZoneAtATime)
{
  VSmartPtr<VisZoneResource_cl> yard = new VisZoneResource_cl;
  const VSmartPtr<VisZoneResource_cl> hall = new VisZoneResource_cl;
  VisObject3D_cl* guard = Add<VisObject3D_cl>();
  VisObject3D_cl* rifle = Add<VisObject3D_cl>();
  Badge* badge = new Badge;
  guard->AddComponent(badge);
  rifle->AttachToParent(guard);
  guard->SetParentZone(yard);
  rifle->SetParentZone(yard);
  EXPECT_EQ(yard->GetObjects(), (std::vector<VisTypedEngineObject_cl*>{guard, rifle}));
  // A component has no entry in the list but reports the zone of its owner.
  EXPECT_EQ(badge->GetParentZone(), yard);

  // The rifle hangs on the guard but keeps its own zone.
  guard->SetParentZone(hall);
  EXPECT_EQ(yard->GetObjects(), (std::vector<VisTypedEngineObject_cl*>{rifle})) << "children are sent by themselves";
  guard->DisposeObject();
  EXPECT_TRUE(hall->GetObjects().empty());

  VisObject3D_cl* crate = Add<VisObject3D_cl>();
  crate->SetParentZone(yard);
  // This drops the last pointer to the zone, and the crate must not keep a link to it.
  yard = nullptr;
  EXPECT_EQ(crate->GetParentZone(), nullptr);
}

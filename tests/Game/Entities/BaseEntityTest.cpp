/*
 * Checks how base entities prepare, think and report visibility, and how annotation boxes announce
 * themselves and test points. A counting subclass records which virtual methods the engine calls,
 * and a listener keeps a balance of the boxes added and removed. Objects are either spawned or
 * loaded from XML text, since a value that is loaded may act differently from one that is set
 * later.
 */
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/World/ProgramCallbacks.h"
#include "tests/Support/GameTest.h"

namespace
{
// An entity that needs three steps to prepare, and counts the calls.
class Statue : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  // True asks for another call: the first two return true and the third returns false.
  bool PrepareResources() override { return ++m_PrepareSteps < 3; }
  void ParallelRenderThink() override { ++m_RenderThinks; }
  void OnVisibilityChanged(bool) override { ++m_VisibilityChanges; }

  int m_PrepareSteps = 0;
  int m_RenderThinks = 0;
  int m_VisibilityChanges = 0;
};
// Registers the class, so that LoadObjects can create it by name.
V_DEFINE_CLASS(Statue, VaelBaseEntity, GameModule);

using BaseEntityTest = GameTest;

TEST_F(BaseEntityTest, PreparesOnceAndDropsOutOfPassesThatItDoesNotUse)
{
  auto* statue = Spawn<Statue>();
  auto* plain = Spawn<VaelBaseEntity>();
  statue->InitFunction();
  // More than 3 would mean that preparation went on after the step that returned false.
  EXPECT_EQ(statue->m_PrepareSteps, 3);
  EXPECT_TRUE(plain->GetThinkFunctionStatus());
  RunFrames(3);
  // The plain entity overrides no think method, so it leaves the passes after some frames. The
  // statue overrides one and is still called once a frame.
  EXPECT_FALSE(plain->GetThinkFunctionStatus());
  EXPECT_FALSE(plain->GetPreThinkFunctionStatus());
  EXPECT_EQ(statue->m_RenderThinks, 3);
}

TEST_F(BaseEntityTest, TellsOfVisibilityOnlyWhenItChanges)
{
  auto* statue = Spawn<Statue>();
  statue->SetVisible(false);
  statue->SetVisible(false);
  EXPECT_EQ(statue->m_VisibilityChanges, 1);
  EXPECT_EQ(statue->GetVisibleBitmask(), 0u);

  LoadObjects("<Object class='Statue' id='7'><P n='m_IsVisible' v='FALSE'/></Object>");
  auto* hidden = Find<Statue>("7");
  EXPECT_EQ(hidden->GetVisibleBitmask(), 0u);
  // Being loaded as hidden is a starting state, not a change, so nothing is reported.
  EXPECT_EQ(hidden->m_VisibilityChanges, 0);
}

class BoxListener : public IVisCallbackHandler_cl
{
public:
  BoxListener()
  {
    g_Callbacks.OnAnnotationBoxAdded.RegisterCallback(this);
    g_Callbacks.OnAnnotationBoxRemoved.RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // Both callbacks arrive here and differ only by their sender.
    m_Count += data->m_pSender == &g_Callbacks.OnAnnotationBoxAdded ? 1 : -1;
  }
  int m_Count = 0;
};

TEST_F(BaseEntityTest, AnnotationBoxesSpanFromTheirCornerAndAreAnnounced)
{
  // Has to exist before the load, or it would miss the announcement.
  BoxListener listener;
  LoadObjects(
      "<Object class='VaelAnnotationBox' id='8' pos='100/0/0' ori='90/0/0'>"
      "<P n='BoxType' v='2'/><P n='Size' v='50/20/10'/></Object>");
  auto* box = Find<VaelAnnotationBox>("8");
  EXPECT_EQ(listener.m_Count, 1);
  EXPECT_EQ(box->m_eBoxType, kAnnotationBox_CamperBox);

  // The turn of 90 degrees maps the box's length to world y from 0 to 50 and its width to world x
  // from 100 down to 80; z runs from 0 to 10. So {90, 25, 5} lies 25 along and 10 across, while
  // {101, 25, 5} is 1 unit outside.
  const struct
  {
    hkvVec3 point;
    bool isInside;
  } kPoints[] = {
      {{100, 0, 0}, true},   {{90, 25, 5}, true},  {{80.001f, 49.999f, 10}, true},
      {{101, 25, 5}, false}, {{90, -1, 5}, false}, {{90, 25, 11}, false},
  };
  for (const auto& [point, isInside] : kPoints)
    EXPECT_EQ(box->ContainsPoint(point), isInside) << point.x << " " << point.y << " " << point.z;

  box->DisposeObject();
  EXPECT_EQ(listener.m_Count, 0);
}

TEST_F(BaseEntityTest, FollowsItsVisibilityVariable)
{
  auto* entity = Spawn<VaelBaseEntity>({}, "m_IsVisible=FALSE");
  EXPECT_EQ(entity->GetVisibleBitmask(), 0u);
  entity->SetVariable("m_IsVisible", "TRUE");
  EXPECT_NE(entity->GetVisibleBitmask(), 0u);
}
}

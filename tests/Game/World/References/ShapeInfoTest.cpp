/*
 * Feeds small tab-separated tables to GetShapeInfo() and checks what it knows about objects by ID
 * and by key, even while they aren't loaded. Start has to come before the lookups, because it
 * writes the table of a scene and then announces that scene to the game.
 */
#include "Engine/Scene/Light.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/ShapeInfo.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

class ShapeInfoTest : public GameTest
{
protected:
  void Start(std::string_view shapes)
  {
    m_Data.Write("Museum/Nocturne-shapeinfo.txt", shapes);
    GetGame().OnSceneStarting("Museum/Nocturne");
  }
};

TEST_F(ShapeInfoTest, KnowsObjectsOfZonesThatAreNotLoaded)
{
  // The columns are ID, key, Vael ID, child layer and paired light. Guard 20 is listed before
  // guard 10, but just 10 is spawned at first, so the reference "Guard" has to skip 20.
  Start("30\tLamp\t\t\t31\n20\tGuard\tbruno\talarm\t0\n10\tGuard\t\t\t0\n");
  EXPECT_EQ(GetShapeInfo().GetObjectName(20), "Guard");
  EXPECT_EQ(GetShapeInfo().GetObjectVaelID(20), "bruno");
  EXPECT_EQ(GetShapeInfo().GetPairedLight(30), 31);
  EXPECT_EQ(GetShapeInfo().GetObjectName(99), "");
  EXPECT_THAT(GetShapeInfo().Load("guard"), testing::ElementsAre(VString("20"), VString("10")));
  EXPECT_THAT(GetShapeInfo().Load("Bruno"), testing::ElementsAre(VString("20")));
  EXPECT_THAT(GetShapeInfo().Load(""), testing::IsEmpty());

  VisBaseEntity_cl* guard = Spawn("VisBaseEntity_cl");
  guard->SetUniqueID(10);
  EXPECT_EQ(ResolveQualifiedObjectReference("Guard"), guard) << "the first that is there";
  EXPECT_EQ(GetShapeInfo().GetObjectChildLayer(guard), "");
  guard->SetUniqueID(20);
  EXPECT_EQ(GetShapeInfo().GetObjectChildLayer(guard), "alarm");

  VisLightSource_cl* light = Add<VisLightSource_cl>();
  light->SetUniqueID(31);
  EXPECT_FALSE(FindLightForEntity(guard));
  guard->SetUniqueID(30);
  EXPECT_EQ(FindLightForEntity(guard), light);

  GetGame().OnSceneUnloaded();
  GetGame().OnSceneStarting("Museum/Rooftop");
  EXPECT_EQ(GetShapeInfo().GetObjectName(20), "");
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(ShapeInfoTest, LeavesOutLinesThatMakeNoSense)
{
  // One line has too few columns, one has the ID 0, and the last repeats the ID 20. That makes
  // three errors, and the first line with 20 wins.
  Start("10\tGuard\n0\tNobody\t\t\t0\n20\tGuard\t\t\t0\n20\tTwin\t\t\t0\n");
  EXPECT_THAT(GetShapeInfo().Load("Guard"), testing::ElementsAre(VString("20")));
  EXPECT_EQ(GetShapeInfo().GetObjectName(20), "Guard");
  EXPECT_EQ(m_Errors.GetTexts().size(), 3u);
}

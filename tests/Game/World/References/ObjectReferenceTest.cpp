/*
 * Checks how text references become objects or positions, and how objects become text again. One
 * fixture builds a small scene in which some keys are used twice, and several tests run tables of
 * texts and expected results through ResolveQualifiedObjectReference, FormatObjectReference or
 * ResolvePositionReference. The tests for zones and bones first add what the shared scene lacks: a
 * scene manager with a zone, and a model file with a skeleton.
 */
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/MeshFile.h"
#include "Engine/Scene/Path.h"
#include "Engine/Scene/Trigger.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/GameTest.h"

namespace
{
// A clearing with a path, a lamp and two stones.
class ObjectReferenceTest : public GameTest
{
protected:
  ObjectReferenceTest()
  {
    // The lamp and the path share a key, and so do the two stones, so the tests can tell which
    // object wins.
    m_Lamp->SetObjectKey("Place");
    m_Path->SetObjectKey("Place");
    m_Path->SetUniqueID(7);
    for (float x : {0.0f, 100.0f, 200.0f})
      m_Path->AddPathNode(std::make_unique<VisPathNode_cl>(hkvVec3(x, 0, 0)));
    m_Stone->SetObjectKey("stone");
    // This is 2 to the power of 62. An ID that is cut to 32 bits on its way would become 0.
    m_Stone->SetUniqueID(4611686018427387904);
    m_Stone->SetOrientation({90, 0, 0});
    m_SecondStone->SetObjectKey("stone");
    m_Bell->SetComponentIDText("bell");
    m_Stone->AddComponent(m_Bell);
    m_Stone->AddComponent(m_SecondBell);
    GetGame().m_Avatar = m_Avatar;
  }

  VisLightSource_cl* m_Lamp = Add<VisLightSource_cl>();
  VisPath_cl* m_Path = Add<VisPath_cl>();
  // m_Stone must stay above m_SecondStone, because members are initialised in this order and the
  // tests expect m_Stone as the first match for "stone".
  VisBaseEntity_cl* m_Stone = Spawn("VisBaseEntity_cl", {10, 0, 0});
  VisBaseEntity_cl* m_SecondStone = Spawn("VisBaseEntity_cl");
  Avatar* m_Avatar = Spawn<Avatar>({0, 0, 90});
  VisTriggerSourceComponent_cl* m_Bell = Add<VisTriggerSourceComponent_cl>();
  VisTriggerTargetComponent_cl* m_SecondBell = Add<VisTriggerTargetComponent_cl>();
};
}

TEST_F(ObjectReferenceTest, NamesObjects)
{
  // Keys ignore case, but the name "Avatar" doesn't. Text after # is a remark. After @ comes a
  // component of the object, either = and its ID text, or its exact class; a base class isn't
  // enough.
  const struct
  {
    const char* text;
    const VisTypedEngineObject_cl* object;
  } cases[] = {
      {"Avatar", m_Avatar},
      {"avatar", nullptr},
      {"7", m_Path},
      {"7#the way out", m_Path},
      {"8", nullptr},
      {"STONE", m_Stone},
      {"stone#the grey one", m_Stone},
      {"place", m_Path},  // paths have priority over lights
      {"_ConditionManager__scene", ConditionManager::GetSceneConditionManager()},
      {"_ConditionManager_nowhere", nullptr},
      {"Stage:nowhere", nullptr},
      {"Marker:1,2,3", nullptr},
      {"", nullptr},
      {nullptr, nullptr},
      {"doof", nullptr},
      {"Camera", VisRenderContext_cl::GetMainContext()->GetCamera()},
      {"stone@=bell", m_Bell},
      {"7@=bell", nullptr},
      {"stone@VisTriggerTargetComponent_cl", m_SecondBell},
      {"stone@IVObjectComponent", nullptr},
      {"@", nullptr},
  };
  // An entity now has the key "doof", and yet the table expects nullptr, so the lookup must leave
  // out this key on purpose.
  m_SecondStone->SetObjectKey("doof");
  for (const auto& test : cases)
    EXPECT_EQ(ResolveQualifiedObjectReference(test.text), test.object) << test.text;
  EXPECT_EQ(FindObject3DByKey("stone@=bell"), nullptr);
  EXPECT_EQ(FindObject3DByKey("stone"), m_Stone);
}

TEST_F(ObjectReferenceTest, WritesWhatItCanRead)
{
  // An ID is preferred to a key. A component is written behind its owner, with its ID text or else
  // its class. What can't be written, such as a component without an owner, gives an empty text.
  const struct
  {
    VisTypedEngineObject_cl* object;
    const char* text;
  } cases[] = {
      {m_Stone, "4611686018427387904"},
      {m_Lamp, "Place"},
      {m_Bell, "4611686018427387904@=bell"},
      {m_SecondBell, "4611686018427387904@VisTriggerTargetComponent_cl"},
      {ConditionManager::GetSceneConditionManager(), "_ConditionManager__scene"},
      {m_Avatar, ""},
      {Add<VisTriggerSourceComponent_cl>("lost"), ""},
      {nullptr, ""},
  };
  for (const auto& test : cases)
    EXPECT_EQ(FormatObjectReference(test.object), test.text);
  EXPECT_EQ(UniqueIDToString(m_Path), "7");
  EXPECT_EQ(UniqueIDToString(nullptr), "");
}

TEST_F(ObjectReferenceTest, FindsZonesAndTheirFlags)
{
  ZoneSceneManager manager;
  Vision::SetSceneManager(&manager);
  const VSmartPtr<ZoneResource> yard = new ZoneResource;
  // The zone is named after its file, without folder and extension. Lookups ignore case, but the
  // formatted text keeps the "Yard" of the file.
  yard->m_FileName = "Museum/Yard.zone";
  manager.AddZone(yard);
  EXPECT_EQ(ResolveObjectReference("Stage:yard"), yard);
  EXPECT_EQ(FormatObjectReference(yard), "Stage:Yard");
  EXPECT_EQ(ResolveObjectReference("Stage:typo"), nullptr);
  // A stage that doesn't exist must not be created, because it would be saved.
  EXPECT_EQ(GetStageTable().FindStage("typo"), nullptr);
  EXPECT_EQ(ResolveObjectReference("_ConditionManager_yard"), yard->GetConditionManager());
  EXPECT_EQ(FormatObjectReference(yard->GetConditionManager()), "_ConditionManager_Yard");
}

TEST_F(ObjectReferenceTest, NamesPlaces)
{
  // A path without a valid node number gives its last node, at x = 200. The stone stands at x = 10
  // and is turned by 90 degrees, so the offset (1, 2, 3) becomes (-2, 1, 3), and the marker ends
  // up at (8, 1, 3). An unreadable number counts as 0, and an unknown calculation returns its base
  // place.
  const struct
  {
    const char* text;
    hkvVec3 place;
  } cases[] = {
      {"stone", {10, 0, 0}},
      {"stone,Pivot", {10, 0, 0}},
      {"Place", {200, 0, 0}},
      {"Place,0", {0, 0, 0}},
      {"Place,1#a bend", {100, 0, 0}},
      {"Place,99", {200, 0, 0}},
      {"Place,-3", {200, 0, 0}},
      {"Marker:100,-200,50.5", {100, -200, 50.5f}},
      {"Marker:1,2,3#here,stone", {8, 1, 3}},  // rotated by 90 degrees
      {"Marker:1,2,3@yard,stone", {8, 1, 3}},
      {"Marker:1,x,3@yard", {1, 0, 3}},
      {"Marker:1,2,3,nowhere", {1, 2, 3}},
      {"Calculate:2,5|0|1,stone", {10, 5, 1}},
      {"Calculate:3,5,Marker:1,2,3", {6, 2, 3}},
      {"Calculate:9,5,stone", {10, 0, 0}},
  };
  for (const auto& test : cases)
    EXPECT_LT(ResolvePositionReference(test.text).GetDistanceTo(test.place), 0.001f) << test.text;

  // 100000 nested calculations. The resolver must give up with an unset position instead of
  // exhausting the stack, although the innermost reference exists.
  const std::string endless = [] {
    std::string text;
    for (int i = 0; i < 100000; ++i)
      text += "Calculate:2,1,";
    return text + "Avatar";
  }();
  for (const char* text : {"nowhere", "", "stone,Tail", "Marker:1,2", "Calculate:2,Avatar", endless.c_str()})
    EXPECT_TRUE(ResolvePositionReference(text).IsUnset()) << std::string_view(text).substr(0, 20);
}

TEST_F(ObjectReferenceTest, NamesBonesAndTheGround)
{
  // Makes a floor at the origin, and a model with a head.
  VMeshData model;
  model.boundingBox = {{-50, -50, 0}, {50, 50, 0}};
  for (const hkvVec3& corner : {hkvVec3(-50, -50, 0), hkvVec3(50, -50, 0), hkvVec3(0, 50, 0)})
    model.vertices.push_back({corner, {0, 0, 1}, {1, 0, 0, 1}, {}});
  model.indices = {0, 1, 2};
  model.submeshes.emplace_back().indexCount = 3;
  // Bones are placed relative to their parents, so the head is at 90 + 70 = 160. With the figure
  // at a height of 200, that makes 290 for the hips and 360 for the head.
  model.skeleton.bones = {{"Hips", -1, {0, 0, 90}, {}, 0}, {"Head", 0, {0, 0, 70}, {}, 0}};
  model.boneWeights.resize(3);
  const std::vector<uint8_t> file = MakeMeshFile(model);
  m_Data.Write("figure.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  LoadObjects(
      "<Object class='VisStaticMeshInstance_cl' id='50' model='figure.model'/>"
      "<Object class='VisBaseEntity_cl' id='51' key='figure' model='figure.model' pos='5/0/200'/>");

  // Without a part, the figure's head is meant. Calculate:1 looks for the ground below: the marker
  // at 1200 lands on the figure's flat mesh at 200, and where nothing is below, the place stays as
  // it is.
  const struct
  {
    const char* text;
    hkvVec3 place;
  } cases[] = {
      {"figure", {5, 0, 360}},
      {"figure,Hips#comment", {5, 0, 290}},
      {"figure,Pivot", {5, 0, 200}},
      {"Calculate:1,,figure", {5, 0, 0}},  // not on top of itself
      {"Calculate:1,,Marker:0,0,1200", {0, 0, 200}},
      {"Calculate:1,,Marker:900,0,500", {900, 0, 500}},
  };
  for (const auto& test : cases)
    EXPECT_LT(ResolvePositionReference(test.text).GetDistanceTo(test.place), 0.001f) << test.text;
  // Names of bones are case-sensitive, unlike keys.
  EXPECT_TRUE(ResolvePositionReference("figure,head").IsUnset());
}

TEST_F(ObjectReferenceTest, ListsEntitiesAndLightsByKey)
{
  std::vector<VisBaseEntity_cl*> entities;
  EXPECT_EQ(FindObjectsByKey("STONE", &entities), m_Stone);
  EXPECT_EQ(entities, (std::vector{m_Stone, m_SecondStone}));
  EXPECT_EQ(FindObjectsByKey("Place"), nullptr);
  EXPECT_EQ(FindEntitiesByObjectKey(nullptr, "place"), m_Lamp);
}

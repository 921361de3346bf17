/*
 * Checks how the objects of a zone file come to life, from their XML to their first moment in the
 * game. The test classes write down what happens to them: a door appends each callback to its
 * story, a lock keeps the code it had when attached, and a route collects its nodes' names. The
 * fixture writes a file and loads it into one zone, either in one go or step by step with frames
 * in between. Objects have to be disposed between loads, since their IDs are looked up globally.
 */
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Path.h"
#include "Engine/Scene/Trigger.h"
#include "tests/Support/SceneFixture.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>

namespace
{
constinit VModule TestModule("Test");

// A door like those of the game: with values that only files set, a link to its other wing and a trigger.
class TestDoor : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  // Each door brings this component along, so a file that lists a component with the same ID meets
  // one that already exists.
  TestDoor() { AddComponent(new VisTriggerTargetComponent_cl("Trigger Door")); }
  static void BuildVarList(VARIABLE_LIST& list)
  {
    VisBaseEntity_BuildVarList(list);
    // The defaults here differ from the member initializers (Rotating against Moving, 1.5 against
    // 0), so a test can tell which of them counts when a file leaves a value out.
    list.Add<&TestDoor::m_Kind>("Kind", "Rotating", "", "Moving/Rotating");
    list.Add<&TestDoor::m_OpenTime>("OpenTime", "1.5");
    list.Add<&TestDoor::m_DebugSkip>("DebugSkip", "TRUE");
  }
  void Serialize(VArchive& archive) override
  {
    VisBaseEntity_cl::Serialize(archive);
    archive.Exchange(m_Kind, m_OpenTime);
    archive.ExchangeReference(m_OtherWing);
    // The other wing's position is read in the middle of loading, so the story proves that the
    // linked object already exists and stands in its place.
    if (archive.IsLoading())
      m_Story += m_OtherWing ? "found wing at " + std::to_string(int(m_OtherWing->GetPosition().x)) + ", " : "alone, ";
  }
  // What paramA points to depends on the message: a list to add to for VAEL_MSG_LIST_LINKS, one
  // link for the other two. The static_cast on linking relies on the question before it, which
  // allows only doors.
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    // Converted before the message is known, so it may be used only in the branches where paramA
    // is a link.
    auto* link = reinterpret_cast<ObjectLink*>(paramA);
    if (id == VAEL_MSG_LIST_LINKS)
      reinterpret_cast<std::vector<ObjectLink>*>(paramA)->push_back({"Other wing", "OtherWing"});
    else if (id == VAEL_MSG_MAY_LINK)
      link->isAllowed = VCast<TestDoor>(link->target) != nullptr;
    else if (id == VAEL_MSG_LINKED)
      m_OtherWing = static_cast<TestDoor*>(link->target);
    VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
  }
  // The number of parts shows which components are attached by the time this is called.
  void OnSerialized() override { m_Story += "with " + std::to_string(GetComponents().GetCount()) + " parts, "; }
  // Returns true as long as there may be more to do. Starting from 2, two calls prepare and return
  // true, and the third returns false.
  bool PrepareSome() override
  {
    if (m_PreparationsLeft > 0)
      m_Story += "prepares, ";
    return m_PreparationsLeft-- > 0;
  }
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { m_Story += "reads, "; }
  // "lives" is the last word of a finished door's story, and the stepwise test looks for just
  // that.
  void InitFunction() override
  {
    VisBaseEntity_cl::InitFunction();
    m_Story += "lives";
  }

  enum class Kind : int32_t
  {
    Moving,
    Rotating
  } m_Kind = Kind::Moving;
  float m_OpenTime = 0.0f;
  bool m_DebugSkip = false;  // a test value for editors, which is not archived
  VWeakPtr<TestDoor> m_OtherWing;
  int m_PreparationsLeft = 2;
  std::string m_Story;
};

class TestLock : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  static void BuildVarList(VARIABLE_LIST& list)
  {
    IVObjectComponent_BuildVarList(list);
    list.Add<&TestLock::m_Code>("Code", "7");
  }
  void Serialize(VArchive& archive) override
  {
    IVObjectComponent::Serialize(archive);
    archive.Exchange(m_Code);
  }
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override
  {
    // The text is filled in even if the lock fits; it counts only when the answer is false.
    errorText += "Only doors have locks.";
    return object->IsOfType(TestDoor::s_Type) && IVObjectComponent::CanAttachToObject(object, errorText);
  }
  void SetOwner(VisTypedEngineObject_cl* owner) override
  {
    IVObjectComponent::SetOwner(owner);
    // Keeps the code as it is at the moment of attaching. A null owner means detaching and leaves
    // the kept value alone.
    m_CodeWhenAttached = owner ? m_Code : m_CodeWhenAttached;
  }

  int m_Code = 0;
  int m_CodeWhenAttached = 0;
};

// A path whose nodes have names.
class TestRoute : public VisPath_cl
{
  V_DECLARE_CLASS

public:
  // Returning false says that the class doesn't know the name. The node's index goes before the
  // text, so "gate" at node 0 becomes "0gate".
  bool SetNodeVariable(VisPathNode_cl& node, const char* name, const char* text) override
  {
    if (std::string_view(name) != "stop")
      return false;
    m_Stops += std::to_string(node.GetIndex()) + text;
    return true;
  }
  void Serialize(VArchive& archive) override
  {
    VisPath_cl::Serialize(archive);
    archive.Exchange(m_Stops);
  }

  VString m_Stops;
};

V_DEFINE_CLASS(TestDoor, VisBaseEntity_cl, TestModule);
V_DEFINE_CLASS(TestLock, IVObjectComponent, TestModule);
V_DEFINE_CLASS(TestRoute, VisPath_cl, TestModule);
V_REGISTER_VARIABLES(TestDoor, BuildVarList, "Door");
V_REGISTER_VARIABLES(TestLock, BuildVarList, "Lock");
}

// A data directory with one zone file.
class SceneLoaderTest : public SceneFixture
{
protected:
  SceneLoaderTest()
  {
    Vision::RegisterModule(&TestModule);
    Vision::File.AddDataDirectory(m_Folder.GetPath());
  }
  ~SceneLoaderTest() override
  {
    // The objects go first, while the zone and the data directory are still there.
    DisposeAll();
    Vision::File.RemoveDataDirectory(m_Folder.GetPath());
  }

  void DisposeAll()
  {
    // Disposing an object takes it off the zone's list, so the loop takes the front one again and
    // again instead of walking along a list that changes.
    while (!m_Zone->GetObjects().empty())
      m_Zone->GetObjects().front()->DisposeObject();
  }
  void Write(std::string_view objects)
  {
    m_Folder.Write("yard.zone",
                   "<ZoneObjects version=\"1\" zone=\"yard\">\n" + std::string(objects) + "</ZoneObjects>");
  }
  // Loads the whole file in one go. The list of loaded objects is copied, as the loader ends with
  // this method.
  void Load(std::string_view objects, std::set<int64_t> leftOut = {})
  {
    Write(objects);
    VObjectLoader loader("yard.zone", m_Zone, std::move(leftOut));
    loader.CreateAllObjects();
    m_Loaded = loader.GetObjects();
  }
  // Finds an object by its ID wherever it lives, not only in the test's zone, and gives null if
  // there is none.
  template <typename T>
  static T* Get(int64_t id)
  {
    return VCast<T>(VisTypedEngineObject_cl::GetObjectByUniqueID(id));
  }

  TempFolder m_Folder;
  VSmartPtr<VisZoneResource_cl> m_Zone = new VisZoneResource_cl;
  std::vector<VObjectLoader::LoadedObject> m_Loaded;
};

TEST_F(SceneLoaderTest, GivesObjectsTheirPlaceThenTheirDataThenTheirLife)
{
  // The two doors link to each other, so one of the links points forward in the file. Both can be
  // found only if every object is created and placed before any object reads its data.
  Load(R"(<Layer name="yard">
    <Object class="TestDoor" id="1" key="left" pos="100/0/0" ori="90/0/0" scale="1/1/2">
      <P n="Kind" v="Moving"/><Link id="OtherWing" to="2"/>
      <Component class="TestLock" cid="old"><P n="Code" v="42"/></Component>
      <Component class="VisTriggerTargetComponent_cl" cid="Trigger Door"/>
    </Object>
    </Layer><Layer name="yard_child_alarm">
    <Object class="TestDoor" id="2" pos="200/0/0"><Link id="OtherWing" to="1"/>
      <Object class="VisObject3D_cl" id="3" pos="250/0/0"/>
    </Object></Layer>)");

  ASSERT_EQ(m_Loaded.size(), 3u);
  EXPECT_EQ(m_Loaded[0].childLayer, "");
  // The layer's name without the zone's name and "_child_" is the child layer; the nested object 3
  // belongs to the layer around it.
  EXPECT_EQ(m_Loaded[2].childLayer, "alarm");
  TestDoor* left = Get<TestDoor>(1);
  // Two parts, not three: the lock is new, but the listed trigger target is the one that the
  // constructor made.
  EXPECT_EQ(left->m_Story, "found wing at 200, with 2 parts, prepares, prepares, reads, lives");
  EXPECT_EQ(Get<TestDoor>(2)->m_Story, "found wing at 100, with 1 parts, prepares, prepares, reads, lives");
  EXPECT_TRUE(left->HasObjectKey("LEFT", true));
  EXPECT_EQ(left->GetParentZone(), m_Zone);
  ExpectNear(left->GetDirection(), {0, 1, 0});
  EXPECT_EQ(left->GetScaling(), hkvVec3(1, 1, 2));
  EXPECT_EQ(left->m_Kind, TestDoor::Kind::Moving);
  EXPECT_EQ(left->m_OpenTime, 1.5f) << "files leave out what has the default of the variable, not of the constructor";
  EXPECT_FALSE(left->m_DebugSkip) << "only what the class keeps in archives";

  const TestLock* lock = left->FindComponent<TestLock>();
  EXPECT_EQ(lock->GetComponentIDText(), "old");
  // 42 instead of 0 shows that the lock had read its data before it was attached.
  EXPECT_EQ(lock->m_CodeWhenAttached, 42);
  EXPECT_EQ(Get<VisObject3D_cl>(3)->GetParent(), Get<TestDoor>(2));
  // Positions in files are those in the world: the child stays at 250 and isn't moved by its
  // parent's 200.
  ExpectNear(Get<VisObject3D_cl>(3)->GetPosition(), {250, 0, 0});
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(SceneLoaderTest, LinksTriggersAndMakesTheirMissingEnds)
{
  // The first door has no trigger source and the second no target called "Ring". Both are made
  // while linking, so the second door ends up with two components.
  Load(R"(<Object class="TestDoor" id="1"><Trigger source="OnTriggered" to="2" target="Trigger Door"/>
                                          <Trigger source="OnTriggered" to="2" target="Ring"/></Object>
          <Object class="TestDoor" id="2"/>)");
  const auto* source = Get<TestDoor>(1)->FindComponent<VisTriggerSourceComponent_cl>();
  ASSERT_EQ(source->GetTargetCount(), 2);
  EXPECT_EQ(source->GetTarget(0), Get<TestDoor>(2)->FindComponent<VisTriggerTargetComponent_cl>());
  EXPECT_EQ(source->GetTarget(1)->GetComponentIDText(), "Ring");
  EXPECT_EQ(Get<TestDoor>(2)->GetComponents().GetCount(), 2);
}

TEST_F(SceneLoaderTest, ReadsPathsWithWhatTheirClassKnowsOfNodes)
{
  Load(R"(<Object class="TestRoute" id="1" pos="100/0/0" closed="1">
            <Node pos="0/0/0" stop="gate"/><Node pos="400/0/0" in="-50/0/0" out="0/50/0" type="1"/></Object>)");
  const auto* path = Get<TestRoute>(1);
  ASSERT_EQ(path->GetPathNodeCount(), 3) << "closed paths end where they began";
  // The node comes back as written, without the path's own 100 added.
  EXPECT_EQ(path->GetPathNode(0)->GetPosition(), hkvVec3());
  EXPECT_EQ(path->GetPathNode(1)->GetType(), VPathNodeType::Curved);
  // Control vector 1 is the one that leads out of the node.
  EXPECT_EQ(path->GetPathNode(1)->GetControlVector(1), hkvVec3(0, 50, 0));
  EXPECT_EQ(path->m_Stops, "0gate");
}

TEST_F(SceneLoaderTest, LeavesOutWhatIsGoneOrLivesElsewhere)
{
  // Leaving out object 1 also leaves out its child, so only door 3 is loaded. Its link and trigger
  // to the missing door end in nothing without a warning, unlike those to an ID that the file
  // doesn't know.
  Load(R"(<Object class="TestDoor" id="1"><Object class="VisObject3D_cl" id="2"/></Object>
          <Object class="TestDoor" id="3"><Link id="OtherWing" to="1"/>
                                          <Trigger source="a" to="1" target="b"/></Object>)",
       {1});
  EXPECT_EQ(m_Loaded.size(), 1u);
  EXPECT_EQ(Get<TestDoor>(3)->m_OtherWing.Get(), nullptr);
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(SceneLoaderTest, OneBadItemCostsOneWarningWithItsLine)
{
  // Lives outside the zone with an ID of its own. Cases below link to it although it is no door,
  // or try to take its ID.
  const VSmartPtr<VisObject3D_cl> living = Add<VisObject3D_cl>();
  living->SetUniqueID(77);
  // Each item is put inside door 1, so it can be a part of the door or an object nested in it.
  // "1e999" is written like a number but is beyond the range of a float, so it is refused like a
  // word.
  const struct
  {
    const char* item;  // part of a door, or an object beside it
    const char* warning;
  } cases[] = {
      {R"(<P n="OpenTme" v="2"/>)", "OpenTme"},
      {R"(<P n="OpenTime" v="soon"/>)", "'soon'"},
      {R"(<P n="OpenTime" v="1e999"/>)", "'1e999'"},
      {R"(<P n="Kind" v="Sideways"/>)", "'Sideways'"},
      {R"(<P v="2"/>)", "without n"},
      {R"(<Link id="Friend" to="1"/>)", "Friend"},
      {R"(<Link id="OtherWing" to="99"/>)", "99"},
      {R"(<Link id="OtherWing" to="77"/>)", "VisObject3D_cl"},
      {R"(<Link id="OtherWing" to="first"/>)", "'first'"},
      {R"(<Trigger source="a" to="99" target="b"/>)", "99"},
      {R"(<Component class="TestLook"/>)", "'TestLook'"},
      {R"(<Component class="TestDoor"/>)", "'TestDoor'"},
      {R"(<Node pos="1/2/3"/>)", "Node"},
      {R"(<Color/>)", "Color"},
      {R"(<Object class="TestLock" id="5"/>)", "'TestLock'"},
      {R"(<Object class="TestDor" id="5"><Object class="VisObject3D_cl" id="6"/></Object>)", "'TestDor'"},
      {R"(<Object class="VisObject3D_cl"/>)", "without an ID"},
      {R"(<Object class="VisObject3D_cl" id="1"/>)", "ID 1"},
      {R"(<Object class="VisObject3D_cl" id="77"/>)", "ID 77"},
      {R"(<Object class="VisObject3D_cl" id="5" pos="1/2"/>)", "'1/2'"},
      {R"(<Object class="VisObject3D_cl" id="5" rot="1/0/0/1/0/0/1/0/0"/>)", "'1/0/0/1"},
      {R"(<Object class="VisObject3D_cl" id="5" color="1"/>)", "color"},
      {R"(<Object class="VisBaseEntity_cl" id="5" model="gone.model"/>)", "'gone.model'"},
      {R"(<Object class="VisObject3D_cl" id="5"><Component class="TestLock"/></Object>)", "Only doors"},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.item);
    m_Errors.Forget();
    Load(std::string("<Object class=\"TestDoor\" id=\"1\">\n") + test.item + "\n<P n=\"OpenTime\" v=\"3\"/></Object>");
    ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("yard.zone:3: ")) << m_Errors.GetTexts()[0].AsChar();
    EXPECT_TRUE(m_Errors.GetTexts()[0].Contains(test.warning)) << m_Errors.GetTexts()[0].AsChar();
    ASSERT_TRUE(Get<TestDoor>(1)) << "the rest is there";
    EXPECT_EQ(Get<TestDoor>(1)->m_OpenTime, 3.0f);
    // The ID must still lead to the old object, not to a newcomer from the file.
    EXPECT_EQ(Get<VisObject3D_cl>(77), living);
    // Otherwise door 1 of the next case would clash with the one from this case and cause a second
    // warning.
    DisposeAll();
  }
}

TEST_F(SceneLoaderTest, AFileThatCannotBeReadIsAnEmptyZone)
{
  // Empty, cut off, with another root and with another version: each of them costs one error and
  // still ends as Loaded, so whoever waits for the zone isn't kept waiting.
  for (const char* content :
       {"", "<ZoneObjects", "<Scene/>", R"(<ZoneObjects version="2"><Object class="TestDoor" id="1"/></ZoneObjects>)"})
  {
    SCOPED_TRACE(content);
    m_Errors.Forget();
    m_Folder.Write("yard.zone", content);
    VObjectLoader loader("yard.zone", m_Zone);
    loader.CreateAllObjects();
    EXPECT_EQ(loader.GetProgress(), VZoneProgress::Loaded);
    EXPECT_TRUE(loader.GetObjects().empty());
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
  }
}

// The game continues between the steps of the loader. It must not see unfinished objects, and may remove any object.
TEST_F(SceneLoaderTest, TheGameGoesOnBetweenSteps)
{
  std::string objects;
  for (int i = 1; i <= 20; ++i)
    objects += "<Object class=\"TestDoor\" id=\"" + std::to_string(i) + "\"><Component class=\"TestLock\"/></Object>";
  Write(objects);
  VObjectLoader loader("yard.zone", m_Zone);
  int stepCount = 0;
  // With 0.0 a call returns after very little work; creating the twenty doors takes more than a
  // hundred of them, with a frame between each two.
  while (loader.CreateSomeObjects(0.0))
  {
    // Every ninth step removes a door: step 9 takes door 2, step 18 door 3. The door may not exist
    // yet, hence the check for null.
    if (loader.GetProgress() == VZoneProgress::CreatingObjects && ++stepCount % 9 == 0)
    {
      if (TestDoor* door = Get<TestDoor>(1 + stepCount / 9))
        door->DisposeObject();
    }
    // The zone has to show the loader's progress before the frame runs, as the frame works with
    // the zone as it finds it.
    m_Zone->m_Progress = loader.GetProgress();
    RunFrame();
  }
  EXPECT_GT(stepCount, 100);
  for (const VObjectLoader::LoadedObject& loaded : loader.GetObjects())
  {
    // Each pointer is used without a check, so the list may hold only doors that are still there.
    // Having "lives" at the end means that nothing was called on them after they began.
    EXPECT_TRUE(static_cast<TestDoor*>(loaded.object.Get())->m_Story.ends_with("lives"));
    EXPECT_EQ(loaded.object->FindComponent<TestLock>()->m_Code, 7);
  }
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(SceneLoaderTest, ThePlayerMayLeaveWhileAZoneLoads)
{
  Write(R"(<Object class="TestDoor" id="1"/><Object class="TestDoor" id="2"/>)");
  {
    // A loader may go away before its first step.
    VObjectLoader loader("yard.zone", m_Zone);
  }
  {
    VObjectLoader loader("yard.zone", m_Zone);
    // Stops as soon as the first door exists, so the loader goes away halfway and the second door
    // is never made. The first one already belongs to the zone and stays there.
    while (!Get<TestDoor>(1))
      loader.CreateSomeObjects(0.0);
  }
  EXPECT_EQ(m_Zone->GetObjects().size(), 1u) << "goes with the zone";
}

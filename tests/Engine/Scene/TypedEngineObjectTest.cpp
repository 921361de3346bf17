/*
 * Checks the life, lookup, messages and copying of engine objects and their components. Lamps note
 * what they still own while they leave the scene and count how many were deleted; glows are
 * components that note messages and carry a value and a weak link through archives. An object goes
 * in two steps: DisposeObject takes it out of the scene at once, and it is deleted later, when
 * nothing holds it any more. Lamps that a test creates besides the fixture's own have to be
 * disposed by the test.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"

#include <functional>

#include <gtest/gtest.h>

namespace
{
constinit VModule TypedEngineObjectTestModule("Test");

class Lamp : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  // The scene now holds a reference of its own, so a lamp outlives the pointers of the test until
  // it is disposed, unless it is marked as disposable.
  Lamp() { HoldInScene(); }
  ~Lamp() override { ++s_DeletedCount; }
  // The words record the order of leaving: the components must still be there in OnDispose and be
  // gone by LeaveScene.
  void OnDispose() override { m_Story += GetComponents().GetCount() > 0 ? "whole " : "bare "; }
  void LeaveScene() override { m_Story += GetComponents().GetCount() > 0 ? "not bare" : "gone"; }

  std::string m_Story;
  static inline int s_DeletedCount = 0;
};

class Glow : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  // The same code reads and writes, so the order of these calls is the layout of the archive. The
  // last message and the hook are not part of it.
  void Serialize(VArchive& archive) override
  {
    IVObjectComponent::Serialize(archive);
    archive.Exchange(m_Strength);
    archive.ExchangeReference(m_Partner);
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    // Noted before the hook runs, as the hook may remove components or add new ones while the
    // message is still on its way.
    m_LastMessage = id;
    if (m_OnMessage)
      m_OnMessage();
    IVObjectComponent::MessageFunction(id, paramA, paramB);
  }
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override
  {
    if (!IVObjectComponent::CanAttachToObject(object, errorText))
      return false;
    // The text is added for lamps too, and they still accept the component, so the return value
    // alone decides.
    errorText += "Only lamps glow.";
    return object->IsOfType(Lamp::s_Type);
  }

  int m_Strength = 0;
  VWeakPtr<Lamp> m_Partner;
  int m_LastMessage = 0;
  std::function<void()> m_OnMessage;
};

class BrightGlow : public Glow
{
  V_DECLARE_CLASS
};

// Creates its own glow component.
class NightLamp : public Lamp
{
  V_DECLARE_CLASS

public:
  NightLamp()
  {
    // A copy runs this constructor as well and so has a glow before anything is read. The mark
    // keeps the archive from adding a second one.
    m_Glow->SetMadeByCode(true);
    AddComponent(m_Glow);
  }

  // Initialized before the constructor's body runs, so it can be attached there.
  Glow* m_Glow = new Glow;
};

V_DEFINE_CLASS(Lamp, VisTypedEngineObject_cl, TypedEngineObjectTestModule);
V_DEFINE_CLASS(Glow, IVObjectComponent, TypedEngineObjectTestModule);
V_DEFINE_CLASS(BrightGlow, Glow, TypedEngineObjectTestModule);
V_DEFINE_CLASS(NightLamp, Lamp, TypedEngineObjectTestModule);

class TypedEngineObjectTest : public testing::Test
{
protected:
  TypedEngineObjectTest()
  {
    Vision::RegisterModule(&TypedEngineObjectTestModule);
    // The lamp that a previous test still held is deleted along with its fixture and raises the
    // static count, so each test starts again from zero.
    Lamp::s_DeletedCount = 0;
  }
  ~TypedEngineObjectTest() override
  {
    // Letting go of the pointer would not be enough, because the scene holds the lamp as well.
    // Disposed objects are freed while the module of their classes is still registered.
    m_Lamp->DisposeObject();
    VisTypedEngineObject_cl::FreeDisposedObjects();
    Vision::UnregisterModule(&TypedEngineObjectTestModule);
  }

  template <typename Component = Glow>
  Component* AddGlow()
  {
    Component* glow = new Component;
    EXPECT_TRUE(m_Lamp->AddComponent(glow));
    return glow;
  }

  // Writes the object to an archive, and returns the object that is read from it.
  VSmartPtr<VTypedObject> Copy(VTypedObject* object)
  {
    VClipboard clipboard("test");
    {
      // The writing archive and its stream must be closed before the same entry is opened for
      // reading.
      const std::unique_ptr<IVFileOutStream> stream = clipboard.OpenForWriting("copy");
      VArchive archive("copy", stream.get());
      archive.WriteObject(object);
    }
    const std::unique_ptr<IVFileInStream> stream = clipboard.OpenForReading("copy");
    VArchive archive("copy", stream.get());
    return archive.ReadObject();
  }

  VSmartPtr<Lamp> m_Lamp = new Lamp;
};
}

TEST_F(TypedEngineObjectTest, DisposedObjectsLeaveTheWorldButStayWhileTheyAreHeld)
{
  m_Lamp->SetUniqueID(7);
  m_Lamp->SetObjectKey("lamp");
  const VWeakPtr<Lamp> link(m_Lamp);
  Glow* glow = AddGlow();
  // Keeps the glow alive after its lamp has given it up, so that its owner can still be asked for.
  const VSmartPtr<Glow> heldGlow = glow;

  m_Lamp->DisposeObject();
  // Disposing twice must not tell the story twice.
  m_Lamp->DisposeObject();
  EXPECT_EQ(m_Lamp->m_Story, "whole gone");
  EXPECT_EQ(glow->GetOwner(), nullptr);
  EXPECT_EQ(VisTypedEngineObject_cl::GetObjectByUniqueID(7), nullptr);
  EXPECT_TRUE(VisTypedEngineObject_cl::GetObjectsByKey("lamp").empty());
  EXPECT_FALSE(link);
  EXPECT_EQ(m_Lamp->GetUniqueID(), 7) << "still readable";

  VisTypedEngineObject_cl::FreeDisposedObjects();
  EXPECT_EQ(Lamp::s_DeletedCount, 0);
  // The pass above had to spare the lamp because this pointer held it. Replacing the pointer drops
  // the last reference and deletes the lamp without another pass.
  m_Lamp = new Lamp;
  EXPECT_EQ(Lamp::s_DeletedCount, 1);
}

TEST_F(TypedEngineObjectTest, DisposableObjectsGoWhenOnlyTheSceneHoldsThem)
{
  VSmartPtr<Lamp> lasting = new Lamp;
  VSmartPtr<Lamp> disposable = new Lamp;
  disposable->SetDisposable(true);
  // A plain pointer is enough here, since the scene goes on holding a lamp that is not disposable.
  Lamp* rest = lasting;
  disposable = nullptr;
  lasting = nullptr;
  // Dropping the last outside pointer deletes neither lamp at once. The next pass removes the
  // disposable one and leaves the other.
  EXPECT_EQ(Lamp::s_DeletedCount, 0) << "never inside the pass";
  VisTypedEngineObject_cl::FreeDisposedObjects();
  EXPECT_EQ(Lamp::s_DeletedCount, 1);
  rest->DisposeObject();
}

TEST_F(TypedEngineObjectTest, ObjectsAreFoundByIDAndKey)
{
  const VSmartPtr<Lamp> other = new Lamp;
  other->SetObjectKey("LAMP");
  m_Lamp->SetObjectKey("lamp");
  // The fixture's lamp is older, although it gets its key last. The result follows the age of the
  // objects and ignores case.
  const std::vector<VisTypedEngineObject_cl*> byAge = {m_Lamp, other};
  EXPECT_EQ(VisTypedEngineObject_cl::GetObjectsByKey("Lamp"), byAge);
  EXPECT_TRUE(other->HasObjectKey("lamp", true));
  EXPECT_FALSE(other->HasObjectKey("lamp", false));
  EXPECT_FALSE(other->HasObjectKey("", true));

  m_Lamp->SetUniqueID(5);
  other->SetUniqueID(5);
  EXPECT_EQ(VisTypedEngineObject_cl::GetObjectByUniqueID(5), other) << "the last one wins";
  // The ID 5 belongs to the other lamp by now, so giving it up here must not remove that entry.
  // Zero means having no ID and finds nothing.
  m_Lamp->SetUniqueID(0);
  EXPECT_EQ(VisTypedEngineObject_cl::GetObjectByUniqueID(5), other);
  EXPECT_EQ(VisTypedEngineObject_cl::GetObjectByUniqueID(0), nullptr);
  other->DisposeObject();
}

TEST_F(TypedEngineObjectTest, ComponentsAreFoundByClassAndRefuseOthers)
{
  Glow* bright = AddGlow<BrightGlow>();
  Glow* glow = AddGlow();
  // A search by class also accepts derived classes and returns the first match, the bright glow.
  // The exact search passes over it.
  EXPECT_EQ(m_Lamp->FindComponent<Glow>(), bright);
  EXPECT_EQ(m_Lamp->FindExactComponent<Glow>(), glow);

  const VSmartPtr<Lamp> other = new Lamp;
  EXPECT_FALSE(other->AddComponent(glow)) << "belongs to the first lamp";
  EXPECT_TRUE(m_Lamp->RemoveComponent(glow));
  EXPECT_FALSE(m_Lamp->RemoveComponent(glow));
  EXPECT_TRUE(other->AddComponent(glow));
  // A component can own components too, but CanAttachToObject accepts only lamps.
  EXPECT_FALSE(bright->AddComponent(new Glow)) << "no lamp";
  other->DisposeObject();

  EXPECT_TRUE(bright->SetVariable("ComponentID", "reading lamp"));
  // The text is turned into a number by registering it, and the same text gives the same number
  // each time.
  EXPECT_EQ(bright->GetComponentID(), IVObjectComponent::RegisterStringID("reading lamp"));
  EXPECT_STREQ(IVObjectComponent::GetIDString(bright->GetComponentID()), "reading lamp");
}

TEST_F(TypedEngineObjectTest, MessagesReachComponentsThatComeAndGo)
{
  Glow* first = AddGlow();
  Glow* second = AddGlow();
  Glow* third = AddGlow();
  Glow* late = nullptr;
  // The first glow changes the list while the message goes round. The second is removed before its
  // turn and gets nothing, while the new one at the end is still reached. Three glows less two
  // plus one leaves two.
  first->m_OnMessage = [&] {
    m_Lamp->RemoveComponent(first);
    m_Lamp->RemoveComponent(second);
    late = AddGlow();
  };
  VisGame_cl::SendMsg(m_Lamp, VAEL_MSG_TRIGGER);
  EXPECT_EQ(second->m_LastMessage, 0);
  EXPECT_EQ(third->m_LastMessage, VAEL_MSG_TRIGGER);
  EXPECT_EQ(late->m_LastMessage, VAEL_MSG_TRIGGER);
  EXPECT_EQ(m_Lamp->GetComponents().GetCount(), 2);

  VisGame_cl::SendMsg(m_Lamp, VAEL_MSG_SAVE_STATE);
  // This message is not passed on to components, so the glow still shows the earlier one.
  EXPECT_EQ(third->m_LastMessage, VAEL_MSG_TRIGGER);
  // A message to nobody is ignored.
  VisGame_cl::SendMsg(nullptr, VAEL_MSG_TRIGGER);
}

TEST_F(TypedEngineObjectTest, CopiesBringTheirComponents)
{
  m_Lamp->SetUniqueID(9);
  m_Lamp->SetObjectKey("lamp");
  for (int strength : {3, 4})
    AddGlow()->m_Strength = strength;
  // A component made by code is left out of the archive, so the copy has only the strengths 3 and
  // 4, in their old order.
  AddGlow()->SetMadeByCode(true);

  const VSmartPtr<VTypedObject> object = Copy(m_Lamp);
  Lamp* copy = VCast<Lamp>(object.Get());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetObjectKey(), "lamp");
  EXPECT_EQ(copy->GetUniqueID(), 9);
  std::vector<int> strengths;
  for (IVObjectComponent* component : copy->GetComponents())
    strengths.push_back(VCast<Glow>(component)->m_Strength);
  EXPECT_EQ(strengths, (std::vector<int>{3, 4}));
  copy->DisposeObject();
}

TEST_F(TypedEngineObjectTest, CopiesPointAtThemselvesAndAtTheSameNeighbours)
{
  const VSmartPtr<Lamp> neighbour = new Lamp;
  neighbour->SetUniqueID(11);
  // A link to the copied lamp itself has to lead to the copy. The neighbour is not copied, so a
  // link to it has to lead to the same neighbour as before.
  AddGlow()->m_Partner = m_Lamp.Get();
  AddGlow<BrightGlow>()->m_Partner = neighbour.Get();

  const VSmartPtr<VTypedObject> object = Copy(m_Lamp);
  Lamp* copy = VCast<Lamp>(object.Get());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->FindExactComponent<Glow>()->m_Partner.Get(), copy);
  EXPECT_EQ(copy->FindExactComponent<BrightGlow>()->m_Partner.Get(), neighbour);
  copy->DisposeObject();
  neighbour->DisposeObject();
}

TEST_F(TypedEngineObjectTest, ComponentsOfTheConstructorAreFilledNotDoubled)
{
  const VSmartPtr<NightLamp> lamp = new NightLamp;
  lamp->m_Glow->m_Strength = 5;
  // This has the glow's data written although it was made by code. On loading, the strength of 5
  // goes into the glow that the copy's constructor has made, and the count stays at one.
  lamp->m_Glow->SetFromSceneFile();
  const VSmartPtr<VTypedObject> object = Copy(lamp);
  NightLamp* copy = VCast<NightLamp>(object.Get());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetComponents().GetCount(), 1);
  EXPECT_EQ(copy->m_Glow->m_Strength, 5);
  copy->DisposeObject();
  lamp->DisposeObject();
}

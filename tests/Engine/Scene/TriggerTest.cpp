/*
 * Checks how trigger sources set off their targets, and how a trigger box notices entities that
 * cross its border. Bells receive the triggers: each message adds the ID of its target to the
 * bell's story, which the tests compare with the expected order. The box tests link four sources
 * of the box to targets of a single bell, move an entity and run frames to collect the events. The
 * special entity and its teleport flag are shared by all boxes, so the fixture resets them after
 * each test.
 */
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Trigger.h"
#include "tests/Support/SceneFixture.h"

#include <functional>

namespace
{
constinit VModule TriggerTestModule("Test");

// Records which of its targets have been triggered.
class Bell : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
    if (id != VAEL_MSG_TRIGGER)
      return;
    // The message carries the target component as an integer in paramB, and its ID tells which of
    // the bell's targets was set off.
    m_Story += reinterpret_cast<VisTriggerTargetComponent_cl*>(paramB)->GetComponentIDText().AsChar();
    // The hook runs while the source is still going through its targets, so a test can change
    // links or trigger again in the middle of a round.
    if (m_OnRing)
      m_OnRing();
  }
  VisTriggerTargetComponent_cl* AddTarget(const char* id)
  {
    auto* target = new VisTriggerTargetComponent_cl(id);
    AddComponent(target);
    return target;
  }
  VisTriggerSourceComponent_cl* AddSource()
  {
    auto* source = new VisTriggerSourceComponent_cl("OnTriggered");
    AddComponent(source);
    return source;
  }

  std::string m_Story;
  std::function<void()> m_OnRing;
};

V_DEFINE_CLASS(Bell, VisBaseEntity_cl, TriggerTestModule);

class TriggerTest : public SceneFixture
{
protected:
  ~TriggerTest() override
  {
    // Both settings are static and would carry over into the next test. This destructor runs
    // before that of SceneFixture, so the box class lets go of the avatar first.
    TriggerBoxEntity_cl::SetSpecialEntity(nullptr);
    TriggerBoxEntity_cl::SetSpecialEntityTeleporting(0);
  }
};

// A box around the origin that rings a bell for each of its events. The letters a and o mean avatar and object, in
// upper case for entering and in lower case for leaving.
class TriggerBoxTest : public TriggerTest
{
protected:
  TriggerBoxTest()
  {
    m_Box->InitFunction();
    // All four targets sit on the same bell, so its story also keeps the order between different
    // kinds of events.
    for (const auto& [source, target] : {std::pair("OnAvatarEnter", "A"), std::pair("OnAvatarLeave", "a"),
                                         std::pair("OnObjectEnter", "O"), std::pair("OnObjectLeave", "o")})
      FindSource(source)->LinkTo(m_Bell->AddTarget(target));
    // The special entity causes the avatar events, and an observed entity causes the object
    // events.
    TriggerBoxEntity_cl::SetSpecialEntity(m_Avatar);
    TriggerBoxEntity_cl::AddObservedEntity(m_Guard);
  }

  // Returns null if the box has no such component. The callers use the result unchecked, so the ID
  // must be one of the box's own.
  VisTriggerSourceComponent_cl* FindSource(const char* id)
  {
    for (IVObjectComponent* component : m_Box->GetComponents())
    {
      if (component->GetComponentIDText() == id)
        return VCast<VisTriggerSourceComponent_cl>(component);
    }
    return nullptr;
  }

  // Moves the entity, and returns the events.
  std::string Move(VisBaseEntity_cl* entity, const hkvVec3& position)
  {
    // Only the events of this move are returned. The second frame also catches an event that comes
    // late or is repeated.
    m_Bell->m_Story.clear();
    entity->SetPosition(position);
    RunFrame();
    RunFrame();
    return m_Bell->m_Story;
  }

  // Members are initialized in the order of their declaration and before the constructor's body,
  // so this has to stand above the entities that are placed at it.
  const hkvVec3 m_Outside{500, 0, 0};
  TriggerBoxEntity_cl* m_Box = Add<TriggerBoxEntity_cl>();
  Bell* m_Bell = Add<Bell>();
  VisBaseEntity_cl* m_Avatar = AddAt<VisBaseEntity_cl>(m_Outside);
  VisBaseEntity_cl* m_Guard = AddAt<VisBaseEntity_cl>(m_Outside);
};
}

TEST_F(TriggerTest, SetsOffItsTargetsInOrder)
{
  Bell* bell = Add<Bell>();
  VisTriggerSourceComponent_cl* source = Add<Bell>()->AddSource();
  VisTriggerTargetComponent_cl* targets[] = {bell->AddTarget("a"), bell->AddTarget("b"), bell->AddTarget("c")};
  // The order of linking counts, not that of creation, and linking c a second time adds nothing,
  // which gives "cab".
  for (int i : {2, 0, 1, 2})
    source->LinkTo(targets[i]);
  source->TriggerAllTargets();
  EXPECT_EQ(bell->m_Story, "cab");

  source->Unlink(targets[0]);
  EXPECT_TRUE(targets[0]->GetSources().empty());
  // The links left are c and b. When c rings, a is linked again behind b and still gets its turn
  // in the same round, so "cba" follows the earlier "cab".
  bell->m_OnRing = [&] { source->LinkTo(targets[0]); };
  source->TriggerAllTargets();
  EXPECT_EQ(bell->m_Story, "cabcba") << "one that is linked meanwhile has its turn";
}

TEST_F(TriggerTest, ARingOfTriggersGoesRoundOnce)
{
  Bell* bells[] = {Add<Bell>(), Add<Bell>()};
  VisTriggerSourceComponent_cl* sources[] = {bells[0]->AddSource(), bells[1]->AddSource()};
  for (int i = 0; i < 2; ++i)
  {
    sources[i]->LinkTo(bells[1 - i]->AddTarget("!"));
    // Each bell passes the trigger on, so the first source is called again while it is still busy.
    // That inner call must do nothing, or the round would never end. The second call from outside
    // shows that the source is free again afterwards.
    bells[i]->m_OnRing = [source = sources[i]] { source->TriggerAllTargets(); };
  }
  sources[0]->TriggerAllTargets();
  sources[0]->TriggerAllTargets();
  EXPECT_EQ(bells[0]->m_Story, "!!");
  EXPECT_EQ(bells[1]->m_Story, "!!");
}

TEST_F(TriggerTest, LinksEndWithEitherSide)
{
  Bell* bell = Add<Bell>();
  Bell* button = Add<Bell>();
  VisTriggerSourceComponent_cl* source = button->AddSource();
  source->LinkTo(bell->AddTarget("a"));
  bell->DisposeObject();
  // The target's owner is disposed, but no frame has run yet. Triggering in this gap must do no
  // harm.
  source->TriggerAllTargets();
  RunFrame();
  EXPECT_EQ(source->GetTargetCount(), 0);

  VisTriggerTargetComponent_cl* target = Add<Bell>()->AddTarget("b");
  source->LinkTo(target);
  // Now the side of the source goes, and the target has to forget it.
  button->DisposeObject();
  RunFrame();
  EXPECT_TRUE(target->GetSources().empty());
}

TEST_F(TriggerBoxTest, NoticesWhoComesAndGoes)
{
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "A");
  EXPECT_EQ(Move(m_Avatar, {50, 50, 50}), "") << "the border belongs to it";
  EXPECT_EQ(Move(m_Guard, {0, 0, 0}), "O");
  ASSERT_EQ(m_Box->GetEntitiesInside().size(), 2u);
  EXPECT_EQ(m_Box->GetEntitiesInside()[0].Get(), m_Avatar);
  EXPECT_EQ(Move(m_Avatar, m_Outside), "a");
  EXPECT_EQ(Move(m_Guard, m_Outside), "o");
  // Both stand at the new place of the box, and the avatar is reported before the guard.
  EXPECT_EQ(Move(m_Box, m_Outside), "AO") << "the box may move as well";
}

TEST_F(TriggerBoxTest, NoticesWhoRunsThroughItInOneLongFrame)
{
  // Neither x = -60 nor x = 60 lies in the box, which ends at 50. Only the way between the two
  // positions crosses it, so entering and leaving are both reported for one move.
  Move(m_Avatar, {-60, 0, 0});
  EXPECT_EQ(Move(m_Avatar, {60, 0, 0}), "Aa");
  EXPECT_EQ(Move(m_Avatar, {60, 90, 0}), "") << "past it";
  // The straight line from (60, 90) would cut the box near (22, 50), but a jump of about 800 units
  // counts as being placed elsewhere and not as running.
  EXPECT_EQ(Move(m_Avatar, {-500, -500, 0}), "") << "put elsewhere";
}

TEST_F(TriggerBoxTest, WhoIsGoneLeavesSilently)
{
  Move(m_Guard, {0, 0, 0});
  Move(m_Avatar, {0, 0, 0});
  m_Bell->m_Story.clear();
  // One is no longer observed and the other is disposed. Both drop out of the list of those
  // inside, but neither causes the event of leaving.
  TriggerBoxEntity_cl::RemoveObservedEntity(m_Guard);
  m_Avatar->DisposeObject();
  RunFrame();
  EXPECT_TRUE(m_Box->GetEntitiesInside().empty());
  EXPECT_EQ(m_Bell->m_Story, "");
}

TEST_F(TriggerBoxTest, ATeleportCountsWhenItHasArrived)
{
  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(1);
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "");
  EXPECT_EQ(Move(m_Avatar, m_Outside), "");
  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(0);
  // Entering was never reported, so there is nothing to leave.
  EXPECT_EQ(Move(m_Avatar, m_Outside), "") << "only flown through";

  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(1);
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "");
  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(0);
  // The position is the same as before. The event comes because the flag has been cleared, which
  // makes the avatar count as arrived.
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "A");

  Move(m_Avatar, m_Outside);
  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(1);
  // Changing the special entity also has to clear the teleport flag. If it stayed set, the move
  // below would report nothing.
  TriggerBoxEntity_cl::SetSpecialEntity(nullptr);  // simulates loading another game
  TriggerBoxEntity_cl::SetSpecialEntity(m_Avatar);
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "A");
}

TEST_F(TriggerBoxTest, GoesAfterItsFirstTriggerWhenAsked)
{
  m_Box->SetVariable("RemoveAfterTrigger", "TRUE");
  // Without its only target, this source sets off nothing when the avatar enters, so the box has
  // to stay.
  FindSource("OnAvatarEnter")->Unlink(FindSource("OnAvatarEnter")->GetTarget(0));
  EXPECT_EQ(Move(m_Avatar, {0, 0, 0}), "");
  EXPECT_FALSE(m_Box->IsDisposed()) << "it has set off nothing yet";
  // The guard enters in the same frame in which the avatar leaves. The box goes after the first
  // event that reaches a target, so there is an "a" but no "O".
  m_Guard->SetPosition({0, 0, 0});
  EXPECT_EQ(Move(m_Avatar, m_Outside), "a");
  EXPECT_TRUE(m_Box->IsDisposed());
}

TEST_F(TriggerBoxTest, HasSeveralShapes)
{
  // Points are relative to the centre. The size of 200/100/50 reaches 100, 50 and 25 from it, and
  // the turned box swaps the first two. The sphere has a radius of 70: 69 is inside, while (50,
  // 50, 5) is about 70.9 away. The cylinder reaches 100 to the sides, so (70, 70) at 99 is inside
  // and (75, 75) at 106 is not, and 26 is above its top at 25.
  const struct
  {
    const char *shape, *isOriented;
    hkvVec3 inside, outside;
  } cases[] = {
      {"Box", "0", {95, 45, 20}, {0, 60, 0}},      {"Box", "1", {45, 95, 20}, {60, 0, 0}},  // rotated by 90 degrees
      {"Sphere", "0", {0, 0, 69}, {50, 50, 5}},    {"Cylinder", "0", {70, 70, 25}, {75, 75, 0}},
      {"Cylinder", "0", {0, 99, -25}, {0, 0, 26}},
  };
  m_Box->SetPosition({1000, 0, 0});
  m_Box->SetOrientation({90, 0, 0});
  m_Box->SetVariable("Radius", "70");
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.shape);
    m_Box->SetVariable("Shape", test.shape);
    m_Box->SetVariable("Oriented", test.isOriented);
    m_Box->SetVariable("Size", "200/100/50");
    EXPECT_TRUE(m_Box->ContainsPoint(m_Box->GetPosition() + test.inside));
    EXPECT_FALSE(m_Box->ContainsPoint(m_Box->GetPosition() + test.outside));
    EXPECT_TRUE(m_Box->GetWorldBox().Contains(m_Box->GetPosition() + test.inside));
  }
}

/*
 * Checks when entities begin, think and end. The test entity appends a word to its story in each
 * callback, so comparing one string shows which callbacks ran and in what order. Registering the
 * module for each test lets the game create the class by name, while AddRat adds one directly and
 * starts it with the base class only.
 */
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Game.h"
#include "tests/Support/SceneFixture.h"

#include <functional>

namespace
{
// constinit has the module initialized before any dynamic initialization, so the class definitions
// below can refer to it at start-up.
constinit VModule TestModule("Test");

class Rat : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  static void Rat_BuildVarList(VARIABLE_LIST& list)
  {
    VisBaseEntity_BuildVarList(list);
    list.Add<&Rat::m_Name>("Name", "");
  }
  void InitFunction() override
  {
    VisBaseEntity_cl::InitFunction();
    // The name is told only if the rat is already the newest element and stands at x = 5; a "?"
    // means that it began too early.
    const bool isInTable = VisElementManager_cl::GetElement(VisElementManager_cl::GetElementCount() - 1) == this &&
                           GetPosition().x == 5.0f;
    m_Story += isInTable ? m_Name.AsChar() : "?";
  }
  void DeInitFunction() override
  {
    // Tells whether the components are still attached when the entity ends.
    m_Story += GetComponents().GetCount() > 0 ? " whole" : " bare";
    VisBaseEntity_cl::DeInitFunction();
  }
  void PreThinkFunction() override { m_Story += " sniffs"; }
  void ThinkFunction() override
  {
    m_Story += " thinks";
    if (m_OnThink)
      m_OnThink();
  }

  VString m_Name;
  std::string m_Story;
  std::function<void()> m_OnThink;
};

class Flea : public IVObjectComponent
{
  V_DECLARE_CLASS
};

V_DEFINE_CLASS(Rat, VisBaseEntity_cl, TestModule);
V_REGISTER_VARIABLES(Rat, Rat_BuildVarList, "Rat");
V_DEFINE_CLASS(Flea, IVObjectComponent, TestModule);

class EntityTest : public SceneFixture
{
protected:
  EntityTest() { Vision::RegisterModule(&TestModule); }
  ~EntityTest() override { Vision::UnregisterModule(&TestModule); }

  Rat* AddRat()
  {
    Rat* rat = Add<Rat>();
    // The qualified call passes over Rat's own InitFunction, so the story is still empty when a
    // test starts.
    rat->VisBaseEntity_cl::InitFunction();
    return rat;
  }
};
}

TEST_F(EntityTest, IsPlacedAndSetBeforeItBegins)
{
  // "Tail" is no variable of Rat: it costs one error, but the entity is created all the same.
  const std::map<VString, VString> variables = {{"Name", "Remy"}, {"Tail", "long"}};
  const VSmartPtr<VisBaseEntity_cl> entity = VisGame_cl::CreateEntity("Rat", {5, 0, 0}, "", &variables);
  ASSERT_TRUE(entity);
  EXPECT_EQ(static_cast<Rat*>(entity.Get())->m_Story, "Remy");
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << "no such variable";

  // The unchanged count shows that a refused creation leaves no element behind.
  const int count = VisElementManager_cl::GetElementCount();
  for (const char* className : {"Dragon", "Flea", "VisObject3D_cl", "IVObjectComponent"})
    EXPECT_EQ(VisGame_cl::CreateEntity(className, {}), nullptr) << className;
  EXPECT_EQ(VisGame_cl::CreateEntity("Rat", {}, "missing.model"), nullptr);
  EXPECT_EQ(VisElementManager_cl::GetElementCount(), count);
  entity->DisposeObject();
}

TEST_F(EntityTest, TakesPartInThePassesThatAreSwitchedOn)
{
  Rat* awake = AddRat();
  Rat* asleep = AddRat();
  Rat* unborn = Add<Rat>();
  asleep->SetThinkFunctionStatus(false);
  // The first frame's pre-think has already run when this switches it off, so the second frame
  // adds only " thinks".
  awake->m_OnThink = [awake] { awake->SetPreThinkFunctionStatus(false); };
  RunFrame();
  RunFrame();
  EXPECT_EQ(awake->m_Story, " sniffs thinks thinks");
  EXPECT_EQ(asleep->m_Story, " sniffs sniffs");
  EXPECT_EQ(unborn->m_Story, "");
}

TEST_F(EntityTest, ComesAndGoesInsideAPass)
{
  Rat* first = AddRat();
  Rat* second = AddRat();
  Rat* third = AddRat();
  Rat* late = nullptr;
  first->m_OnThink = [&] {
    if (late)
      return;
    late = AddRat();
    // All rats have sniffed by now, but the second one's turn to think is still to come, so it
    // ends without thinking.
    second->DisposeObject();
    // Removal waits until the pass is over, and asking twice must still end the entity once: its
    // story holds a single " bare".
    first->Remove();
    first->Remove();
    EXPECT_FALSE(first->IsDisposed());
  };
  RunFrame();
  EXPECT_EQ(second->m_Story, " sniffs bare");
  EXPECT_EQ(third->m_Story, " sniffs thinks");
  EXPECT_EQ(late->m_Story, "") << "from the next frame on";
  EXPECT_TRUE(first->IsDisposed());
  RunFrame();
  EXPECT_EQ(late->m_Story, " sniffs thinks");
  EXPECT_EQ(first->m_Story, " sniffs thinks bare");
}

TEST_F(EntityTest, EndsWhileItStillHasItsComponents)
{
  Rat* rat = AddRat();
  rat->AddComponent(new Flea);
  const VWeakPtr<VisBaseEntity_cl> link(rat);
  EXPECT_EQ(link.Get(), rat);
  rat->DisposeObject();
  EXPECT_EQ(rat->m_Story, " whole");
  EXPECT_FALSE(link);
  // Add alone doesn't call InitFunction, so disposal has nothing to undo.
  Rat* unborn = Add<Rat>();
  unborn->DisposeObject();
  EXPECT_EQ(unborn->m_Story, "") << "what never began doesn't end";
}

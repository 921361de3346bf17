/*
 * Tests the type system: creating objects by class name, casting, and reaching members through
 * named variables. The classes form a small tree, with an abstract Gate, a ToothedGate that adds a
 * variable and a PlainGate that adds none. Each variable list is built by a static function of its
 * class, and the fixture registers the module so that classes can be found by name.
 */
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Types/Type.h"
#include "Engine/Base/Types/Variables.h"

#include <gtest/gtest.h>

namespace
{
constinit VModule TypeTestModule("Test");

class Gate : public VTypedObject
{
  V_DECLARE_CLASS

public:
  static void Gate_BuildVarList(VARIABLE_LIST& list);
  // Keeps the last notification as text, so that a test can see which variable changed and to
  // what.
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override
  {
    m_LastChange = FormatString("%s=%s", variable->GetName(), text);
  }

  // Differs from the default text "0/0/100" of its variable, so the tests can tell constructor
  // values from applied defaults. The same holds for m_Teeth with 7 and "12".
  hkvVec3 m_Target{1.0f, 2.0f, 3.0f};
  VString m_LastChange;
};

class ToothedGate : public Gate
{
  V_DECLARE_CLASS

public:
  static void ToothedGate_BuildVarList(VARIABLE_LIST& list);

  int m_Teeth = 7;
};

class PlainGate : public Gate
{
  V_DECLARE_CLASS
};

V_DEFINE_ABSTRACT_CLASS(Gate, VTypedObject, TypeTestModule);
V_REGISTER_VARIABLES(Gate, Gate_BuildVarList, "Gate", 3, "gate.model");
V_DEFINE_CLASS(ToothedGate, Gate, TypeTestModule);
V_REGISTER_VARIABLES(ToothedGate, ToothedGate_BuildVarList, "Gate with teeth");
V_DEFINE_CLASS(PlainGate, Gate, TypeTestModule);

void Gate::Gate_BuildVarList(VARIABLE_LIST& list)
{
  // The category is shared static state that applies to the variables added after it, until it is
  // set again.
  VisVariable_cl::s_szActiveCategory = "Motion";
  list.Add<&Gate::m_Target>("Target", "0/0/100", "Where it goes");
  // Has no storage in the object; a new value only reaches OnVariableValueChanged.
  list.AddWithoutMember("MoveCurve", "none", "Progress over time", "Curve");
}

void ToothedGate::ToothedGate_BuildVarList(VARIABLE_LIST& list)
{
  // Adding the variables of the base first gives them the places 0 and 1, and "Teeth" gets 2.
  Gate_BuildVarList(list);
  // Without this reset, "Teeth" would fall into the category "Motion" left behind by the base.
  VisVariable_cl::s_szActiveCategory = nullptr;
  list.Add<&ToothedGate::m_Teeth>("Teeth", "12");
}

class TypeTest : public testing::Test
{
protected:
  TypeTest() { Vision::RegisterModule(&TypeTestModule); }
  ~TypeTest() override { Vision::UnregisterModule(&TypeTestModule); }
};
}

TEST_F(TypeTest, ClassesAreMadeByTheirExactName)
{
  const VSmartPtr<VTypedObject> gate = Vision::CreateInstance("ToothedGate");
  ASSERT_TRUE(gate);
  EXPECT_EQ(gate->GetTypeId(), &ToothedGate::s_Type);
  EXPECT_EQ(VCast<Gate>(gate.Get()), gate.Get());
  // Both classes derive from Gate, but neither from the other.
  EXPECT_EQ(VCast<PlainGate>(gate.Get()), nullptr);

  EXPECT_EQ(Vision::CreateInstance("toothedgate"), nullptr);
  EXPECT_EQ(Vision::CreateInstance("Gate"), nullptr) << "abstract";
  // The fixture unregisters the module once more at its end, so a second call has to be harmless.
  Vision::UnregisterModule(&TypeTestModule);
  EXPECT_EQ(Vision::FindType("ToothedGate"), nullptr);
}

TEST_F(TypeTest, VariablesOfTheBaseComeFirstAndTellTheObject)
{
  const VSmartPtr<ToothedGate> gate = new ToothedGate;
  const VARIABLE_LIST& list = *gate->GetTypeId()->GetVariables();
  ASSERT_EQ(list.GetCount(), 3);
  EXPECT_STREQ(list.Get(0)->GetCategory(), "Motion");
  EXPECT_STREQ(list.Get(2)->GetName(), "Teeth");
  EXPECT_EQ(list.Get(2)->GetCategory(), nullptr);

  EXPECT_TRUE(gate->SetVariable("Teeth", "5"));
  EXPECT_EQ(gate->m_Teeth, 5);
  EXPECT_EQ(gate->m_LastChange, "Teeth=5");
  EXPECT_TRUE(gate->SetVariable("MoveCurve", "0,1"));
  EXPECT_EQ(gate->m_LastChange, "MoveCurve=0,1");
  // Variable names are matched with their case, so nothing changes here.
  EXPECT_FALSE(gate->SetVariable("teeth", "9"));
  EXPECT_EQ(gate->m_Teeth, 5);

  ApplyVariableDefaults(*gate);
  EXPECT_EQ(gate->m_Teeth, 12);
  EXPECT_EQ(gate->m_Target, hkvVec3(0.0f, 0.0f, 100.0f));
  // A class that registers no variables of its own shares the list of its base.
  EXPECT_EQ(PlainGate::s_Type.GetVariables(), Gate::s_Type.GetVariables());
}

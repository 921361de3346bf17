/*
 * Tests how variables turn text into members and back, for one member of each kind. Sample
 * declares its variables once in Sample_BuildVarList, and the tests then go through SetVariable,
 * GetValue, SetValueDirect and Accepts by variable name. Setting is lenient, since odd text is
 * clamped, cut or ignored, while Accepts is strict and tells whether a text fits the kind.
 */
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Types/Variables.h"

#include <cmath>

#include <gtest/gtest.h>

namespace
{
constinit VModule VariablesTestModule("Test");

enum class Mood
{
  Blank,
  Empty,
  Calm,
  Angry,
  Auto
};

class Sample : public VTypedObject
{
  V_DECLARE_CLASS

public:
  // The variable "PSTRING" replaces this text, so what it stores must come from new[] to match the
  // delete[] here.
  ~Sample() override { delete[] m_OwnedText; }
  static void Sample_BuildVarList(VARIABLE_LIST& list);

  int m_Int = 0;
  uint32_t m_Uint = 0;
  float m_Float = 0.0f;
  double m_Double = 0.0;
  Mood m_Mood = Mood::Calm;
  int m_Gait = 0;
  bool m_Bool = false;
  int m_OldBool = 0;
  int m_Ints[3] = {};
  hkvVec3 m_Vector;
  double m_Doubles[3] = {};
  // Holds five characters and the ending zero, so "too long" is stored as "too l".
  char m_Buffer[6] = "";
  char* m_OwnedText = nullptr;
  VString m_Model;
  VString m_Text;
  hkvVec4 m_Vector4;
  hkvVec2 m_Vector2;
  float m_Matrix[16] = {};
  float m_FloatColor[4] = {};
  VColorRef m_Color;
};

V_DEFINE_CLASS(Sample, VTypedObject, VariablesTestModule);
V_REGISTER_VARIABLES(Sample, Sample_BuildVarList, "One member of each kind");

void Sample::Sample_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&Sample::m_Int>("INT", "0");
  list.Add<&Sample::m_Uint>("UINT", "0");
  list.Add<&Sample::m_Float>("FLOAT", "0");
  list.Add<&Sample::m_Double>("DOUBLE", "0");
  // The commas separate the names here, which makes the slash in "Angry/Mad" part of a name. The
  // first two names are a space and an empty text, matching Blank and Empty, so Calm has the value
  // 2.
  list.Add<&Sample::m_Mood>("Mood", "Calm", "", " ,,Calm,Angry/Mad,Auto");
  // Without a comma in the list, the slashes separate the names. The kind is given explicitly
  // because the member is a plain int, which would otherwise not show that it is an enum.
  list.Add<&Sample::m_Gait, VULPTYPE_ENUM>("Gait", "Walk", "", "Walk/Run/Sneak");
  list.Add<&Sample::m_Bool>("BOOL", "FALSE");
  list.Add<&Sample::m_OldBool, VULPTYPE_BOOL>("OldBool", "FALSE");
  list.Add<&Sample::m_Ints, VULPTYPE_VECTOR_INT>("VECTOR_INT", "0");
  list.Add<&Sample::m_Vector>("VECTOR_FLOAT", "0");
  list.Add<&Sample::m_Doubles, VULPTYPE_VECTOR_DOUBLE>("VECTOR_DOUBLE", "0");
  list.Add<&Sample::m_Buffer>("STRING", "");
  list.Add<&Sample::m_OwnedText>("PSTRING", "");
  list.Add<&Sample::m_Model, VULPTYPE_MODEL>("MODEL", "");
  list.Add<&Sample::m_Text>("VSTRING", "");
  list.Add<&Sample::m_Vector4>("FLOAT_VECTOR4", "0");
  list.Add<&Sample::m_Vector2>("FLOAT_VECTOR2", "0");
  list.Add<&Sample::m_Matrix, VULPTYPE_FLOAT_MATRIX16>("FLOAT_MATRIX16", "0");
  list.Add<&Sample::m_FloatColor, VULPTYPE_FLOAT_COLOR4>("FLOAT_COLOR4", "0");
  list.Add<&Sample::m_Color>("BYTE_COLOR4", "0");
  list.AddWithoutMember("Curve", "0,1", "", "Curve");
}
}

TEST(VariablesTest, TextsAreReadAndWrittenByKind)
{
  struct Case
  {
    const char* variable;
    const char* text;
    const char* value;  // value after reading it back
  };
  // The cases run in order on one object, so some depend on the one before: "Sad" and "5" leave
  // the Calm set by "2", and "yes" leaves the TRUE set by "true". Numbers out of range go to the
  // nearest limit, as 256 and -1 become 255 and 0 in a byte color. Missing components become 0,
  // except alpha, which becomes full.
  const Case cases[] = {
      {"INT", "-12", "-12"},
      {"INT", "99999999999", "2147483647"},
      {"INT", "no number", "0"},
      {"UINT", "4294967295", "4294967295"},
      {"FLOAT", "0.1f", "0.1"},
      {"FLOAT", "300000", "300000"},
      {"DOUBLE", "0.1", "0.1"},
      {"Mood", "Auto", "Auto"},
      {"Mood", "ANGRY/mad ", "Angry/Mad"},
      {"Mood", " ", " "},
      {"Mood", "", ""},
      {"Mood", "2", "Calm"},
      {"Mood", "Sad", "Calm"},  // unknown names change nothing
      {"Mood", "5", "Calm"},
      {"Gait", "sneak", "Sneak"},
      {"BOOL", "true", "TRUE"},
      {"BOOL", "yes", "TRUE"},  // the value stays the same
      {"BOOL", "0", "FALSE"},
      {"OldBool", "1", "TRUE"},
      {"VECTOR_INT", "1/-2/3", "1/-2/3"},
      {"VECTOR_FLOAT", "1.5/2", "1.5/2/0"},
      {"VECTOR_FLOAT", "", "0/0/0"},
      {"VECTOR_DOUBLE", "//3", "0/0/3"},
      {"STRING", "too long", "too l"},
      {"PSTRING", "first", "first"},
      {"PSTRING", "then this", "then this"},
      {"MODEL", "Assets\\char\\a.model", "Assets\\char\\a.model"},
      {"VSTRING", "50% sure", "50% sure"},
      {"FLOAT_VECTOR4", "255/0/255", "255/0/255/0"},
      {"FLOAT_VECTOR2", "1/2/3", "1/2"},
      {"FLOAT_MATRIX16", "1/0/0/0/0/1", "1/0/0/0/0/1/0/0/0/0/0/0/0/0/0/0"},
      {"FLOAT_COLOR4", "0.5/1/0", "0.5/1/0/1"},
      {"BYTE_COLOR4", "128,129,130,10", "128/129/130/10"},
      {"BYTE_COLOR4", "256/-1/3", "255/0/3/255"},
      {"BYTE_COLOR4", "1/2/3", "1/2/3/255"},
      {"Curve", "anything", ""},
  };
  Sample sample;
  for (const Case& test : cases)
  {
    // Succeeds whenever the variable exists, even if the text changes nothing.
    ASSERT_TRUE(sample.SetVariable(test.variable, test.text)) << test.variable;
    EXPECT_EQ(sample.GetVariable(test.variable)->GetValue(sample), test.value) << test.variable << " " << test.text;
  }
  EXPECT_EQ(sample.m_Mood, Mood::Calm);
  EXPECT_EQ(sample.m_Color, VColorRef(1, 2, 3));
}

TEST(VariablesTest, FloatsComeBackExactly)
{
  Sample sample;
  // Chosen to strain the text form: a third needs up to nine digits, -1e-40 is below the normal
  // range, 16777216 is 2 to the power of 24, and the last is the largest float.
  for (float number : {1.0f / 3.0f, -1e-40f, 16777216.0f, 0.1f + 0.2f, 3.4028235e38f})
  {
    sample.m_Float = number;
    const VString text = sample.GetVariable("FLOAT")->GetValue(sample);
    sample.SetVariable("FLOAT", text.AsChar());
    EXPECT_EQ(sample.m_Float, number) << text.AsChar();
  }
}

TEST(VariablesTest, LongValuesAreCutAndDirectValuesAreOfTheMembersType)
{
  Sample sample;
  sample.m_Text = "abcdef";
  char buffer[4] = "xxx";
  // The size includes the ending zero, so four bytes leave room for three letters.
  sample.GetVariable("VSTRING")->GetValue(sample, buffer, sizeof buffer);
  EXPECT_STREQ(buffer, "abc");

  const int level = 3;
  // The pointer must lead to a value of the member's own type: an int here, and a VString rather
  // than characters below.
  sample.GetVariable("INT")->SetValueDirect(sample, &level, true);
  EXPECT_EQ(sample.m_Int, 3);
  const VString text = "door";
  sample.GetVariable("VSTRING")->SetValueDirect(sample, &text, false);
  EXPECT_EQ(sample.m_Text, "door");
}

TEST(VariablesTest, KnowTheTextsOfTheirType)
{
  // Several bad texts are ones that SetVariable takes without complaint, such as "256/256/256",
  // which it would clamp. Slashes and commas both separate components, but a space alone does not.
  // Too few components are fine, too many are not. An enum also takes an index, so "2" is the last
  // of the three gaits and "3" is none.
  const struct
  {
    const char* variable;
    std::vector<const char*> good;
    std::vector<const char*> bad;
  } cases[] = {
      {"INT", {"-12", "0", ""}, {"many", "1.5", "1/2", "12x"}},
      {"FLOAT", {"0.5f", " 1", "1e3"}, {"f", "1e99", "nan", "1,2"}},
      {"VECTOR_FLOAT", {"1/2/3", "1, 2, 3", "0", ""}, {"1/2/3/4", "1/x/3", "1 2 3"}},
      {"BYTE_COLOR4", {"255/230/190", "1,2,3,4"}, {"red", "1/2/3/4/5", "256/256/256", "9/-1/9"}},
      {"Gait", {"Run", "run", "2"}, {"Fly", "", "3"}},
      {"BOOL", {"TRUE", "false", "1"}, {"", "yes"}},
      {"VSTRING", {"", "anything"}, {}},
      {"Curve", {"anything"}, {}},
  };
  const VSmartPtr<Sample> sample = new Sample;
  // Accepts only judges the text, so the order of these cases does not matter.
  for (const auto& test : cases)
  {
    for (const char* text : test.good)
      EXPECT_TRUE(sample->GetVariable(test.variable)->Accepts(text)) << test.variable << " '" << text << "'";
    for (const char* text : test.bad)
      EXPECT_FALSE(sample->GetVariable(test.variable)->Accepts(text)) << test.variable << " '" << text << "'";
  }
}

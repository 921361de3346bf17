/*
 * Checks that character definitions are read from XML, found by model and sub ID, and refused with
 * a precise message if they are wrong. Load writes a new definition file, empties the global list
 * and reads the file. A test then looks at the returned error or asks AICharacterDef::Find.
 */
#include "Game/AI/Enemy/AICharacterDef.h"
#include "tests/Support/GameTest.h"

namespace
{
class AICharacterDefTest : public GameTest
{
protected:
  // Returns the error, or "".
  VString Load(const char* definitions)
  {
    m_Data.Write("AIDB/AICharacterDefs.xml", VString("<CharacterDefs>\n") + definitions + "</CharacterDefs>");
    // The list outlives a call. Without this, the model 'a' of one case could count as a duplicate
    // in the next.
    AICharacterDef::Clear();
    VString error;
    const bool hasSucceeded = AICharacterDef::LoadFromXmlFile(error);
    EXPECT_EQ(hasSucceeded, error.IsEmpty());
    return error;
  }
};
}

TEST_F(AICharacterDefTest, IsFoundByModelAndSubIDInAnyFolderAndLetterCase)
{
  // Of "3 or so" just the leading number is read. The empty WeaponDef is accepted, whereas an
  // empty SensorConfigSet is an error, as the test below shows.
  EXPECT_EQ(Load(R"(<CharacterDef model="Char/Guard.model" subID=""><HitPoints>3 or so</HitPoints></CharacterDef>
    <CharacterDef model="guard.model" subID="Lantern"><BTAlias>tree</BTAlias><SensorConfigSet>guard</SensorConfigSet>
    <CharacterType>kAICharacterType_Ghoul</CharacterType><WeaponDef/></CharacterDef>)"),
            "");
  const AICharacterDef* plain = AICharacterDef::Find("assets\\char\\GUARD.model", "");
  const AICharacterDef* lantern = AICharacterDef::Find("guard.model", "lantern");
  ASSERT_TRUE(plain && lantern);
  EXPECT_EQ(plain->HitPoints, 3);
  EXPECT_EQ(plain->CharacterType, kAICharacterType_Invalid);
  EXPECT_EQ(lantern->BTAlias, "tree");
  EXPECT_EQ(lantern->CharacterType, kAICharacterType_Ghoul);
  // A known model with an unknown sub ID finds nothing, not the plain definition.
  EXPECT_FALSE(AICharacterDef::Find("guard.model", "other"));
}

TEST_F(AICharacterDefTest, NamesTheFirstFaultWithItsLine)
{
  constexpr struct
  {
    const char* definition;
    const char* error;
  } kCases[] = {
      {"<CharacterDef subID=''/>", "Line #2: <CharacterDef> element is missing the 'model' attribute."},
      {"<CharacterDef model='a'/>", "Line #2: <CharacterDef> element is missing the 'subID' attribute."},
      {"<CharacterDef model='a' subID='x'/>\n<CharacterDef model='A' subID='X'/>",
       "Line #3: duplicate <CharacterDef>: model = 'A', subID = 'X'"},
      {"<CharacterDef model='a' subID=''>\n<Colour/></CharacterDef>", "Line #3: unknown XML element: 'Colour'"},
      {"<CharacterDef model='a' subID=''>\n<CharacterType>Default</CharacterType></CharacterDef>",
       "Line #2: unknown <CharacterType>: 'Default'"},
      {"<CharacterDef model='a' subID=''>\n<SensorConfigSet/></CharacterDef>",
       "AICharacterDef::LoadFromXmlFile: character def in line #2: the specified SensorConfigSet '' could not be found "
       "- call Dellan"},
      {"<CharacterDef model='a' subID=''>\n<WeaponDef>Trebuchet</WeaponDef></CharacterDef>",
       "AICharacterDef::LoadFromXmlFile: character def in line #2: the specified WeaponDef 'Trebuchet' could not be "
       "found - call Dellan"},
  };
  for (const auto& [definition, error] : kCases)
    EXPECT_EQ(Load(definition), error);
}

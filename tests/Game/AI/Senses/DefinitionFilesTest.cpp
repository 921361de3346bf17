/*
 * Writes small XML texts to the paths that the loaders of the senses read, runs the loader on
 * them, and compares its result and its error text with what the case expects. Load drives this
 * for both tests, and MakeConfig completes a sensor configuration so that a case spells out what
 * it is about and no more. The first test also looks up the loaded values, because reading brings
 * some of them into range and one set can inherit from another.
 */
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "tests/Support/GameTest.h"

// Tests the files of the guards' senses. Mistakes in them end the program, so the message must contain the line.
class SenseDefinitionsTest : public GameTest
{
protected:
  struct Case
  {
    std::string text;
    std::string error;  // "" if there is none
  };

  // The loader has to return true exactly when it leaves the error text empty, so both are
  // checked. The cases share one file name, and each overwrites the text of the case before it.
  void Load(const char* fileName, bool (*load)(VString& errorText), const std::vector<Case>& cases)
  {
    for (const Case& one : cases)
    {
      m_Data.Write(fileName, one.text);
      VString error;
      EXPECT_EQ(load(error), one.error.empty()) << one.text;
      EXPECT_EQ(one.error, error.AsChar()) << one.text;
    }
  }

  static std::string MakeConfig(const std::string& name, const std::string& extra = "")
  {
    std::string text = "<SensorConfig name='" + name + "'>" + extra;
    // An element is left out if its bare name occurs anywhere in extra. "Distance" is also part of
    // "DistanceNear" and "HearDistanceFraction", so an extra with one of these must give Distance
    // as well.
    for (const char* value :
         {"Full360DegViewRadius", "AngleX", "AngleY", "Distance", "DistanceNear", "MinAcquireTime", "MaxAcquireTime",
          "HearDistanceFraction", "AwarenessCooldownDelay", "AwarenessCooldownRate", "ExponentialFactor", "Pitch"})
      if (extra.find(value) == std::string::npos)
        text += std::string("<") + value + ">1</" + value + ">";
    return text + "</SensorConfig>";
  }
};

TEST_F(SenseDefinitionsTest, ASetOfSensorConfigurationsBuildsOnAnEarlierOne)
{
  Load("AIDB/AISensorConfigs.xml", AISensorConfigSets::LoadFromFile,
       {{"<SensorConfigSets>\n<SensorConfigSet name='guard' inherit=''>" +
             MakeConfig("calm", "<AngleX>200</AngleX><AngleY>-5</AngleY><Pitch>-90</Pitch><Distance>12cm</Distance>") +
             "</SensorConfigSet><SensorConfigSet name='ghoul' inherit='guard'>" +
             MakeConfig("hostile", "<CanSeeThroughWalls>True</CanSeeThroughWalls>") +
             "</SensorConfigSet></SensorConfigSets>",
         ""}});
  // 'calm' is written in 'guard' alone, so it is found here through the inheritance.
  const AISensorConfig* calm = AISensorConfigSets::Find("ghoul", "calm");
  ASSERT_TRUE(calm);
  // The angles are held to a range: 200 becomes 179 and -5 becomes 0. The pitch is wrapped
  // instead: -90 + 360 = 270.
  EXPECT_EQ(179.0f, calm->AngleX);
  EXPECT_EQ(0.0f, calm->AngleY);
  EXPECT_EQ(270.0f, calm->Pitch);
  EXPECT_EQ(12.0f, calm->Distance);
  EXPECT_TRUE(AISensorConfigSets::Find("ghoul", "hostile")->CanSeeThroughWalls);
  // Inheritance goes one way, so what 'ghoul' adds must not show up in the set that it builds on.
  EXPECT_FALSE(AISensorConfigSets::Find("guard", "hostile"));
}

TEST_F(SenseDefinitionsTest, MistakesAreReportedWithTheirLine)
{
  const std::string set = "<SensorConfigSets>\n<SensorConfigSet name='a' inherit=''>";
  // Lines count from 1, and the line breaks in the texts put the mistakes on different lines. A
  // set can inherit from an earlier one, not from one that follows, as 'b' does here.
  Load("AIDB/AISensorConfigs.xml", AISensorConfigSets::LoadFromFile,
       {{"<Other/>", "Root element <SensorConfigSets> not found."},
        {"<SensorConfigSets>\n<SensorConfigSet name='a'/></SensorConfigSets>",
         "Line #2: <SensorConfigSet> element is missing the 'inherit' attribute."},
        {"<SensorConfigSets><SensorConfigSet name='a' inherit='b'/>\n<SensorConfigSet name='b' inherit=''/>"
         "</SensorConfigSets>",
         "Line #1: <SensorConfigSet>: trying to inherit from unknown SensorConfigSet: 'b'."},
        {set + "\n<SensorConfig name='calm'><AngleX>1</AngleX></SensorConfig></SensorConfigSet></SensorConfigSets>",
         "Line #3: <SensorConfig> element is missing the <Full360DegViewRadius> sub-element."},
        {set + MakeConfig("calm") + "\n" + MakeConfig("calm") + "</SensorConfigSet></SensorConfigSets>",
         "Line #3: duplicate <SensorConfig> in sensor-config-set 'a': 'calm'."}});
  Load("AIDB/AISensorModifications.xml", AISensorModifications::LoadFromFile,
       {{"<AISensorModifications>\n<AISensorModification name='dark'><AngleXFactor>1.5x</AngleXFactor>"
         "</AISensorModification></AISensorModifications>",
         "Line #2: <AngleXFactor>: could not parse '1.5x' into a float."}});
  // The second text has no wrong element. Its mistake is that other stimulus types lack a
  // definition, which has no line of its own, so that message comes without a number.
  Load("AIDB/AIStimuli.xml", LoadAIStimuli,
       {{"<Stimuli>\n<Stimulus type='kAIStimulus_Noise'/></Stimuli>",
         "Line #2: <Stimulus>: unknown stimulus type specified by attribute 'type': 'kAIStimulus_Noise'."},
        {"<Stimuli><Stimulus type='kAIStimulus_SmartObject'>"
         "<SenseModality>kAISenseModality_Visible</SenseModality><OverfloodCooldown/></Stimulus></Stimuli>",
         "Definition for stimulus kAIStimulus_AvatarVisible is missing (and possibly others, too)."}});
}

/*
 * Runs the behavior tree check on small trees in a temporary folder and compares its messages,
 * including the file and line they name. The library file names the tree file, which names the
 * subtree file, so a mistake can be planted at each of the three levels. Each case replaces all
 * three files before the check runs.
 */
#include "Engine/Base/Files/Files.h"
#include "Tools/Levels/TreeCheck.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// Loading ends at a broken file, so the check reports only the first one.
TEST(TreeCheckTest, MistakesLeadToTheirFileAndLine)
{
  const TempFolder folder;
  Vision::File.AddDataDirectory(folder.GetPath(), true);
  HeardErrors errors;
  // Errors are forgotten just before the check, so the result holds only the messages of this run
  // and the cases don't depend on each other.
  const auto check = [&](const char* library, const char* tree, const char* subtree) {
    folder.Write("AIBT/BTLib.xml", library);
    folder.Write("AIBT/guard.xml", tree);
    folder.Write("AIBT/guard/main.xml", subtree);
    errors.Forget();
    CheckBehaviorTrees();
    return errors.GetTexts();
  };
  const char* library = "<BTLib><BT alias='guard' fileName='guard.xml'/></BTLib>";
  const char* tree = "<BT root='main'>\n<Subtree alias='main' fileName='guard/main.xml'/></BT>";

  using testing::ElementsAre;
  EXPECT_THAT(check(library, tree, "<Assumption name='$ai_isDead'/>"), ElementsAre());
  EXPECT_THAT(
      check(library, tree,
            "<Sequence>\n<Assumption name='$ai_isDead'/>\n<CooldownDecorator cooldown='5'><Sequence>"
            "<Condition name='$ai_isFullyAware'/></Sequence></CooldownDecorator></Sequence>"),
      ElementsAre("AIBTLib: AIBT/guard/main.xml:3: <CooldownDecorator> would also begin when its first condition "
                  "fails; put that before the cooldown: '$ai_isFullyAware'"));
  EXPECT_THAT(check(library, tree, "<Sequence>\n<Jump/></Sequence>"),
              ElementsAre("AIBTLib: AIBT/guard/main.xml:2: unknown BT node: <Jump>."));
  EXPECT_THAT(check(library, tree, "<ForeverDecorator>\n\n<SubtreeReference alias='main'/></ForeverDecorator>"),
              ElementsAre(testing::HasSubstr("AIBTLib: AIBT/guard/main.xml:3: subtree 'main' is being referenced")));
  EXPECT_THAT(check(library, "<BT root='main'>\n<Subtree alias='main'/></BT>", ""),
              ElementsAre("AIBTLib: AIBT/guard.xml:2: <Subtree> element is missing the 'fileName' attribute."));
  EXPECT_THAT(check("<BTLib>\n<Gate/></BTLib>", "", ""),
              ElementsAre("AIBTLib: AIBT/BTLib.xml:2: <Gate> element is missing the 'name' attribute."));
  EXPECT_THAT(check(library, tree, "<Sequence>\n<Condition name='$ai_isDead'></Sequence>"),
              ElementsAre(testing::HasSubstr("AIBTLib: AIBT/guard/main.xml:2: Could not load file")));
  EXPECT_THAT(check("<BTLib>\n<Gate name='g'>\n</BTLib>", "", ""),
              ElementsAre(testing::HasSubstr("AIBTLib: AIBT/BTLib.xml:3: Could not load file")));
  // Vision::File outlives this test, so the folder has to be taken out of it again.
  Vision::File.RemoveDataDirectory(folder.GetPath());
}

/*
 * Checks the list of display modes, the limits of the brightness curve and the taking of
 * screenshots when their folder can't be used.
 */
#include "Game/App/Display.h"
#include "Game/App/Platform/UserFolder.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(DisplayTest, ListsModesWithTheirShape)
{
  // The two modes 480 lines high are dropped, and 1920x1080@60 appears once although it comes with
  // 32 and 16 bits.
  const std::vector<VVideoMode> adapterModes = {
      {1360, 768, 60, 32, ""},  {640, 480, 60, 32, ""},   {1920, 1080, 144, 24, ""}, {1280, 1024, 75, 32, ""},
      {1920, 1080, 60, 32, ""}, {1366, 768, 60, 32, ""},  {1920, 1200, 60, 32, ""},  {1920, 1080, 60, 16, ""},
      {3440, 1440, 60, 32, ""}, {1080, 1920, 60, 32, ""}, {2560, 1080, 60, 32, ""},  {800, 480, 60, 32, ""}};
  std::vector<std::string> names;
  for (const ListedDisplayMode& mode : ListDisplayModes(adapterModes))
    names.push_back(mode.name.AsChar());
  // Shapes are rounded to simple ratios: 1366x768 is really 683:384 but counts as 16:9, while
  // 1360x768 (1.771) is listed as 7:4.
  EXPECT_THAT(names, testing::ElementsAre("3440x1440@60Hz (12:5)", "2560x1080@60Hz (19:8)", "1920x1200@60Hz (16:10)",
                                          "1920x1080@144Hz (16:9)", "1920x1080@60Hz (16:9)", "1366x768@60Hz (16:9)",
                                          "1360x768@60Hz (7:4)", "1280x1024@75Hz (5:4)", "1080x1920@60Hz (9:16)"));
  EXPECT_TRUE(ListDisplayModes({}).empty());
}

TEST(DisplayTest, BrightnessStaysWithinItsLimits)
{
  EXPECT_NEAR(GetToneMappingBrightness(0.0f), 0.430f, 0.001f);
  EXPECT_NEAR(GetToneMappingBrightness(1.0f), 1.175f, 0.001f);
  EXPECT_NEAR(GetToneMappingBrightness(2.0f), 1.709f, 0.001f);
  // Settings beyond 0 to 2 are clamped, so 9 gives the same as 2.
  EXPECT_EQ(GetToneMappingBrightness(9.0f), GetToneMappingBrightness(2.0f));
  EXPECT_EQ(GetToneMappingBrightness(-1.0f), GetToneMappingBrightness(0.0f));
}

TEST(DisplayTest, AnUnreadableFolderOnlyCostsThePicture)
{
  const TempFolder home;
  // This must come first, because the screenshot folder's path is derived from the variable.
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  // A link to itself, which can't be opened.
  std::filesystem::create_symlink("Screenshots", GetScreenshotFolder().AsChar());
  EXPECT_NO_THROW(TakeNextScreenShot());
}

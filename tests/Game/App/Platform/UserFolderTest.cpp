/*
 * Checks where the user's folder lies and who may enter it.
 */
#include "Game/App/Platform/UserFolder.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(UserFolderTest, FollowsTheUsersDataFolder)
{
  const TempFolder home;
  setenv("HOME", home.GetPath(), 1);

  setenv("XDG_DATA_HOME", home.GetPath("data").c_str(), 1);
  EXPECT_EQ(GetUserFolder(), home.GetPath("data/Sabrel Media/Vael").c_str());
  EXPECT_EQ(GetScreenshotFolder(), home.GetPath("data/Sabrel Media/Vael/Screenshots").c_str());
  // Asking for the screenshot folder gives its path but doesn't create it, unlike the user's
  // folder.
  EXPECT_FALSE(home.Exists("data/Sabrel Media/Vael/Screenshots"));

  const std::string usual = home.GetPath(".local/share/Sabrel Media/Vael");
  // A relative path is ignored as if the variable were unset, and the folder below HOME is used.
  setenv("XDG_DATA_HOME", "relative", 1);
  EXPECT_EQ(GetUserFolder(), usual.c_str());
  unsetenv("XDG_DATA_HOME");
  EXPECT_EQ(GetUserFolder(), usual.c_str());

  // Folders created on the way, such as .local, must also be closed to other users.
  for (const char* folder : {".local", ".local/share/Sabrel Media/Vael", "data"})
  {
    struct stat state;
    ASSERT_EQ(stat(home.GetPath(folder).c_str(), &state), 0) << folder;
    EXPECT_EQ(state.st_mode & 0777, 0700u) << folder;
  }
}

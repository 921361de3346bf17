/*
 * Checks how names are resolved against data directories, and how streams, written files,
 * background reads and path helpers behave at their limits. Most tests build a small tree in a
 * TempFolder, add parts of it to a local VisFile_cl and compare what a name leads to. Directories
 * are asked in the order in which they were added, and a name that leads out of them must not be
 * found.
 */
#include "Engine/Base/Files/Files.h"
#include "tests/Support/TempFolder.h"

#include <cstring>
#include <filesystem>
#include <thread>

#include <gtest/gtest.h>
#include <sys/resource.h>

namespace
{
// Gives a missing file a text of its own, so that it can't be mistaken for an empty one.
std::string ReadText(const VisFile_cl& files, const std::string& name)
{
  bool isFound = false;
  const std::vector<uint8_t> data = files.ReadAll(name.c_str(), &isFound);
  return isFound ? std::string(data.begin(), data.end()) : "(missing)";
}
}

TEST(FilesTest, NamesAreFoundAsDataSpellsThem)
{
  const TempFolder machine;
  // Lies beside the added directories, so a path reaches it only by leaving them.
  machine.Write("secret.txt", "secret");
  machine.Write("First/Textures/GUI/Cursor.png", "cursor");
  machine.Write("First/shared.txt", "first");
  // These two paths differ only in letter case, which needs a case-sensitive file system. The
  // exact spelling has to choose between them.
  machine.Write("First/Sound/step.ogg", "exact");
  machine.Write("First/sound/STEP.ogg", "other");
  machine.Write("Second/SHARED.txt", "second");
  machine.Write("Second/only.txt", "only");
  const std::string first = machine.GetPath("First");

  VisFile_cl files;
  ASSERT_TRUE(files.AddDataDirectory(first.c_str()));
  ASSERT_TRUE(files.AddDataDirectory((machine.GetPath("Second") + "/").c_str()));
  EXPECT_FALSE(files.AddDataDirectory(machine.GetPath("Third").c_str()));

  // A path is judged by where it ends. "/textures//gui/./../gui/cursor.png" stays inside First,
  // while "Textures/../../secret.txt" climbs out of it. An absolute path may end in any of the
  // added directories, so First/../Second/only.txt is found although it leaves First.
  const struct
  {
    std::string name;
    const char* content;
  } cases[] = {
      {"Textures/GUI/Cursor.png", "cursor"},
      {"\\textures\\gui\\CURSOR.PNG", "cursor"},
      {"/textures//gui/./../gui/cursor.png", "cursor"},
      {"\\\\textures\\gui\\cursor.png", "(missing)"},  // a path from another machine
      {"SHARED.TXT", "first"},  // the directory that was added first has priority over the exact spelling
      {"only.txt", "only"},
      {"Sound/step.ogg", "exact"},
      {"sound/STEP.ogg", "other"},
      {"../secret.txt", "(missing)"},
      {"Textures/../../secret.txt", "(missing)"},
      {"Textures", "(missing)"},
      {"shared.txt/more", "(missing)"},
      {"", "(missing)"},
      {"..", "(missing)"},
      {std::string(5000, 'a'), "(missing)"},
      {first + "\\textures\\gui\\cursor.png", "cursor"},
      {machine.GetPath("Second/shared.txt"), "second"},
      {first + "/../Second/only.txt", "only"},
      {machine.GetPath("secret.txt"), "(missing)"},
      {first + "/../secret.txt", "(missing)"},
  };
  for (const auto& row : cases)
  {
    EXPECT_EQ(ReadText(files, row.name), row.content) << row.name;
    // The std::string makes this a comparison of characters; two plain pointers would be compared
    // by address.
    EXPECT_EQ(files.Exists(row.name.c_str()), row.content != std::string("(missing)")) << row.name;
  }
  EXPECT_FALSE(files.Exists(nullptr));
  // The result has the spelling on disc, not the one that was asked for.
  EXPECT_EQ(files.GetAbsolutePath("textures\\gui\\cursor.png"), (first + "/Textures/GUI/Cursor.png").c_str());
}

TEST(FilesTest, WritablePlacesShowChangesAtOnce)
{
  const TempFolder user;
  VisFile_cl files;
  // With true, later changes have to be seen at once, even after a lookup of the same name has
  // failed.
  ASSERT_TRUE(files.AddDataDirectory(user.GetPath(), true));
  // The rounds follow each other so quickly that a folder listing remembered from an earlier check
  // could be out of date.
  for (int round = 0; round < 20; ++round)
  {
    EXPECT_FALSE(files.Exists("savegames/slot_1.vaelsave"));
    user.Write("savegames/slot_1.vaelsave", "save");
    EXPECT_TRUE(files.Exists("SaveGames/slot_1.vaelsave"));
    std::filesystem::remove(user.GetPath("savegames/slot_1.vaelsave"));
    EXPECT_FALSE(files.Exists("savegames/slot_1.vaelsave"));
    // The folder goes too, so the next round starts without it and not with an empty one.
    std::filesystem::remove(user.GetPath("savegames"));
  }
}

TEST(FilesTest, LinksMayGoRoundInCircles)
{
  const TempFolder data;
  data.Write("Levels/one.scene", "one");
  // Levels/Back leads to the folder that contains Levels, so a search that follows each link would
  // go down the same folders again and again.
  std::filesystem::create_directory_symlink(data.GetPath(), data.GetPath("Levels/Back"));
  // The link itself exists but its target doesn't, so finding the entry in its folder isn't enough
  // to call it a file.
  std::filesystem::create_symlink(data.GetPath("nowhere"), data.GetPath("broken.txt"));

  VisFile_cl files;
  ASSERT_TRUE(files.AddDataDirectory(data.GetPath()));
  EXPECT_EQ(ReadText(files, "levels/back/levels/one.scene"), "one");
  EXPECT_FALSE(files.Exists("broken.txt"));
}

TEST(FilesTest, AFolderAddedForAMomentLeavesTheEarlierOne)
{
  const TempFolder data;
  data.Write("a.txt", "a");
  VisFile_cl files;
  files.AddDataDirectory(data.GetPath());
  // Additions are counted: after two of them, the first removal leaves the file visible, the
  // second hides it and a third has nothing left to remove.
  files.AddDataDirectory(data.GetPath());
  EXPECT_TRUE(files.RemoveDataDirectory(data.GetPath()));
  EXPECT_TRUE(files.Exists("a.txt"));
  EXPECT_TRUE(files.RemoveDataDirectory(data.GetPath()));
  EXPECT_FALSE(files.Exists("a.txt"));
  EXPECT_FALSE(files.RemoveDataDirectory(data.GetPath()));
}

TEST(FilesTest, StreamsNeverLeaveTheirFile)
{
  const TempFolder data;
  // The pattern repeats every 251 bytes, so bytes taken from a wrong place are noticed. A shift by
  // 4096, for example, changes the values, as 4096 % 251 is 80.
  std::string content(10000, '\0');
  for (size_t i = 0; i < content.size(); ++i)
    content[i] = static_cast<char>(i % 251);
  const std::string path = data.Write("numbers.bin", content);

  const VInStreamPtr fromDisc = VOpenFileByPath(path.c_str());
  const VInStreamPtr fromMemory = VOpenMemoryStream({content.begin(), content.end()}, "numbers.bin");
  for (IVFileInStream* stream : {fromDisc.get(), fromMemory.get()})
  {
    ASSERT_EQ(stream->GetSize(), 10000);
    // The positions jump back and forth and include both neighbours of 4096. From 9990 only 10
    // bytes are left; from the others the full 3000 can be read.
    for (const int64_t position : {9990, 0, 4095, 5000, 4097, 100})
    {
      char bytes[3000] = {};
      ASSERT_TRUE(stream->SetPos(position));
      const size_t expected = std::min<size_t>(sizeof(bytes), 10000 - position);
      ASSERT_EQ(stream->Read(bytes, sizeof(bytes)), expected);
      EXPECT_EQ(std::string_view(bytes, expected), std::string_view(content).substr(position, expected));
    }
    EXPECT_FALSE(stream->SetPos(10001));
    EXPECT_FALSE(stream->SetPos(-1));
    // The last round read 3000 bytes from position 100. The two refused calls must not have moved
    // the stream from there.
    EXPECT_EQ(stream->GetPos(), 3100);
    EXPECT_TRUE(stream->SetPos(9994));
    char record[2 * 5] = {};
    // A record "ic" takes 5 bytes, so two of them ask for 10, but only 6 are left after position
    // 9994. The result counts bytes, not complete records.
    EXPECT_EQ(stream->Read(record, "ic", 2), 6u);
    EXPECT_TRUE(stream->IsAtEnd());
    EXPECT_EQ(stream->Read(record, 1), 0u);
  }
  EXPECT_EQ(VOpenFileByPath(data.GetPath()), nullptr) << "a folder is no file";
}

TEST(FilesTest, WrittenFilesGoToTheUserFolder)
{
  const TempFolder machine;
  machine.Write("User/Screenshots/old.bmp", "old");
  VisFile_cl files;
  EXPECT_EQ(files.Create("bench.csv"), nullptr) << "no user folder yet";
  files.SetUserDirectory(machine.GetPath("User").c_str());

  const VOutStreamPtr bench = files.Create("bench.csv");
  ASSERT_TRUE(bench);
  EXPECT_TRUE(bench->WriteText("a,b\n"));
  EXPECT_TRUE(bench->Close());
  EXPECT_EQ(machine.Read("User/bench.csv"), "a,b\n");

  // The stream is a temporary that is destroyed at the end of this statement. That has to complete
  // the file without a call of Close(), as the next line reads it.
  files.Create("screenshots\\OLD.bmp")->WriteText("new");
  EXPECT_EQ(machine.Read("User/Screenshots/old.bmp"), "new") << "one file, whatever the letter case";
  // An absolute path may lie outside the user folder, whereas a relative one must not climb out of
  // it.
  files.Create(machine.GetPath("elsewhere.txt").c_str())->WriteText("typed");
  EXPECT_EQ(machine.Read("elsewhere.txt"), "typed");
  EXPECT_EQ(files.Create("../outside.txt"), nullptr);
  // Create() doesn't make missing folders.
  EXPECT_EQ(files.Create("missing/file.txt"), nullptr);
}

TEST(FilesTest, AFailedReplacementKeepsTheOldFile)
{
  const TempFolder user;
  const std::string path = user.Write("config.cfg", "old");
  EXPECT_TRUE(VReplaceFile(path.c_str(), "new"));
  EXPECT_EQ(user.Read("config.cfg"), "new");

  // Simulates a full disc: a file can't have more than 1000 bytes.
  signal(SIGXFSZ, SIG_IGN);
  // The limit holds for the whole process, so the old one is kept and set again below. With
  // SIGXFSZ ignored, a write beyond the limit fails with an error instead of ending the process.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // Only the soft limit is lowered. A process without special rights couldn't raise the hard limit
  // again.
  const rlimit smallLimit = {1000, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &smallLimit);
  EXPECT_FALSE(VReplaceFile(path.c_str(), std::string(5000, 'x')));
  const VOutStreamPtr stream = VCreateFileByPath(user.GetPath("large.txt").c_str());
  stream->WriteText(std::string(5000, 'x'));
  // The text may have waited in a buffer until now, so Close() is the last chance to report that
  // it didn't fit.
  EXPECT_FALSE(stream->Close());
  setrlimit(RLIMIT_FSIZE, &limit);

  EXPECT_EQ(user.Read("config.cfg"), "new");
  EXPECT_FALSE(VReplaceFile(user.GetPath("missing/config.cfg").c_str(), "new"));
  std::filesystem::remove(user.GetPath("large.txt"));
  // Only config.cfg may remain. A temporary file left by a failed replacement would raise the
  // count.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(user.GetPath()), {}), 1) << "nothing is left behind";

  std::filesystem::create_symlink(path, user.GetPath("link.cfg"));
  EXPECT_TRUE(VReplaceFile(user.GetPath("link.cfg").c_str(), "through the link"));
  // Had the link itself been replaced by a new file, config.cfg would still contain "new".
  EXPECT_EQ(user.Read("config.cfg"), "through the link");
}

TEST(FilesTest, FilesAreReadAheadInTheBackground)
{
  const TempFolder data;
  data.Write("voice.ogg", "voice");
  VisFile_cl files;
  files.AddDataDirectory(data.GetPath());
  const VSmartPtr<VLoadingTask> voice = files.PrecacheFile("Voice.ogg");
  const VSmartPtr<VLoadingTask> missing = files.PrecacheFile("missing.ogg");
  // The returned pointer is gone after this statement, so the task may lose its last outside owner
  // while it is still waiting or being read.
  files.PrecacheFile("voice.ogg");  // never read
  // The task of a missing file has to finish as well, or this loop would never end. Its failure
  // shows as empty data.
  while (voice->IsInProgress() || missing->IsInProgress())
    std::this_thread::yield();
  EXPECT_EQ(std::string(voice->GetData().begin(), voice->GetData().end()), "voice");
  EXPECT_TRUE(missing->GetData().empty());
}

TEST(PathHelperTest, PathsAreTakenApartAndJoined)
{
  // One '/' joins the parts, whatever separators they bring along. An empty folder adds none, as
  // that would turn a relative name into an absolute path.
  const struct
  {
    const char* folder;
    const char* file;
    const char* combined;
  } cases[] = {
      {"data", "file.txt", "data/file.txt"},
      {"data\\", "/file.txt", "data/file.txt"},
      {"/", "tmp", "/tmp"},
      {"", "file.txt", "file.txt"},
      {"data", "", "data/"},
  };
  char buffer[kMaxPathSize];
  for (const auto& row : cases)
    EXPECT_STREQ(VPathHelper::CombineDirAndFile(buffer, row.folder, row.file), row.combined);

  EXPECT_STREQ(VPathHelper::GetFileDir("Textures\\GUI/cursor.v2.png", buffer), "Textures\\GUI");
  EXPECT_STREQ(VPathHelper::GetFileDir("cursor.png", buffer), "");
  EXPECT_STREQ(VPathHelper::GetFilename("Textures\\GUI/cursor.v2.png"), "cursor.v2.png");
  // Only the last extension is removed, so ".v2" stays.
  EXPECT_EQ(VPathHelper::GetFilenameNoExt("Textures\\GUI/cursor.v2.png"), "cursor.v2");

  const std::string endless(2 * kMaxPathSize, 'x');
  // Text that is too long is cut to kMaxPathSize - 1 characters, which leaves room for the final
  // null.
  EXPECT_EQ(std::strlen(VPathHelper::CombineDirAndFile(buffer, "data", endless.c_str())), kMaxPathSize - 1u);
  EXPECT_EQ(std::strlen(VPathHelper::GetFilenameNoExt(buffer, endless.c_str())), kMaxPathSize - 1u);

  for (const char* absolute : {"c:\\game", "\\\\server\\share", "/home"})
    EXPECT_TRUE(VPathHelper::IsAbsolutePath(absolute)) << absolute;
  // A single leading backslash counts as relative, unlike a leading slash or two backslashes.
  for (const char* relative : {"", "\\Textures\\x.png", "data/x.png"})
    EXPECT_FALSE(VPathHelper::IsAbsolutePath(relative)) << relative;
}

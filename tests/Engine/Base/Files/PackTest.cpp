/*
 * Checks packs, which are ZIP archives searched like folders: lookup, priority, unpacking, damaged
 * content and reading from several threads. MakePack builds an archive in memory, with wrong
 * fields where a test asks for them, m_Folder puts it on disc and AddPack mounts it. HeardErrors
 * collects the reports, so the tests can also demand that a defect is reported once and a sound
 * pack not at all.
 */
#include "Engine/Base/Files/Files.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/PackFile.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>
#include <thread>

#include <gtest/gtest.h>

namespace
{
class PackTest : public testing::Test
{
protected:
  // The file name is fixed, so a second call in the same test would overwrite the pack that is
  // already mounted.
  bool Mount(const std::string& pack) { return m_Files.AddPack(m_Folder.Write("Data.vaelpack", pack).c_str()); }
  // The result doesn't tell an empty file from a missing one, so empty.txt is checked with Open()
  // instead.
  std::string Read(const char* name) const
  {
    const std::vector<uint8_t> data = m_Files.ReadAll(name);
    return {data.begin(), data.end()};
  }

  TempFolder m_Folder;
  VisFile_cl m_Files;
  HeardErrors m_Warnings;
};
}

TEST_F(PackTest, APackIsAskedLikeAFolder)
{
  const std::string story(100000, 's');
  // Besides plain files, the list has an entry for a folder, a name with a backslash and a name
  // that occurs twice, where the later entry wins.
  const std::string pack =
      MakePack({{"Texts/stored.txt", "stored"},
                {"Texts/", ""},
                {"Texts\\Story.txt", story, true},
                {"empty.txt", "", true},
                {.name = "large.txt", .content = story, .isDeflated = true, .hasLargeFields = true},
                {"both.txt", "packed"},
                {"twice.txt", "old"},
                {"twice.txt", "new"}});
  ASSERT_TRUE(Mount(pack));
  // The folder is added after the pack and still has to win for both.txt, so the order of these
  // two calls doesn't decide.
  m_Folder.Write("Data/both.txt", "folder");
  ASSERT_TRUE(m_Files.AddDataDirectory(m_Folder.GetPath("Data").c_str()));

  EXPECT_EQ(Read("\\texts\\STORED.txt"), "stored");
  EXPECT_EQ(Read("texts/story.txt"), story);
  EXPECT_TRUE(m_Files.Open("empty.txt"));
  EXPECT_EQ(Read("large.txt"), story);
  EXPECT_EQ(Read("twice.txt"), "new");
  EXPECT_EQ(Read("both.txt"), "folder") << "folders come before packs";
  EXPECT_FALSE(m_Files.Exists("texts"));
  // A packed file has no path of its own on disc, so the answer is empty although the file can be
  // read.
  EXPECT_EQ(m_Files.GetAbsolutePath("texts/stored.txt"), "");

  const VInStreamPtr stream = m_Files.Open("texts/story.txt");
  // Positions count unpacked bytes, also in a deflated file: 10 bytes before the end, a request
  // for 20 returns 10.
  EXPECT_TRUE(stream->SetPos(stream->GetSize() - 10));
  char bytes[20];
  EXPECT_EQ(stream->Read(bytes, sizeof(bytes)), 10u);
  EXPECT_TRUE(m_Warnings.GetTexts().empty());

  // An archive may also be one of the data directories, with the priority of its position.
  VisFile_cl others;
  EXPECT_TRUE(others.AddDataDirectory(m_Folder.GetPath("Data.vaelpack").c_str()));
  EXPECT_TRUE(others.Exists("both.txt"));
}

TEST_F(PackTest, DamagedFilesAreRefusedAndTheRestWorks)
{
  // Equal bytes deflate very well, so a small archive can hold far more than the 1000 bytes that
  // one row claims.
  const std::string zeros(1000000, '\0');
  const PackedFile sound = {"sound.txt", "sound"};
  // Each row damages the entry "bad" in one way. "stored with two sizes" claims 400 bytes for 4
  // stored ones, so the sizes contradict each other. "longer than the pack" claims 404 for both (4
  // + 400), so they agree, and only the end of the pack gives the error away.
  const struct
  {
    const char* name;
    PackedFile file;
  } cases[] = {
      {"encrypted", {.name = "bad", .content = "secret", .flags = 1}},
      {"unknown method", {.name = "bad", .content = "packed", .method = 12}},
      {"leaves the pack", {.name = "../bad", .content = "outside"}},
      {"stored with two sizes", {.name = "bad", .content = "four", .size = 400}},
      {"longer than the pack", {.name = "bad", .content = "four", .size = 404, .packedSizeOffset = 400}},
      {"begins in the middle", {.name = "bad", .content = "four", .headerOffset = 2}},
      {"begins behind the end", {.name = "bad", .content = "four", .headerOffset = 1u << 31}},
      {"unpacks to more than it claims", {.name = "bad", .content = zeros, .isDeflated = true, .size = 1000}},
      {"unpacks to less than it claims", {.name = "bad", .content = zeros, .isDeflated = true, .size = 1u << 29}},
      {"claims too much", {.name = "bad", .content = zeros, .isDeflated = true, .size = 0xFFFFFFFE}},
      {"cut short", {.name = "bad", .content = zeros, .isDeflated = true, .packedSizeOffset = -3}},
  };
  for (const auto& row : cases)
  {
    m_Warnings.Forget();
    VisFile_cl files;
    // The pack has to be accepted in spite of the bad entry, and sound.txt, which comes after it,
    // must stay readable.
    ASSERT_TRUE(files.AddPack(m_Folder.Write("Data.vaelpack", MakePack({row.file, sound})).c_str())) << row.name;
    EXPECT_EQ(files.Open("bad"), nullptr) << row.name;
    // The second attempt must fail too, but without another report: the count below stays at 1.
    EXPECT_EQ(files.Open("bad"), nullptr) << row.name;
    EXPECT_EQ(files.ReadAll("sound.txt").size(), 5u) << row.name;
    EXPECT_EQ(m_Warnings.GetTexts().size(), 1u) << row.name;
  }
}

TEST_F(PackTest, ADamagedListOfFilesIsReportedOnce)
{
  const std::string pack = MakePack({{"one.txt", "one"}, {"two.txt", "two"}});
  // "PK\1\2" starts each entry in the archive's list of files, and "PK\5\6" starts the record
  // after the list that says where it lies.
  const size_t list = pack.find("PK\1\2");
  const size_t secondEntry = pack.find("PK\1\2", list + 1);
  const size_t end = pack.find("PK\5\6");
  const auto change = [&](size_t position, char value) {
    std::string changed = pack;
    changed[position] = value;
    return changed;
  };
  // Numbers in a ZIP file have their lowest byte first. Byte 14 of the end record is the third
  // byte of the list's size, so a 1 there adds 65536, and byte 18 does the same to the list's
  // position. Byte 10 raises the number of files from 2 to 3. Byte 29 of an entry is the high byte
  // of its name length, which grows from 7 to 263.
  const struct
  {
    const char* name;
    std::string pack;
    // True if the entries before the damage stay usable, so that one.txt is found.
    bool isUsed;
  } cases[] = {
      {"no archive", "text", false},
      {"empty", "", false},
      {"cut in the middle", pack.substr(0, end), false},
      {"list longer than the file", change(end + 14, 1), false},
      {"list behind the end", change(end + 18, 1), false},
      {"second entry broken", change(secondEntry, 'X'), true},
      {"name beyond the list", change(secondEntry + 29, 1), true},
      {"more files than there are", change(end + 10, 3), true},
  };
  for (const auto& row : cases)
  {
    m_Warnings.Forget();
    VisFile_cl files;
    EXPECT_EQ(files.AddPack(m_Folder.Write("Data.vaelpack", row.pack).c_str()), row.isUsed) << row.name;
    EXPECT_EQ(files.Exists("one.txt"), row.isUsed) << row.name;
    EXPECT_EQ(m_Warnings.GetTexts().size(), 1u) << row.name;
  }
  EXPECT_FALSE(m_Files.AddPack(m_Folder.GetPath("missing.vaelpack").c_str()));
}

TEST_F(PackTest, ThreadsReadAtTheSameTime)
{
  std::vector<PackedFile> contents;
  // Files with even numbers are deflated and the others stored. Each is filled with its own
  // letter, 'a' to 't', so bytes from another thread's file would be noticed.
  for (int i = 0; i < 20; ++i)
    contents.push_back({"file" + std::to_string(i), std::string(20000, static_cast<char>('a' + i)), i % 2 == 0});
  ASSERT_TRUE(Mount(MakePack(contents)));

  // The threads only count their correct reads; the comparison with 4 * 20 = 80 waits until they
  // are joined.
  std::atomic<int> rightCount{0};
  const auto readAll = [&] {
    for (const PackedFile& file : contents)
      rightCount += Read(file.name.c_str()) == file.content ? 1 : 0;
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back(readAll);
  for (std::thread& thread : threads)
    thread.join();
  EXPECT_EQ(rightCount, 4 * 20);
}

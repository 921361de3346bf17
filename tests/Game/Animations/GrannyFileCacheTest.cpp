/*
 * Checks when animation files are listed, loaded, shared and freed by the static cache. Files are
 * requested for numbered zones, each of which holds one bit in the entry, and a background job may
 * deliver them some frames later. The tests therefore wait for that job before they look at the
 * requesters, or let it overlap with a direct request on purpose.
 */
#include "tests/Support/CharacterTest.h"

namespace
{
class GrannyFileCacheTest : public CharacterTest
{
protected:
  using Cache = GrannyFileCache;

  // A finished job is taken over during a frame, so waiting without running frames would not end.
  void AwaitJob(const char* name)
  {
    while (Cache::IsPreCachePending(name))
    {
      RunFrames();
      VSleep(0);
    }
  }
};

TEST_F(GrannyFileCacheTest, TheCatalogueTakesWholeLines)
{
  Cache::FreeAll();
  // Mixes both kinds of line ends, blank lines, a duplicate and a last line without an end. The
  // comma belongs to the name, so "a" alone is not listed.
  m_Data.Write("GrannyFiles.csv", "first\r\n\r\na, b\nfirst\n\nlast");
  Cache::LoadCatalogue();
  for (const char* name : {"first", "a, b", "last"})
    EXPECT_TRUE(Cache::IsListed(name) && !Cache::IsLoaded(name)) << name;
  for (const char* name : {"", "a", "First", "pla_wave"})
    EXPECT_FALSE(Cache::IsListed(name) || Cache::GetEntry(name)) << name;
}

TEST_F(GrannyFileCacheTest, AFileStaysWhileAnyZoneNeedsIt)
{
  EXPECT_TRUE(Cache::PreCache(2, "pla_wave"));
  EXPECT_TRUE(Cache::PreCache(5, "pla_wave"));
  AwaitJob("pla_wave");
  // The file is already there, so no job starts, but zone 7 is still noted as a requester.
  EXPECT_FALSE(Cache::PreCache(7, "pla_wave"));
  EXPECT_EQ(Cache::GetEntry("pla_wave")->requesters, 1u << 2 | 1u << 5 | 1u << 7);

  // This reference keeps the animation alive after its file is unloaded; its duration is read at
  // the end.
  const VSmartPtr<const GrannyAnimation> playing = Cache::GetFileInfo("pla_wave")->animations[0];
  // Zones -1 and 30 hold nothing here and must not disturb the others. After 2 and 7 are gone, the
  // bit of zone 5 still keeps the file.
  for (const int zone : {-1, 30, 2, 7})
    Cache::ReleaseRequester(zone);
  EXPECT_TRUE(Cache::IsLoaded("pla_wave"));
  Cache::ReleaseRequester(5);
  EXPECT_TRUE(Cache::IsListed("pla_wave") && !Cache::IsLoaded("pla_wave"));
  EXPECT_EQ(playing->duration, 2.0f);
}

TEST_F(GrannyFileCacheTest, AFileThatArrivesTwiceIsKeptOnce)
{
  Cache::PreCache(3, "pla_wave");
  // Asks for the file while its job may still be running. The late result of the job must not
  // replace the info that was handed out here.
  const GrannyFileInfo* info = Cache::GetFileInfo("pla_wave");
  AwaitJob("pla_wave");
  EXPECT_EQ(Cache::GetFileInfoFromPath(nullptr, "Granny\\pla_wave.gr2", nullptr), info);
  EXPECT_EQ(Cache::GetFileInfoFromPath(nullptr, "pla_wave.gr2", nullptr), nullptr);
  EXPECT_EQ(Cache::GetEntry("pla_wave")->requesters, 1u << 3 | Cache::kHeldWithoutRequester);
}

TEST_F(GrannyFileCacheTest, OnlyPermanentAndCountedDataOutlivesAScene)
{
  m_Data.Write("held.bin", "held");
  const std::vector<uint8_t>* held = Cache::GetRawFileData("held.bin");
  // Measured after the raw file is read and before anything else is loaded, so freeing the rest
  // must lead back to exactly this value.
  const float memory = Cache::GetGrannyMemoryMB();
  Cache::PreCacheFromPath("Granny/pla_lunge.GR2", -1);
  Cache::PreCache(1, "pla_wave");
  ASSERT_TRUE(Cache::LoadCharacterInfo(nullptr, kHeadMachineFile, nullptr));
  EXPECT_GT(Cache::GetGrannyMemoryMB(), memory);

  Cache::FreeUnused();
  // Lets the job for pla_wave finish after the clean-up, to show that its late result does not
  // bring the file back.
  Vision::GetThreadManager()->WaitForAllTasks();
  RunFrames(2);
  EXPECT_TRUE(Cache::IsLoaded("pla_walk"));
  EXPECT_FALSE(Cache::IsLoaded("pla_lunge") || Cache::IsLoaded("pla_wave") || Cache::IsPreCachePending("pla_wave"));
  EXPECT_EQ(Cache::GetGrannyMemoryMB(), memory);
  EXPECT_EQ(held->size(), 4u);
}

TEST_F(GrannyFileCacheTest, ADamagedFileIsReadOnlyOnce)
{
  m_Data.Write("Granny/pla_wave.gr2", "VGR1 and nothing else");
  m_Errors.Forget();
  // The first call yields null, so the second one runs too. The failed file counts as loaded,
  // which is why a single error is reported.
  EXPECT_FALSE(Cache::GetFileInfo("pla_wave") || Cache::GetFileInfo("pla_wave"));
  EXPECT_TRUE(Cache::IsLoaded("pla_wave"));
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_FALSE(Cache::LoadCharacterInfo(nullptr, "missing.gsf", nullptr));
}
}

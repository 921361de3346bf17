/*
 * Writes animations and models to bytes and reads them back, to check what survives, what is
 * refused and what stays allocated. Test data is built in memory, encoded by MakeAnimationFile or
 * MakeModelFile and decoded through ReadBytes. One test takes another way in and reads by path
 * through installed callbacks. That open callback and the allocation list belong to the whole
 * process, so the tests that use them put things back or compare with a value taken at their
 * start.
 */
#include "Engine/Base/Files/ChunkFile.h"
#include "tests/Engine/Animation/AnimationFixture.h"
#include "tests/Support/HeardErrors.h"

namespace
{
std::unique_ptr<GrannyFile> ReadBytes(const std::vector<uint8_t>& bytes)
{
  return std::unique_ptr<GrannyFile>(GrannyReadEntireFileFromMemory(bytes.size(), bytes.data(), "Test.gr2"));
}

// Walks the list of live allocations and adds up their actual sizes. The sum covers whatever is
// alive at the moment, so it only has a meaning next to an earlier sum.
size_t GetLiveBytes()
{
  size_t total = 0;
  for (auto allocation = GrannyAllocationsBegin(); allocation != GrannyAllocationsEnd();
       allocation = GrannyNextAllocation(allocation))
    total += GrannyGetAllocationInformation(allocation).actualSize;
  return total;
}
}

TEST(AnimationFile, AnAnimationSurvivesWritingAndReading)
{
  const VSmartPtr<GrannyAnimation> written = TestClip{7, 2.0f, {1, 2, 3}, 0.5f, {{0.25f, "one"}, {1.5f, "two"}}}.Make();
  written->trackGroups[0].initialPlacement.position = {-60, 0, 0};
  // Written once before the root track exists, when the group's name must come back empty. The
  // track added next gives the group its name in the second file.
  EXPECT_EQ(ReadBytes(MakeAnimationFile(*written))->info.animations[0]->trackGroups[0].name, "");
  written->tracks.push_back({kGrannyRootName, {{}}, {}});

  const auto file = ReadBytes(MakeAnimationFile(*written));
  const GrannyAnimation& read = *GrannyGetFileInfo(file.get())->animations.at(0);
  EXPECT_EQ(read.duration, 2.0f);
  // TestClip puts its mark, here 7, into both keys of the hips, which are the first track.
  EXPECT_EQ(read.tracks[0].positions[1], hkvVec3(7, 0, 0));
  // The range covers the whole clip of 2 s, so the result is the full way.
  EXPECT_EQ(read.GetRootMotion(0.0f, 2.0f, false).translation, hkvVec3(1, 2, 3));
  EXPECT_EQ(read.trackGroups[0].name, kGrannyRootName);
  EXPECT_EQ(read.trackGroups[0].initialPlacement.position.x, -60.0f);
  EXPECT_EQ(read.trackGroups[0].textTracks.at(0).entries.at(1).text, "two");
}

TEST(AnimationFile, PackedRotationsAreOffByLessThanAHundredthOfADegree)
{
  GrannyAnimation written;
  written.duration = 1.0f;
  written.frameCount = 2000;
  GrannyArray<hkvQuat>& rotations = written.tracks.emplace_back().rotations;
  for (float i = 0; i < 2000; ++i)
    rotations.push_back(hkvQuat::FromAxisAndAngle({std::sin(i), std::cos(i * 1.7f), std::sin(i * 0.3f)}, i * 15.0f));
  const auto file = ReadBytes(MakeAnimationFile(written));
  for (size_t i = 0; i < rotations.size(); ++i)
  {
    const hkvQuat error = rotations[i].GetInverse() * file->info.animations[0]->tracks[0].rotations[i];
    // The vector part of a unit quaternion is as long as the sine of half its angle. For a small
    // error, twice that length is the angle in radians.
    ASSERT_LT(2.0f * hkvVec3(error.x, error.y, error.z).GetLength() * kDegreesPerRadian, 0.01f) << i;
  }
}

TEST(AnimationFile, ADamagedFileGivesNothingAndOneWarning)
{
  std::vector<std::vector<uint8_t>> files;
  for (const auto& whole : {MakeAnimationFile(*TestClip{1, 1, {}, 0, {{0.5f, "event"}}}.Make()),
                            MakeModelFile(HumanoidRig::MakeSkeleton(HumanoidRig::GetJoints().first(3)))})
  {
    std::vector<VChunk> chunks;
    ASSERT_TRUE(ReadChunks(whole, "", chunks));
    for (size_t cut = 0; cut < chunks.size(); ++cut)
    {
      // Removes one byte at a time and stores the file after each removal, down to an empty chunk.
      // A chunk of 3 bytes gives files with 2, 1 and 0 bytes of it, while the other chunks stay
      // whole.
      for (std::vector<VChunk> shorter = chunks; !shorter[cut].data.empty(); files.push_back(WriteChunks(shorter)))
        shorter[cut].data.pop_back();
    }
  }
  // These files are complete but hold bad values: a mark, a length or a way that is not finite, a
  // negative length, and events that are out of order.
  for (const TestClip& clip :
       {TestClip{NAN}, {1, -1.0f}, {1, INFINITY}, {1, 1, {0, NAN, 0}}, {1, 1, {}, 0, {{1, "b"}, {0, "a"}}}})
    files.push_back(MakeAnimationFile(*clip.Make()));
  VSkeletonData tooLarge;
  tooLarge.bones.resize(kGrannyMaxBones + 1);
  files.push_back(MakeModelFile(tooLarge));

  for (const std::vector<uint8_t>& bytes : files)
  {
    // Made anew for each file, so that the count below belongs to this file alone.
    const HeardErrors errors;
    ASSERT_FALSE(ReadBytes(bytes));
    ASSERT_EQ(errors.GetTexts().size(), 1u);
    EXPECT_TRUE(errors.GetTexts()[0].Contains("Test.gr2"));
  }
}

TEST(AnimationFile, FilesAreReadThroughTheInstalledReaderWhichIsAlwaysClosed)
{
  // The callbacks are lambdas without captures, so what they share with the test has to be static.
  static const std::vector<uint8_t> bytes = MakeModelFile(HumanoidRig::MakeSkeleton());
  static GrannyFileReader reader;
  // Starts at 0, so the first read delivers less than the size that was reported.
  static size_t readable = 0;
  static int closeCount = 0;
  GrannyInitializeFileReader([](GrannyFileReader*) { ++closeCount; },
                             [](GrannyFileReader*, size_t, size_t, void* buffer) {
                               std::copy_n(bytes.begin(), readable, static_cast<uint8_t*>(buffer));
                               return readable;
                             },
                             [](GrannyFileReader*, size_t& size) { return (size = bytes.size()) > 0; }, reader);
  GrannySetDefaultFileReaderOpenCallback([](const char* path) { return *path == 'a' ? &reader : nullptr; });
  EXPECT_EQ(GrannyReadEntireFile("missing"), nullptr);
  EXPECT_EQ(GrannyReadEntireFile("a short read"), nullptr);
  readable = bytes.size();
  EXPECT_TRUE(std::unique_ptr<GrannyFile>(GrannyReadEntireFile("a model")));
  // One close for the short read and one for the good read. The missing file never got a reader.
  EXPECT_EQ(closeCount, 2);
  GrannySetDefaultFileReaderOpenCallback(nullptr);
}

TEST(AnimationFile, AModelIsCountedUntilItsFileAndItsLastInstanceAreGone)
{
  const size_t before = GetLiveBytes();
  auto file = ReadBytes(MakeModelFile(HumanoidRig::MakeSkeleton()));
  GrannyModelInstance* instance = GrannyInstantiateModel(*file->info.models[0]);
  GrannyFreeFile(file.release());
  // The file is gone, yet the instance must still hold the skeleton, whose bones alone take this
  // much.
  EXPECT_GT(GetLiveBytes(), before + HumanoidRig::kBoneCount * sizeof(GrannyBone));
  GrannyFreeModelInstance(instance);
  EXPECT_EQ(GetLiveBytes(), before);
}

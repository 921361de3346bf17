/*
 * Tests animations at two stages. The first tests write motion text to a file, read it into clips,
 * bake these and then look at a played pose or at the measurements and their checks. The tests of
 * the fixture load the state machines and clips made by the build, bind them to a character set
 * and either look for events or advance the machine frame by frame.
 */
#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Files/Files.h"
#include "Tools/Motion/Checks.h"
#include "Tools/Motion/ClipReader.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>

#include <gtest/gtest.h>

using namespace Motion;
using namespace HumanoidRig;

namespace
{
// Goes through a real file because ReadClips takes a path. The folder lives until the clips have
// been read; an empty result means that the text was rejected.
std::optional<std::vector<Clip>> ReadText(const std::string& text)
{
  const TempFolder folder;
  folder.Write("test.motion", text);
  return ReadClips(std::string(folder.GetPath()) + "/test.motion");
}

// Bakes the clip and returns its pose at the given second. The name must be that of a clip in the
// list, with its prefix, as the result of FindClip is dereferenced directly. The temporary
// BakedClip lives until PlayBack has returned.
Figure PlayClip(const std::vector<Clip>& clips, const char* name, float seconds)
{
  return PlayBack(*BakedClip(*FindClip(clips, name), clips).animation, seconds);
}

// Reads the animations that the build has made for the game.
class MadeAnimations : public testing::Test
{
protected:
  // Loads each file once and keeps it in m_Files, which owns it; callers get a plain pointer that
  // is valid as long as the fixture. A file that can't be opened is remembered as null and not
  // tried again.
  GrannyFile* Read(const std::string& path)
  {
    const std::string fullPath = VAEL_DATA "/" + path;
    if (!m_Files.contains(path))
      m_Files[path].reset(VOpenFileByPath(fullPath.c_str()) ? GrannyReadEntireFile(fullPath.c_str()) : nullptr);
    return m_Files[path].get();
  }

  // Binds the clips of one set to a state machine file and creates an instance that the caller
  // owns. A failed binding is reported with file and set, but the function still goes on to
  // instantiate.
  std::unique_ptr<GStateInstance> Instantiate(const std::string& file, const char* set)
  {
    GStateCharacterInfo& info = *GStateGetCharacterInfo(Read("Granny_SM/" + file));
    // The lambda captures nothing; the fixture reaches it through the user pointer, which is the
    // last argument of the binding call below. Only the file name of a reference counts, so a path
    // in any folder is looked up in Granny/.
    const GStateFileResolver resolve = [](GStateCharacterInfo*, const char* path, void* user) {
      return GrannyGetFileInfo(
          static_cast<MadeAnimations*>(user)->Read(std::string("Granny/") + VPathHelper::GetFilename(path)));
    };
    const int index = GStateGetIndexFromSetName(info, set);
    EXPECT_TRUE(GStateBindCharacterFileReferencesForSetIdx(info, index, resolve, this)) << file << " " << set;
    return std::unique_ptr<GStateInstance>(GStateInstantiateRetargetedCharacter(info, 0, index, m_Model, m_Model));
  }

  // Looks only at the first text track of the first track group, so an event elsewhere isn't
  // found. The animation needs at least one track group; without text tracks the answer is false.
  static bool HasEvent(const GrannyAnimation& animation, const char* text)
  {
    const auto& tracks = animation.trackGroups[0].textTracks;
    return !tracks.empty() &&
           std::ranges::any_of(tracks[0].entries, [&](const auto& entry) { return entry.text == text; });
  }

  static constexpr const char* kSets[] = {"Avatar", "Enemy",        "PistolEnemy", "SniperEnemy", "M17Heavy",
                                          "Ghoul",  "KestorMorvik", "Male",        "Female",      "Corvane"};
  // Serves as both models in the retargeting call, so the clips are played on the very skeleton
  // that MakeSkeleton returns.
  VSmartPtr<GrannyModel> m_Model = new GrannyModel(MakeSkeleton());
  std::map<std::string, std::unique_ptr<GrannyFile>> m_Files;
};
}

TEST(MotionText, AGaitMovesAtItsSpeedWithPlantedFeetAndAFootstepForEach)
{
  const auto clips = ReadText("clip walk 1.2 gait speed=100 dir=45 width=16 push=30\n 0% at 0 0 -4");
  const BakedClip baked(clips->at(0), *clips);
  const Measurements measured = Measure(baked);
  EXPECT_TRUE(CheckMeasurements(clips->at(0), measured));
  // At speed 100 the clip of 1.2 s covers 120 units. Turned by 45 degrees, that is 120 * 0.7071 =
  // 84.85 along x and as much along negative y.
  EXPECT_LT(measured.rootMotion.translation.GetDistanceTo({84.85f, -84.85f, 0}), 0.1f);
  const auto& events = baked.animation->trackGroups[0].textTracks[0].entries;
  ASSERT_EQ(events.size(), 2u);
  // A standing character starts with the right foot, while the left one carries the weight.
  EXPECT_TRUE(std::abs(events[0].time - 0.336f) < 1e-4f && events[0].text == "FootstepStimulusRight");
  // The second step follows half a clip after the first: 0.336 + 0.6 = 0.936.
  EXPECT_TRUE(std::abs(events[1].time - 0.936f) < 1e-4f && events[1].text == "FootstepStimulusLeft");
}

TEST(MotionText, CopiesAreMirroredReversedStretchedAndChanged)
{
  const auto clips = ReadText(R"(
    clip wave 1 still
     0   breath 0 at 0 0 -2
     1   lh ground 30 40 150 at 0 6 -2 hips 0 5 20
     0   hips 0 0 0
    clip other mirror wave
    clip back like wave 2 reverse
    set foe_
    clip wave like wave
     1   lh ground 30 30 120
     add at 0 0 -10)");
  ASSERT_TRUE(clips);
  EXPECT_LT(GetPalm(PlayClip(*clips, "pla_wave", 1), kLeft).GetDistanceTo({30, 40, 150}), 0.1f);
  // Mirroring changes the sign of y and swaps the hands, so the left palm at y 40 becomes the
  // right palm at y -40.
  EXPECT_LT(GetPalm(PlayClip(*clips, "pla_other", 1), kRight).GetDistanceTo({30, -40, 150}), 0.1f);
  // The copy lasts 2 s and runs backwards: 1.6 s is 0.4 s before its end, which is 0.2 s in the
  // source of 1 s.
  EXPECT_LT(PlayClip(*clips, "pla_back", 1.6f)[kHead].position.GetDistanceTo(
                PlayClip(*clips, "pla_wave", 0.2f)[kHead].position),
            0.1f);
  EXPECT_LT(GetPalm(PlayClip(*clips, "foe_wave", 1), kLeft).GetDistanceTo({30, 30, 120}), 0.1f);
  // The hips keep the sideways 6 of the source, because the add line changes only the height.
  EXPECT_LT(PlayClip(*clips, "foe_wave", 1)[kHips].position.GetDistanceTo({0, 6, 84}), 0.1f);
}

TEST(MotionText, TheChecksFindAFootOutOfReachAHandThatMissesThePartnerAndBodiesInEachOtherOrInTheFloor)
{
  const auto clips = ReadText(R"(
    clip split 1
     0 lf 120 9 rf -120 -9
    clip foe_far 1
    clip far 1 with=foe_far px=-150
     0 rh foe Head 0 0 170
    clip foe_near 1
    clip near 1 with=foe_near px=-14
    clip foe_kneel 1 free
     0 at 0 0 -45 lf 0 12 0 0 85 rf 0 -12 0 0 85
    clip kneel 1 with=foe_kneel px=-80
     0.5 !Free
    clip apart 1 with=foe_near px=-40)");
  // A clip without a fault comes first. It has the same partner as the clashing one, but stands at
  // -40 instead of -14, so the distance alone decides between the two.
  const Clip& apart = *FindClip(*clips, "pla_apart");
  EXPECT_TRUE(CheckMeasurements(apart, Measure(BakedClip(apart, *clips))));
  for (const auto& [name, fault] :
       {std::pair("pla_split", "slip"), {"pla_far", "grip"}, {"pla_near", "clash"}, {"pla_kneel", "sunk"}})
  {
    // A new listener for each clip keeps the messages of the one before out of the first text.
    const HeardErrors errors;
    const Clip& clip = *FindClip(*clips, name);
    EXPECT_FALSE(CheckMeasurements(clip, Measure(BakedClip(clip, *clips))));
    EXPECT_TRUE(errors.GetTexts().at(0).Contains(fault)) << name;
  }
}

TEST(MotionText, AnErrorIsReportedWithItsLine)
{
  for (const char* line : {"clip b", "clip a 1", "clip b like c", "clip b 2 with=a", "clip b 1 fast", " 2 at 0 0 0",
                           " 0 at 0 0", " 0 knees 1", " 0 use nothing", " 0 lh foe Head 0 0 0", "include test.motion"})
  {
    const HeardErrors errors;
    EXPECT_FALSE(ReadText(std::string("clip a 1\n") + line)) << line;
    // Exactly one message is expected: a rejected line must not cause further errors.
    ASSERT_EQ(errors.GetTexts().size(), 1u) << line;
    EXPECT_TRUE(errors.GetTexts()[0].Contains(*line == 'i' ? "test.motion:" : "test.motion:2")) << line;
  }
}

TEST_F(MadeAnimations, EverySetHasEveryClipWithTheEventsThatTheGameWaitsFor)
{
  const std::pair<const char*, const char*> kEvents[] = {
      {"Move|UpperBody|Shoot", "PullTrigger"},
      {"Move|UpperBody|Reload", "ReloadWeapon"},
      {"Enemy|ThrowGrenade", "throw_grenade"},
      {"EnemyCover|CoverSmall|Shoot|Top", "PullTrigger"},
      {"EnemyCover|CoverSmall|Shoot|Left", "PullTrigger"},
      {"EnemyCover|CoverSmall|Reload", "ReloadWeapon"},
      {"EnemyCover|CoverSmall|ThrowGrenade|Right", "throw_grenade"},
      {"EnemyCover|CoverBig|Shoot|Right", "PullTrigger"},
      {"EnemyCover|CoverBig|Reload", "ReloadWeapon"},
      {"EnemyCover|CoverBig|ThrowGrenade|Left", "throw_grenade"},
      {"Move|LowerBody|TurnLeft90|Attack", "FootstepStimulusRight"},
      {"Move|LowerBody|Move|Walk_270|Normal", "FootstepStimulusLeft"},
  };
  for (const char* set : kSets)
  {
    const auto body = Instantiate("Character.gsf", set);
    for (const auto& [path, event] : kEvents)
    {
      // A path that leads nowhere, or to a node that is no animation source, gives null. The
      // expectation then fails before the pointer is used, and the loop goes on to the next path.
      const auto* source = gstate::NodeCast<gstate::anim_source>(
          body->GetTopMachine()->FindChildRecursively(std::string("Normal|") + path));
      EXPECT_TRUE(source && HasEvent(*source->GetAnimation(), event)) << set << " " << path;
    }
    EXPECT_TRUE(Instantiate("CutsceneCharacter.gsf", set));
  }
  EXPECT_TRUE(Instantiate("Head.gsf", "Face"));
  EXPECT_TRUE(Instantiate("CutsceneAnim.gsf", "Avatar"));
}

// A standing foot must not slide while gaits and directions are blended.
TEST_F(MadeAnimations, AFootStaysOnItsSpotThroughTheBlendsOfTheBodyMachine)
{
  constexpr float kStep = 1.0f / 60.0f;
  const struct
  {
    // The angle is in degrees; walk and run are the two values of the speed parameters. Rows such
    // as walk 0.4 or run 0.5 test a partial blend.
    float angle, walk, run;
  } kCases[] = {{0, 1, 0},  {0, 0.4f, 0}, {0, 1, 0.5f}, {0, 1, 1},  {22, 1, 0},
                {70, 1, 0}, {115, 1, 0},  {200, 1, 0},  {290, 1, 0}};
  for (const auto& row : kCases)
  {
    const auto body = Instantiate("Character.gsf", "Avatar");
    gstate::state_machine& top = *body->GetTopMachine();
    auto& lower = *gstate::NodeCast<gstate::state_machine>(top.FindChildRecursively("Normal|Move|LowerBody"));
    // Enters the Move state directly, so that all measured frames belong to it and none to a way
    // of getting there.
    lower.Force(lower.FindChildByName("Move"));
    gstate::NodeCast<gstate::parameters>(lower.FindChildRecursively("Move|Parameters"))->SetValue(0, row.angle);
    auto& speeds = *gstate::NodeCast<gstate::parameters>(lower.FindChildRecursively("Move|WalkRun|Parameters"));
    speeds.SetValue(0, row.walk);
    speeds.SetValue(1, row.run);

    GrannyPoseCache cache;
    GrannyWorldPose world;
    GrannyTransform place;
    std::vector<hkvVec3> toe;
    for (int frame = 0; frame < 180; ++frame)
    {
      GStateAdvanceTime(*body, kStep);
      // Adds the root motion of the step just taken before the pose is built. Without it the body
      // would walk on the spot and a planted toe would seem to slide backwards.
      place.position += top.GetRootMotion(GStateInstanceTime(*body), kStep).translation;
      GrannyBuildWorldPose(m_Model->skeleton, *GStateSampleAnimationLOD(*body, cache, 0),
                           GrannyBuildCompositeTransform4x4(place), world);
      toe.push_back(world.matrices[kLeftToeBase].GetTranslation());
    }
    // Even while running, the slowest sixth of the frames belongs to the stance.
    std::vector<float> ways;
    for (size_t i = 1; i < toe.size(); ++i)
      ways.push_back(toe[i].GetDistanceTo(toe[i - 1]));
    std::ranges::sort(ways);
    // The 180 positions give 179 ways, and sorted index 29 is the fastest frame of the slowest
    // sixth. It may cover at most 15 % of the body's average way per frame: after 300 units in 180
    // frames that is 0.15 * 300 / 180 = 0.25.
    EXPECT_LT(ways[ways.size() / 6], 0.15f * place.position.GetLength() / 180)
        << row.angle << " " << row.walk << " " << row.run;
  }
}

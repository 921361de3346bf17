/*
 * Generates models and animation clips as files, so that tests can check the movement of
 * characters against known numbers. The fixture's constructor writes the models, then a rest-pose
 * clip for each clip attribute in the two state machine files, then the clips with travel, turns
 * or events, and at last loads them through ReloadAnimations. After that, tests make characters
 * with SpawnCharacter or MakeCharacter and move them with Walk. FinishNotices collects the IDs of
 * finished animation requests, and IsCloseTo compares positions with a tolerance.
 */
#pragma once

#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/World/ProgramCallbacks.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <optional>

// A world with a stick figure and clips with exact values, controlled by the game's own state machines. Every clip
// holds the rest pose. The clips in kClips also move the root or raise events.
//
//   GrannyEntity* guard = SpawnCharacter();
//   Walk(*guard, {1, 0, 0}, 2.0f);
class CharacterTest : public GameTest
{
protected:
  static constexpr const char* kGuardModel = "char_guard.model";  // animation set "Enemy"
  // "Avatar", which is the default for models that are not in the table.
  static constexpr const char* kPlayerModel = "char_player.model";
  static constexpr float kWalkSpeed = 140.0f;
  static constexpr float kRunSpeed = 450.0f;
  // 140 / 450 is about 0.31: the input at which that share of the run speed equals the walk speed.
  static constexpr float kWalkInput = kWalkSpeed / kRunSpeed;

  // These classes replace the two classes that derive from GrannyEntity in the game.
  struct PlayerCharacter : GrannyEntity
  {
    bool IsAvatar() const override { return true; }
  };
  struct GuardCharacter : GrannyEntity
  {
    bool IsEnemy() const override { return true; }
  };

  struct Clip
  {
    std::string name;
    float duration = 1.0f;
    hkvVec3 travel = {};  // way over the whole clip
    float turn = 0.0f;    // degrees to the left
    std::vector<GrannyTextEntry> events = {};
    std::optional<hkvVec3> start = {};    // position relative to the partner, for paired clips
    std::vector<GrannyTrack> bones = {};  // those that leave the rest pose
  };

  CharacterTest()
  {
    // The hook is global, so the destructor has to take it away again for tests that don't use
    // this fixture.
    GStateSetEventHook(ForwardAnimationEvent);
    for (const char* model : {"char_guard", "char_player", "crate"})
      WriteModel(model);
    // These come before kClips on purpose. A clip that is in both is written twice, and the later
    // file, with the travel and the events, must win.
    WriteClipsOf(kCharacterMachineFile, "pla_");
    WriteClipsOf(kHeadMachineFile, "face_");
    const std::vector<GrannyTextEntry> steps{{0.25f, "FootstepStimulusLeft"}, {0.75f, "FootstepStimulusRight"}};
    // For a clip of one second the travel is also the speed: pla_walk covers 140 units in its
    // second. Event times such as 0.25 lie within the clip.
    const Clip kClips[] = {
        {"pla_walk", 1.0f, {kWalkSpeed, 0, 0}, 0.0f, steps},
        {"pla_run", 1.0f, {kRunSpeed, 0, 0}, 0.0f, steps},
        {"pla_aim_walk", 1.0f, {kWalkSpeed, 0, 0}, 0.0f, steps},
        {"pla_sneak_walk", 1.0f, {90, 0, 0}, 0.0f, steps},
        {"pla_sneak_run", 1.0f, {200, 0, 0}, 0.0f, steps},
        {"pla_walk_90", 1.0f, {0, -110, 0}},
        {"pla_walk_270", 1.0f, {0, 110, 0}},
        {"pla_turn_l90", 1.0f, {}, 90.0f},
        {"pla_turn_r90", 1.0f, {}, -90.0f},
        {"pla_turn_l180", 1.0f, {}, 180.0f},
        {"pla_turn_r180", 1.0f, {}, -180.0f},
        {"pla_aim_turn_l90", 1.0f, {}, 90.0f},
        {"pla_aim_turn_r90", 1.0f, {}, -90.0f},
        {"pla_aim_turn_l180", 1.0f, {}, 180.0f},
        {"pla_aim_turn_r180", 1.0f, {}, -180.0f},
        {"pla_wave", 2.0f},
        {"pla_lunge", 2.0f, {200, 0, 0}},
    };
    for (const Clip& clip : kClips)
      WriteClip(clip);
    m_Data.Write("AnimationSets/AnimationSets.xml", "<sets><char model='char_guard.model' animset='Enemy'/></sets>");
    ReloadAnimations();
  }
  ~CharacterTest() override { GStateSetEventHook(nullptr); }

  // Makes a character. It is marked as always visible, because tests draw nothing.
  template <typename Character = GuardCharacter>
  GrannyEntity* SpawnCharacter(const hkvVec3& position = {}, const char* model = kGuardModel,
                               const std::map<VString, VString>& variables = {})
  {
    GrannyEntity* character = MakeCharacter<Character>(position, model, variables);
    // Comes after the mesh and the variables have been set, so that initialising can use them.
    // Tests that need a character before this step call MakeCharacter.
    character->InitFunction();
    return character;
  }
  GrannyEntity* SpawnPlayer(const hkvVec3& position = {})
  {
    return SpawnCharacter<PlayerCharacter>(position, kPlayerModel);
  }

  // Makes a character without loading it.
  template <typename Character = GuardCharacter>
  GrannyEntity* MakeCharacter(const hkvVec3& position = {}, const char* model = kGuardModel,
                              const std::map<VString, VString>& variables = {})
  {
    // The fixture keeps a reference and disposes of the character at the end, so tests don't
    // delete it.
    GrannyEntity* character = Add<Character>();
    character->SetPosition(position);
    character->SetMesh(VDynamicMesh::LoadFromFile(model));
    for (const auto& [name, value] : variables)
      EXPECT_TRUE(character->SetVariable(name.AsChar(), value.AsChar()));
    character->m_IsAlwaysVisible = true;
    return character;
  }

  void Walk(GrannyEntity& character, const hkvVec3& input, float seconds)
  {
    // The input is given again before each frame. Since 1/64 is added without rounding, 2 seconds
    // are exactly 128 frames. Unlike RunSeconds, a part of a frame counts as a whole one.
    for (float time = 0.0f; time < seconds; time += kFrameTime)
    {
      character.Move(input.x, input.y);
      RunFrames();
    }
  }

  // Files. Call ReloadAnimations after writing them.
  void WriteClip(const Clip& clip)
  {
    GrannyAnimation animation;
    animation.name = clip.name.c_str();
    animation.duration = clip.duration;
    animation.frameCount = 2;
    // Two root keys, for the start and the end of the clip. The turn is stored in radians: 90
    // degrees become about 1.57.
    animation.rootKeys = {{}, {clip.travel, clip.turn / kDegreesPerRadian}};
    animation.tracks.assign(clip.bones.begin(), clip.bones.end());
    GrannyTrackGroup& group = animation.trackGroups.emplace_back();
    // A paired clip also gets a track for the root, in its rest orientation, behind the tracks of
    // the other bones. The placement holds the position relative to the partner.
    if (clip.start)
    {
      animation.tracks.push_back({kGrannyRootName, {HumanoidRig::GetJoints().front().GetOrientation()}, {}});
      group.initialPlacement.position = *clip.start;
    }
    group.textTracks.emplace_back().entries.assign(clip.events.begin(), clip.events.end());
    WriteGrannyFile(clip.name, MakeAnimationFile(animation));
  }
  void WriteModel(const std::string& name, std::span<const HumanoidRig::Joint> joints = HumanoidRig::GetJoints())
  {
    VMeshData mesh;
    mesh.boundingBox = {{-20, -20, 0}, {20, 20, 200}};
    mesh.skeleton = HumanoidRig::MakeSkeleton(joints);
    // Each joint gets a small triangle of its own, tied to that bone alone: joint 2 has the
    // vertices 6, 7 and 8. The bone index is stored in one byte, so there can be at most 256
    // joints.
    for (size_t bone = 0; bone < joints.size(); ++bone)
    {
      for (const hkvVec3& corner : {hkvVec3(2, 0, 0), hkvVec3(0, 2, 0), hkvVec3(0, 0, 2)})
      {
        mesh.indices.push_back(static_cast<uint32_t>(mesh.vertices.size()));
        mesh.vertices.push_back({joints[bone].position + corner, {1, 0, 0}, {0, 1, 0, 1}, {}});
        mesh.boneWeights.emplace_back().bones[0] = static_cast<uint8_t>(bone);
      }
    }
    mesh.submeshes.emplace_back().indexCount = static_cast<uint32_t>(mesh.indices.size());
    WriteBytes(name + ".model", MakeMeshFile(mesh));
    // The mesh file and the Granny file share their name and skeleton, so that the bones of both
    // agree.
    WriteGrannyFile(name, MakeModelFile(mesh.skeleton));
  }
  void ReloadAnimations()
  {
    // The catalogue must be on disk, and the old files and sets must be freed, before loading
    // starts. Errors are forgotten in between, so those that remain come from this loading.
    m_Data.Write("GrannyFiles.csv", m_Catalogue);
    GrannyFileCache::FreeAll();
    FreeAnimationSets();
    m_Errors.Forget();
    LoadAnimationSets();
    PreloadSharedAnimations();
  }

  PhysicsScenery m_Scenery;

private:
  void WriteBytes(const std::string& path, const std::vector<uint8_t>& bytes)
  {
    m_Data.Write(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }
  void WriteGrannyFile(const std::string& name, const std::vector<uint8_t>& bytes)
  {
    WriteBytes("Granny/" + name + ".gr2", bytes);
    m_Catalogue += name + "\n";
  }
  void WriteClipsOf(const char* machineFile, const std::string& prefix)
  {
    const std::string kAttribute = "clip=\"";
    const VInStreamPtr stream = Vision::File.Open(machineFile);
    std::string text(static_cast<size_t>(stream->GetSize()), ' ');
    stream->Read(text.data(), text.size());
    // Searches the text for the attribute instead of parsing the XML. clip="wave" with the prefix
    // "pla_" becomes the clip pla_wave, one second long and without travel. Moving start behind
    // the attribute makes the search go on to the next one.
    for (size_t start = text.find(kAttribute); start != std::string::npos; start = text.find(kAttribute, start))
    {
      start += kAttribute.size();
      WriteClip({prefix + text.substr(start, text.find('"', start) - start)});
    }
  }

  std::string m_Catalogue;
};

// Records the finish notices of all characters.
class FinishNotices : public IVisCallbackHandler_cl
{
public:
  FinishNotices() { g_Callbacks.OnAnimationFinished.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    m_Ids.push_back(static_cast<AnimationFinishedData*>(data)->m_RequestId);
    // The action is taken out before it runs. It can therefore set m_OnNext for the notice after
    // this one, and a notice raised inside it doesn't run it a second time.
    if (const std::function<void()> action = std::exchange(m_OnNext, nullptr))
      action();
  }

  std::vector<int> m_Ids;
  std::function<void()> m_OnNext;  // called during the next notice
};

inline testing::AssertionResult IsCloseTo(const hkvVec3& actual, const hkvVec3& expected, float tolerance)
{
  // The straight distance counts, not the axes one by one, and a distance equal to the tolerance
  // still passes. A coordinate that isn't a number fails, because the comparison is false then.
  if (actual.GetDistanceTo(expected) <= tolerance)
    return testing::AssertionSuccess();
  return testing::AssertionFailure() << "it is " << actual.x << " " << actual.y << " " << actual.z;
}

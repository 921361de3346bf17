/*
 * Checks particle effects from their XML files through emission, motion and looks to their end.
 * Start writes a file with one group, loads it through the global group manager and creates an
 * effect, and Run moves the time of the whole manager forward in fixed steps. All effects share
 * that manager, so the fixture holds those that Start creates and disposes of them at the end.
 * Seeds and exact steps make the results repeatable, so that many checks can compare exact
 * numbers.
 */
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Particles/ParticleFile.h"
#include "tests/Support/ModelFixture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
class ParticlesTest : public ModelFixture
{
protected:
  // Starts an effect at the origin. It has one group with these attributes.
  VisParticleEffect_cl* Start(std::string_view attributes, uint32_t seed = 1)
  {
    VisParticleEffect_cl* effect = Load("<effect><group " + std::string(attributes) + "/></effect>")
                                       ->CreateParticleEffectInstance({}, {}, 1.0f, seed);
    // Held here, because an effect that nobody holds may be removed once it has finished.
    m_Holders.emplace_back(effect);
    return effect;
  }
  VSmartPtr<VisParticleEffectFile_cl> Load(const std::string& text)
  {
    // A new name for each file, so no test gets an earlier file of the same name from the manager.
    const std::string name = "particles/test" + std::to_string(m_FileCount++) + ".xml";
    m_Folder.Write(name, text);
    return VisParticleGroupManager_cl::GlobalManager().LoadFromFile(name.c_str());
  }
  ~ParticlesTest() override
  {
    // Disposal comes first, while the holders still keep the objects valid. Then the holders let
    // go, and what is left can be freed before the next test.
    for (const VSmartPtr<VisParticleEffect_cl>& effect : m_Holders)
      effect->DisposeObject();
    m_Holders.clear();
    VisTypedEngineObject_cl::FreeDisposedObjects();
  }

  // Advances every effect, not just the latest. Steps that are powers of two add up without
  // rounding, so ages can be compared exactly. Other times are rounded up to whole steps: 0.1
  // seconds at 1 / 64 take 7 steps.
  static void Run(float seconds, float step = 1.0f / 64.0f)
  {
    for (float time = 0.0f; time < seconds; time += step)
      VisParticleGroupManager_cl::Update(step);
  }

  std::vector<VSmartPtr<VisParticleEffect_cl>> m_Holders;
  int m_FileCount = 0;
};

int CountParticles(const VisParticleEffect_cl* effect)
{
  // A group that has run out is null and counts as empty.
  return effect->GetGroup(0) ? effect->GetGroup(0)->GetParticleCount() : 0;
}
}

TEST_F(ParticlesTest, LivesExactlyAsLongAsItsFileSays)
{
  for (const float step : {1.0f / 64, 1.0f / 16, 0.25f})
  {
    VisParticleEffect_cl* effect = Start(R"(emit="1" life="0.25 0.5" rate="8")");
    ASSERT_TRUE(effect->GetGroup(0)) << "from the first moment on";
    // The group emits for 1 second, and the last particle may live for 0.5 more. The longer of the
    // two life times counts.
    EXPECT_EQ(effect->GetGroup(0)->GetLifeTime(), 1.5f);
    EXPECT_FALSE(effect->GetGroup(0)->IsEndless());
    Run(1.25f, step);
    ASSERT_TRUE(effect->GetGroup(0)) << step;
    EXPECT_EQ(effect->GetGroup(0)->GetAge(), 1.25f);
    Run(0.25f, step);
    EXPECT_FALSE(effect->GetGroup(0)) << step;
    EXPECT_TRUE(effect->IsFinished());
  }
}

TEST_F(ParticlesTest, EmitsTheSameWhateverTheLengthOfFrames)
{
  for (const float step : {1.0f / 128, 1.0f / 32, 0.25f})
  {
    VisParticleEffect_cl* effect = Start(R"(emit="1" life="10" rate="50" speed="100" direction="1/0/0" max="1000")");
    Run(0.5f, step);
    // At 50 per second, particles are born at 0, 0.02 and so on. Those up to 0.48 make 25, and the
    // emission that ends at 1 second leads to 50.
    EXPECT_EQ(CountParticles(effect), 25) << step;
    Run(1.0f, step);
    EXPECT_EQ(CountParticles(effect), 50) << step;
    float nearest = 1000.0f;
    for (const hkvVec3& position : effect->GetGroup(0)->GetPositions())
      nearest = std::min(nearest, position.x);
    // At 1.5 seconds the last particle is 0.52 seconds old and has flown 52 units at a speed of
    // 100. If births were tied to the frames, this would change with the step.
    EXPECT_NEAR(nearest, 52, 0.1f) << "the last one, born at 0.98 s; step " << step;
  }
}

TEST_F(ParticlesTest, StartsWithABurstAndKeepsToItsMost)
{
  VisParticleEffect_cl* effect = Start(R"(burst="12" rate="0" life="1")");
  Run(0.1f, 0.1f);
  EXPECT_EQ(CountParticles(effect), 12);
  // 250000 births would fall into each step, so the limit of 30 decides. After 5 seconds at a life
  // of 1 second, dead particles must have been replaced.
  effect = Start(R"(rate="1000000" max="30" life="1" emit="0")");
  Run(5.0f, 0.25f);
  EXPECT_EQ(CountParticles(effect), 30);
}

TEST_F(ParticlesTest, BurstsOnlyOnceTimePasses)
{
  VisParticleEffect_cl* effect = Start(R"(burst="3" rate="0" life="1")");
  // An update of zero length must not use up the burst, which still comes with the next one.
  VisParticleGroupManager_cl::Update(0.0f);
  EXPECT_EQ(CountParticles(effect), 0);
  VisParticleGroupManager_cl::Update(0.1f);
  EXPECT_EQ(CountParticles(effect), 3);
}

TEST_F(ParticlesTest, FollowsItsCurvesOverEachLife)
{
  VisParticleEffect_cl* effect =
      Start(R"(burst="1" rate="0" life="2" size="0:10 0.5:30 1:0" alpha="0:1 1:0" color="200,100,50,255" spin="90")");
  effect->SetColor(VColorRef(255, 255, 0));
  effect->SetScaling(2.0f);
  VisParticleGroupManager_cl::Update(1.0f);
  const VisParticleGroup_cl* group = effect->GetGroup(0);
  // At 1 of 2 seconds the size curve is at its middle value of 30, and the scaling doubles it to
  // 60.
  EXPECT_NEAR(group->GetSizes()[0], 60, 0.01f);
  const VColorRef color = group->GetColors()[0];
  // The effect's color is multiplied in: red and green keep their values, and blue times 0 is 0.
  // The alpha curve is halfway, at about 128.
  EXPECT_THAT((std::vector<int>{color.r, color.g, color.b}), ElementsAre(200, 100, 0));
  EXPECT_NEAR(color.a, 128, 1);
  const float angle = group->GetAngles()[0];
  VisParticleGroupManager_cl::Update(0.5f);
  // The difference is compared, so the angle at birth does not matter. 90 degrees per second make
  // 45 in half a second.
  EXPECT_NEAR(group->GetAngles()[0] - angle, 45, 0.01f);
  // At 1.5 seconds the curve is halfway between 30 and 0, and 15 doubled is 30.
  EXPECT_NEAR(group->GetSizes()[0], 30, 0.01f);
}

TEST_F(ParticlesTest, FliesByItsSpeedGravityAndDrag)
{
  VisParticleEffect_cl* effect = Start(R"(burst="1" rate="0" life="9" speed="100" direction="1/0/0" gravity="50")");
  // Turned before time passes, because the burst is born with the first update.
  effect->SetOrientation({90, 0, 0});
  Run(2.0f);
  // The direction turns with the effect, so 2 seconds at 100 lead 200 units along y. Gravity stays
  // upright: 50 * 2 * 2 / 2 = 100 downwards.
  ExpectNear(effect->GetGroup(0)->GetPositions()[0], {0, 200, -100}, 0.1f);

  effect = Start(R"(burst="1" rate="0" life="9" speed="100" direction="1/0/0" drag="2")");
  Run(4.0f);
  EXPECT_NEAR(effect->GetGroup(0)->GetPositions()[0].x, 50, 0.2f) << "100 / 2, where it comes to rest";
}

TEST_F(ParticlesTest, StartsWithinItsShapeAndCone)
{
  const struct
  {
    // Limits are checked from both sides: isInside keeps particles from leaving the shape, and
    // reach makes sure that they fill it. Extents are full sizes, so 20 allows 10 to either side.
    const char* attributes;
    bool (*isInside)(const hkvVec3& place);
    float reach;  // distance along x that some particles must reach
  } kCases[] = {
      {R"(shape="box" extent="20/4/0")",
       [](const hkvVec3& place) { return std::abs(place.x) <= 10 && std::abs(place.y) <= 2 && place.z == 0; }, 9},
      {R"(shape="sphere" extent="20/20/20")", [](const hkvVec3& place) { return place.GetLength() <= 10.01f; }, 8},
      {R"(speed="100" direction="1/0/0" spread="30")",
       [](const hkvVec3& place) {
         return place.GetAngleBetween({1, 0, 0}) < 30.1f;
       },
       12},
  };
  for (const auto& row : kCases)
  {
    VisParticleEffect_cl* effect = Start(std::string(R"(burst="500" max="500" rate="0" life="1" )") + row.attributes);
    VisParticleGroupManager_cl::Update(0.125f);
    float reach = 0.0f;
    for (const hkvVec3& place : effect->GetGroup(0)->GetPositions())
    {
      ASSERT_TRUE(row.isInside(place)) << row.attributes << ": " << place.x << "/" << place.y << "/" << place.z;
      reach = std::max(reach, place.x);
    }
    EXPECT_GT(reach, row.reach) << row.attributes;
    const hkvAlignedBBox& box = effect->GetVisibilityBoundingBox();
    // The box used for visibility must cover the farthest particle, or it could vanish while still
    // in view.
    EXPECT_TRUE(box.Contains({reach, 0, 0}));
  }
}

TEST_F(ParticlesTest, StaysBehindUnlessItIsAttached)
{
  VisParticleEffect_cl* trail = Start(R"(burst="1" rate="0" life="9")");
  VisParticleEffect_cl* marker = Start(R"(burst="1" rate="0" life="9" attached="1")");
  VisParticleGroupManager_cl::Update(0.1f);
  for (VisParticleEffect_cl* effect : {trail, marker})
    effect->SetPosition({50, 0, 0});
  VisParticleGroupManager_cl::Update(0.1f);
  ExpectNear(trail->GetGroup(0)->GetPositions()[0], {0, 0, 0});
  ExpectNear(marker->GetGroup(0)->GetPositions()[0], {50, 0, 0});
  for (VisParticleEffect_cl* effect : {trail, marker})
  {
    // With true the living particles are carried along, even those of the trail. The marker must
    // move by 10 just once, although it is attached and carried too.
    effect->IncPosition({0, 10, 0}, true);
    effect->UpdateVisibilityBoundingBox();
  }
  ExpectNear(trail->GetGroup(0)->GetPositions()[0], {0, 10, 0});
  ExpectNear(marker->GetGroup(0)->GetPositions()[0], {50, 10, 0});
}

TEST_F(ParticlesTest, FastEffectsLeaveNoGaps)
{
  VisParticleEffect_cl* effect = Start(R"(rate="100" emit="0" life="9" max="1000")");
  VisParticleGroupManager_cl::Update(0.1f);
  // The effect jumps 100 units within one update that brings 10 births. Spread over the way, they
  // lie 10 apart, which is below the limit of 11.
  effect->SetPosition({100, 0, 0});
  VisParticleGroupManager_cl::Update(0.1f);
  std::vector<float> places;
  for (const hkvVec3& position : effect->GetGroup(0)->GetPositions())
    places.push_back(position.x);
  std::ranges::sort(places);
  for (size_t i = 1; i < places.size(); ++i)
    EXPECT_LT(places[i] - places[i - 1], 11);
  // Particles must not start on the way that the effect has moved while it was hidden.
  effect->SetVisible(false);
  // This update passes while the effect is hidden. Afterwards the jump to 5000 must not be filled,
  // so particles lie near the old place or near the new one.
  VisParticleGroupManager_cl::Update(0.1f);
  effect->SetVisible(true);
  effect->SetPosition({5000, 0, 0});
  VisParticleGroupManager_cl::Update(0.1f);
  for (const hkvVec3& position : effect->GetGroup(0)->GetPositions())
    EXPECT_TRUE(position.x < 101 || position.x > 4999) << position.x;
}

TEST_F(ParticlesTest, StartsOnTheSkinOfAnEntity)
{
  Write("stand.model", MakeBonedFloor());
  VisBaseEntity_cl* entity = AddAt<VisBaseEntity_cl>({0, 0, 500});
  entity->SetMesh(VDynamicMesh::LoadFromFile("stand.model"));
  VisParticleEffect_cl* effect = Start(R"(shape="mesh" rate="0" burst="200" max="200" life="9")");
  effect->SetMeshEmitter(entity);
  const auto countBetween = [&](float low, float high) {
    // Restarting brings a new burst, which takes its places from the entity as it is now.
    effect->Restart();
    VisParticleGroupManager_cl::Update(0.1f);
    return std::ranges::count_if(effect->GetGroup(0)->GetPositions(), [&](const hkvVec3& place) {
      return place.z >= low && place.z <= high && std::abs(place.x) <= 50 && std::abs(place.y) <= 50;
    });
  };
  EXPECT_EQ(countBetween(499.9f, 500.1f), 200);
  const VSmartPtr<VisAnimConfig_cl> config = VisAnimConfig_cl::CreateSkeletalConfig(entity->GetMesh());
  entity->SetAnimConfig(config);
  // Bone translations are places in the world, so this half of the floor moves from 500 to 900.
  config->GetFinalResult()->SetCustomBoneTranslation(1, {0, 0, 900});
  const auto onArm = countBetween(899.9f, 900.1f);
  // About 100 of the 200 particles are expected there. The limits leave wide room for chance.
  EXPECT_GT(onArm, 60) << "half of the surface hangs on that bone";
  EXPECT_LT(onArm, 140);
  entity->DisposeObject();
  EXPECT_EQ(countBetween(0, 0), 200) << "at the effect's own place again";
}

TEST_F(ParticlesTest, GravityPointsPull)
{
  VisParticleEffect_cl* effect = Start(R"(burst="1" rate="0" life="9")");
  const VSmartPtr<VisParticleGravityPoint_cl> point(new VisParticleGravityPoint_cl(40, 50));
  point->m_Position = {30, 0, 0};
  effect->AddConstraint(point);
  Run(0.5f);
  // The point pulls with an acceleration of 50: 50 * 0.5 * 0.5 / 2 = 6.25.
  EXPECT_NEAR(effect->GetGroup(0)->GetPositions()[0].x, 6.25f, 0.2f);
}

TEST_F(ParticlesTest, CanBePausedFinishedAndRestarted)
{
  VisParticleEffect_cl* effect = Start(R"(emit="0" life="1" rate="10")");
  EXPECT_TRUE(effect->GetGroup(0)->IsEndless());
  Run(2.0f);
  effect->SetPause(true);
  Run(2.0f);
  // The 2 seconds that passed during the pause do not count.
  EXPECT_EQ(effect->GetGroup(0)->GetAge(), 2.0f);
  effect->SetPause(false);
  // Stops the emission but lets living particles end their life of 1 second. That is why the group
  // is still there after 0.5 seconds and gone after 1.
  effect->SetFinished();
  ASSERT_TRUE(effect->GetGroup(0)) << "living particles run out";
  EXPECT_FALSE(effect->GetGroup(0)->IsEndless());
  Run(0.5f);
  EXPECT_TRUE(effect->GetGroup(0));
  Run(0.5f);
  EXPECT_TRUE(effect->IsFinished());
  // A finished effect stays usable, so Restart can bring it back: 0.5 seconds at 10 per second
  // give 5 particles.
  EXPECT_FALSE(effect->IsDisposed());
  effect->Restart();
  Run(0.5f);
  EXPECT_EQ(CountParticles(effect), 5);
  effect->SetRemoveWhenFinished(true);
  effect->SetFinished();
  Run(1.0f);
  EXPECT_TRUE(effect->IsDisposed());
}

TEST_F(ParticlesTest, GoesWhenNobodyCanStartItAgain)
{
  const auto file = Load(R"(<effect><group emit="0.5" life="0.5"/></effect>)");
  // Made without Start, which would hold the effect and so keep it from going.
  const VWeakPtr<VisParticleEffect_cl> forgotten(file->CreateParticleEffectInstance({}));
  VSmartPtr<VisParticleEffect_cl> held(file->CreateParticleEffectInstance({}));
  Run(2.0f);
  EXPECT_FALSE(forgotten);
  // Both effects finished after 1 second. This one stays because its holder could still restart
  // it.
  EXPECT_FALSE(held->IsDisposed());
  held = nullptr;
  // The effect is taken away during an update, not at the moment its holder lets go.
  Run(0.1f);
  EXPECT_TRUE(VisParticleEffect_cl::GetEffects().empty());
}

TEST_F(ParticlesTest, RaysReachAsFarAsTheyAreTold)
{
  VisParticleEffect_cl* laser = Start(R"(kind="ray" emit="0" size="0:4 1:4" alpha="0:1 1:0" life="1")");
  laser->SetPosition({0, 0, 100});
  laser->SetOrientation({90, 0, 0});
  laser->SetRayLength(250);
  Run(3.0f);
  const VisParticleGroup_cl* ray = laser->GetGroup(0);
  ASSERT_TRUE(ray);
  EXPECT_EQ(ray->GetType(), VParticleGroupType::Ray);
  ExpectNear(ray->GetPositions()[0], {0, 0, 100});
  // The turn by 90 degrees points the ray along y, and its length of 250 starts at the effect's
  // place.
  ExpectNear(ray->GetRayEnd(), {0, 250, 100});
  // An endless ray stays at the start of its curves, although 3 seconds are more than its life of
  // 1. The curves begin to run with SetFinished.
  EXPECT_EQ(ray->GetColors()[0].a, 255);
  EXPECT_TRUE(laser->GetVisibilityBoundingBox().Contains({0, 249, 100}));
  laser->SetFinished();
  Run(0.5f);
  EXPECT_NEAR(ray->GetColors()[0].a, 128, 2) << "it fades as a particle would";
  Run(0.5f);
  EXPECT_TRUE(laser->IsFinished());
}

TEST_F(ParticlesTest, TheSameSeedGivesTheSameCourse)
{
  constexpr const char* kAttributes = R"(rate="20" life="0.5 2" speed="10 50" spread="180")";
  // Each call starts a new effect beside the earlier ones, so equal places also show that effects
  // do not disturb each other's course.
  const auto getPlace = [&](uint32_t seed) {
    VisParticleEffect_cl* effect = Start(kAttributes, seed);
    Run(1.0f);
    return effect->GetGroup(0)->GetPositions()[3];
  };
  EXPECT_EQ(getPlace(7), getPlace(7));
  EXPECT_NE(getPlace(7), getPlace(8));
}

TEST_F(ParticlesTest, AWrongValueCostsOneWarningAndItself)
{
  // Nine values of the first group are wrong, while its emit is good. The unknown element and the
  // unknown attribute speedy bring the warnings to 11.
  const auto file = Load(R"(<effect>
    <group rate="-1" life="0" max="1000000000" color="1,2" size="0:1 1" spread="nan" order="0x1g" shape="cube"
           extent="1/2" emit="2"/>
    <gruop/>
    <group kind="refract" blend="additive" order="0x800" speedy="1"/>
  </effect>)");
  ASSERT_TRUE(file);
  EXPECT_EQ(m_Errors.GetTexts().size(), 11u);
  EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), HasSubstr("particles/test0.xml:2: '-1' is no value of rate"));
  ASSERT_EQ(file->GetGroups().size(), 2u);
  // A refused value leaves the default of 20, and the good emit next to it still counts.
  EXPECT_EQ(file->GetGroups()[0]->rate, 20.0f);
  EXPECT_EQ(file->GetGroups()[0]->emitTime, 2.0f);
  const VSmartPtr<VisParticleEffect_cl> effect(file->CreateParticleEffectInstance({}));
  // Not made by Start, so it is handed over to the fixture for disposal.
  m_Holders.push_back(effect);
  EXPECT_EQ(effect->GetGroup(1)->m_RenderOrder, kRenderOrder_Refracting);
  EXPECT_EQ(effect->GetGroup(1)->GetTransparency(), 3);
}

TEST_F(ParticlesTest, ALevelPlacesEffects)
{
  m_Folder.Write("particles/fire.xml", R"(<effect><group emit="0"/></effect>)");
  m_Folder.Write("hall.zone", R"(<ZoneObjects version="1" zone="hall"><Layer name="hall">
    <Object class="VisParticleEffect_cl" id="8" key="fire" pos="10/0/0">
      <P n="File" v="particles/fire.xml"/><P n="Scaling" v="2"/><P n="Paused" v="TRUE"/></Object>
    <Object class="VisParticleEffect_cl" id="9"><P n="File" v="particles/missing.xml"/></Object>
    </Layer></ZoneObjects>)");
  VObjectLoader loader("hall.zone", nullptr);
  loader.CreateAllObjects();
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
  ASSERT_EQ(loader.GetObjects().size(), 2u);
  // Holders follow the order of the file: the fire is 0, and the effect without a file is 1. The
  // cast relies on both objects being particle effects.
  for (const VObjectLoader::LoadedObject& loaded : loader.GetObjects())
    m_Holders.emplace_back(static_cast<VisParticleEffect_cl*>(loaded.object.Get()));
  const VisParticleEffect_cl& fire = *m_Holders[0];
  ExpectNear(fire.GetPosition(), {10, 0, 0});
  EXPECT_EQ(fire.GetScaling(), 2.0f);
  EXPECT_TRUE(fire.IsPaused());
  EXPECT_EQ(fire.GetGroupCount(), 1);
  // The missing file costs one warning, but the object is still created and counts as finished.
  EXPECT_TRUE(m_Holders[1]->IsFinished());
  Run(1.0f);
  EXPECT_FALSE(m_Holders[1]->IsDisposed()) << "others may look for it";
  EXPECT_EQ(Copy(m_Holders[0].Get())->GetGroupCount(), 1);
}

/*
 * Measures the physics module under rays through a hall of static boxes, walking character
 * controllers and ragdolls, with the same rays in plain Bullet as a yardstick. Both ray benchmarks
 * draw their boxes and rays through PickPoint from equally seeded generators, so times and hit
 * rates can be compared. Scenes are built before the state loop and thus outside the measured
 * time.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/Model.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/Ragdoll.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Entity.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "tests/Support/PhysicsScenery.h"

#include <filesystem>
#include <random>

#include <benchmark/benchmark.h>
#include <btBulletCollisionCommon.h>

static constexpr int kBodyCount = 3000;
static constexpr float kFrame = 1.0f / 60.0f;

// Returns a random point in a hall of 100 x 100 x 10 m.
static hkvVec3 PickPoint(std::minstd_rand& random)
{
  const auto pick = [&random](unsigned int size) { return static_cast<float>(random() % size); };
  // Braces fix the order of the draws as x, y, z. Both ray benchmarks need this for equal scenes.
  return {pick(10000), pick(10000), pick(1000)};
}

static vPhysXModule& GetHallOfBoxes()
{
  // The threads of BM_Ray arrive here together. One initialises the static local while the others
  // wait, so the hall is built once.
  static vPhysXModule& physics = []() -> vPhysXModule& {
    auto* module = new vPhysXModule;
    std::minstd_rand random;
    for (int i = 0; i < kBodyCount; ++i)
    {
      auto* entity = new VisBaseEntity_cl;
      auto* body = new vPhysXRigidBody;
      entity->SetPosition(PickPoint(random));
      body->m_MotionType = PhysicsMode::Static;
      body->m_BoxSize = {100, 100, 100};
      entity->AddComponent(body);
    }
    return *module;
  }();
  return physics;
}

// Finds the closest hit among 3,000 bodies, from four threads at once. At most 1.5 times BM_RayInBareBullet.
static void BM_Ray(benchmark::State& state)
{
  vPhysXModule& physics = GetHallOfBoxes();
  // The hall uses the default seed 1, so seeds 2 to 5 keep the threads from repeating the sequence
  // that placed the boxes.
  std::minstd_rand random(static_cast<unsigned int>(state.thread_index()) + 2);
  WeaponLaserRaycast ray;
  int hits = 0;
  for (auto _ : state)
  {
    // Drawn in its own statement, because the evaluation order of two calls in one argument list
    // is unspecified.
    const hkvVec3 start = PickPoint(random);
    ray.Aim(start, PickPoint(random));
    physics.PerformRaycast(&ray, kCollisionMask_Sight);
    hits += ray.m_HasHit;
  }
  // Hits divided by iterations give the share of rays that hit, from 0 to 1.
  state.counters["hits"] = benchmark::Counter(hits, benchmark::Counter::kAvgIterations);
}

// Bullet's own ray test is not thread-safe, so each thread has a copy of the world.
static void BM_RayInBareBullet(benchmark::State& state)
{
  const auto pickPoint = [](std::minstd_rand& random) {
    const hkvVec3 point = PickPoint(random) * 0.01f;
    return btVector3(point.x, point.y, point.z);
  };
  btBoxShape box({0.5f, 0.5f, 0.5f});
  // The world keeps pointers to these objects, so the vector has its full size from the start and
  // must not grow. The world is declared last and so destroyed before everything it uses.
  std::vector<btCollisionObject> bodies(kBodyCount);
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher(&configuration);
  btDbvtBroadphase broadphase;
  btCollisionWorld world(&dispatcher, &broadphase, &configuration);
  std::minstd_rand random;
  for (btCollisionObject& body : bodies)
  {
    body.setCollisionShape(&box);
    // Must precede addCollisionObject, which computes the bounds for the broadphase from this
    // transform.
    body.setWorldTransform(btTransform(btMatrix3x3::getIdentity(), pickPoint(random)));
    world.addCollisionObject(&body);
  }
  random.seed(static_cast<unsigned int>(state.thread_index()) + 2);
  int hits = 0;
  for (auto _ : state)
  {
    const btVector3 start = pickPoint(random), end = pickPoint(random);
    btCollisionWorld::ClosestRayResultCallback result(start, end);
    world.rayTest(start, end, result);
    hits += result.hasHit();
  }
  state.counters["hits"] = benchmark::Counter(hits, benchmark::Counter::kAvgIterations);
}

// Simulates 40 controllers that walk up and down stairs. At most 1 ms a step.
static void BM_FortyControllers(benchmark::State& state)
{
  vPhysXModule physics;
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddStairs({0, 0, 0}, 20, 18, 30, 4000);
  std::vector<VisBaseEntity_cl*> walkers;
  // Steps of 100 from -1950 to 1950 make 40 walkers.
  for (float y = -1950; y < 2000; y += 100)
  {
    walkers.push_back(new VisBaseEntity_cl);
    walkers.back()->SetPosition({-500, y, 0});
    walkers.back()->AddComponent(new vPhysXCharacterController);
  }
  int frame = 0;
  for (auto _ : state)
  {
    // Frames 0 to 199 ask for 5 cm each, 10 m in all, and frames 200 to 399 lead back.
    const float stride = frame++ / 200 % 2 == 0 ? 5.0f : -5.0f;
    for (VisBaseEntity_cl* walker : walkers)
      walker->IncMotionDeltaUser({stride, 0, 0});
    physics.Step(kFrame);
  }
  for (VisBaseEntity_cl* walker : walkers)
    walker->DisposeObject();
}

// Simulates 60 ragdolls that follow their animations and 4 that fall. At most 2 ms a step.
static void BM_Ragdolls(benchmark::State& state)
{
  Vision::File.AddDataDirectory((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data").c_str());
  vPhysXModule physics;
  PhysicsScenery scenery;
  scenery.AddFloor();
  GrannyModelInstance model;
  model.model = new GrannyModel(HumanoidRig::MakeSkeleton());
  grp_collection* collection = grp_loadCollection("ragdoll/collection.xml");
  auto* owner = new VisBaseEntity_cl;
  std::vector<grp_mapping*> ragdolls;
  std::vector<NxActor*> animated;
  for (int i = 0; i < 64; ++i)
  {
    // One owner serves all ragdolls and moves on before each mapping is created. The grid has 8
    // columns: i = 13 gives column 5, row 1, so {1000, 200, 0}.
    owner->SetPosition({200.0f * static_cast<float>(i % 8), 200.0f * static_cast<float>(i / 8), 0});
    ragdolls.push_back(grp_createMapping(*collection, *physics.GetNxScene(), model, *owner));
    // The test of i skips the first four ragdolls. Their limbs stay dynamic and fall, while the
    // others become kinematic and go only where the loop below moves them.
    for (int limb = 0; i >= 4 && limb < grp_getNumActors(*ragdolls.back()); ++limb)
      animated.emplace_back(grp_getActor(*ragdolls.back(), limb))->RaiseBodyFlag(NX_BF_KINEMATIC);
  }
  int frame = 0;
  for (auto _ : state)
  {
    const hkvVec3 stride(frame++ / 30 % 2 == 0 ? 2.0f : -2.0f, 0, 0);
    for (NxActor* actor : animated)
      actor->MoveGlobalPosition(actor->GetGlobalPosition() + stride);
    // A ragdoll at rest would fall asleep and make the later steps cheaper.
    for (size_t i = 0; i < 4; ++i)
      grp_getActor(*ragdolls[i], 0)->WakeUp();
    physics.Step(kFrame);
  }
  // The mappings go first, while their collection, owner and physics scene still exist.
  for (grp_mapping* ragdoll : ragdolls)
    grp_releaseMapping(ragdoll);
  grp_releaseCollection(collection);
  owner->DisposeObject();
}

// The ray benchmarks come last, because their hall keeps its physics module.
BENCHMARK(BM_FortyControllers)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_Ragdolls)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_Ray)->Threads(4);
BENCHMARK(BM_RayInBareBullet)->Threads(4);

BENCHMARK_MAIN();

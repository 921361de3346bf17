/*
 * Checks how long debug shapes stay, that several threads may insert them, and where they appear
 * on the screen. The first tests need no picture: primitives that count their Draw calls take the
 * place of shapes, and a frame is a Draw followed by a timer step. The later ones render through
 * GetDebugPrimitives and VDebugDraw into a video frame and measure the coloured pixels. Debug
 * output must be switched on beforehand, because nothing is added or shown without it.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

#include <thread>

namespace
{
constexpr VColorRef kRed(255, 0, 0);

// Counts how often it is drawn. The counter belongs to the caller and has to live for as long as
// the manager may still draw the primitive.
class CountedPrimitive : public DebugPrimitive
{
public:
  explicit CountedPrimitive(int& count) : m_Count(count) {}
  void Draw(bool) const override { ++m_Count; }

private:
  int& m_Count;
};

// Tests with frames of a quarter of a second.
class DebugPrimitiveManagerTest : public testing::Test
{
protected:
  DebugPrimitiveManagerTest()
  {
    SetDebugOutputEnabled(true);
    Vision::GetTimer()->SetFixedStep(0.25f);
  }
  ~DebugPrimitiveManagerTest() override { SetDebugOutputEnabled(false); }

  // Returns in how many frames a shape of this duration is drawn. Ten frames cover 2.5 seconds; a
  // shape that lasts longer would stay in the manager with a reference to the local count.
  int CountPictures(float duration, int frames = 10)
  {
    int count = 0;
    m_Manager.Insert(std::make_unique<CountedPrimitive>(count), false, duration);
    for (int i = 0; i < frames; ++i)
      DrawFrame();
    return count;
  }
  // Draws before time moves on, so a new shape is first seen at age 0.
  void DrawFrame()
  {
    m_Manager.Draw();
    Vision::GetTimer()->Update();
  }

  DebugPrimitiveManager m_Manager;
};
}

TEST_F(DebugPrimitiveManagerTest, ShapesLastAsLongAsTheyWereAskedTo)
{
  EXPECT_EQ(CountPictures(0.0f), 1);
  EXPECT_EQ(CountPictures(0.1f), 1);
  // Drawn at 0, 0.25, 0.5 and 0.75 seconds and gone at 1.0. The shorter durations above still get
  // their one picture, while a negative one gets none.
  EXPECT_EQ(CountPictures(1.0f), 4);
  EXPECT_EQ(CountPictures(-0.1f), 0);
  EXPECT_EQ(CountPictures(hkvVec3::Unset().x), 0);
}

TEST_F(DebugPrimitiveManagerTest, NothingIsAddedOrShownWhileDebugOutputIsOff)
{
  int count = 0;
  // Would last 10 seconds, and only 2.5 pass below. That it is not drawn at the end shows that
  // switching output off drops shapes instead of hiding them for a while.
  m_Manager.Insert(std::make_unique<CountedPrimitive>(count), true, 10.0f);
  SetDebugOutputEnabled(false);
  EXPECT_EQ(CountPictures(10.0f), 0);
  SetDebugOutputEnabled(true);
  DrawFrame();
  EXPECT_EQ(count, 0);
}

TEST_F(DebugPrimitiveManagerTest, ShapesMayComeFromAnyThread)
{
  constexpr int kThreads = 4;
  constexpr int kShapes = 500;
  // The threads only insert. The counters go up inside Draw, on the main thread, so plain ints are
  // enough.
  int counts[kThreads] = {};
  std::vector<std::thread> threads;
  for (int& count : counts)
    threads.emplace_back([&] {
      for (int i = 0; i < kShapes; ++i)
      {
        const VLock lock(m_Manager.GetLock());  // callers hold the lock while they insert several shapes
        m_Manager.Insert(std::make_unique<CountedPrimitive>(count), i % 2, 0.0f);
      }
    });
  for (int i = 0; i < 20; ++i)
    DrawFrame();
  for (std::thread& thread : threads)
    thread.join();
  // Shows what came in after the last of the 20 frames. With a duration of 0 each shape is drawn
  // once, so a count below 500 means a lost shape and one above it a shape drawn twice.
  DrawFrame();
  for (int count : counts)
    EXPECT_EQ(count, kShapes);
}

namespace
{
class DebugShapeTest : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    SetDebugOutputEnabled(true);
  }
  void TearDown() override
  {
    SetDebugOutputEnabled(false);
    VideoFixture::TearDown();
  }

  DebugPrimitiveManager m_Manager;
};
}

// The view is from the origin along x. One centimetre in the plane x = 160 is one pixel.
TEST_F(DebugShapeTest, EveryShapeHasItsPlaceAndSize)
{
  using Manager = DebugPrimitiveManager;
  // The middle of the picture is pixel (160, 120). y grows to the left and z upwards, so kLeft
  // appears in column 160 - 50 = 110.
  static constexpr hkvVec3 kCenter(160, 0, 0);
  static constexpr hkvVec3 kLeft(160, 50, 0);
  static constexpr hkvVec3 kForward(1, 0, 0);
  const struct
  {
    const char* name;
    void (*add)(Manager&);
    int left, top, right, bottom;  // borders of the covered area; they may differ by some pixels
  } cases[] = {
      {"line", [](Manager& shapes) { shapes.AddLine(kCenter, kLeft, kRed, 0, 3); }, 110, 119, 160, 121},
      {"arrow", [](Manager& shapes) { shapes.AddArrow(kCenter, kLeft, kRed); }, 110, 115, 160, 125},
      {"frustum", [](Manager& shapes) { shapes.AddFrustum(kCenter, kLeft, kRed); }, 110, 118, 160, 122},
      {"point", [](Manager& shapes) { shapes.AddPoint(kCenter, kRed); }, 155, 115, 165, 125},
      {"box of two corners",
       [](Manager& shapes) {
         // The near face at x = 160 sets the borders: y from -20 to 20 gives columns 140 to 180,
         // and z from -10 to 10 gives rows 110 to 130.
         shapes.AddAABB({160, -20, -10}, {200, 20, 10}, kRed);
       },
       140, 110, 180, 130},
      {"box of a half size",
       [](Manager& shapes) {
         shapes.AddObjectAABB({170, 0, 0}, {10, 20, 30}, kRed);
       },
       140, 90, 180, 150},
      {"turned box",
       [](Manager& shapes) {
         // These are full sizes, unlike the half sizes above. The turn lays the 60 along y and the
         // 40 along x, so the near face is at 180 - 20 = 160 and covers columns 130 to 190.
         shapes.AddBox({180, 0, 0}, hkvEulerUtil::ConvertEulerToMat3_Deg(90, 0, 0), {60, 40, 20}, kRed);
       },
       130, 110, 190, 130},
      {"circle", [](Manager& shapes) { shapes.AddCircle(kCenter, 40, kForward, 32, kRed); }, 120, 80, 200, 160},
      {"disc", [](Manager& shapes) { shapes.AddDisc(kCenter, kForward, kRed); }, 140, 100, 180, 140},
      {"cone",
       [](Manager& shapes) {
         // The 30 is an angle in degrees between axis and side: 40 * tan(30) is about 23, which is
         // the reach to each side of column 160.
         shapes.AddCone({160, 0, 40}, {160, 0, 0}, 30, kRed);
       },
       136, 80, 184, 120},
      {"sphere", [](Manager& shapes) { shapes.AddSphere(kCenter, 30, kRed); }, 130, 90, 190, 150},
      {"capsule",
       [](Manager& shapes) {
         // The radius of 20 is added to both ends: 30 + 20 = 50 rows above and below row 120.
         shapes.AddCapsule({160, 0, 30}, {160, 0, -30}, 20, 14, kRed);
       },
       140, 70, 180, 170},
      {"flat line", [](Manager& shapes) { shapes.AddLine2D(10, 20, 30, 20, kRed); }, 10, 20, 30, 20},
  };
  for (const auto& test : cases)
  {
    // FindPixels measures all red pixels together, so each shape must be gone again before the
    // next case is drawn.
    DrawFrame([&] {
      test.add(GetDebugPrimitives());
      GetDebugPrimitives().Draw();
      VDebugDraw::Draw();
    });
    const Area area = FindPixels([](VColorRef color) { return color.r > 60; });
    constexpr int kTolerance = 5;  // pixels, because nearer parts are larger
    EXPECT_NEAR(area.left, test.left, kTolerance) << test.name;
    EXPECT_NEAR(area.top, test.top, kTolerance) << test.name;
    EXPECT_NEAR(area.right, test.right, kTolerance) << test.name;
    EXPECT_NEAR(area.bottom, test.bottom, kTolerance) << test.name;
  }
}

TEST_F(DebugShapeTest, BoxesOfEntitiesFollowTheirMesh)
{
  const TempFolder folder;
  // The vertices keep their default values, so the size of the drawn box can come only from
  // boundingBox.
  VMeshData triangle;
  triangle.boundingBox = {{0, 0, 0}, {10, 20, 30}};
  triangle.vertices.resize(3);
  triangle.indices = {0, 1, 2};
  triangle.submeshes.resize(1);
  triangle.submeshes[0].indexCount = 3;
  const std::vector<uint8_t> file = MakeMeshFile(triangle);
  folder.Write("box.model", std::string(file.begin(), file.end()));
  Vision::File.AddDataDirectory(folder.GetPath());

  const VSmartPtr<VisBaseEntity_cl> entity = new VisBaseEntity_cl;
  entity->SetMesh(VDynamicMesh::LoadFromFile("box.model"));
  entity->SetPosition({200, 0, 0});
  entity->SetOrientation({180, 0, 0});
  entity->SetScaling({1, 2, 1});
  DrawFrame([&] {
    GetDebugPrimitives().AddObjectBox(*entity, kRed);
    GetDebugPrimitives().Draw();
    VDebugDraw::Draw();
  });
  // Scaling makes the box 40 wide, and the half turn moves it to x 190 to 200 and y -40 to 0. Its
  // near face is scaled by 160 / 190: 40 becomes about 34 columns to the right of 160, and 30
  // becomes about 25 rows above 120.
  const Area area = FindPixels([](VColorRef color) { return color.r > 60; });
  EXPECT_NEAR(area.left, 160, 1);  // 40 wide and 30 high, at a distance of 190
  EXPECT_NEAR(area.right, 194, 1);
  EXPECT_NEAR(area.top, 95, 1);
  EXPECT_NEAR(area.bottom, 120, 1);
  entity->DisposeObject();
  Vision::File.RemoveDataDirectory(folder.GetPath());
}

TEST_F(DebugShapeTest, TextsStandInTheWorldAndOnTheScreen)
{
  DrawFrame([] {
    // Each text has a colour channel of its own, so one picture is enough to find them apart. The
    // first is centred on its point, while the second begins at its point.
    GetDebugPrimitives().AddText("middle", kRed, 0, {160, 0, 0});
    GetDebugPrimitives().AddText2D("corner", 10, 10, {0, 255, 0});
    GetDebugPrimitives().AddText2D("", 200, 200, {0, 0, 255});
    GetDebugPrimitives().Draw();
    VDebugDraw::Draw();
  });
  const Area middle = FindPixels([](VColorRef color) { return color.r > 60; });
  EXPECT_NEAR((middle.left + middle.right) / 2, 160, 2);
  EXPECT_NEAR((middle.top + middle.bottom) / 2, 120, 4);
  const Area corner = FindPixels([](VColorRef color) { return color.g > 60; });
  EXPECT_NEAR(corner.left, 10, 3);
  EXPECT_NEAR(corner.top, 12, 4);
  EXPECT_EQ(FindPixels([](VColorRef color) { return color.b > 60; }).count, 0);
}

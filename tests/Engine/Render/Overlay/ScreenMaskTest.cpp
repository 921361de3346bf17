/*
 * Draws screen masks in real frames and checks their order, visibility, picture and rotation. The
 * masks are never handed to the drawing calls: creating one with MakeMask and keeping its pointer
 * is enough for DrawMasks to show it. A mask's settings can change between two frames, and the
 * next DrawMasks must follow them.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "tests/Support/VideoFixture.h"

#include <filesystem>

namespace
{
constexpr VColorRef kMaskRed{255, 0, 0};
constexpr VColorRef kMaskGreen{0, 255, 0};
}

class ScreenMaskTest : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    // The path is taken from the running program, so the shaders are found whatever the working
    // directory is.
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Vision::File.AddDataDirectory((program / "Data").c_str());  // contains the shaders
  }

  static VSmartPtr<VisScreenMask_cl> MakeMask(float x, float y, float width, float height, VColorRef color)
  {
    const VSmartPtr<VisScreenMask_cl> mask = new VisScreenMask_cl;
    mask->SetPos(x, y);
    mask->SetTargetSize(width, height);
    mask->SetColor(color);
    return mask;
  }
  // Both calls are needed, because a mask whose render order is kHook_Gui is tested along with
  // those that have a plain number.
  void DrawMasks()
  {
    DrawFrame([] {
      VisRenderLoopHelper_cl::RenderScreenMasks();
      VisionRenderLoop_cl::TriggerRenderHook(kHook_Gui);
    });
  }
};

TEST_F(ScreenMaskTest, LieOverEachOtherInTheirOrder)
{
  const auto red = MakeMask(10, 20, 30, 40, kMaskRed);
  const auto green = MakeMask(20, 20, 30, 40, kMaskGreen);
  // Red covers columns 10 to 39 and green 20 to 49. With the higher order red wins the overlap up
  // to column 39, though green was made later.
  red->SetRenderOrder(5);
  DrawMasks();
  EXPECT_EQ(GetPixel(10, 20), kMaskRed);
  EXPECT_EQ(GetPixel(39, 59), kMaskRed);
  EXPECT_EQ(GetPixel(40, 59), kMaskGreen);
  EXPECT_EQ(GetPixel(50, 59), VColorRef());
  green->SetRenderOrder(kHook_Gui);
  DrawMasks();
  EXPECT_EQ(GetPixel(39, 59), kMaskGreen);
  green->SetVisible(false);
  red->SetDrawnByEffect(true);
  DrawMasks();
  EXPECT_EQ(FindPixels([](VColorRef pixel) { return pixel != VColorRef(); }).count, 0);
}

TEST_F(ScreenMaskTest, ShowTheirPictureTurnedAndCut)
{
  constexpr uint8_t kPixels[] = {255, 0, 0, 255, 255, 0, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255};
  const auto mask = MakeMask(100, 100, 40, 20, {255, 255, 255});
  ASSERT_TRUE(mask->LoadFromMemory(kPixels, 5, 1, 32));
  // Leaves out the blue fifth texel. The other four spread over 40 pixels, 10 each, so red reaches
  // column 119 and green starts at 120.
  mask->SetTextureRange(0, 0, 4, 1);
  DrawMasks();
  EXPECT_EQ(GetPixel(101, 110), kMaskRed);
  EXPECT_EQ(GetPixel(129, 110), VColorRef(0, 255, 0));
  mask->SetRotation(90);  // moves the mask's left end down
  DrawMasks();
  // The mask turns about its centre at (120, 110) and now covers columns 110 to 129 and rows 90 to
  // 129, so column 101 is empty.
  EXPECT_EQ(GetPixel(120, 128), kMaskRed);
  EXPECT_EQ(GetPixel(101, 110), VColorRef());
}

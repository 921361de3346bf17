/*
 * Draws a small scene in the stereo display modes and reads pixels back to check where each eye's
 * picture lies and what it contains. The fixture builds the scene and hooks the render loop, so
 * that the interface is painted and counted whenever the renderer reaches that stage. A test picks
 * a mode through the settings, draws frames and then samples the picture, in that order. One test
 * takes the view from a simulated headset pose, and the last runs through the effect settings and
 * compares texture memory before and after.
 */
#include "Engine/Media/Headset/HmdKit.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Camera.h"
#include "Game/Rendering/DisplayMode.h"
#include "tests/Support/RenderingTest.h"

#include <gmock/gmock.h>

namespace
{
// A white square in front of a dim wall. A green corner in each picture represents the interface.
class StereoTest : public RenderingTest, public IVisCallbackHandler_cl
{
protected:
  StereoTest()
  {
    setenv("VAEL_TEST_HEADSET", "1", 1);
    // The pose is set through a static function, so one left by an earlier test could still apply.
    // The empty value resets it.
    HmdKit::SetTestOrientation({});
    AddStatic(MakeWall(900), {.name = "illu_wall", .userData = "GlowColor=0.1,0.1,0.1"});
    AddEntity({100, 0, 0}, 20, {.name = "illu_square", .userData = "GlowColor=2,2,2"});
    Vision::Callbacks.OnRenderHook.RegisterCallback(this);
  }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The hook is called for several stages of a frame. The cast holds because this object
    // registers with OnRenderHook alone.
    if (static_cast<VRenderHookData*>(data)->m_EntryConst != kHook_Gui)
      return;
    ++m_InterfaceDraws;
    VDraw2D::Begin();
    VDraw2D::Rectangle(0, 0, 12, 12, {0, 255, 0});
    VDraw2D::End();
  }

  void Choose(const char* mode)
  {
    GetSettings().Set("Screen.Stereo3D.Mode", mode);
    // Storing the setting is not enough. This call makes the application act on it, so it has to
    // follow Set.
    GetApp().OnGraphicSettingsChanged(false, true);
  }
  const DisplayMode& GetMode() { return *GetApp().GetRenderSetup().GetDisplayMode(); }

  // Returns the middle of a row's pixels with a bright channel, or -1.
  float FindSquare(int y, int fromX, int toX, uint8_t VColorRef::*channel = &VColorRef::r) const
  {
    // Averages the x of each pixel above 140, so a square from 100 to 110 gives 105. The dim wall
    // has to stay below that limit, or it would pull the middle towards itself. toX itself is not
    // looked at.
    int sum = 0, count = 0;
    for (int x = fromX; x < toX; ++x)
      if (GetPixel(x, y).*channel > 140)
      {
        sum += x;
        ++count;
      }
    return count > 0 ? static_cast<float>(sum) / static_cast<float>(count) : -1.0f;
  }

  int m_InterfaceDraws = 0;
};
}

TEST_F(StereoTest, EachModePutsTheEyesInTheirPlaces)
{
  // With this setting, the left eye sees near objects further to the right.
  GetSettings().Set("Screen.Stereo3D.Window", "off");
  // A square that is not found counts as -1. The first check catches that for the right eye. For
  // the left eye, -1 minus a positive position is negative and fails the second check.
  const auto expectParallax = [](float left, float right, float pixels) {
    EXPECT_GT(right, 0.0f);
    EXPECT_NEAR(left - right, pixels, 2.0f);
  };
  Choose("side_by_side");
  DrawFrames(2);
  // Each picture is squeezed to half the width, which halves the shift of 11 pixels to 5.5.
  // Subtracting kMiddleX makes positions in the right half comparable with those in the left.
  expectParallax(FindSquare(kMiddleY, 0, kMiddleX), FindSquare(kMiddleY, kMiddleX, kWidth) - kMiddleX, 5.5f);
  EXPECT_EQ(GetPixel(kMiddleX + 4, 4), VColorRef(0, 255, 0));
  EXPECT_FALSE(GetMode().AllowsHardwareCursor());

  Choose("top_bottom");
  DrawFrames(2);
  // The rows at a quarter and three quarters of the height are the middles of the two stacked
  // pictures. The width is not halved here, so the full 11 pixels remain.
  expectParallax(FindSquare(kHeight / 4, 0, kWidth), FindSquare(kHeight * 3 / 4, 0, kWidth), 11);

  Choose("interlaced");
  DrawFrames(2);
  // Neighbouring rows belong to different eyes.
  expectParallax(FindSquare(kMiddleY, 0, kWidth), FindSquare(kMiddleY + 1, 0, kWidth), 11);

  for (const char* mode : {"anaglyph", "anaglyph_color"})
  {
    Choose(mode);
    DrawFrames(2);
    // Both eyes share the same pixels and differ by channel: red holds the left picture and blue
    // the right one.
    expectParallax(FindSquare(kMiddleY, 0, kWidth), FindSquare(kMiddleY, 0, kWidth, &VColorRef::b), 11);
    // In anaglyph mode green becomes grey, which the red eye sees.
    EXPECT_EQ(GetPixel(4, 4).r > 100, std::string_view(mode) == "anaglyph");
    EXPECT_TRUE(GetMode().AllowsHardwareCursor());
  }

  Choose("hd3d");
  DrawFrames(2);
  // The picture read back shows one view only, with the square about half of the 11 pixels to the
  // right of the middle, as the left eye sees it.
  EXPECT_NEAR(FindSquare(kMiddleY, 0, kWidth), kMiddleX + 5.0f, 2.0f);
}

TEST_F(StereoTest, RebuildsLeaveTheRequestedViewAndBothEyesGetDebugShapes)
{
  const hkvVec2 request = GetApp().GetRequestedFieldOfView();
  for (const char* mode : {"none", "side_by_side"})
    Choose(mode);
  // Compared while side_by_side is still active, so a mode that wrote its own angles over the
  // request would fail here.
  EXPECT_EQ(GetApp().GetRequestedFieldOfView(), request);

  // Submitted once but expected in both halves, so the first eye's pass must not use up the shape.
  // After the next frame it has to be gone.
  VDebugDraw::Triangle({50, 40, 12}, {50, -40, 12}, {50, 0, 40}, {255, 0, 0}, true);
  DrawFrames();
  for (const int x : {kWidth / 4, kWidth * 3 / 4})
    EXPECT_EQ(GetPixel(x, 20), VColorRef(255, 0, 0));
  DrawFrames();
  EXPECT_NE(GetPixel(kWidth / 4, 20), VColorRef(255, 0, 0));
}

TEST_F(StereoTest, TheHeadsetDecidesTheViewAndTheCameraFollowsTheHead)
{
  Choose("rift");
  int width = 0, height = 0;
  GetMode().GetEyeResolution(width, height);
  EXPECT_EQ(std::pair(width, height), std::pair(960, 1200));
  EXPECT_NEAR(GetMode().GetEyeOffset(1).GetDistanceTo({4, -3.2f, 25}), 0.0f, 0.001f);
  EXPECT_EQ(GetMode().GetGuiViewport(1).width, 936.0f);

  HmdKit::SetTestOrientation({.yaw = 0.5f, .pitch = 0.25f});
  DrawFrames(2);
  // Column 0 is the forward direction. Its angle in the ground plane gives the yaw and its height
  // the pitch, in radians; asin relies on a vector of length 1.
  const hkvVec3 forward = GetNode().GetViewContext()->GetCamera()->GetRotationMatrix().GetColumn(0);
  EXPECT_NEAR(std::atan2(forward.y, forward.x), 0.5f, 0.001f);
  EXPECT_NEAR(std::asin(forward.z), 0.25f, 0.001f);
  EXPECT_GT(GetPixel(kWidth / 4, kMiddleY).g, 20);
  EXPECT_EQ(GetPixel(1, 1), VColorRef(0, 0, 0));  // a pixel outside of the warped picture

  GetMainCamera()->SetOrientation({90, 0, 0});  // rotates the body, and the head with it
  GetApp().GetRenderSetup().UpdateProjection();
  // The body's angle is in degrees and the head's in radians: 90 + 0.5 * 57.3 is about 118.6.
  EXPECT_NEAR(GetCamera().GetOrientation().x, 90 + 0.5f * kDegreesPerRadian, 0.1f);

  // Both keys held in the same frame make the current head direction the new zero, although the
  // simulated pose still has a yaw of 0.5.
  for (const char* key : {"CT_KB_K", "CT_KB_LALT"})
    VInput::InjectControl(GetControlCode(key), 1.0f);
  DrawFrames();
  EXPECT_NEAR(GetMode().GetHeadOrientation().x, 0.0f, 0.001f);

  // Updates without drawing, enough for the calibration to end. The message must appear exactly
  // once, however many updates follow it.
  for (int frame = 0; frame < 70; ++frame)
    GetApp().GetRenderSetup().UpdateProjection();
  EXPECT_EQ(std::ranges::count(m_Errors.GetTexts(), VString("Rift: auto calibration finished")), 1);
}

// Tests every combination of the effect settings in random order. The stereo modes alternate, and the headset is
// connected in between.
TEST_F(StereoTest, AnyMixOfSettingsGivesAWholePictureAndNothingLeaks)
{
  constexpr const char* kModes[] = {"none",     "side_by_side",   "top_bottom", "interlaced",
                                    "anaglyph", "anaglyph_color", "hd3d"};
  constexpr const char* kQualities[] = {"off", "low", "high"};
  constexpr int kCombinations = 2 * 2 * 2 * 3 * 3;
  const auto apply = [&](int number) {
    // Takes the number apart digit by digit, so the order of the calls matters. For 29, the
    // remainders by 2, 2, 2, 3 and 3 are 1, 0, 1, 0 and 1: FXAA and volumes on, lens flare and DOF
    // off, SSAO low.
    auto next = [rest = number](int count) mutable { return std::exchange(rest, rest / count) % count; };
    for (const char* key : {"Graphics.FXAA", "Graphics.LensFlare", "Graphics.Volumes"})
      GetSettings().Set(key, next(2) ? "true" : "false");
    for (const char* key : {"Graphics.DOF", "Graphics.SSAO"})
      GetSettings().Set(key, kQualities[next(3)]);
    // Comes last because it also makes the application take over the settings above.
    Choose(kModes[number % 7]);
  };
  const auto measureMemory = [&] {
    // Both measurements use the same settings and empty the pool of unused textures, so that they
    // can be compared.
    apply(0);
    DrawFrames(2);
    ScratchTexturePool_cl::PurgeUnusedTextures();
    return VDeviceTexture::GetTotalMemory();
  };
  const size_t memory = measureMemory();
  for (int step = 1; step < kCombinations; ++step)
  {
    // 29 and 72 have no common factor, so the steps 1 to 71 reach each number from 1 to 71 once,
    // starting with 29, 58, 15. Number 0 is covered by measureMemory.
    const int number = step * 29 % kCombinations;
    SCOPED_TRACE(number);
    apply(number);
    // Alternates between a small odd size and the full one. The last change, at step 70, is to the
    // full size, which the memory check at the end depends on.
    if (step % 5 == 0)
      VVideoDevice::SetMode({step % 10 == 0 ? kWidth : 333, step % 10 == 0 ? kHeight : 201, false, VVerticalSync::Off});
    m_InterfaceDraws = 0;
    DrawFrames(2);
    // Two frames draw the interface twice in mode "none" and, with two eyes, four times in the
    // others.
    EXPECT_EQ(m_InterfaceDraws, number % 7 == 0 ? 2 : 4);
    EXPECT_GT(GetPixel(4, 4).g, 100);
    const VColorRef wall = GetPixel(m_Picture.width - 3, m_Picture.height - 3);
    EXPECT_THAT(wall.g, testing::AllOf(testing::Gt(25), testing::Lt(100)));  // the wall glows, so it has bloom
    if (step % 7 != 0)
      continue;
    Choose("rift");
    DrawFrames(2);
    // A quarter and three quarters of the width are the middles of the two eyes' halves.
    for (const int eye : {1, 3})
      EXPECT_GT(GetPixel(m_Picture.width * eye / 4, m_Picture.height / 2).g, 20);
  }
  EXPECT_EQ(measureMemory(), memory);
  for (const VString& text : m_Errors.GetTexts())
    ADD_FAILURE() << text.AsChar();
}

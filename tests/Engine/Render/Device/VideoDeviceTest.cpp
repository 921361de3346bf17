/*
 * Checks the video device against a live window: changing modes, starting up, listing modes,
 * counting driver messages and saving screen shots. The device tests draw through the fixture's
 * DrawFrame and look at the picture it captures or at the file written, while the last test
 * encodes and decodes a PNG without any window. Failures are expected to leave a text in
 * GetLastError or in the fixture's list of errors.
 */
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Images/PictureFile.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Game.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

#include <gmock/gmock.h>

namespace
{
class VideoDeviceTest : public VideoFixture
{
protected:
  void DrawRedCorner()
  {
    DrawFrame([] {
      // glClear ignores the viewport but obeys the scissor box, so only 3 by 2 pixels turn red.
      // The test is switched off again because it would also clip later drawing.
      glEnable(GL_SCISSOR_TEST);
      glScissor(0, 0, 3, 2);
      glClearColor(1, 0, 0, 1);
      glClear(GL_COLOR_BUFFER_BIT);
      glDisable(GL_SCISSOR_TEST);
    });
  }
};

// Records the size of the video mode at the moment of each change callback, so a test can check
// both how often it is called and what a receiver sees by then.
class ChangeCounter : public IVisCallbackHandler_cl
{
public:
  ChangeCounter() { Vision::Callbacks.OnVideoChanged.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl*) override { sizes.emplace_back(GetXResAssert(), GetYResAssert()); }
  std::vector<std::pair<int, int>> sizes;
};
}

TEST_F(VideoDeviceTest, ChangesItsModeOrKeepsTheOldOne)
{
  ChangeCounter changes;
  EXPECT_TRUE(VVideoDevice::SetMode({400, 300, false, VVerticalSync::Triple}));
  EXPECT_STREQ(VVideoDevice::GetLastError().AsChar(), "");

  // Both differ from the current mode in more than the width, so a setting taken over from a
  // refused mode would show in GetConfig.
  const VVideoConfig impossible[] = {{1 << 20, 300, false, VVerticalSync::Off}, {-1, 300, true, VVerticalSync::Off}};
  for (const VVideoConfig& config : impossible)
  {
    EXPECT_FALSE(VVideoDevice::SetMode(config));
    EXPECT_FALSE(VVideoDevice::GetLastError().IsEmpty());
    EXPECT_EQ(VVideoDevice::GetConfig().width, 400);
    EXPECT_FALSE(VVideoDevice::GetConfig().fullscreen);
    EXPECT_EQ(VVideoDevice::GetConfig().verticalSync, VVerticalSync::Triple);
  }
  VVideoDevice::ClearLastError();
  EXPECT_TRUE(VVideoDevice::GetLastError().IsEmpty());
  EXPECT_THAT(changes.sizes, testing::Each(std::pair(400, 300)));
  // One callback for each of the three calls of SetMode, the refused ones included, and all of
  // them see 400 x 300.
  EXPECT_EQ(changes.sizes.size(), 3u);

  DrawFrame([] {});
  EXPECT_EQ(m_Picture.width, 400);
}

TEST_F(VideoDeviceTest, StartsInTheDesktopsModeWhenTheWantedOneIsImpossible)
{
  // The fixture has already opened a window, so it must be closed before Initialize can be tried
  // with another mode.
  VVideoDevice::DeInitialize();
  EXPECT_FALSE(VVideoDevice::HasWindow());
  // Starting succeeds in spite of the impossible width, but the reason for the other mode stays
  // readable in GetLastError.
  ASSERT_TRUE(VVideoDevice::Initialize("Test", {1 << 20, 300, true, VVerticalSync::Off}));
  EXPECT_GT(VVideoDevice::GetWidth(), 0);
  EXPECT_FALSE(VVideoDevice::GetLastError().IsEmpty());
}

TEST_F(VideoDeviceTest, OffersWindowSizesWhereTheScreenKnowsNoModes)
{
  int found = 0;
  for (const VVideoMode& mode : VVideoDevice::GetAdapterModes())
  {
    EXPECT_EQ(mode.bitsPerPixel, 32);
    found += mode.width == 1280 && mode.height == 720;
  }
  // Exactly one, so the size is neither missing nor listed twice.
  EXPECT_EQ(found, 1);
}

TEST_F(VideoDeviceTest, CountsWhatTheDriverComplainsAbout)
{
  glEnable(GL_TEXTURE_2D_ARRAY);  // an invalid capability, which causes an error
  glFinish();
  // Tells the fixture that this one message is intended.
  m_ExpectedDriverMessages = 1;
  EXPECT_EQ(VVideoDevice::GetDebugMessageCount(), 1);
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

TEST_F(VideoDeviceTest, TheFirstRowIsTheTopOfTheWindowAndOfScreenShots)
{
  const TempFolder folder;
  const std::string path = folder.GetPath("shot.BMP");
  EXPECT_FALSE(VisGame_cl::SaveScreenShot(path.c_str()));  // fails before the first picture
  DrawRedCorner();
  // Rows count from 0 at the top, so the two red rows are 0 and 1.
  EXPECT_EQ(FindColor({255, 0, 0}).bottom, 1);

  ASSERT_TRUE(VisGame_cl::SaveScreenShot(path.c_str()));
  const std::string file = folder.Read("shot.BMP");
  constexpr size_t kRowSize = kWidth * 3;
  // A BMP file has 54 bytes of headers, then three bytes a pixel. Its rows are padded to multiples
  // of four bytes, so this size holds only while kWidth is a multiple of four.
  ASSERT_EQ(file.size(), 54 + kRowSize * kHeight);
  EXPECT_EQ(file.substr(0, 2), "BM");
  // The top row is the last one in the file, and its first pixel is red, stored as blue, green,
  // red.
  EXPECT_EQ(file.substr(54 + kRowSize * (kHeight - 1), 3), std::string("\0\0\xFF", 3));  // the rows begin at the bottom
  EXPECT_EQ(file.substr(54, 3), std::string(3, '\0'));
}

TEST_F(VideoDeviceTest, ScreenShotsThatCannotBeWrittenAreReported)
{
  const TempFolder folder;
  // Without a picture every screen shot fails, which would hide the reasons tested here: a missing
  // folder, an unknown extension and none at all.
  DrawRedCorner();
  for (const char* name : {"missing/shot.png", "shot.jpeg", "shot"})
  {
    m_Errors.Forget();
    EXPECT_FALSE(VisGame_cl::SaveScreenShot(folder.GetPath(name).c_str())) << name;
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << name;
  }
}

TEST(ImageFileTest, PngHoldsEveryPixel)
{
  VImage image{3, 2, {}};
  for (int i = 0; i < 18; ++i)
    image.pixels.push_back(static_cast<uint8_t>(i * 14));
  const std::string file = VEncodePng(image);
  EXPECT_EQ(file.substr(0, 8), "\x89PNG\r\n\x1A\n");
  // The signature takes 8 bytes and the chunk length 4, so IHDR starts at 12, followed by width 3,
  // height 2 and 8 bits a channel.
  EXPECT_EQ(file.substr(12, 13), std::string("IHDR\0\0\0\3\0\0\0\2\x08", 13));

  VPicture picture;
  ASSERT_EQ(VReadPng({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, picture), nullptr);
  ASSERT_EQ(picture.pixels.size(), 24u);
  // The reader adds an alpha byte to each pixel. Byte 4, the green of the second pixel, is
  // therefore found at 4 / 3 * 4 + 4 % 3 = 5.
  for (size_t i = 0; i < image.pixels.size(); ++i)
    EXPECT_EQ(picture.pixels[i / 3 * 4 + i % 3], image.pixels[i]) << i;
}

/*
 * Opens the video device before each test and closes it afterwards. DrawFrame runs the test's
 * drawing between the start of the frame and its presentation, then reads the result into
 * m_Picture. GetPixel, FindColor and FindPixels look only at that picture, so they show the last
 * frame drawn and need a DrawFrame first.
 */
#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Images/ImageFile.h"
#include "tests/Support/HeardErrors.h"

#include <algorithm>

#include <gtest/gtest.h>

// A window of 320 x 240 pixels, whose pictures a test can read. The test fails if the driver reports errors or
// warnings.
class VideoFixture : public testing::Test
{
protected:
  static constexpr int kWidth = 320;
  static constexpr int kHeight = 240;

  void SetUp() override
  {
    ASSERT_TRUE(VVideoDevice::Initialize("Test", {kWidth, kHeight, false, VVerticalSync::Off, true}))
        << VVideoDevice::GetLastError().AsChar();
  }

  void TearDown() override
  {
    EXPECT_EQ(VVideoDevice::GetDebugMessageCount(), m_ExpectedDriverMessages);
    VVideoDevice::DeInitialize();
  }

  // Runs a whole frame that contains what the function draws.
  template <typename Draw>
  void DrawFrame(Draw draw)
  {
    VVideoDevice::BeginFrame();
    draw();
    VVideoDevice::Present();
    ASSERT_TRUE(VVideoDevice::ReadPicture(m_Picture));
  }

  VColorRef GetPixel(int x, int y) const
  {
    // The picture has three bytes for each pixel, row by row. At a width of 320, pixel 10/2 starts
    // at byte (2 * 320 + 10) * 3 = 1950.
    const uint8_t* pixel = &m_Picture.pixels[static_cast<size_t>(y * m_Picture.width + x) * 3];
    return {pixel[0], pixel[1], pixel[2]};
  }

  struct Area  // pixels; borders included
  {
    // The borders start inside out, so the first match sets all four. Without a match, count is 0
    // and right stays less than left.
    int left = kWidth;
    int top = kHeight;
    int right = -1;
    int bottom = -1;
    int count = 0;
  };
  Area FindColor(VColorRef color) const
  {
    return FindPixels([color](VColorRef pixel) { return pixel == color; });
  }
  template <typename Condition>
  Area FindPixels(Condition condition) const
  {
    Area area;
    for (int y = 0; y < m_Picture.height; ++y)
      for (int x = 0; x < m_Picture.width; ++x)
        if (condition(GetPixel(x, y)))
          area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x), std::max(area.bottom, y),
                  area.count + 1};
    return area;
  }

  VImage m_Picture;
  HeardErrors m_Errors;
  // TearDown compares for equality, so a test that expects messages also fails if fewer arrive.
  int m_ExpectedDriverMessages = 0;
};

inline std::ostream& operator<<(std::ostream& stream, VColorRef color)
{
  return stream << int(color.r) << "," << int(color.g) << "," << int(color.b) << "," << int(color.a);
}

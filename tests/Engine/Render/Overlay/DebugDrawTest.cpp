/*
 * Draws debug shapes in real frames and checks the pixels that come back. The 3D and flat calls
 * collect shapes during a frame, and VDebugDraw::Draw puts them on the screen. The expected places
 * follow from the view: a point x ahead lands at column 160 - 160 * y / x and row 120 - 160 * z /
 * x.
 */
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/RenderContext.h"
#include "tests/Support/VideoFixture.h"

// The camera is at the origin and looks along x.
using DebugDrawTest = VideoFixture;

constexpr VColorRef kLineRed(255, 0, 0);
constexpr VColorRef kLineGreen(0, 255, 0);

TEST_F(DebugDrawTest, OnlyShapesWithTheDepthTestAreHidden)
{
  for (bool depthTest : {true, false})
  {
    DrawFrame([&] {
      // In row 120 the triangle covers about columns 74 to 246, so it can hide the line at column
      // 160 but not at column 10.
      VDebugDraw::Triangle({100, 90, -60}, {100, -90, -60}, {100, 0, 90}, kLineRed, true);
      VDebugDraw::Line({200, 300, 0}, {200, -300, 0}, kLineGreen, depthTest, 3);
      VDebugDraw::Text({200, 0, 0}, "X", kLineGreen, depthTest);
      VDebugDraw::Draw();
    });
    EXPECT_EQ(GetPixel(160, 120) == kLineRed, depthTest);
    EXPECT_EQ(GetPixel(10, 120), kLineGreen);
  }
  // Nothing is added in this frame, so a shape that shows up here was kept after its own Draw.
  DrawFrame([] { VDebugDraw::Draw(); });
  EXPECT_EQ(FindColor(kLineGreen).count, 0);
}

TEST_F(DebugDrawTest, WhatCanBeSeenThroughHidesNothing)
{
  DrawFrame([] {
    VDebugDraw::Triangle({100, 90, -60}, {100, -90, -60}, {100, 0, 90}, {255, 0, 0, 128}, true);
    VDebugDraw::Triangle({200, 90, -60}, {200, -90, -60}, {200, 0, 90}, kLineGreen, true);
    VDebugDraw::Draw();
  });
  // The green triangle is farther away and added later, yet it must show through: 128 parts of red
  // leave 127 of 255 for green.
  EXPECT_EQ(GetPixel(160, 120), VColorRef(128, 127, 0));
}

TEST_F(DebugDrawTest, ShapesEndAtTheCamera)
{
  DrawFrame([] {
    VDebugDraw::Line({-100, 0, -50}, {100, 0, -50}, kLineRed, false, 3);                         // leaves below
    VDebugDraw::Triangle({-100, 20, 50}, {-100, -20, 50}, {400, 0, 50}, kLineGreen, false);      // leaves above
    VDebugDraw::Line({-100, 0, 0}, {-50, 0, 0}, {0, 0, 255}, false, 3);                          // behind
    VDebugDraw::Triangle({-100, 90, -60}, {-100, -90, -60}, {-100, 0, 90}, {0, 0, 255}, false);  // behind
    VDebugDraw::Text({-100, 0, 0}, "X", {0, 0, 255});
    VDebugDraw::Draw();
  });
  const Area line = FindColor(kLineRed);
  EXPECT_EQ(line.bottom, kHeight - 1);
  // The line's visible end is at 120 + 160 * 50 / 100 = 200, and the triangle's tip at 120 - 160 *
  // 50 / 400 = 100.
  EXPECT_NEAR(line.top, 200, 2);
  EXPECT_NEAR(line.left, 160, 2);
  const Area triangle = FindColor(kLineGreen);
  EXPECT_EQ(triangle.top, 0);
  EXPECT_NEAR(triangle.bottom, 100, 3);
  EXPECT_EQ(FindColor({0, 0, 255}).count, 0);
}

TEST_F(DebugDrawTest, FlatShapesLieOverTheWorld)
{
  DrawFrame([] {
    DebugDraw2D::Rectangle(150, 110, 20, 20, kLineGreen);
    DebugDraw2D::Line(100, 120, 140, 120, kLineGreen);
    DebugDraw2D::Text(10, 10, "I", kLineGreen);
    // This line crosses the same row and is added last, but the flat shapes must still win.
    VDebugDraw::Line({200, 300, 0}, {200, -300, 0}, kLineRed, false, 3);
    VDebugDraw::Draw();
  });
  EXPECT_EQ(GetPixel(160, 120), kLineGreen);
  EXPECT_EQ(GetPixel(120, 120), kLineGreen);
  EXPECT_LT(FindColor(kLineGreen).top, 30);
}

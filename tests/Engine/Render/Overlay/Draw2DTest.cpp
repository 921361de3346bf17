/*
 * Checks flat drawing by reading pixels back: shapes, clipping, pictures, text and messages.
 * DrawFlat puts the drawing calls between VDraw2D::Begin and End inside one frame, and the tests
 * then measure areas or single pixels. Messages take another path: Print stores them and
 * VisMessage_cl::Draw shows them within a frame. The font face test uses no fixture, because it
 * asks the faces for letter images directly.
 */
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Overlay/FontFace.h"
#include "Engine/Render/Textures/Texture.h"
#include "tests/Support/VideoFixture.h"

namespace
{
constexpr VColorRef kRed(255, 0, 0);
constexpr VColorRef kGreen(0, 255, 0);
constexpr VColorRef kWhite(255, 255, 255);

class Draw2DTest : public VideoFixture
{
protected:
  template <typename Draw>
  void DrawFlat(Draw draw)
  {
    DrawFrame([&] {
      VDraw2D::Begin();
      draw();
      VDraw2D::End();
    });
  }

  // The bounds are inclusive. Comparing the count with the full rectangle also finds holes and
  // blended pixels: columns 10 to 39 and rows 20 to 24 need exactly 30 * 5 = 150 pixels of the
  // pure color.
  void ExpectArea(VColorRef color, int left, int top, int right, int bottom)
  {
    const Area area = FindColor(color);
    EXPECT_EQ(area.left, left);
    EXPECT_EQ(area.top, top);
    EXPECT_EQ(area.right, right);
    EXPECT_EQ(area.bottom, bottom);
    EXPECT_EQ(area.count, (right - left + 1) * (bottom - top + 1));
  }
};
}

TEST_F(Draw2DTest, StraightShapesFillWholePixels)
{
  const struct
  {
    void (*draw)();
    int left, top, right, bottom;
  } cases[] = {
      {[] { VDraw2D::Rectangle(10, 20, 30, 5, kRed); }, 10, 20, 39, 24},
      {[] { VDraw2D::Line(10, 20, 30, 20, kRed); }, 10, 20, 30, 20},
      {[] { VDraw2D::Line(10, 30, 10, 20, kRed, 3); }, 9, 20, 11, 30},
      {[] {
         // The clip keeps rows from 22 on and columns before 15, so the rectangle from the first
         // case shrinks to columns 10 to 14 and rows 22 to 24.
         VDraw2D::SetClipRectangle(0, 22, 15, 100);
         VDraw2D::Rectangle(10, 20, 30, 5, kRed);
         VDraw2D::ResetClipRectangle();
         VDraw2D::Rectangle(12, 23, 1, 1, kRed);
       },
       10, 22, 14, 24},
  };
  for (const auto& test : cases)
  {
    DrawFlat(test.draw);
    ExpectArea(kRed, test.left, test.top, test.right, test.bottom);
  }
}

TEST_F(Draw2DTest, LaterShapesLieOverEarlierOnes)
{
  const uint8_t pixels[] = {0, 255, 0, 255, 188, 60, 0, 255};
  const VSmartPtr<VTextureObject> texture = VTextureObject::Create("Two", 2, 1, VTextureFormat::Color32, pixels);
  DrawFlat([&] {
    VDraw2D::Rectangle(0, 0, 100, 100, kRed);
    VDraw2D::Picture(texture, 0, 0, 40, 10, {0, 0}, {0.5f, 1});
    // Both corners name the same point, the centre of the right texel, so the whole picture gets
    // that one color.
    VDraw2D::Picture(texture, 0, 20, 40, 10, {0.75f, 0}, {0.75f, 1});
    VDraw2D::Rectangle(0, 0, 20, 5, {0, 0, 255, 128});
  });
  EXPECT_EQ(GetPixel(1, 7), kGreen);
  // Colours are stored unchanged, without conversion to linear light.
  EXPECT_EQ(GetPixel(1, 25), VColorRef(188, 60, 0));
  // Blue with alpha 128 lies over the green picture here: 128 of blue are added and 127 of green
  // remain.
  EXPECT_EQ(GetPixel(1, 1), VColorRef(0, 127, 128));
  EXPECT_EQ(GetPixel(50, 50), kRed);
}

TEST_F(Draw2DTest, SlantedLinesHaveTheirWidthAndSoftEdges)
{
  DrawFlat([] { VDraw2D::Line(10, 10, 110, 60, kWhite, 5); });
  // On black, a white pixel's brightness is the part of it that is covered, so the sum over a
  // column gives the height of the cut even with soft edges. The line falls 50 over 100 pixels, so
  // the factor is sqrt(1 + 0.5 * 0.5) = 1.118 and the sum about 5.59.
  float light = 0.0f;
  for (int y = 0; y < kHeight; ++y)
    light += GetPixel(60, y).r / 255.0f;
  EXPECT_NEAR(light, 5.0f * 1.118f, 0.2f);  // a vertical cut through a slanting line is longer than its width
}

TEST_F(Draw2DTest, TextStaysInItsLines)
{
  constexpr std::string_view kText = "Vé[|]\nWij";
  for (float size : {9.0f, 14.0f, 30.0f})
  {
    float end = 0.0f;
    DrawFlat([&] { end = VDraw2D::Text(20, 30, kText, kWhite, size); });
    const Area area = FindPixels([](VColorRef color) { return color.r > 60; });
    // The width is that of the widest line. All letters are equally wide, so the second line with
    // three letters ends at 3/5 of the first with five. The é counts once, although it takes two
    // bytes in UTF-8.
    const float width = VDraw2D::GetTextWidth(kText, size);
    EXPECT_GT(area.count, 10);
    EXPECT_GE(area.left, 20);
    EXPECT_LE(static_cast<float>(area.right), 20 + width);
    EXPECT_GE(area.top, 30);
    EXPECT_LE(static_cast<float>(area.bottom), 30 + 2 * VDraw2D::GetLineHeight(size));
    EXPECT_FLOAT_EQ(end, 20 + width * 3 / 5);  // the end of the last line, not of the widest
  }
}

TEST_F(Draw2DTest, TextCanBeReadOverItsOwnColor)
{
  DrawFlat([] {
    VDraw2D::Rectangle(0, 0, kWidth, kHeight, kWhite);
    // White on white can only be told apart by darker pixels drawn along with the letters.
    VDraw2D::Text(10, 10, "Vael", kWhite);
  });
  EXPECT_LT(FindColor(kWhite).count, kWidth * kHeight - 50);
}

TEST_F(Draw2DTest, LettersStayWhereTheyAreWhenMoreThanFitIsDrawn)
{
  // The byte 0xFF never occurs in valid UTF-8, so the comparison also covers how broken text is
  // drawn.
  const auto draw = [] { VDraw2D::Text(10, 10, "Vael\xFF", kWhite); };
  DrawFlat(draw);
  const VImage before = m_Picture;
  // 26 sizes of 400 letters ask for 10400 different letter images between the two equal frames.
  for (int size = 20; size <= 120; size += 4)
    DrawFlat([&] {
      for (int letter = 0xC0; letter < 0x250; ++letter)
      {
        // Encodes the letter as two UTF-8 bytes, which is right from 0x80 to 0x7FF. For example
        // 0xE9 gives 0xC0 | 3 = 0xC3 and 0x80 | 0x29 = 0xA9.
        const char text[] = {static_cast<char>(0xC0 | letter >> 6), static_cast<char>(0x80 | (letter & 63)), 0};
        VDraw2D::Text(0, 0, text, kWhite, static_cast<float>(size));
      }
    });
  DrawFlat(draw);
  EXPECT_EQ(m_Picture.pixels, before.pixels);
}

TEST_F(Draw2DTest, MessagesShowOnceAndUpToTheirLimit)
{
  VisMessage_cl::SetMaxLines(1);
  VisMessage_cl::Print(1, 10, 10, kRed, "%s", "first");
  VisMessage_cl::Print(1, 10, 60, kGreen, "second");
  DrawFrame([] { VisMessage_cl::Draw(); });
  EXPECT_GT(FindColor(kRed).count, 0);
  EXPECT_EQ(FindColor(kGreen).count, 0);
  // Nothing is printed before this second frame, so the message must have been dropped after it
  // was shown.
  DrawFrame([] { VisMessage_cl::Draw(); });
  EXPECT_EQ(FindColor(kRed).count, 0);
}

TEST(FontFaceTest, CoarseLettersReplaceAMissingFont)
{
  EXPECT_EQ(VOpenFontFace("/missing.ttf"), nullptr);
  const std::unique_ptr<IVFontFace> face = VMakeDotFontFace();
  EXPECT_EQ(face->DrawLetter('I', 14).coverage.size(), 10u * 14u);
  EXPECT_NE(face->DrawLetter('E', 14).coverage, face->DrawLetter('F', 14).coverage);
  // A letter that the coarse face does not have is drawn as a question mark.
  EXPECT_EQ(face->DrawLetter(0x4E00, 14).coverage, face->DrawLetter('?', 14).coverage);
  EXPECT_GT(face->GetMetrics(14).advance, 10);
}

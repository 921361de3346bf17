#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Render/Textures/Texture.h"
#include "tests/Support/GuiFixture.h"
#include "tests/Support/VideoFixture.h"

namespace
{
constexpr VColorRef kRed(255, 0, 0);
constexpr VColorRef kBlue(0, 0, 255);

// A canvas of 640 x 480 units in a window of 320 x 240 pixels.
class PaintingTest : public VideoFixture, public GuiWorld
{
protected:
  PaintingTest()
  {
    m_Context->SetClientSize(2 * kWidth, 2 * kHeight);
    m_Context->SetGUISpace(kWidth, kHeight, 0, 0);
    VGUIManager::GlobalManager().SetMouseMode(false, false, false);
  }
  void TearDown() override
  {
    VGUIManager::GlobalManager().SetGamma(1.0f);
    Release();
    VideoFixture::TearDown();
  }

  void Paint()
  {
    DrawFrame([] { VGUIManager::GlobalManager().Render(); });
  }
  // Returns left, top, right and bottom in pixels; the last two are exclusive.
  std::vector<int> FindBox(VColorRef color)
  {
    Paint();
    const Area area = FindColor(color);
    return {area.left, area.top, area.right + 1, area.bottom + 1};
  }
  static std::string Box(const std::string& attributes, const std::string& color = "255,0,0")
  {
    return "<control class='VImageControl' " + attributes + "><image texture='white' color='" + color + "'/></control>";
  }
};
}

TEST_F(PaintingTest, WindowsAreMappedScaledClippedAndTurned)
{
  VDialog* dialog =
      Show("<DIALOG pos='40,20' size='200,100'><control class='VItemContainer' size='200,100' clip='true'>" +
           Box("pos='100,-50' size='400,100'") + "</control></DIALOG>");
  EXPECT_EQ(FindBox(kRed), (std::vector{70, 10, 120, 35}));
  dialog->SetScale({0.2f, 0.2f});
  EXPECT_EQ(FindBox(kRed), (std::vector{70, 30, 80, 35}));
  dialog->Close();

  dialog = Show("<DIALOG>" + Box("pos='100,20' size='20,80'") + "</DIALOG>");
  dialog->Items().GetAt(0)->GetImageStates()->SetTransform(
      VTransform2D::RotationAbout({100, 100}, 90 / kDegreesPerRadian));
  EXPECT_EQ(FindBox(kRed), (std::vector{50, 50, 90, 60})) << "up turns to the right";
  m_Context->SetScreenAnchor({100, 100, 0});
  EXPECT_EQ(FindBox(kRed), (std::vector{150, 150, 190, 160}));
}

TEST_F(PaintingTest, FadeOpacityAlphaAndGammaMultiply)
{
  VDialog* dialog = Show("<DIALOG fadeTime='0.5' fadeInOnShow='true'>" + Box("place='fill' alpha='0.5'") + "</DIALOG>");
  Tick(0.25f);
  dialog->SetOpacity(0.5f);
  Paint();
  EXPECT_NEAR(GetPixel(5, 5).r, 32, 1);

  Show("<DIALOG>" + Box("place='fill'", "64,64,64") + "</DIALOG>");
  VGUIManager::GlobalManager().SetGamma(2.0f);
  Paint();
  EXPECT_NEAR(GetPixel(5, 5).r, 128, 1);
}

TEST_F(PaintingTest, TopmostDialogsCoverLaterContextsAndThoseCoverTheScene)
{
  const VSmartPtr<IVGUIContext> first = m_Context;
  VDialog* red = Show("<DIALOG>" + Box("place='fill'") + "</DIALOG>");
  m_Context = new VGUIMainContext;
  m_Context->Activate(true);
  Show("<DIALOG>" + Box("place='fill'", "0,0,255") + "</DIALOG>");
  Paint();
  EXPECT_EQ(GetPixel(5, 5), kBlue);
  red->SetOrder(kDialogOrder_Topmost);
  Paint();
  EXPECT_EQ(GetPixel(5, 5), kRed);
  first->SetRender(false);
  Paint();
  EXPECT_EQ(GetPixel(5, 5), kBlue);

  first->SetRender(true);
  red->SetOrder(0);
  m_Context->SetScreenAnchor({0, 0, 0});  // now it follows something in the scene
  Paint();
  EXPECT_EQ(GetPixel(5, 5), kRed);
}

TEST_F(PaintingTest, TextIsAlignedAndSwitchesColourAtItsMarks)
{
  Show(
      "<DIALOG><control class='VTextLabel' place='fill'><text value='H\uE105H' scale='4' align='right' valign='center' "
      "color='255,0,0' highlight='0,0,255'/></control></DIALOG>");
  const std::vector<int> plain = FindBox(kRed);
  const std::vector<int> highlighted = FindBox(kBlue);
  EXPECT_LT(plain[2], highlighted[0]);
  EXPECT_NEAR(highlighted[2], kWidth - 5, 5);
  EXPECT_NEAR(plain[1] + plain[3], kHeight, 2) << "capitals are centred";
  EXPECT_NEAR(plain[3] - plain[1], 29 * 0.718f * 2, 2);
}

TEST_F(PaintingTest, AFullGlyphPageStartsOverWithoutLosingText)
{
  auto& label =
      Show("<DIALOG><control ID='a' class='VTextLabel'><text value='HELM' color='255,0,0'/></control></DIALOG>")
          ->Items()
          .Require<VTextLabel>("a");
  label.Text().SetScale(3.0f);
  Paint();
  const std::vector<uint8_t> before = m_Picture.pixels;
  for (float scale = 12.0f; scale < 16.0f; scale += 0.1f)
  {
    label.Text().SetScale(scale);
    Paint();
  }
  label.Text().SetScale(3.0f);
  Paint();
  EXPECT_TRUE(m_Picture.pixels == before);
}

TEST_F(PaintingTest, AMissingTextureIsReportedWithItsLineAndLeftOut)
{
  Show("<DIALOG>" + Box("place='fill'") +
       "\n<control class='VImageControl' place='fill'><image texture='lost.png'/></control></DIALOG>");
  Paint();
  EXPECT_EQ(GetPixel(5, 5), kRed);
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u) << "from the dialog and from the textures";
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("Dialog1.xml (line #3): the texture \"lost.png\""));
}

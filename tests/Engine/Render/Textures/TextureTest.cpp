/*
 * Checks textures on the device and the manager that loads them by name. The device tests write,
 * copy or replace mip levels of one colour each and draw the texture, so the pixel tells which
 * level was sampled. The manager tests count errors and calls of a provider to show that a name is
 * loaded once and that a failure is remembered as well. Others compare the total device memory
 * before and after textures come and go.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/CompressionHelper.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

#include <array>

namespace
{
// The index is the mip level, so a drawn colour names its level.
constexpr VColorRef kLevelColors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {255, 255, 0}};

std::vector<uint8_t> Fill(VColorRef color, int pixelCount)
{
  std::vector<uint8_t> pixels;
  for (int i = 0; i < pixelCount; ++i)
    pixels.insert(pixels.end(), {color.r, color.g, color.b, color.a});
  return pixels;
}

// Stands in for a file format without any files: names ending in "solid" come here. Names with
// "bad" fail, and m_Count tells how often the manager really asked instead of using what it had.
class SolidTextures : public IVTextureProvider
{
public:
  std::vector<std::string_view> GetExtensions() const override { return {"solid"}; }
  VSmartPtr<VTextureObject> CreateTexture(const char* fileName) override
  {
    ++m_Count;
    return VString(fileName).Contains("bad")
               ? nullptr
               : Vision::GetTextureManager().Create2DTextureObject("its own name", 4, 2, 1, VTextureFormat::Color32);
  }
  bool LoadImage(const char*, Image_cl& image, bool opacity) override
  {
    // Six bytes are two colour pixels of three bytes each. An opacity map of 2 by 1 needs one byte
    // a pixel and takes only the first two.
    const std::array<uint8_t, 6> pixels{1, 2, 3, 4, 5, 6};
    return opacity ? image.AddOpacityMap(pixels, 2, 1) : image.AddColorMap(pixels, 2, 1);
  }

  int m_Count = 0;
};
}

class TextureTest : public VideoFixture
{
protected:
  // Returns the colour of the texture when it is drawn in the size of its finest visible level.
  VColorRef Draw(const VTextureObject* texture)
  {
    DrawFrame([&] {
      VDraw2D::Begin();
      VDraw2D::Picture(texture, 0, 0, 8, 8);
      VDraw2D::End();
    });
    return GetPixel(4, 4);
  }
};

TEST_F(TextureTest, ShowsTheFinestLevelThatHasArrived)
{
  const VSmartPtr<VTextureObject> texture = VTextureObject::Create("Levels", {.width = 8, .height = 8, .levels = 4});
  VDeviceTexture& device = *texture->GetDeviceTexture();
  const auto write = [&](int level) {
    // Each level has a quarter of the pixels of the one before: 64, 16, 4 and 1.
    device.WriteLevel(level, Fill(kLevelColors[level], 64 >> 2 * level).data());
    return Draw(texture);
  };
  EXPECT_EQ(write(2), kLevelColors[2]);
  EXPECT_EQ(write(0), kLevelColors[0]);
  EXPECT_EQ(write(3), kLevelColors[0]);
  // Level 0 is now shut out and level 1 is still empty, so level 2 is the finest left. Level 0
  // keeps its pixels and returns with SetLOD(0).
  device.SetLOD(1);
  EXPECT_EQ(Draw(texture), kLevelColors[2]) << "level 1 has never been written";
  EXPECT_EQ(write(1), kLevelColors[1]);
  device.SetLOD(0);
  EXPECT_EQ(Draw(texture), kLevelColors[0]);
}

TEST_F(TextureTest, TakesLevelsFromOthers)
{
  const std::vector<uint8_t> blocks = VCompressionHelper::EncodeDXT5(Fill(kLevelColors[2], 16 * 16), 16, 16);
  const VTextureLayout large{.width = 32, .height = 32, .format = VTextureFormat::DXT5, .levels = 3};
  const VTextureLayout small{.width = 16, .height = 16, .format = VTextureFormat::DXT5, .levels = 2};
  const VSmartPtr<VDeviceTexture> source = VDeviceTexture::Create(large);
  source->WriteLevel(1, blocks.data());
  const VSmartPtr<VTextureObject> texture = VTextureObject::Create("Smaller", small);
  // Level 1 of the 32 by 32 source measures 16 by 16, just like level 0 of the target, so the
  // compressed blocks fit as they are.
  texture->GetDeviceTexture()->CopyLevel(*source, 1, 0);
  EXPECT_EQ(Draw(texture), kLevelColors[2]);

  const VSmartPtr<VTextureObject> placeholder =
      VTextureObject::Create("Placeholder", 1, 1, VTextureFormat::Color32, Fill(kLevelColors[1], 1).data());
  // Only the device texture is exchanged; the object keeps its own width of 16 although the
  // placeholder has one pixel.
  texture->SetDeviceTexture(placeholder->GetDeviceTexture());
  EXPECT_EQ(Draw(texture), kLevelColors[1]);
  EXPECT_EQ(texture->GetWidth(), 16);
}

TEST_F(TextureTest, CountsItsMemory)
{
  const size_t before = VDeviceTexture::GetTotalMemory();
  {
    const VSmartPtr<VTextureObject> cube =
        VTextureObject::Create("Cube", {.width = 4, .height = 4, .levels = 2, .type = VTextureType::Cube});
    // Two levels of 16 and 4 pixels, with 4 bytes each and 6 faces, make 480 bytes.
    EXPECT_EQ(VDeviceTexture::GetTotalMemory() - before, size_t(16 + 4) * 4 * 6);
  }
  EXPECT_EQ(VDeviceTexture::GetTotalMemory(), before);
}

TEST_F(TextureTest, LoadsEachNameOnce)
{
  const TempFolder folder;
  // The length is given because the text contains zero bytes, at which a plain C string would end.
  // The last three bytes are blue, green and red.
  folder.Write("Textures/one.tga", std::string("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0\x30\x20\x10", 21));
  ASSERT_TRUE(Vision::File.AddDataDirectory(folder.GetPath()));
  VisTextureManager_cl& manager = Vision::GetTextureManager();
  VSmartPtr<VTextureObject> texture = manager.Load2DTexture("Textures/one.tga");
  ASSERT_TRUE(texture);
  EXPECT_EQ(Draw(texture), VColorRef(0x10, 0x20, 0x30));
  EXPECT_EQ(manager.Load2DTexture("\\textures\\ONE.tga"), texture);
  EXPECT_TRUE(m_Errors.GetTexts().empty());
  EXPECT_EQ(manager.Load3DTexture("Textures/one.tga"), nullptr);
  // This drops the last reference, and the manager must not keep the texture alive by itself.
  texture = nullptr;
  EXPECT_EQ(manager.FindResource("Textures/one.tga"), nullptr);

  EXPECT_EQ(manager.Load2DTexture("Textures/none.tga"), nullptr);
  EXPECT_EQ(manager.Load2DTexture("Textures/none.tga"), nullptr);
  // The first error is that of one.tga, requested as a 3D texture; the second stands for both
  // attempts at none.tga.
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u) << "one for each name";
  EXPECT_EQ(m_Errors.GetTexts()[1], "Texture \"Textures/none.tga\" can't be loaded: it is missing");
}

TEST_F(TextureTest, AsksProvidersForTheirFiles)
{
  SolidTextures provider;
  VisTextureManager_cl& manager = Vision::GetTextureManager();
  manager.AddProvider(provider);
  const VSmartPtr<VTextureObject> texture = manager.Load2DTexture("1,0,0.SOLID");
  ASSERT_TRUE(texture);
  EXPECT_EQ(manager.Load2DTexture("1,0,0.solid"), texture);
  EXPECT_EQ(manager.Load2DTexture("bad.solid"), nullptr);
  // One call for the good name and one for the bad: the repeated name, in another case, was found
  // without asking.
  EXPECT_EQ(provider.m_Count, 2);
  Image_cl image;
  EXPECT_TRUE(manager.LoadImage("1,0,0.solid", image));
  EXPECT_EQ(image.GetColorMap().size(), 6u);
  EXPECT_TRUE(manager.LoadImage("1,0,0.solid", image, true));
  EXPECT_EQ(image.GetOpacityMap(), std::vector<uint8_t>({1, 2}));
  // The manager was given a reference to a local object, so it has to let go before the test ends.
  manager.RemoveProvider(provider);
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

TEST_F(TextureTest, LendsScratchTextures)
{
  const auto get = [](int index) {
    return ScratchTexturePool_cl::GetScratchTexture(16, 8, VTextureFormat::Color32, index);
  };
  const VSmartPtr<VTextureObject> first = get(0);
  EXPECT_EQ(get(0), first);
  EXPECT_NE(get(1), first);
  // An index of -1 asks for a texture that nobody holds. While this one is held, the next request
  // must get another.
  const VSmartPtr<VTextureObject> other = get(-1);
  EXPECT_NE(get(-1), other) << "somebody holds it";
  EXPECT_EQ(ScratchTexturePool_cl::GetScratchTexture(16, 8, VTextureFormat::DXT5), nullptr);

  const size_t inUse = VDeviceTexture::GetTotalMemory();
  // Only first and other are still held, so the remaining textures of the pool can be freed.
  ScratchTexturePool_cl::PurgeUnusedTextures();
  EXPECT_LT(VDeviceTexture::GetTotalMemory(), inUse);
  // Unloading takes the device texture from under a held object, whose handle becomes 0 until
  // everything is loaded again.
  ScratchTexturePool_cl::UnloadAllScratchTextures();
  EXPECT_EQ(first->GetHandle(), 0u);
  ScratchTexturePool_cl::LoadAllScratchTextures();
  EXPECT_NE(first->GetHandle(), 0u);
}

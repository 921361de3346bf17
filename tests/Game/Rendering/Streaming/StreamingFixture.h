/*
 * Gives the streaming tests a small video device, texture files with recognisable contents and a
 * manager whose free memory they can set. Data goes from MakeFile through WriteTexture to the
 * test's files and the index, which Start writes out before it creates the manager. Load then asks
 * the engine for a texture, Want changes the class of an owner and waits, and Shows compares the
 * levels on the card with the colours that MakeFile gave them.
 */
#pragma once

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Images/CompressionHelper.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "tests/Support/GameTest.h"

#include <bit>

// A game with texture files that the test writes. Each level of a file has its own colour, which identifies its number.
//
//   WriteTexture("rock_diff", 1024, 1024);
//   Start();
//   const VSmartPtr<StreamedTexture> rock = Load("rock_diff");
class StreamingFixture : public GameTest
{
protected:
  class Manager : public TextureStreamingManager
  {
  public:
    // The tests of short memory depend on these limits: 18 MB free starts the panic, 22 MB doesn't
    // end it, 30 MB begins the recovery and 60 MB restores everything at once.
    explicit Manager(bool isPanicEnabled) : TextureStreamingManager(20.0f, 25.0f, isPanicEnabled, 50.0f) {}
    float GetFreeMegabytes() const override { return m_FreeMegabytes; }
    float m_FreeMegabytes = 1000.0f;
  };

  void SetUp() override { ASSERT_TRUE(VVideoDevice::Initialize("Test", {64, 64, false, VVerticalSync::Off})); }
  void TearDown() override
  {
    // Scene and manager go while the device still exists, and the messages are counted after that,
    // so those caused by the release count too.
    GetApp().UnloadScene();
    m_Manager = nullptr;
    EXPECT_EQ(VVideoDevice::GetDebugMessageCount(), 0);
    VVideoDevice::DeInitialize();
  }

  // Files

  static VColorRef GetColorOfLevel(int level)  // colours that block compression preserves exactly
  {
    // The bits of level + 1 switch red, blue and green: level 0 is red, level 1 blue, level 2
    // both. Colours repeat after eight levels, so level 8 is red again.
    const auto channel = [level](int bit) { return static_cast<uint8_t>((level + 1) & bit ? 255 : 0); };
    return {channel(1), channel(4), channel(2)};
  }

  static std::vector<uint8_t> MakeFile(int width, int height, VTextureFormat format = VTextureFormat::DXT1A,
                                       int levelCount = kMaxTextureLevels)
  {
    const VTextureLayout layout{width, height, format};
    const auto encode =
        format == VTextureFormat::DXT5 ? VCompressionHelper::EncodeDXT5 : VCompressionHelper::EncodeDXT1A;
    std::vector<std::vector<uint8_t>> levels;
    // Ends at the wanted count or after the level whose longer side is one pixel: 1024 x 16 gives
    // 11 levels.
    for (int level = 0; level < levelCount && std::max(width, height) >> level > 0; ++level)
    {
      const VColorRef color = GetColorOfLevel(level);
      std::vector<uint8_t> pixels;
      for (int i = 0; i < 16; ++i)
        pixels.insert(pixels.end(), {color.r, color.g, color.b, color.a});
      // All pixels of a level are equal, so one encoded block of 4 x 4 pixels can be repeated
      // until the level is full.
      const std::vector<uint8_t> block = encode(pixels, 4, 4);
      std::vector<uint8_t>& blocks = levels.emplace_back();
      while (blocks.size() < layout.GetLevelBytes(level))
        blocks.insert(blocks.end(), block.begin(), block.end());
    }
    return MakeZctFile(width, height, format, levels);
  }

  // The reference points into the vector's own bytes. Changes go straight to the file, and the
  // reference is void once the vector gets new contents.
  static ZctHeader& GetHeader(std::vector<uint8_t>& file) { return *reinterpret_cast<ZctHeader*>(file.data()); }
  static std::string GetPath(const std::string& name) { return "Textures/" + name + ".zct"; }

  void WriteFile(const std::string& path, const std::vector<uint8_t>& file)
  {
    m_Data.Write(path, {reinterpret_cast<const char*>(file.data()), file.size()});
  }
  void WriteTexture(const std::string& name, std::vector<uint8_t> file)  // also writes the texture's line in the index
  {
    m_Index[GetGlobalHeaderKey(GetPath(name))] = MakeGlobalHeaderRecord(GetHeader(file));
    WriteFile(GetPath(name), file);
  }
  void WriteTexture(const std::string& name, int width, int height) { WriteTexture(name, MakeFile(width, height)); }

  // Streaming

  void Start(bool isPanicEnabled = false)
  {
    // Holds the textures written so far. A later WriteTexture replaces the file but leaves this
    // index on the disc as it is, so new names must come before Start.
    WriteFile("Textures/GlobalHeader.ZCH", WriteGlobalHeader(m_Index));
    m_Manager = std::make_unique<Manager>(isPanicEnabled);
  }

  static VSmartPtr<StreamedTexture> Load(const std::string& name, StreamingTextureOwner* owner = nullptr)
  {
    // Textures loaded within the scope get the owner as their user. Without an owner a texture has
    // no users and loads in full size.
    const LoadingOwnerScope scope(owner);
    return FindStreamedTexture(Vision::GetTextureManager().Load2DTexture(GetPath(name).c_str()));
  }

  void Want(StreamingTextureOwner& owner, int textureClass)
  {
    owner.m_WantedTextureClass = textureClass;
    SettleTextures();
  }

  // Returns the first pixel of a level on the graphics card.
  static VColorRef ReadColor(const VTextureObject& texture, int deviceLevel = 0)
  {
    const VDeviceTexture& device = *texture.GetDeviceTexture();
    VTextureLayout stored = device.GetLayout();
    // The card may store another format than the layout names, and both the size of the buffer and
    // the decoder depend on the real one.
    stored.format = VDeviceTexture::GetStoredFormat(stored);
    std::vector<uint8_t> data(stored.GetLevelBytes(deviceLevel));
    device.ReadLevel(deviceLevel, data.data());
    if (stored.format != VTextureFormat::Color32)
      data = (stored.format == VTextureFormat::DXT5 ? VCompressionHelper::DecodeDXT5 : VCompressionHelper::DecodeDXT1A)(
          data, 1, 1);
    return {data[0], data[1], data[2], data[3]};
  }

  // Returns success if the texture has exactly this level and all smaller ones, with the right colours.
  static testing::AssertionResult Shows(const StreamedTexture& texture, int firstLevel)
  {
    const VTextureLayout& device = texture.GetDeviceTexture()->GetLayout();
    if (texture.GetActiveLevel() != firstLevel || device.width != texture.GetWidth() >> firstLevel)
      return testing::AssertionFailure() << texture.GetDescription().AsChar() << ", " << device.width << " wide";
    for (int level = firstLevel; level < texture.GetLevelCount(); ++level)
    {
      // The card counts from its own largest level. With firstLevel 2, level 2 of the file is
      // level 0 of the device.
      if (ReadColor(texture, level - firstLevel) != GetColorOfLevel(level))
        return testing::AssertionFailure() << "level " << level << " has another colour";
    }
    return testing::AssertionSuccess();
  }

  static constexpr VColorRef kGreen{0, 255, 0, 255};
  static constexpr VColorRef kTransparent{0, 0, 0, 0};

  GlobalHeaderIndex m_Index;
  std::unique_ptr<Manager> m_Manager;
};

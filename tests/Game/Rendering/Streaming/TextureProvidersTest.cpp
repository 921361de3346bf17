/*
 * Checks where textures and images come from when their name is requested: colours spelled out in
 * the name, files with an index, parts of an atlas, and files that are missing or damaged. Most
 * tests prepare files, call Start and then ask the engine's texture manager, so the request takes
 * the same way as in the game. The last test needs no device and reads the list of width limits
 * directly.
 */
#include "tests/Game/Rendering/Streaming/StreamingFixture.h"

#include <gmock/gmock.h>

using TextureProvidersTest = StreamingFixture;
using testing::HasSubstr;

TEST_F(TextureProvidersTest, ColorsAreTheirNames)
{
  // Numbers with a point are fractions of 255, others are bytes, so 0.5 gives 128 but 1 stays 1. A
  // single number is a grey, and channels missing after two numbers are 255. Values outside the
  // range are clamped, nan becomes 0 and a fifth number is ignored. With lincol the colour is
  // converted, 128 to 187, while alpha stays 128.
  const std::pair<const char*, VColorRef> cases[] = {
      {"255,128,0,64.col", {255, 128, 0, 64}},     {"0.5,0.5,0.5,1.col", {128, 128, 128, 1}},
      {"255.col", {255, 255, 255, 255}},           {"0.25.col", {64, 64, 64, 255}},
      {"10,20.col", {10, 20, 255, 255}},           {"-5,999,0.1e99,nan,7.col", {0, 255, 255, 0}},
      {"128,0,255,128.lincol", {187, 0, 255, 128}}};
  Start();
  for (const auto& [name, color] : cases)
  {
    const VSmartPtr<VTextureObject> texture = Vision::GetTextureManager().Load2DTexture(name);
    ASSERT_TRUE(texture) << name;
    EXPECT_EQ(ReadColor(*texture), color) << name;
  }
  // The texture's own name is rebuilt from the values, with the numbers of each pair swapped and
  // underscores between them.
  EXPECT_STREQ(Vision::GetTextureManager().Load2DTexture("1,2,3,4.col")->GetName(), "2_1_4_3.col");
  EXPECT_FALSE(Vision::GetTextureManager().Load2DTexture(".col"));
}

TEST_F(TextureProvidersTest, BadTexturesAreGreenAfterOneWarning)
{
  using File = std::vector<uint8_t>;
  const struct
  {
    const char* name;
    // Gets the file and its record in the index, and may spoil either of them. The record was made
    // from the sound file, so a replaced file disagrees with it.
    void (*damage)(File& file, GlobalHeaderRecord& record);
    const char* warning;
  } cases[] = {
      {"missing", [](File& file, GlobalHeaderRecord&) { file.clear(); },
       "Could not open texture file Textures/missing.zct"},
      {"magic", [](File& file, GlobalHeaderRecord&) { file[0] = 'X'; },
       "Could not load header of texture file Textures/magic.zct\nUnsupported magic code"},
      {"cut", [](File& file, GlobalHeaderRecord&) { file.pop_back(); }, "Damaged or invalid"},
      {"noise", [](File& file, GlobalHeaderRecord&) { file.back() ^= 0x55; }, "Damaged or invalid"},
      {"wider", [](File& file, GlobalHeaderRecord& record) { GetHeader(file).width = record.width = 128; }, "Damaged"},
      {"short",
       [](File& file, GlobalHeaderRecord&) {  // the largest level has the data of the next one
         GetHeader(file).dataOffsets[6] = GetHeader(file).dataOffsets[5];
         GetHeader(file).compressedSizes[6] = GetHeader(file).compressedSizes[5];
       },
       "Damaged"},
      {"stale_size", [](File& file, GlobalHeaderRecord&) { file = MakeFile(128, 32); }, "Damaged"},
      {"stale_levels", [](File& file, GlobalHeaderRecord&) { file = MakeFile(64, 64, VTextureFormat::DXT1A, 3); },
       "Damaged"},
      {"stale_format", [](File& file, GlobalHeaderRecord&) { file = MakeFile(64, 64, VTextureFormat::DXT5); },
       "Damaged"},
      {"huge", [](File&, GlobalHeaderRecord& record) { record.width = record.height = 65535; }, "Damaged"},
      {"levels", [](File&, GlobalHeaderRecord& record) { record.entryCount = record.mipCount = 16; }, "Damaged"},
      {"format", [](File&, GlobalHeaderRecord& record) { record.format = 3; }, "Damaged"},
      {"unlisted", nullptr, "the index of textures lacks Textures/unlisted.zct"}};
  for (const auto& row : cases)
  {
    // A row without a function gets neither a file nor a record.
    if (!row.damage)
      continue;
    File file = MakeFile(64, 64);
    // The assignment returns the entry of the index itself, so the function changes what Start
    // will write.
    row.damage(file, m_Index[row.name] = MakeGlobalHeaderRecord(GetHeader(file)));
    if (!file.empty())
      WriteFile(GetPath(row.name), file);
  }
  Start();
  for (const auto& row : cases)
  {
    SCOPED_TRACE(row.name);
    m_Errors.Forget();
    StreamingTextureOwner zone;
    const VSmartPtr<VTextureObject> texture = Vision::GetTextureManager().Load2DTexture(GetPath(row.name).c_str());
    AddTextureUser(texture, &zone);
    // Asks for the texture, drops it and asks again. The second request must not repeat the
    // warning.
    for (const int wanted : {kTextureClass_High, kTextureClass_Unloaded, kTextureClass_High})
      Want(zone, wanted);
    EXPECT_EQ(Vision::GetTextureManager().Load2DTexture(GetPath(row.name).c_str()), texture);
    EXPECT_EQ(ReadColor(*texture), kGreen);
    // Stops here if there is no text, as the next line reads the first one.
    ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), HasSubstr(row.warning));
  }
}

TEST_F(TextureProvidersTest, ImagesComeAtOnceInFullSize)
{
  WriteTexture("mask", MakeFile(32, 8, VTextureFormat::DXT5));
  WriteFile(GetPath("bad"), {1, 2, 3});
  Start();
  Image_cl image;
  VisTextureManager_cl& textures = Vision::GetTextureManager();
  ASSERT_TRUE(textures.LoadImage("Textures/mask.zct_half", image));
  ASSERT_TRUE(textures.LoadImage("Textures/mask.zct", image, true));
  ASSERT_EQ(image.GetColorMap().size(), 32u * 8u * 3u);
  // The last pixel is red, the colour of level 0, and no frame or flush has run since the request.
  EXPECT_THAT(std::span(image.GetColorMap()).last(3), testing::ElementsAre(255, 0, 0));
  EXPECT_EQ(image.GetOpacityMap(), std::vector<uint8_t>(32 * 8, 255));
  EXPECT_FALSE(textures.LoadImage("Textures/none.zct", image));
  EXPECT_FALSE(textures.LoadImage("Textures/bad.zct", image));
  // Both failed requests together report just one error.
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

TEST_F(TextureProvidersTest, ImagesOfTheAtlasShowItsTexture)
{
  WriteTexture("GuiAtlas", 1024, 512);
  Start();
  StreamingTextureOwner zone;
  const VSmartPtr<StreamedTexture> atlas = Load("GuiAtlas", &zone);
  m_Manager->Flush();
  // The function answers to any name, so it is set only after the atlas itself has come from its
  // file.
  m_Manager->GetZctProvider().m_FindAtlasImage = [&](const char*) {
    return ZctTextureProvider::AtlasImage{atlas, 0.1f, 0.3f};
  };
  const VSmartPtr<StreamedTexture> button = Load("button");
  button->AddUser(&zone);
  Want(zone, kTextureClass_Unloaded);
  EXPECT_TRUE(Shows(*atlas, 0));
  EXPECT_EQ(button->GetDeviceTexture(), atlas->GetDeviceTexture());
  // The size is the rounded share of the atlas: 0.1 * 1024 = 102.4 gives 102, and 0.3 * 512 =
  // 153.6 gives 154.
  EXPECT_EQ(std::pair(button->GetWidth(), button->GetHeight()), std::pair(102, 154));
}

TEST(SceneMipListTest, GivesTheColumnOfTheMode)
{
  // A line holds a name and one width per mode. Folders and a missing extension don't matter, text
  // after the digits is skipped and so are further columns.
  const VString lines[] = {"rock_diff.zct,512,256", "", "Textures\\wood\\oak,128, 64px,7", "broken.zct,32"};
  SceneMipList list;
  list.Read(lines, GetMipListMode("PC"));
  EXPECT_EQ(list.Find("Textures/rock/rock_diff.zct"), 512);
  list.Read(lines, GetMipListMode("Xbox"));
  EXPECT_EQ(list.Find("rock_diff.zct"), 256);
  EXPECT_EQ(list.Find("oak.zct"), 64);
  // The case of letters counts, and the broken line has no second column for this mode.
  for (const char* name : {"Rock_diff.zct", "broken.zct", "a", static_cast<const char*>(nullptr)})
    EXPECT_EQ(list.Find(name), -1);
}

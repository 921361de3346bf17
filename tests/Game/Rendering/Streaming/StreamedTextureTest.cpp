/*
 * Checks how a single streamed texture picks the levels it keeps on the graphics card. The tests
 * write texture files, start the manager, load a texture for an owner and change the class that
 * the owner wants. Each change settles before the colours on the card are read back, as a colour
 * tells which level of the file is there. Damaged data, width caps and a freeze disturb this path.
 */
#include "tests/Game/Rendering/Streaming/StreamingFixture.h"

#include <gmock/gmock.h>

using StreamedTextureTest = StreamingFixture;

TEST_F(StreamedTextureTest, GrowsAndShrinksWithTheClassOfItsUser)
{
  const struct
  {
    const char* name;
    std::vector<uint8_t> file;
    int firstLevels[3];  // first level with small, medium and high texture quality
  } cases[] = {{"large", MakeFile(2048, 2048), {4, 2, 0}},
               {"alpha", MakeFile(1024, 512, VTextureFormat::DXT5), {2, 2, 0}},
               {"small", MakeFile(256, 256), {1, 1, 0}},
               {"odd", MakeFile(300, 270), {1, 1, 0}},
               {"strip", MakeFile(1024, 16), {0, 0, 0}},
               {"five_levels", MakeFile(2048, 2048, VTextureFormat::DXT1A, 5), {2, 2, 0}},
               {"two_levels", MakeFile(1024, 1024, VTextureFormat::DXT1A, 2), {0, 0, 0}},
               {"one_level", MakeFile(1024, 1024, VTextureFormat::DXT1A, 1), {0, 0, 0}},
               {"ligh/baked", MakeFile(1024, 1024), {0, 0, 0}},
               {"ligh/lamp_diff", MakeFile(1024, 1024), {3, 2, 0}}};
  for (const auto& row : cases)
    WriteTexture(row.name, row.file);
  Start();
  for (const auto& row : cases)
  {
    // Declared before the texture, so the owner still exists when the texture's pointer goes at
    // the end of the round.
    StreamingTextureOwner zone;
    const VSmartPtr<StreamedTexture> texture = Load(row.name, &zone);
    EXPECT_EQ(ReadColor(*texture), kTransparent);
    // Goes up and down in single steps and also jumps from 1 to 3 and back, so a level must not
    // depend on the class before it.
    for (const int wanted : {1, 2, 3, 2, 1, 3, 1})
    {
      Want(zone, wanted);
      EXPECT_TRUE(Shows(*texture, row.firstLevels[wanted - 1])) << row.name << " in class " << wanted;
    }
  }
  EXPECT_EQ(m_Manager->GetDeviceBytes(), 0);
  EXPECT_TRUE(m_Errors.GetTexts().empty());
}

TEST_F(StreamedTextureTest, FollowsTheUserThatWantsMost)
{
  WriteTexture("rock", 2048, 2048);
  Start();
  const VSmartPtr<StreamedTexture> rock = Load("rock");
  m_Manager->Flush();
  EXPECT_TRUE(Shows(*rock, 0)) << "without users";

  auto hall = std::make_unique<StreamingTextureOwner>();
  StreamingTextureOwner attic;
  rock->AddUser(hall.get());
  rock->AddUser(&attic);
  // The hall keeps its initial class, which is above small: level 2 is the medium size of a 2048
  // texture, where small would give level 4.
  Want(attic, kTextureClass_Small);
  EXPECT_TRUE(Shows(*rock, 2));
  EXPECT_EQ(m_Manager->GetDeviceBytes(), rock->GetLevelBytes(2));

  Want(attic, kTextureClass_Unloaded);
  Want(*hall, kTextureClass_Unloaded);
  EXPECT_EQ(ReadColor(*rock), kTransparent);
  EXPECT_EQ(m_Manager->GetDeviceBytes(), 0);
  Want(*hall, kTextureClass_Medium);
  EXPECT_TRUE(Shows(*rock, 2)) << "the same target as before";

  rock->RemoveUser(&attic);
  // Destroying an owner must take it off the texture's list of users without a call of RemoveUser.
  hall = nullptr;
  EXPECT_EQ(rock->GetRequiredLoD(), kTextureClass_Unloaded) << "its last user has vanished";
  KeepTextureAtFullSize(rock);
  EXPECT_EQ(rock->GetRequiredLoD(), kTextureClass_High);
  // Force beats even the wish for full size.
  rock->m_IsForced = true;
  EXPECT_EQ(rock->GetRequiredLoD(), kTextureClass_Small);
}

TEST_F(StreamedTextureTest, WishesMayChangeWhileLevelsAreOnTheirWay)
{
  WriteTexture("rock", 2048, 2048);
  Start();
  const int firstLevels[] = {-1, 4, 2, 0};
  for (const auto& [asked, wanted] : {std::pair{3, 1}, {3, 2}, {1, 3}, {2, 3}, {3, 0}})
  {
    StreamingTextureOwner zone;
    zone.m_WantedTextureClass = asked;
    const VSmartPtr<StreamedTexture> rock = Load("rock", &zone);
    // A single update starts the work for the asked class without waiting for it, so the next wish
    // meets levels that are still on their way.
    m_Manager->Update();
    Want(zone, wanted);
    if (wanted == kTextureClass_Unloaded)
      EXPECT_EQ(ReadColor(*rock), kTransparent);
    else
      EXPECT_TRUE(Shows(*rock, firstLevels[wanted])) << asked << " to " << wanted;
  }
}

TEST_F(StreamedTextureTest, KeepsItsSoundLevelsWhenFinerOnesAreDamaged)
{
  std::vector<uint8_t> file = MakeFile(1024, 1024);
  // The largest level lies at the end of the file, so the last byte belongs to level 0.
  file.back() ^= 0x55;
  WriteTexture("rock", file);
  Start();
  StreamingTextureOwner zone;
  const VSmartPtr<StreamedTexture> rock = Load("rock", &zone);
  for (const auto& [wanted, level] : {std::pair(2, 2), {3, 1}, {1, 3}, {3, 1}})  // only level 0 is damaged
  {
    Want(zone, wanted);
    EXPECT_TRUE(Shows(*rock, level)) << wanted;
  }
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);

  // The error may come from the disc, so the next change of quality reads the file again.
  WriteTexture("rock", MakeFile(1024, 1024));
  // The owner already wants high, so only a detour through small makes a change that reads the
  // file again.
  Want(zone, kTextureClass_Small);
  Want(zone, kTextureClass_High);
  EXPECT_TRUE(Shows(*rock, 0));
}

TEST_F(StreamedTextureTest, FullMipLevelLiftsTheCapsOfAnEarlierList)
{
  WriteTexture("rock", 1024, 1024);
  Start();
  StreamingTextureOwner zone;
  const VSmartPtr<StreamedTexture> rock = Load("rock", &zone);
  // 1024 >> 2 is 256, so the cap allows level 2 at best, though the owner wants level 0.
  rock->SetWidthCap(256);
  Want(zone, kTextureClass_High);
  EXPECT_TRUE(Shows(*rock, 2));

  m_Manager->LoadSceneMipList(MipListMode::Full);
  m_Manager->Flush();
  EXPECT_TRUE(Shows(*rock, 0));
}

TEST_F(StreamedTextureTest, StaysAsItIsWhileFrozen)
{
  WriteTexture("rock", 1024, 1024);
  WriteTexture("moss", 1024, 1024);
  Start();
  StreamingTextureOwner zone;
  const VSmartPtr<StreamedTexture> rock = Load("rock", &zone);
  Want(zone, kTextureClass_High);
  // Set without settling, so the freeze comes while the texture is due to shrink.
  zone.m_WantedTextureClass = kTextureClass_Small;
  m_Manager->UpdateAllLoDs();

  FreezeTextures();
  const VSmartPtr<StreamedTexture> moss = Load("moss", &zone);
  zone.m_WantedTextureClass = kTextureClass_Unloaded;
  m_Manager->UpdateAllLoDs();
  RunFrames(3);
  m_Manager->Flush();  // must not wait for a texture that can't be loaded
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
  EXPECT_TRUE(Shows(*rock, 0));

  // Both textures follow the newest wish and not those made before or during the freeze.
  Want(zone, kTextureClass_Medium);
  EXPECT_TRUE(Shows(*rock, 2));
  EXPECT_TRUE(Shows(*moss, 2));
}

/*
 * Checks the manager with many textures at once and in a running scene. The first group loads
 * equal textures and looks at how work is spread over frames, which textures come first, what
 * happens when textures or the manager vanish, and how short memory shrinks and restores them. One
 * test drives the disc reader alone, with its tickets. The second group builds a scene of three
 * rooms, where the player's zone decides the class of each room's texture, also after loading a
 * saved game or changing a setting.
 */
#include "Engine/Scene/Meshes/MeshFile.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Game/Rendering/Streaming/StreamingFixture.h"

#include <algorithm>

namespace
{
using MemoryMode = TextureStreamingManager::MemoryMode;

class TextureStreamingTest : public StreamingFixture
{
protected:
  // Starts with so many textures of 1024 x 1024 pixels, which are loaded for the owner.
  void StartWithTextures(int count, StreamingTextureOwner* owner, bool isPanicEnabled = false)
  {
    // DXT5 takes one byte per pixel, so the 11 levels of a texture need about 1.3 MB.
    const std::vector<uint8_t> file = MakeFile(1024, 1024, VTextureFormat::DXT5);
    for (int i = 0; i < count; ++i)
      WriteTexture("t" + std::to_string(i), file);
    // The files must exist before this, as Start writes the index for all of them.
    Start(isPanicEnabled);
    for (int i = 0; i < count; ++i)
      m_Textures.push_back(Load("t" + std::to_string(i), owner));
  }
  template <typename Predicate>
  int Count(Predicate isMeant) const
  {
    return static_cast<int>(std::ranges::count_if(m_Textures, isMeant));
  }
  int CountForced() const
  {
    return Count([](const StreamedTexture* texture) { return texture->m_IsForced; });
  }

  std::vector<VSmartPtr<StreamedTexture>> m_Textures;
};
}

TEST_F(TextureStreamingTest, SpreadsItsWorkOverFrames)
{
  StartWithTextures(30, nullptr);
  // Counts the levels that are there, over all textures. A level number is the first one present,
  // so a texture of 11 levels at level 9 adds 2.
  const auto sum = [this](auto getLevel) {
    int levels = 0;
    for (const StreamedTexture* texture : m_Textures)
      levels += texture->GetLevelCount() - (texture->*getLevel)();
    return levels;
  };
  // Three textures reach the limit of uploaded bytes, even if they are compressed.
  constexpr int kLevelsOfAFrame = 3 * 11;
  while (m_Manager->GetPendingCount() > 0)
  {
    const int loaded = sum(&StreamedTexture::GetLoadedLevel);
    const int active = sum(&StreamedTexture::GetActiveLevel);
    // Gives the disc reader time to deliver, so that the frame's own limits are tested and not the
    // speed of the disc.
    VSleep(5);
    RunFrames();
    ASSERT_LE(sum(&StreamedTexture::GetLoadedLevel) - loaded, kLevelsOfAFrame);
    ASSERT_LE(sum(&StreamedTexture::GetActiveLevel) - active, 32 + 3) << "an upload shows its smallest level at once";
  }
  for (const StreamedTexture* texture : m_Textures)
    EXPECT_TRUE(Shows(*texture, 0));
}

TEST_F(TextureStreamingTest, AMenuDoesNotWaitForTheRooms)
{
  WriteTexture("gui/dial", 512, 512);
  StartWithTextures(40, nullptr);
  // Requested after the 40 others, so it can only be done early if it overtakes them.
  const VSmartPtr<StreamedTexture> dial = Load("gui/dial");
  while (dial->GetActiveLevel() > 0 && m_Manager->GetPendingCount() > 0)
  {
    VSleep(5);
    RunFrames();
  }
  EXPECT_TRUE(Shows(*dial, 0));
  // More than half of the rooms' textures are still waiting, which proves that the dial didn't
  // just finish last.
  EXPECT_GT(m_Manager->GetPendingCount(), 20);
}

TEST_F(TextureStreamingTest, TexturesAndManagerMayGoAtAnyMoment)
{
  StartWithTextures(40, nullptr);
  while (m_Textures.size() > 20)
  {
    m_Manager->Update();
    // Drops a texture right after an update, when its levels may be on their way. Its request must
    // vanish with it.
    m_Textures.erase(m_Textures.begin());
    ASSERT_LE(m_Manager->GetPendingCount(), std::ssize(m_Textures));
  }
  m_Manager->Flush();
  // GetLevelBytes counts a level together with all smaller ones, so level 0 stands for the whole
  // texture.
  EXPECT_EQ(m_Manager->GetDeviceBytes(), 20 * m_Textures[0]->GetLevelBytes(0));
  // The first 20 were erased, so these are loaded anew and are still on their way when the manager
  // goes.
  for (int i = 0; i < 20; ++i)
    m_Textures.push_back(Load("t" + std::to_string(i)));
  m_Manager->Update();
  m_Manager = nullptr;
  // This is t20, which was complete before. Without a manager a new class has no effect and the
  // texture keeps its levels.
  m_Textures[0]->SetLoD(kTextureClass_Unloaded);
  EXPECT_TRUE(Shows(*m_Textures[0], 0));
  EXPECT_TRUE(m_Errors.GetTexts().empty());
}

TEST_F(TextureStreamingTest, ShortMemoryShrinksTexturesFarFromThePlayerFirst)
{
  const VSmartPtr<ZoneResource> near(new ZoneResource);
  StreamingTextureOwner far;
  near->m_WantedTextureClass = far.m_WantedTextureClass = kTextureClass_High;
  GetGame().m_Avatar = Spawn<Avatar>();
  GetGame().m_Avatar->SetParentZone(near);
  StartWithTextures(8, &far, true);  // each texture has 1.3 MB
  // The first five also belong to the player's zone. Textures 5 and 6 have only the far owner, and
  // texture 7 is exempt from shrinking.
  for (size_t i = 0; i < 5; ++i)
    m_Textures[i]->AddUser(near);
  KeepTextureAtFullSize(m_Textures[7]);
  m_Manager->Flush();

  m_Manager->m_FreeMegabytes = 18.0f;
  // One update must shrink both far textures at once, before any frame runs. Level 3 is the small
  // size, 128 pixels.
  m_Manager->Update();
  EXPECT_EQ(m_Manager->GetMemoryMode(), MemoryMode::Panic);
  EXPECT_EQ(CountForced(), 2);
  EXPECT_TRUE(Shows(*m_Textures[5], 3));
  EXPECT_TRUE(Shows(*m_Textures[6], 3));
  // The player's own five textures follow during these frames: 2 + 5 = 7. The eighth is kept at
  // full size.
  RunFrames(5);
  EXPECT_EQ(CountForced(), 7);

  // Lies between the limits for starting and ending the panic, so the mode must not flicker.
  m_Manager->m_FreeMegabytes = 22.0f;
  RunFrames(5);
  EXPECT_EQ(m_Manager->GetMemoryMode(), MemoryMode::Panic);
  m_Manager->m_FreeMegabytes = 30.0f;
  // With the reader paused, the first released texture can't grow, which holds back the next one:
  // 7 - 1 = 6.
  m_Manager->GetDiscReader().Pause();
  RunFrames(5);
  EXPECT_EQ(m_Manager->GetMemoryMode(), MemoryMode::Recovering);
  EXPECT_EQ(CountForced(), 6) << "the next one waits until this one has grown";

  // Above the upper limit, all textures are released together and don't wait for each other.
  m_Manager->m_FreeMegabytes = 60.0f;
  m_Manager->Update();
  m_Manager->Flush();
  EXPECT_EQ(Count([](const StreamedTexture* texture) { return bool(Shows(*texture, 0)); }), 8);
  GetGame().m_Avatar = nullptr;
}

TEST_F(TextureStreamingTest, MemoryIsWatchedOnlyOnRequest)
{
  StartWithTextures(1, nullptr);
  // Far below the limit for a panic, but Start was called without enabling it.
  m_Manager->m_FreeMegabytes = 1.0f;
  m_Manager->Flush();
  EXPECT_TRUE(Shows(*m_Textures[0], 0));
}

TEST_F(TextureStreamingTest, TheReaderAnswersEachTicketOnce)
{
  WriteTexture("rock", 64, 32);
  // A reader of its own, so the manager's requests can't disturb the count of tickets.
  StreamingTextureDiscReader reader;
  const LoadRequest rock{
      .fileName = GetPath("rock"), .firstLevel = 1, .levelCount = 2, .format = VTextureFormat::DXT1A};
  LoadResult result;
  // Polls until the ticket is no longer loading. Results reach Poll through CollectResults, so the
  // loop has to call it.
  const auto await = [&](int ticket) {
    LoadState state;
    for (; (state = reader.Poll(ticket, result)) == LoadState::Loading; VSleep(1))
      reader.CollectResults();
    return state;
  };
  // A paused reader takes nothing from its queue, so the queue can be filled to its end.
  reader.Pause();
  while (!reader.IsPaused())
    VSleep(1);
  std::vector<int> tickets;
  while (reader.HasRoomForRequest())
    tickets.push_back(reader.RequestLoad(rock));
  // 0 means that the queue is full and no ticket was given.
  EXPECT_EQ(reader.RequestLoad(rock), 0);
  ASSERT_GE(tickets.size(), StreamingTextureDiscReader::kQueueSize - 1);  // the wake-up call may still be in the queue
  const int withdrawn = tickets[1];
  reader.Cancel(tickets[1]);
  VSleep(10);
  reader.CollectResults();
  EXPECT_EQ(reader.Poll(tickets[0], result), LoadState::Loading);

  reader.Resume();
  ASSERT_EQ(await(tickets[0]), LoadState::Finished);
  ASSERT_EQ(result.mips->size(), 2u);
  // Levels 1 and 2 of 64 x 32 pixels were requested. The last is 16 x 8, which makes 64 bytes at
  // half a byte per pixel.
  EXPECT_EQ(std::pair(result.mips->back().width, result.mips->back().data.size()), std::pair(16, size_t{64}));
  // Poll hands out a result once and then forgets the ticket.
  EXPECT_EQ(reader.Poll(tickets[0], result), LoadState::Unknown);
  EXPECT_EQ(await(withdrawn), LoadState::Unknown);
  EXPECT_EQ(await(reader.RequestLoad({.fileName = "none.zct", .levelCount = 1})), LoadState::Failed);

  reader.Stop();
  // A finished result that isn't polled is dropped after a few collections, so abandoned tickets
  // don't pile up.
  for (int i = 0; i < 7; ++i)
    reader.CollectResults();
  EXPECT_EQ(reader.Poll(tickets[2], result), LoadState::Unknown) << "nobody has asked for too long";
}

// In a scene

namespace
{
// Three rooms in a row. Each has a floor with its own texture. The first and the last room don't see each other.
class SceneTexturesTest : public StreamingFixture
{
protected:
  void SetUp() override
  {
    StreamingFixture::SetUp();
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="-9000/-9000/-9000" max="9000/9000/9000"/>
      <Zone name="stairs" min="-9000/-9000/-9000" max="9000/9000/9000"/>
      <Zone name="attic" min="-9000/-9000/-9000" max="9000/9000/9000"/>
      <ZoneSet name="all"><Member zone="stairs" state="0"/><Member zone="hall" of="stairs" state="0"/></ZoneSet>
    </Scene>)");
    // The widths for the high and the low setting. 2048 doesn't limit the hall's texture, 512
    // limits it to level 2.
    m_Data.Write("House/Night.mip", "hall.zct,2048,512\r\n");
    for (const std::string room : {"hall", "stairs", "attic"})
      WriteRoom(room);
    // Comes after the rooms, whose textures have to be in the index.
    Start();
  }

  // Writes the whole chain from zone to texture: the zone file names a model, the model has one
  // triangle, and its only submesh names the texture.
  void WriteRoom(const std::string& name)
  {
    VMeshData mesh;
    mesh.boundingBox = {{0, 0, 0}, {1, 1, 1}};
    mesh.vertices.resize(3);
    mesh.indices = {0, 1, 2};
    mesh.submeshes.emplace_back().indexCount = 3;
    mesh.submeshes[0].diffuseTexture = GetPath(name);
    WriteFile(name + ".model", MakeMeshFile(mesh));
    WriteTexture(name, 2048, 2048);
    m_Data.Write(
        "House/" + name + ".zone",
        "<ZoneObjects version='1'><Object class='VisStaticMeshInstance_cl' model='" + name + ".model'/></ZoneObjects>");
  }

  void ChangeScene(const char* name)  // runs no frame, in which textures might arrive
  {
    GetApp().m_NextScene = name;
    GetApp().PerformSceneChange();
  }
  static ZoneResource* GetZone(const char* name) { return ZoneSceneManager::Get()->FindZoneByName(name); }
  static StreamedTexture* Find(const char* name)
  {
    // Null if the engine doesn't hold the texture, which shows that a room has been dropped.
    return static_cast<StreamedTexture*>(Vision::GetTextureManager().FindResource(GetPath(name)));
  }
  void StreamUntilLoaded(const char* zone)
  {
    // The pending count covers all zones, so this also waits for the textures of the neighbours.
    while (!GetZone(zone)->IsFullyLoaded() || m_Manager->GetPendingCount() > 0)
      RunFrames();
  }
};
}

TEST_F(SceneTexturesTest, FollowThePlayerFromZoneToZone)
{
  ChangeScene("House/Night");
  ASSERT_TRUE(Find("hall"));
  EXPECT_TRUE(Shows(*Find("hall"), 0)) << "before the first picture";
  StreamUntilLoaded("stairs");
  // A visible neighbour gets medium size, 512 of 2048 pixels.
  EXPECT_TRUE(Shows(*Find("stairs"), 2));

  ZoneSceneManager::Get()->EnterZone(GetZone("stairs"));
  StreamUntilLoaded("stairs");
  EXPECT_TRUE(Shows(*Find("stairs"), 0));
  EXPECT_TRUE(Shows(*Find("hall"), 2));

  ZoneSceneManager::Get()->EnterZone(GetZone("attic"));
  RunFrames();
  EXPECT_TRUE(Shows(*Find("attic"), 0)) << "the game has waited for the zone";
  // The hall isn't visible from the attic and falls to small size, 128 pixels, before it is
  // unloaded.
  EXPECT_TRUE(Shows(*Find("hall"), 4)) << "as long as it may be seen";
  RunSeconds(6.0f);
  EXPECT_FALSE(Find("hall"));

  ChangeScene(VaelApp::kNoScene);
  EXPECT_EQ(m_Manager->GetTextureCount(), 0);
  EXPECT_EQ(m_Manager->GetDeviceBytes(), 0);
}

TEST_F(SceneTexturesTest, AreThereWhenASavedGameGoesOn)
{
  ChangeScene("House/Night");
  ZoneSceneManager::Get()->EnterZone(GetZone("stairs"));
  StreamUntilLoaded("hall");
  StreamUntilLoaded("stairs");
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  ChangeScene(VaelApp::kNoScene);
  ASSERT_TRUE(GetSaves().LoadGame(3));
  // No frame runs between this and the checks, so the textures must already have their size when
  // the scene change returns.
  GetApp().PerformSceneChange();
  EXPECT_FALSE(m_Manager->m_IsFrozen);
  ASSERT_TRUE(Find("stairs") && Find("hall"));
  EXPECT_TRUE(Shows(*Find("stairs"), 0));
  EXPECT_TRUE(Shows(*Find("hall"), 2));
}

TEST_F(SceneTexturesTest, AreNoWiderThanTheSceneAllowsForTheSetting)
{
  m_Globals->GetSettings().Set("Graphics.MipLevel", "low");
  ChangeScene("House/Night");
  EXPECT_TRUE(Shows(*Find("hall"), 2));
  for (const auto& [setting, level] : {std::pair{"High", 0}, {"low", 2}})
  {
    m_Globals->GetSettings().Set("Graphics.MipLevel", setting);
    // Applies the setting to the running scene, without a new scene change.
    GetApp().OnGraphicSettingsChanged(false, false);
    StreamUntilLoaded("hall");
    EXPECT_TRUE(Shows(*Find("hall"), level)) << setting;
  }
}

/*
 * Adds visions to the renderer and checks what they change while shown and what they give back
 * when removed: bloom, focus depth, distortion masks, colour grading and highlights on entities.
 * The tests draw frames after adding a vision and then read the values from the component, manager
 * or mask list that holds them. Entities come from helpers that also record them, so the fixture
 * can dispose of them after the visions are gone.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/Visions/CutsceneVisions.h"
#include "Game/Effects/Visions/SkillVision.h"
#include "Game/Effects/Visions/VampireVision.h"
#include "Game/Entities/VaelSoundTrap.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/RenderingTest.h"

class VisionsTest : public RenderingTest
{
protected:
  ~VisionsTest() override
  {
    // Visions go first, while the entities they may have marked still exist.
    RemoveAllVisions();
    // The game object outlives the test, so it must not keep a pointer to the test's avatar.
    VaelGame::Get()->m_Avatar = nullptr;
    for (const VSmartPtr<VisBaseEntity_cl>& object : m_OwnObjects)
      object->DisposeObject();
  }

  template <typename Vision>
  void Show()
  {
    AddVision<Vision>();
    DrawFrames(2);
  }
  VaelBaseEntity* AddCube(const char* className, const hkvVec3& position, const char* model = nullptr)
  {
    // Without a model of its own, the entity gets a cube that reaches 50 units from its position
    // in each direction.
    const VString cube = model ? VString(model) : MakeModel({{-50, -50, -50}, {50, 50, 50}}, Look());
    auto* entity = VCast<VaelBaseEntity>(VisGame_cl::CreateEntity(className, position, cube.AsChar()));
    m_OwnObjects.emplace_back(entity);
    return entity;
  }
  // Adds a cube with a highlight, like a level does.
  VisBaseEntity_cl* AddMarkedCube(const char* highlightType, const hkvVec3& position)
  {
    VaelBaseEntity* original = AddCube("VaelBaseEntity", position);
    auto* marking = new VampiricHighlight;
    marking->SetVariable("m_EditorHighlightType", highlightType);
    original->AddComponent(marking);
    VClipboard clipboard("test");
    // Writing and reading the entity back gives the highlight its values by loading, as in a
    // level. The stream and archive are temporaries that end with this statement, so the writing
    // is finished before the reading starts.
    VArchive("cube", clipboard.OpenForWriting("cube").get()).WriteObject(original);
    const VSmartPtr<VTypedObject> copy = VArchive("cube", clipboard.OpenForReading("cube").get()).ReadObject();
    auto* entity = VCast<VisBaseEntity_cl>(copy.Get());
    // The local smart pointer lets go at the end of the method; this entry keeps the copy alive.
    // The original stays in the list as well.
    m_OwnObjects.emplace_back(entity);
    return entity;
  }
  static void Learn(const char* skill)
  {
    // A skill is a global flag, such as "skill_vision_devices". The avatar's values follow only
    // after UpdateValues, so m_Avatar must be set before this is called.
    GetGameGlobals()->SetFlag(FormatString("skill_%s", skill));
    VaelGame::Get()->m_Avatar->GetSkillManager().UpdateValues();
  }

  static bool Glows(const VisBaseEntity_cl* entity)
  {
    // An entity without the component counts as not glowing, which lets the tests ask before a
    // vision has added one.
    const auto* highlight = entity->FindExactComponent<VampiricHighlight>();
    return highlight && highlight->IsShown();
  }
  // Returns the techniques of the visible distortions.
  static VString GetDistortion()
  {
    // The names are joined without a separator and in the order of the mask list. Masks without a
    // technique are left out.
    VString names;
    for (const VisScreenMask_cl* mask : VisScreenMask_cl::GetScreenMasks())
      if (const VCompiledTechnique* technique = mask->GetTechnique())
        names += technique->GetName();
    return names;
  }
  float GetBloomThreshold() { return GetNode().FindComponent<Bloom>()->GetSettings().BloomThresholdMax; }
  static float GetSecondFocusDepth()
  {
    return VaelGame::Get()->GetCameraManager().GetViewParameters().focusDepthSecond;
  }

private:
  std::vector<VSmartPtr<VisBaseEntity_cl>> m_OwnObjects;
};

TEST_F(VisionsTest, TheNewestVisionRulesAndGivesEverythingBack)
{
  // Read before the first vision is added, as the values that must return at the end.
  const float threshold = GetBloomThreshold(), depth = GetSecondFocusDepth();
  Show<AngelVision>();
  EXPECT_FLOAT_EQ(GetBloomThreshold(), 0.05f);
  EXPECT_FLOAT_EQ(GetSecondFocusDepth(), 3500.0f);
  Show<DrunkVision>();
  EXPECT_FLOAT_EQ(GetBloomThreshold(), 0.2f);
  EXPECT_FLOAT_EQ(GetSecondFocusDepth(), 2500.0f);
  // Only the newest vision sets bloom and focus, but the distortions of both stay visible
  // together.
  EXPECT_EQ(GetDistortion(), "Contortion_AngelVisionContortion_DrunkVision");

  // Removing the newest hands over to the older vision's values, not to those from before both.
  RemoveVision<DrunkVision>();
  EXPECT_FLOAT_EQ(GetBloomThreshold(), 0.05f);
  EXPECT_FLOAT_EQ(GetSecondFocusDepth(), 3500.0f);
  EXPECT_EQ(GetDistortion(), "Contortion_AngelVision");

  RemoveVision<AngelVision>();
  EXPECT_FLOAT_EQ(GetBloomThreshold(), threshold);
  EXPECT_FLOAT_EQ(GetSecondFocusDepth(), depth);
  EXPECT_EQ(GetDistortion(), "");
}

TEST_F(VisionsTest, ColoursComeBackAfterAScene)
{
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  const VString colors = zones.GetGradingTexture();
  Show<VampireVision>();
  const VString nightColors = zones.GetGradingTexture();
  EXPECT_NE(nightColors, colors);
  // Neither call may replace the vision's colours while it is shown, nor the ones it has to bring
  // back afterwards.
  zones.SetGradingTexture("", 0.0f);
  zones.SetGradingTexture(nullptr, 0.0f);
  EXPECT_EQ(zones.GetGradingTexture(), nightColors);
  RemoveVision<VampireVision>();
  EXPECT_EQ(zones.GetGradingTexture(), colors);
}

TEST_F(VisionsTest, ANewRendererKeepsTheVision)
{
  Show<SkillVision>();
  EXPECT_EQ(GetDistortion(), "Contortion_SkillVision");
  // The distortion has to change at once, without a frame in between.
  GetNode().FindComponent<SkillVision>()->SetMode(SkillVision::kMode_UvLight);
  EXPECT_EQ(GetDistortion(), "Contortion_UvVision");
  // This replaces the renderer nodes, so the component is looked up again below instead of being
  // kept in a variable. The mode has to carry over too, not just the vision.
  GetApp().GetRenderSetup().CreateRendererNodesInferred();
  DrawFrames(2);
  EXPECT_EQ(GetDistortion(), "Contortion_UvVision");
  EXPECT_EQ(GetNode().FindComponent<SkillVision>()->GetMode(), SkillVision::kMode_UvLight);
}

TEST_F(VisionsTest, VampiricVisionShowsWhatTheSkillsReveal)
{
  auto* avatar = VCast<Avatar>(VisGame_cl::CreateEntity("Avatar", {}));
  VaelGame::Get()->m_Avatar = avatar;
  // The trap has no highlight of its own, while the generator brings one along. The difference
  // matters when the vision ends.
  const VaelBaseEntity* trap = AddCube("VaelSoundTrap", {300, 0, 0});
  VisBaseEntity_cl* generator = AddMarkedCube("UVGENERATOR", {300, 200, 0});

  Learn("vampiric_vision");
  Show<VampireVision>();
  // The vision alone does not reveal devices; that takes the second skill.
  EXPECT_FALSE(Glows(trap) || Glows(generator));
  Learn("vision_devices");
  DrawFrames();
  EXPECT_TRUE(Glows(trap) && Glows(generator));
  // Before this the generator was about 360 units from the origin.
  generator->SetPosition({5000, 0, 0});
  DrawFrames();
  EXPECT_FALSE(Glows(generator)) << "out of sight";

  RemoveVision<VampireVision>();
  // The vision takes away the highlight it added to the trap but leaves the generator the one it
  // was loaded with.
  EXPECT_FALSE(trap->FindComponent<VampiricHighlight>());
  EXPECT_TRUE(generator->FindComponent<VampiricHighlight>());
  avatar->DisposeObject();
}

TEST_F(VisionsTest, AngelVisionKnowsAngelsByTheirModel)
{
  // Copies the bytes of a generated model to a second path. Both entities then have the same class
  // and shape, and only the file name can tell the angel apart.
  const VString file = MakeModel({{-50, -50, -50}, {50, 50, 50}}, Look());
  const std::string model = m_Data.Read(file.AsChar());
  m_Data.Write("Test/CHAR_Angel01.model", model);
  const VaelBaseEntity* angel = AddCube("VaelBaseEntity", {300, 0, 0}, "Test/CHAR_Angel01.model");
  const VaelBaseEntity* cube = AddCube("VaelBaseEntity", {300, 200, 0});
  Show<AngelVision>();
  EXPECT_TRUE(angel->FindComponent<AngelicHighlight>());
  EXPECT_FALSE(cube->FindComponent<AngelicHighlight>());
  RemoveVision<AngelVision>();
  EXPECT_FALSE(angel->FindComponent<AngelicHighlight>());
}

/*
 * Checks how a shadow component turns its variables, its owner and the player's settings into
 * shadow maps. A typical test lets AddShadow put a light with a component into the scene, changes
 * variables, draws frames where something must be rendered, and then reads the component's fields,
 * its level set or the messages gathered in m_Errors. Components that a test creates itself and
 * holds without a light are enough to check limits, editor attributes and archives. Where one
 * component serves a whole loop, its changes add up, so later checks depend on the earlier cases.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "tests/Game/Rendering/Shadows/ShadowTest.h"

#include <gmock/gmock.h>

using ShadowComponentTest = ShadowTest;
using testing::ElementsAre;
using testing::HasSubstr;
using enum VisLightType;

// The result isn't simply the requested size: 200 is doubled to 400, while 300 stays as it is. A
// request of 32 ends at 128 for a spotlight and at 256 for a point light, and -5 gives the same
// 128 as a small size.
TEST_F(ShadowComponentTest, SizesBecomeTexels)
{
  const struct
  {
    VisLightType type;
    const char* size;
    int texels;
  } cases[] = {{Spot, "32", 128}, {Point, "32", 256}, {Spot, "200", 400}, {Spot, "300", 300}, {Spot, "-5", 128}};
  for (const auto& test : cases)
    EXPECT_EQ(GetTextureSize(AddShadow({}, 500, test.type, {{"ShadowMapSize", test.size}})), test.texels) << test.size;
}

TEST_F(ShadowComponentTest, RefusesOwnersThatDontFit)
{
  EXPECT_FALSE(AddLight({}, 500, Spot)->AddComponent(new VShadowMapComponentPoint));
  EXPECT_FALSE(AddEntity({}, 10)->AddComponent(new VShadowMapComponentSpotDir));
  // Asserted rather than expected, because the next lines index the list. Its order is that of the
  // two refused calls.
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u);
  EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), HasSubstr("can only be attached to Point Lights!"));
  EXPECT_THAT(m_Errors.GetTexts()[1].AsChar(), HasSubstr("objects of type VisLightSource_cl!"));
}

TEST_F(ShadowComponentTest, SomeLightsStayWithoutShadow)
{
  EXPECT_FALSE(AddShadow({}, 500, Directional).IsInitialized());
  IVShadowMapComponent& shadow = AddShadow({}, 500, Spot);
  // A mode of -1 leaves the component without maps, so even after two frames no shadow view may
  // have been drawn.
  shadow.SetShadowMappingMode(-1);
  EXPECT_FALSE(shadow.IsInitialized());
  DrawFrames(2);
  EXPECT_EQ(CountShadowViews(), 0);
}

TEST_F(ShadowComponentTest, OnlySomeVariablesMakeTheMapsAnew)
{
  const struct
  {
    const char* name;
    const char* value;
    bool isNew;
  } cases[] = {{"FilterBitmask", "1", false},
               {"SampleRadius", "5", false},
               {"Bias[0]", "7", false},
               {"NearClip", "0", false},
               {"ShadowMapSize", "256", true},
               {"EsmDepthScale", "90", true},
               {"FrontFacingShadows", "FALSE", true}};
  IVShadowMapComponent& shadow = AddShadow({}, 500, Point);
  for (const auto& test : cases)
  {
    // Holding the old texture keeps it alive, so a new one can't get the same address and look
    // unchanged.
    const VSmartPtr<VTextureObject> before = shadow.GetLevelSet()->GetShadowMapTexture();
    shadow.SetVariable(test.name, test.value);
    EXPECT_EQ(shadow.GetLevelSet()->GetShadowMapTexture() != before, test.isNew) << test.name;
  }
  // Only Bias[0] was written, yet the point light takes the 7 for all four elements. The near clip
  // of 0 was raised to 0.001.
  EXPECT_THAT(shadow.m_Bias, ElementsAre(7, 7, 7, 7));
  EXPECT_EQ(shadow.m_NearClip, 0.001f);
  EXPECT_TRUE(shadow.m_FrontFacingShadows);  // ESM needs front-facing shadows
}

TEST_F(ShadowComponentTest, ModesThatCantBeHadGiveWay)
{
  IVShadowMapComponent& shadow = AddShadow({200, 0, 0}, 500, Spot);
  AddStatic(MakeWall(400));
  shadow.SetVariable("ShadowMappingMode", "CHS");
  EXPECT_EQ(shadow.m_ShadowMappingMode, 5);
  DrawFrames(2);
  shadow.SetVariable("ShadowMappingMode", "DEBUG");
  DrawFrames(2);
  // 99 is replaced by 0 without a message, so the exact list below holds just two texts for three
  // replaced modes.
  shadow.SetShadowMappingMode(99);
  EXPECT_EQ(shadow.m_ShadowMappingMode, 0);
  EXPECT_TRUE(shadow.IsInitialized());
  EXPECT_THAT(m_Errors.GetTexts(),
              ElementsAre("Contact hardening shadows (CHS) are DX11 only.",
                          "Debug mode only works with directional lights, reverting to 'SHADOW_MAPPING_MODE_PCF4'."));
}

TEST_F(ShadowComponentTest, CascadesHaveLimitsAndSpheres)
{
  const VSmartPtr<VShadowMapComponentSpotDir> loose = new VShadowMapComponentSpotDir;
  for (const auto& [asked, given] : {std::pair{0, 1}, {3, 3}, {7, 4}, {-1, 4}})
  {
    // -1 becomes the largest unsigned number and is cut to 4 just like 7, while 0 is raised to 1.
    loose->SetCascadeCount(static_cast<unsigned int>(asked));
    EXPECT_EQ(loose->m_CascadeCount, given);
  }

  auto& spot = static_cast<VShadowMapComponentSpotDir&>(AddShadow({}, 500, Spot));
  DrawFrames();
  spot.SetVariable("CascadeRange[0]", "500");
  float nearPlane = 0.0f, farPlane = 0.0f;
  GetNode().GetClipPlanes(nearPlane, farPlane);
  // The first cascade ends 500 beyond the near plane. In this 16:9 view half the width equals the
  // distance, so half the diagonal is about 1.147 times the distance: an end of 500 would give
  // 574, and hypot(500, 574) puts the far corners at about 761.
  const float end = nearPlane + 500.0f, halfDiagonal = end * std::hypot(1.0f, 9.0f / 16.0f);
  const VShadowMapView::Cascade first = spot.GetLevelSet()->GetView(0).m_Cascade;
  // In such a wide view, the sphere's equator is the circle around the far side.
  EXPECT_NEAR(first.centerDistance, end, 0.1f);
  EXPECT_NEAR(first.radius, halfDiagonal, 1.0f);
  EXPECT_NEAR(first.farCornerDistance, std::hypot(end, halfDiagonal), 1.0f);
  // Attached to a spotlight, the component stays at one cascade, though the loose one above
  // accepted 3.
  spot.SetVariable("CascadeCount", "3");
  EXPECT_EQ(spot.m_CascadeCount, 1);
}

TEST_F(ShadowComponentTest, EditorsSeeWhatMatters)
{
  const struct
  {
    VisLightType type;
    const char* mode;
    const char* variable;
    bool isHidden;
  } cases[] = {{Point, "ESM", "Bias[0]", true},         {Point, "ESM", "EsmDepthBias", false},
               {Point, "PCF4", "EsmDepthBias", true},   {Point, "PCF4", "Bias[0]", false},
               {Point, "PCF4", "SlopeScaled[2]", true}, {Spot, "PCF4", "AmbientColor", true},
               {Spot, "ESM", "SpotAngle", true},        {Spot, "ESM", "CascadeRange[1]", true},
               {Spot, "ESM", "NearClip", false},        {Directional, "ESM", "NearClip", true},
               {Directional, "PCF4", "Bias[3]", false}};
  // What is hidden depends on both the light and the mode: for a point light, ESM hides Bias[0]
  // and shows EsmDepthBias, and PCF4 does the reverse.
  for (const auto& test : cases)
  {
    IVShadowMapComponent& shadow = AddShadow({}, 500, test.type, {{"ShadowMappingMode", test.mode}});
    VVariableAttributes attributes;
    shadow.GetVariableAttributes(*shadow.GetVariable(test.variable), attributes);
    EXPECT_EQ(attributes.isHidden, test.isHidden) << test.variable << " " << test.mode;
  }
  const VSmartPtr<IVShadowMapComponent> loose = new VShadowMapComponentPoint;
  VVariableAttributes attributes;
  loose->GetVariableAttributes(*loose->GetVariable("Enabled"), attributes);
  EXPECT_TRUE(attributes.isReadOnly);
}

TEST_F(ShadowComponentTest, VariablesComeBackFromArchives)
{
  const VSmartPtr<IVShadowMapComponent> saved = new VShadowMapComponentSpotDir;
  const VSmartPtr<IVShadowMapComponent> loaded = new VShadowMapComponentSpotDir;
  const VARIABLE_LIST& variables = *saved->GetTypeId()->GetVariables();
  const std::map<VisVariableType, const char*> otherValues = {
      {VULPTYPE_VECTOR_FLOAT, "3/4/5"}, {VULPTYPE_BYTE_COLOR4, "1,2,3,4"}, {VULPTYPE_ENUM, "1"}};
  // Variable 0 keeps its default but is still compared below. Booleans are flipped from their
  // default and plain numbers become 100 + i, so 107 for i = 7; a value that gets lost or lands in
  // the wrong variable then shows up as a difference.
  for (int i = 1; i < variables.GetCount(); ++i)
  {
    const VisVariable_cl& variable = *variables.Get(i);
    const char* flipped = VString(variable.GetDefaultText()) == "TRUE" ? "FALSE" : "TRUE";
    const VString value = variable.GetType() == VULPTYPE_BOOL        ? VString(flipped)
                          : otherValues.contains(variable.GetType()) ? VString(otherValues.at(variable.GetType()))
                                                                     : FormatString("%i", 100 + i);
    saved->SetVariable(variable.GetName(), value.AsChar());
  }
  // Writing the field goes around SetVariable, so CHS itself gets into the archive and loading has
  // to replace it, here without a message.
  saved->m_ShadowMappingMode = IVShadowMapComponent::kMode_Chs;

  VClipboard clipboard("test");
  {
    // At the end of this block the archive goes first and its stream second, both before the
    // clipboard is opened for reading.
    const auto out = clipboard.OpenForWriting("shadow");
    VArchive archive("shadow", out.get());
    saved->Serialize(archive);
  }
  const auto in = clipboard.OpenForReading("shadow");
  VArchive archive("shadow", in.get());
  loaded->Serialize(archive);

  std::vector<std::string> changed;
  for (int i = 0; i < variables.GetCount(); ++i)
    if (variables.Get(i)->GetValue(*saved) != variables.Get(i)->GetValue(*loaded))
      changed.push_back(variables.Get(i)->GetName());
  EXPECT_THAT(changed, ElementsAre("EsmBlurCount", "ShadowMappingMode", "SpotAngle"));
  EXPECT_EQ(loaded->m_ShadowMappingMode, IVShadowMapComponent::kMode_Pcss16);
  EXPECT_THAT(m_Errors.GetTexts(), ElementsAre());
}

TEST_F(ShadowComponentTest, ThePlayerSwitchesAllOfThem)
{
  IVShadowMapComponent& first = AddShadow({}, 500, Spot);
  ChangeSetting("Enabled", "false");
  // The player's setting overrules the component's own TRUE, and m_Enabled reads false meanwhile.
  // The wish isn't forgotten, though: switching the setting back on must initialize this light as
  // well as the first.
  IVShadowMapComponent& second = AddShadow({}, 500, Spot, {{"Enabled", "TRUE"}});
  EXPECT_FALSE(first.IsInitialized() || second.IsInitialized() || second.m_Enabled);
  EXPECT_EQ(CountShadowViews(), 0);
  ChangeSetting("Enabled", "true");
  EXPECT_TRUE(first.IsInitialized() && second.IsInitialized());
}

TEST_F(ShadowComponentTest, NewRenderersAndOwnersLeaveNothingBehind)
{
  // The smart pointer keeps the component alive between its removal from one light and its move to
  // the next.
  const VSmartPtr<IVShadowMapComponent> shadow = &AddShadow({200, 0, 0}, 500, Point);
  const auto renew = [&] {
    GetApp().OnGraphicSettingsChanged(true, true);
    DrawFrames(3);
    return VDeviceTexture::GetTotalMemory();
  };
  // The first renewal supplies the amount to compare with. If the second ended higher, something
  // of the previous renderer would still be held.
  const size_t memory = renew();
  EXPECT_EQ(renew(), memory);
  EXPECT_EQ(shadow->GetRendererNode(), &GetNode());
  EXPECT_TRUE(shadow->IsActive());

  shadow->GetLight()->RemoveComponent(shadow);
  EXPECT_FALSE(shadow->IsInitialized());
  DrawFrames();
  AddLight({300, 0, 0}, 500)->AddComponent(shadow);
  DrawFrames();
  EXPECT_TRUE(shadow->IsActive());
  EXPECT_THAT(m_Errors.GetTexts(), ElementsAre());
}

/*
 * Checks how a surface's name, notes and model turn into a resolved SurfaceMaterial, and how
 * definition files are read. Settings are gathered in the order of the index list and the notes of
 * the surface come last, so a later source replaces an earlier one. The tests load definitions,
 * resolve a surface and compare the material's fields; ApplyRenderStates then carries its states
 * back to the surface.
 */
#include "Game/Rendering/Materials/MaterialFile.h"
#include "tests/Support/MaterialFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class SurfaceMaterialTest : public MaterialFixture
{
protected:
  SurfaceMaterial Resolve(const SurfaceRecipe& recipe) { return SurfaceMaterial(&MakeSurface(recipe)); }

  static std::vector<int> GetIndices(const SurfaceMaterial& material)
  {
    return {material.m_Indices.begin(), material.m_Indices.begin() + material.m_IndexCount};
  }
};

TEST_F(SurfaceMaterialTest, NameModelAndNotesChooseTheDefinitions)
{
  // Definitions count from 1 in the order of the file: simp is 1, glas 2, window 3, char 4, skyb 5
  // and cloud 6.
  LoadMaterials(
      "<material prefix='simp'/><material prefix='glas'/><material prefix='window' synonyms='pane,port'/>"
      "<material prefix='char'/><material prefix='skyb'/>"
      "<material prefix='cloud'><shaders><pass id='initial'><lib>Own</lib></pass></shaders></material>");
  const struct
  {
    SurfaceRecipe surface;
    MaterialType type;
    // Lists definitions in the order they apply: name tokens, then the base or what the model
    // adds. At most eight fit, so in the last case glas still sets the type but finds no room in
    // the list.
    std::vector<int> indices;
  } cases[] = {
      {{"glas_window_01"}, MaterialType::Glass, {2, 3}},
      {{"port_glas"}, MaterialType::Glass, {3, 2}},
      {{"window"}, MaterialType::Defined, {3}},
      {{"Glas_unknown"}, MaterialType::Simple, {}},
      {{"ulem_unknown"}, MaterialType::SelfLit, {}},
      {{"glas", "base=window"}, MaterialType::Defined, {3}},
      {{"glas", "base=window;noreplace=True"}, MaterialType::Glass, {2, 3}},
      {{"window", "", "char_guard_body.model"}, MaterialType::Character, {3, 4}},
      {{"window", "base=glas", "char_guard_body.model"}, MaterialType::Glass, {2}},
      {{"window", "", "skyb_night.model"}, MaterialType::SkyBox, {3, 5}},
      {{"cloud", "", "skyb_night.model"}, MaterialType::Defined, {6}},
      {{"1_2_3_4_5_6_7_8_glas_window"}, MaterialType::Simple, {}},  // the rest is a single token
      {{"pane_pane_pane_pane_pane_pane_pane_pane_glas"}, MaterialType::Glass, {3, 3, 3, 3, 3, 3, 3, 3}},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(FormatString("%s, %s, %s", test.surface.name, test.surface.userData, test.surface.model).AsChar());
    const SurfaceMaterial material = Resolve(test.surface);
    EXPECT_EQ(material.m_Type, test.type);
    EXPECT_EQ(GetIndices(material), test.indices);
  }
}

TEST_F(SurfaceMaterialTest, LaterDefinitionsAndTheArtistsNotesWin)
{
  LoadMaterials(
      "<material prefix='meta'><specular active='true'/><reflection active='true'><mul>0.2</mul></reflection>"
      "<emissive active='true'><mul>3</mul></emissive><ambient><g>0.5</g></ambient></material>"
      "<material prefix='rust'><reflection active='TRUE'/><ambient><r>0.25</r></ambient></material>"
      "<material prefix='noemis'><reflection active='false'/></material>");
  const SurfaceMaterial rusty = Resolve({"meta_rust", "SpecExp=40"});
  EXPECT_EQ(rusty.m_SpecularMultiplier, 1.0f);
  EXPECT_EQ(rusty.m_SpecularExponent, 40.0f);
  // In a definition "TRUE" doesn't count as true, so rust turns off the reflection that meta
  // turned on.
  EXPECT_FALSE(rusty.m_Reflection.isOn);
  // The ambient of rust replaces that of meta as a whole: green falls back to 0 and doesn't keep
  // the 0.5.
  EXPECT_EQ(rusty.m_Ambient, hkvVec4(0.25f, 0, 0, 0));
  EXPECT_EQ(Resolve({"meta", "Ambient=1,2"}).m_Ambient, hkvVec4(1, 2, 0, 1));
  EXPECT_EQ(Resolve({"meta", "EmissMod=1e99"}).m_EmissiveMultiplier, 0.0f);

  // The definition noemis turns the emission off by its name alone, while its own reflection
  // setting has no effect here.
  const SurfaceMaterial dark = Resolve({"meta", "base=noemis;noreplace=true"});
  EXPECT_FALSE(dark.m_Emissive.isOn);
  EXPECT_TRUE(dark.m_Reflection.isOn);

  // A material without a gloss texture gets a default one.
  EXPECT_TRUE(rusty.m_Surface->GetTexture(VSurfaceTexture::Gloss));
  const SurfaceMaterial simple = Resolve({"simp_meta"});
  EXPECT_FALSE(simple.m_Surface->GetTexture(VSurfaceTexture::Gloss));
  EXPECT_FALSE(simple.m_Specular.isOn || simple.m_Reflection.isOn || simple.m_Emissive.isOn);
}

TEST_F(SurfaceMaterialTest, NotesGoToTheShadersAsFarAsTheyFit)
{
  // Spaces around names and values go, and entries without a name or value are dropped. A minus
  // can end a name too, so "Low--4=5" becomes Low with the value "-4=5". The later Tint overwrites
  // the first but keeps its place.
  const SurfaceMaterial material = Resolve({"x", " Tint = 1 2 ;;=3;Low--4=5;Flag;GlowColor=1;base=y;Tint=6 7;Z=8"});
  VString text = "A=0;";
  // The result counts just the added characters: 9 + 9 + 4 = 22.
  EXPECT_EQ(material.WriteExportedParams(text, 100), 22);
  EXPECT_EQ(text, "A=0;Tint=6 7;Low=-4=5;Z=8;");
  text = "";
  // Tint and Low would fill all 18 characters, which is one too many. Low is skipped, and the
  // shorter Z still goes in.
  material.WriteExportedParams(text, 18);
  EXPECT_EQ(text, "Tint=6 7;Z=8;");
}

TEST_F(SurfaceMaterialTest, RenderStatesReachTheSurface)
{
  LoadMaterials(
      "<material prefix='cut'><renderstates><blend>AlphaTest</blend></renderstates></material>"
      "<material prefix='odd'><renderstates><blend>17</blend></renderstates></material>"
      "<material prefix='veil'><renderstates><blend>10</blend><doublesided>yes</doublesided>"
      "<depthwrite>no</depthwrite></renderstates></material>");
  EXPECT_THAT(GetWarnings(), ElementsAre(StartsWith("materialsvael.xml:1: there is no blend mode \"17\"")));
  const struct
  {
    const char* name;
    int transparency;
    bool isDoubleSided;
    bool isPost = false;
    float ambient = 0.0f;
  } cases[] = {{"plain", 4, false},
               {"cut", 4, false},
               {"odd", 0, false},
               {"veil", 10, true, true},
               {"plan_grass01", 4, true, false, 0.03f},
               {"plan_treeleaves", 4, true, false, 0.02f},
               {"plan_flowers", 4, false, false, 0.02f},
               {"plano_birch", 0, false, false, 0.02f},
               {"plan_root_x", 4, true, false, 0.02f}};
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.name);
    // Each surface starts with kBlend_Alpha, so the table shows what the material makes of that,
    // for example 0 for "odd", whose mode 17 is unknown.
    VisSurface_cl& surface = MakeSurface({.name = test.name, .transparency = kBlend_Alpha});
    const SurfaceMaterial material(&surface);
    material.ApplyRenderStates(surface);
    EXPECT_EQ(surface.m_State.transparency, test.transparency);
    EXPECT_EQ(surface.m_State.isDoubleSided, test.isDoubleSided);
    EXPECT_EQ(surface.m_State.writesDepth, !test.isPost);
    EXPECT_EQ(material.m_PassType == MaterialPassType::Post, test.isPost);
    EXPECT_EQ(material.m_Ambient.x, test.ambient);
  }
}

TEST_F(SurfaceMaterialTest, AddOnsReplaceDefinitionsAndADamagedOneIsToldOnce)
{
  m_Data.Write("materialsvael_dlc3.xml", "<materials>\n<material prefix='wood'>\n</materials>");
  m_Data.Write("materialsvael_dlc20.xml",
               "<materials><material prefix='wood'><specular active='true'/></material></materials>");
  LoadMaterials("<material prefix='wood'/><material prefix='conc'/>");
  m_Materials.LoadAll();
  EXPECT_TRUE(m_Materials.FindDefinition("wood")->m_Specular.isOn);
  // The main file's two definitions take 1 and 2, and the add-on's wood takes 3. Loading twice
  // doesn't move the numbers on.
  EXPECT_EQ(m_Materials.FindDefinition("wood")->m_DefinitionIndex, 3);
  EXPECT_THAT(GetWarnings(), ElementsAre(HasSubstr("materialsvael_dlc3.xml:3: ")));
}

TEST_F(SurfaceMaterialTest, WithoutDefinitionsSurfacesArePlainAfterOneWarning)
{
  InstallProvider();
  m_Data.Write("materialsvael.xml", "\n<material prefix='glas'/>");
  m_Materials.LoadAll();
  m_Materials.LoadAll();
  EXPECT_EQ(MakeSurface({"glas"}).GetTechnique()->GetName(), "InitialPass");
  EXPECT_THAT(GetWarnings(), ElementsAre(StartsWith("materialsvael.xml:2: There is no element <materials>.")));
  EXPECT_TRUE(ReadMaterialFile("lost.xml").empty());
  EXPECT_THAT(GetWarnings(), ElementsAre(testing::_, StartsWith("lost.xml:")));
}

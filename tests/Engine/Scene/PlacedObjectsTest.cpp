/*
 * Checks that the properties and links of placed objects survive an archive. The first test
 * creates each class by its name, sets its variables from text and compares them with the text
 * that a copy returns. The second writes a parent and its child into one archive and checks that
 * the two copies belong to each other.
 */
#include "Engine/Base/Types/Variables.h"
#include "tests/Support/SceneFixture.h"

// Tests the properties that level files set on the classes of placed objects.
class PlacedObjectsTest : public SceneFixture
{};

TEST_F(PlacedObjectsTest, KeepTheirVariablesInArchives)
{
  struct Variable
  {
    const char *name, *text;
  };
  // The texts are compared as strings, so each is written in the form that GetValue returns, such
  // as FALSE and not 0.
  const struct
  {
    const char* className;
    std::vector<Variable> variables;
  } cases[] = {
      {"VisBaseEntity_cl", {{"CastShadows", "FALSE"}, {"FarClipDistance", "1500"}}},
      {"TriggerBoxEntity_cl",
       {{"Shape", "Cylinder"},
        {"Size", "10/20/30"},
        {"Radius", "70"},
        {"Oriented", "TRUE"},
        {"RemoveAfterTrigger", "TRUE"}}},
      {"CameraPositionEntity", {{"FovX", "60"}, {"FocusPoint", "250"}, {"FocusDepth", "0.5"}}},
      {"VisPath_cl", {{"closed", "TRUE"}}},
      {"VisLightSource_cl",
       {{"Type", "Spot"},
        {"Radius", "600"},
        {"Multiplier", "2.5"},
        {"Color", "255/230/190/255"},
        {"Angle", "70"},
        {"On", "FALSE"},
        {"FadeStart", "1000"},
        {"FadeEnd", "2000"},
        {"AttenuationTexture", "atten\\lamp.dds"},
        {"ProjectionTexture", "Textures\\blinds.dds"},
        {"Static", "TRUE"},
        {"Movable", "TRUE"},
        {"NoSpecular", "TRUE"}}},
      {"VFogObject",
       {{"ShaderLib", "shaders/Other.Shaderlib"},
        {"Effect", "Haze"},
        {"Params", "BaseColor=1,0,0,1"},
        {"Density", "0.25"},
        {"Active", "FALSE"}}},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.className);
    const VSmartPtr<VisObject3D_cl> object(VCast<VisObject3D_cl>(Vision::CreateInstance(test.className)));
    ASSERT_TRUE(object);
    ApplyVariableDefaults(*object);
    for (const Variable& variable : test.variables)
    {
      // The value must differ from the default, or the check on the copy would pass even if the
      // archive lost the variable.
      EXPECT_NE(object->GetVariable(variable.name)->GetValue(*object), variable.text) << variable.name;
      EXPECT_TRUE(object->SetVariable(variable.name, variable.text)) << variable.name;
    }
    object->SetPosition({1, 2, 3});
    VisObject3D_cl* copy = Copy(object.Get());
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->GetPosition(), hkvVec3(1, 2, 3));
    // This is a loop of its own because all variables are set by now, so one that overwrites
    // another shows up here too.
    for (const Variable& variable : test.variables)
      EXPECT_EQ(copy->GetVariable(variable.name)->GetValue(*copy), variable.text) << variable.name;
    object->DisposeObject();
  }
}

TEST_F(PlacedObjectsTest, HangOnTheCopyOfTheirParent)
{
  VisObject3D_cl* lamp = AddAt({10, 0, 0});
  VisObject3D_cl* flame = AddAt({10, 0, 5});
  flame->AttachToParent(lamp);

  VClipboard clipboard("test");
  {
    // The scope closes the archive, and after it the stream, before the clipboard is opened for
    // reading. The archive goes first because locals are destroyed in reverse order.
    const std::unique_ptr<IVFileOutStream> stream = clipboard.OpenForWriting("copy");
    VArchive archive("copy", stream.get());
    archive.WriteObject(lamp);
    archive.WriteObject(flame);
  }
  const std::unique_ptr<IVFileInStream> stream = clipboard.OpenForReading("copy");
  VArchive archive("copy", stream.get());
  // Objects come back in the order in which they were written, the parent first.
  const VSmartPtr<VTypedObject> lampCopy = archive.ReadObject();
  const VSmartPtr<VTypedObject> flameCopy = archive.ReadObject();
  auto* copy = VCast<VisObject3D_cl>(flameCopy.Get());
  EXPECT_EQ(copy->GetParent(), lampCopy);
  // Moving the copied lamp to the origin takes the copied flame along to (0, 0, 5), with its
  // offset of 5 kept. The original flame stays where it is, so the copies hang on each other and
  // not on the originals.
  copy->GetParent()->SetPosition({0, 0, 0});
  ExpectNear(copy->GetPosition(), {0, 0, 5});
  ExpectNear(flame->GetPosition(), {10, 0, 5});
  lampCopy->DisposeObject();
}

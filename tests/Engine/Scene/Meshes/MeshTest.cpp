/*
 * Checks that models load from files, are shared and purged, and that entities can change the look
 * and pose of a model without touching the shared data. The tests write model files into the
 * fixture's folder, load them through VDynamicMesh::LoadFromFile and hang them on entities. What
 * an entity shows comes from its mesh, unless a texture set or an animation config is put in
 * between. The bone tests all start from the floor of MakeBonedFloor, whose bone 1 is named Arm
 * and hangs on bone 0.
 */
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Meshes/BoneProxy.h"
#include "Engine/Scene/Messages.h"
#include "tests/Support/ModelFixture.h"

using MeshTest = ModelFixture;
using BoneTest = ModelFixture;

TEST_F(MeshTest, ModelsAreSharedByNameAndStayUntilAPurge)
{
  Write("Assets/floor.model", MakeFloor(100));
  VDynamicMesh* mesh = VDynamicMesh::LoadFromFile("Assets/floor.model");
  ASSERT_TRUE(mesh);
  // A leading backslash, backslashes as separators and other letter case still lead to the same
  // object. It keeps the name of its first load.
  EXPECT_EQ(mesh, VDynamicMesh::LoadFromFile("\\ASSETS\\Floor.model"));
  EXPECT_EQ(mesh->GetFilename(), "Assets/floor.model");
  VisBaseEntity_cl* entity = Add<VisBaseEntity_cl>();
  entity->SetMesh(mesh);

  // The entity's use of the mesh brings it through this purge. After the entity lets go, the flag
  // must be set before the next purge, or mesh would point to an object that is gone.
  PurgeAllResourceManager();
  EXPECT_EQ(VDynamicMesh::GetManager().GetResourceCount(), 1);
  entity->SetMesh(nullptr);
  mesh->SetResourceFlags(kResource_KeepOverPurges);
  PurgeAllResourceManager();
  EXPECT_EQ(VDynamicMesh::GetManager().GetResourceCount(), 1);
  mesh->SetResourceFlags(0);
  // With neither a user nor the flag the mesh goes, so the raw pointer must not be used from here
  // on.
  PurgeAllResourceManager();
  EXPECT_EQ(VDynamicMesh::GetManager().GetResourceCount(), 0);
}

TEST_F(MeshTest, MissingOrDamagedModelsCostOneWarning)
{
  m_Folder.Write("damaged.model", "VGR1");
  for (const char* name : {"missing.model", "damaged.model"})
  {
    // Errors pile up, so the old ones are dropped first and the count below belongs to a single
    // load.
    m_Errors.Forget();
    EXPECT_FALSE(VDynamicMesh::LoadFromFile(name));
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << name;
  }
}

TEST_F(MeshTest, AnEntityMayLookUnlikeItsModel)
{
  VMeshData data = MakeFloor(100, {"wall", "screen_display"});
  data.submeshes[1].diffuseTexture = "Textures/a.zct";
  data.submeshes[1].userData = "base=simp";
  Write("screen.model", data);
  VisBaseEntity_cl* entity = Add<VisBaseEntity_cl>();
  entity->SetMesh(VDynamicMesh::LoadFromFile("screen.model"));
  const VisSurface_cl* own = entity->GetMesh()->GetSurfaces()[1];
  EXPECT_EQ(entity->GetSurface(1), own);

  // With true, the set brings its own copies of the surfaces, and GetSurface returns such a copy
  // once the set is in place. Edits to the copy then leave the mesh's surface alone, which other
  // entities may share.
  const VSmartPtr<VisSurfaceTextureSet_cl> set = entity->CreateCustomTextureSet(true);
  entity->SetCustomTextureSet(set);
  const VSmartPtr<VisSurface_cl> copy(entity->GetSurface(1));
  EXPECT_NE(copy, own);
  copy->m_UserData = "base=noemis";
  copy->GetTexture(VSurfaceTexture::Diffuse).SetFileName("Textures/b.zct");
  EXPECT_EQ(own->m_UserData, "base=simp");
  EXPECT_EQ(own->GetTexture(VSurfaceTexture::Diffuse).GetFileName(), "Textures/a.zct");
  // The copy takes over the name and the mesh of the surface it was made from.
  EXPECT_EQ(copy->GetName(), "screen_display");
  EXPECT_EQ(copy->GetMesh(), entity->GetMesh());

  // A texture set fits the surfaces of one mesh, so taking the mesh away drops the set from the
  // entity too.
  entity->SetMesh(nullptr);
  EXPECT_FALSE(entity->GetCustomTextureSet());
}

TEST_F(MeshTest, ASetWithoutCopiesReplacesTexturesAlone)
{
  Write("screen.model", MakeFloor(100));
  VisBaseEntity_cl* entity = Add<VisBaseEntity_cl>();
  entity->SetMesh(VDynamicMesh::LoadFromFile("screen.model"));
  // Stands in for a loaded texture: it has a name but needs no image file.
  class Texture : public VTextureObject
  {
  public:
    explicit Texture(const char* name) : VTextureObject(name) {}
  };
  const VSmartPtr<VTextureObject> own(new Texture("own.tga"));
  const VSmartPtr<VTextureObject> shown(new Texture("shown.tga"));
  VisSurface_cl* surface = entity->GetMesh()->GetSurfaces()[0];
  // Setting a texture also settles the slot's file name, which is why own.tga is found below
  // without a call of SetFileName.
  surface->GetTexture(VSurfaceTexture::Diffuse).SetTexture(own);

  const VSmartPtr<VisSurfaceTextureSet_cl> set = entity->CreateCustomTextureSet(false);
  entity->SetCustomTextureSet(set);
  // With false, the set holds textures but no surfaces. GetSurface still returns the mesh's
  // surface, so the replacement can be seen through GetSurfaceTexture alone.
  set->SetTexture(0, VSurfaceTexture::Diffuse, shown);
  EXPECT_EQ(entity->GetSurface(0), surface);
  EXPECT_EQ(entity->GetSurfaceTexture(0, VSurfaceTexture::Diffuse), shown);
  EXPECT_EQ(surface->GetTexture(VSurfaceTexture::Diffuse).GetTexture(), own);
  EXPECT_EQ(surface->GetTexture(VSurfaceTexture::Diffuse).GetFileName(), "own.tga");
  // Null removes the replacement instead of showing nothing, so the lookup falls back to the
  // mesh's texture.
  set->SetTexture(0, VSurfaceTexture::Diffuse, nullptr);
  EXPECT_EQ(entity->GetSurfaceTexture(0, VSurfaceTexture::Diffuse), own);
}

TEST_F(MeshTest, KnowsWhatFilesItNeeds)
{
  VMeshData data = MakeFloor(100, {"a", "b"});
  // Both submeshes name the same texture, which must be listed once. The normal texture has no
  // file and must not be listed at all, so two entries remain: the model and wood.tga.
  for (VSubmeshData& submesh : data.submeshes)
    submesh.diffuseTexture = "wood.tga";
  data.submeshes[0].normalTexture = "missing.tga";
  Write("floor.model", data);
  m_Folder.Write("wood.tga", "12345");
  VisBaseEntity_cl* entity = Add<VisBaseEntity_cl>();
  entity->SetMesh(VDynamicMesh::LoadFromFile("floor.model"));
  VResourceSnapshot snapshot;
  entity->GetDependencies(snapshot);
  ASSERT_EQ(snapshot.GetEntries().size(), 2u);
  EXPECT_EQ(snapshot.GetEntries()[0].file, "floor.model");
  EXPECT_EQ(snapshot.GetEntries()[1].owner, "floor.model");
  EXPECT_EQ(snapshot.GetEntries()[1].file, "wood.tga");
  // The size is that of the file in bytes, and "12345" has five.
  EXPECT_EQ(snapshot.GetEntries()[1].size, 5);
}

TEST_F(BoneTest, BonesAreFoundByExactName)
{
  Write("stand.model", MakeBonedFloor());
  const VDynamicMesh* mesh = VDynamicMesh::LoadFromFile("stand.model");
  ASSERT_TRUE(mesh && mesh->GetSkeleton());
  const VisSkeleton_cl& skeleton = *mesh->GetSkeleton();
  EXPECT_EQ(skeleton.GetBoneIndexByName("Arm"), 1);
  EXPECT_EQ(skeleton.GetBoneIndexByName("arm"), -1);
  EXPECT_EQ(skeleton.GetParent(1), 0);
  ExpectNear(skeleton.GetRestMatrix(1).GetTranslation(), {0, 0, 150});
  // Bone boxes are relative to the bone at rest. The floor lies at z = 0 and the bone at z = 150,
  // which gives -150. The minimum of y is 0 because this bone moves just the half of the floor
  // with y from 0 up.
  ExpectNear(skeleton.GetBoundingBox(1).m_vMin, {-50, 0, -150});
}

TEST_F(BoneTest, RefusesSkeletonsThatPointOutsideThemselves)
{
  // Each row spoils one thing in an otherwise good model. Parents must come before their children,
  // so bone 0 cannot hang on bone 1.
  const struct
  {
    const char* what;
    void (*damage)(VMeshData& mesh);
  } kCases[] = {
      {"parent behind its child", [](VMeshData& mesh) { mesh.skeleton.bones[0].parent = 1; }},
      {"no rotation", [](VMeshData& mesh) { mesh.skeleton.bones[1].orientation.w = 0; }},
      {"place nowhere", [](VMeshData& mesh) { mesh.skeleton.bones[1].position = hkvVec3::Unset(); }},
      {"vertex on a missing bone", [](VMeshData& mesh) { mesh.boneWeights[5].bones[0] = 2; }},
      {"vertex with too much weight, a part of it on a missing bone",
       [](VMeshData& mesh) {
         // Bone 1 exists and already has the full weight of 255, but the reference to bone 77 must
         // still be found. A check that stops once the weights add up to 255 would miss it.
         mesh.boneWeights[5] = {{1, 77, 0, 0}, {255, 255, 0, 0}};
       }},
      {"vertex on no bone",
       [](VMeshData& mesh) {
         // All weights are zero, so nothing would place this vertex.
         mesh.boneWeights[5] = {{2, 0, 0, 0}, {0, 0, 0, 0}};
       }},
  };
  for (const auto& row : kCases)
  {
    // A fresh model for each row keeps the damage of earlier rows out. All rows use the same file
    // name, so a result remembered by name would hide the later ones.
    VMeshData mesh = MakeBonedFloor();
    row.damage(mesh);
    Write("damaged.model", mesh);
    m_Errors.Forget();
    EXPECT_FALSE(VDynamicMesh::LoadFromFile("damaged.model")) << row.what;
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << row.what;
  }
}

TEST_F(BoneTest, CodePutsBonesWhereItWants)
{
  Write("stand.model", MakeBonedFloor());
  VisBaseEntity_cl* entity = AddAt<VisBaseEntity_cl>({1000, 0, 0});
  // Without a mesh there is no skeleton to pose, and the result is null.
  EXPECT_FALSE(VisAnimConfig_cl::CreateSkeletalConfig(entity->GetMesh()));
  entity->SetMesh(VDynamicMesh::LoadFromFile("stand.model"));
  hkvVec3 position;
  hkvQuat rotation;
  // Writes to the shared position and rotation, so rotation belongs to the bone that was asked for
  // last.
  const auto getBone = [&](int bone) {
    entity->GetBoneCurrentWorldSpaceTransformation(bone, position, rotation);
    return position;
  };
  ExpectNear(getBone(1), {1000, 0, 150});
  // An index without a bone gives the place of the entity itself.
  ExpectNear(getBone(7), {1000, 0, 0});

  const VSmartPtr<VisAnimConfig_cl> config = VisAnimConfig_cl::CreateSkeletalConfig(entity->GetMesh());
  ASSERT_TRUE(config);
  entity->SetAnimConfig(config);
  const hkvQuat forward = hkvQuat::FromAxisAndAngle({0, 1, 0}, 90);  // moves the upper end forwards
  config->GetFinalResult()->SetCustomBoneRotation(1, forward);
  config->GetFinalResult()->SetCustomBoneTranslation(1, {10, 0, 0});
  // Bone 9 does not exist and the unset translation is no place, so both calls must change
  // nothing.
  config->GetFinalResult()->SetCustomBoneRotation(9, forward);
  config->GetFinalResult()->SetCustomBoneTranslation(1, hkvVec3::Unset());
  // A custom transformation leads from the model at rest straight to the world, without the
  // entity's place. The rest position (0, 0, 150) turns to (150, 0, 0), and the translation of 10
  // makes it 160, not 1160.
  ExpectNear(getBone(1), {160, 0, 0});
  ExpectNear(getBone(0), {1000, 0, 50});
  // The last call asked for bone 0, which has no custom rotation and stays upright.
  ExpectNear(rotation * hkvVec3(0, 0, 1), {0, 0, 1});
}

TEST_F(BoneTest, ProxiesFollowTheirBone)
{
  class Character : public VisBaseEntity_cl
  {
  public:
    void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
    {
      VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
      // The message carries the proxy in paramA and the index of its bone in paramB, and Arm is
      // bone 1. The base class has handled the message by now, so the place set here is the one
      // that lasts.
      if (id == VAEL_MSG_BONE_PROXY_BINDING && paramB == 1 && m_HasPose)
        reinterpret_cast<VSkeletalBoneProxyObject*>(paramA)->UpdateBoneBinding({1, 2, 3}, {});
    }
    bool m_HasPose = false;
  };
  Write("stand.model", MakeBonedFloor());
  Character* character = Add<Character>();
  character->SetMesh(VDynamicMesh::LoadFromFile("stand.model"));
  VSkeletalBoneProxyObject* proxy = AddAt<VSkeletalBoneProxyObject>({5, 5, 5});
  proxy->SetVariable("Bone", "Arm");
  VSkeletalBoneProxyObject::UpdateAll();
  // Without a parent there is no bone to follow, and the proxy stays where it was put.
  ExpectNear(proxy->GetPosition(), {5, 5, 5});
  proxy->AttachToParent(character);
  VSkeletalBoneProxyObject::UpdateAll();
  ExpectNear(proxy->GetPosition(), {0, 0, 150});
  character->m_HasPose = true;
  VSkeletalBoneProxyObject::UpdateAll();
  ExpectNear(proxy->GetPosition(), {1, 2, 3});
}

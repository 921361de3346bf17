/*
 * Cutscene nodes that change the look of their object: particles on a bone, the texture of a
 * display, a constant in a material's shaders and a shell of ultraviolet light. The particles are
 * finished and an added shell is removed when the node ends, whereas the texture and the constant
 * are not set back. The nodes look their object up again each time they need it instead of keeping
 * a pointer, so it may disappear while they run. Only the shader node saves progress of its own,
 * to repeat its change after loading.
 */
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/Effects/Components/DisplayComponent.h"
#include "Game/Effects/Components/UvShell.h"
#include "Game/World/Saves/SaveStream.h"

#include <cmath>

// Nodes that change how an object looks

// Plays a particle effect that follows a bone.
class ParticleSimpleNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ParticleSimpleNode::m_Bone>("Bone", "", "The target bone this particle is attached to.", "Bone");
    list.Add<&ParticleSimpleNode::m_EffectName>("effectName", "", "Name of the Particle Effect to be played");
    list.Add<&ParticleSimpleNode::m_Scaling>("scaling", "1", "Scaling of the effect");
    list.Add<&ParticleSimpleNode::m_Mode>("mode", "During_Node", "mode", "During_Node,SpawnOnly_Once");
  }
  void OnStart() override
  {
    // Dropped first, so that an early return below leaves no effect from an earlier run to the
    // other methods.
    m_Effect = nullptr;
    const auto* character = GetObject<GrannyEntity>();
    // FindBone also stores m_BoneIndex, which GetPlacement relies on, so it has to succeed first.
    if (!character || !FindBone(*character))
      return;
    const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(m_EffectName.AsChar());
    if (!file)
      return;
    const Placement place = GetPlacement(*character);
    m_Effect = file->CreateParticleEffectInstance(place.position, place.orientation, m_Scaling);
    // A one-time effect may be removed as soon as it is over. In the other mode it has to outlast
    // its end, because ExecEachFrame restarts it.
    m_Effect->SetRemoveWhenFinished(m_Mode == Mode::SpawnOnlyOnce);
  }
  void ExecEachFrame() override
  {
    const auto* character = GetObject<GrannyEntity>();
    if (!character || !m_Effect)
      return;
    if (m_Mode == Mode::DuringNode && m_Effect->IsFinished())
      m_Effect->Restart();
    const Placement place = GetPlacement(*character);
    // IncPosition takes a step and not a place. With the bone at 130 and the effect at 100, the
    // step is 30.
    m_Effect->IncPosition(place.position - m_Effect->GetPosition(), false);
    m_Effect->SetOrientation(place.orientation);
  }
  void OnEnd() override
  {
    if (!m_Effect)
      return;
    // Has to be set before the effect finishes. In During_Node mode it was off until now, and the
    // effect would be left behind.
    m_Effect->SetRemoveWhenFinished(true);
    m_Effect->SetFinished();
  }

private:
  // Same order as the choices in AddProperties. Change both together.
  enum class Mode : int32_t
  {
    DuringNode,
    SpawnOnlyOnce
  };
  struct Placement
  {
    hkvVec3 position;
    hkvVec3 orientation;  // yaw, pitch, roll
  };

  bool FindBone(const GrannyEntity& character)
  {
    BoneIndices name{};
    // The value -1 covers both failures: a name that is unknown, and a bone that this character
    // does not have.
    m_BoneIndex = FindBoneIndexByName(m_Bone.View(), name) ? character.GetGrannyBone(name) : -1;
    if (m_BoneIndex < 0)
      AppendErrorText("Bone", "Illegal Bone");
    return m_BoneIndex >= 0;
  }
  Placement GetPlacement(const GrannyEntity& character) const
  {
    Placement place;
    hkvMat3 rotation;
    character.GetBoneWorldPosition(m_BoneIndex, place.position, rotation);
    // The angles come out as roll, pitch and yaw, so they are stored from z back to x to give the
    // order that Placement uses.
    hkvEulerUtil::ConvertMat3ToEuler_Rad(rotation, place.orientation.z, place.orientation.y, place.orientation.x);
    // The conversion gives radians, and the effect is oriented in degrees: pi / 2 becomes 90.
    place.orientation *= kDegreesPerRadian;
    return place;
  }

  VString m_Bone;
  VString m_EffectName;
  float m_Scaling = 1.0f;
  Mode m_Mode = Mode::DuringNode;
  int m_BoneIndex = -1;
  VSmartPtr<VisParticleEffect_cl> m_Effect;
};
V_DEFINE_NODE(ParticleSimpleNode, Node);

// Puts a texture on the display component of the object. The texture is loaded in advance and
// held, and the start then sets it by name. The end gives up only the node's own reference and
// does not restore the former texture.
class ChangeDisplayTextureNode : public PreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ChangeDisplayTextureNode::m_TextureName>(
        "texture", "", "Change Display Texture to this Texture\n Target Object must have a Display Component",
        "Textures");
  }
  bool StartPreCache() override
  {
    m_Texture = Vision::GetTextureManager().Load2DTexture(m_TextureName.AsChar());
    return false;
  }
  void OnStart() override
  {
    const auto* entity = GetObject<VisBaseEntity_cl>();
    if (auto* display = entity ? entity->FindComponent<DisplayComponent>() : nullptr)
      display->SetTexture(m_TextureName.AsChar());
  }
  void OnResume() override {}
  void OnEnd() override { m_Texture = nullptr; }

private:
  VString m_TextureName;
  VSmartPtr<VTextureObject> m_Texture;  // held only to keep the texture loaded
};
V_DEFINE_NODE(ChangeDisplayTextureNode, PreCacheNode);

// Changes a constant in the shaders of a material over time. The colours of this node range from 0 to 256.
class ChangeShaderParameterNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = ChangeShaderParameterNode;
    constexpr int kSamplesPerPoint = 5;
    list.Add<&This::m_MaterialName>("MaterialName", "", "Name of material to change.", "dropdownlist(MaterialName)");
    list.Add<&This::m_ShaderType>("ShaderType", "VertexShader", "Type of shader to change", "VertexShader/PixelShader");
    list.Add<&This::m_ParameterName>("ParameterName", "", "Name of parameter to change.",
                                     "dropdownlist(ParameterName)");
    list.Add<&This::m_StartFloat4>("StartFloat4", "255/0/255", "Color at start of blend (HDR)");
    list.Add<&This::m_TargetFloat4>("TargetFloat4", "255/0/255", "Color at end of blend (HDR)");
    list.AddCurve<&This::m_BlendCurve>(
        "BlendCurve", "0,0,0,0,0,0#1,1,0,0,0,0",
        "Speed curve that maps the time this node takes (x-axis) to the position on the path (y-axis).",
        kSamplesPerPoint);
  }
  void ExecEachFrame() override { Apply(GetProgress()); }
  // The last frame may stop short of the end, so the target value is set explicitly.
  void OnEnd() override { Apply(1.0f); }
  // Applies the value again after loading, because the level is loaded with the original material.
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeFloat(m_AppliedProgress);
    // A negative value means that nothing was applied before saving, and the material keeps its
    // original look. A node that had already ended has 1 here, so its target value is set again.
    if (!GetSaveStream()->IsWriting() && m_AppliedProgress >= 0.0f)
      Apply(m_AppliedProgress);
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    // The first parameter names the list that is wanted. The second points to the caller's vector,
    // which is filled in place.
    if (id == VAEL_MSG_DROPDOWN_VALUES)
      ListValues(reinterpret_cast<const char*>(paramA), *reinterpret_cast<std::vector<VString>*>(paramB));
  }

private:
  // Returns the surfaces with which the object is drawn: an entity's own copies if there are any, otherwise those of
  // its model.
  std::vector<VisSurface_cl*> FindSurfaces()
  {
    // The pointers are borrowed from the mesh or the entity. Use them at once and don't store
    // them.
    std::vector<VisSurface_cl*> surfaces;
    if (auto* mesh = VaelReference<VisStaticMeshInstance_cl>::Get(*this, false))
      for (const VisStaticSubmeshInstance_cl& submesh : mesh->GetSubmeshInstances())
        surfaces.push_back(submesh.GetSurface());
    else if (const auto* entity = VaelReference<VisBaseEntity_cl>::Get(*this, false); entity && entity->GetMesh())
    {
      const VisSurfaceTextureSet_cl* set = entity->GetCustomTextureSet();
      for (const VSmartPtr<VisSurface_cl>& surface : set ? set->GetSurfaces() : entity->GetMesh()->GetSurfaces())
        surfaces.push_back(surface);
    }
    // Reported here for all callers, which then simply loop over nothing.
    if (surfaces.empty())
      ReportMissing("engineObjectID", m_EngineObjectID);
    return surfaces;
  }
  template <typename Visitor>
  void VisitConstants(Visitor visit)
  {
    // Slot -1 stands for the surface's current technique, and the slots from 0 for the techniques
    // stored by number. All of them are visited, so the value holds whichever one is drawn. Slots
    // without a technique are passed over. The name is tested in the loop condition, so a surface
    // with another material gets no round at all.
    for (const VisSurface_cl* surface : FindSurfaces())
      for (int slot = -1; slot < VisSurface_cl::kTechniqueCount && surface->GetName() == m_MaterialName; ++slot)
        if (VCompiledTechnique* technique = slot < 0 ? surface->GetTechnique() : surface->GetTechnique(slot))
          for (const VSmartPtr<VCompiledShaderPass>& pass : technique->GetPasses())
            visit(pass->GetConstantBuffer(m_ShaderType));
  }
  void Apply(float progress)
  {
    // Noted before the surfaces are searched, so it is saved even if none was found.
    m_AppliedProgress = progress;
    constexpr float kFull = 256.0f;
    const float share = m_BlendCurve ? m_BlendCurve->GetLookupValue(progress) : progress;
    // Brings the colours into the range of the shader. From 0 to 256, a share of 0.5 gives 128 and
    // so 0.5. Nothing is clamped, so a colour of 512 gives 2.0 for HDR.
    const hkvVec4 value = (m_StartFloat4 + (m_TargetFloat4 - m_StartFloat4) * share) * (1.0f / kFull);
    VisitConstants(
        [&](IVConstantBuffer& constants) { constants.SetSingleParameterF(m_ParameterName.View(), &value.x); });
  }
  void ListValues(std::string_view list, std::vector<VString>& values)
  {
    // The names of parameters depend on the material and the shader type, so these two properties
    // have to be chosen first.
    if (list == "MaterialName")
      for (const VisSurface_cl* surface : FindSurfaces())
        values.push_back(surface->GetName());
    else if (list == "ParameterName")
      VisitConstants([&](const IVConstantBuffer& buffer) {
        // Collected pass by pass, so a constant that several passes use appears several times.
        for (const VShaderConstantTable::Constant& constant : buffer.GetTable().constants)
          values.push_back(constant.name);
      });
  }

  VString m_MaterialName;
  VShaderStage m_ShaderType = VShaderStage::Vertex;
  VString m_ParameterName;
  hkvVec4 m_StartFloat4;
  hkvVec4 m_TargetFloat4;
  VSmartPtr<Curve2D> m_BlendCurve;
  float m_AppliedProgress = -1.0f;  // last progress that was applied; kept after the node's end; -1 before its start
};
V_DEFINE_NODE(ChangeShaderParameterNode, Node);

// Adds a shell of ultraviolet light to the object, unless it has one.
class UvShellNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    auto* entity = GetObject<VisBaseEntity_cl>();
    // Remembers whether the shell belongs to this node. One that was there before has to outlast
    // it.
    m_IsAdded = entity && !FindUvShell(*entity);
    if (m_IsAdded)
      entity->AddComponent(new UvShell);
  }
  void OnEnd() override
  {
    // Both the entity and the shell are looked up again, as either may be gone by now.
    auto* entity = m_IsAdded ? GetObject<VisBaseEntity_cl>() : nullptr;
    if (UvShell* shell = entity ? FindUvShell(*entity) : nullptr)
      entity->RemoveComponent(shell);
  }
  // The start and the end both search through this method, so an override changes the check and
  // the removal together.
  virtual UvShell* FindUvShell(const VisBaseEntity_cl& entity) const { return entity.FindComponent<UvShell>(); }

private:
  bool m_IsAdded = false;
};
V_DEFINE_NODE(UvShellNode, Node);

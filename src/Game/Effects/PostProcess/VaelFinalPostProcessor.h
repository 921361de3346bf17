#pragma once

#include "Engine/Render/PostProcess.h"

class InferredRenderingSystem;

// Base of the effects in the final stage, which form a chain. The active members determine which of them draws into the
// node's output, and which into a texture for the next one. The last member also draws the overlays.
class VaelFinalPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  ~VaelFinalPostProcessor() override;
  static void VaelFinalPostProcessor_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // Inputs that members require, and outputs that they provide
  enum FinalStageBits
  {
    BloomSource = 0x01,      // the bright parts of the scene
    AntiAliasSource = 0x02,  // the image with luminance in its alpha channel
    ForceFinal = 0x04,       // the effect always draws into the node's output
    FullImage = 0x08,        // the effect writes every pixel
    ColorImage = 0x10,       // a tone-mapped image
    Composite = 0x20         // the effect blends over the previous member's output
  };
  virtual int GetRequiredInputs() const = 0;
  virtual int GetProvidedOutputs() const = 0;
  virtual VTextureObject* GetOutputTexture(int bits) const = 0;  // null if there is none

  // When the chain changes, all its members are initialised again in the next frame.
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  void SetActive(bool active) override;
  void InitializePostProcessor() override;    // overrides must call this function first
  void DeInitializePostProcessor() override;  // overrides must call this function last

  // Changes of the view, which are passed on to the effect's own context
  void SetFOV(float fovX, float fovY) override;
  void SetClipPlanes(float nearPlane, float farPlane) override;
  void SetCustomProjectionMatrix(const hkvMat4& projection) override;

protected:
  // Adds the effect to the node. The node is null if the effect is created by its class name.
  explicit VaelFinalPostProcessor(InferredRenderingSystem* node, float priority,
                                  int requiredBuffers = kBuffer_SceneColor);
  InferredRenderingSystem* GetSystem() const;  // node of the effect; null if there is none
  // Call this at the end of Serialize; after loading, the effect is attached to its node.
  void ExchangeNode(VArchive& archive);

  // For derived classes, after they have determined their input
  void CreateTargetContext();
  void ReleaseTargetContext();
  // Returns the output of the first active member that provides all these bits.
  VTextureObject* FindInputProvider(int bits) const;
  bool RendersToFinalTarget() const;
  int CollectRequiredInputs() const;  // inputs of all other active members

  // Functions for the last member of the chain
  bool IsLast() const { return m_IsLast; }
  void ExecuteDrawDebug();
  void ExecuteSceneFinished();

  int m_Width = 0;  // width of the output in pixels
  int m_Height = 0;
  // Texture of the node's output; members draw over each other without copying it.
  VSmartPtr<VTextureObject> m_RenderTarget;
  VSmartPtr<VisRenderContext_cl> m_OwnContext;  // draws into m_RenderTarget
  bool m_RendersToFinal = false;                // set by the last call of CreateTargetContext
  uint8_t m_ArchiveVersion = 0;                 // version of the last archive that was read

private:
  std::vector<VaelFinalPostProcessor*> GetActiveMembers() const;  // in the order in which they were added to the node
  std::vector<VaelFinalPostProcessor*> GetOtherMembers() const;   // the same members without this one
  bool Provides(int bits) const { return (GetProvidedOutputs() & bits) == bits; }
  VSmartPtr<VisRenderContext_cl> CreateOwnContext(const VisRenderContext_cl& output);
  void UpdateIsLast();
  void RebuildChain();

  bool m_IsLast = false;
  bool m_IsInChain = false;
};

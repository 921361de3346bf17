#pragma once

#include "Engine/Render/PostProcess.h"

class InferredRenderingSystem;

// Base of the final-stage effects, which form a chain. The active members work out which of them draws into the node's
// output and which into a texture for the next one. The last member also draws the overlays.
class VaelFinalPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  ~VaelFinalPostProcessor() override;
  static void VaelFinalPostProcessor_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // The inputs that members require and the outputs that they provide
  enum FinalStageBits
  {
    BloomSource = 0x01,      // the bright parts of the scene
    AntiAliasSource = 0x02,  // the image with luminance in its alpha channel
    ForceFinal = 0x04,       // it always draws into the output
    FullImage = 0x08,        // it writes every pixel
    ColorImage = 0x10,       // a tone-mapped image
    Composite = 0x20         // it blends over the previous member's output
  };
  virtual int GetRequiredInputs() const = 0;
  virtual int GetProvidedOutputs() const = 0;
  virtual VTextureObject* GetOutputTexture(int bits) const = 0;  // or null

  // Any change to the chain re-initialises all its members in the next frame.
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  void SetActive(bool active) override;
  void InitializePostProcessor() override;    // overrides must call it first
  void DeInitializePostProcessor() override;  // overrides must call it last

  // View changes, forwarded to its own context
  void SetFOV(float fovX, float fovY) override;
  void SetClipPlanes(float nearPlane, float farPlane) override;
  void SetCustomProjectionMatrix(const hkvMat4& projection) override;

protected:
  // Adds itself to the node as a component. The node is null when it is created by class name.
  explicit VaelFinalPostProcessor(InferredRenderingSystem* node, float priority = 1e8f, int requiredBuffers = 1);
  InferredRenderingSystem* GetSystem() const;  // its node, or null
  void ExchangeNode(VArchive& archive);        // call at the end of Serialize; loading attaches it to its node

  // For derived classes, once their input is known
  void CreateTargetContext();
  void ReleaseTargetContext();
  // The output of the first active member that provides all these bits.
  VTextureObject* FindInputProvider(int bits) const;
  bool RendersToFinalTarget() const;
  int CollectRequiredInputs() const;  // of all other active members

  // For the last member of the chain
  bool IsLast() const { return m_IsLast; }
  void ExecuteDrawDebug();
  void ExecuteSceneFinished();

  int m_Width = 0;  // pixels of the output
  int m_Height = 0;
  VSmartPtr<VTextureObject> m_RenderTarget;     // the output's own texture: members draw over each other, uncopied
  VSmartPtr<VisRenderContext_cl> m_OwnContext;  // draws into m_RenderTarget
  bool m_RendersToFinal = false;                // decided by the last CreateTargetContext
  uint8_t m_ArchiveVersion = 0;                 // of the last load

private:
  std::vector<VaelFinalPostProcessor*> GetActiveMembers() const;  // in the order in which they were added to the node
  std::vector<VaelFinalPostProcessor*> GetOtherMembers() const;   // the same without this one
  bool Provides(int bits) const { return (GetProvidedOutputs() & bits) == bits; }
  VSmartPtr<VisRenderContext_cl> CreateOwnContext(const VisRenderContext_cl& output);
  void UpdateIsLast();
  void RebuildChain();

  bool m_IsLast = false;
  bool m_IsInChain = false;
};

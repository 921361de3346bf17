#pragma once

#include "Engine/Render/PostProcess.h"

class InferredRenderingSystem;

// A link of the chain that finishes the picture. The active ones agree which of them draws into the node's output and
// which into a texture that the next one reads; the last one also draws what lies over the picture.
class VaelFinalPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  ~VaelFinalPostProcessor() override;
  static void VaelFinalPostProcessor_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // What members need of each other and offer
  enum FinalStageBits
  {
    BloomSource = 0x01,      // the bright parts of the scene
    AntiAliasSource = 0x02,  // the picture with its luminance as alpha
    ForceFinal = 0x04,       // it always draws into the output
    FullImage = 0x08,        // it writes every pixel
    ColorImage = 0x10,       // a finished picture
    Composite = 0x20         // it draws over what the one before has drawn
  };
  virtual int GetRequiredInputs() const = 0;
  virtual int GetProvidedOutputs() const = 0;
  virtual VTextureObject* GetOutputTexture(int bits) const = 0;  // or null

  // Changes of the chain make all its members begin anew with the next frame.
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  void SetActive(bool active) override;
  void InitializePostProcessor() override;    // members call it first
  void DeInitializePostProcessor() override;  // members call it last

  // The view, which its own context follows
  void SetFOV(float fovX, float fovY) override;
  void SetClipPlanes(float nearPlane, float farPlane) override;
  void SetCustomProjectionMatrix(const hkvMat4& projection) override;

protected:
  // Becomes a component of the node, which is null for one that is made by its name.
  explicit VaelFinalPostProcessor(InferredRenderingSystem* node, float priority = 1e8f, int requiredBuffers = 1);
  InferredRenderingSystem* GetSystem() const;  // its node, or null
  void ExchangeNode(VArchive& archive);        // for the end of a member's record: a loaded one joins its node

  // For members, once their input is known
  void CreateTargetContext();
  void ReleaseTargetContext();
  VTextureObject* FindInputProvider(int bits) const;  // the texture of the first active member that offers them all
  bool RendersToFinalTarget() const;
  int CollectRequiredInputs() const;  // of all other active members

  // For the last one
  bool IsLast() const { return m_IsLast; }
  void ExecuteDrawDebug();
  void ExecuteSceneFinished();

  int m_Width = 0;  // pixels of the output
  int m_Height = 0;
  VSmartPtr<VTextureObject> m_RenderTarget;     // shared by all members that don't draw into the output
  VSmartPtr<VisRenderContext_cl> m_OwnContext;  // draws into it
  bool m_RendersToFinal = false;                // decided by the last CreateTargetContext
  uint8_t m_ArchiveVersion = 0;                 // of the last load

private:
  std::vector<VaelFinalPostProcessor*> GetActiveMembers() const;  // of its node, in the order in which they came
  std::vector<VaelFinalPostProcessor*> GetOtherMembers() const;   // the same without this one
  bool Provides(int bits) const { return (GetProvidedOutputs() & bits) == bits; }
  VSmartPtr<VisRenderContext_cl> CreateOwnContext(const VisRenderContext_cl& output);
  void UpdateIsLast();
  void RebuildChain();

  bool m_IsLast = false;
  bool m_IsInChain = false;
};

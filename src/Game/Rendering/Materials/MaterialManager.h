#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <set>

class IVRendererNode;
class SurfaceMaterial;
class VaelCompiledShaderPass;

// The material definitions of the game, from "materialsvael.xml" and "materialsvael_dlc1.xml" to "..._dlc20.xml", and
// all shader passes that need something of the renderer. Made once at start-up; reads the files at its end.
class MaterialManager : public IVisCallbackHandler_cl
{
public:
  MaterialManager();
  ~MaterialManager() override;
  static MaterialManager* Get();  // or null

  // Reads the files again and gives all surfaces new shaders. A later definition replaces an earlier one of its name.
  void LoadAll();
  const SurfaceMaterial* FindDefinition(const VString& prefix) const;  // exact letter case; or null
  const VString& ResolveSynonym(const VString& name) const;            // the name itself when it is none

  // Shader passes. They get buffers and sizes of the renderer node that is being drawn.
  void RegisterShaderPass(VaelCompiledShaderPass& pass);
  void UnregisterShaderPass(VaelCompiledShaderPass& pass) { m_ShaderPasses.erase(&pass); }
  const std::set<VaelCompiledShaderPass*>& GetShaderPasses() const { return m_ShaderPasses; }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  void OnStartUpComplete();
  void LoadFile(const char* fileName);
  void SetNode(IVRendererNode* node);

  std::map<VString, VSmartPtr<SurfaceMaterial>> m_Definitions;
  std::map<VString, VString> m_Synonyms;
  std::set<VaelCompiledShaderPass*> m_ShaderPasses;
  IVRendererNode* m_Node = nullptr;
};

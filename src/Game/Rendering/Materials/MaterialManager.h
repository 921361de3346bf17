#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <set>

class IVRendererNode;
class SurfaceMaterial;
class VaelCompiledShaderPass;

// Contains the material definitions in "materialsvael.xml" and "materialsvael_dlc1.xml" to "..._dlc20.xml", and the
// list of shader passes that need data from the renderer. It is created once, and reads the files when the start-up is
// complete.
class MaterialManager : public IVisCallbackHandler_cl
{
public:
  MaterialManager();
  ~MaterialManager() override;
  static MaterialManager* Get();  // null if there is none

  // Loads the files again and assigns new shaders to all surfaces. If there are several definitions with the same name,
  // the last one is used.
  void LoadAll();
  const SurfaceMaterial* FindDefinition(const VString& prefix) const;  // case-sensitive; null if not found
  const VString& ResolveSynonym(const VString& name) const;            // returns the name itself if it is not a synonym

  // Registered passes get the buffers and sizes of the renderer node that is drawn.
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

#include "Engine/Render/Shaders/ShaderLibrary.h"

#include <stdlib.h>

// Any text is a library whose declarations stay within their limits. The include file "self" contains the same text.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  const std::string text(reinterpret_cast<const char*>(data), size);
  const VReadShaderText readIncluded = [&](const char* name) {
    return VString(name) == "self" ? std::optional(text) : std::nullopt;
  };
  const VShaderLibraryText library = VParseShaderLibrary(text, "input.ShaderLib", readIncluded);
  for (const VTechniqueDeclaration& technique : library.techniques)
    for (const VPassDeclaration& pass : technique.passes)
      for (const VConstantDeclaration& constant : pass.inputs.constants)
        if (constant.name.IsEmpty() || constant.defaults.size() > 1024)
          abort();
  return 0;
}

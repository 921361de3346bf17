#pragma once

#include "Game/Rendering/Shadows/ShadowMapComponentKinds.h"
#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"
#include "tests/Support/RenderingTest.h"

// A rendered world with lights that throw shadows, at the medium settings.
class ShadowTest : public RenderingTest
{
protected:
  using Variables = std::vector<std::pair<const char*, const char*>>;

  // Adds a shadow component to a new light. A spotlight shines along x. The light doesn't fade within the distances of
  // the tests.
  IVShadowMapComponent& AddShadow(const hkvVec3& position, float radius, VisLightType type,
                                  const Variables& variables = {})
  {
    IVShadowMapComponent* shadow = nullptr;
    if (type == VisLightType::Point)
      shadow = new VShadowMapComponentPoint;
    else
      shadow = new VShadowMapComponentSpotDir;
    shadow->m_FadeOutStart = -1.0f;
    for (const auto& [name, value] : variables)
      EXPECT_TRUE(shadow->SetVariable(name, value)) << name;
    EXPECT_TRUE(AddLight(position, radius, type)->AddComponent(shadow));
    return *shadow;
  }

  void ChangeSetting(const char* name, const char* value)
  {
    GetSettings().Set(VString("Graphics.Shadow.") + name, value);
    GetApp().OnGraphicSettingsChanged(false, false);
  }

  static int GetTextureSize(const IVShadowMapComponent& shadow)
  {
    return shadow.GetLevelSet()->GetShadowMapTexture()->GetWidth();
  }
  static int CountShadowViews()
  {
    const IVRenderContextContainer& contexts = VisRenderer_cl::GetContextContainer();
    int count = 0;
    for (int i = 0; i < contexts.GetContextCount(); ++i)
      count += std::string_view(contexts.GetContext(i)->GetName()) == "ShadowmapGenerator";
    return count;
  }
};

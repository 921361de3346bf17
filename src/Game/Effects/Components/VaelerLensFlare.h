#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

class VTextureObject;

// A lens flare that is drawn over the scene when the light is visible.
class VaelerLensFlare : public VaelComponent
{
  V_DECLARE_CLASS

public:
  VaelerLensFlare();
  ~VaelerLensFlare() override;
  static void VaelerLensFlare_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

  VTextureObject* GetTexture() const { return m_Texture; }  // null if there is none
  // If the rotation is random, it changes each time the level is loaded.
  float GetRotation() const { return m_RotationRadians; }

  enum class RotationMode : int32_t
  {
    Fixed,
    RandomFixed,
    Distance
  };
  int32_t Status = 1;  // 0 while the lamp is off
  VString LensFlareTexture;
  float ScaleFactor = 2.5f;
  RotationMode m_RotationMode = RotationMode::Fixed;
  float Rotation = 0.01f;             // degrees; in RotationMode::Distance, degrees for each unit of distance
  VColorRef ColorOverwrite{0, 0, 0};  // black uses the light's colour
  float RadiusOverwrite = 0.0f;       // 0 uses the light's radius
  float AngleOverwrite = 0.0f;        // 0 uses the light's angle
  float BloomFactor = 0.25f;
  hkvVec3 PositionOffset;  // in the light's local space

protected:
  void OnAttach() override { UpdateTexture(); }
  void OnDetach() override { UpdateTexture(); }
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  void UpdateTexture();

  VSmartPtr<VTextureObject> m_Texture;
  float m_RotationRadians = 0.0f;
};

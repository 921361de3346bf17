#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"

class VParticleWallmark;
class VTextureObject;

// A texture laid on the level's geometry: a poster, a stain, a footprint. A decal made in code lives as long as its
// owner holds it; one from a level file belongs to its zone.
//
//   const VSmartPtr<VaelDecal> print = new VaelDecal("Textures/deca/deca_bloodybootleft_diff.zct");
//   print->SetPlacement(floorNormal, position, yaw);
//   print->SetVisible(true);
class VaelDecal : public VisTypedEngineObject_cl, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  explicit VaelDecal(const char* textureName = "");  // hidden at first
  ~VaelDecal() override;
  static void VaelDecal_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override;
  void GetDependencies(VResourceSnapshot& snapshot) override;
  void SetParentZone(VisZoneResource_cl* zone) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // A white, alpha-blended decal of 24 cm that faces along the direction, turned about it by the angle in degrees.
  void SetPlacement(const hkvVec3& direction, const hkvVec3& position, float angle);
  void SetPlacement(const VPlacement& placement) override;
  const hkvVec3& GetPosition() const { return m_Position; }

  void SetVisible(bool isVisible);
  bool IsVisible() const { return m_IsVisible; }
  void Update();                                                       // creates the wall mark while it is visible
  const VParticleWallmark* GetWallmark() const { return m_Wallmark; }  // null while it is hidden

protected:
  void OnDispose() override { SetVisible(false); }

private:
  void LoadTexture();
  void ComputeProjection();
  void UpdateLightGridColor();
  void RemoveWallmark();

  bool m_IsVisible = false;
  hkvVec3 m_Position;
  hkvVec3 m_Direction{0, 0, 1};
  float m_SizeX = 24.0f;  // cm; the shorter side shrinks to the texture's aspect ratio
  float m_SizeY = 24.0f;
  float m_Angle = 0.0f;  // degrees
  VColorRef m_Color{0, 0, 0, 0};
  int32_t m_Transparency = 2;  // as surfaces have it
  VString m_TextureName;
  bool m_IsPrePlaced = false;  // the position and the rotation are used as they are
  hkvMat3 m_Rotation;          // columns: facing, half the width, half the height

  bool m_IsOwnedByZone = false;
  hkvVec3 m_MarkPosition;
  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VParticleWallmark> m_Wallmark;
};

#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"

class VParticleWallmark;
class VTextureObject;

// A texture on the level's geometry, such as a poster, a stain or a footprint. A decal that is created by code exists
// as long as its owner holds it. A decal in a level file belongs to its zone.
//
//   const VSmartPtr<VaelDecal> print = new VaelDecal("Textures/deca/deca_bloodybootleft_diff.zct");
//   print->SetPlacement(floorNormal, position, yaw);
//   print->SetVisible(true);
class VaelDecal : public VisTypedEngineObject_cl, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  explicit VaelDecal(const char* textureName = "");  // the decal is hidden at first
  ~VaelDecal() override;
  static void VaelDecal_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override;
  void GetDependencies(VResourceSnapshot& snapshot) override;
  void SetParentZone(VisZoneResource_cl* zone) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Creates a white, alpha-blended decal of 24 cm that is projected along the direction. The angle in degrees rotates
  // it around that direction.
  void SetPlacement(const hkvVec3& direction, const hkvVec3& position, float angle);
  void SetPlacement(const VPlacement& placement) override;
  const hkvVec3& GetPosition() const { return m_Position; }

  void SetVisible(bool isVisible);
  bool IsVisible() const { return m_IsVisible; }
  void Update();                                                       // creates the wall mark if the decal is visible
  const VParticleWallmark* GetWallmark() const { return m_Wallmark; }  // null if the decal is hidden

  float m_Glow = 0.0f;  // added to the light of the room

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
  float m_SizeX = 24.0f;  // cm; the shorter side is adapted to the texture's aspect ratio
  float m_SizeY = 24.0f;
  float m_Angle = 0.0f;  // degrees
  VColorRef m_Color{0, 0, 0, 0};
  int32_t m_Transparency = 2;  // a transparency type of surfaces
  VString m_TextureName;
  bool m_IsPrePlaced = false;  // position and rotation are used without searching a surface
  hkvMat3 m_Rotation;          // columns: direction, half the width, half the height

  bool m_IsOwnedByZone = false;
  hkvVec3 m_MarkPosition;
  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VParticleWallmark> m_Wallmark;
};

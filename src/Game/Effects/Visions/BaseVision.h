#pragma once

#include "Engine/Render/PostProcess.h"

class ScreenMaskHandle;
struct BloomSettings;
struct CameraViewParameters;

// Base of the avatar's special visions. An active vision replaces the colour grading, the bloom and the focus of
// turning cameras. It also distorts the picture, and may change how entities look. If there are several, the settings
// of the newest one are used; when it ends, those of the others return.
//
// A vision is active while it is a component of the renderer nodes: AddVision<DrunkVision>(),
// RemoveVision<DrunkVision>().
class BaseVision : public VPostProcessingBaseComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  BaseVision();
  ~BaseVision() override;
  static void BaseVision_BuildVarList(VARIABLE_LIST& list);
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  bool MovesToNextNode() const override { return true; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Changes by the vision. The base class changes nothing.
  virtual const char* GetGradingTexture() const { return nullptr; }  // null keeps the texture of the zone

protected:
  virtual void ModifyBloomParameters(BloomSettings& /*settings*/) const {}
  virtual void ModifyViewParameters(CameraViewParameters& /*parameters*/) const {}
  virtual VSmartPtr<ScreenMaskHandle> CreateScreenMask() const;  // null if there is none

  // Called for every entity in each frame. The factor decreases from 1 to 0 towards the border of the vision's radius.
  virtual void ApplyToObject(VisBaseEntity_cl& /*entity*/, float /*factor*/) {}
  // Called when the entity is outside of the radius or the vision ends.
  virtual void ResetObject(VisBaseEntity_cl& /*entity*/) {}

  float m_Radius;  // distance from the world's origin in cm; practically unlimited

private:
  void TakeOverSettings();
  void ReturnSettings();
  void ShowScreenMask();
  void HideScreenMask();
  void UpdateObjects(bool isActive);
  void ReInitializeOthers();

  VSmartPtr<ScreenMaskHandle> m_ScreenMask;
  bool m_IsReInitializing = false;  // another vision that ends is initialising this one again
};

// Adds a new vision to all renderer nodes that don't have it yet, or removes it.
void AddVision(const VType& type);
void RemoveVision(const VType& type);
void RemoveAllVisions();
// Returns the colour grading of the newest active vision, or null if the zone's grading is used.
const char* GetGradingTextureOfVisions();
template <typename Vision>
void AddVision()
{
  AddVision(Vision::s_Type);
}
template <typename Vision>
void RemoveVision()
{
  RemoveVision(Vision::s_Type);
}

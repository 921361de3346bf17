#pragma once

#include "Engine/Render/PostProcess.h"

class ScreenMaskHandle;
struct BloomSettings;
struct CameraViewParameters;

// Base of the avatar's special sights. While one is on, it replaces the colour grading, the bloom and the focus of the
// turning camera, distorts the picture, and may change how entities look. Of several, the newest has its settings in
// force, and when it goes, the others take theirs back.
//
// A vision is on while it is a component of the renderer nodes: AddVision<DrunkVision>(), RemoveVision<DrunkVision>().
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

  // What the vision changes. The base class changes nothing.
  virtual const char* GetGradingTexture() const { return nullptr; }  // null for that of the zone

protected:
  virtual void ModifyBloomParameters(BloomSettings& /*settings*/) const {}
  virtual void ModifyViewParameters(CameraViewParameters& /*parameters*/) const {}
  virtual VSmartPtr<ScreenMaskHandle> CreateScreenMask() const;  // or null

  // Called for every entity in each frame, with a factor that falls from 1 to 0 at the border of the vision's reach.
  virtual void ApplyToObject(VisBaseEntity_cl& /*entity*/, float /*factor*/) {}
  virtual void ResetObject(VisBaseEntity_cl& /*entity*/) {}  // out of reach, or the vision ends

  float m_Radius;  // its reach around the world's origin, in cm; as good as endless

private:
  void TakeOverSettings();
  void ReturnSettings();
  void ShowScreenMask();
  void HideScreenMask();
  void UpdateObjects(bool isActive);
  void ReInitializeOthers();

  VSmartPtr<ScreenMaskHandle> m_ScreenMask;
  bool m_IsReInitializing = false;  // by another vision, which ends
};

// Puts a new vision on every renderer node, and takes it off. Nodes that have one keep it.
void AddVision(const VType& type);
void RemoveVision(const VType& type);
void RemoveAllVisions();
// The colour grading of the newest vision that is on; null for that of the zone.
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

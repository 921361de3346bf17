#pragma once

#include "Engine/Scene/Object3D.h"

enum AnnotationBoxType : int32_t
{
  kAnnotationBox_Include = 0,   // the avatar may leap here
  kAnnotationBox_Exclude = 1,   // the avatar may not leap here
  kAnnotationBox_CamperBox = 2  // enemies lie in wait here
};

// A box that marks an area for gameplay. It extends from its position along its positive local axes.
class VaelAnnotationBox : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  static void VaelAnnotationBox_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { Register(); }

  bool ContainsPoint(const hkvVec3& point) const;  // boundary included

  // Announce the box to the rest of the game, and withdraw it
  virtual void Register();
  virtual void Unregister();

  AnnotationBoxType m_eBoxType = kAnnotationBox_Include;
  hkvVec3 m_vSize;  // edge lengths along its axes

protected:
  void OnDispose() override;

private:
  void Announce(VisCallback_cl& callback);

  bool m_IsRegistered = false;
};

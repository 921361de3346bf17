#pragma once

#include "Engine/Base/Ref.h"

class VisScreenMask_cl;

// Owns a screen mask that shows a picture of the GUI atlas, or else the texture of that name.
class ScreenMaskHandle : public VRefTarget
{
public:
  explicit ScreenMaskHandle(const char* textureName);
  ~ScreenMaskHandle() override;

  VisScreenMask_cl& GetMask() const { return *m_Mask; }
  bool IsFromAtlas() const { return m_IsFromAtlas; }
  int GetWidth() const { return m_Width; }  // of the picture, in pixels
  int GetHeight() const { return m_Height; }

private:
  VSmartPtr<VisScreenMask_cl> m_Mask;
  bool m_IsFromAtlas = false;
  int m_Width = 0;
  int m_Height = 0;
};

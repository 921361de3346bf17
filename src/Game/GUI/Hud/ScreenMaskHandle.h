#pragma once

#include "Engine/Base/Ref.h"

class VisScreenMask_cl;

// Owns a screen mask with an image from the GUI atlas or, if there is no such image, a texture with this name.
class ScreenMaskHandle : public VRefTarget
{
public:
  explicit ScreenMaskHandle(const char* textureName);
  ~ScreenMaskHandle() override;

  VisScreenMask_cl& GetMask() const { return *m_Mask; }
  bool IsFromAtlas() const { return m_IsFromAtlas; }
  int GetWidth() const { return m_Width; }  // width of the image in pixels
  int GetHeight() const { return m_Height; }

private:
  VSmartPtr<VisScreenMask_cl> m_Mask;
  bool m_IsFromAtlas = false;
  int m_Width = 0;
  int m_Height = 0;
};

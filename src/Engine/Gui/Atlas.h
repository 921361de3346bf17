#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"

#include <map>

class VTextureObject;
struct VImageState;

struct VAtlasImage
{
  VTextureObject* texture = nullptr;  // the whole atlas
  VRectanglef range;                  // texture coordinates of the image in the atlas
};

// The small pictures of the interface in one texture, so that a dialog needs few draw calls.
class VaelTextureAtlas
{
public:
  VaelTextureAtlas();
  ~VaelTextureAtlas();

  void Load(const char* fileName);  // if the file is missing, the atlas is empty and every picture has its own texture
  void Unload();
  bool IsLoaded() const { return m_IsLoaded; }

  // Ignores folder, extension and case; null if there is none.
  const VAtlasImage* FindGuiTexture(std::string_view name) const;
  void FixGuiImageState(VImageState& state) const;  // points the state into the atlas if the atlas contains its texture

private:
  VSmartPtr<VTextureObject> m_Texture;
  std::map<VString, VAtlasImage, VLessI> m_Images;
  bool m_IsLoaded = false;
};

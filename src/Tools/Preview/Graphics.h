#pragma once

#include "Engine/Base/Matrix.h"

#include <map>
#include <string>
#include <vector>

// The little OpenGL that pictures of the data need, without a display.
class PreviewDevice
{
public:
  static bool Initialize();  // false after a warning
  static void DeInitialize();
};

class PreviewProgram
{
public:
  PreviewProgram(const char* name, const std::string& vertexText,
                 const std::string& pixelText);  // ends the tool on errors

  void Use() const;
  void Set(const char* name, float x, float y = 0, float z = 0, float w = 0) const;  // also of vec2 and vec3
  void Set(const char* name, const hkvVec3& value, float w = 0) const { Set(name, value.x, value.y, value.z, w); }
  void Set(const char* name, const hkvMat4& value) const;
  void SetTexture(const char* name, int slot, unsigned int target, unsigned int texture) const;

private:
  unsigned int m_Program;
};

// A picture to draw into, four floats a pixel, with depth if wanted.
struct PreviewTarget
{
  PreviewTarget(int width, int height, int colorCount = 1, unsigned int sharedDepth = 0, bool hasDepth = false);
  void Activate() const;

  int width;
  int height;
  unsigned int frameBuffer = 0;
  unsigned int colors[3] = {0, 0, 0};
  unsigned int depth = 0;
};

// Textures of the data folder by file name: ".zct", and ".dds" without packing.
class PreviewTextures
{
public:
  explicit PreviewTextures(std::string dataFolder) : m_DataFolder(std::move(dataFolder)) {}
  unsigned int Load(const std::string& name);        // white when it is missing
  unsigned int LoadVolume(const std::string& name);  // and cubes
  unsigned int LoadCube(const std::string& name);

private:
  std::string m_DataFolder;
  std::map<std::string, unsigned int> m_Textures;
};

void DrawWholeTarget();  // one triangle over everything

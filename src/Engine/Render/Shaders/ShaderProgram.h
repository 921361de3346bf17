#pragma once

#include "Engine/Base/VString.h"

#include <memory>
#include <span>
#include <vector>

// A piece of GLSL with its file and line, for error messages.
struct VShaderText
{
  std::string_view text;
  const char* file;
  int firstLine = 1;
};

// A linked vertex and fragment shader. The texts of each stage are concatenated and wrapped in "#version" and
// driver-specific code. A vertex shader may define VERTEX_END, which runs after its main.
class VShaderProgram
{
public:
  // On failure it warns with file and line and returns null.
  static std::unique_ptr<VShaderProgram> Create(const char* name, std::span<const VShaderText> vertexTexts,
                                                std::span<const VShaderText> pixelTexts);
  ~VShaderProgram();
  VShaderProgram(const VShaderProgram&) = delete;
  VShaderProgram& operator=(const VShaderProgram&) = delete;

  bool IsAlive() const;  // false once the window's context is gone
  void Use() const;
  int FindUniform(const char* name) const;  // -1 if there is none
  unsigned int GetHandle() const { return m_Handle; }

private:
  explicit VShaderProgram(unsigned int handle);

  unsigned int m_Handle;
  int m_Generation;
};

// Rewrites the line numbers in the driver's log as file and line of the original texts.
VString NameShaderFiles(std::string_view report, std::span<const VShaderText> texts);

#pragma once

#include "Engine/Base/VString.h"

#include <memory>
#include <span>
#include <vector>

// A piece of GLSL with the place it comes from, for messages.
struct VShaderText
{
  std::string_view text;
  const char* file;
  int firstLine = 1;
};

// A linked pair of a vertex and a pixel stage. The texts of a stage are put together in their order; "#version" and
// whatever the machine needs are put around them. A vertex stage may define VERTEX_END: it runs behind its main.
class VShaderProgram
{
public:
  // Null after a warning that names file and line.
  static std::unique_ptr<VShaderProgram> Create(const char* name, std::span<const VShaderText> vertexTexts,
                                                std::span<const VShaderText> pixelTexts);
  ~VShaderProgram();
  VShaderProgram(const VShaderProgram&) = delete;
  VShaderProgram& operator=(const VShaderProgram&) = delete;

  bool IsAlive() const;  // false once the window's context has gone
  void Use() const;
  int FindUniform(const char* name) const;  // -1 when there is none
  unsigned int GetHandle() const { return m_Handle; }

private:
  explicit VShaderProgram(unsigned int handle);

  unsigned int m_Handle;
  int m_Generation;
};

// The driver's report with file and line of each text in place of the line in all of them together.
VString NameShaderFiles(std::string_view report, std::span<const VShaderText> texts);

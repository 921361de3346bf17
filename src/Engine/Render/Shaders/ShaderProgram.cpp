#include "Engine/Render/Shaders/ShaderProgram.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/Device/Graphics.h"

#include <algorithm>
#include <charconv>

namespace
{
constexpr const char* kVersion = "#version 330 core\n";

constexpr const char* kFirstLine = "#line 1\n";

// The vertex shader's main is called by another main, which runs VERTEX_END. Without clip control, it also turns the
// image upside down and converts the depth range.
constexpr const char* kWrapMain = "#define main StageMain\n";
// #undef comes first, or this main would be renamed to StageMain too. VERTEX_END is tested after
// all texts, so any of them may define it. JoinTexts adds the closing brace, after any further
// code.
constexpr const char* kOuterMain =
    "#undef main\n"
    "void main()\n{\nStageMain();\n"
    "#ifdef VERTEX_END\nVERTEX_END\n#endif\n";
// Works on clip coordinates, before the division by w: a z of 0 becomes -w and a z of w stays w,
// so depths of 0 to 1 become -1 to 1.
constexpr const char* kTurnPicture = "gl_Position.y=-gl_Position.y;gl_Position.z=2.*gl_Position.z-gl_Position.w;\n";

std::string JoinTexts(GLenum stage, std::span<const VShaderText> texts)
{
  const bool isVertexStage = stage == GL_VERTEX_SHADER;
  std::string source = kVersion;
  if (isVertexStage)
    source += kWrapMain;
  source += kFirstLine;  // drivers count lines from here on
  for (const VShaderText& text : texts)
  {
    source += text.text;
    source += '\n';
  }
  if (!isVertexStage)
    return source;
  source += kOuterMain;
  if (!VGraphics::HasClipControl())
    source += kTurnPicture;
  return source + "}\n";
}

std::string GetReport(GLuint object, decltype(glGetShaderiv) getValue, decltype(glGetShaderInfoLog) getReport)
{
  GLint length = 0;
  getValue(object, GL_INFO_LOG_LENGTH, &length);
  std::string report(static_cast<size_t>(length), '\0');
  // The length passed in counts the terminating zero; the one written back doesn't, and the string
  // is cut to it.
  getReport(object, length, &length, report.data());
  report.resize(static_cast<size_t>(length));
  return report;
}

// Returns 0 after a warning.
GLuint CompileStage(const char* name, GLenum stage, std::span<const VShaderText> texts)
{
  const std::string source = JoinTexts(stage, texts);
  const char* begin = source.c_str();
  const GLuint shader = glCreateShader(stage);
  glShaderSource(shader, 1, &begin, nullptr);
  glCompileShader(shader);
  GLint isCompiled = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
  if (isCompiled)
    return shader;
  const VString report = NameShaderFiles(GetReport(shader, glGetShaderiv, glGetShaderInfoLog), texts);
  VisError_cl::Warning("Shader \"%s\" does not compile:\n%s", name, report.AsChar());
  glDeleteShader(shader);
  return 0;
}

// Takes a number such as "12" from the beginning of the text.
bool TakeNumber(std::string_view& text, int& number)
{
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc())
    return false;
  text.remove_prefix(static_cast<size_t>(end - text.data()));
  return true;
}

// Finds the text with the given line of the joined texts, and changes the line to that of the text's file.
const VShaderText* FindText(std::span<const VShaderText> texts, int& line)
{
  for (const VShaderText& text : texts)
  {
    const int lineCount = static_cast<int>(std::ranges::count(text.text, '\n')) + 1;
    if (line <= lineCount)
    {
      line += text.firstLine - 1;
      return &text;
    }
    line -= lineCount;
  }
  return nullptr;
}

// Replaces the driver's line number by file and line. Drivers begin a line with "0:12(5): ...", "0(12) : ..." or
// "ERROR: 0:12: ...".
VString NameFileOfLine(std::string_view reportLine, std::span<const VShaderText> texts)
{
  std::string_view rest = reportLine;
  for (std::string_view word : {"ERROR: ", "WARNING: "})
    if (rest.starts_with(word))
      rest.remove_prefix(word.size());
  int line = 0;
  const bool hasPlace = rest.starts_with("0:") || rest.starts_with("0(");
  rest.remove_prefix(hasPlace ? 2 : 0);
  const VShaderText* text = hasPlace && TakeNumber(rest, line) ? FindText(texts, line) : nullptr;
  if (!text)
    return reportLine;
  // Drops what is left of the driver's place: ") : error" becomes "error". "(5): error" stays
  // whole, as the opening bracket isn't in the set, so the column is kept.
  rest.remove_prefix(std::min(rest.find_first_not_of("): "), rest.size()));
  return FormatString("%s:%d: ", text->file, line) + rest;
}
}

VString NameShaderFiles(std::string_view report, std::span<const VShaderText> texts)
{
  VString named;
  while (!report.empty())
  {
    const size_t end = std::min(report.find('\n'), report.size());
    named += NameFileOfLine(report.substr(0, end), texts);
    named += '\n';
    report.remove_prefix(std::min(end + 1, report.size()));
  }
  return named;
}

std::unique_ptr<VShaderProgram> VShaderProgram::Create(const char* name, std::span<const VShaderText> vertexTexts,
                                                       std::span<const VShaderText> pixelTexts)
{
  const GLuint vertexStage = CompileStage(name, GL_VERTEX_SHADER, vertexTexts);
  // Compiled even if the vertex stage failed, so that one attempt reports the errors of both.
  const GLuint pixelStage = CompileStage(name, GL_FRAGMENT_SHADER, pixelTexts);
  std::unique_ptr<VShaderProgram> program;
  if (vertexStage && pixelStage)
  {
    program.reset(new VShaderProgram(glCreateProgram()));
    glAttachShader(program->m_Handle, vertexStage);
    glAttachShader(program->m_Handle, pixelStage);
    glLinkProgram(program->m_Handle);
    GLint isLinked = 0;
    glGetProgramiv(program->m_Handle, GL_LINK_STATUS, &isLinked);
    if (!isLinked)
    {
      const std::string report = GetReport(program->m_Handle, glGetProgramiv, glGetProgramInfoLog);
      VisError_cl::Warning("Shader \"%s\" does not link:\n%s", name, report.c_str());
      program.reset();
    }
  }
  // Attached shaders are only marked for deletion here and live as long as the program. A failed
  // stage is 0, which glDeleteShader ignores.
  glDeleteShader(vertexStage);
  glDeleteShader(pixelStage);
  return program;
}

VShaderProgram::VShaderProgram(unsigned int handle) : m_Handle(handle), m_Generation(VGraphics::GetGeneration()) {}

VShaderProgram::~VShaderProgram()
{
  // A lost context takes its programs with it, and in a new one the same number may belong to
  // another program.
  if (IsAlive())
    glDeleteProgram(m_Handle);
}

bool VShaderProgram::IsAlive() const
{
  return VGraphics::IsReady() && m_Generation == VGraphics::GetGeneration();
}

void VShaderProgram::Use() const
{
  VGraphics::UseProgram(m_Handle);
}

int VShaderProgram::FindUniform(const char* name) const
{
  return glGetUniformLocation(m_Handle, name);
}

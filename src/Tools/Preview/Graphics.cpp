/*
 * Wraps the OpenGL work of the preview: a context on a hidden window, shader programs,
 * floating-point render targets and textures from the data folder. PreviewDevice::Initialize has
 * to succeed before anything else here, since the other classes call OpenGL on its current
 * context. To draw a pass, activate a target, use a program, set its values and textures, and then
 * call DrawWholeTarget. The loaders share MakeTexture and ReadDds and return 0 for files they
 * can't read; PreviewTextures::Load replaces that with a white texture.
 */
#include "Tools/Preview/Graphics.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files.h"
#include "Engine/Render/TextureFile.h"

#include <cstdlib>
#include <cstring>

#include <SDL.h>
#include <epoxy/gl.h>

namespace
{
SDL_Window* g_Window = nullptr;
SDL_GLContext g_Context = nullptr;

unsigned int CompileStage(const char* name, GLenum kind, const std::string& text)
{
  const unsigned int shader = glCreateShader(kind);
  const char* source = text.c_str();
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint succeeded = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &succeeded);
  char report[4096] = "";
  if (!succeeded)
  {
    glGetShaderInfoLog(shader, sizeof report, nullptr, report);
    VisError_cl::FatalError("PreviewProgram: %s: %s", name, report);
  }
  return shader;
}

std::vector<uint8_t> ReadFile(const std::string& path)
{
  const VInStreamPtr stream = VOpenFileByPath(path.c_str());
  // A missing file gives an empty vector, which ReadDds then rejects as too short.
  std::vector<uint8_t> content(stream ? static_cast<size_t>(stream->GetSize()) : 0);
  if (stream)
    stream->Read(content.data(), content.size());
  return content;
}

// Leaves the new texture bound, and callers rely on that for their uploads. With hasLevels they
// must fill the levels down to 1 x 1, because OpenGL treats a texture with missing levels as
// incomplete.
unsigned int MakeTexture(GLenum target, GLenum wrap, bool hasLevels)
{
  unsigned int texture;
  glGenTextures(1, &texture);
  glBindTexture(target, texture);
  glTexParameteri(target, GL_TEXTURE_MIN_FILTER, hasLevels ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
  glTexParameteri(target, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
    glTexParameteri(target, side, static_cast<GLint>(wrap));
  return texture;
}

unsigned int LoadZct(const std::string& path, bool isColor)
{
  const VInStreamPtr stream = VOpenFileByPath(path.c_str());
  ZctHeader header;
  if (!stream || ReadZctHeader(*stream, header) == 0)
    return 0;
  const int64_t dataStart = stream->GetPos();
  const unsigned int texture = MakeTexture(GL_TEXTURE_2D, GL_REPEAT, true);
  const VTextureFormat format = GetZctFormat(header.format);
  GLenum storage = format == VTextureFormat::DXT5 ? GL_COMPRESSED_RGBA_S3TC_DXT5_EXT : GL_COMPRESSED_RGBA_S3TC_DXT1_EXT;
  if (isColor)
    storage = format == VTextureFormat::DXT5 ? GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT5_EXT
                                             : GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT1_EXT;
  for (int entry = 0; entry < header.entryCount; ++entry)
  {
    // The file stores the smallest level first. With 10 entries, entry 0 is level 9, which is 2
    // pixels wide for a width of 1024. The offsets count from the end of the header.
    const int level = header.entryCount - 1 - entry;
    const size_t packed = static_cast<size_t>(header.compressedSizes[entry]),
                 size = static_cast<size_t>(header.sizes[entry]);
    std::vector<uint8_t> data(packed), scratch;
    stream->SetPos(dataStart + header.dataOffsets[entry]);
    stream->Read(data.data(), packed);
    if (!DecodeMipData(data, packed, scratch, format, size))
      return 0;
    glCompressedTexImage2D(GL_TEXTURE_2D, level, storage, std::max(header.width >> level, 1),
                           std::max(header.height >> level, 1), 0, static_cast<GLsizei>(size), data.data());
  }
  return texture;
}

struct DdsInfo
{
  int width;
  int height;
  int levels;
};
constexpr size_t kDdsHeaderSize = 128;

bool ReadDds(const std::vector<uint8_t>& file, DdsInfo& info)
{
  uint32_t header[kDdsHeaderSize / 4];
  if (file.size() < kDdsHeaderSize)
    return false;
  // In a DDS file, words 3, 4 and 7 are the height, width and number of levels. The pixel format
  // isn't read, so callers depend on files with four bytes per pixel in BGRA order.
  std::memcpy(header, file.data(), sizeof header);
  info = {static_cast<int>(header[4]), static_cast<int>(header[3]), static_cast<int>(header[7])};
  return true;
}
}

bool PreviewDevice::Initialize()
{
  // The 0 keeps a driver that the user has already chosen. The attributes below only affect
  // windows and contexts created after them.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  SDL_Init(SDL_INIT_VIDEO);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  g_Window = SDL_CreateWindow("Preview", 0, 0, 64, 64, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  g_Context = g_Window ? SDL_GL_CreateContext(g_Window) : nullptr;
  if (!g_Context)
    VisError_cl::Warning("PreviewDevice: %s", SDL_GetError());
  return g_Context != nullptr;
}

void PreviewDevice::DeInitialize()
{
  // The context goes before its window, and both before SDL shuts down.
  SDL_GL_DeleteContext(g_Context);
  SDL_DestroyWindow(g_Window);
  SDL_Quit();
}

PreviewProgram::PreviewProgram(const char* name, const std::string& vertexText, const std::string& pixelText)
{
  m_Program = glCreateProgram();
  glAttachShader(m_Program, CompileStage(name, GL_VERTEX_SHADER, vertexText));
  glAttachShader(m_Program, CompileStage(name, GL_FRAGMENT_SHADER, pixelText));
  glLinkProgram(m_Program);
}

void PreviewProgram::Use() const
{
  glUseProgram(m_Program);
}

// Call Use first: glUniform4f writes to the program in use, while the place is looked up in
// m_Program. A uniform that the shader doesn't use has no place and is skipped.
void PreviewProgram::Set(const char* name, float x, float y, float z, float w) const
{
  const GLint place = glGetUniformLocation(m_Program, name);
  if (place >= 0)
    glUniform4f(place, x, y, z, w);
}

void PreviewProgram::Set(const char* name, const hkvMat4& value) const
{
  glUniformMatrix4fv(glGetUniformLocation(m_Program, name), 1, GL_FALSE, value.m);
}

void PreviewProgram::SetTexture(const char* name, int slot, unsigned int target, unsigned int texture) const
{
  // This slot stays active afterwards, and MakeTexture binds to the active slot. Load all textures
  // of a pass before the first call, or a new one would replace the texture set last.
  glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(slot));
  glBindTexture(target, texture);
  glUniform1i(glGetUniformLocation(m_Program, name), slot);
}

// Takes up to three colour textures, the size of buffers. A sharedDepth from another target lets
// passes test against the same depth; hasDepth creates a new texture instead. With neither, the
// target has no depth.
PreviewTarget::PreviewTarget(int targetWidth, int targetHeight, int colorCount, unsigned int sharedDepth, bool hasDepth)
    : width(targetWidth),
      height(targetHeight),
      depth(sharedDepth)
{
  glGenFramebuffers(1, &frameBuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, frameBuffer);
  GLenum buffers[3];
  for (int i = 0; i < colorCount; ++i)
  {
    colors[i] = MakeTexture(GL_TEXTURE_2D, GL_CLAMP_TO_EDGE, false);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, width, height, 0, GL_RGBA, GL_FLOAT, nullptr);
    buffers[i] = GL_COLOR_ATTACHMENT0 + static_cast<GLenum>(i);
    glFramebufferTexture2D(GL_FRAMEBUFFER, buffers[i], GL_TEXTURE_2D, colors[i], 0);
  }
  glDrawBuffers(colorCount, buffers);
  if (hasDepth)
  {
    depth = MakeTexture(GL_TEXTURE_2D, GL_CLAMP_TO_EDGE, false);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT32F, width, height, 0, GL_DEPTH_COMPONENT, GL_FLOAT, nullptr);
  }
  if (depth)
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
}

void PreviewTarget::Activate() const
{
  // Targets differ in size, so the viewport has to change with the frame buffer.
  glBindFramebuffer(GL_FRAMEBUFFER, frameBuffer);
  glViewport(0, 0, width, height);
}

unsigned int PreviewTextures::Load(const std::string& name)
{
  // The entry is made before loading and also keeps the white replacement, so a missing file is
  // tried and reported only once.
  const auto [place, isNew] = m_Textures.emplace(name, 0);
  if (!isNew)
    return place->second;
  const std::string path = m_DataFolder + "/" + name;
  DdsInfo info;
  if (name.ends_with(".zct"))
    place->second = LoadZct(path, name.ends_with("_diff.zct"));
  else if (const std::vector<uint8_t> file = ReadFile(path); ReadDds(file, info))
  {
    place->second = MakeTexture(GL_TEXTURE_2D, GL_CLAMP_TO_EDGE, false);
    // Files in this folder hold plain values; others are colours, which OpenGL converts from sRGB
    // when a shader reads them.
    const GLint storage = name.starts_with("Textures/ligh/") ? GL_RGBA8 : GL_SRGB8_ALPHA8;
    glTexImage2D(GL_TEXTURE_2D, 0, storage, info.width, info.height, 0, GL_BGRA, GL_UNSIGNED_BYTE,
                 file.data() + kDdsHeaderSize);
  }
  if (place->second == 0)
  {
    if (!name.empty())
      VisError_cl::Warning("PreviewTextures: %s is missing", name.c_str());
    constexpr uint8_t kWhite[] = {255, 255, 255, 255};
    place->second = MakeTexture(GL_TEXTURE_2D, GL_REPEAT, false);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, kWhite);
  }
  return place->second;
}

unsigned int PreviewTextures::LoadVolume(const std::string& name)
{
  const std::vector<uint8_t> file = ReadFile(m_DataFolder + "/" + name);
  DdsInfo info;
  if (!ReadDds(file, info))
    return 0;
  const unsigned int texture = MakeTexture(GL_TEXTURE_3D, GL_CLAMP_TO_EDGE, false);
  // The width serves for all three sides, so the volume must be a cube. A width of 16 needs 16 *
  // 16 * 16 * 4 = 16384 bytes after the header.
  glTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, info.width, info.width, info.width, 0, GL_BGRA, GL_UNSIGNED_BYTE,
               file.data() + kDdsHeaderSize);
  return texture;
}

unsigned int PreviewTextures::LoadCube(const std::string& name)
{
  const std::vector<uint8_t> file = ReadFile(m_DataFolder + "/" + name);
  DdsInfo info;
  if (!ReadDds(file, info))
    return 0;
  const unsigned int texture = MakeTexture(GL_TEXTURE_CUBE_MAP, GL_CLAMP_TO_EDGE, true);
  glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
  // The faces follow each other in the order of OpenGL's constants, each with all its levels from
  // large to small. At a width of 64, the pointer advances by 16384, then 4096, and so on.
  const uint8_t* pixels = file.data() + kDdsHeaderSize;
  for (GLenum face = 0; face < 6; ++face)
    for (int level = 0; level < info.levels; ++level)
    {
      const int side = std::max(info.width >> level, 1);
      glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, level, GL_SRGB8_ALPHA8, side, side, 0, GL_BGRA,
                   GL_UNSIGNED_BYTE, pixels);
      pixels += side * side * 4;
    }
  return texture;
}

// Draws one triangle without vertex data, so the vertex shader must work out the corners from
// gl_VertexID. The core profile still demands a bound vertex array, hence the empty one. Culling
// stays off afterwards.
void DrawWholeTarget()
{
  static unsigned int emptyArray = 0;
  if (!emptyArray)
    glGenVertexArrays(1, &emptyArray);
  glBindVertexArray(emptyArray);
  glDisable(GL_CULL_FACE);
  glDrawArrays(GL_TRIANGLES, 0, 3);
}

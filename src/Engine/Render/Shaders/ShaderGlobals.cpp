/*
 * Keeps the values that shaders read without declaring them, and sends them to OpenGL when they
 * are out of date. View and scene values go into one uniform block: the setters change g_View and
 * mark it, and VSendViewValues uploads the whole block before a draw if it is marked or the
 * context is new. Object values are only stored here, each with a version number that rises on a
 * change, and the code that applies a pass compares these versions with those its program got
 * last. All of this is global state without a lock.
 */
#include "Engine/Render/Shaders/ShaderGlobals.h"

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/ShaderVariant.h"

#include <algorithm>

const char* const kViewBlockText = R"(layout(std140) uniform ViewValues
{
  mat4 View;
  mat4 ViewProjection;
  vec4 EyePosition;
  vec4 ContextSize;
  vec4 ContextClipPlanes;
  vec4 GlobalTime;
  vec4 GlobalAmbient;
  vec4 FogColor;
  vec4 FogRange;
  vec4 LightingBufferSize;
  vec4 SeenPoint;
};
)";

namespace
{
// This is uploaded as raw memory, so order and types must match the GLSL text. It has only mat4
// and vec4 members, which std140 packs without gaps; a vec3 or a float would need padding.
struct ViewValues  // has the layout of the uniform block above
{
  hkvMat4 view;
  hkvMat4 viewProjection;
  hkvVec4 eyePosition;
  hkvVec4 contextSize;
  hkvVec4 contextClipPlanes;
  hkvVec4 time;
  hkvVec4 ambient;
  hkvVec4 fogColor;
  hkvVec4 fogRange;
  hkvVec4 lightingBufferSize;
  hkvVec4 seenPoint;
};

struct
{
  ViewValues values;
  // Starts as true so that the first call of VSendViewValues uploads the block even if nothing was
  // set.
  bool isChanged = true;
  bool isMirrored = false;
  GLuint buffer = 0;
  int generation = 0;  // generation of the OpenGL context
} g_View;

VObjectValues g_Object;

// Marks the block only if the value differs, so setting the same value in each frame costs no
// upload.
void Change(hkvVec4& value, const hkvVec4& newValue)
{
  g_View.isChanged |= value != newValue;
  value = newValue;
}

hkvVec4 GetSizeValue(int width, int height)
{
  // A size of 0 counts as 1, which avoids a division by zero. 1280 x 720 gives (1280, 720,
  // 0.00078, 0.00139).
  const auto w = static_cast<float>(std::max(width, 1));
  const auto h = static_cast<float>(std::max(height, 1));
  return {w, h, 1.0f / w, 1.0f / h};
}

hkvVec4 GetRangeValue(float start, float end, float last)
{
  // The third value lets a shader scale a distance to 0..1 without dividing: 10 and 50 give 1/40 =
  // 0.025. An empty range gives 0 instead of infinity.
  return {start, end, end != start ? 1.0f / (end - start) : 0.0f, last};
}
}

const VObjectValues& VGetObjectValues()
{
  return g_Object;
}

bool VIsViewMirrored()
{
  return g_View.isMirrored;
}

void VSendViewValues()
{
  const bool isNewContext = g_View.generation != VGraphics::GetGeneration();
  if (!g_View.isChanged && !isNewContext)
    return;
  // A buffer name is only valid in the context that made it, so a new context needs a new buffer
  // and a full upload, even if no value changed.
  if (isNewContext)
    glGenBuffers(1, &g_View.buffer);
  g_View.generation = VGraphics::GetGeneration();
  glBindBufferBase(GL_UNIFORM_BUFFER, kViewBlockBinding, g_View.buffer);
  glBufferData(GL_UNIFORM_BUFFER, sizeof g_View.values, &g_View.values, GL_DYNAMIC_DRAW);
  g_View.isChanged = false;
}

void VShaderGlobals::SetView(const VisRenderContext_cl& context)
{
  int width = 0;
  int height = 0;
  context.GetSize(width, height);
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  context.GetClipPlanes(nearPlane, farPlane);
  Change(g_View.values.contextSize, GetSizeValue(width, height));
  Change(g_View.values.contextClipPlanes, GetRangeValue(nearPlane, farPlane, 0.0f));
  // An identity projection means that the vertices are already in clip coordinates.
  const hkvMat4 projection = context.GetProjectionMatrix();
  const bool isFlat = projection == hkvMat4();
  SetView(isFlat ? hkvMat4() : context.GetCamera()->GetWorldMatrix(), projection);
  // This must follow SetView, which derives the eye from the inverted matrix. For a flat view that
  // matrix is the identity and would put the eye at the origin.
  Change(g_View.values.eyePosition, hkvVec4(context.GetCamera()->GetPosition(), 1.0f));
}

void VShaderGlobals::SetView(const hkvMat4& worldToView, const hkvMat4& projection)
{
  g_View.values.view = worldToView;
  g_View.values.viewProjection = projection * worldToView;
  g_View.isChanged = true;
  const hkvMat3 rotation = worldToView.GetRotation();
  // The triple product is the sign of the determinant. A scale of (-1, 1, 1) gives -1: the view
  // mirrors, triangles change their winding, and culling has to be swapped.
  g_View.isMirrored = rotation.columns[0].Cross(rotation.columns[1]).Dot(rotation.columns[2]) < 0.0f;
  hkvMat4 viewToWorld = worldToView;
  if (viewToWorld.invert())
    g_View.values.eyePosition = hkvVec4(viewToWorld.GetTranslation(), 1.0f);
}

void VShaderGlobals::SetTime(float seconds)
{
  Change(g_View.values.time, {seconds, 0, 0, 0});
}

void VShaderGlobals::SetAmbientColor(const hkvVec3& color)
{
  Change(g_View.values.ambient, hkvVec4(color, 1.0f));
}

void VShaderGlobals::SetFog(const hkvVec3& color, float start, float end, float density)
{
  Change(g_View.values.fogColor, hkvVec4(color, 1.0f));
  Change(g_View.values.fogRange, GetRangeValue(start, end, density));
}

void VShaderGlobals::SetLightingBufferSize(int width, int height)
{
  Change(g_View.values.lightingBufferSize, GetSizeValue(width, height));
}

void VShaderGlobals::SetSeenPoint(const hkvVec3* point)
{
  Change(g_View.values.seenPoint, point ? hkvVec4(*point, 1.0f) : hkvVec4());
}

void VShaderGlobals::SetWorldMatrix(const hkvMat4& matrix)
{
  if (matrix == g_Object.world)
    return;
  g_Object.world = matrix;
  ++g_Object.worldVersion;
}

void VShaderGlobals::SetFadeAlpha(float opacity)
{
  if (opacity == g_Object.fadeAlpha.x)
    return;
  // All four components are equal, so the comparison above needs only x.
  g_Object.fadeAlpha = {opacity, opacity, opacity, opacity};
  ++g_Object.fadeAlphaVersion;
}

void VShaderGlobals::SetLightGridColors(const std::array<hkvVec3, 6>& colors)
{
  for (size_t i = 0; i < colors.size(); ++i)
    g_Object.lightGrid[i] = hkvVec4(colors[i], 1.0f);
  // Counts up without comparing the colors, so each call makes programs with a light grid fetch
  // them again.
  ++g_Object.lightGridVersion;
}

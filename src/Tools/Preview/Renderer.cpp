/*
 * Turns a loaded scene into an image by a fixed chain of OpenGL passes. Solid surfaces first leave
 * normals, positions and depth in m_Geometry; the lights are summed from these into m_Lighting,
 * and the surfaces are then drawn with that light into m_Picture. Effects, fog and glows are
 * blended on top before Finish adds bloom and grading. Passes hand on OpenGL state as well as
 * textures, such as the bound target, the depth mask and the depth test, so their order in Draw
 * can't be changed freely. The final picture ends up in m_Lighting, from where Draw reads it.
 */
#include "Tools/Preview/Renderer.h"

#include "Engine/Base/Files.h"
#include "Tools/Preview/Shaders.h"

#include <cmath>
#include <cstddef>
#include <cstdio>
#include <filesystem>
#include <sstream>

#include <epoxy/gl.h>

namespace
{
constexpr float kNear = 5, kFar = 20000;
constexpr float kCutOutThreshold = 0.5f;

// The one fog of the scene: it parts the warm foreground from the blue distance.
constexpr hkvVec3 kFogColor(0.009f, 0.015f, 0.024f);
constexpr float kFogStart = 900, kFogEnd = 5200, kFogMost = 0.42f;

// The rows are the camera's axes, with forward negated because OpenGL looks along negative z. The
// last column moves the eye to the origin: with up (0, 0, 1) and an eye at height 100, the up row
// gets -100, so a point at height 100 lands on 0.
hkvMat4 MakeView(const hkvVec3& eye, const hkvVec3& right, const hkvVec3& up, const hkvVec3& forward)
{
  hkvMat4 view;
  const hkvVec3 rows[] = {right, up, -forward};
  for (int row = 0; row < 3; ++row)
  {
    for (int column = 0; column < 3; ++column)
      view.At(row, column) = rows[row][column];
    view.At(row, 3) = -rows[row].Dot(eye);
  }
  return view;
}

hkvMat4 MakeProjection(float horizontalFov, float aspect, float nearPlane, float farPlane)
{
  hkvMat4 projection;
  // OpenGL's clip space runs from -1 to 1 in depth by default, hence the last argument.
  projection.setPerspectiveProjectionMatrixFromFovX(horizontalFov, aspect, nearPlane, farPlane,
                                                    hkvDepthRange::MinusOneToOne);
  return projection;
}

// "Name=a,b,c,d;Name2=..."
std::map<std::string, hkvVec4> ReadParameters(const VString& userData)
{
  std::map<std::string, hkvVec4> parameters;
  std::istringstream entries(userData.AsChar());
  for (std::string entry; std::getline(entries, entry, ';');)
    if (const size_t split = entry.find('='); split != std::string::npos)
    {
      // "GlowColor=1,0.5,0" sets x, y and z and leaves w as it was. An entry without "=" is
      // skipped, and a repeated name overwrites the numbers given before.
      hkvVec4& value = parameters[entry.substr(0, split)];
      std::sscanf(entry.c_str() + split + 1, "%f,%f,%f,%f", &value.x, &value.y, &value.z, &value.w);
    }
  return parameters;
}

// Leaves the buffer bound, which AddAttribute relies on. An element buffer is also remembered by
// the vertex array bound at that time.
unsigned int MakeBuffer(GLenum target, const void* data, size_t size)
{
  unsigned int buffer;
  glGenBuffers(1, &buffer);
  glBindBuffer(target, buffer);
  glBufferData(target, static_cast<GLsizeiptr>(size), data, GL_STATIC_DRAW);
  return buffer;
}

// Takes its data from the GL_ARRAY_BUFFER bound now, so it must follow the MakeBuffer call of that
// data. The offset is in bytes and travels as a pointer because OpenGL's signature wants one.
void AddAttribute(GLuint index, GLint count, size_t stride, size_t offset)
{
  glEnableVertexAttribArray(index);
  glVertexAttribPointer(index, count, GL_FLOAT, GL_FALSE, static_cast<GLsizei>(stride),
                        reinterpret_cast<const void*>(offset));
}

void SetBlend(GLenum source, GLenum target)
{
  glEnable(GL_BLEND);
  glBlendFunc(source, target);
}
}

// Programs for meshes share the vertex text kSurface and those for whole targets share
// kWholeTarget; the halo has its own. They are built together with the renderer, so a shader error
// ends the tool before any picture is drawn.
struct PreviewRenderer::Programs
{
  PreviewProgram geometry{"geometry", PreviewShaders::kSurface, PreviewShaders::kGeometry};
  PreviewProgram caster{"caster", PreviewShaders::kSurface, PreviewShaders::kCaster};
  PreviewProgram blur{"blur", PreviewShaders::kWholeTarget, PreviewShaders::kBlur};
  PreviewProgram light{"light", PreviewShaders::kWholeTarget, PreviewShaders::kLight};
  PreviewProgram composition{"composition", PreviewShaders::kSurface, PreviewShaders::kComposition};
  PreviewProgram sky{"sky", PreviewShaders::kSurface, PreviewShaders::kSky};
  PreviewProgram softShadow{"soft shadow", PreviewShaders::kSurface, PreviewShaders::kSoftShadow};
  PreviewProgram glass{"glass", PreviewShaders::kSurface, PreviewShaders::kGlass};
  PreviewProgram shaft{"shaft", PreviewShaders::kSurface, PreviewShaders::kShaft};
  PreviewProgram halo{"halo", PreviewShaders::kHalo, PreviewShaders::kGlow};
  PreviewProgram fog{"fog", PreviewShaders::kWholeTarget, PreviewShaders::kFog};
  PreviewProgram bright{"bright", PreviewShaders::kWholeTarget, PreviewShaders::kBright};
  PreviewProgram finish{"finish", PreviewShaders::kWholeTarget, PreviewShaders::kFinish};
};

// m_Picture borrows the depth of m_Geometry, so m_Geometry has to stay declared before it in the
// class: members are initialized in the order of declaration, not of this list.
PreviewRenderer::PreviewRenderer(const std::string& dataFolder, const std::string& zone, int width, int height)
    : m_DataFolder(dataFolder),
      m_Materials(dataFolder + "/materialsvael.xml"),
      m_Textures(dataFolder),
      m_Programs(std::make_unique<Programs>()),
      m_Geometry(width, height, 2, 0, true),
      m_Lighting(width, height),
      m_Picture(width, height, 1, m_Geometry.depth)
{
  // The zones are gathered into one scene whichever zone is asked for, so neighbours show through
  // doors and windows. The zone's name selects just the reflections, the grading and the room's
  // box.
  for (const auto& file : std::filesystem::directory_iterator(dataFolder + "/Museum"))
    if (file.path().extension() == ".zone")
      LoadPreviewScene(file.path().string(), m_Scene);
  m_Reflections = m_Textures.LoadCube("Textures/cubemaps/muse/cm_" + zone + ".dds");
  m_Grading = m_Textures.LoadVolume("Textures/cg_" + zone + ".dds");
  for (const PreviewObject& object : m_Scene.objects)
  {
    const Model* model = LoadModel(object.model);
    const hkvMat4 world(hkvEulerUtil::ConvertEulerToMat3_Deg(object.yaw, 0, 0), object.position);
    m_Instances.push_back(
        {model, world, object.lightmap.empty() ? 0 : m_Textures.Load(object.lightmap), object.glow, object.ambient});
    // For the zone "foyer" this is a model whose name ends in "foyer_solid.model". Its box reaches
    // the shaders as RoomLow and RoomHigh.
    if (object.model.ends_with(zone + "_solid.model"))
      m_Room = model->box;
  }
  if (const Model* sky = LoadModel("Assets/skyb/skyb_night.model"))
    m_Instances.push_back({sky, hkvMat4(), 0, {}, {}});
}

// Stands here because the unique_ptr can destroy Programs only where that type is complete.
PreviewRenderer::~PreviewRenderer() = default;

// Never returns null. The entry is added before loading, so a name met again gets the same model,
// and a file that failed stays as a model without surfaces, which draws nothing and isn't tried
// again.
const PreviewRenderer::Model* PreviewRenderer::LoadModel(const std::string& name)
{
  const auto [place, isNew] = m_Models.emplace(name, Model());
  Model& model = place->second;
  VMeshData mesh;
  if (!isNew || !LoadMeshFile(name.c_str(), mesh))
    return &model;
  glGenVertexArrays(1, &model.vertexArray);
  // Stays bound to the end of the uploads, since it records the attributes and the index buffer
  // that DrawLayer later brings back with one call.
  glBindVertexArray(model.vertexArray);
  MakeBuffer(GL_ARRAY_BUFFER, mesh.vertices.data(), mesh.vertices.size() * sizeof(VMeshVertex));
  AddAttribute(0, 3, sizeof(VMeshVertex), offsetof(VMeshVertex, position));
  AddAttribute(1, 3, sizeof(VMeshVertex), offsetof(VMeshVertex, normal));
  AddAttribute(2, 4, sizeof(VMeshVertex), offsetof(VMeshVertex, tangent));
  AddAttribute(3, 2, sizeof(VMeshVertex), offsetof(VMeshVertex, texCoord));
  // Lightmap coordinates sit in a buffer of their own. Without them attribute 4 stays disabled for
  // this model.
  if (!mesh.lightmapCoords.empty())
  {
    MakeBuffer(GL_ARRAY_BUFFER, mesh.lightmapCoords.data(), mesh.lightmapCoords.size() * sizeof(hkvVec2));
    AddAttribute(4, 2, sizeof(hkvVec2), 0);
  }
  MakeBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.indices.data(), mesh.indices.size() * sizeof(uint32_t));
  model.box = mesh.boundingBox;
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    Surface surface;
    surface.firstIndex = submesh.firstIndex;
    surface.indexCount = static_cast<int>(submesh.indexCount);
    surface.material = m_Materials.Find(submesh.surfaceName.AsChar());
    surface.diffuse = m_Textures.Load(submesh.diffuseTexture.AsChar());
    surface.normal = submesh.normalTexture.IsEmpty() ? 0 : m_Textures.Load(submesh.normalTexture.AsChar());
    surface.gloss = submesh.glossTexture.IsEmpty() ? 0 : m_Textures.Load(submesh.glossTexture.AsChar());
    surface.transparency = submesh.transparency;
    surface.parameters = ReadParameters(submesh.userData);
    // Needs the parameters read just before. An emissive surface that names no GlowColor gets an
    // entry with the default value from the operator[].
    surface.glow = surface.material.isEmissive ? surface.parameters["GlowColor"].GetXyz() : hkvVec3();
    surface.farDistance = submesh.farDistance;
    surface.isSky = submesh.surfaceName.BeginsWith("skyb");
    model.surfaces.push_back(surface);
  }
  return &model;
}

// Puts a surface into exactly one layer, and the first match wins: a surface with the effect
// "Halo" and transparency 2 is a halo, not glass. Other transparencies, such as the cut-out 4,
// count as solid and so take part in geometry and shadows.
PreviewRenderer::Layer PreviewRenderer::GetLayer(const Surface& surface)
{
  const std::string& effect = surface.material.effect;
  if (surface.isSky)
    return Layer::Sky;
  if (effect == "SoftShadow")
    return Layer::SoftShadow;
  if (effect == "LightShaft")
    return Layer::Shaft;
  if (effect == "Halo")
    return Layer::Halo;
  return surface.transparency == 2 ? Layer::Glass : Layer::Solid;
}

// The loop shared by the mesh passes. The caller chooses target, blending and depth state
// beforehand; prepare sets what differs by surface and returns false to leave that surface out.
// Texture slots 0 to 2 are filled here, so callers put their own textures into 3 and above.
template <typename Prepare>
void PreviewRenderer::DrawLayer(const PreviewProgram& program, const Camera& camera, Layer layer, Prepare prepare,
                                bool farSides)
{
  program.Use();
  program.Set("ViewProjection", camera.viewProjection);
  program.Set("Eye", camera.eye);
  program.Set("CameraRight", camera.right);
  program.Set("CameraUp", camera.up);
  program.Set("TargetSize", static_cast<float>(m_Picture.width), static_cast<float>(m_Picture.height));
  program.Set("RoomLow", m_Room.m_vMin);
  program.Set("RoomHigh", m_Room.m_vMax);
  glFrontFace(GL_CW);
  // Front faces are clockwise. With farSides the near faces are dropped instead, which leaves the
  // inner back walls of a closed shape.
  glCullFace(farSides ? GL_FRONT : GL_BACK);
  for (const Instance& instance : m_Instances)
  {
    program.Set("World", instance.world);
    glBindVertexArray(instance.model->vertexArray);
    for (const Surface& surface : instance.model->surfaces)
    {
      // A farDistance of 0 sets no limit. Above 1 there is a margin of 600, so 1000 hides the
      // surface beyond 1600, while exactly 1 gets no margin and hides it beyond 1. In a shadow
      // pass the eye is the light's position, so the distance counts from there.
      const hkvVec3 center = instance.world.TransformPoint(instance.model->box.GetCenter());
      if (GetLayer(surface) != layer ||
          (surface.farDistance > 0 &&
           center.GetDistanceTo(camera.eye) > surface.farDistance + 600 * (surface.farDistance > 1)))
        continue;
      const PreviewMaterial& material = surface.material;
      program.Set("Material", material.specular, material.exponent, material.reflection, material.isMetal);
      // With farSides culling must stay on even for transparent surfaces, or both walls of a shaft
      // would be added to the picture.
      const bool isTwoSided = (surface.transparency != 0 || surface.material.isTwoSided) && !farSides;
      (isTwoSided ? glDisable : glEnable)(GL_CULL_FACE);
      program.Set("CutOut", surface.transparency == 4 ? kCutOutThreshold : 0);
      program.SetTexture("Diffuse", 0, GL_TEXTURE_2D, surface.diffuse);
      program.SetTexture("NormalMap", 1, GL_TEXTURE_2D, surface.normal);
      program.SetTexture("Gloss", 2, GL_TEXTURE_2D, surface.gloss);
      // The offset is in bytes and an index has four: firstIndex 300 starts at byte 1200.
      if (prepare(instance, surface))
        glDrawElements(GL_TRIANGLES, surface.indexCount, GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(size_t{surface.firstIndex} * 4));
    }
  }
}

void PreviewRenderer::DrawGeometry(const Camera& camera)
{
  m_Geometry.Activate();
  // DrawSurfaces turns depth writing off, and glClear obeys that mask. Without this line a second
  // picture would keep the depth of the first, and the shadow maps could not clear theirs either.
  glDepthMask(GL_TRUE);
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glDisable(GL_BLEND);
  glEnable(GL_DEPTH_TEST);
  // DrawSurfaces draws the same solid triangles again against this depth. They arrive at equal
  // depth, which GL_LESS would reject.
  glDepthFunc(GL_LEQUAL);
  DrawLayer(m_Programs->geometry, camera, Layer::Solid, [](const Instance&, const Surface&) { return true; });
}

// Draws the scene from the light and returns a blurred map, with the matrix that leads into it.
// The two targets are shared by the lights, so the map has to be used before the next call
// overwrites it.
unsigned int PreviewRenderer::DrawShadow(const PreviewLight& light, hkvMat4& matrix)
{
  constexpr int kSide = 1024;
  static const PreviewTarget kShadow(kSide, kSide, 1, 0, true), kBlurred(kSide, kSide);
  Camera camera;
  camera.eye = light.position;
  camera.forward = light.direction;
  // A light pointing straight down has no cross product with the vertical, so directions with a z
  // of 0.95 or more either way use the x axis: (0, 0, -1) gives right (0, -1, 0).
  camera.right =
      light.direction.Cross(std::fabs(light.direction.z) < 0.95f ? hkvVec3(0, 0, 1) : hkvVec3(1, 0, 0)).GetNormalized();
  camera.up = camera.right.Cross(camera.forward);
  matrix = camera.viewProjection =
      MakeProjection(light.angle, 1, 20, light.radius) * MakeView(camera.eye, camera.right, camera.up, camera.forward);

  kShadow.Activate();
  glClearColor(1, 1, 1, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glDisable(GL_BLEND);
  glEnable(GL_DEPTH_TEST);
  m_Programs->caster.Use();
  m_Programs->caster.Set("Light", light.position, light.radius);
  // Emissive surfaces are left out, as the shining part of a lamp would otherwise block the light
  // placed inside or behind it.
  DrawLayer(m_Programs->caster, camera, Layer::Solid,
            [](const Instance&, const Surface& surface) { return !surface.material.isEmissive; });

  glDisable(GL_DEPTH_TEST);
  m_Programs->blur.Use();
  // First across from kShadow into kBlurred, then down and back into kShadow, because a target
  // can't be read while it is drawn into. After the two rounds the result is in kShadow again.
  for (const bool isDown : {false, true})
  {
    const PreviewTarget &from = isDown ? kBlurred : kShadow, &to = isDown ? kShadow : kBlurred;
    to.Activate();
    m_Programs->blur.SetTexture("Source", 0, GL_TEXTURE_2D, from.colors[0]);
    m_Programs->blur.Set("Step", isDown ? 0.0f : 0.7f / kSide, isDown ? 0.7f / kSide : 0.0f);
    DrawWholeTarget();
  }
  return kShadow.colors[0];
}

void PreviewRenderer::DrawLights(const Camera& camera, bool hasPower)
{
  m_Lighting.Activate();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
  for (const PreviewLight& light : m_Scene.lights)
  {
    // A light with red 0.2, blue 0.4 and radius 2000 passes, since 0.4 is more than 0.3. With
    // radius 1500 it would go out with the power.
    const bool isNight = light.color.z > light.color.x * 1.5f && light.radius > 1800;  // the moon's stay on
    if (!hasPower && !isNight)
      continue;
    hkvMat4 matrix;
    const bool hasShadow = light.hasShadow && light.kind == PreviewLight::Spot;
    const unsigned int shadow = hasShadow ? DrawShadow(light, matrix) : 0;
    // DrawShadow leaves its own target bound, the depth test off and blending disabled, so target
    // and blending are set again for each light. GL_ONE with GL_ONE sums the lights.
    m_Lighting.Activate();
    glDisable(GL_DEPTH_TEST);
    SetBlend(GL_ONE, GL_ONE);
    const PreviewProgram& program = m_Programs->light;
    program.Use();
    program.Set("Eye", camera.eye);
    program.Set("Light", light.position, light.radius);
    program.Set("Direction", light.direction);
    program.Set("Color", light.color);
    // The angle is that of the full cone, so half of it is compared: 90 degrees gives a cosine of
    // about 0.707. The third value tells the shader whether matrix and shadow hold anything for
    // this light.
    program.Set("Cone", std::cos(light.angle / 2 / kDegreesPerRadian), static_cast<float>(light.kind), hasShadow);
    program.Set("ShadowMatrix", matrix);
    program.SetTexture("Normals", 0, GL_TEXTURE_2D, m_Geometry.colors[0]);
    program.SetTexture("Positions", 1, GL_TEXTURE_2D, m_Geometry.colors[1]);
    program.SetTexture("Shadow", 2, GL_TEXTURE_2D, shadow);
    DrawWholeTarget();
  }
}

void PreviewRenderer::DrawSurfaces(const Camera& camera, bool hasPower)
{
  m_Picture.Activate();
  glClearColor(0, 0, 0, 1);
  // Clears just the colour. The depth belongs to m_Geometry and is what hides covered surfaces in
  // this pass and the next.
  glClear(GL_COLOR_BUFFER_BIT);
  glDisable(GL_BLEND);
  glEnable(GL_DEPTH_TEST);
  glDepthMask(GL_FALSE);
  const PreviewProgram& program = m_Programs->composition;
  program.Use();
  program.SetTexture("Lighting", 3, GL_TEXTURE_2D, m_Lighting.colors[0]);
  program.SetTexture("Normals", 4, GL_TEXTURE_2D, m_Geometry.colors[0]);
  program.SetTexture("Reflections", 5, GL_TEXTURE_CUBE_MAP, m_Reflections);
  program.Set("Power", hasPower, hasPower ? 1.0f : 2.4f);
  DrawLayer(program, camera, Layer::Solid, [&](const Instance& instance, const Surface& surface) {
    program.SetTexture("BakedLight", 6, GL_TEXTURE_2D, instance.lightmap);
    program.Set("Ambient", instance.ambient, instance.lightmap != 0);
    // A lamp's own glow replaces that of the material, but just on emissive surfaces. Without
    // power such lamps turn black, while surfaces that glow by their material alone keep shining.
    const hkvVec3 glow = instance.glow.IsZero() || !surface.material.isEmissive ? surface.glow : instance.glow;
    program.Set("Glow", hasPower || instance.glow.IsZero() ? glow : hkvVec3());
    return true;
  });
  Camera fromEverywhere = camera;
  // Moving the sky by the eye cancels the translation in the view, so the camera stays at its
  // centre: with the eye at (500, 2000, 172), a sky point (0, 0, 1000) is drawn as if at (500,
  // 2000, 1172). It comes after the solids, so the depth test keeps it behind them.
  fromEverywhere.viewProjection = camera.viewProjection * hkvMat4(hkvMat3(), camera.eye);
  m_Programs->sky.Use();
  DrawLayer(m_Programs->sky, fromEverywhere, Layer::Sky, [&](const Instance&, const Surface& surface) {
    m_Programs->sky.Set("Glow", surface.glow);
    return true;
  });
}

// Continues on m_Picture with the depth test on and depth writing off, as DrawSurfaces left them.
// Soft shadows multiply: 0.8 under a shadow of 0.5 becomes 0.4. Glass brings colour already
// weighted by its alpha: 0.1 with alpha 0.25 over 0.8 gives 0.1 + 0.6 = 0.7.
void PreviewRenderer::DrawEffects(const Camera& camera)
{
  SetBlend(GL_ZERO, GL_SRC_COLOR);
  DrawLayer(m_Programs->softShadow, camera, Layer::SoftShadow, [](const Instance&, const Surface&) { return true; });
  SetBlend(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  m_Programs->glass.Use();
  m_Programs->glass.SetTexture("Reflections", 5, GL_TEXTURE_CUBE_MAP, m_Reflections);
  DrawLayer(m_Programs->glass, camera, Layer::Glass, [](const Instance&, const Surface&) { return true; });
}

// One blend over the whole picture, with positions from the solid surfaces. Glass wrote none, so
// it is fogged according to what lies behind it. The glows come later and are not covered by this
// blend.
void PreviewRenderer::DrawFog(const Camera& camera)
{
  glDisable(GL_DEPTH_TEST);
  SetBlend(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  const PreviewProgram& program = m_Programs->fog;
  program.Use();
  program.Set("Eye", camera.eye);
  program.Set("FogColor", kFogColor);
  program.Set("FogRange", kFogStart, kFogEnd, kFogMost);
  program.SetTexture("Positions", 0, GL_TEXTURE_2D, m_Geometry.colors[1]);
  DrawWholeTarget();
}

// The depth test is still off from DrawFog, so the shaders receive the positions of the solid
// surfaces instead. Both layers are added to the picture, which makes their order irrelevant.
void PreviewRenderer::DrawGlows(const Camera& camera, bool hasPower)
{
  SetBlend(GL_ONE, GL_ONE);
  const PreviewProgram& shaft = m_Programs->shaft;
  shaft.Use();
  shaft.SetTexture("Positions", 3, GL_TEXTURE_2D, m_Geometry.colors[1]);
  // The far walls are drawn because a camera standing inside a shaft has the near ones behind it.
  // The parameter names from the mesh serve directly as names of shader values.
  DrawLayer(
      shaft, camera, Layer::Shaft,
      [&](const Instance&, const Surface& surface) {
        for (const auto& [name, value] : surface.parameters)
          shaft.Set(name.c_str(), value.x, value.y, value.z, value.w);
        return true;
      },
      true);
  const PreviewProgram& halo = m_Programs->halo;
  halo.Use();
  halo.SetTexture("Positions", 3, GL_TEXTURE_2D, m_Geometry.colors[1]);
  // Returning hasPower leaves the halos out altogether when the power is off.
  DrawLayer(halo, camera, Layer::Halo, [&](const Instance& instance, const Surface&) {
    halo.Set("Glow", instance.glow);
    return hasPower;
  });
}

void PreviewRenderer::Finish(bool hasPower)
{
  // Made at the first call and kept for later renderers, so these must share one size, as Main's
  // do. 1280 by 720 gives 640 by 360, 320 by 180, 160 by 90 and 80 by 45.
  static const PreviewTarget kLevels[] = {{m_Picture.width / 2, m_Picture.height / 2},
                                          {m_Picture.width / 4, m_Picture.height / 4},
                                          {m_Picture.width / 8, m_Picture.height / 8},
                                          {m_Picture.width / 16, m_Picture.height / 16}};
  static const PreviewTarget kHelpers[] = {{m_Picture.width / 2, m_Picture.height / 2},
                                           {m_Picture.width / 4, m_Picture.height / 4},
                                           {m_Picture.width / 8, m_Picture.height / 8},
                                           {m_Picture.width / 16, m_Picture.height / 16}};
  glDisable(GL_BLEND);
  glDisable(GL_DEPTH_TEST);
  const auto draw = [](const PreviewProgram& program, const PreviewTarget& to, unsigned int from) {
    to.Activate();
    program.SetTexture("Source", 0, GL_TEXTURE_2D, from);
    DrawWholeTarget();
  };
  m_Programs->bright.Use();
  draw(m_Programs->bright, kLevels[0], m_Picture.colors[0]);
  m_Programs->blur.Use();
  // Runs from large to small, since a level reads the finished one before it: level 1 goes from
  // the 640 wide level 0 across into its 320 wide helper, then down into itself. Level 0 starts
  // from the bright parts drawn into it above.
  for (size_t i = 0; i < std::size(kLevels); ++i)
  {
    const float stepX = 1.0f / static_cast<float>(kLevels[i].width),
                stepY = 1.0f / static_cast<float>(kLevels[i].height);
    m_Programs->blur.Set("Step", stepX);
    draw(m_Programs->blur, kHelpers[i], kLevels[i > 0 ? i - 1 : 0].colors[0]);
    m_Programs->blur.Set("Step", 0, stepY);
    draw(m_Programs->blur, kLevels[i], kHelpers[i].colors[0]);
  }
  const PreviewProgram& program = m_Programs->finish;
  program.Use();
  for (size_t i = 0; i < std::size(kLevels); ++i)
    program.SetTexture(("Bloom" + std::to_string(i)).c_str(), static_cast<int>(i) + 1, GL_TEXTURE_2D,
                       kLevels[i].colors[0]);
  program.SetTexture("Grading", 6, GL_TEXTURE_3D, m_Grading);
  program.Set("Exposure", hasPower ? 1.0f : 1.7f);
  // m_Picture is being read here, so the result goes into m_Lighting, whose light is no longer
  // needed.
  draw(program, m_Lighting, m_Picture.colors[0]);
}

VImage PreviewRenderer::Draw(const PreviewView& view)
{
  const float yaw = view.yaw / kDegreesPerRadian, pitch = view.pitch / kDegreesPerRadian;
  Camera camera;
  camera.eye = view.eye;
  // Yaw 0 looks along x and yaw 90 along y; a positive pitch lowers z. A view straight up or down
  // must be avoided, as the cross product below would have no length.
  camera.forward = {std::cos(yaw) * std::cos(pitch), std::sin(yaw) * std::cos(pitch), -std::sin(pitch)};
  camera.right = camera.forward.Cross({0, 0, 1}).GetNormalized();
  camera.up = camera.right.Cross(camera.forward);
  const float aspect = static_cast<float>(m_Picture.width) / static_cast<float>(m_Picture.height);
  camera.viewProjection = MakeProjection(view.fieldOfView, aspect, kNear, kFar) *
                          MakeView(camera.eye, camera.right, camera.up, camera.forward);

  DrawGeometry(camera);
  DrawLights(camera, view.hasPower);
  DrawSurfaces(camera, view.hasPower);
  DrawEffects(camera);
  DrawFog(camera);
  DrawGlows(camera, view.hasPower);
  Finish(view.hasPower);

  VImage image{m_Picture.width, m_Picture.height, {}};
  image.pixels.resize(static_cast<size_t>(image.width * image.height) * 3);
  m_Lighting.Activate();
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  for (int row = 0; row < image.height; ++row)  // OpenGL begins at the bottom
    glReadPixels(0, image.height - 1 - row, image.width, 1, GL_RGB, GL_UNSIGNED_BYTE,
                 &image.pixels[static_cast<size_t>(row * image.width) * 3]);
  return image;
}

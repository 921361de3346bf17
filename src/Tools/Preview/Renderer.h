/*
 * Declares the renderer that keeps a loaded scene on the graphics card and draws any number of
 * views of it. Construction loads the models, textures and programs, so PreviewDevice must be
 * initialized before. Models own the surfaces, and instances place them in the world. Draw then
 * passes a camera through the private steps, which share the three targets at the end of the
 * class.
 */
#pragma once

#include "Engine/Base/Bounds.h"
#include "Engine/Render/ImageFile.h"
#include "Tools/Preview/Graphics.h"
#include "Tools/Preview/Scene.h"

struct PreviewView
{
  const char* name;  // of the picture's file
  const char* zone;
  hkvVec3 eye;
  float yaw;
  float pitch;  // positive looks down
  float fieldOfView = 75;
  bool hasPower = true;
};

// Draws a zone as the game will: lights gathered from normals and distances, then the surfaces with their baked light.
class PreviewRenderer
{
public:
  PreviewRenderer(const std::string& dataFolder, const std::string& zone, int width, int height);
  ~PreviewRenderer();
  VImage Draw(const PreviewView& view);

private:
  struct Surface
  {
    unsigned int firstIndex;
    int indexCount;
    PreviewMaterial material;
    unsigned int diffuse, normal, gloss;
    // 2 is glass and 4 is cut out by its texture; any value but 0 is drawn from both sides, except
    // for shafts.
    int transparency;
    hkvVec3 glow;
    float farDistance;
    std::map<std::string, hkvVec4> parameters;
    bool isSky;
  };
  struct Model
  {
    unsigned int vertexArray;
    std::vector<Surface> surfaces;
    hkvAlignedBBox box;
  };
  struct Instance
  {
    // Points into m_Models, whose map keeps its elements in place while others are added.
    const Model* model;
    hkvMat4 world;
    unsigned int lightmap;  // 0 for none
    hkvVec3 glow;           // of a lamp
    hkvVec3 ambient;
  };
  struct Camera
  {
    hkvVec3 eye, right, up, forward;
    hkvMat4 viewProjection;
  };
  enum class Layer
  {
    Solid,
    SoftShadow,
    Glass,
    Shaft,
    Halo,
    Sky
  };

  const Model* LoadModel(const std::string& name);
  static Layer GetLayer(const Surface& surface);
  template <typename Prepare>
  void DrawLayer(const PreviewProgram& program, const Camera& camera, Layer layer, Prepare prepare,
                 bool farSides = false);
  void DrawGeometry(const Camera& camera);
  void DrawLights(const Camera& camera, bool hasPower);
  unsigned int DrawShadow(const PreviewLight& light, hkvMat4& matrix);
  void DrawSurfaces(const Camera& camera, bool hasPower);
  void DrawEffects(const Camera& camera);
  void DrawFog(const Camera& camera);
  void DrawGlows(const Camera& camera, bool hasPower);
  void Finish(bool hasPower);

  std::string m_DataFolder;
  PreviewScene m_Scene;
  PreviewMaterials m_Materials;
  PreviewTextures m_Textures;
  std::map<std::string, Model> m_Models;
  std::vector<Instance> m_Instances;
  // From the zone's solid model.
  hkvAlignedBBox m_Room;
  unsigned int m_Reflections;
  unsigned int m_Grading;
  struct Programs;
  std::unique_ptr<Programs> m_Programs;
  // Has normals, positions and the depth that m_Picture shares, so it must come first.
  PreviewTarget m_Geometry;
  // Holds the summed light, and after Finish the final picture.
  PreviewTarget m_Lighting;
  PreviewTarget m_Picture;
};

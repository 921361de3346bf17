/*
 * Holds the GLSL stages of a deferred renderer. kGeometry stores a normal with its highlight
 * exponent and a world position for each pixel; kLight turns both into light, with the highlight
 * in alpha, and dims it by the distances from kCaster. kComposition draws the surfaces again and
 * fetches that light by pixel coordinates. A position's w is 1 where a surface was drawn, so its
 * target must start at 0 for the later stages to recognize an empty pixel.
 */
#include "Tools/Preview/Shaders.h"

namespace PreviewShaders
{
// Needs no vertex buffer, just a draw of three vertices. They land at (-1, -1), (3, -1) and (-1,
// 3), one triangle over the whole target, and place runs from 0 to 1 across the visible part.
const char* const kWholeTarget = R"(#version 330 core
out vec2 place;
void main()
{
  place = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
  gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0);
})";

// mat3(World) keeps normals perpendicular only under rotation and even scaling. The invariant
// position gives equal depths in different programs with this stage, so that one pass can match
// the depth of another.
const char* const kSurface = R"(#version 330 core
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec3 vertexNormal;
layout(location = 2) in vec4 vertexTangent;
layout(location = 3) in vec2 vertexTexCoord;
layout(location = 4) in vec2 vertexLightCoord;
uniform mat4 World, ViewProjection;
out vec3 position, normal;
out vec4 tangent;
out vec2 texCoord, lightCoord;
invariant gl_Position;
void main()
{
  position = (World * vec4(vertexPosition, 1.0)).xyz;
  normal = mat3(World) * vertexNormal;
  tangent = vec4(mat3(World) * vertexTangent.xyz, vertexTangent.w);
  texCoord = vertexTexCoord;
  lightCoord = vertexLightCoord;
  gl_Position = ViewProjection * vec4(position, 1.0);
})";

// The corners of a quad share one position and are told apart by their texture coordinates;
// tangent.x carries the radius. With a radius of 10, the corner at (1, 0) moves 10 along
// CameraRight and -10 along CameraUp, so the quad faces the camera.
const char* const kHalo = R"(#version 330 core
layout(location = 0) in vec3 vertexPosition;
layout(location = 2) in vec4 vertexTangent;
layout(location = 3) in vec2 vertexTexCoord;
uniform mat4 World, ViewProjection;
uniform vec4 CameraRight, CameraUp;
out vec3 center;
out vec2 texCoord;
out float radius;
void main()
{
  center = (World * vec4(vertexPosition, 1.0)).xyz;
  radius = vertexTangent.x;
  texCoord = vertexTexCoord;
  vec2 corner = (vertexTexCoord * 2.0 - 1.0) * radius;
  gl_Position = ViewProjection * vec4(center + CameraRight.xyz * corner.x + CameraUp.xyz * corner.y, 1.0);
})";

// Red times alpha yields the slope's x from whichever of the two channels holds it, as long as the
// other is 1. The third component follows from the unit length, and max keeps rounding from
// producing the root of a negative number. Cut-out surfaces turn their normal towards the eye, so
// that both sides are lit.
const char* const kGeometry = R"(#version 330 core
in vec3 position, normal;
in vec4 tangent;
in vec2 texCoord;
uniform sampler2D Diffuse, NormalMap;
uniform vec4 Eye, Material, CutOut;
layout(location = 0) out vec4 normalOut;
layout(location = 1) out vec4 positionOut;
void main()
{
  if (CutOut.x > 0.0 && texture(Diffuse, texCoord).a < CutOut.x)
    discard;
  vec4 stored = texture(NormalMap, texCoord);
  vec2 slope = vec2(stored.r * stored.a, stored.g) * 2.0 - 1.0;
  vec3 up = normalize(normal), right = normalize(tangent.xyz);
  vec3 n = slope.x * right + slope.y * cross(up, right) * tangent.w + sqrt(max(0.0, 1.0 - dot(slope, slope))) * up;
  if (CutOut.x > 0.0 && dot(n, position - Eye.xyz) > 0.0)
    n = -n;
  normalOut = vec4(normalize(n), Material.y);
  positionOut = vec4(position, 1.0);
})";

// Writes the distance as a share of the light's radius, which is the measure that kLight compares
// with. The alpha test must match the one in kGeometry, or holes would cast shadows.
const char* const kCaster = R"(#version 330 core
in vec3 position;
in vec2 texCoord;
uniform sampler2D Diffuse;
uniform vec4 Light, CutOut;
out vec4 distanceOut;
void main()
{
  if (CutOut.x > 0.0 && texture(Diffuse, texCoord).a < CutOut.x)
    discard;
  distanceOut = vec4(length(position - Light.xyz) / Light.w);
})";

// Blurs along one line, so a blur in both directions takes two passes with different steps. The
// weights add up to 1 (0.227 + 2 * 0.3865), which keeps the brightness.
const char* const kBlur = R"(#version 330 core
in vec2 place;
uniform sampler2D Source;
uniform vec4 Step;
out vec4 color;
void main()
{
  const float weights[5] = float[](0.2270270, 0.1945946, 0.1216216, 0.0540541, 0.0162162);
  color = texture(Source, place) * weights[0];
  for (int i = 1; i < 5; ++i)
    color += (texture(Source, place + Step.xy * float(i)) + texture(Source, place - Step.xy * float(i))) * weights[i];
})";

// Light.w: radius; Cone: cosine of the border, kind (0 point, 1 spot, 2 directional), 1 with shadow
const char* const kLight = R"(#version 330 core
in vec2 place;
uniform sampler2D Normals, Positions, Shadow;
uniform vec4 Eye, Light, Direction, Color, Cone;
uniform mat4 ShadowMatrix;
out vec4 color;
void main()
{
  vec4 surface = texture(Normals, place), position = texture(Positions, place);
  if (position.w == 0.0)
    discard;
  vec3 toLight = -Direction.xyz;
  float reach = 1.0;
  if (Cone.y < 1.5)
  {
    toLight = Light.xyz - position.xyz;
    float distance = length(toLight);
    toLight /= distance;
    reach = clamp(1.0 - distance / Light.w, 0.0, 1.0);
    reach *= reach;
    if (Cone.y > 0.5)
      reach *= clamp((dot(-toLight, Direction.xyz) - Cone.x) / (1.0 - Cone.x) * (Cone.z > 0.5 ? 2.5 : 1.0), 0.0, 1.0);
    if (Cone.z > 0.5 && reach > 0.0)
    {
      vec4 inShadow = ShadowMatrix * vec4(position.xyz, 1.0);
      float nearest = texture(Shadow, inShadow.xy / inShadow.w * 0.5 + 0.5).r;
      reach *= clamp(exp(Light.w * 0.35 * (nearest - (distance - 3.5) / Light.w)), 0.0, 1.0);
    }
  }
  reach *= max(dot(surface.xyz, toLight), 0.0);
  vec3 between = normalize(toLight + normalize(Eye.xyz - position.xyz));
  float highlight = pow(max(dot(surface.xyz, between), 0.0), max(surface.w, 1.0));
  color = vec4(Color.rgb * reach, dot(Color.rgb, vec3(0.299, 0.587, 0.114)) * reach * highlight);
})";

// Material: multiplier, exponent, reflection, metal. Baked light: lamps in rgb, night in alpha
const char* const kComposition = R"(#version 330 core
in vec3 position, normal;
in vec2 texCoord, lightCoord;
uniform sampler2D Diffuse, Gloss, Lighting, Normals, BakedLight;
uniform samplerCube Reflections;
uniform vec4 Eye, Material, CutOut, Glow, Ambient, TargetSize, RoomLow, RoomHigh, Power;
out vec4 color;
vec3 getMirrored(vec3 direction)  // on the walls of the room, not infinitely far
{
  vec3 toWalls = max((RoomHigh.xyz - position) / direction, (RoomLow.xyz - position) / direction);
  vec3 probe = vec3((RoomLow.xy + RoomHigh.xy) * 0.5, 200.0);
  return position + direction * max(min(min(toWalls.x, toWalls.y), toWalls.z), 0.0) - probe;
}
void main()
{
  vec4 base = texture(Diffuse, texCoord, -0.4);
  if (CutOut.x > 0.0 && base.a < CutOut.x)
    discard;
  vec2 place = gl_FragCoord.xy / TargetSize.xy;
  vec4 light = texture(Lighting, place), baked = texture(BakedLight, lightCoord);
  vec3 ambient = Ambient.w > 0.5 ? baked.rgb * baked.rgb * 2.0 * Power.x + vec3(0.42, 0.92, 2.1) * baked.a * baked.a * 2.0 * Power.y : Ambient.rgb;
  float gloss = texture(Gloss, texCoord).r;
  vec3 hue = light.rgb / max(dot(light.rgb, vec3(0.299, 0.587, 0.114)), 0.001);
  vec3 mirrored = mix(vec3(1.0), base.rgb * 1.6, Material.w);
  color.rgb = base.rgb * (light.rgb + ambient) * (1.0 - 0.55 * Material.w) + mirrored * hue * min(light.a, 3.0) * Material.x * gloss + base.rgb * Glow.rgb;

  vec3 view = normalize(position - Eye.xyz), n = texture(Normals, place).xyz;
  float rim = pow(1.0 - max(dot(-view, n), 0.0), 4.0);
  float strength = mix(0.05 + 0.75 * rim, 0.75 + 0.25 * rim, Material.w) * Material.z * gloss;
  color.rgb += mirrored * textureLod(Reflections, getMirrored(reflect(view, n)), 1.5).rgb * strength;
  color.a = 1.0;
})";

// Takes no light at all: Glow multiplies the texture here, so a Glow of 0 gives black, while
// kComposition adds it to the lit color.
const char* const kSky = R"(#version 330 core
in vec2 texCoord;
uniform sampler2D Diffuse;
uniform vec4 Glow, CutOut;
out vec4 color;
void main()
{
  vec4 base = texture(Diffuse, texCoord);
  if (CutOut.x > 0.0 && base.a < CutOut.x)
    discard;
  color = vec4(base.rgb * Glow.rgb, 1.0);
})";

// Alpha is fixed at 1, so the effect on the picture depends on the blend state of the draw and not
// on the texture's alpha.
const char* const kSoftShadow = R"(#version 330 core
in vec2 texCoord;
uniform sampler2D Diffuse;
out vec4 color;
void main() { color = vec4(texture(Diffuse, texCoord).rgb, 1.0); })";

// After the flip, dot(view, n) runs from -1 when seen head-on to 0 at a grazing angle. The
// reflection's weight thus grows from 0.13 to 0.93.
const char* const kGlass = R"(#version 330 core
in vec3 position, normal;
in vec2 texCoord;
uniform sampler2D Diffuse;
uniform samplerCube Reflections;
uniform vec4 Eye, RoomLow, RoomHigh;
out vec4 color;
void main()
{
  vec3 view = normalize(position - Eye.xyz), n = normalize(normal);
  if (dot(n, view) > 0.0)
    n = -n;
  float rim = pow(1.0 + dot(view, n), 4.0);
  vec4 base = texture(Diffuse, texCoord);
  color = vec4(textureLod(Reflections, reflect(view, n), 0.5).rgb * (0.13 + 0.8 * rim) + base.rgb * base.a * 0.02, base.a);
})";

// Clips the view ray against six planes that face outwards: a plane faced head-on moves the start,
// the others move the end. The ray starts 250 from the eye and stops at the surface behind. The
// first four planes are the sides, where the light fades over the last 70 units, which needs
// normals of unit length. With a ShaftColor.w of 1, a path of 900 gives an amount of 0.63.
const char* const kShaft = R"(#version 330 core
in vec3 position;
uniform sampler2D Positions;
uniform vec4 Eye, TargetSize, ShaftColor, ShaftPlane0, ShaftPlane1, ShaftPlane2, ShaftPlane3, ShaftPlane4, ShaftPlane5;
out vec4 color;
void main()
{
  vec4 planes[6] = vec4[](ShaftPlane0, ShaftPlane1, ShaftPlane2, ShaftPlane3, ShaftPlane4, ShaftPlane5);
  vec3 view = normalize(position - Eye.xyz);
  vec4 behind = texture(Positions, gl_FragCoord.xy / TargetSize.xy);
  float from = 250.0, to = behind.w > 0.0 ? length(behind.xyz - Eye.xyz) : 1e5;
  for (int i = 0; i < 6; ++i)
  {
    float facing = dot(planes[i].xyz, view), crossing = -dot(planes[i], vec4(Eye.xyz, 1.0)) / facing;
    if (facing < 0.0)
      from = max(from, crossing);
    else
      to = min(to, crossing);
  }
  if (to <= from)
    discard;
  vec4 middle = vec4(Eye.xyz + view * (from + to) * 0.5, 1.0);
  float toSide = -max(max(dot(planes[0], middle), dot(planes[1], middle)), max(dot(planes[2], middle), dot(planes[3], middle)));
  float amount = 1.0 - exp(-ShaftColor.w * (to - from) / 900.0);
  color = vec4(ShaftColor.rgb * amount * smoothstep(0.0, 70.0, toSide) * 1.6 * (0.35 + 0.65 * clamp(middle.z / 700.0, 0.0, 1.0)), 0.0);
})";

// Fades the halo where a surface comes in front of its center, instead of cutting it off at a hard
// edge. With a radius of 50, a surface 15 nearer than the center leaves half of it, and one 30
// nearer leaves nothing.
const char* const kGlow = R"(#version 330 core
in vec3 center;
in vec2 texCoord;
in float radius;
uniform sampler2D Diffuse, Positions;
uniform vec4 Eye, TargetSize, Glow;
out vec4 color;
void main()
{
  vec4 behind = texture(Positions, gl_FragCoord.xy / TargetSize.xy);
  float space = (behind.w > 0.0 ? length(behind.xyz - Eye.xyz) : 1e5) - length(center - Eye.xyz);
  color = vec4(texture(Diffuse, texCoord).rgb * Glow.rgb * 0.07 * clamp(space / (0.6 * radius) + 1.0, 0.0, 1.0), 0.0);
})";

// Empty pixels count as distance 0 and so stay free of fog if the range starts at 0 or beyond. The
// curve rises fast and levels out: halfway through the range, the fog has 0.75 of its full
// strength FogRange.z.
const char* const kFog = R"(#version 330 core
in vec2 place;
uniform sampler2D Positions;
uniform vec4 Eye, FogColor, FogRange;
out vec4 color;
void main()
{
  vec4 position = texture(Positions, place);
  float distance = position.w > 0.0 ? length(position.xyz - Eye.xyz) : 0.0;
  float amount = clamp((distance - FogRange.x) / (FogRange.y - FogRange.x), 0.0, 1.0);
  color = vec4(FogColor.rgb, FogRange.z * amount * (2.0 - amount));
})";

// The cap of 6 keeps single extreme pixels from dominating the blurred picture. Brightness counts
// from 0.35 and fully from 1.25, so 0.8 passes at half strength.
const char* const kBright = R"(#version 330 core
in vec2 place;
uniform sampler2D Source;
out vec4 color;
void main()
{
  vec3 light = min(texture(Source, place).rgb, vec3(6.0));
  color = vec4(light * clamp((dot(light, vec3(0.299, 0.587, 0.114)) - 0.35) / 0.9, 0.0, 1.0), 1.0);
})";

// With an exposure of 1, light of 4 reaches white and light of 1 is encoded as about 0.53. The
// last line maps 0 and 1 to the centers of the first and last texel, so the grading table must
// have 32 steps on each axis.
const char* const kFinish = R"(#version 330 core
in vec2 place;
uniform sampler2D Source, Bloom0, Bloom1, Bloom2, Bloom3;
uniform sampler3D Grading;
uniform vec4 Exposure;
out vec4 color;
void main()
{
  vec3 light = texture(Source, place).rgb + texture(Bloom0, place).rgb * 0.10 + texture(Bloom1, place).rgb * 0.10 +
               texture(Bloom2, place).rgb * 0.09 + texture(Bloom3, place).rgb * 0.08;
  vec3 encoded = pow(clamp(light * Exposure.x / 4.0, 0.0, 1.0), vec3(1.0 / 2.2));
  color = vec4(texture(Grading, encoded * (31.0 / 32.0) + 0.5 / 32.0).rgb, 1.0);
})";
}

#pragma once

#include "Engine/Base/Math/Vector.h"

#include <optional>
#include <string>
#include <string_view>

enum class HairStyle
{
  Bald,
  Swept,
  Short,
  Crop,
  Bun
};

// A line with a colour in a person's file: a garment, or skin, eyes and hair.
struct Feature
{
  bool isPresent = false;
  hkvVec3 color{0.2f, 0.2f, 0.2f};  // linear
  explicit operator bool() const { return isPresent; }
};

// The description of one character; docs/cast.md explains the file. Lengths are cm, the other numbers are
// factors.
struct Person
{
  std::string name;
  std::string proxyName;           // name of a second, coarse model that emits particles; "" for none
  float headTextureSize = 512.0f;  // texels, at the finest level of detail
  float bodyTextureSize = 512.0f;
  float capsuleWidth = 40.0f;

  // Build
  float girth = 1.0f, shoulder = 1.0f, hip = 1.0f, waist = 1.0f;
  float belly = 0.0f, bust = 0.0f;
  float claws = 0.0f;  // length beyond the finger tips

  // Face
  float faceLength = 1.0f, faceWidth = 1.0f, jaw = 1.0f, chin = 1.0f, brow = 1.0f, cheek = 1.0f;
  float nose = 1.0f, noseWidth = 1.0f, lips = 1.0f, eyeSize = 1.0f, earSize = 1.0f;
  float earPoint = 0.0f;  // length of pointed ears
  float age = 0.3f, stubble = 0.0f, moustache = 0.0f;
  float softness = 0.0f;  // 0 to 1; 1 gives a slim neck, slim hands and fine brows
  float smile = 0.035f;   // curvature of the mouth
  float lids = 0.5f;      // how far the eyes are open
  float fangs = 0.0f;

  Feature skin, mouth, eyes, hair;
  HairStyle hairStyle = HairStyle::Bald;
  float hairLength = 1.0f;
  float knotHeight = 177.6f;

  // Clothes
  Feature shirt, vest, trousers, shoes, jacket, coat, lining, cape, apron;
  float sleeveEnd = 69.0f;  // along the arm, from the middle of the chest
  float trouserWidth = 1.0f;
  float tornAt = 0.0f;  // height at which the trousers end in rags; 0 if they are whole
  float bootHeight = 14.0f;
  float jacketHem = 84.0f, jacketOpening = 122.0f;
  float coatHem = 36.0f, coatFlare = 1.0f, collarHeight = 9.0f;
  float apronHem = 58.0f;

  // Accessories and armour
  Feature tie, cravat, scarf, belt, pouches, gloves, epaulettes, badge, frogging, windingKey;
  Feature plates, harness;
  Feature cap, flatCap, pillbox, topHat, helmet, visor, plume, loupe;
  Feature bronze;  // the whole figure is cast in this metal, and its livery is enamelled
};

// Returns the person, or nothing after a warning that names the file and the line.
std::optional<Person> ParsePerson(std::string_view text, const std::string& fileName);

/*
 * Turns the declaration of a pass, under one technique configuration, into GLSL and linked
 * programs. The constructor picks the constants and samplers whose conditions hold and gives them
 * registers and texture units. GetProgram compiles on demand, with separate slots for programs
 * with and without a pixel stage: DeclareInputs writes the uniforms, and FindInputs looks them up
 * after linking. Both must build the same names, prefixes included. Conditions and counts are
 * evaluated again while compiling, so m_Config must stay as the constructor left it.
 */
#include "Engine/Render/Shaders/ShaderVariant.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/Device/Graphics.h"

#include <algorithm>
#include <charconv>

namespace
{
constexpr int kStageUnits = 16;  // textures that a stage can read
constexpr int kMaxRegisters = 1024;

constexpr const char* kSamplerTypes[] = {"sampler2D", "sampler3D", "samplerCube"};

// Prefixes of the uniforms' names. They differ because both stages may declare a constant of the same name.
constexpr const char* kStagePrefixes[] = {"Vertex_", ""};

// Takes TAG or TAG=value, with an optional "!" that negates the whole: with the tag A=1, "!A=2"
// holds, and it also holds without a tag A.
bool Holds(const VShaderCondition& condition, const VTechniqueConfig& config)
{
  std::string_view text = condition.text;
  if (text.empty())
    return true;
  const bool isNegated = text.starts_with('!');
  text.remove_prefix(isNegated ? 1 : 0);
  const size_t equals = text.find('=');
  const bool isIncluded = config.HasInclusionTag(text.substr(0, equals));
  const bool isValue =
      equals == std::string_view::npos || config.GetTagValue(text.substr(0, equals)) == text.substr(equals + 1);
  return (isIncluded && isValue) != isNegated;
}

// Reads a number, or the value of the tag with this name. Returns 1 without the tag.
int GetCount(const VString& text, const VTechniqueConfig& config)
{
  const bool isNumber = !text.IsEmpty() && text[0] >= '0' && text[0] <= '9';
  const std::string_view digits = isNumber ? text.View() : config.GetTagValue(text);
  int count = 1;
  // If the text isn't a number, or is too large for an int, from_chars leaves count at 1. The
  // clamp also turns 0 into 1, as GLSL has no empty arrays.
  std::from_chars(digits.data(), digits.data() + digits.size(), count);
  return std::clamp(count, 1, kMaxRegisters);
}

// Serves for the size in a declaration and for the index of an element. An array of one stays an
// array, "[1]", so that code can index it.
VString GetArrayText(bool isArray, int count)
{
  return isArray ? FormatString("[%i]", count) : VString();
}

void AppendDefines(std::string& text, const VTechniqueConfig& config)
{
  for (const VString& tag : config.GetInclusionTags())
  {
    const size_t equals = std::min(tag.View().find('='), tag.View().size());
    text += "#define ";
    text += tag.View().substr(0, equals);
    text += ' ';
    text += equals < tag.View().size() ? tag.View().substr(equals + 1) : "1";
    text += '\n';
  }
}

// Indexed by attribute location, not by position in kVertexStreams. The assertion compares only
// the counts, so a new stream needs the next free location and its type at that index.
constexpr const char* kAttributeTypes[] = {"vec3", "vec3", "vec2", "vec4", "uvec4", "vec4", "vec2", "vec4", "float"};
static_assert(std::size(kAttributeTypes) == std::size(kVertexStreams));

void AppendAttributes(std::string& text)
{
  for (const VVertexStreamInfo& stream : kVertexStreams)
    text +=
        FormatString("layout(location=%i) in %s %s;\n", stream.location, kAttributeTypes[stream.location], stream.name);
}

// A pixel constant that changes with every draw. On a GPU it is a plain uniform. Software drivers copy the pixel
// stage's state whenever it changes, so there the vertex stage passes the value on as an output.
struct ObjectValue
{
  const char* name;
  const char* uniform;
  VString array;  // "[6]"
};

// Lets the pixel code read a constant X in both cases. On a GPU, both stages declare the uniform
// Object_X, and the pixel stage maps X to it. On a software driver, the vertex stage has the
// uniform and an output Flat_X, and the pixel stage maps X to that input. Being flat, it arrives
// without interpolation.
std::string DeclareObjectValue(VShaderStage stage, const ObjectValue& value)
{
  const char* array = value.array.AsChar();
  if (!VGraphics::IsSoftware())
  {
    const VString alias =
        stage == VShaderStage::Pixel ? FormatString("#define %s %s\n", value.name, value.uniform) : "";
    return FormatString("uniform vec4 %s%s;\n%s", value.uniform, array, alias.AsChar()).AsChar();
  }
  if (stage == VShaderStage::Pixel)
    return FormatString("flat in vec4 Flat_%s%s;\n#define %s Flat_%s\n", value.name, array, value.name, value.name)
        .AsChar();
  return FormatString("uniform vec4 %s%s;\nflat out vec4 Flat_%s%s;\n", value.uniform, array, value.name, array)
      .AsChar();
}
}

VShaderVariant::VShaderVariant(const VShaderLibraryText& library, const VTechniqueDeclaration& technique,
                               const VPassDeclaration& pass, const VTechniqueConfig& config)
    : m_Library(library),
      m_Technique(technique),
      m_Pass(pass),
      m_Config(config)
{
  // Must come before AddConstants and AddSamplers, whose conditions and counts may refer to the
  // pass's own defines.
  m_Config.AddInclusionTags(pass.defines);
  VShaderConstantTable tables[kShaderStageCount];
  AddConstants(tables);
  AddSamplers(tables);
  for (int stage = 0; stage < kShaderStageCount; ++stage)
    m_Tables[stage] = std::make_shared<VShaderConstantTable>(std::move(tables[stage]));
}

// Packs each stage's constants into consecutive registers in declaration order: a single one, an
// array of 4 and another single one start at 0, 1 and 5. If several declarations in a stage share
// a name, the first whose condition holds and that fits wins. One that would exceed the register
// limit is left out, but a later, smaller one may still fit.
void VShaderVariant::AddConstants(VShaderConstantTable (&tables)[kShaderStageCount])
{
  for (const VConstantDeclaration& constant : m_Pass.inputs.constants)
  {
    VShaderConstantTable& table = tables[static_cast<int>(constant.stage)];
    const int count = GetCount(constant.count, m_Config);
    if (!Holds(constant.condition, m_Config) || table.FindByName(constant.name) >= 0 ||
        table.registerCount + count > kMaxRegisters)
      continue;
    const bool isArray = !constant.count.IsEmpty();
    table.constants.push_back(
        {constant.name, table.registerCount, count, isArray, constant.defaults, constant.isPerObject});
    table.registerCount += count;
  }
}

void VShaderVariant::AddSamplers(VShaderConstantTable (&tables)[kShaderStageCount])
{
  for (const VSamplerDeclaration& sampler : m_Pass.inputs.samplers)
  {
    const auto stage = static_cast<size_t>(sampler.stage);
    const int count = GetCount(sampler.count, m_Config);
    const auto isSame = [&](const DeclaredSampler& other) { return other.declaration->name == sampler.name; };
    if (!Holds(sampler.condition, m_Config) || std::ranges::any_of(m_DeclaredSamplers[stage], isSame))
      continue;
    // Kept whole for DeclareInputs, since GLSL declares an array once. The loop below adds an
    // entry for each element instead: an array Shadow of 3 gives "Shadow[0]" to "Shadow[2]". The
    // lists must grow together, because the position in them also determines the texture unit.
    m_DeclaredSamplers[stage].push_back({&sampler, count});
    for (int i = 0; i < count && m_Samplers[stage].size() < kStageUnits; ++i)
    {
      tables[stage].samplers.push_back(sampler.name + GetArrayText(!sampler.count.IsEmpty(), i));
      m_Samplers[stage].push_back({sampler.kind, static_cast<uint8_t>(sampler.index), nullptr, sampler.state});
      m_SamplerTypes[stage].push_back(sampler.textureType);
    }
  }
}

std::string VShaderVariant::DeclareInputs(VShaderStage stage, bool hasPixelStage) const
{
  const bool isVertexStage = stage == VShaderStage::Vertex;
  std::string text = isVertexStage ? "#define VERTEX_STAGE 1\n" : "#define PIXEL_STAGE 1\n";
  AppendDefines(text, m_Config);
  if (VGraphics::IsSoftware())
    text += "#define SOFTWARE_DRIVER 1\n";
  text += kViewBlockText;
  std::string ending;  // code at the end of the vertex stage
  // Runs with the same values for both stages, so that the vertex outputs match the pixel inputs.
  // The ending collects assignments such as "Flat_FadeAlpha=FadeAlpha;".
  const auto addObjectValue = [&](const ObjectValue& value) {
    text += DeclareObjectValue(stage, value);
    ending += FormatString("Flat_%s=%s;", value.name, value.uniform).AsChar();
  };

  if (isVertexStage)
  {
    AppendAttributes(text);
    text += "uniform mat4 World;\n";
  }
  addObjectValue({"FadeAlpha", "FadeAlpha", {}});
  if (m_Pass.hasLightGrid)
    addObjectValue({"LightGridColors", "LightGridColors", "[6]"});
  for (const VShaderConstantTable::Constant& constant : GetTable(VShaderStage::Pixel)->constants)
    if (constant.isPerObject)
      addObjectValue({constant.name.AsChar(), FormatString("Object_%s", constant.name.AsChar()).AsChar(),
                      GetArrayText(constant.isArray, constant.registerCount)});
  // Without a pixel stage nothing reads the flat outputs, so they needn't be written.
  if (isVertexStage && hasPixelStage && VGraphics::IsSoftware())
    text += "#define VERTEX_END " + ending + "\n";

  const auto declare = [&](VShaderStage owner, const char* type, const VString& name, const VString& array) {
    const char* prefix = kStagePrefixes[static_cast<int>(owner)];
    text += FormatString("uniform %s %s%s%s;\n", type, prefix, name.AsChar(), array.AsChar());
    if (*prefix)
      text += FormatString("#define %s %s%s\n", name.AsChar(), prefix, name.AsChar());
  };
  for (const VShaderConstantTable::Constant& constant : GetTable(stage)->constants)
    if (!constant.isPerObject)
      declare(stage, "vec4", constant.name, GetArrayText(constant.isArray, constant.registerCount));
  // The pixel stage declares the vertex stage's uniform again, as Vertex_X for a constant X.
  // Linking makes the two one, so a single value serves both stages and takes no pixel register.
  for (const VConstantDeclaration& constant : m_Pass.inputs.constants)
    if (!isVertexStage && constant.isInBothStages && Holds(constant.condition, m_Config))
      declare(VShaderStage::Vertex, "vec4", constant.name,
              GetArrayText(!constant.count.IsEmpty(), GetCount(constant.count, m_Config)));
  for (const auto& [sampler, count] : m_DeclaredSamplers[static_cast<int>(stage)])
    declare(stage, kSamplerTypes[static_cast<int>(sampler->textureType)], sampler->name,
            GetArrayText(!sampler->count.IsEmpty(), count));
  return text;
}

// Compiles at the first request, and again once a new context has replaced the program's own. A
// failure is remembered for the current generation, so a broken shader isn't compiled and reported
// at every request. Returns null after a failure or while graphics isn't ready.
VPassProgram* VShaderVariant::GetProgram(bool hasPixelStage) const
{
  Slot& slot = m_Programs[hasPixelStage];
  if (slot.program && slot.program->program->IsAlive())
    return slot.program.get();
  if (slot.failedGeneration == VGraphics::GetGeneration() || !VGraphics::IsReady())
    return nullptr;
  slot.program = Compile(hasPixelStage);
  slot.failedGeneration = slot.program ? -1 : VGraphics::GetGeneration();
  return slot.program.get();
}

std::unique_ptr<VPassProgram> VShaderVariant::Compile(bool hasPixelStage) const
{
  constexpr VShaderText kNoPixels{"void main(){}", "(no pixel stage)"};
  std::string declarations[kShaderStageCount];
  std::vector<VShaderText> texts[kShaderStageCount];
  const VString names[kShaderStageCount] = {m_Pass.vertexCode, m_Pass.pixelCode};
  for (int stage = 0; stage < (hasPixelStage ? 2 : 1); ++stage)
  {
    declarations[stage] = DeclareInputs(static_cast<VShaderStage>(stage), hasPixelStage);
    // The declarations go first because their macros affect only the code after them. The common
    // blocks follow, so that the stage's code can use them.
    texts[stage].push_back({declarations[stage], "(declarations)"});
    for (const VCodeBlock& block : m_Library.code)
      if (block.name == "common")
        texts[stage].push_back({block.text, block.file.AsChar(), block.firstLine});
    // The pixel code is looked up only if that stage is wanted, so a depth-only program doesn't
    // need any.
    const VCodeBlock* code = m_Library.FindCode(names[stage]);
    if (!code)
    {
      VisError_cl::Warning("%s:%i: there is no code \"%s\"", m_Pass.file.AsChar(), m_Pass.line, names[stage].AsChar());
      return nullptr;
    }
    texts[stage].push_back({code->text, code->file.AsChar(), code->firstLine});
  }
  if (!hasPixelStage)
    texts[1].push_back(kNoPixels);

  auto program = std::make_unique<VPassProgram>();
  const VString name = FormatString("%s (%s)", m_Technique.name.AsChar(), m_Config.GetText().AsChar());
  program->program = VShaderProgram::Create(name.AsChar(), texts[0], texts[1]);
  if (!program->program)
    return nullptr;
  FindInputs(*program);
  return program;
}

void VShaderVariant::FindInputs(VPassProgram& program) const
{
  // glUniform1i below changes the program in use, so this one must be current.
  program.program->Use();
  const auto find = [&](const char* prefix, const VString& name) {
    return program.program->FindUniform((VString(prefix) + name).AsChar());
  };
  for (int stage = 0; stage < kShaderStageCount; ++stage)
  {
    const VShaderConstantTable& table = *m_Tables[stage];
    for (const VShaderConstantTable::Constant& constant : table.constants)
    {
      // The location is -1 if the linked program doesn't use the constant. It then gets no entry
      // but keeps its registers, so the numbering is the same for both kinds of program.
      const int location = find(constant.isPerObject ? "Object_" : kStagePrefixes[stage], constant.name);
      if (location >= 0)
        program.constants[stage].push_back({location, constant.firstRegister, constant.registerCount});
    }
    program.sentValues[stage].resize(static_cast<size_t>(table.registerCount) * 4);
    for (size_t i = 0; i < table.samplers.size(); ++i)
    {
      const int location = find(kStagePrefixes[stage], table.samplers[i]);
      if (location < 0)
        continue;
      // Pixel samplers take units 0 to 15 and vertex samplers 16 to 31, so vertex sampler 2 reads
      // unit 18. The program stores this, so setting it once after linking is enough.
      glUniform1i(location, stage == 0 ? kStageUnits + static_cast<int>(i) : static_cast<int>(i));
      program.usedSamplers[stage] |= 1u << i;
    }
  }
  program.world.location = find("", "World");
  program.fadeAlpha.location = find("", "FadeAlpha");
  program.lightGrid.location = find("", "LightGridColors");
  const GLuint handle = program.program->GetHandle();
  // Unused attributes have no location after linking, so the mask holds just those that the
  // program reads, not all that AppendAttributes declares.
  for (const VVertexStreamInfo& stream : kVertexStreams)
    if (glGetAttribLocation(handle, stream.name) >= 0)
      program.streamMask |= stream.mask;
  const GLuint block = glGetUniformBlockIndex(handle, kViewBlockName);
  // GLSL 3.30 can't state a block's binding in the shader, so it is set here.
  if (block != GL_INVALID_INDEX)
    glUniformBlockBinding(handle, block, kViewBlockBinding);
}

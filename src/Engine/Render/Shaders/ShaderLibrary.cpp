/*
 * Turns the text of a shader library into lists of code blocks, input declarations and techniques.
 * One Parser goes through the text line by line: a line with '@' in its first column is a
 * declaration and goes to a handler from a table, and other lines are added to the open code
 * block. The parser remembers which block the last declaration opened, and this decides where
 * samplers, constants and passes go, so inputs must stand before their use and a pass after its
 * technique. Included files are parsed in place into the same lists. Bad input leads to a warning
 * with file and line, and parsing goes on.
 */
#include "Engine/Render/Shaders/ShaderLibrary.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>
#include <span>

namespace
{
constexpr int kMaxCount = 256;  // limit for the registers of a pass
constexpr int kMaxIncludeDepth = 8;

// A row of the tables that translate words of the format into values. The names are views, so they
// must outlive the table; string literals do.
template <typename T>
struct NamedValue
{
  std::string_view name;
  T value;
};

constexpr NamedValue<VComparison> kComparisons[] = {
    {"never", VComparison::Never},         {"less", VComparison::Less},       {"equal", VComparison::Equal},
    {"lequal", VComparison::LessEqual},    {"greater", VComparison::Greater}, {"notequal", VComparison::NotEqual},
    {"gequal", VComparison::GreaterEqual}, {"always", VComparison::Always},
};
constexpr NamedValue<VCulling> kCullings[] = {
    {"none", VCulling::None}, {"1", VCulling::None}, {"2", VCulling::Clockwise}, {"3", VCulling::CounterClockwise}};
constexpr NamedValue<VBlendFactor> kBlendFactors[] = {
    {"zero", VBlendFactor::Zero},
    {"one", VBlendFactor::One},
    {"source", VBlendFactor::SourceColor},
    {"1-source", VBlendFactor::InverseSourceColor},
    {"sourcealpha", VBlendFactor::SourceAlpha},
    {"1-sourcealpha", VBlendFactor::InverseSourceAlpha},
    {"target", VBlendFactor::TargetColor},
    {"1-target", VBlendFactor::InverseTargetColor},
    {"targetalpha", VBlendFactor::TargetAlpha},
    {"1-targetalpha", VBlendFactor::InverseTargetAlpha},
    {"second", VBlendFactor::SecondSourceColor},
    {"1-second", VBlendFactor::InverseSecondSourceColor},
};
constexpr NamedValue<VTextureFilter> kFilters[] = {{"nearest", VTextureFilter::Nearest},
                                                   {"linear", VTextureFilter::Bilinear},
                                                   {"trilinear", VTextureFilter::Trilinear},
                                                   {"anisotropic", VTextureFilter::Anisotropic},
                                                   {"default", VTextureFilter::Default}};
constexpr NamedValue<VTextureAddress> kAddresses[] = {
    {"wrap", VTextureAddress::Repeat}, {"mirror", VTextureAddress::Mirror}, {"clamp", VTextureAddress::Clamp}};
constexpr NamedValue<VTextureType> kTextureTypes[] = {
    {"2d", VTextureType::Flat}, {"3d", VTextureType::Volume}, {"cube", VTextureType::Cube}};
constexpr NamedValue<bool> kSwitches[] = {{"0", false}, {"1", true}};

// Looks the name up without regard to case. If it is missing, the value stays as it was, so a
// misspelled word leaves the default of the declaration in place.
template <typename T, size_t n>
bool Find(const NamedValue<T> (&table)[n], std::string_view name, T& value)
{
  for (const NamedValue<T>& row : table)
    if (CompareNoCase(row.name, name) == 0)
    {
      value = row.value;
      return true;
    }
  return false;
}

// Accepts the text only if all of it is a number. "1-source" starts with a 1 but is refused,
// because characters are left over; ReadBlend relies on this to tell factor names from numbers.
// The value is untouched on failure.
template <typename T>
bool ReadNumber(std::string_view text, T& value)
{
  T number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size())
    return false;
  value = number;
  return true;
}

// Reads a whole number from 0 to the limit, both included. The value changes only on success, so
// callers can pass a field that holds its default.
bool ReadNumberUpTo(std::string_view text, int limit, int& value)
{
  int number = 0;
  if (!ReadNumber(text, number) || number < 0 || number > limit)
    return false;
  value = number;
  return true;
}

// Returns the text before the separator, and removes both from the text.
std::string_view TakeUpTo(std::string_view& text, char separator)
{
  // Without a separator, find returns npos, and the minimum turns this into the whole text. The
  // text is then empty, which ends the loops that call this. "a,b" gives "a" and leaves "b".
  const size_t end = std::min(text.find(separator), text.size());
  const std::string_view part = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return part;
}

// Reads numbers separated by commas. "1,0.5" gives two values and an empty text gives none, which
// is no error. An empty item as in "1,,2" fails, and so do infinity and NaN, which from_chars
// would accept. Values read before the failure remain in the vector.
bool ReadFloats(std::string_view text, std::vector<float>& values)
{
  while (!text.empty())
  {
    float value = 0.0f;
    if (!ReadNumber(TakeUpTo(text, ','), value) || !std::isfinite(value))
      return false;
    values.push_back(value);
  }
  return true;
}

// Tells whether the text can be a GLSL identifier by its characters. As a leading digit is
// refused, an array length such as "4" is never taken for the name of a tag.
bool IsName(std::string_view text)
{
  const auto isPart = [](char letter) { return VIsNameLetter(letter); };
  return !text.empty() && !(text[0] >= '0' && text[0] <= '9') && std::ranges::all_of(text, isPart);
}

// One word of a declaration: "name=value", or a name alone.
struct Attribute
{
  std::string_view name;
  std::string_view value;
};

// Splits the line at blanks outside of quotes, and removes the quotes. "//" starts a comment.
std::vector<Attribute> SplitDeclaration(std::string_view line)
{
  std::vector<Attribute> attributes;
  while (true)
  {
    line.remove_prefix(std::min(line.find_first_not_of(" \t\r"), line.size()));
    // The comment sign counts only at the start of a word, so a path such as a//b stays whole.
    if (line.empty() || line.starts_with("//"))
      return attributes;
    // A quoted name ends at the next quote and may contain blanks and '='. An unquoted one ends at
    // a blank or '='. If the quote is never closed, the name takes the rest of the line.
    const size_t nameEnd = line[0] == '"' ? line.find('"', 1) : line.find_first_of("= \t\r");
    Attribute attribute{line.substr(0, nameEnd), {}};
    if (line[0] == '"')
      attribute.name.remove_prefix(1);
    line.remove_prefix(std::min(nameEnd, line.size()));
    if (line.starts_with('"'))
      line.remove_prefix(1);
    if (line.starts_with('='))
    {
      const bool isQuoted = line.size() > 1 && line[1] == '"';
      line.remove_prefix(isQuoted ? 2 : 1);
      const size_t valueEnd = std::min(isQuoted ? line.find('"') : line.find_first_of(" \t\r"), line.size());
      attribute.value = line.substr(0, valueEnd);
      // Adds one for the closing quote, if there is one to skip. The minimum covers a quote that
      // is still open at the end of the line.
      line.remove_prefix(std::min(valueEnd + isQuoted, line.size()));
    }
    attributes.push_back(attribute);
  }
}

// Holds the state of one run. The library and the reader of included files are kept as references
// and must outlive the parser.
class Parser
{
public:
  Parser(VShaderLibraryText& library, const VReadShaderText& readIncluded)
      : m_Library(library),
        m_ReadIncluded(readIncluded)
  {}

  // Also called for included files, from within the parsing of the outer one. It therefore saves
  // the name and line that warnings show and restores them at the end. The block is closed instead
  // of restored: lines after an include need a new declaration before they belong to something.
  void ParseFile(std::string_view text, const char* fileName)
  {
    const VString outerFile = std::exchange(m_File, fileName);
    const int outerLine = std::exchange(m_Line, 0);
    while (!text.empty())
    {
      ++m_Line;
      ParseLine(TakeUpTo(text, '\n'));
    }
    m_Block = Block::None;
    m_File = outerFile;
    m_Line = outerLine;
  }

private:
  // What the last declaration opened. GetInputs, ParsePass and ParseLine take the last element of
  // the matching list, so a block may only be set right after its element was added.
  enum class Block
  {
    None,
    Code,
    Inputs,
    Technique,  // a technique before its first pass
    Pass
  };

  // The format numbers count the hidden this pointer as the first argument, so the format is 2 and
  // its values start at 3.
  void Warn(const char* format, ...) V_PRINTF(2, 3)
  {
    va_list arguments;
    va_start(arguments, format);
    VisError_cl::Warning("%s:%i: %s", m_File.AsChar(), m_Line, FormatStringV(format, arguments).AsChar());
    va_end(arguments);
  }
  void WarnUnknown(const Attribute& attribute)
  {
    Warn("\"%s=%s\" has no meaning here", VString(attribute.name).AsChar(), VString(attribute.value).AsChar());
  }

  void ParseLine(std::string_view line)
  {
    // Checked before the block, so a line of shader code can't begin with '@'. An indented '@' is
    // no declaration.
    if (line.starts_with('@'))
      return ParseDeclaration(line.substr(1));
    if (m_Block == Block::Code)
    {
      m_Library.code.back().text += line;
      // Restores the line break that TakeUpTo removed. Each source line thus stays one line of the
      // block, blank lines included, and line numbers can be counted from firstLine.
      m_Library.code.back().text += '\n';
    }
    else if (!SplitDeclaration(line).empty())
      Warn("this line belongs to no \"@code\"");
  }

  void ParseDeclaration(std::string_view line)
  {
    struct Keyword
    {
      std::string_view name;
      void (Parser::*parse)(const Attribute& name, std::span<const Attribute> attributes);
      // "pass" is the only keyword without a name. For the others, the first word after the
      // keyword is the name, and only the rest are attributes.
      bool hasName = true;
    };
    static constexpr Keyword kKeywords[] = {
        {"include", &Parser::ParseInclude},        {"code", &Parser::ParseCode},
        {"inputs", &Parser::ParseInputs},          {"use", &Parser::ParseUse},
        {"technique", &Parser::ParseTechnique},    {"effect", &Parser::ParseEffect},
        {"pass", &Parser::ParsePass, false},       {"sampler", &Parser::ParseSampler},
        {"vsampler", &Parser::ParseVertexSampler}, {"const", &Parser::ParseConstant},
        {"vconst", &Parser::ParseVertexConstant},
    };
    const std::vector<Attribute> words = SplitDeclaration(line);
    const std::string_view name = words.empty() ? std::string_view() : words[0].name;
    // Unlike the attribute values, keywords are compared with regard to case. A lone "@" gives an
    // empty name, which is in no row, so the subspan below always has a first word to skip.
    const auto keyword = std::ranges::find(kKeywords, name, &Keyword::name);
    if (keyword == std::end(kKeywords))
      return Warn("\"@%s\" is unknown", VString(name).AsChar());
    const std::span<const Attribute> rest = std::span(words).subspan(1);
    if (!keyword->hasName)
      return (this->*keyword->parse)({}, rest);
    if (rest.empty() || rest[0].name.empty())
      return Warn("\"@%s\" lacks a name", VString(name).AsChar());
    (this->*keyword->parse)(rest[0], rest.subspan(1));
  }

  void ParseInclude(const Attribute& name, std::span<const Attribute>)
  {
    const VString file(name.name);
    // The name is entered before the file is read. A file that includes itself, directly or
    // through others, therefore ends here, and a shared file adds its blocks only once. Lower case
    // makes "A.inc" and "a.inc" the same file.
    if (!m_Included.insert(ToLowerCopy(file)).second)
      return;
    // Beyond the depth limit the file isn't even read, and the warning is the same as for a
    // missing file.
    const std::optional<std::string> text = m_Depth < kMaxIncludeDepth ? m_ReadIncluded(file.AsChar()) : std::nullopt;
    if (!text)
      return Warn("\"%s\" can't be included", file.AsChar());
    ++m_Depth;
    ParseFile(*text, file.AsChar());
    --m_Depth;
  }

  void ParseCode(const Attribute& name, std::span<const Attribute>)
  {
    // The code starts on the line after the declaration, hence the + 1.
    m_Library.code.push_back({VString(name.name), {}, m_File, m_Line + 1});
    m_Block = Block::Code;
  }

  void ParseInputs(const Attribute& name, std::span<const Attribute>)
  {
    m_Library.inputs.push_back({VString(name.name), {}, {}});
    m_Block = Block::Inputs;
  }

  // Returns the block that gets the next samplers and constants, or null after a warning.
  VInputDeclarations* GetInputs()
  {
    // These pointers lead into vectors, so they are valid only until the next block or pass is
    // added.
    if (m_Block == Block::Inputs)
      return &m_Library.inputs.back();
    if (m_Block == Block::Pass)
      return &m_Library.techniques.back().passes.back().inputs;
    Warn("there is no pass yet that this could belong to");
    return nullptr;
  }

  void ParseUse(const Attribute& name, std::span<const Attribute>)
  {
    VInputDeclarations* target = GetInputs();
    if (!target)
      return;
    // Within "@inputs", the last element is the block being filled. Leaving it out also keeps the
    // insertions below from copying a vector into itself.
    const auto end = m_Library.inputs.end() - (m_Block == Block::Inputs);  // inputs can't include themselves
    // Takes the first block of that name, whereas FindCode takes the last one for code.
    const auto source = std::find_if(m_Library.inputs.begin(), end,
                                     [&](const VInputDeclarations& inputs) { return inputs.name == name.name; });
    if (source == end)
      return Warn("there are no inputs \"%s\"", VString(name.name).AsChar());
    // Blocks can use blocks, so without a limit a few lines could double the number again and
    // again. 200 constants and 57 more make 257 and are refused; nothing is copied then, samplers
    // included.
    if (target->constants.size() + source->constants.size() > kMaxCount)
      return Warn("there are too many constants");
    // The declarations are copied, so the pass doesn't depend on the block later, and their order
    // in the pass follows the order of the lines.
    target->constants.insert(target->constants.end(), source->constants.begin(), source->constants.end());
    target->samplers.insert(target->samplers.end(), source->samplers.begin(), source->samplers.end());
  }

  void ParseTechnique(const Attribute& name, std::span<const Attribute> attributes)
  {
    VTechniqueDeclaration technique;
    technique.name = name.name;
    for (const Attribute& attribute : attributes)
      if (attribute.name == "tags")
        technique.tags = attribute.value;
      else if (attribute.name != "passtype" || !ReadNumberUpTo(attribute.value, 2, technique.passType))
        WarnUnknown(attribute);
    m_Library.techniques.push_back(std::move(technique));
    m_Block = Block::Technique;
  }

  void ParseEffect(const Attribute& name, std::span<const Attribute> attributes)
  {
    ParseTechnique(name, attributes);
    // ParseTechnique always adds an element, so the last one is the new effect.
    m_Library.techniques.back().isEffect = true;
  }

  void ParsePass(const Attribute&, std::span<const Attribute> attributes)
  {
    if (m_Block != Block::Technique && m_Block != Block::Pass)
      return Warn("there is no technique for this pass");
    VPassDeclaration pass;
    // Each word is offered to the texts and then to the states. A word that neither takes causes a
    // warning, but the pass is still added, with its defaults for that word.
    for (const Attribute& attribute : attributes)
      if (!ReadPassText(attribute, pass) && !ReadPassState(attribute, pass))
        WarnUnknown(attribute);
    pass.file = m_File;
    pass.line = m_Line;
    m_Library.techniques.back().passes.push_back(std::move(pass));
    m_Block = Block::Pass;
  }

  static bool ReadPassText(const Attribute& attribute, VPassDeclaration& pass)
  {
    // The table holds pointers into this very pass, so it is built on each call. Find returns the
    // field to fill.
    const NamedValue<VString*> texts[] = {{"vertex", &pass.vertexCode},
                                          {"pixel", &pass.pixelCode},
                                          {"class", &pass.className},
                                          {"name", &pass.name},
                                          {"define", &pass.defines}};
    VString* text = nullptr;
    if (!Find(texts, attribute.name, text))
      return false;
    *text = attribute.value;
    return true;
  }

  static bool ReadPassState(const Attribute& attribute, VPassDeclaration& pass)
  {
    const std::string_view name = attribute.name;
    const std::string_view value = attribute.value;
    // "surface" postpones the choice until drawing, when the surface is known. The assignments
    // below yield true, which marks the word as understood.
    const bool isOfSurface = value == "surface";
    if (name == "blend")
      return isOfSurface ? (pass.takesBlendFromSurface = true) : ReadBlend(value, pass.blend);
    if (name == "cull")
      return isOfSurface ? (pass.takesCullingFromSurface = true) : Find(kCullings, value, pass.rasterizer.culling);
    if (name == "write")
      return isOfSurface ? (pass.takesDepthWriteFromSurface = true)
                         : Find(kSwitches, value, pass.depthStencil.depthWrite);
    if (name == "depth")
    {
      const bool isKnown = Find(kComparisons, value, pass.depthStencil.depthComparison);
      // "always" switches the test off. An unknown word leaves the comparison as it was, so the
      // test then still fits it.
      pass.depthStencil.depthTest = pass.depthStencil.depthComparison != VComparison::Always;
      return isKnown;
    }
    if (name == "stencil")
      return ReadStencil(value, pass.depthStencil);
    if (name == "bias")
      return ReadNumber(value, pass.rasterizer.depthBias);
    if (name == "slopebias")
      return ReadNumber(value, pass.rasterizer.slopeScaledDepthBias);
    if (name == "lightgrid")
      return Find(kSwitches, value, pass.hasLightGrid);
    int targets = 0;
    if (name != "targets" || !ReadNumberUpTo(value, 15, targets))
      return false;
    // One bit for each of four color targets: 5 is binary 101 and writes targets 0 and 2.
    pass.blend.writtenTargets = static_cast<uint8_t>(targets);
    return true;
  }

  // Reads the number of a transparency type, or the blend factors of source and target, which may be followed by those
  // for the alpha.
  static bool ReadBlend(std::string_view value, VBlendState& blend)
  {
    int transparency = 0;
    if (ReadNumberUpTo(value, QxRenderLoopHelper::kTransparencyTypes - 1, transparency))
    {
      // Replaces the whole state, written targets included, so a "targets" word has to come after
      // this one to count.
      blend = QxRenderLoopHelper::GetOriginalBlendState(transparency);
      return true;
    }
    blend.isEnabled = true;
    if (!Find(kBlendFactors, TakeUpTo(value, ','), blend.source) ||
        !Find(kBlendFactors, TakeUpTo(value, ','), blend.target))
      return false;
    // Two factors serve for color and alpha alike. "sourcealpha,1-sourcealpha" ends here, while
    // "one,zero,zero,one" goes on and sets the alpha factors to zero and one.
    blend.sourceAlpha = blend.source;
    blend.targetAlpha = blend.target;
    return value.empty() || (Find(kBlendFactors, TakeUpTo(value, ','), blend.sourceAlpha) &&
                             Find(kBlendFactors, value, blend.targetAlpha));
  }

  // Reads the value that the pass writes into the stencil. 0 leaves the stencil unchanged.
  static bool ReadStencil(std::string_view value, VDepthStencilState& state)
  {
    int reference = 0;
    if (!ReadNumberUpTo(value, 255, reference))
      return false;
    state.stencilTest = reference > 0;
    state.stencilReference = static_cast<uint8_t>(reference);
    state.stencilPass = VStencilOperation::Replace;
    return true;
  }

  // Reads "Name" or "Name[count]".
  bool ReadNameAndCount(std::string_view text, VString& name, VString& count)
  {
    const size_t bracket = std::min(text.find('['), text.size());
    name = text.substr(0, bracket);
    if (bracket < text.size())
    {
      std::string_view inner = text.substr(bracket + 1);
      count = TakeUpTo(inner, ']');
    }
    int number = 0;
    // "Bones[64]" has a number from 1 to 256, and "Lights[COUNT]" has a tag that gives the number
    // later. "Bones[0]" and "Bones[]" are refused.
    const bool isCount =
        bracket == text.size() || IsName(count) || (ReadNumberUpTo(count, kMaxCount, number) && number > 0);
    if (IsName(name) && isCount)
      return true;
    Warn("\"%s\" is no name", VString(text).AsChar());
    return false;
  }

  void ParseSampler(const Attribute& name, std::span<const Attribute> attributes)
  {
    AddSampler(VShaderStage::Pixel, name, attributes);
  }
  void ParseVertexSampler(const Attribute& name, std::span<const Attribute> attributes)
  {
    AddSampler(VShaderStage::Vertex, name, attributes);
  }
  void AddSampler(VShaderStage stage, const Attribute& name, std::span<const Attribute> attributes)
  {
    VInputDeclarations* inputs = GetInputs();
    VSamplerDeclaration sampler;
    sampler.stage = stage;
    // If there is no block, GetInputs has already warned, and the name isn't checked.
    if (!inputs || !ReadNameAndCount(name.name, sampler.name, sampler.count))
      return;
    for (const Attribute& attribute : attributes)
      if (!ReadSamplerAttribute(attribute, sampler))
        WarnUnknown(attribute);
    inputs->samplers.push_back(std::move(sampler));
  }

  static bool ReadSamplerAttribute(const Attribute& attribute, VSamplerDeclaration& sampler)
  {
    const std::string_view name = attribute.name;
    const std::string_view value = attribute.value;
    int kind = 0;
    // An out-of-range number falls through to the end, where no name matches "type", so it is
    // reported as unknown.
    if (name == "type" && ReadNumberUpTo(value, static_cast<int>(VSamplerTextureKind::Lightmap), kind))
    {
      sampler.kind = static_cast<VSamplerTextureKind>(kind);
      return true;
    }
    if (name == "if")
      sampler.condition.text = value;
    return name == "if" || (name == "index" && ReadNumberUpTo(value, 255, sampler.index)) ||
           (name == "texture" && Find(kTextureTypes, value, sampler.textureType)) ||
           (name == "filter" && Find(kFilters, value, sampler.state.filter)) ||
           (name == "address" && Find(kAddresses, value, sampler.state.address)) ||
           (name == "srgb" && Find(kSwitches, value, sampler.state.readsSrgb));
  }

  void ParseConstant(const Attribute& name, std::span<const Attribute> attributes)
  {
    AddConstant(VShaderStage::Pixel, name, attributes);
  }
  void ParseVertexConstant(const Attribute& name, std::span<const Attribute> attributes)
  {
    AddConstant(VShaderStage::Vertex, name, attributes);
  }
  void AddConstant(VShaderStage stage, const Attribute& name, std::span<const Attribute> attributes)
  {
    VInputDeclarations* inputs = GetInputs();
    VConstantDeclaration constant;
    constant.stage = stage;
    if (!inputs || !ReadNameAndCount(name.name, constant.name, constant.count))
      return;
    // The defaults are the value of the name itself, as in "@const Color=1,0,0,1". The limit is
    // four floats for each register, 1024 in all.
    if (!ReadFloats(name.value, constant.defaults) || constant.defaults.size() > kMaxCount * 4)
      return Warn("\"%s\" are no numbers", VString(name.value).AsChar());
    for (const Attribute& attribute : attributes)
      if (attribute.name == "if")
        constant.condition.text = attribute.value;
      else if (attribute.name == "per" && attribute.value == "object" && stage == VShaderStage::Pixel)
        constant.isPerObject = true;
      else if (attribute.name == "stages" && attribute.value == "both" && stage == VShaderStage::Vertex)
        constant.isInBothStages = true;
      else
        WarnUnknown(attribute);
    inputs->constants.push_back(std::move(constant));
  }

  VShaderLibraryText& m_Library;
  const VReadShaderText& m_ReadIncluded;
  VString m_File;
  int m_Line = 0;
  int m_Depth = 0;
  Block m_Block = Block::None;
  std::set<VString> m_Included;
};
}

const VCodeBlock* VShaderLibraryText::FindCode(std::string_view name) const
{
  // Searches from the end, so a later block replaces an earlier one. A library can thus include a
  // file and then redefine one of its blocks.
  const auto block =
      std::find_if(code.rbegin(), code.rend(), [&](const VCodeBlock& each) { return each.name == name; });
  return block == code.rend() ? nullptr : &*block;
}

VShaderLibraryText VParseShaderLibrary(std::string_view text, const char* fileName, const VReadShaderText& readIncluded)
{
  VShaderLibraryText library;
  Parser(library, readIncluded).ParseFile(text, fileName);
  return library;
}

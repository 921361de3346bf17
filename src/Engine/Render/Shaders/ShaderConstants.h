#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <memory>
#include <vector>

class VCompiledShaderPass;

enum class VShaderStage
{
  Vertex = 0,
  Pixel = 1
};
inline constexpr int kShaderStageCount = 2;

// The constants and samplers that a stage of a pass declares, whether its program uses them or not. A register holds
// four floats.
class VShaderConstantTable
{
public:
  struct Constant
  {
    VString name;
    int firstRegister = 0;
    int registerCount = 1;
    bool isArray = false;
    std::vector<float> defaults;  // up to four a register; the rest is 0
    bool isPerObject = false;     // cheap to change for each object
  };

  int FindByName(std::string_view name) const;  // the first register, or -1
  const Constant* FindConstant(std::string_view name) const;
  int GetSamplerIndexByName(std::string_view name) const;  // or -1

  std::vector<Constant> constants;
  std::vector<VString> samplers;
  int registerCount = 0;
};

// The values of a stage's constants for one pass. What differs from the last draw goes to the graphics card.
class IVConstantBuffer
{
public:
  explicit IVConstantBuffer(std::shared_ptr<const VShaderConstantTable> table);  // with the defaults of the table
  IVConstantBuffer(const IVConstantBuffer&) = delete;
  IVConstantBuffer& operator=(const IVConstantBuffer&) = delete;

  const VShaderConstantTable& GetTable() const { return *m_Table; }

  // Four floats a register. False, without effect, for a name that the stage lacks; more registers than the constant
  // has are dropped.
  bool SetSingleParameterF(std::string_view name, const float* values, int registerCount = 1);
  // Registers below 0 are skipped; so are those behind the last one.
  void SetRegisters(int firstRegister, const float* values, int registerCount);
  void SetRegister(int index, const hkvVec4& value) { SetRegisters(index, &value.x, 1); }
  void CopyValues(const IVConstantBuffer& source);  // of the same table
  bool HasSameValues(const IVConstantBuffer& other) const { return m_Values == other.m_Values; }
  const float* GetRegister(int index) const { return &m_Values[static_cast<size_t>(index) * 4]; }

  unsigned int GetVersion() const { return m_Version; }  // no other content of any buffer has the same one

private:
  std::shared_ptr<const VShaderConstantTable> m_Table;
  std::vector<float> m_Values;
  unsigned int m_Version = 0;
};

// A constant of a pass, looked up once. Writing one that the pass lacks does nothing.
class VConstantBufferRegister
{
public:
  bool Init(VCompiledShaderPass& pass, std::string_view name);  // pixel stage first; false when neither has it
  bool Init(VCompiledShaderPass& pass, VShaderStage stage, std::string_view name);
  bool IsPresent() const { return m_Buffer != nullptr; }
  int GetRegister() const { return m_Register; }  // or -1

  void Set(const hkvVec4& value) const { Set(&value.x, 1); }
  void Set(float x, float y = 0.0f, float z = 0.0f, float w = 0.0f) const { Set(hkvVec4(x, y, z, w)); }
  void Set(const float* values, int registerCount) const;

private:
  IVConstantBuffer* m_Buffer = nullptr;  // lives as long as the pass
  int m_Register = -1;
};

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

// The constants and samplers that one stage of a pass declares, including unused ones. A register holds four floats.
class VShaderConstantTable
{
public:
  struct Constant
  {
    VString name;
    int firstRegister = 0;
    int registerCount = 1;
    bool isArray = false;
    std::vector<float> defaults;  // up to four for each register; missing values are 0
    bool isPerObject = false;     // cheap to change for each object
  };

  int FindByName(std::string_view name) const;  // first register of the constant, or -1
  const Constant* FindConstant(std::string_view name) const;
  int GetSamplerIndexByName(std::string_view name) const;  // -1 if there is none

  std::vector<Constant> constants;
  std::vector<VString> samplers;
  int registerCount = 0;
};

// The constant values of one stage of a pass. Only changes are uploaded to the GPU.
class IVConstantBuffer
{
public:
  // Sets all constants to the table's defaults.
  explicit IVConstantBuffer(std::shared_ptr<const VShaderConstantTable> table);
  IVConstantBuffer(const IVConstantBuffer&) = delete;
  IVConstantBuffer& operator=(const IVConstantBuffer&) = delete;

  const VShaderConstantTable& GetTable() const { return *m_Table; }

  // Sets a constant, with four floats for each register. Returns false if the stage has no such constant. Surplus
  // registers are ignored.
  bool SetSingleParameterF(std::string_view name, const float* values, int registerCount = 1);
  // Registers outside the table are ignored.
  void SetRegisters(int firstRegister, const float* values, int registerCount);
  void CopyValues(const IVConstantBuffer& source);  // the source must use the same table
  bool HasSameValues(const IVConstantBuffer& other) const { return m_Values == other.m_Values; }
  const float* GetRegister(int index) const { return &m_Values[static_cast<size_t>(index) * 4]; }

  unsigned int GetVersion() const { return m_Version; }  // unique across all buffers and all changes

private:
  std::shared_ptr<const VShaderConstantTable> m_Table;
  std::vector<float> m_Values;
  unsigned int m_Version = 0;
};

// A cached handle to a constant of a pass. Writes are ignored if the pass has no such constant.
class VConstantBufferRegister
{
public:
  // Searches the pixel stage first. Returns false if neither stage has the constant.
  bool Init(VCompiledShaderPass& pass, std::string_view name);
  bool Init(VCompiledShaderPass& pass, VShaderStage stage, std::string_view name);
  bool IsPresent() const { return m_Buffer != nullptr; }
  int GetRegister() const { return m_Register; }  // -1 if the pass has no such constant

  void Set(const hkvVec4& value) const { Set(&value.x, 1); }
  void Set(float x, float y = 0.0f, float z = 0.0f, float w = 0.0f) const { Set(hkvVec4(x, y, z, w)); }
  void Set(const float* values, int registerCount) const;

private:
  IVConstantBuffer* m_Buffer = nullptr;  // lives as long as the pass
  int m_Register = -1;
};

/*
 * Stores the constant values of a shader stage as one flat array of floats and finds places in it
 * by name. The table describes the layout, the buffer holds the values, and a register handle
 * remembers the result of a name search for repeated writes. Each write that changes a value gives
 * the buffer a new version from a shared counter, so a reader can detect changes without comparing
 * values.
 */
#include "Engine/Render/Shaders/ShaderConstants.h"

#include "Engine/Base/Assert.h"
#include "Engine/Render/Shaders/ShaderPass.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr size_t kRegisterSize = 4;  // floats

unsigned int g_LastVersion = 0;
}

const VShaderConstantTable::Constant* VShaderConstantTable::FindConstant(std::string_view name) const
{
  const auto constant = std::ranges::find_if(constants, [&](const Constant& each) { return each.name == name; });
  return constant == constants.end() ? nullptr : &*constant;
}

int VShaderConstantTable::FindByName(std::string_view name) const
{
  const Constant* constant = FindConstant(name);
  return constant ? constant->firstRegister : -1;
}

int VShaderConstantTable::GetSamplerIndexByName(std::string_view name) const
{
  const auto sampler = std::ranges::find_if(samplers, [&](const VString& each) { return each == name; });
  return sampler == samplers.end() ? -1 : static_cast<int>(sampler - samplers.begin());
}

// The size is read from m_Table, not from the parameter, which has been moved from by then.
// m_Table must therefore stay declared before m_Values.
IVConstantBuffer::IVConstantBuffer(std::shared_ptr<const VShaderConstantTable> table)
    : m_Table(std::move(table)),
      m_Values(static_cast<size_t>(m_Table->registerCount) * kRegisterSize),
      m_Version(++g_LastVersion)
{
  for (const VShaderConstantTable::Constant& constant : m_Table->constants)
  {
    // Surplus defaults must not run into the next constant: one register with six defaults takes
    // four. A constant at register 3 starts at float 12.
    const size_t count =
        std::min(constant.defaults.size(), static_cast<size_t>(constant.registerCount) * kRegisterSize);
    std::copy_n(constant.defaults.begin(), count,
                m_Values.begin() + static_cast<std::ptrdiff_t>(constant.firstRegister) * std::ptrdiff_t(kRegisterSize));
  }
}

bool IVConstantBuffer::SetSingleParameterF(std::string_view name, const float* values, int registerCount)
{
  const VShaderConstantTable::Constant* constant = m_Table->FindConstant(name);
  if (constant)
    SetRegisters(constant->firstRegister, values, std::min(registerCount, constant->registerCount));
  return constant != nullptr;
}

void IVConstantBuffer::SetRegisters(int firstRegister, const float* values, int registerCount)
{
  // With 10 registers, a write of 4 from register 8 is cut to 2. A negative start would make the
  // count larger, so it is checked separately before the array is indexed.
  const int count = std::min(registerCount, m_Table->registerCount - firstRegister);
  if (firstRegister < 0 || count <= 0)
    return;
  float* target = &m_Values[static_cast<size_t>(firstRegister) * kRegisterSize];
  const size_t size = static_cast<size_t>(count) * kRegisterSize * sizeof(float);
  // Writing the same bytes again keeps the version, so it doesn't count as a change.
  if (std::memcmp(target, values, size) == 0)
    return;
  std::memcpy(target, values, size);
  m_Version = ++g_LastVersion;
}

void IVConstantBuffer::CopyValues(const IVConstantBuffer& source)
{
  V_ASSERT(m_Values.size() == source.m_Values.size());
  m_Values = source.m_Values;
  // Takes the source's version instead of a new one, since equal versions stand for equal values.
  m_Version = source.m_Version;
}

bool VConstantBufferRegister::Init(VCompiledShaderPass& pass, VShaderStage stage, std::string_view name)
{
  IVConstantBuffer& buffer = pass.GetConstantBuffer(stage);
  m_Register = buffer.GetTable().FindByName(name);
  // The null buffer makes Set do nothing when the constant is missing.
  m_Buffer = m_Register >= 0 ? &buffer : nullptr;
  return IsPresent();
}

bool VConstantBufferRegister::Init(VCompiledShaderPass& pass, std::string_view name)
{
  // Stops at the first hit, so a constant that both stages declare is written in the pixel stage
  // only.
  return Init(pass, VShaderStage::Pixel, name) || Init(pass, VShaderStage::Vertex, name);
}

void VConstantBufferRegister::Set(const float* values, int registerCount) const
{
  if (m_Buffer)
    m_Buffer->SetRegisters(m_Register, values, registerCount);
}

#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

#include <memory>
#include <string_view>

// One started sound event. Its state advances with VSoundManager::Update and never depends on the sound device.
class VSoundInstance
{
public:
  virtual ~VSoundInstance() = default;

  // State
  virtual const char* GetEventPath() const = 0;
  virtual bool IsPlaying() const = 0;   // true from the start to the end, also while paused or without a voice
  virtual bool IsStarting() const = 0;  // true until the manager's next update
  virtual int GetLength() const = 0;    // milliseconds; a hold stage counts once
  virtual int GetPosition() const = 0;  // milliseconds, from 0 to the length

  // Control
  virtual void Stop() = 0;                // ends the event at once
  virtual void SkipTo(int position) = 0;  // milliseconds; only skips forwards. A hold stage needs its key-off first
  virtual void KeyOff() = 0;  // leaves the current hold stage, or skips the next one; ten key-offs end every event
  virtual void SetParameter(std::string_view name, float value) = 0;  // clamps the value; ignores unknown names
  virtual void Set3D(const hkvVec3& position, const hkvVec3& orientation) = 0;  // sounds radiate evenly
  virtual void SetInstanceVolume(float volume) = 0;                             // a factor; 1 at first
};

// A counted handle of a started event. Dropping the handle does not stop the sound.
class VSoundObject : public VRefTarget
{
public:
  explicit VSoundObject(std::unique_ptr<VSoundInstance> instance) : m_Instance(std::move(instance)) {}

  // Returns null once the event has ended. The instance lives as long as the handle.
  VSoundInstance* GetInstance() const { return m_Instance->IsPlaying() ? m_Instance.get() : nullptr; }

private:
  std::unique_ptr<VSoundInstance> m_Instance;
};

using VSoundObjectPtr = VSmartPtr<VSoundObject>;

// Returns the instance behind a handle, or null for a null handle or an event that has ended.
inline VSoundInstance* GetSoundInstance(const VSoundObject* sound)
{
  return sound ? sound->GetInstance() : nullptr;
}

#pragma once

#include <atomic>
#include <utility>

// Base of reference-counted objects. The count starts at 0 and is atomic; the last release deletes the object.
class VRefTarget
{
public:
  VRefTarget() = default;
  VRefTarget(const VRefTarget&) {}  // a copy starts with its own count
  VRefTarget& operator=(const VRefTarget&) { return *this; }
  virtual ~VRefTarget() = default;

  void AddRef() const { m_References.fetch_add(1, std::memory_order_relaxed); }
  void Release() const
  {
    if (m_References.fetch_sub(1, std::memory_order_acq_rel) == 1)
      DeleteThis();
  }
  int GetRefCount() const { return m_References.load(std::memory_order_acquire); }

protected:
  virtual void DeleteThis() const { delete this; }  // called by the last release

private:
  mutable std::atomic<int> m_References{0};
};

// A counted pointer, possibly null. On assignment it references the new object before releasing the old one.
template <typename T>
class VSmartPtr
{
public:
  VSmartPtr() = default;
  VSmartPtr(T* object) : m_Object(object) { Acquire(); }
  VSmartPtr(const VSmartPtr& other) : m_Object(other.m_Object) { Acquire(); }
  VSmartPtr(VSmartPtr&& other) noexcept : m_Object(std::exchange(other.m_Object, nullptr)) {}
  template <typename Derived>
  VSmartPtr(const VSmartPtr<Derived>& other) : m_Object(other.Get())
  {
    Acquire();
  }
  ~VSmartPtr() { Drop(m_Object); }

  VSmartPtr& operator=(T* object)
  {
    if (object == m_Object)
      return *this;
    if (object)
      object->AddRef();
    Drop(std::exchange(m_Object, object));
    return *this;
  }
  VSmartPtr& operator=(const VSmartPtr& other) { return *this = other.m_Object; }
  VSmartPtr& operator=(VSmartPtr&& other) noexcept
  {
    if (this != &other)
      Drop(std::exchange(m_Object, std::exchange(other.m_Object, nullptr)));
    return *this;
  }

  T* Get() const { return m_Object; }
  T* operator->() const { return m_Object; }
  T& operator*() const { return *m_Object; }
  explicit operator bool() const { return m_Object != nullptr; }
  operator T*() const { return m_Object; }

private:
  void Acquire() const
  {
    if (m_Object)
      m_Object->AddRef();
  }
  static void Drop(T* object)
  {
    if (object)
      object->Release();
  }

  T* m_Object = nullptr;
};

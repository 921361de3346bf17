#pragma once

#include "Engine/Base/Assert.h"
#include "Engine/Base/Memory.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <map>
#include <set>
#include <string>
#include <vector>

// Memory of the AI. The AI's objects and containers are allocated here, so that "AI_MemInfo" can show their total size,
// and the memory manager can list them as one group.

inline std::atomic<int32_t> g_AIMemByteCount{0};  // bytes in allocated blocks; any thread may change it

inline void* AIMemAllocate(size_t size)
{
  g_AIMemByteCount.fetch_add(static_cast<int32_t>(size), std::memory_order_relaxed);
  return GetVMemoryManager()->Alloc(size, 0, __FILE__, __LINE__);
}

// The size must be the one that was allocated. It is wrong when an object is deleted through a pointer to a base
// without a virtual destructor.
inline void AIMemFree(void* block, size_t size)
{
  V_ASSERT(!block || GetVMemoryManager()->GetSize(block) == size);
  g_AIMemByteCount.fetch_sub(static_cast<int32_t>(size), std::memory_order_relaxed);
  GetVMemoryManager()->Free(block, 0);
}

// Base of the AI's classes. A class that is deleted through a pointer to a base needs a virtual destructor.
class AIObject
{
public:
  static void* operator new(size_t size) { return AIMemAllocate(size); }
  static void operator delete(void* block, size_t size) { AIMemFree(block, size); }
};

// Allocator of the AI's standard containers.
template <typename T>
class AIMemAlloc
{
public:
  using value_type = T;

  AIMemAlloc() = default;
  template <typename Other>
  AIMemAlloc(const AIMemAlloc<Other>&)
  {}

  T* allocate(size_t count) { return static_cast<T*>(AIMemAllocate(count * sizeof(T))); }
  void deallocate(T* block, size_t count) { AIMemFree(block, count * sizeof(T)); }
  friend bool operator==(AIMemAlloc, AIMemAlloc) { return true; }
};

using AIString = std::basic_string<char, std::char_traits<char>, AIMemAlloc<char>>;
template <typename T>
using AIVector = std::vector<T, AIMemAlloc<T>>;
template <typename T>
using AIDeque = std::deque<T, AIMemAlloc<T>>;
template <typename T>
using AIList = std::list<T, AIMemAlloc<T>>;
template <typename T>
using AISet = std::set<T, std::less<>, AIMemAlloc<T>>;
template <typename Key, typename Value>
using AIMap = std::map<Key, Value, std::less<>, AIMemAlloc<std::pair<const Key, Value>>>;

// Finds an object in a map from names to owning pointers. Returns null if there is none with exactly that name.
template <typename Map>
auto AIFindByName(std::string_view name, const Map& objects) -> decltype(&*objects.begin()->second)
{
  const auto found = objects.find(name);
  return found == objects.end() ? nullptr : &*found->second;
}

void RegisterAIMemoryConsole();

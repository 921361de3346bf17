#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr int kNoProfilingElement = -1;

// Times named sections of the frame. Thread-safe; nested starts of the same element count once.
class VisProfiling_cl
{
public:
  static int AllocateElements(int count);  // reserves consecutive ids and returns the first; ids start at 1024

  struct Element
  {
    const char* name;
    int id;
    int parent = kNoProfilingElement;
    int flags = 1;
  };
  static void AddGroup(const char* name, const std::vector<Element>& elements);
  // Returns the element's id; the name is copied.
  static int FindOrAddElement(const char* group, const char* name, int parent);

  static void StartElementProfiling(int id);
  static void StopElementProfiling(int id);
  static void EndFrame();  // closes the frame's measurements

  struct Reading
  {
    float milliseconds = 0.0f;  // time in the last complete frame
    float percent = 0.0f;       // share of that frame's duration
    float maxMilliseconds = 0.0f;
  };
  static Reading GetReading(int id);
  static std::vector<Element> GetGroup(const char* name);
};

// Times the enclosing scope.
class VProfilingScope
{
public:
  explicit VProfilingScope(int id) : m_Id(id) { VisProfiling_cl::StartElementProfiling(id); }
  ~VProfilingScope() { VisProfiling_cl::StopElementProfiling(m_Id); }
  VProfilingScope(const VProfilingScope&) = delete;
  VProfilingScope& operator=(const VProfilingScope&) = delete;

private:
  int m_Id;
};

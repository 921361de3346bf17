#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <vector>

class IVResourceManager;

// Something loaded from a file and shared by all who ask for that name. Its manager forgets it with the last of them,
// or keeps it until a purge.
class VManagedResource : public VRefTarget
{
public:
  static float g_fGlobalTime;  // the resource clock, seconds

  explicit VManagedResource(const char* fileName) : m_FileName(fileName) {}
  ~VManagedResource() override;

  const VString& GetFilename() const { return m_FileName; }  // as it was asked for first
  bool IsLoaded() const { return m_IsLoaded; }
  void EnsureLoaded();  // marks it as used, too
  void EnsureUnloaded();

  int GetResourceFlags() const { return m_Flags; }  // carried for their users
  void SetResourceFlags(int flags) { m_Flags = flags; }
  float GetLastTimeUsed() const { return m_LastTimeUsed; }
  void SetTimeStamp() { m_LastTimeUsed = g_fGlobalTime; }

protected:
  virtual bool Reload() = 0;
  virtual void Unload() = 0;

private:
  friend class IVResourceManager;
  VString m_FileName;
  IVResourceManager* m_Manager = nullptr;
  int m_Flags = 0;
  float m_LastTimeUsed = 0.0f;
  bool m_IsLoaded = false;
};

// The resources of one kind, by name: "\" and "/", a leading separator and letter case make no difference.
class IVResourceManager
{
public:
  explicit IVResourceManager(const char* name);
  virtual ~IVResourceManager();
  static const std::vector<IVResourceManager*>& GetManagers();

  const char* GetName() const { return m_Name; }
  int GetResourceCount() const { return static_cast<int>(m_Order.size()); }
  VManagedResource* GetResourceByIndex(int index) const { return m_Order[static_cast<size_t>(index)]; }
  VManagedResource* FindResource(std::string_view fileName) const;  // or null

  void AddResource(VManagedResource* resource);  // keeps no reference
  void SetKeepsUnused(bool keeps);               // until PurgeUnusedResources; for what is costly to load again
  int PurgeUnusedResources();                    // those that nobody but the manager holds; gives their number

private:
  friend class VManagedResource;
  void ForgetResource(VManagedResource* resource);

  const char* m_Name;
  bool m_KeepsUnused = false;
  std::map<std::string, VManagedResource*, std::less<>> m_Resources;
  std::vector<VManagedResource*> m_Order;
  std::vector<VSmartPtr<VManagedResource>> m_Kept;
};

void PurgeAllResourceManager();  // frees every resource that nobody references

// The files that objects need: written when a level is made.
class VResourceSnapshot
{
public:
  struct Entry
  {
    VString owner;
    VString file;
    int64_t size;
  };
  void AddFile(std::string_view owner, std::string_view file);  // once each; files that can't be opened are left out
  const std::vector<Entry>& GetEntries() const { return m_Entries; }

private:
  std::vector<Entry> m_Entries;
};

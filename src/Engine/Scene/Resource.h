#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <vector>

class IVResourceManager;

enum VResourceFlags : int
{
  kResource_KeepOverPurges = 0x200  // others are carried for their users
};

// Something loaded from a file and shared by all who ask for that name. Its manager forgets it with the last of them,
// or keeps it until a purge. Main thread only.
class VManagedResource : public VRefTarget
{
public:
  static float g_fGlobalTime;  // the resource clock, seconds

  explicit VManagedResource(const char* fileName) : m_FileName(fileName) {}
  ~VManagedResource() override;

  const VString& GetFilename() const { return m_FileName; }  // as it was asked for first
  bool IsLoaded() const { return m_IsLoaded; }
  bool EnsureLoaded();  // marks it as used, too; false when it can't be loaded
  void EnsureUnloaded();

  int GetResourceFlags() const { return m_Flags; }
  void SetResourceFlags(int flags) { m_Flags = flags; }
  float GetLastTimeUsed() const { return m_LastTimeUsed; }
  void SetTimeStamp() { m_LastTimeUsed = g_fGlobalTime; }

protected:
  virtual bool Reload() = 0;
  virtual void Unload() = 0;
  virtual void OnLoaded() {}  // it is complete: others may look at it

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
  // One that keeps unused resources holds them until a purge: for what is costly to load again.
  explicit IVResourceManager(const char* name, bool keepsUnused = false);
  virtual ~IVResourceManager();
  static const std::vector<IVResourceManager*>& GetManagers();

  const char* GetName() const { return m_Name; }
  int GetResourceCount() const { return static_cast<int>(m_Order.size()); }
  VManagedResource* GetResourceByIndex(int index) const { return m_Order[static_cast<size_t>(index)]; }
  VManagedResource* FindResource(std::string_view fileName) const;  // or null

  void AddResource(VManagedResource* resource);  // in place of an earlier one of that name
  // The one of that name, made and loaded when there is none. Null when it can't be loaded.
  VSmartPtr<VManagedResource> LoadResource(const char* fileName, VManagedResource* (*make)(const char* fileName));
  int PurgeUnusedResources();  // frees those that nobody but the manager holds; gives their number

private:
  friend class VManagedResource;
  void ForgetResource(VManagedResource* resource);

  const char* m_Name;
  bool m_KeepsUnused;
  std::map<std::string, VManagedResource*, std::less<>> m_Resources;
  std::vector<VManagedResource*> m_Order;
  std::vector<VSmartPtr<VManagedResource>> m_Kept;
};

void PurgeAllResourceManager();  // frees every resource that nobody uses, and what only those have used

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

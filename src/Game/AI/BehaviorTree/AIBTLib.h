#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/BehaviorTree/AIBTNode.h"
#include "Game/AI/BehaviorTree/AIBTParamDict.h"
#include "Game/AI/BehaviorTree/AIGates.h"

#include <algorithm>

class AIBTNodeType;
class TiXmlElement;

inline constexpr const char* kAIBTLibFile = "AIBT/BTLib.xml";

// A list of listeners that may be changed while they are notified.
template <typename Listener>
class AIBTListenerList
{
public:
  void Register(Listener* listener) { (m_IsNotifying ? m_Pending : m_Listeners).push_back(listener); }
  void Unregister(Listener* listener)
  {
    std::erase(m_Pending, listener);
    if (m_IsNotifying)
      std::replace(m_Listeners.begin(), m_Listeners.end(), listener, static_cast<Listener*>(nullptr));
    else
      std::erase(m_Listeners, listener);
  }
  void Notify(void (Listener::*operation)(std::string_view alias), std::string_view alias)
  {
    m_IsNotifying = true;
    for (size_t i = 0; i < m_Listeners.size(); ++i)
      if (m_Listeners[i])
        (m_Listeners[i]->*operation)(alias);
    m_IsNotifying = false;
    std::erase(m_Listeners, nullptr);
    m_Listeners.insert(m_Listeners.end(), m_Pending.begin(), m_Pending.end());
    m_Pending.clear();
  }

private:
  AIVector<Listener*> m_Listeners;
  AIVector<Listener*> m_Pending;  // listeners that were registered during a notification
  bool m_IsNotifying = false;
};

class AIBTTreeReloadListener
{
public:
  virtual ~AIBTTreeReloadListener() = default;
  virtual void OnTreeReloaded(std::string_view treeAlias) = 0;
};

class AIBTSubtreeReloadListener
{
public:
  virtual ~AIBTSubtreeReloadListener() = default;
  virtual void OnSubtreeReloaded(std::string_view subtreeAlias) = 0;
};

// An element of a subtree file. Each guard's tree gets a node made from it.
struct AIBTNodeBlueprint : AIObject
{
  AIBTNodeBlueprint();
  bool Parse(const TiXmlElement& element, VString& error);
  std::unique_ptr<AIBTNode> InstantiateNode(AIBehaviorTree& owner, const char* file);

  int line = 0;
  const AIBTNodeType* type = nullptr;
  AIBTParamDict params;
  AIVector<std::unique_ptr<AIBTNodeBlueprint>> children;
  bool areKeysReported = false;  // reports mistakes in the parameters only once, not for every guard
  int number;                    // unique in this run of the program

private:
  bool ParseParams(const TiXmlElement& element, VString& error);
  bool ParseChildren(const TiXmlElement& element, VString& error);
};

// A subtree file.
struct AIBTSubtreeDef : AIObject
{
  bool LoadFromFile(const VString& path, VString& error);  // leaves everything unchanged on failure
  std::unique_ptr<AIBTNode> Instantiate(AIBehaviorTree& owner) const;

  AIString file;
  std::unique_ptr<AIBTNodeBlueprint> root;  // null before the first load
};
using AIBTSubtreeMap = AIMap<AIString, std::unique_ptr<AIBTSubtreeDef>>;  // by alias

// A tree file with its subtrees.
class AIBTTreeDef : public AIObject
{
public:
  explicit AIBTTreeDef(std::string_view alias) : m_Alias(alias) {}
  bool LoadFromFile(const VString& path, VString& error);  // leaves everything unchanged on failure
  bool ReloadSubtree(std::string_view alias, VString& error);
  const AIBTSubtreeDef* FindSubtree(std::string_view alias) const { return AIFindByName(alias, m_Subtrees); }

  const AIString& GetAlias() const { return m_Alias; }
  const AIString& GetFile() const { return m_File; }
  const AIString& GetRootAlias() const { return m_RootAlias; }
  const AIBTSubtreeDef* GetRootSubtree() const { return FindSubtree(m_RootAlias); }  // null before the first load
  const AIBTSubtreeMap& GetSubtrees() const { return m_Subtrees; }
  AIBTListenerList<AIBTSubtreeReloadListener>& GetSubtreeListeners() { return m_SubtreeListeners; }

private:
  static bool LoadSubtree(const TiXmlElement& element, const VString& treePath, AIBTSubtreeMap& subtrees,
                          VString& error);

  AIString m_Alias;
  AIString m_File;
  AIString m_RootAlias;
  AIBTSubtreeMap m_Subtrees;
  AIBTListenerList<AIBTSubtreeReloadListener> m_SubtreeListeners;
};

// The behaviour trees of all guards, and the gates and regulators that these trees may use.
class AIBTLib
{
public:
  AIBTLib();
  ~AIBTLib();
  AIBTLib(const AIBTLib&) = delete;
  AIBTLib& operator=(const AIBTLib&) = delete;
  static AIBTLib* Get();  // null before AIModule::Init and after AIModule::DeInit

  bool LoadFromFile(VString& error);  // loads kAIBTLibFile and all files that it names; stops at the first error
  void Clear();
  AIBTTreeDef* FindTree(std::string_view alias) const { return AIFindByName(alias, m_Trees); }
  const AIMap<AIString, std::unique_ptr<AIBTTreeDef>>& GetTrees() const { return m_Trees; }
  AIBTListenerList<AIBTTreeReloadListener>& GetTreeListeners() { return m_TreeListeners; }

  bool HasRegulator(std::string_view name) const { return m_Regulators.contains(name); }
  bool HasGate(std::string_view name) const { return m_Gates.contains(name); }
  bool HasGateSync(std::string_view name) const { return m_GateSyncs.contains(name); }

  // Create the objects of a zone for the declared names. Call these functions in this order.
  void CreateRegulators(AIRegulatorMap& regulators) const;
  void CreateGates(AIGateMap& gates) const;
  void CreateGateSyncs(AIGateMap& gates, AIGateSyncMap& gateSyncs) const;

  // These functions load a file again and rebuild the trees of the guards that use it.
  void ReloadTree(const char* treeAlias);
  void ReloadSubtree(const char* treeAlias, const char* subtreeAlias);

private:
  using ElementReader = bool (AIBTLib::*)(const TiXmlElement& element, VString& error);
  bool ReadElements(const TiXmlElement& top, const char* name, ElementReader read, VString& error);
  bool ReadTree(const TiXmlElement& element, VString& error);
  bool ReadRegulator(const TiXmlElement& element, VString& error);
  bool ReadGate(const TiXmlElement& element, VString& error);
  bool ReadGateSync(const TiXmlElement& element, VString& error);

  AIMap<AIString, std::unique_ptr<AIBTTreeDef>> m_Trees;
  AIMap<AIString, int> m_Regulators;  // largest number of guards inside, by name
  AISet<AIString> m_Gates;
  AIMap<AIString, std::pair<AIString, AIString>> m_GateSyncs;  // names of two gates, by the name of the gate-sync
  AIBTListenerList<AIBTTreeReloadListener> m_TreeListeners;
};

void RegisterAIBTLibConsole();

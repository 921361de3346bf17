/*
 * Loads the library file, the tree files it names and the subtree files these name, and keeps them
 * as blueprints from which each guard's nodes are made. Loading runs top down from AIBTLib through
 * AIBTTreeDef and AIBTSubtreeDef to AIBTNodeBlueprint, and an error text travels back up, gaining
 * context on the way. Trees and subtrees are built in local objects and stored after they pass
 * their checks, so a failed reload keeps the old ones. Successful reloads notify listeners. Gates,
 * gate-syncs and regulators are kept as declarations, from which the objects of a zone are
 * created.
 */
#include "Game/AI/BehaviorTree/AIBTLib.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Game/AI/BehaviorTree/AIBTCheck.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"

#include <algorithm>

// Functions that read the files. Each stops at the first error, stores its text and returns false:
// return Fail(error.Format("what is wrong"));
static bool Fail(const VString& /*error*/)
{
  // The text is already stored when this runs, because the argument, a Format call or an
  // assignment to error, is evaluated before the call.
  return false;
}

// Returns the value of a required attribute, or null and an error if the attribute is missing.
static const char* GetAttribute(const TiXmlElement& element, const char* name, VString& error)
{
  const char* value = element.Attribute(name);
  if (!value)
    error.Format("Line #%i: <%s> element is missing the '%s' attribute.", element.Row(), element.Value(), name);
  return value;
}

// A relative name starts from the folder of the file that mentions it, not from the working
// directory: "guard.xml" in "AIBT/BTLib.xml" becomes "AIBT/guard.xml". The copy into a VString is
// needed because a string_view need not end with a null character.
static VString ResolvePath(const char* fileName, std::string_view relativeTo)
{
  if (VPathHelper::IsAbsolutePath(fileName))
    return fileName;
  char folder[kMaxPathSize];
  VPathHelper::GetFileDir(VString(relativeTo).AsChar(), folder);
  return VPathHelper::CombineDirAndFile(folder, fileName);
}

// Nodes

static int g_BlueprintCount = 0;

// The counter never goes back, so blueprints made by a reload get new numbers, and those of a
// failed load use up theirs.
AIBTNodeBlueprint::AIBTNodeBlueprint() : number(g_BlueprintCount++) {}

bool AIBTNodeBlueprint::Parse(const TiXmlElement& element, VString& error)
{
  line = element.Row();
  type = AIBTNodeType::Find(element.Value());
  if (!type)
    return Fail(error.Format("Line #%i: unknown BT node: <%s>.", line, element.Value()));
  for (const TiXmlAttribute* attribute = element.FirstAttribute(); attribute; attribute = attribute->Next())
    params.SetValue(attribute->Name(), attribute->Value());
  // The node type decides what sub-elements mean: parameters for a leaf, child nodes for other
  // types. Attributes are parameters in both cases.
  if (!(type->IsLeaf() ? ParseParams(element, error) : ParseChildren(element, error)))
    return false;

  // Children are counted after they have been parsed, so an error inside a child is reported
  // before a bad count. A decorator, registered with a minimum and maximum of 1, is refused with
  // no child as well as with two.
  const size_t count = children.size();
  const int minCount = type->GetMinChildren(), maxCount = type->GetMaxChildren();
  if (count < static_cast<size_t>(minCount) || count > static_cast<size_t>(maxCount))
    return Fail(error.Format("Line #%i: <%s> has a bad number of children: %u (min %i required, max %i allowed).", line,
                             type->GetName(), static_cast<unsigned int>(count), minCount, maxCount));
  return true;
}

bool AIBTNodeBlueprint::ParseParams(const TiXmlElement& element, VString& error)
{
  for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
  {
    if (std::string_view(child->Value()) != "Param")
      return Fail(error.Format("Line #%i: <%s> element may only have <Param> sub-elements (but found <%s>).", line,
                               type->GetName(), child->Value()));
    // Both attributes are tested before use, since Attribute returns null for a missing one. An
    // empty value is present and therefore accepted.
    for (const char* attribute : {"name", "value"})
      if (!child->Attribute(attribute))
        return Fail(error.Format("Line #%i: <Param> is missing the '%s' attribute.", child->Row(), attribute));
    params.SetValue(child->Attribute("name"), child->Attribute("value"));
  }
  return true;
}

bool AIBTNodeBlueprint::ParseChildren(const TiXmlElement& element, VString& error)
{
  for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
  {
    // The child is added before it is parsed. If parsing fails, the half-read child stays in the
    // list, but AIBTSubtreeDef::LoadFromFile then discards the whole blueprint.
    children.push_back(std::make_unique<AIBTNodeBlueprint>());
    if (!children.back()->Parse(*child, error))
      return false;
  }
  return true;
}

std::unique_ptr<AIBTNode> AIBTNodeBlueprint::InstantiateNode(AIBehaviorTree& owner, const char* file)
{
  const AIString comment = params.ReadString(kAIBTDebugComment);
  // The constructor reads its parameters from the blueprint's own params. The report of missing
  // and unrecognized keys therefore has to come after this call.
  std::unique_ptr<AIBTNode> node = type->create({owner, file, line, number}, params);
  node->m_TypeName = type->GetName();
  node->m_DebugComment = comment;
  // The exchange returns the old flag and sets it, so the first guard's node reports and later
  // ones stay silent. A reload makes new blueprints and so reports again.
  if (!std::exchange(areKeysReported, true))
  {
    WarnOfAIBTKeys(FormatString("--- AIBTNodeBlueprint::InstantiateNode: missing keys in <%s>: ---", type->GetName()),
                   params.GetMissingKeys());
    WarnOfAIBTKeys(
        FormatString("--- AIBTNodeBlueprint::InstantiateNode: unrecognized keys in <%s>: ---", type->GetName()),
        params.GetUnusedPlainKeys());
  }
  // Builds the tree downwards, each parent before its children, and adds the children in file
  // order.
  for (const std::unique_ptr<AIBTNodeBlueprint>& child : children)
    node->AddChild(child->InstantiateNode(owner, file));
  return node;
}

// Subtrees

bool AIBTSubtreeDef::LoadFromFile(const VString& path, VString& error)
{
  TiXmlDocument document;
  if (!LoadXml(document, path.AsChar()))
    return Fail(error.Format("Could not load file: %s. (line #%i or close by)", path.AsChar(), document.ErrorRow()));
  const TiXmlElement* element = document.RootElement();
  if (!element)
    return Fail(error.Format("File '%s' has no root element", path.AsChar()));
  // XML text may hold further nodes behind the root element. They are refused here, since they
  // would otherwise be ignored without notice.
  for (const TiXmlNode* node = element->NextSibling(); node; node = node->NextSibling())
    if (!node->ToComment())
      return Fail(error.Format("Line #%i: only comments may follow the root element.", node->Row()));
  auto blueprint = std::make_unique<AIBTNodeBlueprint>();
  if (!blueprint->Parse(*element, error))
    return false;
  // The members change from here on; each earlier exit drops the local blueprint instead.
  file = path;
  root = std::move(blueprint);
  return true;
}

std::unique_ptr<AIBTNode> AIBTSubtreeDef::Instantiate(AIBehaviorTree& owner) const
{
  // Needs a loaded subtree: root is used without a test for null.
  return root->InstantiateNode(owner, file.c_str());
}

// Returns the element at which a subtree contains itself, or null. The chain lists the subtrees that lead to the node.
static AIBTNodeBlueprint* FindRecursion(AIBTNodeBlueprint& node, const AIBTSubtreeMap& subtrees,
                                        AIVector<const AIBTSubtreeDef*>& chain, AISet<const AIBTSubtreeDef*>& checked)
{
  // Searches depth first: the children, then the node's own reference. If A refers to B and B to
  // A, the search starts with the chain {A}, pushes B at A's reference, and finds A in the chain
  // at B's reference, which it returns.
  for (const std::unique_ptr<AIBTNodeBlueprint>& child : node.children)
    if (AIBTNodeBlueprint* recursion = FindRecursion(*child, subtrees, chain, checked))
      return recursion;

  // A reference without an alias, or with an alias that no subtree has, leads nowhere and can't
  // close a circle, so it is passed over here.
  const AIString* alias = node.type == AIBTNodeType::Find("SubtreeReference") ? node.params.GetValue("alias") : nullptr;
  const AIBTSubtreeDef* subtree = alias ? AIFindByName(*alias, subtrees) : nullptr;
  if (!subtree || checked.contains(subtree))
    return nullptr;
  if (std::ranges::find(chain, subtree) != chain.end())
    return &node;
  chain.push_back(subtree);
  if (AIBTNodeBlueprint* recursion = FindRecursion(*subtree->root, subtrees, chain, checked))
    return recursion;
  // Reached just when no circle was found. On success the chain is left as it is, so that its last
  // entry is the subtree whose file contains the returned node; CheckRecursion takes the file name
  // for its message from there.
  chain.pop_back();
  checked.insert(subtree);
  return nullptr;
}

static bool CheckRecursion(const AIBTSubtreeMap& subtrees, VString& error)
{
  // Shared by all starting points, so a subtree already found to be free of circles isn't searched
  // again when another one refers to it.
  AISet<const AIBTSubtreeDef*> checked;
  for (const auto& [alias, subtree] : subtrees)
  {
    // The chain begins with the subtree itself; otherwise a subtree that refers directly to itself
    // would be noticed one level too late. Starting from each subtree also covers those that the
    // root never reaches.
    AIVector<const AIBTSubtreeDef*> chain{subtree.get()};
    if (AIBTNodeBlueprint* node = FindRecursion(*subtree->root, subtrees, chain, checked))
      return Fail(
          error.Format("(%s): Line #%i: subtree '%s' is being referenced recursively (happens for example if A "
                       "references B, which references C, which references A again)",
                       chain.back()->file.c_str(), node->line, node->params.GetValue("alias")->c_str()));
  }
  return true;
}

// Trees

bool AIBTTreeDef::LoadFromFile(const VString& path, VString& error)
{
  TiXmlDocument document;
  if (!LoadXml(document, path.AsChar()))
    return Fail(error.Format("Could not load file: %s.", path.AsChar()));
  const TiXmlElement* top = document.FirstChildElement("BT");
  if (!top)
    return Fail(error = "Root element <BT> not found.");
  const char* rootAlias = top->Attribute("root");
  if (!rootAlias)
    return Fail(error = "Root element <BT> is lacking the 'root' attribute.");

  // Collected apart from m_Subtrees, so that an error in the fifth file doesn't leave a mix of
  // four new subtrees and the old ones.
  AIBTSubtreeMap subtrees;
  for (const TiXmlElement* element = top->FirstChildElement("Subtree"); element;
       element = element->NextSiblingElement("Subtree"))
    if (!LoadSubtree(*element, path, subtrees, error))
      return false;
  // Ensures that GetRootSubtree finds a subtree once a load has succeeded.
  if (!AIFindByName(rootAlias, subtrees))
    return Fail(error.Format("Root subtree '%s' not present in the list of subtrees.", rootAlias));
  if (!CheckRecursion(subtrees, error))
    return false;
  m_File = path;
  m_RootAlias = rootAlias;
  // Destroys the previous AIBTSubtreeDef objects. Pointers obtained from FindSubtree before a
  // successful reload must not be used afterwards.
  m_Subtrees = std::move(subtrees);
  return true;
}

bool AIBTTreeDef::LoadSubtree(const TiXmlElement& element, const VString& treePath, AIBTSubtreeMap& subtrees,
                              VString& error)
{
  const char* alias = GetAttribute(element, "alias", error);
  // Without an alias the second attribute isn't looked up, so the first error text isn't
  // overwritten. A null fileName then stands for either mistake.
  const char* fileName = alias ? GetAttribute(element, "fileName", error) : nullptr;
  if (!fileName)
    return false;
  if (AIFindByName(alias, subtrees))
    return Fail(error.Format("Line #%i: duplicate alias: '%s'. ", element.Row(), alias));
  const VString path = ResolvePath(fileName, treePath);
  auto subtree = std::make_unique<AIBTSubtreeDef>();
  // The inner error needs a variable of its own, because its text is an argument of the Format
  // call that overwrites error.
  if (VString reason; !subtree->LoadFromFile(path, reason))
    return Fail(error.Format("Could not load Subtree '%s' from file '%s' (%s): %s", alias, fileName, path.AsChar(),
                             reason.AsChar()));
  subtrees[alias] = std::move(subtree);
  return true;
}

bool AIBTTreeDef::ReloadSubtree(std::string_view alias, VString& error)
{
  const auto found = m_Subtrees.find(alias);
  if (found == m_Subtrees.end())
    return Fail(error.Format("Subtree with alias '%s' not present\n", VString(alias).AsChar()));
  AIBTSubtreeDef& subtree = *found->second;
  const VString path(subtree.file);
  // Set aside, not destroyed, because the new file may parse well and still form a circle with the
  // other subtrees.
  std::unique_ptr<AIBTNodeBlueprint> oldRoot = std::move(subtree.root);
  VString reason;
  // The order matters: after a failed load root is null, and CheckRecursion would dereference it.
  // The check covers all subtrees of the tree, since the new file may refer to any of them.
  if (!subtree.LoadFromFile(path, reason) || !CheckRecursion(m_Subtrees, reason))
  {
    subtree.root = std::move(oldRoot);
    return Fail(error.Format("Could not load subtree '%s' from file '%s': %s", VString(alias).AsChar(), path.AsChar(),
                             reason.AsChar()));
  }
  // The AIBTSubtreeDef object stays the same and has just a new root. The old blueprints live in
  // oldRoot until this function returns, so they still exist while the listeners run.
  m_SubtreeListeners.Notify(&AIBTSubtreeReloadListener::OnSubtreeReloaded, alias);
  return true;
}

// The library

static AIBTLib* g_Lib = nullptr;

AIBTLib::AIBTLib()
{
  // Meant for one library at a time: a second object would take over the pointer, and the
  // destruction of either sets it to null.
  g_Lib = this;
}

AIBTLib::~AIBTLib()
{
  g_Lib = nullptr;
}

AIBTLib* AIBTLib::Get()
{
  return g_Lib;
}

// Destroys the trees together with their lists of subtree listeners, so pointers from FindTree
// become invalid. The listeners in m_TreeListeners stay registered.
void AIBTLib::Clear()
{
  m_Trees.clear();
  m_Regulators.clear();
  m_Gates.clear();
  m_GateSyncs.clear();
}

bool AIBTLib::LoadFromFile(VString& error)
{
  // Unlike the loading of a single tree, this starts by discarding the old contents. After an
  // error the library holds whatever was read up to that point.
  Clear();
  TiXmlDocument document;
  if (!LoadXml(document, kAIBTLibFile))
    return Fail(error.Format("Could not load file: %s.", kAIBTLibFile));
  const TiXmlElement* top = document.FirstChildElement("BTLib");
  if (!top)
    return Fail(error = "Root element <BTLib> not found.");
  // Read gates before gate-syncs, which refer to them, whatever their order in the file.
  return ReadElements(*top, "BT", &AIBTLib::ReadTree, error) &&
         ReadElements(*top, "Regulator", &AIBTLib::ReadRegulator, error) &&
         ReadElements(*top, "Gate", &AIBTLib::ReadGate, error) &&
         ReadElements(*top, "GateSync", &AIBTLib::ReadGateSync, error);
}

bool AIBTLib::ReadElements(const TiXmlElement& top, const char* name, ElementReader read, VString& error)
{
  // Visits the elements of one kind in file order. Elements with a name that LoadFromFile doesn't
  // ask for are skipped without an error.
  for (const TiXmlElement* element = top.FirstChildElement(name); element; element = element->NextSiblingElement(name))
    if (!(this->*read)(*element, error))
      return false;
  return true;
}

bool AIBTLib::ReadTree(const TiXmlElement& element, VString& error)
{
  const char* alias = GetAttribute(element, "alias", error);
  const char* fileName = alias ? GetAttribute(element, "fileName", error) : nullptr;
  if (!fileName)
    return false;
  if (FindTree(alias))
    return Fail(error.Format("Line #%i: duplicate alias: '%s'. ", element.Row(), alias));
  const VString path = ResolvePath(fileName, kAIBTLibFile);
  auto tree = std::make_unique<AIBTTreeDef>(alias);
  if (VString reason; !tree->LoadFromFile(path, reason))
    return Fail(error.Format("Could not load BT '%s' from file '%s' (%s): %s", alias, fileName, path.AsChar(),
                             reason.AsChar()));
  m_Trees[alias] = std::move(tree);
  return true;
}

// Returns the name of a declaration, or null and an error if another declaration of its kind has that name.
template <typename Declarations>
static const char* GetNewName(const TiXmlElement& element, const Declarations& declarations, VString& error)
{
  // Null can mean a missing name or a duplicate; error tells which. Names need to be unique within
  // one kind, so a gate and a regulator may share one.
  const char* name = GetAttribute(element, "name", error);
  if (!name || !declarations.contains(name))
    return name;
  error.Format("Line #%i: <%s> element with name = '%s' exists already.", element.Row(), element.Value(), name);
  return nullptr;
}

bool AIBTLib::ReadRegulator(const TiXmlElement& element, VString& error)
{
  const char* name = GetAttribute(element, "name", error);
  const char* maxEntities = name ? GetAttribute(element, "maxEntities", error) : nullptr;
  if (!maxEntities || !GetNewName(element, m_Regulators, error))
    return false;
  // The index operator creates the entry, and ReadXmlNumber writes the number into it. This comes
  // after the test for duplicates, which would otherwise find the new entry itself.
  ReadXmlNumber(element, "maxEntities", maxEntities, m_Regulators[name]);
  return true;
}

bool AIBTLib::ReadGate(const TiXmlElement& element, VString& error)
{
  const char* name = GetNewName(element, m_Gates, error);
  if (name)
    m_Gates.emplace(name);
  // The pointer converts to the result: true for a new name, false for null, where GetNewName has
  // stored the error.
  return name;
}

bool AIBTLib::ReadGateSync(const TiXmlElement& element, VString& error)
{
  const char* name = GetNewName(element, m_GateSyncs, error);
  if (!name)
    return false;
  for (const char* attribute : {"gate1", "gate2"})
  {
    const char* gate = GetAttribute(element, attribute, error);
    if (!gate)
      return false;
    // Works because LoadFromFile has read all gates by now, even those declared further down in
    // the file.
    if (!m_Gates.contains(gate))
      return Fail(
          error.Format("Line #%i: <GateSync> element references unknown %s: '%s'.", element.Row(), attribute, gate));
  }
  // The loop has shown that both attributes exist, so neither pointer is null here.
  m_GateSyncs[name] = {element.Attribute("gate1"), element.Attribute("gate2")};
  return true;
}

// Zones

void AIBTLib::CreateRegulators(AIRegulatorMap& regulators) const
{
  for (const auto& [name, maxEntities] : m_Regulators)
    AIRegulator::Create(name, regulators, maxEntities);
}

void AIBTLib::CreateGates(AIGateMap& gates) const
{
  for (const AIString& name : m_Gates)
    AIGate::Create(name, gates);
}

void AIBTLib::CreateGateSyncs(AIGateMap& gates, AIGateSyncMap& gateSyncs) const
{
  for (const auto& [name, gateNames] : m_GateSyncs)
  {
    const AIGate* gate1 = AIFindByName(gateNames.first, gates);
    const AIGate* gate2 = AIFindByName(gateNames.second, gates);
    // The gates are looked up in the zone's own map. If CreateGates hasn't filled it yet, both
    // pointers are null and the gate-sync is left out without a warning.
    if (gate1 && gate2)
      AIGateSync::Create(name, gateSyncs, *gate1, *gate2);
  }
}

// Console

void AIBTLib::ReloadTree(const char* treeAlias)
{
  AIBTTreeDef* tree = FindTree(treeAlias);
  if (!tree)
    return DebugWarning("tree with alias '%s' not present\n", treeAlias);
  // The path comes from the last load, so a new fileName in the library file isn't noticed here.
  // If loading fails, the listeners aren't notified and the old tree stays in force.
  const VString path(tree->GetFile());
  if (VString error; !tree->LoadFromFile(path, error))
    return DebugWarning("Could not load tree '%s' from file '%s': %s", treeAlias, path.AsChar(), error.AsChar());
  CheckBehaviorTree(*this, *tree);
  m_TreeListeners.Notify(&AIBTTreeReloadListener::OnTreeReloaded, treeAlias);
  DebugPrint("tree '%s' reloaded\n", treeAlias);
}

void AIBTLib::ReloadSubtree(const char* treeAlias, const char* subtreeAlias)
{
  AIBTTreeDef* tree = FindTree(treeAlias);
  if (!tree)
    return DebugWarning("tree with alias '%s' not present\n", treeAlias);
  // Notifies the listeners itself on success, so here they run before the tree is checked, while
  // ReloadTree checks first. The subtree's file is the one stored at its last load; a changed
  // fileName in the tree file takes a ReloadTree.
  if (VString error; !tree->ReloadSubtree(subtreeAlias, error))
    return DebugWarning("Could not load subtree '%s' / '%s': %s\n", treeAlias, subtreeAlias, error.AsChar());
  CheckBehaviorTree(*this, *tree);
  DebugPrint("subtree '%s' / '%s' reloaded\n", treeAlias, subtreeAlias);
}

void RegisterAIBTLibConsole()
{
  new ConsoleCommand("AIBTLib_ReloadCompleteTree", "", [](const ConsoleArgs& args) {
    // Argument 0 is the command's own name, so one real argument makes a count of 2.
    if (args.GetCount() < 2)
      return DebugPrint("usage: %s <tree alias>\n", args.GetString(0));
    // The library is looked up when the command runs, not when it is registered, because it may
    // not exist at either time.
    if (AIBTLib* library = AIBTLib::Get())
      library->ReloadTree(args.GetString(1));
  });
  new ConsoleCommand("AIBTLib_ReloadSubtree", "", [](const ConsoleArgs& args) {
    if (args.GetCount() < 3)
      return DebugPrint("usage: %s <tree alias> <subtree alias>\n", args.GetString(0));
    if (AIBTLib* library = AIBTLib::Get())
      library->ReloadSubtree(args.GetString(1), args.GetString(2));
  });
}

#pragma once

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Tasks.h"

// A running state machine, and the key under which the file cache holds the file that it came from.
struct LoadedStateMachine
{
  ~LoadedStateMachine();

  std::unique_ptr<GStateInstance> instance;  // never null
  GStateCharacterInfo* infoKey = nullptr;
};

// Parses a character's state-machine files and instantiates them on a worker thread. The task keeps its results until
// the main thread takes them, so the worker never touches the character. Create and delete it on the main thread.
class GrannyEntityLoadTask : public VThreadedTask
{
public:
  // The head file may be null. So may the models; there are no instances then.
  GrannyEntityLoadTask(const VString& animationSet, const char* bodyFile, const char* headFile,
                       const GrannyModel* fileModel, const GrannyModel* model);
  ~GrannyEntityLoadTask() override;  // waits for the worker

  bool HasBodyFile() const { return m_Body.bytes != nullptr; }  // false when it is missing or empty
  void Run() override;

  // Once the task has finished. Null when the file is missing or damaged.
  std::unique_ptr<LoadedStateMachine> TakeBody() { return Take(m_Body); }
  std::unique_ptr<LoadedStateMachine> TakeHead() { return Take(m_Head); }

private:
  struct MachineFile
  {
    explicit MachineFile(const char* filePath);
    ~MachineFile();

    VString path;
    const std::vector<uint8_t>* bytes = nullptr;  // holds one count in the file cache
    std::unique_ptr<GrannyFile> parsed;
    std::unique_ptr<GStateInstance> instance;
  };
  void Load(MachineFile& file) const;
  static std::unique_ptr<LoadedStateMachine> Take(MachineFile& file);

  const VString m_AnimationSet;
  const VSmartPtr<const GrannyModel> m_FileModel;
  const VSmartPtr<const GrannyModel> m_Model;
  MachineFile m_Body;
  MachineFile m_Head;
};

#pragma once

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Tasks.h"

class LoadedStateMachine;

// Parses a character's state-machine files and instantiates them on a worker thread. The task keeps the results until
// the main thread takes them, so the worker never touches the character. Create and delete it on the main thread.
class GrannyEntityLoadTask : public VThreadedTask
{
public:
  // The head file and the models may be null. Without models, the files are parsed but not instantiated.
  GrannyEntityLoadTask(const VString& animationSet, const char* bodyFile, const char* headFile,
                       const GrannyModel* fileModel, const GrannyModel* model);
  ~GrannyEntityLoadTask() override;  // waits for the worker

  bool HasBodyFile() const { return m_Body.bytes != nullptr; }  // false if the file is missing or empty
  bool HasHeadFile() const { return m_Head.bytes != nullptr; }
  void Run() override;

  // Call these when the task has finished. If the file is missing or damaged, the machine stays unchanged.
  void TakeBody(LoadedStateMachine& machine) { Take(m_Body, machine); }
  void TakeHead(LoadedStateMachine& machine) { Take(m_Head, machine); }

private:
  struct MachineFile
  {
    explicit MachineFile(const char* filePath);
    ~MachineFile();

    VString path;
    const std::vector<uint8_t>* bytes = nullptr;  // a counted reference to the data in the file cache
    std::unique_ptr<GrannyFile> parsed;
    std::unique_ptr<GStateInstance> instance;
  };
  void Load(MachineFile& file) const;
  static void Take(MachineFile& file, LoadedStateMachine& machine);

  const VString m_AnimationSet;
  const VSmartPtr<const GrannyModel> m_FileModel;
  const VSmartPtr<const GrannyModel> m_Model;
  MachineFile m_Body;
  MachineFile m_Head;
};

#pragma once

#include "Engine/Base/Tasks.h"
#include "Game/Rendering/Streaming/StreamingQueue.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <map>
#include <set>

struct LoadResult
{
  int ticket = 0;
  std::optional<std::vector<DecodedMip>> mips;  // none when the file couldn't be read
  VString error;                                // why not
};

enum class LoadState
{
  Unknown = 0,  // withdrawn, or left lying for too long
  Finished = 1,
  Loading = 2,
  Failed = 3
};

// Reads levels of textures on a thread of its own and has workers decode them:
//
//   main thread -> requests -> this thread -> a free decode task -> results -> main thread
//
// The three queues are all that the threads share. Everything public is for the main thread.
class StreamingTextureDiscReader : private VBackgroundThread
{
public:
  static constexpr size_t kQueueSize = 12;  // of requests, and of results

  StreamingTextureDiscReader();
  ~StreamingTextureDiscReader() override;

  // Reads
  int RequestLoad(LoadRequest request);  // its ticket; 0 when too many are waiting
  bool HasRoomForRequest() const { return m_Requests.GetFreeSlotCount() > 0; }
  VCriticalSection& GetRequestLock() { return m_Requests.GetLock(); }  // while it is held no read begins
  void Cancel(int& ticket);                                            // which becomes 0
  void CollectResults();                                               // once per frame, before the polls
  LoadState Poll(int ticket, LoadResult& result);  // a result is handed over once, then its ticket is unknown

  // The thread
  void Pause();  // after the read in hand; requests wait
  void Resume() { m_IsPauseRequested = false; }
  bool IsPauseRequested() const { return m_IsPauseRequested; }
  bool IsPaused() const { return m_IsPaused; }  // the thread has seen the wish
  void Stop();                                  // returns when nothing runs any more

private:
  class DecodeTask : public VThreadedTask
  {
  public:
    void Run() override;
    void OnFinished() override;

    StreamingTextureDiscReader* m_Reader = nullptr;
    ReadResult m_ReadResult;

  private:
    LoadResult m_Result;
  };

  struct FinishedLoad
  {
    LoadResult result;
    int age = 0;  // collections
  };

  void Run() override;
  void Serve(const LoadRequest& request);
  void WakeThread() { m_Requests.TryPush({}); }
  void DropStaleResults();

  static constexpr size_t kDecodeTaskCount = 4;

  std::atomic<bool> m_IsPauseRequested = false;
  std::atomic<bool> m_IsPaused = false;
  std::atomic<bool> m_IsStarted = true;  // until the thread and all decoding have ended
  std::array<DecodeTask, kDecodeTaskCount> m_Tasks;
  StreamingQueue<DecodeTask*, kDecodeTaskCount> m_FreeTasks;
  StreamingQueue<LoadRequest, kQueueSize> m_Requests;
  StreamingQueue<LoadResult, kQueueSize> m_Results;

  // Main thread
  int m_NextTicket = 1;
  std::map<int, FinishedLoad> m_Finished;  // by ticket
  std::set<int> m_Outstanding;             // tickets that somebody waits for
};
